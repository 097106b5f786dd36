#pragma once

#include "common/graphics/StrokeGeometry.h"

#include <cstdint>
#include <memory>
#include <unordered_map>

class BrushTexture;

/// Paints strokes. What they consist of stays on the graphics card, so that a frame full of them costs hardly
/// more than their pixels. One for each GL context, which is current for every call, the destructor included.
class StrokePainter
{
public:
    StrokePainter() = default;
    ~StrokePainter();
    StrokePainter(const StrokePainter&) = delete;
    StrokePainter& operator=(const StrokePainter&) = delete;

    /// Between Begin and End nothing else is painted.
    void Begin(const BrushTexture& brush);
    void Draw(const std::shared_ptr<const StrokeGeometry>& stroke, uint32_t colour);
    void End();

private:
    struct Buffer {
        std::weak_ptr<const StrokeGeometry> stroke;
        unsigned name = 0;
        size_t stamps = 0; ///< that it holds
        size_t capacity = 0;
        unsigned lastUse = 0;
    };
    void Fill(Buffer& buffer, const StrokeGeometry& stroke, uint32_t colour);
    void DropUnused();

    std::unordered_map<const StrokeGeometry*, Buffer> buffers;
    unsigned uses = 0;
};
