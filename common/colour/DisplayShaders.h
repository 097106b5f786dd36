// The texts of the programs through which pictures are painted. A pixel goes this way: from YUV to RGB, the
// display transform, tint and saturation, the grading's 1-D table, the channel view, the inversion.
#pragma once

#include <compare>
#include <string>

struct DisplayLut;

/// Steps that a picture does not need are left out of its program: without a graphics card each one costs
/// frames.
struct ShaderSteps {
    /// From "texels_y", "texels_u" and "texels_v" with "chromaScale" and "yuvToRgb"; else from "texels".
    bool planar = false;
    /// With "tint" (cosine and sine of its angle), "saturation", "lut1d", "channels" and "invert".
    bool graded = false;

    auto operator<=>(const ShaderSteps&) const = default;
};

/// Takes places, texture coordinates and opacity as GL's fixed pipeline does, so it serves any shape.
std::string GetVertexShader();
/// `transform` is null for none.
std::string BuildFragmentShader(ShaderSteps steps, const DisplayLut* transform);
