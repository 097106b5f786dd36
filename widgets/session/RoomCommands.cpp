#include "common/application/ApplicationInterface.h"
#include "common/foundations/Text.h"
#include "common/operations/Rights.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/Transfers.h"
#include "common/session/SessionState.h"
#include "widgets/boxes/QuorvaneMessageBox.h"
#include "widgets/boxes/QuorvaneQuestionBox.h"
#include "widgets/session/AttachCommands.h"
#include "widgets/session/MediaWork.h"
#include "widgets/session/MovieBackgroundPanel.h"
#include "widgets/session/SessionFrame.h"

namespace
{

void CopySessionKey(SessionFrame& frame)
{
    if (CopyToClipboard(StringToUpper(frame.SessionKey())))
        QuorvaneMessageBox(
            "The session key has been copied to the clipboard, you can now paste it into other "
            "documents.",
            "Session key copied to clipboard", &frame);
    else
        QuorvaneMessageBox("Another program is using the clipboard. Please try again.",
                           "The session key could not be copied.", &frame);
}

/// What the owner of the session lets its guests do.
void AttachGuestRights(SessionFrame& frame)
{
    const auto attach = [&frame](int command, auto isAllowed, auto allow) {
        frame.Attach(command, {[&frame, isAllowed] {
                                   return CommandState{MayChangeGuestRights(*frame.GetSessionState()),
                                                       isAllowed(*frame.GetSessionController())};
                               },
                               [&frame, isAllowed, allow] {
                                   const std::shared_ptr<SessionController> controller =
                                       frame.GetSessionController();
                                   allow(*controller, !isAllowed(*controller));
                               }});
    };
    using C = SessionController;
    attach(
        Command_GuestsCanControl, [](const C& session) { return session.AreGuestsAllowed(); },
        [](C& session, bool allowed) { session.SetGuestControl(allowed); });
    attach(
        Command_GuestsCanDraw, [](const C& session) { return session.IsDrawingAllowed(); },
        [](C& session, bool allowed) { session.SetDrawingControl(allowed); });
    attach(
        Command_GuestsCanExport, [](const C& session) { return !session.IsExportingEncryptedMediaLocked(); },
        [](C& session, bool allowed) { session.SetExportingEncryptedMediaLocked(!allowed); });
}

/// Not while media is on its way into or out of the session.
bool IsBusy(SessionFrame& frame, const char* header)
{
    if (!frame.IsWorking() && !frame.GetSessionController()->GetOperations().HasTransfersInProgress())
        return false;
    QuorvaneMessageBox(
        "It is not possible to go online or offline whilst tasks are in progress. Please wait until "
        "all media has been added and transfers have completed, and try again.",
        header, &frame);
    return true;
}

void GoOnline(SessionFrame& frame)
{
    if (!IsBusy(frame, "Unable to go online."))
        frame.RunLoginDialog("");
}

bool ConfirmGoingOffline(SessionFrame& frame)
{
    const std::shared_ptr<SessionState> state = frame.GetSessionState();
    if (!state->IsRoomOpen() || !state->IsSessionActive())
        return true;
    if (state->playList.ContainsEncryptedMedia())
        return QuorvaneQuestionBox(
                   "You are attempting to go offline with encrypted files in your session. These "
                   "files will not be available in your offline session.\n\nDo you want to continue.",
                   "Leaving session.", &frame, "Yes", "No")
                   .answer == QuorvaneQuestionBox::First;
    return state->IsGuest() || frame.ConfirmCloseSession();
}

void GoOffline(SessionFrame& frame)
{
    if (IsBusy(frame, "Unable to go offline.") || !ConfirmGoingOffline(frame))
        return;
    SessionOperations& operations = frame.GetSessionController()->GetOperations();
    const int shared = operations.HoldFrame(0);
    if (frame.GetSessionState()->isOwner)
        operations.SetPlayState(0, shared);
    else if (frame.IsMediaOpen()) // otherwise the film stays where the others have it
        operations.ApplyPlayState(0, frame.GetCurrentFrame()); // they play on
    frame.OfferToReturn();
    App().session.LeaveSession(true);
    if (!App().session.IsQuitting())
        frame.UpdateUserInterface();
}

/// Uploads and downloads end with the session.
bool ConfirmEndingTransfers(SessionFrame& frame)
{
    return frame.GetSessionController()->GetTransfers().GetDataStreams(true).empty() ||
           QuorvaneQuestionBox("Leaving the session now breaks off the media that is being uploaded or "
                               "downloaded.",
                               "Transfers are still running.", &frame, "Stay", "Leave")
                   .answer == QuorvaneQuestionBox::Second;
}

/// The start dialog follows, as at the program's start.
void CloseSession(SessionFrame& frame)
{
    const bool confirmed =
        frame.GetSessionState()->IsGuest()
            ? QuorvaneQuestionBox("", "Are you sure you want to leave this session?", &frame, "Yes", "No")
                      .answer == QuorvaneQuestionBox::First
            : frame.ConfirmCloseSession();
    if (!confirmed || !ConfirmEndingTransfers(frame) || !frame.AskToSaveSession())
        return;
    frame.GetMediaWork().End(); // or its last file would join the emptied session
    App().session.LeaveSession(true);
    App().session.ClearSession();
    if (App().session.IsQuitting())
        return;
    frame.UpdateUserInterface();
    frame.ForgetLoginAnswers();
    frame.RunLoginDialog("");
}

CommandState GetCloseState(const SessionFrame& frame)
{
    const std::shared_ptr<SessionState> state = frame.GetSessionState();
    return {state->IsSessionActive() ? !state->IsOffline() : state->IsGuest(), std::nullopt,
            state->IsGuest() ? "Leave Session..." : "Close Session..."};
}

} // namespace

void AttachRoomCommands(SessionFrame& frame)
{
    frame.Attach(Command_CopySessionKey,
                 {[&frame] { return CommandState{!frame.GetSessionState()->IsOffline()}; },
                  [&frame] { CopySessionKey(frame); }});
    AttachGuestRights(frame);
    frame.Attach(Command_GoOnline, {[&frame] { return CommandState{frame.GetSessionState()->IsOffline()}; },
                                    [&frame] { GoOnline(frame); }});
    frame.Attach(Command_GoOffline, {[&frame] { return CommandState{!frame.GetSessionState()->IsOffline()}; },
                                     [&frame] { GoOffline(frame); }});
    frame.Attach(Command_CloseSession,
                 {[&frame] { return GetCloseState(frame); }, [&frame] { CloseSession(frame); }});
    frame.Attach(Command_CloseWindow, {nullptr, [&frame] { frame.Close(); }});
    frame.Attach(Command_Quit, {nullptr, [&frame] { frame.Close(); }});
}
