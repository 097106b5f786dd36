#pragma once

struct _XDisplay;

/// Takes the keyboard while it lives, as the desktop does when another layout is chosen, the volume is turned
/// or Alt+Tab is held.
class KeyboardGrab
{
public:
    KeyboardGrab();
    ~KeyboardGrab();
    KeyboardGrab(const KeyboardGrab&) = delete;
    KeyboardGrab& operator=(const KeyboardGrab&) = delete;

private:
    _XDisplay* const display;
};
