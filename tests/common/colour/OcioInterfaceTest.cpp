#include "common/colour/OcioInterface.h"

#include "common/colour/DisplayLut.h"
#include "common/foundations/GuiQueue.h"
#include "common/preferences/Preferences.h"
#include "common/scripts/ScriptProcess.h"
#include "common/session/MovieListEntry.h"
#include "tests/support/TestHome.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <thread>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

static const std::string config = SOURCE_FOLDER "/tests/common/colour/ocio/config.ocio";

TEST(OcioInterface, TheInstalledConfigurationWorksButCountsAsNone)
{
    const TestHome home;
    for (const std::string& chosen : {std::string(), home / "on a disk that is away.ocio"}) {
        Preferences::GetInstance()->OcioConfigPath = chosen;
        OcioInterface ocio;
        ocio.SetDisplay("Monitor");
        EXPECT_EQ(ocio.GetDisplay(true), "") << "nothing is loaded";
        EXPECT_FALSE(ocio.GetDisplayLut("linear", ""));

        EXPECT_EQ(LoadStartConfig(ocio).empty(), chosen.empty()) << "the user is told";
        EXPECT_FALSE(ocio.IsConfigChosen());
        EXPECT_THAT(ocio.GetViews(), IsEmpty());
        EXPECT_EQ(ocio.GetView(), "");
        EXPECT_EQ(ocio.GetView(true), "sRGB");
        EXPECT_TRUE(ocio.GetDisplayLut("linear", ""));
        EXPECT_FALSE(ocio.GetDisplayLut("sRGB", "")) << "ordinary pictures stay as they are";
    }
}

TEST(OcioInterface, ChoosingAndClearing)
{
    const TestHome home;
    Preferences::GetInstance()->OcioConfigPath = config;
    OcioInterface ocio;
    LoadStartConfig(ocio);
    EXPECT_THAT(ocio.GetDisplays(), ElementsAre("Monitor", "Projector"));
    EXPECT_THAT(ocio.GetLooks(), ElementsAre("warm", "dark"));
    EXPECT_EQ(ocio.GetView(), "Exponent");

    ocio.SetView("Matrix");
    EXPECT_EQ(ocio.GetView(), "Matrix");
    ocio.SetDisplay("Projector");
    EXPECT_THAT(ocio.GetViews(), ElementsAre("Warm"));
    ocio.ResetSelection();
    EXPECT_FALSE(ocio.GetDisplayLut("linear", ""));

    ocio.ClearConfig();
    EXPECT_THAT(ocio.GetDisplays(), IsEmpty());
    EXPECT_EQ(ocio.GetView(true), "sRGB");
}

TEST(OcioInterface, ScriptsAreToldTheChosenConfigurationElseTheStudios)
{
    const TestHome home;
    GuiQueue::Start([] {});
    setenv("OCIO", "of the studio", 1);
    const auto getTold = [] {
        std::string told;
        StartScriptProcess({"printenv", "OCIO"}, "", [&](ScriptInput) { told = GetScriptOutput(); });
        EXPECT_TRUE(GuiQueue::RunUntil([&] { return !told.empty(); }, std::chrono::minutes(1)));
        return told;
    };
    OcioInterface ocio;
    LoadStartConfig(ocio);
    EXPECT_EQ(getTold(), "of the studio\n");
    ocio.LoadConfig(config);
    EXPECT_STREQ(std::getenv("OCIO"), "of the studio") << "other threads may be reading it";
    EXPECT_EQ(getTold(), config + '\n');
    ocio.ClearConfig();
    EXPECT_EQ(getTold(), "of the studio\n");
    setenv("OCIO", "", 1); // which counts as none, as for the library
    ocio.ClearConfig();
    EXPECT_EQ(getTold(), GetInstalledConfigPath() + '\n') << "the studio has none";
}

/// Else the colours would be wrong on whoever's screen is not the first in the list.
TEST(OcioInterface, DisplayAndViewStayWhenTheSameFileIsChosenAgain)
{
    const TestHome home;
    const std::string path = home / "config.ocio";
    const auto write = [&](const std::string& displays) {
        std::ofstream(path) << "ocio_profile_version: 2\nroles: {default: plain}\ndisplays: " << displays
                            << "\ncolorspaces: [!<ColorSpace> {name: plain}]\n";
    };
    const std::string film = "!<View> {name: Film, colorspace: plain}";
    const std::string log = "!<View> {name: Log, colorspace: plain}";
    write("{Monitor: [" + film + "], Projector: [" + film + ", " + log + "]}");
    OcioInterface ocio;
    ocio.LoadConfig(path);
    ocio.SetDisplay("Projector");
    ocio.SetView("Log");
    const auto getChoiceAfterLoading = [&](const std::string& file) {
        EXPECT_EQ(ocio.LoadConfig(file), "");
        return ocio.GetDisplay() + ", " + ocio.GetView();
    };
    EXPECT_EQ(getChoiceAfterLoading(path), "Projector, Log");
    write("{Monitor: [" + film + "], Projector: [" + film + "]}");
    EXPECT_EQ(getChoiceAfterLoading(path), "Projector, Film") << "the view is gone";
    write("{Monitor: [" + film + "], Wall: [" + film + "]}");
    EXPECT_EQ(getChoiceAfterLoading(path), "Monitor, Film") << "the display is gone";
    ocio.SetDisplay("Wall");
    EXPECT_EQ(getChoiceAfterLoading(config), "Monitor, Exponent") << "another production's";
}

/// Productions call it "ACEScg" or otherwise.
TEST(OcioInterface, ExrFramesAreOfTheLinearColourSpaceWhateverItIsCalled)
{
    const TestHome home;
    const auto write =
        [&](const std::string& file, const std::string& role) {
            std::ofstream(home / file)
                << "ocio_profile_version: 2\nroles: {default: plain" + role +
                       "}\ndisplays: {Monitor: [!<View> {name: Film, colorspace: plain}]}\n"
                       "colorspaces: [!<ColorSpace> {name: plain}, !<ColorSpace> {name: ACEScg}]\n";
            return home / file;
        };
    struct Case {
        std::string codec, own, shown, shownWithoutRole;
    };
    const Case cases[] = {
        {"EXR", "linear", "ACEScg", "linear"},
        {"EXR", "plain", "plain", "plain"}, // chosen
        {"EXR", "", "", ""},                // the user wants none
        {"H.264", "sRGB", "sRGB", "sRGB"},
        {"H.264", "linear", "linear", "linear"}, // an EXR's profile was applied to all items
    };
    OcioInterface ocio;
    for (const bool hasRole : {true, false}) {
        ASSERT_EQ(ocio.LoadConfig(hasRole ? write("a.ocio", ", scene_linear: ACEScg") : write("b.ocio", "")),
                  "");
        for (const Case& each : cases) {
            MovieListEntry item;
            item.codecName = each.codec;
            item.ocioColourSpace = each.own;
            EXPECT_EQ(ocio.GetColourSpaceOf(item), hasRole ? each.shown : each.shownWithoutRole)
                << each.codec << " " << each.own;
        }
    }
}

TEST(OcioInterface, ColourSpacesAreKnownByTheirOldNames)
{
    const TestHome home;
    std::ofstream(home / "new.ocio")
        << "ocio_profile_version: 2\nroles: {default: plain, scene_linear: plain}\n"
           "displays: {Monitor: [!<View> {name: Film, colorspace: plain}]}\n"
           "colorspaces: [!<ColorSpace> {name: plain}, !<ColorSpace> {name: LogC3, aliases: [Alexa], "
           "to_scene_reference: !<ExponentTransform> {value: 2}}]\n";
    OcioInterface ocio;
    ASSERT_EQ(ocio.LoadConfig(home / "new.ocio"), "");
    MovieListEntry item;
    for (const auto& [own, shown] :
         {std::pair("Alexa", "LogC3"), {"ALEXA", "LogC3"}, {"S-Log", "S-Log"}, {"default", "default"}}) {
        item.ocioColourSpace = own;
        EXPECT_EQ(ocio.GetColourSpaceOf(item), shown);
        EXPECT_EQ(ocio.GetDisplayLut(ocio.GetColourSpaceOf(item), "") != nullptr,
                  shown == std::string("LogC3"));
    }
}

/// Its way leads through the view transform that the configuration names as the default, not through the
/// first.
TEST(OcioInterface, AFilmInTheColoursOfTheScreenStaysAsItIs)
{
    const TestHome home;
    std::ofstream(home / "a.ocio")
        << "ocio_profile_version: 2\nroles: {default: plain}\ndefault_view_transform: video\n"
           "view_transforms: [!<ViewTransform> {name: film, from_scene_reference: !<ExponentTransform> "
           "{value: 2}}, "
           "!<ViewTransform> {name: video, from_scene_reference: !<MatrixTransform> {offset: [0.5, 0, 0, "
           "0]}}]\n"
           "displays: {Monitor: [!<View> {name: Video, view_transform: video, display_colorspace: screen}]}\n"
           "display_colorspaces: [!<ColorSpace> {name: screen}]\n"
           "colorspaces: [!<ColorSpace> {name: plain}]\n";
    OcioInterface ocio;
    ASSERT_EQ(ocio.LoadConfig(home / "a.ocio"), "");
    EXPECT_TRUE(ocio.GetDisplayLut("plain", ""));
    EXPECT_FALSE(ocio.GetDisplayLut("screen", ""));
}

/// As after a night in which somebody has renamed it.
TEST(OcioInterface, AChoiceThatTheConfigurationLacksIsTold)
{
    const TestHome home;
    OcioInterface ocio;
    ASSERT_EQ(ocio.LoadConfig(config), "");
    struct Case {
        std::string codec, colourSpace, look, told;
    };
    const Case cases[] = {
        {"EXR", "linear", "warm", ""},
        {"EXR", "linear", "Warm, as it was", "no look \"Warm, as it was\""},
        {"EXR", "Rec. 709", "warm", "no colour space \"Rec. 709\""},
        {"H.264", "sRGB", "", ""}, // nobody has chosen it
        {"H.264", "sRGB", "warm", "no colour space \"sRGB\""},
        {"H.264", "", "", ""},
    };
    MovieListEntry item;
    for (const Case& each : cases) {
        item.codecName = each.codec;
        item.ocioColourSpace = each.colourSpace;
        item.ocioLook = each.look;
        EXPECT_THAT(ocio.GetFailureOf(item),
                    each.told.empty() ? testing::Matcher<std::string>(IsEmpty()) : HasSubstr(each.told));
    }
    item.ocioLook = "Warm, as it was";
    ocio.LoadDefaultConfig(config);
    EXPECT_EQ(ocio.GetFailureOf(item), "") << "a colleague's session, for somebody without a configuration";
}

TEST(OcioInterface, WhatIsBrokenIsLoggedAndChangesNothing)
{
    const TestHome home;
    std::ofstream(home / "broken.ocio") << "ocio_profile_version: 2\ndisplays: [[";
    OcioInterface ocio;
    ocio.LoadConfig(config);
    const auto before = ocio.GetDisplayLut("linear", "");
    for (const std::string name : {"broken.ocio", "missing.ocio"}) {
        testing::internal::CaptureStderr();
        EXPECT_THAT(ocio.LoadConfig(home / name), HasSubstr(name));
        EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr(name));
        EXPECT_EQ(ocio.GetDisplayLut("linear", ""), before);
    }

    MovieListEntry item;
    item.ocioColourSpace = "linear";
    ocio.SetView("Lost");
    testing::internal::CaptureStderr();
    EXPECT_FALSE(ocio.GetDisplayLut("linear", ""));
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("missing.cube"));
    EXPECT_THAT(ocio.GetFailureOf(item), HasSubstr("missing.cube"));
    testing::internal::CaptureStderr();
    ocio.GetDisplayLut("linear", "");
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "") << "not again for every frame";
}

TEST(OcioInterface, ATableThatComesLateOrIsRenewedIsReadAnew)
{
    const TestHome home;
    std::filesystem::copy(std::filesystem::path(config).parent_path(), home / "ocio");
    const std::string table = home / "ocio/missing.cube";
    const auto write = [&](const char* brightest) {
        std::ofstream(table) << "LUT_1D_SIZE 3\n0 0 0\n0.3 0.3 0.3\n" << brightest << " 1 1\n";
    };
    OcioInterface ocio;
    ASSERT_EQ(ocio.LoadConfig(home / "ocio/config.ocio"), "");
    ocio.SetView("Lost");
    ASSERT_FALSE(ocio.GetDisplayLut("linear", "")) << "its disk is away";

    write("0.5");
    ocio.SetView("Lost");
    const OcioInterface::Lut late = ocio.GetDisplayLut("linear", "");
    ASSERT_TRUE(late) << "choosing the view again is enough";

    write("0.9");
    ASSERT_EQ(ocio.LoadConfig(home / "ocio/config.ocio"), "");
    ocio.SetView("Lost");
    const OcioInterface::Lut renewed = ocio.GetDisplayLut("linear", "");
    ASSERT_TRUE(renewed);
    EXPECT_NE(renewed->tables.at(0).values, late->tables.at(0).values);
}

TEST(OcioInterface, ATableWhoseDiskComesBackIsFoundWithoutAnotherChoice)
{
    const TestHome home;
    std::filesystem::copy(std::filesystem::path(config).parent_path(), home / "ocio");
    OcioInterface ocio(0.1);
    ASSERT_EQ(ocio.LoadConfig(home / "ocio/config.ocio"), "");
    ocio.SetView("Lost");
    ASSERT_FALSE(ocio.GetDisplayLut("linear", "")) << "its disk is away";

    std::ofstream(home / "ocio/missing.cube") << "LUT_1D_SIZE 2\n0 0 0\n0.5 1 1\n";
    for (OcioInterface::Lut found; !found;) {
        const std::optional<OcioInterface::Lut> shown = ocio.TryGetDisplayLut("linear", "");
        ASSERT_TRUE(shown) << "the picture does not go while the file is looked for";
        found = *shown;
    }
}

TEST(OcioInterface, TheScreenDoesNotWaitForASlowDisk)
{
    const TestHome home;
    std::filesystem::copy(std::filesystem::path(config).parent_path(), home / "ocio");
    const std::string table = home / "ocio/cube.cube"; // who reads it now waits for somebody to write
    std::filesystem::remove(table);
    ASSERT_EQ(mkfifo(table.c_str(), 0600), 0);
    std::jthread writer; // outlives all who read
    OcioInterface ocio;
    ASSERT_EQ(ocio.LoadConfig(home / "ocio/config.ocio"), "");
    ocio.SetView("File");
    for (int paint = 0; paint < 3; ++paint)
        EXPECT_FALSE(ocio.TryGetDisplayLut("linear", ""));
    EXPECT_EQ(ocio.GetView(), "File") << "menus go on, too";
    ocio.SetView("Matrix");
    while (!ocio.TryGetDisplayLut("linear", "")) { // it needs none of those files
    }
    ocio.SetView("File");
    writer = std::jthread([&](const std::stop_token& stop) {
        while (!stop.stop_requested())
            close(open(table.c_str(), O_RDWR));
    });
    while (!ocio.TryGetDisplayLut("linear", "")) {
    }
}

TEST(OcioInterface, APainterNeverKeepsTheTransformOfAnOlderView)
{
    OcioInterface ocio;
    ocio.LoadConfig(config);
    const std::jthread painter([&](const std::stop_token& stop) {
        while (!stop.stop_requested())
            ocio.GetDisplayLut("linear", "");
    });
    for (int turn = 0; turn < 200; ++turn) {
        const bool fromFile = turn % 2 == 0;
        ocio.SetView(fromFile ? "File" : "Matrix");
        ASSERT_EQ(ocio.GetDisplayLut("linear", "")->tables.size(), fromFile ? 2u : 0u);
    }
}
