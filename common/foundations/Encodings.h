// Encodings and hashes.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

struct EncryptionKeys;

/// Letters, digits and - . / _ ~ stay; every other byte becomes "%" and two upper-case hexadecimal digits; a
/// blank becomes "+" when asked for.
std::string UrlEncode(std::string_view text, bool spacesAsPlus = false);
/// For one piece of an address, such as a name or a value in a query: "/" is escaped too.
std::string UrlEncodePiece(std::string_view text);

/// "%" and two hexadecimal digits give the byte, unless it is 0; "+" gives a blank; everything else is
/// copied.
std::string UrlDecode(std::string_view text);
/// The same with "+" as itself, as paths have it.
std::string DecodePercent(std::string_view text);

std::string Base64Encode(std::string_view data);
/// Skips white space and ends at the first other character that does not belong there, giving what it has by
/// then.
std::string Base64Decode(std::string_view text);

std::string ToHex(std::string_view data); ///< lower case

enum class HashKind { Md5, Sha1, Sha256 };

/// A hash over data that arrives in pieces. `Bytes` and `Hex` (lower case) both end it.
class Hasher
{
public:
    explicit Hasher(HashKind kind);
    ~Hasher();
    Hasher(const Hasher&) = delete;
    Hasher& operator=(const Hasher&) = delete;

    void Add(std::string_view data);
    std::string Bytes();
    std::string Hex();

private:
    struct Context;
    std::unique_ptr<Context> context;
};

std::string HashHex(HashKind kind, std::string_view data);
std::string Hmac(HashKind kind, std::string_view key, std::string_view data); ///< raw bytes

/// CRC-32C: "123456789" gives 0xE3069283.
uint32_t Crc32c(std::string_view data, uint32_t seed = 0);

/// 40 hexadecimal digits that tell media files apart without reading them whole: SHA-1 over the low 32 bits
/// of the size and the first and last 1024 bytes (up to 2048 bytes: the whole file, filled with zeros). Empty
/// when the file cannot be read. With keys that of the plain file, from which this one was enciphered.
std::string ComputeFileFingerprint(const std::string& path, const EncryptionKeys* keys = nullptr);

/// SHA-1 of the whole file; empty when it cannot be read, or `isStopped` says so on the way.
std::string ComputeFileSha1(const std::string& path, bool (*isStopped)() = nullptr);
