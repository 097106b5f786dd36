#include "common/session/SharedPlayback.h"

#include "common/session/MovieListEntry.h"

#include <algorithm>
#include <cmath>

/// Frames a second, negative backwards, where films show only every second frame.
static double GetPace(const MovieListEntry& item, float rate)
{
    const float own = item.framesPerSecond, announced = item.remoteInfo.framesPerSecond;
    const double pace = (own > 0 ? own : std::max(announced, 0.0f)) * rate * (rate < 0 ? 2 : 1);
    return std::isfinite(pace) ? pace : 0;
}

int SharedPlayback::GetFrame(const MovieListEntry& item, bool looping) const
{
    const int start = item.lastDisplayedFrame;
    const int first = item.GetFirstPlayFrame(), last = item.GetLastPlayFrame();
    const double passed = since.ElapsedSeconds() * GetPace(item, rate);
    if (passed == 0 || (rate > 0 ? start > last : start < first)) // or it ends at once
        return start;
    const double frame = std::floor(start + passed);
    if (rate > 0 ? frame <= last : frame >= first)
        return static_cast<int>(frame);
    if (!looping)
        return rate > 0 ? last : first;
    const double length = std::max(1.0 + last - first, 1.0);
    return rate > 0 ? first + static_cast<int>(std::fmod(frame - first, length))
                    : last - static_cast<int>(std::fmod(last - frame, length));
}
