// Samples of 32-bit floats in less precision.
#pragma once

#include <Imath/half.h>

#include <algorithm>
#include <cmath>
#include <cstdint>

/// Cut to 0 … 1. What is not a number becomes 0.
inline unsigned char ToByte(float value)
{
    return value > 0 ? static_cast<unsigned char>(std::min(value, 1.0f) * 255 + 0.5f) : 0;
}

/// The bits of a half float; what is too bright for one becomes 65504.
inline uint16_t ToHalf(float value)
{
    return std::isnan(value) ? 0 : Imath::half(std::clamp(value, -65504.0f, 65504.0f)).bits();
}

/// The shaders make black of what is infinite, such as the sun in half floats, and configurations spread what
/// is not a number to the other colours. That becomes 0.
inline float ToFinite(float value)
{
    return std::isnan(value) ? 0 : std::clamp(value, -1e9f, 1e9f);
}
