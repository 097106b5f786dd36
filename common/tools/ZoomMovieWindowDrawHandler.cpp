#include "common/tools/ZoomMovieWindowDrawHandler.h"

#include "common/operations/ISessionView.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionMedia.h"
#include "common/operations/SessionOperations.h"

#include <algorithm>
#include <cmath>

static constexpr float largestClick = 3;       // pixels that the pointer may move in a click
static constexpr float smallestRectangle = 20; // below that it was neither

static ToolCursor GetCursor(int modifiers)
{
    return modifiers & ToolModifier_Shift ? ToolCursor::OpenHand : ToolCursor::Zoom;
}

/// The item, and the one beside it. `isFinal` tells the others.
static void SetZoom(SessionController& controller, const PointedPicture& picture, const ZoomState& shown,
                    bool isFinal)
{
    SessionState& state = *controller.GetState();
    ZoomState stored;
    stored.SetShown(shown, picture.flip, picture.flop);
    std::vector<MovieIndex> movies = {picture.place.movieIndex};
    if (controller.GetMedia().HasSecondaryMedia()) {
        const PlaylistLockHandle lock = state.playList.GetLock();
        movies = {state.currentMovieIndex.load()};
        if (state.playList.HasLinkedMovie(movies.front()))
            movies.push_back(state.playList.GetLinkedEntry(movies.front())->movieIndex);
    }
    for (const MovieIndex movie : movies) {
        if (isFinal)
            controller.GetOperations().SetMovieZoom(movie, stored);
        else
            ChangeZoom(controller, movie, stored);
    }
}

ToolCursor ZoomMovieWindowDrawHandler::OnMouseMove(SessionController&, const PointerEvent& event)
{
    return GetCursor(event.modifiers);
}

ToolCursor ZoomMovieWindowDrawHandler::OnModifiersChanged(SessionController&, int modifiers)
{
    return GetCursor(modifiers);
}

ToolCursor ZoomMovieWindowDrawHandler::OnMouseDown(SessionController& controller, const PointerEvent& event)
{
    picture = {};
    if (controller.GetState()->view->is360)
        return ToolCursor::Arrow;
    picture = GetPointedPicture(controller);
    if (!picture)
        return ToolCursor::Cross;
    start = last = event.view;
    panned = false;
    axis = Axis::Free;
    return event.modifiers & ToolModifier_Shift ? ToolCursor::ClosedHand : ToolCursor::Zoom;
}

void ZoomMovieWindowDrawHandler::Pan(SessionController& controller, QVPoint<float> place, bool alongAxis)
{
    float x = last.x - place.x;
    float y = last.y - place.y;
    if (!alongAxis)
        axis = Axis::Free;
    else if (axis == Axis::Free)
        axis = std::abs(x) > std::abs(y) ? Axis::Horizontal : Axis::Vertical;
    if (axis == Axis::Horizontal)
        y = 0;
    else if (axis == Axis::Vertical)
        x = 0;
    ZoomState zoom = picture.zoom;
    zoom.centreX += x * zoom.scale;
    zoom.centreY += y * zoom.scale;
    zoom.Clamp();
    SetZoom(controller, picture, zoom, false);
    last = place;
    panned = true;
}

ToolCursor ZoomMovieWindowDrawHandler::OnMouseDrag(SessionController& controller, const PointerEvent& event)
{
    picture = GetPictureAgain(controller, picture);
    if (!picture)
        return ToolCursor::Cross;
    SessionState& state = *controller.GetState();
    const QVPoint<float> place = GetPointerInView(controller, event.view, picture);
    if (event.modifiers & ToolModifier_Shift && !state.view->zoomRectangle.shown) {
        Pan(controller, place, event.modifiers & ToolModifier_Alt);
        return ToolCursor::ClosedHand;
    }
    const float width = place.x - start.x;
    const float height = place.y - start.y;
    const bool isShown = std::abs(width) * picture.size.x > smallestRectangle &&
                         std::abs(height) * picture.size.y > smallestRectangle;
    state.view->zoomRectangle = {isShown, picture.place.movieIndex, start.x, start.y, width, height};
    controller.GetView().OnSessionChange(SessionChange::Picture);
    return ToolCursor::Zoom;
}

ToolCursor ZoomMovieWindowDrawHandler::OnMouseUp(SessionController& controller, const PointerEvent& event)
{
    const PointedPicture released = GetPictureAgain(controller, std::exchange(picture, {}));
    if (!released)
        return ToolCursor::Cross;
    SessionState& state = *controller.GetState();
    const QVPoint<float> place = GetPointerInView(controller, event.view, released);
    state.view->zoomRectangle.shown = false;
    state.view->zoomPivot = place;

    ZoomState zoom = released.zoom;
    const float width = std::abs(place.x - start.x) * released.size.x;
    const float height = std::abs(place.y - start.y) * released.size.y;
    if (panned) {
        zoom.Clamp();
    } else if (width < largestClick && height < largestClick) {
        if (event.modifiers & ToolModifier_Alt)
            zoom.ZoomOut(place);
        else
            zoom.ZoomIn(place);
    } else if (width < smallestRectangle && height < smallestRectangle) {
        controller.GetView().OnSessionChange(SessionChange::Picture);
        return GetCursor(event.modifiers);
    } else {
        zoom.ZoomToRect(std::min(start.x, place.x), std::min(start.y, place.y), std::max(start.x, place.x),
                        std::max(start.y, place.y));
    }
    SetZoom(controller, released, zoom, true);
    return GetCursor(event.modifiers);
}
