#pragma once

#include <mutex>

/// The place in a film, in milliseconds from its first frame, that advances in real time. Any
/// thread.
class PlaybackClock
{
public:
    double GetTime() const;
    void SetTime(double time);
    float GetSpeed() const;
    void SetSpeed(float speed); ///< 0 stands still, 2 is twice as fast
    void Move(double by);       ///< by a little, to keep step with the sound card's own clock

    /// The time of the frame on the screen, for the other picture of a compare view: it shows the same one,
    /// even when the first picture is late.
    double GetShownTime() const;
    void SetShownTime(double time);

private:
    double Read() const; ///< with the lock held

    mutable std::mutex lock;
    double time = 0;
    double reading = 0; ///< of the steady clock, when `time` was right
    float speed = 0;
    double shownTime = 0;
};
