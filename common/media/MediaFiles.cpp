#include "common/media/MediaFiles.h"

#include "common/foundations/AppPaths.h"
#include "common/foundations/ComposeText.h"
#include "common/foundations/Files.h"
#include "common/foundations/Text.h"
#include "common/session/MovieListEntry.h"
#include "common/transfer/PartUpload.h"

#include <algorithm>

bool HasMediaExtension(const std::string& path)
{
    const std::string extension = StringToLower(GetFileExtension(path));
    const bool isKnown = std::ranges::count(GetSupportedMediaExtensions(), extension) > 0;
    return (extension.empty() || isKnown) && !IsUploadPart(path);
}

std::string GetLocalDownloadName(const std::string& name)
{
    MovieListEntry item;
    item.fileName = name;
    if (!item.IsDemoMedia())
        return name;
    const size_t dot = name.rfind('.');
    return name.substr(0, dot) + RandomAlphanumericString(4) + name.substr(dot);
}

std::string FindPathOnDisk(const std::string& path)
{
    const auto isAscii = [](char c) { return static_cast<unsigned char>(c) < 0x80; };
    const std::string parent = GetParentDirectory(path), name = GetFileNameFromPath(path);
    if (std::ranges::all_of(path, isAscii) || FileExists(path) || parent.size() >= path.size())
        return path;
    const std::string folder = FindPathOnDisk(parent);
    if (std::ranges::all_of(name, isAscii)) { // only the folder can be spelt otherwise, and listing is slow
        const std::string there = JoinPath(folder, name);
        return FileExists(there) ? there : path;
    }
    for (const std::string& entry : ListDirectory(folder))
        if (IsSameName(ToValidUtf8(GetFileNameFromPath(entry)), name))
            return entry;
    return path;
}

bool IsSessionFile(const std::string& path)
{
    const std::string extension = GetFileExtension(path);
    return StringToLower(extension) == "qvj" || extension == "xml"; // cameras put ".XML" beside their films
}

std::string SessionNameFromPath(const std::string& path)
{
    const std::string name = GetFileNameFromPath(path);
    return IsSessionFile(StringToLower(name)) ? name.substr(0, name.size() - 4) : name;
}

std::string NewNoteThumbnailPath()
{
    constexpr uint32_t limit = 9999;
    std::string path;
    do
        path = FormatText("%s/notethumb_%u_%u.png", GetTempDirectory().c_str(), RandomNumber(limit),
                          RandomNumber(limit));
    while (FileExists(path));
    return path;
}

std::vector<std::string> GetSequenceMembers(const std::string& fileName)
{
    constexpr size_t endingLength = 4; // ".ref"
    const size_t start = fileName.find(".ref");
    // A film may be called "sh010.ref.mov".
    if (!fileName.ends_with(".ref") || fileName.size() < start + 2 * endingLength)
        return {};
    return SplitString(fileName.substr(start + endingLength, fileName.size() - start - 2 * endingLength),
                       ',');
}

std::string WithSequenceMembers(const std::string& fileName, const std::vector<std::string>& members)
{
    std::string list;
    for (const std::string& member : members)
        list += (list.empty() ? "" : ",") + member;
    return fileName.substr(0, fileName.find(".ref")) + ".ref" + list + ".ref";
}
