#pragma once

#include "common/tools/MovieDrawHandler.h"

#include <string>

class ArrowDisplayEntry;

/// Draws an arrow from the place of the press; a click draws nothing. The others see it after the release.
/// Where it begins on a text box, it belongs to that from then on and moves with it; a text box has one
/// arrow.
///
/// The keys that are held are the arrow's flags: shift bends it to the other side, alt reverses it, and with
/// control it is a special one.
class ArrowMovieWindowDrawHandler final : public MovieDrawHandler
{
private:
    ToolCursor MovieMouseDown(SessionController& controller, const ToolPoint& point) override;
    ToolCursor MovieMouseDrag(SessionController& controller, const ToolPoint& point) override;
    ToolCursor MovieMouseUp(SessionController& controller, const ToolPoint& point) override;
    ToolCursor MovieModifiersChanged(SessionController& controller, int modifiers) override;
    void BeginArrow(SessionController& controller);
    /// False when the arrow lies inside a text box, which then loses its old arrow and gets no new one.
    bool AttachToTextBox(SessionController& controller, const ArrowDisplayEntry& arrow) const;

    QVPoint<float> start; ///< stored place of the press
    std::string arrowId;  ///< empty: none is being drawn
};
