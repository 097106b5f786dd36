#pragma once

#include "common/tools/MovieDrawHandler.h"

#include <string>

class LineDisplayEntry;
class SessionSender;
struct StrokePoint;

/// The pencil. A stroke begins with the first movement after a press and is sent point by point, so the
/// others see it grow.
class LineMovieWindowDrawHandler : public MovieDrawHandler
{
protected:
    virtual std::unique_ptr<LineDisplayEntry>
    CreateStrokeEntry(const std::string& userName, QVPoint<float> point, uint32_t colour, float width) const;
    virtual void SendStrokeStart(SessionSender& sender, const std::string& room,
                                 const LineDisplayEntry& stroke) const;
    virtual void SendStrokePoint(SessionSender& sender, const std::string& room, const std::string& id,
                                 const StrokePoint& point) const;

private:
    ToolCursor MovieMouseDown(SessionController& controller, const ToolPoint& point) override;
    ToolCursor MovieMouseDrag(SessionController& controller, const ToolPoint& point) override;
    ToolCursor MovieMouseUp(SessionController& controller, const ToolPoint& point) override;
    void BeginStroke(SessionController& controller, QVPoint<float> point);

    std::string strokeId; ///< empty: there is none yet
};
