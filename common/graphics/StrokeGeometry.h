#pragma once

#include <cstddef>
#include <memory>
#include <vector>

class LineDisplayEntry;

/// A stroke is a row of overlapping stamps of the brush, all of one size. Their places don't depend on the
/// view, so they are worked out once, and of a stroke that is being drawn only for its new part.
struct StrokeGeometry {
    struct Stamp {
        float x = 0, y = 0;
        float opacity = 0;
    };

    float aspect = 1;                    ///< the picture's height by its width
    float opacity = 1;                   ///< of the whole stroke: neighbouring frames are seen weaker
    float halfWidth = 0, halfHeight = 0; ///< of a stamp
    std::vector<Stamp> stamps;
    bool isDot = false; ///< all points lie on one place: a single stamp with the whole opacity

    size_t pointsDone = 0;
    float distanceToNext = 0; ///< from the last point to the next stamp
};

/// The stroke's own geometry, up to date for such a picture. A geometry that had to be made anew is a new
/// object. Under the state's lock.
std::shared_ptr<const StrokeGeometry> GetStrokeGeometry(const LineDisplayEntry& stroke, float aspect,
                                                        float opacity);
