#pragma once

#include <functional>
#include <string>

/// What the connection reports. Every function runs on the thread that detects the event, which is the one in
/// Run for all that comes from the server: it should note or post the event and return. Those left empty are
/// skipped.
///
/// A JID is an address "room@host/nickname"; room and host are in lower case. The room is what stands before
/// "/".
struct ConnectionEvents {
    using Event = std::function<void()>;
    using TextEvent = std::function<void(const std::string&)>;
    using TwoTextEvent = std::function<void(const std::string&, const std::string&)>;
    using RoomInfoEvent =
        std::function<void(const std::string& room, const std::string& topic, int participants)>;

    // The run. It ends with exactly one of ConnectionLost (by an error or by the server) and ConnectionClosed
    // (by Close, or after another event has told the reason).
    Event LoggedIn;
    /// Wrong user name or password, or the server could not prove that it knows them.
    Event LoginRefused;
    Event ProxyLoginRequired; ///< the user's proxy wants other credentials; also from TestConnectivity
    Event ConnectionLost;
    Event ConnectionClosed;
    std::function<void(int method)> ConnectMethodChanged; ///< to be remembered as `preferredMethod`

    // Rooms
    TextEvent RoomJoined;         ///< own JID; comes again with later presences of the own user
    TextEvent RoomDestroyed;      ///< JID of the sender
    TextEvent ParticipantPresent; ///< JID; again at each change of presence, the own one included
    TextEvent ParticipantLeft;    ///< JID
    Event RoomFullRejected;
    std::function<void(const std::string& room, bool full)> RoomFull;
    /// JID that a message could not be delivered to, or under which this client was in a room until now.
    TextEvent RoomNotFound;
    TwoTextEvent GroupChatBody;      ///< JID of the sender; one or more lines, as sent
    TwoTextEvent RoomSubjectChanged; ///< JID of the sender; the subject, %-encoded
    TextEvent ServerMessage;         ///< a message of the service to its users

    // Session keys
    TwoTextEvent NewSessionKeyGranted; ///< key, host of its room
    TwoTextEvent SessionHostFound;     ///< key, host of its room
    TextEvent SessionKeyNotFound;      ///< the key, or the room that refused the user
    Event NewSessionKeyError402;       ///< account expired
    Event NewSessionKeyError403;       ///< no seat free
    Event NewSessionKeyError405;       ///< the account has a session running

    /// The service has refused, for a reason of its own, to let the client into the room or, with an empty
    /// room, to answer a question about session keys.
    TwoTextEvent RequestRefused; ///< room, reason

    // The rooms of the own account; topics are %-encoded
    RoomInfoEvent OwnRoomAdded;
    RoomInfoEvent OwnRoomChanged;
    TextEvent OwnRoomRemoved;

    // For diagnosis: whole stanzas
    TextEvent StanzaSent;
    TextEvent StanzaReceived;
};
