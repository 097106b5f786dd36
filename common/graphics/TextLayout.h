#pragma once

#include "common/annotations/Geometry.h"
#include "common/foundations/TextOrder.h"
#include "common/graphics/FreeType.h"

#include <string_view>
#include <vector>

class TextDisplayEntry;
struct ViewState;

/// The lines of a text box as they fit its box, and where each character stands. Painter, mouse and keys all
/// use it, so they agree. Pixels are those of the picture as large as it is shown without zoom, divided by
/// GetTextBoxScale. Any thread.
class TextLayout
{
public:
    static constexpr int lineHeight = 20;
    static constexpr int firstBaseLine = 36; ///< below the box's upper edge
    static constexpr int firstLine = 18;     ///< its upper edge, also below the box's
    static constexpr int margin = 4;         ///< left of the lines

    /// A text box whose text would be taller than the picture is laid out wider.
    TextLayout(const TextDisplayEntry& textBox, QVPoint<float> picture);
    TextLayout(std::u32string_view text, int width); ///< the text must live as long

    const std::vector<FreeType::TextLine>& GetLines() const { return lines; } ///< at least one
    /// The box that was laid out, as it is seen and hit: at least 48 pixels each way, as far down
    /// as its text reaches, and moved into the picture when lines would lie below it.
    QVBox2<float> GetVisibleBox(const TextDisplayEntry& textBox, QVPoint<float> picture) const;
    /// A character as it stands on its line.
    struct Cell {
        TextOrder::Character character;
        int left, right;
    };
    std::vector<Cell> GetCells(size_t line) const; ///< from left to right

    /// The place between two characters whose caret is nearest to x. Above the first line it is the text's
    /// begin, below the last one its end.
    size_t IndexAt(int x, int line) const;
    /// The same for a place in the picture. The text box stands as it is shown.
    size_t IndexAt(const TextDisplayEntry& textBox, QVPoint<float> place, QVPoint<float> picture) const;

    struct Position {
        int x = 0;
        int line = 0;
    };
    Position PositionOf(size_t index) const; ///< of the caret

    static FreeType::Font& GetFont();      ///< of all text boxes
    static FreeType::Font& GetDenseFont(); ///< twice as large, for painting alone

private:
    void BreakLines();
    std::vector<int> GetCarets(size_t line) const;
    float GetHeight() const; ///< of a box that shows all lines

    const std::u32string_view text;
    const TextOrder order;
    int width; ///< of the lines
    std::vector<FreeType::TextLine> lines;
};

/// How many pixels of the screen one pixel of a text box takes, so that its text is as large as the program's
/// other texts. A whole number: letters stay sharp.
int GetTextBoxScale(const ViewState& view);

/// As TextLayout's.
QVBox2<float> GetVisibleBox(const TextDisplayEntry& textBox, QVPoint<float> picture);

// Keys that go from line to line.
void MoveUp(TextDisplayEntry& textBox, QVPoint<float> picture, bool extend);
void MoveDown(TextDisplayEntry& textBox, QVPoint<float> picture, bool extend);
void MoveHome(TextDisplayEntry& textBox, QVPoint<float> picture, bool extend);
void MoveEnd(TextDisplayEntry& textBox, QVPoint<float> picture, bool extend);
