#pragma once

#include "common/foundations/Files.h"
#include "common/foundations/MediaCipher.h"

#include <optional>
#include <string>

/// Writes a copy of a file as a session with these keys would have received it.
inline bool EncryptFile(const EncryptionKeys& keys, const std::string& source, const std::string& destination)
{
    const std::optional<std::string> content = ReadWholeFile(source);
    return content && MediaCipher(keys).EncryptToFile(destination, *content);
}
