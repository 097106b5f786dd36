#pragma once

#include "common/foundations/EncryptionKeys.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

/// One stream of AES-128 in CFB mode, as media of an encrypted session travel and rest on disk: no header, no
/// padding, as long as the plain data. A file passes through one fresh object from its first byte to its
/// last.
class MediaCipher
{
public:
    explicit MediaCipher(const EncryptionKeys& keys);
    ~MediaCipher();
    MediaCipher(const MediaCipher&) = delete;
    MediaCipher& operator=(const MediaCipher&) = delete;

    void DecryptBuffer(const void* input, size_t length, void* output); ///< in place allowed
    void EncryptBuffer(const void* input, size_t length, void* output);

    std::optional<std::string> DecryptFile(const std::string& path); ///< nothing when it cannot be read
    bool EncryptToFile(const std::string& path, std::string_view data);

private:
    struct Context;
    std::unique_ptr<Context> context;
};
