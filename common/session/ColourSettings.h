#pragma once

#include <string>

/// The levels that the pixels of a film are taken to have. Files and protocol lines carry the numbers.
enum ColourRange : int { ColourRange_AsInFile = 0, ColourRange_Video = 1, ColourRange_Full = 2 };

/// What is shown of a picture. Files and protocol lines carry the numbers.
enum ColourChannels : int {
    Channels_All = 0,
    Channels_Red = 1,
    Channels_Green = 2,
    Channels_Blue = 3,
    Channels_Greyscale = 4
};

/// The colour grading of an item. Multipliers, brightness, saturation, gamma and contrast are natural
/// logarithms of their factors, so that everything at 0 changes nothing.
struct ColourSettings {
    std::string lutPath; ///< a 3-D LUT file of this client; never sent
    ColourRange colourRange = ColourRange_AsInFile;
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
    ColourChannels activeChannels = Channels_All;

    bool operator==(const ColourSettings&) const = default;
};
