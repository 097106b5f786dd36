#pragma once

#include "widgets/media/FramesBefore.h"

/// Reads a film for somebody who goes through it in both directions. Forwards, that is the work of the given
/// reader, which also reads the sound. It stays where it is while somebody goes back: those frames come from
/// FramesBefore, and from a few steps back the film plays on without a jump. Used by one thread.
class TwoWayReader
{
public:
    using Cancelled = std::function<bool()>;

    /// `openAgain` is for FramesBefore. Nobody goes back further than to `start`.
    TwoWayReader(MovieReader& reader, std::function<std::unique_ptr<MovieReader>()> openAgain, int start = 0);

    /// As MovieReader::Seek and Read. `playing`: forwards, with the sound.
    MovieFrame Seek(int frame, bool playing, const Cancelled& cancelled);
    MovieFrame Read(int frame, bool playing, const Cancelled& cancelled);
    /// As Seek, for playing backwards from there: the frames before it are decoded with it.
    MovieFrame SeekToGoBack(int frame, const Cancelled& cancelled);
    /// Somebody plays another film backwards and will come to this frame.
    void PrepareToGoBack(int frame) { before.Prepare(frame); }
    bool HasAllBefore() const { return before.HasAll(); } ///< nothing is left to decode for who goes back
    /// Else a Seek is needed before the film plays on from the last frame given out.
    bool CanPlayOn() const;

    /// While somebody rests: gets ready to play on from the last frame given out and, when they may soon
    /// step back, for that; gives memory back after a while. True when nothing is left to do; else it is to
    /// be called again soon.
    bool Settle(bool maySoonStepBack, const Cancelled& cancelled);
    void Rest();  ///< ends all decoding until the next Seek
    void Leave(); ///< the same, and whatever is wanted next is no step from the last frame

private:
    MovieFrame Give(MovieFrame frame, bool isFromReader);
    void FollowWay(const MovieFrame& frame, bool isFromReader);
    MovieFrame Jump(int frame, const Cancelled& cancelled);

    MovieReader& reader;
    FramesBefore before;
    std::vector<MovieFrame> way; ///< of a jump, up to the last frame given out, as far as it has no gaps
    int lastGiven = -1;
    bool isAtReader = true;  ///< it has given the last frame
    bool isPrepared = false; ///< for steps back from there, as far as that can be done
    double lastGivenAt = 0;  ///< on the steady clock
};
