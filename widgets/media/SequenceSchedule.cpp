#include "widgets/media/SequenceSchedule.h"

#include "common/foundations/Timing.h"
#include "widgets/media/FrameCache.h"
#include "widgets/media/MediaBase.h"

#include <algorithm>
#include <cmath>

static constexpr double forever = 1e9;

int SequenceSchedule::Sequence::GetFrame() const
{
    // The time of a frame is rarely a number that the computer can write down.
    constexpr double rounding = 1e-4;
    const int frame = isDriven ? clock->GetShownFrame()
                               : static_cast<int>(std::floor(clock->GetTime() * rate / 1000 + rounding));
    return std::clamp(frame, 0, std::max(frameCount - 1, 0));
}

void SequenceSchedule::SetSpeed(float newSpeed)
{
    if (newSpeed != speed) // else the next lap has begun
        shown.MeasureAnew();
    speed = newSpeed;
    hasEnded = false;
    if (!sequence.isDriven)
        sequence.clock->SetSpeed(std::max(speed, 0.0f));
    if (sequence.cache)
        sequence.cache->SetPace(std::max(speed, 0.0f) * static_cast<double>(sequence.rate));
}

void SequenceSchedule::GoTo(int frame)
{
    hasEnded = false;
    earliest = std::clamp(frame, 0, std::max(sequence.frameCount - 1, 0));
    if (!sequence.isDriven) {
        sequence.clock->SetTime(earliest * 1000.0 / sequence.rate);
        sequence.clock->SetShownFrame(earliest);
    }
    FollowClock();
}

void SequenceSchedule::Play(float newSpeed, int frame)
{
    GoTo(frame);
    SetSpeed(newSpeed);
}

void SequenceSchedule::Clear()
{
    speed = 0;
    wanted = -1;
    picture = {};
    standIn = {};
    lacksStandIn = false;
}

// -- Showing

/// The frame of this moment, but none beyond the range that is played.
int SequenceSchedule::GetDueFrame() const
{
    const int frame = sequence.GetFrame();
    return speed > 0 ? std::min(frame, media.GetLastFrame()) : frame;
}

/// Has the cache begin with the frame of this moment.
void SequenceSchedule::FollowClock()
{
    const int due = GetDueFrame();
    if (due == wanted || !sequence.cache)
        return;
    wanted = due;
    wantedSince = Stopwatch::NowMs();
    sequence.cache->SetPosition(due);
}

/// The newest frame that has come too late, and is still better than the one on the screen; -1 for none.
int SequenceSchedule::FindLateFrame() const
{
    return speed > 0 ? sequence.cache->FindLastDecoded(earliest, wanted - 1) : -1;
}

/// Milliseconds until the wanted frame, or what stands in for it, can be shown.
double SequenceSchedule::GetWaitForPicture() const
{
    constexpr double patience = 200; // the frame before stays as long: nothing flickers while one is searched
    const bool isShown = picture && picture.frame == wanted;
    if (isShown && !isStandIn)
        return forever;
    const FrameCache::State state = sequence.cache->GetState(wanted);
    if (state == FrameCache::State::Decoded || FindLateFrame() != -1)
        return 0;
    if (isShown)
        return forever;
    return state == FrameCache::State::Unreadable ? 0 : wantedSince + patience - Stopwatch::NowMs();
}

bool SequenceSchedule::HasReachedEnd() const
{
    return speed > 0 && !hasEnded &&
           sequence.clock->GetTime() >= (media.GetLastFrame() + 1) * 1000.0 / sequence.rate;
}

double SequenceSchedule::GetWait()
{
    FollowClock();
    if (sequence.isDriven && speed != 0)
        return forever;
    if (HasReachedEnd())
        return 0;
    const double wait = GetWaitForPicture();
    if (speed <= 0 || hasEnded)
        return wait;
    const double nextFrame = ((wanted + 1) * 1000.0 / sequence.rate - sequence.clock->GetTime()) / speed;
    return std::min(wait, std::max(nextFrame, 0.01));
}

bool SequenceSchedule::TakeEnd()
{
    if (!HasReachedEnd())
        return false;
    hasEnded = true;
    sequence.clock->SetSpeed(0);
    sequence.clock->SetTime(media.GetLastFrame() * 1000.0 / sequence.rate);
    return true;
}

bool SequenceSchedule::ShowDue()
{
    FollowClock();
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
