/*
 * Checks the arithmetic that places a picture in a window, with plain numbers and no GL context.
 * The main test sends a place of the picture forward through pass area, fitted extents and zoom to
 * a window pixel, then back from the pixel through MapWindowPoint and ViewToMovie. Window places
 * count from the upper left corner, but areas and picture places from the lower left, so y is
 * turned round in between. The other tests take single steps: areas, aspect, texture coordinates
 * and alignment to pixels.
 */
#include "common/graphics/PictureGeometry.h"

#include "common/session/ZoomState.h"

#include <gtest/gtest.h>

#include <cmath>
#include <ostream>

// These layouts name only what differs from the defaults, so stereoBeside and swapped depend on
// side by side being the default output.
static constexpr PictureLayout flat{};
static constexpr PictureLayout stereoBeside{.stereo = true};
static constexpr PictureLayout stereoBelow{.stereo = true, .stereoOutput = StereoLayout_TopBottom};
static constexpr PictureLayout swapped{.stereo = true, .stereoEyes = StereoEyes_Swapped};
static constexpr PictureLayout beside{.compare = true};
static constexpr PictureLayout stacked{.compare = true, .stacked = true};
static constexpr PictureLayout sphere{.is360 = true};

// GoogleTest uses this to print a rectangle in a failure, such as 800x400+0+100, instead of its
// raw bytes.
std::ostream& operator<<(std::ostream& out, const PixelRect& rect)
{
    return out << rect.width << "x" << rect.height << "+" << rect.x << "+" << rect.y;
}

// A window, what it shows, and one place of it with the place in the picture that is there. Each row is
// checked in both directions: painting puts the place of the picture on the pixel, and the mouse finds it
// from there.
struct ViewCase {
    const char* name;
    PictureLayout layout;
    PixelSize window;
    PixelSize picture;
    int pass;
    QVPoint<float> window_place; ///< from the upper left corner
    // In shares of the picture from its lower left corner. Places in the bands lie outside 0 to 1.
    QVPoint<float> picture_place;
    // The visible share, then the centre: {0.5, 0.25, 0.75} shows 0 to 0.5 across and 0.5 to 1
    // upwards, so the lower right window corner is (0.5, 0.5).
    ZoomState zoom = {};
    // Scale of the picture on each axis: {1, 0.5} shows 1000 × 1000 as 1000 × 500, which leaves
    // bands of 250 in a square window.
    QVPoint<float> aspect = {1, 1};
    bool actualSize = false;
};

// In the band rows, 2000 × 1000 shrinks to 1000 × 500 and starts at 250 from the top. Window y = 0
// is thus 250 / 500 above the upper edge, at 1.5. In the border row, x = 500 belongs to the right
// half and gives 0; counted in the left half it would be 1.
static const ViewCase viewCases[] = {
    {"fills the window", flat, {800, 600}, {400, 300}, 0, {200, 150}, {0.25f, 0.75f}},
    {"bands above and below", flat, {1000, 1000}, {2000, 1000}, 0, {500, 250}, {0.5f, 1}},
    {"in the upper band", flat, {1000, 1000}, {2000, 1000}, 0, {500, 0}, {0.5f, 1.5f}},
    {"bands left and right", flat, {1000, 500}, {500, 500}, 0, {250, 500}, {0, 0}},
    {"own size", flat, {1000, 500}, {100, 100}, 0, {450, 200}, {0, 1}, {}, {1, 1}, true},
    {"wide pixels", flat, {1000, 1000}, {1000, 1000}, 0, {0, 250}, {0, 1}, {}, {1, 0.5f}},
    {"zoomed", flat, {1000, 1000}, {500, 500}, 0, {0, 0}, {0.25f, 0.75f}, {0.5f, 0.5f, 0.5f}},
    {"zoomed off the centre",
     flat,
     {1000, 1000},
     {500, 500},
     0,
     {1000, 1000},
     {0.5f, 0.5f},
     {0.5f, 0.25f, 0.75f}},
    {"compared: left", beside, {1000, 500}, {500, 500}, 0, {250, 125}, {0.5f, 0.75f}},
    {"compared: right", beside, {1000, 500}, {500, 500}, 1, {750, 125}, {0.5f, 0.75f}},
    {"compared: right with bands", beside, {1000, 500}, {500, 250}, 1, {500.5f, 125}, {0.001f, 1}},
    {"compared: the border is on the right", beside, {1000, 500}, {500, 500}, 1, {500, 125}, {0, 0.75f}},
    {"stacked", stacked, {1000, 500}, {1000, 500}, 1, {250, 125}, {0.25f, 0.75f}},
    {"stereo: left eye", stereoBeside, {1000, 500}, {500, 500}, 0, {250, 250}, {0.5f, 0.5f}},
    {"stereo: right eye", stereoBeside, {1000, 500}, {500, 500}, 1, {600, 400}, {0.2f, 0.2f}},
    {"stereo: upper eye", stereoBelow, {500, 1000}, {500, 500}, 0, {100, 100}, {0.2f, 0.8f}},
    {"stereo: lower eye", stereoBelow, {500, 1000}, {500, 500}, 1, {100, 600}, {0.2f, 0.8f}},
    {"stereo: eyes exchanged", swapped, {1000, 500}, {500, 500}, 1, {100, 400}, {0.2f, 0.2f}},
};

TEST(PictureGeometry, PaintingAndPointingMeet)
{
    for (const ViewCase& test : viewCases) {
        SCOPED_TRACE(test.name);
        const PixelRect area = GetPassArea(test.pass, test.window, test.layout);
        const Extents fitted =
            GetViewExtents({area.width, area.height}, {test.picture.width, test.picture.height}, test.aspect,
                           test.actualSize);
        const Extents view = test.zoom.GetVisibleRect(fitted);

        const QVPoint<float> place = test.picture_place;
        const float x = area.x + (place.x - view.left) / (view.right - view.left) * area.width;
        const float y = area.y + (place.y - view.bottom) / (view.top - view.bottom) * area.height;
        EXPECT_NEAR(x, test.window_place.x, 0.02);
        EXPECT_NEAR(test.window.height - y, test.window_place.y, 0.02);

        // The extents go in without the zoom, because ViewToMovie applies it to the result below;
        // passing view here would zoom twice. No press is set, so the point itself decides which
        // half it lies in.
        const WindowMapping mapping{test.window, test.picture, fitted, fitted};
        const QVPoint<float> found =
            MapWindowPoint(test.window_place.x, test.window_place.y, mapping, test.layout);
        const QVPoint<float> zoomed = test.zoom.ViewToMovie(found.x, found.y);
        EXPECT_NEAR(zoomed.x, place.x, 1e-4);
        EXPECT_NEAR(zoomed.y, place.y, 1e-4);
    }
}

TEST(PictureGeometry, ThePointerIsFoundInThe360View)
{
    // The extents stay at their defaults; the bands follow from the 2:1 picture, which is 500 high
    // in this window. Its upper edge is therefore at 250.
    const WindowMapping mapping{{1000, 1000}, {2000, 1000}, {}, {}};
    const QVPoint<float> corner = MapWindowPoint(0, 250, mapping, sphere);
    EXPECT_FLOAT_EQ(corner.x, 0);
    EXPECT_FLOAT_EQ(corner.y, 1);
    EXPECT_LT(MapWindowPoint(-10, 250, mapping, sphere).x, 0); // left of the picture: no limit
}

TEST(PictureGeometry, ADragStaysInItsHalfOfAStereoPicture)
{
    WindowMapping mapping{{1000, 500}, {500, 500}, {}, {}};
    // The half where the button went down stays the reference, or a drag across the middle would
    // jump to the other side of the picture. From the left half, 510 is 510 / 500 = 1.02; pressed
    // in the right half, 490 is (490 - 500) / 500 = -0.02.
    mapping.press = {400, 250};
    EXPECT_NEAR(MapWindowPoint(510, 250, mapping, stereoBeside).x, 1.02f, 1e-5);
    mapping.press = {600, 250};
    EXPECT_NEAR(MapWindowPoint(490, 250, mapping, stereoBeside).x, -0.02f, 1e-5);
    mapping.window = {500, 1000};
    mapping.press = {250, 400};
    EXPECT_NEAR(MapWindowPoint(250, 510, mapping, stereoBelow).y, -0.02f, 1e-5);
}

TEST(PictureGeometry, AreasOfThePasses)
{
    const PixelSize window{801, 600};
    EXPECT_EQ(GetPassArea(0, window, flat), (PixelRect{0, 0, 801, 600}));
    EXPECT_EQ(GetPassArea(0, window, stereoBelow), (PixelRect{0, 300, 801, 300})); // the first eye is on top
    EXPECT_EQ(GetPassArea(1, window, stereoBelow), (PixelRect{0, 0, 801, 300}));
    // Half of 801 is rounded down to 400, so both halves have the same size and the last column
    // stays unused.
    EXPECT_EQ(GetPassArea(0, window, swapped), (PixelRect{400, 0, 400, 600}));
    EXPECT_EQ(GetPassArea(1, window, beside), (PixelRect{400, 0, 400, 600}));
    EXPECT_EQ(FitIntoArea({1000, 500}, {800, 600}), (PixelRect{0, 100, 800, 400}));
    EXPECT_EQ(FitIntoArea({500, 1000}, {100, 600}), (PixelRect{0, 200, 100, 200}));
    for (const int pass : {0, 1}) {
        // Choosing a single eye gives it to both passes, but only while stereo is on.
        EXPECT_EQ(GetEyeOfPass(pass, {.stereo = true, .stereoEyes = StereoEyes_Left}), 0);
        EXPECT_EQ(GetEyeOfPass(pass, {.stereo = true, .stereoEyes = StereoEyes_Right}), 1);
        EXPECT_EQ(GetEyeOfPass(pass, {.stereoEyes = StereoEyes_Right}), pass); // no stereo
    }
}

TEST(PictureGeometry, AspectScale)
{
    struct {
        float source[2], target[2];
        PictureLayout layout;
        // The factor is the target ratio over the source ratio. Above 1 it shrinks the height: 1:2
        // as 1:1 gives 2, so {1, 0.5}. Below 1 it shrinks the width: 1:1 as 1:4 gives {0.25, 1}.
        // The pair -1:-2 is the exception and doubles the width instead, while -1:-8 follows the
        // rule.
        QVPoint<float> expected;
    } const cases[] = {
        {{1, 1}, {1, 1}, flat, {1, 1}},
        {{1, 1}, {2, 1}, flat, {1, 0.5f}},
        {{1, 2}, {1, 1}, flat, {1, 0.5f}},
        {{-1, -2}, {1, 1}, flat, {2, 1}}, // as one of the presets has it
        {{-1, -8}, {1, 1}, flat, {1, 0.125f}},
        {{1, 1}, {1, 4}, flat, {0.25f, 1}},
        {{1, 2}, {1, 1}, sphere, {1, 1}},
        {{1, 1}, {1, 1}, {.stereo = true, .stereoAspect = StereoAspect_1To2}, {0.5f, 1}},
        {{1, 1}, {1, 1}, {.stereo = true, .stereoAspect = StereoAspect_2To1}, {1, 0.5f}},
        {{0, 1}, {1, 1}, flat, {1, 1}}, // nonsense changes nothing
    };
    for (const auto& test : cases)
        EXPECT_EQ(GetAspectScale(test.source[0], test.source[1], test.target[0], test.target[1], test.layout),
                  test.expected)
            << test.source[0] << ":" << test.source[1] << " as " << test.target[0] << ":" << test.target[1];
}

// Which part of a frame of 2 × 2 fields arrives in the upper left and in the lower right corner of the
// picture. The fields are named by their place in the frame: a and b above c and d.
TEST(PictureGeometry, TextureCoordinates)
{
    static constexpr PictureLayout besideInput{.stereo = true};
    static constexpr PictureLayout belowInput{.stereo = true, .stereoInput = StereoLayout_TopBottom};
    struct {
        const char* name;
        int eye;
        PictureLayout layout;
        // As the expected corners show, flip exchanges left and right, and flop exchanges top and
        // bottom.
        bool flip, flop;
        const char* corners;
    } const cases[] = {
        {"plain", 0, flat, false, false, "ad"},
        {"flip", 0, flat, true, false, "bc"},
        {"flop", 0, flat, false, true, "cb"},
        {"both", 0, flat, true, true, "da"},
        {"left eye", 0, besideInput, false, false, "ac"},
        {"right eye", 1, besideInput, false, false, "bd"},
        {"upper eye", 0, belowInput, false, false, "ab"},
        {"lower eye", 1, belowInput, false, false, "cd"},
        {"right eye, flop", 1, besideInput, false, true, "db"},
    };
    for (const auto& test : cases) {
        for (const bool bottomUp : {false, true}) {
            SCOPED_TRACE(std::string(test.name) + (bottomUp ? ", rows from below" : ""));
            // The frame fills only half the width and a quarter of the height of its texture, so
            // coordinates that ran up to 1 would leave it.
            const FrameInTexture frame{0.5f, 0.25f, bottomUp};
            const auto places = GetTextureCoordinates(test.eye, test.layout, frame, test.flip, test.flop);
            // Corner 1 is the upper left and 3 the lower right. The step inwards avoids the border
            // between fields: the left eye ends at u = 0.25, exactly half the frame, but 0.9 ×
            // 0.25 = 0.225 is clearly on the left.
            const auto field = [&](int corner, int opposite) {
                // a little inside the corner
                const float u = 0.9f * places[2 * corner] + 0.1f * places[2 * opposite];
                const float v = 0.9f * places[2 * corner + 1] + 0.1f * places[2 * opposite + 1];
                const bool right = u > frame.width / 2;
                // With rows from below, a large v means the upper half, so the comparison is
                // reversed.
                const bool lower = (v > frame.height / 2) != bottomUp;
                return "abcd"[2 * lower + right];
            };
            EXPECT_EQ(field(1, 3), test.corners[0]);
            EXPECT_EQ(field(3, 1), test.corners[1]);
        }
    }
}

TEST(PictureGeometry, PicturesOfTheirOwnSizeMeetThePixels)
{
    struct {
        PixelSize window, picture;
        ZoomState zoom;
        // True if one picture pixel meets one window pixel. A picture of 1000 in a window of 500
        // is shrunk to fit even at its own size; zoomed to 0.5, it shows 500 pixels on 500 and is
        // exact again.
        bool exact;
    } const cases[] = {
        {{641, 401}, {641, 401}, {}, true},
        {{1000, 700}, {641, 401}, {}, true}, // odd bands: half a pixel would be left over
        {{1000, 700}, {640, 400}, {}, true},
        {{500, 500}, {1000, 1000}, {0.5f, 0.5f, 0.5f}, true},
        {{500, 500}, {1000, 1000}, {}, false},
        {{1001, 500}, {1000, 1000}, {}, false},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(std::to_string(test.window.width) + " for " + std::to_string(test.picture.width));
        Extents view =
            test.zoom.GetVisibleRect(GetViewExtents({test.window.width, test.window.height},
                                                    {test.picture.width, test.picture.height}, {1, 1}, true));
        const Extents before = view;
        // Changes view in place when it returns true, and must leave it untouched otherwise.
        ASSERT_EQ(AlignToPixels(view, test.window, test.picture), test.exact);
        if (!test.exact) {
            EXPECT_EQ(view, before);
            continue;
        }
        const float left = -view.left * test.picture.width; // of the picture in the window
        const float bottom = -view.bottom * test.picture.height;
        EXPECT_NEAR(left, std::round(left), 1e-3);
        EXPECT_NEAR(bottom, std::round(bottom), 1e-3);
        EXPECT_NEAR((view.right - view.left) * test.picture.width, test.window.width, 1e-3);
        // Bands of (1000 - 641) / 2 = 179.5 need a shift of half a pixel; the 0.01 on top allows
        // for rounding.
        EXPECT_LE(std::abs(view.left - before.left) * test.picture.width, 0.51);
    }
}

TEST(PictureGeometry, FramesThatAreTooLargeForATexture)
{
    EXPECT_EQ(FitIntoTexture({2048, 100}, 2048), (PixelSize{2048, 100}));
    // The longer side takes the limit and the other follows in proportion: 1000 × 2048 / 4000 =
    // 512.
    EXPECT_EQ(FitIntoTexture({4000, 1000}, 2048), (PixelSize{2048, 512}));
    EXPECT_EQ(FitIntoTexture({1000, 4000}, 2048), (PixelSize{512, 2048}));
}

TEST(PictureGeometry, Convergence)
{
    // The result has the opposite sign of the setting and the same size both ways; 0 must stay
    // exactly 0.
    EXPECT_NEAR(GetConvergence(0.5f), -0.0024, 1e-7);
    EXPECT_NEAR(GetConvergence(-0.5f), 0.0024, 1e-7);
    EXPECT_EQ(GetConvergence(0), 0);
}
