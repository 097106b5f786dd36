#pragma once

#include "common/graphics/StrokeGeometry.h"

#include <cstdint>
#include <memory>
#include <unordered_map>
#include <vector>

class BrushTexture;

/// Paints strokes, all that follow one another at once. What they consist of stays on the graphics card, so
/// that a frame full of them costs hardly more than their pixels. One for each GL context, which is current
/// for every call, the destructor included.
class StrokePainter
{
public:
    StrokePainter() = default;
    ~StrokePainter();
    StrokePainter(const StrokePainter&) = delete;
    StrokePainter& operator=(const StrokePainter&) = delete;

    void Add(std::shared_ptr<const StrokeGeometry> stroke, uint32_t colour); ///< for the next Draw
    void Draw(BrushTexture& brush);
    bool IsEmpty() const { return strokes.empty(); }

private:
    struct Stroke {
        std::shared_ptr<const StrokeGeometry> geometry;
        uint32_t colour = 0;
    };
    /// Strokes that were painted together.
    struct Run {
        struct Part {
            std::weak_ptr<const StrokeGeometry> geometry;
            size_t stamps = 0;
        };
        std::vector<Part> parts;
        unsigned buffer = 0;
        size_t stamps = 0; ///< of all parts
        size_t capacity = 0;
        unsigned lastUse = 0;
    };
    Run& FindRun();
    void KeepEqualParts(Run& run) const;
    void Fill(Run& run) const;
    void DropUnusedRuns();

    std::vector<Stroke> strokes;
    std::unordered_map<const StrokeGeometry*, Run> runs; ///< by their first stroke
    unsigned uses = 0;
};
