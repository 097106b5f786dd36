#pragma once

#include "common/annotations/Geometry.h"

#include <string>

namespace FreeType
{
class Font;
}

/// One line of white text as a texture, which is made anew only when the text changes. The GL context is
/// current for every call, the destructor included.
class OverlayText
{
public:
    OverlayText() = default;
    ~OverlayText();
    OverlayText(const OverlayText&) = delete;
    OverlayText& operator=(const OverlayText&) = delete;

    /// `font` has the size for a screen with `scale` pixels a point. What passes 600 points is left out.
    void Set(const std::string& text, FreeType::Font& font, int scale);
    float GetWidth() const { return float(width) / float(scale); } ///< in points
    void Draw(QVPoint<float> baseLineStart) const;                 ///< in a projection of points

private:
    std::string text;
    int scale = 1;
    int width = 0; ///< of the text, in pixels
    int textureWidth = 0;
    unsigned texture = 0;
};
