#pragma once

#include <atomic>
#include <chrono>
#include <functional>
#include <memory>

/// One long task of one owner: adding, locating, saving, pinging, receiving. The destructor stops and joins.
/// All operations belong to the owner's thread.
class Worker
{
public:
    using Task = std::function<void(const std::atomic<bool>& stop)>;

    Worker();
    ~Worker();
    Worker(const Worker&) = delete;
    Worker& operator=(const Worker&) = delete;

    /// Joins a task that has ended; one that still runs is stopped first. False when the system has no thread
    /// to give: the task is dropped, and the worker can be started again.
    bool Start(Task task);
    void RequestStop();
    /// On the GUI thread this goes on serving the GUI queue, so a worker that waits there ends.
    void Join();
    /// The same, but gives up after `limit`: for the end of the program. False when the task still runs.
    bool JoinWithin(std::chrono::milliseconds limit);
    bool IsRunning() const;

    /// Any thread: it runs a Worker's task, or a StoppableWork, which has been asked to stop. For long work
    /// far below the task.
    static bool IsCallerStopped();

private:
    struct State;
    std::shared_ptr<State> state;
};

/// As long as it lives, the flag asks its thread to stop.
class StoppableWork
{
public:
    explicit StoppableWork(const std::atomic<bool>& stop);
    ~StoppableWork();
    StoppableWork(const StoppableWork&) = delete;
    StoppableWork& operator=(const StoppableWork&) = delete;
};
