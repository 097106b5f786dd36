#include "common/annotations/TextDisplayEntry.h"

#include "common/annotations/IDisplayEntryVisitor.h"
#include "common/foundations/ComposeText.h"
#include "common/foundations/Text.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace
{

constexpr float smallest = 48; // pixels each way

bool IsBlank(char32_t character)
{
    return character == U' ' || character == U'\n';
}

/// The box as it is shown, never smaller than 48 pixels.
QVBox2<float> GetShownBox(const QVBox2<float>& box, QVPoint<float> picture)
{
    return {box.x1, box.y1, std::max(box.x2, box.x1 + smallest / picture.x),
            std::min(box.y2, box.y1 - smallest / picture.y)};
}

} // namespace

TextDisplayEntry::TextDisplayEntry(std::string userName, const QVBox2<float>& box, uint32_t boxColour,
                                   uint32_t textColour, std::string_view text, std::string objectId)
    : IDisplayEntry(std::move(userName), std::move(objectId)), box(box), boxColour(boxColour),
      textColour(textColour)
{
    SetText(text);
}

std::unique_ptr<IDisplayEntry> TextDisplayEntry::Clone() const
{
    return std::make_unique<TextDisplayEntry>(*this);
}

void TextDisplayEntry::Accept(IDisplayEntryVisitor& visitor) const
{
    visitor.Visit(*this);
}

void TextDisplayEntry::Flip()
{
    box = {1 - box.x2, box.y1, 1 - box.x1, box.y2};
}

void TextDisplayEntry::Flop()
{
    box = {box.x1, 1 - box.y2, box.x2, 1 - box.y1};
}

std::string TextDisplayEntry::GetText() const
{
    return FromCharacters(characters);
}

void TextDisplayEntry::SetText(std::string_view text)
{
    const std::u32string before = std::exchange(characters, ToCharacters(text));
    if (!editing) {
        MoveCaret(characters.size(), false);
        return;
    }
    // What stands behind the first difference has moved with the end of the text.
    const auto same = std::ranges::mismatch(before, characters).in1 - before.begin();
    const std::ptrdiff_t growth = std::ssize(characters) - std::ssize(before);
    const bool isTyping = std::chrono::steady_clock::now() - lastKey < std::chrono::seconds(2);
    for (size_t* const place : {&selectionStart, &selectionEnd, &caret, &anchor}) {
        const auto old = static_cast<std::ptrdiff_t>(*place);
        *place = static_cast<size_t>(old < same + isTyping ? old : std::max(same, old + growth));
    }
}

bool TextDisplayEntry::IsInBox(QVPoint<float> point, QVPoint<float> picture) const
{
    const QVBox2<float> shown = GetShownBox(box, picture);
    return shown.x1 <= point.x && point.x <= shown.x2 && shown.y2 <= point.y && point.y <= shown.y1;
}

bool TextDisplayEntry::IsOnTitleBar(QVPoint<float> point, QVPoint<float> picture) const
{
    return IsInBox(point, picture) && point.y >= box.y1 - 20 / picture.y;
}

bool TextDisplayEntry::IsOnResizeCorner(QVPoint<float> point, QVPoint<float> picture) const
{
    const QVBox2<float> shown = GetShownBox(box, picture);
    return box.x2 - 12 / picture.x <= point.x && point.x <= shown.x2 && shown.y2 <= point.y &&
           point.y <= box.y2 + 12 / picture.y;
}

bool TextDisplayEntry::IsOnCloseIcon(QVPoint<float> point, QVPoint<float> picture) const
{
    const float x = (point.x - box.x1) * picture.x - 12;
    const float y = (box.y1 - point.y) * picture.y - 12;
    return x * x + y * y < 12;
}

QVPoint<float> TextDisplayEntry::GetArrowPoint() const
{
    return {box.x1 + (box.x2 - box.x1) * 0.5f, box.y2 + (box.y1 - box.y2) * 0.75f};
}

void TextDisplayEntry::MoveCaret(size_t position, bool extend)
{
    if (extend && selectionStart == selectionEnd)
        anchor = caret;
    caret = std::min(position, characters.size());
    if (!extend)
        anchor = caret;
    selectionStart = std::min(anchor, caret);
    selectionEnd = std::max(anchor, caret);
}

void TextDisplayEntry::MoveLeft(bool extend, bool word)
{
    size_t position = caret > 0 ? caret - 1 : 0;
    if (word) {
        while (position > 0 && position < characters.size() && IsBlank(characters[position]))
            --position;
        while (position > 0 && !IsBlank(characters[position - 1]))
            --position;
    }
    MoveCaret(position, extend);
}

void TextDisplayEntry::MoveRight(bool extend, bool word)
{
    size_t position = std::min(caret + 1, characters.size());
    if (word) {
        while (position < characters.size() && IsBlank(characters[position]))
            ++position;
        while (position < characters.size() && !IsBlank(characters[position]))
            ++position;
    }
    MoveCaret(position, extend);
}

void TextDisplayEntry::SelectAll()
{
    MoveCaret(0, false);
    MoveCaret(characters.size(), true);
}

void TextDisplayEntry::TypeCharacter(char32_t code)
{
    const bool isBackspace = code == 8, isDelete = code == 127;
    if (code == 13)
        code = U'\n';
    if (isBackspace || isDelete) {
        if (selectionStart == selectionEnd)
            isBackspace ? MoveLeft(true, false) : MoveRight(true, false);
        ReplaceSelection({});
    } else {
        const bool isCharacter = code >= 32 || code == U'\n';
        ReplaceSelection(isCharacter ? std::u32string{code} : std::u32string());
    }
}

void TextDisplayEntry::InsertText(std::string_view text)
{
    ReplaceSelection(ToCharacters(ComposeText(text))); // letters are painted one by one
}

std::string TextDisplayEntry::GetSelectedText() const
{
    return FromCharacters(
        std::u32string_view(characters).substr(selectionStart, selectionEnd - selectionStart));
}

void TextDisplayEntry::ReplaceSelection(const std::u32string& text)
{
    lastKey = std::chrono::steady_clock::now();
    const size_t start = selectionStart;
    characters.replace(start, selectionEnd - start, text);
    MoveCaret(start + text.size(), false);
}
