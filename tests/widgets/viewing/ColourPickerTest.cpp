#include "tests/widgets/viewing/ViewingWindows.h"
#include "widgets/controls/Theme.h"
#include "widgets/viewing/ColourPickerDialog.h"
#include "widgets/viewing/ColourSpectrumControl.h"
#include "widgets/viewing/ColourWheelControl.h"

#include <wx/choice.h>
#include <wx/slider.h>

using testing::Contains;
using testing::HasSubstr;

TEST(Hsv, ConvertsWithFractionsCutOff)
{
    const std::pair<Hsv, Rgb> toRgb[] = {{{0, 255, 255}, {255, 0, 0}},    {{85, 255, 255}, {1, 255, 0}},
                                         {{43, 255, 255}, {253, 255, 0}}, {{255, 255, 255}, {255, 0, 5}},
                                         {{-1, 255, 255}, {255, 0, 5}},   {{99, 200, 0}, {0, 0, 0}}};
    for (const auto& [hsv, rgb] : toRgb)
        EXPECT_EQ(HsvToRgb(hsv), rgb) << hsv.hue;
    for (int grey = 0; grey < 256; ++grey)
        EXPECT_EQ(HsvToRgb({77, 0, grey}), (Rgb{grey, grey, grey}));

    const std::pair<Rgb, Hsv> toHsv[] = {{{0, 255, 0}, {85, 255, 255}},   {{0, 0, 255}, {171, 255, 255}},
                                         {{255, 255, 0}, {43, 255, 255}}, {{255, 0, 1}, {0, 255, 255}},
                                         {{255, 0, 10}, {255, 255, 255}}, {{128, 128, 128}, {0, 0, 128}},
                                         {{0, 0, 0}, {0, 0, 0}}};
    for (const auto& [rgb, hsv] : toHsv)
        EXPECT_EQ(RgbToHsv(rgb), hsv) << hsv.hue;
}

class ColourPicker : public ViewingWindows
{
protected:
    wxWindow& Open(CommandId command) { return ViewingWindows::Open(command, "Colour"); }
    static void ShowPage(wxWindow& picker, const std::string& page)
    {
        Click(Find(picker, page));
        ShowWindow(*ColourPickerDialog::instance.Get());
    }
    static uint32_t GetLineColour() { return Preferences::GetInstance()->LineColour; }
};

TEST_F(ColourPicker, TheWheelHasRedOnTheLeftAndTheOthersAreTold)
{
    Preferences::GetInstance()->LineColour = 0x80ffffff;
    wxWindow& picker = Open(Command_DrawingColour);
    auto& wheel = Find<ColourWheelControl>(picker);
    WaitFor([&] { return ScreenPicture(wheel).GetPixel(0, 64) == 0xfe0000; });
    Drag(wheel, {{64, 64}, {64, 10}, {-3, 64}});
    EXPECT_EQ(GetLineColour(), 0x800000ff);
    EXPECT_EQ(controller->GetState()->participants["key@rooms/me"].drawingColour, 0x800000ff);
    EXPECT_THAT(TakeLines(), Contains(HasSubstr("USER_INFO")));
    const wxColour swatch = Find(picker, "Swatch").GetBackgroundColour();
    EXPECT_EQ(swatch.Green(), GetGround(picker).Green() * 127 / 255);
}

/// One gets the brush ready while all look at the film, and then pauses.
TEST_F(ColourPicker, OpensWhileAFilmPlaysAndTheKeysOfTheBrushWork)
{
    AddFilm(0, Demo("test_video_1.mov"));
    frame->RunCommand(Command_Play);
    ASSERT_TRUE(WaitFor([&] { return frame->GetPlaybackSpeed() == 1; }));
    ASSERT_FALSE(frame->MayDrawNow());
    Preferences::GetInstance()->LineThickness = 2;
    frame->GetMovieWindow().SetFocus();
    Type(']');
    EXPECT_TRUE(WaitFor([&] { return Preferences::GetInstance()->LineThickness == 4; }));
    Open(Command_DrawingColour);
}

TEST_F(ColourPicker, SpectrumAndSlidersSetTheColour)
{
    wxWindow& picker = Open(Command_DrawingColour);
    ShowPage(picker, "Spectrum");
    Click(Find<ColourSpectrumControl>(picker), {80, 0});
    EXPECT_EQ(GetLineColour(), 0xff0000ff);

    ShowPage(picker, "Slider");
    ChooseItem(Find<wxChoice>(picker), "Greyscale");
    auto& grey = Find<wxSlider>(picker, "Greyscale");
    EXPECT_EQ(grey.GetValue(), 76);
    Slide(picker, "Greyscale", 100);
    WaitFor([] { return GetLineColour() == 0xff646464; });
}

TEST_F(ColourPicker, TheTextColourLeavesTheLineColourAlone)
{
    wxWindow& picker = Open(Command_TextColour);
    EXPECT_EQ(controller->GetState()->drawingTool, Tool_Text);
    ShowPage(picker, "Palette");
    Click(Find(picker, "#FE6804"));
    WaitFor([] { return (Preferences::GetInstance()->TextColour & 0xffffff) == 0x0468fe; });
    EXPECT_EQ(GetLineColour(), 0xffffffff);
}

TEST_F(ColourPicker, TheEyedropperPicksOnce)
{
    AddCard(0, 0xc86432);
    WaitForColour(0xc86432);
    wxWindow& picture = frame->GetMovieWindow();

    Click(Find(Open(Command_DrawingColour), "Eyedropper"));
    Click(picture, {300, 200});
    WaitFor([] { return GetLineColour() == 0xff3264c8; });
    EXPECT_FALSE(frame->StateOf(Command_Undo).enabled);
    Drag(picture, {{300, 200}, {350, 220}, {400, 200}});
    WaitFor([&] { return frame->StateOf(Command_Undo).enabled; });
}
