#include "widgets/viewing/Hsv.h"

#include <algorithm>

Rgb HsvToRgb(Hsv colour)
{
    const int sixths = (colour.hue & 255) * 1536; // of a turn, with 16 bits of fraction
    const float fraction = static_cast<float>(sixths & 0xffff) / 65536;
    const float saturation = static_cast<float>(colour.saturation) / 255;
    const float value = static_cast<float>(colour.value) / 255;
    const int most = colour.value;
    const int least = static_cast<int>((1 - saturation) * value * 255);
    const int falling = static_cast<int>((1 - fraction * saturation) * value * 255);
    const int rising = static_cast<int>((1 - (1 - fraction) * saturation) * value * 255);
    const Rgb sectors[] = {{most, rising, least},  {falling, most, least}, {least, most, rising},
                           {least, falling, most}, {rising, least, most},  {most, least, falling}};
    return sectors[sixths >> 16];
}

Hsv RgbToHsv(Rgb colour)
{
    const auto [red, green, blue] = colour;
    const auto [least, most] = std::minmax({red, green, blue});
    const int span = most - least;
    if (span == 0)
        return {0, 0, most};
    const int hue = red == most     ? (green - blue) * 43 / span
                    : green == most ? (blue - red) * 43 / span + 85
                                    : (red - green) * 43 / span + 171;
    return {hue & 255, span * 255 / most, most};
}
