#pragma once

#include "widgets/media/MediaFrameBuffer.h"
#include "widgets/media/PlaybackClock.h"
#include "widgets/media/ShownFrames.h"

#include <memory>

class FrameCache;
class MediaBase;

/// Which picture of an image sequence is on the screen: the one of this moment, else the newest one that has
/// come too late, or what stands in for it. Threads share it through a Monitor.
class SequenceSchedule
{
public:
    /// The opened sequence. It stays as it is while threads work for it.
    struct Sequence {
        std::shared_ptr<PlaybackClock> clock = std::make_shared<PlaybackClock>();
        std::unique_ptr<FrameCache> cache;
        /// The first picture of a compare view has the clock, and asks for the frames.
        bool isDriven = false;
        int rate = 0; ///< frames a second
        int frameCount = 0;

        int GetFrame() const; ///< of this moment
    };
    /// The media have the range that is played.
    SequenceSchedule(const MediaBase& media, const Sequence& sequence) : media(media), sequence(sequence) {}

    void SetSpeed(float newSpeed);
    void GoTo(int frame);
    void Play(float newSpeed, int frame);
    void Clear();

    float GetSpeed() const { return speed; }
    int GetShownRate() const { return speed == 0 ? 0 : shown.GetRate(); } ///< frames in the last second
    MediaFrameBuffer GetPicture() const { return picture; }

    // -- For the thread that shows, and whoever paints

    double GetWait(); ///< milliseconds until there is something to do
    bool TakeEnd();   ///< the range is over; told once
    bool ShowDue();   ///< see MediaBase::ShowDueFrame
    int GetShownCount() const { return shown.GetCount(); }

    void SetStandIn(const MediaFrameBuffer& made) { standIn = made; }
    bool LacksStandIn() const { return lacksStandIn; } ///< nothing can be shown without it

private:
    void FollowClock();
    int GetDueFrame() const;
    int FindLateFrame() const;
    double GetWaitForPicture() const;
    bool HasReachedEnd() const;

    const MediaBase& media;
    const Sequence& sequence;
    float speed = 0;
    int wanted = -1;        ///< the frame that is due
    double wantedSince = 0; ///< on the steady clock
    int earliest = 0;       ///< frames before it have been shown, or lie before the last jump
    MediaFrameBuffer picture;
    MediaFrameBuffer standIn;
    bool isStandIn = false; ///< the shown one
    bool lacksStandIn = false;
    bool hasEnded = false;
    ShownFrames shown;
};
