/*
 * Lets the user move an item's mask by its inside and resize it by its corners. Each event finds
 * the picture, lays the item's mask on it with GetMask and compares it with the pointer's stored
 * place. The press keeps the part that was hit and the place; each drag applies the movement since
 * the last event and sets the mask as an unfinished step, and the release sets it once more as a
 * finished one. Drags rely on the press having set picture, pressed and last.
 */
#include "common/tools/MaskMovieWindowDrawHandler.h"

#include "common/graphics/PictureGeometry.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/session/SessionState.h"

#include <algorithm>

static constexpr float smallestScale = 0.1f;

// The mask as the item keeps it, without the size or pixel ratio of a certain picture, which
// GetMask adds.
static MovieMask GetStoredMask(SessionController& controller, const PointedPicture& picture)
{
    return controller.GetState()->playList.GetLockedEntry(picture.place.movieIndex)->movieMask.Copy();
}

/// The item's mask as it lies on the shown picture.
static MovieMask GetMask(SessionController& controller, const PointedPicture& picture)
{
    SessionState& state = *controller.GetState();
    const ViewState view = state.view.Copy();
    const LockedEntry item = state.playList.GetLockedEntry(picture.place.movieIndex);
    MovieMask mask = item->movieMask.Copy();
    if (picture.isSecond) { // the view knows the stretching of the first picture only
        const AspectRatioModifiers ratio = item->aspectRatioModifiers.Copy();
        const QVPoint<float> scale = GetAspectScale(ratio.sourceWidth, ratio.sourceHeight, ratio.targetWidth,
                                                    ratio.targetHeight, PictureLayout());
        mask.SetMovieSize(static_cast<float>(item->width), static_cast<float>(item->height));
        mask.SetPixelRatio(ratio.IsActive(view) ? scale.y / scale.x : 1);
    } else {
        // Takes the stretching out of the shown size: 2000 wide with a scale of 2 across gives
        // 1000, and with a scale of 1 upwards the pixel ratio is 0.5.
        mask.SetMovieSize(picture.size.x / view.aspectScale.x, picture.size.y / view.aspectScale.y);
        mask.SetPixelRatio(view.aspectScale.y / view.aspectScale.x);
    }
    return mask;
}

/// The stored place in the picture, also when a drag has left it for the compared one.
QVPoint<float> MaskMovieWindowDrawHandler::FindPlace(SessionController& controller,
                                                     const PointerEvent& event) const
{
    return picture.Mirror(picture.ToShown(GetPointerInView(controller, event.view, picture)));
}

MaskMovieWindowDrawHandler::Part MaskMovieWindowDrawHandler::FindPart(const MovieMask& mask,
                                                                      QVPoint<float> place)
{
    const auto [x, y] = place;
    if (!mask.IsEnabled() || !mask.IsInside(x, y))
        return Part::Nothing;
    // Corners count only within the mask. Where they overlap on a small one, the first in this
    // order wins.
    if (mask.IsOnBottomLeftCorner(x, y))
        return Part::BottomLeft;
    if (mask.IsOnBottomRightCorner(x, y))
        return Part::BottomRight;
    if (mask.IsOnTopRightCorner(x, y))
        return Part::TopRight;
    return mask.IsOnTopLeftCorner(x, y) ? Part::TopLeft : Part::Inside;
}

ToolCursor MaskMovieWindowDrawHandler::OnMouseMove(SessionController& controller, const PointerEvent& event)
{
    picture = GetPointedPicture(controller);
    if (!picture)
        return ToolCursor::Arrow;
    switch (FindPart(GetMask(controller, picture), FindPlace(controller, event))) {
    case Part::Nothing:
        return ToolCursor::Arrow;
    case Part::Inside:
        return ToolCursor::OpenHand;
    default:
        return ToolCursor::Cross;
    }
}

ToolCursor MaskMovieWindowDrawHandler::OnMouseDown(SessionController& controller, const PointerEvent& event)
{
    picture = GetPointedPicture(controller);
    // Reset before the early return, so that a drag after a press beside any picture changes
    // nothing.
    pressed = Part::Nothing;
    isChanged = false;
    if (!picture)
        return ToolCursor::Cross;
    last = FindPlace(controller, event);
    pressed = FindPart(GetMask(controller, picture), last);
    return pressed == Part::Inside ? ToolCursor::ClosedHand : ToolCursor::Cross;
}

ToolCursor MaskMovieWindowDrawHandler::OnMouseDrag(SessionController& controller, const PointerEvent& event)
{
    // Stays with the picture that was pressed, and does nothing more once that is gone.
    picture = GetPictureAgain(controller, picture);
    if (pressed == Part::Nothing || !picture)
        return ToolCursor::Cross;
    MovieMask mask = GetMask(controller, picture);
    if (!mask.IsEnabled()) // somebody has switched it off
        return ToolCursor::Cross;
    const QVPoint<float> place = FindPlace(controller, event);
    const float x = place.x - last.x;
    const float y = place.y - last.y;
    last = place;
    // A mere move has to hand back this stored factor: the one in the mask above may be smaller,
    // just for this picture.
    float scale = GetStoredMask(controller, picture).GetScaleFactor(); // not cut down to fit this picture
    if (pressed == Part::Inside) {
        mask.SetCenter(mask.GetCenterX() + x, mask.GetCenterY() + y);
    } else {
        const bool isLeft = pressed == Part::BottomLeft || pressed == Part::TopLeft;
        const bool isBottom = pressed == Part::BottomLeft || pressed == Part::BottomRight;
        // Movement away from the middle counts as growth on both axes. The bottom left corner
        // moved by -0.05 and -0.02 gives 0.07, so a factor of 0.5 becomes 0.57; the top right one
        // needs the opposite signs for that.
        const float growth = (isLeft ? -x : x) + (isBottom ? -y : y);
        const float grown = std::max(mask.GetScaleFactor() + growth, smallestScale);
        MovieMask largest = mask;
        largest.FitToFrame();
        // If 0.8 is the largest that fits, 0.7 is kept as it is, while 0.85 is stored as 1.
        // GetMask gives the mask this picture's size again at the next event.
        scale = grown < largest.GetScaleFactor() ? grown : 1; // as large as fits, on other pictures, too
        mask.SetScaleFactor(scale);
    }
    mask.SetMovieSize(0, 0); // it may come to lie on other pictures
    mask.SetPixelRatio(1);
    mask.SetScaleFactor(scale);
    controller.GetOperations().SetMovieMask(picture.place.movieIndex, mask, DragStep::GoesOn);
    isChanged = true;
    return pressed == Part::Inside ? ToolCursor::ClosedHand : ToolCursor::Cross;
}

ToolCursor MaskMovieWindowDrawHandler::OnMouseUp(SessionController& controller, const PointerEvent&)
{
    picture = GetPictureAgain(controller, picture);
    // The drags have already stored the mask, so it is read back and set again without GoesOn,
    // which ends the step. A press that changed nothing sets nothing, and the flag is cleared even
    // if the picture has gone.
    if (std::exchange(isChanged, false) && picture)
        controller.GetOperations().SetMovieMask(picture.place.movieIndex, GetStoredMask(controller, picture));
    const Part released = std::exchange(pressed, Part::Nothing);
    return released == Part::Inside ? ToolCursor::OpenHand : ToolCursor::Cross;
}
