#include "tests/widgets/viewing/ViewingWindows.h"

#include <wx/button.h>
#include <wx/checkbox.h>
#include <wx/choice.h>
#include <wx/textctrl.h>

#include <utility>

using FramePlaybackSettings = ViewingWindows;

TEST_F(FramePlaybackSettings, NothingIsStoredWithAPatternThatFindsNoNumber)
{
    Preferences::GetInstance()->FramePlaybackFPS = 23;
    wxWindow& dialog = Open(Command_FramePlayback, "Frame Playback");
    auto& rate = Find<wxChoice>(dialog, "Frame rate:");
    auto& pattern = Find<wxTextCtrl>(dialog, "Frame number pattern:");
    EXPECT_EQ(rate.GetStringSelection(), wxS("23 FPS"));
    ChooseItem(rate, "50 FPS");
    for (const wxString wrong : {wxS("([0-9]"), wxS("frame")}) {
        pattern.ChangeValue(wrong);
        const AnswerDialog refusal("Invalid frame number pattern.", "OK");
        Click(FindButton(dialog, "OK"));
        WaitFor([&] { return refusal.IsDone(); });
        EXPECT_EQ(Preferences::GetInstance().Copy().FramePlaybackFPS, 23);
    }
    pattern.ChangeValue(wxS("[0-9][0-9]"));
    Find<wxCheckBox>(dialog, "Show frame rate on the picture").SetValue(true);
    Click(FindButton(dialog, "OK"));
    WaitFor([&] { return !dialog.IsShown(); });
    EXPECT_EQ(Preferences::GetInstance().Copy().FramePlaybackFPS, 50);
    EXPECT_TRUE(Preferences::GetInstance()->FramePlaybackShowFPS);
    EXPECT_EQ(Preferences::GetInstance()->FramePlaybackNumberDecodeThreads, 4) << "as before";
}

/// Whoever opens a session with a sequence of 60 frames a second may only want to see how fast it plays.
TEST_F(FramePlaybackSettings, ASequenceKeepsItsRateUntilAnotherOneIsChosen)
{
    AddCard(0, 0x808080);
    const auto isSequence = [](MovieListEntry& item) {
        item.mediaKind = MediaKind_ImageSequence;
        item.framesPerSecond = 60;
    };
    SessionState& state = *controller->GetState();
    state.playList.ChangeEntry(0, isSequence);
    state.phase = SessionPhase::Local;
    state.MarkSaved();
    Preferences::GetInstance()->FramePlaybackFPS = 24;
    wxWindow& dialog = Open(Command_FramePlayback, "Frame Playback");
    auto& rate = Find<wxChoice>(dialog, "Frame rate:");
    EXPECT_EQ(rate.GetStringSelection(), wxS("60 FPS"));
    const auto confirm = [&] {
        Click(FindButton(dialog, "OK"));
        WaitFor([&] { return !dialog.IsShown(); });
        return std::pair(GetItem(0).framesPerSecond, Preferences::GetInstance()->FramePlaybackFPS);
    };
    EXPECT_EQ(confirm(), std::pair(60.0f, 24));
    EXPECT_TRUE(state.IsSaved());
    Open(Command_FramePlayback, "Frame Playback");
    ChooseItem(rate, "30 FPS");
    EXPECT_EQ(confirm(), std::pair(30.0f, 30));
    EXPECT_FALSE(state.IsSaved()) << "the file would bring the former rate back";
}

/// Renders for a show of 50 frames a second were added by somebody who works with 24.
TEST_F(FramePlaybackSettings, AnotherRateIsEverybodysUnlessAGuestMayNotControl)
{
    AddCard(0, 0x808080);
    SessionState& state = *controller->GetState();
    state.playList.ChangeEntry(0, [](MovieListEntry& item) {
        item.mediaKind = MediaKind_ImageSequence;
        item.framesPerSecond = 24;
        item.remoteInfo = {0, 64, 36, 100, 1000, 1, 24};
        item.remoteInfo.fullPathFileName = "/theirs/a.0001.png";
    });
    const auto choose = [&](const wxString& shown, const char* rate) {
        wxWindow& dialog = Open(Command_FramePlayback, "Frame Playback");
        EXPECT_EQ(Find<wxChoice>(dialog, "Frame rate:").GetStringSelection(), shown);
        ChooseItem(Find<wxChoice>(dialog, "Frame rate:"), rate);
        TakeLines();
        Click(FindButton(dialog, "OK"));
        WaitFor([&] { return !dialog.IsShown(); });
        return TakeLines();
    };
    EXPECT_THAT(choose(wxS("24 FPS"), "50 FPS"),
                testing::Contains(testing::MatchesRegex(
                    "MOVIE_INFO_V21;0;64;36;100;1000;1;50\\.0*;.*/theirs/a\\.0001\\.png.*")));
    EXPECT_EQ(GetItem(0).framesPerSecond, 50);

    state.isOwner = false;
    state.guestsLocked = true;
    EXPECT_THAT(choose(wxS("50 FPS"), "12 FPS"), testing::IsEmpty()) << "that is the guest's own";
    EXPECT_EQ(GetItem(0).framesPerSecond, 50);
}

/// Slides change each second; the settings file has such rates.
TEST_F(FramePlaybackSettings, TheUsersOwnRateCanBeChosenForASequenceWithAnother)
{
    AddCard(0, 0x808080);
    SessionState& state = *controller->GetState();
    state.phase = SessionPhase::Local;
    state.playList.ChangeEntry(0, [](MovieListEntry& item) {
        item.mediaKind = MediaKind_ImageSequence;
        item.framesPerSecond = 24;
    });
    Preferences::GetInstance()->FramePlaybackFPS = 1;
    wxWindow& dialog = Open(Command_FramePlayback, "Frame Playback");
    auto& rate = Find<wxChoice>(dialog, "Frame rate:");
    EXPECT_EQ(rate.GetStringSelection(), wxS("24 FPS"));
    ChooseItem(rate, "1 FPS");
    Click(FindButton(dialog, "OK"));
    WaitFor([&] { return !dialog.IsShown(); });
    EXPECT_EQ(GetItem(0).framesPerSecond, 1);
}

/// A silent film runs at 16 or 18 frames a second, and the next reel at 24.
TEST_F(FramePlaybackSettings, AnotherRateLeavesTheOtherSequencesAloneUnlessTheyAreToTakeItToo)
{
    AddCard(0, 0x808080);
    AddCard(1, 0x404040);
    SessionState& state = *controller->GetState();
    state.phase = SessionPhase::Local;
    for (const MovieIndex movie : state.playList.GetPlayList())
        state.playList.ChangeEntry(movie, [](MovieListEntry& item) {
            item.mediaKind = MediaKind_ImageSequence;
            item.framesPerSecond = 18;
        });
    const auto choose = [&](const char* rate, bool isForOthers, MovieIndex shown) {
        wxWindow& dialog = Open(Command_FramePlayback, "Frame Playback");
        state.currentMovieIndex = shown; // the window stays open while one goes on
        frame->OnSessionChange(SessionChange::Everything);
        ChooseItem(Find<wxChoice>(dialog, "Frame rate:"), rate);
        auto& forOthers = Find<wxCheckBox>(dialog, "Also for the other image sequences");
        EXPECT_FALSE(forOthers.GetValue());
        forOthers.SetValue(isForOthers);
        Click(FindButton(dialog, "OK"));
        WaitFor([&] { return !dialog.IsShown(); });
        return std::pair(GetItem(0).framesPerSecond, GetItem(1).framesPerSecond);
    };
    EXPECT_EQ(choose("24 FPS", false, 1), std::pair(18.0f, 24.0f));
    EXPECT_EQ(choose("16 FPS", false, 0), std::pair(16.0f, 24.0f));
    EXPECT_EQ(choose("24 FPS", true, 1), std::pair(24.0f, 24.0f));

    state.playList.ChangeEntry(1, [](MovieListEntry& film) { film.mediaKind = MediaKind_Movie; });
    EXPECT_EQ(choose("16 FPS", false, 1).first, 24) << "a film is shown: the rate is for new sequences";
}
