#pragma once

#include "common/session/FrameTiming.h"

/// How an item is played: from which frame, since when, how fast, and what comes at the end.
///
/// Where it is by now is always worked out from this and never added up. So all who ask at one moment get the
/// same answer, however seldom they ask, and nobody is later after each lap. It changes only when somebody
/// plays, pauses, jumps, or sets the range, the rate or the loop.
///
/// A moment is a reading of the clock by which the asker plays, in milliseconds: the computer's, or that of
/// the sound card. All moments of one record are of the same clock.
struct Playing {
    FrameTiming timing;
    int first = 0, last = 0; ///< the range. One may begin outside of it, and comes into it
    bool looping = false;    ///< else it stops at the end of the range
    double rate = 0;         ///< 0 paused, 1 normal; -1 backwards, which goes twice as fast
    int frame = 0;           ///< it has begun with this one
    double since = 0;        ///< at this moment; infinite until it begins

    int GetFrame(double moment) const; ///< that is due then
    /// When the next frame is due, or the end is reached; infinite when nothing changes any more.
    double GetNextChange(double moment) const;
    double GetEnd() const; ///< infinite in a pause, and when it loops
    /// When that frame is due for the first time after a moment; infinite for never again.
    double FindMoment(int which, double after) const;

    /// The same, told from the frame that is due then. For whoever changes the rest while it plays.
    Playing GetRest(double moment) const;

private:
    /// Once through the range, or what is left of it behind the frame with which it began.
    struct Lap {
        int from;
        double begin, length;
    };
    bool IsMoving() const;
    Lap MakeLap(int from, double begin) const;
    Lap FindLap(double moment) const;
    int FindFrame(const Lap& lap, double moment) const;
    double GetBegin(const Lap& lap, int64_t which) const;
};
