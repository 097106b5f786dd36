#pragma once

class wxWindow;

/// Shows and raises a window that the program opens unasked. While a modal dialog is open, the window would
/// cover it and take no clicks itself, so it then comes when that dialog has ended.
void ShowWhenUsable(wxWindow& window);
