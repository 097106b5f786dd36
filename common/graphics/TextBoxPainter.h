#pragma once

#include "common/annotations/Geometry.h"
#include "common/graphics/DrawGeometry.h"
#include "common/graphics/FreeType.h"
#include "common/graphics/TextLayout.h"

#include <map>
#include <vector>

class TextDisplayEntry;
struct AnnotationDrawContext;

/// Paints text boxes. One for each GL context, which is current for every call, the destructor included.
class TextBoxPainter
{
public:
    TextBoxPainter();
    ~TextBoxPainter();
    TextBoxPainter(const TextBoxPainter&) = delete;
    TextBoxPainter& operator=(const TextBoxPainter&) = delete;

    /// The text box stands as it is shown: of a mirrored item it is a mirrored copy.
    void Draw(const TextDisplayEntry& textBox, const AnnotationDrawContext& context);

private:
    void DrawBackground(const QVBox2<float>& box, Colour colour);
    void DrawSelection(const TextDisplayEntry& textBox, const std::vector<TextLayout::Cell>& line,
                       QVPoint<float> pen);
    void DrawCaret(TextLayout::Position position, QVPoint<float> firstPen);
    void DrawBar(float left, float right, QVPoint<float> pen, float alpha);
    void AddCharacter(char32_t character, QVPoint<float> pen);
    void DrawCharacters();
    int GetCell(char32_t character);
    void SetDensity(int newDensity);
    const FreeType::Glyph& GetGlyph(char32_t character) const;

    /// Rectangles of one texture that are painted together.
    struct Quads {
        std::vector<float> vertices, coordinates;
        void Add(const QVBox2<float>& box, const QVBox2<float>& texture);
    };

    const unsigned background, closeIcon, pressedCloseIcon;
    unsigned cellTexture = 0;      ///< cells with one character each
    std::map<char32_t, int> cells; ///< where each one is
    int density = 1;               ///< pixels of those characters for one of the text box: 1 or 2

    // Of the text box that is being painted
    Quads characters;
    Colour textColour;
    QVPoint<float> pixel; ///< its size in the picture
    int filter = 0;       ///< DrawFlag_Nearest when each pixel of the text has one of the screen
};
