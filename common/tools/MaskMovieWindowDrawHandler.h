#pragma once

#include "common/session/MovieMask.h"
#include "common/tools/IMovieWindowDrawHandler.h"
#include "common/tools/PointedPicture.h"

/// Moves the mask of the item under the pointer, and sizes it at its corners.
class MaskMovieWindowDrawHandler final : public IMovieWindowDrawHandler
{
public:
    ToolCursor OnMouseMove(SessionController& controller, const PointerEvent& event) override;
    ToolCursor OnMouseDown(SessionController& controller, const PointerEvent& event) override;
    ToolCursor OnMouseDrag(SessionController& controller, const PointerEvent& event) override;
    ToolCursor OnMouseUp(SessionController& controller, const PointerEvent& event) override;
    ToolCursor OnModifiersChanged(SessionController&, int) override { return ToolCursor::Arrow; }

private:
    enum class Part { Nothing, Inside, BottomLeft, TopLeft, TopRight, BottomRight };
    QVPoint<float> FindPlace(SessionController& controller, const PointerEvent& event) const;
    static Part FindPart(const MovieMask& mask, QVPoint<float> place);

    PointedPicture picture;
    Part pressed = Part::Nothing;
    QVPoint<float> last;    ///< stored place of the pointer
    bool isChanged = false; ///< since the press
};
