#pragma once

#include <cstdint>
#include <vector>

/// A table of colours, four floats each: red, green, blue, alpha.
struct LutBuffer {
    uint32_t size = 0; ///< entries, or points on each side of a cube, in which red varies fastest
    std::vector<float> data;
};
