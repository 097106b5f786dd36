#include "tests/support/ScreenPicture.h"

#include <wx/image.h>
#include <wx/window.h>

#include <X11/Xlib.h>
#include <X11/Xutil.h>

ScreenPicture::ScreenPicture(const wxWindow& window)
{
    const int scale = static_cast<int>(window.GetContentScaleFactor());
    const wxRect area = window.IsTopLevel() ? wxRect(window.ClientToScreen(wxPoint()), window.GetClientSize())
                                            : window.GetScreenRect();
    const wxRect whole(area.GetPosition() * scale, area.GetSize() * scale);
    width = whole.width;
    height = whole.height;
    pixels.resize(static_cast<size_t>(width) * height);

    Display* display = XOpenDisplay(nullptr);
    const wxRect part = whole.Intersect(wxRect(0, 0, DisplayWidth(display, 0), DisplayHeight(display, 0)));
    if (!part.IsEmpty()) {
        XImage* image = XGetImage(display, DefaultRootWindow(display), part.x, part.y, part.width,
                                  part.height, AllPlanes, ZPixmap);
        for (int y = 0; y < part.height; ++y) {
            int* const row = &pixels[static_cast<size_t>(y + part.y - whole.y) * width + part.x - whole.x];
            for (int x = 0; x < part.width; ++x)
                row[x] = static_cast<int>(XGetPixel(image, x, y) & 0xffffff);
        }
        XDestroyImage(image);
    }
    XCloseDisplay(display);
}

int ScreenPicture::GetPixel(int x, int y) const
{
    return pixels.at(static_cast<size_t>(y) * width + x);
}

wxImage ScreenPicture::ToImage() const
{
    wxImage image(width, height);
    unsigned char* channel = image.GetData();
    for (const int pixel : pixels) {
        for (const int shift : {16, 8, 0})
            *channel++ = static_cast<unsigned char>(pixel >> shift);
    }
    return image;
}
