#include "common/session/AspectRatioModifiers.h"

#include "common/session/ViewState.h"

#include <algorithm>
#include <cmath>
#include <iterator>

void AspectRatioModifiers::Set(float newSourceWidth, float newSourceHeight, float newTargetWidth,
                               float newTargetHeight)
{
    for (const float value : {newSourceWidth, newSourceHeight, newTargetWidth, newTargetHeight})
        if (!std::isfinite(value) || value == 0)
            return;
    sourceWidth = newSourceWidth;
    sourceHeight = newSourceHeight;
    targetWidth = newTargetWidth;
    targetHeight = newTargetHeight;
}

bool AspectRatioModifiers::IsActive(const ViewState& view) const
{
    return enabled && !view.is360;
}

int AspectRatioModifiers::GetPresetIndex() const
{
    static constexpr QVPoint<float> presets[] = {{1, 1},    {1, 0.9f},  {1, 0.95f}, {1, 1.07f},
                                                 {1, 1.2f}, {1, 1.33f}, {1, 1.42f}, {1, 1.9f},
                                                 {1, 2},    {-1, -2},   {1, 1.5f}};
    const auto* const found =
        std::find(std::begin(presets), std::end(presets), QVPoint<float>{sourceWidth, sourceHeight});
    return static_cast<int>(found - presets);
}
