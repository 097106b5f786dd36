#pragma once

#include "common/foundations/LastCatch.h"
#include "common/preferences/Preferences.h"
#include "widgets/media/IMovieScreen.h"
#include "widgets/media/Monitor.h"

#include <algorithm>
#include <thread>

/// The work of the thread that shows media: whenever their schedule says so, the screen paints the picture
/// that is due, or is told that the end is reached.
template <class Schedule> void ShowInTime(MediaBase& media, Monitor<Schedule>& schedule, IMovieScreen& screen,
                                          const std::stop_token& stop)
{
    const bool paintsHere = !Preferences::GetInstance()->DisableThreadedRenderer;
    const auto wait = [&] {
        constexpr double longest = 1000; // the sound card moves the clock, and tells nobody
        auto state = schedule.Lock();
        const double pause = state->GetWait();
        if (pause > 0)
            state.Wait(stop, std::min(pause, longest), [&] { return state->GetWait() < pause - 1; });
        return pause > 0;
    };
    const auto show = [&] {
        const int before = schedule->GetShownCount();
        const bool isPainted = paintsHere && screen.ShowFrame(media);
        if (!paintsHere)
            screen.RequestRedraw();
        // Not yet: the picture is in use by somebody else, or is painted later on the GUI thread.
        auto state = schedule.Lock();
        state.Wait(stop, isPainted || !paintsHere ? 20 : 1, [&] { return state->GetShownCount() != before; });
    };
    while (!stop.stop_requested()) {
        const bool isWell = TryAndLog("Showing media", [&] {
            if (wait())
                return;
            if (schedule->TakeEnd())
                screen.OnRangeEnd();
            else
                show();
        });
        if (!isWell)
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
    }
}
