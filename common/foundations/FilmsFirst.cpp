#include "common/foundations/FilmsFirst.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <thread>

using Clock = std::chrono::steady_clock;

static std::atomic<Clock::time_point> filmPlaysUntil;

void TellThatFilmPlays()
{
    filmPlaysUntil = Clock::now() + std::chrono::seconds(1);
}

void GiveWayToFilm(double milliseconds)
{
    constexpr double longest = 1000;
    if (Clock::now() < filmPlaysUntil.load())
        std::this_thread::sleep_for(
            std::chrono::duration<double, std::milli>(std::min(4 * milliseconds, longest)));
}
