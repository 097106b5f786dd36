#pragma once

/// An image in memory: rows of pixels, `pitch` bytes from one to the next.
struct ImageRows {
    const unsigned char* data = nullptr;
    int width = 0;
    int height = 0;
    int pitch = 0;
};

/// Writes the image in another size, rows without padding: each pixel is the source pixel at its place. Room
/// for width × height pixels is the caller's.
void ScaleImageNearest(int bytesPerPixel, const ImageRows& source, unsigned char* destination, int width,
                       int height);
