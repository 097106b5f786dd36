#pragma once

#include <compare>
#include <cstdint>

/// No item. Read as a signed number it is -1.
constexpr uint32_t MovieIndex_Invalid = 0xFFFFFFFF;

/// One frame of one media item of the session. Sorted by item, then frame.
struct FrameIdentifier {
    uint32_t movieIndex = MovieIndex_Invalid;
    int frame = -1;

    auto operator<=>(const FrameIdentifier&) const = default;
};
