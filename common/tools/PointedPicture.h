#pragma once

#include "common/annotations/FrameIdentifier.h"
#include "common/annotations/Geometry.h"
#include "common/session/ZoomState.h"

#include <optional>

class SessionController;

/// One of the pictures that the movie window shows, as the pointer finds it: the item, or the one that it is
/// compared with.
///
/// There are three kinds of places. In the view the whole picture is 0 to 1, whatever part is seen. A shown
/// place is one in the picture as the screen has it, zoomed and mirrored. A stored place is what drawings
/// keep and everybody is told: that of the unmirrored picture.
struct PointedPicture {
    FrameIdentifier place;
    bool isSecond = false; ///< the compared item
    bool flip = false, flop = false;
    ZoomState zoom;                      ///< as it is shown
    QVPoint<float> size{1, 1};           ///< in pixels as text boxes count them, without the zoom
    std::optional<Extents> extents = {}; ///< of the view, when this picture was last shown
    bool isBeside = false;               ///< and whether it had one half of the window

    explicit operator bool() const { return place.movieIndex != MovieIndex_Invalid && place.frame >= 0; }
    QVPoint<float> ToShown(QVPoint<float> view) const { return zoom.ViewToMovie(view.x, view.y); }
    /// Between shown and stored places, both ways.
    QVPoint<float> Mirror(QVPoint<float> point) const
    {
        return {flip ? 1 - point.x : point.x, flop ? 1 - point.y : point.y};
    }
    /// Converts a drawing from shown to stored places, or back.
    template <class Drawing> void Mirror(Drawing& drawing) const
    {
        if (flip)
            drawing.Flip();
        if (flop)
            drawing.Flop();
    }
};

/// The picture under the pointer. False when there is none.
PointedPicture GetPointedPicture(SessionController& controller);
/// The picture in which the item's drawings are seen.
PointedPicture GetPictureOf(SessionController& controller, const FrameIdentifier& place);
/// The same picture as it is looked at now. Its item and frame stay, whatever is shown meanwhile.
PointedPicture GetPictureAgain(SessionController& controller, const PointedPicture& picture);

/// The pointer in the view of a picture, also while it is over the other one: there the picture goes on
/// beyond its edge. Another item or a comparison may be shown in its place by now: the pointer is then where
/// it would be if the picture were still there.
QVPoint<float> GetPointerInView(SessionController& controller, QVPoint<float> view,
                                const PointedPicture& picture);

/// Lets the others see where this user points.
void ShowPointer(SessionController& controller, QVPoint<float> view);
