// Hue, saturation and brightness in eight bits each, as the colour picker counts them.
#pragma once

struct Rgb {
    int red = 0, green = 0, blue = 0; ///< 0 to 255

    bool operator==(const Rgb&) const = default;
};

struct Hsv {
    int hue = 0; ///< 256 steps are a full turn from red; any number will do
    int saturation = 0, value = 0;

    bool operator==(const Hsv&) const = default;
};

/// Both cut fractions off, so the way there and back may end a step or two beside the start.
Rgb HsvToRgb(Hsv colour);
Hsv RgbToHsv(Rgb colour);
