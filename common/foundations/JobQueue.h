#pragma once

#include <chrono>
#include <cstddef>
#include <functional>
#include <memory>

/// Runs at most `limit` jobs at once, oldest first, on threads that start when there is work. A job owns what
/// it needs; an exception that leaves it is logged and ends it. Queues live as long as the program: StopAll
/// ends them, so a static one is made with `new` and never deleted.
class JobQueue
{
public:
    explicit JobQueue(int limit);
    ~JobQueue(); ///< drops what waits and lets running jobs finish
    JobQueue(const JobQueue&) = delete;
    JobQueue& operator=(const JobQueue&) = delete;

    void Add(std::function<void()> job); ///< any thread, returns at once
    void ClearPending();                 ///< waiting jobs are dropped, with what they own; running ones go on

    /// At the end of the program: all queues take nothing more, drop what waits, and get `limit` to finish.
    /// True when all did.
    static bool StopAll(std::chrono::milliseconds limit);
    static bool AreStopping(); ///< StopAll was called: a long job should give up. Any thread.

private:
    struct State;
    std::shared_ptr<State> state;
};
