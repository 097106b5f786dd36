#include "common/transfer/PartFile.h"

#include "common/foundations/FileReader.h"
#include "common/foundations/Guarded.h"

#include <cerrno>
#include <cstdio>
#include <fcntl.h>
#include <map>
#include <sys/file.h>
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
    return path + ".part";
}

PartFile::PartFile(const std::string& path, const std::optional<EncryptionKeys>& keys,
                   const std::string& source)
    : path(path), keys(keys), source(keys ? "" : source)
{
    file = open(GetPartPath(path).c_str(),
                O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK, 0666);
    // Another instance of the program may be fetching a file of this name into the same folder.
    if (file >= 0 && flock(file, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK)
        close(std::exchange(file, -1));
    if (file < 0)
        failed = true;
    else if (!TakeKeptPart())
        StartOver();
}

PartFile::~PartFile()
{
    if (file < 0)
        return;
    if (!source.empty() && size > 0 && expectedSize > 0 && !failed)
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
    failed = failed || ftruncate(file, 0) != 0;
    size = expectedSize = 0;
    hasher.emplace(HashKind::Sha1);
    if (keys)
        cipher.emplace(*keys);
}

bool PartFile::Write(std::string_view data)
{
    if (failed)
        return false;
    if (cipher) {
        enciphered.resize(data.size());
        cipher->EncryptBuffer(data.data(), data.size(), enciphered.data());
        data = enciphered;
    }
    hasher->Add(data);
    size += data.size();
    while (!data.empty() && !failed) {
        const ssize_t written = write(file, data.data(), data.size());
        if (written > 0)
            data.remove_prefix(static_cast<size_t>(written));
        else
            failed = errno != EINTR;
    }
    return !failed;
}

std::optional<std::string> PartFile::Finish()
{
    // Network drives tell of a full disk only on closing. Closing a copy shows that and keeps the lock.
    failed = failed || close(fcntl(file, F_DUPFD_CLOEXEC, 0)) != 0 ||
             std::rename(GetPartPath(path).c_str(), path.c_str()) != 0;
    if (failed)
        return std::nullopt;
    close(std::exchange(file, -1));
    return hasher->Hex();
}
