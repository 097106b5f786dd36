#include "common/tools/Notes.h"

#include "common/annotations/ArrowDisplayEntry.h"
#include "common/annotations/TextDisplayEntry.h"
#include "common/graphics/TextLayout.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionController.h"
#include "common/protocol/SessionSender.h"
#include "common/session/SessionState.h"
#include "common/tools/MovieDrawHandler.h"

static NotePart FindPart(const TextDisplayEntry& note, QVPoint<float> point, QVPoint<float> picture)
{
    if (!note.IsInBox(point, picture))
        return NotePart::None;
    if (note.IsOnCloseIcon(point, picture))
        return NotePart::CloseIcon;
    if (note.IsOnTitleBar(point, picture))
        return NotePart::TitleBar;
    return note.IsOnResizeCorner(point, picture) ? NotePart::ResizeCorner : NotePart::Inside;
}

NoteHit FindNote(SessionController& controller, const PointedPicture& picture, QVPoint<float> shown)
{
    SessionState& state = *controller.GetState();
    const DrawingCamera camera = state.GetCamera();
    const LockedStore store = state.GetDisplayStore();
    const auto entries = store->GetFrameEntries(picture.place.movieIndex, picture.place.frame);
    for (auto entry = entries.rbegin(); entry != entries.rend(); ++entry) {
        const auto* const stored = EntryAs<TextDisplayEntry>(*entry);
        if (!stored || stored->IsHiddenByCamera(camera))
            continue;
        TextDisplayEntry note = *stored;
        picture.Mirror(note);
        note.box = GetVisibleBox(note, picture.size);
        if (const NotePart part = FindPart(note, shown, picture.size); part != NotePart::None)
            return {part, note.objectId};
    }
    return {};
}

NoteHit FindNoteUnderPointer(SessionController& controller, QVPoint<float> view)
{
    const PointedPicture picture = GetPointedPicture(controller);
    return picture ? FindNote(controller, picture, picture.ToShown(view)) : NoteHit();
}

ToolCursor GetNoteCursor(NotePart part)
{
    switch (part) {
    case NotePart::TitleBar:
        return ToolCursor::OpenHand;
    case NotePart::Inside:
        return ToolCursor::Text;
    case NotePart::CloseIcon:
        return ToolCursor::Hand;
    default:
        return ToolCursor::Cross;
    }
}

bool EditNote(SessionController& controller, const std::string& id,
              const std::function<void(TextDisplayEntry&)>& change)
{
    std::string before, after;
    const bool isThere = ChangeTextNote(controller, id, [&](TextDisplayEntry& note) {
        before = note.GetText();
        change(note);
        after = note.GetText();
    });
    if (after != before)
        controller.GetSender().SendTextUpdateText(controller.GetState()->roomAddress, id, after);
    return isThere;
}

void BringNoteToFront(SessionController& controller, const std::string& id)
{
    RaiseDrawing(controller, id, ChangedBy::ThisUser);
    controller.GetSender().SendMoveToTop(controller.GetState()->roomAddress, id);
}

void DeleteNote(SessionController& controller, const std::string& id)
{
    const IDisplayEntry* const note = controller.GetState()->FindDisplayEntry(id);
    if (!note)
        return;
    const std::string arrow = note->linkId;
    RemoveDrawing(controller, id);
    RemoveDrawing(controller, arrow);
}

void UpdateLinkedArrow(SessionController& controller, const TextDisplayEntry& note)
{
    QVBox2<float> box;
    const auto attach = [&](ArrowDisplayEntry& arrow) {
        arrow.SetAttachingEnd(note.GetArrowPoint());
        box = arrow.box;
    };
    if (ChangeArrow(controller, note.linkId, attach))
        controller.GetSender().SendArrowUpdatePosition(controller.GetState()->roomAddress, note.linkId, box);
}
