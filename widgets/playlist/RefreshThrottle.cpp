#include "widgets/playlist/RefreshThrottle.h"

#include "common/foundations/Timing.h"

#include <utility>

RefreshThrottle::RefreshThrottle(Pace pace, std::function<void()> refresh)
    : pace(pace), refresh(std::move(refresh)), timer([this] { RunNow(); })
{
}

void RefreshThrottle::Request()
{
    if (IsPending())
        return;
    const double left = lastRun + pace.quietMs - Stopwatch::NowMs();
    if (left <= 0)
        RunNow();
    else
        timer.StartOnce(pace.delayMs > 0 ? pace.delayMs : static_cast<int>(left) + 1);
}

void RefreshThrottle::RunNow()
{
    timer.Stop();
    lastRun = Stopwatch::NowMs();
    refresh();
}
