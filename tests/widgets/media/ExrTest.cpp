#include "widgets/media/MediaExrImage.h"

#include "common/preferences/Preferences.h"
#include "common/session/MovieListEntry.h"
#include "tests/support/EncryptedFile.h"
#include "tests/widgets/media/ExrFixtures.h"
#include "tests/widgets/media/TestScreen.h"
#include "widgets/media/ExrFile.h"
#include "widgets/media/FloatSamples.h"
#include "widgets/media/MediaFramePlayback.h"
#include "widgets/media/MediaFramePlaybackSaveFrame.h"
#include "widgets/media/MediaProbe.h"

#include <FreeImage.h>
#include <OpenEXR/ImfRgbaFile.h>

#include <cmath>
#include <random>

using Format = MediaFrameBuffer::Format;
using Names = std::vector<std::string>;

namespace
{

const Imath::Box2i overscan{{-10, -10}, {109, 79}};

/// Red is 0; from the upper left corner.
float ReadSample(const MediaFrameBuffer& buffer, int channel, int x, int y)
{
    const unsigned char* pixel = buffer.planes[0].data + x * BytesPerPixel(buffer.format) +
                                 (buffer.bottomUp ? buffer.height - 1 - y : y) * buffer.planes[0].pitch;
    if (buffer.format == Format::BgrHalf)
        return reinterpret_cast<const Imath::half*>(pixel)[2 - channel];
    if (buffer.format == Format::Bgrx8 || buffer.format == Format::Bgr8)
        return static_cast<float>(pixel[2 - channel]) / 255;
    return reinterpret_cast<const float*>(pixel)[channel];
}

/// The picture is the window of the file, and its colours are these channels of the fixture.
void ExpectPicture(const MediaFrameBuffer& buffer, const Imath::Box2i& window,
                   const std::vector<int>& channels, float tolerance = 0)
{
    ASSERT_EQ(buffer.width, window.size().x + 1);
    ASSERT_EQ(buffer.height, window.size().y + 1);
    ASSERT_EQ(buffer.format, channels.size() == 4 ? Format::RgbaFloat : Format::RgbFloat);
    for (int y = 0; y < buffer.height; ++y) {
        for (int x = 0; x < buffer.width; ++x) {
            for (size_t colour = 0; colour < channels.size(); ++colour)
                ASSERT_NEAR(ReadSample(buffer, static_cast<int>(colour), x, y),
                            GetExrSample(channels[colour], window.min.x + x, window.min.y + y), tolerance)
                    << x << "," << y;
        }
    }
}

struct Exr : testing::Test {
    Exr() { entry.thumbnailPath = home / "thumbnail.png"; }
    bool Open(const std::vector<ExrPart>& parts, int frame = 0)
    {
        media.Open(WriteExr(path, parts), frame, {}, entry);
        return media.IsOpen();
    }
    MediaFrameBuffer GetLayer(int layer)
    {
        media.Play(0, layer);
        EXPECT_EQ(media.GetCurrentFrame(), layer);
        EXPECT_EQ(media.GetFrameBuffer().frame, layer) << "drawings are looked up by it";
        return media.GetFrameBuffer();
    }

    const TestHome home;
    const std::string path = home / "a.exr";
    MovieListEntry entry;
    MediaExrImage media;
};

TEST_F(Exr, EveryBuildOfFileIsRead)
{
    for (int method = 0; method < Imf::NUM_COMPRESSION_METHODS; ++method) {
        for (const Imf::PixelType type : {Imf::HALF, Imf::FLOAT}) {
            for (const bool isTiled : {false, true}) {
                SCOPED_TRACE(testing::Message() << method << " " << type << " " << isTiled);
                ASSERT_TRUE(Open({{.data = overscan,
                                   .type = type,
                                   .compression = static_cast<Imf::Compression>(method),
                                   .isTiled = isTiled,
                                   .order = method % 2 ? Imf::DECREASING_Y : Imf::INCREASING_Y}}));
                const bool isLossy = method >= Imf::B44_COMPRESSION;
                ExpectPicture(media.GetFrameBuffer(), overscan, {0, 1, 2}, isLossy ? 0.05f : 0);
            }
        }
    }
}

TEST_F(Exr, LayersAreFrames)
{
    const Names channels = {"R",
                            "G",
                            "B",
                            "A",
                            "diffuse.R",
                            "diffuse.G",
                            "diffuse.B",
                            "specular.R",
                            "specular.G",
                            "specular.B",
                            "specular.A",
                            "motion.u",
                            "motion.v",
                            "view.Combined.R",
                            "view.Combined.G",
                            "view.Combined.B",
                            "view.Depth.Z",
                            "view.Mist.Z"};
    ASSERT_TRUE(Open({{channels}}));
    ASSERT_TRUE(Open({{channels}}, 2));
    EXPECT_EQ(media.GetCurrentFrame(), 2);
    EXPECT_EQ(media.GetLayerNames(), (Names{"Default", "A", "diffuse", "motion", "specular", "view"}));
    EXPECT_EQ(entry.totalFrames, 6);
    EXPECT_EQ(entry.outFrame, 5);
    EXPECT_EQ(entry.frameTimes.Get(), (std::vector<int64_t>{0, 1, 2, 3, 4, 5}));
    const Imath::Box2i all = ExrPart().data;
    ExpectPicture(GetLayer(0), all, {0, 1, 2});
    ExpectPicture(GetLayer(1), all, {3, 3, 3});
    ExpectPicture(GetLayer(2), all, {4, 5, 6});
    EXPECT_EQ(ReadSample(GetLayer(3), 0, 5, 5), GetExrSample(11, 5, 5)) << "u is red";
    EXPECT_EQ(ReadSample(GetLayer(3), 2, 5, 5), 0) << "two channels have no blue";
    ExpectPicture(GetLayer(4), all, {7, 8, 9, 10}, 0.002f);
    ExpectPicture(GetLayer(5), all, {13, 14, 15}, 0.004f);
    media.SetCurrentFrame(6);
    EXPECT_EQ(media.GetCurrentFrame(), 5);
}

TEST_F(Exr, TheAxesOfDirectionsAreRedGreenAndBlue)
{
    ASSERT_TRUE(Open({{.channels = {"N.X", "N.Y", "N.Z", "P.x", "P.y", "P.z", "V.X", "V.Y", "V.Z", "V.W"}}}));
    ExpectPicture(GetLayer(0), ExrPart().data, {0, 1, 2});
    ExpectPicture(GetLayer(1), ExrPart().data, {3, 4, 5});
    ExpectPicture(GetLayer(2), ExrPart().data, {6, 7, 8, 9});
}

TEST_F(Exr, TheFinishedPictureStandsForManyPasses)
{
    ASSERT_TRUE(Open({{.channels = {"All.AO.R", "All.AO.G", "All.AO.B", "All.Combined.R", "All.Combined.G",
                                    "All.Combined.B", "All.Depth.Z"}}}));
    ExpectPicture(GetLayer(0), ExrPart().data, {3, 4, 5});
}

TEST_F(Exr, ALayerOfColoursStandsForTheFile)
{
    const std::pair<Names, int> cases[] = {
        {{"Z", "N.X", "N.Y", "N.Z", "R", "G", "B"}, 0},
        {{"N.X", "N.Y", "N.Z", "beauty.R", "beauty.G", "beauty.B"}, 1},
        {{"A", "N.X", "N.Y", "N.Z", "Z"}, 1}, // or directions, where there are no colours
        {{"A", "Z"}, 0},
        {{"AO.R", "AO.G", "AO.B", "Image.R", "Image.G", "Image.B"}, 1}, // of Blender's compositor
        {{"BG.Combined.R", "BG.Combined.G", "BG.Combined.B", "Composite.Combined.R", "Composite.Combined.G",
          "Composite.Combined.B"},
         1},
        {{"albedo.R", "albedo.G", "albedo.B", "beauty.R", "beauty.G", "beauty.B", "N.X", "N.Y", "N.Z"}, 2},
    };
    for (const auto& [channels, layer] : cases) {
        WriteExr(path, {{.channels = channels}});
        EXPECT_EQ(ExrFile::Open(path)->GetMainLayer(), layer) << channels[0];
        ASSERT_TRUE(media.Probe(path, entry));
        EXPECT_EQ(entry.lastDisplayedFrame, layer) << "a new item begins there";
    }
}

/// Else nobody with such a copy would see what the others draw on the finished picture.
TEST_F(Exr, ASmallerCopyStandsForTheLayersThatItLacks)
{
    WriteExr(path, {{}});
    entry.fileName = "passes.exr";
    entry.hash = "passes";
    entry.AcceptCopy({"copy", "", {}});
    MediaFreeImageFrame flat; // of another format
    for (MediaBase* const copy : {static_cast<MediaBase*>(&flat), static_cast<MediaBase*>(&media)}) {
        copy->Open(path, 2, {}, entry);
        EXPECT_EQ(copy->GetCurrentFrame(), 2);
        copy->SetCurrentFrame(3);
        EXPECT_EQ(copy->GetFrameBuffer().frame, 3) << "drawings are looked up by it";
    }
}

TEST_F(Exr, PartsAreLayers)
{
    ASSERT_TRUE(Open({{.channels = {"R", "G", "B", "A"}},
                      {.channels = {"B", "G", "R", "A"}, .data = overscan, .isTiled = true, .name = "glow"},
                      {.channels = {"Z"}, .type = Imf::FLOAT, .name = "depth"}}));
    EXPECT_EQ(media.GetLayerNames(), (Names{"Default", "A", "glow", "glow.A", "Z"}));
    ExpectPicture(GetLayer(2), overscan, {2, 1, 0});
    EXPECT_EQ(media.GetWidth(), 120);
    ExpectPicture(GetLayer(4), ExrPart().data, {0, 0, 0});
}

TEST_F(Exr, BrightnessAndColourDifferencesBecomeColours)
{
    {
        const std::vector<Imf::Rgba> pixels(64 * 32, Imf::Rgba(0.8f, 0.4f, 0.1f, 0.5f));
        Imf::RgbaOutputFile file(path.c_str(), 64, 32, Imf::WRITE_YCA);
        file.setFrameBuffer(pixels.data(), 1, 64);
        file.writePixels(32);
    }
    media.Open(path, 0, {}, entry);
    ASSERT_EQ(media.GetLayerNames(), (Names{"Default", "A"}));
    EXPECT_NEAR(ReadSample(GetLayer(0), 0, 30, 20), 0.8, 0.02);
    EXPECT_NEAR(ReadSample(GetLayer(0), 2, 30, 20), 0.1, 0.02);
    EXPECT_EQ(ReadSample(GetLayer(1), 1, 30, 20), 0.5);
}

TEST_F(Exr, OverscanIsReadWhateverTheWay)
{
    const EncryptionKeys keys{"vector", "key"};
    WriteExr(home / "named.png", {{.data = overscan}});
    ASSERT_TRUE(EncryptFile(keys, home / "named.png", home / "secret.exr"));
    ExpectPicture(MakeFrameBuffer(LoadImageFile(home / "named.png").bitmap), overscan, {0, 1, 2});
    ExpectPicture(MakeFrameBuffer(LoadImageFile(home / "secret.exr", keys).bitmap), overscan, {0, 1, 2});

    MediaProbe probe([&] { return keys; });
    ASSERT_TRUE(probe.Probe(home / "named.png", entry));
    EXPECT_EQ(entry.mediaKind, MediaKind_Exr);
    EXPECT_EQ(entry.codecName + " " + entry.ocioColourSpace, "EXR linear");
    EXPECT_EQ(entry.width, 120);
    ASSERT_TRUE(probe.Probe(home / "secret.exr", entry));
    EXPECT_EQ(entry.mediaKind, MediaKind_EncryptedExr);
    EXPECT_TRUE(LoadImageFile(entry.thumbnailPath, keys).bitmap);
    MediaExrImage secret(keys);
    secret.Open(home / "secret.exr", 0, {}, entry);
    ExpectPicture(secret.GetFrameBuffer(), overscan, {0, 1, 2});
}

/// Its light is linear: the bare numbers would make a preview that is far darker than the picture.
TEST_F(Exr, ThumbnailsAreAsBrightAsThePicture)
{
    for (const char* name : {"alone.exr", "a.1000.exr", "a.1001.exr"})
        WriteExr(home / name, {{}});
    MediaProbe probe([] { return EncryptionKeys(); });
    for (const auto& [name, kind] :
         {std::pair("alone.exr", MediaKind_Exr), {"a.1000.exr", MediaKind_ImageSequence}}) {
        ASSERT_TRUE(probe.Probe(home / name, entry));
        ASSERT_EQ(entry.mediaKind, kind);
        const MediaFrameBuffer thumbnail = MakeFrameBuffer(LoadImageFile(entry.thumbnailPath).bitmap);
        ASSERT_EQ(thumbnail.width, 100) << name;
        EXPECT_NEAR(ReadSample(thumbnail, 0, 20, 10), std::pow(GetExrSample(0, 20, 10), 1 / 2.2), 0.02)
            << name;
    }
}

TEST_F(Exr, DamagedFilesAreRefused)
{
    const std::string whole = TestHome::Slurp(WriteExr(path, {{.data = overscan}}));
    for (size_t size = 0; size < whole.size(); size += whole.size() / 40) {
        home.Put("bad.exr", whole.substr(0, size));
        EXPECT_FALSE(media.Probe(home / "bad.exr", entry)) << size;
        media.Open(home / "bad.exr", 0, {}, entry);
        EXPECT_FALSE(media.IsOpen()) << size;
    }
    EXPECT_EQ(entry.totalFrames, 0);
    std::mt19937 random(1);
    for (int turn = 0; turn < 300; ++turn) { // some of these are pictures still; none may crash
        std::string damaged = whole;
        damaged[4 + random() % 500] = static_cast<char>(random());
        DecodeImage(damaged);
    }
}

/// Renderers store only the part of each frame that has something in it, or more than the picture. A film of
/// the shot has the display window alone, and drawings have to lie in the same place on both.
TEST_F(Exr, FramesOfASequenceKeepTheirPlaceInEachPrecision)
{
    const Imath::Box2i windows[] = {{{-10, 5}, {50, 40}}, {{30, 20}, {120, 90}}, {{200, 0}, {210, 10}}};
    for (int frame = 0; frame < 3; ++frame)
        WriteExr(home / "a.100" + std::to_string(frame) + ".exr",
                 {{.data = windows[frame], .type = frame == 0 ? Imf::HALF : Imf::FLOAT}});
    const auto expectFrame = [&](const MediaFrameBuffer& buffer, bool isOfBytes) {
        ASSERT_EQ(buffer.width, 100);
        ASSERT_EQ(buffer.height, 70);
        for (int at = 0; at < 100 * 70 * 3; ++at) {
            const Imath::V2i place(at / 3 % 100, at / 3 / 100);
            float value =
                windows[buffer.frame].intersects(place) ? GetExrSample(at % 3, place.x, place.y) : 0;
            if (isOfBytes)
                value = static_cast<float>(ToByte(value)) / 255;
            ASSERT_EQ(ReadSample(buffer, at % 3, place.x, place.y), value) << buffer.frame << ": " << place;
        }
    };
    const std::string first = home / "a.1000.exr";
    TestScreen waiter;
    for (const FloatRenderType precision :
         {FloatRenderType_Float, FloatRenderType_Half, FloatRenderType_Bytes}) {
        Preferences::GetInstance()->FramePlaybackFloatingPointRenderType = precision;
        MediaFramePlayback sequence;
        ASSERT_TRUE(sequence.Probe(first, entry));
        EXPECT_EQ(entry.width, 100);
        sequence.Open(first, 0, {}, entry);
        ASSERT_TRUE(
            waiter.WaitFor([&] { return sequence.GetCachedFrameList() == std::vector<bool>(3, true); }));
        for (int frame = 0; frame < 3; ++frame) {
            sequence.SetCurrentFrame(frame);
            ASSERT_TRUE(sequence.ShowDueFrame());
            expectFrame(sequence.GetFrameBuffer(), precision == 2);
        }
        MediaFramePlaybackSaveFrame saved;
        saved.Open(first, 1, {.forExport = true}, entry);
        expectFrame(saved.GetFrameBuffer(), precision == 2);
    }
}

} // namespace
