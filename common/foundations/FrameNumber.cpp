#include "common/foundations/FrameNumber.h"

#include "common/foundations/Text.h"

#include <regex.h>

#include <algorithm>
#include <charconv>

std::string NumberedName::MakeName(int frameNumber) const
{
    return before + FormatText("%0*d", digits, frameNumber) + after;
}

std::optional<NumberedName> FindFrameNumber(const std::string& fileName, const std::string& pattern)
{
    regex_t expression;
    if (regcomp(&expression, pattern.c_str(), REG_EXTENDED) != 0)
        return {};
    regmatch_t match{};
    const bool isFound = regexec(&expression, fileName.c_str(), 1, &match, 0) == 0;
    regfree(&expression);
    if (!isFound)
        return {};
    const char* digits = "0123456789";
    size_t first = fileName.find_first_of(digits, match.rm_so);
    size_t end = fileName.find_last_of(digits, match.rm_eo - 1) + 1;
    if (match.rm_so == match.rm_eo || first >= end)
        return {};
    // The pattern tells how many digits there are at least. Without those beside them, the frame after 00010
    // would be 00020.
    first = fileName.find_last_not_of(digits, first) + 1;
    end = std::min(fileName.find_first_not_of(digits, end - 1), fileName.size());

    NumberedName name;
    const char* const last = fileName.data() + end;
    const std::from_chars_result result = std::from_chars(fileName.data() + first, last, name.number);
    constexpr int highest = 1'000'000'000; // so that the frames after it can be counted
    if (result.ec != std::errc() || result.ptr != last || name.number > highest)
        return {};
    name.before = fileName.substr(0, first);
    name.after = fileName.substr(end);
    name.digits = static_cast<int>(end - first);
    return name;
}
