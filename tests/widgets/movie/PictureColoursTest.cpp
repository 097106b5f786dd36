// The pixels that are painted, against those that the libraries and the grading's own tables work out.
#include "widgets/movie/PicturePainter.h"

#include "colourGlue/QuorvaneLUTTest/LutBuffer.h"
#include "common/colour/OcioInterface.h"
#include "common/foundations/AppPaths.h"
#include "common/preferences/Preferences.h"
#include "tests/support/CommandOutput.h"
#include "tests/support/OffscreenGl.h"
#include "tests/support/TestHome.h"
#include "tests/support/Windows.h"
#include "widgets/media/IMovieScreen.h"
#include "widgets/media/MediaBase.h"
#include "widgets/media/MediaHolder.h"
#include "widgets/media/MovieEncoder.h"
#include "widgets/movie/RenderScene.h"

#include "common/session/MovieListEntry.h"

#include <OpenColorIO/OpenColorIO.h>
#include <gtest/gtest.h>

// The image library takes some of the toolkit's names: it comes after it.
#include "tests/widgets/media/ImageFixtures.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <functional>
#include <numbers>
#include <random>
#include <string>
#include <vector>

namespace OCIO = OCIO_NAMESPACE;

namespace
{

using Rgb = std::array<float, 3>;
const std::string config = SOURCE_FOLDER "/tests/common/colour/ocio/config.ocio";

/// From the upper left corner, 0 to 255.
Rgb GetPixel(const Bitmap& picture, int x, int y)
{
    RGBQUAD pixel{};
    FreeImage_GetPixelColor(picture.get(), x, FreeImage_GetHeight(picture.get()) - 1 - y, &pixel);
    return {float(pixel.rgbRed), float(pixel.rgbGreen), float(pixel.rgbBlue)};
}

float GetDistance(const Rgb& one, const Rgb& other)
{
    return std::max({std::abs(one[0] - other[0]), std::abs(one[1] - other[1]), std::abs(one[2] - other[2])});
}

class PictureColours : public testing::Test, public IMovieScreen
{
protected:
    PictureColours() { scene.coloursShown = true; }
    ~PictureColours() override
    {
        media.ReleaseMedia();
        painter.Release();
    }

    bool ShowFrame(MediaBase&) override { return false; }
    void RequestRedraw() override {}
    void OnRangeEnd() override {}

    void Open(const std::string& path, bool planarFrames = false)
    {
        MovieListEntry entry;
        entry.mediaKind =
            path.ends_with(".mkv") || path.ends_with(".mov") ? MediaKind_Movie : MediaKind_Image;
        MediaRequest request;
        request.path = path;
        request.planarFrames = planarFrames;
        media.Open(request, entry);
        ASSERT_TRUE(media.IsOpen());
        ASSERT_TRUE(WaitFor([&] { return painter.UploadFrames() && media.GetMedia(0)->GetFrameBuffer(); }));
    }
    Bitmap Paint() { return painter.PaintBitmap(scene, painter.GetMediaSize(0), nullptr); }

    /// A float picture with one pixel for each mix of the levels.
    void OpenChart(const std::vector<float>& levels)
    {
        chart.clear();
        for (const float blue : levels) {
            for (const float green : levels) {
                for (const float red : levels)
                    chart.push_back({red, green, blue});
            }
        }
        const Image image(FreeImage_AllocateT(FIT_RGBF, static_cast<int>(chart.size()), 1));
        std::ranges::copy(chart, reinterpret_cast<Rgb*>(FreeImage_GetScanLine(image.get(), 0)));
        Open(Save(image, FIF_EXR, home / "chart.exr", EXR_FLOAT));
    }
    /// In levels of 255, over all patches.
    float GetLargestError(const std::function<Rgb(Rgb)>& getExpected)
    {
        const Bitmap painted = Paint();
        float largest = 0;
        for (size_t patch = 0; patch < chart.size(); ++patch) {
            Rgb expected = getExpected(chart[patch]);
            for (float& channel : expected)
                channel = 255 * std::clamp(channel, 0.0f, 1.0f);
            largest = std::max(largest, GetDistance(GetPixel(painted, int(patch), 0), expected));
        }
        return largest;
    }
    float GetLargestError(const OCIO::ConstProcessorRcPtr& processor)
    {
        const auto exact = processor->getOptimizedCPUProcessor(OCIO::OPTIMIZATION_LOSSLESS);
        return GetLargestError([&](Rgb colour) {
            exact->applyRGB(colour.data());
            return colour;
        });
    }

    TestHome home;
    OffscreenGl gl;
    MediaHolder media{*this};
    PicturePainter painter{media};
    RenderScene scene;
    ShownItem& item = scene.items[0];
    OcioInterface& ocio = GetOcioConfiguration();
    std::vector<Rgb> chart;
};

const std::vector<float> sceneLevels = {0, 1 / 512.f, 1 / 64.f, 0.1875f, 0.5f, 1, 2.5f, 9};

/// What the tables of a grading make of a colour that is a point of the 3-D one.
Rgb LookUp(ColourSettings colours, const Rgb& colour)
{
    ColourSettings mixing;
    mixing.enabled = colours.enabled;
    mixing.tint = colours.tint;
    mixing.saturation = colours.saturation;
    static CGHandler handler;
    handler.Init();
    handler.SetColourSettings(mixing);
    handler.Update3DLut();
    handler.SetColourSettings(colours);
    handler.Update1DLut();
    const long point =
        std::lround(colour[0] * 15) + 16 * std::lround(colour[1] * 15) + 256 * std::lround(colour[2] * 15);
    Rgb result{};
    for (int channel = 0; channel < 3; ++channel) {
        const float place = 1023 * std::clamp(handler.Get3DLut()->data[4 * point + channel], 0.0f, 1.0f);
        const int below = std::min(static_cast<int>(place), 1022);
        const auto entry = [&](int at) {
            return std::clamp(handler.Get1DLut()->data[4 * at + channel], 0.0f, 1.0f);
        };
        result[channel] = std::lerp(entry(below), entry(below + 1), place - float(below));
    }
    if (!colours.enabled)
        return result;
    if (colours.activeChannels == Channels_Greyscale)
        result.fill(0.299f * result[0] + 0.587f * result[1] + 0.114f * result[2]);
    else if (colours.activeChannels != Channels_All)
        result.fill(float(result[colours.activeChannels - 1]));
    return colours.invert ? Rgb{1 - result[0], 1 - result[1], 1 - result[2]} : result;
}

} // namespace

/// TEST_OCIO names one more configuration to try, all of whose views must hold.
TEST_F(PictureColours, EveryViewIsOpenColorIOsOwnResult)
{
    OpenChart(sceneLevels);
    LoadStartConfig(ocio);
    std::vector<std::string> paths = {GetResourceFolder() + "ocioProfiles/config.ocio", config};
    if (const char* other = std::getenv("TEST_OCIO"))
        paths.push_back(other);
    for (const std::string& path : paths) {
        ocio.LoadConfig(path);
        const OCIO::ConstConfigRcPtr reference = OCIO::Config::CreateFromFile(path.c_str());
        item.ocioColourSpace = reference->getColorSpace("linear")->getName();
        for (const std::string& display : ocio.GetDisplays()) {
            ocio.SetDisplay(display);
            for (const std::string& view : ocio.GetViews()) {
                ocio.SetView(view);
                const float error =
                    view == "Lost"
                        ? GetLargestError(std::identity())
                        : GetLargestError(reference->getProcessor("linear", display.c_str(), view.c_str(),
                                                                  OCIO::TRANSFORM_DIR_FORWARD));
                EXPECT_LE(error, 1) << path << ": " << display << ", " << view;
            }
        }
    }
    EXPECT_FALSE(painter.HasShaderFailed());
}

/// The patches are what the standards make of one grey and five colours, of a screen whose white has 203
/// nits.
TEST_F(PictureColours, HdrFilmsLookLikeOrdinaryOnes)
{
    using Patches = std::vector<std::array<unsigned char, 3>>;
    const Patches shown = {{117, 117, 117}, {160, 0, 0}, {0, 160, 0}, {0, 0, 160}, {148, 124, 97}};
    const struct {
        std::string transfer, primaries;
        Patches patches;
    } films[] = {
        {"bt709", "bt709", shown},
        {"arib-std-b67",
         "bt2020",
         {{111, 111, 111}, {132, 44, 21}, {87, 143, 45}, {38, 20, 163}, {131, 118, 93}}},
        {"arib-std-b67",
         "smpte432",
         {{111, 111, 111}, {148, 30, 22}, {64, 146, 41}, {0, 0, 164}, {136, 117, 93}}},
        {"smpte2084",
         "bt2020",
         {{105, 105, 105}, {110, 63, 40}, {95, 119, 67}, {55, 36, 118}, {113, 108, 97}}},
        {"smpte2084",
         "smpte432",
         {{105, 105, 105}, {116, 51, 41}, {81, 120, 64}, {0, 0, 119}, {115, 108, 97}}},
    };
    for (const auto& [transfer, primaries, patches] : films) {
        SCOPED_TRACE(transfer + " " + primaries);
        home.Put("patches", std::string(reinterpret_cast<const char*>(patches.data()), 3 * patches.size()));
        const std::string path = home / "film.mkv";
        const std::string command = "ffmpeg -nostdin -v error -f rawvideo -pix_fmt rgb24 -s 5x1 -i " +
                                    (home / "patches") + " -vf setparams=color_trc=" + transfer +
                                    ":color_primaries=" + primaries +
                                    " -frames:v 1 -c:v ffv1 -pix_fmt bgr0 -y " + path;
        ASSERT_EQ(std::system(command.c_str()), 0);
        Open(path);
        const auto expect = [&](const std::string& colourSpace, const Patches& expected) {
            item.ocioColourSpace = colourSpace;
            const Bitmap painted = Paint();
            for (size_t patch = 0; patch < expected.size(); ++patch) {
                const auto [red, green, blue] = expected[patch];
                EXPECT_LE(
                    GetDistance(GetPixel(painted, int(patch), 0), {float(red), float(green), float(blue)}),
                    10)
                    << colourSpace << ", patch " << patch;
            }
        };
        LoadStartConfig(ocio);
        expect("sRGB", shown);
        expect("raw", patches);
        ASSERT_EQ(ocio.LoadConfig(config), "");
        expect("sRGB", patches); // which the user's own configuration does not know
    }
}

TEST_F(PictureColours, AnItemsLookTakesThePlaceOfTheViews)
{
    OpenChart(sceneLevels);
    ocio.LoadConfig(config);
    item.ocioColourSpace = "linear";
    item.ocioLook = "dark";
    const auto darkened = [](float factor, float gamma) {
        return [=](Rgb colour) {
            for (float& channel : colour)
                channel = std::pow(channel * factor, 1 / gamma);
            return colour;
        };
    };
    ocio.SetView("Look");
    EXPECT_LE(GetLargestError(darkened(0.25f, 2.2f)), 1);
    ocio.SetView("Toned");
    EXPECT_LE(GetLargestError(darkened(0.125f, 2)), 1);
    item.ocioColourSpace = "scan"; // which cannot hold what the look makes of it
    EXPECT_LE(GetLargestError([&](Rgb colour) {
                  for (float& channel : colour)
                      channel = std::clamp(channel, 0.25f, 1.0f);
                  return darkened(0.125f, 2)(colour);
              }),
              1);
    item.ocioColourSpace = "linear";
    item.ocioLook = "of another configuration";
    EXPECT_LE(GetLargestError(darkened(0.5f, 2)), 1);
    item.ocioColourSpace = "of another configuration";
    EXPECT_LE(GetLargestError(std::identity()), 1);
}

TEST_F(PictureColours, GradingsActOnceAndInTheirOrder)
{
    OpenChart({0, 2 / 15.f, 7 / 15.f, 11 / 15.f, 1});
    const std::function<void(ColourSettings&)> changes[] = {
        [](auto& c) { c.saturation = -0.6f; },
        [](auto& c) { c.saturation = 0.5f, c.tint = 0.3f; },
        [](auto& c) { c.tint = -1, c.gamma = 0.4f, c.contrast = -0.3f; },
        [](auto& c) { c.invert = true, c.offsetRed = 0.1f, c.multiplierBlue = -0.4f, c.brightness = 0.2f; },
        [](auto& c) { c.linearToLog = true; },
        [](auto& c) { c.activeChannels = Channels_Red, c.multiplierRed = -0.2f; },
        [](auto& c) { c.activeChannels = Channels_Green, c.saturation = -0.5f; },
        [](auto& c) { c.activeChannels = Channels_Blue, c.invert = true; },
        [](auto& c) { c.activeChannels = Channels_Greyscale, c.gamma = -0.3f; },
        [](auto& c) { c.enabled = false, c.invert = true, c.saturation = -1, c.gamma = 0.5f; },
    };
    for (const float displayGamma : {0.0f, 0.2f}) {
        scene.displayGamma = Preferences::GetInstance()->BaseGamma = displayGamma;
        for (const auto& change : changes) {
            change(item.colours = {});
            EXPECT_LE(GetLargestError([&](Rgb colour) { return LookUp(item.colours, colour); }), 1)
                << "change " << &change - changes << ", display gamma " << displayGamma;
        }
    }
    scene.coloursShown = false;
    item.colours.enabled = true;
    EXPECT_LE(GetLargestError(std::identity()), 1);
}

TEST_F(PictureColours, SaturationFollowsAViewWithoutATable)
{
    OpenChart(sceneLevels);
    ocio.LoadConfig(config);
    item.ocioColourSpace = "linear";
    item.colours.saturation = -1;
    const auto getGrey = [](Rgb colour) {
        colour.fill(std::pow(std::ranges::max(colour), 1 / 2.2f));
        return colour;
    };
    EXPECT_LE(GetLargestError(getGrey), 1);
}

/// Noise of an odd size shows a sample of the colours that is out of its place.
TEST_F(PictureColours, PlanarFramesAreTheConvertersResult)
{
    const struct {
        const char *format, *size, *range, *tag;
    } films[] = {{"yuv420p", "37x23", "tv", "bt709"},   {"yuv420p", "1281x9", "tv", "unknown"},
                 {"yuv420p", "64x16", "pc", "bt709"},   {"yuv422p", "37x23", "tv", "smpte170m"},
                 {"yuv422p", "37x23", "pc", "unknown"}, {"yuv444p", "37x23", "tv", "bt2020nc"},
                 {"yuv444p", "37x23", "pc", "bt470bg"}, {"yuv410p", "37x23", "tv", "unknown"},
                 {"yuv410p", "38x22", "pc", "bt709"},   {"yuv411p", "37x23", "tv", "unknown"}};
    std::string noise(100'000, '\0');
    std::ranges::generate(noise, [random = std::minstd_rand()]() mutable { return char(random() >> 8); });
    home.Put("noise", noise);
    for (const auto& [format, size, range, tag] : films) {
        const std::string path = home / "film.mkv";
        const std::string command = std::string("ffmpeg -nostdin -v error -f rawvideo -pix_fmt ") + format +
                                    " -s " + size + " -i " + (home / "noise") +
                                    " -frames:v 1 -c:v ffv1 -color_range " + range + " -colorspace " + tag +
                                    " -y " + path;
        SCOPED_TRACE(command);
        ASSERT_EQ(std::system(command.c_str()), 0);
        Open(path);
        const Bitmap converted = Paint();
        Open(path, true);
        EXPECT_TRUE(media.GetMedia(0)->GetName().ends_with("(YUV)"));
        const Bitmap planar = Paint();
        const auto [width, height] = painter.GetMediaSize(0);
        float largest = 0;
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x)
                largest = std::max(largest, GetDistance(GetPixel(planar, x, y), GetPixel(converted, x, y)));
        }
        EXPECT_LE(largest, 1);
        EXPECT_NE(GetPixel(planar, 0, 0), GetPixel(planar, 9, 5));
    }
}

/// The scaler smooths the colours between two patches, so their middles are compared. It is told the matrix.
TEST_F(PictureColours, PlanarFramesAreSwscalesResult)
{
    const struct {
        std::string format, size, range, tag, matrix;
    } films[] = {
        {"yuv420p", "129x97", "tv", "bt709", "bt709"},     {"yuv420p", "128x96", "pc", "bt709", "bt709"},
        {"yuv420p", "1280x32", "tv", "unknown", "bt709"},  {"yuv420p", "1280x32", "pc", "unknown", "bt601"},
        {"yuv422p", "129x97", "tv", "unknown", "bt601"},   {"yuv422p", "129x97", "pc", "bt709", "bt709"},
        {"yuv444p", "129x97", "tv", "bt2020nc", "bt2020"}, {"yuv444p", "129x97", "pc", "bt470bg", "bt601"},
        {"yuv410p", "129x97", "tv", "bt709", "bt709"},     {"yuv410p", "128x96", "pc", "unknown", "bt601"}};
    const std::string patches =
        "geq='lum=mod(X*7+Y*13,256):cb=48+mod(floor(X/SW/32)*53+floor(Y/SH/32)*97,160):"
        "cr=208-mod(floor(X/SW/32)*71+floor(Y/SH/32)*37,160)':i=n";
    for (const auto& [format, size, range, tag, matrix] : films) {
        const std::string path = home / "film.mkv";
        const std::string command = "ffmpeg -nostdin -v error -f rawvideo -pix_fmt " + format + " -s " +
                                    size + " -i /dev/zero -vf \"" + patches + ",setparams=range=" + range +
                                    ":colorspace=" + tag + "\" -frames:v 1 -c:v ffv1 -color_range " + range +
                                    " -y " + path;
        SCOPED_TRACE(command);
        ASSERT_EQ(std::system(command.c_str()), 0);
        const std::string scaled =
            GetCommandOutput("ffmpeg -nostdin -v error -i " + path +
                             " -vf scale=flags=bilinear+accurate_rnd+full_chroma_int:in_range=" + range +
                             ":in_color_matrix=" + matrix + " -pix_fmt rgb24 -f rawvideo -");
        Open(path, true);
        ASSERT_TRUE(media.GetMedia(0)->GetName().ends_with("(YUV)"));
        const Bitmap planar = Paint();
        const auto [width, height] = painter.GetMediaSize(0);
        ASSERT_EQ(scaled.size(), size_t(3 * width * height));
        float largest = 0;
        for (int y = 16; y < height; y += 32) {
            for (int x = 16; x < width; x += 32) {
                const auto* pixel = reinterpret_cast<const unsigned char*>(&scaled[3 * (y * width + x)]);
                const Rgb expected{float(pixel[0]), float(pixel[1]), float(pixel[2])};
                largest = std::max(largest, GetDistance(GetPixel(planar, x, y), expected));
            }
        }
        EXPECT_LE(largest, 2);
    }
}

/// These are so small that they would be read with another matrix if their tag were lost.
TEST_F(PictureColours, AnExportedFilmComesBackInItsColours)
{
    for (const int width : {64, 63}) {
        std::vector<unsigned char> pixels;
        for (int pixel = 0; pixel < width * 48; ++pixel)
            pixels.insert(pixels.end(), {30, 220, 40, 0});
        const std::string path = home / "exported.mov";
        MovieEncoder film;
        ASSERT_TRUE(film.StartExport(path, width, 48, 24) &&
                    film.ExportFrame({pixels.data(), width * 4, width, 48}) && film.FinishExport());
        for (const bool planar : {false, true}) {
            Open(path, planar);
            EXPECT_LE(GetDistance(GetPixel(Paint(), 30, 20), {30, 220, 40}), 2) << width << ", " << planar;
        }
    }
}

/// The picture's red tells how far from the left a pixel is, its green how far from the top.
TEST_F(PictureColours, TheSphereShowsWhereTheCameraLooks)
{
    const Image image(FreeImage_Allocate(256, 256, 24));
    for (int y = 0; y < 256; ++y) {
        for (int x = 0; x < 256; ++x) {
            RGBQUAD pixel{0, BYTE(y), BYTE(x), 0};
            FreeImage_SetPixelColor(image.get(), x, 255 - y, &pixel);
        }
    }
    Open(Save(image, FIF_PNG, home / "around.png"));
    scene.layout.is360 = true;
    constexpr float pi = std::numbers::pi_v<float>;
    const auto expect = [&](int x, int y, float across, float down, const char* what) {
        const Rgb seen = GetPixel(Paint(), x, y);
        EXPECT_NEAR(seen[0], 255 * across, 2) << what;
        EXPECT_NEAR(seen[1], 255 * down, 2) << what;
    };
    scene.horizontalAngle = pi / 2;
    expect(128, 128, 0.25f, 0.5f, "the middle");
    expect(255, 128, 0.375f, 0.5f, "45 degrees to the right");
    expect(128, 0, 0.25f, 0.25f, "45 degrees up");
    item.flip = item.flop = true;
    expect(0, 128, 0.375f, 0.5f, "mirrored, 45 degrees to the right");
    expect(128, 255, 0.25f, 0.25f, "mirrored, 45 degrees up");
    item.flip = item.flop = false;
    scene.view.fieldOfView360 = 60;
    expect(128, 0, 0.25f, 1 / 3.f, "a narrower view");
    scene.verticalAngle = -2;
    expect(128, 0, 0.25f, 0.5f + 1.5f / pi - 1 / 6.f, "not beyond the pole");
    scene.verticalAngle = pi / 4;
    item.colours.invert = true;
    expect(128, 128, 0.75f, 0.75f, "graded");
    item.colours.invert = false;

    scene.layout.stereo = true;
    scene.layout.stereoOutput = StereoLayout_SideBySide;
    expect(64, 128, 0.125f, 0.25f, "the left half");
    expect(192, 128, 0.625f, 0.25f, "the right half");
    scene.layout.stereoInput = StereoLayout_TopBottom;
    expect(64, 128, 0.25f, 0.125f, "the upper half");
    expect(192, 128, 0.25f, 0.625f, "the lower half");
}
