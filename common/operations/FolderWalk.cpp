#include "common/operations/FolderWalk.h"

#include "common/foundations/Files.h"

#include <algorithm>
#include <filesystem>

static bool IsFolder(const std::string& path)
{
    std::error_code error;
    return !path.ends_with(".ref") && std::filesystem::is_directory(path, error);
}

void FolderWalk::Run(const std::vector<std::string>& paths)
{
    for (const std::string& given : paths) {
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
