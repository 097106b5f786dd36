#include "common/session/ChatLog.h"

#include <algorithm>
#include <array>
#include <utility>

namespace
{

constexpr char headerEnd = 0x02, messageEnd = 0x03;

bool IsMarker(char byte)
{
    return byte == headerEnd || byte == messageEnd;
}

} // namespace

std::string MakeChatEntry(std::string displayName, std::string message, const std::tm& time)
{
    std::array<char, 32> clock{};
    std::strftime(clock.data(), clock.size(), "(%I:%M:%S %p) ", &time);
    return clock.data() + MakeChatEntry(std::move(displayName), std::move(message));
}

std::string MakeChatEntry(std::string displayName, std::string message)
{
    std::erase_if(displayName, IsMarker);
    std::erase_if(message, IsMarker);
    return displayName + "\n" + headerEnd + message + "\n\n" + messageEnd;
}

std::optional<ChatRun> TakeChatRun(std::string_view& log)
{
    const auto marker = std::ranges::find_if(log, IsMarker);
    if (marker == log.end())
        return std::nullopt;
    const ChatRun run{{log.begin(), marker}, *marker == headerEnd};
    log.remove_prefix(run.text.size() + 1);
    return run;
}
