#include "common/tools/PointedPicture.h"

#include "common/graphics/TextLayout.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionMedia.h"
#include "common/operations/ShownFrames.h"
#include "common/protocol/SessionSender.h"
#include "common/session/SessionState.h"

#include <algorithm>

static bool IsBeside(SessionController& controller, const ViewState& view)
{
    return controller.GetMedia().HasSecondaryMedia() && view.compareMode == CompareMode_SideBySide;
}

/// The pointer is over the right half.
static bool IsOverSecond(SessionController& controller, const ViewState& view)
{
    return IsBeside(controller, view) && view.pointer.x >= 0.5f;
}

/// Something else may have taken its place in the window, or it has got another one in a comparison.
static bool IsInPlace(SessionController& controller, const ViewState& view, const PointedPicture& picture)
{
    const std::vector<FrameIdentifier> shown = GetShownFrames(controller);
    const size_t place = picture.isSecond ? 1 : 0;
    return picture.isBeside == IsBeside(controller, view) && place < shown.size() &&
           shown[place].movieIndex == picture.place.movieIndex;
}

static void ReadLook(SessionController& controller, PointedPicture& picture)
{
    SessionState& state = *controller.GetState();
    const ViewState view = state.view.Copy();
    const MovieIndex firstMovie = controller.GetMedia().GetMovieUnderFrame();
    const bool isInPlace = !picture.extents || IsInPlace(controller, view, picture);
    if (isInPlace) {
        const Extents extents = picture.isSecond ? view.secondExtents : view.mainExtents;
        const auto scale = static_cast<float>(GetTextBoxScale(view));
        picture.extents = extents;
        picture.isBeside = IsBeside(controller, view);
        picture.size = {std::max(view.viewSize.x / scale / (extents.right - extents.left), 1.f),
                        std::max(view.viewSize.y / scale / (extents.top - extents.bottom), 1.f)};
    }

    const LockedEntry item = state.playList.GetLockedEntry(picture.place.movieIndex);
    if (!item) {
        picture.place = {};
        return;
    }
    picture.flip = item->enableFlip;
    picture.flop = item->enableFlop;
    // The second picture follows the zoom of the first one, as long as the two are shown.
    const LockedEntry first = state.playList.GetLockedEntry(firstMovie);
    const LockedEntry& zoomed = picture.isSecond && first ? first : item;
    if (isInPlace || !picture.isSecond)
        picture.zoom = zoomed->zoomState.Copy().GetShown(picture.flip, picture.flop, view.is360);
}

PointedPicture GetPointedPicture(SessionController& controller)
{
    const SessionState& state = *controller.GetState();
    const ViewState view = state.view.Copy();
    const bool isOverlaid =
        controller.GetMedia().HasSecondaryMedia() && view.compareMode != CompareMode_SideBySide;
    const bool isSecond = isOverlaid ? state.IsRightFrameActive() : IsOverSecond(controller, view);
    const std::vector<FrameIdentifier> shown = GetShownFrames(controller);
    PointedPicture picture;
    picture.isSecond = isSecond;
    if (!isSecond || shown.size() > 1) // else the compared item has just left the session
        picture.place = isSecond ? shown.back() : shown.front();
    ReadLook(controller, picture);
    return picture;
}

PointedPicture GetPictureOf(SessionController& controller, const FrameIdentifier& place)
{
    PointedPicture picture;
    picture.place = place;
    picture.isSecond = controller.GetMedia().HasSecondaryMedia() &&
                       place.movieIndex != controller.GetMedia().GetMovieUnderFrame();
    ReadLook(controller, picture);
    return picture;
}

PointedPicture GetPictureAgain(SessionController& controller, const PointedPicture& picture)
{
    PointedPicture again = picture;
    if (again)
        ReadLook(controller, again);
    return again;
}

QVPoint<float> GetPointerInView(SessionController& controller, QVPoint<float> view,
                                const PointedPicture& picture)
{
    const ViewState state = controller.GetState()->view.Copy();
    const bool isFromSecond = IsOverSecond(controller, state); // as the movie window has measured it
    if (isFromSecond == picture.isSecond && IsInPlace(controller, state, picture))
        return view;
    const Extents& from = isFromSecond ? state.secondExtents : state.mainExtents;
    const Extents to = picture.extents.value_or(from);
    float across = (view.x - from.left) / (from.right - from.left);
    const float up = (view.y - from.bottom) / (from.top - from.bottom);
    if (IsBeside(controller, state)) // from the half to the whole window
        across = (across + isFromSecond) / 2;
    if (picture.isBeside)
        across = across * 2 - picture.isSecond;
    return {to.left + across * (to.right - to.left), to.bottom + up * (to.top - to.bottom)};
}

/// A mirrored item is mirrored for everybody, so the place is told as it is shown.
void ShowPointer(SessionController& controller, QVPoint<float> view)
{
    const QVPoint<float> place = GetPointedPicture(controller).ToShown(view);
    controller.GetSender().SendCursor(controller.GetState()->roomAddress, place.x, place.y);
}
