// Values in the trackers' JSON replies. What is missing or of another kind reads as empty, so a reply of any
// shape can be walked without tests on the way.
#pragma once

#include "common/foundations/JSONValue.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

JSONValue ParseReply(std::string_view text); ///< null when it is no JSON

const JSONValue& Member(const JSONValue& object, std::string_view name); ///< null when there is none
const JSONValue& Element(const JSONValue& array, size_t index);
std::string MemberText(const JSONValue& object, std::string_view name); ///< valid UTF-8

/// Seconds since 1970 of "2024-03-05T14:07:09", which may go on with a fraction and with "Z" or an offset
/// such as "-05:00"; without either it is UTC. A day alone is its midnight.
std::optional<int64_t> ParseTrackerDate(const std::string& text);
/// The local time as the trackers' lists show it: "05/03/24 15:07".
std::string FormatTrackerDate(int64_t seconds);
