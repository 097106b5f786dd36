#include "tests/support/ScreenPicture.h"
#include "tests/support/SessionWindow.h"
#include "widgets/movie/MovieWindowOverlay.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::StartsWith;
using Control = OverlayControl;

namespace
{

/// A film of 240 frames with sound, and no controls but those over the picture.
class OverlayTest : public SessionWindow
{
protected:
    void SetUp() override
    {
        Preferences::GetInstance()->UseClassicInterface = false;
        frame->ApplyPreferences();
        AddFilm(0, Demo("test_video_1.mov"));
    }

    MovieWindowDisplay& Picture() { return frame->GetMovieWindow(); }
    MovieWindowOverlay& Overlay() { return *Picture().GetOverlay(); }
    /// The middle of a control while the overlay lies at its usual place under a picture as wide as the
    /// window.
    wxPoint At(Control control)
    {
        const wxSize window = Picture().GetSize();
        const auto room = float(window.x);
        OverlayLayout layout{.width = OverlayLayout::GetWidthFor(room, room), .timeWidth = 20};
        const OverlayRect rect = layout.GetRect(control);
        return {int((room - layout.width) / 2 + rect.left + rect.width / 2),
                window.y - int(OverlayLayout::defaultBottom + rect.bottom + rect.height / 2)};
    }
    wxPoint BetweenControls() { return At(Control::Play) + wxPoint(-120, 0); }

    /// Returns when the bar is on the screen.
    void Reveal()
    {
        int wiggle = 0;
        WaitFor([&] {
            MoveTo(Picture(), {Picture().GetSize().x / 2 + ++wiggle % 2, Picture().GetSize().y - 2});
            return Overlay().IsShown() && IsBright(At(Control::Close));
        });
        TakeLines();
    }
    bool IsBright(wxPoint place) { return (ScreenPicture(Picture()).GetPixel(place) & 0xc0c0c0) == 0xc0c0c0; }
    void Press(Control control) { Click(Picture(), At(control)); }

    /// What was said, but for where the pointer is.
    std::vector<std::string> TakeChanges()
    {
        std::vector<std::string> lines = TakeLines();
        std::erase_if(lines, [](const std::string& line) { return line.starts_with("CURSOR"); });
        return lines;
    }
};

} // namespace

TEST_F(OverlayTest, ComesAtTheLowerEdgeAndGoesWithThePointer)
{
    Reveal();
    MoveTo(Picture(), At(Control::Play));
    EXPECT_TRUE(Overlay().IsShown());
    MoveTo(Picture());
    WaitFor([&] { return !Overlay().IsShown() && !IsBright(At(Control::Close)); });
    Reveal();
    MoveTo(Picture(), {Picture().GetSize().x / 2, Picture().GetSize().y + 10}); // on to the row below
    WaitFor([&] { return !Overlay().IsShown() && !IsBright(At(Control::Close)); });

    MoveTo(Picture(), {Picture().GetSize().x / 10, Picture().GetSize().y - 2});
    EXPECT_FALSE(Overlay().IsShown()) << "the corners are for drawing";
    Drag(Picture(),
         {At(Control::Play), At(Control::Play) + wxPoint(30, 0), At(Control::Play) + wxPoint(60, 0)});
    EXPECT_TRUE(controller->GetState()->GetDisplayStore()->HasEntriesAt(0, 0)) << "hidden, it takes nothing";
}

TEST_F(OverlayTest, AReviewByItsButtonsAlone)
{
    Reveal();
    Press(Control::StepForward);
    Press(Control::StepForward);
    Press(Control::StepBack);
    Press(Control::Loop);
    EXPECT_THAT(TakeChanges(), ElementsAre(StartsWith("STATE;0.000000;1"), StartsWith("STATE;0.000000;2"),
                                           StartsWith("STATE;0.000000;1"), StartsWith("LOOP")));

    Press(Control::Play);
    EXPECT_EQ(frame->GetPlaybackSpeed(), 1);
    Press(Control::Play); // drawing is barred now, the overlay is not
    EXPECT_EQ(frame->GetPlaybackSpeed(), 0);

    Press(Control::DrawTools);
    Press(Control::Circle);
    EXPECT_EQ(controller->GetState()->drawingTool, Tool_Circle);

    const TimeDisplay before = controller->GetTimeDisplayMode();
    Press(Control::Time);
    EXPECT_NE(controller->GetTimeDisplayMode(), before);

    Preferences::GetInstance()->Volume = 0.9f;
    Press(Control::VolumeUp);
    EXPECT_EQ(Preferences::GetInstance()->Volume, 1);
    Preferences::GetInstance()->Volume = 0.2f;
    Press(Control::VolumeDown);
    EXPECT_EQ(Preferences::GetInstance()->Volume, 0);

    EXPECT_FALSE(controller->GetState()->GetDisplayStore()->MovieHasEntries(0)) << "no click has drawn";
    Press(Control::DisplayTools);
    Press(Control::FullScreen);
    WaitFor([&] { return Picture().GetSize() == wxGetDisplaySize(); });
    Reveal();
    Press(Control::DisplayTools);
    Press(Control::FullScreen);
    EXPECT_FALSE(controller->GetState()->view->fullScreen);
}

TEST_F(OverlayTest, ScrubbingPausesAndGoesOnAtTheOldSpeed)
{
    Reveal();
    frame->SetLooping(true);
    controller->GetOperations().Play(2);
    TakeLines();
    const wxPoint middle = At(Control::Timeline);
    MoveTo(Picture(), middle);
    PressButton();
    MoveTo(Picture(), middle + wxPoint(-40, -200));
    // The toolkit may lose a move that comes right behind another.
    WaitFor([&] { return frame->GetPlaybackSpeed() == 0 && frame->GetCurrentFrame() < 119; });
    MoveTo(Picture(), {0, middle.y - 200});
    ReleaseButton();
    EXPECT_THAT(TakeChanges(), ElementsAre(StartsWith("STATE;0.000000;119"), StartsWith("STATE;0.000000;10"),
                                           StartsWith("STATE;0.000000;0"), StartsWith("STATE;2.000000;0")));
}

TEST_F(OverlayTest, ScrubbingBehindTheSelectionStaysThereUnlessItLoops)
{
    Reveal();
    controller->GetOperations().SetMoviePlayRange(10, 60, true);
    const wxPoint middle = At(Control::Timeline);
    for (const auto& [looping, chosen, last] :
         std::vector<std::tuple<bool, wxPoint, std::string>>{{false, middle, "STATE;0.000000;119"},
                                                             {true, middle, "STATE;0.100000;10"},
                                                             {false, {0, middle.y}, "STATE;0.100000;10"}}) {
        frame->SetLooping(looping);
        controller->GetOperations().Play(
            0.1f); // so slowly that the selection does not end before the drag begins
        TakeLines();
        Drag(Picture(), {middle - wxPoint(20, 0), chosen});
        EXPECT_THAT(TakeChanges().back(), StartsWith(last));
    }
}

/// The session was saved where the film is longer.
TEST_F(OverlayTest, ScrubbingToTheEndOfAShorterCopyStaysThereOffLine)
{
    controller->GetState()->phase = SessionPhase::Local;
    StoredItem(controller->GetState()->playList, 0).remoteInfo.totalFrames = 1000;
    controller->GetOperations().SetMoviePlayRange(0, 999, true);
    Reveal();
    controller->GetOperations().Play(0.1f);
    const wxPoint middle = At(Control::Timeline);
    Drag(Picture(), {middle, {Picture().GetClientSize().x, middle.y}});
    EXPECT_EQ(frame->GetPlaybackSpeed(), 0);
    EXPECT_EQ(frame->GetCurrentFrame(), frame->GetFrameCount() - 1);
}

TEST_F(OverlayTest, ScrubbingEndsWithItsItem)
{
    AddFilm(1, Demo("test_video_2.mov"));
    AddFilm(2, Demo("test_video_2.mov"));
    StoredItem(controller->GetState()->playList, 2).SetFullPath("");
    StoredItem(controller->GetState()->playList, 2).fileName = "missing.mov";
    for (const MovieIndex other : {MovieIndex(1), MovieIndex(2)}) {
        controller->SelectMovieAtFrame(0, 0);
        Reveal();
        const wxPoint middle = At(Control::Timeline);
        controller->GetOperations().Play(1);
        MoveTo(Picture(), middle);
        PressButton();
        WaitFor([&] { return Overlay().IsPressed(); });
        controller->SelectMovieAtFrame(other, 0);
        TakeLines();
        ReleaseButton();
        WaitFor([&] { return !Overlay().IsPressed(); });
        EXPECT_FALSE(Picture().HasCapture());
        EXPECT_THAT(TakeChanges(), IsEmpty());
        WaitFor([&] { return Picture().IsShown() == (other == 1); });
    }
}

TEST_F(OverlayTest, LockedOutGuestsMoveNobody)
{
    Reveal();
    controller->GetState()->isOwner = false;
    communication.Say("owner", "LOCK_GUESTS;1");
    communication.Say("owner", "LOCK_DRAWING;1");
    for (const Control control : {Control::Play, Control::StepForward, Control::Timeline, Control::Loop,
                                  Control::DrawTools, Control::Eraser})
        Press(control);
    EXPECT_THAT(TakeChanges(), IsEmpty());
    EXPECT_EQ(controller->GetState()->drawingTool, Tool_Pencil);

    Press(Control::DisplayTools);
    Press(Control::FullScreen);
    EXPECT_TRUE(controller->GetState()->view->fullScreen);
}

TEST_F(OverlayTest, StaysWhereItIsDraggedUntilItIsClosedOrLeavesTheWindow)
{
    Reveal();
    const wxPoint dragged(20, -150);
    Drag(Picture(), {BetweenControls(), BetweenControls() + dragged});
    MoveTo(Picture(), {5, 5});
    WaitFor([&] { return Overlay().IsShown() && IsBright(At(Control::Close) + dragged); });
    Click(Picture(), At(Control::Close) + dragged);
    EXPECT_FALSE(Overlay().IsShown());

    Reveal();
    Drag(Picture(), {BetweenControls(), BetweenControls() + wxPoint(0, 100)});
    EXPECT_FALSE(Overlay().IsShown());
    Reveal();
    EXPECT_FALSE(controller->GetState()->GetDisplayStore()->MovieHasEntries(0));
}

TEST_F(OverlayTest, TheClassicInterfaceHasItInFullScreenOnly)
{
    Reveal();
    Preferences::GetInstance()->UseClassicInterface = true;
    frame->ApplyPreferences();
    WaitFor([&] { return !Overlay().IsShown(); });
    frame->RunCommand(Command_FullScreen);
    WaitFor([&] { return Picture().GetSize() == wxGetDisplaySize(); });
    Reveal();
}
