#pragma once

#include "common/annotations/LineDisplayEntry.h"
#include "common/tools/MovieDrawHandler.h"

#include <string>

class SessionSender;

/// The pencil. A stroke begins where the button was pressed, with the first movement after that, and is sent
/// point by point, so the others see it grow.
class LineMovieWindowDrawHandler : public MovieDrawHandler
{
protected:
    virtual std::unique_ptr<LineDisplayEntry>
    CreateStrokeEntry(const std::string& userName, QVPoint<float> point, uint32_t colour, float width) const;
    virtual void SendStrokePoint(SessionSender& sender, const std::string& room, const std::string& id,
                                 const StrokePoint& point) const;

private:
    bool BeginsWhereItComesIn() const override { return true; }
    ToolCursor MovieMouseDown(SessionController& controller, const ToolPoint& point) override;
    ToolCursor MovieMouseDrag(SessionController& controller, const ToolPoint& point) override;
    ToolCursor MovieMouseUp(SessionController& controller, const ToolPoint& point) override;
    void BeginStroke(SessionController& controller, const StrokePoint& first);

    StrokePoint start{};  ///< of the press
    std::string strokeId; ///< empty: there is none yet
};
