#include "widgets/media/MovieSound.h"

#include "widgets/media/PlaybackClock.h"
#include "widgets/media/SoundCard.h"

#include <SDL.h>

#include <algorithm>
#include <cmath>
#include <utility>

static constexpr int channels = 2;
static constexpr int bufferSize = 1024; // samples that the card takes at once
static constexpr double tolerance = 15; // milliseconds, less than half a frame at 30 a second

MovieSound::MovieSound(PlaybackClock& clock, int rate) : clock(clock), rate(rate) {}

MovieSound::~MovieSound()
{
    Close();
}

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
    const std::lock_guard guard(lock);
    chunks.clear();
    isMute = inStep = false;
}

// -- The film's side

void MovieSound::Add(SoundChunk chunk)
{
    const std::lock_guard guard(lock);
    if (chunk.passage >= passage && !isMute)
        chunks.push_back(std::move(chunk));
}

void MovieSound::DropFirst()
{
    chunks.pop_front();
    if (place > 0)
        --place;
    else
        inStep = false;
}

void MovieSound::SetPlace(int shownPassage, double time)
{
    constexpr double memory = 20000; // milliseconds behind, for steps back and short loops
    const std::lock_guard guard(lock);
    passage = shownPassage;
    while (!chunks.empty() && (chunks.front().passage < passage ||
                               (chunks.front().passage == passage && chunks.front().end < time - memory)))
        DropFirst();
}

void MovieSound::Play(std::vector<Stretch> newStretches, double newEnd)
{
    const std::lock_guard guard(lock);
    stretches = std::move(newStretches);
    end = newEnd;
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

void MovieSound::Fill(int16_t* samples, int count, double heard)
{
    std::fill_n(samples, count * channels, int16_t{0});
    const double perMillisecond = rate / 1000.0;
    const std::lock_guard guard(lock);
    if (std::abs(next - heard) > tolerance) {
        next = heard;
        inStep = false;
    } else if (!stretches.empty()) {
        clock.Move(std::clamp((next - heard) * 0.02, -0.1, 0.1));
    }
    const double begin = std::exchange(next, next + count / perMillisecond);
    const auto findSample = [&](double moment) {
        return static_cast<int>(
            std::clamp(std::round((moment - begin) * perMillisecond), 0.0, static_cast<double>(count)));
    };
    for (size_t index = 0; index < stretches.size(); ++index) {
        const Stretch& stretch = stretches[index];
        const int first = findSample(stretch.moment);
        const int last =
            findSample(index + 1 < stretches.size() ? std::min(stretches[index + 1].moment, end) : end);
        if (first < last)
            Mix(samples + first * channels, last - first, stretch, begin + first / perMillisecond);
    }
}

void MovieSound::Mix(int16_t* samples, int count, const Stretch& stretch, double moment)
{
    const double perMillisecond = rate / 1000.0;
    for (int written = 0; written < count;) {
        const double time = stretch.time + moment - stretch.moment + written / perMillisecond;
        const bool isThere = inStep && place < chunks.size() && chunks[place].passage == stretch.passage;
        if (!isThere || std::abs(chunks[place].time + used / perMillisecond - time) > tolerance) {
            written += FindPlace(stretch, time, count - written);
            if (written >= count)
                return;
        }
        const SoundChunk& chunk = chunks[place];
        const int length = static_cast<int>(chunk.samples.size()) / channels;
        const int taken = std::min(length - used, count - written);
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

/// Goes to the sound of that time. The number of silent samples before it, at most `limit`; `limit` when
/// there is none.
int MovieSound::FindPlace(const Stretch& stretch, double time, int limit)
{
    const double perMillisecond = rate / 1000.0;
    const auto found = std::find_if(chunks.begin(), chunks.end(), [&](const SoundChunk& chunk) {
        return chunk.passage == stretch.passage && chunk.end > time + 0.5 / perMillisecond;
    });
    if (found == chunks.end())
        return limit;
    place = static_cast<size_t>(found - chunks.begin());
    const auto offset = static_cast<int64_t>(std::llround((time - found->time) * perMillisecond));
    used = static_cast<int>(std::max<int64_t>(offset, 0));
    inStep = -offset < limit;
    return static_cast<int>(std::clamp<int64_t>(-offset, 0, limit));
}
