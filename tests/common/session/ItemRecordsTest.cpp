// How an item is looked at: zoom, mask, pixel ratio.
#include "common/session/AspectRatioModifiers.h"
#include "common/session/ItemRecord.h"
#include "common/session/MovieMask.h"
#include "common/session/ZoomState.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <thread>

namespace
{

// Comparisons with it are false, so a simple check such as `value <= 0` would let it pass.
constexpr float none = std::numeric_limits<float>::quiet_NaN();

// A result that is not a number fails as well, since its distance to the expected value is not
// below the limit.
void ExpectZoom(const ZoomState& expected, const ZoomState& zoom)
{
    EXPECT_NEAR(expected.scale, zoom.scale, 1e-5);
    EXPECT_NEAR(expected.centreX, zoom.centreX, 1e-5);
    EXPECT_NEAR(expected.centreY, zoom.centreY, 1e-5);
}

// The mask is enabled before the ratio is set, because SetRatio turns it off when it refuses a
// ratio. The other order would turn it on again.
MovieMask MakeMask(float width, float height, float pixelRatio = 1)
{
    MovieMask mask;
    mask.SetMovieSize(1920, 1080);
    mask.SetPixelRatio(pixelRatio);
    mask.SetEnabled(true);
    mask.SetRatio(width, height);
    mask.AlignCentre();
    return mask;
}

} // namespace

TEST(ItemRecord, IsCopiedBothWaysAtOnce)
{
    ItemRecord<MovieMask> first, second;
    // The two threads copy in opposite directions. If each locked its own target first and then
    // waited for the other side, they could block each other for good.
    const auto copy = [](ItemRecord<MovieMask>& to, const ItemRecord<MovieMask>& from, float alpha) {
        for (int round = 0; round < 20000; ++round) {
            to = from;
            to->SetAlpha(alpha);
        }
    };
    std::thread other([&] { copy(first, second, 0.25f); });
    copy(second, first, 0.75f);
    other.join();
    // Assigning a record to itself must return as well, and not wait for a lock it already holds.
    first = first;
    EXPECT_TRUE(first->GetAlpha() == 0.25f || first->GetAlpha() == 0.75f);
}

TEST(ZoomState, StaysInTheFrame)
{
    // The scale is kept between 0.05 and 1, and the centre at least half a scale away from each
    // edge: with 0.5 it lies between 0.25 and 0.75. If one value is not a number, the whole state
    // returns to the full picture.
    const struct {
        ZoomState given, clamped;
    } cases[] = {{{2, 0.1f, 0.9f}, {1, 0.5f, 0.5f}},
                 {{0.01f, 0.5f, 0.5f}, {0.05f, 0.5f, 0.5f}},
                 {{0.5f, 0, 1}, {0.5f, 0.25f, 0.75f}},
                 {{0.5f, none, 1}, {1, 0.5f, 0.5f}}};
    for (const auto& test : cases) {
        ZoomState zoom = test.given;
        zoom.Clamp();
        ExpectZoom(test.clamped, zoom);
    }
}

TEST(ZoomState, KeepsThePivotInItsPlace)
{
    ZoomState zoom;
    const QVPoint<float> pivot{0.2f, 0.7f};
    for (int step = 0; step < 10; ++step) {
        // The point of the movie under the pivot is noted before each step and must still be there
        // after it.
        const QVPoint<float> before = zoom.ViewToMovie(pivot.x, pivot.y);
        zoom.ZoomIn(pivot);
        EXPECT_NEAR(before.x, zoom.ViewToMovie(pivot.x, pivot.y).x, 1e-5);
        EXPECT_NEAR(before.y, zoom.ViewToMovie(pivot.x, pivot.y).y, 1e-5);
    }
    EXPECT_NEAR(0.5f, zoom.scale, 1e-5);
    // More steps than were made inwards, so the last ones have to stop at the full picture.
    for (int step = 0; step < 20; ++step)
        zoom.ZoomOut(pivot);
    ExpectZoom({}, zoom);
    // The smallest scale, where zooming in has no further effect.
    zoom.scale = 0.05f;
    zoom.ZoomIn(pivot);
    EXPECT_FLOAT_EQ(0.05f, zoom.scale);
}

TEST(ZoomState, ZoomsIntoARectangleOfTheView)
{
    // The view shows 0.25 to 0.75 of the movie. The rectangle therefore covers 0.5 to 0.7 across
    // and 0.5 to 0.6 upwards; the larger side gives the scale 0.2, and its middle is 0.6, 0.55.
    ZoomState zoom{0.5f, 0.5f, 0.5f};
    zoom.ZoomToRect(0.5f, 0.5f, 0.9f, 0.7f);
    ExpectZoom({0.2f, 0.6f, 0.55f}, zoom);
}

TEST(ZoomState, IsSharedUnmirrored)
{
    ZoomState zoom{0.5f, 0.3f, 0.6f};
    // Mirroring turns a centre of 0.3 into 0.7 and leaves the scale alone.
    ExpectZoom({0.5f, 0.7f, 0.4f}, zoom.GetShown(true, true));
    ExpectZoom({}, zoom.GetShown(true, true, true));
    ZoomState shown = zoom.GetShown(true, false);
    // The shown centre goes from 0.7 to 0.8, which is 0.2 once the mirroring is undone. A move to
    // the right on a mirrored screen is one to the left in the movie.
    shown.centreX += 0.1f; // to the right on the screen
    zoom.SetShown(shown, true, false);
    ExpectZoom({0.5f, 0.2f, 0.6f}, zoom);
}

TEST(ViewExtents, FitThePicture)
{
    const auto expect = [](const Extents& expected, const Extents& extents) {
        EXPECT_NEAR(expected.left, extents.left, 1e-4);
        EXPECT_NEAR(expected.right, extents.right, 1e-4);
        EXPECT_NEAR(expected.bottom, extents.bottom, 1e-4);
        EXPECT_NEAR(expected.top, extents.top, 1e-4);
    };
    // Extents are measured in pictures. A square window filled across by 1920 x 1080 is 1.7778
    // pictures high, which leaves 0.3889 above and below.
    expect({0, 1, -0.3889f, 1.3889f}, GetViewExtents({1000, 1000}, {1920, 1080}, {1, 1}, false));
    expect({-0.5f, 1.5f, 0, 1}, GetViewExtents({2000, 1000}, {500, 500}, {1, 1}, false));
    // With the last argument true the picture keeps its own size: 2000 / 500 gives a width of 4
    // pictures, from -1.5 to 2.5.
    expect({-1.5f, 2.5f, -0.5f, 1.5f}, GetViewExtents({2000, 1000}, {500, 500}, {1, 1}, true));
    expect({0, 1, 0, 1}, GetViewExtents({2000, 1000}, {500, 500}, {1, 0.5f}, false));
    // A window without a size gives the plain picture instead of a division by zero.
    expect({0, 1, 0, 1}, GetViewExtents({0, 0}, {500, 500}, {1, 1}, false));

    const Extents seen = ZoomState{0.5f, 0.25f, 0.5f}.GetVisibleRect({-0.5f, 1.5f, 0, 1});
    expect({-0.25f, 0.75f, 0.25f, 0.75f}, seen);
}

TEST(AspectRatioModifiers, TakeNeitherZeroNorWhatIsNoNumber)
{
    AspectRatioModifiers ratio;
    // Negative values are taken. A call with a zero or with no number is refused as a whole, so
    // the 1 in the last one does not get through either.
    ratio.Set(-1, -2, 1, 1);
    ratio.Set(0, 1, 1, 1);
    ratio.Set(1, none, 1, 1);
    EXPECT_EQ(ratio.sourceWidth, -1);
    EXPECT_EQ(ratio.sourceHeight, -2);
}

TEST(MovieMask, OpensTheLargestRectangleThatFits)
{
    // 4:3 is three quarters as wide as 16:9, which leaves 0.125 at each side. 32:9 is twice as
    // wide, so its opening is half as high.
    const MovieMask narrow = MakeMask(4, 3);
    EXPECT_NEAR(0.125f, narrow.GetOpening().left, 1e-5);
    EXPECT_NEAR(0.875f, narrow.GetOpening().right, 1e-5);
    EXPECT_NEAR(0, narrow.GetOpening().bottom, 1e-5);
    EXPECT_NEAR(1, narrow.GetOpening().top, 1e-5);

    const MovieMask wide = MakeMask(32, 9);
    EXPECT_NEAR(0, wide.GetOpening().left, 1e-5);
    EXPECT_NEAR(0.25f, wide.GetOpening().bottom, 1e-5);
}

TEST(MovieMask, FitsAFrameWhosePixelsAreNotSquare)
{
    // The shape of the frame is 1920 / 1080 divided by the pixel ratio, so 3.5556 for 0.5. A ratio
    // of 2.4 then opens 2.4 / 3.5556 = 0.675 of the width, while 4 is wider than the frame and
    // opens 0.8889 of its height.
    const struct {
        float ratio, pixelRatio; // of 1920 x 1080
        float openWidth, openHeight;
    } cases[] = {{2.4f, 0.5f, 0.675f, 1},
                 {16.0f / 9, 0.5f, 0.5f, 1},
                 {4, 0.5f, 1, 0.8889f},
                 {1.5f, 2, 1, 0.5926f},
                 {0.5f, 2, 0.5625f, 1}};
    for (const auto& test : cases) {
        MovieMask mask = MakeMask(test.ratio, 1, test.pixelRatio);
        mask.FitToFrame();
        const MovieMask::Opening opening = mask.GetOpening();
        EXPECT_NEAR(test.openWidth, opening.right - opening.left, 1e-4) << test.ratio;
        EXPECT_NEAR(test.openHeight, opening.top - opening.bottom, 1e-4) << test.ratio;
    }
}

TEST(MovieMask, StaysInTheFrame)
{
    MovieMask mask = MakeMask(4, 3);
    // The opening is 0.75 wide, so its centre cannot come closer to the edge than 0.375. It then
    // covers 0 to 0.75, or 0.25 to 1 when mirrored.
    mask.SetCenter(0, 0.5f);
    EXPECT_NEAR(0.375f, mask.GetCenterX(), 1e-5);
    EXPECT_NEAR(0.25f, mask.GetOpening(true, false).left, 1e-5) << "mirrored, it lies at the right side";
    mask.SetScaleFactor(3);
    EXPECT_EQ(1, mask.GetScaleFactor());
    mask.SetScaleFactor(none);
    mask.SetCenter(none, 0);
    EXPECT_EQ(1, mask.GetScaleFactor());
    EXPECT_NEAR(0.375f, mask.GetCenterX(), 1e-5);
}

TEST(MovieMask, KnowsWhereThePointerIs)
{
    const MovieMask mask = MakeMask(4, 3); // 0.125 to 0.875, 0 to 1
    EXPECT_TRUE(mask.IsInside(0.5f, 0.5f));
    // The edge itself does not count as inside.
    EXPECT_FALSE(mask.IsInside(0.125f, 0.5f));
    // The corner is at 0.125, 0. A pointer 0.035 to its right still catches it, one 0.055 away
    // does not.
    EXPECT_TRUE(mask.IsOnBottomLeftCorner(0.16f, 0.07f));
    EXPECT_FALSE(mask.IsOnBottomLeftCorner(0.18f, 0.07f));
    EXPECT_TRUE(mask.IsOnTopRightCorner(0.84f, 0.95f));
    EXPECT_FALSE(mask.IsOnTopRightCorner(0.5f, 0.5f));
}

TEST(MovieMask, TakesOnlyRatiosThatLeaveAnOpening)
{
    const float infinity = std::numeric_limits<float>::infinity();
    // Two negative numbers are refused too, although their quotient would be a usable 2.
    for (const auto& [width, height] : {std::pair<float, float>{16, 0},
                                        {0, 9},
                                        {-2, 1},
                                        {-2, -1},
                                        {infinity, 1},
                                        {1, infinity},
                                        {none, 1}}) {
        // A new mask for each pair, because a refusal turns the mask off and replaces its name.
        MovieMask mask = MakeMask(16, 9);
        mask.SetName("16:0");
        EXPECT_FALSE(mask.SetRatio(width, height)) << width << ":" << height;
        EXPECT_FALSE(mask.IsEnabled());
        EXPECT_EQ("No Mask", mask.GetName());
        EXPECT_TRUE(std::isfinite(mask.GetOpening().left) && std::isfinite(mask.GetOpening().top));
    }
    EXPECT_TRUE(MakeMask(2.35f, 1).IsEnabled());
}

TEST(MovieMask, IsKeptAsText)
{
    MovieMask mask = MakeMask(2.35f, 1, 0.5f);
    // The quotes in the name have to survive being written and read.
    mask.SetName("2.35 \"wide\"");
    mask.SetApplyToAllMovies(true);
    mask.SetScaleFactor(0.8f);
    EXPECT_EQ(mask, MovieMask::FromText(mask.ToText()));

    // An empty, a foreign and a cut text all give the default mask. The width 2.4 shows that the
    // 2.35 from the cut one is not partly taken over.
    for (const std::string& text : {std::string(), std::string("hello"), mask.ToText().substr(0, 60)}) {
        const MovieMask first = MovieMask::FromText(text);
        EXPECT_FLOAT_EQ(2.4f, first.GetWidth());
        EXPECT_EQ(0.5f, first.GetCenterX());
        EXPECT_FALSE(first.IsEnabled());
    }
    EXPECT_TRUE(MovieMask().IsDefault());
    EXPECT_FALSE(mask.IsDefault());
}
