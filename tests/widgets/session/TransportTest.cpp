#include "common/foundations/Encodings.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/SessionMedia.h"
#include "tests/support/SessionWindow.h"
#include "tests/support/StoredItem.h"
#include "widgets/controls/QuorvaneSlider.h"

#include <gtk/gtk.h>

#include <chrono>
#include <future>
#include <thread>

using testing::ElementsAre;
using testing::IsEmpty;

namespace
{

/// A film of 240 frames, shown at its first.
class TransportTest : public SessionWindow
{
protected:
    void SetUp() override { AddFilm(0, Demo("test_video_1.mov")); }

    /// The window gets the key as from the toolkit; what it says then.
    std::vector<std::string> Press(int key, int modifiers = 0)
    {
        SendKey(wxEVT_CHAR_HOOK, key, modifiers);
        SendKey(wxEVT_KEY_UP, key, modifiers);
        return TakeStates();
    }
    void SendKey(wxEventType type, int key, int modifiers = 0)
    {
        wxKeyEvent event(type);
        event.m_keyCode = key;
        event.SetControlDown(modifiers & wxMOD_CONTROL);
        frame->GetMovieWindow().HandleWindowEvent(event);
    }
    /// Rate and frame of each line that moves the others, as "rate frame". While it plays, the frame is any.
    std::vector<std::string> TakeStates()
    {
        std::vector<std::string> states;
        for (const std::string& line : TakeLines()) {
            const std::vector<std::string> fields = SplitString(line, ';');
            double rate = 0;
            if (fields[0] == "STATE" && ParseNumber(fields[1], rate))
                states.push_back(FormatShortest(rate) + (rate == 0 ? " " + fields[2] : ""));
            else
                states.push_back(line);
        }
        return states;
    }
    QuorvaneSlider& Timeline() { return Find<QuorvaneSlider>(*frame); }
    template <class Window> static Window& Find(wxWindow& parent)
    {
        Window* found = Search<Window>(parent);
        if (!found)
            throw std::runtime_error("no such control");
        return *found;
    }

private:
    template <class Window> static Window* Search(wxWindow& parent)
    {
        for (wxWindow* child : parent.GetChildren()) {
            if (auto* window = dynamic_cast<Window*>(child))
                return window;
            if (Window* window = Search<Window>(*child))
                return window;
        }
        return nullptr;
    }
};

} // namespace

/// With a Russian or Greek layout switched on, keys arrive as letters that no shortcut names.
TEST_F(TransportTest, ShortcutsGoByTheKeyInOtherScripts)
{
    constexpr int hardwareKeys[] = {46, 45}; // L plays, K stops
    constexpr wchar_t russian[] = L"дл";
    std::vector<std::string> states;
    for (const int index : {0, 1}) {
        for (const wxEventType type : {wxEVT_CHAR_HOOK, wxEVT_KEY_UP}) {
            wxKeyEvent event(type);
            event.m_uniChar = russian[index];
            event.m_rawCode = hardwareKeys[index];
            event.m_rawFlags = hardwareKeys[index];
            frame->GetMovieWindow().HandleWindowEvent(event);
        }
        for (const std::string& state : TakeStates())
            states.push_back(state.substr(0, 1));
    }
    EXPECT_EQ(states, (std::vector<std::string>{"1", "0"}));
}

TEST_F(TransportTest, StepsPauseAndSayOneLine)
{
    EXPECT_THAT(Press(WXK_LEFT), IsEmpty()); // it stands on the first frame
    EXPECT_THAT(Press(WXK_RIGHT), ElementsAre("0 1"));
    EXPECT_THAT(Press(WXK_END), ElementsAre("0 239"));
    EXPECT_THAT(Press(WXK_RIGHT), IsEmpty());
    EXPECT_THAT(Press(WXK_HOME), ElementsAre("0 0"));
    EXPECT_EQ(frame->GetCurrentFrame(), 0);
}

TEST_F(TransportTest, LoopingStepsGoAround)
{
    frame->SetLooping(true);
    EXPECT_THAT(Press(WXK_LEFT), ElementsAre("0 239"));
    EXPECT_THAT(Press(WXK_RIGHT), ElementsAre("0 0"));
}

TEST_F(TransportTest, PlaysFasterWithEachPress)
{
    const auto run = [this](CommandId command) {
        frame->RunCommand(command);
        return TakeStates();
    };
    for (const char* rate : {"1", "2", "4", "6", "8"})
        EXPECT_THAT(run(Command_PlayForwards), ElementsAre(rate));
    run(Command_Pause);
    run(Command_GoToEnd);
    for (const char* rate : {"-1", "-2", "-4", "-6", "-8"})
        EXPECT_THAT(run(Command_PlayBackwards), ElementsAre(rate));
    run(Command_PlayPause);
    EXPECT_EQ(frame->GetPlaybackSpeed(), 0);
}

/// Large frames keep the window busy, and a few may pass before it hears of a pause or of another rate.
TEST_F(TransportTest, WhateverChangesTheRateKeepsTheFrameThatIsSeen)
{
    MediaHolder& media = frame->GetMovieWindow().GetMediaHolder();
    SessionOperations& operations = frame->GetSessionController()->GetOperations();
    const auto run = [this](CommandId id) { return [this, id] { frame->RunCommand(id); }; };
    struct Case {
        const char* what;
        std::function<void()> change;
        float speed;
    };
    const Case cases[] = {
        {"play or pause", run(Command_PlayPause), 0},
        {"pause", run(Command_Pause), 0},
        {"step", run(Command_StepForward), 0},
        {"faster", run(Command_PlayForwards), 2},
        {"target rate", [&] { operations.SetPlaybackRate(0, 1.5f); }, 1.5f},
        {"the same item is chosen", [&] { operations.SelectMovie(0); }, 0},
    };
    for (const auto& [what, change, speed] : cases) {
        SCOPED_TRACE(what);
        frame->RunCommand(Command_JumpToStart);
        frame->RunCommand(Command_Play);
        ASSERT_TRUE(WaitFor([&] { return frame->GetCurrentFrame() > 5; }));
        std::promise<void> hasBegun;
        std::future<int> painting = std::async(std::launch::async, [&] {
            const std::lock_guard busy(media.GetLock());
            hasBegun.set_value();
            for (int turn = 0; turn < 50; ++turn) {
                std::this_thread::sleep_for(std::chrono::milliseconds(10));
                media.GetMedia(0)->ShowDueFrame();
            }
            return media.GetCurrentFrame();
        });
        hasBegun.get_future().wait();
        change();
        const int seen = painting.get();
        EXPECT_EQ(frame->GetPlaybackSpeed(), speed);
        EXPECT_EQ(media.GetMedia(0)->GetPlaybackSpeed(), speed);
        EXPECT_GE(frame->GetCurrentFrame(), seen);
    }
}

TEST_F(SessionWindow, AnImageSequenceThatIsLatePausesAtItsPictureAndPlaysOnWithTheOthers)
{
    const TestFolder home;
    for (int number = 1000; number < 1200; ++number)
        std::filesystem::copy(Demo("test_image.jpg"), home / ("a." + std::to_string(number) + ".jpg"));
    AddFilm(0, home / "a.1000.jpg");
    MediaHolder& media = frame->GetMovieWindow().GetMediaHolder();
    const auto getPicture = [&] { return media.GetMedia(0)->GetFrameBuffer().frame; };
    for (const bool isPause : {false, true}) {
        const int start = isPause ? 100 : 0;
        communication.Say("host", "STATE;1;" + std::to_string(start));
        ASSERT_TRUE(WaitFor([&] { return getPicture() > start + 5; }));
        std::promise<void> hasBegun;
        const std::future<void> painting = std::async(std::launch::async, [&] {
            const std::lock_guard busy(media.GetLock());
            hasBegun.set_value();
            std::this_thread::sleep_for(std::chrono::seconds(1));
        });
        hasBegun.get_future().wait();
        const int seen = getPicture();
        if (isPause)
            frame->RunCommand(Command_Pause);
        else
            communication.Say("host", "PLAYBACK_RATE_MOVIE;0;0.5");
        EXPECT_EQ(frame->GetPlaybackSpeed(), isPause ? 0 : 0.5f);
        if (isPause)
            EXPECT_EQ(frame->GetCurrentFrame(), getPicture());
        else
            EXPECT_GT(frame->GetCurrentFrame(), seen + 12);
    }
}

TEST_F(TransportTest, ADragSaysEachFrameOnceAndThenGoesOn)
{
    Press(WXK_SPACE);
    QuorvaneSlider& timeline = Timeline();
    const auto place = [&](int shown) { // the groove begins and ends 4 pixels within
        return wxPoint(4 + (timeline.GetClientSize().x - 8) * shown / 239, 8);
    };
    MoveTo(timeline, place(100));
    PressButton();
    for (int shown = 101; shown < 110; ++shown)
        MoveTo(timeline, place(shown));
    std::vector<std::string> expected;
    for (int shown = 100; shown < 110; ++shown)
        expected.push_back("0 " + std::to_string(shown));
    EXPECT_EQ(TakeStates(), expected);
    ReleaseButton();
    EXPECT_THAT(TakeStates(), ElementsAre("1"));
}

TEST_F(TransportTest, ADragEndsWithItsItemAndWithTheRightToPlay)
{
    AddFilm(1, Demo("test_video_2.mov"));
    StoredItem(controller->GetState()->playList, 1).usersWhoHaveLocatedThis = {"key@rooms/me"};
    controller->GetState()->isOwner = false;
    QuorvaneSlider& timeline = Timeline();
    for (const char* const line : {"CHANGE_MOVIE;1;0", "LOCK_GUESTS;1"}) {
        controller->GetOperations().Play(1);
        MoveTo(timeline, {100, 8});
        PressButton();
        TakeLines();
        communication.Say("host", line);
        MoveTo(timeline, {200, 8});
        ReleaseButton();
        EXPECT_THAT(TakeStates(), IsEmpty()) << line;
        EXPECT_EQ(timeline.GetValue(), frame->GetCurrentFrame() + 1) << line;
    }
}

/// With the real keyboard: a key that the toolkit hands on twice would go two items further, or switch twice.
TEST_F(TransportTest, AKeyPressWorksOnce)
{
    AddFilm(1, Demo("test_video_2.mov"));
    AddFilm(2, Demo("test_image.jpg"));
    const std::atomic<MovieIndex>& current = controller->GetState()->currentMovieIndex;
    Type(WXK_PAGEDOWN);
    ASSERT_TRUE(WaitFor([&] { return current == 1; }));
    RunFor(50);
    EXPECT_EQ(current, 1);
    ASSERT_FALSE(frame->IsLooping());
    Type('L', wxMOD_CONTROL);
    ASSERT_TRUE(WaitFor([&] { return frame->IsLooping(); }));
    RunFor(50);
    EXPECT_TRUE(frame->IsLooping());
}

/// A dead key, which begins an accented letter, stands for all that an input method composes.
TEST_F(TransportTest, AnInputMethodTakesNoKeyUntilATextIsTyped)
{
    wxWindow& picture = frame->GetMovieWindow();
    const auto isTaken = [&picture] {
        GdkEventKey key{};
        key.type = GDK_KEY_PRESS;
        key.window = gtk_widget_get_window(picture.m_wxwindow);
        key.keyval = GDK_KEY_dead_acute;
        return picture.GTKIMFilterKeypress(&key) != 0;
    };
    EXPECT_FALSE(isTaken());
    frame->RunCommand(Command_TextTool);
    Click(picture);
    EXPECT_TRUE(isTaken());
    Type(WXK_RETURN);
    EXPECT_FALSE(isTaken());
}

TEST_F(TransportTest, AHeldKeyStepsOnAndSwitchesOnce)
{
    SendKey(wxEVT_CHAR_HOOK, WXK_RIGHT);
    SendKey(wxEVT_CHAR_HOOK, WXK_RIGHT);
    EXPECT_EQ(frame->GetCurrentFrame(), 2);
    SendKey(wxEVT_CHAR_HOOK, WXK_SPACE);
    SendKey(wxEVT_CHAR_HOOK, WXK_SPACE);
    EXPECT_EQ(frame->GetPlaybackSpeed(), 1);
    SendKey(wxEVT_KEY_UP, WXK_SPACE);
    SendKey(wxEVT_CHAR_HOOK, WXK_SPACE);
    EXPECT_EQ(frame->GetPlaybackSpeed(), 0);
}

TEST_F(TransportTest, AHeldKeyShowsEachItemForAMoment)
{
    AddFilm(1, Demo("test_video_2.mov"));
    AddFilm(2, Demo("test_image.jpg"));
    const std::atomic<MovieIndex>& current = controller->GetState()->currentMovieIndex;
    // Now and then a busy machine needs the whole moment between two calls.
    for (int attempt = 0; attempt < 10 && current != 1; ++attempt) {
        SendKey(wxEVT_KEY_UP, WXK_PAGEDOWN);
        controller->SelectMovieAtFrame(0, 0);
        SendKey(wxEVT_CHAR_HOOK, WXK_PAGEDOWN);
        SendKey(wxEVT_CHAR_HOOK, WXK_PAGEDOWN);
    }
    EXPECT_EQ(current, 1);
    RunFor(100);
    SendKey(wxEVT_CHAR_HOOK, WXK_PAGEDOWN);
    EXPECT_EQ(current, 2);
}

TEST_F(TransportTest, KeysLeadThroughAMenuThatIsOpen)
{
    bool isOpen = false;
    frame->Bind(wxEVT_MENU_OPEN, [&](wxMenuEvent& event) {
        isOpen = true;
        event.Skip();
    });
    Type(WXK_F10);
    WaitFor([&] { return isOpen; });
    Type(WXK_RIGHT);
    Type('M');
    RunFor(100);
    EXPECT_EQ(frame->GetCurrentFrame(), 0);
    Type(WXK_ESCAPE);
    Type(WXK_ESCAPE);
    Type(WXK_RIGHT);
    EXPECT_TRUE(WaitFor([&] { return frame->GetCurrentFrame() == 1; }));
}

TEST_F(TransportTest, TheEndOfTheFilmIsTheEndForAll)
{
    if (hasThreadSanitizer)
        GTEST_SKIP() << "whoever reaches the end more than a second late tells nobody";
    std::vector<std::string> states;
    for (int attempt = 0; attempt < 20 && states.size() < 2; ++attempt) { // a busy machine may be late, too
        controller->GetOperations().SetPlayState(1, 236);
        ASSERT_TRUE(WaitFor([&] { return frame->GetPlaybackSpeed() == 0; }));
        states = TakeStates();
    }
    EXPECT_THAT(states, ElementsAre("1", "0 239"));
}

/// Its last picture stands for the frames that it lacks.
TEST_F(TransportTest, AShortCopyPlaysAsLongAsTheOthers)
{
    SessionState& state = *controller->GetState();
    MovieListEntry& film = StoredItem(state.playList, 0);
    film.remoteInfo.totalFrames = 300;
    film.outFrame = 299;
    controller->GetOperations().ReloadCurrentMovie();
    EXPECT_EQ(frame->GetFrameCount(), 300);
    communication.Say("host", "STATE;0;280");
    ASSERT_TRUE(WaitFor([&] { return frame->GetCurrentFrame() == 280; }));
    communication.Say("host", "STATE;-1;280");
    ASSERT_TRUE(WaitFor([&] { return frame->GetCurrentFrame() < 230; }));
    communication.Say("host", "STATE;1;230");
    ASSERT_TRUE(WaitFor([&] { return frame->GetPlaybackSpeed() == 0; }));
    EXPECT_EQ(frame->GetCurrentFrame(), 299);
}

/// The picture is in use for a while, which holds the film up as a frame does that takes long to decode.
TEST_F(TransportTest, WhoHasWaitedForTheFirstFrameGoesOnWhereTheOthersAre)
{
    SessionState& state = *controller->GetState();
    frame->SetLooping(true); // else all would meet at the end
    // To where the others are, who may have begun again.
    const auto getWay = [&](int from) {
        const int length = frame->GetFrameCount();
        return (state.GetPlayedFrame(true) - from + length) % length;
    };
    const auto playLate = [&](int start) {
        const std::lock_guard guard(frame->GetMovieWindow().GetMediaHolder().GetLock());
        controller->GetOperations().SetPlayState(1, start);
        while (getWay(start) < 100)
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
    };
    playLate(50);
    ASSERT_TRUE(WaitFor([&] { return frame->GetCurrentFrame() > 55; }));
    EXPECT_GE(getWay(frame->GetCurrentFrame()), 90) << "nobody else is there, and nothing is to be left out";
    state.AddParticipant("key@rooms/host");
    frame->GetMovieWindow().UpdateParticipants();
    for (const int start : {20, 0}) {
        playLate(start);
        EXPECT_TRUE(WaitFor([&] {
            return std::abs(state.GetPlayedFrame(true) - frame->GetCurrentFrame()) < 50;
        })) << start;
    }
}

TEST_F(SessionWindow, AMissingFilmThatTheOthersPlayBackwardsIsNotWaitedFor)
{
    SessionState& state = *controller->GetState();
    state.playList.AddRemoteMovies({{-1, "missing.mov", "hash", 0}});
    state.playList.SetPlayList({0});
    communication.Say("host", "CHANGE_MOVIE;0;0");
    communication.Say("host", "STATE;-1;100");
    ASSERT_TRUE(WaitFor([&] { return state.playback.rate == -1; }));
    EXPECT_FALSE(frame->IsMediaOpen());
}

/// It stood still at the frame that it opened with.
TEST_F(TransportTest, AFilmThatIsFoundWhileTheOthersPlayItPlaysAlong)
{
    const std::string path = Demo("test_video_2.mov");
    SessionState& state = *controller->GetState();
    state.playList.AddRemoteMovies({{-1, "missing.mov", ComputeFileFingerprint(path), 1}});
    state.playList.SetPlayList({0, 1});
    communication.Say("host", "CHANGE_MOVIE;1;0");
    communication.Say("host", "STATE;1;0");
    ASSERT_TRUE(WaitFor([&] { return state.playback.rate == 1; }));
    ASSERT_FALSE(frame->IsMediaOpen());

    ASSERT_TRUE(controller->GetLocator().GiveFile(1, path));
    ASSERT_TRUE(WaitFor([&] { return frame->IsMediaOpen(); }));
    const int opened = frame->GetCurrentFrame();
    EXPECT_TRUE(WaitFor([&] { return frame->GetCurrentFrame() > opened + 5; }));
}

TEST_F(TransportTest, AGuestWhoIsLockedOutMovesNobody)
{
    AddFilm(1, Demo("test_video_2.mov"));
    SessionState& state = *controller->GetState();
    state.isOwner = false;
    communication.Say("host", "LOCK_GUESTS;1");
    ASSERT_TRUE(state.guestsLocked);
    RunFor(30);
    TakeLines();
    // No menu was opened yet.
    for (const int key :
         {int(WXK_SPACE), int(WXK_LEFT), int(WXK_RIGHT), int(WXK_HOME), int(WXK_END), int(WXK_PAGEUP),
          int(WXK_PAGEDOWN), int('J'), int('K'), int('L'), int('I'), int('O'), int('C'), int('G')})
        EXPECT_THAT(Press(key), IsEmpty()) << key;
    for (const int key : {'E', 'L', 'T', 'D'})
        EXPECT_THAT(Press(key, wxMOD_CONTROL), IsEmpty()) << char(key);
    Click(Timeline());
    for (const CommandId command : {Command_Play, Command_StepForward, Command_JumpToEnd, Command_Loop}) {
        Click(*frame->FindWindow(command));
        RunFor(10);
    }
    EXPECT_THAT(TakeLines(), IsEmpty());
    EXPECT_EQ(state.currentMovieIndex, 0);
}

TEST_F(TransportTest, LettersBelongToWhoeverTypes)
{
    frame->DisableKeyShortcuts();
    EXPECT_THAT(Press('L'), IsEmpty());
    EXPECT_THAT(Press(WXK_SPACE), IsEmpty());
    frame->EnableKeyShortcuts();
    EXPECT_THAT(Press('L'), ElementsAre("1"));
}

TEST_F(TransportTest, PlayAndPauseTakeTheSamePlace)
{
    wxWindow& play = *frame->FindWindow(Command_Play);
    wxWindow& pause = *frame->FindWindow(Command_Pause);
    const wxPoint place = play.GetScreenPosition();
    EXPECT_FALSE(pause.IsShown());
    Click(play);
    ASSERT_TRUE(WaitFor([&] { return pause.IsShown(); }));
    EXPECT_FALSE(play.IsShown());
    EXPECT_EQ(pause.GetScreenPosition(), place);
}

TEST_F(TransportTest, TheSelectionIsSetByKeys)
{
    controller->GetOperations().SetPlayState(0, 100);
    TakeLines();
    const MovieListEntry& entry = StoredItem(controller->GetState()->playList, 0);
    EXPECT_EQ(Press('I').size(), 1u);
    EXPECT_THAT(Press('I'), IsEmpty()); // nothing changes
    EXPECT_EQ(entry.inFrame, 100);
    controller->GetOperations().SetPlayState(0, 50);
    Press('O'); // before the beginning
    EXPECT_EQ(entry.inFrame, 0);
    EXPECT_EQ(entry.outFrame, 50);
    Press('C');
    EXPECT_EQ(entry.outFrame, 239);
}
