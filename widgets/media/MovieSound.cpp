#include "widgets/media/MovieSound.h"

#include "widgets/media/FfmpegPointers.h"
#include "widgets/media/PlaybackClock.h"
#include "widgets/media/SoundCard.h"

extern "C" {
#include <libswresample/swresample.h>
}

#include <SDL.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

static constexpr int channels = 2;
static constexpr int bufferSize = 1024; // samples that the card takes at once
static constexpr double tolerance = 15; // milliseconds, less than half a frame at 30 a second

struct ResamplerDeleter {
    void operator()(SwrContext* resampler) const { swr_free(&resampler); }
};

struct MovieSound::Codec {
    CodecPointer context;
    FramePointer frame{av_frame_alloc()};
    std::unique_ptr<SwrContext, ResamplerDeleter> resampler;
    std::array<int, 3> kind{}; ///< of the frames that it takes: joined films change it on the way
    int passage = 0;
    double next = 0; ///< the time after the last chunk, for packets without one
};

MovieSound::MovieSound(const AVStream& stream, double start, PlaybackClock& clock)
    : stream(stream), start(start), clock(clock), rate(stream.codecpar->sample_rate)
{
}

MovieSound::~MovieSound()
{
    Close();
}

// -- Opening

void MovieSound::Open()
{
    if (card)
        return;
    const auto fill = [this](unsigned char* samples, int length) { OnCardAsks(this, samples, length); };
    const auto mute = [this] {
        const std::lock_guard guard(lock);
        isMute = true;
        chunks.clear();
    };
    card = std::make_unique<SoundCard>(rate, channels, bufferSize, SoundCard::Listener{fill, mute});
}

void MovieSound::Close()
{
    card.reset();
    codec.reset();
    const std::lock_guard guard(lock);
    chunks.clear();
    isMute = false;
}

bool MovieSound::OpenCodec()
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

// -- The film's side

void MovieSound::Decode(const AVPacket& packet, int packetPassage)
{
    if (!OpenCodec())
        return;
    if (codec->passage != packetPassage)
        avcodec_flush_buffers(codec->context.get());
    codec->passage = packetPassage;
    if (avcodec_send_packet(codec->context.get(), &packet) < 0)
        return;
    while (avcodec_receive_frame(codec->context.get(), codec->frame.get()) == 0)
        AddChunk();
}

void MovieSound::AddChunk()
{
    const AVFrame& frame = *codec->frame;
    const std::array<int, 3> kind{frame.ch_layout.nb_channels, frame.format, frame.sample_rate};
    if (!codec->resampler || codec->kind != kind) {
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
        if (!made || swr_init(made) < 0) {
            codec->resampler.reset();
            return;
        }
    }
    Chunk chunk;
    const int room = swr_get_out_samples(codec->resampler.get(), frame.nb_samples);
    chunk.samples.resize(static_cast<size_t>(std::max(room, 0)) * channels);
    auto* target = reinterpret_cast<uint8_t*>(chunk.samples.data());
    const int count = swr_convert(codec->resampler.get(), &target, room,
                                  const_cast<const uint8_t**>(frame.extended_data), frame.nb_samples);
    if (count <= 0)
        return;
    chunk.samples.resize(static_cast<size_t>(count) * channels);
    const int64_t stamp = frame.best_effort_timestamp;
    const double unit = av_q2d(stream.time_base) * 1000;
    chunk.time = stamp == AV_NOPTS_VALUE ? codec->next : static_cast<double>(stamp) * unit - start;
    codec->next = chunk.time + count * 1000.0 / rate;
    chunk.end = codec->next;
    chunk.passage = codec->passage;

    const std::lock_guard guard(lock);
    if (chunk.passage < passage || isMute)
        return;
    chunks.push_back(std::move(chunk));
    constexpr double memory = 20000; // milliseconds behind, for steps back and short loops
    const auto isOld = [&](const Chunk& each) {
        return each.passage < passage || (each.passage == passage && each.end < clock.GetTime() - memory);
    };
    while (!chunks.empty() && isOld(chunks.front()))
        DropFirst();
}

void MovieSound::DropFirst()
{
    chunks.pop_front();
    if (place > 0)
        --place;
    else
        inStep = false;
}

void MovieSound::SetPassage(int newPassage)
{
    const std::lock_guard guard(lock);
    if (passage == newPassage)
        return;
    passage = newPassage;
    inStep = false;
    while (!chunks.empty() && chunks.front().passage < passage)
        DropFirst();
}

void MovieSound::SetPlaying(bool on)
{
    const std::lock_guard guard(lock);
    if (!on)
        inStep = false;
    playing = on;
    partStart = -std::numeric_limits<double>::infinity();
    partEnd = -partStart;
}

void MovieSound::PlayPart(double from, double to)
{
    const std::lock_guard guard(lock);
    playing = true;
    partStart = from;
    partEnd = to;
}

void MovieSound::SetVolume(int level)
{
    volume = std::clamp(level, 0, SDL_MIX_MAXVOLUME);
}

// -- The sound card's side

void MovieSound::OnCardAsks(void* self, unsigned char* stream, int length)
{
    auto& sound = *static_cast<MovieSound*>(self);
    sound.Fill(reinterpret_cast<int16_t*>(stream), length / int(sizeof(int16_t)) / channels,
               sound.clock.GetTime() + sound.GetBufferTime()); // one is still being heard
}

double MovieSound::GetBufferTime() const
{
    return rate > 0 ? bufferSize * 1000.0 / rate : 0;
}

/// Goes to the sound of that time. The number of silent samples before it, at most `limit`; `limit` when
/// there is none.
int MovieSound::FindPlace(double time, int limit)
{
    const double perMillisecond = rate / 1000.0;
    const auto found = std::find_if(chunks.begin(), chunks.end(), [&](const Chunk& chunk) {
        return chunk.passage == passage && chunk.end > time + 0.5 / perMillisecond;
    });
    if (found == chunks.end())
        return limit;
    place = static_cast<size_t>(found - chunks.begin());
    const auto offset = static_cast<int64_t>(std::llround((time - found->time) * perMillisecond));
    used = static_cast<int>(std::max<int64_t>(offset, 0));
    inStep = -offset < limit;
    return static_cast<int>(std::clamp<int64_t>(-offset, 0, limit));
}

void MovieSound::Fill(int16_t* samples, int count, double heard)
{
    std::fill_n(samples, count * channels, int16_t{0});
    const std::lock_guard guard(lock);
    if (!playing)
        return;
    const double perMillisecond = rate / 1000.0;
    const auto findSample = [&](double time) {
        return static_cast<int>(std::clamp((time - heard) * perMillisecond, 0.0, double(count)));
    };
    const int end = findSample(partEnd);
    for (int written = findSample(partStart); written < end;) {
        const double now = heard + written / perMillisecond;
        const bool isThere = inStep && place < chunks.size() && chunks[place].passage == passage;
        const double ahead = isThere ? chunks[place].time + used / perMillisecond - now : 0;
        if (!isThere || std::abs(ahead) > tolerance) {
            written += FindPlace(now, end - written);
            if (written >= end)
                return;
        } else if (written == 0) {
            clock.Move(std::clamp(ahead * 0.02, -0.1, 0.1));
        }
        const Chunk& chunk = chunks[place];
        const int length = static_cast<int>(chunk.samples.size()) / channels;
        const int taken = std::min(length - used, end - written);
        if (taken > 0)
            SDL_MixAudioFormat(reinterpret_cast<uint8_t*>(samples + written * channels),
                               reinterpret_cast<const uint8_t*>(chunk.samples.data() + used * channels),
                               AUDIO_S16SYS, static_cast<uint32_t>(taken) * channels * sizeof(int16_t),
                               volume);
        written += std::max(taken, 0);
        used += std::max(taken, 0);
        if (used >= length) {
            ++place;
            used = 0;
        }
    }
}
