#pragma once

#include "widgets/controls/CommandId.h"

#include <wx/panel.h>

#include <string>
#include <utility>
#include <vector>

class ClickableStaticText;
class FlashingButton;
class SessionFrame;
class wxButton;
class wxStaticText;

/// The lowest row of the session window: the ways to its other windows, what is going on, and who is there.
class StatusBar : public wxPanel
{
public:
    explicit StatusBar(SessionFrame& frame);

    void UpdateControls();
    void SetMessage(const std::string& text, const wxColour& colour);
    void ShowWork(const std::string& text); ///< with the button to stop it; empty: it has ended
    void FlashParticipants();               ///< until they are looked at
    void StopFlashing();

private:
    SessionFrame& frame;
    std::vector<std::pair<wxWindow*, CommandId>> commandControls; ///< each is enabled with its command
    wxButton* notes;
    wxButton* goOnline;
    wxStaticText* message;
    wxStaticText* progress;
    wxButton* stop;
    ClickableStaticText* participantCount;
    FlashingButton* participants;
};
