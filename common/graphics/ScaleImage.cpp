#include "common/graphics/ScaleImage.h"

#include <cstdint>
#include <cstring>
#include <vector>

void ScaleImageNearest(int bytesPerPixel, const ImageRows& source, unsigned char* destination, int width,
                       int height)
{
    if (width <= 0 || height <= 0 || !source.data)
        return;
    std::vector<size_t> offsets(width); // of the source pixel of each column
    for (int x = 0; x < width; ++x)
        offsets[x] = static_cast<size_t>(int64_t{x} * source.width / width) * bytesPerPixel;

    const size_t rowSize = size_t(width) * bytesPerPixel;
    int64_t previous = -1;
    for (int y = 0; y < height; ++y, destination += rowSize) {
        const int64_t row = int64_t{y} * source.height / height;
        if (row == previous) {
            std::memcpy(destination, destination - rowSize, rowSize);
            continue;
        }
        previous = row;
        const unsigned char* pixels = source.data + row * source.pitch;
        for (int x = 0; x < width; ++x)
            std::memcpy(destination + size_t(x) * bytesPerPixel, pixels + offsets[x], bytesPerPixel);
    }
}
