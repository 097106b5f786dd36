#pragma once

#include <wx/timer.h>

#include <functional>

class SessionFrame;

/// A timer that calls a function.
class CallTimer : public wxTimer
{
public:
    explicit CallTimer(std::function<void()> call)
    {
        Bind(wxEVT_TIMER, [call = std::move(call)](wxTimerEvent&) { call(); });
    }
};

/// What the session window does by itself from time to time.
class SessionTimers
{
public:
    explicit SessionTimers(SessionFrame& frame);

    void ApplyPreferences(); ///< the screen is kept awake, or no longer

    /// A full update, at most one a second. None is lost: what comes too early is done a second later.
    void RequestUpdate();
    void RequestMovieReload(); ///< in 100 ms
    static constexpr int expiryMinutes = 30;
    /// Nothing while it runs: a closed session gets no longer by being looked at.
    void StartEncryptedMediaExpiry(int milliseconds = expiryMinutes * 60 * 1000);
    void StopEncryptedMediaExpiry(); ///< another session begins

private:
    void Update();

    SessionFrame& frame;
    double lastUpdate = -1e9;
    CallTimer statusText, scripts, trackers, expiry, keepAwake, update, reload, redraw, returned;
};
