#include "widgets/media/UnpackedPng.h"
#include "tests/support/TestHome.h"
#include "tests/widgets/media/ImageFixtures.h"

#include <gtest/gtest.h>

#include <cstring>

namespace
{

Image Decode(std::string file)
{
    FIMEMORY* const memory = FreeImage_OpenMemory(reinterpret_cast<BYTE*>(file.data()), file.size());
    Image picture(FreeImage_LoadFromMemory(FIF_PNG, memory, PNG_IGNOREGAMMA));
    FreeImage_CloseMemory(memory);
    return picture;
}

bool AreEqual(FIBITMAP* one, FIBITMAP* other)
{
    const size_t size = size_t{FreeImage_GetPitch(one)} * FreeImage_GetHeight(one);
    return FreeImage_GetImageType(one) == FreeImage_GetImageType(other) &&
           FreeImage_GetWidth(one) == FreeImage_GetWidth(other) &&
           FreeImage_GetHeight(one) == FreeImage_GetHeight(other) &&
           FreeImage_GetBPP(one) == FreeImage_GetBPP(other) &&
           std::memcmp(FreeImage_GetBits(one), FreeImage_GetBits(other), size) == 0;
}

} // namespace

/// The larger one takes more than a block of stored data, and more than one chunk of the file.
TEST(UnpackedPng, HoldsTheSamePicture)
{
    const TestHome home;
    for (const int side : {1, 333}) {
        const Image pattern = MakePattern(side, side);
        const std::pair<const char*, Image> kinds[] = {
            {"bits", Image(FreeImage_Threshold(pattern.get(), 128))},
            {"16 colours", Image(FreeImage_ConvertTo4Bits(pattern.get()))},
            {"256 colours", Image(FreeImage_ColorQuantize(pattern.get(), FIQ_WUQUANT))},
            {"greys", Image(FreeImage_ConvertToGreyscale(pattern.get()))},
            {"colours", Image(FreeImage_Clone(pattern.get()))},
            {"colours with alpha", Image(FreeImage_ConvertTo32Bits(pattern.get()))},
            {"colours of 16 bits", Image(FreeImage_ConvertToRGB16(pattern.get()))},
        };
        for (const auto& [name, picture] : kinds) {
            SCOPED_TRACE(name + std::to_string(side));
            const std::string file = TestHome::Slurp(Save(picture, FIF_PNG, home / "a.png"));
            const std::string unpacked = UnpackPng(file);
            ASSERT_FALSE(unpacked.empty());
            const Image expected = Decode(file);
            const Image decoded = Decode(unpacked);
            ASSERT_TRUE(expected && decoded);
            EXPECT_TRUE(AreEqual(decoded.get(), expected.get()));
        }
    }
}

TEST(UnpackedPng, LeavesOthersToTheReader)
{
    const TestHome home;
    const Image pattern = MakePattern(100, 100);
    const std::string file = TestHome::Slurp(Save(pattern, FIF_PNG, home / "a.png"));
    EXPECT_EQ(UnpackPng(TestHome::Slurp(Save(pattern, FIF_PNG, home / "b.png", PNG_INTERLACED))), "");
    EXPECT_EQ(UnpackPng(TestHome::Slurp(Save(pattern, FIF_JPEG, home / "c.jpg"))), "");
    for (size_t length = 0; length < file.size(); length += 7) {
        const std::string unpacked = UnpackPng(file.substr(0, length));
        EXPECT_TRUE(unpacked.empty() || !Decode(unpacked)) << length;
    }
    std::string damaged = file;
    damaged[file.size() / 2] ^= 1;
    EXPECT_EQ(UnpackPng(damaged), "");
    std::string higher = file; // than its pixels
    higher[23] = 101;
    EXPECT_EQ(UnpackPng(higher), "");
}
