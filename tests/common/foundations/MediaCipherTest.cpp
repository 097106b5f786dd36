#include "common/foundations/MediaCipher.h"
#include "common/foundations/Encodings.h"
#include "tests/support/TestFolder.h"

#include <gtest/gtest.h>

namespace
{

const EncryptionKeys keys{"an initial vector", "key"}; // one longer, one shorter than a block

std::string MakeData(size_t size)
{
    std::string data(size, '\0');
    for (size_t i = 0; i < size; ++i)
        data[i] = static_cast<char>(i * i >> 3);
    return data;
}

/// The block of a text, as the command line tool wants it.
std::string ToHexBlock(std::string text)
{
    text.resize(16);
    return ToHex(text);
}

} // namespace

TEST(MediaCipher, MakesWhatTheCommandLineToolMakes)
{
    const TestFolder folder;
    for (size_t size : {1, 17, 1'000'003}) {
        const std::string plain = folder.Put("plain", MakeData(size)), expected = folder / "expected";
        const std::string command = "openssl enc -aes-128-cfb -K " + ToHexBlock(keys.cipherKey) + " -iv " +
                                    ToHexBlock(keys.initialisationVector) + " -in " + plain + " -out " +
                                    expected;
        ASSERT_EQ(std::system(command.c_str()), 0);
        EXPECT_TRUE(MediaCipher(keys).EncryptToFile(folder / "made", MakeData(size)));
        EXPECT_TRUE(TestFolder::Slurp(folder / "made") == TestFolder::Slurp(expected)) << size;
        EXPECT_TRUE(MediaCipher(keys).DecryptFile(expected) == TestFolder::Slurp(plain)) << size;
    }
}

TEST(MediaCipher, PiecesOfAnyLengthMakeOneStream)
{
    const std::string data = MakeData(100);
    std::string whole(data.size(), '\0');
    MediaCipher(keys).EncryptBuffer(data.data(), data.size(), whole.data());
    for (size_t cut = 0; cut <= data.size(); ++cut) {
        std::string pieces = data;
        MediaCipher cipher(keys);
        cipher.EncryptBuffer(pieces.data(), cut, pieces.data());
        cipher.EncryptBuffer(pieces.data() + cut, pieces.size() - cut, pieces.data() + cut);
        ASSERT_EQ(pieces, whole) << cut;
        MediaCipher back(keys);
        back.DecryptBuffer(pieces.data(), cut, pieces.data());
        back.DecryptBuffer(pieces.data() + cut, pieces.size() - cut, pieces.data() + cut);
        ASSERT_EQ(pieces, data) << cut;
    }
}

TEST(MediaCipher, FilesThatCannotBeUsed)
{
    const TestFolder folder;
    EXPECT_FALSE(MediaCipher(keys).DecryptFile(folder / "none"));
    EXPECT_EQ(MediaCipher(keys).DecryptFile(folder.Put("empty", "")), "");
    EXPECT_FALSE(MediaCipher(keys).EncryptToFile(folder / "none/made", "data"));
    EXPECT_TRUE(MediaCipher(keys).EncryptToFile(folder / "made", "data"));
    EXPECT_EQ(MediaCipher(keys).DecryptFile(folder / "made"), "data");
}
