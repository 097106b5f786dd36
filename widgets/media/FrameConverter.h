#pragma once

#include "common/session/ColourSettings.h"
#include "widgets/media/MediaFrameBuffer.h"

#include <future>
#include <memory>

struct AVFrame;

/// Turns the frames of one film into pixels for the screen. The work runs beside the decoding, several frames
/// at once.
class FrameConverter
{
public:
    struct Options {
        int width = 0; ///< of the upright film; a frame of another size is brought to it
        int height = 0;
        ColourRange colourRange = ColourRange_AsInFile;
        bool planarFrames = false; ///< the screen takes YUV frames as they are, where it knows their kind
        int quarterTurns = 0; ///< as MovieFile::GetQuarterTurns gives them: phones store the pictures lying
    };

    explicit FrameConverter(const Options& options);
    ~FrameConverter();

    /// Frames of this pixel format are passed on without a conversion.
    bool IsPlanar(int pixelFormat) const;

    MediaFrameBuffer Convert(int index, const std::shared_ptr<const AVFrame>& frame) const;
    std::shared_future<MediaFrameBuffer> Start(int index, std::shared_ptr<const AVFrame> frame) const;

private:
    struct State;
    MediaFrameBuffer Turn(const MediaFrameBuffer& lying) const;
    std::shared_ptr<const State> state;
};
