#pragma once

#include <functional>

class wxWindow;

enum class Keyboard {
    GoesThere,
    Stays ///< until the user clicks into the window: nobody has asked for it, and somebody may be typing
};

/// Shows a window that can open at any time, in front of the others. While a modal dialog or a menu is open,
/// the window would cover it and take no clicks itself, so it then comes when that has ended. `shown` is
/// called as soon as it is there.
void ShowWhenUsable(wxWindow& window, Keyboard keyboard = Keyboard::GoesThere,
                    std::function<void()> shown = nullptr);

/// A window that still waits does not come. Hiding a QuorvaneDialog does this, too.
void StopWaitingToShow(wxWindow& window);
