#include "common/foundations/FrameNumber.h"

#include "common/foundations/Text.h"

#include <regex.h>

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
    const std::string text = fileName.substr(match.rm_so, match.rm_eo - match.rm_so);
    const char* digits = "0123456789";
    const size_t first = text.find_first_of(digits);
    if (first == std::string::npos)
        return {};
    const size_t last = text.find_last_of(digits);
    NumberedName name;
    const char* const end = text.data() + last + 1;
    const std::from_chars_result result = std::from_chars(text.data() + first, end, name.number);
    if (result.ec != std::errc() || result.ptr != end)
        return {};
    name.before = fileName.substr(0, match.rm_so + first);
    name.after = fileName.substr(match.rm_so + last + 1);
    name.digits = static_cast<int>(last - first + 1);
    return name;
}
