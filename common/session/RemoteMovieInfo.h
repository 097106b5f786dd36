#pragma once

#include "common/annotations/MovieIndex.h"

#include <cstdint>
#include <string>

/// What everybody was told last about an item's media, from the copy of whoever told it. Somebody who had no
/// copy has told the item's number, and no size.
struct RemoteMovieInfo {
    MovieIndex movieIndex; ///< none as long as nothing was told
    int width = 0;         ///< session files tell it, too
    int height = 0;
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
