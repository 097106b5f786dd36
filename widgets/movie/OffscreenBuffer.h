#pragma once

#include "common/graphics/PictureGeometry.h"

/// A GL context that needs no window, with a pixel buffer to paint into. It shares nothing with the movie
/// window, not even the connection to the display, so any thread may paint here while the screen goes on. One
/// thread at a time.
class OffscreenBuffer
{
public:
    OffscreenBuffer();
    ~OffscreenBuffer();
    OffscreenBuffer(const OffscreenBuffer&) = delete;
    OffscreenBuffer& operator=(const OffscreenBuffer&) = delete;

    /// Makes the context current on this thread, with a pixel buffer of that size. False when there is no GL
    /// or no such buffer.
    bool Enter(PixelSize size);
    void Leave();

private:
    void* configuration = nullptr;
    void* context = nullptr;
    unsigned long buffer = 0;
    PixelSize bufferSize;
};
