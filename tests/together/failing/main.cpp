// The whole program, but an exception is thrown the first time that it saves its settings. With
// FAIL_WITH_WINDOW=1, the first time after the session window has appeared.
#include "common/preferences/Preferences.h"
#include "widgets/application/Program.h"
#include "widgets/session/SessionFrame.h"

#include <boost/signals2/connection.hpp>

#include <cstdlib>
#include <stdexcept>
#include <utility>

int main(int argc, char** argv)
{
    const bool needsWindow = std::getenv("FAIL_WITH_WINDOW");
    Preferences::GetInstance().OnSaved([needsWindow, hasFailed = false]() mutable {
        if ((SessionFrame::instance || !needsWindow) && !std::exchange(hasFailed, true))
            throw std::runtime_error("a failure on purpose");
    });
    return RunProgram(argc, argv);
}
