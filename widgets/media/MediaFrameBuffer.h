#pragma once

#include <array>
#include <memory>
#include <string_view>

/// The pixels of one frame on their way to the graphics card. The record shares the memory that it points
/// into, so the back-end may go on to the next frame, drop this one from its cache or close, while it is
/// uploaded.
struct MediaFrameBuffer {
    enum class Format {
        None,      ///< there is no frame yet
        Bgr8,      ///< 3 bytes a pixel
        Bgrx8,     ///< 4 bytes a pixel, the last one unused: ten times as fast to upload with software GL
        BgrHalf,   ///< 3 half floats
        RgbFloat,  ///< 3 floats
        RgbaFloat, ///< 4 floats
        Yuv, ///< three planes with a byte a sample; only for a screen that turns them into colours itself
    };
    struct Plane {
        const unsigned char* data = nullptr; ///< the first row in memory
        int pitch = 0;                       ///< bytes from one row to the next, padding included
        int width = 0;                       ///< in samples; those of the colours of a YUV frame are smaller
        int height = 0;
    };
    /// How the samples of a YUV frame become colours.
    struct YuvCoding {
        bool fullRange = true;    ///< levels from 0 to 255 instead of 16 to 235
        float redWeight = 0.299f; ///< its share in the luma
        float blueWeight = 0.114f;
        int chromaWidth = 1; ///< in pixels, of one sample of the colours
        int chromaHeight = 1;
    };

    Format format = Format::None;
    int frame = 0; ///< its number in the media
    int width = 0; ///< of the picture, in pixels
    int height = 0;
    bool bottomUp = false; ///< the first row in memory is the lowest one of the picture
    YuvCoding yuv;
    /// Of a frame that says it is an HDR one; the installed colour configuration has a space of that name.
    std::string_view hdrColourSpace;
    std::array<Plane, 3> planes; ///< all formats but YUV have one
    std::shared_ptr<const void> memory;

    explicit operator bool() const { return format != Format::None && planes[0].data; }
};

constexpr int BytesPerPixel(MediaFrameBuffer::Format format)
{
    switch (format) {
    case MediaFrameBuffer::Format::None:
        return 0;
    case MediaFrameBuffer::Format::Yuv:
        return 1; // of each plane
    case MediaFrameBuffer::Format::Bgr8:
        return 3;
    case MediaFrameBuffer::Format::Bgrx8:
        return 4;
    case MediaFrameBuffer::Format::BgrHalf:
        return 6;
    case MediaFrameBuffer::Format::RgbFloat:
        return 12;
    case MediaFrameBuffer::Format::RgbaFloat:
        return 16;
    }
    return 0;
}
