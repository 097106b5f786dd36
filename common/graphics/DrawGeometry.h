// Draw calls over arrays of points, two floats each, in the coordinates of the current projection. Each sets
// the GL state that it needs and leaves the arrays, the texturing and the depth test off.
#pragma once

#include <span>

struct Colour {
    float red = 1;
    float green = 1;
    float blue = 1;
    float alpha = 1;
};

enum DrawFlags {
    DrawFlag_Blend = 1,
    DrawFlag_Nearest = 2, ///< texels as they are; else they are mixed
    DrawFlag_Mipmaps = 4,
};

void DrawQuads(std::span<const float> vertices, Colour colour, int flags = 0);
void DrawLines(std::span<const float> vertices, float width, Colour colour, int flags = 0);
void DrawLineStrip(std::span<const float> vertices, float width, Colour colour, int flags = 0);

/// Quads with a 2-D texture. `coordinates` has as many floats as `vertices`.
void DrawTexturedQuads(std::span<const float> vertices, std::span<const float> coordinates, unsigned texture,
                       Colour colour = {}, int flags = 0);
