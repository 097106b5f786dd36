#include "common/session/AspectRatioModifiers.h"

#include "common/session/ViewState.h"

#include <cmath>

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
