// Settings that several people change at the same time. Each client shows at once what its own user does, and
// in the end all show the same.
#include "Lines.h"
#include "SignalRecord.h"

#include "common/foundations/GuiQueue.h"
#include "common/session/ColourSettings.h"
#include "common/session/MovieMask.h"
#include "common/session/StereoDisplaySettings.h"
#include "tests/support/RecordingCommunication.h"
#include "tests/support/StoredItem.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace
{

class Echoes : public testing::Test
{
protected:
    Echoes()
    {
        GuiQueue::Start([] {});
        program.state->playList.AddRemoteMovies({{-1, "three.mov", "aa", 3}});
    }

    std::vector<std::string> Hear(const std::string& nickname, const std::string& line)
    {
        communication.Say(nickname, line);
        return record.Take();
    }
    std::string TakeLine()
    {
        const std::string line = communication.lines.back();
        communication.lines.clear();
        return line;
    }

    const std::string room = "key@rooms";
    SessionHolder program;
    RecordingCommunication communication{program};
    SessionSender sender{communication};
    SignalRecord record;
};

} // namespace

TEST_F(Echoes, OwnLinesOnlyCountOnceSomebodyElseHasSpoken)
{
    for (const auto& change : GetEchoedChanges()) {
        const auto set = [&](int value) { change(sender, room, value); };
        std::vector<std::string> lines;
        for (const int value : {1, 2, 3, 4}) {
            set(value);
            lines.push_back(TakeLine());
        }
        SCOPED_TRACE(lines[0]);
        EXPECT_THAT(Hear("me", lines[0]), IsEmpty());
        EXPECT_THAT(Hear("ann", lines[1]), testing::SizeIs(1)); // everybody shows 2 now
        EXPECT_THAT(Hear("me", lines[1]), testing::SizeIs(1));
        EXPECT_THAT(Hear("me", lines[2]), testing::SizeIs(1));
        EXPECT_THAT(Hear("me", lines[3]), testing::SizeIs(1)); // and 4 in the end

        set(1);
        EXPECT_THAT(Hear("me", TakeLine()), IsEmpty());
    }
}

TEST_F(Echoes, AnEchoRepeatsWhatMatters)
{
    const auto confirms = [&](const std::string& line) { return Hear("me", line).empty(); };
    const auto sendZoom = [&] { sender.SendMovieZoom(room, 3, 0.5f, 0.25f, 0.75f); };
    sendZoom();
    EXPECT_TRUE(confirms("MOVIE_ZOOM;3;0.250005;0.749995;0.5"));
    sendZoom();
    EXPECT_FALSE(confirms("MOVIE_ZOOM;3;0.2501;0.75;0.5"));
    sender.Send360CameraSettings(room, true, 75);
    EXPECT_TRUE(confirms("360_CAMERA_SETTINGS;1;5;6;75"));
    sender.SendCompareMode(room, CompareMode_SideBySide, 0.12345f); // three decimals travel
    EXPECT_TRUE(confirms("COMPARE_MODE;0;0.123"));

    ColourSettings settings;
    settings.gamma = 2;
    settings.tint = 3;
    sender.SendColourSettingsV27(room, 3, settings);
    EXPECT_TRUE(confirms("COLOUR_SETTINGS_V19;3;0;0;0;0;0;0;0;0;0;0;2;0;1;0;0")); // it has no tint

    MovieMask mask;
    mask.SetEnabled(true);
    mask.SetRatio(16, 9);
    sender.SendMovieMaskV21(room, 3, mask);
    EXPECT_TRUE(confirms("MOVIE_MASK_V21;3;0;0;1;1;1;1;0;0")); // untouched: says nothing
    EXPECT_TRUE(confirms("MOVIE_MASK_V21;3;1;0;1;16;9;1;0;0"));
    EXPECT_FALSE(confirms("MOVIE_MASK_V21;3;1;0;1;16;9;1;0;0"));
}

TEST_F(Echoes, AnUntouchedMaskDoesNotHoldUpTheNext)
{
    MovieMask mask;
    sender.SendMovieMaskV21(room, 3, mask);
    const std::string untouched = TakeLine();
    mask.SetEnabled(true);
    mask.SetRatio(16, 9);
    sender.SendMovieMaskV21(room, 3, mask);
    EXPECT_THAT(Hear("me", untouched), IsEmpty());
    EXPECT_THAT(Hear("me", TakeLine()), IsEmpty());
}

TEST_F(Echoes, EachNoteWaitsForItsOwnText)
{
    sender.SendTextUpdateText(room, "x:1", "a");
    sender.SendTextUpdateText(room, "x:2", "b");
    EXPECT_THAT(Hear("ann", "TEXT_UPDATE_TEXT;\"x:2\";\"c\";0"), testing::SizeIs(1));
    EXPECT_THAT(Hear("me", "TEXT_UPDATE_TEXT;\"x:1\";\"a\";0"), IsEmpty());
    EXPECT_THAT(Hear("me", "TEXT_UPDATE_TEXT;\"x:2\";\"b\";0"), testing::SizeIs(1));
}

TEST_F(Echoes, EachItemWaitsForItsOwnZoom)
{
    sender.SendMovieZoom(room, 3, 0.5f, 0.5f, 0.5f);
    const std::string own = TakeLine();
    EXPECT_THAT(Hear("ann", "MOVIE_ZOOM;4;0.250000;0.500000;0.500000"), testing::SizeIs(1));
    EXPECT_THAT(Hear("me", own), IsEmpty());
}

/// Most servers do not stop it, and then the own lines behind it are echoes as ever.
TEST_F(Echoes, WhatTheServerMaySayIsNotWaitedFor)
{
    program.state->currentMovieIndex = 3;
    for (const int first : {0, 1}) {
        sender.SendMovieLocated(room, 3);
        TakeLine();
        std::vector<std::string> steps;
        for (const int frame : {first, 2, 3}) {
            sender.SendState(room, 0, frame);
            steps.push_back(TakeLine());
        }
        for (const std::string& step : steps)
            EXPECT_THAT(Hear("me", step), IsEmpty()) << step;
    }
}

/// Some servers start it anew, which they say in this client's name.
TEST_F(Echoes, FindingTheCurrentItemStopsIt)
{
    program.state->currentMovieIndex = 3;
    sender.SendMovieLocated(room, 3);
    EXPECT_THAT(Hear("me", "STATE;0.000000;0"), IsEmpty());
    sender.SendMovieLocatedOnly(room, 3);
    sender.SendMovieLocated(room, 4);
    EXPECT_THAT(Hear("me", "STATE;0.000000;0"), testing::SizeIs(1));
}

/// Lines that were lost with an earlier connection: what the history says is what counts.
TEST_F(Echoes, NothingIsExpectedAfterJoiningAgain)
{
    sender.SendState(room, 0, 100);
    communication.JoinSessionRoomQuietly("KEY@rooms", "suffix");
    EXPECT_THAT(Hear("me", TakeLine()), ElementsAre("PlayState key@rooms 0 100"));
}
