#include "common/operations/FolderWalk.h"

#include "common/foundations/Files.h"
#include "common/foundations/FrameNumber.h"
#include "common/operations/MediaFiles.h"
#include "common/preferences/Preferences.h"

#include <algorithm>
#include <filesystem>
#include <map>
#include <optional>

static bool IsFolder(const std::string& path)
{
    std::error_code error;
    return !path.ends_with(".ref") && std::filesystem::is_directory(path, error);
}

/// The frames of each image sequence in their order, however a file dialog has listed them: "9" comes
/// before "10". Everything else keeps its place.
static std::vector<std::string> SortFrames(std::vector<std::string> paths)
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

void FolderWalk::Run(const std::vector<std::string>& paths)
{
    for (const std::string& given : SortFrames(paths)) {
        if (isStopped())
            return;
        const std::string path = ResolveShortcut(given).value_or(given);
        if (path.empty())
            continue;
        if (!IsFolder(path))
            visitFile(path);
        else if (IsReadableDirectory(path) && enterFolder(path) && visited.insert(GetRealPath(path)).second) {
            std::vector<std::string> entries = ListDirectory(path);
            std::sort(entries.begin(), entries.end()); // the playlist gets them as the user sees them
            Run(entries);
        }
    }
}
