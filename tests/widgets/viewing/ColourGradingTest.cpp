#include "common/colour/OcioInterface.h"
#include "common/operations/SessionMedia.h"
#include "common/operations/StatusTextOperations.h"
#include "tests/widgets/media/ExrFixtures.h"
#include "tests/widgets/viewing/ViewingWindows.h"
#include "widgets/viewing/ColourCommands.h"
#include "widgets/viewing/Grading.h"

#include <wx/button.h>
#include <wx/checkbox.h>
#include <wx/choice.h>

#include <cmath>
#include <filesystem>
#include <fstream>
#include <future>

using testing::HasSubstr;
using testing::IsEmpty;

class ColourGrading : public ViewingWindows
{
protected:
    wxTopLevelWindow& Open() { return ViewingWindows::Open(Command_ColourGrading, "Colour Grading"); }
    ColourSettings GetGrading(MovieIndex movie = 0) const { return GetItem(movie).colourSettings; }
    std::vector<std::string> TakeGradings()
    {
        std::vector<std::string> lines = TakeLines();
        std::erase_if(lines,
                      [](const std::string& line) { return !line.starts_with("COLOUR_SETTINGS_V27;"); });
        return lines;
    }
};

TEST_F(ColourGrading, EachSliderSendsItsOwnFieldOnce)
{
    const struct {
        const char* name;
        float ColourSettings::*field;
        int position;
        const char* label;
    } sliders[] = {
        {"All Channel modifier", &ColourSettings::offsetAll, 12, "+12.0%"},
        {"Red modifier", &ColourSettings::offsetRed, -5, "-5.0%"},
        {"Green modifier", &ColourSettings::offsetGreen, 20, "+20.0%"},
        {"Blue modifier", &ColourSettings::offsetBlue, -20, "-20.0%"},
        {"Brightness", &ColourSettings::brightness, -50, "50.0%"},
        {"Red multiplier", &ColourSettings::multiplierRed, 100, "271.8%"},
        {"Green multiplier", &ColourSettings::multiplierGreen, 53, "169.9%"},
        {"Blue multiplier", &ColourSettings::multiplierBlue, 59, "180.4%"},
        {"Saturation", &ColourSettings::saturation, -53, "47.0%"},
        {"Contrast", &ColourSettings::contrast, -59, "41.0%"},
        {"Hue", &ColourSettings::tint, 35, "35.0%"},
        {"Gamma", &ColourSettings::gamma, 53, "1.7 "},
    };
    AddCard(0, 0x808080);
    wxWindow& panel = Open();
    ColourSettings expected;
    for (const auto& [name, field, position, label] : sliders) {
        Slide(panel, name, position);
        expected.*field = static_cast<float>(position) / 100;
        EXPECT_EQ(GetGrading(), expected) << name;
        EXPECT_EQ(TakeGradings().size(), 1u) << name;
        EXPECT_THAT(GetShownTexts(panel), HasSubstr(label));
    }
    panel.Hide();
    panel.Show();
    for (const auto& slider : sliders)
        EXPECT_EQ(Find<wxSlider>(panel, slider.name).GetValue(), slider.position)
            << "read anew: " << slider.name;
}

TEST_F(ColourGrading, ThePictureMovesWhileTheThumbIsHeld)
{
    AddCard(0, 0x804020);
    auto& slider = Find<wxSlider>(Open(), "Brightness");
    MoveTo(slider);
    PressButton();
    MoveTo(slider, {slider.GetSize().x / 4, slider.GetSize().y / 2});
    WaitFor([&] { return slider.GetValue() < -30; });
    const double factor = 1 + slider.GetValue() / 100.0;
    WaitForColour(int(0x80 * factor + 0.5) << 16 | int(0x40 * factor + 0.5) << 8 | int(0x20 * factor + 0.5));
    ReleaseButton();
}

TEST_F(ColourGrading, ControlsFollowTheOthersAndTheKeys)
{
    AddCard(0, 0xc86432);
    wxTopLevelWindow& panel = Open();
    ColourSettings grading;
    grading.brightness = 2;
    grading.activeChannels = Channels_Red;
    grading.invert = true;
    grading.colourRange = ColourRange_Full;
    sender.SendColourSettingsV27("key@rooms", 0, grading);
    communication.Say("other", TakeGradings().at(0));
    WaitFor([&] { return Find<wxSlider>(panel, "Brightness").GetValue() == 100; });
    EXPECT_THAT(GetShownTexts(panel), HasSubstr("738.9%"));
    EXPECT_EQ(Find<wxChoice>(panel, "Range:").GetSelection(), ColourRange_Full);
    EXPECT_TRUE(Find<wxSlider>(panel, "Red modifier").IsEnabled());
    EXPECT_FALSE(Find<wxSlider>(panel, "Green multiplier").IsEnabled());
    EXPECT_THAT(TakeGradings(), IsEmpty());

    Click(Find<wxCheckBox>(panel, "Invert Colour")); // it was on
    Slide(panel, "Brightness", 0);
    Type('G', wxMOD_SHIFT);
    WaitForColour(0x646464);
    EXPECT_FALSE(Find<wxCheckBox>(panel, "Red Channel").GetValue());
    Type('V', wxMOD_ALT);
    WaitForColour(0xc86432);
    EXPECT_FALSE(Find<wxSlider>(panel, "Brightness").IsEnabled());
    EXPECT_FALSE(frame->StateOf(Command_RedChannel).enabled);
    Type('V', wxMOD_ALT);
    WaitForColour(0x646464);

    auto& slider = Find<wxSlider>(panel, "Brightness");
    for (const bool isInUse : {true, false}) {
        slider.SetFocus();
        (isInUse ? &panel : frame)->Raise();
        WaitFor([&] { return panel.IsActive() == isInUse; });
        grading = GetGrading(0);
        grading.enabled = false;
        TakeGradings();
        sender.SendColourSettingsV27("key@rooms", 0, grading);
        communication.Say("other", TakeGradings().at(0));
        WaitForColour(0xc86432);
        WaitFor([&] { return !slider.IsEnabled(); });
        panel.Raise();
        WaitFor([&] { return panel.IsActive(); });
        Type('V', wxMOD_ALT);
        WaitForColour(0x646464);
    }
}

TEST_F(ColourGrading, AllMoviesTakeTheGradingAndKeepTheirLutFiles)
{
    AddCard(0, 0x808080);
    AddCard(1, 0x404040);
    StoredItem(controller->GetState()->playList, 1).colourSettings.lutPath = "own.cube";
    wxWindow& panel = Open();
    auto& box = Find<wxCheckBox>(panel, "Apply changes to all movies");
    for (const std::string button : {"Cancel", "OK"}) {
        const AnswerDialog answer("will be overwritten", button);
        Click(box);
        WaitFor([&] { return answer.IsDone(); });
        EXPECT_EQ(box.GetValue(), button == "OK");
        EXPECT_EQ(TakeGradings().size(), button == "OK" ? 2u : 0u);
    }
    Click(FindButton(panel, "2.2->1.8"));
    WaitFor([&] { return GetGrading(1).gamma == std::log(1.2222223f); });
    EXPECT_EQ(GetGrading(1).lutPath, "own.cube");
    Click(box);
    WaitFor([&] { return !box.GetValue(); });
    for (const MovieIndex movie : MovieIndexes{0, 1})
        EXPECT_FALSE(GetGrading(movie).applyColourGradingChangesToAllMovies) << "item " << movie;
}

/// The user has agreed to the colours of the item that they saw.
TEST_F(ColourGrading, AnItemThatIsChosenWhileTheQuestionStandsIsNotForAll)
{
    AddCard(0, 0x808080);
    AddCard(1, 0x404040);
    StoredItem(controller->GetState()->playList, 0).colourSettings.gamma = 0.5f;
    StoredItem(controller->GetState()->playList, 0).ocioLook = "dark";
    wxWindow& panel = Open();
    for (const std::string box : {"Apply changes to all movies", "Apply to all movies"}) {
        controller->SelectMovieAtFrame(0, 0);
        const InDialog answer([this](wxDialog& question) {
            controller->SelectMovieAtFrame(1, 0);
            Click(FindButton(question, "OK"));
        });
        Click(Find<wxCheckBox>(panel, box));
        WaitFor([&] { return answer.IsDone() && !Find<wxCheckBox>(panel, box).GetValue(); });
        EXPECT_EQ(GetGrading(0).gamma, 0.5f);
        EXPECT_EQ(GetItem(0).ocioLook, "dark");
    }
}

TEST_F(ColourGrading, WithoutTheComparedItemTheShownOneIsPastedInto)
{
    AddCard(0, 0x808080);
    AddCard(1, 0x404040);
    StoredItem(controller->GetState()->playList, 1).fullPathFileName.clear();
    controller->GetOperations().LinkMovies(0, 1);
    controller->GetState()->leftFrameActive = false;
    ColourSettings copied;
    copied.gamma = 0.5f;
    controller->GetMedia().CopyColourSettings(copied);
    PasteGrading(*frame);
    EXPECT_EQ(GetGrading(0).gamma, 0.5f);
    EXPECT_EQ(GetGrading(1).gamma, 0);
}

TEST_F(ColourGrading, OfTwoComparedItemsTheActiveOneIsGraded)
{
    AddCard(0, 0xc86432);
    AddCard(1, 0x204060);
    controller->GetOperations().LinkMovies(0, 1);
    frame->RunCommand(Command_BlueChannel);
    frame->RunCommand(Command_CopyColourSettings);
    frame->RunCommand(Command_RedChannel);
    controller->GetState()->leftFrameActive = false;
    frame->RunCommand(Command_PasteColourSettings);
    WaitForColour(0xc8c8c8, 0.25);
    WaitForColour(0x606060, 0.75);
}

TEST_F(ColourGrading, PastingDoesNotBringBackAllMovies)
{
    AddCard(0, 0x808080);
    AddCard(1, 0x404040);
    ShareGrading(*frame, true);
    CopyGrading(*frame);
    ShareGrading(*frame, false);
    StoredItem(controller->GetState()->playList, 1).colourSettings.gamma = 0.5f;
    PasteGrading(*frame);
    EXPECT_EQ(GetGrading(1).gamma, 0.5f);
    EXPECT_FALSE(GetGrading(0).applyColourGradingChangesToAllMovies);
}

TEST_F(ColourGrading, ANewRangePausesEverybodyOnOneFrame)
{
    AddFilm(0, Demo("test_video_1.mov"));
    frame->SetLooping(true);
    Preferences::GetInstance()->DisplayDrawingsWhilstPlaying = true;
    wxWindow& panel = Open();
    controller->GetOperations().Play(1);
    ToggleGrading(*frame);
    ToggleGrading(*frame);
    EXPECT_EQ(frame->GetPlaybackSpeed(), 1);

    TakeLines();
    ChooseItem(Find<wxChoice>(panel, "Range:"), "Full Range");
    WaitFor([&] { return GetGrading().colourRange == ColourRange_Full; });
    EXPECT_EQ(frame->GetPlaybackSpeed(), 0);
    EXPECT_THAT(TakeLines(), testing::Contains(testing::StartsWith("STATE;0")));
}

TEST_F(ColourGrading, AFilmPlaysOnAfterARangeThatComesWithoutAPause)
{
    AddFilm(0, Demo("test_video_1.mov"));
    frame->SetLooping(true);
    Preferences::GetInstance()->DisplayDrawingsWhilstPlaying = true;
    controller->GetOperations().Play(1);

    struct Counter : ISessionPanel {
        void OnSessionChange(SessionChange change) override { count += change == SessionChange::Colours; }
        void HidePanel() override {}
        int count = 0;
    } changes;
    frame->Attach(changes);
    ColourSettings grading;
    grading.colourRange = ColourRange_Full;
    sender.SendColourSettingsV27("key@rooms", 0, grading);
    communication.Say("other", TakeGradings().at(0));
    WaitFor([&] { return changes.count == 2; }); // the grading, and then the film as it is opened again
    EXPECT_EQ(frame->GetPlaybackSpeed(), 1);
    const int shown = frame->GetCurrentFrame();
    WaitFor([&] { return frame->GetCurrentFrame() != shown; });
}

TEST_F(ColourGrading, OnlyAConfigurationThatLoadsIsKept)
{
    const std::string config = SOURCE_FOLDER "/tests/common/colour/ocio/config.ocio";
    AddCard(0, 0x404040);
    AddCard(1, 0x404040);
    wxWindow& panel = Open();
    {
        const AnswerFileDialog choose(home / "card0.png");
        const AnswerDialog refusal("could not be read", "OK");
        Click(FindButton(panel, "Select"));
        WaitFor([&] { return refusal.IsDone(); });
    }
    EXPECT_THAT(GetShownTexts(panel), HasSubstr("Not Set"));
    EXPECT_EQ(Preferences::GetInstance().Copy().OcioConfigPath, "");

    const AnswerFileDialog choose(config);
    Click(FindButton(panel, "Select"));
    WaitFor([&] { return Preferences::GetInstance()->OcioConfigPath == config; });
    ChooseItem(Find<wxChoice>(panel, "Input Colour Space:"), "linear");
    WaitForColour(0x888888); // (64 / 255) ^ (1 / 2.2)
    ChooseItem(Find<wxChoice>(panel, "Look:"), "dark");
    WaitForColour(0x484848); // of a quarter
    EXPECT_EQ(GetItem(1).ocioLook, "");
    {
        const AnswerDialog answer("OCIO profile", "OK");
        Click(Find<wxCheckBox>(panel, "Apply to all movies"));
        WaitFor([&] { return GetItem(1).ocioLook == "dark"; });
    }
    ChooseFromMenuBar(*frame, {"Tools", "Input Colour Space", "gamma"});
    WaitFor([&] { return GetItem(1).ocioColourSpace == "gamma"; });
    EXPECT_THAT(TakeGradings(), IsEmpty());

    ChooseItem(Find<wxChoice>(panel, "Output Colour Space:"), "Lost");
    const auto tellsOfTable = [&] {
        controller->GetStatusText().SetStatusText(""); // other texts come and go
        return GetShownTexts(*frame).find("missing.cube") != std::string::npos;
    };
    WaitFor(tellsOfTable);

    Click(FindButton(panel, "Clear"));
    WaitForColour(0x404040);
    EXPECT_EQ(Find<wxChoice>(panel, "Display:").GetCount(), 1u);
    EXPECT_FALSE(tellsOfTable());
}

class StartColours : public SessionWindow
{
};

/// The film that the program was started with is opened behind the box, on threads that need them.
TEST_F(StartColours, TheSettingsCanBeReadWhileAMissingConfigurationIsTold)
{
    Preferences::GetInstance()->OcioConfigPath = "/missing.ocio";
    std::future<ApplicationPreferences> read;
    const InDialog box([&](wxDialog& dialog) {
        EXPECT_THAT(GetShownTexts(dialog), HasSubstr("missing.ocio"));
        read = std::async(std::launch::async, [] { return Preferences::GetInstance().Copy(); });
        EXPECT_EQ(read.wait_for(std::chrono::seconds(10)), std::future_status::ready);
        dialog.EndModal(wxID_OK);
    });
    AttachColourCommands(*frame);
    WaitFor([&] { return box.IsDone(); });
}

TEST_F(ColourGrading, AllItemsTakeTheColourSpaceThatTheShownExrIsSeenWith)
{
    std::ofstream(home / "config.ocio")
        << "ocio_profile_version: 2\nroles: {default: ACEScg, scene_linear: ACEScg}\n"
           "displays: {Monitor: [!<View> {name: Film, colorspace: ACEScg}]}\n"
           "colorspaces: [!<ColorSpace> {name: ACEScg}]\n";
    ASSERT_EQ(GetOcioConfiguration().LoadConfig(home / "config.ocio"), "");
    AddCard(0, 0x404040);
    AddCard(1, 0x404040);
    MovieListEntry& exr = StoredItem(controller->GetState()->playList, 0);
    exr.codecName = "EXR";
    exr.ocioColourSpace = "linear";
    controller->SelectMovieAtFrame(0, 0);
    ShareOcioProfile(*frame, true);
    EXPECT_EQ(GetItem(1).ocioColourSpace, "ACEScg");
}

TEST_F(ColourGrading, TheColourSpaceIsThatOfTheComparedItemThatWasPressedLast)
{
    GetOcioConfiguration().LoadConfig(SOURCE_FOLDER "/tests/common/colour/ocio/config.ocio");
    AddCard(0, 0x404040);
    AddCard(1, 0x404040);
    controller->GetOperations().LinkMovies(0, 1);
    wxWindow& panel = Open();
    controller->GetState()->leftFrameActive = false;
    frame->UpdateUserInterface();
    ChooseItem(Find<wxChoice>(panel, "Input Colour Space:"), "linear");
    ChooseItem(Find<wxChoice>(panel, "Look:"), "dark");
    WaitFor([&] { return GetItem(1).ocioLook == "dark"; });
    EXPECT_EQ(GetItem(1).ocioColourSpace, "linear");
    EXPECT_NE(GetItem(0).ocioColourSpace, "linear");
    EXPECT_EQ(GetItem(0).ocioLook, "");

    ChooseFromMenuBar(*frame, {"Tools", "Input Colour Space", "gamma"});
    WaitFor([&] { return GetItem(0).ocioColourSpace == "gamma" && GetItem(1).ocioColourSpace == "gamma"; });
}

TEST_F(ColourGrading, AComparedItemWithoutItsTableIsToldOfToo)
{
    GetOcioConfiguration().LoadConfig(SOURCE_FOLDER "/tests/common/colour/ocio/config.ocio");
    AddCard(0, 0x404040);
    AddCard(1, 0x404040);
    StoredItem(controller->GetState()->playList, 1).ocioColourSpace = "lost";
    controller->GetOperations().LinkMovies(0, 1);
    WaitFor([&] { return GetShownTexts(*frame).find("missing.cube") != std::string::npos; });
}

TEST_F(ColourGrading, WhatOnlyThisUserSeesIsToBeSavedToo)
{
    AddCard(0, 0x404040);
    SessionState& state = *controller->GetState();
    state.GetDisplayStore()->SetFrameMarker(0, 0, FrameMarker("me", "note", "Label"));
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"colour space", [&] { SetColourSpace(*frame, "linear", false); }},
        {"look", [&] { SetLook(*frame, "dark"); }},
        {"LUT file",
         [&] {
             ColourSettings copied;
             copied.lutPath = home / "film.cube";
             controller->GetMedia().CopyColourSettings(copied);
             controller->GetMedia().PasteColourSettings();
         }},
        {"for all", [&] { ShareOcioProfile(*frame, true); }},
    };
    for (const auto& [name, change] : changes) {
        state.MarkSaved();
        state.changedFrames.clear();
        change();
        EXPECT_FALSE(state.IsSaved()) << name;
        EXPECT_TRUE(state.HasChangedFrames(0)) << name << ": pictures that were saved have other colours";
    }
}

TEST_F(ColourGrading, PicturesAreToBeSavedAnewForAnotherView)
{
    GetOcioConfiguration().LoadConfig(SOURCE_FOLDER "/tests/common/colour/ocio/config.ocio");
    AddCard(0, 0x404040);
    SessionState& state = *controller->GetState();
    state.GetDisplayStore()->SetFrameMarker(0, 0, FrameMarker("me", "note", "Label"));
    wxWindow& panel = Open();
    for (const auto& [list, name] :
         {std::pair("Output Colour Space:", "Matrix"), std::pair("Display:", "Projector")}) {
        state.changedFrames.clear();
        ChooseItem(Find<wxChoice>(panel, list), name);
        WaitFor([&] { return state.HasChangedFrames(0); });
    }
}

TEST_F(ColourGrading, ASliderThatIsDraggedStaysWithItsItem)
{
    AddCard(0, 0x808080);
    AddCard(1, 0x808080);
    auto& slider = Find<wxSlider>(Open(), "Brightness");
    DragSlider(slider, wxEVT_SCROLL_THUMBTRACK, -20);
    controller->SelectMovieAtFrame(1, 0);
    DragSlider(slider, wxEVT_SCROLL_THUMBTRACK, -30);
    DragSlider(slider, wxEVT_SCROLL_CHANGED, -50);
    EXPECT_EQ(GetGrading(0).brightness, -0.5f);
    EXPECT_EQ(GetGrading(1), ColourSettings());
    EXPECT_THAT(TakeGradings().back(), testing::StartsWith("COLOUR_SETTINGS_V27;0;"));
    WaitFor([&] { return slider.GetValue() == 0; });
}

TEST_F(ColourGrading, ADragEndsAlsoWhenTheReleaseIsLost)
{
    AddCard(0, 0x808080);
    AddCard(1, 0x808080);
    auto& slider = Find<wxSlider>(Open(), "Brightness");
    DragSlider(slider, wxEVT_SCROLL_THUMBTRACK, -20);
    DragSlider(slider, wxEVT_SCROLL_THUMBTRACK, -30); // too soon after the first to be told
    EXPECT_THAT(TakeGradings(), testing::SizeIs(1));
    std::vector<std::string> told;
    WaitFor([&] { return !(told = TakeGradings()).empty(); });
    EXPECT_THAT(told, testing::ElementsAre(HasSubstr(";-0.300000;")));

    controller->SelectMovieAtFrame(1, 0);
    DragSlider(slider, wxEVT_SCROLL_THUMBTRACK, -40);
    EXPECT_EQ(GetGrading(0).brightness, -0.3f);
    EXPECT_EQ(GetGrading(1).brightness, -0.4f);
}

/// The button is up before the program hears of it, and a colleague may come in between.
TEST_F(ColourGrading, AReleaseThatIsOnItsWayBelongsToTheDraggedItem)
{
    AddCard(0, 0x808080);
    AddCard(1, 0x808080);
    auto& slider = Find<wxSlider>(Open(), "Brightness");
    DragSlider(slider, wxEVT_SCROLL_THUMBTRACK, -20);
    struct AfterFirstLook : wxEventFilter { // at the button
        explicit AfterFirstLook(std::function<void()> act) : act(std::move(act))
        {
            wxEvtHandler::AddFilter(this);
        }
        ~AfterFirstLook() override { wxEvtHandler::RemoveFilter(this); }
        int FilterEvent(wxEvent& event) override
        {
            auto* const look = dynamic_cast<wxTimerEvent*>(&event);
            if (!act || !look || look->GetTimer().GetInterval() != 100)
                return Event_Skip;
            const std::function<void()> next = std::exchange(act, nullptr);
            look->GetTimer().ProcessEvent(event);
            next();
            return Event_Processed;
        }
        std::function<void()> act;
    } release([&] {
        controller->SelectMovieAtFrame(1, 0);
        DragSlider(slider, wxEVT_SCROLL_CHANGED, -30);
    });
    WaitFor([&] { return !release.act; });
    EXPECT_EQ(GetGrading(0).brightness, -0.3f);
    EXPECT_EQ(GetGrading(1).brightness, 0);
}

TEST_F(ColourGrading, InASequenceTheItemUnderTheFrameIsGraded)
{
    for (const MovieIndex movie : {MovieIndex(0), MovieIndex(1)}) {
        const std::string path = home / ("clip" + std::to_string(movie.ToNumber()) + ".mov");
        std::filesystem::copy(Demo("test_video_1.mov"), path);
        AddFilm(movie, path);
    }
    OrderedMovieList& playList = controller->GetState()->playList;
    playList.UpdateAllSequenceCrcs();
    playList.AddRemoteMovies(
        {{-1, "cut.ref" + GetItem(0).sequenceCrc + "," + GetItem(1).sequenceCrc + ".ref", "", 2}});
    playList.SetPlayList({0, 1, 2});
    controller->SelectMovieAtFrame(2, GetItem(0).totalFrames + 1);
    WaitFor([&] { return frame->GetCurrentMovieIndex() == 1; });

    wxWindow& panel = Open();
    Slide(panel, "Brightness", -100);
    WaitForColour(0);
    EXPECT_THAT(TakeGradings(), testing::ElementsAre(testing::StartsWith("COLOUR_SETTINGS_V27;1;")));
    EXPECT_EQ(GetGrading(0), ColourSettings());
    controller->GetOperations().SetPlayState(0, 1);
    WaitFor([&] { return Find<wxSlider>(panel, "Brightness").GetValue() == 0; });
}

TEST_F(ColourGrading, GuestsWhoMayNotDrawMayNotGrade)
{
    AddCard(0, 0x808080);
    wxWindow& panel = Open();
    controller->GetState()->isOwner = false;
    controller->GetState()->drawingLocked = true;
    frame->UpdateUserInterface();
    WaitFor([&] { return !Find<wxSlider>(panel, "Gamma").IsEnabled(); });
    EXPECT_FALSE(frame->StateOf(Command_ApplyColourGrading).enabled);
    EXPECT_TRUE(FindButton(panel, "Select").IsEnabled()) << "the display is their own";
}

TEST_F(ColourGrading, TheLayersOfAPictureAreChosenForEverybody)
{
    const std::string path =
        WriteExr(home / "layers.exr", {{.channels = {"R", "G", "B", "shine.R", "shine.G", "shine.B"}}});
    AddCard(0, 0x808080);
    MovieListEntry& item = StoredItem(controller->GetState()->playList, 0);
    item.SetFullPath(path);
    item.mediaKind = MediaKind_Exr;
    ASSERT_TRUE(MakeMedia(MediaKind_Exr, false, false, {})->Probe(path, item));
    item.inFrame = 0;
    item.outFrame = 1;
    controller->GetOperations().ReloadCurrentMovie();
    const std::vector<std::string> layers = frame->GetMovieWindow().GetMediaHolder().GetLayerNames();
    ASSERT_EQ(layers.size(), 2u);
    ChooseFromMenuBar(*frame, {"View", "Layers", layers[1]});
    WaitFor([&] { return frame->GetCurrentFrame() == 1; });
    EXPECT_THAT(TakeLines(), testing::Contains("STATE;0.000000;1"));
}
