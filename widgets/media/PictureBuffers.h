#pragma once

#include "widgets/media/PixelPool.h"

#include <memory>

struct AVCodecContext;
struct AVFrame;

/// Has a decoder of FFmpeg write its pictures into a PixelPool.
class PictureBuffers
{
public:
    /// Before the decoder is opened; it must be closed before this object goes. Its pictures may stay.
    void Serve(AVCodecContext& codec);

private:
    static int Fill(AVCodecContext* codec, AVFrame* frame, int flags);

    std::unique_ptr<PixelPool> pool;
    size_t size = 0;
};
