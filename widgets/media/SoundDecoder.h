#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

struct AVPacket;
struct AVStream;

/// Some sound of a film, for left and right together.
struct SoundChunk {
    std::vector<int16_t> samples;
    double time = 0; ///< of the first sample, in milliseconds from the film's first frame
    double end = 0;
    int passage = 0; ///< see MovieReader::GetPassage
};

/// Makes samples of the sound of one film. One thread.
class SoundDecoder
{
public:
    /// `start`: the time of the film's first frame, in the sound's own time, in milliseconds. `rate`: samples
    /// a second that are wanted, whatever the film has.
    SoundDecoder(const AVStream& stream, double start, int rate);
    ~SoundDecoder();

    void Decode(const AVPacket& packet, int passage, const std::function<void(SoundChunk)>& give);
    void Rest(); ///< until the next packet

private:
    struct Codec;
    bool OpenCodec();
    bool MakeResampler();
    SoundChunk MakeChunk();

    const AVStream& stream;
    const double start;
    const int rate;
    std::unique_ptr<Codec> codec;
};
