#pragma once

#include <atomic>
#include <mutex>

/// The place in a film, in milliseconds from its first frame, that advances in real time. Any
/// thread.
class PlaybackClock
{
public:
    double GetTime() const;
    void SetTime(double time);
    void SetSpeed(float speed); ///< 0 stands still, 2 is twice as fast
    void Move(double by);       ///< by a little, to keep step with the sound card's own clock

    /// The frame on the screen, or the one that was jumped to. The other picture of a compare view shows the
    /// frame with the same number, even when the first picture is late or has another rate.
    int GetShownFrame() const { return shownFrame; }
    void SetShownFrame(int frame) { shownFrame = frame; }

private:
    double Read() const; ///< with the lock held

    mutable std::mutex lock;
    double time = 0;
    double reading = 0; ///< of the steady clock, when `time` was right
    float speed = 0;
    std::atomic<int> shownFrame{0};
};
