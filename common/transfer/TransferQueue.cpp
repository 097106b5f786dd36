#include "common/transfer/TransferQueue.h"

#include <algorithm>
#include <chrono>
#include <utility>

void TransferQueue::Add(Transfer transfer)
{
    {
        const std::lock_guard lock(mutex);
        waiting.push_back(std::move(transfer));
    }
    changed.notify_one();
    workers.Add([this] { RunNext(); });
}

/// Ends one transfer, though not always the one with which it has begun.
void TransferQueue::RunNext()
{
    while (std::optional<Transfer> next = TakeNext()) {
        if (next->run())
            return;
        const std::lock_guard lock(mutex);
        waiting.push_front(std::move(*next));
    }
}

/// Waits until one can run. None at the end of the program.
std::optional<TransferQueue::Transfer> TransferQueue::TakeNext()
{
    constexpr std::chrono::milliseconds askAgain(50);
    std::unique_lock lock(mutex);
    while (!JobQueue::AreStopping()) {
        const auto next = std::ranges::find_if(waiting, [](const Transfer& each) { return each.canRun(); });
        if (next != waiting.end()) {
            std::optional<Transfer> taken = std::move(*next);
            waiting.erase(next);
            return taken;
        }
        changed.wait_for(lock, askAgain);
    }
    return std::nullopt;
}
