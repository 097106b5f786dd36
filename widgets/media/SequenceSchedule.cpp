#include "widgets/media/SequenceSchedule.h"

#include "common/foundations/Timing.h"
#include "widgets/media/FrameCache.h"
#include "widgets/media/MediaBase.h"

#include <algorithm>
#include <limits>

static constexpr double forever = std::numeric_limits<double>::infinity();

void SequenceSchedule::Play(float newSpeed, int frame)
{
    wanted = -1; // the cache looks at the files again, also for the frame that is shown
    earliest = std::clamp(frame, 0, std::max(sequence.frameCount - 1, 0));
    if (!sequence.isDriven)
        sequence.clock->SetShownFrame(earliest);
    playing = {.timing = FrameTiming(sequence.rate),
               .rate = newSpeed,
               .frame = earliest,
               .since = isWatchedByOthers ? Stopwatch::NowMs() : forever};
    SetSpeed(newSpeed);
}

void SequenceSchedule::SetSpeed(float newSpeed)
{
    TakeRange();
    playing.rate = newSpeed;
    if (newSpeed != speed)
        shown.MeasureAnew();
    speed = newSpeed;
    FollowTime();
}

void SequenceSchedule::TakeRange()
{
    playing = playing.GetRest(Stopwatch::NowMs());
    playing.first = media.GetFirstFrame();
    playing.last = media.GetLastFrame();
    playing.looping = media.IsLooping();
}

void SequenceSchedule::Clear()
{
    speed = 0;
    playing = {};
    wanted = -1;
    picture = {};
    standIn = {};
    lacksStandIn = false;
}

// -- Showing

int SequenceSchedule::GetFrame() const
{
    const int frame =
        sequence.isDriven ? sequence.clock->GetShownFrame() : playing.GetFrame(Stopwatch::NowMs());
    return std::clamp(frame, 0, std::max(sequence.frameCount - 1, 0));
}

/// Has the cache begin with the frame of this moment.
void SequenceSchedule::FollowTime()
{
    if (!sequence.cache)
        return;
    const double now = Stopwatch::NowMs();
    if (const int due = GetFrame(); due != wanted) {
        if (speed > 0 && due < std::min(wanted, earliest)) // the next lap has begun
            earliest = playing.first;
        wanted = due;
        wantedSince = now;
        sequence.cache->SetPosition(due);
    }
    const FrameCache::State state = sequence.cache->GetState(wanted);
    if (playing.since == forever && state != FrameCache::State::Empty && state != FrameCache::State::Loading)
        playing.since = now;
    sequence.cache->SetPace(playing.since == forever ? 0 : std::max(playing.rate, 0.0) * sequence.rate);
}

/// The newest frame that has come too late, and is still better than the one on the screen; -1 for none.
int SequenceSchedule::FindLateFrame() const
{
    return speed > 0 ? sequence.cache->FindLastDecoded(earliest, wanted - 1) : -1;
}

/// Milliseconds until the wanted frame, or what stands in for it, can be shown.
double SequenceSchedule::GetWaitForPicture() const
{
    // The frame before stays as long: a large photograph that is still decoded must not seem to be missing.
    constexpr double patience = 2000;
    const bool isShown = picture && picture.frame == wanted;
    const FrameCache::State state = sequence.cache->GetState(wanted);
    if (isShown && !isStandIn) {
        // Somebody who rests on it sees that it was rendered again.
        const bool isNew = speed == 0 && state == FrameCache::State::Decoded &&
                           sequence.cache->GetPicture(wanted).memory != picture.memory;
        return isNew ? 0 : forever;
    }
    if (state == FrameCache::State::Decoded || FindLateFrame() != -1)
        return 0;
    if (isShown)
        return forever;
    return state == FrameCache::State::Unreadable ? 0 : wantedSince + patience - Stopwatch::NowMs();
}

double SequenceSchedule::GetWait()
{
    FollowTime();
    if (sequence.isDriven && speed != 0)
        return forever;
    const double now = Stopwatch::NowMs();
    if (now >= playing.GetEnd())
        return 0;
    return std::min(GetWaitForPicture(), std::max(playing.GetNextChange(now) - now, 0.01));
}

bool SequenceSchedule::TakeEnd()
{
    const double now = Stopwatch::NowMs();
    if (now < playing.GetEnd())
        return false;
    playing = playing.GetRest(now);
    playing.rate = 0;
    return true;
}

bool SequenceSchedule::ShowDue()
{
    FollowTime();
    if (GetWaitForPicture() > 0)
        return false;
    const bool isInTime = sequence.cache->GetState(wanted) == FrameCache::State::Decoded;
    const int late = isInTime ? -1 : FindLateFrame();
    const int frame = late == -1 ? wanted : late;
    const MediaFrameBuffer found = sequence.cache->GetPicture(frame);
    lacksStandIn = !found && !standIn;
    if (lacksStandIn)
        return false;
    isStandIn = !found;
    picture = found ? found : standIn;
    picture.frame = frame;
    earliest = frame + 1;
    if (!sequence.isDriven)
        sequence.clock->SetShownFrame(frame);
    shown.Add();
    return true;
}
