#include "ReviewClient.h"

#include "common/foundations/GuiQueue.h"
#include "common/operations/SessionOperations.h"
#include "common/protocol/OfflineRoom.h"
#include "common/protocol/SignalCentre.h"

ReviewClient::ReviewClient() : HeadlessSession(NewOfflineRoom())
{
    ConnectionSettings settings;
    settings.useTls = false;
    communication.SetSettings(settings);

    SignalCentre& signals = SignalCentre::GetInstance();
    const auto keep = [this](std::shared_ptr<void> connection) {
        connections.push_back(std::move(connection));
    };
    keep(signals.LoggedIn.Connect([this] { isLoggedIn = true; }));
    keep(signals.RoomJoined.Connect([this](const std::string& room) { EnterRoom(room); }));
    keep(signals.ReplayStop.Connect([this](const std::string&) { isInStep = true; }));
    keep(signals.ConnectionLost.Connect([this] { GoOffline(); }));
    keep(signals.Chat.Connect([this](auto&, auto&, const std::string& text) { chat.push_back(text); }));
    controller->CreateSessionWindow();
    GoOffline();
}

ReviewClient::~ReviewClient()
{
    EndConnection();
}

void ReviewClient::StartLoginThread()
{
    loginThread = std::thread([this] { communication.RunLoginThread(); });
}

void ReviewClient::EndConnection()
{
    communication.CloseConnection();
    if (loginThread.joinable())
        loginThread.join();
}

bool ReviewClient::Join(const std::string& user, const std::string& room, const std::string& subject)
{
    EndConnection();
    isLoggedIn = isJoined = isInStep = false;
    newSubject = subject;
    communication.Login(user, user, "Quorvane " + user);
    const auto waitFor = [](const bool& done) {
        return GuiQueue::RunUntil([&] { return done; }, std::chrono::seconds(60));
    };
    if (!waitFor(isLoggedIn))
        return false;
    if (subject.empty())
        communication.JoinSessionRoomQuietly(room, "1");
    else
        communication.JoinSessionRoom(room, subject, "1");
    return waitFor(isInStep);
}

/// The others were announced before, and the history of the room comes next.
void ReviewClient::EnterRoom(const std::string& room)
{
    if (std::exchange(isJoined, true))
        return;
    SessionState& state = *controller->GetState();
    const bool isNew = !newSubject.empty();
    if (!isNew) {
        state.playList.Clear();
        state.GetDisplayStore()->CopyFrom({});
        state.linesInProgress.clear();
        state.erasersInProgress.clear();
        state.changedFrames.clear();
        state.ClearUndo();
        state.currentMovieIndex = -1;
        state.view.Set({});
        state.subject = state.userData = state.chatText = "";
    }
    state.participants.erase("offline");
    state.ownUserId.Set(communication.UserIdForGroupChatId(room));
    state.AddParticipant(state.ownUserId.Copy());
    controller->SetSessionAddress(room);
    state.roomOpen = true;
    state.sessionActive = false;
    state.isOffline = false;
    state.isGuest = !isNew;
    if (isNew)
        controller->GetOperations().SendSessionToRoom();
    controller->FinaliseSessionSetup(room);
}

void ReviewClient::Leave()
{
    communication.LeaveSessionRoom(controller->GetSessionAddress());
    EndConnection();
    GoOffline();
}

void ReviewClient::GoOffline()
{
    SessionState& state = *controller->GetState();
    state.participants.clear();
    state.ownUserId.Set("offline");
    state.AddParticipant("offline");
    state.isOffline = true;
    state.isGuest = true;
    state.sessionActive = true;
    controller->SetSessionAddress(NewOfflineRoom());
    controller->FinaliseSessionSetup(controller->GetSessionAddress());
}
