/*
 * Lets two copies of the program share a review session through a local server, and checks that
 * both show the same picture after either person acts. The fixture starts the server and leads
 * both programs to it through the environment and their settings. The test sends mouse and keys
 * with xdotool, takes the same part of both windows from the screen and compares the bytes. This
 * works only while the windows have equal sizes and do not cover each other.
 */
#include "Program.h"
#include "tests/peers/Peer.h"
#include "tests/support/TestHome.h"

#include <X11/Xutil.h>

#include <algorithm>

namespace
{

using WindowId = unsigned long;
using Picture = std::string;

/// Two people on one screen. Each has a home folder of their own; the service is between them.
class TwoPeople : public testing::Test
{
protected:
    TwoPeople()
    {
        // Both programs inherit these. The server is a member, so it has been started before this
        // body asks for its port.
        setenv("QUORVANE_LOGIN_SERVER", "localhost", 1);
        setenv("QUORVANE_LOGIN_PORT", server["tls"].c_str(), 1);
    }

    void PutSettings(const TestHome& home)
    {
        std::string settings = "AcceptedLicenseVersion=" QUORVANE_VERSION "\nServiceUpdateUrl=\n";
        settings += "IgnoreFileOwnerLocation=1\n"; // as on another machine
        settings += "ServiceCaFile=" + server["ca"] + "\n";
        settings += "ServiceWebUrl=https://localhost:" + server["web"] + "\n";
        // Equal sizes for both people, as GetPicture can only give equal bytes for windows of
        // equal size.
        settings += "WindowWidth=780\nWindowHeight=600\nUseClassicInterface=1\n";
        home.Put("config/quorvane/settings", settings);
    }

    // The time limit matters because "windowactivate --sync" waits for the window and might not
    // return.
    static void Do(const std::string& actions) // of xdotool
    {
        (void)!std::system(("timeout 30 xdotool " + actions + " >/dev/null 2>&1").c_str());
    }
    static std::string To(WindowId window) { return "windowactivate --sync " + std::to_string(window); }

    /// The mouse goes down at one place, over to another one and up there.
    static void Drag(WindowId window, int fromX, int toX, int y)
    {
        // With the same place twice, this is a plain click.
        const auto move = [&](int x) {
            return "mousemove --window " + std::to_string(window) + " " + std::to_string(x) + " " +
                   std::to_string(y);
        };
        Do(move(fromX) + " mousedown 1 " + move(toX) + " mouseup 1");
    }

    /// The first that is not `other`.
    static WindowId WaitForWindow(const std::string& title, WindowId other = 0)
    {
        // Stays 0 if no such window comes in time. The failure is recorded, but the caller goes
        // on.
        WindowId found = 0;
        EXPECT_TRUE(WaitUntil([&] {
            for (const WindowId window : FindWindows(title))
                if (window != other)
                    found = window;
            return found != 0;
        })) << title;
        return found;
    }

    std::string GetTitle(WindowId window) const
    {
        char* text = nullptr;
        XFetchName(display.get(), window, &text);
        // A window without a name leaves the pointer null, which becomes an empty title.
        const std::string title = text ? text : "";
        XFree(text);
        return title;
    }
    XWindowAttributes GetSize(WindowId window) const
    {
        XWindowAttributes attributes{};
        XGetWindowAttributes(display.get(), window, &attributes);
        return attributes;
    }
    /// What stands between the menus and the controls, taken from the screen.
    Picture GetPicture(WindowId window) const
    {
        const WindowId screen = DefaultRootWindow(display.get());
        const XWindowAttributes size = GetSize(window);
        int x = 0, y = 0;
        WindowId child;
        XTranslateCoordinates(display.get(), window, screen, 0, 40, &x, &y, &child);
        // Leaves out 40 rows at the top and 130 at the bottom: of a window 600 high, 430 rows
        // remain.
        XImage* const image =
            XGetImage(display.get(), screen, x, y, size.width, size.height - 170, AllPlanes, ZPixmap);
        if (!image)
            return "";
        // The bytes are copied first, since destroying the image frees them.
        Picture picture(image->data, static_cast<size_t>(image->bytes_per_line) * image->height);
        XDestroyImage(image);
        return picture;
    }

    Peer server{{"session-server", "--end-with-parent", "--account", "anna red"}};
    const std::unique_ptr<Display, int (*)(Display*)> display{XOpenDisplay(nullptr), XCloseDisplay};
};

} // namespace

TEST_F(TwoPeople, ReviewAFilm)
{
    const std::string demo = std::filesystem::path(PROGRAM).parent_path() / "share/quorvane/test_video_2.mov";

    // Anna opens a session with a film.
    const TestHome annasHome;
    PutSettings(annasHome);
    std::filesystem::copy(demo, annasHome / "balloon.mov");
    const Program annasProgram({"--username=anna", "--password=red", "--add=" + annasHome / "balloon.mov"});
    const WindowId anna = WaitForWindow("^Session Key: ");
    ASSERT_NE(anna, 0);

    // Ben joins it by its key.
    const TestHome bensHome;
    PutSettings(bensHome);
    std::filesystem::copy(demo, bensHome / "the same film.mov");
    const Program bensProgram;
    const WindowId start = WaitForWindow("^ Login$");
    // "Session Key: " has 13 characters, and the key follows.
    const std::string key = GetTitle(anna).substr(13);
    Do(To(start) + " type " + key);
    Do(To(start) + " key Return");
    // Anna's window has the same title, so it must be left out.
    const WindowId ben = WaitForWindow("^Session Key: " + key, anna);
    ASSERT_NE(ben, 0);
    // Anna's window is 780 wide and Ben's starts at 800, so neither covers the other.
    Do("windowmove " + std::to_string(anna) + " 0 0 windowmove " + std::to_string(ben) + " 800 0");

    // Ben lacks the film, clicks on the text that says so, and chooses a copy.
    WaitUntil([&] {
        Drag(ben, 390, 390, 200);
        return IsShown("^Please locate balloon.mov$");
    });
    const WindowId chooser = WaitForWindow("^Please locate balloon.mov$");
    Do(To(chooser) + " type \"" + bensHome / "the same film.mov" + "\"");
    WaitUntil([&] { // the first press may only end the completion
        Do("key Return");
        return !IsShown("^Please locate");
    });

    Picture shown;
    // Waits until Anna's picture differs from the one last seen and Ben's equals it. `shown` then
    // holds the new picture for the next call; at the first call it is empty, so any picture will
    // do.
    const auto bothShowAnother = [&] {
        const Picture before = shown;
        return WaitUntil([&] {
            shown = GetPicture(anna);
            return shown != before && shown == GetPicture(ben);
        });
    };
    ASSERT_TRUE(bothShowAnother());
    const Picture first = shown;

    Do(To(anna) + " key Right");
    EXPECT_TRUE(bothShowAnother()) << "Anna steps";
    Do(To(ben) + " key Right");
    EXPECT_TRUE(bothShowAnother()) << "Ben steps";
    Drag(ben, 300, 500, GetSize(ben).height - 100);
    EXPECT_TRUE(bothShowAnother()) << "Ben drags the timeline";

    Do(To(anna) + " key ctrl+l"); // a busy machine may need longer than the film
    Do(To(anna) + " key space");
    for (const WindowId window : {anna, ben})
        EXPECT_TRUE(WaitUntil([&] { return GetPicture(window) != shown; })) << "both play";
    Do(To(ben) + " key k");
    // Paused means that Anna's picture is the same a second later and Ben's equals it.
    EXPECT_TRUE(WaitUntil([&] {
        shown = GetPicture(anna);
        std::this_thread::sleep_for(std::chrono::seconds(1)); // they may also be at one frame while they play
        return shown == GetPicture(anna) && shown == GetPicture(ben);
    })) << "Ben pauses";

    Do(To(anna) + " key Home");
    EXPECT_TRUE(WaitUntil([&] { return GetPicture(anna) == first && GetPicture(ben) == first; }));
    // The wait above does not set `shown`, and the next step has to be compared with the first
    // frame.
    shown = first;
    Do(To(anna) + " key End");
    EXPECT_TRUE(bothShowAnother());
    Do(To(ben) + " key Right");
    EXPECT_TRUE(bothShowAnother());
    // Compared as a bool, so that a failure does not print the bytes of two pictures.
    EXPECT_EQ(shown == first, true) << "after the last frame comes the first";
}
