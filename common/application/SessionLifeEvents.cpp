// What the server says, and what becomes of the session then.
#include "common/application/ApplicationInterface.h"
#include "common/application/IApplication.h"
#include "common/application/SessionManagerController.h"
#include "common/connection/GuestAuthenticationManager.h"
#include "common/foundations/AppPaths.h"
#include "common/foundations/IBusyBox.h"
#include "common/foundations/Text.h"
#include "common/operations/ISessionView.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/protocol/OfflineRoom.h"
#include "common/protocol/QuorvaneClientCommunication.h"
#include "common/protocol/SignalCentre.h"
#include "common/session/SessionState.h"

namespace
{

using Text = const std::string&;

IBusyBox& BusyBox()
{
    return App().application->BusyBox();
}

} // namespace

void SessionLife::ConnectSignals()
{
    SignalCentre& signals = SignalCentre::GetInstance();
    const auto connect = [this](auto& signal, auto react) {
        connections.push_back(signal.Connect([this, react](const auto&... values) {
            if (!quitting && unfinishedRuns <= 1)
                react(values...);
        }));
    };
    connect(signals.LoggedIn, [this] { OnLoggedIn(); });
    connect(signals.LoginRefused, [this] { OnLoginRefused(); });
    connect(signals.ProxyLoginRequired, [this] { OnProxyLoginRequired(); });
    connect(signals.ConnectionLost, [this] { OnConnectionLost(); });
    connect(signals.ConnectionClosed, [this] { OnConnectionClosed(); });
    connect(signals.ConnectMethodChanged, [](int method) {
        App().preferences.Set(&ApplicationPreferences::PreferredConnectionMethod, method);
    });

    connect(signals.SessionHostFound, [this](Text key, Text host) { OnSessionHostFound(key, host); });
    connect(signals.NewSessionKeyGranted, [this](Text key, Text host) { OnNewSessionKey(key, host); });
    connect(signals.SessionKeyNotFound, [this](Text) { OnSessionKeyNotFound(); });
    connect(signals.NewSessionKeyError402, [this] { OnAccountExpired(); });
    connect(signals.NewSessionKeyError403, [this] { OnNoSeatFree(); });
    connect(signals.NewSessionKeyError405, [this] { OnSessionRunning(); });

    connect(signals.RequestRefused, [this](Text room, Text reason) { OnRequestRefused(room, reason); });

    connect(signals.RoomJoined, [this](Text room) { OnRoomJoined(room); });
    connect(signals.RoomFullRejected, [this] { OnSessionFull(); });
    connect(signals.RoomFull, [this](Text, bool) { OnSessionFull(); });
    connect(signals.RoomNotFound, [this](Text jid) { OnRoomNotFound(jid); });
    connect(signals.RoomDestroyed, [this](Text room) { OnRoomDestroyed(room); });
    connect(signals.ReplayStop, [this](Text room) {
        if (!IsOpenRoom(room))
            return;
        OpenNamedFiles();
        OpenWaitingUris();
    });

    connect(signals.OwnRoomAdded, [this](Text key, Text subject, int participants) {
        if (manager && AreSessionsListed())
            manager->AddSession({key, subject, participants});
    });
    connect(signals.OwnRoomChanged, [this](Text key, Text subject, int participants) {
        if (manager)
            manager->UpdateSession({key, subject, participants});
    });
    connect(signals.OwnRoomRemoved, [this](Text key) {
        if (manager)
            manager->RemoveSession(key);
    });
}

bool SessionLife::IsOpenRoom(const std::string& room) const
{
    const SessionState& state = *controller->GetState();
    return state.IsInRoom() && controller->GetSessionAddress() == room;
}

/// The log-in has come to nothing: ends the connection and the busy box, which tells why.
void SessionLife::Fail(const std::string& header, const std::string& message)
{
    login = Login::None;
    BusyBox().Abort(message, header, IBusyBox::GoOffline);
}

// -- The connection -----------------------------------------------------------------------------------------

void SessionLife::OnLoggedIn()
{
    if (login == Login::None)
        return communication.CloseConnection(); // the user has given up meanwhile
    loggedInAs = login;
    if (login == Login::Guest)
        return communication.RequestHostForSessionKey(keyToJoin);
    if (!manager)
        manager = std::make_shared<SessionManagerController>(App().application->CreateSessionManagerView());
    manager->ClearSessions();
    // Nobody can come back as its owner to a session that goes on since the line broke. It makes room for the
    // new one, which the service may not grant beside it.
    if (!lostRoom.empty())
        communication.CloseSessionRoom(std::exchange(lostRoom, ""));
    RequestNewSessionKey();
}

void SessionLife::OnLoginRefused()
{
    if (login != Login::None)
        Fail("Sorry, you entered an invalid username or password.", "Please check them and try again.");
}

/// The log-in is repeated by whoever has begun it, with the same words for the server.
void SessionLife::OnProxyLoginRequired()
{
    const std::function<void(bool)> resume = std::exchange(resumeTest, nullptr);
    if (!resume) {
        Disconnect();
        BusyBox().Close();
    }
    const std::optional<UserPassword> answer = App().application->AskProxyLogin();
    if (quitting)
        return;
    if (answer) {
        App().preferences->ProxyUsername = answer->user;
        App().credentials.SetProxyCredentials(answer->user, answer->password);
        App().credentials.passwords.Set("proxy", answer->user, answer->password);
    } else {
        GoOffline();
    }
    if (resume)
        resume(answer.has_value());
    else if (answer)
        retry = true;
}

void SessionLife::OnConnectionLost()
{
    loggedInAs = Login::None;
    newKeyPending = false;
    awaitedRoom.reset();
    if (manager)
        manager->ShowDisconnected();
    if (login != Login::None) {
        if (servers.usePrimary && servers.HasSecondServer()) {
            servers.usePrimary = false;
            ConfigureConnection();
            return communication.StartLoginThread();
        }
        login = Login::None;
        return BusyBox().ShowConnectionFailure(IBusyBox::GoOffline,
                                               ToValidUtf8(communication.GetConnectFailure()));
    }
    if (!IsOpenRoom(controller->GetSessionAddress()))
        return;
    const SessionState& state = *controller->GetState();
    if (state.isOwner)
        lostRoom = state.roomAddress;
    controller->CloseRoom();
    if (controller->GetView().IsWindowShown())
        controller->GetView().OnSessionChange(SessionChange::Everything);
    const std::string work = state.IsSessionActive() ? "Your work is still here and can be saved. " : "";
    BusyBox().ShowConnectionFailure(
        IBusyBox::GoOffline,
        work + "To connect again, choose 'Go Offline' in the Session menu and then 'Go Online'.");
}

void SessionLife::OnConnectionClosed()
{
    // Whoever closes it on purpose has logged out before.
    const bool wasLoggedIn = loggedInAs.exchange(Login::None) != Login::None;
    const bool endsSession = wasLoggedIn && IsOpenRoom(controller->GetSessionAddress());
    if (login != Login::None || endsSession)
        OnConnectionLost(); // nobody has said why
}

// -- Session keys -------------------------------------------------------------------------------------------

void SessionLife::OnSessionHostFound(const std::string& key, const std::string& host)
{
    if (keyToJoin.empty() || StringToLower(key) != keyToJoin)
        return;
    awaitedRoom = {StringToLower(key + "@" + host)};
    communication.JoinSessionRoomQuietly(awaitedRoom->address, GetClientId());
}

void SessionLife::OnNewSessionKey(const std::string& key, const std::string& host)
{
    newKey = key;
    newKeyHost = host;
    newKeyPending = false;
    if (manager)
        manager->ResetAlreadyRunning();
    if (login == Login::Account)
        CreateSession(controller->GetState()->subject, false);
}

/// The room that was to be made is refused. What was to go there stays as it is.
bool SessionLife::TakeBackNewRoom(const std::string& reason)
{
    if (!awaitedRoom || !awaitedRoom->isNew)
        return false;
    const std::string header = "Sorry, the session could not be created.";
    awaitedRoom.reset();
    if (login != Login::None) {
        Fail(header, reason);
    } else {
        RequestNewSessionKey(); // the former one is used up
        manager->ShowRefusal(header, reason);
    }
    return true;
}

void SessionLife::OnSessionKeyNotFound()
{
    if (TakeBackNewRoom("Please try again."))
        return;
    awaitedRoom.reset();
    if (login != Login::None)
        Fail("Sorry, you entered an invalid session key.", "Please check that you have the correct key.");
    else if (manager)
        manager->OnInvalidSessionKey();
}

void SessionLife::OnSessionFull()
{
    if (TakeBackNewRoom("All seats of your account are in use."))
        return;
    awaitedRoom.reset();
    if (login != Login::None)
        Fail("Sorry, this session is full.", "Please ask the host of the session for a place.");
    else if (manager)
        manager->ShowSessionFull();
}

void SessionLife::OnNoSeatFree()
{
    newKeyPending = false;
    if (login != Login::None)
        Fail("All seats of your account are in use.", "Please try again when another participant has left.");
    else if (manager)
        manager->OnSeatLimitReached();
}

void SessionLife::OnAccountExpired()
{
    newKeyPending = false;
    if (login != Login::None) {
        Fail("", "");
        App().application->ShowAccountExpired();
    } else if (manager) {
        manager->OnAccountExpired();
    }
}

/// For a reason of the service's own, which is all that there is to tell.
void SessionLife::OnRequestRefused(const std::string& room, const std::string& reason)
{
    if (!room.empty() && !IsAwaited(room))
        return; // it has let the user in before
    const std::string details = reason.empty() ? "Please try again." : "The server says: " + reason;
    if (TakeBackNewRoom(details))
        return;
    const std::string header = "Sorry, the server has refused the session.";
    awaitedRoom.reset();
    newKeyPending = newKeyPending && !room.empty();
    if (login != Login::None)
        Fail(header, details);
    else if (manager)
        manager->ShowRefusal(header, details);
}

/// The account may have one session, and that runs elsewhere.
void SessionLife::OnSessionRunning()
{
    newKeyPending = false;
    if (login == Login::None) {
        if (manager && AreSessionsListed())
            manager->OnSessionAlreadyRunning();
        return;
    }
    login = Login::None;
    BusyBox().Close();
    const bool staysOffline = App().application->AskToGoOffline();
    if (quitting)
        return;
    Disconnect();
    GoOffline();
    if (staysOffline)
        controller->GetView().OnSessionChange(SessionChange::Everything);
    else
        Quit();
}

// -- Rooms --------------------------------------------------------------------------------------------------

void SessionLife::OnRoomJoined(const std::string& room)
{
    if (!IsAwaited(room))
        return; // joined before: it comes again with later presences
    const AwaitedRoom joined = *std::exchange(awaitedRoom, std::nullopt);
    const bool wasOffline = std::exchange(login, Login::None) != Login::None;
    BusyBox().Close();
    controller->GetView().EndLoginDialog(ISessionView::LoginEnd::Connecting);
    if (manager)
        manager->HideSessionManager();

    SessionState& state = *controller->GetState();
    if (!joined.isNew || !state.isOwner)
        controller->SetSessionAddress(NewOfflineRoom()); // the room before shall not hear of what follows
    if (!joined.isNew) // the room's history tells all that its session holds
        RemoveContent();
    else if (!state.isOwner || wasOffline) // lent by the creator of the session before, not given away
        controller->GetOperations().WithdrawEncryptedMedia();
    // Those who are there already were announced before.
    std::erase_if(state.participants,
                  [&](const auto& entry) { return !entry.first.starts_with(room + "/"); });
    state.ownUserId.Set(communication.UserIdForGroupChatId(room));
    controller->SetSessionAddress(room);
    state.phase = SessionPhase::Entering;
    state.isOwner = joined.isNew;
    ResetRights();
    if (joined.isNew) {
        state.subject = joined.name;
        if (joined.guestsLocked) {
            controller->SetGuestControl(false);
            controller->SetDrawingControl(false);
        }
        controller->GetOperations().SendSessionToRoom();
    }
    // Guests know the session by the key that they have typed, which may stand for that of the room.
    const GuestAuthenticationManager& managed = GuestAuthenticationManager::GetInstance();
    const bool isManaged = !joined.isNew && StringToLower(managed.GetResult()) == state.sessionKey;
    if (isManaged)
        state.sessionKey = managed.GetCheckedSessionKey();

    std::string name = App().preferences->DisplayName;
    if (name.empty() && isManaged)
        name = App().preferences->LastGuestAuthenticationUserName;
    if (name.empty())
        name = joined.isNew ? account.user : "Guest";
    const uint32_t colour = App().preferences->LineColour;
    controller->GetOperations().SetUserInfo(name, colour);
    controller->FinaliseSessionSetup(room);
}

void SessionLife::OnRoomNotFound(const std::string& jid)
{
    const std::string room = jid.substr(0, jid.find('/'));
    if (IsAwaited(room) && TakeBackNewRoom("Please try again."))
        return;
    if (login != Login::None)
        return Fail("Sorry, this session no longer exists.",
                    "Please ask the host of the session for a new key.");
    if (IsAwaited(room))
        return OnSessionKeyNotFound(); // chosen in the list of sessions, and closed at that moment
    if (!IsOpenRoom(room))
        return;
    controller->CloseRoom();
    controller->GetView().OnSessionTerminated();
    OnRoomDestroyed(room);
}

/// The controller has told the user already. With an account they can go on from the list of their sessions.
void SessionLife::OnRoomDestroyed(const std::string& room)
{
    if (IsAwaited(room))
        return OnRoomNotFound(room); // while it was being entered
    const bool wasOpen = !IsOffline() && controller->GetSessionAddress() == room;
    if (wasOpen && !quitting && HasAccount())
        manager->ShowSessionManager();
}
