// From the start of the process to its first window on the screen. The benchmark starts itself as the
// program.

#include "benchmarks/Figure.h"
#include "tests/support/TestHome.h"
#include "widgets/application/Program.h"

#include <X11/Xlib.h>

#include <csignal>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

namespace
{

constexpr char childMark[] = "--as-the-program";

pid_t Start(const char* const arguments[], int third = -1)
{
    const pid_t child = fork();
    if (child != 0)
        return child;
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    if (third >= 0)
        dup2(third, 3);
    execvp(arguments[0], const_cast<char* const*>(arguments));
    _exit(127);
}

void End(pid_t child)
{
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
}

pid_t StartDisplay()
{
    int ends[2];
    if (pipe(ends) != 0)
        return -1;
    const char* const arguments[] = {"Xvfb",         "-displayfd", "3",   "-screen", "0",
                                     "1600x1000x24", "-nolisten",  "tcp", nullptr};
    const pid_t server = Start(arguments, ends[1]);
    close(ends[1]);
    std::string name = ":";
    for (char byte = 0; read(ends[0], &byte, 1) == 1 && byte != '\n';)
        name += byte;
    close(ends[0]);
    setenv("DISPLAY", name.c_str(), 1);
    return server;
}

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
