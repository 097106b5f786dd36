#pragma once

/// How far apart the two pictures of a stereo display lie, and which eye sees which. Shared by the session.
struct StereoDisplaySettings {
    float imageConvergence = 0;
    float overlayConvergence = 0.5f;
    int eyes = 0; ///< 0 both, 1 left, 2 right, 3 swapped

    bool operator==(const StereoDisplaySettings&) const = default;
};
