#include "widgets/application/EndByDesktop.h"

#include "common/foundations/GuiQueue.h"
#include "common/foundations/LastCatch.h"
#include "common/foundations/Log.h"
#include "common/foundations/Text.h"

#include <glib-unix.h>

#include <atomic>
#include <cerrno>
#include <chrono>
#include <csignal>
#include <poll.h>
#include <sys/eventfd.h>
#include <thread>
#include <unistd.h>

#include <X11/Xlib.h>

namespace
{

constexpr unsigned patience = 5; // seconds; then some desktops kill

std::function<void()> saveWork;
int wake = -1; ///< the main loop, from a handler
pid_t program = 0;

/// Calls only what is safe in a handler. Logging out may send several signals: the first one sets the time.
void OnSignal(int)
{
    if (getpid() != program) // a child that runs no program of its own has taken this over
        _exit(1);
    const int error = errno;
    if (const unsigned left = alarm(patience))
        alarm(left);
    eventfd_write(wake, 1);
    errno = error;
}

void SaveAndEnd()
{
    static std::atomic_flag hasBegun;
    while (hasBegun.test_and_set()) // by another thread, which ends the program
        pause();
    TryAndLog("Saving before the end", saveWork);
    std::signal(SIGTERM, SIG_DFL);
    std::raise(SIGTERM);
}

/// On a thread of its own. The GUI thread may wait for a display that hangs, or for a picture that another
/// thread never finishes: then it changes nothing meanwhile.
void SaveWhileGuiThreadWaits()
{
    pollfd signal{wake, POLLIN, 0};
    while (poll(&signal, 1, -1) < 1) {
    }
    std::this_thread::sleep_for(std::chrono::seconds(patience) / 2);
    SaveAndEnd();
}

/// On the thread that has noticed, which holds the display's lock. While a film plays it is another one than
/// the GUI thread, which may be waiting for that lock.
int OnDisplayLost(Display* display)
{
    OnSignal(SIGTERM);
    if (!IsGuiThread())
        XUnlockDisplay(display);
    while (!IsGuiThread())
        pause();
    SaveAndEnd();
    return 0;
}

/// The toolkit's own handler would end the program, with the unsaved work. What fails here is only missing on
/// the screen.
int OnDisplayError(Display*, XErrorEvent* error)
{
    LogLine(
        FormatText("X error %d of request %d.%d", error->error_code, error->request_code, error->minor_code));
    return 0;
}

} // namespace

void SaveWhenEndedByDesktop(std::function<void()> save)
{
    saveWork = std::move(save);
    program = getpid();
    wake = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
    const auto onWake = +[](int, GIOCondition, void*) -> gboolean {
        SaveAndEnd();
        return G_SOURCE_REMOVE;
    };
    g_unix_fd_add(wake, G_IO_IN, onWake, nullptr);
    std::thread(SaveWhileGuiThreadWaits).detach();
    XSetIOErrorHandler(OnDisplayLost);
    XSetErrorHandler(OnDisplayError);
    std::signal(SIGTERM, OnSignal);
    for (const int signal : {SIGHUP, SIGINT})
        if (std::signal(signal, OnSignal) == SIG_IGN) // started to outlive its terminal
            std::signal(signal, SIG_IGN);
}
