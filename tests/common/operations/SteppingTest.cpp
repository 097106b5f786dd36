// From one item or annotated frame to the next.
#include "TestSession.h"

#include "common/annotations/CircleDisplayEntry.h"
#include "common/operations/ShownFrames.h"
#include "tests/support/StoredItem.h"

#include <functional>

using testing::ElementsAre;
using testing::IsEmpty;

namespace
{

class Stepping : public TestSession
{
protected:
    Stepping()
    {
        AddItems(3);
        for (const MovieIndex movie : MovieIndexes{0, 1, 2}) {
            home.Put(std::to_string(movie.ToNumber()), "10 10 100");
            Item(movie).fullPathFileName = home / std::to_string(movie.ToNumber());
            Item(movie).totalFrames = 100;
            Item(movie).outFrame = 99;
            Item(movie).inFrame = 0;
        }
        state.currentMovieIndex = 0;
        view.media = home / "0";
        Item(2).lastDisplayedFrame = 30;
    }
    /// What the others hear of a command, and where it leads.
    std::vector<std::string> After(void (SessionOperations::*command)())
    {
        Clear();
        std::invoke(command, operations);
        return Sent();
    }
    void Draw(MovieIndex movie, int frame, float horizontal = DrawingCamera::NoAngle)
    {
        auto circle = std::make_unique<CircleDisplayEntry>(own, QVBox2<float>{0, 0, 1, 1}, 255,
                                                           std::to_string(++drawings));
        circle->camera = {horizontal, horizontal == DrawingCamera::NoAngle ? horizontal : 0.5f, 90};
        state.AddDisplayEntry(movie, frame, std::move(circle));
    }

    using Do = SessionOperations;
    int drawings = 0;
};

} // namespace

TEST_F(Stepping, PausesAndGoesToTheNextItem)
{
    view.speed = 1;
    view.frame = 12;
    EXPECT_THAT(After(&Do::GoToPreviousMediaFile), ElementsAre("STATE;0.000000;12", "CHANGE_MOVIE;2;30"));
    EXPECT_THAT(After(&Do::GoToPreviousMediaFile), ElementsAre("CHANGE_MOVIE;1;0")) << "it was paused";
    EXPECT_THAT(After(&Do::GoToNextMediaFile), ElementsAre("CHANGE_MOVIE;2;30"));
    EXPECT_THAT(After(&Do::GoToNextMediaFile), ElementsAre("CHANGE_MOVIE;0;12"));
    state.currentMovieIndex = MovieIndex_Invalid; // as when somebody has removed the item
    EXPECT_THAT(After(&Do::GoToPreviousMediaFile), ElementsAre("CHANGE_MOVIE;2;30"));
    state.currentMovieIndex = MovieIndex_Invalid;
    EXPECT_THAT(After(&Do::GoToNextMediaFile), ElementsAre("CHANGE_MOVIE;0;12"));

    operations.AddPlaylistGroup("Day 1");
    operations.AddMoviesToGroup("Day 1", {1, 2});
    state.playList.SetCurrentGroupName("Day 1");
    EXPECT_THAT(After(&Do::GoToNextMediaFileInGroup), ElementsAre("CHANGE_MOVIE;1;0")) << "was outside";
    EXPECT_THAT(After(&Do::GoToPreviousMediaFileInGroup), ElementsAre("CHANGE_MOVIE;2;30"));
    EXPECT_THAT(After(&Do::GoToNextMediaFileInGroup), ElementsAre("CHANGE_MOVIE;1;0"));

    state.phase = SessionPhase::Entering;
    EXPECT_THAT(After(&Do::GoToNextMediaFile), IsEmpty());
}

TEST_F(Stepping, OnlyWhereKeysLeadThatWereTypedAheadIsOpened)
{
    operations.GoToNextMediaFile();
    EXPECT_EQ(view.media, home / "1");
    operations.GoToNextMediaFile();
    operations.GoToNextMediaFile();
    operations.GoToPreviousMediaFile();
    EXPECT_EQ(view.media, "");
    RunQueue();
    EXPECT_EQ(view.media, home / "2");
    EXPECT_EQ(view.frame, 30) << "where it was left";
}

TEST_F(Stepping, PlayingBeginsAnewWhereThereIsNothingLeftToPlay)
{
    const struct {
        bool playsRange; ///< 20 to 49
        int from;
        float rate;
        int expected;
    } cases[] = {{false, 98, 1, 98}, {false, 99, 1, 0}, {false, 1, -1, 1}, {false, 0, -1, 99},
                 {true, 48, 1, 48},  {true, 49, 1, 20}, {true, 60, 1, 20}, {true, 5, 1, 20},
                 {true, 21, -1, 21}, {true, 20, -1, 49}};
    Item(0).inFrame = 20;
    Item(0).outFrame = 49;
    for (const auto& [playsRange, from, rate, expected] : cases) {
        Item(0).playOnlyRange = playsRange;
        view.frame = from;
        operations.Play(rate);
        EXPECT_EQ(view.frame, expected) << from << " at " << rate << (playsRange ? " in the range" : "");
    }
}

TEST_F(Stepping, GoesThroughASequence)
{
    EXPECT_THAT(After(&Do::GoToNextMediaFileInSequence), IsEmpty()) << "it is none";
    Item(0).fileName = "cut.ref";
    state.sequence->parts = {{1, 40, 0}, {2, 50, 0}, {1, 10, 0}};
    view.frame = 45;
    EXPECT_THAT(After(&Do::GoToNextMediaFileInSequence), ElementsAre("STATE;0.000000;90"));
    EXPECT_THAT(After(&Do::GoToNextMediaFileInSequence), ElementsAre("STATE;0.000000;0"));
    EXPECT_THAT(After(&Do::GoToPreviousMediaFileInSequence), ElementsAre("STATE;0.000000;90"));
    EXPECT_THAT(After(&Do::GoToPreviousMediaFileInSequence), ElementsAre("STATE;0.000000;40"));
}

TEST_F(Stepping, GoesThroughAnnotatedFrames)
{
    EXPECT_THAT(After(&Do::GoToNextAnnotation), IsEmpty());
    Draw(0, 20);
    Draw(0, 60);
    Draw(1, 40);
    EXPECT_THAT(After(&Do::GoToNextAnnotation), ElementsAre("STATE;0.000000;20"));
    EXPECT_THAT(After(&Do::GoToNextAnnotation), ElementsAre("STATE;0.000000;60"));
    EXPECT_THAT(After(&Do::GoToNextAnnotation), ElementsAre("STATE;0.000000;20"));
    EXPECT_THAT(After(&Do::GoToPreviousAnnotation), ElementsAre("STATE;0.000000;60"));
    Draw(0, 120); // the film was longer when somebody drew there
    EXPECT_THAT(After(&Do::GoToNextAnnotation), ElementsAre("STATE;0.000000;20"));
    EXPECT_THAT(After(&Do::GoToPreviousAnnotation), ElementsAre("STATE;0.000000;60"));

    Item(0).linkedHash = Item(1).hash;
    view.secondaryMedia = true;
    EXPECT_THAT(After(&Do::GoToPreviousAnnotation), ElementsAre("STATE;0.000000;40"));

    Draw(1, 90); // of the longer film, and never shown
    Item(0).totalFrames = 50;
    EXPECT_THAT(After(&Do::GoToNextAnnotation), ElementsAre("STATE;0.000000;20"));
    EXPECT_THAT(After(&Do::GoToPreviousAnnotation), ElementsAre("STATE;0.000000;40"));
}

TEST_F(Stepping, AShorterComparedItemIsLookedAtOnItsLastFrame)
{
    SessionController& controller = *session.controller;
    Item(0).linkedHash = Item(1).hash;
    Item(1).totalFrames = 48;
    view.secondaryMedia = true;
    view.frame = 80;
    EXPECT_THAT(GetShownFrames(controller), ElementsAre(FrameIdentifier{0, 80}, FrameIdentifier{1, 47}));
    EXPECT_EQ(GetFrameLookedAt(controller), (FrameIdentifier{0, 80}));
    state.leftFrameActive = false;
    EXPECT_EQ(GetFrameLookedAt(controller), (FrameIdentifier{1, 47}));
    view.secondaryMedia = false; // its file is missing
    EXPECT_EQ(GetFrameLookedAt(controller), (FrameIdentifier{0, 80}));
}

TEST_F(Stepping, ShowsAllViewsOfARoundFrameFirst)
{
    state.view->is360 = true;
    state.view->fieldOfView360 = 75;
    for (const float angle : {1, 2, 3})
        Draw(0, 20, angle);
    Draw(0, 60, 4);
    using Lines = std::vector<std::string>;
    EXPECT_EQ(After(&Do::GoToNextAnnotation), (Lines{"STATE;0.000000;20", "360_CAMERA_SETTINGS;1;0;0;90",
                                                     "360_CAMERA_MOVIE;0;1.000000;0.500000"}));
    EXPECT_EQ(After(&Do::GoToNextAnnotation), Lines{"360_CAMERA_MOVIE;0;2.000000;0.500000"});
    EXPECT_EQ(After(&Do::GoToNextAnnotation), Lines{"360_CAMERA_MOVIE;0;3.000000;0.500000"});
    EXPECT_EQ(After(&Do::GoToNextAnnotation),
              (Lines{"STATE;0.000000;60", "360_CAMERA_MOVIE;0;4.000000;0.500000"}));
    EXPECT_EQ(After(&Do::GoToPreviousAnnotation),
              (Lines{"STATE;0.000000;20", "360_CAMERA_MOVIE;0;3.000000;0.500000"}));
    EXPECT_EQ(After(&Do::GoToPreviousAnnotation), Lines{"360_CAMERA_MOVIE;0;2.000000;0.500000"});

    Item(0).fileName = "cut.ref";
    state.sequence->parts = {{1, 40, 0}, {2, 50, 0}};
    Draw(2, 10, 5);
    EXPECT_EQ(After(&Do::GoToNextAnnotation),
              (Lines{"STATE;0.000000;50", "360_CAMERA_MOVIE;0;5.000000;0.500000"}));
}
