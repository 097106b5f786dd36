#include "common/session/ItemName.h"

#include "common/foundations/Files.h"
#include "common/foundations/Text.h"
#include "common/session/OrderedMovieList.h"

#include <algorithm>
#include <ranges>
#include <vector>

static std::string GetPath(const MovieListEntry& item)
{
    for (const std::string& path :
         {item.fullPathFileName, item.missingFilePath, item.remoteInfo.fullPathFileName})
        if (!path.empty())
            return path;
    return "";
}

std::string ToItemName(std::string_view text)
{
    const std::string name = LocalFileName(text);
    const std::string_view shot = text.substr(0, text.find_last_of("/\\"));
    const bool isOfShot = shot.size() < text.size() && text[shot.size()] == '\\' && !name.empty() &&
                          !shot.empty() && !shot.ends_with(':') && LocalFileName(shot) == shot;
    return isOfShot ? std::string(shot) + "\\" + name : name;
}

/// From the root down.
static std::vector<std::string> GetFolders(const MovieListEntry& item)
{
    std::vector<std::string> folders = SplitStringOnAny(GetParentDirectory(GetPath(item)), "/\\");
    std::erase(folders, "");
    return folders;
}

std::string GetFolderToTellApart(const OrderedMovieList& playList, const MovieListEntry& item)
{
    std::vector<std::vector<std::string>> others;
    for (const MovieIndex movie : playList.FindMovieIndexesByName(item.fileName))
        if (const LockedEntry other = playList.GetLockedEntry(movie); movie != item.movieIndex)
            others.push_back(GetFolders(*other));
    if (others.empty())
        return "";
    const std::vector<std::string> folders = GetFolders(item);
    std::string name;
    // Somebody else's copies may lie in the same folders in another order.
    for (const std::string& folder : folders | std::views::reverse)
        if (std::erase_if(others, [&](const auto& other) { return std::ranges::count(other, folder) == 0; }))
            name = name.empty() ? folder : folder + "/" + name;
    const std::string file = GetFileNameFromPath(GetPath(item));
    if (!others.empty() && file != item.fileName)
        name = file;
    else if (name.empty() && !folders.empty())
        name = folders.back();
    return name.empty() ? "" : " (" + name + ")";
}

std::string GetNameToTellApart(const OrderedMovieList& playList, MovieIndex movie)
{
    const LockedEntry item = playList.GetLockedEntry(movie);
    return item ? item->GetDisplayName() + GetFolderToTellApart(playList, *item) : "";
}
