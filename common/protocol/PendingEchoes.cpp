#include "common/protocol/PendingEchoes.h"

void PendingEchoes::Expect(const std::string& room, const std::string& queue, Values values)
{
    const std::lock_guard lock(mutex);
    queues[{room, queue}].push_back(std::move(values));
}

void PendingEchoes::Forget(const std::string& room)
{
    const std::lock_guard lock(mutex);
    std::erase_if(queues, [&](const auto& queue) { return queue.first.first == room; });
}
