#include "widgets/media/PictureBuffers.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavutil/imgutils.h>
#include <libavutil/pixdesc.h>
}

#include <algorithm>
#include <array>

void PictureBuffers::Serve(AVCodecContext& codec)
{
    codec.opaque = this;
    codec.get_buffer2 = &Fill;
#if LIBAVCODEC_VERSION_MAJOR < 60 // later ones take it for granted
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wdeprecated-declarations"
    codec.thread_safe_callbacks = 1;
#pragma GCC diagnostic pop
#endif
}

/// Called by the decoder's threads, one at a time.
int PictureBuffers::Fill(AVCodecContext* codec, AVFrame* frame, int flags)
{
    constexpr size_t padding = 128; // decoders read and write a little beyond the last line of each plane
    constexpr size_t planes = 4;
    const auto format = static_cast<AVPixelFormat>(frame->format);
    const AVPixFmtDescriptor* description = av_pix_fmt_desc_get(format);
    const bool isPlain =
        description && !(description->flags & (AV_PIX_FMT_FLAG_PAL | AV_PIX_FMT_FLAG_HWACCEL));
    if (codec->codec_type != AVMEDIA_TYPE_VIDEO || !isPlain ||
        !(codec->codec->capabilities & AV_CODEC_CAP_DR1))
        return avcodec_default_get_buffer2(codec, frame, flags);

    int width = frame->width;
    int height = frame->height;
    std::array<int, AV_NUM_DATA_POINTERS> alignments{};
    avcodec_align_dimensions2(codec, &width, &height, alignments.data());
    const auto isAligned = [&] {
        for (size_t plane = 0; plane < planes; ++plane) {
            if (frame->linesize[plane] % std::max(alignments[plane], 1) != 0)
                return false;
        }
        return true;
    };
    do {
        if (const int error = av_image_fill_linesizes(frame->linesize, format, width); error < 0)
            return error;
        width += width & ~(width - 1); // to the next multiple of a higher power of two
    } while (!isAligned());

    const int needed = av_image_fill_pointers(frame->data, format, height, nullptr, frame->linesize);
    if (needed < 0)
        return needed;
    auto& buffers = *static_cast<PictureBuffers*>(codec->opaque);
    if (const size_t size = static_cast<size_t>(needed) + planes * padding;
        !buffers.pool || buffers.size != size) {
        buffers.pool = std::make_unique<PixelPool>(size);
        buffers.size = size;
    }
    auto memory = std::make_unique<std::shared_ptr<unsigned char>>(buffers.pool->Get());
    if (!*memory)
        return AVERROR(ENOMEM);
    const auto release = [](void* owner, uint8_t*) {
        delete static_cast<std::shared_ptr<unsigned char>*>(owner);
    };
    frame->buf[0] = av_buffer_create(memory->get(), buffers.size, release, memory.get(), 0);
    if (!frame->buf[0])
        return AVERROR(ENOMEM);
    av_image_fill_pointers(frame->data, format, height, memory.release()->get(), frame->linesize);
    for (size_t plane = 1; plane < planes && frame->data[plane]; ++plane)
        frame->data[plane] += plane * padding;
    frame->extended_data = frame->data;
    return 0;
}
