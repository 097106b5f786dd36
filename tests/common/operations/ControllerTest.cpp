// How the others play and look at the session, and what becomes of it.
#include "TestSession.h"

#include "common/operations/MediaAvailability.h"
#include "common/operations/SessionControllerContainer.h"
#include "common/protocol/SignalCentre.h"
#include "tests/support/StoredItem.h"

#include <numeric>

using testing::ElementsAre;
using testing::IsEmpty;

using Controller = TestSession;

TEST_F(Controller, LooksAtItemsAsTheOthersDo)
{
    AddItems(2);
    operations.SelectMovie(0);
    Item(0).colourSettings.lutPath = "/mine.cube";
    Item(0).colourSettings.applyColourGradingLUTToAllMovies = true;
    Item(0).movieMask->SetMovieSize(1920, 1080);
    Item(0).movieMask->SetMoving(true);
    Clear();
    Say("COLOUR_SETTINGS_V27;0;0;0.5;0;0;0;0;0;0;0;0;0;0;1;0;0;0;0;0");
    Say("MOVIE_MASK_V21;0;0;1;0.5;16;9;0.5;0.5;0.5");
    Say("MOVIE_ASPECT;0;1;2;1;1;1");
    Say("MOVIE_ZOOM;0;0.25;0.75;0.5");
    Say("FLIPFLOP_MOVIE;0;1;0");
    Say("360_CAMERA_MOVIE;0;0.5;0.25");
    Say("MOVIE_HANDLE;0;3;4");
    Say("SET_MOVIE_PLAY_RANGE;0;5;9;1");
    Say("MOVIE_USERDATA;0;\"shot+7\"");
    Say("MOVIE_ZOOM;7;0.25;0.75;0.5"); // there is none
    const MovieListEntry& item = Item(0);
    EXPECT_EQ(item.colourSettings.offsetAll, 0.5f);
    EXPECT_EQ(item.colourSettings.lutPath, "/mine.cube") << "files of this client stay";
    EXPECT_TRUE(item.colourSettings.applyColourGradingLUTToAllMovies);
    EXPECT_EQ(item.movieMask.Copy().GetWidth(), 16);
    EXPECT_EQ(item.movieMask.Copy().GetMovieWidth(), 1920) << "so does the size of its own copy";
    EXPECT_TRUE(item.movieMask.Copy().IsMoving());
    EXPECT_EQ(item.aspectRatioModifiers.Copy().sourceWidth, 2);
    EXPECT_EQ(item.zoomState.Copy(), (ZoomState{0.5f, 0.25f, 0.75f}));
    EXPECT_TRUE(item.enableFlip && !item.enableFlop);
    EXPECT_EQ(state.cameraPitch, 0.5f);
    EXPECT_EQ(state.cameraYaw, 0.25f);
    EXPECT_EQ(item.inHandle, 3);
    EXPECT_EQ(item.GetLastPlayFrame(), 9);
    EXPECT_EQ(item.userData, "shot 7");
    EXPECT_EQ(std::ranges::count(view.changes, SessionChange::Mask), 1);
    Say("MOVIE_HANDLE;1;-1;-1"); // a new item has none: nobody's sequence has to be put together again
    EXPECT_EQ(std::ranges::count(view.changes, SessionChange::Handles), 1);
    Say("MOVIE_MASK_V21;1;0;1;0.5;16;9;0.5;0.5;0.5"); // not the shown one
    EXPECT_EQ(std::ranges::count(view.changes, SessionChange::Mask), 1);
}

TEST_F(Controller, PicturesAreToBeSavedAnewWhenTheirItemLooksDifferent)
{
    AddItems(1);
    state.GetDisplayStore()->SetFrameMarker(0, 3, {"ann", "x", "Label"});
    for (const char* const line :
         {"COLOUR_SETTINGS_V27;0;0;0.5;0;0;0;0;0;0;0;0;0;0;1;0;0;0;0;0",
          "MOVIE_MASK_V21;0;0;1;0.5;16;9;0.5;0.5;0.5", "MOVIE_ASPECT;0;1;2;1;1;1", "FLIPFLOP_MOVIE;0;1;0"}) {
        state.changedFrames.clear();
        Say(line);
        EXPECT_TRUE(state.HasChangedFrames(0)) << line;
    }
}

TEST_F(Controller, TheHistoryTellsWhoHasSaidWhatButNotWhen)
{
    state.phase = SessionPhase::Replaying;
    Say("USER_INFO;Zo%C3%AB;255", "gone");
    Say("CHAT;too+dark", "gone");
    state.phase = SessionPhase::Live;
    EXPECT_EQ(state.chatText, "Zoë\n\2too dark\n\n\3");
    EXPECT_EQ(state.participants.size(), 2u);
    Say("CHAT;yes");
    EXPECT_THAT(state.chatText, testing::EndsWith("M) Guest\n\2yes\n\n\3"));
}

TEST_F(Controller, PlaysOnWhereItIsWhenTheRateChanges)
{
    AddItems(1);
    home.Put("a", "10 10 100");
    state.playList.SetMoviePath(0, home / "a");
    operations.SelectMovie(0);
    ASSERT_TRUE(view.IsMediaOpen());
    Say("STATE;0;7");
    Say("PLAYBACK_RATE_MOVIE;0;2");
    EXPECT_EQ(view.speed, 0) << "paused stays paused";
    Say("STATE;1;8");
    Say("PLAYBACK_RATE_MOVIE;0;0.5");
    EXPECT_EQ(view.speed, 0.5f);
    EXPECT_EQ(view.frame, 8);
    EXPECT_EQ(Item(0).lastDisplayedFrame, 8);
}

TEST_F(Controller, ViewsIn360DegreesOrInStereo)
{
    state.view->stereoEnabled = true;
    Say("360_CAMERA_SETTINGS;1;0;0;75");
    EXPECT_TRUE(state.view->is360 && !state.view->stereoEnabled);
    EXPECT_EQ(state.view->fieldOfView360, 75);
    EXPECT_FALSE(view.Was("DeleteMovieTextures")) << "there is no picture";
    AddItems(1);
    operations.SelectMovie(0);
    Say("360_CAMERA_SETTINGS;1;0;0;80");
    EXPECT_FALSE(view.Was("DeleteMovieTextures"));
    Say("360_CAMERA_SETTINGS;0;0;0;80");
    EXPECT_TRUE(view.Was("DeleteMovieTextures"));
    EXPECT_FALSE(view.Was("ReloadCurrentMovie"));
    AddItems(2);
    LinkItems(state.playList, 0, 1);
    Say("360_CAMERA_SETTINGS;1;0;0;80");
    EXPECT_TRUE(view.Was("ReloadCurrentMovie")) << "without the compared picture";
    Say("STEREO_DISPLAY_SETTINGS_V16;0.25;0.75;2");
    Say("COMPARE_MODE;1;0.250");
    Say("GHOSTING_MODE;1;3;4");
    EXPECT_EQ(state.view->stereo, (StereoDisplaySettings{0.25f, 0.75f}));
    EXPECT_EQ(state.view->compareOpacity, 0.25f);
    EXPECT_TRUE(state.view->ghosting);
    EXPECT_EQ(Preferences::GetInstance()->GhostPostFrame, 4);
}

TEST_F(Controller, WaitsWhileAHistoryIsReplayed)
{
    AddItems(1);
    view.media = "open";
    EXPECT_TRUE(controller.CanPlay());
    Say("REPLAY_START_V13", "me");
    EXPECT_FALSE(controller.CanPlay());
    EXPECT_THAT(Sent(), ElementsAre("LOOP_MODE;0"));
    Say("MOVIE_LOCATED;0", "me"); // on an earlier visit, from another computer
    Say("REPLAY_STOP_V13", "me");
    EXPECT_TRUE(controller.CanPlay());
    EXPECT_THAT(Item(0).usersWhoHaveLocatedThis, IsEmpty());
    EXPECT_EQ(Sent().back(), "MOVIE_UNLOCATED;0");
    Clear();
    state.isOwner = false;
    Say("REPLAY_START_V13", "me");
    EXPECT_THAT(Sent(), IsEmpty()) << "a guest takes what the session has";
}

TEST_F(Controller, KnowsItsRoom)
{
    state.sessionFilePath = "/old.qvj";
    const SignalCentre& signals = SignalCentre::GetInstance();
    signals.RoomSubjectChanged("key@rooms", "Untitled");
    EXPECT_EQ(state.sessionFilePath, "/old.qvj") << "opened while the user was making the room";
    state.isOwner = false;
    signals.RoomSubjectChanged("other@rooms", "Other");
    EXPECT_EQ(state.subject, "Untitled");
    signals.RoomSubjectChanged("key@rooms", "Reel");
    EXPECT_EQ(state.subject + state.sessionFilePath, "Reel");

    signals.RoomDestroyed("other@rooms");
    EXPECT_TRUE(state.IsRoomOpen());
    signals.RoomDestroyed("key@rooms");
    signals.RoomDestroyed("key@rooms");
    EXPECT_FALSE(state.IsRoomOpen());
    EXPECT_EQ(view.Count("OnReviewClosed"), 1);

    Say("USER_INFO;\"Ben+B.\";255");
    Say("USER_INFO;\"Nobody\";255", "stranger");
    EXPECT_EQ(state.participants[ben].displayName, "Ben B.");
    EXPECT_EQ(state.participants.size(), 2u);
}

TEST_F(Controller, LocksWhatGuestsMayDo)
{
    controller.SetGuestControl(false);
    controller.SetDrawingControl(true);
    controller.SetExportingEncryptedMediaLocked(false);
    EXPECT_THAT(Sent(), ElementsAre("LOCK_GUESTS;1", "LOCK_DRAWING;0", "LOCK_EXPORTING_ENCRYPTED_MEDIA;0"));
    EXPECT_FALSE(controller.AreGuestsAllowed());
    Say("LOCK_GUESTS;0");
    Say("LOCK_DRAWING;1");
    Say("LOCK_EXPORTING_ENCRYPTED_MEDIA;1");
    EXPECT_TRUE(controller.AreGuestsAllowed());
    EXPECT_FALSE(controller.IsDrawingAllowed());
    EXPECT_TRUE(controller.IsExportingEncryptedMediaLocked());
}

TEST_F(Controller, ShowsTimes)
{
    AddItems(2);
    MovieListEntry& item = Item(0);
    item.totalFrames = 250;
    item.durationScale = item.framesPerSecond = 25;
    std::vector<int64_t> times(250);
    std::iota(times.begin(), times.end(), 0);
    item.frameTimes = times;
    item.startTimecode = "01:00:00:00";
    const struct {
        TimeDisplay mode;
        MovieIndex movie;
        int frame;
        bool withCount;
        const char* text;
    } cases[] = {{TimeDisplay_FrameNumber, 0, 0, false, "1"},
                 {TimeDisplay_FrameNumber, 0, 0, true, "1/250"},
                 {TimeDisplay_Time, 0, 30, true, "00:00:01.200"},
                 {TimeDisplay_Timecode, 0, 30, true, "00:00:01:05"},
                 {TimeDisplay_EmbeddedTimecode, 0, 0, true, "01:00:00:00"},
                 {TimeDisplay_EmbeddedTimecode, 0, 30, true, "01:00:01:05"},
                 {TimeDisplay_EmbeddedTimecode, 1, 1, true, "Not Available"},
                 {TimeDisplay_FrameNumber, -1, 0, true, ""},
                 {TimeDisplay_FrameNumber, 0, -1, true, ""},
                 {TimeDisplay_FrameNumber, 9, 1, true, ""}};
    for (const auto& c : cases)
        EXPECT_EQ(controller.FormatTimeDisplay(c.mode, c.movie, c.frame, c.withCount), c.text);

    // A frame of an item that the shown sequence plays counts from the beginning of the sequence.
    Item(1).fileName = "all.ref1,2.ref";
    state.currentMovieIndex = 1;
    state.sequence->parts = {{5, 40, 0}, {0, 250, 10}};
    EXPECT_EQ(controller.FormatTimeDisplay(TimeDisplay_FrameNumber, 0, 12, false), "43");
    EXPECT_EQ(controller.FormatTimeDisplay(TimeDisplay_EmbeddedTimecode, 1, 42, false), "01:00:00:12")
        << "that of the film which the sequence shows there";
}

TEST_F(Controller, GoesThroughTheWaysToShowTimes)
{
    AddItems(1);
    operations.SelectMovie(0);
    for (const int mode : {1, 2, 0, 1}) { // no timecode in the file
        controller.CycleTimeDisplayMode();
        EXPECT_EQ(controller.GetTimeDisplayMode(), mode);
        EXPECT_EQ(Preferences::GetInstance()->TimeDisplayType, mode);
    }
    Item(0).startTimecode = "01:00:00:00";
    controller.SetTimeDisplayMode(TimeDisplay_EmbeddedTimecode);
    EXPECT_FALSE(controller.ValidateTimeDisplayMode());
    EXPECT_EQ(SessionController::GetTimeDisplayTitle(static_cast<TimeDisplay>(4)), "");
}

TEST_F(Controller, HearsNothingMoreOnceItHasEnded)
{
    const SessionControllerContainer container(session.controller);
    const std::shared_ptr<SessionState> left = container.GetSessionState();
    EXPECT_EQ(container.SessionKey() + " " + container.SessionAddress(), "key key@rooms");
    session.controller.reset();
    SignalCentre::GetInstance().LockGuests("key@rooms", true);
    EXPECT_FALSE(left->guestsLocked);
    EXPECT_THROW(container.GetSessionController(), std::bad_weak_ptr);
}

TEST_F(Controller, TellsWhatIsWrongWithTheSession)
{
    StatusTextOperations& status = controller.GetStatusText();
    AddItems(1);
    operations.SelectMovie(0);
    status.SetStatusText(""); // ends the text about the new item
    EXPECT_EQ(view.status, "2 participants have not located this media file.");
    Say("MOVIE_LOCATED;0");
    EXPECT_EQ(view.status, "One participant has not located this media file.");
    status.SetStatusText("Looking for media in /a...", {0, 0, 0}, true);
    EXPECT_EQ(view.status, "Looking for media in /a...");
    status.SetStatusText("", {0, 0, 0}, true);
    state.phase = SessionPhase::Closed;
    status.RefreshStatusText();
    EXPECT_EQ(view.status, "This session is closed.");
    EXPECT_EQ(GetMissingMediaText(state, 0), "You are missing this media file.") << "nobody else is there";
    state.phase = SessionPhase::Unheard;
    status.RefreshStatusText();
    EXPECT_EQ(view.status, "This session is closed.") << "nothing comes any more";
    state.phase = SessionPhase::Entering;
    status.RefreshStatusText();
    EXPECT_EQ(view.status, "Awaiting Session Information...");
    status.AnnounceNewMedia({{"1", "a"}, {"2", "b"}});
    status.AnnounceNewMedia({{"2", "b"}, {"", "c"}, {"", "d"}}); // the next portion
    EXPECT_EQ(view.status, "4 new media files have been added to the playlist.");
    status.SetStatusText("Frame saved.");
    status.AnnounceNewMedia({{"4", "a"}, {"5", "b"}});
    EXPECT_EQ(view.status, "2 new media files have been added to the playlist.");
}

TEST_F(Controller, SpeaksOfNoParticipantsToSomebodyAlone)
{
    AddItems(2);
    operations.SelectMovie(0);
    state.participants.erase(ben);
    state.phase = SessionPhase::Local;
    controller.GetStatusText().SetStatusText("");
    EXPECT_EQ(view.status, "You are missing this media file.");
    Item(0).usersWhoHaveLocatedThis = {own};
    Item(0).linkedHash = Item(1).hash;
    controller.GetStatusText().RefreshStatusText();
    EXPECT_EQ(view.status, "You are missing the media file that this one is compared with.");
}

TEST_F(Controller, TellsThatAColleagueHasSelectedOneFrame)
{
    AddItems(1);
    Item(0).totalFrames = 96;
    operations.SelectMovie(0);
    for (const std::string who : {"ben", "me"})
        Say("MOVIE_LOCATED;0", who);
    controller.GetStatusText().SetStatusText("");
    Say("SET_MOVIE_PLAY_RANGE;0;0;0;1");
    EXPECT_EQ(view.status, "Only one frame of this media file is selected.");
    Say("SET_MOVIE_PLAY_RANGE;0;0;95;1");
    EXPECT_EQ(view.status, "");
}

TEST_F(Controller, TellsThatSomebodyLacksTheSecondOfTwoComparedItems)
{
    AddItems(2);
    operations.SelectMovie(0);
    for (const std::string who : {"ben", "me"})
        Say("MOVIE_LOCATED;0", who);
    Say("MOVIE_LOCATED;1", "me");
    controller.GetStatusText().SetStatusText("");
    EXPECT_EQ(view.status, "");
    Say("LINK_MOVIE;0;16##b");
    EXPECT_EQ(view.status, "One participant has not located this media file.");
    Say("MOVIE_LOCATED;1");
    EXPECT_EQ(view.status, "");
    Say("MOVIE_UNLOCATED;1", "me");
    EXPECT_EQ(view.status, "You are missing the media file that this one is compared with.");
    Say("MOVIE_UNLOCATED;0", "me");
    EXPECT_EQ(view.status, "One participant has not located this media file.")
        << "nobody has looked for the compared film yet";
}

TEST_F(Controller, TellsGuestsThatTheyMayNotControl)
{
    Say("LOCK_GUESTS;1");
    for (const bool isOwner : {false, true}) {
        state.isOwner = isOwner;
        controller.GetStatusText().RefreshStatusText();
        EXPECT_EQ(view.status, isOwner ? "" : "Guests may not control this session.");
    }
}

TEST_F(Controller, TellsThatSomebodyLacksAFilmOfTheSequence)
{
    AddItems(2);
    operations.SelectMovie(0);
    Item(0).members = {{"b", 1}};
    for (const std::string who : {"ben", "me"})
        Say("MOVIE_LOCATED;0", who);
    Say("MOVIE_LOCATED;1", "me");
    controller.GetStatusText().SetStatusText("");
    EXPECT_EQ(view.status, "One participant has not located this media file.");
    Say("MOVIE_LOCATED;1");
    EXPECT_EQ(view.status, "");
}

TEST_F(TestSession, WhoeverJoinsStandsWhereTheOwnerDoesAlsoInAFilmThatTheOwnerLacks)
{
    AddItems(1);
    operations.SelectMovieAtFrame(0, 42);
    ASSERT_FALSE(view.IsMediaOpen());
    operations.SendSessionToRoom();
    EXPECT_THAT(Sent(), testing::Contains("CHANGE_MOVIE;0;42"));
}

TEST_F(TestSession, WhatWasOpenBeforeTheSessionIsToldToBeHereOnce)
{
    AddItems(1);
    Item(0).fullPathFileName = "/films/a.mov";
    operations.SendSessionToRoom();
    Say("REPLAY_STOP_V13", "me");
    EXPECT_EQ(std::ranges::count(Sent(), "MOVIE_LOCATED;0"), 1);
}

TEST_F(TestSession, WhoeverJoinsComparesAndConvergesAsTheOwnerDidOffLine)
{
    state.view->compareOpacity = 0.25f;
    state.view->stereo.imageConvergence = 3;
    operations.SendSessionToRoom();
    const std::vector<std::string> lines = Sent();
    state.view.Set({});
    for (const std::string& line : lines)
        Say(line);
    EXPECT_EQ(state.view->compareOpacity, 0.25f);
    EXPECT_EQ(state.view->stereo.imageConvergence, 3);
}
