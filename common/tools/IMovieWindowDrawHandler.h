#pragma once

#include "common/annotations/Geometry.h"

class SessionController;

/// Keys that are held while the pointer is used.
enum ToolModifiers {
    ToolModifier_Shift = 1,
    ToolModifier_Alt = 4,
    ToolModifier_Control = 10, ///< two bits
    ToolModifier_Dragging = 16
};

/// The pointer over the movie window.
struct PointerEvent {
    QVPoint<float> view; ///< in the picture under the pointer, before its zoom: 0 to 1, y upwards
    float pressure = 1;  ///< of the pen, 0 to 1
    int modifiers = 0;
};

/// What the pointer is to look like.
enum class ToolCursor {
    Arrow = 1,
    Cross = 2,
    Text = 3,
    ColourChooser = 4,
    OpenHand = 5,
    ClosedHand = 6,
    Zoom = 7,
    Hand = 9
};

/// A tool of the movie window. It gets everything that the pointer does there, and answers how it is to look
/// now. GUI thread.
class IMovieWindowDrawHandler
{
public:
    virtual ~IMovieWindowDrawHandler() = default;

    virtual ToolCursor OnMouseMove(SessionController& controller, const PointerEvent& event) = 0;
    virtual ToolCursor OnMouseDown(SessionController& controller, const PointerEvent& event) = 0;
    /// After OnMouseDown, until OnMouseUp. Each press ends with a release, even if the pointer is taken away.
    virtual ToolCursor OnMouseDrag(SessionController& controller, const PointerEvent& event) = 0;
    virtual ToolCursor OnMouseUp(SessionController& controller, const PointerEvent& event) = 0;
    virtual ToolCursor OnModifiersChanged(SessionController& controller, int modifiers) = 0;
};
