#pragma once

#include "common/foundations/JobQueue.h"

#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <optional>

/// Runs at most `limit` transfers at once, oldest first. One whose server has no place for it leaves its turn
/// to the next. Lives as long as the program.
class TransferQueue
{
public:
    struct Transfer {
        std::function<bool()> canRun; ///< asked often while it waits, and answers at once
        std::function<bool()> run;    ///< false: it has to wait, and is run again
    };

    explicit TransferQueue(int limit) : workers(limit) {}
    void Add(Transfer transfer);

private:
    void RunNext();
    std::optional<Transfer> TakeNext();

    std::mutex mutex;
    std::condition_variable changed;
    std::deque<Transfer> waiting;
    JobQueue workers;
};
