#include "common/graphics/BrushTexture.h"

#include <GL/gl.h>
#include <GL/glu.h>

#include <algorithm>
#include <cmath>

static constexpr int brushSize = 256;

/// Opacity at a distance from the centre, of which 1 is the edge: full up to 0.75, then falling.
static float GetOpacity(float distance)
{
    const float falling = 4 * (distance - 0.75f);
    return distance < 0.75f ? 1 : 1 - falling * falling;
}

std::vector<unsigned char> MakeBrushPixels(bool ring, int size)
{
    std::vector<unsigned char> pixels(size_t{4} * size * size);
    unsigned char* pixel = pixels.data();
    for (int row = 0; row < size; ++row) {
        for (int column = 0; column < size; ++column, pixel += 4) {
            const float y = 2 * (row / (size - 1.0f) - 0.5f);
            const float x = 2 * (column / (size - 1.0f) - 0.5f);
            const float opacity = GetOpacity(std::min(1.0f, std::hypot(x, y)));
            if (ring) { // a white line between two black ones
                const bool white = opacity > 0.12f && opacity < 0.22f;
                std::fill_n(pixel, 3, white ? 255 : 0);
                pixel[3] = opacity > 0.02f && opacity < 0.32f ? 255 : 0;
            } else {
                std::fill_n(pixel, 3, 255);
                pixel[3] = static_cast<unsigned char>(opacity * 255.9f);
            }
        }
    }
    return pixels;
}

/// Halves the sides by averaging, so that the thin outline gets soft edges.
static std::vector<unsigned char> Halve(const std::vector<unsigned char>& pixels, int size)
{
    std::vector<unsigned char> smaller(pixels.size() / 4);
    const size_t row = size_t{4} * size;
    for (size_t y = 0; y < size_t(size) / 2; ++y) {
        for (size_t x = 0; x < row / 2; ++x) {
            const unsigned char* from = &pixels[2 * y * row + x / 4 * 8 + x % 4];
            smaller[y * row / 2 + x] =
                static_cast<unsigned char>((from[0] + from[4] + from[row] + from[row + 4]) / 4);
        }
    }
    return smaller;
}

unsigned BrushTexture::GetTexture()
{
    if (texture != 0)
        return texture;
    std::vector<unsigned char> pixels;
    if (isRing)
        pixels = Halve(Halve(MakeBrushPixels(true, 4 * brushSize), 4 * brushSize), 2 * brushSize);
    else
        pixels = MakeBrushPixels(false, brushSize);

    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
    glGenTextures(1, &texture);
    glBindTexture(GL_TEXTURE_2D, texture);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR_MIPMAP_NEAREST);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_BASE_LEVEL, 0);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, 3);
    gluBuild2DMipmaps(GL_TEXTURE_2D, GL_RGBA, brushSize, brushSize, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
    return texture;
}

void BrushTexture::Release()
{
    if (texture != 0)
        glDeleteTextures(1, &texture);
    texture = 0;
}
