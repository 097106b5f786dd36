#include "common/annotations/UndoStacks.h"

#include "common/annotations/DisplayStore.h"
#include "tests/common/annotations/Drawings.h"

#include <gtest/gtest.h>

namespace
{

class Undo : public testing::Test
{
protected:
    Undo()
    {
        store.onRemoved = [this](const IDisplayEntry& entry) { stacks.RemoveRecord(entry); };
    }

    void Draw(std::unique_ptr<IDisplayEntry> entry, int frame = 5)
    {
        stacks.PushUndoRecord(store.AddEntry(1, frame, std::move(entry)));
    }

    const FrameIdentifier here{1, 5};
    DisplayStore store;
    UndoStacks stacks;
};

} // namespace

TEST_F(Undo, TakesBackTheNewestFirstAndForgetsItWithTheNextDrawing)
{
    Draw(MakeArrow("a"));
    Draw(MakeArrow("b"));
    EXPECT_EQ("b", stacks.Undo(here, store));
    EXPECT_EQ("a", stacks.Undo(here, store));
    EXPECT_EQ("", stacks.Undo(here, store));
    EXPECT_FALSE(store.HasEntriesAt(1, 5));

    EXPECT_EQ("a", stacks.Redo(here, store)->objectId);
    EXPECT_TRUE(store.FindEntry("a"));
    EXPECT_TRUE(stacks.CanRedo(here));
    Draw(MakeArrow("c"));
    EXPECT_FALSE(stacks.CanRedo(here));
    EXPECT_FALSE(stacks.Redo(here, store));
    EXPECT_EQ("c", stacks.Undo(here, store));
}

TEST_F(Undo, StaysOnItsFrame)
{
    Draw(MakeArrow("a"), 5);
    Draw(MakeArrow("b"), 6);
    EXPECT_EQ("a", stacks.Undo(here, store));
    EXPECT_FALSE(stacks.CanUndo(here));
    EXPECT_TRUE(store.FindEntry("b"));
    EXPECT_TRUE(stacks.CanUndo({1, 6}));
}

TEST_F(Undo, SkipsWhatSomebodyElseHasRemoved)
{
    Draw(MakeArrow("a"));
    Draw(MakeArrow("b"));
    Draw(MakeArrow("c"));
    store.DeleteEntry("b");
    EXPECT_EQ("c", stacks.Undo(here, store));
    EXPECT_EQ("a", stacks.Undo(here, store));
    EXPECT_FALSE(stacks.CanUndo(here));

    Draw(MakeArrow("d"));
    store.EraseAllDrawingsOnFrame(1, 5);
    EXPECT_EQ("", stacks.Undo(here, store));
}

TEST_F(Undo, AttachesAnArrowAgainWhereItsNoteIsNow)
{
    Draw(MakeText("t"));
    Draw(MakeArrow("a", "t"));
    EXPECT_EQ("a", stacks.Undo(here, store));
    EXPECT_EQ("", store.FindEntry("t")->linkId);
    store.Edit<TextDisplayEntry>("t")->box = {0, 1, 0.5f, 0};

    stacks.Redo(here, store);
    EXPECT_EQ("a", store.FindEntry("t")->linkId);
    EXPECT_EQ((QVPoint<float>{0.25f, 0.75f}), store.Find<ArrowDisplayEntry>("a")->GetAttachingEnd());
}

TEST_F(Undo, AttachesANoteAgainUnlessItsArrowIsGone)
{
    Draw(MakeArrow("a"));
    auto note = MakeText("t");
    note->linkId = "a";
    Draw(std::move(note));
    EXPECT_EQ("t", stacks.Undo(here, store));
    EXPECT_EQ("", store.FindEntry("a")->linkId);
    EXPECT_EQ("a", stacks.Redo(here, store)->linkId);
    EXPECT_EQ("t", store.FindEntry("a")->linkId);

    stacks.Undo(here, store);
    store.DeleteEntry("a");
    EXPECT_EQ("", stacks.Redo(here, store)->linkId);
}

TEST_F(Undo, ClearsWithoutTouchingTheStore)
{
    Draw(MakeArrow("a"));
    Draw(MakeArrow("b"));
    stacks.Undo(here, store);
    stacks.ClearAll();
    EXPECT_FALSE(stacks.CanUndo(here) || stacks.CanRedo(here));
    EXPECT_TRUE(store.FindEntry("a"));
}
