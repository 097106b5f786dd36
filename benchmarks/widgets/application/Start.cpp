// From the start of the process to its first window on the screen. The benchmark starts itself as the
// program.

#include "benchmarks/Figure.h"
#include "benchmarks/Processes.h"
#include "tests/support/TestHome.h"
#include "widgets/application/Program.h"

#include <X11/Xlib.h>

#include <algorithm>
#include <string>

namespace
{

constexpr char childMark[] = "--as-the-program";

/// Without a window manager the program's windows are mapped directly; tips and the like do not count.
void WaitForWindow(Display* display)
{
    while (true) {
        XEvent event;
        XNextEvent(display, &event);
        XWindowAttributes window;
        if (event.type == MapNotify && !event.xmap.override_redirect &&
            XGetWindowAttributes(display, event.xmap.window, &window) && window.width > 300)
            return;
    }
}

} // namespace

int main(int argc, char** argv)
{
    if (argc == 2 && std::string(argv[1]) == childMark)
        return RunProgram(1, argv);
    const TestHome home;
    home.Put("config/quorvane/settings", "AcceptedLicenseVersion=" QUORVANE_VERSION "\nServiceUpdateUrl=\n");
    const pid_t server = StartDisplay();
    Display* display = XOpenDisplay(nullptr);
    if (!display)
        return 1;
    XSelectInput(display, DefaultRootWindow(display), SubstructureNotifyMask);
    double best = 1e300;
    for (int run = 0; run < 5; ++run) {
        const char* const arguments[] = {"/proc/self/exe", childMark, nullptr};
        pid_t program = 0;
        best = std::min(best, BestMilliseconds(1, [&] {
                            program = Start(arguments);
                            WaitForWindow(display);
                        }));
        End(program);
        XSync(display, True);
    }
    PrintAtMost("application.start", best, "ms", 1000);
    XCloseDisplay(display);
    End(server);
}
