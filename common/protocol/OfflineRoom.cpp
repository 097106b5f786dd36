/*
 * Makes addresses for offline rooms from random digits and a fixed ending, by which alone it
 * recognises them later.
 */
#include "common/protocol/OfflineRoom.h"

#include "common/foundations/Text.h"

#include <string_view>

namespace
{
constexpr std::string_view offlineHost = "@offline";
}

std::string NewOfflineRoom()
{
    return FormatText("%04x%04x", RandomNumber(0x10000), RandomNumber(0x10000)).append(offlineHost);
}

bool IsOfflineRoom(const std::string& room)
{
    return room.ends_with(offlineHost);
}
