// The colour profile that a file brings along: telephones and drawing tablets save colours that the usual
// screen doesn't have. Any thread.
#pragma once

#include <array>
#include <optional>
#include <string_view>

struct FIBITMAP;

/// How the numbers of a picture in RGB become those of a usual screen (sRGB).
struct ColourProfile {
    std::array<std::array<float, 256>, 3> light; ///< of each number: linear, by channel
    std::array<std::array<float, 3>, 3> matrix;  ///< from this light to the screen's, row by row

    /// Nothing for damaged profiles, those of printers and scanners, and those with the screen's own
    /// primaries: what was taken from a film tells the film's curve, and would no longer look like it.
    static std::optional<ColourProfile> Read(std::string_view data);
    void Apply(FIBITMAP* picture) const; ///< of 24 bits a pixel
};
