// The whole program, but an exception is thrown the first time that it saves its settings. With
// FAIL_WITH_WINDOW=1, the first time after the session window has appeared.
#include "common/foundations/GuiQueue.h"
#include "common/preferences/Preferences.h"
#include "widgets/session/SessionFrame.h"

#include <atomic>
#include <cstdlib>
#include <stdexcept>

static void FailOnce()
{
    static const bool needsWindow = std::getenv("FAIL_WITH_WINDOW");
    static std::atomic<bool> hasFailed = false;
    if (IsGuiThread() && (SessionFrame::instance || !needsWindow) && !hasFailed.exchange(true))
        throw std::runtime_error("a failure on purpose");
}

// The linker leads the program's calls of these functions of Preferences to those that begin with "wrap"
// (--wrap), and the others to the real ones.
void RealSave(Preferences* preferences) asm("__real__ZN11Preferences4SaveEv");
void FailingSave(Preferences* preferences) asm("__wrap__ZN11Preferences4SaveEv");
void RealTellChange(Preferences* preferences,
                    Affects affected) asm("__real__ZN11Preferences10TellChangeE7Affects");
void FailingTellChange(Preferences* preferences,
                       Affects affected) asm("__wrap__ZN11Preferences10TellChangeE7Affects");

void FailingSave(Preferences* preferences)
{
    RealSave(preferences);
    FailOnce();
}

void FailingTellChange(Preferences* preferences, Affects affected)
{
    RealTellChange(preferences, affected);
    FailOnce();
}
