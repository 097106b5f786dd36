#pragma once

#include "common/annotations/Geometry.h"

struct ViewState;

/// The pixel ratio of an item: the media's own, and the one that it is shown with.
struct AspectRatioModifiers {
    float sourceWidth = 1, sourceHeight = 1;
    float targetWidth = 1, targetHeight = 1;
    bool applyToAllMovies = false;
    bool enabled = true;

    /// Ignored when a value is 0 or not a number, since sizes are divided by them. Negative values are
    /// allowed: one preset of the menu has them.
    void Set(float newSourceWidth, float newSourceHeight, float newTargetWidth, float newTargetHeight);
    /// Enabled, and not in the 360-degree view, where pixels are square.
    bool IsActive(const ViewState& view) const;

    bool operator==(const AspectRatioModifiers&) const = default;
};
