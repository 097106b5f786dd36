#include "common/foundations/DiskWait.h"

#include "common/foundations/GuiQueue.h"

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

void RunReading(const std::function<void()>& read, const char* text)
{
    if (!IsGuiThread() || !diskWaiter || isWaiting)
        return read();
    std::future<void> reading;
    try {
        reading = std::async(std::launch::async, read);
    } catch (const std::system_error&) { // no thread is to be had
        return read();
    }
    isWaiting = true;
    const std::shared_ptr<void> ended(nullptr, [](void*) { isWaiting = false; });
    diskWaiter({text, [&](std::chrono::milliseconds limit) {
                    return reading.wait_for(limit) == std::future_status::ready;
                }});
    reading.wait();
}
