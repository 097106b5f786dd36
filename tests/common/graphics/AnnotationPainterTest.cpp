#include "common/graphics/AnnotationPainter.h"

#include "common/annotations/ArrowDisplayEntry.h"
#include "common/annotations/CircleDisplayEntry.h"
#include "common/annotations/DisplayStore.h"
#include "common/annotations/EraseDisplayEntry.h"
#include "common/annotations/TextDisplayEntry.h"
#include "common/graphics/AnnotationDrawContext.h"
#include "common/graphics/BrushTexture.h"
#include "common/graphics/FramebufferTargets.h"
#include "common/graphics/TextLayout.h"
#include "tests/support/OffscreenGl.h"

#include <FreeImage.h>
#include <GL/gl.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

namespace
{

constexpr uint32_t white = 0xFFFFFFFF;
constexpr uint32_t red = 0xFF0000FF;
constexpr int textBoxGround = 0xd9d9d9; // of a white text box on black
constexpr int width = 640, height = 360;

/// Paints frame 10 of the item 1 on black.
class AnnotationPainterTest : public testing::Test
{
protected:
    AnnotationPainterTest()
    {
        context.pictureSize = context.viewportSize = {width, height};
        context.brush = &brush;
    }
    ~AnnotationPainterTest() override { brush.Release(); }

    template <class Kind = LineDisplayEntry> std::string Stroke(QVPoint<float> from, QVPoint<float> to,
                                                                uint32_t colour = white, int frame = 10,
                                                                float pressure = 1)
    {
        auto entry = std::make_unique<Kind>("me", from.x, from.y, colour, 8);
        entry->AddPoint({from.x, from.y, pressure}, false);
        entry->AddPoint({(from.x + to.x) / 2, (from.y + to.y) / 2, pressure}, false);
        entry->AddPoint({to.x, to.y, pressure}, false);
        return store.AddEntry(1, frame, std::move(entry)).objectId;
    }

    void Paint(GhostFrames ghosts = {}, Extents view = {})
    {
        ASSERT_TRUE(targets.CreateTargets({{width, height}}));
        ASSERT_TRUE(targets.BindTarget(0, true));
        glMatrixMode(GL_PROJECTION);
        glLoadIdentity();
        glOrtho(view.left, view.right, view.bottom, view.top, -1, 1);
        glMatrixMode(GL_MODELVIEW);
        glLoadIdentity();
        painter.DrawFrame(context, store, {1, 10}, ghosts);
        targets.UnbindTarget();
        picture = targets.ReadTarget(0);
        EXPECT_EQ(glGetError(), unsigned{GL_NO_ERROR});
        if (const char* folder = std::getenv("SAVE_PICTURES"))
            SaveBitmap(picture.get(), ImageFormat::Png,
                       std::string(folder) + "/" +
                           testing::UnitTest::GetInstance()->current_test_info()->name() +
                           std::to_string(++saved) + ".png");
    }
    /// 0xrrggbb, at a place of the view.
    int Pixel(float x, float y) const
    {
        RGBQUAD colour{};
        FreeImage_GetPixelColor(picture.get(), static_cast<unsigned>(x * width),
                                static_cast<unsigned>(y * height), &colour);
        return colour.rgbRed << 16 | colour.rgbGreen << 8 | colour.rgbBlue;
    }

    OffscreenGl gl;
    BrushTexture brush;
    FramebufferTargets targets;
    AnnotationPainter painter;
    AnnotationDrawContext context;
    DisplayStore store;
    Bitmap picture;
    int saved = 0;
};

} // namespace

TEST_F(AnnotationPainterTest, AnEraserHidesWhatWasDrawnBeforeIt)
{
    Stroke({0.1f, 0.3f}, {0.9f, 0.3f});
    store.AddEntry(
        1, 10, std::make_unique<TextDisplayEntry>("me", QVBox2<float>{0.6f, 0.9f, 0.9f, 0.6f}, white, 0, ""));
    const std::string eraser = Stroke<EraseDisplayEntry>({0.5f, 0.1f}, {0.5f, 0.9f}, 0, 10, 0); // a light pen
    Stroke({0.1f, 0.5f}, {0.9f, 0.5f}, red);
    Stroke<EraseDisplayEntry>({0.75f, 0.1f}, {0.75f, 0.9f});
    Paint();
    EXPECT_EQ(Pixel(0.2f, 0.3f), 0xffffff);
    EXPECT_EQ(Pixel(0.5f, 0.3f), 0);
    EXPECT_EQ(Pixel(0.75f, 0.3f), 0);
    EXPECT_EQ(Pixel(0.5f, 0.5f), 0xff0000); // drawn later
    EXPECT_EQ(Pixel(0.75f, 0.5f), 0);
    EXPECT_EQ(Pixel(0.75f, 0.75f), textBoxGround); // a text box stays

    store.RemoveEntry(eraser);
    Paint();
    EXPECT_EQ(Pixel(0.5f, 0.3f), 0xffffff);
    EXPECT_EQ(Pixel(0.75f, 0.3f), 0);
}

TEST_F(AnnotationPainterTest, ManyEraserStrokes)
{
    constexpr int count = 600;
    const auto place = [](int index) { return 0.05f + 0.9f * float(index) / count; };
    Stroke({0, 0.5f}, {1, 0.5f});
    for (int index = 0; index < count; ++index) {
        if (index == 300)
            Stroke({0, 0.2f}, {1, 0.2f}, red);
        if (index % 2 == 0)
            Stroke<EraseDisplayEntry>({place(index), 0.1f}, {place(index), 0.6f});
    }
    Stroke({0, 0.3f}, {1, 0.3f}, red);
    Paint();
    for (const int index : {10, 298, 302, 590})
        EXPECT_EQ(Pixel(place(index), 0.5f), 0) << index;
    EXPECT_EQ(Pixel(0.01f, 0.5f), 0xffffff);
    EXPECT_EQ(Pixel(place(200), 0.2f), 0xff0000);
    EXPECT_EQ(Pixel(place(400), 0.2f), 0);
    EXPECT_EQ(Pixel(place(400), 0.3f), 0xff0000);
}

TEST_F(AnnotationPainterTest, NeighbouringFramesAreWeaker)
{
    Stroke({0.1f, 0.2f}, {0.9f, 0.2f}, white, 8);
    Stroke({0.1f, 0.4f}, {0.9f, 0.4f}, white, 10);
    Stroke({0.1f, 0.6f}, {0.9f, 0.6f}, white, 11);
    Stroke({0.1f, 0.8f}, {0.9f, 0.8f}, white, 13);
    store.AddEntry(1, 9,
                   std::make_unique<TextDisplayEntry>("me", QVBox2<float>{0, 0.1f, 0.3f, 0}, white, 0, ""));
    Stroke<EraseDisplayEntry>({0.5f, 0.1f}, {0.5f, 0.9f});
    Paint({10, 2});
    EXPECT_NEAR(Pixel(0.3f, 0.2f) & 255, 255 * (1 - 2. / 11), 12);
    EXPECT_EQ(Pixel(0.3f, 0.4f), 0xffffff);
    EXPECT_NEAR(Pixel(0.3f, 0.6f) & 255, 255 * 2 / 3., 12);
    EXPECT_EQ(Pixel(0.3f, 0.8f), 0);
    EXPECT_EQ(Pixel(0.1f, 0.05f), 0); // no text boxes
    EXPECT_EQ(Pixel(0.5f, 0.4f), 0);
    EXPECT_GT(Pixel(0.5f, 0.2f), 0); // the eraser belongs to its frame
    Paint();
    EXPECT_EQ(Pixel(0.3f, 0.2f), 0);
    EXPECT_EQ(Pixel(0.3f, 0.4f), 0xffffff);
}

TEST_F(AnnotationPainterTest, WhatWasErasedDoesNotComeBackOnTheNeighbouringFrames)
{
    for (const auto& [frame, height] : {std::pair(9, 0.2f), {11, 0.6f}}) {
        Stroke({0.1f, height}, {0.9f, height}, white, frame);
        Stroke<EraseDisplayEntry>({0.5f, 0.1f}, {0.5f, 0.9f}, 0, frame);
        Stroke({0.1f, height + 0.1f}, {0.9f, height + 0.1f}, white, frame);
    }
    Stroke({0.1f, 0.4f}, {0.9f, 0.4f});
    Paint({1, 1});
    for (const float height : {0.2f, 0.6f}) {
        EXPECT_NEAR(Pixel(0.3f, height) & 255, 255 / 2., 12);
        EXPECT_EQ(Pixel(0.5f, height), 0);
        EXPECT_NEAR(Pixel(0.5f, height + 0.1f) & 255, 255 / 2., 12); // drawn later
    }
    EXPECT_EQ(Pixel(0.5f, 0.4f), 0xffffff); // the erasers belong to their frames
}

TEST_F(AnnotationPainterTest, PressureAndColourMakeTheOpacity)
{
    Stroke({0.1f, 0.2f}, {0.9f, 0.2f}, white, 10, 0.5f);
    Stroke({0.1f, 0.4f}, {0.9f, 0.4f}, 0x80FFFFFF, 10, 1);
    Stroke({0.1f, 0.6f}, {0.9f, 0.6f}, 0x80FFFFFF, 10, 0.5f);
    Stroke({0.1f, 0.8f}, {0.9f, 0.8f}, white, 10, 0);
    Paint();
    EXPECT_NEAR(Pixel(0.5f, 0.2f) & 255, 128, 15);
    EXPECT_NEAR(Pixel(0.5f, 0.4f) & 255, 128, 15);
    EXPECT_NEAR(Pixel(0.5f, 0.6f) & 255, 64, 10);
    EXPECT_EQ(Pixel(0.5f, 0.8f), 0);
}

TEST_F(AnnotationPainterTest, ATapOfThePenIsADot)
{
    const auto tap = [&](QVPoint<float> place, float pressure) {
        auto stroke = std::make_unique<LineDisplayEntry>("me", place.x, place.y, white, 8);
        stroke->AddPoint({place.x, place.y, pressure}, false);
        return store.AddEntry(1, 10, std::move(stroke)).objectId;
    };
    const std::string grown = tap({0.2f, 0.5f}, 1);
    tap({0.8f, 0.5f}, 0.5f);
    Paint();
    EXPECT_EQ(Pixel(0.2f, 0.5f), 0xffffff);
    EXPECT_EQ(Pixel(0.25f, 0.5f), 0);
    EXPECT_NEAR(Pixel(0.8f, 0.5f) & 255, 128, 2);
    store.AddLinePoint(grown, {0.4f, 0.5f}, false);
    Paint();
    EXPECT_EQ(Pixel(0.3f, 0.5f), 0xffffff);
}

/// The pointer jumps when the program is busy while somebody draws.
TEST_F(AnnotationPainterTest, AQuickStrokeHasNoGap)
{
    auto stroke = std::make_unique<LineDisplayEntry>("me", 0.02f, 0.5f, white, 1);
    stroke->AddPoint({0.98f, 0.5f, 1}, false);
    store.AddEntry(1, 10, std::move(stroke));
    Paint();
    for (const float x : {0.1f, 0.5f, 0.9f})
        EXPECT_NE(Pixel(x, 0.5f), 0) << x;
}

TEST_F(AnnotationPainterTest, AGrowingStrokeLooksLikeAFinishedOne)
{
    const std::string id = Stroke({0.1f, 0.1f}, {0.3f, 0.5f}, 0x80FFFFFF);
    const std::vector<StrokePoint> more = {{0.35f, 0.55f, 0.7f}, {0.351f, 0.551f, 0.8f}, {0.6f, 0.2f, 1}};
    for (const StrokePoint& point : more) {
        Paint();
        store.AddLinePoint(id, point, false);
    }
    Paint();
    EXPECT_GT(Pixel(0.6f, 0.2f) & 255, 40); // the newest point is there
    const Bitmap grown = std::move(picture);
    DisplayStore copy;
    copy.CopyFrom(store); // without what the painter has kept
    store = std::move(copy);
    Paint();
    const size_t bytes = size_t{FreeImage_GetPitch(grown.get())} * height;
    EXPECT_TRUE(std::equal(FreeImage_GetBits(grown.get()), FreeImage_GetBits(grown.get()) + bytes,
                           FreeImage_GetBits(picture.get())));
}

TEST_F(AnnotationPainterTest, MirroredItemsHaveMirroredDrawings)
{
    Stroke({0.1f, 0.1f}, {0.4f, 0.3f});
    store.AddEntry(1, 10,
                   std::make_unique<CircleDisplayEntry>("me", QVBox2<float>{0.2f, 0.7f, 0.3f, 0.9f}, red));
    store.AddEntry(
        1, 10, std::make_unique<ArrowDisplayEntry>("me", QVBox2<float>{0.5f, 0.2f, 0.9f, 0.4f}, white, 0));
    Paint();
    const Bitmap straight = std::move(picture);
    for (const auto& [flip, flop] : {std::pair(true, false), {false, true}, {true, true}}) {
        context.flip = flip;
        context.flop = flop;
        Paint();
        if (flip)
            FreeImage_FlipHorizontal(picture.get());
        if (flop)
            FreeImage_FlipVertical(picture.get());
        int different = 0;
        for (unsigned y = 0; y < height; ++y) {
            const unsigned char* const one = FreeImage_GetScanLine(straight.get(), int(y));
            const unsigned char* const other = FreeImage_GetScanLine(picture.get(), int(y));
            for (int byte = 0; byte < 3 * width; ++byte)
                different += std::abs(one[byte] - other[byte]) > 60;
        }
        EXPECT_LT(different, 100) << flip << flop;
    }
}

/// A marked place of each kind, in views of several sizes and zooms.
TEST_F(AnnotationPainterTest, TheCameraDecidesWhatIsSeen)
{
    Stroke({0.1f, 0.5f}, {0.9f, 0.5f});
    auto entry = std::make_unique<CircleDisplayEntry>("me", QVBox2<float>{0.5f, 0.5f, 0.75f, 0.9f}, red);
    entry->camera = {0.5f, 0.2f, 90};
    store.AddEntry(1, 10, std::move(entry));
    Paint();
    EXPECT_EQ(Pixel(0.5f, 0.5f), 0xffffff);
    EXPECT_EQ(Pixel(0.5f, 0.89f), 0);
    context.camera = {0.5f, 0.2f, 90};
    Paint();
    EXPECT_EQ(Pixel(0.3f, 0.5f), 0);
    EXPECT_EQ(Pixel(0.5f, 0.89f), 0xff0000);
}

TEST_F(AnnotationPainterTest, NotesShowTheirTextCaretAndSelection)
{
    auto entry =
        std::make_unique<TextDisplayEntry>("me", QVBox2<float>{0.1f, 0.9f, 0.5f, 0.4f}, white, 0xFFFF0000,
                                           "Grüße aus Köln – Ελλάδα,\nМосква und noch etwas mehr");
    const std::string id = store.AddEntry(1, 10, std::move(entry)).objectId;
    const auto countBlue = [&] {
        int count = 0;
        for (float x = 0.1f; x < 0.5f; x += 1.f / width)
            for (float y = 0.4f; y < 0.9f; y += 1.f / height)
                count += Pixel(x, y) == 0x0000ff;
        return count;
    };
    Paint();
    const int letters = countBlue();
    EXPECT_GT(letters, 50);
    auto* const textBox = store.Edit<TextDisplayEntry>(id);
    textBox->editing = true;
    textBox->MoveCaret(0, false);
    Paint();
    EXPECT_NEAR(countBlue(), letters + 16, 2);
    const auto getIcon = [&] { return Pixel(0.1f + 8.f / width, 0.9f - 12.f / height); };
    EXPECT_NE(getIcon(), textBoxGround);
    context.onScreen = false;
    Paint();
    EXPECT_EQ(countBlue(), letters) << "a saved picture has no caret";
    EXPECT_EQ(getIcon(), textBoxGround) << "nor a button";
    context.onScreen = true;
    textBox->SelectAll();
    Paint();
    EXPECT_NEAR(Pixel(0.1f + 5.f / width, 0.9f - 25.f / height) >> 16, 0xd9 * 3 / 4, 2);
    Paint({}, {0.1f, 0.5f, 0.5f, 0.9f}); // zoomed
    context.flip = true;
    Paint();
    EXPECT_EQ(Pixel(0.3f, 0.5f), 0);
    EXPECT_EQ(Pixel(0.7f, 0.45f), textBoxGround);
}

TEST_F(AnnotationPainterTest, ANoteGrowsWithItsTextAndWithTheScaleOfTheScreen)
{
    store.AddEntry(1, 10,
                   std::make_unique<TextDisplayEntry>("me", QVBox2<float>{0.1f, 0.9f, 0.11f, 0.89f}, white,
                                                      0xFFFF0000, "Fix the edge"));
    for (const int scale : {1, 2}) {
        context.textBoxScale = scale;
        Paint();
        const auto pixelAt = [&](int x, int y) {
            return Pixel(0.1f + float(x * scale) / width, 0.9f - float(y * scale) / height);
        };
        int inLastLine = 0;
        for (int x = 0; x < 48; ++x)
            for (int y = 62; y < 78; ++y)
                inLastLine += pixelAt(x, y) == 0x0000ff;
        EXPECT_GT(inLastLine, 5) << scale;
        EXPECT_EQ(pixelAt(24, 84), textBoxGround);
        EXPECT_EQ(pixelAt(24, 92), 0);
    }
}

TEST_F(AnnotationPainterTest, AWhiteCircleLeavesNoFringeOnWhite)
{
    store.AddEntry(1, 10,
                   std::make_unique<TextDisplayEntry>("me", QVBox2<float>{-1, 2, 2, -1}, white, white, ""));
    store.AddEntry(
        1, 10, std::make_unique<CircleDisplayEntry>("me", QVBox2<float>{0.5f, 0.5f, 0.57f, 0.61f}, white));
    Paint();
    int darkest = 255;
    for (float x = 0.4f; x < 0.6f; x += 1.f / width)
        for (float y = 0.35f; y < 0.65f; y += 1.f / height)
            darkest = std::min(darkest, Pixel(x, y) & 255);
    EXPECT_GE(darkest, (textBoxGround & 255) - 1);
}

TEST(TextLayout, BreaksLinesWhereTheyFit)
{
    const auto width = [](std::u32string_view text) {
        int sum = 0;
        for (const char32_t character : text)
            sum += TextLayout::GetFont().GetAdvance(character);
        return sum;
    };
    struct Case {
        std::u32string text;
        int width;
        std::vector<std::u32string> lines;
    };
    const Case cases[] = {
        {U"", 100, {U""}},
        {U"ab cd", width(U"ab c"), {U"ab", U"cd"}},
        {U"ab   cd", width(U"ab  "), {U"ab  ", U"cd"}},
        {U"abcdef", width(U"abc"), {U"abc", U"def"}},
        {U"\nab", 100, {U"", U"ab"}},
        {U"ab\n", 100, {U"ab", U""}},
        {U"ab", 0, {U"a", U"b"}}, // never without a character, or it would not end
        {U"é – ж", 1000, {U"é – ж"}},
        {U"אב גד", width(U"אב ג"), {U"אב", U"גד"}},
        {U"ab אב 12 (גד) cd", 1000, {U"ab אב 12 (גד) cd"}}, // each place has a caret of its own
        {U"אב ab 12 גד", 1000, {U"אב ab 12 גד"}},
    };
    for (const Case& row : cases) {
        const TextLayout layout(row.text, row.width);
        std::vector<std::u32string> lines;
        for (const FreeType::TextLine& line : layout.GetLines())
            lines.push_back(row.text.substr(line.begin, line.end - line.begin));
        EXPECT_EQ(lines, row.lines);
        for (size_t index = 0; index <= row.text.size(); ++index) { // click where the caret stands
            const TextLayout::Position position = layout.PositionOf(index);
            const FreeType::TextLine& line = layout.GetLines()[position.line];
            EXPECT_EQ(layout.IndexAt(position.x, position.line), std::min(index, line.end));
        }
    }
}

/// On its way to the others the box is rounded. In a zoomed picture the mouse moves by halves of a pixel.
TEST(TextLayout, BreaksLinesAlikeForEverybody)
{
    const QVPoint<float> picture{1000, 500};
    const std::string text = "please make the sky a little darker behind the balloon and the trees";
    for (float width = 100; width < 400; width += 0.5f) {
        const auto countLines = [&](float error) {
            const QVBox2<float> box{0.25f, 1, 0.25f + (width + error) / picture.x, 0.5f};
            return TextLayout(TextDisplayEntry("me", box, 1, 2, text), picture).GetLines().size();
        };
        EXPECT_EQ(countLines(-0.01f), countLines(0.01f)) << width;
    }
}

TEST(TextLayout, TabsInPastedTextAreBlanks)
{
    for (const char32_t character : {U'\t', U'\r'}) {
        EXPECT_TRUE(TextLayout::GetFont().GetGlyph(character).coverage.empty());
        EXPECT_EQ(TextLayout::GetFont().GetAdvance(character), TextLayout::GetFont().GetAdvance(U' '));
    }
}

TEST(TextLayout, LettersThatTheFontLacksComeFromThisMachine)
{
    for (FreeType::Font* const font : {&TextLayout::GetFont(), &TextLayout::GetDenseFont()}) {
        const FreeType::Glyph& missing = font->GetGlyph(U'\U0010FFFD'); // no font has it
        const FreeType::Glyph& an = font->GetGlyph(U'ა');
        const FreeType::Glyph& ban = font->GetGlyph(U'ბ');
        EXPECT_FALSE(an.coverage.empty());
        EXPECT_GT(an.rows, font->GetGlyph(U'a').rows / 2);
        EXPECT_LT(an.rows, font->GetGlyph(U'a').rows * 2);
        EXPECT_NE(an.coverage, ban.coverage);
        EXPECT_NE(an.coverage, missing.coverage);
        EXPECT_FALSE(missing.coverage.empty());
    }
}

TEST(TextLayout, HebrewBeginsOnTheRight)
{
    const TextLayout layout(U"שלום", 1000);
    EXPECT_EQ(layout.GetCells(0).front().character.character, U'ם');
    EXPECT_EQ(layout.PositionOf(0).x, layout.GetCells(0).back().right);
    EXPECT_EQ(layout.PositionOf(4).x, 0);
    EXPECT_EQ(layout.IndexAt(1, 0), 4u);
}

TEST(TextLayout, KeysGoFromLineToLine)
{
    const QVPoint<float> picture{1000, 500};
    TextDisplayEntry textBox("me", {0.1f, 0.9f, 0.5f, 0.1f}, white, 0, "first\nsecond line\nx");
    textBox.MoveCaret(11, false); // behind "secon"
    MoveUp(textBox, picture, false);
    EXPECT_EQ(textBox.caret, 5u);
    MoveUp(textBox, picture, false);
    EXPECT_EQ(textBox.caret, 0u);
    MoveEnd(textBox, picture, true);
    EXPECT_EQ(textBox.GetSelectedText(), "first");
    MoveDown(textBox, picture, false);
    MoveHome(textBox, picture, false);
    EXPECT_EQ(textBox.caret, 6u);
    MoveEnd(textBox, picture, false);
    EXPECT_EQ(textBox.caret, 17u);
    MoveDown(textBox, picture, true);
    EXPECT_EQ(textBox.GetSelectedText(), "\nx");
    MoveDown(textBox, picture, false);
    EXPECT_EQ(textBox.caret, 19u);

    const TextLayout layout(textBox, picture);
    EXPECT_EQ(layout.IndexAt(textBox, {0.1f, 0.9f - 50 / 500.f}, picture), 6u);
    EXPECT_EQ(layout.IndexAt(textBox, {0.45f, 0.9f - 30 / 500.f}, picture), 5u);
    EXPECT_EQ(layout.IndexAt(textBox, {0.45f, 0.95f}, picture), 0u);
}
