#pragma once

#include <cstdint>
#include <string>

/// Somebody in the session's room.
struct SessionParticipant {
    std::string userName;       ///< the user id: the full address in the room
    std::string displayName;    ///< shown to the others
    uint32_t drawingColour = 0; ///< 0: not known
};
