#include "common/session/ItemName.h"

#include "common/foundations/Files.h"
#include "common/foundations/Text.h"
#include "common/session/OrderedMovieList.h"

#include <algorithm>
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

std::string GetFolderToTellApart(const OrderedMovieList& playList, const MovieListEntry& item)
{
    std::vector<std::string> others;
    for (const MovieIndex movie : playList.FindMovieIndexesByName(item.fileName))
        if (const LockedEntry other = playList.GetLockedEntry(movie); movie != item.movieIndex)
            others.push_back(GetParentDirectory(GetPath(*other)));
    if (others.empty())
        return "";
    const std::string file = GetFileNameFromPath(GetPath(item));
    std::string folder = GetParentDirectory(GetPath(item)), name = GetFileNameFromPath(folder);
    const std::string nearest = name;
    while (!name.empty() && std::ranges::count(others, name, GetFileNameFromPath) > 0) {
        for (std::string& other : others)
            other = GetParentDirectory(other);
        folder = GetParentDirectory(folder);
        name = GetFileNameFromPath(folder);
    }
    if (name.empty())
        name = file == item.fileName ? nearest : file;
    return name.empty() ? "" : " (" + name + ")";
}
