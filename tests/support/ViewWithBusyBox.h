#pragma once

#include "tests/support/HeadlessSession.h"
#include "widgets/boxes/ModalBusyBox.h"

#include <wx/timer.h>

#include <functional>

/// The view of a session without a session window, for tests of windows that show the real busy box.
struct ViewWithBusyBox : PretendedView {
    IBusyBox& BusyBox() override { return box; }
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
    ModalBusyBox box{{[] {}, [] {}, [] {}, [] { return false; }, [] { return false; },
                      []() -> wxWindow* { return nullptr; }}};
};
