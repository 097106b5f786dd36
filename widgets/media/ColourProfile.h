// The colour profile that a file brings along: telephones and drawing tablets save colours that the usual
// screen doesn't have, and pages for print tell how much of each ink they take. Any thread.
#pragma once

#include "widgets/media/ImageFile.h"

#include <array>
#include <optional>

struct FIICCPROFILE;

/// How the numbers of a picture in RGB become those of a usual screen (sRGB).
struct ColourProfile {
    /// What each number of each channel adds to the screen's red, green and blue light, which goes up to
    /// 65535. The fourth lets the processor add all of them at once.
    std::array<std::array<std::array<float, 4>, 256>, 3> light;

    /// Nothing for damaged profiles, those of printers and scanners, and those with the screen's own
    /// primaries: what was taken from a film tells the film's curve, and would no longer look like it.
    static std::optional<ColourProfile> Read(const FIICCPROFILE& file);
    /// To colours of 8 or 16 bits a channel; false for any other picture.
    bool Apply(FIBITMAP* picture) const;
};

bool IsInInks(FIBITMAP* bitmap); ///< cyan, magenta, yellow and black
/// What the inks of a picture look like on the screen, with 24 bits a pixel. Without a sound profile they are
/// taken for perfect ones.
Image ShowInks(FIBITMAP* inks);
