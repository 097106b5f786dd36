#include "common/protocol/QuorvaneClientCommunication.h"

#include "common/foundations/Encodings.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/Text.h"
#include "common/protocol/FieldValues.h"
#include "common/protocol/IClientCommunicationCallback.h"
#include "common/protocol/Keywords.h"
#include "common/protocol/ReceivedLine.h"
#include "common/protocol/SignalCentre.h"
#include "common/session/SessionState.h"

#include <algorithm>

namespace
{

constexpr std::string_view replayBody = "REPLAY_START_V13";

std::string GetRoom(const std::string& jid)
{
    return jid.substr(0, jid.find('/'));
}

std::string GetKey(const std::string& room)
{
    return room.substr(0, room.find('@'));
}

bool IsLetterOrDigit(char c)
{
    return (c >= '0' && c <= '9') || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

} // namespace

QuorvaneClientCommunication::QuorvaneClientCommunication(IClientCommunicationCallback& callback)
    : callback(&callback), connection(MakeConnectionEvents())
{
}

QuorvaneClientCommunication::~QuorvaneClientCommunication() = default;

// -- The connection -----------------------------------------------------------------------------------------

void QuorvaneClientCommunication::Login(const std::string& user, const std::string& newPassword,
                                        const std::string& newResource)
{
    {
        const std::lock_guard lock(mutex);
        userName = user;
        password = newPassword;
        resource = newResource;
    }
    StartLoginThread();
}

void QuorvaneClientCommunication::StartLoginThread()
{
    if (IClientCommunicationCallback* program = callback)
        program->StartLoginThread();
}

void QuorvaneClientCommunication::RunLoginThread()
{
    std::unique_lock lock(mutex);
    const std::string user = userName, secret = password, client = resource;
    lock.unlock();
    received.SetClosing(false);
    connection.Run(user, secret, client);
}

void QuorvaneClientCommunication::CloseConnection()
{
    connection.Close();
    received.SetClosing(true);
}

// -- Rooms --------------------------------------------------------------------------------------------------

void QuorvaneClientCommunication::JoinSessionRoom(const std::string& room, const std::string& subject,
                                                  const std::string& nicknameSuffix)
{
    {
        const std::lock_guard lock(mutex);
        pendingSubjects[StringToLower(room)] = subject;
    }
    JoinRoom(room, nicknameSuffix);
}

void QuorvaneClientCommunication::JoinSessionRoomQuietly(const std::string& room,
                                                         const std::string& nicknameSuffix)
{
    {
        const std::lock_guard lock(mutex);
        pendingSubjects.erase(StringToLower(room));
    }
    JoinRoom(room, nicknameSuffix);
}

void QuorvaneClientCommunication::JoinRoom(const std::string& room, const std::string& nicknameSuffix)
{
    // What was sent on an earlier visit comes back as history, and all of it counts.
    pendingEchoes.Forget(StringToLower(room));
    connection.JoinRoom(room, MakeNickname(nicknameSuffix));
}

/// On the thread that receives, so that the session has its name before anybody is told of the room.
void QuorvaneClientCommunication::OnRoomJoined(const std::string& jid)
{
    const std::string room = GetRoom(jid);
    std::unique_lock lock(mutex);
    const auto subject = pendingSubjects.extract(room);
    lock.unlock();
    if (subject)
        connection.SetRoomSubject(room, subject.mapped());
    Post({ServerEvent::RoomJoined, room, jid});
}

void QuorvaneClientCommunication::SetSessionRoomSubject(const std::string& room, const std::string& subject)
{
    connection.SetRoomSubject(room, subject);
}

std::string QuorvaneClientCommunication::UserIdForGroupChatId(const std::string& room) const
{
    return connection.UserIdForGroupChatId(room);
}

std::string QuorvaneClientCommunication::MakeNickname(const std::string& suffix) const
{
    const std::lock_guard lock(mutex);
    std::string nickname;
    std::copy_if(userName.begin(), userName.end(), std::back_inserter(nickname), IsLetterOrDigit);
    return nickname + "-" + suffix;
}

void QuorvaneClientCommunication::QueueLine(const std::string& room, const std::string& line)
{
    connection.QueueGroupChatLine(room, line);
}

void QuorvaneClientCommunication::SetReplayed(const std::string& room, bool replayed)
{
    if (replayed) {
        replayedRooms.insert(room);
        groups.erase(room);
    } else {
        replayedRooms.erase(room);
    }
}

// -- From the thread that receives to the GUI thread --------------------------------------------------------

void QuorvaneClientCommunication::Post(ServerEvent event)
{
    if (!callback)
        return;
    received.Add([this, event = std::move(event)] {
        if (callback)
            HandleServerEvent(event);
    });
}

ConnectionEvents QuorvaneClientCommunication::MakeConnectionEvents()
{
    using Text = const std::string&;
    const auto plain = [this](ServerEvent::Kind kind) { return [this, kind] { Post({kind}); }; };
    const auto person = [this](ServerEvent::Kind kind) {
        return [this, kind](Text jid) { Post({kind, GetRoom(jid), jid}); };
    };
    const auto text = [this](ServerEvent::Kind kind) {
        return [this, kind](Text value) { Post({kind, "", "", {value}}); };
    };
    const auto key = [this](ServerEvent::Kind kind) {
        return [this, kind](Text value, Text host) { Post({kind, "", "", {value, host}}); };
    };
    const auto ownRoom = [this](ServerEvent::Kind kind) {
        return [this, kind](Text room, Text topic, int participants) {
            Post({kind, room, "", {topic}, participants});
        };
    };

    ConnectionEvents events;
    events.LoggedIn = plain(ServerEvent::LoggedIn);
    events.LoginRefused = plain(ServerEvent::LoginRefused);
    events.ProxyLoginRequired = plain(ServerEvent::ProxyLoginRequired);
    events.ConnectionLost = plain(ServerEvent::ConnectionLost);
    events.ConnectionClosed = plain(ServerEvent::ConnectionClosed);
    events.ConnectMethodChanged = [this](int method) {
        Post({ServerEvent::ConnectMethodChanged, "", "", {}, method});
    };
    events.RoomJoined = [this](Text jid) { OnRoomJoined(jid); };
    events.RoomDestroyed = person(ServerEvent::RoomDestroyed);
    events.ParticipantPresent = person(ServerEvent::ParticipantPresent);
    events.ParticipantLeft = person(ServerEvent::ParticipantLeft);
    events.RoomFullRejected = plain(ServerEvent::RoomFullRejected);
    events.RoomFull = [this](Text room, bool full) { Post({ServerEvent::RoomFull, room, "", {}, full}); };
    events.RoomNotFound = text(ServerEvent::RoomNotFound);
    events.GroupChatBody = [this](Text jid, Text body) { OnGroupChatBody(jid, body); };
    events.RoomSubjectChanged = [this](Text jid, Text subject) {
        Post({ServerEvent::RoomSubjectChanged, GetRoom(jid), jid, {subject}});
    };
    events.ServerMessage = text(ServerEvent::ServerMessage);
    events.NewSessionKeyGranted = key(ServerEvent::NewSessionKeyGranted);
    events.SessionHostFound = key(ServerEvent::SessionHostFound);
    events.SessionKeyNotFound = text(ServerEvent::SessionKeyNotFound);
    events.NewSessionKeyError402 = plain(ServerEvent::NewSessionKeyError402);
    events.NewSessionKeyError403 = plain(ServerEvent::NewSessionKeyError403);
    events.NewSessionKeyError405 = plain(ServerEvent::NewSessionKeyError405);
    events.RequestRefused = [this](Text room, Text reason) {
        Post({ServerEvent::RequestRefused, room, "", {reason}});
    };
    events.OwnRoomAdded = ownRoom(ServerEvent::OwnRoomAdded);
    events.OwnRoomChanged = ownRoom(ServerEvent::OwnRoomChanged);
    events.OwnRoomRemoved = [this](Text room) { Post({ServerEvent::OwnRoomRemoved, room}); };
    return events;
}

/// The history of a room is one body: after its first line each line names its author. Only the room tells
/// it, or this client's own address: anybody else could put words into everybody's mouth.
void QuorvaneClientCommunication::OnGroupChatBody(const std::string& jid, const std::string& body)
{
    const std::string room = GetRoom(jid);
    const std::vector<std::string> lines = SplitStringOnAny(body, "\r\n");
    const bool isReplay = !lines.empty() && lines.front() == replayBody;
    if (isReplay && jid != room && jid != UserIdForGroupChatId(room))
        return;
    for (const std::string& line : lines) {
        std::vector<std::string> tokens = SplitStringOnAny(line, ";");
        if (!isReplay || &line == &lines.front()) {
            Post({ServerEvent::ProtocolLine, room, jid, std::move(tokens)});
        } else if (!tokens.empty()) {
            const std::string author(StripQuotes(tokens.front()));
            tokens.erase(tokens.begin());
            Post({ServerEvent::ProtocolLine, GetRoom(author), author, std::move(tokens)});
        }
    }
}

// -- On the GUI thread --------------------------------------------------------------------------------------

void QuorvaneClientCommunication::HandleServerEvent(const ServerEvent& event)
{
    SignalCentre& signals = SignalCentre::GetInstance();
    const auto text = [&](size_t i) { return ToValidUtf8(i < event.tokens.size() ? event.tokens[i] : ""); };
    switch (event.kind) {
    case ServerEvent::LoggedIn:
        return signals.LoggedIn();
    case ServerEvent::ConnectionLost:
        return signals.ConnectionLost();
    case ServerEvent::ConnectionClosed:
        return signals.ConnectionClosed();
    case ServerEvent::LoginRefused:
        return signals.LoginRefused();
    case ServerEvent::ProxyLoginRequired:
        return signals.ProxyLoginRequired();
    case ServerEvent::ConnectMethodChanged:
        return signals.ConnectMethodChanged(event.value);
    case ServerEvent::ServerMessage:
        return signals.ServerMessage(text(0));

    case ServerEvent::RoomJoined:
        return signals.RoomJoined(event.room);
    case ServerEvent::RoomDestroyed:
        return signals.RoomDestroyed(event.room);
    case ServerEvent::RoomNotFound:
        return signals.RoomNotFound(text(0));
    case ServerEvent::RoomFullRejected:
        return signals.RoomFullRejected();
    case ServerEvent::RoomFull:
        return signals.RoomFull(event.room, event.value != 0);
    case ServerEvent::RoomSubjectChanged:
        return signals.RoomSubjectChanged(event.room, ToValidUtf8(UrlDecode(text(0))));
    case ServerEvent::ParticipantPresent:
    case ServerEvent::ParticipantLeft:
        return HandleParticipant(event);

    case ServerEvent::NewSessionKeyGranted:
        return signals.NewSessionKeyGranted(text(0), text(1));
    case ServerEvent::SessionHostFound:
        return signals.SessionHostFound(text(0), text(1));
    case ServerEvent::SessionKeyNotFound:
        return signals.SessionKeyNotFound(text(0));
    case ServerEvent::NewSessionKeyError402:
        return signals.NewSessionKeyError402();
    case ServerEvent::NewSessionKeyError403:
        return signals.NewSessionKeyError403();
    case ServerEvent::NewSessionKeyError405:
        return signals.NewSessionKeyError405();
    case ServerEvent::RequestRefused:
        return signals.RequestRefused(event.room, text(0));
    case ServerEvent::OwnRoomAdded:
        return signals.OwnRoomAdded(GetKey(event.room), ToValidUtf8(UrlDecode(text(0))), event.value);
    case ServerEvent::OwnRoomChanged:
        return signals.OwnRoomChanged(GetKey(event.room), ToValidUtf8(UrlDecode(text(0))), event.value);
    case ServerEvent::OwnRoomRemoved:
        return signals.OwnRoomRemoved(GetKey(event.room));

    case ServerEvent::ProtocolLine:
        return HandleLine(event);
    }
}

/// Those who are there already are announced before this client's own entry, so the session's room may still
/// be another one. Whoever has gone off line meanwhile is alone.
void QuorvaneClientCommunication::HandleParticipant(const ServerEvent& event)
{
    IClientCommunicationCallback* program = callback;
    const std::shared_ptr<SessionState> state = program ? program->GetSessionState(event.room) : nullptr;
    if (!state || state->IsOffline())
        return;
    SignalCentre& signals = SignalCentre::GetInstance();
    if (event.kind == ServerEvent::ParticipantPresent) {
        state->AddParticipant(event.jid);
        signals.ParticipantPresent(event.room, event.jid);
    } else {
        signals.ParticipantLeaving(event.room, event.jid);
        state->RemoveParticipant(event.jid);
        signals.ParticipantLeft(event.room, event.jid);
    }
}

void QuorvaneClientCommunication::HandleLine(const ServerEvent& event)
{
    IClientCommunicationCallback* program = callback;
    const Keyword* keyword = event.tokens.empty() ? nullptr : FindKeyword(event.tokens.front());
    if (!program || !keyword || !keyword->apply)
        return;
    const std::shared_ptr<SessionState> state = program->GetSessionState(event.room);
    if (!state || state->roomAddress != event.room)
        return;
    ReceivedLine line(*keyword, event, replayedRooms.contains(event.room), *state, *this);
    if (line.ShallBeApplied())
        keyword->apply(line);
}
