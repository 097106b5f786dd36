#pragma once

#include "widgets/session/SessionTimers.h"

#include <functional>

/// Keeps a burst of changes from refreshing a list once for each. A request is served at once when the last
/// refresh is long enough ago; otherwise one later refresh serves all that come meanwhile.
class RefreshThrottle
{
public:
    struct Pace {
        int quietMs;     ///< after a refresh, requests wait for this long
        int delayMs = 0; ///< how long the first of them waits; 0: until the quiet time is over
    };
    RefreshThrottle(Pace pace, std::function<void()> refresh);

    void Request();
    void RunNow(); ///< also serves a request that is waiting
    bool IsPending() const { return timer.IsRunning(); }

private:
    const Pace pace;
    const std::function<void()> refresh;
    CallTimer timer;
    double lastRun = -1e9;
};
