#include "common/operations/FoldersHere.h"

#include "common/foundations/NumberedNames.h"
#include "common/operations/MediaOnDisk.h"

#include <algorithm>

static constexpr const char* separators = "/\\";

/// Without so many names at its end, and the separators before them.
static std::string GoUp(std::string path, int levels)
{
    for (; levels > 0; --levels)
        path.erase(std::min(path.find_last_of(separators), path.size()));
    return path;
}

/// Everybody has saved it from a mail of their own, some of them twice.
static bool AreCopies(const std::string& there, const std::string& here)
{
    const auto getName = [](const std::string& path) {
        return WithoutNumber(path.substr(path.find_last_of(separators) + 1));
    };
    return getName(there) == getName(here);
}

std::optional<std::string> FoldersHere::Learn(const std::string& there, const std::string& here)
{
    const int same = std::max<int>(CountSameNames(there, here), AreCopies(there, here));
    if (same == 0 || there == here || Find(there) == here)
        return {};
    auto known = folders.Lock();
    for (int level = 1; level < same; ++level) // they led elsewhere, such as to a single download
        known->erase(GoUp(there, level));
    const std::string folder = GoUp(there, same);
    known->insert_or_assign(folder, GoUp(here, same));
    return folder;
}

std::string FoldersHere::Find(const std::string& there)
{
    auto known = folders.Lock();
    for (size_t end = there.find_last_of(separators); end != std::string::npos;
         end = end > 0 ? there.find_last_of(separators, end - 1) : std::string::npos) {
        const auto folder = known->find(there.substr(0, end));
        if (folder == known->end())
            continue;
        std::string names = there.substr(end);
        std::ranges::replace(names, '\\', '/');
        return folder->second + names;
    }
    return "";
}
