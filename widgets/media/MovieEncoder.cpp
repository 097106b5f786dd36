#include "widgets/media/MovieEncoder.h"

#include "common/foundations/Files.h"
#include "common/foundations/Log.h"
#include "widgets/media/FfmpegPointers.h"

extern "C" {
#include <libavutil/opt.h>
#include <libswscale/swscale.h>
}

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdio>

struct MovieEncoder::Output {
    ~Output()
    {
        sws_freeContext(scaler);
        if (format)
            avio_closep(&format->pb);
        avformat_free_context(format);
        if (!unfinishedFile.empty())
            std::remove(unfinishedFile.c_str());
    }

    bool OpenCodec(int width, int height, AVRational rate);
    bool OpenFile(const std::string& path);
    bool Convert(const Picture& picture);
    int64_t GetNextTime() const;
    bool Encode(const AVFrame* next);

    AVFormatContext* format = nullptr;
    AVStream* stream = nullptr;
    SwsContext* scaler = nullptr;
    CodecPointer codec;
    FramePointer frame{av_frame_alloc()};
    PacketPointer packet{av_packet_alloc()};
    std::vector<int64_t> times; ///< in milliseconds; empty when the frames keep to the rate
    size_t frameCount = 0;
    std::string unfinishedFile, finishedFile;
};

/// Broadcasters' rates are a thousandth below whole ones.
static AVRational ToFraction(double rate)
{
    constexpr int highest = 65535; // that MPEG-4 can store
    constexpr double rounding = 1e-5;
    if (!(rate > 0 && rate < 1000))
        return {rate > 0 ? 1000 : 1, 1};
    const AVRational broadcast{static_cast<int>(std::lround(rate * 1.001)) * 1000, 1001};
    AVRational fraction =
        std::abs(av_q2d(broadcast) / rate - 1) < rounding ? broadcast : av_d2q(rate, highest);
    av_reduce(&fraction.num, &fraction.den, fraction.num, fraction.den, highest);
    return fraction;
}

/// By half a frame, somewhere.
static bool DepartFromRate(const std::vector<int64_t>& times, AVRational rate)
{
    const double frameLength = 1000 * av_q2d(av_inv_q(rate));
    const auto departs = [&](const int64_t& time) {
        const auto frame = static_cast<double>(&time - times.data());
        return std::abs(static_cast<double>(time - times.front()) - frame * frameLength) > frameLength / 2;
    };
    return std::ranges::any_of(times, departs);
}

bool MovieEncoder::Output::OpenCodec(int width, int height, AVRational rate)
{
    const bool isEven = width % 2 == 0 && height % 2 == 0;
    const AVCodec* const encoder = avcodec_find_encoder(isEven ? AV_CODEC_ID_H264 : AV_CODEC_ID_MPEG4);
    codec.reset(encoder ? avcodec_alloc_context3(encoder) : nullptr);
    if (!codec)
        return false;
    codec->width = width;
    codec->height = height;
    codec->pix_fmt = AV_PIX_FMT_YUV420P;
    codec->time_base = times.empty() ? av_inv_q(rate) : AVRational{1, 1000};
    codec->framerate = rate;
    // Frames that are stored out of turn would muddle the length of the last ones.
    if (!times.empty())
        codec->max_b_frames = 0;
    codec->thread_count = 0; // as many as there are processors
    codec->color_range = AVCOL_RANGE_MPEG;
    codec->colorspace = AVCOL_SPC_BT709;
    codec->color_primaries = AVCOL_PRI_BT709;
    codec->color_trc = AVCOL_TRC_BT709;
    if (format->oformat->flags & AVFMT_GLOBALHEADER)
        codec->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
    if (isEven) {
        av_opt_set(codec->priv_data, "preset", "slow", 0);
        av_opt_set(codec->priv_data, "crf", "20", 0);
        constexpr int64_t largest = 4096 * 2304;
        if (int64_t{width} * height > largest) { // it would hold back 80 frames: 12 GB of 8K
            av_opt_set(codec->priv_data, "rc-lookahead", "6", 0);
            codec->thread_type = FF_THREAD_SLICE;
        }
    } else { // a fixed quality: the library's own 200 kbit/s would leave nothing of a thin line
        codec->flags |= AV_CODEC_FLAG_QSCALE;
        codec->global_quality = 2 * FF_QP2LAMBDA;
    }
    frame->width = width;
    frame->height = height;
    frame->format = codec->pix_fmt;
    frame->quality = codec->global_quality;
    return avcodec_open2(codec.get(), encoder, nullptr) >= 0 && av_frame_get_buffer(frame.get(), 0) >= 0;
}

bool MovieEncoder::Output::OpenFile(const std::string& path)
{
    stream = avformat_new_stream(format, nullptr);
    if (!stream || avcodec_parameters_from_context(stream->codecpar, codec.get()) < 0)
        return false;
    stream->time_base = codec->time_base;
    stream->avg_frame_rate = codec->framerate;
    const std::string partPath = path + ".part";
    if (avio_open(&format->pb, ("file:" + partPath).c_str(), AVIO_FLAG_WRITE) < 0)
        return false;
    unfinishedFile = partPath;
    finishedFile = path;
    return avformat_write_header(format, nullptr) >= 0;
}

bool MovieEncoder::Output::Convert(const Picture& picture)
{
    // The library works out colours for pairs of pixels. The last one of an odd row would be paired with the
    // first one of the next row.
    const int byPixel = picture.width % 2 == 0 ? 0 : SWS_FULL_CHR_H_INP;
    scaler = sws_getCachedContext(scaler, picture.width, picture.height, AV_PIX_FMT_RGBA, codec->width,
                                  codec->height, codec->pix_fmt, SWS_BILINEAR | SWS_ACCURATE_RND | byPixel,
                                  nullptr, nullptr, nullptr);
    if (!scaler || av_frame_make_writable(frame.get()) < 0)
        return false;
    constexpr int one = 1 << 16;
    const int* const matrix = sws_getCoefficients(codec->colorspace); // the one that the film is tagged with
    sws_setColorspaceDetails(scaler, matrix, 1, matrix, 0, 0, one, one);
    const uint8_t* const planes[4] = {picture.topRow};
    const int pitches[4] = {picture.pitch};
    frame->pts = GetNextTime();
    ++frameCount;
    return sws_scale(scaler, planes, pitches, 0, picture.height, frame->data, frame->linesize) > 0;
}

/// In the units of the encoder, which refuses two frames with one time.
int64_t MovieEncoder::Output::GetNextTime() const
{
    if (times.empty())
        return static_cast<int64_t>(frameCount);
    const int64_t time = times[std::min(frameCount, times.size() - 1)] - times.front();
    return frameCount == 0 ? time : std::max(time, frame->pts + 1);
}

/// Without a frame the encoder gives those that it has held back.
bool MovieEncoder::Output::Encode(const AVFrame* next)
{
    int result = avcodec_send_frame(codec.get(), next);
    while (result >= 0) {
        result = avcodec_receive_packet(codec.get(), packet.get());
        if (result == AVERROR(EAGAIN) || result == AVERROR_EOF)
            return true;
        if (result < 0)
            break;
        packet->stream_index = stream->index;
        // Or the last frame has no time and players leave it out.
        packet->duration =
            std::max<int64_t>(av_rescale_q(1, av_inv_q(codec->framerate), codec->time_base), 1);
        av_packet_rescale_ts(packet.get(), codec->time_base, stream->time_base);
        result = av_interleaved_write_frame(format, packet.get());
    }
    return false;
}

MovieEncoder::MovieEncoder() = default;
MovieEncoder::~MovieEncoder() = default;

bool MovieEncoder::Check(bool succeeded)
{
    if (!succeeded && output) {
        LogLine("A film could not be written. " + output->unfinishedFile);
        output.reset();
    }
    return succeeded;
}

bool MovieEncoder::StartExport(const std::string& path, int width, int height, double frameRate,
                               const std::vector<int64_t>& times)
{
    output = std::make_unique<Output>();
    const AVRational rate = ToFraction(frameRate);
    if (DepartFromRate(times, rate))
        output->times = times;
    const std::string kind =
        "film." + GetFileExtension(path); // a "%d" in the name would mean single pictures
    return Check(width > 0 && height > 0 && output->frame && output->packet &&
                 avformat_alloc_output_context2(&output->format, nullptr, nullptr, kind.c_str()) >= 0 &&
                 output->OpenCodec(width, height, rate) && output->OpenFile(path));
}

bool MovieEncoder::ExportFrame(const Picture& picture)
{
    return Check(output && output->Convert(picture) && output->Encode(output->frame.get()));
}

bool MovieEncoder::FinishExport()
{
    if (!Check(output && output->Encode(nullptr) && av_write_trailer(output->format) >= 0 &&
               output->format->pb->error == 0 && avio_closep(&output->format->pb) >= 0 &&
               std::rename(output->unfinishedFile.c_str(), output->finishedFile.c_str()) == 0))
        return false;
    output->unfinishedFile.clear();
    output.reset();
    return true;
}
