#pragma once

#include "common/tools/IMovieWindowDrawHandler.h"
#include "common/tools/PointedPicture.h"

#include <vector>

/// A click makes the picture larger around the pointer, with alt smaller; a rectangle fills the view with its
/// part of the picture; with shift the picture is moved, with alt as well along one axis only. Two compared
/// items are always seen alike. The 360-degree view has no zoom.
class ZoomMovieWindowDrawHandler final : public IMovieWindowDrawHandler
{
public:
    ToolCursor OnMouseMove(SessionController& controller, const PointerEvent& event) override;
    ToolCursor OnMouseDown(SessionController& controller, const PointerEvent& event) override;
    ToolCursor OnMouseDrag(SessionController& controller, const PointerEvent& event) override;
    ToolCursor OnMouseUp(SessionController& controller, const PointerEvent& event) override;
    ToolCursor OnModifiersChanged(SessionController& controller, int modifiers) override;

private:
    void SetZoom(SessionController& controller, const ZoomState& shown, bool isFinal) const;
    void LookAgain(SessionController& controller);
    void Pan(SessionController& controller, QVPoint<float> place, bool alongAxis);

    PointedPicture picture;         ///< of the last press
    std::vector<MovieIndex> movies; ///< that it zooms
    QVPoint<float> start, last;     ///< in its view
    bool panned = false;
    enum class Axis { Free, Horizontal, Vertical } axis = Axis::Free;
};
