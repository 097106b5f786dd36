// The main function of every test program with windows: a virtual display with a window manager of its own,
// and the test cases inside the toolkit's running main loop, so that modal boxes, timers and posted work
// behave as in the program. Nothing starts when the cases are only listed. KEEP_DISPLAY=1 uses the display
// that is there.

#include "common/foundations/AppPaths.h"
#include "common/foundations/Guarded.h"
#include "common/foundations/GuiQueue.h"
#include "tests/support/Windows.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <wx/wx.h>

#include <gtk/gtk.h>

#include <X11/Xatom.h>
#include <X11/Xlib.h>

#include <csignal>
#include <cstdlib>
#include <cstring>
#include <string>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

/// It is there in the programs that can show media (widgets/media/IsolatedDecoding.h).
[[gnu::weak]] void PrepareIsolation();

/// It is there under the address sanitizer, which else looks for leaks only when the process exits normally.
extern "C" [[gnu::weak]] void __lsan_do_leak_check();

namespace
{

/// Starts a program that ends with this one, whatever happens here.
pid_t Start(const std::vector<std::string>& arguments, int keepOpen = -1)
{
    const pid_t child = fork();
    if (child != 0)
        return child;
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    if (keepOpen >= 0)
        dup2(keepOpen, 3);
    std::vector<char*> list;
    for (const std::string& argument : arguments)
        list.push_back(const_cast<char*>(argument.c_str()));
    list.push_back(nullptr);
    freopen("/dev/null", "w", stdout);
    freopen("/dev/null", "w", stderr);
    execvp(list[0], list.data());
    _exit(127);
}

/// An X server of our own on a free display number, which it reports when it is ready.
pid_t StartDisplay()
{
    int ends[2];
    if (pipe(ends) != 0)
        return -1;
    // With "-r" no key repeats itself while a slow program has not yet let it go.
    const pid_t server =
        Start({"Xvfb", "-displayfd", "3", "-screen", "0", "1600x1000x24", "-nolisten", "tcp", "-r"}, ends[1]);
    close(ends[1]);
    std::string number;
    char byte = 0;
    while (read(ends[0], &byte, 1) == 1 && byte != '\n')
        number += byte;
    close(ends[0]);
    if (number.empty())
        return -1;
    setenv("DISPLAY", (":" + number).c_str(), 1);
    return server;
}

/// Windows that are there before the manager get no focus.
void WaitForManager()
{
    Display* display = XOpenDisplay(nullptr);
    const Atom name = XInternAtom(display, "_NET_SUPPORTING_WM_CHECK", False);
    for (unsigned long count = 0; count == 0; usleep(10000)) {
        Atom type;
        int format;
        unsigned long left;
        unsigned char* value = nullptr;
        XGetWindowProperty(display, DefaultRootWindow(display), name, 0, 1, False, XA_WINDOW, &type, &format,
                           &count, &left, &value);
        XFree(value);
    }
    XCloseDisplay(display);
}

/// A worker may still post its result while the toolkit is taken down. Never destroyed, for the same reason.
Guarded<bool>& isLoopRunning = *new Guarded<bool>(true);

void WakeLoop()
{
    if (auto isRunning = isLoopRunning.Lock(); *isRunning)
        wxTheApp->CallAfter([] { GuiQueue::RunNext(); });
}

class TestApp : public wxApp
{
public:
    bool OnInit() override
    {
        SetExitOnFrameDelete(false);
        wxInitAllImageHandlers();
        WatchForUnexpectedDialogs();
        GuiQueue::Start(WakeLoop);
        CallAfter([this] {
            result = RUN_ALL_TESTS();
            isLoopRunning.Set(false);
            ExitMainLoop();
        });
        return true;
    }
    void OnAssertFailure(const wxChar* file, int line, const wxChar* function, const wxChar* condition,
                         const wxChar* message) override
    {
        ADD_FAILURE() << "toolkit assertion: " << wxString(file).utf8_string() << ":" << line << " "
                      << wxString(condition).utf8_string() << " "
                      << wxString(message ? message : L"").utf8_string();
    }
    int OnRun() override
    {
        wxApp::OnRun();
        return result;
    }

private:
    int result = 1;
};

} // namespace

wxIMPLEMENT_APP_NO_MAIN(TestApp);

int main(int argc, char** argv)
{
    testing::InitGoogleMock(&argc, argv);
    if (GTEST_FLAG_GET(list_tests))
        return RUN_ALL_TESTS();
    if (PrepareIsolation)
        PrepareIsolation();
    pid_t server = 0;
    pid_t manager = 0;
    if (!std::getenv("KEEP_DISPLAY")) {
        server = StartDisplay();
        if (server < 0) {
            std::fprintf(stderr, "The virtual display did not start.\n");
            return 1;
        }
        manager = Start({"openbox"});
        WaitForManager();
    }
    unsetenv("WAYLAND_DISPLAY");
    setenv("GSETTINGS_BACKEND", "memory", 1); // file dialogs leave nothing behind
    // Else SDL forks to start a bus, and under the sanitizers the child can hang in their allocator.
    setenv("DBUS_SESSION_BUS_ADDRESS", "disabled:", 1);
    gdk_set_allowed_backends("x11");
    const int result = wxEntry(argc, argv);
    DeleteTempDirectory();
    std::fflush(nullptr);
    for (const pid_t child : {manager, server}) {
        if (child > 0) {
            kill(child, SIGKILL);
            waitpid(child, nullptr, 0);
        }
    }
    if (__lsan_do_leak_check)
        __lsan_do_leak_check();
    // Without destructors, as the program ends: a thread may still decode a picture.
    _exit(result);
}
