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
    /// The user does not want to wait any more: it ends soon. Empty when nobody could go on without it.
    std::function<void()> leave = {};

    bool operator()(std::chrono::milliseconds limit) const { return await(limit); }
};

/// At start-up: what the GUI thread does until a reading has ended. Without it, it reads by itself.
void SetDiskWaiter(std::function<void(const AwaitReading&)> waiter);

enum class ReadingEnd { Awaited, MayBeLeft };
/// For WaitForDisk and WaitForFilms. `read` must not throw.
void RunReading(const std::function<void()>& read, const char* text, ReadingEnd end);

/// Any thread: the result of `read`, or its exception. For the GUI thread it runs on another one, where it
/// must neither wait for the GUI thread nor take a lock that the caller holds.
template <class Read> auto WaitForDisk(Read read, const char* text = "Reading media files...")
{
    std::packaged_task<decltype(read())()> task(std::move(read));
    RunReading([&task] { task(); }, text, ReadingEnd::Awaited);
    return task.get_future().get();
}

/// The same for whole films, which take minutes: the user may stop waiting. `read` finds that out with
/// Worker::IsCallerStopped, and gives what it has.
template <class Read> auto WaitForFilms(Read read)
{
    std::packaged_task<decltype(read())()> task(std::move(read));
    RunReading([&task] { task(); }, "Reading media files...", ReadingEnd::MayBeLeft);
    return task.get_future().get();
}
