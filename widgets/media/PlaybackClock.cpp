#include "widgets/media/PlaybackClock.h"

#include "common/foundations/Timing.h"

double PlaybackClock::Read() const
{
    return speed == 0 ? time : time + (Stopwatch::NowMs() - reading) * speed;
}

double PlaybackClock::GetTime() const
{
    const std::lock_guard guard(lock);
    return Read();
}

void PlaybackClock::SetTime(double newTime)
{
    const std::lock_guard guard(lock);
    time = newTime;
    reading = Stopwatch::NowMs();
}

void PlaybackClock::SetSpeed(float newSpeed)
{
    const std::lock_guard guard(lock);
    time = Read();
    reading = Stopwatch::NowMs();
    speed = newSpeed;
}

void PlaybackClock::Move(double by)
{
    const std::lock_guard guard(lock);
    time += by;
}
