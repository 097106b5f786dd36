#include "widgets/movie/OverlayText.h"

#include "common/foundations/ComposeText.h"
#include "common/foundations/Text.h"
#include "common/graphics/DrawGeometry.h"
#include "common/graphics/FreeType.h"
#include "common/graphics/GlFunctions.h"
#include "common/graphics/GlSupport.h"
#include "common/graphics/PictureGeometry.h"

#include <algorithm>
#include <array>
#include <vector>

// The room around the base line's start, in points.
static constexpr int above = 16, below = 8, margin = 2;

OverlayText::~OverlayText()
{
    if (texture)
        glDeleteTextures(1, &texture);
}

/// Rows count from the top.
static void PutGlyph(const FreeType::Glyph& glyph, int x, int y, std::vector<unsigned char>& pixels,
                     PixelSize size)
{
    for (int row = std::max(-y, 0); row < std::min(glyph.rows, size.height - y); ++row) {
        for (int column = std::max(-x, 0); column < std::min(glyph.width, size.width - x); ++column) {
            unsigned char& pixel = pixels[size_t(y + row) * size.width + x + column];
            pixel = std::max(pixel, glyph.coverage[size_t(row) * glyph.width + column]);
        }
    }
}

void OverlayText::Set(const std::string& newText, FreeType::Font& font, int newScale)
{
    if (texture && newText == text && newScale == scale)
        return;
    text = newText;
    scale = newScale;
    const std::u32string characters = ToCharacters(ComposeText(text)); // glyphs stand side by side
    const FreeType::TextLine line = font.BreakLine(characters, 0, 600 * scale);
    width = line.width;
    textureWidth = NextPowerOfTwo(width + 2 * margin * scale);

    const PixelSize size{textureWidth, NextPowerOfTwo((above + below) * scale)};
    std::vector<unsigned char> pixels(size_t(size.width) * size.height);
    int pen = margin * scale;
    for (size_t index = line.begin; index < line.end; ++index) {
        const FreeType::Glyph& glyph = font.GetGlyph(characters[index]);
        PutGlyph(glyph, pen + glyph.left, above * scale - glyph.top, pixels, size);
        pen += glyph.advance;
    }
    if (!texture)
        glGenTextures(1, &texture);
    glBindTexture(GL_TEXTURE_2D, texture);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_ALPHA, size.width, size.height, 0, GL_ALPHA, GL_UNSIGNED_BYTE,
                 pixels.data());
}

void OverlayText::Draw(QVPoint<float> start) const
{
    const float left = start.x - margin;
    const float right = left + float(textureWidth) / float(scale);
    const float top = start.y + above;
    const float bottom = top - float(NextPowerOfTwo((above + below) * scale)) / float(scale);
    const std::array<float, 8> corners = {left, bottom, left, top, right, top, right, bottom};
    constexpr std::array<float, 8> coordinates = {0, 1, 0, 0, 1, 0, 1, 1};
    DrawTexturedQuads(corners, coordinates, texture, {}, DrawFlag_Blend | DrawFlag_Nearest);
}
