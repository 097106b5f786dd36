#pragma once

#include <string>

class wxWindow;

/// The pixels of a window as the X server has them at this moment. The toolkit's own way keeps an older
/// picture when it has not drawn itself.
class ScreenPicture
{
public:
    explicit ScreenPicture(const wxWindow& window);

    int GetWidth() const { return width; }
    int GetHeight() const { return height; }
    int GetPixel(int x, int y) const; ///< 0xrrggbb, from the upper left corner
    bool operator==(const ScreenPicture&) const = default;

private:
    int width = 0;
    int height = 0;
    std::string pixels; ///< four bytes each: blue, green, red, nothing
};
