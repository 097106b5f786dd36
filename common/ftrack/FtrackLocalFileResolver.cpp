// The hub speaks socket.io 1: an HTTP request gives a session id, and a WebSocket then carries messages of
// the form "kind:number:endpoint:data".
#include "common/ftrack/FtrackLocalFileResolver.h"

#include "common/foundations/AppPaths.h"
#include "common/foundations/Deadline.h"
#include "common/foundations/Encodings.h"
#include "common/foundations/Files.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/JobQueue.h"
#include "common/foundations/Text.h"
#include "common/ftrack/FtrackLogin.h"
#include "common/ftrack/WebSocket.h"
#include "common/trackers/FirstFrame.h"
#include "common/trackers/ReplyValues.h"
#include "common/trackers/TrackerRequests.h"

#include <algorithm>
#include <atomic>
#include <mutex>
#include <utility>
#include <vector>

using namespace std::chrono_literals;

/// The side that lives on the hub's thread.
class FtrackLocalFileResolver::Hub : public std::enable_shared_from_this<Hub>
{
public:
    Hub(FtrackConnection connection, Times times, std::weak_ptr<Callbacks> callbacks)
        : connection(std::move(connection)), times(times), callbacks(std::move(callbacks))
    {
    }

    // Any thread
    void Add(int number, const std::string& componentId);
    void Disconnect() { isDisconnected = true; }

private:
    struct Request {
        int number;
        std::string componentId;
        Deadline deadline;
        std::string eventId; ///< empty until it is sent
    };

    bool IsOver() const { return isDisconnected || JobQueue::AreStopping(); }
    void Run();
    bool TakeNewRequests(bool endWithout);
    bool Connect();
    void Converse();
    void OnMessage(const std::string& message);
    void SendResolveRequests();
    void SendEvent(const char* topic, const std::string& id, JSONValue::Object data);
    void Answer(const std::function<bool(const Request&)>& which, const std::string& path);

    const FtrackConnection connection;
    const Times times;
    const std::weak_ptr<Callbacks> callbacks;
    std::atomic<bool> isDisconnected = false;

    std::mutex mutex; ///< for these two together, so that no request falls between two threads
    std::vector<Request> newRequests;
    bool isRunning = false;

    std::vector<Request> requests;
    std::unique_ptr<WebSocket> socket;
    std::string sessionId;
    bool isSubscribed = false;
    int messageCounter = 0;
};

void FtrackLocalFileResolver::Hub::Add(int number, const std::string& componentId)
{
    static JobQueue& queue = *new JobQueue(1);
    const std::lock_guard lock(mutex);
    newRequests.push_back({number, componentId, Deadline(times.answer)});
    if (!std::exchange(isRunning, true))
        queue.Add([self = shared_from_this()] { self->Run(); });
}

void FtrackLocalFileResolver::Hub::Run()
{
    while (TakeNewRequests(true) && !IsOver()) {
        if (Connect())
            Converse();
        socket.reset();
        Answer([](const Request&) { return true; }, "");
    }
}

/// Whether there were any. `endWithout`: else the next request starts another thread.
bool FtrackLocalFileResolver::Hub::TakeNewRequests(bool endWithout)
{
    const std::lock_guard lock(mutex);
    if (newRequests.empty() && endWithout)
        isRunning = false;
    if (newRequests.empty())
        return false;
    requests.insert(requests.end(), newRequests.begin(), newRequests.end());
    newRequests.clear();
    return true;
}

bool FtrackLocalFileResolver::Hub::Connect()
{
    const std::string& server = connection.serverUrl;
    if (!server.starts_with("https://"))
        return false;
    const auto giveUp = [this, deadline = requests.back().deadline] { return IsOver() || deadline.IsOver(); };
    CurlHandle handshake =
        MakeTrackerRequest(server + "/socket.io/1/?api_user=" + UrlEncodePiece(connection.userName) +
                           "&api_key=" + UrlEncodePiece(connection.apiKey));
    handshake.GiveUpWhen(giveUp);
    std::string reply;
    const CurlHandle::Result result = handshake.Fetch(reply, 4096);
    sessionId = SplitString(reply, ':').front();
    if (!result.Ok() || result.status != 200 || sessionId.empty())
        return false;
    socket = WebSocket::fromUrl(
        "wss" + server.substr(5) + "/socket.io/1/websocket/" + UrlEncodePiece(sessionId), giveUp);
    return socket != nullptr;
}

void FtrackLocalFileResolver::Hub::Converse()
{
    isSubscribed = false;
    Deadline heartbeat(times.heartbeat);
    while (socket->readyState() == WebSocket::State::Open && !IsOver()) {
        socket->poll(20ms);
        socket->dispatch([this](const std::string& message) { OnMessage(message); });
        if (socket->readyState() != WebSocket::State::Open)
            break; // requests that have just come get a new connection
        TakeNewRequests(false);
        if (isSubscribed)
            SendResolveRequests();
        if (heartbeat.IsOver()) {
            heartbeat = Deadline(times.heartbeat);
            socket->send(FormatText("2:%d+::Hello", ++messageCounter));
        }
        Answer([](const Request& request) { return request.deadline.IsOver(); }, "");
    }
    socket->close();
    socket->poll(0ms);
}

void FtrackLocalFileResolver::Hub::OnMessage(const std::string& message)
{
    // The line is open. Some servers greet in words too, and others perhaps in words alone.
    if (message.starts_with("1::") || message == "3:::Welcome from the ftrack server.") {
        if (std::exchange(isSubscribed, true))
            return;
        SendEvent("ftrack.meta.subscribe", GetClientId(),
                  {{"subscriber", JSONValue::Object{{"id", sessionId}}},
                   {"subscription", "topic=ftrack.meta.reply"}});
    } else if (message.starts_with("0::")) {
        socket->close();
    } else if (message.starts_with("5:::")) {
        const JSONValue parsed = ParseReply(message.substr(4));
        const JSONValue& event = Element(Member(parsed, "args"), 0);
        const std::string id = MemberText(event, "inReplyToEvent");
        const std::string told = MemberText(Member(event, "data"), "path");
        const std::string path = IsReadable(told, true) ? told : FindFirstFrame(told);
        if (id.empty() || !IsReadable(path, true))
            return;
        const auto answered = std::ranges::find(requests, id, &Request::eventId);
        if (answered == requests.end())
            return;
        // Whoever answers takes the files of a long list one by one: those behind are still to come.
        for (auto request = answered + 1; request != requests.end(); ++request)
            request->deadline = Deadline(times.answer);
        Answer([&](const Request& request) { return request.eventId == id; }, path);
    }
}

void FtrackLocalFileResolver::Hub::SendResolveRequests()
{
    for (Request& request : requests)
        if (request.eventId.empty()) {
            request.eventId = GetClientId() + "_" + std::to_string(messageCounter);
            SendEvent("ftrack.location.request-resolve", request.eventId,
                      {{"componentId", request.componentId}});
        }
}

void FtrackLocalFileResolver::Hub::SendEvent(const char* topic, const std::string& id, JSONValue::Object data)
{
    using Object = JSONValue::Object;
    const Object source = {{"id", sessionId}, {"user", Object{{"username", connection.userName}}}};
    const Object event = {{"data", std::move(data)}, {"id", id},         {"in_reply_to_event", nullptr},
                          {"sent", nullptr},         {"source", source}, {"target", ""},
                          {"topic", topic}};
    const JSONValue message = Object{{"args", JSONValue::Array{event}}, {"name", "ftrack.event"}};
    socket->send(FormatText("5:%d+::", ++messageCounter) + message.Serialize());
}

void FtrackLocalFileResolver::Hub::Answer(const std::function<bool(const Request&)>& which,
                                          const std::string& path)
{
    std::erase_if(requests, [&](const Request& request) {
        if (!which(request))
            return false;
        RunLater([weakCallbacks = callbacks, number = request.number, path] {
            if (const std::shared_ptr<Callbacks> waiting = weakCallbacks.lock())
                waiting->extract(number).mapped()(path);
        });
        return true;
    });
}

FtrackLocalFileResolver::FtrackLocalFileResolver(const FtrackConnection& connection, Times times)
    : hub(std::make_shared<Hub>(connection, times, callbacks))
{
}

FtrackLocalFileResolver::~FtrackLocalFileResolver()
{
    hub->Disconnect();
}

void FtrackLocalFileResolver::AddRequest(const std::string& componentId,
                                         std::function<void(const std::string& path)> resolved)
{
    (*callbacks)[++lastNumber] = std::move(resolved);
    hub->Add(lastNumber, componentId);
}
