#pragma once

/// What the user changes by dragging is seen here at each step. The others hear of the dragged item up to 20
/// times a second; the rest follows when the button is let go.
enum class DragStep { GoesOn, Ends };
