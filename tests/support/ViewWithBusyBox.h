#pragma once

#include "tests/support/HeadlessSession.h"
#include "widgets/boxes/ModalBusyBox.h"

#include <wx/timer.h>

#include <functional>
#include <string>
#include <vector>

/// The view of a session without a session window, for tests of windows that show the real busy box.
struct ViewWithBusyBox : PretendedView {
    IBusyBox& BusyBox() override { return box; }
    std::string AskForMovieFile(const MovieListEntry& entry, std::string&) override
    {
        wantedFiles.push_back(entry.fileName);
        return "";
    }
    /// `work` waits behind the box, which closes as with a lost connection as soon as `isLost`.
    void LoseConnectionDuring(const std::function<void()>& work, const std::function<bool()>& isLost)
    {
        wxTimer timer;
        timer.Bind(wxEVT_TIMER, [&](wxTimerEvent&) {
            if (isLost())
                box.Close();
        });
        timer.Start(50);
        work();
    }
    std::vector<std::string> wantedFiles; ///< the user was asked for them, and had none
    ModalBusyBox box{{[] {}, [] {}, [] {}, [] { return false; }, [] { return false; },
                      []() -> wxWindow* { return nullptr; }}};
};
