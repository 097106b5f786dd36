#pragma once

#include "common/session/SharedList.h"

#include <cstdint>

/// How long each frame of an item lasts. The recording of a screen holds one until something moves, and each
/// film of a sequence has a rate of its own. Times are milliseconds from the beginning of the first frame.
class FrameTiming
{
public:
    FrameTiming() = default; ///< of what cannot be played: there is nothing to wait for
    /// `times`: when each frame begins, in units of `scale` a second. Behind them, and without any, the
    /// frames come at the rate.
    explicit FrameTiming(double framesPerSecond, SharedList<int64_t> times = {}, int scale = 1);

    bool HasRate() const { return framesPerSecond > 0; }
    double GetBegin(int64_t frame) const;
    int FindFrame(double time) const;
    /// Where they are not timed one by one, as when a film runs backwards.
    double GetLength() const { return 1000 / framesPerSecond; }

private:
    double framesPerSecond = 0;
    SharedList<int64_t> times;
    int scale = 1;
};
