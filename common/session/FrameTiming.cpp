#include "common/session/FrameTiming.h"

#include "common/foundations/Timing.h"

#include <algorithm>
#include <cmath>
#include <utility>

FrameTiming::FrameTiming(double framesPerSecond, SharedList<int64_t> times, int scale)
    : framesPerSecond(std::isfinite(framesPerSecond) ? std::max(framesPerSecond, 0.0) : 0),
      times(std::move(times)), scale(std::max(scale, 1))
{
}

double FrameTiming::GetBegin(int64_t frame) const
{
    const int64_t lastTimed = std::max<int64_t>(std::ssize(times.Get()) - 1, 0);
    const int timed = static_cast<int>(std::min(frame, lastTimed));
    const auto time = static_cast<double>(GetFrameTime(timed, times));
    return time * 1000 / scale + static_cast<double>(frame - timed) * GetLength();
}

int FrameTiming::FindFrame(double time) const
{
    const double now = time * scale / 1000;
    const auto next = std::ranges::partition_point(
        times.Get(), [now](int64_t begin) { return static_cast<double>(begin) <= now; });
    const int timed = std::max(static_cast<int>(next - times.begin()) - 1, 0);
    if (next != times.end())
        return timed;
    constexpr double highest = 1 << 30;
    return static_cast<int>(std::min(timed + (time - GetBegin(timed)) / GetLength(), highest));
}
