#include "common/session/MediaContent.h"

#include "common/foundations/DiskWait.h"
#include "common/foundations/Encodings.h"
#include "common/foundations/Files.h"
#include "common/foundations/Text.h"
#include "common/session/WholeFileHashes.h"

#include <algorithm>
#include <string_view>

#include <sys/stat.h>

bool MediaContent::IsSameAs(const MediaContent& other) const
{
    return !hash.empty() && hash == other.hash &&
           (fullHash.empty() || other.fullHash.empty() || fullHash == other.fullHash);
}

bool MayBeUncompressedPicture(const std::string& path)
{
    constexpr std::string_view extensions[] = {"tif", "tiff", "psd", "tga", "bmp", "dpx", "cin", "sgi"};
    return std::ranges::count(extensions, StringToLower(GetFileExtension(path))) > 0;
}

bool FileAge::IsBefore(const FileAge& other) const
{
    return placed < other.placed && (written <= other.written || other.written == 0);
}

FileAge GetFileAge(const std::string& path)
{
    struct stat link {
    }, file{};
    if (lstat(path.c_str(), &link) != 0 || stat(path.c_str(), &file) != 0)
        return {};
    const auto placed =
        std::max(link.st_ctim.tv_sec, file.st_ctim.tv_sec); // a link to the newest is set anew
    return {static_cast<double>(placed), static_cast<double>(file.st_mtim.tv_sec)};
}

MediaContent ReadMediaContent(const std::string& path)
{
    const FileAge age = WaitForDisk([&] { return GetFileAge(path); });
    const std::string hash = ComputeFileFingerprint(path);
    return {hash, !hash.empty() && MayBeUncompressedPicture(path) ? GetWholeFileHash(path) : "", age};
}
