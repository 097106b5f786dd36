#include "tests/widgets/movie/ScreenPicture.h"

#include <wx/window.h>

#include <X11/Xlib.h>
#include <X11/Xutil.h>

ScreenPicture::ScreenPicture(const wxWindow& window) : width(window.GetSize().x), height(window.GetSize().y)
{
    const wxPoint corner = window.GetScreenPosition();
    Display* display = XOpenDisplay(nullptr);
    XImage* image =
        XGetImage(display, DefaultRootWindow(display), corner.x, corner.y, width, height, AllPlanes, ZPixmap);
    for (int y = 0; y < height; ++y)
        pixels.append(image->data + size_t(y) * image->bytes_per_line, size_t{4} * width);
    XDestroyImage(image);
    XCloseDisplay(display);
}

int ScreenPicture::GetPixel(int x, int y) const
{
    const auto* pixel = reinterpret_cast<const unsigned char*>(&pixels[4 * (size_t(y) * width + x)]);
    return pixel[2] << 16 | pixel[1] << 8 | pixel[0];
}
