#pragma once

#include "common/session/ViewState.h"

/// The part of an item's picture that is seen: a square part, around a centre.
///
/// Items hold it as everybody shares it, that is for the unmirrored picture. What is on the screen is
/// `GetShown`; a change made there goes back through `SetShown`. So lines and files take the three numbers as
/// they are.
struct ZoomState {
    float scale = 1; ///< the fraction of the frame that is seen, 0.05 to 1
    float centreX = 0.5f, centreY = 0.5f;

    /// As a flipped or flopped item shows it. The 360-degree view shows everything.
    ZoomState GetShown(bool flipped, bool flopped, bool is360 = false) const;
    void SetShown(const ZoomState& shown, bool flipped, bool flopped);

    void Clamp(); ///< brings the scale into its bounds and the seen part into the frame
    void Reset() { *this = ZoomState(); }

    /// From the view, where the seen part is 0 to 1, to the picture.
    QVPoint<float> ViewToMovie(float x, float y) const;
    void ZoomBy(float step, QVPoint<float> pivot); ///< the pivot of the view keeps its place in the picture
    void ZoomIn(QVPoint<float> pivot) { ZoomBy(0.05f, pivot); }
    void ZoomOut(QVPoint<float> pivot) { ZoomBy(-0.05f, pivot); }
    void ZoomToRect(float x1, float y1, float x2, float y2); ///< a rectangle drawn in the view

    /// What of the picture the whole view covers, for the projection.
    Extents GetVisibleRect(const Extents& view) const;

    bool operator==(const ZoomState&) const = default;
};

/// The sides of the view, in pictures, when the whole picture is fitted into it: ViewState's mainExtents and
/// secondExtents. Sizes in pixels; `aspectScale` is ViewState's. With `actualSize` a picture that is smaller
/// than the view is not made larger.
Extents GetViewExtents(QVPoint<int> viewSize, QVPoint<int> movieSize, QVPoint<float> aspectScale,
                       bool actualSize);
