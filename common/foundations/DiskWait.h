// Reading and writing that the GUI thread needs the answer of at once, on a disk that may be slow.
//
//     const bool isThere = WaitForDisk([&] { return FileExists(path); });
//     const bool isSaved = WaitForDisk([&] { return Save(path); }, "Saving the session...");
//
// The windows are painted meanwhile and nothing else happens: keys, clicks, timers and the GUI queue wait
// their turn. So the caller finds the session as it left it. What nobody waits for belongs on a Worker or a
// JobQueue instead, beside which the user can go on.
#pragma once

#include <chrono>
#include <functional>
#include <future>

struct AwaitReading {
    const char* text; ///< tells the user what is being done
    /// Waits at most that long for the reading to end. True when it has.
    std::function<bool(std::chrono::milliseconds)> await;

    bool operator()(std::chrono::milliseconds limit) const { return await(limit); }
};

/// At start-up: what the GUI thread does until a reading has ended. Without it, it reads by itself.
void SetDiskWaiter(std::function<void(const AwaitReading&)> waiter);

/// For WaitForDisk. `read` must not throw.
void RunReading(const std::function<void()>& read, const char* text);

/// Any thread: the result of `read`, or its exception. For the GUI thread it runs on another one, where it
/// must neither wait for the GUI thread nor take a lock that the caller holds.
template <class Read> auto WaitForDisk(Read read, const char* text = "Reading media files...")
{
    std::packaged_task<decltype(read())()> task(std::move(read));
    RunReading([&task] { task(); }, text);
    return task.get_future().get();
}
