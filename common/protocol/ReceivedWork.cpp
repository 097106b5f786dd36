/*
 * Hands work from the receiving thread to the GUI thread: Add appends under the mutex and requests
 * a slice, and RunSlice takes pieces from the front until about 10 ms have passed. At 4000 waiting
 * pieces Add blocks until half are gone or closing begins.
 */
#include "common/protocol/ReceivedWork.h"

#include "common/foundations/Timing.h"

static constexpr size_t mostWaiting = 4000;
static constexpr double sliceMs = 10;

ReceivedWork::ReceivedWork() : nextSlice([this] { RunSlice(); }) {}

void ReceivedWork::Add(Invocation work)
{
    {
        std::unique_lock lock(mutex);
        // The GUI thread is let past the limit: it empties the queue itself, so it would wait for
        // itself.
        if (waiting.size() >= mostWaiting && !IsGuiThread())
            hasRoom.wait(lock, [this] { return isClosing || waiting.size() <= mostWaiting / 2; });
        waiting.push_back(std::move(work));
    }
    nextSlice.Request();
}

bool ReceivedWork::IsWaiting()
{
    const std::lock_guard lock(mutex);
    return !waiting.empty();
}

void ReceivedWork::SetClosing(bool closing)
{
    const std::lock_guard lock(mutex);
    isClosing = closing;
    hasRoom.notify_all();
}

void ReceivedWork::RunSlice()
{
    for (const Stopwatch watch; watch.GetElapsedMs() < sliceMs;) {
        std::unique_lock lock(mutex);
        if (waiting.empty())
            return;
        const Invocation work = std::move(waiting.front());
        waiting.pop_front();
        const bool hasMore = !waiting.empty();
        // Pieces leave one at a time, so a shrinking queue meets 2000 exactly.
        if (waiting.size() == mostWaiting / 2)
            hasRoom.notify_all();
        lock.unlock();
        if (hasMore) // now, since the work may throw, or open a box that waits for what follows
            nextSlice.Request();
        work();
    }
}
