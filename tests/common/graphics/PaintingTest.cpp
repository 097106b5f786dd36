/*
 * Paints into an offscreen target and checks the pixels that come back, for stencil patterns,
 * nested targets, the movie mask and video output; brush and image scaling are checked as plain
 * bytes without the fixture. A painting test calls Begin, draws in coordinates from 0 to 1, then
 * calls End, which stores the picture that Pixel reads. Video output hands its frames to a card
 * that writes a log. The last test switches framebuffer objects off, so no painting test can
 * follow it.
 */
#include "common/graphics/BrushTexture.h"
#include "common/graphics/DrawGeometry.h"
#include "common/graphics/FramebufferTargets.h"
#include "common/graphics/GlSupport.h"
#include "common/graphics/MaskPainter.h"
#include "common/graphics/ResourceTexture.h"
#include "common/graphics/ScaleImage.h"
#include "common/graphics/StencilPattern.h"
#include "common/graphics/VideoOutput.h"
#include "common/session/MovieMask.h"
#include "tests/support/OffscreenGl.h"

#include <FreeImage.h>
#include <GL/gl.h>
#include <gtest/gtest.h>

#include <array>
#include <cstring>

namespace
{

/// A picture of that size to paint on, with the places of a frame as its projection.
class Painting : public testing::Test
{
protected:
    // The target stays bound until End. The projection makes 0 to 1 span all of it with y upwards,
    // so the same quads fit 37 × 41 and 4 × 2.
    void Begin(int width, int height)
    {
        ASSERT_TRUE(targets.CreateTargets({{width, height}}));
        ASSERT_TRUE(targets.BindTarget(0, true));
        glMatrixMode(GL_PROJECTION);
        glLoadIdentity();
        glOrtho(0, 1, 0, 1, -1, 1);
        glMatrixMode(GL_MODELVIEW);
        glLoadIdentity();
    }
    void End()
    {
        targets.UnbindTarget();
        picture = targets.ReadTarget(0);
        ASSERT_TRUE(picture);
    }
    /// From the upper left corner; 0xrrggbb.
    int Pixel(int x, int y) const
    {
        RGBQUAD colour{};
        // FreeImage counts rows from the bottom: in a picture 40 high, y = 0 reads row 39.
        FreeImage_GetPixelColor(picture.get(), x, FreeImage_GetHeight(picture.get()) - 1 - y, &colour);
        return colour.rgbRed << 16 | colour.rgbGreen << 8 | colour.rgbBlue;
    }

    // Declared first, so it is built before the targets and destroyed after them; their GL calls
    // need a context.
    OffscreenGl gl;
    FramebufferTargets targets;
    Bitmap picture;
};

} // namespace

TEST_F(Painting, StereoPatternsFollowTheScreen)
{
    using Kind = StencilPattern::Kind;
    for (const Kind kind : {Kind::Interlaced, Kind::Checkerboard}) {
        // GL counts rows from below while the pattern hangs from the top: the top row is GL row 39
        // of 40, but row 40 of 41. Two heights catch a parity taken from the wrong end.
        for (const int height : {40, 41}) {
            for (const auto& [screenX, screenY] : {std::pair(0, 0), {1, 0}, {0, 1}, {7, 12}}) {
                Begin(37, height);
                for (const int eye : {0, 1}) {
                    BeginStencilPattern({kind, eye, height, screenX, screenY});
                    DrawQuads(pictureQuad, eye == 0 ? Colour{1, 0, 0, 1} : Colour{0, 0, 1, 1});
                    EndStencilPattern();
                }
                End();
                for (int y = 0; y < height; ++y) {
                    for (int x = 0; x < 37; ++x) {
                        // At screen place (7, 12) the upper left pixel of a checkerboard has 7 +
                        // 12 = 19, odd, so it is blue; interlaced it has 12 and is red.
                        const int place = screenY + y + (kind == Kind::Checkerboard ? screenX + x : 0);
                        ASSERT_EQ(Pixel(x, y), place % 2 == 0 ? 0xff0000 : 0x0000ff)
                            << x << "," << y << " of a view " << height << " high at " << screenX << ","
                            << screenY;
                    }
                }
            }
        }
    }
}

TEST_F(Painting, TargetsNestAndBlend)
{
    FramebufferTargets inner;
    Begin(20, 10);
    DrawQuads(pictureQuad, {1, 0, 0, 1});
    ASSERT_TRUE(inner.CreateTargets({{8, 8}}));
    ASSERT_TRUE(inner.BindTarget(0, true));
    const std::array<float, 8> leftHalf = {0, 0, 0, 1, 0.5f, 1, 0.5f, 0};
    DrawQuads(leftHalf, {0, 0, 1, 1});
    inner.UnbindTarget();
    inner.DrawTarget(0, 0.25f);
    End();
    // A quarter of blue over red: 255 × 0.75 is about 191 and 255 × 0.25 about 64.
    EXPECT_NEAR(Pixel(3, 5) >> 16, 191, 1);
    EXPECT_NEAR(Pixel(3, 5) & 255, 64, 1);
    EXPECT_EQ(Pixel(16, 5), 0xff0000); // nothing was painted there
    EXPECT_EQ(targets.ReadTargetRegion(0, {0, 0, 0, 5}), nullptr);
    const Bitmap region = targets.ReadTargetRegion(0, {1, 1, 3, 5});
    EXPECT_EQ(FreeImage_GetWidth(region.get()), 3u);
}

TEST_F(Painting, ATargetThatIsTooLargeDoesNotEndAllOthers)
{
    for (const PixelSize size : {PixelSize{GetMaxTextureSize() + 1, 4}, PixelSize{4, 0}}) {
        EXPECT_FALSE(targets.CreateTargets({size}));
        EXPECT_TRUE(targets.CreateTargets({{4, 4}}));
    }
}

TEST_F(Painting, Mask)
{
    MovieMask mask;
    mask.SetMovieSize(160, 90);
    mask.SetPixelRatio(1);
    mask.SetEnabled(true);
    mask.SetRatio(4, 3);
    mask.SetCenter(0.375f, 0.5f); // at the left edge, three quarters wide
    for (const bool flipped : {false, true}) {
        Begin(160, 90);
        DrawQuads(pictureQuad, {});
        DrawMask(mask, flipped, false);
        End();
        // The opening is 90 × 4 / 3 = 120 columns wide around 0.375 × 160 = 60, so it covers 0 to
        // 119, or 40 to 159 when flipped. The probes at 117 and 121, or 42 and 38, lie just on
        // either side of its edge.
        EXPECT_EQ(Pixel(flipped ? 155 : 5, 45), 0xffffff);
        EXPECT_EQ(Pixel(flipped ? 5 : 155, 45), 0);
        EXPECT_EQ(Pixel(flipped ? 42 : 117, 2), 0xffffff);
        EXPECT_EQ(Pixel(flipped ? 38 : 121, 2), 0);
    }
}

TEST_F(Painting, PicturesOfTheProgram)
{
    const OverlayImage image = LoadOverlayImage("../Images/AboutLogo.png");
    EXPECT_NE(image.texture, 0u);
    EXPECT_EQ(image.size, (PixelSize{75, 75}));
    // 75 is rounded up to the next power of two, so the picture fills only part of its texture.
    EXPECT_EQ(image.textureSize, (PixelSize{128, 128}));
    const OverlayImage missing = LoadOverlayImage("../Images/NoSuchPicture.png");
    EXPECT_EQ(missing.texture, 0u);
    EXPECT_EQ(missing.size, PixelSize());
}

TEST(Brush, DiscAndRing)
{
    const auto alpha = [](const std::vector<unsigned char>& pixels, int size, int x) {
        return int{pixels[4 * (size_t(size) / 2 * size + x) + 3]};
    };
    const std::vector<unsigned char> disc = MakeBrushPixels(false, 256);
    EXPECT_EQ(alpha(disc, 256, 128), 255);
    EXPECT_LT(alpha(disc, 256, 0), 3);
    EXPECT_EQ(disc[3], 0); // the corner
    const std::vector<unsigned char> ring = MakeBrushPixels(true, 1024);
    EXPECT_EQ(alpha(ring, 1024, 512), 0);
    EXPECT_EQ(alpha(ring, 1024, 1024 - 17), 255); // near the edge
}

TEST(ScaleImage, TakesThePixelsInPlace)
{
    struct {
        int width, height, newWidth, newHeight;
        // One letter for each target pixel, row by row. The source column is target column × width
        // / newWidth, rounded down: from 2 to 3 columns, 0, 1, 2 take 0, 0, 1, hence aab. It needs
        // newWidth × newHeight letters, as its length sizes the result buffer.
        const char* expected;
    } const cases[] = {{4, 1, 2, 1, "ac"},
                       {2, 1, 4, 1, "aabb"},
                       {1, 2, 1, 4, "aabb"},
                       {2, 2, 3, 3, "aabaabccd"},
                       {3, 1, 0, 0, ""}};
    for (const auto& test : cases) {
        for (const int pixelSize : {1, 3, 12}) { // rows with something behind them
            // The five spare bytes stay '#', so in cases with two rows, stepping by width instead
            // of pitch would show in the result.
            const int pitch = test.width * pixelSize + 5;
            std::string source(size_t(pitch) * test.height, '#');
            for (int place = 0; place < test.width * test.height; ++place)
                std::memset(&source[place / test.width * pitch + place % test.width * pixelSize], 'a' + place,
                            pixelSize);
            std::string result(std::strlen(test.expected) * pixelSize, '?');
            ScaleImageNearest(
                pixelSize,
                {reinterpret_cast<const unsigned char*>(source.data()), test.width, test.height, pitch},
                reinterpret_cast<unsigned char*>(result.data()), test.newWidth, test.newHeight);
            for (size_t place = 0; place < result.size(); ++place)
                ASSERT_EQ(result[place], test.expected[place / pixelSize])
                    << test.expected << " at " << place;
        }
    }
}

namespace
{

// Notes the calls in their order. VideoOutput owns the card, so log and last refer to variables of
// the test, which outlive it.
struct RecordingCard : IVideoOutputCard {
    std::vector<Mode> Modes() override
    {
        return {{"", 10, 10, 1}, {"small", 4, 2, 0.04}, {"wide", 6, 2, 0.02}};
    }
    bool Start(const Mode& mode) override
    {
        log += "start " + mode.name + "\n";
        return true;
    }
    bool Schedule(const std::vector<unsigned char>& bgra, double seconds) override
    {
        log += "frame of " + std::to_string(bgra.size()) + " at " +
               std::to_string(int(seconds * 1000 + 0.5)) + "\n";
        last = bgra;
        return true;
    }
    void Stop() override { log += "stop\n"; }

    explicit RecordingCard(std::string& log, std::vector<unsigned char>& last) : log(log), last(last) {}
    std::string& log;
    std::vector<unsigned char>& last;
};

} // namespace

TEST_F(Painting, VideoMonitor)
{
    std::string log;
    std::vector<unsigned char> last;
    {
        VideoOutput output(std::make_unique<RecordingCard>(log, last));
        EXPECT_EQ(output.GetModeNames(), (std::vector<std::string>{"small  4x2", "wide  6x2"}));
        EXPECT_TRUE(output.StartOutput());
        EXPECT_EQ(output.GetFrameSize(), std::pair(4, 2));
        Begin(4, 2);
        const std::array<float, 8> upperHalf = {0, 0.5f, 0, 1, 1, 1, 1, 0.5f};
        DrawQuads(upperHalf, {1, 0, 0, 1});
        output.OutputFrame();
        targets.UnbindTarget();
        EXPECT_EQ(last[2], 255); // the first row is the upper one, in blue, green, red
        EXPECT_EQ(last[0], 0);
        EXPECT_EQ(last[4 * 4 + 2], 0);
        // Index 1 counts in the list of two names, not in the three modes of the card. The switch
        // schedules a frame that overwrites last, so the pixels are checked before it.
        output.SetMode(1);
    }
    // A frame has 4 × 2 × 4 = 32 bytes, then 6 × 2 × 4 = 48. Starting schedules a frame at 0 by
    // itself, and OutputFrame adds one 40 ms later. The final stop comes from the destructor at
    // the end of the block.
    EXPECT_EQ(log,
              "start small\nframe of 32 at 0\nframe of 32 at 40\nstop\nstart wide\nframe of 48 at 0\nstop\n");

    VideoOutput none;
    EXPECT_FALSE(none.IsPresent());
    EXPECT_FALSE(none.StartOutput());
    none.SetMode(0);
    EXPECT_EQ(none.GetFrameSize(), std::pair(0, 0));
}

/// Holds for the rest of the process, so it comes last.
using PaintingAtLast = Painting;
TEST_F(PaintingAtLast, WithoutFramebufferObjects)
{
    // Created while that still works, so the calls below meet an object that did have a target and
    // must fail or do nothing, without a GL error.
    ASSERT_TRUE(targets.CreateTargets({{8, 8}}));
    FramebufferTargets::SetUnavailable();
    EXPECT_FALSE(targets.BindTarget(0, true));
    EXPECT_FALSE(targets.CreateTargets({{8, 8}}));
    EXPECT_EQ(targets.GetTargetSize(0).width, 0);
    EXPECT_FALSE(targets.ReadTarget(0));
    targets.DrawTarget(0, 1);
    EXPECT_EQ(glGetError(), unsigned(GL_NO_ERROR));
}
