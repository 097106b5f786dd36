/*
 * Checks the text encodings, digests and checksums, and the fingerprints of files, against fixed
 * expected values. Small inputs go straight through the functions, while the file tests write
 * their content to a folder of their own first. Broken escapes are kept as text, and files that
 * cannot be read give an empty result instead of an exception.
 */
#include "common/foundations/Encodings.h"
#include "common/foundations/MediaCipher.h"
#include "tests/support/TestFolder.h"

#include <filesystem>
#include <gtest/gtest.h>
#include <sys/stat.h>

TEST(Encodings, AddressesAreEscaped)
{
    // The letter é is two bytes in UTF-8, C3 and A9, and each byte gets its own escape.
    EXPECT_EQ(UrlEncode("aZ09-./_~ é+%"), "aZ09-./_~%20%C3%A9%2B%25");
    EXPECT_EQ(UrlEncode("a b", true), "a+b");
}

TEST(Encodings, OnlyWholeEscapesAreDecoded)
{
    // In "%%41" the first sign has no two hex digits after it, so it stays and reading goes on at
    // the next character, which gives "%A". An escaped zero byte also stays as written.
    const std::pair<const char*, const char*> cases[] = {
        {"a%20b+c", "a b c"}, {"%c3%A9", "é"}, {"100%", "100%"}, {"%4", "%4"},
        {"%zz%41", "%zzA"},   {"%00", "%00"},  {"%%41", "%A"},   {"", ""}};
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(UrlDecode(text), expected) << text;
    EXPECT_EQ(DecodePercent("a+b%2B"), "a+b+");
}

TEST(Encodings, Base64)
{
    // The length is given for the last case because the data starts with a zero byte. Its text,
    // "AP/+", uses both characters of the alphabet that are neither letters nor digits.
    const std::pair<std::string, const char*> cases[] = {
        {"", ""}, {"f", "Zg=="}, {"fo", "Zm8="}, {"foo", "Zm9v"}, {std::string("\0\xFF\xFE", 3), "AP/+"}};
    for (const auto& [data, text] : cases) {
        EXPECT_EQ(Base64Encode(data), text);
        EXPECT_EQ(Base64Decode(text), data);
    }
    // Line breaks and spaces are skipped, so "Zm9" and "v" join to "foo". The exclamation mark
    // ends the reading, or the result would be "foofoo".
    EXPECT_EQ(Base64Decode("Zm9\r\n v!Zm9v"), "foo");
}

TEST(Encodings, Hashes)
{
    EXPECT_EQ(HashHex(HashKind::Md5, ""), "d41d8cd98f00b204e9800998ecf8427e");
    EXPECT_EQ(HashHex(HashKind::Sha256, "abc"),
              "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
    Hasher hasher(HashKind::Sha1);
    hasher.Add("a");
    hasher.Add("bc");
    EXPECT_EQ(hasher.Hex(), "a9993e364706816aba3e25717850c26c9cd0d89d");
    // The first call finishes the digest, so a second one has nothing to give.
    EXPECT_EQ(hasher.Hex(), "");
    EXPECT_EQ(ToHex(Hmac(HashKind::Sha1, "key", "The quick brown fox jumps over the lazy dog")),
              "de7c9b85b8b78aa6bc8a7a36f70a90701c9db4d9");
}

TEST(Encodings, CyclicChecksum)
{
    EXPECT_EQ(Crc32c(""), 0u);
    EXPECT_EQ(Crc32c("123456789"), 0xE3069283u);
    // In pieces of any length it is the same.
    std::string data;
    for (int i = 0; i < 100; ++i)
        data += static_cast<char>(i * 37);
    // The second argument is the checksum of what came before. The first and last cuts leave one
    // piece empty.
    for (size_t cut = 0; cut <= data.size(); ++cut)
        EXPECT_EQ(Crc32c(data.substr(cut), Crc32c(data.substr(0, cut))), Crc32c(data));
}

/// The figures come from a separate program.
TEST(Encodings, FingerprintsOfFiles)
{
    const TestFolder folder;
    // As 251 does not divide a power of two, blocks at such offsets differ: byte 0 is 0, but byte
    // 2048 is 40. A block read from the wrong place therefore changes the result.
    const auto makeContent = [](size_t size) {
        std::string content(size, '\0');
        for (size_t i = 0; i < size; ++i)
            content[i] = static_cast<char>(i % 251);
        return content;
    };
    const std::pair<size_t, const char*> cases[] = {{0, "e159a0ec868fc7598fbf50017bceb36059e11902"},
                                                    {10, "df4a8c5efa21973ba6f407bc860e7a3d198f61f0"},
                                                    {2048, "c10850124d052f5ead3019eb1389bdb9c6519838"},
                                                    {2049, "14666f8db29c26f36cc12ed7019742ca2ccab039"}};
    for (const auto& [size, expected] : cases) {
        EXPECT_EQ(ComputeFileFingerprint(folder.Put("file", makeContent(size))), expected) << size;
        const EncryptionKeys keys = {"the vector", "the key"};
        std::string content = makeContent(size);
        // The content is enciphered in place. With the keys, the fingerprint must be that of the
        // plain content, so the same figure is expected.
        MediaCipher(keys).EncryptBuffer(content.data(), content.size(), content.data());
        EXPECT_EQ(ComputeFileFingerprint(folder.Put("enciphered", content), &keys), expected) << size;
    }

    // Only the ends of a large file are written, so it takes no room.
    constexpr std::uintmax_t large = 5'000'000'000;
    const std::string path = folder.Put("large", "begin");
    // The size ends up at 4,999,999,997 plus 3 bytes, which is more than 32 bits can hold. An
    // offset cut to 32 bits would miss the end.
    std::filesystem::resize_file(path, large - 3);
    std::ofstream(path, std::ios::binary | std::ios::app) << "end";
    EXPECT_EQ(ComputeFileFingerprint(path), "0ec5bf6dc3763520a92d8ea612f0aeec9c856d64");

    EXPECT_EQ(ComputeFileSha1(folder.Put("file", "abc")), "a9993e364706816aba3e25717850c26c9cd0d89d");
    EXPECT_EQ(ComputeFileFingerprint(folder / "none"), "");
    EXPECT_EQ(ComputeFileFingerprint(folder.GetPath()), "");
    EXPECT_EQ(ComputeFileSha1(folder / "none"), "");
}

TEST(Encodings, APipeIsNotWaitedFor)
{
    const TestFolder folder;
    // Opening a pipe for reading normally blocks until somebody writes, and nobody does here. A
    // plain open would hang the test.
    ASSERT_EQ(mkfifo((folder / "pipe").c_str(), 0600), 0);
    EXPECT_EQ(ComputeFileFingerprint(folder / "pipe"), "");
    EXPECT_EQ(ComputeFileSha1(folder / "pipe"), "");
}
