#include "common/media/FoldersHere.h"

#include "common/foundations/NumberedNames.h"
#include "common/media/MediaOnDisk.h"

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
    if (same == 0 || there == here)
        return {};
    const std::string folder = GoUp(there, same);
    return folders->emplace(folder, GoUp(here, same)).second ? std::optional(folder) : std::nullopt;
}

std::vector<std::string> FoldersHere::Find(const std::string& there) const
{
    std::vector<std::string> places;
    auto known = folders.Lock();
    for (const auto& [folder, copy] : *known) {
        if (!there.starts_with(folder) || there.find_first_of(separators, folder.size()) != folder.size())
            continue;
        std::string names = there.substr(folder.size());
        std::ranges::replace(names, '\\', '/');
        places.push_back(copy + names);
    }
    return places;
}
