#include "common/trackers/FirstFrame.h"

#include "common/foundations/Files.h"
#include "common/foundations/Text.h"

#include <map>
#include <regex>

std::string FindFirstFrame(const std::string& pattern)
{
    const std::string name = GetFileNameFromPath(pattern);
    std::smatch number;
    if (!std::regex_search(name, number, std::regex("%(0[0-9]+)?d|#+")))
        return "";
    const std::string before = number.prefix(), after = number.suffix();
    std::map<int, std::string> frames;
    for (const std::string& path : ListDirectory(GetParentDirectory(pattern))) {
        const std::string candidate = GetFileNameFromPath(path);
        if (candidate.size() <= before.size() + after.size() || !candidate.starts_with(before) ||
            !candidate.ends_with(after))
            continue;
        const std::string digits =
            candidate.substr(before.size(), candidate.size() - before.size() - after.size());
        if (digits.find_first_not_of("0123456789") == std::string::npos)
            frames.emplace(ParseInt(digits), path);
    }
    return frames.empty() ? "" : frames.begin()->second;
}
