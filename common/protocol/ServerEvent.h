#pragma once

#include "common/foundations/Timing.h"

#include <string>
#include <vector>

/// Something that the connection has reported, on its way to the GUI thread.
struct ServerEvent {
    enum Kind {
        LoggedIn = 0,
        ConnectionLost = 1,
        ConnectionClosed = 2,
        LoginRefused = 3,
        ProxyLoginRequired = 4,
        RoomJoined = 5,
        RoomDestroyed = 7,
        ParticipantPresent = 8,
        ParticipantLeft = 9,
        RoomSubjectChanged = 10, ///< tokens: the subject, %-encoded
        OwnRoomAdded = 11,       ///< the same; value: participants
        OwnRoomChanged = 12,     ///< the same
        OwnRoomRemoved = 13,
        NewSessionKeyGranted = 14, ///< tokens: key, host
        SessionKeyNotFound = 15,   ///< tokens: key or room
        NewSessionKeyError405 = 16,
        NewSessionKeyError403 = 17,
        NewSessionKeyError402 = 18,
        RoomFullRejected = 19,
        RoomFull = 20,             ///< value: 1 for a full room
        RoomNotFound = 21,         ///< tokens: the address
        SessionHostFound = 22,     ///< tokens: key, host
        ConnectMethodChanged = 23, ///< value: the method
        RequestRefused = 24,       ///< tokens: the reason; without a room: a question about keys
        ServerMessage = 26,        ///< tokens: the text
        ProtocolLine = 28          ///< tokens: the keyword and its fields, as they were sent
    };

    Kind kind = ProtocolLine;
    std::string room;
    std::string jid; ///< whom it is about: room, "/", nickname. Of a line: its author
    std::vector<std::string> tokens;
    int value = 0;
    Stopwatch since; ///< it has come: the GUI thread may be busy
};
