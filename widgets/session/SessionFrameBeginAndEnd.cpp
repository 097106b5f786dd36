// The session as a whole: set up, left, closed and ended.
#include "common/application/ApplicationInterface.h"
#include "common/foundations/Text.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/Transfers.h"
#include "common/session/SessionNotes.h"
#include "common/session/SessionState.h"
#include "widgets/boxes/CloseSessionConfirmationDialog.h"
#include "widgets/boxes/QuorvaneMessageBox.h"
#include "widgets/boxes/QuorvaneQuestionBox.h"
#include "widgets/boxes/UnsavedSessionDialog.h"
#include "widgets/movie/MovieWindowDisplay.h"
#include "widgets/session/AutoSave.h"
#include "widgets/session/LoginLoop.h"
#include "widgets/session/MediaWork.h"
#include "widgets/session/ParticipantsFrame.h"
#include "widgets/session/SessionFileCommands.h"
#include "widgets/session/SessionFrame.h"
#include "widgets/session/SessionMenuBar.h"
#include "widgets/session/SessionTimers.h"
#include "widgets/session/TransportBar.h"
#include "widgets/session/WindowSizes.h"

#include <gtk/gtk.h>

// -- The window ---------------------------------------------------------------------------------------------

void SessionFrame::ShowSessionWindow()
{
    ApplyLayout();
    UpdateUserInterface();
    menuBar->RefreshAll();
    RestoreWindowSize();
    Show();
    Raise();
    FocusPicture();
}

/// Sizes below the least one were never chosen by anybody. The display may be smaller than last time.
void SessionFrame::RestoreWindowSize()
{
    const int width = Preferences::GetInstance()->WindowWidth;
    const int height = Preferences::GetInstance()->WindowHeight;
    wxSize size = width < 234 || height < 216 ? GetSize() : wxSize(width, height);
    size.DecTo(GetDisplayClientSize(*this));
    SetSize(size);
    Centre();
}

void SessionFrame::HideSessionWindow()
{
    Hide();
    gdk_display_flush(gdk_display_get_default()); // what follows may wait
}

bool SessionFrame::IsWindowShown() const
{
    return IsShown();
}

void SessionFrame::ApplyPreferences()
{
    timers->ApplyPreferences();
    autoSave->ApplyPreferences();
    movieWindow->ApplyVerticalSync();
    // Not ApplyLayout, which would take the focus from the preferences dialog.
    const bool isClassic = Preferences::GetInstance()->UseClassicInterface;
    transportBar->Show(!IsFullScreen() && isClassic);
    Layout();
}

void SessionFrame::StartEncryptedMediaExpiry()
{
    timers->StartEncryptedMediaExpiry();
}

void SessionFrame::FinaliseSessionSetup(const std::string& roomAddress)
{
    timers->StopEncryptedMediaExpiry();
    movieWindow->SetSession(GetSessionState());
    loginLoop->TakeManagedKey();
    SyncLocalParticipant(*GetSessionController());
    UpdateUserInterface();
}

// -- What has happened to the session -----------------------------------------------------------------------

void SessionFrame::OnReviewClosed()
{
    std::string text =
        "This session has been closed by its creator.\n\n"
        "You may still play movies, draw on frames, and save your drawings.\n\n"
        "You will not however be able to add or remove files from the playlist, and your session is "
        "no longer synchronised with any other participants.";
    if (GetSessionState()->playList.ContainsEncryptedMedia())
        text +=
            "\n\nThe encrypted files within this review will only remain available for the next 30 minutes.";
    UpdateUserInterface();
    QuorvaneMessageBox(text, "Session Closed", this);
}

void SessionFrame::OnSessionTerminated()
{
    UpdateUserInterface();
    QuorvaneMessageBox(
        "This session has been unexpectedly terminated due to a technical problem.  Please contact "
        "the session host and ask them to create a new session; if you continue to have problems "
        "with your sessions, please contact Quorvane support.",
        "Sorry, this session has been unexpectedly terminated.", this);
}

// -- Leaving it ---------------------------------------------------------------------------------------------

bool SessionFrame::ConfirmCloseSession()
{
    return CloseSessionConfirmationDialog(this).ShowModal() == CloseSessionConfirmationDialog::Confirmed;
}

static bool HasLostServer(const SessionFrame& frame)
{
    return !frame.IsLive() && !App().session.IsConnected();
}

/// An UnsavedSessionDialog::Result, or wxID_CANCEL.
static int AskWhetherToSave(SessionFrame& frame)
{
    if (frame.GetSessionState()->IsOffline() || HasLostServer(frame))
        return UnsavedSessionDialog(&frame).ShowModal();
    switch (
        QuorvaneQuestionBox("If you save this session, the playlist, all drawings and all markers will be "
                            "saved.  You can load the file into a new session at a later date.",
                            "Would you like to save this session?", &frame, "Yes", "No", "Cancel")
            .answer) {
    case QuorvaneQuestionBox::First:
        return UnsavedSessionDialog::Save;
    case QuorvaneQuestionBox::Second:
        return UnsavedSessionDialog::DontSave;
    default:
        return wxID_CANCEL;
    }
}

bool SessionFrame::AskToSaveSession()
{
    // The others may go on while the user is told that the session was saved.
    while (!GetSessionState()->IsSaved() && StateOf(Command_SaveSession).enabled) {
        const int answer = AskWhetherToSave(*this);
        if (answer == UnsavedSessionDialog::DontSave)
            return true;
        if (answer != UnsavedSessionDialog::Save || !SaveSession(*this))
            return false;
    }
    return true;
}

/// Even somebody who comes back into the same session is asked to save: their notes are on no other computer.
bool SessionFrame::AskToReplaceSession()
{
    GetSessionController()->GetOperations().AddOpenedItems(); // until then it may seem empty
    if (!HasItemsOrNote(*GetSessionState()) && !IsWorking())
        return true;
    if (QuorvaneQuestionBox("Warning you are about to join an online session. Data from your current "
                            "session will be lost if you continue.",
                            "Warning", this, "OK", "Cancel")
            .answer != QuorvaneQuestionBox::First)
        return false;
    FinishAddingMovies(); // a saved file shall have them, too
    return !App().session.IsQuitting() && AskToSaveSession();
}

bool SessionFrame::ConfirmLeaveSession()
{
    const std::shared_ptr<SessionState> state = GetSessionState();
    if (!GetSessionController()->GetTransfers().GetDataStreams(true).empty() && // paused ones, too
        QuorvaneQuestionBox("Quitting now breaks off the media that is being uploaded or downloaded.",
                            "Transfers are still running.", this, "Don't Quit", "Quit")
                .answer != QuorvaneQuestionBox::Second)
        return false;
    const bool endsForAll = state->phase == SessionPhase::Live && state->isOwner;
    return (!endsForAll || ConfirmCloseSession()) && AskToSaveSession();
}

void SessionFrame::EndSession()
{
    if (!IsFullScreen() && !IsMaximized()) {
        Preferences::GetInstance()->WindowWidth = GetSize().x;
        Preferences::GetInstance()->WindowHeight = GetSize().y;
        Preferences::GetInstance().Save();
    }
    HideSessionWindow(); // first, so that nobody looks at a frozen window
    ForEachPanel([](ISessionPanel& panel) { panel.HidePanel(); });
    autoSave->FinishWithin(App().session.GetTimeToEnd()); // first, since it gets the most time
    mediaWork->EndWithin(App().session.GetTimeToEnd());
    movieWindow->StopMedia();
    App().session.EndSession();
}

// -- Logging in ---------------------------------------------------------------------------------------------

void SessionFrame::RunLoginDialog(const std::string& userName)
{
    loginLoop->Run(userName);
}

void SessionFrame::EndLoginDialog(LoginEnd reason)
{
    loginLoop->End(reason);
}

void SessionFrame::ForgetLoginAnswers()
{
    loginLoop->Forget();
}

/// The start dialog gets the key, which the window no longer shows afterwards. An owner comes back as a
/// guest, and nobody can give guests more rights then. So a new session serves an owner better where guests
/// may not do everything, or where there were none.
void SessionFrame::OfferToReturn()
{
    const std::shared_ptr<SessionState> state = GetSessionState();
    const SessionController& session = *GetSessionController();
    const bool serves = state->IsGuest() || (state->participants.size() > 1 && session.AreGuestsAllowed() &&
                                             session.IsDrawingAllowed());
    const bool goesOn = HasLostServer(*this) || (state->IsGuest() && state->IsRoomOpen());
    if (goesOn && serves)
        loginLoop->OfferToJoin(StringToUpper(SessionKey()));
}
