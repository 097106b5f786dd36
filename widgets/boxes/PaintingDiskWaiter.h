#pragma once

#include "common/foundations/DiskWait.h"

#include <string>

/// The program's disk waiter (SetDiskWaiter). It paints the windows until the reading has ended, and shows a
/// busy box when that takes a while. Input, timers and posted work are kept for afterwards, in their order.
///
/// Readings that follow each other without a turn of the main loop count as one, and share the box. Whoever
/// stops waiting for one of them does so for all that can be left.
void PaintWhileReading(const AwaitReading& await);

/// For a disk that never answers. Whoever reads cannot go on without it, but the program can end: after a
/// while the box offers to save the session and quit.
struct ReadingWayOut {
    std::function<std::string()> getFolder; ///< where the session is saved then
    /// Takes the session as it is. What it gives writes that, on another thread, and tells whether it could.
    std::function<std::function<bool()>()> prepareSaving;
    std::function<void()> quit; ///< from within the reading, so it ends the process itself
    int after = 10'000;         ///< milliseconds, of a single reading
};
void SetReadingWayOut(ReadingWayOut wayOut); ///< at start-up
