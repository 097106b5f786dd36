#pragma once

#include "common/session/Playing.h"
#include "widgets/media/FrameCounter.h"
#include "widgets/media/MediaFrameBuffer.h"
#include "widgets/media/PlaybackClock.h"

#include <memory>

class FrameCache;
class MediaBase;

/// Which picture of an image sequence is on the screen: the one of this moment, else the newest one that has
/// come too late, or what stands in for it. Threads share it through a Monitor.
///
/// Where others watch as well, the time runs from the moment at which somebody plays. Alone, it begins when
/// the first picture is there.
class SequenceSchedule
{
public:
    /// The opened sequence. It stays as it is while threads work for it.
    struct Sequence {
        /// Tells the other picture of a compare view which frame is shown.
        std::shared_ptr<PlaybackClock> clock = std::make_shared<PlaybackClock>();
        std::unique_ptr<FrameCache> cache;
        /// The first picture of a compare view says which frame it is, and asks for it.
        bool isDriven = false;
        int rate = 0; ///< frames a second
        int frameCount = 0;
    };
    /// The media have the range that is played.
    SequenceSchedule(const MediaBase& media, const Sequence& sequence) : media(media), sequence(sequence) {}

    void Play(float newSpeed, int frame);
    void GoTo(int frame) { Play(speed, frame); }
    void SetSpeed(float newSpeed);
    void TakeRange(); ///< the media have another one, or loop from now on, or no longer
    void SetWatchedByOthers(bool on) { isWatchedByOthers = on; }
    void Clear();

    int GetFrame() const; ///< of this moment
    float GetSpeed() const { return speed; }
    bool HasEnded() const { return speed != 0 && playing.rate == 0; }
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
    void FollowTime();
    int FindLateFrame() const;
    double GetWaitForPicture() const;

    const MediaBase& media;
    const Sequence& sequence;
    Playing playing; ///< by the computer's clock; at rest behind the end
    float speed = 0;
    bool isWatchedByOthers = false;
    int wanted = -1;        ///< the frame that is due
    double wantedSince = 0; ///< on the computer's clock
    int earliest = 0;       ///< frames before it have been shown in this lap, or lie before the last jump
    MediaFrameBuffer picture;
    MediaFrameBuffer standIn;
    bool isStandIn = false; ///< the shown one
    bool lacksStandIn = false;
    FrameCounter shown;
};
