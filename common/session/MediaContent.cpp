#include "common/session/MediaContent.h"

#include "common/foundations/DiskWait.h"
#include "common/foundations/Encodings.h"
#include "common/foundations/Files.h"
#include "common/session/MediaEndings.h"
#include "common/session/WholeFileHashes.h"

#include <algorithm>
#include <utility>

#include <sys/stat.h>

bool MediaContent::IsSameAs(const MediaContent& other) const
{
    const bool haveSameFrames = frames.bytes == 0 || other.frames.bytes == 0 ||
                                frames.count != other.frames.count || frames == other.frames;
    return !hash.empty() && hash == other.hash && haveSameFrames &&
           (fullHash.empty() || other.fullHash.empty() || fullHash == other.fullHash);
}

bool FileAge::IsBefore(const FileAge& other) const
{
    return placed < other.placed && (written <= other.written || other.written == 0);
}

/// Since when a name on the way to a file has stood for what it is now, as far as that can be told. A link to
/// the newest version is set anew, and a folder is renamed. What comes and goes within a folder changes both
/// of its times.
static time_t GetTimeOfName(const std::string& path)
{
    struct stat there {
    };
    if (lstat(path.c_str(), &there) != 0)
        return 0;
    const timespec &changed = there.st_ctim, &written = there.st_mtim;
    const bool isRenamed = S_ISDIR(there.st_mode) && std::pair(changed.tv_sec, changed.tv_nsec) >
                                                         std::pair(written.tv_sec, written.tv_nsec);
    return isRenamed || S_ISLNK(there.st_mode) ? changed.tv_sec : 0;
}

FileAge GetFileAge(const std::string& path)
{
    struct stat file {
    };
    if (stat(path.c_str(), &file) != 0)
        return {};
    time_t placed = file.st_ctim.tv_sec;
    for (std::string name = path; name.size() > 1; name = GetParentDirectory(name))
        placed = std::max(placed, GetTimeOfName(name));
    return {static_cast<double>(placed), static_cast<double>(file.st_mtim.tv_sec)};
}

MediaContent ReadMediaContent(const std::string& path)
{
    const FileAge age = WaitForDisk([&] { return GetFileAge(path); });
    const std::string hash = ComputeFileFingerprint(path);
    return {hash, !hash.empty() && MayBeUncompressedPicture(path) ? GetWholeFileHash(path) : "", age};
}
