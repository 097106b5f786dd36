#include "common/tools/ArrowMovieWindowDrawHandler.h"

#include "common/annotations/ArrowDisplayEntry.h"
#include "common/annotations/TextDisplayEntry.h"
#include "common/operations/ISessionView.h"
#include "common/operations/SessionController.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"
#include "common/tools/Notes.h"

ToolCursor ArrowMovieWindowDrawHandler::MovieMouseDown(SessionController& controller, const ToolPoint& point)
{
    const QVBox2<float> box{point.stored.x, point.stored.y, point.stored.x, point.stored.y};
    const uint32_t colour = Preferences::GetInstance()->LineColour;
    auto arrow = std::make_unique<ArrowDisplayEntry>(controller.GetState()->ownUserId.Copy(), box, colour,
                                                     point.modifiers);
    arrowId = AddDrawing(controller, std::move(arrow)).objectId;
    return ToolCursor::Arrow;
}

ToolCursor ArrowMovieWindowDrawHandler::MovieMouseDrag(SessionController& controller, const ToolPoint& point)
{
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
    SessionState& state = *controller.GetState();
    const auto* const arrow = EntryAs<ArrowDisplayEntry>(state.FindDisplayEntry(arrowId));
    if (arrow && AttachToNote(controller, *arrow))
        FinishDrawing(controller, *arrow);
    else
        state.DeleteDisplayEntry(arrowId); // nobody else has it
    arrowId.clear();
    controller.GetView().Repaint();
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
