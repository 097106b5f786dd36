/*
 * Lets the GUI thread hand a reading to a second thread and stay in the installed waiter
 * meanwhile; other callers, and readings begun inside the waiter, run directly.
 */
#include "common/foundations/DiskWait.h"

#include "common/foundations/GuiQueue.h"
#include "common/foundations/Worker.h"

#include <atomic>
#include <memory>
#include <system_error>
#include <utility>

namespace
{

// Both belong to the GUI thread.
std::function<void(const AwaitReading&)> diskWaiter;
bool isWaiting = false;

} // namespace

void SetDiskWaiter(std::function<void(const AwaitReading&)> waiter)
{
    diskWaiter = std::move(waiter);
}

void RunReading(const std::function<void()>& read, const char* text, ReadingEnd end)
{
    if (!IsGuiThread() || !diskWaiter || isWaiting)
        return read();
    std::atomic<bool> isLeft = false;
    std::future<void> reading;
    try {
        // The lambda refers to locals of this call. The future of std::async waits for its thread
        // when destroyed, and it goes before isLeft does, even if the waiter throws.
        reading = std::async(std::launch::async, [&] {
            const StoppableWork work(isLeft);
            read();
        });
    } catch (const std::system_error&) { // no thread is to be had
        return read();
    }
    isWaiting = true;
    // A shared_ptr calls its deleter even for a null pointer, so isWaiting is reset on each way
    // out.
    const std::shared_ptr<void> ended(nullptr, [](void*) { isWaiting = false; });
    AwaitReading await{text, [&](std::chrono::milliseconds limit) {
                           return reading.wait_for(limit) == std::future_status::ready;
                       }};
    if (end == ReadingEnd::MayBeLeft)
        await.leave = [&isLeft] { isLeft = true; };
    diskWaiter(await);
    // Holds the caller back even if the waiter returns before the reading has ended.
    reading.wait();
}
