#pragma once

#include "common/foundations/ViewingModes.h"
#include "widgets/boxes/QuorvaneDialog.h"
#include "widgets/session/ISessionPanel.h"

#include <optional>

class SessionFrame;
class wxChoice;
class wxTextCtrl;

/// Asks for a frame number, a time or a timecode of the current item, and pauses there. Not modal.
class GoToDialog : public QuorvaneDialog, public ISessionPanel
{
public:
    explicit GoToDialog(SessionFrame& frame);

    /// Fills the field with that frame, ready to be typed over.
    void ShowAt(int shownFrame, TimeDisplay mode);

    void OnSessionChange(SessionChange) override {}
    void HidePanel() override { Hide(); }

private:
    std::optional<int> ReadFrame() const;
    void GoTo();

    SessionFrame& frame;
    TimeDisplay mode = TimeDisplay_FrameNumber; ///< of the text in the field
    wxChoice* modes;
    wxTextCtrl* position;
    wxStaticText* error;
};
