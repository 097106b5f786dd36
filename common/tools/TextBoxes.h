// Text boxes under the pointer.
#pragma once

#include "common/tools/IMovieWindowDrawHandler.h"
#include "common/tools/PointedPicture.h"

#include <functional>
#include <string>

class TextDisplayEntry;

enum class TextBoxPart { None, TitleBar, ResizeCorner, Inside, CloseIcon };

struct TextBoxHit {
    TextBoxPart part = TextBoxPart::None;
    std::string id;
};
/// What is seen at that shown place: the text box in front.
TextBoxHit FindTextBox(SessionController& controller, const PointedPicture& picture, QVPoint<float> shown);
TextBoxHit FindTextBoxUnderPointer(SessionController& controller, QVPoint<float> view);
ToolCursor GetTextBoxCursor(TextBoxPart part);

/// Changes the text box; the others hear of it when it has another text then. False when it is not there any
/// more.
bool EditTextBox(SessionController& controller, const std::string& id,
                 const std::function<void(TextDisplayEntry&)>& change);
/// To the front of its frame, for everybody.
void BringTextBoxToFront(SessionController& controller, const std::string& id);
/// With the arrow that belongs to it.
void DeleteTextBox(SessionController& controller, const std::string& id);
/// Puts the end of its arrow, if it has one, onto the text box, which has moved.
void UpdateLinkedArrow(SessionController& controller, const TextDisplayEntry& textBox);
