#pragma once

#include "common/foundations/ViewingModes.h"

/// How far apart the two pictures of a stereo display lie, and which eye sees which. Shared by the session.
struct StereoDisplaySettings {
    float imageConvergence = 0;
    float overlayConvergence = 0.5f;
    StereoEyes eyes = StereoEyes_Both;

    bool operator==(const StereoDisplaySettings&) const = default;
};
