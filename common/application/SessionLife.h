#pragma once

#include <atomic>

/// The life of the program's one session, from start-up to the end.
class SessionLife
{
public:
    bool IsQuitting() const { return quitting; } ///< any thread

    /// Ends the program: work that was posted is dropped, threads are told to stop, settings are written,
    /// temporary downloads deleted, and the main loop ends. Once for each run, on the GUI thread.
    void Quit();

private:
    std::atomic<bool> quitting = false;
};
