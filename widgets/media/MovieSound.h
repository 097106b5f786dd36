#pragma once

#include <atomic>
#include <cstdint>
#include <deque>
#include <memory>
#include <mutex>
#include <vector>

class PlaybackClock;
struct AVPacket;
struct AVStream;

/// The sound of a film, in step with a clock. The film's thread decodes it ahead; the sound card's thread
/// asks for what is due.
///
/// Sound is heard without a break as long as it keeps within half a frame of the clock; the clock follows the
/// card in steps that nobody sees. Only when they are further apart, after a jump or a gap in the film, some
/// is left out or silence put in.
class MovieSound
{
public:
    /// `start`: the time of the film's first frame, in the sound's own time, in milliseconds.
    MovieSound(const AVStream& stream, double start, PlaybackClock& clock);
    ~MovieSound();
    MovieSound(const MovieSound&) = delete;
    MovieSound& operator=(const MovieSound&) = delete;

    /// Opens the sound card, for what was decoded before as well. Without one the film is silent. The film's
    /// thread.
    void Open();
    void Close();

    /// Sound after a jump belongs to another lap than before it, and is heard only in that one.
    void Decode(const AVPacket& packet, int lap);
    void SetLap(int lap); ///< what belongs to earlier ones is dropped

    void SetPlaying(bool playing); ///< else it is silent
    void SetVolume(int level);     ///< 0 to 128, which leaves the sound as it is

    int GetRate() const { return rate; }
    /// The next samples (16 bits, left and right) for the card, which plays them when `heard` comes.
    void Fill(int16_t* samples, int count, double heard);

private:
    struct Codec;
    struct Chunk {
        std::vector<int16_t> samples;
        size_t used = 0;
        double time = 0; ///< of the first sample
        int lap = 0;
    };
    static void OnCardAsks(void* self, unsigned char* stream, int length);
    bool OpenCodec();
    void AddChunk();

    const AVStream& stream;
    const double start;
    PlaybackClock& clock;
    std::unique_ptr<Codec> codec; ///< of the film's thread
    int rate = 0;
    int bufferSize = 0; ///< samples that the card takes at once
    unsigned device = 0;

    std::mutex lock; ///< over what follows
    std::deque<Chunk> chunks;
    int lap = 0;
    bool playing = false;
    bool isMute = false; ///< there is no sound card
    bool inStep = false;
    std::atomic<int> volume{128};
};
