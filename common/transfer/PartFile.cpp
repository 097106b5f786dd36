#include "common/transfer/PartFile.h"

#include "common/foundations/FileReader.h"
#include "common/foundations/Files.h"
#include "common/foundations/Guarded.h"
#include "common/foundations/NumberedNames.h"
#include "common/foundations/Text.h"
#include "common/transfer/TransferResult.h"

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstdio>
#include <fcntl.h>
#include <map>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

namespace
{

struct KeptPart {
    std::string source;
    uint64_t size = 0;
    uint64_t expectedSize = 0;
};

/// By the path of the download.
Guarded<std::map<std::string, KeptPart>>& GetKeptParts()
{
    static auto& parts = *new Guarded<std::map<std::string, KeptPart>>;
    return parts;
}

} // namespace

std::string GetPartPath(const std::string& path)
{
    constexpr size_t longestName = NAME_MAX;
    const std::string ending = ".part", name = GetFileNameFromPath(path);
    const size_t surplus = std::max(name.size() + ending.size(), longestName) - longestName;
    return CutToLength(path, path.size() - surplus) + ending;
}

static std::string NumberPath(const std::string& path, int number)
{
    return JoinPath(GetParentDirectory(path), NumberName(GetFileNameFromPath(path), number));
}

std::optional<std::string> PutDownloadInPlace(const std::string& part, const std::string& path)
{
    for (int number = 1;; ++number) {
        const std::string free = NumberPath(path, number);
        if (renameat2(AT_FDCWD, part.c_str(), AT_FDCWD, free.c_str(), RENAME_NOREPLACE) == 0)
            return free;
        if (errno == EEXIST)
            continue;
        // Many network drives do not know that kind of renaming.
        const bool isUnknown = errno == EINVAL || errno == ENOSYS;
        if (isUnknown && FileExists(free))
            continue;
        if (isUnknown && std::rename(part.c_str(), free.c_str()) == 0)
            return free;
        return std::nullopt;
    }
}

PartFile::PartFile(const std::string& path, const std::optional<EncryptionKeys>& keys,
                   const std::string& source)
    : path(path), keys(keys), source(keys ? "" : source)
{
    Opened opened = Open();
    for (int number = 2; opened == Opened::Taken; ++number) {
        this->path = NumberPath(path, number);
        opened = Open();
    }
    if (opened == Opened::Failed)
        Fail();
    else if (!TakeKeptPart())
        StartOver();
}

void PartFile::Fail()
{
    failure = errno == ENOSPC || errno == EDQUOT ? diskFullText : fileNotWrittenText;
}

PartFile::Opened PartFile::Open()
{
    const std::string part = GetPartPath(path);
    file = open(part.c_str(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK, 0666);
    if (file < 0)
        return Opened::Failed;
    bool isTaken = flock(file, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK;
    // Its writer may have finished it between the opening and the lock: then it is a film by now.
    struct stat ours, present;
    isTaken = isTaken || fstat(file, &ours) != 0 || lstat(part.c_str(), &present) != 0 ||
              present.st_ino != ours.st_ino;
    if (!isTaken)
        return Opened::Ours;
    close(std::exchange(file, -1));
    return Opened::Taken;
}

PartFile::~PartFile()
{
    if (file < 0)
        return;
    if (!source.empty() && size > 0 && expectedSize > 0 && !HasFailed())
        GetKeptParts()->insert_or_assign(path, KeptPart{source, size, expectedSize});
    else
        unlink(GetPartPath(path).c_str());
    close(file);
}

bool PartFile::TakeKeptPart()
{
    const auto kept = GetKeptParts()->extract(path);
    if (!kept || kept.mapped().source != source)
        return false;
    hasher.emplace(HashKind::Sha1);
    FileReader reader(GetPartPath(path));
    for (std::string_view piece; !(piece = reader.Read()).empty(); size += piece.size())
        hasher->Add(piece);
    expectedSize = kept.mapped().expectedSize;
    return !reader.HasFailed() && size == kept.mapped().size;
}

void PartFile::StartOver()
{
    if (!HasFailed() && ftruncate(file, 0) != 0)
        Fail();
    size = expectedSize = 0;
    hasher.emplace(HashKind::Sha1);
    if (keys)
        cipher.emplace(*keys);
}

bool PartFile::Write(std::string_view data)
{
    if (HasFailed())
        return false;
    if (cipher) {
        enciphered.resize(data.size());
        cipher->EncryptBuffer(data.data(), data.size(), enciphered.data());
        data = enciphered;
    }
    hasher->Add(data);
    size += data.size();
    while (!data.empty() && !HasFailed()) {
        const ssize_t written = write(file, data.data(), data.size());
        if (written > 0)
            data.remove_prefix(static_cast<size_t>(written));
        else if (errno != EINTR)
            Fail();
    }
    return !HasFailed();
}

std::optional<std::string> PartFile::Finish()
{
    // Network drives tell of a full disk only on closing. Closing a copy shows that and keeps the lock.
    if (!HasFailed() && close(fcntl(file, F_DUPFD_CLOEXEC, 0)) != 0)
        Fail();
    if (HasFailed())
        return std::nullopt;
    const std::optional<std::string> place = PutDownloadInPlace(GetPartPath(path), path);
    if (!place) {
        Fail();
        return std::nullopt;
    }
    path = *place;
    close(std::exchange(file, -1));
    return hasher->Hex();
}
