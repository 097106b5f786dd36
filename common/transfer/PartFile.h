#pragma once

#include "common/foundations/Encodings.h"
#include "common/foundations/MediaCipher.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

/// Where a download lies until it is whole, so that a search for media never finds half a file.
std::string GetPartPath(const std::string& path);

/// Gives a whole download its name, or a numbered one when somebody has put another file there meanwhile.
/// Where it is now; nothing when that has failed.
std::optional<std::string> PutDownloadInPlace(const std::string& part, const std::string& path);

/// A download on the disk while it arrives: enciphered if asked for, hashed, and given its name at the end.
/// Several programs may fetch a film of the same name into one folder: each gets a file of its own.
class PartFile
{
public:
    /// With a `source`, which names the file on its server, what has arrived is kept after a failure, and a
    /// later download from the same source in this run goes on with it. Enciphered files are never kept.
    PartFile(const std::string& path, const std::optional<EncryptionKeys>& keys, const std::string& source);
    ~PartFile();
    PartFile(const PartFile&) = delete;
    PartFile& operator=(const PartFile&) = delete;

    bool HasFailed() const { return !failure.empty(); }
    const std::string& GetFailure() const { return failure; } ///< for the user, without a final dot
    uint64_t GetSize() const { return size; }

    /// The size of the whole file as the server has named it, now or for the kept part; 0 when not known.
    uint64_t GetExpectedSize() const { return expectedSize; }
    void SetExpectedSize(uint64_t bytes) { expectedSize = bytes; }

    bool Write(std::string_view data);
    void StartOver();
    /// Gives the file its name. Its SHA-1; nothing when any step has failed.
    std::optional<std::string> Finish();
    const std::string& GetPath() const { return path; } ///< once it is finished, where the file is

private:
    enum class Opened { Ours, Taken, Failed };
    Opened Open();
    bool TakeKeptPart();
    void Fail(); ///< for the reason that the system has just given

    std::string path;
    const std::optional<EncryptionKeys> keys;
    const std::string source;
    int file = -1;
    std::string failure;
    uint64_t size = 0;
    uint64_t expectedSize = 0;
    std::optional<Hasher> hasher;
    std::optional<MediaCipher> cipher;
    std::string enciphered;
};
