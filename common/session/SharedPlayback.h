#pragma once

#include "common/foundations/Timing.h"

struct MovieListEntry;

/// How everybody plays the current item, as it was said last by the room or by this user. It began at the
/// item's lastDisplayedFrame. Whether this client has the whole film, or none of it, changes nothing.
struct SharedPlayback {
    float rate = 0; ///< 0 paused
    Stopwatch since;
    bool isOwn = false; ///< this user has said it last, and tells the others when it ends

    /// Where playing is by now: when it loops it begins again at the end of the play range, else it stays
    /// there.
    int GetFrame(const MovieListEntry& item, bool looping) const;
};
