// Picture files for tests, made with FreeImage.
#pragma once

#include "widgets/media/ImageFile.h"

#include <FreeImage.h>

#include <string>

/// 24 bits a pixel, each pixel another colour; the first row of the file is the upper one.
inline Image MakePattern(int width, int height)
{
    Image image(FreeImage_Allocate(width, height, 24));
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            RGBQUAD colour{BYTE(x * 7 + y), BYTE(y * 11 + 5), BYTE(x ^ (y << 3)), 0};
            FreeImage_SetPixelColor(image.get(), x, height - 1 - y, &colour);
        }
    }
    return image;
}

inline std::string Save(const Image& image, FREE_IMAGE_FORMAT format, const std::string& path, int flags = 0)
{
    return FreeImage_Save(format, image.get(), path.c_str(), flags) ? path : "";
}
