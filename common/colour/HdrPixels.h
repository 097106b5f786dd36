#pragma once

#include <string_view>

/// Rows of pixels of three bytes: blue, green, red.
struct BgrPixels {
    unsigned char* data;
    int width, height;
    int pitch; ///< bytes from one row to the next
};

/// Gives the pixels of an HDR frame, in that colour space of the installed configuration, those of an
/// ordinary picture. For small pictures: on the screen the graphics card does it. They stay as they are when
/// the configuration is damaged. Any thread.
void ConvertHdrPixels(std::string_view colourSpace, const BgrPixels& pixels);
