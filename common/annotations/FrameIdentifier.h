#pragma once

#include "common/annotations/MovieIndex.h"

#include <compare>
#include <cstdint>

/// One frame of one media item of the session. Sorted by item, then frame.
struct FrameIdentifier {
    MovieIndex movieIndex = MovieIndex_Invalid;
    int frame = -1;

    auto operator<=>(const FrameIdentifier&) const = default;
};
