#pragma once

#include <string>

/// The colour grading of an item. Multipliers, brightness, saturation, gamma and contrast are natural
/// logarithms of their factors, so that everything at 0 changes nothing.
struct ColourSettings {
    std::string lutPath; ///< a 3-D LUT file of this client; never sent
    int colourRange = 0; ///< 0 as the file says, 1 video levels, 2 full range
    bool linearToLog = false;
    bool applyColourGradingLUTToAllMovies = false; ///< never sent
    bool applyColourGradingChangesToAllMovies = false;
    float offsetAll = 0, offsetRed = 0, offsetGreen = 0, offsetBlue = 0;
    float multiplierRed = 0, multiplierGreen = 0, multiplierBlue = 0;
    float saturation = 0;
    float tint = 0; ///< turns the hue
    bool invert = false;
    float brightness = 0; ///< of all channels
    float gamma = 0;
    float contrast = 0;
    bool enabled = true;
    int activeChannels = 0; ///< 0 all, 1 red, 2 green, 3 blue, 4 greyscale

    bool operator==(const ColourSettings&) const = default;
};
