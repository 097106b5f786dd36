#pragma once

#include <wx/gdicmn.h>

#include <vector>

class wxImage;
class wxWindow;

/// The pixels of a window as the X server has them at this moment, with what GL has painted. What lies
/// outside the screen is black.
class ScreenPicture
{
public:
    explicit ScreenPicture(const wxWindow& window);

    int GetWidth() const { return width; }
    int GetHeight() const { return height; }
    int GetPixel(int x, int y) const; ///< 0xrrggbb, from the upper left corner
    int GetPixel(const wxPoint& place) const { return GetPixel(place.x, place.y); }
    wxImage ToImage() const;
    bool operator==(const ScreenPicture&) const = default;

private:
    int width = 0;
    int height = 0;
    std::vector<int> pixels;
};
