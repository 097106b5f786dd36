#pragma once

#include "widgets/media/SoundDecoder.h"

#include <atomic>
#include <deque>
#include <limits>
#include <memory>
#include <mutex>
#include <vector>

class PlaybackClock;
class SoundCard;

/// What is heard of a film, or of several that follow each other. The film's thread brings the sound ahead;
/// the sound card's thread asks for what is due.
///
/// It is heard without a break as long as the card keeps within half a frame of the clock, which follows the
/// card in steps that nobody sees. Only when they are further apart, some is left out or silence put in.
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
    /// without one, the film is silent. The film's thread.
    void Open();
    void Close();
    void Add(SoundChunk chunk);

    /// Silent before the first of these and from `end` on; so also with none.
    void Play(std::vector<Stretch> stretches, double end = std::numeric_limits<double>::infinity());
    /// The picture is there: earlier passages are over. Within this one, somebody may go back a few seconds.
    void SetPlace(int passage, double time);
    void SetVolume(int level); ///< 0 to 128, which leaves the sound as it is

    /// How long before a sound is heard the card may ask for it, in milliseconds.
    double GetLongestWay() const { return 2 * GetBufferTime(); }

    /// The next samples (16 bits, left and right) for the card, which plays them when `heard` comes.
    void Fill(int16_t* samples, int count, double heard);

private:
    static void OnCardAsks(void* self, unsigned char* stream, int length);
    double GetBufferTime() const;
    void DropFirst();
    int FindPlace(const Stretch& stretch, double time, int limit);
    void Mix(int16_t* samples, int count, const Stretch& stretch, double moment);

    PlaybackClock& clock;
    const int rate;
    std::unique_ptr<SoundCard> card;

    std::mutex lock; ///< guards the members below
    std::deque<SoundChunk> chunks;
    std::vector<Stretch> stretches;
    double end = 0;
    double next = 0;  ///< the moment of the next sample that the card asks for
    size_t place = 0; ///< the chunk that is being heard,
    int used = 0;     ///< and how much of it has been
    bool inStep = false;
    int passage = 0;     ///< of the shown picture
    bool isMute = false; ///< there is no sound card
    std::atomic<int> volume{128};
};
