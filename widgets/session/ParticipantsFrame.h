#pragma once

#include "widgets/session/ISessionPanel.h"

#include <wx/frame.h>
#include <wx/modalhook.h>

class ChatView;
class MultiLineInput;
class ParticipantsGrid;
class SessionController;
class SessionFrame;
class StatusBar;
class wxCheckBox;

/// The "Buddy List": who takes part, and the chat. A message is shown when the server has sent it to
/// everybody, also the user's own. The chat itself belongs to the session; this window only shows it.
class ParticipantsFrame : public wxFrame, public ISessionPanel, private wxModalDialogHook
{
public:
    explicit ParticipantsFrame(SessionFrame& frame); ///< its child; hidden

    void BeginShowing(); ///< reads the session, and takes what is typed as a message

    void OnSessionChange(SessionChange change) override;
    void HidePanel() override { Hide(); }

private:
    void UpdateParticipants();
    wxWindow* MakeChat(wxWindow* parent);
    wxSizer* MakeBottomRow(wxWindow* parent);
    void OnChangeName();
    void SetStayOnTop(bool onTop);
    void ApplyStayOnTop();

    // A window that stays on top would cover the questions to the user, so it does not while one is open.
    int Enter(wxDialog* opened) override;
    void Exit(wxDialog* closed) override;

    SessionFrame& frame;
    ParticipantsGrid* participantsGrid;
    ChatView* chatView;
    MultiLineInput* chatInput;
    wxCheckBox* stayOnTopCheck;
    bool stayOnTopChoice = false; ///< the user's; over the full screen the window is on top anyway
    wxDialog* question = nullptr; ///< that is open; others may have opened over it
};

/// Gives the user's own entry the name and the drawing colour of the preferences, and tells the others when
/// that has changed it. Without a name in the preferences the present one stays.
void SyncLocalParticipant(SessionController& controller);

/// The command that opens the window, and the flashing of its button when a message comes while it is closed.
void AttachParticipantsWindow(SessionFrame& frame, StatusBar& statusBar);
