#pragma once

#include "common/annotations/IDisplayEntry.h"

#include <vector>

struct StrokePoint {
    float x = 0, y = 0;
    float pressure = 1; ///< of the pen, 0 to 1

    bool operator==(const StrokePoint&) const = default;
};

struct StrokeGeometry; // what common/graphics makes of the points

/// A freehand stroke. The radius of the pen is width / 400 of the frame.
class LineDisplayEntry : public IDisplayEntry
{
public:
    /// Starts the stroke; the first point's pressure is the colour's alpha until there is a second one.
    LineDisplayEntry(std::string userName, float x, float y, uint32_t colour, float width,
                     std::string objectId = "");

    std::unique_ptr<IDisplayEntry> Clone() const override;
    void Accept(IDisplayEntryVisitor& visitor) const override;
    void Flip() override;
    void Flop() override;

    /// False, and nothing added, when `filter` is set and the point is as good as on one of the last ones.
    /// For a stroke in a store use DisplayStore::AddLinePoint.
    bool AddPoint(const StrokePoint& point, bool filter);

    const std::vector<StrokePoint>& GetPoints() const { return points; } ///< never empty

    const uint32_t colour;
    const float width;

    /// The painter's cache, so that a growing stroke costs only its new part. Used under the state's lock;
    /// copies start without it.
    mutable std::shared_ptr<StrokeGeometry> geometry;

protected:
    LineDisplayEntry(const LineDisplayEntry& other);
    virtual float GetFilterDistance() const { return 0.0015f; }

private:
    std::vector<StrokePoint> points;
};
