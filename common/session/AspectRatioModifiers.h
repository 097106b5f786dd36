#pragma once

#include "common/annotations/Geometry.h"
#include "common/foundations/ViewingModes.h"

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
    /// Width and height in x and y; (1, 1) when not active. On a stereo display it is (1, 2) for
    /// StereoAspect_2To1 and (2, 1) for StereoAspect_1To2.
    QVPoint<float> GetSource(const ViewState& view, StereoAspect stereoAspectRatio) const;
    QVPoint<float> GetTarget(const ViewState& view) const;
    int GetPresetIndex() const; ///< of the source among the ratios of the menu; 11 for any other

    bool operator==(const AspectRatioModifiers&) const = default;
};
