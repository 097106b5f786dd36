#pragma once

/// Where one looked in the 360-degree view when something was drawn. The default is the flat view.
struct DrawingCamera {
    static constexpr float NoAngle = -99999;

    float pitch = NoAngle; ///< the horizontal angle in radians, in spite of its name
    float yaw = NoAngle;   ///< the vertical one
    int fov = 90;          ///< vertical angle of view in degrees

    bool IsFlat() const { return pitch == NoAngle || yaw == NoAngle; }
    /// The same direction within 0.001 and the same angle of view; flat views are all the same.
    bool IsSameView(const DrawingCamera& other) const;

    bool operator==(const DrawingCamera&) const = default;
};
