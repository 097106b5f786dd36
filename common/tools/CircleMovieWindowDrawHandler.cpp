#include "common/tools/CircleMovieWindowDrawHandler.h"

#include "common/annotations/CircleDisplayEntry.h"
#include "common/operations/SessionController.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"

ToolCursor CircleMovieWindowDrawHandler::MovieMouseDown(SessionController& controller, const ToolPoint& point)
{
    const QVBox2<float> box{point.stored.x, point.stored.y, point.stored.x, point.stored.y};
    const uint32_t colour = Preferences::GetInstance()->LineColour;
    auto circle = std::make_unique<CircleDisplayEntry>(controller.GetState()->ownUserId.Copy(), box, colour);
    circleId = AddDrawing(controller, std::move(circle)).objectId;
    return ToolCursor::Cross;
}

ToolCursor CircleMovieWindowDrawHandler::MovieMouseDrag(SessionController& controller, const ToolPoint& point)
{
    {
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
    MovieMouseDrag(controller, point);
    if (const IDisplayEntry* circle = controller.GetState()->FindDisplayEntry(circleId))
        FinishDrawing(controller, *circle);
    circleId.clear();
    return ToolCursor::Arrow;
}
