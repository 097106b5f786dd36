#pragma once

#include "common/annotations/IDisplayEntry.h"

#include <chrono>
#include <string_view>

/// A text box from (x1, y1) at the top left to (x2, y2) at the bottom right, so y1 > y2. Positions
/// in the text count characters. Lines and wrapping are TextLayout's, in common/graphics.
///
/// In a mirrored item the box is mirrored and the text is not: ask a copy, mirrored with Flip and Flop, where
/// the pointer is.
class TextDisplayEntry final : public IDisplayEntry
{
public:
    TextDisplayEntry(std::string userName, const QVBox2<float>& box, uint32_t boxColour, uint32_t textColour,
                     std::string_view text, std::string objectId = "");

    std::unique_ptr<IDisplayEntry> Clone() const override;
    void Accept(IDisplayEntryVisitor& visitor) const override;
    void Flip() override;
    void Flop() override;

    QVBox2<float> box;
    uint32_t boxColour;
    uint32_t textColour; ///< its alpha is not used

    // -- The text

    std::string GetText() const;
    /// The caret goes to the end. While this client edits it, it stays where it is in the text: behind
    /// what has been put in right there, but before it when a key was typed just now. So two people who type
    /// at one place write two sentences, and not every other letter of one.
    void SetText(std::string_view text);
    const std::u32string& GetCharacters() const { return characters; }

    // -- Places in the box. `picture` is the size of the shown item in pixels; a text box never looks smaller
    // than 48 pixels each way.

    bool IsInBox(QVPoint<float> point, QVPoint<float> picture) const;
    bool IsOnTitleBar(QVPoint<float> point, QVPoint<float> picture) const;
    bool IsOnResizeCorner(QVPoint<float> point, QVPoint<float> picture) const;
    bool IsOnCloseIcon(QVPoint<float> point, QVPoint<float> picture) const;
    QVPoint<float> GetArrowPoint() const; ///< where an attached arrow ends

    // -- Editing, by this client

    bool editing = false;
    bool closePressed = false; ///< the close icon is held down
    size_t selectionStart = 0, selectionEnd = 0;
    size_t caret = 0;
    size_t anchor = 0; ///< the fixed end while a selection is extended

    /// Puts the caret there; with `extend` the selection goes from the anchor to it, else there is none.
    void MoveCaret(size_t position, bool extend);
    void MoveLeft(bool extend, bool word);
    void MoveRight(bool extend, bool word);
    void SelectAll();
    /// A key replaces the selection: 13 by a new line, 8, 127 and other control codes by nothing. Without a
    /// selection 8 and 127 delete the character before and behind the caret.
    void TypeCharacter(char32_t code);
    void InsertText(std::string_view text); ///< replaces the selection
    std::string GetSelectedText() const;

private:
    void ReplaceSelection(const std::u32string& text);

    std::chrono::steady_clock::time_point lastKey;
    std::u32string characters;
};
