#include "common/session/ItemName.h"

#include "common/foundations/Files.h"
#include "common/foundations/Text.h"
#include "common/session/OrderedMovieList.h"

#include <algorithm>
#include <ranges>
#include <vector>

static std::string GetPathHere(const MovieListEntry& item)
{
    for (const std::string* path :
         {&item.fullPathFileName, &item.missingFilePath, &item.remoteInfo.fullPathFileName})
        if (!path->empty())
            return *path;
    return "";
}

/// Where everybody looks for it.
static std::string GetPathThere(const MovieListEntry& item)
{
    const std::string& told = item.remoteInfo.fullPathFileName;
    return told.empty() ? GetPathHere(item) : told;
}

std::string ToItemName(std::string_view text)
{
    const std::string name = LocalFileName(text);
    const std::string_view shot = text.substr(0, text.find_last_of("/\\"));
    const bool isOfShot = shot.size() < text.size() && text[shot.size()] == '\\' && !name.empty() &&
                          !shot.empty() && !shot.ends_with(':') && LocalFileName(shot) == shot;
    return isOfShot ? std::string(shot) + "\\" + name : name;
}

/// The folders with a slash around each.
static std::string GetFolders(const std::string& path)
{
    std::string folders = "/" + GetParentDirectory(path) + "/";
    std::ranges::replace(folders, '\\', '/');
    return folders;
}

std::string GetFolderToTellApart(const OrderedMovieList& playList, const MovieListEntry& item)
{
    std::vector<MovieIndex> namesakes = playList.FindMovieIndexesByName(item.fileName);
    std::erase(namesakes, item.movieIndex);
    if (namesakes.empty())
        return "";
    std::vector<std::string> folders;
    std::string name;
    for (const auto getPath : {GetPathThere, GetPathHere}) { // by the first, everybody reads the same
        std::vector<std::string> others;
        for (const MovieIndex movie : namesakes)
            if (const LockedEntry other = playList.GetLockedEntry(movie))
                others.push_back(GetFolders(getPath(*other)));
        folders = SplitStringOnAny(GetFolders(getPath(item)), "/");
        std::erase(folders, "");
        name.clear();
        // Somebody else's copies may lie in the same folders in another order.
        for (const std::string& folder : folders | std::views::reverse)
            if (std::erase_if(others, [part = "/" + folder + "/"](const std::string& other) {
                    return other.find(part) == std::string::npos;
                }))
                name = name.empty() ? folder : folder + "/" + name;
        if (others.empty())
            return " (" + name + ")";
    }
    const std::string file = GetFileNameFromPath(GetPathHere(item));
    if (file != item.fileName)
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
