#include "common/operations/DiskPaths.h"

#include <algorithm>

static bool IsSeparator(char letter)
{
    return letter == '/' || letter == '\\';
}

/// The length of the names at the end that both have, with the separator before them.
static size_t CountSameEnd(const std::string& one, const std::string& other)
{
    size_t same = 0;
    for (size_t i = 1; i <= std::min(one.size(), other.size()); ++i) {
        const char letter = one[one.size() - i], otherLetter = other[other.size() - i];
        if (IsSeparator(letter) && IsSeparator(otherLetter))
            same = i;
        else if (letter != otherLetter)
            break;
    }
    return same;
}

void DiskPaths::Learn(const std::string& there, const std::string& here)
{
    const size_t same = CountSameEnd(there, here);
    const bool isInSameFolder = there.find_last_of("/\\") > there.size() - same;
    if (same == 0 || !isInSameFolder || there == here)
        return;
    const std::lock_guard lock(mutex);
    folders[there.substr(0, there.size() - same)] = here.substr(0, here.size() - same);
}

std::string DiskPaths::Find(const std::string& there) const
{
    const std::lock_guard lock(mutex);
    for (size_t end = there.size(); end-- > 0;) {
        const auto known = IsSeparator(there[end]) ? folders.find(there.substr(0, end)) : folders.end();
        if (known == folders.end())
            continue;
        std::string names = there.substr(end);
        std::ranges::replace(names, '\\', '/');
        return known->second + names;
    }
    return "";
}
