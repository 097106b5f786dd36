#pragma once

#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>

/// Keeps passwords unreadable in the settings file: Blowfish, ECB mode with padding, written as Base64. The
/// key is made at random on first use and stands in a file of its own that only this user may read. Any
/// thread.
class PasswordCipher
{
public:
    /// Without a path: "keychain.key" beside the settings file.
    explicit PasswordCipher(std::string keyFile = "");

    /// Nothing when the key can neither be read nor made. Empty texts stay empty.
    std::optional<std::string> Encipher(std::string_view text);
    /// Nothing for a damaged text and for one that was enciphered with another key.
    std::optional<std::string> Decipher(std::string_view enciphered);

private:
    std::string GetKey();

    std::mutex mutex;
    std::string keyFile, key;
};
