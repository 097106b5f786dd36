/*
 * Encrypts and decrypts with OpenSSL's AES-128 in CFB mode. Each object holds two streams, one per
 * direction, both begun with the same key and initialisation vector. A stream goes on where the
 * last call ended, so the pieces of a file must come in order. The file methods use the same
 * streams as the buffer methods.
 */
#include "common/foundations/MediaCipher.h"

#include "common/foundations/Files.h"

#include <algorithm>
#include <array>
#include <openssl/evp.h>

namespace
{

using Block = std::array<unsigned char, 16>;

/// The text's first bytes up to a zero; the rest stays zero.
Block ToBlock(const std::string& text)
{
    Block block{};
    const std::string_view content(text.c_str());
    std::copy_n(content.begin(), std::min(content.size(), block.size()), block.begin());
    return block;
}

EVP_CIPHER_CTX* MakeStream(const EncryptionKeys& keys, bool encrypt)
{
    EVP_CIPHER_CTX* stream = EVP_CIPHER_CTX_new();
    // OpenSSL copies the key and the vector, so the temporary blocks need to last only for this
    // call.
    EVP_CipherInit_ex(stream, EVP_aes_128_cfb128(), nullptr, ToBlock(keys.cipherKey).data(),
                      ToBlock(keys.initialisationVector).data(), encrypt);
    return stream;
}

void Process(EVP_CIPHER_CTX* stream, const void* input, size_t length, void* output)
{
    const auto* from = static_cast<const unsigned char*>(input);
    auto* to = static_cast<unsigned char*>(output);
    while (length > 0) {
        // 2.5 GiB go in three steps, two of 2^30 bytes and one of 2^29. CFB gives out as many
        // bytes as it takes in, so both pointers move alike and no final call is needed.
        const int step = static_cast<int>(std::min(length, size_t(1) << 30)); // OpenSSL counts in int
        int written = 0;
        EVP_CipherUpdate(stream, to, &written, from, step);
        from += step;
        to += step;
        length -= static_cast<size_t>(step);
    }
}

} // namespace

struct MediaCipher::Context {
    explicit Context(const EncryptionKeys& keys)
        : encryption(MakeStream(keys, true)), decryption(MakeStream(keys, false))
    {
    }
    ~Context()
    {
        EVP_CIPHER_CTX_free(encryption);
        EVP_CIPHER_CTX_free(decryption);
    }

    EVP_CIPHER_CTX* encryption;
    EVP_CIPHER_CTX* decryption;
};

MediaCipher::MediaCipher(const EncryptionKeys& keys) : context(std::make_unique<Context>(keys)) {}

// Defined here, where Context is complete, as unique_ptr needs it to be for deleting.
MediaCipher::~MediaCipher() = default;

void MediaCipher::DecryptBuffer(const void* input, size_t length, void* output)
{
    Process(context->decryption, input, length, output);
}

void MediaCipher::EncryptBuffer(const void* input, size_t length, void* output)
{
    Process(context->encryption, input, length, output);
}

std::optional<std::string> MediaCipher::DecryptFile(const std::string& path)
{
    std::optional<std::string> content = ReadWholeFile(path);
    if (content)
        DecryptBuffer(content->data(), content->size(), content->data());
    return content;
}

bool MediaCipher::EncryptToFile(const std::string& path, std::string_view data)
{
    // The caller's data is a read-only view, so a copy is encrypted in place.
    std::string encrypted(data);
    EncryptBuffer(encrypted.data(), encrypted.size(), encrypted.data());
    return WriteWholeFile(path, encrypted);
}
