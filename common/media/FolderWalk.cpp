#include "common/media/FolderWalk.h"

#include "common/foundations/Files.h"
#include "common/foundations/FrameNumber.h"
#include "common/foundations/SilentDisks.h"
#include "common/foundations/Text.h"
#include "common/media/MediaFiles.h"
#include "common/preferences/Preferences.h"

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <map>
#include <optional>

namespace
{

struct Place {
    std::string path; ///< behind a shortcut
    bool isFolder = false, canBeEntered = false;
};

Place LookAt(const std::string& given)
{
    Place place{ResolveShortcut(given).value_or(given)};
    std::error_code error;
    place.isFolder = !place.path.ends_with(".ref") && std::filesystem::is_directory(place.path, error);
    place.canBeEntered = place.isFolder && IsReadableDirectory(place.path);
    return place;
}

/// Where desktops and file servers keep what was deleted on a disk until somebody empties it.
bool IsTrash(const std::string& path)
{
    const std::string name = StringToLower(GetFileNameFromPath(path));
    return name.starts_with(".trash") || name == "$recycle.bin" || name == "#recycle" || name == "@recycle";
}

struct Folder {
    std::string realPath;
    std::vector<std::string> entries; ///< the playlist gets them as the user sees them
};

Folder ReadFolder(const std::string& path)
{
    Folder folder{GetRealPath(path), ListDirectory(path)};
    std::erase_if(folder.entries, IsTrash);
    std::ranges::sort(folder.entries, [](const std::string& one, const std::string& other) {
        return strverscmp(one.c_str(), other.c_str()) < 0; // "Scan 2" comes before "Scan 10"
    });
    return folder;
}

/// The frames of each image sequence in their order, however a file dialog has listed them: "9" comes
/// before "10". Everything else keeps its place.
std::vector<std::string> SortFrames(std::vector<std::string> paths)
{
    using Frames = std::multimap<int, std::string>;
    const std::string pattern = Preferences::GetInstance()->FramePlaybackRegEX;
    std::map<std::string, Frames> sequences;
    std::vector<Frames*> places; // null for everything else
    for (const std::string& path : paths) {
        const std::optional<NumberedName> name =
            HasPictureExtension(path) ? FindFrameNumber(GetFileNameFromPath(path), pattern) : std::nullopt;
        places.push_back(name ? &sequences[GetParentDirectory(path) + "/" + name->before + "*" + name->after]
                              : nullptr);
        if (name)
            places.back()->emplace(name->number, path);
    }
    for (size_t place = 0; place < paths.size(); ++place)
        if (Frames* const frames = places[place])
            paths[place] = frames->extract(frames->begin()).mapped();
    return paths;
}

} // namespace

void FolderWalk::Run(const std::vector<std::string>& paths)
{
    for (const std::string& given : SortFrames(paths)) {
        if (isStopped())
            return;
        const std::optional<Place> place = ReadUnlessSilent(
            {given}, [given] { return LookAt(given); }, isStopped);
        if (!place && isStopped())
            return;
        if (!place) {
            passFolder(given);
        } else if (place->path.empty()) {
            continue;
        } else if (!place->isFolder) {
            visitFile(place->path);
        } else if (!place->canBeEntered) {
            passFolder(place->path);
        } else if (enterFolder(place->path)) {
            const std::optional<Folder> folder = ReadUnlessSilent(
                {place->path}, [path = place->path] { return ReadFolder(path); }, isStopped);
            if (!folder && !isStopped())
                passFolder(place->path);
            else if (folder && visited.insert(folder->realPath).second)
                Run(folder->entries);
        }
    }
}
