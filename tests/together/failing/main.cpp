// The whole program, but an exception is thrown the first time that it saves its settings. With
// FAIL_WITH_WINDOW=1, the first time after the session window has appeared.
#include "common/foundations/GuiQueue.h"
#include "common/preferences/Preferences.h"
#include "widgets/application/Program.h"
#include "widgets/session/SessionFrame.h"

#include <atomic>
#include <cstdlib>
#include <stdexcept>

// The linker leads the calls of Preferences::Save to the second function (--wrap), and the first to the real
// one.
void RealSave(Preferences* preferences) asm("__real__ZN11Preferences4SaveEv");
void FailingSave(Preferences* preferences) asm("__wrap__ZN11Preferences4SaveEv");

void FailingSave(Preferences* preferences)
{
    static const bool needsWindow = std::getenv("FAIL_WITH_WINDOW");
    static std::atomic<bool> hasFailed = false;
    RealSave(preferences);
    if (IsGuiThread() && (SessionFrame::instance || !needsWindow) && !hasFailed.exchange(true))
        throw std::runtime_error("a failure on purpose");
}

int main(int argc, char** argv)
{
    return RunProgram(argc, argv);
}
