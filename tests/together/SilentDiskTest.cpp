/*
 * Runs the whole program on an X display and checks that it stays usable while a folder that plays
 * a network drive does not answer. The fixture lays out a home folder with settings, a red picture
 * and a film, and changes the state of the drive through marker files beside it. The tests steer
 * the program with keys and clicks, and judge it by window titles, saved files and the colour in
 * the middle of the main window. Whether the drive falls silent before the program starts or after
 * a certain step decides what is tested. Steps are polled and repeated, because a busy program may
 * react late.
 */
#include "Program.h"
#include "common/foundations/Encodings.h"
#include "tests/support/TestHome.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <functional>

#include <X11/Xutil.h>

namespace
{

constexpr char mainWindow[] = "^Quorvane Offline$";
constexpr char startDialog[] = "^ Login$";
constexpr char waitingBox[] = "^Quorvane$";
constexpr char chooser[] = "^Save Session As";
constexpr char opener[] = "^Load Session";
constexpr char alert[] = "^Quorvane Alert$";

/// A red picture lies on this computer, and a film on a network drive whose server goes away.
class SilentDisk : public testing::Test
{
protected:
    SilentDisk()
    {
        // The drive is entered as a saved search folder, so the program has a reason to look there
        // for missing media. Copies and reviews lie outside the drive; tests that need the reviews
        // on it rewrite that setting before they start the program.
        home.Put("config/quorvane/settings",
                 "AcceptedLicenseVersion=" QUORVANE_VERSION "\nServiceUpdateUrl=\nAutoSaveFolder=" +
                     home / "copies" + "\nSaveDrawingsFolder=" + home / "reviews" + "\nLastDirectory=" +
                     home / "" + "\nNumSavedSearchDir=1\nSavedSearchDir_0=" + home / "drive" + "\n");
        // The length has to be given, because the literal contains null bytes and would otherwise
        // end at the first one.
        std::string red("\0\0\2\0\0\0\0\0\0\0\0\0\x40\1\xc0\0\x18\0", 18); // TGA, 320 x 192 pixels
        // TGA stores blue, green and red in this order, so each pixel is pure red, the 0xff0000
        // that IsPictureShown looks for.
        for (int pixel = 0; pixel < 320 * 192; ++pixel)
            red += {'\0', '\0', '\xff'};
        picture = home.Put("near.tga", red);
        film = home.Put("drive/far.mov", "");
        // Put has already left an empty file at this path, so the copy must be allowed to
        // overwrite it.
        std::filesystem::copy(demoFolder / "test_video_2.mov", film,
                              std::filesystem::copy_options::overwrite_existing);
        // Set here so that it is in the environment before a test starts its Program.
        setenv("SILENT_FOLDER", (home / "drive").c_str(), 1);
    }
    ~SilentDisk() override { unsetenv("SILENT_FOLDER"); }

    /// Options for the other way round: the picture on the drive, and the film on this computer.
    std::vector<std::string> AddPictureOfDrive() const
    {
        // The picture comes first in the returned options, as ShowFilmBehindPicture expects. Both
        // copies have the same bytes as their originals.
        const std::string far = home / "drive/far.tga", near = home / "near.mov";
        std::filesystem::copy_file(picture, far);
        std::filesystem::copy_file(film, near);
        return {"--add=" + far, "--add=" + near};
    }

    // Only a marker beside the folder is written. The folder and its files stay as they are.
    void GoAway() const { home.Put("drive.away", ""); }
    void ComeBack() const
    {
        // Both markers are removed, so this undoes either form of GoAway. Removing a file that
        // does not exist is no error.
        std::filesystem::remove(home / "drive.leaving");
        std::filesystem::remove(home / "drive.away");
    }
    /// True when some thread of the program waits for the drive.
    bool IsAwaited() const { return std::filesystem::exists(home / "drive.waiting"); }

    // Reads one pixel in the middle of the main window, but from the screen and not from the
    // window, so a dialog that lies over it counts as what is shown.
    static bool IsPictureShown()
    {
        const std::vector<unsigned long> windows = FindWindows(mainWindow);
        Display* const display = XOpenDisplay(nullptr);
        XWindowAttributes size{};
        int x = 0, y = 0;
        unsigned long pixel = 0, child;
        // Without a main window the pixel stays 0 and the answer is false.
        if (!windows.empty() && XGetWindowAttributes(display, windows[0], &size)) {
            const unsigned long screen = DefaultRootWindow(display);
            XTranslateCoordinates(display, windows[0], screen, size.width / 2, size.height / 2, &x, &y,
                                  &child);
            if (XImage* const image = XGetImage(display, screen, x, y, 1, 1, AllPlanes, ZPixmap)) {
                pixel = XGetPixel(image, 0, 0);
                XDestroyImage(image);
            }
        }
        XCloseDisplay(display);
        // The mask drops what may stand above the three colour bytes: 0xffff0000 also counts as
        // red.
        return (pixel & 0xffffff) == 0xff0000;
    }
    /// Goes on until the picture is shown, or an item that is not the picture. That item may join the
    /// playlist only now, and on a busy machine it may be shown late: a second press would lead past it.
    static bool GoOnTo(bool isPicture, const std::string& key = "Next")
    {
        // The key is pressed before anything is checked, so even an item that already fits is left
        // at least once. The inner wait ends as soon as the right item is shown, and only after
        // ten seconds without it is the key pressed again.
        return WaitUntil([&] {
            Press(mainWindow, key);
            return WaitUntil([&] { return IsPictureShown() == isPicture; }, std::chrono::seconds(10));
        });
    }
    // Drags from 200, 200 to 250, 250 in the window, where %1 is the first window that the search
    // found. It draws on whatever item is shown at that moment.
    static void Draw()
    {
        (void)!std::system(("xdotool search --onlyvisible --name '" + std::string(mainWindow) +
                            "' mousemove --window %1 200 200 mousedown 1 mousemove_relative 50 50 mouseup 1")
                               .c_str());
    }
    /// A picture or film, also one that is still being written, with this in its name.
    bool HasSaved(const std::string& name, const std::string& folder = "reviews") const
    {
        // With an error code, a folder that does not exist yet gives an empty range, and so false
        // instead of an exception.
        std::error_code changing;
        return std::ranges::any_of(std::filesystem::recursive_directory_iterator(home / folder, changing),
                                   [&](const auto& file) {
                                       // A part of the name is enough: "near.mov" is also found in
                                       // near.mov.part.
                                       return file.path().filename().string().find(name) != std::string::npos;
                                   });
    }
    /// Presses the keys at the first entry of "Annotations", until it shows. Pressed again too soon, they
    /// would choose something else as well.
    static bool ChooseFromAnnotations(const std::string& keys, const std::function<bool()>& hasBegun)
    {
        return WaitUntil([&] {
            (void)!std::system("xdotool mousemove 0 0"); // a menu that opens under it begins with that entry
            // Each try starts with Escape, so that a menu left open by the try before does not
            // shift where the arrow keys lead.
            Press(mainWindow, "--delay 150 Escape Escape F10 Right Right Right Down " + keys);
            return WaitUntil(hasBegun, std::chrono::seconds(20));
        });
    }
    /// "Save All Annotated Frames in Playlist"
    void SaveFramesOnSilentDisk() const
    {
        // The drive must be silent before this is called, since a thread that waits for it is the
        // only sign that saving has begun.
        ASSERT_TRUE(ChooseFromAnnotations("Right p", [this] { return IsAwaited(); }));
    }
    /// "Export Current Movie as New Movie"
    void ExportFilm(const std::string& folder) const
    {
        // Returns while the film still has its provisional name, so that a test can silence the
        // drive in the middle of the export.
        ASSERT_TRUE(
            ChooseFromAnnotations("Down Right Return", [&] { return HasSaved(".mov.part", folder); }));
    }
    /// In the window that the key opens.
    static void Choose(const std::string& key, const std::string& window, const std::string& file)
    {
        // A failed ASSERT in a helper like this ends only the helper. The test is marked as failed
        // but goes on after the call.
        ASSERT_TRUE(WaitUntil([&] { // a busy window may lose a key
            Press(mainWindow, key);
            return WaitUntil([&] { return IsShown(window); }, std::chrono::seconds(10));
        }));
        TypeInto(window, "type " + file);
        ASSERT_TRUE(WaitUntil([&] { // the first press may only end the completion
            Press(window, "Return");
            return !IsShown(window);
        }));
    }
    static void LeaveStartDialog()
    {
        // The dialog must have appeared first. Otherwise "not shown" would be true at once, and
        // the dialog would come up later, over the steps that follow.
        ASSERT_TRUE(WaitUntil([] { return IsShown(startDialog); }));
        ASSERT_TRUE(WaitUntil([] {
            CloseWindows(startDialog);
            return !IsShown(startDialog);
        }));
    }
    /// At the start, when the playlist has both.
    static void ShowFilmBehindPicture()
    {
        // Needs a playlist with the picture first and the film second: the picture shows by
        // itself, and one step on leads to the film.
        LeaveStartDialog();
        ASSERT_TRUE(WaitUntil([] { return IsPictureShown(); }));
        ASSERT_TRUE(GoOnTo(false));
    }

    const std::filesystem::path demoFolder = std::filesystem::path(PROGRAM).parent_path() / "share/quorvane";
    // A test's Program is a local variable, so it is destroyed before this folder is.
    const TestHome home;
    std::string picture, film;
};

/// The drive is silent already, or falls silent only when the film is read.
class SilentDiskSooner : public SilentDisk, public testing::WithParamInterface<const char*>
{
protected:
    // Hides the function of the base class and is not virtual. It is chosen because the
    // parameterised tests call it directly; no helper of SilentDisk calls GoAway. The parameter
    // "leaving" writes drive.leaving.
    void GoAway() const { home.Put(std::string("drive.") + GetParam(), ""); }
};
// The parameter becomes the end of the test's name, as in OrLater/SilentDiskSooner, with /away or
// /leaving at the end.
INSTANTIATE_TEST_SUITE_P(OrLater, SilentDiskSooner, testing::Values("away", "leaving"),
                         [](const auto& moment) { return std::string(moment.param); });

} // namespace

TEST_F(SilentDisk, OfTheFilmThatIsShownKeepsNobodyFromTheNextOneNorFromSavingAndQuitting)
{
    Program program({"--add=" + picture, "--add=" + film}, SILENT_PROGRAM);
    ShowFilmBehindPicture();
    GoAway();
    // Jumps between the last and the first frame until the program has to read the film from the
    // drive and hangs there. Only then does the next key test anything.
    ASSERT_TRUE(WaitUntil([this] {
        Press(mainWindow, "End");
        Press(mainWindow, "Home");
        return IsAwaited();
    }));
    // The film is the last of two items, so going on leads round to the picture.
    Press(mainWindow, "Next");
    EXPECT_TRUE(WaitUntil([] { return IsPictureShown(); }));

    Press(mainWindow, "ctrl+s");
    ASSERT_TRUE(WaitUntil([] { return IsShown(chooser); }));
    // The session is saved beside the drive and not on it, so nothing but the film is silent.
    const std::string saved = home / "day.qvj";
    TypeInto(chooser, "type " + saved);
    ASSERT_TRUE(WaitUntil([&] { // the first press may only end the completion
        Press(chooser, "Return");
        return std::filesystem::exists(saved);
    }));
    EXPECT_TRUE(WaitUntil([&] { // the alert may come late
        Press(alert, "Return");
        CloseWindows(mainWindow);
        return program.HasEnded();
    }));
    EXPECT_EQ(program.WaitForEnd(), 0);
}

TEST_P(SilentDiskSooner, OfTheNextFilmLeavesTheOthersToTheUser)
{
    Program program({"--add=" + picture, "--add=" + film}, SILENT_PROGRAM);
    ShowFilmBehindPicture();
    // Back to the picture first, so that the film is not the current item when the drive goes, and
    // choosing it has to read from the silent drive.
    ASSERT_TRUE(GoOnTo(true));
    GoAway();
    ASSERT_TRUE(GoOnTo(false));
    EXPECT_TRUE(WaitUntil([this] { return IsAwaited(); }));
    EXPECT_TRUE(GoOnTo(true));
}

TEST_F(SilentDisk, OfTheNextPictureShowsItAsSoonAsItAnswers)
{
    Program program(AddPictureOfDrive(), SILENT_PROGRAM);
    ShowFilmBehindPicture();
    GoAway();
    Press(mainWindow, "Next");
    // The box has to come and also go while the drive is still silent: the program may wait openly
    // for a while, but must then hand the window back.
    ASSERT_TRUE(WaitUntil([] { return IsShown(waitingBox); }));
    ASSERT_TRUE(WaitUntil([] { return !IsShown(waitingBox); }));
    EXPECT_FALSE(IsPictureShown());
    ComeBack();
    // No key is pressed after the drive has come back, so the picture has to appear by itself.
    EXPECT_TRUE(WaitUntil([] { return IsPictureShown(); }));
}

TEST_P(SilentDiskSooner, WhereMediaWasFoundBeforeDoesNotKeepAnItemFromItsFile)
{
    // A decoy: it has the name of the missing picture but other content, and lies in the saved
    // search folder on the drive. Only the fingerprint tells it from the real one.
    home.Put("drive/near.tga", "another picture");
    const std::string moved = "<session version=\"2\" movies=\"1\"><movie><name>near.tga</name>"
                              "<path>/moved/near.tga</path><hash>" +
                              ComputeFileFingerprint(picture) + "</hash></movie></session>";
    GoAway();
    Program program({"--open=" + home.Put("sessions/old.qvj", moved)}, SILENT_PROGRAM);
    LeaveStartDialog();
    EXPECT_TRUE(WaitUntil([] { return IsPictureShown(); }));
    // Shows that the drive was really asked. Without this the test would also pass if the program
    // never looked there.
    EXPECT_TRUE(IsAwaited());
}

TEST_F(SilentDisk, OfMediaThatIsBeingAddedLeavesTheWindowToTheUser)
{
    GoAway();
    Program program({"--add=" + film}, SILENT_PROGRAM);
    LeaveStartDialog();
    EXPECT_TRUE(WaitUntil([this] { return IsAwaited(); }));
    // The window is closed while the film is still being added, and the program must end without a
    // further question.
    CloseWindows(mainWindow);
    EXPECT_EQ(program.WaitForEnd(), 0);
}

TEST_F(SilentDisk, OfMediaThatIsBeingAddedCanBeGivenUp)
{
    GoAway();
    Program program({"--add=" + film}, SILENT_PROGRAM);
    LeaveStartDialog();
    EXPECT_TRUE(WaitUntil([this] { return IsAwaited(); }));
    // The click is placed from the lower right corner: in a window of 780 by 600 it lands at 717,
    // 580. The file chooser then serves as the sign that adding has stopped, so click and key are
    // repeated together until it opens.
    EXPECT_TRUE(WaitUntil([] {
        (void)!std::system(("window=$(xdotool search --onlyvisible --name '" + std::string(mainWindow) +
                            "') && eval $(xdotool getwindowgeometry --shell $window) && xdotool mousemove "
                            "--window $window $((WIDTH - 63)) $((HEIGHT - 20)) click 1") // "Stop"
                               .c_str());
        Press(mainWindow, "ctrl+o"); // does nothing while media is being added
        return IsShown(opener);
    }));
}

TEST_F(SilentDisk, OfAPictureLetsACopyTakeItsPlace)
{
    Program program(AddPictureOfDrive(), SILENT_PROGRAM);
    ShowFilmBehindPicture();
    GoAway();
    // The added file has the same bytes as the picture that the playlist has from the drive, so
    // the program has to decide between the two while it cannot read the first.
    Choose("ctrl+shift+a", "^Add Files", picture);
    EXPECT_TRUE(WaitUntil([] {
        Press(mainWindow, "ctrl+o"); // does nothing while media is being added
        return WaitUntil([] { return IsShown(opener); }, std::chrono::seconds(10));
    }));
    EXPECT_TRUE(WaitUntil([] { // the window takes no key before
        CloseWindows(opener);
        return !IsShown(opener);
    }));
    // The film is still the current item, and the drive has not come back.
    EXPECT_TRUE(GoOnTo(true)) << GetShownTitles();
}

TEST_F(SilentDisk, OfAPictureKeepsItWhenItOnlyHasToWakeUp)
{
    const std::string far = home / "drive/far.tga";
    std::filesystem::copy_file(picture, far);
    Program program({"--add=" + far}, SILENT_PROGRAM);
    LeaveStartDialog();
    ASSERT_TRUE(WaitUntil([] { return IsPictureShown(); }));
    GoAway();
    Choose("ctrl+shift+a", "^Add Files", picture);
    ASSERT_TRUE(WaitUntil([this] { return IsAwaited(); }));
    // The drive answers again after four seconds. The program must not have given it up by then,
    // unlike in the test before, where it stays silent for good.
    std::this_thread::sleep_for(std::chrono::seconds(4));
    ComeBack();
    // Both copies are equally red, so the screen cannot tell which one was kept. The message can.
    EXPECT_TRUE(WaitUntil([] { return IsShown("^Add Media$"); })) << "the session has the picture already";
}

TEST_F(SilentDisk, OfManyFilmsInManyFoldersLetsTheRestOfTheirSessionOpen)
{
    // Each film has a folder of its own, so that one silent folder says nothing about the next. If
    // they were waited for in turn, even one second for each would add up to 100.
    constexpr int shots = 100;
    const auto describe = [](const std::string& path, const std::string& hash) {
        return "<movie><name>" + path.substr(path.rfind('/') + 1) + "</name><path>" + path + "</path><hash>" +
               hash + "</hash></movie>";
    };
    std::string session = "<session version=\"2\" movies=\"" + std::to_string(shots + 1) + "\">";
    for (int shot = 0; shot < shots; ++shot) {
        const std::string name = "sh" + std::to_string(shot);
        // Shot 7 becomes drive/sh7/comp/sh7.mov with the hash 1234sh7. These files are never
        // created.
        session += describe(home / ("drive/" + name + "/comp/" + name + ".mov"), "1234" + name);
    }
    // The only item that exists comes last, behind all the silent ones; that is why the session
    // counts shots + 1.
    session += describe(picture, ComputeFileFingerprint(picture)) + "</session>";
    GoAway();
    Program program({"--open=" + home.Put("day.qvj", session)}, SILENT_PROGRAM);
    LeaveStartDialog();
    static constexpr char playlist[] = "^Playlist Viewer$";
    EXPECT_TRUE(WaitUntil([] {
        Press(mainWindow, "ctrl+shift+l");
        if (!WaitUntil([] { return IsShown(playlist); }, std::chrono::seconds(10)))
            return false;
        Press(playlist, "End Return"); // shows the last item, which joins the session last
        CloseWindows(playlist);        // it lies over the picture
        // A short wait, since the picture may not have joined yet. Then the whole round is
        // repeated and End finds the new last item.
        return WaitUntil([] { return IsPictureShown(); }, std::chrono::seconds(2));
    }));
}

TEST_P(SilentDiskSooner, OfAFilmDoesNotKeepWhatIsAddedWithItFromTheSession)
{
    GoAway();
    // The silent film is named first, so the picture behind it would suffer if adding stopped at
    // the film.
    Program program({"--add=" + film, "--add=" + picture}, SILENT_PROGRAM);
    LeaveStartDialog();
    static constexpr char told[] = "^Add Media$"; // it may lie over the picture
    EXPECT_TRUE(WaitUntil([] { return IsShown(told); })) << "the user hears of the film";
    EXPECT_TRUE(WaitUntil([] {
        CloseWindows(told);
        return IsPictureShown();
    }));
}

TEST_P(SilentDiskSooner, OfAFilmLetsTheRestOfItsSessionOpen)
{
    std::string session = "<session version=\"2\" movies=\"2\">";
    // Again the film comes first, so the picture opens only if the program gets past it.
    for (const std::string& path : {film, picture})
        session += "<movie><name>" + path.substr(path.rfind('/') + 1) + "</name><path>" + path +
                   "</path><hash>" + ComputeFileFingerprint(path) + "</hash></movie>";
    GoAway();
    Program program({"--open=" + home.Put("day.qvj", session + "</session>")}, SILENT_PROGRAM);
    LeaveStartDialog();
    EXPECT_TRUE(GoOnTo(true, "Prior")); // from the first item to the last
}

TEST_F(SilentDisk, WithAnotherCopyOfAPictureDoesNotHoldWhoeverOpensASessionFileThatNamesIt)
{
    // The first item names a copy on the drive with the fingerprint of the picture that is already
    // open. The second is missing altogether and only serves as a sign that the file was read.
    const std::string session = "<session version=\"2\" movies=\"2\"><movie><name>near.tga</name><path>" +
                                home / "drive/near.tga" + "</path><hash>" + ComputeFileFingerprint(picture) +
                                "</hash></movie><movie><name>gone.mov</name><path>/gone.mov</path>"
                                "<hash>1234</hash></movie></session>";
    const std::string file = home.Put("other.qvj", session);
    Program program({"--add=" + picture}, SILENT_PROGRAM);
    LeaveStartDialog();
    ASSERT_TRUE(WaitUntil([] { return IsPictureShown(); }));
    GoAway();
    Choose("ctrl+o", opener, file);
    // The playlist held nothing but the red picture, so an item that is not red can only come from
    // the opened file.
    EXPECT_TRUE(GoOnTo(false)) << "the file has brought another item";
}

TEST_F(SilentDisk, WithAFilmThatWasFoundDoesNotKeepTheSearchFromMissingMedia)
{
    static constexpr char question[] = "^Locate Missing Media$", folderChooser[] = "^Select a Folder";
    const std::string moved = home / "shelf/deep/near.tga";
    std::filesystem::create_directories(home / "shelf/deep");
    // The session below still names the old place, so the picture is missing, while the film is
    // found where it says. The fingerprint has to be taken from the new place.
    std::filesystem::rename(picture, moved);
    const std::string session = "<session version=\"2\" movies=\"2\"><movie><name>near.tga</name><path>" +
                                picture + "</path><hash>" + ComputeFileFingerprint(moved) +
                                "</hash></movie><movie><name>far.mov</name><path>" + film + "</path><hash>" +
                                ComputeFileFingerprint(film) + "</hash></movie></session>";
    Program program({"--open=" + home.Put("day.qvj", session)}, SILENT_PROGRAM);
    LeaveStartDialog();
    ASSERT_TRUE(WaitUntil([] {
        Press(mainWindow, "Escape Escape F10 Right Down m"); // Locate Missing Media, once there is some
        return WaitUntil([] { return IsShown(question); }, std::chrono::seconds(10)); // Escape would close it
    }));
    // Silent only now, after the program has found the film and before it searches the folder.
    GoAway();
    ASSERT_TRUE(WaitUntil([] {
        Press(question, "Return"); // Use a Folder
        return IsShown(folderChooser);
    }));
    // The picture lies one folder deeper than the chosen one, so the search has to go down into
    // it.
    TypeInto(folderChooser, "type " + home / "shelf");
    ASSERT_TRUE(WaitUntil([] { // the first press may only end the completion
        Press(folderChooser, "Return");
        return !IsShown(folderChooser);
    }));
    EXPECT_TRUE(WaitUntil([] { return IsPictureShown(); }));
}

TEST_F(SilentDisk, OfSavedFramesLetsTheUserSaveTheSessionAndQuit)
{
    std::string settings = TestHome::Slurp(home / "config/quorvane/settings");
    // Puts the drive into the path: a SaveDrawingsFolder that ends in /reviews now ends in
    // /drive/reviews.
    home.Put("config/quorvane/settings", settings.insert(settings.find("/reviews"), "/drive"));
    Program program({"--add=" + picture}, SILENT_PROGRAM);
    LeaveStartDialog();
    ASSERT_TRUE(WaitUntil([] { return IsPictureShown(); }));
    Draw();
    // One frame is saved while the drive still answers, so the folder for the frames exists before
    // it falls silent.
    ASSERT_TRUE(WaitUntil([&] {
        Press(mainWindow, "alt+a"); // Save Current Frame
        return std::filesystem::exists(home / "drive/reviews");
    }));
    GoAway();
    SaveFramesOnSilentDisk();
    // The main window is not closed here. The button in the waiting box has to be enough to end
    // the program.
    EXPECT_TRUE(WaitUntil([&] {
        Press(waitingBox, "space"); // does nothing before there is a button
        return program.HasEnded();
    }));
    EXPECT_EQ(program.WaitForEnd(), 0);
    // Quitting this way must not lose the session: the copy in AutoSaveFolder has to name the
    // picture.
    EXPECT_NE(ReadOwnCopy(home / "copies").find("near.tga"), std::string::npos);
}

TEST_P(SilentDiskSooner, OfAFilmWithDrawingsDoesNotKeepTheFramesOfOthersFromBeingSaved)
{
    Program program({"--add=" + film, "--add=" + picture}, SILENT_PROGRAM);
    LeaveStartDialog();
    // The film is shown at first, so this goes to the picture, back to the film and to the picture
    // again. Both get drawings, and the film is not the current item when the drive goes.
    for (const bool isNear : {true, false, true}) {
        ASSERT_TRUE(GoOnTo(isNear));
        Draw();
    }
    GoAway();
    SaveFramesOnSilentDisk();
    // The reviews folder is not on the drive, so frames can be written even though the film cannot
    // be read.
    EXPECT_TRUE(WaitUntil([this] { return HasSaved(".jpg"); }));
}

TEST_P(SilentDiskSooner, OfAFilmDoesNotKeepOthersFromBeingExported)
{
    const std::string near = home / "near.mov";
    std::filesystem::copy_file(demoFolder / "test_video_1.mov", near);
    std::string session = "<session xmlns=\"http://www.quorvane.example/ns/session/3.0\" version=\"3\">";
    // The film on the drive comes first, so it stands in the way of the other one. Each item gets
    // a drawing, because only annotated ones are exported.
    for (const std::string& path : {film, near, picture})
        session += "<media><name>" + path.substr(path.rfind('/') + 1) + "</name><locators><path>" + path +
                   "</path></locators><annotation frame=\"1\"><circle color=\"#00ff00\"><startPoint x=\"0\" "
                   "y=\"0\"/><endPoint x=\"1\" y=\"1\"/></circle></annotation></media>";
    Program program({"--open=" + home.Put("day.qvj", session + "</session>")}, SILENT_PROGRAM);
    LeaveStartDialog();
    ASSERT_TRUE(GoOnTo(true, "Prior")); // from the first item to the last
    GoAway();
    ASSERT_TRUE(ChooseFromAnnotations("Down Right Down Return", [this] { return IsAwaited(); }))
        << "Export All Annotated Movies";
    EXPECT_TRUE(WaitUntil([this] { return HasSaved("near.mov"); }));
    ComeBack(); // it has only taken long to wake up
    // The film was only put off and not dropped: once the drive answers, it is exported too.
    EXPECT_TRUE(WaitUntil([this] { return HasSaved("far.mov"); }));
}

TEST_F(SilentDisk, OfAFilmThatIsBeingExportedDoesNotKeepTheProgramFromEnding)
{
    constexpr char unsaved[] = "^Unsaved Session$";
    Program program({"--add=" + picture, "--add=" + film}, SILENT_PROGRAM);
    ShowFilmBehindPicture();
    // Here the film is read from the drive but written to a folder that answers. The test after
    // this one has it the other way round.
    ExportFilm("reviews");
    GoAway();
    CloseWindows(mainWindow);
    ASSERT_TRUE(WaitUntil([] { return IsShown(alert); })) << "it is still being exported";
    // Which box is open depends on how far the program has come, so each round tries them all.
    EXPECT_TRUE(WaitUntil([&] {
        Press(alert, "Tab space");   // Quit
        Press(unsaved, "Tab space"); // Don't Save
        CloseWindows(mainWindow);
        return program.HasEnded();
    }));
    EXPECT_EQ(program.WaitForEnd(), 0);
}

TEST_F(SilentDisk, ForExportedFilmsIsNotWaitedForWithoutAnEnd)
{
    std::string settings = TestHome::Slurp(home / "config/quorvane/settings");
    home.Put("config/quorvane/settings", settings.insert(settings.find("/reviews"), "/drive"));
    const std::string near = home / "near.mov";
    std::filesystem::copy_file(film, near);
    Program program({"--add=" + picture, "--add=" + near}, SILENT_PROGRAM);
    ShowFilmBehindPicture();
    // The search goes through subfolders, so it finds the unfinished film in drive/reviews.
    ExportFilm("drive");
    GoAway();
    EXPECT_TRUE(WaitUntil([] { return IsShown(alert); })) << "the user hears that it has failed";
    EXPECT_TRUE(WaitUntil([&] {
        Press(alert, "Return");
        CloseWindows(mainWindow);
        Press("^Unsaved Session$", "Tab space"); // Don't Save
        return program.HasEnded();
    }));
    EXPECT_EQ(program.WaitForEnd(), 0);
}

TEST_F(SilentDisk, OfTheTemporaryFolderDoesNotKeepTheProgramFromEnding)
{
    // Set only while the program is started, so that the test itself keeps its usual temporary
    // folder.
    setenv("TMPDIR", (home / "drive").c_str(), 1);
    Program program({}, SILENT_PROGRAM);
    unsetenv("TMPDIR");
    LeaveStartDialog();
    GoAway();
    CloseWindows(mainWindow);
    EXPECT_EQ(program.WaitForEnd(), 0);
    // Shows that the program did turn to the silent folder, and ended nevertheless.
    EXPECT_TRUE(IsAwaited());
}

TEST_F(SilentDisk, OfTheColourConfigurationLetsTheUserQuitAtTheStart)
{
    home.Put("config/quorvane/settings", TestHome::Slurp(home / "config/quorvane/settings") +
                                             "OcioConfigPath=" + home / "drive/config.ocio" + "\n");
    GoAway();
    Program program({}, SILENT_PROGRAM);
    // The start dialog is not awaited here, since the program may already be held up by the
    // configuration before it.
    EXPECT_TRUE(WaitUntil([&] {
        Press(waitingBox, "space"); // does nothing before there is a button
        return program.HasEnded();
    }));
    EXPECT_EQ(program.WaitForEnd(), 0);
}
