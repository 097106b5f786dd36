#pragma once

#include "common/foundations/Timing.h"

#include <cmath>

/// Counts the frames that the screen has got.
class FrameCounter
{
public:
    void Add()
    {
        last = Stopwatch::NowMs();
        ++count;
        if (measured++ == 0) {
            since = last;
        } else if (last - since >= 1000) {
            rate = measured - 1;
            measured = 1;
            since = last;
        }
    }
    void MeasureAnew() { measured = rate = 0; }

    int GetCount() const { return count; }
    /// In the last second, or since the beginning while that is shorter.
    int GetRate() const
    {
        if (GetPause() > 1000)
            return 0;
        const bool isFirstSecond = rate == 0 && measured > 1 && last > since;
        return isFirstSecond ? static_cast<int>(std::lround((measured - 1) * 1000 / (last - since))) : rate;
    }
    double GetPause() const { return Stopwatch::NowMs() - last; } ///< milliseconds since the last one

private:
    int count = 0;
    int measured = 0;
    int rate = 0;
    double since = 0;
    double last = 0;
};
