#include "widgets/media/MovieSound.h"

#include "widgets/media/PlaybackClock.h"
#include "widgets/media/SoundCard.h"

#include <SDL.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <utility>

static constexpr int channels = 2;
static constexpr double tolerance = 15;     // milliseconds, less than half a frame at 30 a second
static constexpr double longestPause = 250; // behind which a card begins anew

/// Some 20 to 30 milliseconds, whatever the rate. Cards want a power of two.
static int ChooseBufferSize(int rate)
{
    return static_cast<int>(std::bit_ceil(static_cast<unsigned>(std::clamp(rate / 50, 1, 16384))));
}

MovieSound::MovieSound(PlaybackClock& clock, int rate)
    : clock(clock), rate(rate), bufferSize(ChooseBufferSize(rate)), way(GetBufferTime())
{
}

MovieSound::~MovieSound()
{
    Close();
}

void MovieSound::Open()
{
    constexpr double shortest = 5000, longest = 60000;
    if (card && (!card->IsMissing() || sinceOpening.GetElapsedMs() < pause))
        return;
    const bool isRepeated = card != nullptr;
    card.reset();
    // Looking for one writes some lines to the terminal, and most machines without a card stay so.
    pause = isRepeated && !opening ? std::min(2 * pause, longest) : shortest;
    opening.reset();
    sinceOpening.Start();
    card =
        std::make_unique<SoundCard>(rate, channels, bufferSize, [this](unsigned char* samples, int length) {
            OnCardAsks(samples, length);
        });
}

void MovieSound::Close()
{
    card.reset();
    const std::lock_guard guard(lock);
    chunks.clear();
    inStep = false;
}

// -- The film's side

void MovieSound::Add(SoundChunk chunk)
{
    const std::lock_guard guard(lock);
    if (chunk.passage >= passage)
        chunks.push_back(std::move(chunk));
}

void MovieSound::Keep(int passageOfPart, double begin, double end)
{
    const std::lock_guard guard(lock);
    if (!kept.empty() && kept.back().passage == passageOfPart &&
        std::abs(begin - kept.back().end) < tolerance)
        kept.back().end = end;
    else
        kept.push_back({passageOfPart, begin, end});
}

void MovieSound::ForgetKept()
{
    const std::lock_guard guard(lock);
    kept.clear();
}

bool MovieSound::IsKept(const SoundChunk& chunk) const
{
    return std::ranges::any_of(kept, [&](const Part& part) {
        return part.passage == chunk.passage && part.begin < chunk.end && part.end > chunk.time;
    });
}

void MovieSound::Drop(size_t which)
{
    chunks.erase(chunks.begin() + static_cast<ptrdiff_t>(which));
    if (place > which)
        --place;
    else if (place == which)
        inStep = false;
}

void MovieSound::SetPlace(int shownPassage, double time)
{
    constexpr double memory = 20000; // milliseconds behind, for steps back and short loops
    const std::lock_guard guard(lock);
    passage = shownPassage;
    const auto isOver = [&](const SoundChunk& chunk) {
        return chunk.passage < passage || (chunk.passage == passage && chunk.end < time - memory);
    };
    for (size_t which = 0; which < chunks.size() && isOver(chunks[which]);) {
        if (IsKept(chunks[which]))
            ++which;
        else
            Drop(which);
    }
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

void MovieSound::OnCardAsks(unsigned char* stream, int length)
{
    const int count = length / int(sizeof(int16_t)) / channels;
    if (IsFilling(count))
        std::fill_n(stream, length, uint8_t{0});
    else
        Fill(reinterpret_cast<int16_t*>(stream), count, clock.GetTime() + way);
}

/// A card that has been opened, or has run dry for long, takes all at once that it can hold, and goes on at
/// its own pace. By then it is known how far ahead it asks: it has played since the first question.
bool MovieSound::IsFilling(int count)
{
    constexpr double full = 50, settled = 100;
    constexpr double wayOfPicture = 20; // from here to the eye
    if (!opening || opening->sinceLast.GetElapsedMs() > longestPause)
        opening.emplace();
    opening->sinceLast.Start();
    const double passed = opening->sinceFirst.GetElapsedMs();
    if (passed >= settled)
        return false;
    if (passed >= full) {
        opening->ahead += opening->taken - passed;
        ++opening->count;
        way = std::max(opening->ahead / opening->count - wayOfPicture, GetBufferTime());
    }
    opening->taken += count * 1000.0 / rate;
    return true;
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
    KeepStep(heard);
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

/// Sound services ask unevenly: for some buffers at once, and then for none. So one question tells little.
/// Only when many of them say the same, the sound is at a wrong place.
void MovieSound::KeepStep(double heard)
{
    constexpr int enough = 16;
    const double ahead = next - heard;
    const bool isSilent = stretches.empty();
    asked.least = std::min(asked.least, ahead);
    asked.most = std::max(asked.most, ahead);
    asked.sum += ahead;
    if (std::abs(ahead) > longestPause) {
        MoveOn(-ahead);
    } else if (++asked.count == enough) {
        const double mean = asked.sum / enough;
        if (isSilent || asked.least > tolerance || asked.most < -tolerance)
            MoveOn(-mean);
        else
            asked = {.drift = mean};
    }
    if (!isSilent)
        clock.Move(std::clamp(asked.drift * 0.02, -0.2, 0.2));
}

void MovieSound::MoveOn(double by)
{
    next += by;
    inStep = false;
    asked = {};
}

void MovieSound::Mix(int16_t* samples, int count, const Stretch& stretch, double moment)
{
    const double perMillisecond = rate / 1000.0;
    for (int written = 0; written < count;) {
        const double time = stretch.time + moment - stretch.moment + written / perMillisecond;
        const bool isThere = inStep && place < chunks.size() && chunks[place].passage == stretch.passage;
        if (!isThere || std::abs(chunks[place].time + used / perMillisecond - time) > tolerance) {
            const int silent = FindPlace(stretch, time, count - written);
            // A cut mostly lies between two samples. Where neither film has one, the last one is heard again.
            if (silent == 1 && written > 0)
                std::copy_n(samples + (written - 1) * channels, channels, samples + written * channels);
            written += silent;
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
    const double offset = (time - found->time) * perMillisecond;
    used = static_cast<int>(std::max(std::round(offset), 0.0));
    // What begins within a sample begins with it.
    const int silent = static_cast<int>(std::clamp(-offset, 0.0, static_cast<double>(limit)));
    inStep = silent < limit;
    return silent;
}
