#include "common/tools/ArrowMovieWindowDrawHandler.h"

#include "common/annotations/ArrowDisplayEntry.h"
#include "common/annotations/TextDisplayEntry.h"
#include "common/operations/ISessionView.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionController.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"
#include "common/tools/Notes.h"

ToolCursor ArrowMovieWindowDrawHandler::MovieMouseDown(SessionController&, const ToolPoint& point)
{
    start = point.stored;
    arrowId.clear();
    return ToolCursor::Arrow;
}

void ArrowMovieWindowDrawHandler::BeginArrow(SessionController& controller)
{
    const QVBox2<float> box{start.x, start.y, start.x, start.y};
    const uint32_t colour = Preferences::GetInstance()->LineColour;
    auto arrow = std::make_unique<ArrowDisplayEntry>(controller.GetState()->ownUserId.Copy(), box, colour, 0);
    arrowId = AddDrawing(controller, std::move(arrow)).objectId;
}

ToolCursor ArrowMovieWindowDrawHandler::MovieMouseDrag(SessionController& controller, const ToolPoint& point)
{
    if (arrowId.empty() && IsClick(start, point.stored))
        return ToolCursor::Arrow;
    if (arrowId.empty())
        BeginArrow(controller);
    {
        const LockedStore store = controller.GetState()->GetDisplayStore();
        auto* const arrow = store->Edit<ArrowDisplayEntry>(arrowId);
        if (!arrow) // somebody has cleared the frame
            return ToolCursor::Arrow;
        arrow->box.x2 = point.stored.x;
        arrow->box.y2 = point.stored.y;
        arrow->flags = point.modifiers;
    }
    ShowChange(controller);
    return ToolCursor::Cross;
}

ToolCursor ArrowMovieWindowDrawHandler::MovieModifiersChanged(SessionController& controller, int modifiers)
{
    {
        const LockedStore store = controller.GetState()->GetDisplayStore();
        auto* const arrow = store->Edit<ArrowDisplayEntry>(arrowId);
        if (!arrow)
            return ToolCursor::Cross;
        arrow->flags = modifiers;
    }
    ShowChange(controller);
    return ToolCursor::Cross;
}

ToolCursor ArrowMovieWindowDrawHandler::MovieMouseUp(SessionController& controller, const ToolPoint& point)
{
    MovieMouseDrag(controller, point);
    const auto* const arrow = EntryAs<ArrowDisplayEntry>(controller.GetState()->FindDisplayEntry(arrowId));
    if (arrow && !IsClick(start, point.stored) && AttachToNote(controller, *arrow))
        FinishDrawing(controller, *arrow);
    else
        DeleteDrawing(controller, arrowId); // nobody else has it
    arrowId.clear();
    controller.GetView().OnSessionChange(SessionChange::Picture);
    return ToolCursor::Arrow;
}

bool ArrowMovieWindowDrawHandler::AttachToNote(SessionController& controller,
                                               const ArrowDisplayEntry& arrow) const
{
    const auto findNote = [&](QVPoint<float> stored) {
        return FindNote(controller, GetPicture(), GetPicture().Mirror(stored)).id;
    };
    const std::string first = findNote({arrow.box.x1, arrow.box.y1});
    const std::string second = findNote({arrow.box.x2, arrow.box.y2});
    const bool isInside = !first.empty() && first == second;
    const std::string& noteId = arrow.flags & ArrowDisplayEntry::Reversed ? second : first;
    if (noteId.empty())
        return true;

    SessionState& state = *controller.GetState();
    RemoveDrawing(controller, state.FindDisplayEntry(noteId)->linkId);
    if (isInside)
        return false;
    const LockedStore store = state.GetDisplayStore();
    auto* const note = store->Edit<TextDisplayEntry>(noteId);
    auto* const attached = store->Edit<ArrowDisplayEntry>(arrow.objectId);
    note->linkId = attached->objectId;
    attached->linkId = noteId;
    attached->SetAttachingEnd({attached->GetAttachingEnd().x, note->GetArrowPoint().y});
    store->MoveToTop(noteId);
    return true;
}
