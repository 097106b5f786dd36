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

std::string WithoutTimes(std::string_view log)
{
    constexpr size_t clockSize = std::string_view("(11:59:59 PM) ").size();
    std::string result;
    while (const std::optional<ChatRun> run = TakeChatRun(log)) {
        const bool hasClock =
            run->isHeader && run->text.starts_with('(') && run->text.find(") ") == clockSize - 2;
        result.append(run->text, hasClock ? clockSize : 0).push_back(run->isHeader ? headerEnd : messageEnd);
    }
    return result.append(log); // older programs had no marks
}
