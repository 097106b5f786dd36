#include "widgets/viewing/Masking.h"
#include "tests/widgets/viewing/ViewingWindows.h"

#include <wx/button.h>
#include <wx/checkbox.h>
#include <wx/combobox.h>

using testing::ElementsAre;
using testing::StartsWith;

TEST(MaskTexts, OnlyUsableRatiosGiveAMask)
{
    const std::pair<const char*, const char*> cases[] = {
        {"1.85", "1.85"},      {"2.2", "2.20"},        {"2:1", "2.00"},
        {"16 : 9", "16:9"},    {"1.5:2", "1.50:2"},    {"3:1.25", "3:1.25"},
        {"2,35", "2.35"},      {"2,4:1", "2.40"},      {"16/9", "16:9"},
        {"2,39/1", "2.39"},    {"1.8.5", "1.80"},      {"16:9:1", "No Mask"},
        {":9", "No Mask"},     {"0", "No Mask"},       {"", "No Mask"},
        {"16:0", "No Mask"},   {"0:9", "No Mask"},     {"-2:1", "No Mask"},
        {"-2", "No Mask"},     {"inf", "No Mask"},     {"nan:1", "No Mask"},
        {"1e60:1", "No Mask"}, {"No Mask", "No Mask"}, {"1e30:2", "1000000015047466219876688855040:2"}};
    for (const auto& [text, name] : cases) {
        MovieMask mask;
        mask.SetEnabled(true);
        SetMaskFromText(mask, text, MovieMask());
        EXPECT_EQ(GetMaskName(mask), name) << text;
    }
}

TEST(MaskTexts, TheLastUsedMaskComesBackWhole)
{
    MovieMask lastUsed, mask;
    SetMaskFromText(lastUsed, "2.35", MovieMask());
    lastUsed.SetScaleFactor(0.5f);
    SetMaskFromText(mask, "2.35", lastUsed);
    EXPECT_EQ(mask.GetScaleFactor(), 0.5f);
    SetMaskFromText(mask, "1.85", lastUsed);
    EXPECT_EQ(mask.GetScaleFactor(), 1);
}

class Masking : public ViewingWindows
{
protected:
    Masking()
    {
        AddCard(0, 0xc8c8c8);
        AddCard(1, 0x646464);
    }
    wxTopLevelWindow& Open() { return ViewingWindows::Open(Command_Masking, "Masking"); }
    MovieMask GetMaskOf(MovieIndex movie) const { return GetItem(movie).movieMask.Copy(); }
};

TEST_F(Masking, ATypedRatioBecomesAPresetUntilItIsRemoved)
{
    wxWindow& panel = Open();
    auto& field = Find<wxComboBox>(panel);
    EXPECT_FALSE(FindButton(panel, "60").IsEnabled());
    field.SetFocus();
    TypeText("0x,5");
    WaitFor([&] { return field.GetValue() == wxS("0,5"); });
    frame->UpdateUserInterface(); // leaves the text alone
    Type(WXK_RETURN);
    WaitForColour(0, 0.2);
    EXPECT_EQ(Preferences::GetInstance().Copy().MaskPreset.back(), "0.50");
    Click(FindButton(panel, "60"));
    WaitForColour(0x505050, 0.2);
    Slide(panel, "Opacity", 53);
    EXPECT_EQ(GetMaskOf(0).GetAlpha(), 0.53f);

    Click(FindButton(panel, "-"));
    WaitFor([&] { return field.GetValue() == wxS("2.40"); });
    EXPECT_EQ(Preferences::GetInstance().Copy().MaskPreset.back(), "2.40");
    EXPECT_FALSE(FindButton(panel, "-").IsEnabled());
    ChooseItem(field, "No Mask");
    WaitFor([&] { return !GetMaskOf(0).IsEnabled(); });
}

/// Enter would take the mask away, for everybody.
TEST_F(Masking, AKeyThatIsMeantForTheFilmLeavesTheRatioInItsField)
{
    ChangeMask(*frame, [](MovieMask& mask) { SetMaskFromText(mask, "1.85", MovieMask()); });
    for (const auto& [typed, left] : {std::pair("k", L"1.85"), std::pair("2k", L"2")}) {
        wxTopLevelWindow& panel = Open();
        auto& field = Find<wxComboBox>(panel);
        field.SetFocus();
        field.SelectAll();
        EXPECT_EQ(field.GetValue(), wxS("1.85"));
        TypeText(typed);
        RunFor(100);
        EXPECT_EQ(field.GetValue(), left);
        Type(WXK_ESCAPE);
        WaitFor([&] { return !panel.IsShown(); });
    }
}

TEST_F(Masking, ANewItemBeginsWithTheMaskThatWasUsedLast)
{
    ChangeMask(*frame, [](MovieMask& mask) { SetMaskFromText(mask, "1.85", MovieMask()); });
    controller->GetOperations().SetMovieMask(1, MovieMask()); // as it is announced
    controller->GetOperations().SelectMovie(1);
    frame->RunCommand(Command_EnableMasking);
    EXPECT_EQ(GetMaskName(GetMaskOf(1)), "1.85");
}

TEST_F(Masking, ForAllMoviesEachItemGetsOneLine)
{
    frame->RunCommand(Command_EnableMasking);
    EXPECT_EQ(GetMaskName(GetMaskOf(0)), "2.40");
    wxWindow& panel = Open();
    for (const bool on : {true, false}) {
        TakeLines();
        Click(Find<wxCheckBox>(panel));
        WaitFor([&] { return GetMaskOf(1).GetApplyToAllMovies() == on; });
        EXPECT_THAT(TakeLines(),
                    ElementsAre(StartsWith("MOVIE_MASK_V21;0;"), StartsWith("MOVIE_MASK_V21;1;")));
        EXPECT_EQ(GetMaskName(GetMaskOf(1)), "2.40");
    }
    ChangeMask(*frame, [](MovieMask& mask) {
        mask.SetApplyToAllMovies(true);
        mask.SetAlpha(0.25f);
    });
    EXPECT_TRUE(Find<wxCheckBox>(panel).GetValue());
    EXPECT_EQ(Find<wxSlider>(panel).GetValue(), 25);
}

TEST_F(Masking, ARemovedPresetStaysAwayInAComparison)
{
    controller->GetOperations().LinkMovies(0, 1);
    controller->GetState()->leftFrameActive = false;
    wxWindow& panel = Open();
    ChangeMask(*frame, [](MovieMask& mask) { SetMaskFromText(mask, "1.70", MovieMask()); });
    Click(Find<wxCheckBox>(panel));
    WaitFor([&] { return GetMaskName(GetMaskOf(0)) == "1.70"; });
    Click(FindButton(panel, "-"));
    WaitFor([&] { return GetMaskName(GetMaskOf(0)) != "1.70" && GetMaskName(GetMaskOf(1)) != "1.70"; });
    EXPECT_LT(Preferences::GetInstance().FindMaskPreset("1.70"), 0);
}

TEST_F(Masking, TheToolComesBackHoweverTheMoveEnds)
{
    const std::function<void(wxWindow&)> ends[] = {
        [](wxWindow& panel) { Click(FindButton(panel, "Cancel Move Mask")); },
        [](wxWindow& panel) { panel.Close(); },
        [this](wxWindow&) { frame->RunCommand(Command_EnableMasking); },
        [this](wxWindow&) { controller->GetOperations().SelectMovie(1); }};
    frame->RunCommand(Command_ArrowTool);
    for (const auto& end : ends) {
        ChangeMask(*frame, [](MovieMask& mask) { SetMaskFromText(mask, "1", MovieMask()); });
        wxWindow& panel = Open();
        Click(FindButton(panel, "Move Mask"));
        WaitFor([&] { return controller->GetState()->drawingTool == Tool_Mask; });
        EXPECT_TRUE(GetMaskOf(0).IsMoving());
        end(panel);
        WaitFor([&] { return controller->GetState()->drawingTool == Tool_Arrow; });
        EXPECT_FALSE(GetMaskOf(0).IsMoving());
    }
}

TEST_F(Masking, EachOfTwoComparedPicturesHasItsOwn)
{
    controller->GetOperations().LinkMovies(0, 1);
    controller->GetState()->leftFrameActive = false;
    ChangeMask(*frame, [](MovieMask& mask) { SetMaskFromText(mask, "1", MovieMask()); });
    WaitForColour(0, 0.53);
    WaitForColour(0xc8c8c8, 0.03);

    Click(FindButton(Open(), "Move Mask"));
    const wxSize size = frame->GetMovieWindow().GetClientSize();
    Drag(frame->GetMovieWindow(),
         {{size.x * 3 / 4, size.y / 2}, {size.x * 6 / 10, size.y / 2}, {size.x * 4 / 10, size.y / 2}});
    WaitForColour(0x646464, 0.53);
    WaitForColour(0, 0.85);
    EXPECT_FALSE(GetMaskOf(0).IsEnabled());

    controller->GetOperations().SetCompareMode(CompareMode_Stacked, 0.5f);
    WaitForColour(0x969696, 0.2);  // half of each
    WaitForColour(0x646464, 0.85); // half of the first, and half of the other's mask
}
