#pragma once

#include "benchmarks/Figure.h"
#include "common/foundations/Timing.h"
#include "tests/support/SessionWindow.h"

#include <wx/app.h>

#include <gtk/gtk.h>

#include <ctime>

/// Measures the longest that one step holds the GUI thread. It is the thread's processor time, so that other
/// programs on the machine do not count.
class WindowSteps : public SessionWindow
{
protected:
    void Step(const std::function<void()>& work)
    {
        const auto now = [] {
            timespec time{};
            clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
            return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) / 1e6;
        };
        const double start = now();
        work();
        longest = std::max(longest, now() - start);
    }
    /// The work, and each event that follows it.
    void Do(
        const std::function<void()>& work, const std::function<bool()>& isDone = [] { return true; })
    {
        Step(work);
        const Stopwatch watch;
        while (watch.GetElapsedMs() < 40 || !isDone()) {
            Step([] { gtk_main_iteration_do(false); });
            Step([] { wxTheApp->ProcessPendingEvents(); });
            if (!gtk_events_pending())
                wxMilliSleep(1);
        }
    }
    void Print(const char* name) { PrintAtMost(name, std::exchange(longest, 0), "ms", limit); }
    /// The first opening makes the window and loads fonts, whatever the session holds.
    wxTopLevelWindow& OpenOnce(CommandId command, const char* title)
    {
        frame->RunCommand(command);
        wxTopLevelWindow& window = WaitForWindow(title);
        RunFor(500);
        window.Hide();
        RunFor(200);
        return window;
    }

    static constexpr double limit = 50;
    TestHome home;
    double longest = 0;
};
