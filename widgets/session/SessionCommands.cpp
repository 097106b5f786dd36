#include "common/application/ApplicationInterface.h"
#include "common/foundations/Text.h"
#include "common/operations/SessionOperations.h"
#include "common/session/SessionState.h"
#include "widgets/boxes/QuorvaneMessageBox.h"
#include "widgets/session/Commands.h"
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
        frame.Attach(command,
                     {[&frame, isAllowed] {
                          const std::shared_ptr<SessionState> state = frame.GetSessionState();
                          return CommandState{!state->isOffline && state->sessionActive && !state->isGuest,
                                              isAllowed(*frame.GetSessionController())};
                      },
                      [&frame, isAllowed, allow] {
                          const std::shared_ptr<SessionController> controller = frame.GetSessionController();
                          allow(*controller, !isAllowed(*controller));
                          frame.UpdateUserInterface();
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

} // namespace

void AttachSessionCommands(SessionFrame& frame)
{
    frame.Attach(Command_CopySessionKey,
                 {[&frame] { return CommandState{!frame.GetSessionState()->isOffline}; },
                  [&frame] { CopySessionKey(frame); }});
    AttachGuestRights(frame);
    frame.Attach(Command_CloseWindow, {nullptr, [&frame] { frame.Close(); }});
    frame.Attach(Command_Quit, {nullptr, [&frame] { frame.Close(); }});
}
