/*
 * Runs prepared curl transfers and collects their replies. Submit lets a job call Perform and
 * passes the reply to the handler through RunLater; Perform also works alone, on the caller's
 * thread.
 */
#include "common/foundations/WebRequest.h"

#include "common/foundations/GuiQueue.h"
#include "common/foundations/JobQueue.h"
#include "common/foundations/Log.h"

#include <memory>
#include <utility>

namespace
{

struct Request {
    CurlHandle handle;
    WebRequest::Handler handler;
};

/// The text of a property of the last transfer.
std::string GetInfo(CurlHandle& request, CURLINFO info)
{
    const char* text = nullptr;
    if (request.Get())
        curl_easy_getinfo(request.Get(), info, &text);
    // Null when the server sent no such property. The text belongs to the curl handle, which ends
    // with Perform, so it is copied.
    return text ? text : "";
}

} // namespace

void WebRequest::Submit(JobQueue& queue, CurlHandle handle, Handler handler, size_t bodyLimit)
{
    // The job moves both members out, so it can run only once.
    const auto request = std::make_shared<Request>(Request{std::move(handle), std::move(handler)});
    queue.Add([request, bodyLimit] {
        Reply reply;
        try {
            reply = Perform(std::move(request->handle), bodyLimit);
        } catch (...) {
            // An exception becomes a failed reply, so the handler is still called.
            LogException("Web request");
            reply.result.code = CURLE_OUT_OF_MEMORY;
        }
        // The handler goes along: what it holds ends on the GUI thread.
        RunLater([handler = std::move(request->handler), reply = std::move(reply)] {
            if (handler)
                handler(reply);
        });
    });
}

WebRequest::Reply WebRequest::Perform(CurlHandle request, size_t bodyLimit)
{
    Reply reply;
    reply.result = request.Fetch(reply.body, bodyLimit);
    reply.contentType = GetInfo(request, CURLINFO_CONTENT_TYPE);
    reply.effectiveUrl = GetInfo(request, CURLINFO_EFFECTIVE_URL);
    return reply;
}
