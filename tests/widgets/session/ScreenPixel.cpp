#include "tests/widgets/session/ScreenPixel.h"

#include <wx/window.h>

#include <X11/Xlib.h>
#include <X11/Xutil.h>

unsigned long GetScreenPixel(const wxWindow& window, const wxPoint& place)
{
    const wxPoint onScreen = window.ClientToScreen(place);
    Display* const display = XOpenDisplay(nullptr);
    XImage* const image =
        XGetImage(display, DefaultRootWindow(display), onScreen.x, onScreen.y, 1, 1, AllPlanes, ZPixmap);
    const unsigned long pixel = XGetPixel(image, 0, 0) & 0xffffff;
    XDestroyImage(image);
    XCloseDisplay(display);
    return pixel;
}
