#pragma once

/// Asks the desktop to leave the screen on, or takes that back. The desktops on Wayland answer
/// org.freedesktop.ScreenSaver, and don't look at the X server's idle time. GUI thread.
void PauseScreenSaver(bool pause);
