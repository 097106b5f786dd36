#include "common/media/MediaOnDisk.h"

#include "common/foundations/ComposeText.h"
#include "common/foundations/Encodings.h"
#include "common/foundations/FileVersion.h"
#include "common/foundations/Files.h"
#include "common/foundations/SilentDisks.h"
#include "common/foundations/Text.h"
#include "common/media/SameMedia.h"
#include "common/session/MovieListEntry.h"

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <thread>
#include <vector>

#include <linux/magic.h>
#include <sys/stat.h>
#include <sys/vfs.h>

std::string ReadFingerprint(const std::string& path, const std::optional<EncryptionKeys>& keys)
{
    const auto read = [path, keys] { return ComputeFileFingerprint(path, keys ? &*keys : nullptr); };
    return ReadUnlessSilent({path}, read).value_or("");
}

MediaContent ReadContent(const std::string& path)
{
    return ReadUnlessSilent({path}, [path] { return ReadMediaContent(path); }).value_or(MediaContent());
}

bool IsAnotherFile(const MovieListEntry& item)
{
    if (item.fullPathFileName.empty() || item.copy.hash.empty() || item.IsRefFile())
        return false;
    const MediaContent content = ReadContent(item.fullPathFileName);
    return !content.hash.empty() && !content.IsSameAs(item.copy);
}

bool IsBeingWritten(const std::string& path)
{
    using namespace std::chrono_literals;
    const FileVersion version(path);
    if (std::filesystem::file_time_type::clock::now() - version.written > 5s)
        return false;
    std::this_thread::sleep_for(1s);
    return FileVersion(path) != version;
}

bool HasGone(const std::string& path, bool withFolder, bool hasCopy)
{
    const std::chrono::milliseconds patience = hasCopy ? diskPatience : std::chrono::seconds(2);
    const auto isThere = [path, withFolder, folder = GetParentDirectory(path)] {
        FileExists(JoinPath(folder, RandomAlphanumericString(16))); // the system may know the file without it
        return IsReadable(path) || (withFolder && IsReadableDirectory(folder));
    };
    return !ReadUnlessSilent(
                {path}, isThere, [] { return false; }, patience)
                .value_or(!hasCopy);
}

bool IsOnSharedDisk(const std::string& path)
{
    static constexpr unsigned ownKinds[] = {
        EXT4_SUPER_MAGIC,      XFS_SUPER_MAGIC, BTRFS_SUPER_MAGIC, F2FS_SUPER_MAGIC, TMPFS_MAGIC,
        OVERLAYFS_SUPER_MAGIC, 0x2FC12FC1,      MSDOS_SUPER_MAGIC, EXFAT_SUPER_MAGIC}; // and ZFS
    const auto read = [folder = GetParentDirectory(path)] {
        struct statfs disk {
        };
        return statfs(folder.c_str(), &disk) != 0 ||
               std::ranges::count(ownKinds, static_cast<unsigned>(disk.f_type)) == 0;
    };
    return ReadUnlessSilent({path}, read).value_or(true);
}

bool AreOnOneDisk(const std::string& one, const std::string& other)
{
    const auto read = [one, other] {
        struct stat first {
        }, second{};
        return stat(one.c_str(), &first) == 0 && stat(other.c_str(), &second) == 0 &&
               first.st_dev == second.st_dev;
    };
    return ReadUnlessSilent({one, other}, read).value_or(false);
}

const std::string& GetKnownPlace(const MovieListEntry& item)
{
    const std::string& theirs = item.remoteInfo.fullPathFileName;
    return theirs.empty() ? item.missingFilePath : theirs;
}

int CountSameNames(const std::string& one, const std::string& other)
{
    const std::vector<std::string> names = SplitStringOnAny(one, "/\\"),
                                   others = SplitStringOnAny(other, "/\\");
    const auto end =
        std::mismatch(names.rbegin(), names.rend(), others.rbegin(), others.rend(), IsSameName).first;
    return static_cast<int>(end - names.rbegin());
}

int CountKnownNames(const MovieListEntry& item, const std::string& path)
{
    return std::max(CountSameNames(path, GetKnownPlace(item)), CountSameNames(path, item.fullPathFileName));
}

std::string FindBeside(const std::string& sessionFile, const std::string& path, const MediaContent& content)
{
    const std::string folder = GetParentDirectory(GetRealPath(sessionFile));
    std::string names, found;
    for (std::string rest = path; !GetFileNameFromPath(rest).empty(); rest = GetParentDirectory(rest)) {
        names = "/" + GetFileNameFromPath(rest) + names;
        const std::string there = JoinPath(folder, names);
        // Image sequences are known by their first frames, which may all be black. The folder tells them
        // apart.
        if (ReadContent(there).IsSameAs(content) &&
            (CountSameNames(there, path) > 1 || !BeginsImageSequence(there, 0)))
            found = there;
    }
    return found;
}
