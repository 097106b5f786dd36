// What the others draw.
#include "TestSession.h"

#include "common/annotations/ArrowDisplayEntry.h"
#include "common/annotations/EraseDisplayEntry.h"
#include "common/annotations/TextDisplayEntry.h"
#include "tests/support/StoredItem.h"

using testing::ElementsAre;

namespace
{

class Drawings : public TestSession
{
protected:
    Drawings() { AddItems(2); }

    void StartLine(const std::string& id, const std::string& who = "ben", const std::string& frame = "5")
    {
        Say("LINE_START_V26;\"" + id + "\";0;" + frame + ";0.1;0.1;255;2;-99999;-99999;90", who);
    }
    void MoveLine(const std::string& x, const std::string& who = "ben")
    {
        Say("LINE_MOVE_V10;\"\";" + x + ";0.1;0.5", who);
    }
    size_t CountPoints(const std::string& id)
    {
        const auto* const line = state.GetDisplayStore()->Find<LineDisplayEntry>(id);
        return line ? line->GetPoints().size() : 0;
    }
    std::vector<std::string> GetIds(MovieIndex movie, int frame)
    {
        std::vector<std::string> ids;
        for (const IDisplayEntry* const entry : state.GetDisplayStore()->GetFrameEntries(movie, frame))
            ids.push_back(entry->objectId);
        return ids;
    }
};

constexpr char note[] = "TEXT_V26;\"t\";0;5;1;2;0.1;0.9;0.5;0.5;-99999;-99999;90;\"Caf%C3%A9\";0";
constexpr char arrow[] = "ARROW_V26;\"r\";0;5;255;0.7;0.7;0.3;0.5;0;\"t\";-99999;-99999;90";

} // namespace

TEST_F(Drawings, ANoteAndItsArrowAreAttachedWhicheverComesFirst)
{
    for (const auto& [first, second] : {std::pair(note, arrow), std::pair(arrow, note)}) {
        Say(first);
        Say(second);
        EXPECT_EQ(state.FindDisplayEntry("t")->linkId, "r");
        EXPECT_EQ(state.FindDisplayEntry("r")->linkId, "t");
        EXPECT_THAT(GetIds(0, 5), ElementsAre("r", "t")) << "the note lies above its arrow";
        Say("ERASE_ALL_DRAWINGS_ON_FRAME;0;5");
        EXPECT_THAT(GetIds(0, 5), ElementsAre());
    }
}

TEST_F(Drawings, NotesAndArrowsMoveAndChange)
{
    Say(note);
    Say(arrow);
    state.changedFrames.clear();
    Say("TEXT_UPDATE_POSITION;\"t\";0.2;0.8;0.6;0.4");
    Say("TEXT_UPDATE_TEXT;\"t\";\"No\";0");
    Say("ARROW_UPDATE_POSITION;\"r\";0.1;0.2;0.3;0.4");
    Say("ARROW_UPDATE_POSITION;\"t\";9;9;9;9"); // a note is no arrow
    Say("TEXT_UPDATE_TEXT;\"unknown\";\"No\";0");
    const auto* const text = EntryAs<TextDisplayEntry>(state.FindDisplayEntry("t"));
    EXPECT_EQ(text->GetText(), "No");
    EXPECT_EQ(text->box, (QVBox2<float>{0.2f, 0.8f, 0.6f, 0.4f}));
    EXPECT_EQ(EntryAs<ArrowDisplayEntry>(state.FindDisplayEntry("r"))->box,
              (QVBox2<float>{0.1f, 0.2f, 0.3f, 0.4f}));
    EXPECT_TRUE(state.HasChangedFrames(0));
}

TEST_F(Drawings, ASavedPictureIsOutOfDateWhenOneOfItsDrawingsIsTakenBack)
{
    Say("CIRCLE_V26;\"1\";0;5;1;0;0;1;1;-99999;-99999;90");
    Say("CIRCLE_V26;\"2\";0;5;1;0;0;1;1;-99999;-99999;90");
    state.changedFrames.clear();
    Say("REMOVE_ANNOTATION;\"unknown\"");
    EXPECT_FALSE(state.HasChangedFrames(0));
    Say("REMOVE_ANNOTATION;\"2\"");
    EXPECT_TRUE(state.HasChangedFrames(0));
    state.changedFrames.clear();
    Say("REMOVE_ANNOTATION;\"1\"");
    EXPECT_FALSE(state.HasChangedFrames(0)) << "there is nothing left to save";
}

TEST_F(Drawings, PointsBelongToTheirAuthorsLastStroke)
{
    StartLine("1");
    MoveLine("0.1", "zoe");
    EXPECT_EQ(CountPoints("1"), 1u);
    EXPECT_EQ(state.participants[ben].drawingColour, 255u);
    MoveLine("0.1"); // the first point comes once more, for its pressure
    MoveLine("0.101");
    MoveLine("0.102");
    EXPECT_EQ(CountPoints("1"), 4u) << "nothing is lost, however close the points lie";
    StartLine("2");
    MoveLine("0.2");
    EXPECT_EQ(CountPoints("1"), 4u);
    EXPECT_EQ(CountPoints("2"), 2u);
    Say("LINE_START_V26;\"3\";9;5;0.1;0.1;255;2;-99999;-99999;90"); // on an item that has left
    MoveLine("0.3");
    EXPECT_EQ(CountPoints("2"), 2u);

    Say("ERASER_START_V26;\"e\";0;5;0.1;0.1;2;-99999;-99999;90");
    Say("ERASER_MOVE;\"e\";0.2;0.2");
    const auto* const eraser = EntryAs<EraseDisplayEntry>(state.FindDisplayEntry("e"));
    ASSERT_TRUE(eraser);
    EXPECT_EQ(eraser->GetPoints().size(), 2u);
    EXPECT_EQ(eraser->userName, ben);
}

/// Whoever takes a drawing away ends the stroke: its later points must not be written anywhere.
TEST_F(Drawings, AStrokeEndsWithItsDrawing)
{
    const std::pair<const char*, std::function<void()>> ways[] = {
        {"removed", [&] { Say("REMOVE_ANNOTATION;\"1\""); }},
        {"frame erased", [&] { Say("ERASE_ALL_DRAWINGS_ON_FRAME;0;5"); }},
        {"replaced", [&] { Say("CIRCLE_V26;\"1\";0;5;1;0;0;1;1;-99999;-99999;90"); }},
        {"store cleared", [&] { state.GetDisplayStore()->EraseAllDrawingsOnFrame(0, 5); }},
        {"item removed", [&] { Say("PLAYLIST;1;1"); }},
    };
    for (const auto& [name, remove] : ways) {
        StartLine("1");
        MoveLine("0.1");
        remove();
        EXPECT_TRUE(state.linesInProgress.empty()) << name;
        MoveLine("0.2");
        EXPECT_EQ(CountPoints("1"), 0u) << name;
    }
}

TEST_F(Drawings, PointersFollowTheirOwners)
{
    Say("CURSOR;0.25;0.5");
    Say("CURSOR;0.25;0.5", "stranger");
    EXPECT_EQ(state.pointerPositions->size(), 1u);
    StartLine("1");
    EXPECT_EQ(state.pointerPositions->size(), 0u) << "hidden while the pen is down";
    MoveLine("0.3");
    EXPECT_FLOAT_EQ((*state.pointerPositions.Lock())[ben].x, 0.3f);
    StoredItem(state.playList, 0).enableFlip =
        true; // drawings are stored unmirrored, pointers as they are seen
    MoveLine("0.4");
    EXPECT_FLOAT_EQ((*state.pointerPositions.Lock())[ben].x, 0.6f);
    EXPECT_FLOAT_EQ((*state.pointerPositions.Lock())[ben].y, 0.1f);
    session.communication.HandleServerEvent({ServerEvent::ParticipantLeft, "key@rooms", ben});
    EXPECT_EQ(state.pointerPositions->size(), 0u);
}

TEST_F(Drawings, AnArrowIsTakenBackAndComesAgain)
{
    auto circle = std::make_unique<ArrowDisplayEntry>(own, QVBox2<float>{0, 0, 1, 1}, 255, 0, "mine");
    state.PushUndoRecord(state.AddDisplayEntry(0, 5, std::move(circle)));
    operations.Undo(0, 5);
    operations.Undo(0, 5);
    EXPECT_EQ(state.FindDisplayEntry("mine"), nullptr);
    operations.Redo(0, 5);
    EXPECT_NE(state.FindDisplayEntry("mine"), nullptr);
    EXPECT_THAT(Sent(), ElementsAre("REMOVE_ANNOTATION;\"mine\"", testing::StartsWith("ARROW_V26;\"mine\"")));
}

TEST_F(Drawings, OnlyTheShownViewOfAFrameIsCleared)
{
    Say("CIRCLE_V26;\"flat\";0;5;1;0;0;1;1;-99999;-99999;90");
    Say("CIRCLE_V26;\"round\";0;5;1;0;0;1;1;0.5;0.25;90");
    Say("360_CAMERA_SETTINGS;1;0;0;90");
    operations.ClearFrame(0, 5);
    EXPECT_THAT(GetIds(0, 5), ElementsAre("flat"));
    Say("360_CAMERA_SETTINGS;0;0;0;90");
    operations.ClearAllFramesOnCurrentFile(false); // there is no current item
    EXPECT_THAT(GetIds(0, 5), ElementsAre("flat"));
    operations.SelectMovie(0);
    operations.ClearAllFramesOnCurrentFile(false);
    EXPECT_THAT(GetIds(0, 5), ElementsAre());
}
