#pragma once

#include <string>
#include <vector>

/// A display transform as a shader needs it. It is never changed once made, so any thread may paint with it.
struct DisplayLut {
    /// A table in which the text looks colours up.
    struct Table {
        std::string sampler; ///< its name in the text
        int dimensions = 1;  ///< 1, 2 or 3
        int width = 1, height = 1, depth = 1;
        int channels = 3;     ///< 1 or 3
        bool filtered = true; ///< else the text mixes the entries itself
        std::vector<float> values;
    };

    /// GLSL 1.30 that declares the samplers and defines `vec4 OCIODisplay(vec4)`.
    std::string shaderText;
    std::vector<Table> tables;
};
