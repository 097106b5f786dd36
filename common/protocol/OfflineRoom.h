// The room address of a session that has no room: it exists on this computer only.
#pragma once

#include <string>

std::string NewOfflineRoom(); ///< eight random hexadecimal digits and "@offline"
bool IsOfflineRoom(const std::string& room);
