#include "Resources/EmbeddedFiles.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <string>
#include <vector>

struct Pictures {
    unsigned width, height;
    std::vector<std::string> names;
};

// Windows lay themselves out by these sizes.
static const Pictures allPictures[] = {
    {75, 75, {"AboutLogo.png"}},
    {256, 144, {"Cell.png"}},
    {9, 8, {"Selector.png", "glyph-sizeSmall.png"}},
    {32,
     32,
     {"start.png",
      "start-down.png",
      "start-disabled.png",
      "back.png",
      "back-down.png",
      "back-disabled.png",
      "pause.png",
      "pause-down.png",
      "pause-disabled.png",
      "play.png",
      "play-down.png",
      "play-disabled.png",
      "forward.png",
      "forward-down.png",
      "forward-disabled.png",
      "end.png",
      "end-down.png",
      "end-disabled.png",
      "folder.png",
      "folderOpen.png",
      "DragIcon.png",
      "ColourWheel.png",
      "ColourSlider.png",
      "ColourPalette.png",
      "ColourSpectrum.png",
      "GeneralWidgets.png",
      "Drawings.png",
      "GenericNetworkIcon.png",
      "FileTransfers.png",
      "Scripts.png",
      "Debug.png",
      "AsperaScp.png",
      "AsperaFaspex.png",
      "aws.png"}},
    {16,
     16,
     {"loop.png",
      "LoopEnabled.png",
      "speaker0.png",
      "speaker1.png",
      "speaker2.png",
      "speaker3.png",
      "speakerDisabled.png",
      "MarkerIcon.png",
      "PlaylistIcon.png",
      "PencilIcon.png",
      "ArrowIcon.png",
      "CircleIcon.png",
      "TextIcon.png",
      "ZoomIcon.png",
      "EraseIcon.png",
      "BuddyList.png",
      "BuddyListAlt.png",
      "BuddyListUser.png",
      "goMaxPlaylist.png",
      "goMinPlaylist.png",
      "AddFolderIcon.png",
      "RemoveFolderIcon.png",
      "CloseWindowIcon.png",
      "CloseWindowIconPressed.png",
      "OpenHand.png",
      "ClosedHand.png",
      "BackIcon.png",
      "ForwardIcon.png",
      "sgr_win_arrow_back.png",
      "GearIcon.png"}},
    {16, 13, {"glyph-sizeLarge.png"}},
    {32, 24, {"eye-black.png"}},
    {20, 15, {"eye_black_small.png"}},
    {14, 14, {"CloseWindowIconPressedSmall.png"}},
    {256, 256, {"Arrow.png", "SpecialArrow.png", "Circle.png"}},
    {128, 128, {"TextBackground.png"}},
    {1920, 1080, {"MissingFrame.png"}},
    {15, 15, {"Cross.png", "hud-invert.png", "hud-contrast.png", "ColourWheelSmall.png"}},
    {23, 23, {"ColourChooserIcon.png", "ZoomInMouse.png"}},
    {17, 17, {"hud-white.png", "hud-greyscale.png", "hud-red.png", "hud-green.png", "hud-blue.png"}},
    {19,
     19,
     {"hud-whitebrightness.png", "hud-redbrightness.png", "hud-greenbrightness.png",
      "hud-bluebrightness.png"}},
    {15, 18, {"hud-saturation.png"}},
    {20, 20, {"ColourPicker.png"}},
    {12, 12, {"AddIcon.png", "RemoveIcon.png", "sgr_delete.png"}},
    {179, 38, {"logo-safestream.png"}},
    {480,
     270,
     {"SafeStreamPreviewPreset0.png", "SafeStreamPreviewPreset1.png", "SafeStreamPreviewPreset2.png"}},
    {271, 75, {"ftracklogo.png"}},
    {48, 48, {"FtrackDefaultUser.png", "sgr_win_default_HumanUser_thumb.png"}},
    {384,
     216,
     {"MissingFtrackThumbnailWhite.png", "sgr_win_default_Version_thumb.png",
      "sgr_win_default_Project_thumb.png"}},
    {322, 108, {"sgr_login_logo.png"}},
    {18,
     18,
     {"sgr_decpage_dark.png", "sgr_decpage_dark_disable.png", "sgr_incpage_dark.png",
      "sgr_incpage_dark_disable.png"}},
    {50, 102, {"google_authenticator.png"}},
    {134, 64, {"nim_banner_inverted.png"}},
    {320, 180, {"nim_missing_icon.png"}},
    {28, 28, {"controls/playback-play.png", "controls/playback-pause.png"}},
    {20, 20, {"controls/playback-backwards.png", "controls/playback-forward.png"}},
    {20, 12, {"controls/playback-restart.png"}},
    {12, 12, {"controls/close.png", "controls/volume-up.png", "controls/volume-down.png"}},
    {16,
     12,
     {"controls/volume-mute.png", "controls/volume-low.png", "controls/volume-mid.png",
      "controls/volume-full.png"}},
    {12, 72, {"controls/transport-bar-left.png", "controls/transport-bar-right.png"}},
    {8, 72, {"controls/transport-bar-middle.png"}},
    {32,
     24,
     {"controls/tools-colour-hori-left.png",
      "controls/tools-colour-hori-middle.png",
      "controls/tools-colour-hori-right.png",
      "controls/tools-colour-vert-bottom.png",
      "controls/tools-colour-vert-middle.png",
      "controls/tools-colour-vert-top.png",
      "controls/tools-colour-inactive.png",
      "controls/tools-draw-inactive.png",
      "controls/tools-draw-arrow-inactive.png",
      "controls/tools-draw-circle-inactive.png",
      "controls/tools-draw-text-inactive.png",
      "controls/tools-draw-zoom-inactive.png",
      "controls/tools-draw-eraser-inactive.png",
      "controls/tools-playlist-inactive.png",
      "controls/tools-view-inactive.png",
      "controls/tools-view-3d-inactive.png",
      "controls/tools-view-mask-inactive.png",
      "controls/tools-view-rgb-inactive.png",
      "controls/tools-view-gofullscreen-inactive.png",
      "controls/tools-view-resize-inactive.png"}},
};

static unsigned BigEndian(std::string_view bytes)
{
    unsigned number = 0;
    for (unsigned char byte : bytes)
        number = number << 8 | byte;
    return number;
}

static unsigned LittleEndian(std::string_view bytes)
{
    return (unsigned char)bytes[0] | (unsigned char)bytes[1] << 8;
}

TEST(EmbeddedFiles, HoldEveryPictureInItsSize)
{
    using namespace std::literals;
    for (const Pictures& pictures : allPictures)
        for (const std::string& name : pictures.names) {
            SCOPED_TRACE(name);
            const std::string_view data = FindData("../Images/" + name);
            ASSERT_NE(data.data(), nullptr);
            ASSERT_TRUE(data.starts_with("\x89PNG\r\n\x1a\n\0\0\0\rIHDR"sv));
            EXPECT_TRUE(data.ends_with("IEND\xae\x42\x60\x82"sv));
            EXPECT_EQ(BigEndian(data.substr(16, 4)), pictures.width);
            EXPECT_EQ(BigEndian(data.substr(20, 4)), pictures.height);
            EXPECT_EQ(data[24], 8) << "bits per channel";
            const char colours = 2, coloursAndAlpha = 6;
            EXPECT_TRUE(data[25] == colours || data[25] == coloursAndAlpha);
        }
}

TEST(EmbeddedFiles, HoldTheProgramsIconInFourSizes)
{
    const std::string_view icon = FindData("../Images/Quorvane.ico");
    ASSERT_GT(icon.size(), 6 + 4 * 16u);
    EXPECT_EQ(LittleEndian(icon.substr(2)), 1u) << "an icon";
    ASSERT_EQ(LittleEndian(icon.substr(4)), 4u);
    std::vector<int> widths;
    for (int i = 0; i < 4; i++)
        widths.push_back((unsigned char)icon[6 + 16 * i]);
    EXPECT_EQ(widths, (std::vector{16, 32, 48, 0})) << "0 stands for 256";
}

TEST(EmbeddedFiles, HoldFontAndTexts)
{
    using namespace std::literals;
    EXPECT_TRUE(FindData("Resources/Arial.ttf").starts_with("\0\1\0\0"sv));
    for (auto [name, beginning] :
         {std::pair{"legal.txt", "LEGAL NOTICES\n"}, std::pair{"license.txt", "QUORVANE LICENCE AGREEMENT\n"},
          std::pair{"safeStreamTerms.txt", "SAFESTREAM TERMS OF USE\n"}})
        EXPECT_TRUE(FindData("../Resources/"s + name).starts_with(beginning)) << name;
}

TEST(EmbeddedFiles, AreFoundHoweverTheyAreWritten)
{
    const char* const font = FindData("Resources/Arial.ttf").data();
    ASSERT_NE(font, nullptr);
    EXPECT_EQ(FindData("../Resources/Arial.ttf").data(), font);
    EXPECT_EQ(FindData("Resources/arial.ttf").data(), font);
    for (const char* missing :
         {"", "../", "Arial.ttf", "../Images/", "../Images/start", "../Images/start.png2"})
        EXPECT_EQ(FindData(missing).data(), nullptr) << missing;
}

TEST(InstalledFiles, AreBesideTheProgram)
{
    for (const char* name :
         {"test_video_1.mov", "test_video_2.mov", "kitten.mp4", "test_pdf.pdf", "test_image.jpg",
          "Blackboard.png", "Whiteboard.png", "ocioProfiles/config.ocio", "safeStreamPreset0.txt",
          "safeStreamPreset1.txt", "safeStreamPreset2.txt", "safeStreamCustomDefault.txt", "cacert.pem"}) {
        std::error_code error;
        EXPECT_GT(std::filesystem::file_size(BUILD_FOLDER "/share/quorvane/" + std::string(name), error), 0u)
            << name;
        EXPECT_FALSE(error) << name << ": " << error.message();
    }
}
