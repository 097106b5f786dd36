#include "widgets/media/SoundDecoder.h"

#include "widgets/media/FfmpegPointers.h"

extern "C" {
#include <libavutil/opt.h>
#include <libswresample/swresample.h>
}

#include <algorithm>
#include <utility>
#include <vector>

static constexpr int channels = 2;

struct ResamplerDeleter {
    void operator()(SwrContext* resampler) const { swr_free(&resampler); }
};

struct SoundDecoder::Codec {
    CodecPointer context;
    FramePointer frame{av_frame_alloc()};
    std::unique_ptr<SwrContext, ResamplerDeleter> resampler;
    std::array<int, 3> kind{}; ///< of the frames that it takes: joined films change it on the way
    int passage = 0;
    double next = 0; ///< the time after the last chunk, for packets without one
};

SoundDecoder::SoundDecoder(const AVStream& stream, double start, int rate)
    : stream(stream), start(start), rate(rate)
{
}

SoundDecoder::~SoundDecoder() = default;

void SoundDecoder::Rest()
{
    codec.reset();
}

bool SoundDecoder::OpenCodec()
{
    if (codec)
        return true;
    const AVCodec* decoder = avcodec_find_decoder(stream.codecpar->codec_id);
    if (!decoder || rate <= 0)
        return false;
    auto opened = std::make_unique<Codec>();
    opened->context.reset(avcodec_alloc_context3(decoder));
    AVCodecContext* context = opened->context.get();
    if (!context || avcodec_parameters_to_context(context, stream.codecpar) < 0)
        return false;
    context->pkt_timebase = stream.time_base;
    if (avcodec_open2(context, decoder, nullptr) < 0)
        return false;
    codec = std::move(opened);
    return true;
}

void SoundDecoder::Decode(const AVPacket& packet, int passage, const std::function<void(SoundChunk)>& give)
{
    if (!OpenCodec())
        return;
    if (codec->passage != passage)
        avcodec_flush_buffers(codec->context.get());
    codec->passage = passage;
    if (avcodec_send_packet(codec->context.get(), &packet) < 0)
        return;
    while (avcodec_receive_frame(codec->context.get(), codec->frame.get()) == 0) {
        if (SoundChunk chunk = MakeChunk(); !chunk.samples.empty())
            give(std::move(chunk));
    }
}

/// Tracks of many channels may not tell which is which. The first eight are heard: the rest holds other
/// mixes.
static void MixFirstChannels(SwrContext* resampler, int count)
{
    AVChannelLayout unknown{};
    unknown.order = AV_CHANNEL_ORDER_UNSPEC;
    unknown.nb_channels = count;
    av_opt_set_chlayout(resampler, "in_chlayout", &unknown, 0);
    constexpr double full = 0.32, side = full * 0.7071; // all at once stay below the loudest
    constexpr std::array<double, 8> left{full, 0, side, 0, side, 0, side, 0};
    constexpr std::array<double, 8> right{0, full, side, 0, 0, side, 0, side};
    std::vector<double> shares(static_cast<size_t>(count) * channels);
    const size_t heard = std::min(left.size(), static_cast<size_t>(count));
    std::copy_n(left.begin(), heard, shares.begin());
    std::copy_n(right.begin(), heard, shares.begin() + count);
    swr_set_matrix(resampler, shares.data(), count);
}

bool SoundDecoder::MakeResampler()
{
    const AVFrame& frame = *codec->frame;
    const std::array<int, 3> kind{frame.ch_layout.nb_channels, frame.format, frame.sample_rate};
    if (codec->resampler && codec->kind == kind)
        return true;
    codec->kind = kind;
    AVChannelLayout stereo = AV_CHANNEL_LAYOUT_STEREO;
    AVChannelLayout source{};
    if (frame.ch_layout.order == AV_CHANNEL_ORDER_UNSPEC)
        av_channel_layout_default(&source, frame.ch_layout.nb_channels);
    else
        av_channel_layout_copy(&source, &frame.ch_layout);
    SwrContext* made = nullptr;
    swr_alloc_set_opts2(&made, &stereo, AV_SAMPLE_FMT_S16, rate, &source,
                        static_cast<AVSampleFormat>(frame.format), frame.sample_rate, 0, nullptr);
    av_channel_layout_uninit(&source);
    codec->resampler.reset(made);
    if (made && swr_init(made) < 0) {
        MixFirstChannels(made, frame.ch_layout.nb_channels);
        if (swr_init(made) < 0)
            codec->resampler.reset();
    }
    return codec->resampler != nullptr;
}

/// Of the decoded frame; no samples when there are none.
SoundChunk SoundDecoder::MakeChunk()
{
    if (!MakeResampler())
        return {};
    const AVFrame& frame = *codec->frame;
    SoundChunk chunk;
    const int room = swr_get_out_samples(codec->resampler.get(), frame.nb_samples);
    chunk.samples.resize(static_cast<size_t>(std::max(room, 0)) * channels);
    auto* target = reinterpret_cast<uint8_t*>(chunk.samples.data());
    const int count = swr_convert(codec->resampler.get(), &target, room,
                                  const_cast<const uint8_t**>(frame.extended_data), frame.nb_samples);
    chunk.samples.resize(static_cast<size_t>(std::max(count, 0)) * channels);
    const int64_t stamp = frame.best_effort_timestamp;
    const double unit = av_q2d(stream.time_base) * 1000;
    chunk.time = stamp == AV_NOPTS_VALUE ? codec->next : static_cast<double>(stamp) * unit - start;
    codec->next = chunk.time + std::max(count, 0) * 1000.0 / rate;
    chunk.end = codec->next;
    chunk.passage = codec->passage;
    return chunk;
}
