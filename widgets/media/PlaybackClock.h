#pragma once

#include "common/foundations/Timing.h"

#include <algorithm>
#include <atomic>
#include <limits>

/// The moments by which media are played, in milliseconds. They are those of the computer's clock until a
/// sound card, whose own one is a little off, moves them. Any thread.
class PlaybackClock
{
public:
    double GetTime() const { return Stopwatch::NowMs() + offset; }
    /// By a little; one thread only.
    void Move(double by) { offset = std::clamp(offset + by, -furthest, +furthest); }
    /// Where others watch the same film, it stays near the computer's time: their cards run otherwise.
    void StayNear(bool on) { furthest = on ? 40 : std::numeric_limits<double>::infinity(); }

    /// The frame on the screen, or the one that was jumped to. The other picture of a compare view shows the
    /// frame with the same number, even when the first picture is late or has another rate.
    int GetShownFrame() const { return shownFrame; }
    void SetShownFrame(int frame) { shownFrame = frame; }

private:
    std::atomic<double> offset{0}; ///< from the computer's clock
    std::atomic<double> furthest{std::numeric_limits<double>::infinity()};
    std::atomic<int> shownFrame{0};
};
