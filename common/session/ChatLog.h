// The chat of a session as one text (SessionState::chatText), which session files store as it is. It is a row
// of runs: the byte 0x02 ends the header of a message, 0x03 the message itself.
#pragma once

#include <ctime>
#include <optional>
#include <string>
#include <string_view>

/// What a message adds to the log. Name and message lose the two marker bytes, so that nobody can forge a
/// header.
std::string MakeChatEntry(std::string displayName, std::string message, const std::tm& time);
std::string MakeChatEntry(std::string displayName, std::string message); ///< said at an unknown time

struct ChatRun {
    std::string_view text;
    bool isHeader = false;
};
/// Takes the first run off the front. Nothing when no marker follows.
std::optional<ChatRun> TakeChatRun(std::string_view& log);

/// The same conversation as somebody has it who joined behind it.
std::string WithoutTimes(std::string_view log);
