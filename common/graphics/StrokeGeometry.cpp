#include "common/graphics/StrokeGeometry.h"

#include "common/annotations/EraseDisplayEntry.h"

#include <algorithm>
#include <cmath>

/// Enough for the thinnest pencil, moved across a wide picture at one go. A point may come from far outside.
static constexpr int mostStampsInSegment = 5000;

namespace
{

/// Turns what the overlapping stamps are to cover together into the opacity of each one. An eraser takes
/// everything away, however light the pen: its pressure is not even told to the others.
class StampOpacity
{
public:
    StampOpacity(const LineDisplayEntry& stroke, float opacity, float overlap)
        : isEraser(EntryAs<EraseDisplayEntry>(&stroke)), strength(float(stroke.colour >> 24) / 255 * opacity),
          exponent(1 / overlap)
    {
    }

    float Get(float pressure)
    {
        if (isEraser)
            return 1;
        if (pressure != lastPressure) { // a mouse has just one
            lastPressure = pressure;
            last = 1 - std::pow(1 - std::clamp(pressure * strength, 0.f, 1.f), exponent);
        }
        return last;
    }

private:
    const bool isEraser;
    const float strength;
    const float exponent;
    float lastPressure = -1;
    float last = 0;
};

} // namespace

static void AddStamps(StrokeGeometry& geometry, const LineDisplayEntry& stroke)
{
    const std::vector<StrokePoint>& points = stroke.GetPoints();
    const float radius = geometry.halfHeight;
    const float step = radius / 4; // of the picture's height, in every direction
    if (!(step > 0) || !std::isfinite(step))
        return;
    StampOpacity opacity(stroke, geometry.opacity, 2 * radius / step);
    for (size_t index = std::max<size_t>(geometry.pointsDone, 1); index < points.size(); ++index) {
        const StrokePoint& from = points[index - 1];
        const StrokePoint& to = points[index];
        const float fromPressure = index == 1 ? to.pressure : from.pressure;
        const float length = std::hypot((to.x - from.x) / geometry.aspect, to.y - from.y);
        if (!(length > 0) || !std::isfinite(length))
            continue;
        float distance = geometry.distanceToNext;
        for (int count = 0; distance < length && count < mostStampsInSegment; ++count, distance += step) {
            const float part = distance / length;
            geometry.stamps.push_back({from.x + (to.x - from.x) * part, from.y + (to.y - from.y) * part,
                                       opacity.Get(fromPressure + (to.pressure - fromPressure) * part)});
        }
        geometry.distanceToNext = std::max(distance - length, 0.f);
    }
    geometry.pointsDone = points.size();
    const auto [x, y, pressure] = points.back();
    geometry.isDot = geometry.stamps.empty() && std::isfinite(x) && std::isfinite(y);
    if (geometry.isDot)
        geometry.stamps.push_back({x, y, StampOpacity(stroke, geometry.opacity, 1).Get(pressure)});
}

std::shared_ptr<const StrokeGeometry> GetStrokeGeometry(const LineDisplayEntry& stroke, float aspect,
                                                        float opacity)
{
    std::shared_ptr<StrokeGeometry>& geometry = stroke.geometry;
    const bool hasGrown = geometry && geometry->pointsDone != stroke.GetPoints().size();
    if (!geometry || geometry->aspect != aspect || geometry->opacity != opacity ||
        (geometry->isDot && hasGrown)) {
        geometry = std::make_shared<StrokeGeometry>();
        geometry->aspect = aspect;
        geometry->opacity = opacity;
        geometry->halfHeight = stroke.width / 400;
        geometry->halfWidth = geometry->halfHeight * aspect;
    }
    if (geometry->pointsDone != stroke.GetPoints().size())
        AddStamps(*geometry, stroke);
    return geometry;
}
