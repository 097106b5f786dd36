#include "Participant.h"

#include "Lines.h"

#include "common/foundations/GuiQueue.h"
#include "common/protocol/MovieAnnouncement.h"
#include "common/protocol/SignalCentre.h"
#include "tests/support/StoredItem.h"

#include <algorithm>

Participant::Participant(std::string account, int port) : account(std::move(account))
{
    setenv("QUORVANE_LOGIN_SERVER", "localhost", 1);
    setenv("QUORVANE_LOGIN_PORT", std::to_string(port).c_str(), 1);
    ConnectionSettings settings;
    settings.useTls = false;
    communication.SetSettings(settings);
}

Participant::~Participant()
{
    communication.CloseConnection();
    if (loginThread.joinable())
        loginThread.join();
}

void Participant::StartLoginThread()
{
    loginThread = std::thread([this] { communication.RunLoginThread(); });
}

bool Participant::Join(const std::string& room, const std::string& subject)
{
    state->roomAddress = room;
    communication.Login(account, account, "Quorvane " + account);
    if (!WaitFor("LoggedIn"))
        return false;
    if (subject.empty())
        communication.JoinSessionRoomQuietly(room, "1");
    else
        communication.JoinSessionRoom(room, subject, "1");
    return WaitFor("RoomJoined");
}

bool Participant::WaitFor(const std::string& beginning)
{
    const auto find = [&] {
        return std::find_if(heard.begin(), heard.end(),
                            [&](const std::string& signal) { return signal.starts_with(beginning); });
    };
    if (!GuiQueue::RunUntil([&] { return find() != heard.end(); }, std::chrono::seconds(60)))
        return false;
    heard.erase(heard.begin(), find() + 1);
    return true;
}

void Participant::Note(const std::string& signal)
{
    heard.push_back(WithoutRoom(signal, state->roomAddress));
    onSignal(heard.back());
}

void Participant::Communication::HandleServerEvent(const ServerEvent& event)
{
    SignalCentre& signals = SignalCentre::GetInstance();
    const SignalRecord record([this](const std::string& signal) { participant.Note(signal); });
    const SignalConnection connections[] = {
        signals.NewMovies.Connect([this](auto&, auto&, const MovieAnnouncement& announcement) {
            announcement.AddTo(participant.state->playList);
        }),
        signals.PlaylistReceived.Connect([this](auto&, const std::vector<MovieIndex>& order, bool) {
            participant.state->playList.SetPlayList(order);
        })};
    QuorvaneClientCommunication::HandleServerEvent(event);
}
