#include "common/graphics/TextBoxPainter.h"

#include "common/annotations/TextDisplayEntry.h"
#include "common/graphics/AnnotationDrawContext.h"
#include "common/graphics/GlFunctions.h"
#include "common/graphics/ResourceTexture.h"
#include "common/graphics/TextLayout.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <utility>

static constexpr int cellSize = 64; // of a character; the dense font stays below it
static constexpr int cellsInRow = 16;
static constexpr int textureSize = cellSize * cellsInRow;

static Colour ToColour(uint32_t colour)
{
    const auto channel = [&](int shift) { return static_cast<float>(colour >> shift & 255) / 255; };
    return {channel(0), channel(8), channel(16), channel(24)};
}

TextBoxPainter::TextBoxPainter()
    : background(LoadResourceTexture("../Images/TextBackground.png")),
      closeIcon(LoadResourceTexture("../Images/2x/CloseWindowIcon.png")),
      pressedCloseIcon(LoadResourceTexture("../Images/2x/CloseWindowIconPressed.png"))
{
    glGenTextures(1, &cellTexture);
    glBindTexture(GL_TEXTURE_2D, cellTexture);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_ALPHA8, textureSize, textureSize, 0, GL_ALPHA, GL_UNSIGNED_BYTE,
                 nullptr);
}

TextBoxPainter::~TextBoxPainter()
{
    const unsigned textures[] = {background, closeIcon, pressedCloseIcon, cellTexture};
    glDeleteTextures(4, textures);
}

/// Corners are the left upper and the right lower one.
void TextBoxPainter::Quads::Add(const QVBox2<float>& box, const QVBox2<float>& texture)
{
    vertices.insert(vertices.end(), {box.x1, box.y1, box.x1, box.y2, box.x2, box.y2, box.x2, box.y1});
    coordinates.insert(coordinates.end(), {texture.x1, texture.y1, texture.x1, texture.y2, texture.x2,
                                           texture.y2, texture.x2, texture.y1});
}

// -- On the screen's pixels ---------------------------------------------------------------------------------

namespace
{

/// Letters are sharp only when their pixels are those of the screen.
struct PixelGrid {
    std::array<float, 16> projection;
    std::array<int, 4> viewport;

    PixelGrid()
    {
        glGetFloatv(GL_PROJECTION_MATRIX, projection.data());
        glGetIntegerv(GL_VIEWPORT, viewport.data());
    }
    /// How many pixels of the screen one of the text covers.
    float GetMagnification(QVPoint<float> pixel) const
    {
        return projection[0] / 2 * static_cast<float>(viewport[2]) * pixel.x;
    }
    static float Snap(float place, float scale, float offset, int size)
    {
        const float pixels = (scale * place + offset + 1) / 2 * static_cast<float>(size);
        return (std::round(pixels) * 2 / static_cast<float>(size) - 1 - offset) / scale;
    }
    QVPoint<float> Snap(QVPoint<float> place) const
    {
        return {Snap(place.x, projection[0], projection[12], viewport[2]),
                Snap(place.y, projection[5], projection[13], viewport[3])};
    }
};

} // namespace

// -- The text box -------------------------------------------------------------------------------------------

void TextBoxPainter::Draw(const TextDisplayEntry& textBox, const AnnotationDrawContext& context)
{
    const Extents& view = context.view;
    const float scale = context.textBoxScale;
    pixel = {scale * (view.right - view.left) / static_cast<float>(context.viewportSize.width),
             scale * (view.top - view.bottom) / static_cast<float>(context.viewportSize.height)};
    SetDensity(scale > 1 ? 2 : 1);
    const QVPoint<float> picture{1 / pixel.x, 1 / pixel.y};
    const PixelGrid grid;
    filter =
        std::abs(grid.GetMagnification(pixel) - static_cast<float>(density)) < 0.01f ? DrawFlag_Nearest : 0;
    textColour = ToColour(textBox.textColour | 0xFF000000);

    const TextLayout layout(textBox, picture);
    QVBox2<float> box = layout.GetVisibleBox(textBox, picture);
    const QVPoint<float> corner = grid.Snap({box.x1, box.y1});
    box = {corner.x, corner.y, box.x2 + corner.x - box.x1, box.y2 + corner.y - box.y1};
    DrawBackground(box, ToColour(textBox.boxColour));
    if (context.onScreen) {
        Quads icon;
        icon.Add({box.x1 + 4 * pixel.x, box.y1 - 4 * pixel.y, box.x1 + 20 * pixel.x, box.y1 - 20 * pixel.y},
                 {0, 0, 1, 1});
        DrawTexturedQuads(icon.vertices, icon.coordinates,
                          textBox.closePressed ? pressedCloseIcon : closeIcon, {}, DrawFlag_Blend);
    }

    const QVPoint<float> firstPen{box.x1 + TextLayout::margin * pixel.x,
                                  box.y1 - TextLayout::firstBaseLine * pixel.y};
    QVPoint<float> pen = firstPen;
    const bool isTyped = textBox.editing && context.onScreen;
    for (size_t line = 0; line < layout.GetLines().size(); ++line) {
        if (pen.y + TextLayout::lineHeight * pixel.y < view.bottom)
            break; // the rest lies below the view
        const std::vector<TextLayout::Cell> cells = layout.GetCells(line);
        if (isTyped)
            DrawSelection(textBox, cells, pen);
        for (const TextLayout::Cell& cell : cells)
            AddCharacter(cell.character.character, {pen.x + static_cast<float>(cell.left) * pixel.x, pen.y});
        pen.y -= TextLayout::lineHeight * pixel.y;
    }
    if (isTyped && textBox.selectionStart == textBox.selectionEnd)
        DrawCaret(layout.PositionOf(textBox.caret), firstPen);
    DrawCharacters();
}

/// Its corners keep their size, whatever the size of the box.
void TextBoxPainter::DrawBackground(const QVBox2<float>& box, Colour colour)
{
    constexpr float corner = 24;
    constexpr float inTexture = 0.1875f;
    const float x[] = {box.x1, box.x1 + corner * pixel.x, box.x2 - corner * pixel.x, box.x2};
    const float y[] = {box.y1, box.y1 - corner * pixel.y, box.y2 + corner * pixel.y, box.y2};
    const float texture[] = {0, inTexture, 1 - inTexture, 1};
    Quads parts;
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column)
            parts.Add({x[column], y[row], x[column + 1], y[row + 1]},
                      {texture[column], texture[row], texture[column + 1], texture[row + 1]});
    DrawTexturedQuads(parts.vertices, parts.coordinates, background, colour, DrawFlag_Blend);
}

/// What is selected may stand in several places of a line.
void TextBoxPainter::DrawSelection(const TextDisplayEntry& textBox, const std::vector<TextLayout::Cell>& line,
                                   QVPoint<float> pen)
{
    const auto isSelected = [&textBox](const TextLayout::Cell& cell) {
        return cell.character.index >= textBox.selectionStart && cell.character.index < textBox.selectionEnd;
    };
    for (auto first = line.begin(); (first = std::find_if(first, line.end(), isSelected)) != line.end();) {
        const auto end = std::find_if_not(first, line.end(), isSelected);
        DrawBar(static_cast<float>(first->left), static_cast<float>(std::prev(end)->right), pen, 0.25f);
        first = end;
    }
}

void TextBoxPainter::DrawCaret(TextLayout::Position position, QVPoint<float> firstPen)
{
    const auto x = static_cast<float>(position.x);
    const float down = static_cast<float>(position.line * TextLayout::lineHeight) * pixel.y;
    DrawBar(x, x + 1, {firstPen.x, firstPen.y - down}, 1);
}

void TextBoxPainter::DrawBar(float left, float right, QVPoint<float> pen, float alpha)
{
    left = pen.x + left * pixel.x;
    right = pen.x + right * pixel.x;
    const float top = pen.y + 12 * pixel.y;
    const float bottom = pen.y - 4 * pixel.y;
    Colour colour = textColour;
    colour.alpha = alpha;
    const std::array<float, 8> quad = {left, bottom, left, top, right, top, right, bottom};
    DrawQuads(quad, colour, DrawFlag_Blend);
}

// -- Characters ---------------------------------------------------------------------------------------------

void TextBoxPainter::SetDensity(int newDensity)
{
    if (std::exchange(density, newDensity) != newDensity)
        cells.clear();
}

const FreeType::Glyph& TextBoxPainter::GetGlyph(char32_t character) const
{
    return (density == 1 ? TextLayout::GetFont() : TextLayout::GetDenseFont()).GetGlyph(character);
}

void TextBoxPainter::AddCharacter(char32_t character, QVPoint<float> pen)
{
    const FreeType::Glyph& glyph = GetGlyph(character);
    if (glyph.coverage.empty())
        return;
    const QVPoint<float> dot{pixel.x / static_cast<float>(density), pixel.y / static_cast<float>(density)};
    const int cell = GetCell(character);
    const auto width = static_cast<float>(std::min(glyph.width, cellSize));
    const auto rows = static_cast<float>(std::min(glyph.rows, cellSize));
    const float x = pen.x + static_cast<float>(glyph.left) * dot.x;
    const float y = pen.y + static_cast<float>(glyph.top) * dot.y;
    const auto column = static_cast<float>(cell % cellsInRow * cellSize);
    const auto row = static_cast<float>(cell / cellsInRow * cellSize);
    characters.Add({x, y, x + width * dot.x, y - rows * dot.y},
                   {column / textureSize, row / textureSize, (column + width) / textureSize,
                    (row + rows) / textureSize});
}

/// Puts the character into the texture the first time. When that is full, it begins anew.
int TextBoxPainter::GetCell(char32_t character)
{
    if (const auto found = cells.find(character); found != cells.end())
        return found->second;
    if (cells.size() == cellsInRow * cellsInRow) {
        DrawCharacters();
        cells.clear();
    }
    const int cell = static_cast<int>(cells.size());
    cells[character] = cell;
    const FreeType::Glyph& glyph = GetGlyph(character);
    std::array<unsigned char, size_t{cellSize} * cellSize> pixels{}; // clear around it, for the filter
    for (int row = 0; row < std::min(glyph.rows, cellSize); ++row)
        std::copy_n(&glyph.coverage[size_t(row) * glyph.width], std::min(glyph.width, cellSize),
                    &pixels[size_t(row) * cellSize]);
    glBindTexture(GL_TEXTURE_2D, cellTexture);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
    glTexSubImage2D(GL_TEXTURE_2D, 0, cell % cellsInRow * cellSize, cell / cellsInRow * cellSize, cellSize,
                    cellSize, GL_ALPHA, GL_UNSIGNED_BYTE, pixels.data());
    return cell;
}

void TextBoxPainter::DrawCharacters()
{
    DrawTexturedQuads(characters.vertices, characters.coordinates, cellTexture, textColour,
                      DrawFlag_Blend | filter);
    characters = {};
}
