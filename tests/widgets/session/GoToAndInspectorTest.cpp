#include "tests/support/SessionWindow.h"
#include "widgets/session/MovieInspector.h"
#include "widgets/session/PositionText.h"

#include <wx/button.h>
#include <wx/choice.h>
#include <wx/slider.h>
#include <wx/stattext.h>
#include <wx/textctrl.h>

using testing::ElementsAre;
using testing::IsEmpty;
using testing::StartsWith;

namespace
{

MovieListEntry MakeFilm(int scale, int frameLength)
{
    MovieListEntry film;
    film.totalFrames = 3000;
    film.durationScale = scale;
    film.framesPerSecond = static_cast<float>(scale) / static_cast<float>(frameLength);
    std::vector<int64_t> times;
    for (int frame = 0; frame < film.totalFrames; ++frame)
        times.push_back(int64_t{frame} * frameLength);
    film.frameTimes = times;
    return film;
}

std::string GetValue(wxWindow& inspector, const std::string& row)
{
    return Find<wxStaticText>(inspector, row + " value").GetLabelText().utf8_string();
}

} // namespace

TEST(Position, IsReadInEachForm)
{
    constexpr TimeDisplay number = TimeDisplay_FrameNumber, time = TimeDisplay_Time,
                          code = TimeDisplay_Timecode;
    const struct {
        TimeDisplay mode;
        const char* text;
        int frame; // -1: none
    } cases[] = {{number, " 25 ", 24},
                 {number, "3000", 2999},
                 {number, "3001", -1},
                 {number, "0", -1},
                 {number, "", -1},
                 {number, "-3", -1},
                 {number, "2.5", -1},
                 {number, "1:02", -1},
                 {number, "12x", -1},
                 {number, "99999999999", -1},
                 {time, "2", 50},
                 {time, "1:02.5", 1562},
                 {time, "0:1:2.52", 1563},
                 {time, "1,5", 37},
                 {time, "120", -1},
                 {time, "1::2", -1},
                 {time, "1.5:00", -1},
                 {time, "1.2.3", -1},
                 {code, "7", 7},
                 {code, "2:07", 57},
                 {code, "00:01:02:12", 1562},
                 {code, "30", 30},
                 {code, "2:00:00", -1},
                 {code, "0:0:0:0:1", -1}};
    const MovieListEntry film = MakeFilm(25000, 1000);
    for (const auto& row : cases)
        EXPECT_EQ(FindFrameOfPosition(row.text, row.mode, film).value_or(-1), row.frame) << row.text;

    MovieListEntry broadcast = MakeFilm(30000, 1001);
    EXPECT_EQ(FindFrameOfPosition("00:01:00;02", code, broadcast), 1800);
    EXPECT_EQ(FindFrameOfPosition("1:00:00", code, broadcast), 1800); // there is no such number
    broadcast.startTimecode = "01:00:00:00";
    EXPECT_EQ(FindFrameOfPosition("00:01:00:02", code, broadcast), 1802);
}

TEST(Position, ThatIsShownLeadsBackToItsFrame)
{
    for (const MovieListEntry& film :
         {MakeFilm(24000, 1001), MakeFilm(30000, 1001), MakeFilm(60000, 1001), MakeFilm(25, 2)}) {
        const std::vector<int64_t>& times = film.frameTimes;
        for (int frame = 0; frame < film.totalFrames; ++frame) {
            const std::string code = FormatTimecode(frame, times, film.durationScale, film.framesPerSecond);
            const std::string time = FormatTimeHMS(GetFrameTime(frame, times), film.durationScale);
            ASSERT_EQ(FindFrameOfPosition(code, TimeDisplay_Timecode, film), frame) << code;
            ASSERT_EQ(FindFrameOfPosition(time, TimeDisplay_Time, film), frame) << time;
        }
    }
}

TEST_F(SessionWindow, GoToPausesAtWhatIsTyped)
{
    AddFilm(0, Demo("test_video_1.mov"));
    Type('G');
    wxTopLevelWindow& dialog = WaitForWindow("Go To...");
    auto& field = Find<wxTextCtrl>(dialog);
    WaitFor([&] { return wxWindow::FindFocus() == &field; });
    EXPECT_EQ(field.GetValue(), L"1");
    TakeLines();
    TypeText("999");
    Type(WXK_RETURN);
    WaitFor(
        [&] { return GetShownTexts(dialog).find("This position is not in the media") != std::string::npos; });
    EXPECT_THAT(TakeLines(), IsEmpty());

    TypeText("49");
    WaitFor([&] { return field.GetValue() == L"49"; });
    ChooseItem(Find<wxChoice>(dialog), "Timecode");
    WaitFor([&] { return field.GetValue() == L"00:00:02:00"; });
    EXPECT_EQ(controller->GetTimeDisplayMode(), TimeDisplay_FrameNumber);
    Click(FindButton(dialog, "Go To"));
    WaitFor([&] { return !dialog.IsShown(); });
    EXPECT_THAT(TakeLines(), ElementsAre("STATE;0.000000;48"));

    // What is typed right behind Return is no part of the number.
    Type('G');
    WaitFor([&] { return dialog.IsShown() && dialog.IsActive() && wxWindow::FindFocus() == &field; });
    TypeText("4");
    Type(WXK_RETURN);
    TypeText("9");
    WaitFor([&] { return !dialog.IsShown(); });
    EXPECT_THAT(TakeLines(), ElementsAre("STATE;0.000000;3"));
}

TEST(PlaybackRate, IsToldAsMeasuredWhenItFallsBehind)
{
    EXPECT_EQ(FormatPlaybackRate(0, 24, 24), "(Available when playing)");
    EXPECT_EQ(FormatPlaybackRate(1, 24, 23), "24.00");
    EXPECT_EQ(FormatPlaybackRate(-2, 24, 31), "31.00");
    EXPECT_EQ(FormatPlaybackRate(-4, 24, 31), "24.00 x4");
}

TEST_F(SessionWindow, TheInspectorFollowsTheItemAndSetsItsRate)
{
    frame->RunCommand(Command_ShowInspector);
    wxTopLevelWindow& inspector = WaitForWindow("Inspector");
    ShowWindow(inspector);
    auto& slider = Find<wxSlider>(inspector);
    EXPECT_FALSE(slider.IsEnabled());
    EXPECT_EQ(GetValue(inspector, "Frames:"), "");

    AddFilm(0, Demo("test_video_1.mov"));
    WaitFor([&] { return GetValue(inspector, "Frames:") == "240"; });
    EXPECT_EQ(GetValue(inspector, "Location:"), Demo("test_video_1.mov"));
    EXPECT_EQ(GetValue(inspector, "Playing at:"), "(Available when playing)");
    for (const int duration : {0, 1}) { // as a sequence of films, and one of pictures, has it
        StoredItem(controller->GetState()->playList, 0).duration = duration;
        frame->UpdateUserInterface();
        EXPECT_EQ(GetValue(inspector, "Duration:"), "00:00:10.000");
    }
    const wxSize size = slider.GetSize();
    TakeLines();
    Drag(slider, {{size.x * 9 / 19, size.y / 2}, {size.x * 3 / 4, size.y / 2}, {size.x - 1, size.y / 2}});
    WaitFor([&] { return !communication.lines.empty(); });
    EXPECT_THAT(TakeLines(), ElementsAre(StartsWith("PLAYBACK_RATE_MOVIE;0;2.0"))) << "once, at the release";
    EXPECT_EQ(GetValue(inspector, "Target rate:"), "48.00");
    controller->GetOperations().Play(4);
    WaitFor([&] { return GetValue(inspector, "Playing at:") == "24.00 x4"; });

    SessionState& state = *controller->GetState();
    state.playList.AddRemoteMovies({{-1, "far.mov", "hash", 1}});
    state.playList.SetPlayList({0, 1});
    RemoteMovieInfo& told = StoredItem(state.playList, 1).remoteInfo;
    told.width = 2048;
    told.height = 858;
    told.totalFrames = 77;
    state.isOwner = false;
    state.guestsLocked = true;
    controller->SelectMovieAtFrame(1, 0);
    WaitFor([&] { return GetValue(inspector, "Size:") == "2048 x 858"; });
    EXPECT_EQ(GetValue(inspector, "Decoder:"), "");
    EXPECT_FALSE(slider.IsEnabled());
}

/// They step through the film.
TEST_F(SessionWindow, ArrowKeysChangeNoRateWhileTheInspectorIsOpen)
{
    AddFilm(0, Demo("test_video_1.mov"));
    frame->RunCommand(Command_ShowInspector);
    wxTopLevelWindow& inspector = WaitForWindow("Inspector");
    auto& slider = Find<wxSlider>(inspector);
    ShowWindow(inspector);
    WaitFor([&] { return GetValue(inspector, "Frames:") == "240" && slider.IsEnabled(); });
    slider.SetFocus(); // as when the window opens with an item
    Type(WXK_RIGHT);
    EXPECT_EQ(slider.GetValue(), 10);
}

TEST_F(SessionWindow, ADraggedTargetRateIsForItsItemAlone)
{
    AddFilm(0, Demo("test_video_1.mov"));
    AddFilm(1, Demo("test_video_2.mov"));
    frame->RunCommand(Command_ShowInspector);
    wxTopLevelWindow& inspector = WaitForWindow("Inspector");
    ShowWindow(inspector);
    auto& slider = Find<wxSlider>(inspector);
    const wxSize size = slider.GetSize();
    MoveTo(slider, {size.x * 9 / 19, size.y / 2});
    PressButton();
    MoveTo(slider, {size.x * 3 / 4, size.y / 2});
    MoveTo(slider, {size.x - 1, size.y / 2});
    WaitFor([&] { return GetValue(inspector, "Target rate:") == "48.00"; });
    communication.Say("host", "CHANGE_MOVIE;1;0");
    frame->UpdateUserInterface();
    TakeLines();
    ReleaseButton();
    RunFor(100);
    EXPECT_THAT(TakeLines(), IsEmpty());
    EXPECT_EQ(GetValue(inspector, "Target rate:"), GetValue(inspector, "Frame rate:"));
}

/// A box that opens beside it takes the mouse's release.
TEST_F(SessionWindow, ATargetRateCanBeDraggedAgainAfterALostRelease)
{
    AddFilm(0, Demo("test_video_1.mov"));
    AddFilm(1, Demo("test_video_2.mov"));
    frame->RunCommand(Command_ShowInspector);
    auto& slider = Find<wxSlider>(WaitForWindow("Inspector"));
    const auto drag = [&](wxEventType step, int value) {
        slider.SetValue(value);
        wxScrollEvent event(step, slider.GetId(), value);
        slider.ProcessWindowEvent(event);
    };
    drag(wxEVT_SCROLL_THUMBTRACK, 20);
    communication.Say("host", "CHANGE_MOVIE;1;0");
    frame->UpdateUserInterface();
    EXPECT_EQ(slider.GetValue(), 10);
    TakeLines();
    drag(wxEVT_SCROLL_THUMBTRACK, 5);
    drag(wxEVT_SCROLL_CHANGED, 5);
    EXPECT_THAT(TakeLines(), ElementsAre(StartsWith("PLAYBACK_RATE_MOVIE;1;0.5")));
}
