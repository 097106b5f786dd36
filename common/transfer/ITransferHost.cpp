/*
 * Keeps the current host and a flag that cancels all transfers, and delivers calls to the host
 * later, through the GUI queue.
 */
#include "common/transfer/ITransferHost.h"

#include "common/foundations/GuiQueue.h"

#include <atomic>
#include <utility>

namespace
{
ITransferHost* currentHost = nullptr;
std::atomic<bool> allCancelled = false;
} // namespace

void SetTransferHost(ITransferHost* host)
{
    currentHost = host;
    // Removing the host leaves a cancellation in force; only a new host lifts it.
    if (host)
        allCancelled = false;
}

ITransferHost* GetTransferHost()
{
    return currentHost;
}

void TellTransferHost(std::function<void(ITransferHost&)> call)
{
    RunLater([call = std::move(call)] {
        // Checked when the call runs, not when it is queued: without a host by then, it is
        // dropped.
        if (currentHost)
            call(*currentHost);
    });
}

void CancelAllTransfers()
{
    allCancelled = true;
}

bool AreAllTransfersCancelled()
{
    return allCancelled;
}
