#include "common/graphics/TextLayout.h"

#include "Resources/EmbeddedFiles.h"
#include "common/annotations/TextDisplayEntry.h"
#include "common/session/ViewState.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>

static constexpr float smallestTextBox = 48; // pixels each way

static std::shared_ptr<FreeType::Font> OpenFont(int points)
{
    auto font = FreeType::Library::Create()->OpenMemoryFace(FindData("Resources/Arial.ttf"));
    font->SetCharSize(points);
    return font;
}

FreeType::Font& TextLayout::GetFont()
{
    static const std::shared_ptr<FreeType::Font> font = OpenFont(12);
    return *font;
}

FreeType::Font& TextLayout::GetDenseFont()
{
    static const std::shared_ptr<FreeType::Font> font = OpenFont(24);
    return *font;
}

int GetTextBoxScale(const ViewState& view)
{
    return std::max(static_cast<int>(view.displayScaleY + 0.25f), 1);
}

QVBox2<float> GetVisibleBox(const TextDisplayEntry& textBox, QVPoint<float> picture)
{
    return TextLayout(textBox, picture).GetVisibleBox(textBox, picture);
}

/// A box of any size may come from somewhere else.
static int GetWrapWidth(const TextDisplayEntry& textBox, QVPoint<float> picture)
{
    const float width = (textBox.box.x2 - textBox.box.x1) * picture.x;
    // The box is rounded on its way to the others. One that was drawn with the mouse is whole pixels wide, or
    // halves, thirds or quarters in a zoomed picture: so none of them is where the next pixel begins.
    constexpr float rounding = 0.1f;
    return static_cast<int>(std::clamp(std::isfinite(width) ? width : 0, smallestTextBox, 1e6f) + rounding) -
           2 * TextLayout::margin;
}

TextLayout::TextLayout(const TextDisplayEntry& textBox, QVPoint<float> picture)
    : TextLayout(textBox.GetCharacters(), GetWrapWidth(textBox, picture))
{
    const int widest = static_cast<int>(picture.x) - 2 * margin;
    while (GetHeight() > picture.y && lines.size() > 1 && width < widest) {
        width = std::min(width * 3 / 2, widest);
        BreakLines();
    }
}

TextLayout::TextLayout(std::u32string_view text, int width) : text(text), order(text), width(width)
{
    BreakLines();
}

void TextLayout::BreakLines()
{
    lines.clear();
    do {
        lines.push_back(GetFont().BreakLine(text, lines.empty() ? 0 : lines.back().next, width));
    } while (!lines.back().atEnd);
}

float TextLayout::GetHeight() const
{
    return smallestTextBox + static_cast<float>(lines.size() - 1) * lineHeight;
}

QVBox2<float> TextLayout::GetVisibleBox(const TextDisplayEntry& textBox, QVPoint<float> picture) const
{
    const QVBox2<float>& box = textBox.box;
    const float right = std::max(box.x2, box.x1 + static_cast<float>(width + 2 * margin) / picture.x);
    const float textEnd = box.y1 - GetHeight() / picture.y;
    // A text box that somebody has put wholly outside stays there, and none is pushed over the opposite edge.
    const float up = box.y1 > 0 ? std::max(0.0f, std::min(-textEnd, 1 - box.y1)) : 0;
    const float back = box.x1 < 1 ? std::max(0.0f, std::min(right - 1, box.x1)) : 0;
    return {box.x1 - back, box.y1 + up, right - back, std::min(box.y2, textEnd) + up};
}

std::vector<TextLayout::Cell> TextLayout::GetCells(size_t line) const
{
    std::vector<Cell> cells;
    int x = 0;
    for (const TextOrder::Character& character : order.GetLine(lines[line].begin, lines[line].end)) {
        const int left = std::exchange(x, x + GetFont().GetAdvance(character.character));
        cells.push_back({character, left, x});
    }
    return cells;
}

/// Where the caret stands before each character of the line, and behind the last one. Where Hebrew and Latin
/// meet, two places in the text have one place on the line, and the other way round. The caret then stands
/// beside the character that runs as the line does, so that each place in the text has one of its own.
std::vector<int> TextLayout::GetCarets(size_t line) const
{
    const size_t begin = lines[line].begin;
    const std::vector<Cell> cells = GetCells(line);
    std::vector<const Cell*> inText(cells.size());
    for (const Cell& cell : cells)
        inText[cell.character.index - begin] = &cell;

    const int lineWidth = cells.empty() ? 0 : cells.back().right;
    std::vector<int> carets(cells.size() + 1, order.RunsLeft(begin) ? 0 : lineWidth);
    carets.front() = lineWidth - carets.back();
    for (size_t place = 1; place < cells.size(); ++place) {
        const Cell& before = *inText[place - 1];
        const Cell& behind = *inText[place];
        const bool isBehindCell = before.character.level <= behind.character.level;
        const Cell& cell = isBehindCell ? before : behind;
        const bool runsLeft = cell.character.level % 2;
        carets[place] = isBehindCell == runsLeft ? cell.left : cell.right;
    }
    return carets;
}

size_t TextLayout::IndexAt(int x, int line) const
{
    if (line < 0)
        return 0;
    if (line >= static_cast<int>(lines.size()))
        return text.size();
    const std::vector<int> carets = GetCarets(line);
    size_t nearest = 0;
    for (size_t place = 1; place < carets.size(); ++place)
        if (std::abs(x - carets[place]) <= std::abs(x - carets[nearest]))
            nearest = place;
    return lines[line].begin + nearest;
}

size_t TextLayout::IndexAt(const TextDisplayEntry& textBox, QVPoint<float> place,
                           QVPoint<float> picture) const
{
    const QVBox2<float> box = GetVisibleBox(textBox, picture);
    const float x = (place.x - box.x1) * picture.x - margin;
    const float y = (box.y1 - place.y) * picture.y - firstLine;
    const auto toInt = [](float value) { return static_cast<int>(std::clamp(value, -1e6f, 1e6f)); };
    return IndexAt(toInt(x), toInt(std::floor(y / lineHeight)));
}

TextLayout::Position TextLayout::PositionOf(size_t index) const
{
    const auto line = std::find_if(lines.begin(), lines.end() - 1, [&](const FreeType::TextLine& candidate) {
        return index < candidate.next;
    });
    const auto number = static_cast<int>(line - lines.begin());
    return {GetCarets(number)[std::min(index, line->end) - line->begin], number};
}

// -- Keys ---------------------------------------------------------------------------------------------------

static void MoveToLine(TextDisplayEntry& textBox, QVPoint<float> picture, int lines, bool extend)
{
    const TextLayout layout(textBox, picture);
    const TextLayout::Position position = layout.PositionOf(textBox.caret);
    textBox.MoveCaret(layout.IndexAt(position.x, position.line + lines), extend);
}

void MoveUp(TextDisplayEntry& textBox, QVPoint<float> picture, bool extend)
{
    MoveToLine(textBox, picture, -1, extend);
}

void MoveDown(TextDisplayEntry& textBox, QVPoint<float> picture, bool extend)
{
    MoveToLine(textBox, picture, 1, extend);
}

void MoveHome(TextDisplayEntry& textBox, QVPoint<float> picture, bool extend)
{
    const TextLayout layout(textBox, picture);
    textBox.MoveCaret(layout.GetLines()[layout.PositionOf(textBox.caret).line].begin, extend);
}

void MoveEnd(TextDisplayEntry& textBox, QVPoint<float> picture, bool extend)
{
    const TextLayout layout(textBox, picture);
    textBox.MoveCaret(layout.GetLines()[layout.PositionOf(textBox.caret).line].end, extend);
}
