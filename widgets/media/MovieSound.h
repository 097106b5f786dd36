#pragma once

#include "common/foundations/Timing.h"
#include "widgets/media/SoundDecoder.h"

#include <atomic>
#include <deque>
#include <limits>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

class PlaybackClock;
class SoundCard;

/// What is heard of a film, or of several that follow each other. The film's thread brings the sound ahead;
/// the sound card's thread asks for what is due.
///
/// It is heard without a break as long as the card keeps within half a frame of the clock, which follows the
/// card in steps that nobody sees. Only when they are further apart, some is left out or heard again.
class MovieSound
{
public:
    /// From this moment on, the passage is heard from that time of its film; until the next stretch begins.
    struct Stretch {
        double moment = 0; ///< of the clock
        int passage = 0;
        double time = 0;
    };

    MovieSound(PlaybackClock& clock, int rate); ///< samples a second
    ~MovieSound();
    MovieSound(const MovieSound&) = delete;
    MovieSound& operator=(const MovieSound&) = delete;
    int GetRate() const { return rate; }

    /// Opens the sound card unless that is done, for what was brought before as well. Until it is open, and
    /// without one, the film is silent. Called while it plays, this also finds a card that comes later, or
    /// comes back. The film's thread.
    void Open();
    void Close();
    void Add(SoundChunk chunk);

    /// Silent before the first of these and from `end` on; so also with none.
    void Play(std::vector<Stretch> stretches, double end = std::numeric_limits<double>::infinity());
    /// The picture is there: earlier passages are over. Within this one, somebody may go back a few seconds.
    void SetPlace(int passage, double time);
    /// A part of a passage stays, to be heard again although that is over.
    void Keep(int passage, double begin, double end);
    void ForgetKept();
    void SetVolume(int level); ///< 0 to 128, which leaves the sound as it is

    /// How long before a sound is heard the card may ask for it, in milliseconds.
    double GetLongestWay() const { return way + GetBufferTime(); }

    /// The next samples (16 bits, left and right) for the card, which plays them when `heard` comes.
    void Fill(int16_t* samples, int count, double heard);

private:
    /// What the card has asked lately: how far its next sample is ahead of the clock each time.
    struct Questions {
        int count = 0;
        double sum = 0;
        double least = std::numeric_limits<double>::infinity();
        double most = -std::numeric_limits<double>::infinity();
        double drift = 0; ///< the mean of those before
    };

    struct Part {
        int passage;
        double begin, end;
    };

    /// What the card asks first.
    struct Opening {
        Stopwatch sinceFirst, sinceLast;
        double taken = 0; ///< milliseconds of sound
        double ahead = 0; ///< the sum of some questions
        int count = 0;
    };

    void OnCardAsks(unsigned char* stream, int length);
    bool IsFilling(int count);
    double GetBufferTime() const;
    bool IsKept(const SoundChunk& chunk) const;
    void Drop(size_t which);
    void KeepStep(double heard);
    void MoveOn(double by);
    int FindPlace(const Stretch& stretch, double time, int limit);
    void Mix(int16_t* samples, int count, const Stretch& stretch, double moment);

    PlaybackClock& clock;
    const int rate;
    const int bufferSize; ///< samples that the card takes at once
    std::unique_ptr<SoundCard> card;
    Stopwatch sinceOpening;
    double pause = 0;        ///< until a missing card is looked for again, in milliseconds
    std::atomic<double> way; ///< from the card's question to the ear, in milliseconds
    std::optional<Opening> opening;

    std::mutex lock; ///< guards the members below
    std::deque<SoundChunk> chunks;
    std::vector<Part> kept;
    std::vector<Stretch> stretches;
    double end = 0;
    double next = 0; ///< the moment of the next sample that the card asks for
    Questions asked;
    size_t place = 0; ///< the chunk that is being heard,
    int used = 0;     ///< and how much of it has been
    bool inStep = false;
    int passage = 0; ///< of the shown picture
    std::atomic<int> volume{128};
};
