#include "common/session/SharedPlayback.h"

#include "common/session/MovieListEntry.h"

#include <algorithm>
#include <cmath>

namespace
{

/// Frames a second, where they are not timed one by one.
double GetPace(const MovieListEntry& item)
{
    const float own = item.framesPerSecond, announced = item.remoteInfo.framesPerSecond;
    const double pace = own > 0 ? own : std::max(announced, 0.0f);
    return std::isfinite(pace) ? pace : 0;
}

/// When the frame begins, in seconds. The recording of a screen holds one until something moves, and each
/// film of a sequence has a rate of its own. Behind the copy that is here, others may have more.
double GetTime(const MovieListEntry& item, int64_t frame)
{
    const int64_t lastTimed = std::max<int64_t>(std::ssize(item.frameTimes.Get()) - 1, 0);
    const int timed = static_cast<int>(std::min(frame, lastTimed));
    const auto time = static_cast<double>(GetFrameTime(timed, item.frameTimes));
    return time / std::max(item.durationScale, 1) + static_cast<double>(frame - timed) / GetPace(item);
}

int FindFrame(const MovieListEntry& item, double time)
{
    const std::vector<int64_t>& times = item.frameTimes;
    const double now = time * std::max(item.durationScale, 1);
    const auto next = std::ranges::partition_point(
        times, [now](int64_t begin) { return static_cast<double>(begin) <= now; });
    const int timed = std::max(static_cast<int>(next - times.begin()) - 1, 0);
    if (next != times.end())
        return timed;
    return timed + static_cast<int>((time - GetTime(item, timed)) * GetPace(item));
}

} // namespace

int SharedPlayback::GetFrame(const MovieListEntry& item, bool looping) const
{
    const int start = item.lastDisplayedFrame;
    const int first = item.GetFirstPlayFrame(), last = item.GetLastPlayFrame();
    const double passed = since.ElapsedSeconds() * rate, pace = GetPace(item);
    if (passed == 0 || pace == 0 || !std::isfinite(passed) || (rate > 0 ? start > last : start < first))
        return start; // or it ends at once
    if (rate > 0) {
        const double time = GetTime(item, start) + passed, end = GetTime(item, int64_t{last} + 1);
        if (time < end)
            return FindFrame(item, time);
        const double begin = GetTime(item, first);
        return looping && begin < end ? FindFrame(item, begin + std::fmod(time - end, end - begin)) : last;
    }
    const double frame = std::floor(start + 2 * passed * pace); // films show only every second frame
    if (frame >= first)
        return static_cast<int>(frame);
    const double length = std::max(1.0 + last - first, 1.0);
    return looping ? last - static_cast<int>(std::fmod(last - frame, length)) : first;
}
