#include "widgets/session/LoginLoop.h"

#include "common/application/ApplicationInterface.h"
#include "common/connection/GuestAuthenticationManager.h"
#include "common/foundations/IBusyBox.h"
#include "common/operations/ScriptRunner.h"
#include "common/operations/SessionOperations.h"
#include "common/session/SessionState.h"
#include "widgets/session/SessionFileCommands.h"
#include "widgets/session/SessionFrame.h"

void LoginLoop::Run(const std::string& userName)
{
    if (dialog && userName.empty())
        return;
    presetUser = userName;
    if (dialog)
        return End(ISessionView::LoginEnd::Connecting); // it opens again, with that name
    for (bool again = true; again && !App().session.IsQuitting();) {
        frame.BusyBox().ClearPendingFailure();
        OfflineLoginDialog open(&frame, [this] { return ChooseSessionFile(frame); });
        open.Bind(
            wxEVT_UPDATE_UI, // not while media is being added, as at a start with `--add`
            [this](wxUpdateUIEvent& event) { event.Enable(frame.StateOf(Command_OpenSession).enabled); },
            OfflineLoginDialog::SessionLoaded);
        dialog = &open;
        const OfflineLoginDialog::Choice choice = open.RunModal(presetUser, remembered);
        dialog = nullptr;
        switch (choice) {
        case OfflineLoginDialog::JoinSession:
            remembered.sessionKey = open.GetSessionKey();
            remembered.logOn = false;
            Join(open.GetResolvedSessionKey());
            again = false;
            break;
        case OfflineLoginDialog::LogOn:
            remembered.password = open.GetPassword();
            remembered.logOn = true;
            presetUser.clear(); // another name may have been typed
            again = !LogOn(open.GetUserName(), open.GetPassword());
            break;
        case OfflineLoginDialog::EndedFromOutside:
            App().session.ShowPendingFailure();
            again = endReason == ISessionView::LoginEnd::Connecting && !App().session.IsConnected();
            break;
        default:
            again = false;
        }
    }
    frame.FocusPicture();
}

void LoginLoop::OfferToJoin(const std::string& key)
{
    remembered.sessionKey = key;
    remembered.logOn = false;
}

/// When it fails, the session goes on off line.
void LoginLoop::Join(const std::string& key)
{
    if (!frame.AskToReplaceSession())
        return;
    Pause();
    App().session.JoinAsGuest(key);
    App().session.ShowPendingFailure();
}

bool LoginLoop::LogOn(const std::string& userName, const std::string& password)
{
    Pause();
    const bool connected = App().session.LogIn(userName, password);
    App().session.ShowPendingFailure();
    return connected;
}

void LoginLoop::Pause()
{
    SessionOperations& operations = frame.GetSessionController()->GetOperations();
    operations.SetPlayState(0, operations.HoldFrame(0));
}

void LoginLoop::End(ISessionView::LoginEnd reason)
{
    endReason = reason;
    if (dialog)
        dialog->EndFromOutside();
}

void LoginLoop::TakeManagedKey()
{
    const std::shared_ptr<SessionState> state = frame.GetSessionState();
    if (!state->isOwner)
        return;
    const UserPassword account = App().session.GetAccount();
    const std::string room = state->roomAddress;
    const auto take = [this, state, room](const ManagedSessionAnswer& answer) {
        if (state->roomAddress != room) // the connection was lost meanwhile
            return;
        if (answer.code == "ok" && !answer.value.empty())
            state->sessionKey = answer.value;
        if (answer.keys)
            frame.GetSessionController()->ShareEncryptionKeys(*answer.keys);
        if (state->isKeyAwaited)
            frame.BusyBox().Close();
    };
    state->isKeyAwaited = true;
    GuestAuthenticationManager::GetInstance().CreateManagedSession(account.user, account.password,
                                                                   state->sessionKey, take);
    frame.BusyBox().Show(IBusyBox::GoOffline, "Finalising session setup...");
    state->isKeyAwaited = false;
    if (state->roomAddress == room &&
        state->IsSessionActive()) // the room's history has ended during the wait
        ScriptRunner(*frame.GetSessionController()).RunUserScriptsLater(GoingOnlineEvent);
}
