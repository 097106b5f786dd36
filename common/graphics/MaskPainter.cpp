#include "common/graphics/MaskPainter.h"

#include "common/graphics/DrawGeometry.h"
#include "common/session/MovieMask.h"

#include <vector>

/// Two strokes along the sides of the opening from one of its corners, and half of the cross in its middle.
static void AddCorner(std::vector<float>& lines, float x, float y, float width, float height)
{
    lines.insert(lines.end(), {x, y, x + width, y, x, y, x, y + height});
}

void DrawMask(const MovieMask& mask, bool flipped, bool flopped)
{
    if (!mask.IsEnabled())
        return;
    const auto [left, right, bottom, top, width, height] = mask.GetOpening(flipped, flopped);
    const float quads[] = {-1,    top,    -1,    2,      2,    2,      2,    top,     // above
                           -1,    -1,     -1,    bottom, 2,    bottom, 2,    -1,      // below
                           -1,    bottom, -1,    top,    left, top,    left, bottom,  // left
                           right, bottom, right, top,    2,    top,    2,    bottom}; // right
    DrawQuads(quads, {0, 0, 0, mask.GetAlpha()}, DrawFlag_Blend);
}

void DrawMaskHandles(const MovieMask& mask, bool flipped, bool flopped, float screenScale)
{
    if (!mask.IsEnabled() || !mask.IsMoving())
        return;
    const auto [left, right, bottom, top, width, height] = mask.GetOpening(flipped, flopped);
    std::vector<float> lines;
    AddCorner(lines, left, bottom, width, height);
    AddCorner(lines, left, top, width, -height);
    AddCorner(lines, right, bottom, -width, height);
    AddCorner(lines, right, top, -width, -height);
    const float x = (left + right) / 2;
    const float y = (bottom + top) / 2;
    lines.insert(lines.end(), {x, y - height / 2, x, y + height / 2, x - width / 2, y, x + width / 2, y});
    DrawLines(lines, 2 * screenScale, {});
}
