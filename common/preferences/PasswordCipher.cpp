/*
 * Turns texts into Blowfish-enciphered Base64 and back, with a random key kept in a file. Both
 * directions first get the key from GetKey, which reads or makes the file under the mutex, and
 * then run Transform on a copy of it without the lock. A key that cannot be had arrives as a text
 * of the wrong size; Transform refuses it and the caller gets nothing.
 */
#include "common/preferences/PasswordCipher.h"

#include "common/foundations/AppPaths.h"
#include "common/foundations/Encodings.h"
#include "common/foundations/Files.h"
#include "common/foundations/Log.h"
#include "common/foundations/Text.h"

#include <openssl/evp.h>
#include <openssl/provider.h>
#include <openssl/rand.h>

#include <cerrno>
#include <cstdio>
#include <unistd.h>

namespace
{

constexpr size_t keyFileSize = 24; ///< the cipher's key and an initialisation vector, which ECB does not use
constexpr int keySize = 16;

/// Blowfish stands among OpenSSL's old algorithms. They are loaded into a context of their own, so that
/// nothing else in the program is offered them.
const EVP_CIPHER* GetBlowfish()
{
    // Fetched once, by whichever thread comes first. A failed fetch is kept as well, so Transform
    // gives nothing for the rest of the run.
    static const EVP_CIPHER* const blowfish = [] {
        OSSL_LIB_CTX* context = OSSL_LIB_CTX_new();
        OSSL_PROVIDER_load(context, "default");
        OSSL_PROVIDER_load(context, "legacy");
        return EVP_CIPHER_fetch(context, "BF-ECB", nullptr);
    }();
    return blowfish;
}

std::optional<std::string> Transform(std::string_view data, const std::string& key, bool encipher)
{
    const EVP_CIPHER* blowfish = GetBlowfish();
    if (!CHECK_THAT(blowfish) || key.size() != keyFileSize)
        return std::nullopt;
    const std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> context(EVP_CIPHER_CTX_new(),
                                                                                  &EVP_CIPHER_CTX_free);
    const auto bytes = [](const char* text) { return reinterpret_cast<const unsigned char*>(text); };
    // Padding adds 1 to 8 bytes, so one block more than the input is enough: 10 bytes become 16 in
    // a buffer of 18, and 16 become 24 in one of 24.
    std::string result(data.size() + static_cast<size_t>(EVP_CIPHER_get_block_size(blowfish)), '\0');
    auto* output = reinterpret_cast<unsigned char*>(result.data());
    int length = 0;
    int rest = 0;
    // The key length can only be set once the cipher is known, and has to be set before the key is
    // read; hence two initialisations. Only the first 16 bytes of the key file are used.
    if (EVP_CipherInit_ex2(context.get(), blowfish, nullptr, nullptr, encipher, nullptr) != 1 ||
        EVP_CIPHER_CTX_set_key_length(context.get(), keySize) != 1 ||
        EVP_CipherInit_ex2(context.get(), nullptr, bytes(key.data()), nullptr, encipher, nullptr) != 1 ||
        EVP_CipherUpdate(context.get(), output, &length, bytes(data.data()), static_cast<int>(data.size())) !=
            1) {
        LogLine(encipher ? "error in encrypt update" : "error in decrypt update");
        return std::nullopt;
    }
    // When deciphering, this step checks the padding and takes it off.
    if (EVP_CipherFinal_ex(context.get(), output + length, &rest) != 1) {
        LogLine(encipher ? "error in encrypt final" : "error in decrypt final");
        return std::nullopt;
    }
    result.resize(static_cast<size_t>(length + rest));
    return result;
}

std::string MakeKey()
{
    std::string key(keyFileSize, '\0');
    const int size = static_cast<int>(key.size());
    return RAND_bytes(reinterpret_cast<unsigned char*>(key.data()), size) == 1 ? key : "";
}

/// Two copies of the program may make the key at the same moment; the first one's counts.
std::string MakeKeyFile(const std::string& path)
{
    // The key is written in full under a random name and then linked into place, so nobody reads
    // half a key. link() fails when `path` exists, which leaves the other copy's key standing;
    // reading `path` back at the end gives both copies the same one.
    const std::string sibling = path + "." + RandomAlphanumericString(8);
    if (!WritePrivateFile(sibling, MakeKey()))
        return "";
    if (link(sibling.c_str(), path.c_str()) != 0 && errno != EEXIST)
        rename(sibling.c_str(), path.c_str()); // a file system without hard links
    unlink(sibling.c_str());
    return ReadWholeFile(path).value_or("");
}

std::string ReadKeyFile(const std::string& path)
{
    const std::optional<std::string> key = ReadWholeFile(path);
    // A file that cannot be read is left alone. Only one of the wrong size is replaced.
    if (!key || key->size() == keyFileSize)
        return key.value_or("");
    LogLine("The key of the saved passwords is damaged; they have to be typed again.");
    return WritePrivateFile(path, MakeKey()) ? ReadWholeFile(path).value_or("") : "";
}

} // namespace

PasswordCipher::PasswordCipher(std::string keyFile) : keyFile(std::move(keyFile)) {}

std::string PasswordCipher::GetKey()
{
    const std::lock_guard lock(mutex);
    // Only a usable key is kept for later calls; otherwise the next call tries the file again.
    if (key.size() == keyFileSize)
        return key;
    if (keyFile.empty())
        keyFile = JoinPath(GetUserConfigFolder(), "keychain.key");
    key = FileExists(keyFile) ? ReadKeyFile(keyFile) : MakeKeyFile(keyFile);
    if (key.size() != keyFileSize)
        LogLine("The key of the saved passwords cannot be used: " + keyFile);
    return key;
}

std::optional<std::string> PasswordCipher::Encipher(std::string_view text)
{
    if (text.empty())
        return "";
    const std::optional<std::string> enciphered = Transform(text, GetKey(), true);
    return enciphered ? std::optional(Base64Encode(*enciphered)) : std::nullopt;
}

std::optional<std::string> PasswordCipher::Decipher(std::string_view enciphered)
{
    if (enciphered.empty())
        return "";
    return Transform(Base64Decode(enciphered), GetKey(), false);
}
