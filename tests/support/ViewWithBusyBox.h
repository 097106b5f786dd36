#pragma once

#include "tests/support/HeadlessSession.h"
#include "widgets/boxes/ModalBusyBox.h"

/// The view of a session without a session window, for tests of windows that show the real busy box.
struct ViewWithBusyBox : PretendedView {
    IBusyBox& BusyBox() override { return box; }
    ModalBusyBox box{{[] {}, [] {}, [] {}, [] { return false; }, [] { return false; },
                      []() -> wxWindow* { return nullptr; }}};
};
