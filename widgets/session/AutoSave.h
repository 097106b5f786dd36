#pragma once

#include "common/annotations/ChangeCount.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/Worker.h"
#include "widgets/session/SessionTimers.h"

#include <functional>

/// Saves the session by itself: after some minutes, when it has changed since the last time, and on a thread
/// of its own from a snapshot, while everybody goes on. What could not be written is tried again.
class AutoSave
{
public:
    explicit AutoSave(SessionFrame& frame);

    void ApplyPreferences(); ///< whether and how often
    /// Nothing while the last one is still being written, nor when the session has been emptied.
    void SaveIfChanged();
    /// Takes the session as it is at this moment. What it gives writes the copy, on any thread, and tells
    /// whether it could.
    std::function<bool()> PrepareCopy();
    /// Empty unless the last copy could not be written, and there is work that the user has not saved either.
    std::string DescribeFailure() const;

    /// Waits for the file that is being written, but no longer than that.
    void FinishWithin(std::chrono::milliseconds limit) { writer.JoinWithin(limit); }

private:
    void OnWritten();

    SessionFrame& frame;
    CallTimer timer;
    ChangeCount changes; ///< in the file that is written last
    /// Their count in the last file that is done with, if it could not be written; else 0.
    std::atomic<int64_t> lost = 0;
    PostedCall written;
    Worker writer;
};
