/*
 * Works on single colours or channels and holds no state beyond the four coefficients that
 * TintRotation computes once and applies to each colour. The two HSV conversions are a pair: a
 * caller can go to hue, saturation and value, change one of them and convert back.
 */
#include "colourGlue/Nodes/ColourFormulas.h"

#include <algorithm>
#include <cmath>

double contrastCurve(double x, double exponent)
{
    // Each half is scaled to [0, 1], raised to the exponent and scaled back: with exponent 2, 0.25
    // gives 0.125 and 0.75 gives 0.875.
    if (x >= 0 && x < 0.5)
        return 0.5 * std::pow(2 * x, exponent);
    if (x > 0.5)
        return 1 - 0.5 * std::pow(2 * (1 - x), exponent);
    return x;
}

HsvColour rgbToHsvDegrees(const TripleRGB& colour)
{
    const auto [red, green, blue] = colour;
    const double largest = std::max({red, green, blue});
    const double range = largest - std::min({red, green, blue});
    // Returns before range / largest would divide zero by zero.
    if (largest == 0)
        return {-1, 0, 0};
    double hue = 0;
    if (red >= green && red >= blue)
        hue = (green - blue) / range;
    else if (green >= red && green >= blue)
        hue = 2 + (blue - red) / range;
    else
        hue = 4 + (red - green) / range;
    hue *= 60;
    // Only the red case can give a negative hue: (1, 0, 0.5) gives -30, hence 330.
    return {hue < 0 ? hue + 360 : hue, range / largest, largest};
}

TripleRGB hsvDegreesToRgb(const HsvColour& colour)
{
    const auto [hue, saturation, value] = colour;
    // Must come before the hue is used, since a grey arrives with NaN there.
    if (saturation == 0)
        return {value, value, value};
    const double sector = std::floor(hue / 60);
    const double fraction = hue / 60 - sector;
    const double low = value * (1 - saturation);
    const double falling = value * (1 - saturation * fraction);
    const double rising = value * (1 - saturation * (1 - fraction));
    if (sector == 0)
        return {value, rising, low};
    if (sector == 1)
        return {falling, value, low};
    if (sector == 2)
        return {low, value, rising};
    if (sector == 3)
        return {low, falling, value};
    if (sector == 4)
        return {rising, low, value};
    return {value, low, falling};
}

TintRotation::TintRotation(double halfTurns)
{
    constexpr double pi = 3.1415927410125732; // of single precision
    constexpr float third = 0.33333334f;
    const double angle = halfTurns * 180 * pi / 180;
    const auto cosine = static_cast<float>(std::cos(angle));
    const auto sine = static_cast<float>(std::sin(angle));
    // With halfTurns at 2/3, shared and offAxis are both about 0.5, so up and the diagonals are
    // about 0 and down is about 1: red moves to green, green to blue and blue to red.
    const float shared = (1 - cosine) * third;
    const float offAxis = sine * std::sqrt(third);
    diagonalRed = (1 - cosine) / 3 + cosine;
    diagonal = shared + cosine;
    up = shared - offAxis;
    down = shared + offAxis;
}

TripleRGB TintRotation::operator()(const TripleRGB& colour) const
{
    const auto red = static_cast<float>(colour.red);
    const auto green = static_cast<float>(colour.green);
    const auto blue = static_cast<float>(colour.blue);
    const auto clamp = [](float x) { return x <= 0 ? 0 : x > 255 ? 255 : x; };
    return {clamp(green * up + red * diagonalRed + blue * down),
            clamp(green * diagonal + red * down + blue * up),
            clamp(green * down + red * up + blue * diagonal)};
}

double linToLog(double x)
{
    // An x of 1 has density 0 and gives 685 / 1023, about 0.67; from about 13.5 upwards the result
    // stays at 1.
    const double density = std::log(0.9892 * x + 0.0108) / std::log(10.0);
    return std::min(std::max((300 * density + 685) / 1023, 0.0), 1.0);
}
