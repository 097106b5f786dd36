#include "tests/common/annotations/Drawings.h"

#include "common/annotations/IDisplayEntryVisitor.h"
#include "common/foundations/AppPaths.h"

#include <gtest/gtest.h>

namespace
{

struct NameOfKind : IDisplayEntryVisitor {
    void Visit(const ArrowDisplayEntry&) override { name = "arrow"; }
    void Visit(const CircleDisplayEntry&) override { name = "circle"; }
    void Visit(const LineDisplayEntry&) override { name = "line"; }
    void Visit(const EraseDisplayEntry&) override { name = "eraser"; }
    void Visit(const TextDisplayEntry&) override { name = "text"; }
    std::string name;
};

std::string GetKind(const IDisplayEntry& entry)
{
    NameOfKind visitor;
    entry.Accept(visitor);
    return visitor.name;
}

std::vector<std::unique_ptr<IDisplayEntry>> OneOfEachKind()
{
    std::vector<std::unique_ptr<IDisplayEntry>> entries;
    entries.push_back(MakeArrow("a", "e"));
    entries.push_back(std::make_unique<CircleDisplayEntry>("ann", QVBox2<float>{0, 0, 1, 1}, 7, "b"));
    entries.push_back(MakeLine("c", 3));
    entries.push_back(MakeLine<EraseDisplayEntry>("d", 3));
    entries.push_back(MakeText("e"));
    return entries;
}

} // namespace

TEST(DisplayEntry, NewOnesGetIdsOfThisRun)
{
    const CircleDisplayEntry first("ann", {}, 0), second("ann", {}, 0);
    EXPECT_EQ(GetClientId() + ":0", first.objectId);
    EXPECT_EQ(GetClientId() + ":1", second.objectId);
}

TEST(DisplayEntry, ClonesAreOfTheSameKindAndEqual)
{
    for (const auto& entry : OneOfEachKind()) {
        entry->camera = {1, 2, 60};
        entry->place = {3, 4};
        const std::unique_ptr<IDisplayEntry> clone = entry->Clone();
        EXPECT_EQ(GetKind(*entry), GetKind(*clone));
        EXPECT_EQ(entry->objectId, clone->objectId);
        EXPECT_EQ(entry->userName, clone->userName);
        EXPECT_EQ(entry->linkId, clone->linkId);
        EXPECT_EQ(entry->camera, clone->camera);
        EXPECT_EQ(entry->place, clone->place);
    }
    EXPECT_EQ(3u, EntryAs<LineDisplayEntry>(MakeLine("x", 3)->Clone().get())->GetPoints().size());
    EXPECT_EQ("hi", EntryAs<TextDisplayEntry>(MakeText("x", "hi")->Clone().get())->GetText());
}

TEST(DisplayEntry, MirroringTwiceChangesNothing)
{
    auto arrow = MakeArrow("a");
    arrow->Flip();
    EXPECT_EQ((QVBox2<float>{0.75f, 0.5f, 0.5f, 0.75f}), arrow->box);
    arrow->Flip();
    arrow->Flop();
    EXPECT_EQ((QVBox2<float>{0.25f, 0.5f, 0.5f, 0.25f}), arrow->box);

    // A note's box keeps its corners: left stays left of right, and top above bottom.
    auto text = MakeText("t");
    text->Flip();
    EXPECT_EQ((QVBox2<float>{0.25f, 0.75f, 0.5f, 0.25f}), text->box);
    text->box = {0.5f, 1, 0.75f, 0.5f};
    text->Flop();
    EXPECT_EQ((QVBox2<float>{0.5f, 0.5f, 0.75f, 0}), text->box);
}

TEST(DisplayEntry, IsSeenInItsOwnViewOnly)
{
    const DrawingCamera flat;
    const struct {
        DrawingCamera drawn, view;
        bool isHidden;
    } cases[] = {
        {flat, flat, false},
        {flat, {10, 20, 90}, true},
        {{10, 20, 90}, flat, true},
        {{DrawingCamera::NoAngle, 12, 90}, flat, false},
        {{DrawingCamera::NoAngle, 12, 90}, {10, 12, 90}, true},
        {{10.0009f, 20, 90}, {10, 20, 90}, false},
        {{10.002f, 20, 90}, {10, 20, 90}, true},
        {{10, 20, 60}, {10, 20, 90}, true},
    };
    for (const auto& test : cases) {
        const auto line = MakeLine("a", 1, test.drawn);
        EXPECT_EQ(test.isHidden, line->IsHiddenByCamera(test.view))
            << test.drawn.pitch << " " << test.drawn.yaw << " in " << test.view.pitch;
    }
}

TEST(LineDisplayEntry, DropsPointsNearTheLastOnes)
{
    LineDisplayEntry line("ann", 0.1f, 0.1f, 0x80FFFFFF, 2);
    EXPECT_FLOAT_EQ(128 / 255.f, line.GetPoints()[0].pressure);
    EXPECT_TRUE(line.AddPoint({0.1f, 0.1f, 0.5f}, true)) << "the second point may lie on the first";
    EXPECT_FLOAT_EQ(0.5f, line.GetPoints()[0].pressure);
    EXPECT_TRUE(line.AddPoint({0.2f, 0.1f, 1}, true));
    EXPECT_FALSE(line.AddPoint({0.2014f, 0.0986f, 1}, true));
    EXPECT_TRUE(line.AddPoint({0.2014f, 0.098f, 1}, true));
    EXPECT_FALSE(line.AddPoint({0.2f, 0.1f, 1}, true)) << "the hand rests, and trembles";
    EXPECT_TRUE(line.AddPoint({0.1014f, 0.0986f, 1}, true)) << "it goes back over itself";
    EXPECT_TRUE(line.AddPoint({0.2f, 0.1f, 1}, false));

    EraseDisplayEntry eraser("ann", 0.1f, 0.1f, 0, 2);
    eraser.AddPoint({0.1f, 0.1f, 1}, true);
    EXPECT_FALSE(eraser.AddPoint({0.1049f, 0.1f, 1}, true));
    EXPECT_TRUE(eraser.AddPoint({0.1051f, 0.1f, 1}, true));
    EXPECT_TRUE(eraser.AddPoint({0.1102f, 0.1f, 1}, true));
    EXPECT_TRUE(eraser.AddPoint({0.1051f, 0.1f, 1}, true)) << "it goes back over itself";
}

TEST(ArrowDisplayEntry, AttachesWithTheEndThatItPointsFrom)
{
    auto arrow = MakeArrow("a");
    arrow->SetAttachingEnd({0, 0});
    EXPECT_EQ((QVBox2<float>{0, 0, 0.5f, 0.75f}), arrow->box);
    arrow->flags = ArrowDisplayEntry::Reversed | ArrowDisplayEntry::Special;
    EXPECT_EQ((QVPoint<float>{0.5f, 0.75f}), arrow->GetAttachingEnd());
}

TEST(TextDisplayEntry, KnowsItsParts)
{
    const QVPoint<float> picture{1000, 500};
    const TextDisplayEntry note("ann", {0.5f, 0.8f, 0.7f, 0.4f}, 0, 0, ""); // 200 by 200 pixels
    EXPECT_TRUE(note.IsInBox({0.6f, 0.6f}, picture));
    EXPECT_FALSE(note.IsInBox({0.71f, 0.6f}, picture));
    EXPECT_TRUE(note.IsOnTitleBar({0.6f, 0.77f}, picture));
    EXPECT_FALSE(note.IsOnTitleBar({0.6f, 0.75f}, picture));
    EXPECT_TRUE(note.IsOnResizeCorner({0.69f, 0.42f}, picture));
    EXPECT_FALSE(note.IsOnResizeCorner({0.68f, 0.42f}, picture));
    EXPECT_TRUE(note.IsOnCloseIcon({0.512f, 0.776f}, picture));
    EXPECT_FALSE(note.IsOnCloseIcon({0.516f, 0.776f}, picture));

    const TextDisplayEntry tiny("ann", {0.5f, 0.8f, 0.51f, 0.79f}, 0, 0, "");
    EXPECT_TRUE(tiny.IsInBox({0.547f, 0.71f}, picture)) << "it looks 48 pixels large";
}

TEST(TextDisplayEntry, IsEditedByCharacters)
{
    auto note = MakeText("a", "äöü 漢字");
    note->TypeCharacter(8);
    EXPECT_EQ("äöü 漢", note->GetText());
    note->MoveLeft(false, true);
    EXPECT_EQ(4u, note->caret);
    note->MoveLeft(true, true);
    EXPECT_EQ("äöü ", note->GetSelectedText());
    note->TypeCharacter(127);
    EXPECT_EQ("漢", note->GetText()) << "deleting a selection takes nothing else";
    note->TypeCharacter(U'é');
    note->TypeCharacter(13);
    EXPECT_EQ("é\n漢", note->GetText());
    note->TypeCharacter(127);
    note->TypeCharacter(127);
    EXPECT_EQ("é\n", note->GetText());
    note->MoveCaret(0, false);
    note->TypeCharacter(8);
    note->MoveRight(true, false);
    EXPECT_EQ("é", note->GetSelectedText());
    note->InsertText("one two");
    EXPECT_EQ("one two\n", note->GetText());
    note->SelectAll();
    note->InsertText("e\u0301 \u110A\u1175\u11AB"); // from the name of a Mac's file
    EXPECT_EQ("é 씬", note->GetText());
    note->SelectAll();
    note->TypeCharacter(9);
    EXPECT_EQ("", note->GetText());
}

TEST(TextDisplayEntry, SelectsFromWhereTheSelectionBegan)
{
    auto note = MakeText("a", "one two three");
    note->MoveCaret(5, false);
    note->MoveRight(true, true);
    EXPECT_EQ("wo", note->GetSelectedText());
    note->MoveCaret(2, true);
    EXPECT_EQ("e t", note->GetSelectedText());
    note->MoveCaret(7, false);
    EXPECT_EQ("", note->GetSelectedText());
}

TEST(TextDisplayEntry, KeepsTheCaretWhileSomebodyElseTypes)
{
    auto note = MakeText("a", "one two");
    note->editing = true;
    note->MoveCaret(3, false);
    note->SetText("one two three");
    EXPECT_EQ(3u, note->caret);
    note->SetText("it is one two three");
    EXPECT_EQ(9u, note->caret);
    note->MoveRight(true, true);
    note->SetText("one two three");
    EXPECT_EQ(" two", note->GetSelectedText());
    note->SetText("");
    EXPECT_EQ(0u, note->caret);
    note->TypeCharacter(U'x');
    EXPECT_EQ("x", note->GetText());
    note->SetText("xabc"); // they type at the same place
    note->TypeCharacter(U'y');
    EXPECT_EQ("xyabc", note->GetText());
}
