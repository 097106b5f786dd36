#pragma once

#include "common/foundations/CurlHandle.h"

#include <functional>
#include <string>

class JobQueue;

/// One request to a web service, sent by a job, and its one reply on the GUI thread. Whatever happens, a
/// request that was not cancelled calls back once.
class WebRequest
{
public:
    struct Reply {
        CurlHandle::Result result;
        std::string contentType;
        std::string effectiveUrl; ///< the last one, after redirects
        std::string body;
        bool Ok() const { return result.Ok(); }
    };

    /// Called on the GUI thread. What it captures must be able to outlive its owner: hold that by a weak
    /// pointer.
    using Handler = std::function<void(const Reply&)>;

    /// Queues the prepared handle. `bodyLimit` bytes at most are taken.
    static void Submit(JobQueue& queue, CurlHandle request, Handler handler,
                       size_t bodyLimit = size_t(64) << 20);

    /// The same on the calling thread, without a queue.
    static Reply Perform(CurlHandle request, size_t bodyLimit = size_t(64) << 20);
};
