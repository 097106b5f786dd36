#include "common/tools/TextMovieWindowDrawHandler.h"

#include "common/annotations/TextDisplayEntry.h"
#include "common/graphics/TextLayout.h"
#include "common/operations/ISessionView.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionController.h"
#include "common/preferences/Preferences.h"
#include "common/protocol/SessionSender.h"
#include "common/session/SessionState.h"
#include "common/tools/ITextKeys.h"

#include <algorithm>

static constexpr float smallestTextBox = 49; // pixels each way
static constexpr float clickedWidth = 200;   // of one that was not drawn, on the screen: whole words fit

// -- The text box of the last press -------------------------------------------------------------------------

/// Gives it as it is shown, to be changed.
void TextMovieWindowDrawHandler::ChangeHit(SessionController& controller,
                                           const std::function<void(TextDisplayEntry&)>& change) const
{
    ChangeTextBox(controller, hit.id, [&](TextDisplayEntry& textBox) {
        GetPicture().Mirror(textBox);
        change(textBox);
        GetPicture().Mirror(textBox);
    });
}

void TextMovieWindowDrawHandler::SetBox(SessionController& controller, const QVBox2<float>& shown)
{
    ChangeHit(controller, [&](TextDisplayEntry& textBox) { textBox.box = shown; });
    const auto* const textBox = EntryAs<TextDisplayEntry>(controller.GetState()->FindDisplayEntry(hit.id));
    if (!textBox)
        return;
    controller.GetSender().SendTextUpdatePosition(controller.GetState()->roomAddress, textBox->objectId,
                                                  textBox->box);
    UpdateLinkedArrow(controller, *textBox);
}

void TextMovieWindowDrawHandler::PutCaret(SessionController& controller, const ToolPoint& point,
                                          bool extend) const
{
    ChangeHit(controller, [&](TextDisplayEntry& textBox) {
        const QVPoint<float> picture = GetPicture().size;
        textBox.MoveCaret(TextLayout(textBox, picture).IndexAt(textBox, point.shown, picture), extend);
    });
}

/// At the right and the lower edge the smallest text box still lies in the picture.
QVBox2<float> TextMovieWindowDrawHandler::MakeBox(QVPoint<float> corner, QVPoint<float> opposite) const
{
    const float width = smallestTextBox / GetPicture().size.x;
    const float height = smallestTextBox / GetPicture().size.y;
    const float left = std::min({corner.x, opposite.x, 1 - width});
    const float top = std::max({corner.y, opposite.y, height});
    return {left, top, std::max({corner.x, opposite.x, left + width}),
            std::min({corner.y, opposite.y, top - height})};
}

void TextMovieWindowDrawHandler::AddTextBox(SessionController& controller, QVPoint<float> corner)
{
    const uint32_t boxColour = Preferences::GetInstance()->LineColour;
    const uint32_t textColour = Preferences::GetInstance()->TextColour;
    auto textBox = std::make_unique<TextDisplayEntry>(controller.GetState()->ownUserId.Copy(),
                                                      MakeBox(corner, corner), boxColour, textColour, "");
    GetPicture().Mirror(*textBox);
    const IDisplayEntry& added = AddDrawing(controller, std::move(textBox));
    FinishDrawing(controller, added);
    hit = {TextBoxPart::ResizeCorner, added.objectId};
    isNew = true;
}

// -- The pointer --------------------------------------------------------------------------------------------

static QVPoint<float> MoveIntoPicture(QVPoint<float> shown)
{
    return {std::clamp(shown.x, 0.f, 1.f), std::clamp(shown.y, 0.f, 1.f)};
}

ToolCursor TextMovieWindowDrawHandler::MovieMouseMove(SessionController& controller, const ToolPoint& point)
{
    return GetTextBoxCursor(FindTextBox(controller, GetPicture(), point.shown).part);
}

ToolCursor TextMovieWindowDrawHandler::MovieMouseDown(SessionController& controller, const ToolPoint& point)
{
    hit = FindTextBox(controller, GetPicture(), point.shown);
    last = point.shown;
    isNew = false;
    if (hit.part == TextBoxPart::None) {
        if (!keys.StopTyping() && IsInPicture(last)) // a click beside a text only ends it
            AddTextBox(controller, last);
        return ToolCursor::Cross;
    }
    BringTextBoxToFront(controller, hit.id);
    ShowChange(controller);
    TextDisplayEntry shown = *EntryAs<TextDisplayEntry>(controller.GetState()->FindDisplayEntry(hit.id));
    if (!shown.editing)
        keys.StopTyping(); // which may remove a text box
    switch (hit.part) {
    case TextBoxPart::ResizeCorner:
    case TextBoxPart::TitleBar: { // of a text box that is shown higher up, to be read whole: there
        GetPicture().Mirror(shown);
        const QVBox2<float> seen = GetVisibleBox(shown, GetPicture().size);
        const QVPoint<float> corner{seen.x1, seen.y1};
        last = hit.part == TextBoxPart::ResizeCorner ? corner : QVPoint{last.x - corner.x, last.y - corner.y};
        break;
    }
    case TextBoxPart::Inside:
        keys.StartTyping(hit.id);
        PutCaret(controller, point, false);
        return ToolCursor::Text;
    case TextBoxPart::CloseIcon:
        ChangeHit(controller, [](TextDisplayEntry& pressed) { pressed.closePressed = true; });
        return ToolCursor::Hand;
    default:
        break;
    }
    return hit.part == TextBoxPart::TitleBar ? ToolCursor::ClosedHand : ToolCursor::Cross;
}

ToolCursor TextMovieWindowDrawHandler::MovieMouseDrag(SessionController& controller, const ToolPoint& point)
{
    // The press has ended a text, or was beside the picture: here comes the next one, at the edge if need be.
    if (hit.part == TextBoxPart::None && !IsClick(last, point.shown)) {
        last = MoveIntoPicture(last);
        AddTextBox(controller, last);
    }
    const auto* const textBox = EntryAs<TextDisplayEntry>(controller.GetState()->FindDisplayEntry(hit.id));
    if (!textBox) // somebody has deleted it
        return ToolCursor::Cross;
    // Outside the picture, or over the one beside it, nobody would see it or could take hold of it again.
    const QVPoint<float> place = MoveIntoPicture(point.shown);
    switch (hit.part) {
    case TextBoxPart::ResizeCorner:
        SetBox(controller, MakeBox(last, place));
        return ToolCursor::Cross;
    case TextBoxPart::TitleBar: {
        // All that is seen of it stays in the picture, also in a larger window and when it is mirrored later.
        const QVBox2<float> box = textBox->box;
        const QVBox2<float> seen = GetVisibleBox(*textBox, GetPicture().size);
        const float x = std::max(std::min(place.x - last.x, 1 - (seen.x2 - seen.x1)), 0.f);
        const float y = std::min(std::max(place.y - last.y, seen.y1 - seen.y2), 1.f);
        SetBox(controller, {x, y, x + box.x2 - box.x1, y - (box.y1 - box.y2)});
        return ToolCursor::ClosedHand;
    }
    case TextBoxPart::Inside:
        PutCaret(controller, point, true);
        return ToolCursor::Text;
    default:
        ChangeHit(controller, [&](TextDisplayEntry& pressed) {
            TextDisplayEntry seen = pressed;
            seen.box = GetVisibleBox(pressed, GetPicture().size);
            pressed.closePressed = seen.IsOnCloseIcon(point.shown, GetPicture().size);
        });
        return ToolCursor::Hand;
    }
}

ToolCursor TextMovieWindowDrawHandler::MovieMouseUp(SessionController& controller, const ToolPoint& point)
{
    if (hit.part == TextBoxPart::CloseIcon)
        MovieMouseDrag(controller, point);
    if (isNew && IsClick(last, point.shown)) {
        const float width = std::min(clickedWidth * GetPicture().zoom.scale / GetPicture().size.x, 1.f);
        const float right = std::min(GetPicture().ToShown({GetPicture().extents->right, 0}).x, 1.f);
        const float left = std::max(std::min(last.x, right - width), 0.f); // zoomed in, a part is seen
        SetBox(controller, MakeBox({left, last.y}, {left + width, last.y}));
    }
    const auto* const textBox = EntryAs<TextDisplayEntry>(controller.GetState()->FindDisplayEntry(hit.id));
    if (!textBox)
        return ToolCursor::Arrow;
    if (hit.part == TextBoxPart::CloseIcon && textBox->closePressed) { // the pointer is still there
        DeleteTextBox(controller, hit.id);
        keys.StopTyping();
        return ToolCursor::Cross;
    }
    if (hit.part == TextBoxPart::TitleBar || hit.part == TextBoxPart::ResizeCorner)
        controller.GetSender().SendTextUpdatePosition(controller.GetState()->roomAddress, textBox->objectId,
                                                      textBox->box);
    if (isNew)
        keys.StartTyping(hit.id);
    else if (!textBox->editing && controller.GetState()->drawingTool == Tool_Text)
        keys.NoteRefusedTextBox(); // the new text was begun on the handle of this one
    return GetTextBoxCursor(hit.part);
}
