#pragma once

#include "common/foundations/GuiQueue.h"
#include "common/operations/SessionOperations.h"
#include "common/protocol/OfflineRoom.h"
#include "common/protocol/SignalCentre.h"
#include "tests/support/HeadlessSession.h"
#include "tests/support/StoredItem.h"

#include <string>
#include <thread>
#include <utility>
#include <vector>

/// A participant without a window: enters and leaves sessions, and goes on alone when the server is
/// gone.
class ReviewClient : public HeadlessSession<QuorvaneClientCommunication>
{
public:
    ReviewClient();
    ~ReviewClient() override;

    /// With a subject the session is new, and has everything that is in it now. Returns when the client is in
    /// step; false after a minute.
    bool Join(const std::string& user, const std::string& room, const std::string& subject);
    void Leave(); ///< and keeps the session's contents

    std::vector<std::string> chat;

private:
    void StartLoginThread() override;
    void EndConnection();
    void EnterRoom(const std::string& room);
    void GoOffline();

    std::thread loginThread;
    std::string newSubject;
    bool isLoggedIn = false, isJoined = false, isInStep = false;
    std::vector<std::shared_ptr<void>> connections;
};

inline ReviewClient::ReviewClient() : HeadlessSession(NewOfflineRoom())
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

inline ReviewClient::~ReviewClient()
{
    EndConnection();
}

inline void ReviewClient::StartLoginThread()
{
    loginThread = std::thread([this] { communication.RunLoginThread(); });
}

inline void ReviewClient::EndConnection()
{
    communication.CloseConnection();
    if (loginThread.joinable())
        loginThread.join();
}

inline bool ReviewClient::Join(const std::string& user, const std::string& room, const std::string& subject)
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
    controller->GetState()->phase = SessionPhase::Entering; // from now on participants are announced
    if (subject.empty())
        communication.JoinSessionRoomQuietly(room, "1");
    else
        communication.JoinSessionRoom(room, subject, "1");
    return waitFor(isInStep);
}

/// The others were announced before, and the history of the room comes next.
inline void ReviewClient::EnterRoom(const std::string& room)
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
        state.currentMovieIndex = MovieIndex_Invalid;
        state.view.Set({});
        state.subject = state.userData = state.chatText = "";
    }
    state.participants.erase("offline");
    state.ownUserId.Set(communication.UserIdForGroupChatId(room));
    state.AddParticipant(state.ownUserId.Copy());
    controller->SetSessionAddress(room);
    state.phase = SessionPhase::Entering;
    state.isOwner = isNew;
    if (isNew)
        controller->GetOperations().SendSessionToRoom();
    controller->FinaliseSessionSetup(room);
}

inline void ReviewClient::Leave()
{
    communication.LeaveSessionRoom(controller->GetSessionAddress());
    EndConnection();
    GoOffline();
}

inline void ReviewClient::GoOffline()
{
    SessionState& state = *controller->GetState();
    state.participants.clear();
    state.ownUserId.Set("offline");
    state.AddParticipant("offline");
    controller->SetSessionAddress(NewOfflineRoom());
    controller->MakeLocal();
    controller->FinaliseSessionSetup(controller->GetSessionAddress());
}
