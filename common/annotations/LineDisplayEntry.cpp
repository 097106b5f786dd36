#include "common/annotations/LineDisplayEntry.h"

#include "common/annotations/IDisplayEntryVisitor.h"

#include <algorithm>
#include <cmath>

LineDisplayEntry::LineDisplayEntry(std::string userName, float x, float y, uint32_t colour, float width,
                                   std::string objectId)
    : IDisplayEntry(std::move(userName), std::move(objectId)), colour(colour),
      width(width), points{{x, y, static_cast<float>(colour >> 24) / 255}}
{
}

LineDisplayEntry::LineDisplayEntry(const LineDisplayEntry& other)
    : IDisplayEntry(other), colour(other.colour), width(other.width), points(other.points)
{
}

std::unique_ptr<IDisplayEntry> LineDisplayEntry::Clone() const
{
    return std::unique_ptr<IDisplayEntry>(new LineDisplayEntry(*this));
}

void LineDisplayEntry::Accept(IDisplayEntryVisitor& visitor) const
{
    visitor.Visit(*this);
}

void LineDisplayEntry::Flip()
{
    for (StrokePoint& point : points)
        point.x = 1 - point.x;
    geometry.reset();
}

void LineDisplayEntry::Flop()
{
    for (StrokePoint& point : points)
        point.y = 1 - point.y;
    geometry.reset();
}

bool LineDisplayEntry::AddPoint(const StrokePoint& point, bool filter)
{
    const float distance = GetFilterDistance();
    const auto isNear = [](const StrokePoint& place, float most) {
        return [&place, most](const StrokePoint& other) {
            return std::abs(other.x - place.x) < most && std::abs(other.y - place.y) < most;
        };
    };
    // A stroke that goes back over itself keeps those points, too: else it would take a short cut from where
    // it turned. But a resting hand trembles, and a translucent pencil would fill the spot. The eraser's
    // points lie further apart.
    constexpr float tremble = 0.0045f;
    const auto spot = std::find_if_not(points.rbegin(), points.rend(), isNear(points.back(), tremble));
    // The first point is made twice, by the press and by the first move, and may lie on itself.
    if (filter && points.size() > 1 && std::any_of(points.rbegin(), spot, isNear(point, distance)))
        return false;
    points.push_back(point);
    if (points.size() == 2)
        points.front().pressure = point.pressure;
    return true;
}
