#pragma once

#include "common/foundations/GuiQueue.h"
#include "common/foundations/JobQueue.h"

#include <chrono>
#include <functional>
#include <future>
#include <memory>
#include <optional>
#include <utility>

/// For a worker that the user can stop: what `read` gives, or nothing when the stop comes first. The disk may
/// be silent for ever, so the reading has a thread of its own, and must own all that it needs. The GUI thread
/// reads by itself: it has its own way to wait (WaitForDisk).
template <class Read>
std::optional<std::invoke_result_t<Read>> ReadUnlessStopped(const std::function<bool()>& isStopped, Read read)
{
    if (IsGuiThread())
        return read();
    static JobQueue& queue = *new JobQueue(64); // a thread for each that hangs
    using namespace std::chrono_literals;
    const auto task = std::make_shared<std::packaged_task<std::invoke_result_t<Read>()>>(std::move(read));
    std::future<std::invoke_result_t<Read>> result = task->get_future();
    queue.Add([task] { (*task)(); });
    while (result.wait_for(50ms) != std::future_status::ready)
        if ((isStopped() || JobQueue::AreStopping()) &&
            result.wait_for(1s) != std::future_status::ready) // it may only be slow
            return std::nullopt;
    return result.get();
}
