#pragma once

#include "common/tools/LineMovieWindowDrawHandler.h"

/// The eraser: a pencil whose strokes hide what was drawn before them.
class EraseMovieWindowDrawHandler final : public LineMovieWindowDrawHandler
{
protected:
    std::unique_ptr<LineDisplayEntry> CreateStrokeEntry(const std::string& userName, QVPoint<float> point,
                                                        uint32_t colour, float width) const override;
    void SendStrokePoint(SessionSender& sender, const std::string& room, const std::string& id,
                         const StrokePoint& point) const override;
};
