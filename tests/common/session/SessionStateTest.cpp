#include "common/session/SessionState.h"

#include "common/transfer/FTPAccount.h"
#include "tests/common/annotations/Drawings.h"
#include "tests/common/session/Items.h"
#include "tests/support/StoredItem.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <future>
#include <thread>

using testing::ElementsAre;

namespace
{

class Session : public testing::Test
{
protected:
    void Draw(std::unique_ptr<IDisplayEntry> entry, int frame = 5, MovieIndex movieIndex = 0)
    {
        state.PushUndoRecord(state.AddDisplayEntry(movieIndex, frame, std::move(entry)));
    }

    SessionState state;
};

} // namespace

TEST_F(Session, StartsEmptyAndOffLine)
{
    EXPECT_EQ(-1, state.GetDisplayedMovieIndex());
    EXPECT_FALSE(state.IsSessionActive() || state.NeedsSaving());
    EXPECT_TRUE(state.IsSaved());
    EXPECT_TRUE(state.IsLeftFrameActive() && state.exportingEncryptedMediaLocked && state.IsRoomOpen());
    EXPECT_TRUE(state.IsOffline() && !state.IsGuest() && state.AllMoviesLocated());
    EXPECT_EQ("offline", state.ownUserId.Copy());
    EXPECT_EQ(2, state.drawingTool);
}

TEST_F(Session, ShowsTheActiveOneOfTwoComparedItems)
{
    AddItems(state.playList, "ab");
    state.currentMovieIndex = 0;
    state.leftFrameActive = false;
    EXPECT_EQ(0, state.GetDisplayedMovieIndex());
    LinkItems(state.playList, 0, 1);
    EXPECT_EQ(1, state.GetDisplayedMovieIndex());
    StoredItem(state.playList, 0).linkedHash = "gone";
    EXPECT_EQ(-1, state.GetDisplayedMovieIndex());
    state.leftFrameActive = true;
    EXPECT_EQ(0, state.GetDisplayedMovieIndex());
}

TEST_F(Session, AsksThePlayOrder)
{
    AddItems(state.playList, "aba");
    state.currentMovieIndex = 2;
    EXPECT_EQ(2, state.CountMoviesNamed("a"));
    EXPECT_FALSE(state.HasMovieNamed("c") || state.AllMoviesLocated() || state.IsCurrentMovieLocated());
    state.playList.SetMoviePath(2, "/a");
    EXPECT_TRUE(state.IsCurrentMovieLocated());
}

// -- Annotations

TEST_F(Session, LocksItsAnnotations)
{
    const LockedStore store = state.GetDisplayStore();
    EXPECT_TRUE(state.GetDisplayStore() && state.TryGetDisplayStore());
    EXPECT_FALSE(std::async(std::launch::async, [&] { return bool(state.TryGetDisplayStore()); }).get());
}

TEST_F(Session, ErasesWhatTheCurrentViewShows)
{
    state.MarkSaved();
    state.AddDisplayEntry(0, 5, MakeLine("a"));
    state.AddDisplayEntry(0, 5, MakeLine("b", 1, {1, 2, 90}));
    state.AddDisplayEntry(0, 6, MakeLine("c"));
    EXPECT_FALSE(state.IsSaved());
    EXPECT_THAT(state.GetChangedFrames(0), ElementsAre(5, 6));
    state.linesInProgress = {{"ann", {{0, 5}, "a"}}, {"bob", {{0, 6}, "c"}}};

    state.EraseAllDrawingsOnFrame(0, 5);
    EXPECT_FALSE(state.FindDisplayEntry("a"));
    EXPECT_TRUE(state.FindDisplayEntry("b"));
    EXPECT_THAT(state.GetChangedFrames(0), ElementsAre(5, 6)) << "b is in no saved picture yet";
    EXPECT_FALSE(state.linesInProgress.contains("ann"));
    EXPECT_TRUE(state.linesInProgress.contains("bob")) << "the stroke on another frame goes on";

    state.view->is360 = true;
    state.EraseAllDrawingsOnFrame(0, 5);
    state.EraseAllDrawingsOnFrame(0, 6);
    EXPECT_FALSE(state.FindDisplayEntry("b"));
    EXPECT_TRUE(state.FindDisplayEntry("c"));
    EXPECT_THAT(state.GetChangedFrames(0), ElementsAre(6));
}

TEST_F(Session, ForgetsStrokesWhoseDrawingIsGone)
{
    for (const char* const id : {"a", "b"})
        state.AddDisplayEntry(0, 5, MakeLine(id));
    state.AddDisplayEntry(1, 5, MakeLine<EraseDisplayEntry>("c"));
    state.linesInProgress = {{"ann", {{0, 5}, "a"}}, {"bob", {{0, 5}, "b"}}};
    state.erasersInProgress = {{"ann", {{1, 5}, "c"}}};
    EXPECT_TRUE(state.DeleteDisplayEntry("a"));
    EXPECT_FALSE(state.DeleteDisplayEntry("a"));
    EXPECT_EQ(1u, state.linesInProgress.count("bob") + state.linesInProgress.count("ann"));
    state.RemoveMovieAnnotations(1);
    EXPECT_TRUE(state.erasersInProgress.empty());
    EXPECT_FALSE(state.HasChangedFrames(1));
}

TEST_F(Session, UndoesAndRedoes)
{
    Draw(MakeText("t"));
    Draw(MakeArrow("a", "t"));
    state.MarkSaved();
    state.changedFrames.clear();
    EXPECT_EQ("a", state.Undo({0, 5}));
    EXPECT_THAT(state.GetChangedFrames(0), ElementsAre(5)) << "its saved picture still shows a";
    EXPECT_FALSE(state.IsSaved());
    EXPECT_EQ("t", state.Undo({0, 5}));
    EXPECT_EQ("", state.Undo({0, 5}));
    state.changedFrames.clear();

    const SessionState::Redone text = state.Redo({0, 5});
    EXPECT_EQ("t", text.entry->objectId);
    EXPECT_FALSE(text.arrow);
    EXPECT_EQ("a", state.Redo({0, 5}).entry->objectId);
    EXPECT_FALSE(state.Redo({0, 5}).entry);
    EXPECT_THAT(state.GetChangedFrames(0), ElementsAre(5));
}

TEST_F(Session, TellsWhichArrowToAttachAgain)
{
    state.AddDisplayEntry(0, 5, MakeArrow("a", "t"));
    Draw(MakeText("t"));
    state.Undo({0, 5});
    const SessionState::Redone redone = state.Redo({0, 5});
    EXPECT_EQ("a", redone.arrow->objectId);
    EXPECT_EQ("t", redone.arrow->linkId);
}

TEST_F(Session, UndoesNothingThatAPeerHasRemoved)
{
    Draw(MakeLine("a"));
    Draw(MakeLine("b"));
    state.DeleteDisplayEntry("b");
    EXPECT_EQ("a", state.Undo({0, 5}));
    EXPECT_TRUE(state.CanRedo({0, 5}));
    state.ClearUndo();
    EXPECT_FALSE(state.CanUndo({0, 5}) || state.CanRedo({0, 5}));
}

TEST_F(Session, MarksFramesAsChanged)
{
    AddItems(state.playList, "ab");
    state.GetDisplayStore()->SetFrameMarker(0, 9, {"ann", "x", "Label"});
    state.GetDisplayStore()->AddEntry(1, 3, MakeLine("a"));
    EXPECT_FALSE(state.HasChangedFrames(0) || state.HasChangedFrames(1));
    state.MarkSaved();
    state.MarkMovieFramesChanged(2);
    state.MarkMovieFramesChanged(0);
    EXPECT_TRUE(state.IsSaved()) << "the pictures of frames are no part of the session";
    EXPECT_THAT(state.GetChangedFrames(0), ElementsAre(9));
    state.RebuildChangedFrames();
    EXPECT_THAT(state.GetChangedFrames(1), ElementsAre(3));
    EXPECT_TRUE(state.HasChangedFrames(1));
}

// -- Sequences

TEST_F(Session, CountsFramesThroughASequence)
{
    AddItems(state.playList, "abr");
    StoredItem(state.playList, 2).fileName = "cut.ref";
    state.currentMovieIndex = 2;
    const SequenceParts parts{{{0, 10, 5}, {1, 20, 0}, {0, 10, 5}}};
    state.sequence.Set(parts);
    EXPECT_EQ(std::make_pair(MovieIndex(0), 5), parts.SequenceFrameToMovieFrame(0));
    EXPECT_EQ(std::make_pair(MovieIndex(1), 0), parts.SequenceFrameToMovieFrame(10));
    EXPECT_EQ(std::make_pair(MovieIndex(0), 14), parts.SequenceFrameToMovieFrame(39));
    EXPECT_EQ(std::make_pair(MovieIndex(-1), -1), parts.SequenceFrameToMovieFrame(40));
    EXPECT_EQ(std::make_pair(MovieIndex(-1), -1), parts.SequenceFrameToMovieFrame(-1));
    EXPECT_EQ(12, parts.MovieFrameToSequenceFrame(1, 2));
    EXPECT_EQ(-1, parts.MovieFrameToSequenceFrame(7, 2));
    EXPECT_THAT(parts.GetStartFrames(), ElementsAre(10, 30));

    state.AddDisplayEntry(0, 4, MakeLine("a"));  // in the handle
    state.AddDisplayEntry(0, 14, MakeLine("b")); // shown twice
    state.AddDisplayEntry(0, 15, MakeLine("c")); // behind the end
    state.GetDisplayStore()->SetFrameMarker(1, 3, {"ann", "x", "Label"});
    EXPECT_THAT(state.GetSequenceAnnotatedFrames(), ElementsAre(9, 13, 39));
    EXPECT_THAT(state.GetSequenceDrawingFrames(), ElementsAre(9, 39));
    EXPECT_EQ(13, state.NextSequenceAnnotatedFrame(9));
    EXPECT_EQ(9, state.NextSequenceAnnotatedFrame(39));
    EXPECT_EQ(39, state.PreviousSequenceAnnotatedFrame(9));
    state.sequence.Set({});
    EXPECT_EQ(-1, state.NextSequenceAnnotatedFrame(9));
}

TEST(SequencePartsTest, FindAPictureAgainWhenTheFilmsHaveChanged)
{
    const SequenceParts before{{{0, 10, 5}, {1, 20, 0}, {2, 10, 0}}};
    const struct {
        const char* name;
        SequenceParts now;
        int frame, found;
    } cases[] = {
        {"moved", {{{1, 20, 0}, {0, 10, 5}, {2, 10, 0}}}, 12, 2},
        {"trimmed", {{{0, 10, 5}, {1, 8, 4}, {2, 10, 0}}}, 15, 11},
        {"cut away", {{{0, 10, 5}, {1, 8, 4}, {2, 10, 0}}}, 29, 17},
        {"removed", {{{0, 10, 5}, {2, 10, 0}}}, 15, 10},
        {"new version of one", {{{0, 10, 5}, {7, 22, 0}, {2, 10, 0}}}, 15, 15},
        {"new versions of all", {{{6, 17, 0}, {7, 22, 0}, {8, 12, 0}}}, 12, 19},
        {"a shorter one", {{{6, 17, 0}, {7, 4, 0}, {8, 12, 0}}}, 29, 20},
        {"moved to where another film was", {{{7, 10, 0}, {0, 10, 5}, {2, 10, 0}}}, 15, 10},
        {"behind the end", {{{0, 10, 5}}}, 40, 40},
    };
    for (const auto& [name, now, frame, found] : cases)
        EXPECT_EQ(now.FindFrameAgain(before, frame), found) << name;
}

// -- Participants

TEST_F(Session, FollowsThePointersOfOthers)
{
    state.ownUserId.Set("me");
    for (const char* const userId : {"me", "ann"})
        state.AddParticipant(userId);
    state.participants["ann"].displayName = "Ann";
    state.AddParticipant("ann");
    EXPECT_EQ("Ann", state.GetParticipantLabel(state.participants["ann"], "me"));
    EXPECT_EQ("You", state.GetParticipantLabel(state.participants["me"], "me"));

    for (const char* const userId : {"me", "ann", "stranger"})
        state.SetParticipantPointer(userId, 0.5f, 0.25f);
    const auto positions = state.pointerPositions.Copy();
    ASSERT_EQ(1u, positions.size());
    EXPECT_EQ(0.25f, positions.at("ann").y);
    state.RemoveParticipantPointer("ann");
    EXPECT_TRUE(state.pointerPositions->empty());
}

// -- Saving

TEST_F(Session, GivesASnapshotThatSharesNothing)
{
    AddItems(state.playList, "abc");
    state.playList.AddGroup("g");
    StoredItem(state.playList, 1).transferAccount->url = URL("ftp://host/b");
    state.AddDisplayEntry(0, 5, MakeText("t"));
    state.userData = "data";
    state.chatText = "hi";
    state.ownUserId.Set("me");
    state.AddParticipant("me");
    state.participants["me"].displayName = "Ann";
    EXPECT_TRUE(state.NeedsSaving());

    const SessionSnapshot snapshot = state.TakeSnapshot({true,
                                                         StereoLayout_TopBottom,
                                                         StereoLayout_SideBySide,
                                                         StereoAspect_2To1,
                                                         {0.25f, 0.5f, StereoEyes_Right}});
    state.GetDisplayStore()->Edit<TextDisplayEntry>("t")->SetText("later");
    StoredItem(state.playList, 1).transferAccount->url = URL("ftp://host/later");
    state.playList.RemoveMovies({0});

    ASSERT_EQ(3u, snapshot.movies.size());
    EXPECT_EQ("ftp://host/b", snapshot.movies[1].transferAccount->url.ToString());
    EXPECT_EQ("note", snapshot.annotations.Find<TextDisplayEntry>("t")->GetText());
    EXPECT_EQ("data hi Ann g", snapshot.userData + " " + snapshot.chatText + " " + snapshot.noteUser + " " +
                                   snapshot.groups[0].name);
    EXPECT_EQ(2, snapshot.stereo.settings.eyes);
}

TEST_F(Session, IsSavedWithTheUsersOrderOfAGroupThatLacksAnItemOfItsFile)
{
    AddItems(state.playList, "ab");
    for (const MovieIndex movie : {MovieIndex(0), MovieIndex(1)})
        StoredItem(state.playList, movie).fileMovieIndex = static_cast<int>(movie.ToNumber());
    state.playList.AddGroup("g");
    state.playList.SetGroupFileIndexes("g", {0, 1, 2});
    state.playList.SetGroupMovies("g", {1, 0});
    EXPECT_EQ(state.TakeSnapshot({}).groups.at(0).movieIndexes, (std::vector<MovieIndex>{1, 0}));
}

TEST_F(Session, NeedsSavingUntilAFileHasAllOfIt)
{
    state.AddDisplayEntry(0, 5, MakeLine("a"));
    const SessionSnapshot written = state.TakeSnapshot({});
    EXPECT_TRUE(state.GetDisplayStore()->AddLinePoint("a", {0.5f, 0.5f, 1}, true));
    state.MarkWritten(written.changes);
    EXPECT_TRUE(state.NeedsSaving()) << "the stroke went on while the file was written";

    state.MarkWritten(state.TakeSnapshot({}).changes);
    state.MarkWritten(written.changes); // a slower writer
    state.SetMovieHandles(0, 1, 2);     // there is no such item
    EXPECT_FALSE(state.NeedsSaving());
    EXPECT_FALSE(state.IsSaved()) << "the user has another file";
    AddItems(state.playList, "a");
    state.MarkWritten(state.TakeSnapshot({}).changes);
    state.SetMovieHandles(0, 1, 2);
    EXPECT_TRUE(state.NeedsSaving());
}

/// The GUI thread draws, changes items and saves while the movie window's thread paints. All that belongs
/// together has one value here, so the painter sees when it gets a half of each.
TEST_F(Session, IsPaintedWhileItChanges)
{
    AddItems(state.playList, "ab");
    std::atomic<bool> isDone = false;
    std::atomic<int> painted = 0, torn = 0;
    std::thread painter([&] {
        while (!isDone) {
            if (const LockedStore store = state.TryGetDisplayStore())
                for (const IDisplayEntry* const entry : store->GetFrameEntries(0, 5))
                    if (const auto* const line = EntryAs<LineDisplayEntry>(entry))
                        for (const StrokePoint& point : line->GetPoints()) {
                            torn += point.x != point.y;
                            ++painted;
                        }
            const LockedEntry item = state.playList.GetLockedEntry(0);
            const ZoomState zoom = item->zoomState.Copy();
            torn += zoom.centreX != zoom.centreY;
        }
    });
    for (int round = 0; round < 500 || painted == 0; ++round) {
        const std::string id = std::to_string(round);
        const float value = static_cast<float>(round % 100) / 100;
        Draw(MakeLine(id));
        for (int point = 1; point < 20; ++point)
            state.GetDisplayStore()->AddLinePoint(id, {point * 0.01f, point * 0.01f, 1}, true);
        StoredItem(state.playList, 0).zoomState = ZoomState{1, value, value};
        state.TakeSnapshot({});
        if (round % 3 == 0)
            state.Undo({0, 5});
        if (round % 50 == 49)
            state.EraseAllDrawingsOnFrame(0, 5);
    }
    isDone = true;
    painter.join();
    EXPECT_EQ(torn, 0);
}
