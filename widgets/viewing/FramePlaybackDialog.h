#pragma once

#include "common/annotations/MovieIndex.h"
#include "widgets/viewing/ToolWindow.h"

#include <vector>

class wxSpinCtrl;
class wxTextCtrl;

/// The preferences for sequences of numbered pictures, and the rate of those that are here, which everybody
/// gets. Nothing changes before "OK".
class FramePlaybackDialog : public ToolWindow
{
public:
    static inline OneWindow<FramePlaybackDialog> instance;

    explicit FramePlaybackDialog(SessionFrame& frame);

    void OnSessionChange(SessionChange) override;

private:
    void UpdateControls() override;
    void UpdateRate();
    void OnOk();

    std::vector<int> rates;                        ///< of the entries of `rate`
    int shownRate = 0;                             ///< chosen there at first; only another one is stored
    MovieIndex shownSequence = MovieIndex_Invalid; ///< whose rate it is; invalid for the user's own
    wxChoice* rate;
    wxCheckBox* forOthers;
    wxCheckBox* showRate;
    wxSpinCtrl* memory;
    wxSpinCtrl* loadingThreads;
    wxSpinCtrl* decodingThreads;
    wxChoice* floatingPoint;
    wxTextCtrl* pattern;
};
