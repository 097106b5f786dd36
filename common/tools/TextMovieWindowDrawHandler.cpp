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

static constexpr float smallestNote = 49; // pixels each way

// -- The note of the last press -----------------------------------------------------------------------------

/// Gives it as it is shown, to be changed.
void TextMovieWindowDrawHandler::ChangeNote(SessionController& controller,
                                            const std::function<void(TextDisplayEntry&)>& change) const
{
    ChangeTextNote(controller, hit.id, [&](TextDisplayEntry& note) {
        GetPicture().Mirror(note);
        change(note);
        GetPicture().Mirror(note);
    });
}

void TextMovieWindowDrawHandler::SetBox(SessionController& controller, const QVBox2<float>& shown)
{
    ChangeNote(controller, [&](TextDisplayEntry& note) { note.box = shown; });
    const auto* const note = EntryAs<TextDisplayEntry>(controller.GetState()->FindDisplayEntry(hit.id));
    if (!note)
        return;
    controller.GetSender().SendTextUpdatePosition(controller.GetState()->roomAddress, note->objectId,
                                                  note->box);
    UpdateLinkedArrow(controller, *note);
}

void TextMovieWindowDrawHandler::PutCaret(SessionController& controller, const ToolPoint& point,
                                          bool extend) const
{
    ChangeNote(controller, [&](TextDisplayEntry& note) {
        const QVPoint<float> picture = GetPicture().size;
        note.MoveCaret(TextLayout(note, picture).IndexAt(note, point.shown, picture), extend);
    });
}

QVBox2<float> TextMovieWindowDrawHandler::MakeBox(QVPoint<float> corner, QVPoint<float> opposite) const
{
    const float left = std::min(corner.x, opposite.x);
    const float top = std::max(corner.y, opposite.y);
    return {left, top, std::max({corner.x, opposite.x, left + smallestNote / GetPicture().size.x}),
            std::min({corner.y, opposite.y, top - smallestNote / GetPicture().size.y})};
}

void TextMovieWindowDrawHandler::AddNote(SessionController& controller, const ToolPoint& point)
{
    const uint32_t boxColour = Preferences::GetInstance()->LineColour;
    const uint32_t textColour = Preferences::GetInstance()->TextColour;
    auto note =
        std::make_unique<TextDisplayEntry>(controller.GetState()->ownUserId.Copy(),
                                           MakeBox(point.shown, point.shown), boxColour, textColour, "");
    GetPicture().Mirror(*note);
    const IDisplayEntry& added = AddDrawing(controller, std::move(note));
    FinishDrawing(controller, added);
    hit = {NotePart::ResizeCorner, added.objectId};
}

// -- The pointer --------------------------------------------------------------------------------------------

ToolCursor TextMovieWindowDrawHandler::MovieMouseMove(SessionController& controller, const ToolPoint& point)
{
    return GetNoteCursor(FindNote(controller, GetPicture(), point.shown).part);
}

ToolCursor TextMovieWindowDrawHandler::MovieMouseDown(SessionController& controller, const ToolPoint& point)
{
    hit = FindNote(controller, GetPicture(), point.shown);
    last = point.shown;
    isNew = hit.part == NotePart::None;
    if (isNew) {
        if (keys.StopTyping())
            isNew = false;
        else
            AddNote(controller, point);
        return ToolCursor::Cross;
    }
    BringNoteToFront(controller, hit.id);
    ShowChange(controller);
    const auto* const note = EntryAs<TextDisplayEntry>(controller.GetState()->FindDisplayEntry(hit.id));
    if (!note->editing)
        keys.StopTyping();
    switch (hit.part) {
    case NotePart::ResizeCorner: {
        TextDisplayEntry shown = *note;
        GetPicture().Mirror(shown);
        const QVBox2<float> seen = GetVisibleBox(shown, GetPicture().size);
        last = {seen.x1, seen.y1};
        break;
    }
    case NotePart::Inside:
        keys.StartTyping(hit.id);
        PutCaret(controller, point, false);
        return ToolCursor::Text;
    case NotePart::CloseIcon:
        ChangeNote(controller, [](TextDisplayEntry& pressed) { pressed.closePressed = true; });
        return ToolCursor::Hand;
    default:
        break;
    }
    return hit.part == NotePart::TitleBar ? ToolCursor::ClosedHand : ToolCursor::Cross;
}

/// The title of a note may have been dragged out of the picture, and is the only way to bring it back.
bool TextMovieWindowDrawHandler::MovieMouseDownOutside(SessionController& controller, const ToolPoint& point)
{
    const bool isOnNote = FindNote(controller, GetPicture(), point.shown).part != NotePart::None;
    if (!isOnNote)
        keys.StopTyping();
    return isOnNote;
}

ToolCursor TextMovieWindowDrawHandler::MovieMouseDrag(SessionController& controller, const ToolPoint& point)
{
    const auto* const note = EntryAs<TextDisplayEntry>(controller.GetState()->FindDisplayEntry(hit.id));
    if (!note) // somebody has deleted it
        return ToolCursor::Cross;
    switch (hit.part) {
    case NotePart::ResizeCorner:
        SetBox(controller, MakeBox(last, point.shown));
        return ToolCursor::Cross;
    case NotePart::TitleBar: {
        TextDisplayEntry shown = *note;
        GetPicture().Mirror(shown);
        // A note that is shown higher up, to be read whole, moves on from where it is seen.
        const QVBox2<float> seen = GetVisibleBox(shown, GetPicture().size);
        const float x = point.shown.x - last.x + (seen.x1 - shown.box.x1);
        const float y = point.shown.y - last.y + (seen.y1 - shown.box.y1);
        last = point.shown;
        SetBox(controller, {shown.box.x1 + x, shown.box.y1 + y, shown.box.x2 + x, shown.box.y2 + y});
        return ToolCursor::ClosedHand;
    }
    case NotePart::Inside:
        PutCaret(controller, point, true);
        return ToolCursor::Text;
    default:
        ChangeNote(controller, [&](TextDisplayEntry& pressed) {
            pressed.closePressed = pressed.IsOnCloseIcon(point.shown, GetPicture().size);
        });
        return ToolCursor::Hand;
    }
}

ToolCursor TextMovieWindowDrawHandler::MovieMouseUp(SessionController& controller, const ToolPoint& point)
{
    if (hit.part == NotePart::CloseIcon)
        MovieMouseDrag(controller, point);
    const auto* const note = EntryAs<TextDisplayEntry>(controller.GetState()->FindDisplayEntry(hit.id));
    if (!note)
        return ToolCursor::Arrow;
    if (hit.part == NotePart::CloseIcon) {
        if (note->closePressed) // the pointer is still there
            DeleteNote(controller, hit.id);
        return ToolCursor::Cross;
    }
    if (hit.part != NotePart::Inside)
        controller.GetSender().SendTextUpdatePosition(controller.GetState()->roomAddress, note->objectId,
                                                      note->box);
    if (isNew)
        keys.StartTyping(hit.id);
    return GetNoteCursor(hit.part);
}
