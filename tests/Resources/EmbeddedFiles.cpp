#include "Resources/EmbeddedFiles.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <sstream>
#include <string>
#include <vector>

// Windows lay themselves out by these sizes.
struct Pictures {
    unsigned width, height;
    const char* names; ///< between blanks, without ".png"
};

static const Pictures allPictures[] = {
    {75, 75, "AboutLogo"},
    {256, 144, "Cell"},
    {9, 8, "Selector glyph-sizeSmall"},
    {32, 32,
     "start start-down start-disabled back back-down back-disabled pause pause-down pause-disabled play "
     "play-down play-disabled forward forward-down forward-disabled end end-down end-disabled folder "
     "folderOpen DragIcon ColourWheel ColourSlider ColourPalette ColourSpectrum GeneralWidgets Drawings "
     "GenericNetworkIcon FileTransfers Scripts Debug AsperaScp AsperaFaspex aws"},
    {16, 16,
     "loop LoopEnabled speaker0 speaker1 speaker2 speaker3 speakerDisabled MarkerIcon PlaylistIcon "
     "PencilIcon ArrowIcon CircleIcon TextIcon ZoomIcon EraseIcon BuddyList BuddyListAlt BuddyListUser "
     "goMaxPlaylist goMinPlaylist AddFolderIcon RemoveFolderIcon CloseWindowIcon CloseWindowIconPressed "
     "OpenHand ClosedHand BackIcon ForwardIcon sgr_win_arrow_back GearIcon"},
    {16, 13, "glyph-sizeLarge"},
    {32, 24,
     "eye-black controls/tools-colour-hori-left controls/tools-colour-hori-middle "
     "controls/tools-colour-hori-right controls/tools-colour-vert-bottom controls/tools-colour-vert-middle "
     "controls/tools-colour-vert-top controls/tools-colour-inactive controls/tools-draw-inactive "
     "controls/tools-draw-arrow-inactive controls/tools-draw-circle-inactive "
     "controls/tools-draw-text-inactive controls/tools-draw-zoom-inactive "
     "controls/tools-draw-eraser-inactive controls/tools-playlist-inactive controls/tools-view-inactive "
     "controls/tools-view-3d-inactive controls/tools-view-mask-inactive controls/tools-view-rgb-inactive "
     "controls/tools-view-gofullscreen-inactive controls/tools-view-resize-inactive"},
    {20, 15, "eye_black_small"},
    {14, 14, "CloseWindowIconPressedSmall"},
    {256, 256, "Arrow SpecialArrow Circle"},
    {128, 128, "TextBackground"},
    {1920, 1080, "MissingFrame"},
    {15, 15, "Cross hud-invert hud-contrast ColourWheelSmall"},
    {23, 23, "ColourChooserIcon ZoomInMouse"},
    {17, 17, "hud-white hud-greyscale hud-red hud-green hud-blue"},
    {19, 19, "hud-whitebrightness hud-redbrightness hud-greenbrightness hud-bluebrightness"},
    {15, 18, "hud-saturation"},
    {20, 20, "ColourPicker controls/playback-backwards controls/playback-forward"},
    {12, 12, "AddIcon RemoveIcon sgr_delete controls/close controls/volume-up controls/volume-down"},
    {179, 38, "logo-safestream"},
    {480, 270, "SafeStreamPreviewPreset0 SafeStreamPreviewPreset1 SafeStreamPreviewPreset2"},
    {271, 75, "ftracklogo"},
    {48, 48, "FtrackDefaultUser sgr_win_default_HumanUser_thumb"},
    {384, 216, "MissingFtrackThumbnailWhite sgr_win_default_Version_thumb sgr_win_default_Project_thumb"},
    {322, 108, "sgr_login_logo"},
    {18, 18, "sgr_decpage_dark sgr_decpage_dark_disable sgr_incpage_dark sgr_incpage_dark_disable"},
    {50, 102, "google_authenticator"},
    {134, 64, "nim_banner_inverted"},
    {320, 180, "nim_missing_icon"},
    {28, 28, "controls/playback-play controls/playback-pause"},
    {20, 12, "controls/playback-restart"},
    {16, 12, "controls/volume-mute controls/volume-low controls/volume-mid controls/volume-full"},
    {12, 72, "controls/transport-bar-left controls/transport-bar-right"},
    {8, 72, "controls/transport-bar-middle"},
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
    for (const Pictures& pictures : allPictures) {
        std::istringstream names(pictures.names);
        for (std::string name; names >> name;) {
            SCOPED_TRACE(name);
            const std::string_view data = FindData("../Images/" + name + ".png");
            ASSERT_NE(data.data(), nullptr);
            ASSERT_TRUE(data.starts_with("\x89PNG\r\n\x1a\n\0\0\0\rIHDR"sv));
            EXPECT_TRUE(data.ends_with("IEND\xae\x42\x60\x82"sv));
            EXPECT_EQ(BigEndian(data.substr(16, 4)), pictures.width);
            EXPECT_EQ(BigEndian(data.substr(20, 4)), pictures.height);
            const char bitsPerChannel = data[24], kind = data[25];
            EXPECT_EQ(bitsPerChannel, 8);
            const char colours = 2, coloursAndAlpha = 6;
            EXPECT_TRUE(kind == colours || (kind == coloursAndAlpha && name != "MissingFrame"));
        }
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
