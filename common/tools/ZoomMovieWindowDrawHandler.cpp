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

/// The item that is pressed, or the two that are compared: the first one's zoom holds for both.
static std::vector<MovieIndex> GetMoviesSeenAlike(SessionController& controller,
                                                  const PointedPicture& pressed)
{
    const SessionState& state = *controller.GetState();
    if (!controller.GetMedia().HasSecondaryMedia())
        return {pressed.place.movieIndex};
    std::vector<MovieIndex> movies = {controller.GetMedia().GetMovieUnderFrame()};
    const PlaylistLockHandle lock = state.playList.GetLock();
    if (state.playList.HasLinkedMovie(state.currentMovieIndex))
        movies.push_back(state.playList.GetLinkedEntry(state.currentMovieIndex)->movieIndex);
    return movies;
}

/// `isFinal` tells the others.
void ZoomMovieWindowDrawHandler::SetZoom(SessionController& controller, const ZoomState& shown,
                                         bool isFinal) const
{
    ZoomState stored;
    stored.SetShown(shown, picture.flip, picture.flop);
    for (const MovieIndex movie : movies) {
        if (isFinal)
            controller.GetOperations().SetMovieZoom(movie, stored);
        else
            ChangeZoom(controller, movie, stored);
    }
}

/// A colleague may have chosen another item since the press, and the picture belongs to this one's.
void ZoomMovieWindowDrawHandler::LookAgain(SessionController& controller)
{
    picture = GetPictureAgain(controller, picture);
    SessionState& state = *controller.GetState();
    const LockedEntry first = state.playList.GetLockedEntry(movies.empty() ? MovieIndex_Invalid : movies[0]);
    if (first)
        picture.zoom = first->zoomState.Copy().GetShown(picture.flip, picture.flop, state.view->is360);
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
    movies = GetMoviesSeenAlike(controller, picture);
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
    SetZoom(controller, zoom, false);
    last = place;
    panned = true;
}

ToolCursor ZoomMovieWindowDrawHandler::OnMouseDrag(SessionController& controller, const PointerEvent& event)
{
    LookAgain(controller);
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
    LookAgain(controller);
    if (!picture)
        return ToolCursor::Cross;
    SessionState& state = *controller.GetState();
    const QVPoint<float> place = GetPointerInView(controller, event.view, picture);
    state.view->zoomRectangle.shown = false;
    state.view->zoomPivot = place;

    ZoomState zoom = picture.zoom;
    const float width = std::abs(place.x - start.x) * picture.size.x;
    const float height = std::abs(place.y - start.y) * picture.size.y;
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
    SetZoom(controller, zoom, true);
    return GetCursor(event.modifiers);
}
