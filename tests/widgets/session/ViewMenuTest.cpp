// The commands of the View menu, in the real window on a screen of 1600 x 1000.
#include "common/annotations/CircleDisplayEntry.h"
#include "common/operations/SessionMedia.h"
#include "tests/support/SessionWindow.h"
#include "widgets/session/WindowSizes.h"

#include <wx/display.h>

using testing::ElementsAre;
using testing::IsEmpty;
using testing::StartsWith;

namespace
{

class ViewMenu : public SessionWindow
{
protected:
    void AddPicture(MovieIndex movie, wxSize size)
    {
        const std::string path = home / ("picture" + std::to_string(movie.ToNumber()) + "x.png");
        wxImage(size).SaveFile(wxString::FromUTF8(path));
        AddFilm(movie, path);
    }
    wxSize GetView() const { return frame->GetMovieWindow().GetSize(); }
    void WaitForView(wxSize size, Caller caller = Caller::current())
    {
        WaitFor([&] { return GetView() == size; }, caller);
    }
    std::vector<std::string> Run(CommandId command)
    {
        TakeLines();
        frame->RunCommand(command);
        return TakeLines();
    }
    bool IsChecked(CommandId command) const { return frame->StateOf(command).checked.value(); }
    SessionState& State() const { return *controller->GetState(); }
};

} // namespace

TEST_F(ViewMenu, ThePictureGetsItsSizeOrTheLeastOne)
{
    EXPECT_FALSE(frame->StateOf(Command_ActualSize).enabled);
    AddPicture(0, {700, 200});
    Preferences::GetInstance()->RenderFrameNonScaled = true;
    Run(Command_DoubleSize);
    WaitForView({1400, 400}); // one side is long enough
    EXPECT_FALSE(IsChecked(Command_RenderNonScaled));
    Run(Command_ActualSize);
    WaitForView({766, 424});

    AddPicture(1, {1920, 1080});
    controller->SelectMovieAtFrame(1, 0);
    Run(Command_HalfSize);
    WaitForView({960, 540});
    Run(Command_ActualSize); // too large: the whole window stays on the screen
    WaitFor([&] { return frame->GetRect() == wxDisplay(frame).GetClientArea(); });
    EXPECT_TRUE(FitsOnDisplay(*frame, GetView()));
    EXPECT_TRUE(IsViewTooSmall(*frame, GetView() + wxSize(0, 1)));
}

TEST_F(ViewMenu, ASizeEndsFullScreenAndMaximised)
{
    AddPicture(0, {900, 500});
    for (const CommandId command : {Command_FullScreen, Command_FitToScreen}) {
        Run(command);
        WaitFor([&] { return GetView().x == 1600; });
        Run(Command_ActualSize);
        WaitForView({900, 500});
        EXPECT_FALSE(frame->IsFullScreen() || frame->IsMaximized() || State().view->fullScreen);
    }
}

TEST_F(ViewMenu, TheWindowFollowsTheMediaUntilTheUserSizesIt)
{
    AddPicture(0, {900, 500});
    AddPicture(1, {1000, 600});
    Run(Command_WindowAtMediaSize);
    WaitForView({900, 500});
    RunFor(200); // the window manager's answer is no wish of the user
    controller->SelectMovieAtFrame(1, 0);
    WaitForView({1000, 600});
    Run(Command_PixelAspectVertical);
    WaitForView({1000, 300});
    Run(Command_PixelAspectHorizontal);
    WaitFor([&] { return GetView().x > 1500 && GetView().y == 600; });
    EXPECT_TRUE(IsChecked(Command_WindowAtMediaSize));

    frame->SetSize(wxSize(1111, 777));
    WaitFor([&] { return !IsChecked(Command_WindowAtMediaSize); });
    Run(Command_WindowAtMediaSize);
    Run(Command_RenderNonScaled);
    EXPECT_TRUE(IsChecked(Command_RenderNonScaled));
    EXPECT_FALSE(IsChecked(Command_WindowAtMediaSize));
}

TEST_F(ViewMenu, TheWindowFollowsTheMediaBehindOneThatIsNarrowerThanTheMenuBar)
{
    frame->GetMenuBar()->Append(new wxMenu, L"as wide as all menus are where texts are larger");
    WaitFor([&] { return frame->GetClientSize().x > 800; });
    AddPicture(0, {700, 500});
    AddPicture(1, {1400, 600});
    Run(Command_WindowAtMediaSize);
    WaitFor([&] { return GetView().y == 500; });
    RunFor(200);
    controller->SelectMovieAtFrame(1, 0);
    WaitForView({1400, 600});
    EXPECT_TRUE(IsChecked(Command_WindowAtMediaSize));
}

TEST_F(ViewMenu, AWindowThatWasLargerThanTheScreenOpensOnIt)
{
    frame->Hide();
    Preferences::GetInstance()->WindowWidth = 2400;
    Preferences::GetInstance()->WindowHeight = 1400;
    frame->ShowSessionWindow();
    WaitFor([&] { return wxDisplay(frame).GetClientArea().Contains(frame->GetRect()); });
}

TEST_F(ViewMenu, PixelRatiosAreToldAsTheyAre)
{
    AddPicture(0, {64, 64});
    AddPicture(1, {32, 32});
    for (const CommandId preset :
         {Command_PixelAspectNtsc, Command_PixelAspectD4, Command_PixelAspectPal, Command_PixelAspectNtscWide,
          Command_PixelAspectHdv, Command_PixelAspectPalWide, Command_PixelAspectD4Anamorphic,
          Command_PixelAspectVertical, Command_PixelAspectDvcpro, Command_PixelAspectHorizontal}) {
        Run(preset);
        EXPECT_TRUE(IsChecked(preset) && !IsChecked(Command_PixelAspectSquare)) << preset;
    }
    EXPECT_THAT(Run(Command_EnablePixelAspect),
                ElementsAre("MOVIE_ASPECT;0;0;-1.000000;-2.000000;1.000000;1.000000"));
    EXPECT_THAT(Run(Command_PixelAspectNtsc), ElementsAre(StartsWith("MOVIE_ASPECT;0;0;1.0")))
        << "it stays off";

    EXPECT_THAT(Run(Command_PixelAspectForAll),
                ElementsAre(StartsWith("MOVIE_ASPECT;0;"), StartsWith("MOVIE_ASPECT;1;")));
    EXPECT_THAT(Run(Command_PixelAspectForAll), IsEmpty());
    EXPECT_THAT(Run(Command_PixelAspectSquare), ElementsAre(StartsWith("MOVIE_ASPECT;0;")));
    EXPECT_EQ(State().playList.GetEntry(1).aspectRatioModifiers.Copy().sourceHeight, 0.9f);

    StoredItem(State().playList, 0).aspectRatioModifiers->Set(4, 3, 1, 1);
    EXPECT_TRUE(IsChecked(Command_PixelAspectSquare)) << "a ratio that the menu lacks";
}

TEST_F(ViewMenu, FlopIsTheFirstFlagAndFlipTheSecond)
{
    AddPicture(0, {64, 64});
    EXPECT_THAT(Run(Command_Flop), ElementsAre("FLIPFLOP_MOVIE;0;1;0"));
    EXPECT_TRUE(IsChecked(Command_Flop) && !IsChecked(Command_Flip));
    EXPECT_THAT(Run(Command_Flip), ElementsAre("FLIPFLOP_MOVIE;0;1;1"));
    EXPECT_THAT(Run(Command_Flop), ElementsAre("FLIPFLOP_MOVIE;0;0;1"));

    State().isOwner = false;
    State().drawingLocked = true;
    for (const CommandId command :
         {Command_Flip, Command_ZoomIn, Command_PixelAspectPal, Command_EnablePixelAspect})
        EXPECT_THAT(Run(command), IsEmpty()) << command;
    EXPECT_TRUE(frame->StateOf(Command_HalfSize).enabled) << "that is this user's own affair";
}

TEST_F(ViewMenu, NoAnnotationLiesBehindTheShownFilm)
{
    AddFilm(0, Demo("test_video_1.mov"));
    AddFilm(1, Demo("test_video_1.mov"));
    controller->GetOperations().LinkMovies(0, 1);
    ASSERT_TRUE(frame->HasSecondaryMedia());
    StoredItem(State().playList, 0).totalFrames = 100;
    for (const int drawn : {200, 99}) {
        State().AddDisplayEntry(
            1, drawn, std::make_unique<CircleDisplayEntry>("me", QVBox2<float>{0, 0, 1, 1}, 255, ""));
        EXPECT_EQ(frame->StateOf(Command_NextAnnotation).enabled, drawn == 99);
        EXPECT_EQ(frame->StateOf(Command_PreviousAnnotation).enabled, drawn == 99);
    }
}

TEST_F(ViewMenu, AFrameThatHasOnlyANoteIsGoneTo)
{
    AddFilm(0, Demo("test_video_1.mov"));
    EXPECT_FALSE(frame->StateOf(Command_NextAnnotation).enabled);
    State().GetDisplayStore()->SetFrameMarker(0, 20, {"me", "Phase 2", "Label"});
    EXPECT_THAT(Run(Command_NextAnnotation), ElementsAre("STATE;0.000000;20"));
}

TEST_F(ViewMenu, ZoomsBothComparedItemsOrTheFieldOfView)
{
    AddPicture(0, {64, 64});
    AddPicture(1, {32, 32});
    controller->GetOperations().LinkMovies(0, 1);
    ASSERT_TRUE(frame->HasSecondaryMedia());
    const auto getScale = [&](MovieIndex movie) {
        return State().playList.GetEntry(movie).zoomState.Copy().scale;
    };
    EXPECT_THAT(Run(Command_ZoomIn), ElementsAre(StartsWith("MOVIE_ZOOM;0;"), StartsWith("MOVIE_ZOOM;1;")));
    Run(Command_ZoomIn);
    Run(Command_ZoomOut);
    EXPECT_FLOAT_EQ(getScale(1), 0.95f);
    State().view->zoomPivot = {0, 0}; // where the picture was pressed
    Run(Command_ZoomToFit);
    EXPECT_EQ(getScale(0), 1);
    Run(Command_ZoomIn);
    EXPECT_FLOAT_EQ(State().playList.GetEntry(0).zoomState.Copy().centreX, 0.5f);

    controller->GetOperations().Set360Settings(true, 41);
    EXPECT_THAT(Run(Command_ZoomIn), ElementsAre("360_CAMERA_SETTINGS;1;0;0;40"));
    EXPECT_THAT(Run(Command_ZoomIn), IsEmpty());
    EXPECT_THAT(Run(Command_ZoomToFit), ElementsAre("360_CAMERA_SETTINGS;1;0;0;90"));
    EXPECT_FALSE(frame->StateOf(Command_PixelAspectPal).enabled);
}
