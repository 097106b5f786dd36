/*
 * Draws a circle entry whose box has one corner at the press and the other at the pointer. The
 * first drag that is more than a click adds the entry, later ones move its second corner in the
 * display store, and the release finishes or deletes it. In between, circleId tells whether there
 * is an entry to edit.
 */
#include "common/tools/CircleMovieWindowDrawHandler.h"

#include "common/annotations/CircleDisplayEntry.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionController.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"

ToolCursor CircleMovieWindowDrawHandler::MovieMouseDown(SessionController&, const ToolPoint& point)
{
    start = point.stored;
    circleId.clear();
    return ToolCursor::Cross;
}

void CircleMovieWindowDrawHandler::BeginCircle(SessionController& controller)
{
    const QVBox2<float> box{start.x, start.y, start.x, start.y};
    const uint32_t colour = Preferences::GetInstance()->LineColour;
    auto circle = std::make_unique<CircleDisplayEntry>(controller.GetState()->ownUserId.Copy(), box, colour);
    circleId = AddDrawing(controller, std::move(circle)).objectId;
}

ToolCursor CircleMovieWindowDrawHandler::MovieMouseDrag(SessionController& controller, const ToolPoint& point)
{
    if (circleId.empty() && IsClick(start, point.stored))
        return ToolCursor::Cross;
    if (circleId.empty())
        BeginCircle(controller);
    {
        // The lock ends with this block, before ShowChange. After a clearing circleId stays set,
        // so no new circle begins until the next press.
        const LockedStore store = controller.GetState()->GetDisplayStore();
        auto* const circle = store->Edit<CircleDisplayEntry>(circleId);
        if (!circle) // somebody has cleared the frame
            return ToolCursor::Arrow;
        circle->box.x2 = point.stored.x;
        circle->box.y2 = point.stored.y;
    }
    ShowChange(controller);
    return ToolCursor::Cross;
}

ToolCursor CircleMovieWindowDrawHandler::MovieMouseUp(SessionController& controller, const ToolPoint& point)
{
    // Brings the corner to the place of the release first. A circle drawn back to within a click
    // of the press is deleted.
    MovieMouseDrag(controller, point);
    const IDisplayEntry* const circle = controller.GetState()->FindDisplayEntry(circleId);
    if (circle && !IsClick(start, point.stored))
        FinishDrawing(controller, *circle);
    else
        DeleteDrawing(controller, circleId); // nobody else has it
    circleId.clear();
    return ToolCursor::Arrow;
}
