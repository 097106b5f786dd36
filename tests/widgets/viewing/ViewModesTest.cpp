#include "common/annotations/ArrowDisplayEntry.h"
#include "common/foundations/Timing.h"
#include "common/operations/SessionChanges.h"
#include "tests/widgets/viewing/ViewingWindows.h"

#include <wx/button.h>
#include <wx/checkbox.h>
#include <wx/choice.h>

#include <algorithm>
#include <iterator>
#include <tuple>

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::IsSupersetOf;
using testing::StartsWith;

class ViewModes : public ViewingWindows
{
protected:
    ViewModes() { AddCard(0, 0xc86432); }
    ViewState GetView() const { return controller->GetState()->view.Copy(); }
    void TurnWheel()
    {
        wxMouseEvent turned(wxEVT_MOUSEWHEEL);
        turned.m_wheelDelta = turned.m_wheelRotation = 120;
        frame->GetMovieWindow().ProcessWindowEvent(turned);
    }
};

TEST_F(ViewModes, OnlyConvergencesAndEyesAreSent)
{
    Preferences::GetInstance()->StereoInputType = StereoLayout_TopBottom;
    Preferences::GetInstance()->StereoAspectRatio = StereoAspect_2To1;
    wxWindow& dialog = Open(Command_StereoSettings, "3D Stereoscopic");
    EXPECT_EQ(Find<wxChoice>(dialog, "Input").GetStringSelection(), wxS("Top Bottom"));
    EXPECT_EQ(Find<wxChoice>(dialog, "Aspect Ratio").GetStringSelection(), wxS("2:1"));
    TakeLines();
    Click(Find<wxCheckBox>(dialog));
    WaitFor([&] { return GetView().stereoEnabled; });
    ChooseItem(Find<wxChoice>(dialog, "Input"), "Side by Side");
    ChooseItem(Find<wxChoice>(dialog, "Output"), "CheckerBoard");
    ChooseItem(Find<wxChoice>(dialog, "Aspect Ratio"), "1:2");
    EXPECT_THAT(TakeLines(), IsEmpty());
    const ApplicationPreferences preferences = Preferences::GetInstance().Copy();
    EXPECT_EQ(
        std::tie(preferences.StereoInputType, preferences.StereoOutputType, preferences.StereoAspectRatio),
        std::tuple(StereoLayout_SideBySide, StereoLayout_Checkerboard, StereoAspect_1To2));

    Slide(dialog, "Image Convergence", -37);
    Type('2');
    WaitFor([&] { return GetView().stereo.eyes == StereoEyes_Left; });
    Type('3', wxMOD_CONTROL); // the circle tool's key
    Click(FindButton(dialog, "Reset"));
    WaitFor([&] { return GetView().stereo.imageConvergence == 0; });
    EXPECT_THAT(TakeLines(), ElementsAre("STEREO_DISPLAY_SETTINGS_V16;-0.370000;0.500000;0",
                                         "STEREO_DISPLAY_SETTINGS_V16;-0.370000;0.500000;1",
                                         "STEREO_DISPLAY_SETTINGS_V16;0.000000;0.500000;1"));

    communication.Say("other", "STEREO_DISPLAY_SETTINGS_V16;0.290000;-0.100000;3");
    WaitFor([&] { return Find<wxSlider>(dialog, "Image Convergence").GetValue() == 29; });
    EXPECT_EQ(Find<wxChoice>(dialog, "Eyes").GetSelection(), StereoEyes_Left);

    Type('E', wxMOD_CONTROL | wxMOD_ALT);
    WaitFor([&] { return !GetView().stereoEnabled; });
}

TEST_F(ViewModes, StereoThe360ViewAndAComparisonEndEachOther)
{
    AddCard(1, 0x204060);
    wxTopLevelWindow& stereo = Open(Command_StereoSettings, "3D Stereoscopic");
    frame->RunCommand(Command_EnableStereo);
    Find<wxSlider>(stereo).SetFocus(); // it is disabled soon, while another window is in use
    wxWindow& round = Open(Command_360Video, "360 Video");
    TakeLines();
    Click(Find<wxCheckBox>(round));
    WaitFor([&] { return GetView().is360; });
    EXPECT_THAT(TakeLines(), Contains("360_CAMERA_SETTINGS;1;0;0;90"));
    EXPECT_FALSE(Find<wxCheckBox>(stereo).GetValue());
    Slide(round, "FOV", 75);
    Slide(round, "Camera Speed", 105);
    EXPECT_THAT(TakeLines(), ElementsAre("360_CAMERA_SETTINGS;1;0;0;75"));

    controller->GetOperations().LinkMovies(0, 1); // out of sight
    stereo.Raise();
    ShowWindow(stereo);
    Type('S', wxMOD_ALT | wxMOD_SHIFT);
    WaitFor([&] { return GetView().stereoEnabled; });
    EXPECT_FALSE(GetView().is360);
    EXPECT_FALSE(Find<wxCheckBox>(round).GetValue());
    EXPECT_THAT(TakeLines(),
                IsSupersetOf({StartsWith("360_CAMERA_SETTINGS;0;"), StartsWith("UNLINK_MOVIE")}));
    EXPECT_FALSE(frame->HasSecondaryMedia());
}

TEST_F(ViewModes, ALockedGuestChangesOnlyTheirOwnView)
{
    AddCard(1, 0x204060);
    controller->GetOperations().LinkMovies(0, 1);
    WaitFor([&] { return frame->HasSecondaryMedia(); });
    controller->GetState()->isOwner = false;
    for (const char* const lock : {"LOCK_GUESTS;1", "LOCK_DRAWING;1"})
        communication.Say("other", lock);
    EXPECT_FALSE(frame->StateOf(Command_EnableStereo).enabled) << "it would end the comparison";

    communication.Say("other", "UNLINK_MOVIE;0");
    WaitFor([&] { return frame->StateOf(Command_EnableStereo).enabled; });
    wxWindow& round = Open(Command_360Video, "360 Video");
    EXPECT_FALSE(Find<wxCheckBox>(round).IsEnabled());
    communication.Say("other", "360_CAMERA_SETTINGS;1;0;0;90");
    EXPECT_FALSE(Find<wxSlider>(round, "FOV").IsEnabled());
    EXPECT_TRUE(Find<wxSlider>(round, "Camera Speed").IsEnabled());
    TurnWheel();
    EXPECT_EQ(GetView().fieldOfView360, 90);
    EXPECT_FALSE(frame->StateOf(Command_EnableStereo).enabled) << "it would end the 360-degree view";

    communication.Say("other", "360_CAMERA_SETTINGS;0;0;0;90");
    TakeLines();
    TurnWheel();
    frame->RunCommand(Command_EnableStereo);
    wxWindow& stereo = Open(Command_StereoSettings, "3D Stereoscopic");
    EXPECT_FALSE(Find<wxSlider>(stereo, "Image Convergence").IsEnabled());
    EXPECT_FALSE(FindButton(stereo, "Reset").IsEnabled());
    ChooseItem(Find<wxChoice>(stereo, "Eyes"), "Left Eye");
    EXPECT_EQ(GetView().stereo.eyes, StereoEyes_Left);
    EXPECT_THAT(TakeLines(), IsEmpty());
}

TEST_F(ViewModes, TheOthersHearOfADraggedFieldOfViewNowAndThenAndOfWhereItEnds)
{
    controller->GetOperations().Set360Settings(true, 120);
    auto& slider = Find<wxSlider>(Open(Command_360Video, "360 Video"), "FOV");
    TakeLines();
    const Stopwatch watch;
    for (int degrees = 119; degrees > 90; --degrees)
        DragSlider(slider, wxEVT_SCROLL_THUMBTRACK, degrees);
    DragSlider(slider, wxEVT_SCROLL_CHANGED, 90);
    std::vector<std::string> lines = TakeLines();
    EXPECT_LE(lines.size(), 2 + watch.GetElapsedMs() / 50);
    EXPECT_EQ(lines.back(), "360_CAMERA_SETTINGS;1;0;0;90");

    for (int step = 0; step < 20; ++step)
        TurnWheel();
    EXPECT_EQ(GetView().fieldOfView360, 50);
    EXPECT_EQ(slider.GetValue(), 50);
    lines.clear();
    WaitFor([&] {
        std::ranges::copy(TakeLines(), std::back_inserter(lines));
        return !lines.empty() && lines.back() == "360_CAMERA_SETTINGS;1;0;0;50";
    });
    EXPECT_LE(lines.size(), 2 + watch.GetElapsedMs() / 50);
}

TEST_F(ViewModes, TheButtonsLeadToTheViewsOfTheDrawings)
{
    controller->GetOperations().Set360Settings(true, 90);
    wxWindow& dialog = Open(Command_360Video, "360 Video");
    wxButton& next = FindButton(dialog, "Next Annotation");
    EXPECT_FALSE(next.IsEnabled());
    for (const float pitch : {1.0f, 2.0f}) {
        auto arrow = std::make_unique<ArrowDisplayEntry>("other", QVBox2<float>{0.1f, 0.1f, 0.2f, 0.2f},
                                                         0xffffffff, ArrowDisplayEntry::Reversed,
                                                         "other:" + std::to_string(pitch));
        arrow->camera = {pitch, 0, 75};
        AddDrawing(*controller, {0, 0}, std::move(arrow));
    }
    EXPECT_TRUE(next.IsEnabled());
    Click(FindButton(dialog, "Previous Annotation"));
    WaitFor([&] { return GetItem(0).cameraPitch == 1; });
    Click(next);
    WaitFor([&] { return GetItem(0).cameraPitch == 2; });
}
