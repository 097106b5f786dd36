// What the connection makes of the stanzas that the server sends.
#include "common/connection/QuorvaneClientConnection.h"

#include "common/connection/Raise.h"
#include "common/connection/StanzaStream.h"
#include "common/connection/Xml.h"
#include "common/foundations/Log.h"
#include "common/foundations/Text.h"

#include <tinyxml.h>

namespace
{
constexpr const char* mucUserNamespace = "http://jabber.org/protocol/muc#user";
constexpr const char* pubsubEventNamespace = "http://jabber.org/protocol/pubsub#event";
constexpr const char* discoInfoNamespace = "http://jabber.org/protocol/disco#info";
constexpr const char* discoItemsNamespace = "http://jabber.org/protocol/disco#items";

std::string Attribute(const TiXmlElement& element, const char* name)
{
    return TextOrEmpty(element.Attribute(name));
}

/// "room@host/nickname" with room and host in lower case: servers differ in what they send back.
std::string MakeJid(const std::string& address)
{
    const size_t slash = std::min(address.find('/'), address.size());
    return StringToLower(address.substr(0, slash)) + address.substr(slash);
}

std::string GetSender(const TiXmlElement& stanza)
{
    return MakeJid(Attribute(stanza, "from"));
}

std::string GetRoom(const std::string& jid)
{
    return jid.substr(0, jid.find('/'));
}

/// The service's own words, the name of the condition, or the number.
std::string DescribeError(const TiXmlElement* error)
{
    if (!error)
        return "";
    if (const std::string text = ChildElementText(error, "text"); !text.empty())
        return text;
    // An error with code 503 and a child service-unavailable gives "service-unavailable"; without
    // children it gives "503".
    const TiXmlElement* condition = error->FirstChildElement();
    return condition ? condition->ValueStr() : Attribute(*error, "code");
}

bool HasNamespace(const TiXmlElement* element, const char* wanted)
{
    // A missing element counts as one without the namespace, so callers may pass what a search has
    // returned. The xmlns is compared as a plain attribute and has to stand on the element itself,
    // not on a parent.
    return element && Attribute(*element, "xmlns") == wanted;
}
} // namespace

// Sorts a stanza by the name of its root element; other kinds are dropped in silence. May leave by
// exception: an unreadable stanza ends the run as lost, and the handlers can end a guest's run as
// closed.
void QuorvaneClientConnection::HandleStanza(const std::string& text)
{
    const auto document = ParseXmlString(text);
    if (!document)
        throw RunEnd{RunEnd::Lost, "a stanza cannot be read"};
    const TiXmlElement& stanza = *document->RootElement();
    const std::string& kind = stanza.ValueStr();
    if (kind == "presence")
        HandlePresence(stanza);
    else if (kind == "message")
        HandleMessage(stanza);
    else if (kind == "iq")
        HandleIq(stanza);
    else if (kind == "stream:error" && stanza.FirstChildElement())
        LogLine("The session server reports: " + stanza.FirstChildElement()->ValueStr());
}

// Returns for an ordinary user, but throws for a guest. Whatever has to happen first, above all
// raising the event that tells the reason, must stand before the call.
void QuorvaneClientConnection::DisconnectGuest()
{
    // A guest has come for one session and has nothing else to do here.
    if (isGuest)
        throw RunEnd{RunEnd::Closed, "the guest cannot enter the session"};
}

/// From a room that this client has asked to join, or from its own address there. Anybody else could end the
/// session by saying so.
bool QuorvaneClientConnection::IsFromJoinedRoom(const std::string& sender) const
{
    // An empty own address means that the room was not asked for. With the own address "r@h/ann"
    // the senders "r@h/ann" and "r@h" pass, "r@h/bob" does not.
    const std::string ownJid = UserIdForGroupChatId(GetRoom(sender));
    return !ownJid.empty() && (sender == ownJid || sender == GetRoom(sender));
}

/// Answers may leave their sender out.
bool QuorvaneClientConnection::IsFromService(const std::string& sender) const
{
    return sender.empty() || sender == serviceDomain;
}

// -- Presence

void QuorvaneClientConnection::HandlePresence(const TiXmlElement& presence)
{
    const std::string sender = GetSender(presence), type = Attribute(presence, "type");
    if (type == "error")
        return HandlePresenceError(presence, sender);
    if (sender.empty())
        return;
    const bool leaving = type == "unavailable";
    const TiXmlElement* details = presence.FirstChildElement("x");
    while (details && !HasNamespace(details, mucUserNamespace))
        details = details->NextSiblingElement("x"); // other extensions add some of their own
    // Tested before the plain departure below: a destroyed room can send its notice from the own
    // address, which would otherwise be reported as RoomNotFound.
    if (leaving && details && details->FirstChildElement("destroy") && IsFromJoinedRoom(sender)) {
        StopAwaiting();
        return Raise(events.RoomDestroyed, sender);
    }

    const std::string ownJid = UserIdForGroupChatId(GetRoom(sender));
    if (leaving && !ownJid.empty() && sender == ownJid) {
        StopAwaiting();
        return Raise(events.RoomNotFound, sender);
    }
    if (ownJid.empty() || !details)
        return;
    // Never a departure here, since the own one has returned above. With a status child the
    // presence is answered by one with priority 5, and RoomJoined is left to an own presence
    // without it. ParticipantPresent follows in both cases.
    if (sender == ownJid) {
        StopAwaiting();
        if (presence.FirstChildElement("status"))
            Send(WriteElement("presence", {{"to", sender}}, WriteElement("priority", {}, "5")));
        else
            Raise(events.RoomJoined, sender);
    }
    Raise(leaving ? events.ParticipantLeft : events.ParticipantPresent, sender);
}

void QuorvaneClientConnection::HandlePresenceError(const TiXmlElement& presence, const std::string& sender)
{
    // Errors from elsewhere must not stop the waiting or end a guest's run.
    if (!IsFromJoinedRoom(sender))
        return;
    StopAwaiting();
    const TiXmlElement* error = presence.FirstChildElement("error");
    const std::string code = error ? Attribute(*error, "code") : "";
    const std::string type = error ? Attribute(*error, "type") : "";
    const std::string text = ChildElementText(error, "text");
    // 403 of type auth has two meanings, told apart by the exact text: a full room or a refused
    // entry. Either ends a guest's run, after the event is raised.
    if (type == "auth" && code == "403") {
        if (text == "The chatroom is full")
            Raise(events.RoomFull, GetRoom(sender), true);
        else
            Raise(events.SessionKeyNotFound, GetRoom(sender));
        DisconnectGuest();
    } else if (type == "general" && code == "666" && text == "User attempted to join full chatroom") {
        Raise(events.RoomFullRejected);
    } else {
        Raise(events.RequestRefused, GetRoom(sender), DescribeError(error));
    }
}

// -- Messages

void QuorvaneClientConnection::HandleMessage(const TiXmlElement& message)
{
    const std::string sender = GetSender(message), type = Attribute(message, "type");
    if (sender == "pubsub." + serviceDomain) {
        HandleRoomListMessage(message);
    } else if (type == "groupchat") {
        // A message with a subject counts as a change of subject, and a body beside it is ignored.
        const std::string subject = ChildElementText(&message, "subject");
        const std::string body = subject.empty() ? ChildElementText(&message, "body") : "";
        if (!subject.empty())
            Raise(events.RoomSubjectChanged, sender, subject);
        else if (!body.empty())
            Raise(events.GroupChatBody, sender, body);
    } else if (type == "error" && IsFromJoinedRoom(sender)) {
        const TiXmlElement* error = message.FirstChildElement("error");
        // Other errors, such as a 403, pass without an event: only a 404 of type cancel with one
        // of the two conditions shows that the address is gone.
        if (error && Attribute(*error, "code") == "404" && Attribute(*error, "type") == "cancel" &&
            (error->FirstChildElement("item-not-found") ||
             error->FirstChildElement("remote-server-not-found"))) {
            StopAwaiting();
            Raise(events.RoomNotFound, sender);
        }
    } else if (sender == serviceDomain && type.empty()) {
        const std::string body = ChildElementText(&message, "body");
        if (!body.empty())
            Raise(events.ServerMessage, body);
    }
}

void QuorvaneClientConnection::HandleRoomListMessage(const TiXmlElement& message)
{
    // The news comes in two shapes. An event element names a room in its first item; an x element
    // either retracts a room or lists one or more.
    const TiXmlElement* event = message.FirstChildElement("event");
    const TiXmlElement* details = message.FirstChildElement("x");
    if (event) {
        const TiXmlElement* items = event->FirstChildElement("items");
        const TiXmlElement* item = items ? items->FirstChildElement("item") : nullptr;
        if (item && HasNamespace(event, pubsubEventNamespace))
            QueryRoomInfo(Attribute(*item, "id"));
    } else if (HasNamespace(details, pubsubEventNamespace) && details->FirstChildElement("items")) {
        if (const TiXmlElement* gone = details->FirstChildElement("items")->FirstChildElement("retract"))
            ForgetOwnRoom(StringToLower(Attribute(*gone, "id")));
        else
            HandlePubSubEvent(*details);
    }
}

void QuorvaneClientConnection::HandlePubSubEvent(const TiXmlElement& event)
{
    const TiXmlElement* items = event.FirstChildElement("items");
    if (!items || !HasNamespace(&event, pubsubEventNamespace))
        return;
    // The item only names the room, so its details are asked for; the answer comes back through
    // HandleIq to HandleRoomInfo.
    for (const TiXmlElement* item = items->FirstChildElement(); item; item = item->NextSiblingElement())
        QueryRoomInfo(Attribute(*item, "id"));
}

// -- Answers

void QuorvaneClientConnection::HandleIq(const TiXmlElement& iq)
{
    const std::string sender = GetSender(iq);
    // Once set, it stays set here: a later stanza that is no answer to a ping must not clear it.
    answersPings |= Attribute(iq, "id") == pingId && IsFromService(sender); // an error is an answer, too
    if (const TiXmlElement* event = iq.FirstChildElement("pubsub");
        event && sender == "pubsub." + serviceDomain)
        HandlePubSubEvent(*event);
    const TiXmlElement* query = iq.FirstChildElement("query");
    if (const std::string wanted = TakeKeyQuestion(iq); !wanted.empty())
        HandleSessionKeyAnswer(iq, wanted);
    else if (sender.find('/') != std::string::npos)
        return; // only rooms and services speak about rooms, no participant
    else if (HasNamespace(query, discoInfoNamespace))
        HandleRoomInfo(sender, *query);
    else if (HasNamespace(query, discoItemsNamespace))
        for (const TiXmlElement* item = query->FirstChildElement(); item; item = item->NextSiblingElement())
            if (const std::string address = Attribute(*item, "jid"); !address.empty())
                QueryRoomInfo(address);
}

void QuorvaneClientConnection::HandleRoomInfo(const std::string& sender, const TiXmlElement& query)
{
    const TiXmlElement* identity = query.FirstChildElement("identity");
    if (!identity || Attribute(*identity, "category") != "conference" ||
        Attribute(*identity, "type") != "text")
        return;
    // An address without @ is a service, not a room. Its answer lists rooms, and HandleIq then
    // asks for those that have an address.
    if (sender.find('@') == std::string::npos) {
        // A conference service, which reads the namespace from an element.
        Send(WriteElement("iq", {{"type", "get"}, {"to", sender}, {"id", NextId()}},
                          WriteElement("query", {}, WriteElement("xmlns", {}, discoItemsNamespace))));
        return;
    }
    const RoomInfo info{Attribute(*identity, "topic"),
                        ParseInt(Attribute(*identity, "number_of_participants"))};
    bool added = false;
    {
        const std::lock_guard lock(mutex);
        const auto [place, isNew] = ownRooms.try_emplace(sender, info);
        // The same facts again raise no event. A room known with 3 participants that now reports 4
        // is stored and raised as OwnRoomChanged; an unknown room is raised as OwnRoomAdded.
        if (!isNew && place->second == info)
            return;
        place->second = info;
        added = isNew;
    }
    // Raised after the lock has ended, so that a handler may call methods which take the same
    // mutex.
    Raise(added ? events.OwnRoomAdded : events.OwnRoomChanged, sender, info.topic, info.participants);
}

/// The element that has to tell the key, empty when this answers no question: anybody could send an answer
/// and name the room that the next session goes to.
std::string QuorvaneClientConnection::TakeKeyQuestion(const TiXmlElement& iq)
{
    const std::lock_guard lock(mutex);
    // Checked before the extraction, so that an answer from elsewhere does not use up the
    // question.
    if (!IsFromService(GetSender(iq)))
        return "";
    // Extracting removes the question, so a second answer with the same id finds none.
    const auto question = keyQuestions.extract(Attribute(iq, "id"));
    return question ? question.mapped() : "";
}

void QuorvaneClientConnection::HandleSessionKeyAnswer(const TiXmlElement& iq, const std::string& wanted)
{
    StopAwaiting();
    const TiXmlElement* query = iq.FirstChildElement("query");
    const auto find = [query](const char* name) { return query ? query->FirstChildElement(name) : nullptr; };
    if (Attribute(iq, "type") != "error") {
        const TiXmlElement *key = find(wanted.c_str()), *host = find("conference_host");
        // The name of the wanted element tells which question was asked: session_key belongs to
        // the search for a session's host, any other to the request for a new key.
        if (key && host)
            return Raise(wanted == "session_key" ? events.SessionHostFound : events.NewSessionKeyGranted,
                         ElementText(key), ElementText(host));
        // Goes on below like a refusal; without an error element, RequestRefused gets an empty
        // reason.
        LogLine("The server's answer lacks <" + wanted + "> or <conference_host>");
    }
    const TiXmlElement* question = find("host_for_session_key");
    // An empty element means that no host is known for the key, which stands in its attribute.
    if (question && ElementText(question).empty()) {
        Raise(events.SessionKeyNotFound, Attribute(*question, "key"));
        DisconnectGuest();
        return;
    }
    const TiXmlElement* error = iq.FirstChildElement("error");
    // The code counts only when the query holds request_new_session_key; for another question it
    // stays empty and ends in RequestRefused.
    const std::string code = error && find("request_new_session_key") ? Attribute(*error, "code") : "";
    if (code == "402")
        return Raise(events.NewSessionKeyError402);
    if (code != "403" && code != "405")
        return Raise(events.RequestRefused, "", DescribeError(error));
    Raise(code == "403" ? events.NewSessionKeyError403 : events.NewSessionKeyError405);
    DisconnectGuest();
}
