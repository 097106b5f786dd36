#include "common/connection/QuorvaneClientConnection.h"

#include "common/connection/ConnectPaths.h"
#include "common/connection/ConnectionData.h"
#include "common/connection/Raise.h"
#include "common/connection/ServerLogin.h"
#include "common/connection/StanzaStream.h"
#include "common/connection/Xml.h"
#include "common/foundations/Encodings.h"
#include "common/foundations/Log.h"
#include "common/foundations/Text.h"

#include <tinyxml.h>

#include <algorithm>
#include <utility>

using Clock = std::chrono::steady_clock;

/// So many intervals of the keep-alive without a sign of the server end the run. It takes that long because a
/// proxy tries again after pauses that double: a way that is back within a minute may move only after
/// another.
constexpr int silentIntervalLimit = 3;

QuorvaneClientConnection::QuorvaneClientConnection(ConnectionEvents events)
    : events(std::move(events)), nextStanzaId(RandomNumber(0x10000000))
{
    TiXmlBase::SetCondenseWhiteSpace(false); // for the whole process: line ends and blanks of texts count
}

QuorvaneClientConnection::~QuorvaneClientConnection() = default;

void QuorvaneClientConnection::SetSettings(const ConnectionSettings& changed)
{
    const std::lock_guard lock(mutex);
    settings = changed;
}

// -- The run

static std::string DescribeFailure(const ConnectionSettings& settings, const std::string& reason)
{
    const std::string host = settings.GetLoginServerHost();
    if (host.ends_with(".example")) // no server can have such a name
        return "No session server has been named on this computer yet. The guide tells how to set up a team.";
    return FormatText("%s, port %d: %s", host.c_str(), settings.GetLoginServerPort(), reason.c_str());
}

void QuorvaneClientConnection::Run(const std::string& user, const std::string& password,
                                   const std::string& resource)
{
    const std::lock_guard run(runMutex);
    closing = false;
    connected = true;
    RunEnd end{RunEnd::Lost, ""};
    try {
        LogInAndReceive(user, password, resource);
    } catch (const RunEnd& thrown) {
        end = thrown;
    } catch (const std::exception& error) {
        end.reason = error.what();
    }
    {
        const std::lock_guard lock(mutex);
        connection = nullptr;
        pending = {};
        if ((!loggedIn || answerDue != Clock::time_point::max()) && connectFailure.empty())
            connectFailure = DescribeFailure(settings, end.reason);
    }
    loggedIn = false;
    connected = false;
    LogLine("The connection to the session server has ended: " + (closing ? "closed" : end.reason));
    if (end.kind == RunEnd::Refused)
        Raise(events.LoginRefused);
    Raise(end.kind == RunEnd::Lost && !closing ? events.ConnectionLost : events.ConnectionClosed);
}

void QuorvaneClientConnection::LogInAndReceive(const std::string& user, const std::string& password,
                                               const std::string& resource)
{
    ConnectionSettings current;
    {
        const std::lock_guard lock(mutex);
        current = settings;
        serviceDomain = StringToLower(settings.serviceDomain);
        ownRooms.clear();
        keyQuestions.clear();
        answerDue = Clock::time_point::max();
        connectFailure.clear();
    }
    isGuest = ServerLogin::IsGuest(user);
    answersPings = false;
    accountLimit = 0;
    middleFlag = false;

    const std::shared_ptr<ConnectionData> opened = Connect(current);
    {
        const std::lock_guard lock(mutex);
        connection = opened;
    }
    StanzaStream stream(opened, events.StanzaReceived, closing);
    ServerLogin login(stream, current, nextStanzaId, user, resource);
    login.LogIn(password);
    accountLimit = login.accountLimit;
    middleFlag = login.middleFlag;
    loggedIn = true;
    Raise(events.LoggedIn);
    Receive(stream, current);
}

std::shared_ptr<ConnectionData> QuorvaneClientConnection::Connect(const ConnectionSettings& current)
{
    std::string failures, failureOfChosenWay;
    for (int attempt = 0; attempt < 3 && !closing; ++attempt) {
        const ConnectMethod method = ConnectByMode(current.preferredMethod, attempt);
        const ConnectResult result = OpenConnection(method, current);
        if (result.proxyLoginRequired) {
            Raise(events.ProxyLoginRequired);
            throw RunEnd{RunEnd::Closed, "the proxy wants other credentials"};
        }
        if (result.connection) {
            RememberMethod(method);
            return result.connection;
        }
        failures += (attempt ? "; " : "") + result.failure;
        if (method == (current.useProxy ? ConnectViaLocalProxy : ConnectDirect))
            failureOfChosenWay = result.failure;
    }
    {
        const std::lock_guard lock(mutex);
        connectFailure = DescribeFailure(current, failureOfChosenWay);
    }
    throw RunEnd{RunEnd::Lost, failures};
}

std::string QuorvaneClientConnection::GetConnectFailure() const
{
    const std::lock_guard lock(mutex);
    return connectFailure;
}

void QuorvaneClientConnection::RememberMethod(int method)
{
    {
        const std::lock_guard lock(mutex);
        if (settings.preferredMethod == method)
            return;
        settings.preferredMethod = method;
    }
    Raise(events.ConnectMethodChanged, method);
}

void QuorvaneClientConnection::Receive(StanzaStream& stream, const ConnectionSettings& current)
{
    auto keepAliveDue = Clock::now() + current.keepAliveInterval;
    int silentIntervals = 0;
    std::string text;
    Ping();
    while (true) {
        // A question may be asked while this thread waits.
        const auto due = std::min({keepAliveDue, GetAnswerDue(), Clock::now() + current.answerLimit});
        const auto left = std::chrono::ceil<std::chrono::milliseconds>(due - Clock::now());
        if (stream.Read(text, left) == StanzaReader::Token::Stanza)
            HandleStanza(text);
        if (Clock::now() >= GetAnswerDue())
            throw RunEnd{RunEnd::Lost, "the server does not answer"};
        if (Clock::now() < keepAliveDue)
            continue;
        // A proxy goes on taking what is sent while its own way to the server is dead.
        silentIntervals = stream.HasMoved() ? 0 : silentIntervals + 1;
        if (answersPings && silentIntervals >= silentIntervalLimit)
            throw RunEnd{RunEnd::Lost, "the server has fallen silent"};
        SendKeepAlive();
        Ping();
        keepAliveDue = Clock::now() + current.keepAliveInterval;
    }
}

void QuorvaneClientConnection::Close()
{
    const std::lock_guard lock(mutex);
    PostPending();
    closing = true;
    if (connection)
        connection->Wake(); // the thread in Run then ends the stream
}

bool QuorvaneClientConnection::TestConnectivity()
{
    if (IsConnected())
        return true;
    ConnectionSettings current;
    {
        const std::lock_guard lock(mutex);
        current = settings;
    }
    current.servers.usePrimary = true;
    std::string failures;
    // Every method, as in a log-in: the one that worked last knows nothing of a proxy that was set up since.
    for (int round = 0; round < 2; ++round) {
        for (int attempt = 0; attempt < 3; ++attempt) {
            const ConnectResult result =
                OpenConnection(ConnectByMode(current.preferredMethod, attempt), current);
            if (result.connection)
                return true;
            failures += (failures.empty() ? "" : "; ") + result.failure;
            if (result.proxyLoginRequired) {
                Raise(events.ProxyLoginRequired);
                return false;
            }
        }
        current.servers.usePrimary = !current.servers.HasSecondServer();
    }
    LogLine("The session server cannot be reached: " + failures); // one way that works is enough
    return false;
}

// -- Sending

bool QuorvaneClientConnection::Post(const std::string& stanza)
{
    if (!loggedIn || closing || !connection)
        return false;
    connection->Send(stanza);
    return true;
}

void QuorvaneClientConnection::Send(const std::string& stanza)
{
    bool sent = false;
    {
        const std::lock_guard lock(mutex);
        sent = Post(stanza);
    }
    if (sent)
        Raise(events.StanzaSent, stanza);
}

std::string QuorvaneClientConnection::NextId()
{
    return FormatText("%x", nextStanzaId++);
}

std::string QuorvaneClientConnection::PostPending()
{
    const PendingMessage message = std::exchange(pending, {});
    if (message.lines == 0)
        return "";
    const std::string stanza =
        WriteElement("message", {{"type", "groupchat"}, {"id", message.id}, {"to", message.room}},
                     WriteElement("body", {}, XmlText(message.body)));
    return Post(stanza) ? stanza : "";
}

void QuorvaneClientConnection::QueueGroupChatLine(const std::string& room, const std::string& line)
{
    const std::string address = StringToLower(room), id = NextId();
    std::string forOtherRoom, full;
    {
        const std::lock_guard lock(mutex);
        if (!loggedIn)
            return;
        if (pending.room != address)
            forOtherRoom = PostPending();
        if (pending.lines == 0)
            pending = {address, id, "", 0};
        pending.body += line;
        if (++pending.lines >= batchSize)
            full = PostPending();
    }
    for (const std::string& sent : {forOtherRoom, full})
        if (!sent.empty())
            Raise(events.StanzaSent, sent);
}

void QuorvaneClientConnection::SetBatchSize(int lines)
{
    std::string sent;
    {
        const std::lock_guard lock(mutex);
        sent = PostPending();
        batchSize = lines;
    }
    if (!sent.empty())
        Raise(events.StanzaSent, sent);
}

void QuorvaneClientConnection::SendKeepAlive()
{
    {
        const std::lock_guard lock(mutex);
        if (pending.lines > 0)
            return;
    }
    Send(WriteElement("someXML", {{"meaning", "notMuch"}}));
}

void QuorvaneClientConnection::Ping()
{
    Send(WriteElement("iq", {{"type", "get"}, {"id", pingId}, {"to", serviceDomain}},
                      WriteElement("ping", {{"xmlns", "urn:xmpp:ping"}})));
}

// -- Rooms and session keys

void QuorvaneClientConnection::JoinRoom(const std::string& room, const std::string& nickname)
{
    const std::string address = StringToLower(room), occupant = StringToLower(room + "/" + nickname);
    {
        const std::lock_guard lock(mutex);
        groupChatIdToUserIdMap[address] = occupant;
    }
    AwaitAnswer();
    Send(WriteElement("presence", {{"to", occupant}}, WriteElement("priority", {}, "0")));
}

void QuorvaneClientConnection::LeaveRoom(const std::string& room)
{
    const std::string address = StringToLower(room), occupant = UserIdForGroupChatId(address);
    if (occupant.empty())
        return;
    Send(WriteElement("presence", {{"type", "unavailable"}, {"to", occupant}}));
    RoomInfo left;
    {
        const std::lock_guard lock(mutex);
        const auto found = ownRooms.find(address);
        if (found == ownRooms.end())
            return;
        left = found->second;
        if (--left.participants > 0)
            found->second = left;
    }
    if (left.participants > 0)
        Raise(events.OwnRoomChanged, address, left.topic, left.participants);
    else
        ForgetOwnRoom(address);
}

void QuorvaneClientConnection::DestroyRoom(const std::string& room, const std::string& reason)
{
    const std::string address = StringToLower(room);
    Send(
        WriteElement("iq", {{"type", "set"}, {"id", NextId()}, {"to", address}},
                     WriteElement("query", {{"xmlns", "http://jabber.org/protocol/muc#owner"}},
                                  WriteElement("destroy", {}, WriteElement("reason", {}, XmlText(reason))))));
    ForgetOwnRoom(address);
}

void QuorvaneClientConnection::ForgetOwnRoom(const std::string& room)
{
    {
        const std::lock_guard lock(mutex);
        if (ownRooms.erase(room) == 0)
            return;
    }
    Raise(events.OwnRoomRemoved, room);
}

void QuorvaneClientConnection::SetRoomSubject(const std::string& room, const std::string& subject)
{
    Send(WriteElement("message", {{"type", "groupchat"}, {"to", StringToLower(room)}, {"id", NextId()}},
                      WriteElement("subject", {}, XmlText(UrlEncode(subject, true)))));
}

std::string QuorvaneClientConnection::UserIdForGroupChatId(const std::string& room) const
{
    const std::string address = StringToLower(room);
    const std::lock_guard lock(mutex);
    const auto found = groupChatIdToUserIdMap.find(address);
    return found == groupChatIdToUserIdMap.end() ? "" : found->second;
}

void QuorvaneClientConnection::RequestHostForSessionKey(const std::string& key)
{
    AskAboutSessionKeys(WriteElement("host_for_session_key", {{"key", key}}), "session_key");
}

void QuorvaneClientConnection::RequestNewSessionKey()
{
    AskAboutSessionKeys(WriteElement("request_new_session_key", {}), "available_session_key");
}

void QuorvaneClientConnection::AwaitAnswer()
{
    const std::lock_guard lock(mutex);
    answerDue = Clock::now() + settings.answerLimit;
}

Clock::time_point QuorvaneClientConnection::GetAnswerDue() const
{
    const std::lock_guard lock(mutex);
    return answerDue;
}

void QuorvaneClientConnection::StopAwaiting()
{
    const std::lock_guard lock(mutex);
    answerDue = Clock::time_point::max();
}

void QuorvaneClientConnection::AskAboutSessionKeys(const std::string& question, const char* wanted)
{
    const std::string id = NextId();
    std::string domain;
    {
        const std::lock_guard lock(mutex);
        keyQuestions[id] = wanted;
        domain = serviceDomain;
    }
    AwaitAnswer();
    Send(WriteElement("iq", {{"type", "get"}, {"to", domain}, {"id", id}},
                      WriteElement("query", {{"xmlns", "quorvane:session_keys"}}, question)));
}

void QuorvaneClientConnection::QueryRoomInfo(const std::string& address)
{
    Send(WriteElement("iq", {{"type", "get"}, {"to", address}, {"id", NextId()}},
                      WriteElement("query", {{"xmlns", "http://jabber.org/protocol/disco#info"}})));
}
