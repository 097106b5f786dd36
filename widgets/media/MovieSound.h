#pragma once

#include <atomic>
#include <cstdint>
#include <deque>
#include <memory>
#include <mutex>
#include <vector>

class PlaybackClock;
class SoundCard;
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

    /// Opens the sound card unless that is done, for what was decoded before as well. Until it is open, and
    /// without one, the film is silent. The film's thread.
    void Open();
    void Close();

    /// Each passage is a stretch of the film that was read without a jump. Only the sound of one is heard,
    /// and that of earlier ones is dropped. Within it one may go back a few seconds.
    void Decode(const AVPacket& packet, int passage);
    void SetPassage(int passage);

    void SetPlaying(bool playing); ///< else it is silent
    /// The same until SetPlaying is called, but only what lies between these times is heard. At a cut the
    /// card asks for the sound of both films before the picture changes.
    void PlayPart(double from, double to);
    void SetVolume(int level); ///< 0 to 128, which leaves the sound as it is

    /// How long before a sound is heard the card may ask for it, in milliseconds.
    double GetLongestWay() const { return 2 * GetBufferTime(); }

    /// The next samples (16 bits, left and right) for the card, which plays them when `heard` comes.
    void Fill(int16_t* samples, int count, double heard);

private:
    struct Codec;
    struct Chunk {
        std::vector<int16_t> samples;
        double time = 0; ///< of the first sample
        double end = 0;
        int passage = 0;
    };
    static void OnCardAsks(void* self, unsigned char* stream, int length);
    double GetBufferTime() const;
    bool OpenCodec();
    void AddChunk();
    void DropFirst();
    int FindPlace(double time, int limit);

    const AVStream& stream;
    const double start;
    PlaybackClock& clock;
    std::unique_ptr<Codec> codec; ///< of the film's thread
    int rate = 0;
    std::unique_ptr<SoundCard> card;

    std::mutex lock; ///< guards the members below
    std::deque<Chunk> chunks;
    size_t place = 0; ///< the chunk that is being heard,
    int used = 0;     ///< and how much of it has been
    int passage = 0;
    bool playing = false;
    double partStart = 0;
    double partEnd = 0;
    bool isMute = false; ///< there is no sound card
    bool inStep = false;
    std::atomic<int> volume{128};
};
