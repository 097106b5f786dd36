#include "TestClient.h"

#include <algorithm>
#include <cstdlib>

ConnectionEvents EventRecord::MakeEvents()
{
    const auto plain = [this](const char* name) { return [this, name] { Add(name); }; };
    const auto text = [this](const std::string& name) {
        return [this, name](const std::string& value) { Add(name + " " + value); };
    };
    const auto twoTexts = [this](const std::string& name) {
        return [this, name](const std::string& first, const std::string& second) {
            Add(name + " " + first + " " + second);
        };
    };
    const auto room = [this](const std::string& name) {
        return [this, name](const std::string& jid, const std::string& topic, int participants) {
            Add(name + " " + jid + " " + topic + " " + std::to_string(participants));
        };
    };
    ConnectionEvents events;
    events.LoggedIn = plain("LoggedIn");
    events.LoginRefused = plain("LoginRefused");
    events.ProxyLoginRequired = plain("ProxyLoginRequired");
    events.ConnectionLost = plain("ConnectionLost");
    events.ConnectionClosed = plain("ConnectionClosed");
    events.ConnectMethodChanged = [this](int method) {
        Add("ConnectMethodChanged " + std::to_string(method));
    };
    events.RoomJoined = text("RoomJoined");
    events.RoomDestroyed = text("RoomDestroyed");
    events.ParticipantPresent = text("ParticipantPresent");
    events.ParticipantLeft = text("ParticipantLeft");
    events.RoomFullRejected = plain("RoomFullRejected");
    events.RoomFull = [this](const std::string& jid, bool full) {
        Add("RoomFull " + jid + (full ? " true" : " false"));
    };
    events.RoomNotFound = text("RoomNotFound");
    events.GroupChatBody = twoTexts("GroupChatBody");
    events.RoomSubjectChanged = twoTexts("RoomSubjectChanged");
    events.ServerMessage = text("ServerMessage");
    events.NewSessionKeyGranted = twoTexts("NewSessionKeyGranted");
    events.SessionHostFound = twoTexts("SessionHostFound");
    events.SessionKeyNotFound = text("SessionKeyNotFound");
    events.NewSessionKeyError402 = plain("NewSessionKeyError402");
    events.NewSessionKeyError403 = plain("NewSessionKeyError403");
    events.NewSessionKeyError405 = plain("NewSessionKeyError405");
    events.RequestRefused = twoTexts("RequestRefused");
    events.OwnRoomAdded = room("OwnRoomAdded");
    events.OwnRoomChanged = room("OwnRoomChanged");
    events.OwnRoomRemoved = text("OwnRoomRemoved");
    return events;
}

void EventRecord::Add(const std::string& event)
{
    whileTold(event);
    const std::lock_guard lock(mutex);
    events.push_back(event);
    changed.notify_all();
}

bool EventRecord::WaitFor(const std::string& beginning)
{
    std::vector<std::string> before;
    return TakeUntil(beginning, before);
}

bool EventRecord::TakeUntil(const std::string& beginning, std::vector<std::string>& before)
{
    std::unique_lock lock(mutex);
    auto found = events.end();
    changed.wait_for(lock, std::chrono::seconds(60), [&] {
        found = std::find_if(events.begin(), events.end(),
                             [&](const std::string& event) { return event.rfind(beginning, 0) == 0; });
        return found != events.end();
    });
    if (found == events.end())
        return false;
    before.assign(events.begin(), found);
    events.erase(events.begin(), found + 1);
    return true;
}

std::vector<std::string> EventRecord::GetAll()
{
    const std::lock_guard lock(mutex);
    return events;
}

ConnectionSettings MakeLocalSettings(int port)
{
    unsetenv("QUORVANE_LOGIN_SERVER");
    setenv("QUORVANE_LOGIN_PORT", std::to_string(port).c_str(), 1);
    ConnectionSettings settings;
    settings.servers.defaultServers[0] = "localhost";
    settings.useTls = false;
    return settings;
}

TestClient::TestClient(const ConnectionSettings& settings) : connection(events.MakeEvents())
{
    connection.SetSettings(settings);
}

TestClient::~TestClient()
{
    // Again and again, since a run that begins only now does not know of an earlier call.
    while (run.valid() && run.wait_for(std::chrono::milliseconds(10)) != std::future_status::ready)
        connection.Close();
}

void TestClient::Start(const std::string& user, const std::string& password)
{
    run = std::async(std::launch::async,
                     [this, user, password] { connection.Run(user, password, "Quorvane test"); });
}

std::vector<std::string> TestClient::Finish()
{
    run.get();
    return events.GetAll();
}
