#include "common/tools/MovieDrawHandler.h"

#include "common/annotations/IDisplayEntry.h"
#include "common/operations/ISessionView.h"
#include "common/operations/Rights.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/protocol/SessionSender.h"
#include "common/session/SessionState.h"

#include <cmath>

// -- Events -------------------------------------------------------------------------------------------------

MovieDrawHandler::ToolPoint MovieDrawHandler::MakePoint(SessionController& controller,
                                                        const PointerEvent& event) const
{
    const QVPoint<float> shown = picture.ToShown(GetPointerInView(controller, event.view, picture));
    return {picture.Mirror(shown), shown, event.pressure, event.modifiers};
}

ToolCursor MovieDrawHandler::OnMouseMove(SessionController& controller, const PointerEvent& event)
{
    picture = GetPointedPicture(controller);
    return picture ? MovieMouseMove(controller, MakePoint(controller, event)) : ToolCursor::Arrow;
}

ToolCursor MovieDrawHandler::OnMouseDown(SessionController& controller, const PointerEvent& event)
{
    picture = GetPointedPicture(controller);
    const ToolPoint point = picture ? MakePoint(controller, event) : ToolPoint();
    isPressed = picture && (IsInPicture(point.shown) || IsUsedBesidePicture());
    isPressedBeside = picture && !isPressed && BeginsWhereItComesIn();
    return isPressed ? MovieMouseDown(controller, point) : ToolCursor::Cross;
}

ToolCursor MovieDrawHandler::OnMouseDrag(SessionController& controller, const PointerEvent& event)
{
    if (isPressedBeside && MayDrawNow(controller) &&
        GetPointedPicture(controller).place.movieIndex == picture.place.movieIndex) // not on another film
        OnMouseDown(controller, event);
    picture = GetPictureAgain(controller, picture);
    return isPressed && picture ? MovieMouseDrag(controller, MakePoint(controller, event))
                                : ToolCursor::Cross;
}

ToolCursor MovieDrawHandler::OnMouseUp(SessionController& controller, const PointerEvent& event)
{
    picture = GetPictureAgain(controller, picture);
    const bool isReleased = isPressed && picture;
    isPressed = isPressedBeside = false;
    return isReleased ? MovieMouseUp(controller, MakePoint(controller, event)) : ToolCursor::Arrow;
}

ToolCursor MovieDrawHandler::OnModifiersChanged(SessionController& controller, int modifiers)
{
    return MovieModifiersChanged(controller, modifiers);
}

// -- Drawings -----------------------------------------------------------------------------------------------

const IDisplayEntry& MovieDrawHandler::AddDrawing(SessionController& controller,
                                                  std::unique_ptr<IDisplayEntry> drawing) const
{
    drawing->camera = controller.GetState()->GetCamera();
    controller.GetState()->drawingsUnderWay.inHand = drawing->objectId;
    return ::AddDrawing(controller, picture.place, std::move(drawing));
}

bool MovieDrawHandler::IsInPicture(QVPoint<float> shown)
{
    return shown.x >= 0 && shown.x <= 1 && shown.y >= 0 && shown.y <= 1;
}

bool MovieDrawHandler::IsClick(QVPoint<float> from, QVPoint<float> to) const
{
    const float x = (to.x - from.x) * picture.size.x / picture.zoom.scale;
    const float y = (to.y - from.y) * picture.size.y / picture.zoom.scale;
    return std::hypot(x, y) < 3;
}

void MovieDrawHandler::ShowChange(SessionController& controller) const
{
    const auto [movie, frame] = picture.place;
    controller.GetState()->MarkFrameChanged(movie, frame);
    controller.GetView().OnFrameChanged(movie, frame, false);
}

void FinishDrawing(SessionController& controller, const IDisplayEntry& drawing)
{
    // The others get it now, so it comes in front of what they have drawn while it was dragged.
    for (const std::string& id : {drawing.objectId, drawing.linkId})
        controller.GetState()->MoveDisplayEntryToTop(id);
    controller.GetSender().SendDisplayEntry(controller.GetState()->roomAddress, drawing);
    controller.GetState()->PushUndoRecord(drawing);
}

void RemoveDrawing(SessionController& controller, std::string objectId) // a copy: it may be the drawing's own
{
    if (DeleteDrawing(controller, objectId))
        controller.GetSender().SendRemoveAnnotation(controller.GetState()->roomAddress, objectId);
}
