#pragma once

#include "common/annotations/MovieIndex.h"
#include "widgets/boxes/QuorvaneDialog.h"
#include "widgets/session/ISessionPanel.h"

#include <optional>
#include <string>
#include <vector>

class SessionFrame;
class wxSlider;

/// Tells what is known of the current item and how fast it really plays, and sets the rate at which
/// everybody plays it. Closing only hides it.
class MovieInspector : public QuorvaneDialog, public ISessionPanel
{
public:
    explicit MovieInspector(SessionFrame& frame);

    void UpdateMovieInfo();

    void OnSessionChange(SessionChange change) override;
    void HidePanel() override { Hide(); }

private:
    wxSizer* MakeTargetRate();
    void ShowTargetRate(float factor);
    void SendTargetRate();
    void UpdatePlaybackRateText();

    SessionFrame& frame;
    std::vector<wxStaticText*> facts; ///< row by row
    wxSlider* targetRate;
    wxStaticText* targetRateText;
    wxStaticText* playbackRate;
    float framesPerSecond = 0;              ///< of the item
    std::optional<MovieIndex> draggedMovie; ///< its target rate is being dragged
};

/// What the inspector says after "Playing at:". `measured`: the frames shown in the last second.
std::string FormatPlaybackRate(float speed, float framesPerSecond, float measured);
