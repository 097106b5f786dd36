// A drawing is where the pointer was, however one looks at it.
#include "tests/common/tools/ToolSession.h"

#include "common/annotations/ArrowDisplayEntry.h"
#include "common/annotations/DisplayStore.h"
#include "common/tools/ArrowMovieWindowDrawHandler.h"
#include "common/tools/CircleMovieWindowDrawHandler.h"
#include "common/tools/EraseMovieWindowDrawHandler.h"

#include <cstdlib>

using Places = ToolSession;

/// Numbers in the lines agree within the last decimal that is sent.
static std::string RoundNumbers(const std::string& line)
{
    // Fields with a decimal point become whole hundredths, so "0.254;5" turns into "25;5;": 25.4 +
    // 0.5 is cut to 25, and the 5 has no point and stays as it is. A field that is not a number to
    // its end stays too.
    std::string rounded;
    for (const std::string& field : SplitStringOnAny(line, ";")) {
        char* end = nullptr;
        const double number = std::strtod(field.c_str(), &end);
        const bool isFraction = field.find('.') != std::string::npos && *end == 0;
        rounded += (isFraction ? std::to_string(static_cast<int>(number * 100 + 0.5)) : field) + ";";
    }
    return rounded;
}

TEST_F(Places, AreTheSameInEveryView)
{
    // The same three picture points are drawn with four tools in each look, and the lines sent
    // must match those of the first look, the plain one.
    const ZoomState zoomed{0.5f, 0.45f, 0.4f};
    const Look looks[] = {
        {.name = "plain"},
        {.name = "bands beside it", .window = {1900, 700}},
        {.name = "bands above and below", .window = {500, 900}},
        {.name = "flipped", .flip = true},
        {.name = "flopped", .flop = true},
        {.name = "zoomed", .zoom = zoomed},
        {.name = "zoomed and mirrored with bands",
         .window = {900, 1000},
         .flip = true,
         .flop = true,
         .zoom = zoomed},
        {.name = "wide pixels", .pixelRatio = 2},
        {.name = "two screen pixels each", .window = {3200, 1800}},
        {.name = "compared, left", .compare = Look::Left},
        {.name = "compared, left, zoomed and flipped", .flip = true, .zoom = zoomed, .compare = Look::Left},
        {.name = "compared, right", .compare = Look::Right},
        {.name = "compared, right, zoomed and flipped", .flip = true, .zoom = zoomed, .compare = Look::Right},
        {.name = "compared, over it",
         .window = {1000, 900},
         .flop = true,
         .zoom = zoomed,
         .compare = Look::Stacked},
        {.name = "360 degrees", .window = {900, 900}, .flip = true, .zoom = zoomed, .is360 = true},
    };
    std::vector<std::string> expected;
    for (const Look& look : looks) {
        SCOPED_TRACE(look.name);
        SetLook(look);
        LineMovieWindowDrawHandler pencil;
        EraseMovieWindowDrawHandler eraser;
        ArrowMovieWindowDrawHandler arrow;
        CircleMovieWindowDrawHandler circle;
        // The list type is spelled out because pointers to four different classes give the
        // compiler no common type to deduce.
        for (IMovieWindowDrawHandler* tool :
             std::initializer_list<IMovieWindowDrawHandler*>{&pencil, &eraser, &arrow, &circle})
            Draw(*tool, {{0.254f, 0.354f}, {0.554f, 0.354f}, {0.554f, 0.454f}});
        std::vector<std::string> lines;
        for (std::string line : TakeLines()) {
            // In these looks the drawing lands on item 1, so "#0;1;5;" is turned into "#0;0;5;"
            // before comparing. The id is part of the pattern so that the same digits elsewhere in
            // the line stay untouched.
            const bool isSecond = look.compare == Look::Right || look.compare == Look::Stacked;
            for (const std::string id : {"#0", "#1", "#2", "#3"}) // the item's number stands behind the id
                if (isSecond)
                    ReplaceAll(line, id + ";1;5;", id + ";0;5;");
            ReplaceAll(line, ";-99999.000;-99999.000;", ";0.000;0.000;"); // the flat view's camera
            lines.push_back(RoundNumbers(line));
        }
        // The first look is compared with itself, which proves nothing; for that one the count of
        // ten lines is the real check.
        if (expected.empty())
            expected = lines;
        EXPECT_EQ(lines.size(), 10u);
        EXPECT_EQ(lines, expected);
    }
}

TEST_F(Places, GoOnBeyondThePictureWhereTheDrawingBegan)
{
    // The arrow starts in the left half of a comparison and ends in the right one. Both ends must
    // still be measured by the picture it began on: turned back into pixels they give 700 and 900,
    // to within half a pixel.
    for (const ZoomState& zoom : {ZoomState(), ZoomState{0.5f, 0.7f, 0.5f}}) {
        SetLook({.flip = true, .zoom = zoom, .compare = Look::Left});
        ArrowMovieWindowDrawHandler arrow;
        arrow.OnMouseDown(controller, At({700, 450}));
        arrow.OnMouseUp(controller, At({900, 450})); // in the other half
        const auto entries = state.GetDisplayStore()->GetFrameEntries(0, 5);
        ASSERT_EQ(entries.size(), 1u);
        const auto* const drawn = EntryAs<ArrowDisplayEntry>(entries[0]);
        EXPECT_NEAR(FindPixel({drawn->box.x1, 0.5f}).x, 700, 0.5);
        EXPECT_NEAR(FindPixel({drawn->box.x2, 0.5f}).x, 900, 0.5);
        // The next zoom expects exactly one entry on this frame again.
        state.DeleteDisplayEntry(drawn->objectId);
    }
}
