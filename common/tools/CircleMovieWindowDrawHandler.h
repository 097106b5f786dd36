#pragma once

#include "common/tools/MovieDrawHandler.h"

#include <string>

/// Draws an ellipse around the place of the press; a click draws nothing. The others see it after the
/// release.
class CircleMovieWindowDrawHandler final : public MovieDrawHandler
{
private:
    ToolCursor MovieMouseDown(SessionController& controller, const ToolPoint& point) override;
    ToolCursor MovieMouseDrag(SessionController& controller, const ToolPoint& point) override;
    ToolCursor MovieMouseUp(SessionController& controller, const ToolPoint& point) override;

    void BeginCircle(SessionController& controller);

    QVPoint<float> start; ///< stored place of the press
    std::string circleId; ///< empty: none is being drawn
};
