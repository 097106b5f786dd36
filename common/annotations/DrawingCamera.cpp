#include "common/annotations/DrawingCamera.h"

#include <cmath>

bool DrawingCamera::IsSameView(const DrawingCamera& other) const
{
    if (IsFlat() || other.IsFlat())
        return IsFlat() == other.IsFlat();
    const auto isNear = [](float a, float b) { return a == b || std::abs(a - b) < 0.001f; };
    return isNear(pitch, other.pitch) && isNear(yaw, other.yaw) && fov == other.fov;
}
