#include "common/session/SharedPlayback.h"

#include "common/session/MovieListEntry.h"
#include "common/session/Playing.h"

#include <algorithm>

/// Behind the copy that is here, others may have more frames.
static FrameTiming GetTiming(const MovieListEntry& item)
{
    if (item.GetWholeFrameCount() == 0) // nothing is known of it
        return {};
    const float rate = item.framesPerSecond > 0 ? item.framesPerSecond : item.remoteInfo.framesPerSecond;
    return FrameTiming(rate, item.frameTimes, item.durationScale);
}

/// It begins at the moment 0.
static Playing GetPlaying(const MovieListEntry& item, bool looping, float rate)
{
    return {GetTiming(item), item.GetFirstPlayFrame(),  item.GetLastPlayFrame(),
            looping,         GetPlayedRate(item, rate), item.lastDisplayedFrame};
}

int SharedPlayback::GetFrame(const MovieListEntry& item, bool looping, double later) const
{
    return GetPlaying(item, looping, rate).GetFrame(since.GetElapsedMs() + later);
}

double SharedPlayback::GetTimeSinceEnd(const MovieListEntry& item, bool looping) const
{
    return since.GetElapsedMs() - GetPlaying(item, looping, rate).GetEnd();
}

float GetPlayedRate(const MovieListEntry& item, float rate)
{
    // Of what is missing here, the others have told whether its frames have times.
    const bool hasTimes = item.mediaKind == MediaKind_Unknown
                              ? item.IsRefFile() || item.remoteInfo.durationScale != 1
                              : item.IsMovieOrSequence();
    const float slowest = item.mediaKind == MediaKind_ImageSequence ? 0 : rate;
    return hasTimes ? std::max(rate, slowest) : 0;
}
