/*
 * Turns bytes into text forms and back, and computes hashes and checksums over strings and files.
 * The two URL decoders share Decode and differ only in what they make of a plus sign. A
 * fingerprint reads one or two pieces through FileReader, deciphers them when keys are given and
 * hashes them in one go, whereas the SHA-1 of a whole file feeds a Hasher piece by piece. A file
 * that can't be read gives an empty string, which no hash equals.
 */
#include "common/foundations/Encodings.h"

#include "common/foundations/DiskWait.h"
#include "common/foundations/FileReader.h"
#include "common/foundations/MediaCipher.h"
#include "common/foundations/Text.h"

#include <algorithm>
#include <array>
#include <openssl/evp.h>
#include <openssl/hmac.h>

namespace
{

// Gives -1 for anything else. Setting bit 0x20 makes an upper-case letter lower case: 'A' (0x41)
// becomes 'a' (0x61) and gives 10.
int HexDigit(char character)
{
    if (character >= '0' && character <= '9')
        return character - '0';
    const char lower = static_cast<char>(character | 0x20);
    return lower >= 'a' && lower <= 'f' ? lower - 'a' + 10 : -1;
}

std::string Decode(std::string_view text, bool plusIsBlank)
{
    std::string result;
    result.reserve(text.size());
    for (size_t i = 0; i < text.size(); ++i) {
        // An escape that is cut short, has other characters or means 0 falls through. Then only
        // its % is copied and the next character is looked at anew: "%%41" gives "%A".
        if (text[i] == '%' && i + 2 < text.size()) {
            const int high = HexDigit(text[i + 1]), low = HexDigit(text[i + 2]);
            if (high >= 0 && low >= 0 && (high | low) != 0) {
                result += static_cast<char>(high << 4 | low);
                i += 2;
                continue;
            }
        }
        result += text[i] == '+' && plusIsBlank ? ' ' : text[i];
    }
    return result;
}

const EVP_MD* Algorithm(HashKind kind)
{
    switch (kind) {
    case HashKind::Md5:
        return EVP_md5();
    case HashKind::Sha1:
        return EVP_sha1();
    case HashKind::Sha256:
        break;
    }
    return EVP_sha256();
}

constexpr std::string_view base64Characters =
    "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

/// What each byte does to the remainder, 8 bytes at a time.
using CrcTables = std::array<std::array<uint32_t, 256>, 8>;

// tables[0][b] is the remainder after byte b alone, tables[n][b] the one after b and n zero bytes.
// Each table is the one before it, moved on by one zero byte. Crc32c needs them to take eight
// bytes in one step.
constexpr CrcTables MakeCrcTables()
{
    CrcTables tables{};
    for (uint32_t byte = 0; byte < 256; ++byte) {
        uint32_t remainder = byte;
        for (int bit = 0; bit < 8; ++bit)
            remainder = remainder >> 1 ^ (remainder & 1 ? 0x82F63B78 : 0);
        tables[0][byte] = remainder;
    }
    for (size_t table = 1; table < tables.size(); ++table)
        for (size_t byte = 0; byte < 256; ++byte) {
            const uint32_t before = tables[table - 1][byte];
            tables[table][byte] = before >> 8 ^ tables[0][before & 0xFF];
        }
    return tables;
}

} // namespace

std::string UrlEncode(std::string_view text, bool spacesAsPlus)
{
    constexpr std::string_view digits = "0123456789ABCDEF";
    std::string result;
    result.reserve(text.size());
    for (char character : text) {
        const auto byte = static_cast<unsigned char>(character);
        const char lower = static_cast<char>(byte | 0x20);
        // The text goes byte by byte, so a UTF-8 character beyond ASCII gives several escapes: the
        // bytes C3 A9 become "%C3%A9".
        if ((lower >= 'a' && lower <= 'z') || (byte >= '0' && byte <= '9') ||
            std::string_view("-./_~").find(character) != std::string_view::npos)
            result += character;
        else if (byte == ' ' && spacesAsPlus)
            result += '+';
        else
            result.append({'%', digits[byte >> 4], digits[byte & 15]});
    }
    return result;
}

std::string UrlEncodePiece(std::string_view text)
{
    std::string encoded = UrlEncode(text);
    // Escapes contain no slash, so the slashes found here are those of the text itself.
    ReplaceAll(encoded, "/", "%2F");
    return encoded;
}

std::string UrlDecode(std::string_view text)
{
    return Decode(text, true);
}

std::string DecodePercent(std::string_view text)
{
    return Decode(text, false);
}

std::string Base64Encode(std::string_view data)
{
    // Four characters for every three bytes or part of them. The string starts out full of =, so
    // the padding needs no step of its own.
    std::string text((data.size() + 2) / 3 * 4, '=');
    size_t position = 0;
    uint32_t bits = 0;
    int count = 0;
    for (char character : data) {
        bits = bits << 8 | static_cast<unsigned char>(character);
        for (count += 8; count >= 6; count -= 6)
            text[position++] = base64Characters[bits >> (count - 6) & 63];
    }
    // One or two bytes too many leave 2 or 4 bits, filled up with zeros to 6. "M" is 77: the loop
    // writes T for 77 >> 2 = 19, then 77 << 4 & 63 = 16 gives Q, together "TQ==".
    if (count > 0)
        text[position] = base64Characters[bits << (6 - count) & 63];
    return text;
}

std::string Base64Decode(std::string_view text)
{
    static const std::array<signed char, 256> values = [] {
        std::array<signed char, 256> table;
        table.fill(-1);
        for (size_t i = 0; i < base64Characters.size(); ++i)
            table[static_cast<unsigned char>(base64Characters[i])] = static_cast<signed char>(i);
        return table;
    }();
    std::string data;
    data.reserve(text.size() / 4 * 3 + 3);
    uint32_t bits = 0;
    int count = 0;
    for (char character : text) {
        if (character == ' ' || (character >= '\t' && character <= '\r'))
            continue;
        const int value = values[static_cast<unsigned char>(character)];
        if (value < 0)
            break;
        bits = bits << 6 | static_cast<uint32_t>(value);
        count += 6;
        // In "TQ==" the values 19 and 16 make 1232 in 12 bits, and 1232 >> 4 is 77, "M". The 4
        // bits left over are never written, since = ends the loop.
        if (count >= 8) {
            count -= 8;
            data += static_cast<char>(bits >> count & 0xFF);
        }
    }
    return data;
}

std::string ToHex(std::string_view data)
{
    constexpr std::string_view digits = "0123456789abcdef";
    std::string text;
    text.reserve(data.size() * 2);
    for (char character : data) {
        const auto byte = static_cast<unsigned char>(character);
        text.append({digits[byte >> 4], digits[byte & 15]});
    }
    return text;
}

struct Hasher::Context {
    EVP_MD_CTX* digest = EVP_MD_CTX_new();
    ~Context() { EVP_MD_CTX_free(digest); }
};

Hasher::Hasher(HashKind kind) : context(std::make_unique<Context>())
{
    EVP_DigestInit_ex(context->digest, Algorithm(kind), nullptr);
}

// Defaulted here, since the unique_ptr can delete a Context only where that type is complete.
Hasher::~Hasher() = default;

void Hasher::Add(std::string_view data)
{
    if (context)
        EVP_DigestUpdate(context->digest, data.data(), data.size());
}

// The context is given up, so the hash can be taken only once: a second call gives an empty
// string, and a later Add does nothing.
std::string Hasher::Bytes()
{
    std::array<unsigned char, EVP_MAX_MD_SIZE> digest;
    unsigned length = 0;
    if (context)
        EVP_DigestFinal_ex(context->digest, digest.data(), &length);
    context.reset();
    return {digest.begin(), digest.begin() + length};
}

std::string Hasher::Hex()
{
    return ToHex(Bytes());
}

std::string HashHex(HashKind kind, std::string_view data)
{
    Hasher hasher(kind);
    hasher.Add(data);
    return hasher.Hex();
}

std::string Hmac(HashKind kind, std::string_view key, std::string_view data)
{
    std::array<unsigned char, EVP_MAX_MD_SIZE> code;
    unsigned length = 0;
    HMAC(Algorithm(kind), key.data(), static_cast<int>(key.size()),
         reinterpret_cast<const unsigned char*>(data.data()), data.size(), code.data(), &length);
    return {code.begin(), code.begin() + length};
}

// The inversions at both ends cancel out between calls, so data can be summed in parts: the result
// for one part is the seed for the next. Empty data gives the seed back.
uint32_t Crc32c(std::string_view data, uint32_t seed)
{
    static constexpr CrcTables tables = MakeCrcTables();
    uint32_t remainder = ~seed;
    const auto* bytes = reinterpret_cast<const unsigned char*>(data.data());
    size_t left = data.size();
    for (; left >= 8; left -= 8, bytes += 8) {
        uint32_t changed = 0;
        for (size_t i = 0; i < 8; ++i) {
            // The old remainder is 4 bytes long and so touches only the first four bytes, lowest
            // byte first on any machine. Byte i is followed by 7 - i others in this step, hence
            // its table.
            const uint32_t mixed = i < 4 ? bytes[i] ^ (remainder >> (8 * i) & 0xFF) : bytes[i];
            changed ^= tables[7 - i][mixed];
        }
        remainder = changed;
    }
    for (; left > 0; --left, ++bytes)
        remainder = remainder >> 8 ^ tables[0][(remainder ^ *bytes) & 0xFF];
    return ~remainder;
}

/// With keys the piece is deciphered. Each block of the cipher can be, together with the one before it.
static std::string ReadPiece(FileReader& reader, int64_t begin, size_t length, const EncryptionKeys* keys)
{
    constexpr int64_t block = 16;
    // Starts one block before the one that holds `begin`, as that block is needed to decipher the
    // next. For 3000 this is 2992 - 16 = 2976, and the lead of 24 bytes is cut off at the end.
    const int64_t start = keys ? std::max<int64_t>(0, begin / block * block - block) : begin;
    const auto lead = static_cast<size_t>(begin - start);
    if (!reader.Seek(start))
        return "";
    std::string data(reader.Read(lead + length));
    if (keys)
        MediaCipher(*keys).DecryptBuffer(data.data(), data.size(), data.data());
    // A short or failed read may bring fewer bytes than the lead, and substr throws when it starts
    // beyond the end.
    return data.substr(std::min(lead, data.size()));
}

static std::string ReadFingerprint(const std::string& path, const EncryptionKeys* keys)
{
    constexpr size_t end = 1024;
    FileReader reader(path);
    if (!reader.IsOpen())
        return "";
    const int64_t size = reader.GetSize();
    std::string block;
    // The lowest byte comes first on any machine, so that fingerprints agree: a size of 1000
    // (0x3E8) gives E8 03 00 00.
    for (int i = 0; i < 4; ++i)
        block += static_cast<char>(size >> (8 * i) & 0xFF);
    // Below 2048 bytes the two ends would overlap. Each ReadPiece seeks for itself, so it does not
    // matter which operand of the sum is evaluated first.
    if (size <= int64_t(2 * end))
        block += ReadPiece(reader, 0, 2 * end, keys);
    else
        block += ReadPiece(reader, 0, end, keys) + ReadPiece(reader, size - int64_t(end), end, keys);
    // Has to come before the hashing: a failed piece is an empty string, which the zeros filled in
    // below would hide.
    if (reader.HasFailed())
        return "";
    block.resize(4 + 2 * end);
    return HashHex(HashKind::Sha1, block);
}

std::string ComputeFileFingerprint(const std::string& path, const EncryptionKeys* keys)
{
    return WaitForDisk([&] { return ReadFingerprint(path, keys); });
}

// Reads on the caller's own thread, without WaitForDisk. `isStopped` is asked before each piece of
// at most 1 MiB is hashed.
std::string ComputeFileSha1(const std::string& path, bool (*isStopped)())
{
    FileReader reader(path);
    if (!reader.IsOpen())
        return "";
    Hasher hasher(HashKind::Sha1);
    for (std::string_view piece; !(piece = reader.Read()).empty();) {
        if (isStopped && isStopped())
            return "";
        hasher.Add(piece);
    }
    // Read gives an empty piece at an error as well as at the end; without this check the hash of
    // a part would pass for that of the file.
    return reader.HasFailed() ? "" : hasher.Hex();
}
