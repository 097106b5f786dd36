#pragma once

#include "common/foundations/Timing.h"

struct MovieListEntry;

/// How everybody plays the current item, as it was said last by the room or by this user. It began at the
/// item's lastDisplayedFrame. Whether this client has the whole film, or none of it, changes nothing.
struct SharedPlayback {
    float rate = 0; ///< 0 paused
    Stopwatch since;
    bool isOwn = false; ///< this user has said it last, and tells the others when it ends

    /// Where playing is by now, or some milliseconds later: when it loops it begins again at the end of the
    /// play range, else it stays there.
    int GetFrame(const MovieListEntry& item, bool looping, double later = 0) const;
    /// Milliseconds since it reached the end of the play range; negative before.
    double GetTimeSinceEnd(const MovieListEntry& item, bool looping) const;
};

/// How fast the item plays when it is told to play so: pages, stills and the layers of a picture stand still,
/// and image sequences do not run backwards.
float GetPlayedRate(const MovieListEntry& item, float rate);
