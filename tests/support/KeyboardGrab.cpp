#include "tests/support/KeyboardGrab.h"

#include "tests/support/Windows.h"

#include <X11/Xlib.h>

KeyboardGrab::KeyboardGrab() : display(XOpenDisplay(nullptr))
{
    XGrabKeyboard(display, DefaultRootWindow(display), False, GrabModeAsync, GrabModeAsync, CurrentTime);
    XSync(display, False);
    RunFor(200);
}

KeyboardGrab::~KeyboardGrab()
{
    XCloseDisplay(display); // gives it back
    RunFor(200);
}
