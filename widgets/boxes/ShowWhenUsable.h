#pragma once

class wxWindow;

enum class Keyboard {
    GoesThere,
    Stays ///< until the user clicks into the window: nobody has asked for it, and somebody may be typing
};

/// Shows and raises a window that can open at any time. While a modal dialog is open, the window would cover
/// it and take no clicks itself, so it then comes when that dialog has ended.
void ShowWhenUsable(wxWindow& window, Keyboard keyboard = Keyboard::GoesThere);
