#include "common/annotations/DisplayStore.h"

#include "tests/common/annotations/Drawings.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace
{

constexpr DrawingCamera camera{10, 5, 90};

/// "d10 n10": drawings and a note on frame 10.
std::string GetContent(const DisplayStore& store, MovieIndex movie)
{
    std::string text;
    for (const DisplayStore::ContentItem& item : store.GetFramesWithContent(movie))
        text +=
            (item.kind == DisplayStore::ContentItem::Drawings ? "d" : "n") + std::to_string(item.frame) + " ";
    return text;
}

std::string GetOrder(const DisplayStore& store, MovieIndex movie, int frame)
{
    std::string order;
    for (const IDisplayEntry* const entry : store.GetFrameEntries(movie, frame))
        order += entry->objectId;
    return order;
}

FrameMarker Note(const std::string& text)
{
    return {"ann", text, "Label"};
}

} // namespace

TEST(DisplayStore, ADrawnFrameHasANoteAndBothLeaveTogether)
{
    const struct {
        const char* steps; // d: draw, e: erase, n: write a note, m: empty note, r: remove the note
        const char* content;
    } cases[] = {
        {"d", "d10 n10 "}, {"de", ""},          {"dn", "d10 n10 "}, {"dne", "n10 "}, {"nd", "n10 d10 "},
        {"nde", "n10 "},   {"ner", ""},         {"dr", "d10 "},     {"dre", ""},     {"dnr", "d10 "},
        {"dner", ""},      {"drn", "d10 n10 "}, {"m", "n10 "},      {"mde", ""},     {"dde", "d10 n10 "},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.steps);
        DisplayStore store;
        int drawn = 0;
        for (const char* step = test.steps; *step; ++step) {
            const ChangeCount before = store.changes;
            if (*step == 'd')
                store.AddEntry(3, 10, MakeArrow(std::to_string(++drawn)));
            else if (*step == 'e')
                store.DeleteEntry(std::to_string(drawn--));
            else if (*step == 'r')
                store.RemoveFrameMarker(3, 10);
            else
                store.SetFrameMarker(3, 10, Note(*step == 'n' ? "look" : ""));
            EXPECT_TRUE(store.changes.work > before.work || *step == 'e');
        }
        EXPECT_EQ(test.content, GetContent(store, 3));
        EXPECT_EQ(*test.content != 0, store.HasContentForMovie(3));
    }
}

TEST(DisplayStore, AnEntryWithAKnownIdReplacesTheOldOne)
{
    DisplayStore store;
    std::vector<std::string> removed;
    store.onRemoved = [&](const IDisplayEntry& entry) { removed.push_back(entry.objectId); };
    store.AddEntry(1, 5, MakeLine("a", 4));
    store.AddEntry(2, 7, MakeLine("a", 2));
    EXPECT_THAT(removed, ElementsAre("a"));
    EXPECT_EQ("", GetContent(store, 1));
    EXPECT_EQ("a", GetOrder(store, 2, 7));
    EXPECT_EQ(2, store.GetLinePointCount());
    EXPECT_TRUE(store.DeleteEntry("a"));
    EXPECT_EQ("", GetContent(store, 2));
}

TEST(DisplayStore, CountsThePointsOfWhatItHolds)
{
    DisplayStore store;
    store.AddEntry(1, 5, MakeLine("a", 4));
    store.AddEntry(1, 5, MakeLine<EraseDisplayEntry>("b", 3));
    store.AddEntry(1, 5, MakeArrow("c"));
    EXPECT_TRUE(store.AddLinePoint("a", {0.9f, 0.9f, 1}, true));
    EXPECT_FALSE(store.AddLinePoint("a", {0.9f, 0.9f, 1}, true));
    EXPECT_FALSE(store.AddLinePoint("c", {}, false));
    EXPECT_FALSE(store.AddLinePoint("x", {}, false));
    EXPECT_EQ(8, store.GetLinePointCount());

    DisplayStore copy;
    copy.CopyFrom(store);
    EXPECT_EQ(8, copy.GetLinePointCount());
    EXPECT_EQ(8, store.GetLinePointCount());

    std::unique_ptr<IDisplayEntry> undone = store.RemoveEntry("a");
    EXPECT_EQ(3, store.GetLinePointCount());
    store.AddEntry(1, 5, std::move(undone));
    EXPECT_EQ(8, store.GetLinePointCount());
    store.EraseAllDrawingsOnFrame(1, 5);
    EXPECT_EQ(0, store.GetLinePointCount());
}

TEST(DisplayStore, ErasesTheDrawingsOfOneView)
{
    DisplayStore store;
    store.AddEntry(3, 10, MakeLine("a"));
    store.AddEntry(3, 10, MakeLine("b", 1, camera));
    store.AddEntry(3, 10, MakeLine("c"));
    EXPECT_TRUE(store.HasFlatEntries(3, 10) && store.HasCameraEntries(3, -1) &&
                store.HasFlatContentAt(3, 10));

    store.EraseAllDrawingsOnFrame(3, 10, DisplayStore::FlatOnly);
    EXPECT_EQ("b", GetOrder(store, 3, 10));
    EXPECT_EQ("d10 n10 ", GetContent(store, 3));
    EXPECT_FALSE(store.HasFlatEntries(3, -1) || store.HasFlatContentAt(3, 10));

    store.EraseAllDrawingsOnFrame(3, 10, DisplayStore::CameraOnly);
    EXPECT_EQ("", GetContent(store, 3));
    EXPECT_FALSE(store.FindEntry("b"));
}

TEST(DisplayStore, MovesDrawingsToTheFront)
{
    DisplayStore store;
    for (const char* const id : {"a", "b", "c"})
        store.AddEntry(1, 1, MakeLine(id));
    EXPECT_TRUE(store.MoveToTop("a"));
    EXPECT_EQ("bca", GetOrder(store, 1, 1));
    EXPECT_TRUE(store.MoveToTop("a"));
    EXPECT_EQ("bca", GetOrder(store, 1, 1));
    EXPECT_FALSE(store.MoveToTop("x"));
}

TEST(DisplayStore, AttachesArrowAndNoteWhicheverComesFirst)
{
    for (const bool arrowFirst : {true, false}) {
        SCOPED_TRACE(arrowFirst);
        DisplayStore store;
        if (arrowFirst)
            store.AddEntry(1, 1, MakeArrow("a", "t"));
        store.AddEntry(1, 1, MakeText("t"));
        if (!arrowFirst)
            store.AddEntry(1, 1, MakeArrow("a", "t"));
        EXPECT_EQ("a", store.FindEntry("t")->linkId);
        EXPECT_EQ("t", store.FindEntry("a")->linkId);
        EXPECT_EQ("at", GetOrder(store, 1, 1)) << "the note lies above";
        store.AddEntry(1, 1, MakeText("t")); // somebody opens the session file that it came from
        EXPECT_EQ("a", store.FindEntry("t")->linkId);
        EXPECT_EQ("t", store.FindEntry("a")->linkId);

        store.DeleteEntry("a");
        EXPECT_EQ("", store.FindEntry("t")->linkId);
    }
}

TEST(DisplayStore, KeepsANewerArrowWhenTheOlderOneLeaves)
{
    DisplayStore store;
    store.AddEntry(1, 1, MakeText("t"));
    store.AddEntry(1, 1, MakeArrow("a", "t"));
    store.AddEntry(1, 1, MakeArrow("b", "t"));
    store.DeleteEntry("a");
    EXPECT_EQ("b", store.FindEntry("t")->linkId);
}

TEST(DisplayStore, AppendsNotes)
{
    DisplayStore store;
    store.AppendFrameNote(1, 5, Note("b  \n"));
    EXPECT_EQ("b", store.GetFrameMarkerText(1, 5));
    store.AppendFrameNote(1, 5, Note("c \t"));
    EXPECT_EQ("b\n\n---\nc", store.GetFrameMarkerText(1, 5));
    // Ben went on from the same notes, and his session file is opened twice.
    for (int i = 0; i < 2; ++i)
        store.AppendFrameNote(1, 5, Note("b\n\n---\nd"));
    EXPECT_EQ("b\n\n---\nc\n\n---\nd", store.GetFrameMarkerText(1, 5));
    store.AppendFrameNote(1, 5, Note("a\n\n---\nb\n\n---\nc")); // collected by somebody who had a note before
    EXPECT_EQ("b\n\n---\nc\n\n---\nd\n\n---\na", store.GetFrameMarkerText(1, 5));
    store.SetFrameMarker(1, 5, Note("The sky is too dark here"));
    for (const char* text : {"The sky is too dark here, says Ben", "The sky is too dark here"})
        store.AppendFrameNote(1, 5, Note(text)); // written on, and the morning's file once more
    EXPECT_EQ("The sky is too dark here, says Ben", store.GetFrameMarkerText(1, 5));
    for (const auto& [first, second] : {std::pair{"Approved", "Approved, but without the logo"},
                                        std::pair{"Remove the rig in shot 1", "Remove the rig in shot 12"}}) {
        store.SetFrameMarker(1, 5, Note(first));
        store.AppendFrameNote(1, 5, Note(second)); // another person's, or about something else
        EXPECT_EQ(std::string(first) + "\n\n---\n" + second, store.GetFrameMarkerText(1, 5));
    }
    store.AppendMovieNote(1, Note("whole"));
    store.AppendMovieNote(1, Note("item"));
    EXPECT_EQ("whole\n\n---\nitem", store.GetMovieMarkerText(1));
    store.AppendSessionNote(Note("all"));
    EXPECT_EQ("all", store.GetSessionMarker().text);
    EXPECT_EQ("", store.GetFrameMarkerText(2, 5));
    EXPECT_EQ("n5 ", GetContent(store, 1)) << "an item's own note belongs to no frame";
}

TEST(DisplayStore, StepsThroughAnnotatedFrames)
{
    DisplayStore store;
    store.AddEntry(1, 5, MakeLine("a"));
    store.SetFrameMarker(1, 20, Note("x"));
    store.AddEntry(2, 8, MakeLine("b"));
    EXPECT_THAT(store.GetAnnotatedFrames(1), ElementsAre(5, 5, 20));
    EXPECT_THAT(store.GetDrawingFrames(1), ElementsAre(5));
    EXPECT_THAT(store.GetMarkedFrames(1), ElementsAre(5, 20));
    EXPECT_EQ(store.GetAnnotatedMovies(), (std::vector<MovieIndex>{1, 2}));
    const struct {
        int current, next, previous, nextOfPair, previousOfPair;
    } cases[] = {{-1, 5, 20, 5, 20}, {5, 20, 20, 8, 20}, {6, 20, 5, 8, 5},
                 {8, 20, 5, 20, 5},  {12, 20, 5, 20, 8}, {20, 5, 5, 5, 8}};
    for (const auto& test : cases) {
        EXPECT_EQ(test.next, store.NextAnnotatedFrame(1, test.current)) << test.current;
        EXPECT_EQ(test.previous, store.PreviousAnnotatedFrame(1, test.current)) << test.current;
        EXPECT_EQ(test.nextOfPair, store.NextAnnotatedFrameOfPair(1, 2, test.current)) << test.current;
        EXPECT_EQ(test.previousOfPair, store.PreviousAnnotatedFrameOfPair(2, 1, test.current))
            << test.current;
    }
    EXPECT_EQ(-1, store.NextAnnotatedFrame(3, 0));
    EXPECT_EQ(-1, store.PreviousAnnotatedFrame(3, 0));
    EXPECT_EQ(8, store.NextAnnotatedFrameOfPair(2, 3, 8));
}

TEST(DisplayStore, GivesMarkersForDrawings)
{
    DisplayStore store;
    store.AddEntry(1, 5, MakeLine("a"));
    store.SetFrameMarker(1, 5, Note("x"));
    const FrameMarker drawing = store.GetMarkerForContent({1, 5, DisplayStore::ContentItem::Drawings});
    EXPECT_EQ("ann", drawing.name);
    EXPECT_EQ("Drawing", drawing.category);
    EXPECT_EQ("x", store.GetMarkerForContent({1, 5, DisplayStore::ContentItem::Marker}).text);
    EXPECT_EQ(FrameMarker(), store.GetMarkerForContent({1, 6, DisplayStore::ContentItem::Drawings}));
}

TEST(DisplayStore, CountsDrawingsOfEachCamera)
{
    DisplayStore store;
    store.AddEntry(1, 5, MakeLine("a", 1, {10, 5, 90}));
    store.AddEntry(1, 5, MakeLine("b", 1, {10.0005f, 5, 90}));
    store.AddEntry(1, 5, MakeLine("c", 1, {10, 5, 60}));
    store.AddEntry(1, 5, MakeLine("d"));
    const std::vector<DisplayStore::CameraView> views = store.GetFrameCameras(1, 5);
    ASSERT_EQ(2u, views.size());
    EXPECT_EQ(2, views[0].count);
    EXPECT_EQ(60, views[1].camera.fov);
}

TEST(DisplayStore, RemovesAnItemWhole)
{
    DisplayStore store;
    int removed = 0;
    store.onRemoved = [&](const IDisplayEntry&) { ++removed; };
    store.AddEntry(1, 5, MakeLine("a", 3));
    store.AddEntry(1, 6, MakeLine("b"));
    store.AddEntry(2, 6, MakeLine("c"));
    store.SetMovieMarker(1, Note("x"));
    store.RemoveMovieContent(1);
    EXPECT_EQ(2, removed);
    EXPECT_FALSE(store.HasContentForMovie(1));
    EXPECT_EQ("d6 n6 ", GetContent(store, 2));
    EXPECT_EQ(1, store.GetLinePointCount());
    const ChangeCount before = store.changes;
    store.RemoveMovieContent(1);
    EXPECT_EQ(store.changes, before);
}

TEST(DisplayStore, CopiesAreTheirOwn)
{
    DisplayStore store, copy;
    store.AddEntry(1, 5, MakeText("t"));
    store.SetMovieMarker(1, Note("item"));
    store.SetSessionMarker(Note("all"));
    copy.AddEntry(9, 9, MakeText("old"));
    copy.CopyFrom(store);
    copy.Edit<TextDisplayEntry>("t")->SetText("changed");
    EXPECT_EQ("note", store.Find<TextDisplayEntry>("t")->GetText());
    EXPECT_TRUE(copy.DeleteEntry("t"));
    EXPECT_TRUE(store.FindEntry("t"));
    EXPECT_EQ("item", copy.GetMovieMarkerText(1));
    EXPECT_EQ("all", copy.GetSessionMarker().text);
    EXPECT_FALSE(copy.FindEntry("old"));
}
