/*
 * Builds small pictures with FreeImage, libtiff, Little CMS or by hand, saves them under the
 * test's home, opens them again through the media reader and compares size, format and pixels with
 * known numbers. The fixture holds one reader and one list entry for a whole test, so what a test
 * reads belongs to the latest Open call. Where a format needs tags or a profile that FreeImage is
 * not asked to write, helpers compose the bytes or patch a saved file. The last test leaves files
 * aside and converts float pixels directly.
 */
#include "common/foundations/Files.h"
#include "common/preferences/Preferences.h"
#include "common/session/MovieListEntry.h"
#include "tests/support/EncryptedFile.h"
#include "tests/support/TestHome.h"
#include "tests/widgets/media/ImageFixtures.h"
#include "widgets/media/MediaFreeImageFrame.h"

#include <Imath/half.h>
#include <gtest/gtest.h>
#include <lcms2.h>
#include <omp.h>
#include <tiffio.h>

#include <cmath>
#include <limits>
#include <sys/resource.h>

using Format = MediaFrameBuffer::Format;

namespace
{

// GoogleTest builds a new fixture for each test, so home, entry and media start afresh, while the
// preferences are shared by the process and need the reset in the constructor.
class StillImage : public testing::Test
{
protected:
    // Puts default preferences in place of what an earlier test left behind, such as the size
    // limit or the switched-off thumbnails. What a test changes stays in force until the next
    // fixture is built.
    StillImage() { *Preferences::GetInstance().operator->() = ApplicationPreferences(); }

    // Failure shows in the return value only. The same reader is used again and again, so a failed
    // call must also drop the picture of the call before.
    bool Open(const std::string& path)
    {
        media.Open(path, 0, {}, entry);
        return media.IsOpen();
    }
    /// From the upper left corner; 0xrrggbb, also of half floats.
    int Pixel(int x, int y) const
    {
        const MediaFrameBuffer buffer = media.GetFrameBuffer();
        // Tests count rows from the top. In a bottom-up buffer of height 16, row 1 of the picture
        // is row 14 in memory.
        const int row = buffer.bottomUp ? buffer.height - 1 - y : y;
        // The pitch is in bytes and may exceed the width times the pixel size, so rows are stepped
        // by pitch.
        const unsigned char* pixel =
            buffer.planes[0].data + row * buffer.planes[0].pitch + x * BytesPerPixel(buffer.format);
        // A half of 1 stands for 255 and is rounded: 0.25 gives 63.75 and so 64. Halves above 1 or
        // below 0 would spill into the neighbouring colours of the result, so they don't belong in
        // a test that calls this. Other formats are read as one byte for each sample, which
        // doesn't suit full floats.
        const auto getSample = [&](int channel) {
            return buffer.format == Format::BgrHalf
                       ? static_cast<int>(
                             std::lround(reinterpret_cast<const Imath::half*>(pixel)[channel] * 255))
                       : pixel[channel];
        };
        // Samples lie in memory as blue, green, red; bytes 40, 60, 200 become 0xC83C28.
        return getSample(2) << 16 | getSample(1) << 8 | getSample(0);
    }

    TestHome home;
    MovieListEntry entry;
    MediaFreeImageFrame media;
};

// Makes a picture one row high with a pixel for each red given, green 0.5 and blue 0. With a
// single row the pointer can run straight through, as no padding between rows gets in its way.
Image MakeFloats(FREE_IMAGE_TYPE type, std::initializer_list<float> reds)
{
    Image image(FreeImage_AllocateT(type, static_cast<int>(reds.size()), 1));
    auto* pixel = reinterpret_cast<float*>(FreeImage_GetBits(image.get()));
    for (const float red : reds) {
        *pixel++ = red;
        *pixel++ = 0.5f;
        *pixel++ = 0;
        // Four-channel pixels need their fourth float written too, or each later red would land
        // one place too early.
        if (type == FIT_RGBAF)
            *pixel++ = 0.25f;
    }
    return image;
}

/// What a camera's sensor has seen of an even grey, as a DNG file.
void WriteRawPhotograph(const std::string& path, double light)
{
    constexpr uint32_t side = 64;
    TIFF* const file = TIFFOpen(path.c_str(), "w");
    TIFFSetField(file, TIFFTAG_IMAGEWIDTH, side);
    TIFFSetField(file, TIFFTAG_IMAGELENGTH, side);
    TIFFSetField(file, TIFFTAG_BITSPERSAMPLE, 16);
    TIFFSetField(file, TIFFTAG_SAMPLESPERPIXEL, 1);
    TIFFSetField(file, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_CFA);
    TIFFSetField(file, TIFFTAG_CFAREPEATPATTERNDIM, std::array<uint16_t, 2>{2, 2}.data());
    // The four cells of the repeating square are red, green, green and blue. The length is given
    // because the string begins with a zero byte.
    TIFFSetField(file, TIFFTAG_CFAPATTERN, 4, "\0\1\1\2");
    TIFFSetField(file, TIFFTAG_MAKE, "Test");
    TIFFSetField(file, TIFFTAG_DNGVERSION, "\1\4\0\0");
    // Leads from XYZ to the camera's own colours, row by row.
    const float matrix[] = {3.24f, -1.54f, -0.5f, -0.97f, 1.88f, 0.04f, 0.06f, -0.2f, 1.06f};
    TIFFSetField(file, TIFFTAG_COLORMATRIX1, 9, matrix);
    // Each cell of the sensor gets the same number, whatever its filter, which makes the grey
    // even. Light must lie between 0 and 1 to fit 16 bits: 0.18 gives 11796.
    std::vector<uint16_t> row(side, static_cast<uint16_t>(light * 65535));
    for (uint32_t y = 0; y < side; ++y)
        TIFFWriteScanline(file, row.data(), y);
    TIFFClose(file);
}

/// 32 pixels wide and 16 high as it is stored. White is where the first row begins, grey where it ends.
void WriteMarkedTiff(const std::string& path, uint16_t orientation, uint16_t colours)
{
    constexpr uint32_t width = 32, height = 16;
    TIFF* const file = TIFFOpen(path.c_str(), "w");
    TIFFSetField(file, TIFFTAG_IMAGEWIDTH, width);
    TIFFSetField(file, TIFFTAG_IMAGELENGTH, height);
    TIFFSetField(file, TIFFTAG_BITSPERSAMPLE, 8);
    TIFFSetField(file, TIFFTAG_SAMPLESPERPIXEL, 3);
    TIFFSetField(file, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    // The whole picture is one strip, written from top to bottom by the loop below.
    TIFFSetField(file, TIFFTAG_ROWSPERSTRIP, height);
    TIFFSetField(file, TIFFTAG_ORIENTATION, orientation);
    TIFFSetField(file, TIFFTAG_PHOTOMETRIC, colours);
    // libtiff otherwise assumes colour at half the resolution in both directions, and the rows
    // written below, with three samples for each pixel, would not fit.
    if (colours == PHOTOMETRIC_YCBCR)
        TIFFSetField(file, TIFFTAG_YCBCRSUBSAMPLING, 1, 1);
    for (uint32_t y = 0; y < height; ++y) {
        std::vector<unsigned char> row;
        for (uint32_t x = 0; x < width; ++x) {
            // The marks are 4 by 4 pixels: columns 0 to 3 are white, 28 to 31 grey, and from row 4
            // down everything is black. Two different marks are needed to tell a turned picture
            // from a mirrored one.
            const unsigned char light = y >= 4 ? 0 : x < 4 ? 255 : x >= width - 4 ? 128 : 0;
            // In YCbCr a colour sample of 128 means no colour, so brightness alone decides and
            // both kinds of file show the same picture.
            const unsigned char other = colours == PHOTOMETRIC_YCBCR ? 128 : light;
            row.insert(row.end(), {light, other, other});
        }
        TIFFWriteScanline(file, row.data(), y);
    }
    TIFFClose(file);
}

/// One row of pixels, each of the upper bytes of its samples.
void WriteRowTiff(const std::string& path, uint16_t colours, uint16_t bits,
                  const std::vector<std::vector<uint8_t>>& pixels, const std::string& profile = {})
{
    // The first pixel sets the number of samples, so the list must not be empty and its pixels
    // must be equally long.
    const size_t samples = pixels[0].size();
    // Samples beyond those that the colours need are declared as extra ones below: five samples of
    // ink leave one.
    const size_t ownSamples = colours == PHOTOMETRIC_SEPARATED ? 4 : colours == PHOTOMETRIC_RGB ? 3 : 1;
    TIFF* const file = TIFFOpen(path.c_str(), "w");
    TIFFSetField(file, TIFFTAG_IMAGEWIDTH, static_cast<uint32_t>(pixels.size()));
    TIFFSetField(file, TIFFTAG_IMAGELENGTH, 1);
    TIFFSetField(file, TIFFTAG_BITSPERSAMPLE, bits);
    TIFFSetField(file, TIFFTAG_SAMPLESPERPIXEL, static_cast<int>(samples));
    // The first extra sample is declared as alpha; the second keeps the array's zero, which means
    // unspecified. The array holds two, so a pixel may have at most two extra samples. The casts
    // matter because the function takes variable arguments and can't convert them itself.
    TIFFSetField(file, TIFFTAG_EXTRASAMPLES, static_cast<int>(samples - ownSamples),
                 std::array<uint16_t, 2>{EXTRASAMPLE_UNASSALPHA}.data());
    TIFFSetField(file, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    TIFFSetField(file, TIFFTAG_PHOTOMETRIC, colours);
    if (!profile.empty())
        TIFFSetField(file, TIFFTAG_ICCPROFILE, static_cast<uint32_t>(profile.size()), profile.data());
    std::vector<uint8_t> row;
    for (const std::vector<uint8_t>& pixel : pixels) {
        // A 16-bit sample repeats its byte, 0xC0 becoming 0xC0C0, so byte order makes no
        // difference. Bits must be 8 or 16.
        for (const uint8_t sample : pixel)
            row.insert(row.end(), bits / 8, sample);
    }
    TIFFWriteScanline(file, row.data(), 0);
    TIFFClose(file);
}

/// The photograph as a camera saves it that is held upright.
std::string HoldUpright(const std::string& path)
{
    using namespace std::string_literals;
    // The suffix keeps the zero bytes, at which a plain C string would end. The length in the
    // third and fourth byte is 34, counting itself and the 32 bytes behind it, and must be changed
    // along with the text.
    const std::string orientation = "\xff\xe1\x00\x22"
                                    "Exif\0\0"
                                    "MM\0*\0\0\0\x08"
                                    "\0\x01\x01\x12\0\x03\0\0\0\x01\0\x06\0\0\0\0\0\0"s;
    // A JPEG begins with a marker of two bytes and its segments follow, so this one goes in front
    // of the others. The file at the given path stays as it was.
    return TestHome::Slurp(path).insert(2, orientation);
}

/// As archives keep their photographs: the profile takes the place of the usual colours' number.
std::string AddProfile(std::string jpeg2000, const std::string& profile)
{
    // Takes the position of a box's name, in front of which stands the box's length, highest byte
    // first. The upper two bytes are left alone, so the new length must stay below 65536.
    const auto addToLength = [&](size_t name, size_t more) { // the last two of the four bytes before it
        const size_t length = static_cast<unsigned char>(jpeg2000[name - 2]) << 8 |
                              static_cast<unsigned char>(jpeg2000[name - 1]);
        jpeg2000[name - 2] = static_cast<char>((length + more) >> 8);
        jpeg2000[name - 1] = static_cast<char>(length + more);
    };
    const size_t colours = jpeg2000.find("colr");
    constexpr size_t numberSize = 4;
    // The colour box lies inside the header box, so both grow by the same amount: the profile's
    // size less the four bytes it replaces. A reader would lose its way if only one were changed.
    addToLength(jpeg2000.find("jp2h"), profile.size() - numberSize);
    addToLength(colours, profile.size() - numberSize);
    // The byte behind the name tells how the colours are described, and 2 announces a profile. Two
    // more bytes follow it before the number that is replaced.
    jpeg2000[colours + 4] = 2;
    return jpeg2000.replace(colours + 7, numberSize, profile);
}

/// With these primaries in the light of daylight indoors, each as red, green and blue have it, and a gamma
/// of 2.2.
std::string MakeProfile(const std::array<std::array<double, 3>, 3>& primaries)
{
    // Writes a rounded number with its highest byte first, as profiles want it. Negative numbers
    // come out in two's complement: -0.0011 * 65536 is rounded to -72 and gives FF FF FF B8.
    const auto toBytes = [](double number, int size = 4) {
        const auto value = static_cast<int64_t>(std::llround(number));
        std::string bytes;
        for (int shift = (size - 1) * 8; shift >= 0; shift -= 8)
            bytes += static_cast<char>(value >> shift);
        return bytes;
    };
    // The content begins behind the head of 128 bytes, the number of entries and six table lines
    // of 12 bytes each, thus at 204. Another entry needs this count raised, or the offsets will be
    // wrong.
    constexpr int entries = 6, start = 128 + 4 + entries * 12;
    std::string table = toBytes(entries), content;
    const auto add = [&](const std::string& name, const std::string& entry) {
        // The offset is taken before the content grows. The first entry has 20 bytes and begins at
        // 204, the second therefore at 224.
        table += name + toBytes(static_cast<double>(start + content.size())) +
                 toBytes(static_cast<double>(entry.size()));
        content += entry;
    };
    for (size_t i = 0; i < 3; ++i) {
        std::string primary("XYZ \0\0\0\0", 8);
        // Numbers are fixed-point with 16 bits behind the point, so 65536 stands for 1.
        for (const double share : primaries[i])
            primary += toBytes(share * 65536);
        add(std::string(1, "rgb"[i]) + "XYZ", primary);
        // A curve with a single value is a plain gamma in 1/256 steps: 2.2 becomes 563. Two zero
        // bytes fill the entry up to 16, which keeps the next one on a multiple of four.
        add(std::string(1, "rgb"[i]) + "TRC",
            std::string("curv\0\0\0\0", 8) + toBytes(1) + toBytes(2.2 * 256, 2) + std::string(2, '\0'));
    }
    std::string head(128, '\0');
    // The size of the whole profile comes first in the head and is known only after the last
    // entry: 204 + 3 * (20 + 16) = 312.
    head.replace(0, 4, toBytes(static_cast<double>(start + content.size())));
    head.replace(12, 12, "mntrRGB XYZ ");
    head.replace(36, 4, "acsp");
    head.replace(68, 12, std::string("\0\0\xf6\xd6\0\1\0\0\0\0\xd3\x2d", 12)); // the common space's white
    return head + table + content;
}

/// Of a press that prints with black only, whatever the other inks say.
std::string MakePressProfile()
{
    const cmsHPROFILE press = cmsCreateProfilePlaceholder(nullptr);
    cmsSetDeviceClass(press, cmsSigOutputClass);
    cmsSetColorSpace(press, cmsSigCmykData);
    cmsSetPCS(press, cmsSigLabData);
    cmsPipeline* const toLight = cmsPipelineAlloc(nullptr, 4, 3);
    // Two grid points for each of the four inks suffice, since lightness falls in a straight line
    // and the points between are interpolated.
    cmsStage* const table = cmsStageAllocCLut16bit(nullptr, 2, 4, 3, nullptr);
    const auto findLight = [](const cmsUInt16Number* inks, cmsUInt16Number* light, void*) {
        // Lightness is the reverse of the black ink alone. Black of 51 in 255 is a fifth and
        // leaves a lightness of 80 in 100.
        light[0] = static_cast<cmsUInt16Number>(0xFFFF - inks[3]);
        light[1] = light[2] = 0x8080; // neither red nor green, neither yellow nor blue
        return 1;
    };
    cmsStageSampleCLut16bit(table, findLight, nullptr, 0);
    // From here on the pipeline owns the table and frees it with itself.
    cmsPipelineInsertStage(toLight, cmsAT_BEGIN, table);
    cmsWriteTag(press, cmsSigAToB0Tag, toLight);
    cmsUInt32Number size = 0;
    // Without a buffer the call only tells the size, with which the second call then fills the
    // string.
    cmsSaveProfileToMem(press, nullptr, &size);
    std::string profile(size, '\0');
    cmsSaveProfileToMem(press, profile.data(), &size);
    // Writing the tag made a copy, so the pipeline is still ours to free.
    cmsPipelineFree(toLight);
    cmsCloseProfile(press);
    return profile;
}

} // namespace

TEST_F(StillImage, EightBitPicturesKeepEveryPixel)
{
    // Odd sides that differ from each other bring mistakes in row length, padding or direction to
    // light.
    const Image pattern = MakePattern(61, 33);
    // The last file is a PNG despite its name, so its contents must decide how it is read.
    const std::string files[] = {
        Save(pattern, FIF_PNG, home / "a.png"), Save(pattern, FIF_TIFF, home / "a.tif"),
        Save(pattern, FIF_BMP, home / "a.bmp"), Save(pattern, FIF_PNG, home / "wrong name.jpg")};
    for (const std::string& path : files) {
        SCOPED_TRACE(path);
        ASSERT_TRUE(Open(path));
        EXPECT_EQ(media.GetWidth(), 61);
        EXPECT_EQ(media.GetHeight(), 33);
        for (int y = 0; y < 33; ++y) {
            for (int x = 0; x < 61; ++x)
                ASSERT_EQ(Pixel(x, y),
                          ((x ^ (y << 3)) & 255) << 16 | ((y * 11 + 5) & 255) << 8 | ((x * 7 + y) & 255));
        }
    }
}

/// The camera was held upright, its file says.
TEST_F(StillImage, PhotographsStandUpright)
{
    // Stored 64 wide and 32 high, the picture has its sides exchanged only if the orientation in
    // the file is obeyed.
    home.Put("upright.jpg", HoldUpright(Save(MakePattern(64, 32), FIF_JPEG, home / "lying.jpg")));
    ASSERT_TRUE(Open(home / "upright.jpg"));
    EXPECT_EQ(media.GetWidth(), 32);
    EXPECT_EQ(media.GetHeight(), 64);
}

TEST_F(StillImage, ScansStandUpright)
{
    struct Case {
        uint16_t orientation;
        const char* corners; ///< of the picture, row by row: White, Grey and black
    };
    // The letters run upper left, upper right, lower left, lower right. With RIGHTTOP the stored
    // first row is the right side and begins at the top, so white comes to the upper right and
    // grey to the lower right: " W G".
    const Case cases[] = {{ORIENTATION_TOPLEFT, "WG  "},  {ORIENTATION_TOPRIGHT, "GW  "},
                          {ORIENTATION_BOTRIGHT, "  GW"}, {ORIENTATION_BOTLEFT, "  WG"},
                          {ORIENTATION_LEFTTOP, "W G "},  {ORIENTATION_RIGHTTOP, " W G"},
                          {ORIENTATION_RIGHTBOT, " G W"}, {ORIENTATION_LEFTBOT, "G W "}};
    for (const uint16_t colours : {PHOTOMETRIC_RGB, PHOTOMETRIC_YCBCR}) {
        for (const auto& [orientation, corners] : cases) {
            SCOPED_TRACE(testing::Message() << "orientation " << orientation << ", colours " << colours);
            WriteMarkedTiff(home / "scan.tif", orientation, colours);
            ASSERT_TRUE(Open(home / "scan.tif"));
            // The first four orientations keep the sides and the other four exchange them; 48 is
            // the sum of both sides.
            const int width = orientation < ORIENTATION_LEFTTOP ? 32 : 16;
            const int height = 48 - width;
            ASSERT_EQ(media.GetWidth(), width);
            ASSERT_EQ(media.GetHeight(), height);
            std::string seen;
            // One pixel in from the edge is still well inside the marks, which are four pixels
            // wide.
            for (const int y : {1, height - 2}) {
                for (const int x : {1, width - 2}) {
                    const int light = Pixel(x, y) & 255;
                    // The limits lie far from 0, 128 and 255, so small losses in colour conversion
                    // don't matter.
                    seen += light > 200 ? 'W' : light > 60 ? 'G' : ' ';
                }
            }
            EXPECT_EQ(seen, corners);
        }
    }
}

TEST_F(StillImage, GreyScansStayGrey)
{
    for (const uint16_t colours : {PHOTOMETRIC_MINISBLACK, PHOTOMETRIC_MINISWHITE}) {
        for (const uint16_t bits : {8, 16}) {
            for (const uint16_t alphas : {0, 1, 2}) {
                SCOPED_TRACE(testing::Message()
                             << "colours " << colours << ", " << bits << " bits, " << alphas << " alphas");
                std::vector<std::vector<uint8_t>> greys;
                for (const uint8_t light : {0, 0xC0, 0xFF}) {
                    // Fills the grey's own sample and the extra ones with 0xFF, after which the
                    // first is overwritten. The extra samples are opaque and must not alter the
                    // grey.
                    greys.emplace_back(1 + alphas, 0xFF);
                    // Where 0 means white, the light is stored reversed: 0xC0 as 0x3F.
                    greys.back()[0] = colours == PHOTOMETRIC_MINISWHITE ? 0xFF - light : light;
                }
                WriteRowTiff(home / "scan.tif", colours, bits, greys);
                ASSERT_TRUE(Open(home / "scan.tif"));
                EXPECT_EQ(Pixel(0, 0), 0);
                // Black and white alone would not reveal a wrong curve; the level between them
                // does.
                EXPECT_EQ(Pixel(1, 0), 0xC0C0C0);
                EXPECT_EQ(Pixel(2, 0), 0xFFFFFF);
            }
        }
    }
}

/// Some cameras' files have no other mark.
TEST_F(StillImage, AFileThatHasOnlyTheSizeOfAPhotographIsNone)
{
    // 125 times 144000 is 18,000,000 bytes.
    constexpr size_t fiveSecondsOfDv = size_t{125} * 144000;
    // Each pair joins a size with the first bytes of something that is no photograph. The first
    // string needs its length because of the zero in it.
    for (const auto& [size, start] : {std::pair(fiveSecondsOfDv, std::string("\x1f\x07\0\xbf", 4)),
                                      {size_t{1024} * 768, "\x1a\x45\xdf\xa3"},
                                      {size_t{1600} * 1200, "PK\3\4"}}) {
        // The filling makes the file exactly as long as the size says, start included, as the size
        // is what is being tested.
        home.Put("a", start + std::string(size - start.size(), '\xff'));
        EXPECT_FALSE(Open(home / "a")) << size;
    }
}

TEST_F(StillImage, PicturesLookAsTheyDoElsewhere)
{
    const Image pattern = MakePattern(64, 32);
    // The best quality and colour at full resolution keep the loss of the JPEG small enough for
    // the narrow limit below.
    ASSERT_TRUE(Open(Save(pattern, FIF_JPEG, home / "a.jpg", JPEG_QUALITYSUPERB | JPEG_SUBSAMPLING_444)));
    int greatest = 0;
    for (int y = 0; y < 32; ++y) {
        for (int x = 0; x < 64; ++x) {
            RGBQUAD colour{};
            // FreeImage counts rows from the bottom, so row y from the top of 32 rows is 31 - y.
            FreeImage_GetPixelColor(pattern.get(), x, 31 - y, &colour);
            greatest = std::max(greatest, std::abs(colour.rgbGreen - (Pixel(x, y) >> 8 & 255)));
        }
    }
    EXPECT_LE(greatest, 3);

    std::string frame = TestHome::Slurp(Save(pattern, FIF_PNG, home / "a.png"));
    // The signature has 8 bytes and the header chunk 25. The gamma has to come before the
    // picture's data, and directly behind the header is the first place for it.
    constexpr size_t behindHeader = 33;
    // Length, name, value and checksum, four bytes each. The checksum covers the value, so a new
    // value needs a new one.
    const char gammaOfFilm[] = "\0\0\0\4gAMA\0\0\xc7\x32\xc7\x49\x70\x44";
    frame.insert(behindHeader, gammaOfFilm, 16);
    home.Put("taken-from-film.png", frame);
    ASSERT_TRUE(Open(home / "a.png"));
    const int colour = Pixel(20, 10);
    ASSERT_TRUE(Open(home / "taken-from-film.png"));
    // This gamma must leave the picture as it looks without one.
    EXPECT_EQ(Pixel(20, 10), colour);
    const char gammaOfRenderer[] = "\0\0\0\4gAMA\0\1\x86\xa0\x31\xe8\x96\x5f";
    // Takes the place of the former chunk, so the file still has a single gamma.
    frame.replace(behindHeader, 16, gammaOfRenderer, 16);
    // A text chunk of 600 bytes, eight of them its keyword, which is 612 with length, name and
    // checksum. It moves the gamma from byte 33 to byte 645, where it must be found as well.
    const std::string comment =
        std::string("\0\0\2\x58tEXtComment\0", 16) + std::string(592, ' ') + "\x97\xda\x74\xbf";
    for (const std::string& before : {std::string(), comment}) {
        // Inserts into a copy, as the next round needs the frame unchanged.
        home.Put("linear.png", std::string(frame).insert(behindHeader, before));
        ASSERT_TRUE(Open(home / "linear.png"));
        // A gamma of 1 means linear light, which needs brightening for a screen: blue of 150
        // becomes 255 * (150 / 255)^(1 / 2.2), about 200.
        EXPECT_NEAR(Pixel(20, 10) & 255, 255 * std::pow((colour & 255) / 255.0, 1 / 2.2), 1);
    }

    WriteRawPhotograph(home / "a.dng", 0.18);
    ASSERT_TRUE(Open(home / "a.dng"));
    // The curve of BT.709 turns 0.18 into 1.099 * 0.18^0.45 - 0.099 = 0.409, which is 104 of 255.
    // The pixel lies far from the border, where the colours of neighbours would be missing.
    EXPECT_NEAR(Pixel(30, 30) & 255, 104, 3) << "middle grey on a screen";
}

/// The same colours were saved with the numbers of a telephone's screen, of a wide one for photographers, and
/// of a usual one. The last has another curve, as films have, and stays as it is.
TEST_F(StillImage, WideColoursAreThoseOfAUsualScreen)
{
    const std::string displayP3 =
        MakeProfile({{{0.5151, 0.2412, -0.0011}, {0.2920, 0.6922, 0.0419}, {0.1571, 0.0666, 0.7841}}});
    const std::string photographers =
        MakeProfile({{{0.6097, 0.3111, 0.0195}, {0.2053, 0.6257, 0.0609}, {0.1492, 0.0632, 0.7446}}});
    const std::string usual =
        MakeProfile({{{0.4361, 0.2225, 0.0139}, {0.3851, 0.7169, 0.0971}, {0.1431, 0.0606, 0.7141}}});
    struct Case {
        std::string profile;
        RGBQUAD colour; ///< blue, green, red
        int shown;
    };
    // Three different sets of numbers lead to the same 0xC83C28. Grey stays grey in the wide
    // profile, and its pure green, which a usual screen can't show, ends at the limits of the
    // range.
    const Case cases[] = {{displayP3, {54, 73, 183, 0}, 0xC83C28},
                          {photographers, {45, 62, 173, 0}, 0xC83C28},
                          {photographers, {128, 128, 128, 0}, 0x808080},
                          {photographers, {0, 255, 0, 0}, 0x00FF00},
                          {usual, {40, 60, 200, 0}, 0xC83C28}};
    // The profile is passed by value because FreeImage wants a pointer to changeable data. It
    // copies the bytes, so the string may go afterwards.
    const auto paint = [](const RGBQUAD& colour, std::string profile) {
        Image picture(FreeImage_Allocate(64, 64, 24));
        FreeImage_FillBackground(picture.get(), &colour);
        FreeImage_CreateICCProfile(picture.get(), profile.data(), static_cast<long>(profile.size()));
        return picture;
    };
    for (const auto& [profile, colour, shown] : cases) {
        const Image picture = paint(colour, profile);
        const std::string photograph = Save(picture, FIF_JPEG, home / "a.jpg", JPEG_QUALITYSUPERB);
        // The picture is square and of one colour, so turning it changes nothing and the same
        // pixel can be compared.
        home.Put("upright.jpg", HoldUpright(photograph));
        Image fine(FreeImage_ConvertToRGB16(picture.get()));
        // The picture of 16 bits is given the profile itself, so the check doesn't depend on the
        // conversion passing it on.
        FreeImage_CreateICCProfile(fine.get(), std::string(profile).data(),
                                   static_cast<long>(profile.size()));
        const std::string archived = Save(picture, FIF_JP2, home / "a.jp2");
        // Overwrites the file that was just saved, so the path in the list below leads to the one
        // with the profile.
        home.Put("a.jp2", AddProfile(TestHome::Slurp(archived), profile));
        for (const std::string& path :
             {Save(picture, FIF_PNG, home / "a.png"), Save(picture, FIF_TIFF, home / "a.tif"),
              Save(fine, FIF_PNG, home / "fine.png"), Save(fine, FIF_TIFF, home / "fine.tif"), photograph,
              home / "upright.jpg", archived}) {
            SCOPED_TRACE(testing::Message() << path << ", red " << int{colour.rgbRed});
            ASSERT_TRUE(Open(path));
            // Each colour is compared by itself, since in the whole number a difference of one in
            // red would count as 65536.
            for (const int shift : {0, 8, 16})
                EXPECT_NEAR(Pixel(8, 8) >> shift & 255, shown >> shift & 255, 3);
        }
    }
    // The whole profile has 312 bytes. These sizes cut it in the head, in the number of entries,
    // in the table and in the last curve.
    for (const size_t size : {20, 130, 200, 300}) {
        const Image picture = paint({40, 60, 200, 0}, displayP3.substr(0, size));
        ASSERT_TRUE(Open(Save(picture, FIF_JPEG, home / "damaged.jpg", JPEG_QUALITYSUPERB)));
        // A broken profile must count as none, so red stays at the 200 that was saved.
        EXPECT_NEAR(Pixel(8, 8) >> 16, 200, 3) << size;
    }
}

/// Without a sound profile, the inks are taken for perfect ones.
TEST_F(StillImage, PagesForPrintLookLikeTheirPress)
{
    const std::string press = MakePressProfile();
    // Cyan, magenta, yellow and black, with 255 for full ink.
    const std::vector<uint8_t> inks{200, 40, 20, 51};
    const auto saveJpeg = [&](const std::string& profile) {
        Image page(FreeImage_Allocate(16, 16, 32));
        for (int y = 0; y < 16; ++y) {
            // A row is 16 pixels of four inks, so 64 bytes.
            for (size_t x = 0; x < 64; ++x)
                FreeImage_GetScanLine(page.get(), y)[x] = inks[x % 4];
        }
        // Tells the writer that the four bytes are inks; without it they would pass for colours
        // with alpha.
        FreeImage_GetICCProfile(page.get())->flags = FIICC_COLOR_IS_CMYK;
        FreeImage_CreateICCProfile(page.get(), std::string(profile).data(),
                                   static_cast<long>(profile.size()));
        return Save(page, FIF_JPEG, home / "page.jpg", JPEG_QUALITYSUPERB);
    };
    // With the press, only the fifth of black counts and gives a light grey. Without it, each
    // colour is what its ink and the black let through: red (255 - 200) * (255 - 51) / 255 = 44,
    // which is 0x2C, then 172 and 188. Half a profile must give the same as none.
    for (const auto& [profile, shown] : {std::pair(press, 0xC6C6C6),
                                         {std::string(), 0x2CACBC},
                                         {press.substr(0, press.size() / 2), 0x2CACBC}}) {
        // The second path is only noted here; its file is written by the next line.
        std::vector<std::string> pages{saveJpeg(profile), home / "upright.jpg"};
        home.Put("upright.jpg", HoldUpright(pages[0]));
        for (const uint16_t bits : {8, 16}) {
            for (const size_t samples : {4, 5, 6}) {
                std::vector<uint8_t> pixel(inks);
                // One or two extra samples at half strength are added behind the inks and must not
                // change the colour.
                pixel.resize(samples, 128);
                pages.push_back(home / (std::to_string(bits) + "-" + std::to_string(samples) + ".tif"));
                WriteRowTiff(pages.back(), PHOTOMETRIC_SEPARATED, bits, {pixel}, profile);
            }
        }
        for (const std::string& path : pages) {
            SCOPED_TRACE(testing::Message() << path << ", profile of " << profile.size());
            ASSERT_TRUE(Open(path));
            for (const int shift : {0, 8, 16})
                EXPECT_NEAR(Pixel(0, 0) >> shift & 255, shown >> shift & 255, 4);
        }
    }
}

TEST_F(StillImage, ASelectionThatWasKeptBesideThePictureHidesNothing)
{
    for (const uint16_t bits : {8, 16}) {
        // The first extra sample is opaque alpha, the second an unspecified 0. Taken for alpha,
        // that zero would make the pixel vanish.
        WriteRowTiff(home / "a.tif", PHOTOMETRIC_RGB, bits, {{200, 60, 40, 255, 0}});
        ASSERT_TRUE(Open(home / "a.tif"));
        EXPECT_EQ(Pixel(0, 0), 0xC83C28);
    }
}

/// Black ink, white chalk and half a shadow on nothing, with a forgotten pixel beside the stroke; and a frame
/// whose alpha belongs to one of its layers.
TEST_F(StillImage, DrawingsOnTransparentGroundCanBeSeen)
{
    constexpr int width = 20;
    struct Case {
        RGBQUAD stroke;
        int strokeShown;
        int groundStep; ///< from one pixel of the transparent part to the next
        int groundShown;
    };
    // Half-transparent black lies over grey of 128, of which 127 / 255 remain: 63, or 0x3F. In the
    // last case the transparent part has changing colours and thus a picture of its own, so alpha
    // is ignored: the stroke keeps its full colour and the last pixel shows 19 * 10 = 190, or
    // 0xBE.
    for (const Case& each : {Case{{0, 0, 0, 255}, 0x000000, 0, 0x808080},
                             {{255, 255, 255, 255}, 0xFFFFFF, 0, 0x808080},
                             {{0, 0, 0, 128}, 0x3F3F3F, 0, 0x808080},
                             {{10, 20, 30, 128}, 0x1E140A, 10, 0xBEBEBE}}) {
        SCOPED_TRACE(each.strokeShown);
        Image drawing(FreeImage_Allocate(width, 1, 32));
        for (int x = 0; x < width; ++x) {
            // A single differing pixel in an otherwise even ground must not count as a picture
            // hidden there.
            const BYTE ground = x == 1 ? 99 : static_cast<BYTE>(x * each.groundStep);
            RGBQUAD colour = x == 0 ? each.stroke : RGBQUAD{ground, ground, ground, 0};
            FreeImage_SetPixelColor(drawing.get(), x, 0, &colour);
        }
        ASSERT_TRUE(Open(Save(drawing, FIF_PNG, home / "ink.png")));
        EXPECT_EQ(Pixel(0, 0), each.strokeShown);
        EXPECT_EQ(Pixel(width - 1, 0), each.groundShown);
    }

    const Image outline(FreeImage_Allocate(2, 1, 8));
    // The second pixel gets the index that is declared transparent next; the first stays at index
    // 0.
    FreeImage_GetBits(outline.get())[1] = 1;
    FreeImage_SetTransparentIndex(outline.get(), 1);
    ASSERT_TRUE(Open(Save(outline, FIF_GIF, home / "ink.gif")));
    EXPECT_EQ(Pixel(0, 0), 0x000000);
    EXPECT_EQ(Pixel(1, 0), 0x808080);
}

TEST_F(StillImage, PhotographsAreDevelopedOnLargeMachines)
{
    // Stays set for later parallel work started from this thread, so tests that follow in the same
    // run have it too. The expected grey is the same as with the usual number of threads.
    omp_set_num_threads(200); // as the image library does with as many processors
    WriteRawPhotograph(home / "a.dng", 0.18);
    ASSERT_TRUE(Open(home / "a.dng"));
    EXPECT_NEAR(Pixel(30, 30) & 255, 104, 3);
}

TEST_F(StillImage, GreyLevelsOf16BitsKeepTheirPlace)
{
    Image grey(FreeImage_AllocateT(FIT_UINT16, 2, 1));
    auto* pixels = reinterpret_cast<uint16_t*>(FreeImage_GetBits(grey.get()));
    // The upper byte of each sample is what is shown, so 0x4000 becomes 0x40.
    pixels[0] = 0x4000;
    pixels[1] = 0x8000;
    ASSERT_TRUE(Open(Save(grey, FIF_PNG, home / "grey.png")));
    EXPECT_EQ(Pixel(0, 0), 0x404040); // not stretched to black and white
    EXPECT_EQ(Pixel(1, 0), 0x808080);
}

TEST_F(StillImage, FloatsStayFloats)
{
    ASSERT_TRUE(Open(Save(MakeFloats(FIT_RGBF, {0.25f, 3}), FIF_TIFF, home / "rgb.tif")));
    MediaFrameBuffer buffer = media.GetFrameBuffer();
    EXPECT_EQ(buffer.format, Format::RgbFloat);
    // Pixels have three floats here, so index 3 is the second pixel's red. It is above 1 and must
    // not be cut off.
    EXPECT_EQ(reinterpret_cast<const float*>(buffer.planes[0].data)[3], 3);
    ASSERT_TRUE(Open(Save(MakeFloats(FIT_RGBAF, {0.25f, 3}), FIF_TIFF, home / "rgba.tif")));
    EXPECT_EQ(media.GetFrameBuffer().format, Format::RgbaFloat);
    // The buffer is still that of the first picture, though the reader has opened another since.
    // It has to keep its pixels alive by itself, as a frame may be in use when the next one is
    // loaded.
    EXPECT_EQ(reinterpret_cast<const float*>(buffer.planes[0].data)[0], 0.25f); // still there for who has it
}

TEST_F(StillImage, DamagedFilesAreNotOpened)
{
    const std::string whole = TestHome::Slurp(Save(MakePattern(300, 200), FIF_PNG, home / "whole.png"));
    home.Put("cut.png", whole.substr(0, whole.size() / 2));
    home.Put("text.png", "no picture at all\n");
    home.Put("empty.png", "");
    // The list of numbers begins but has no end; reading it must fail and not wait for more.
    home.Put("endless.png", "#define x_width 60\n#define x_height 40\nstatic char x_bits[] = {\n 0x84, 0x04");
    // A mark by which to see that a failed probe leaves the entry alone.
    entry.codecName = "untouched";
    for (const char* name : {"cut.png", "text.png", "empty.png", "endless.png", "missing.png", "."}) {
        SCOPED_TRACE(name);
        // A good picture is opened before each bad file, so the checks below also show that a
        // failure leaves no old frame behind.
        ASSERT_TRUE(Open(home / "whole.png"));
        EXPECT_FALSE(Open(home / name));
        EXPECT_FALSE(media.GetFrameBuffer());
        EXPECT_FALSE(media.Probe(home / name, entry));
        EXPECT_EQ(entry.codecName, "untouched");
    }
}

TEST_F(StillImage, LargePicturesAreLimitedOnDemand)
{
    Save(MakePattern(5000, 30), FIF_PNG, home / "wide.png", PNG_Z_BEST_SPEED);
    Save(MakePattern(30, 5000), FIF_PNG, home / "high.png", PNG_Z_BEST_SPEED);
    ASSERT_TRUE(Open(home / "wide.png"));
    EXPECT_EQ(media.GetWidth(), 5000);
    // The same file is opened before and after, so the limit must take effect with the next Open
    // on the same reader.
    Preferences::GetInstance()->LimitSingleFrameMaxTextureSize = true;
    ASSERT_TRUE(Open(home / "wide.png"));
    EXPECT_EQ(media.GetWidth(), 4096);
    // The longer side is brought to 4096 and the other follows in proportion, rounded down: 30 *
    // 4096 / 5000 = 24.6 gives 24.
    EXPECT_EQ(media.GetHeight(), 24);
    ASSERT_TRUE(Open(home / "high.png"));
    EXPECT_EQ(media.GetWidth(), 24);
    EXPECT_EQ(media.GetHeight(), 4096);
}

TEST_F(StillImage, ProbeTellsWhatTheFileIs)
{
    // Probe writes a small picture to this path, which is opened further down to check its size.
    entry.thumbnailPath = home / "thumbnail.png";
    ASSERT_TRUE(media.Probe(Save(MakePattern(600, 300), FIF_JPEG, home / "a.jpg"), entry));
    EXPECT_EQ(entry.codecName, "JPEG");
    EXPECT_EQ(entry.width, 600);
    EXPECT_EQ(entry.height, 300);
    EXPECT_EQ(entry.totalFrames, 1);
    EXPECT_EQ(entry.inFrame, 0);
    EXPECT_EQ(entry.outFrame, 0);
    EXPECT_EQ(entry.ocioColourSpace, "sRGB");
    ASSERT_TRUE(Open(entry.thumbnailPath));
    // The longer side becomes 256, so 600 by 300 shrinks to 256 by 128.
    EXPECT_EQ(media.GetWidth(), 256);
    EXPECT_EQ(media.GetHeight(), 128);

    // A colour space that is already set must survive the probe; above, the field was still empty
    // and was filled in.
    entry.ocioColourSpace = "chosen";
    // A new path, since the thumbnail of the first probe still exists at the old one.
    entry.thumbnailPath = home / "none.png";
    Preferences::GetInstance()->DisplayThumbnails = false;
    ASSERT_TRUE(media.Probe(Save(MakeFloats(FIT_RGBF, {0.5f, 9}), FIF_EXR, home / "a.exr"), entry));
    EXPECT_EQ(entry.codecName, "EXR");
    EXPECT_EQ(entry.ocioColourSpace, "chosen");
    EXPECT_FALSE(FileExists(entry.thumbnailPath));
}

TEST_F(StillImage, EncryptedPictures)
{
    const EncryptionKeys keys{"vector", "key"};
    const std::string plain = Save(MakePattern(40, 20), FIF_PNG, home / "plain.png");
    ASSERT_TRUE(EncryptFile(keys, plain, home / "secret.png"));
    // Keys belong to the reader, so the fixture's own reader, which has none, serves as the
    // counterpart in this test.
    MediaFreeImageFrame encrypted(keys);
    entry.thumbnailPath = home / "thumbnail.png";
    ASSERT_TRUE(encrypted.Probe(home / "secret.png", entry));
    EXPECT_FALSE(Open(entry.thumbnailPath)); // enciphered as well
    EXPECT_TRUE(LoadImageFile(entry.thumbnailPath, keys).bitmap);
    encrypted.Open(home / "secret.png", 0, {}, entry);
    EXPECT_TRUE(encrypted.IsOpen());
    EXPECT_EQ(encrypted.GetName(), "FreeImage (Encrypted)");
    EXPECT_FALSE(Open(home / "secret.png"));
    // With keys, a file that isn't encrypted is refused as well; it is not read as it stands.
    encrypted.Open(plain, 0, {}, entry);
    EXPECT_FALSE(encrypted.IsOpen());
}

std::string MakePhotoshopFile(unsigned width, unsigned height, size_t bytes)
{
    // Each piece with zero bytes in it is given its length. The size claimed in the header and the
    // number of data bytes are separate arguments, so a file can promise more than it holds.
    std::string file = "8BPS" + std::string("\0\1\0\0\0\0\0\0\0\3", 10);
    // Height comes before width, each in four bytes with the highest first.
    for (const unsigned side : {height, width}) {
        for (const int shift : {24, 16, 8, 0})
            file += static_cast<char>(side >> shift);
    }
    // Eight bits and three colours, then three empty sections of four bytes and two bytes for
    // unpacked data, 14 zeros in all.
    return file + std::string("\0\10\0\3", 4) + std::string(14, '\0') + std::string(bytes, '\x40');
}

/// Its reader takes memory for whatever size the file names.
TEST_F(StillImage, ADamagedPhotoshopFileTakesLittleMemory)
{
    home.Put("good.psd", MakePhotoshopFile(64, 48, 3 * 64 * 48));
    ASSERT_TRUE(Open(home / "good.psd"));
    EXPECT_EQ(media.GetWidth(), 64);
    EXPECT_EQ(media.GetFrameBuffer().planes[0].data[100], 0x40);

    // The header asks for 30000 * 30000 * 3 bytes, about 2.7 GB, and 20,000 follow.
    home.Put("damaged.psd", MakePhotoshopFile(30000, 30000, 20000));
    EXPECT_FALSE(Open(home / "damaged.psd"));
    rusage usage{};
    // Covers child processes that have ended and been waited for, and reports the largest of them,
    // in kilobytes on Linux. The limit is thus 500 MB, and a large child of an earlier test in the
    // same run would count too.
    getrusage(RUSAGE_CHILDREN, &usage);
    EXPECT_LT(usage.ru_maxrss, 500 * 1024);
}

/// Of this process and those that it started.
int64_t GetProcessorSeconds()
{
    // Adds up user and system time. Fractions of a second are dropped from each of the four parts,
    // so a difference of two calls can be off by a few seconds.
    int64_t seconds = 0;
    for (const int who : {RUSAGE_SELF, RUSAGE_CHILDREN}) {
        rusage usage{};
        getrusage(who, &usage);
        seconds += usage.ru_utime.tv_sec + usage.ru_stime.tv_sec;
    }
    return seconds;
}

/// A few bytes that claim a large picture: all the time and memory of the machine went into them.
TEST_F(StillImage, AHugeClaimIsRefusedAtOnce)
{
    std::string targa(58, '\0'), bitmap(154, '\0');
    targa[2] = 10; // packed
    // 0x1717 is 5911, for width and height alike, which at 24 bits is about 105 MB from a file of
    // 58 bytes.
    targa[12] = targa[14] = targa[13] = targa[15] = 0x17;
    targa[16] = 24;
    bitmap.replace(0, 2, "BM");
    bitmap[10] = 54;
    bitmap[14] = 40;
    // The low byte comes first: 0x4E20 is 20,000, and the pixels would take 1.2 GB.
    bitmap[18] = bitmap[22] = 0x20; // 20,000 a side
    bitmap[19] = bitmap[23] = 0x4E;
    bitmap[26] = 1;
    bitmap[28] = 24;
    // The first attribute of an EXR, of 2 GB
    const std::string scan = std::string("\x76\x2f\x31\x01\2\0\0\0", 8) + std::string("a\0string\0", 9) +
                             std::string("\xff\xff\xff\x7f", 4) + std::string(100, ' ');
    // Processor time is measured instead of time on the clock, so that other work on the computer
    // can't fail the test.
    const int64_t before = GetProcessorSeconds();
    for (const std::string& claim : {targa, bitmap, scan})
        EXPECT_FALSE(Open(home.Put("claim.png", claim)));
    EXPECT_LT(GetProcessorSeconds() - before, 5) << "however busy the computer is";
    rusage usage{};
    getrusage(RUSAGE_CHILDREN, &usage);
    EXPECT_LT(usage.ru_maxrss, 500 * 1024);
}

TEST(FloatPixels, BecomeBytesAndHalves)
{
    const float inf = std::numeric_limits<float>::infinity();
    // The three lists belong together by position, and a new value needs its result in both of the
    // others.
    const std::initializer_list<float> reds = {0,     1,     0.5f,  -1,  7, inf, std::nanf(""),
                                               65504, 70000, 1e-7f, 0.1f};
    // Values are cut to the range from 0 to 1, not-a-number becomes 0, and the rest is rounded:
    // 0.1 * 255 = 25.5 gives 26.
    const int bytes[] = {0, 255, 128, 0, 255, 255, 0, 255, 255, 0, 26};
    // Halves keep negative values and those above 1. Infinity and 70000 end at 65504, the largest
    // finite half, and 1e-7 goes to the nearest step, twice 2^-24.
    const float halves[] = {0, 1, 0.5f, -1, 7, 65504, 0, 65504, 65504, 1.1920929e-07f, 0.0999755859f};
    for (const FREE_IMAGE_TYPE type : {FIT_RGBF, FIT_RGBAF}) {
        const Image floats = MakeFloats(type, reds);
        const auto convert = [&](FloatRenderType precision) {
            // The conversion takes over the picture it is given, and the original is needed for
            // both precisions, so it gets a clone.
            return ConvertFloats(Image(FreeImage_Clone(floats.get())), precision);
        };
        const Image rgb8 = convert(FloatRenderType_Bytes), half = convert(FloatRenderType_Half);
        ASSERT_TRUE(rgb8 && half);
        // The frame buffer shares ownership of its picture, so it also gets a clone, while the
        // comparison below goes on using the first.
        EXPECT_EQ(
            MakeFrameBuffer(std::shared_ptr<FIBITMAP>(FreeImage_Clone(half.get()), ImageDeleter())).format,
            Format::BgrHalf);
        for (size_t x = 0; x < reds.size(); ++x) {
            // The result has three samples for each pixel even when the source had alpha, hence
            // the step of 3 for both types.
            const BYTE* pixel = FreeImage_GetBits(rgb8.get()) + 3 * x;
            EXPECT_EQ(pixel[2], bytes[x]) << x;
            EXPECT_EQ(pixel[1], 128);
            Imath::half red;
            // The bits are read as a half and widened to float, which is exact, so the values can
            // be compared without tolerance.
            red.setBits(reinterpret_cast<const uint16_t*>(FreeImage_GetBits(half.get()))[3 * x + 2]);
            EXPECT_EQ(float(red), halves[x]) << x;
        }
    }
}
