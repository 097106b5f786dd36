#include "widgets/media/FilmScans.h"

#include "tests/support/TestHome.h"
#include "widgets/media/ImageFile.h"

#include <FreeImage.h>
#include <Imath/half.h>
#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>

namespace
{

using Format = MediaFrameBuffer::Format;
using Colour = std::array<int, 3>; // red, green, blue

Colour GetColour(const Image& image, unsigned x, unsigned y) ///< from the upper left corner
{
    const BYTE* const row =
        FreeImage_GetScanLine(image.get(), static_cast<int>(FreeImage_GetHeight(image.get()) - 1 - y));
    if (FreeImage_GetImageType(image.get()) == FIT_RGB16) {
        const FIRGB16& pixel = reinterpret_cast<const FIRGB16*>(row)[x];
        return {pixel.red >> 8, pixel.green >> 8, pixel.blue >> 8};
    }
    return {row[3 * x + FI_RGBA_RED], row[3 * x + FI_RGBA_GREEN], row[3 * x + FI_RGBA_BLUE]};
}

int GetGreatestDifference(const Image& one, const Image& other)
{
    int greatest = 0;
    for (unsigned y = 0; y < FreeImage_GetHeight(one.get()); ++y) {
        for (unsigned x = 0; x < FreeImage_GetWidth(one.get()); ++x) {
            const Colour a = GetColour(one, x, y);
            const Colour b = GetColour(other, x, y);
            for (int channel = 0; channel < 3; ++channel)
                greatest = std::max(greatest, std::abs(a[channel] - b[channel]));
        }
    }
    return greatest;
}

/// A file of big-endian numbers.
struct Bytes : std::string {
    explicit Bytes(size_t size) : std::string(size, '\0') {}
    void SetLong(size_t at, uint32_t value)
    {
        for (int byte = 0; byte < 4; ++byte)
            (*this)[at + byte] = static_cast<char>(value >> (24 - 8 * byte));
    }
    void AddLong(uint32_t value)
    {
        resize(size() + 4);
        SetLong(size() - 4, value);
    }
};

Bytes MakeDpx(uint32_t width, uint32_t height, int bits, size_t offset = 2048)
{
    Bytes file(offset);
    file.SetLong(0, 0x53445058);
    file.SetLong(4, static_cast<uint32_t>(offset));
    file.SetLong(24, 1664);
    file.SetLong(28, 384);
    file.SetLong(772, width);
    file.SetLong(776, height);
    file[771] = 1;
    file[800] = 50;
    file[803] = static_cast<char>(bits);
    return file;
}

Bytes MakeCineon(uint32_t width, uint32_t height, int packing)
{
    Bytes file(2048);
    file.SetLong(0, 0x802A5FD7);
    file.SetLong(4, 2048);
    file.SetLong(8, 1024);
    file[193] = 3;
    file.SetLong(200, width);
    file.SetLong(204, height);
    file[681] = static_cast<char>(packing);
    return file;
}

TEST(FilmScans, FilesOfOtherProgramsLookLikeTheirSource)
{
    const TestHome home;
    for (const int width : {64, 63}) { // odd rows are filled up by some programs and not by others
        const std::string source = home / "source.png";
        ASSERT_EQ(std::system(("ffmpeg -nostdin -v error -f lavfi -i testsrc=s=" + std::to_string(width) +
                               "x48 -frames:v 1 -pix_fmt rgb24 -y " + source)
                                  .c_str()),
                  0);
        const Image expected = LoadImageFile(source).bitmap;
        ASSERT_TRUE(expected);
        std::vector<std::string> commands;
        for (const char* format :
             {"rgb24", "rgba", "rgb48be", "rgb48le", "gbrp10be", "gbrp10le", "gbrp12be", "gbrp12le"})
            commands.push_back("ffmpeg -nostdin -v error -i " + source + " -pix_fmt " + format + " -y ");
        for (const char* depth : {"8", "10", "12", "16"})
            commands.push_back("convert " + source + " -alpha off -depth " + depth + " ");
        for (const std::string& command : commands) {
            const std::string path = home / "scan.dpx";
            ASSERT_EQ(std::system((command + path).c_str()), 0);
            const ImageFile file = LoadImageFile(path);
            ASSERT_TRUE(file.bitmap) << command;
            EXPECT_EQ(GetImageFormatName(file.format), "DPX");
            EXPECT_LE(GetGreatestDifference(file.bitmap, expected), 1) << command;
            const bool isFine = FreeImage_GetImageType(file.bitmap.get()) == FIT_RGB16;
            const Format format = isFine ? Format::BgrHalf : Format::Bgrx8;
            const size_t rowBytes = static_cast<size_t>(width) * BytesPerPixel(format);
            std::vector<unsigned char> pixels(rowBytes * 48);
            ASSERT_TRUE(ReadFilmScan(path, width, 48, format, pixels.data())) << command;
            for (size_t y = 0; y < 48; ++y) {
                const unsigned char* last = &pixels[(y + 1) * rowBytes - BytesPerPixel(format)];
                Colour colour{last[2], last[1], last[0]};
                for (size_t channel = 0; isFine && channel < 3; ++channel)
                    colour[channel] =
                        static_cast<int>(reinterpret_cast<const Imath::half*>(last)[2 - channel] * 65535) >>
                        8;
                const Colour same = GetColour(file.bitmap, width - 1, y);
                for (size_t channel = 0; channel < 3; ++channel)
                    EXPECT_NEAR(colour[channel], same[channel], 1) << command;
            }
            EXPECT_FALSE(ReadFilmScan(path, width, 47, format, pixels.data()));
            EXPECT_FALSE(ReadFilmScan(source, width, 48, format, pixels.data()));
        }
    }
}

TEST(FilmScans, SamplesKeepTheirLowestBits)
{
    Bytes words = MakeDpx(2, 1, 10);
    words.AddLong(0xFFC00000);
    words.AddLong(0x003FF000);
    const Image ten = DecodeImage(words).bitmap;
    EXPECT_EQ(GetColour(ten, 0, 0), (Colour{255, 0, 0}));
    EXPECT_EQ(GetColour(ten, 1, 0), (Colour{0, 255, 0}));

    Bytes samples = MakeDpx(1, 1, 16, 1664);
    samples.append("\x12\x34\x56\x78\x9A\xBC", 6);
    const Image sixteen = DecodeImage(samples).bitmap;
    EXPECT_EQ(reinterpret_cast<const FIRGB16*>(FreeImage_GetBits(sixteen.get()))->green, 0x5678);

    constexpr size_t packing = 805;
    words = MakeDpx(1, 1, 10);
    words[packing] = 2; // the spare bits come first
    words.AddLong(0x3FF00200);
    const Image below = DecodeImage(words).bitmap;
    EXPECT_EQ(GetColour(below, 0, 0), (Colour{255, 0, 128}));
    EXPECT_EQ(reinterpret_cast<const FIRGB16*>(FreeImage_GetBits(below.get()))->blue, 0x8020);
    samples = MakeDpx(1, 1, 12, 1664);
    samples[packing] = 2;
    samples.append("\x01\x23\x04\x56\x0F\xFF", 6);
    EXPECT_EQ(GetColour(DecodeImage(samples).bitmap, 0, 0), (Colour{0x12, 0x45, 0xFF}));

    const Image black = DecodeImage(MakeDpx(40, 2, 1) + std::string(100, '\xff')).bitmap;
    ASSERT_TRUE(black) << "of a kind that nobody can read";
    EXPECT_EQ(GetColour(black, 3, 1), (Colour{0, 0, 0}));
}

TEST(FilmScans, Cineon)
{
    Bytes left = MakeCineon(1, 2, 5);
    left.AddLong(0xFFC00000);
    left.AddLong(0x00000FFC);
    const ImageFile file = DecodeImage(left);
    ASSERT_TRUE(file.bitmap);
    EXPECT_EQ(GetImageFormatName(file.format), "CINEON");
    EXPECT_EQ(GetColour(file.bitmap, 0, 0), (Colour{255, 0, 0}));
    EXPECT_EQ(GetColour(file.bitmap, 0, 1), (Colour{0, 0, 255}));

    Bytes right = MakeCineon(1, 1, 6);
    right.AddLong(0x3FF00000);
    EXPECT_EQ(GetColour(DecodeImage(right).bitmap, 0, 0), (Colour{255, 0, 0}));

    testing::internal::CaptureStderr();
    EXPECT_TRUE(DecodeImage(MakeCineon(4, 3, 0) + std::string(48, 'x')).bitmap);
    const std::string line = "Don't understand packing value of 0.\n";
    EXPECT_EQ(testing::internal::GetCapturedStderr(), line + line + line);
}

TEST(FilmScans, DamagedFilesAreRefused)
{
    const Bytes whole = MakeDpx(100, 100, 10);
    EXPECT_FALSE(DecodeImage(whole + std::string(39999, 'x')).bitmap) << "cut";
    EXPECT_TRUE(DecodeImage(whole + std::string(40000, 'x')).bitmap);
    EXPECT_FALSE(DecodeImage(MakeDpx(0xFFFFFFFF, 0xFFFFFFFF, 10) + std::string(400, 'x')).bitmap);
    EXPECT_FALSE(DecodeImage(MakeDpx(0, 0, 8)).bitmap);
    EXPECT_FALSE(DecodeImage(MakeDpx(20, 20, 0)).bitmap) << "its rows would need no bytes";
    Bytes early = MakeDpx(1, 1, 10);
    early.SetLong(4, 100);
    EXPECT_FALSE(DecodeImage(early).bitmap);
    Bytes late = MakeDpx(1, 1, 10);
    late.SetLong(4, 0xFFFFFFF0);
    EXPECT_FALSE(DecodeImage(late).bitmap);
    Bytes header = MakeDpx(10, 10, 10);
    header.SetLong(24, 0xFFFFFFFF); // says nothing about where the picture is
    EXPECT_TRUE(DecodeImage(header + std::string(400, 'x')).bitmap);
    Bytes alpha = MakeDpx(10, 10, 10);
    alpha[800] = 51;
    EXPECT_FALSE(DecodeImage(alpha + std::string(400, 'x')).bitmap);
    EXPECT_FALSE(DecodeImage(whole.substr(0, 1000)).bitmap);
    Bytes matte = MakeDpx(10, 10, 16);
    matte[800] = 6;
    const ImageFile refused = DecodeImage(matte + std::string(200, 'x'));
    EXPECT_FALSE(refused.bitmap);
    EXPECT_EQ(GetImageFormatName(refused.format), "DPX") << "or it would be tried as a camera's photo";
    EXPECT_FALSE(DecodeImage(MakeCineon(100, 100, 5) + std::string(100, 'x')).bitmap);
}

} // namespace
