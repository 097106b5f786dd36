#pragma once

#include "common/annotations/MovieIndex.h"

#include <cstdint>
#include <string>

/// What another participant has announced about an item's media, from their own copy.
struct RemoteMovieInfo {
    MovieIndex movieIndex = 0;
    int width = 0, height = 0;
    int totalFrames = 0;
    int durationScale = 0;
    int duration = 0; ///< in units of durationScale a second
    float framesPerSecond = 0;
    int64_t fileSize = 0;
    int shotgunVersionId = 0, shotgunProjectId = 0;
    std::string shotgunSource;
    std::string codecName;
    std::string fullPathFileName; ///< of their copy
};
