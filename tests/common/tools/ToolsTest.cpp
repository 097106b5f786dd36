#include "tests/common/tools/ToolSession.h"

#include "common/annotations/ArrowDisplayEntry.h"
#include "common/annotations/CircleDisplayEntry.h"
#include "common/annotations/EraseDisplayEntry.h"
#include "common/annotations/TextDisplayEntry.h"
#include "common/foundations/Timing.h"
#include "common/graphics/TextLayout.h"
#include "common/session/MovieAnnotations.h"
#include "common/tools/ArrowMovieWindowDrawHandler.h"
#include "common/tools/CircleMovieWindowDrawHandler.h"
#include "common/tools/EraseMovieWindowDrawHandler.h"
#include "common/tools/ITextKeys.h"
#include "common/tools/MaskMovieWindowDrawHandler.h"
#include "common/tools/PointedPicture.h"
#include "common/tools/TextMovieWindowDrawHandler.h"
#include "common/tools/ZoomMovieWindowDrawHandler.h"
#include "tests/support/StoredItem.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;

namespace
{

class Tools : public ToolSession, public ITextKeys
{
protected:
    void StartTyping(const std::string& textBoxId) override
    {
        StopTyping();
        typing = textBoxId;
        state.GetDisplayStore()->Edit<TextDisplayEntry>(textBoxId)->editing = true;
    }
    bool StopTyping() override
    {
        auto* const textBox = state.GetDisplayStore()->Edit<TextDisplayEntry>(typing);
        if (textBox)
            textBox->editing = false;
        typing.clear();
        return textBox;
    }
    void NoteRefusedTextBox() override {}
    template <class Kind> const Kind* Find(size_t number = 0)
    {
        for (const IDisplayEntry* entry : state.GetDisplayStore()->GetFrameEntries(0, 5))
            if (const Kind* found = EntryAs<Kind>(entry); found && number-- == 0)
                return found;
        return nullptr;
    }
    /// A text box of 300 × 200 pixels with its upper left corner there.
    const TextDisplayEntry* AddTextBox(QVPoint<float> pixel)
    {
        text.OnMouseDown(controller, At(pixel));
        text.OnMouseDrag(controller, At({pixel.x + 300, pixel.y + 200}));
        text.OnMouseUp(controller, At({pixel.x + 300, pixel.y + 200}));
        const std::string id = typing;
        StopTyping();
        TakeLines();
        return EntryAs<TextDisplayEntry>(state.FindDisplayEntry(id));
    }

    LineMovieWindowDrawHandler pencil;
    ArrowMovieWindowDrawHandler arrow;
    TextMovieWindowDrawHandler text{*this};
    std::string typing;
};

} // namespace

TEST_F(Tools, PencilSendsEachPlaceOnce)
{
    pencil.OnMouseDown(controller, On({0.1f, 0.1f}, 0, 0.25f));
    EXPECT_THAT(TakeLines(), IsEmpty());
    EXPECT_EQ(Find<LineDisplayEntry>(), nullptr);
    for (const float x : {0.2f, 0.3f, 0.3005f, 0.2f}) // it goes back over itself
        pencil.OnMouseDrag(controller, On({x, 0.1f}, 0, 0.25f));
    pencil.OnMouseUp(controller, On({0.15f, 0.1f}));
    EXPECT_THAT(
        TakeLines(),
        ElementsAre(StartsWith("LINE_START_V26;#0;0;5;0.100000;0.100000;4294967295;2.000;"),
                    "LINE_MOVE_V10;#0;0.100000;0.100000;0.25", "LINE_MOVE_V10;#0;0.200000;0.100000;0.25",
                    "LINE_MOVE_V10;#0;0.300000;0.100000;0.25", "LINE_MOVE_V10;#0;0.200000;0.100000;0.25"));
    EXPECT_EQ(Find<LineDisplayEntry>()->GetPoints().front().pressure, 0.25f);

    controller.GetOperations().Undo(0, 5);
    EXPECT_EQ(Find<LineDisplayEntry>(), nullptr);
    controller.GetOperations().Redo(0, 5);
    EXPECT_EQ(Find<LineDisplayEntry>()->GetPoints().size(), 5u);
}

TEST_F(Tools, AStrokeGoesOnWhenTheFrameIsClearedOrLeft)
{
    pencil.OnMouseDown(controller, On({0.1f, 0.1f}));
    pencil.OnMouseDrag(controller, On({0.1f, 0.1f}));
    for (const std::string& line : std::exchange(session.communication.lines, {}))
        session.communication.Say("me", line);
    session.communication.Say("ben", "ERASE_ALL_DRAWINGS_ON_FRAME;0;5");
    pencil.OnMouseDrag(controller, On({0.5f, 0.5f}));
    session.view.frame = 6;            // somebody steps on
    state.phase = SessionPhase::Local; // and the connection ends
    pencil.OnMouseDrag(controller, On({0.6f, 0.5f}));
    pencil.OnMouseUp(controller, On({0.6f, 0.5f}));
    ASSERT_TRUE(Find<LineDisplayEntry>());
    EXPECT_EQ(Find<LineDisplayEntry>()->GetPoints().size(), 3u);
    EXPECT_FALSE(state.GetDisplayStore()->HasEntriesAt(0, 6));
}

TEST_F(Tools, AStrokeStaysWholeWhenTheOneBeforeItReturnsToARemovedItem)
{
    pencil.OnMouseDown(controller, On({0.1f, 0.1f}));
    pencil.OnMouseDrag(controller, On({0.2f, 0.1f}));
    session.communication.Say("me", "LINE_START_V10;before;99;5;0.1;0.1;255;2");
    pencil.OnMouseDrag(controller, On({0.3f, 0.1f}));
    EXPECT_EQ(Find<LineDisplayEntry>(1), nullptr);
}

/// The picture then stands elsewhere, or has gone.
TEST_F(Tools, AStrokeStaysStraightWhenAComparisonBeginsOrEnds)
{
    const struct {
        Look before;
        MovieIndex drawnOn;
        Look after;
        MovieIndex shownThen;
    } cases[] = {
        {{.compare = Look::Left}, 0, {}, 1}, {{.compare = Look::Right}, 1, {.zoom = {0.5f}}, 0},
        {{}, 0, {.compare = Look::Left}, 1}, {{}, 0, {.compare = Look::Left}, 0},
        {{.compare = Look::Left}, 0, {}, 0}, {{.compare = Look::Right}, 1, {.compare = Look::Stacked}, 0}};
    for (const auto& [before, drawnOn, after, shownThen] : cases) {
        state.currentMovieIndex = 0;
        SetLook(before);
        const QVPoint<float> begin = FindPixel({0.5f, 0.5f});
        pencil.OnMouseDown(controller, At(begin));
        pencil.OnMouseDrag(controller, At({begin.x + 20, begin.y}));
        state.currentMovieIndex = shownThen;
        SetLook(after);
        pencil.OnMouseDrag(controller, At({begin.x + 40, begin.y}));
        pencil.OnMouseUp(controller, At({begin.x + 40, begin.y}));
        const auto drawings = state.GetDisplayStore()->GetFrameEntries(drawnOn, 5);
        ASSERT_EQ(drawings.size(), 1u);
        const auto& points = EntryAs<LineDisplayEntry>(drawings.front())->GetPoints();
        ASSERT_EQ(points.size(), 4u);
        EXPECT_NEAR(points[3].x - points[2].x, points[2].x - points[1].x, 1e-4);
        controller.GetOperations().ClearFrame(drawnOn, 5);
    }
}

/// The others add its points to the stroke that this user has sent last.
TEST_F(Tools, AStrokeBeginsAnewWhenASessionFileHasBroughtOthers)
{
    EraseMovieWindowDrawHandler eraser;
    for (IMovieWindowDrawHandler* const tool :
         std::initializer_list<IMovieWindowDrawHandler*>{&pencil, &eraser}) {
        const std::string keyword = tool == &pencil ? "LINE" : "ERASER";
        tool->OnMouseDown(controller, On({0.1f, 0.1f}));
        tool->OnMouseDrag(controller, On({0.2f, 0.1f}));
        const std::string begun = state.GetDisplayStore()->GetFrameEntries(0, 5).back()->objectId;
        MovieAnnotations saved;
        saved.drawings[7].push_back(std::make_unique<LineDisplayEntry>("me", 0.9f, 0.9f, 255, 2.f));
        saved.drawings[7].push_back(std::make_unique<EraseDisplayEntry>("me", 0.9f, 0.9f, 255, 2.f));
        controller.GetOperations().ApplyNewMovies(1, saved);
        TakeLines();
        for (const float x : {0.3f, 0.4f})
            tool->OnMouseDrag(controller, On({x, 0.1f}));
        tool->OnMouseUp(controller, On({0.4f, 0.1f}));
        EXPECT_THAT(TakeLines(), ElementsAre(StartsWith(keyword + "_START_V26;#0;0;5;0.200000;0.100000"),
                                             StartsWith(keyword + "_MOVE"), StartsWith(keyword + "_MOVE"),
                                             StartsWith(keyword + "_MOVE")));
        EXPECT_EQ(EntryAs<LineDisplayEntry>(state.FindDisplayEntry(begun))->GetPoints().back().x, 0.2f);
    }
}

TEST_F(Tools, ArrowAndCircleAreSentWhenTheyAreComplete)
{
    CircleMovieWindowDrawHandler circle;
    for (IMovieWindowDrawHandler* tool : std::initializer_list<IMovieWindowDrawHandler*>{&arrow, &circle}) {
        tool->OnMouseDown(controller, On({0.2f, 0.5f}));
        tool->OnMouseDrag(controller, On({0.3f, 0.5f}));
        EXPECT_THAT(TakeLines(), IsEmpty());
        tool->OnMouseUp(controller, On({0.6f, 0.5f}, ToolModifier_Shift));
        tool->OnMouseDrag(controller, On({0.9f, 0.9f})); // no press: the old drawing stays
        tool->OnMouseUp(controller, On({0.9f, 0.9f}));
        EXPECT_THAT(TakeLines(), ElementsAre(HasSubstr("V26;#0;0;5;4294967295;")));
    }
    EXPECT_EQ(Find<ArrowDisplayEntry>()->flags, ArrowDisplayEntry::MirroredSide);
    EXPECT_NEAR(Find<ArrowDisplayEntry>()->box.x2, 0.6, 0.001);
    EXPECT_NEAR(Find<CircleDisplayEntry>()->box.x2, 0.6, 0.001);

    arrow.OnMouseDown(controller, On({0.2f, 0.5f}));
    session.communication.Say("ben", "ERASE_ALL_DRAWINGS_ON_FRAME;0;5");
    arrow.OnMouseUp(controller, On({0.9f, 0.5f}));
    EXPECT_EQ(TakeLines().size(), 1u) << "for the room it comes after the clearing";
}

TEST_F(Tools, AClickLeavesNothing)
{
    CircleMovieWindowDrawHandler circle;
    for (IMovieWindowDrawHandler* tool :
         std::initializer_list<IMovieWindowDrawHandler*>{&pencil, &arrow, &circle}) {
        tool->OnMouseDown(controller, At({500, 300}));
        if (tool != &pencil)
            tool->OnMouseDrag(controller, At({501, 301}));
        tool->OnMouseUp(controller, At({501, 301}));
        EXPECT_FALSE(state.HasChangedFrames(0));
    }
    circle.OnMouseDown(controller, At({500, 300}));
    circle.OnMouseDrag(controller, At({600, 400}));
    circle.OnMouseUp(controller, At({500, 300})); // thought better of it
    EXPECT_FALSE(state.GetDisplayStore()->HasEntriesAt(0, 5));
    EXPECT_FALSE(state.CanUndo({0, 5}));
    EXPECT_THAT(TakeLines(), IsEmpty());
}

TEST_F(Tools, NothingIsDrawnWithoutAPicture)
{
    state.currentMovieIndex = MovieIndex_Invalid;
    for (IMovieWindowDrawHandler* tool :
         std::initializer_list<IMovieWindowDrawHandler*>{&pencil, &arrow, &text})
        Draw(*tool, {{0.1f, 0.1f}, {0.5f, 0.5f}});
    EXPECT_THAT(TakeLines(), IsEmpty());
}

// -- Text boxes ---------------------------------------------------------------------------------------------

TEST_F(Tools, NotesAreMadeMovedSizedAndDeleted)
{
    for (const bool mirrored : {false, true}) {
        SetLook({.flip = mirrored, .flop = mirrored, .zoom = {0.5f, 0.5f, 0.5f}});
        const auto getCorner = [&](const TextDisplayEntry& textBox) { // the left upper one on the screen
            return FindPixel(
                {mirrored ? textBox.box.x2 : textBox.box.x1, mirrored ? textBox.box.y2 : textBox.box.y1});
        };
        text.OnMouseDown(controller, At({600, 300}));
        text.OnMouseDrag(controller, At({900, 600}));
        text.OnMouseUp(controller, At({900, 600}));
        EXPECT_THAT(TakeLines(), ElementsAre(StartsWith("TEXT_V26;#0;0;5;4294967295;0;"),
                                             StartsWith("TEXT_UPDATE_POSITION;#0;"),
                                             StartsWith("TEXT_UPDATE_POSITION;#0;")));
        const auto* const textBox = Find<TextDisplayEntry>();
        EXPECT_EQ(typing, textBox->objectId);
        EXPECT_NEAR(getCorner(*textBox).x, 600, 1);
        EXPECT_NEAR(getCorner(*textBox).y, 300, 1);

        text.OnMouseDown(controller, At({800, 310})); // its title
        text.OnMouseDrag(controller, At({700, 360}));
        text.OnMouseUp(controller, At({700, 360}));
        EXPECT_THAT(TakeLines(), ElementsAre("MOVE_TO_TOP;#0", StartsWith("TEXT_UPDATE_POSITION;#0;"),
                                             StartsWith("TEXT_UPDATE_POSITION;#0;")));
        EXPECT_NEAR(getCorner(*textBox).x, 500, 1);
        EXPECT_NEAR(getCorner(*textBox).y, 350, 1);

        text.OnMouseDown(controller, At({795, 645})); // its corner
        text.OnMouseDrag(controller, At({900, 700}));
        text.OnMouseUp(controller, At({900, 700}));
        EXPECT_NEAR(getCorner(*textBox).x, 500, 1);
        EXPECT_NEAR(std::abs(textBox->box.x2 - textBox->box.x1), 400 / 1600. / 2, 0.001);
        TakeLines();

        const QVPoint<float> icon{500 + 24, 350 + 24};
        text.OnMouseDown(controller, At(icon));
        text.OnMouseDrag(controller, At({700, 450})); // thought better of it
        text.OnMouseUp(controller, At({700, 450}));
        ASSERT_TRUE(Find<TextDisplayEntry>());
        TakeLines();
        text.OnMouseDown(controller, At(icon));
        text.OnMouseUp(controller, At(icon));
        EXPECT_THAT(TakeLines(), ElementsAre("MOVE_TO_TOP;#0", "REMOVE_ANNOTATION;#0"));
        EXPECT_FALSE(Find<TextDisplayEntry>());
    }
}

TEST_F(Tools, ANoteIsHitAsFarDownAsItsTextReaches)
{
    for (const int scale : {1, 2}) {
        state.view->displayScaleY = static_cast<float>(scale);
        const QVPoint<float> corner{400.f * static_cast<float>(scale), 300};
        text.OnMouseDown(controller, At(corner));
        text.OnMouseUp(controller, At(corner));
        const std::string id = typing;
        const auto partAt = [&](float x, float y) {
            const auto factor = static_cast<float>(scale);
            return FindTextBoxUnderPointer(controller,
                                           At({corner.x + x * factor, corner.y + y * factor}).view)
                .part;
        };
        EXPECT_EQ(partAt(195, 44), TextBoxPart::ResizeCorner) << scale;
        EXPECT_EQ(partAt(10, 80), TextBoxPart::None);
        state.GetDisplayStore()->Edit<TextDisplayEntry>(id)->SetText("a\nb\nc");
        EXPECT_EQ(partAt(10, 80), TextBoxPart::Inside);
        EXPECT_EQ(partAt(195, 84), TextBoxPart::ResizeCorner);
        EXPECT_EQ(partAt(10, 92), TextBoxPart::None);
        StopTyping();
    }
}

TEST_F(Tools, ANoteAtTheLowerEdgeGrowsUpwardsAndIsTakenWhereItIsSeen)
{
    const std::string id = AddTextBox({400, 840})->objectId;
    const auto getNote = [&] { return *state.GetDisplayStore()->Edit<TextDisplayEntry>(id); };
    state.GetDisplayStore()->Edit<TextDisplayEntry>(id)->SetText("a\nb\nc\nd\ne"); // 128 pixels high
    text.OnMouseDown(controller, At({404, 900 - 128 + 48}));
    text.OnMouseUp(controller, At({404, 900 - 128 + 48}));
    EXPECT_EQ(getNote().caret, 2u);

    const std::string other = AddTextBox({800, 840})->objectId;
    state.GetDisplayStore()->Edit<TextDisplayEntry>(other)->SetText("a\nb\nc\nd\ne");
    text.OnMouseDown(controller, At({812, 900 - 128 + 12})); // its icon
    text.OnMouseUp(controller, At({812, 900 - 128 + 12}));
    EXPECT_FALSE(state.FindDisplayEntry(other));

    Draw(text, {{440 / 1600.f, 120 / 900.f}, {440 / 1600.f, 130 / 900.f}}); // by its title bar
    EXPECT_NEAR(getNote().box.y1 * 900, 138, 1);
}

TEST_F(Tools, AStrokeFromBesideThePictureBeginsWhereItComesIn)
{
    SetLook({.window = {1600, 1200}}); // black above and below
    pencil.OnMouseDown(controller, At({500, 50}));
    pencil.OnMouseDrag(controller, At({500, 100}));
    state.currentMovieIndex = 1; // a colleague has chosen it, and it may not be shown yet
    pencil.OnMouseDrag(controller, At({500, 200}));
    state.currentMovieIndex = 0;
    EXPECT_THAT(TakeLines(), IsEmpty());
    for (const float y : {200.f, 300.f})
        pencil.OnMouseDrag(controller, At({500, y}));
    pencil.OnMouseUp(controller, At({500, 300}));
    EXPECT_THAT(TakeLines(), testing::Not(IsEmpty()));
}

TEST_F(Tools, APressBesideThePictureOrTheNoteOnlyEndsTyping)
{
    SetLook({.window = {1600, 1200}}); // black above and below
    const auto drag = [this](IMovieWindowDrawHandler& tool, QVPoint<float> from) {
        tool.OnMouseDown(controller, At(from));
        tool.OnMouseDrag(controller, At({700, 500}));
        tool.OnMouseUp(controller, At({700, 500}));
        return TakeLines();
    };
    EXPECT_THAT(drag(arrow, {500, 50}), IsEmpty());
    for (const QVPoint<float> place : {QVPoint<float>{500, 50}, {900, 800}}) {
        EXPECT_FALSE(drag(text, {400, 300}).empty());
        EXPECT_FALSE(typing.empty());
        text.OnMouseDown(controller, At(place));
        text.OnMouseDrag(controller, At({place.x + 1, place.y + 1}));
        text.OnMouseUp(controller, At({place.x + 1, place.y + 1}));
        EXPECT_THAT(TakeLines(), IsEmpty());
        EXPECT_TRUE(typing.empty());
        state.EraseAllDrawingsOnFrame(0, 5);
    }
}

TEST_F(Tools, ADragBesideATextBeginsTheNext)
{
    for (const int count : {1, 2}) {
        text.OnMouseDown(controller, At({400, 300.f * count}));
        text.OnMouseDrag(controller, At({500, 300.f * count + 100}));
        text.OnMouseDrag(controller, At({600, 300.f * count + 200}));
        text.OnMouseUp(controller, At({600, 300.f * count + 200}));
        const auto* const box = Find<TextDisplayEntry>(count - 1);
        ASSERT_TRUE(box);
        EXPECT_EQ(typing, box->objectId);
        EXPECT_NEAR((box->box.x2 - box->box.x1) * 1600, 200, 1);
        EXPECT_NEAR((box->box.y1 - box->box.y2) * 900, 200, 1);
    }
    EXPECT_FALSE(Find<TextDisplayEntry>(2));
}

/// Around an upright panel, and above and below a comparison, there is much black. Without a text box, the
/// letters that follow would be shortcuts for everybody.
TEST_F(Tools, ADragFromBesideThePictureBeginsATextAtItsEdge)
{
    const struct {
        PixelSize window;
        QVPoint<float> from, to;
        QVBox2<float> box; // in pixels of the picture, from its lower left corner
    } cases[] = {
        {{2400, 900}, {100, 300}, {700, 400}, {0, 600, 300, 500}},
        {{2400, 900}, {100, 300}, {200, 400}, {0, 600, 49, 500}},
        {{2400, 900}, {2100, 300}, {2300, 400}, {1551, 600, 1600, 500}},
        {{1600, 1200}, {300, 20}, {700, 100}, {300, 900, 700, 851}},
        {{1600, 1200}, {300, 1100}, {700, 1180}, {300, 49, 700, 0}},
    };
    for (const auto& [window, from, to, expected] : cases) {
        SCOPED_TRACE(testing::Message() << from.x << ", " << from.y);
        SetLook({.window = window});
        text.OnMouseDown(controller, At(from));
        text.OnMouseDrag(controller, At(to));
        text.OnMouseUp(controller, At(to));
        const auto* const box = Find<TextDisplayEntry>(0);
        ASSERT_TRUE(box);
        EXPECT_EQ(typing, box->objectId);
        EXPECT_NEAR(box->box.x1 * 1600, expected.x1, 1);
        EXPECT_NEAR(box->box.y1 * 900, expected.y1, 1);
        EXPECT_NEAR(box->box.x2 * 1600, expected.x2, 1);
        EXPECT_NEAR(box->box.y2 * 900, expected.y2, 1);
        StopTyping();
        state.EraseAllDrawingsOnFrame(0, 5);
    }
}

TEST_F(Tools, ANoteStaysInReachWhereverItIsDragged)
{
    SetLook({.window = {1600, 1200}}); // black above and below
    const std::string id = AddTextBox({400, 300})->objectId;
    const auto drag = [this](QVPoint<float> from, QVPoint<float> to) {
        text.OnMouseDown(controller, At(from));
        text.OnMouseDrag(controller, At(to));
        text.OnMouseUp(controller, At(to));
    };
    const auto findPart = [this](QVPoint<float> pixel) {
        return FindTextBoxUnderPointer(controller, At(pixel).view).part;
    };
    drag({600, 305}, {600, 105});
    EXPECT_EQ(findPart({600, 151}), TextBoxPart::TitleBar);
    drag({600, 151}, {600, 305});
    EXPECT_EQ(findPart({600, 305}), TextBoxPart::TitleBar);
    text.OnMouseDown(controller, At({600, 305}));
    for (const float y : {105.f, 305.f}) // out and back without letting go
        text.OnMouseDrag(controller, At({600, y}));
    text.OnMouseUp(controller, At({600, 305}));
    EXPECT_EQ(findPart({600, 305}), TextBoxPart::TitleBar);
    drag({600, 305}, {1590, 1040}); // over the right and the lower edge
    const QVBox2<float> box = EntryAs<TextDisplayEntry>(state.FindDisplayEntry(id))->box;
    EXPECT_NEAR(box.x2, 1, 0.001);
    EXPECT_NEAR(box.y2, 0, 0.001);
    // An older version let it be dragged out.
    state.GetDisplayStore()->Edit<TextDisplayEntry>(id)->box = {0.25f, 1.05f, 0.5f, 0.9f};
    drag({600, 110}, {600, 305});
    EXPECT_EQ(findPart({600, 305}), TextBoxPart::TitleBar);

    DeleteTextBox(controller, id);
    drag({600, 305}, {900, 105}); // drawn from below
    EXPECT_EQ(findPart({750, 151}), TextBoxPart::TitleBar);

    SetLook({.compare = Look::Right});
    AddTextBox({1000, 400});
    drag({1100, 405}, {300, 405}); // over the other picture
    EXPECT_EQ(findPart({802, 405}), TextBoxPart::TitleBar);

    SetLook({.zoom = {0.5f}});
    text.OnMouseDown(controller, At({1500, 600}));
    text.OnMouseUp(controller, At({1500, 600}));
    EXPECT_NEAR(EntryAs<TextDisplayEntry>(state.FindDisplayEntry(typing))->box.x2, 0.75, 0.001);
}

TEST_F(Tools, ANoteAtTheRightEdgeIsMovedIntoThePicture)
{
    const TextDisplayEntry textBox("me", {0.99f, 0.5f, 1.02f, 0.4f}, 0, 0, "Fix the edge");
    const QVBox2<float> box = GetVisibleBox(textBox, {1600, 900});
    EXPECT_FLOAT_EQ(box.x2, 1);
    EXPECT_NEAR(box.x2 - box.x1, 0.03, 0.001);
}

/// Saved frames and compared pictures are often smaller than the window in which the text box was typed.
TEST_F(Tools, ALongNoteCanBeReadWholeInASmallPicture)
{
    TextDisplayEntry textBox("me", {0.9f, 0.2f, 0.97f, 0.1f}, 0, 0, "");
    for (int word = 0; word < 40; ++word)
        textBox.InsertText("word ");
    for (const QVPoint<float> picture : {QVPoint<float>{1920, 1080}, {640, 360}, {320, 180}}) {
        const QVBox2<float> box = GetVisibleBox(textBox, picture);
        EXPECT_TRUE(box.x1 >= 0 && box.x2 < 1.001f && box.y1 < 1.001f && box.y2 > -0.001f) << picture.x;
        const auto lines = static_cast<float>(TextLayout(textBox, picture).GetLines().size());
        EXPECT_GT((box.y1 - box.y2) * picture.y, lines * TextLayout::lineHeight);
    }
}

TEST_F(Tools, AClickPutsTheCaretAndADragSelects)
{
    const TextDisplayEntry* const textBox = AddTextBox({400, 300});
    state.GetDisplayStore()->Edit<TextDisplayEntry>(textBox->objectId)->SetText("first\nsecond line");
    text.OnMouseDown(controller, At({404, 350}));
    EXPECT_EQ(typing, textBox->objectId);
    EXPECT_EQ(textBox->caret, 6u);
    text.OnMouseDrag(controller, At({690, 350}));
    text.OnMouseUp(controller, At({690, 350}));
    EXPECT_EQ(textBox->GetSelectedText(), "second line");
}

TEST_F(Tools, AnArrowBelongsToTheNoteItBeginsOn)
{
    const TextDisplayEntry* const textBox = AddTextBox({400, 300});
    const auto draw = [&](QVPoint<float> from, QVPoint<float> to, int modifiers) {
        arrow.OnMouseDown(controller, At(from, modifiers));
        arrow.OnMouseUp(controller, At(to, modifiers));
        return TakeLines();
    };
    EXPECT_THAT(draw({500, 400}, {1000, 800}, 0), ElementsAre(StartsWith("ARROW_V26;#0;")));
    const std::string first = textBox->linkId;
    const auto* const attached = EntryAs<ArrowDisplayEntry>(state.FindDisplayEntry(first));
    ASSERT_TRUE(attached);
    EXPECT_EQ(attached->linkId, textBox->objectId);
    EXPECT_FLOAT_EQ(attached->box.y1, textBox->GetArrowPoint().y);

    text.OnMouseDown(controller, At({600, 310}));
    text.OnMouseDrag(controller, At({650, 310}));
    text.OnMouseUp(controller, At({650, 310}));
    EXPECT_THAT(TakeLines(), testing::Contains(StartsWith("ARROW_UPDATE_POSITION;")));
    EXPECT_FLOAT_EQ(attached->box.x1, textBox->GetArrowPoint().x);

    EXPECT_THAT(draw({1000, 100}, {600, 400}, ToolModifier_Alt), // a newer one, which ends there
                ElementsAre("REMOVE_ANNOTATION;#0", StartsWith("ARROW_V26;#1;")));
    EXPECT_FALSE(state.FindDisplayEntry(first));
    EXPECT_THAT(draw({500, 400}, {600, 450}, 0), ElementsAre("REMOVE_ANNOTATION;#0")); // inside the text box
    EXPECT_FALSE(Find<ArrowDisplayEntry>());
}

// -- Masks and zoom -----------------------------------------------------------------------------------------

TEST_F(Tools, MasksAreMovedAndSized)
{
    MovieMask mask;
    mask.SetEnabled(true);
    mask.SetRatio(1, 1);
    mask.SetScaleFactor(0.5f);
    mask.AlignCentre();
    for (const bool flip : {false, true}) {
        SetLook({.flip = flip});
        StoredItem(state.playList, 0).movieMask = mask;
        const auto getMask = [&] { return StoredItem(state.playList, 0).movieMask.Copy(); };
        MaskMovieWindowDrawHandler tool;
        EXPECT_EQ(tool.OnMouseMove(controller, On({0.5f, 0.5f})), ToolCursor::OpenHand);
        EXPECT_EQ(tool.OnMouseMove(controller, On({0.1f, 0.5f})), ToolCursor::Arrow);
        Draw(tool, {{0.5f, 0.5f}, {0.6f, 0.5f}});
        EXPECT_NEAR(getMask().GetCenterX(), 0.6, 0.001);
        EXPECT_THAT(TakeLines(), testing::Each(StartsWith("MOVIE_MASK_V21;0;")));
        MovieMask seen = getMask();
        seen.SetMovieSize(1920, 1080);
        const MovieMask::Opening opening = seen.GetOpening();
        Draw(tool, {{opening.left + 0.01f, opening.bottom + 0.01f},
                    {opening.left + 0.11f, opening.bottom + 0.01f}});
        EXPECT_NEAR(getMask().GetScaleFactor(), 0.4, 0.001);
        Draw(tool, {{0.6f, 0.95f}, {0.1f, 0.1f}}); // beside it
        EXPECT_NEAR(getMask().GetCenterX(), 0.6, 0.001);
    }
}

TEST_F(Tools, AMaskThatWasMovedOnAnAnamorphicPictureFillsOthersAsBefore)
{
    SetLook({.pixelRatio = 0.5f});
    StoredItem(state.playList, 0).aspectRatioModifiers->Set(1, 2, 1, 1);
    MovieMask mask;
    mask.SetEnabled(true);
    mask.SetRatio(2.4f, 1);
    mask.AlignCentre();
    StoredItem(state.playList, 0).movieMask = mask;
    MaskMovieWindowDrawHandler tool;
    Draw(tool, {{0.5f, 0.5f}, {0.55f, 0.5f}});
    mask = StoredItem(state.playList, 0).movieMask.Copy();
    EXPECT_NEAR(mask.GetCenterX(), 0.55, 0.001);
    EXPECT_EQ(mask.GetScaleFactor(), 1);
    Draw(tool, {{0.22f, 0.01f}, {0.42f, 0.01f}}); // its corner: smaller
    EXPECT_NEAR(StoredItem(state.playList, 0).movieMask.Copy().GetScaleFactor(), 0.475, 0.001);
    Draw(tool, {{0.32f, 0.16f}, {0.05f, 0.16f}}); // and as large as fits again
    EXPECT_EQ(StoredItem(state.playList, 0).movieMask.Copy().GetScaleFactor(), 1);
    mask.SetRatio(1.85f, 1); // the user chooses another one, for all items
    mask.FitToFrame();
    EXPECT_EQ(mask.GetScaleFactor(), 1);
}

TEST_F(Tools, AMaskIsTakenWhereItIsSeenOnASecondPictureOfAnotherRatio)
{
    SetLook({.compare = Look::Right});
    MovieListEntry& item = StoredItem(state.playList, 1);
    item.width = item.height = 1000;
    item.aspectRatioModifiers->Set(1, 1, 1, 2); // twice as high
    state.view->secondExtents = GetViewExtents({800, 900}, {1000, 1000}, {0.5f, 1}, false);
    MovieMask mask;
    mask.SetEnabled(true);
    mask.SetRatio(1, 1);
    mask.AlignCentre();
    item.movieMask = mask;
    MaskMovieWindowDrawHandler tool; // the opening is a square on the screen, and half as high as the picture
    const auto getCursorAt = [&](float y) {
        const float down = (state.view->secondExtents.top - y) /
                           (state.view->secondExtents.top - state.view->secondExtents.bottom);
        return tool.OnMouseMove(controller, At({1200, 900 * down}));
    };
    EXPECT_EQ(getCursorAt(0.5f), ToolCursor::OpenHand);
    EXPECT_EQ(getCursorAt(0.7f), ToolCursor::OpenHand);
    EXPECT_EQ(getCursorAt(0.8f), ToolCursor::Arrow);
}

TEST_F(Tools, AMaskForAllItemsIsToldOfInPartsWhileItIsDragged)
{
    MovieMask mask;
    mask.SetEnabled(true);
    mask.SetRatio(1, 1);
    mask.SetScaleFactor(0.5f);
    mask.AlignCentre();
    mask.SetApplyToAllMovies(true);
    StoredItem(state.playList, 0).movieMask = mask;
    MaskMovieWindowDrawHandler tool;
    const double begin = Stopwatch::NowMs();
    tool.OnMouseDown(controller, On({0.5f, 0.5f}));
    for (int step = 0; step < 1000; ++step)
        tool.OnMouseDrag(controller, On({0.5f + 0.0001f * static_cast<float>(step), 0.5f}));
    const std::vector<std::string> lines = TakeLines();
    EXPECT_THAT(lines, testing::Each(StartsWith("MOVIE_MASK_V21;0;")));
    EXPECT_LE(static_cast<double>(lines.size()), 1 + (Stopwatch::NowMs() - begin) / 50);
    tool.OnMouseUp(controller, On({0.6f, 0.5f}));
    EXPECT_THAT(TakeLines(), ElementsAre(StartsWith("MOVIE_MASK_V21;0;"), StartsWith("MOVIE_MASK_V21;1;")));
    EXPECT_GT(StoredItem(state.playList, 1).movieMask.Copy().GetCenterX(), 0.55f);
}

TEST_F(Tools, APanStaysWithItsItemWhenSomebodyChoosesAnother)
{
    const auto getZoom = [&](MovieIndex movie) { return StoredItem(state.playList, movie).zoomState.Copy(); };
    const ZoomState zoomed{0.5f, 0.5f, 0.5f};
    StoredItem(state.playList, 0).zoomState = zoomed;
    ZoomMovieWindowDrawHandler tool;
    tool.OnMouseDown(controller, On({0.5f, 0.5f}, ToolModifier_Shift));
    tool.OnMouseDrag(controller, On({0.6f, 0.5f}, ToolModifier_Shift));
    state.currentMovieIndex = 1;
    TakeLines();
    tool.OnMouseUp(controller, On({0.6f, 0.5f}, ToolModifier_Shift));
    EXPECT_THAT(TakeLines(), ElementsAre(StartsWith("MOVIE_ZOOM;0;")));
    EXPECT_NE(getZoom(0), zoomed);
    EXPECT_EQ(getZoom(1), ZoomState());
}

TEST_F(Tools, ASequenceAndTheItemBesideItAreZoomedAlike)
{
    state.playList.AddRemoteMovies({{-1, "cut.refA1.ref", "", 2}});
    state.currentMovieIndex = 2;
    state.sequence.Set({{{0, 100, 0}}});
    const auto getScale = [&](MovieIndex movie) {
        return StoredItem(state.playList, movie).zoomState.Copy().scale;
    };
    for (const Look::Compare side : {Look::Left, Look::Right}) {
        SetLook({.compare = side});
        LinkItems(state.playList, 2, 1);
        EXPECT_EQ(GetPictureOf(controller, {0, 5}).isSecond, false);
        ZoomMovieWindowDrawHandler tool;
        Draw(tool, {{0.3f, 0.4f}, {0.5f, 0.6f}});
        EXPECT_NEAR(getScale(0), 0.2, 0.01) << "the film under the frame";
        EXPECT_EQ(getScale(1), getScale(0));
        EXPECT_EQ(GetPointedPicture(controller).zoom.scale, getScale(0));
    }
}

TEST_F(Tools, ZoomKeepsThePlaceUnderThePointer)
{
    for (const Look::Compare compare : {Look::None, Look::Right}) {
        for (const bool flip : {false, true}) {
            const auto getZoom = [&](MovieIndex movie) {
                return StoredItem(state.playList, movie).zoomState.Copy();
            };
            const auto show = [&] { // how the window shows it now
                SetLook({.flip = flip, .zoom = getZoom(0), .compare = compare});
            };
            SetLook({.flip = flip, .compare = compare});
            ZoomMovieWindowDrawHandler tool;
            const PointerEvent place = On({0.3f, 0.6f});
            for (int click = 0; click < 5; ++click) {
                tool.OnMouseDown(controller, place);
                tool.OnMouseUp(controller, place);
            }
            EXPECT_NEAR(getZoom(0).scale, 0.75, 0.001);
            show();
            EXPECT_NEAR(On({0.3f, 0.6f}).view.x, place.view.x, 0.001);
            EXPECT_EQ(TakeLines().size(), compare ? 10u : 5u);

            tool.OnMouseDown(controller, On({0.4f, 0.5f}, ToolModifier_Shift));
            const PointerEvent moved = At({FindPixel({0.4f, 0.5f}).x + 20, FindPixel({0.4f, 0.5f}).y});
            tool.OnMouseDrag(controller, {moved.view, 1, ToolModifier_Shift});
            EXPECT_THAT(TakeLines(), IsEmpty());
            tool.OnMouseUp(controller, {moved.view, 1, ToolModifier_Shift});
            show();
            EXPECT_NEAR(On({0.4f, 0.5f}).view.x, moved.view.x, 0.001);

            Draw(tool, {{0.3f, 0.4f}, {0.5f, 0.6f}});
            EXPECT_NEAR(getZoom(0).scale, 0.2, 0.01);
            EXPECT_NEAR(getZoom(0).centreX, 0.4, 0.01);
            EXPECT_NEAR(getZoom(0).centreY, 0.5, 0.01);
            if (compare) {
                EXPECT_EQ(getZoom(1), getZoom(0));
            }
            TakeLines();
        }
    }
}
