// Textures of the pictures that are built into the program. The caller deletes them.
#pragma once

#include "common/graphics/PictureGeometry.h"

#include <string>

/// A picture as a texture with sides of powers of two, of which the picture fills the part at the first row
/// and column; its first row is the highest one.
struct OverlayImage {
    unsigned texture = 0; ///< 0, and sizes of 0, when there is no such picture
    PixelSize size;
    PixelSize textureSize;
};
OverlayImage LoadOverlayImage(const std::string& path); ///< "../Images/Arrow.png"
unsigned LoadResourceTexture(const std::string& path);  ///< the texture alone
