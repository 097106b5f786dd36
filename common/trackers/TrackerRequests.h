// How the clients of all trackers talk to their servers.
#pragma once

#include "common/foundations/CurlHandle.h"

#include <functional>
#include <memory>
#include <string>

class JobQueue;

struct TrackerReply {
    bool transferred = false; ///< an answer came, and came whole
    long status = 0;
    std::string contentType;
    /// The body; empty when the transfer failed or the answer named no content type.
    std::string text;
    std::string finalUrl;  ///< after redirects; empty when the transfer failed
    bool timedOut = false; ///< the server kept silent; it will hardly answer the next request either

    bool Ok() const { return transferred && status >= 200 && status < 300; }
};

/// A request to an http or https address, with the checks of CurlHandle and at most five minutes for all of
/// it. It follows no redirect unless the caller asks for that. `viaProxy`: through the user's local proxy.
CurlHandle MakeTrackerRequest(const std::string& url, bool viaProxy = false);
/// The content type of a saved frame, which is a JPEG or a PNG.
const char* GetPictureType(const std::string& fileName);
/// Makes it a PUT of the file. A file that cannot be read makes the request fail.
void SetFileToPut(CurlHandle& request, const std::string& path);

/// Requests of one kind, of all clients together: `limit` of them run at once, the others wait their turn.
/// Lanes live as long as the program: `static TrackerLane lane(2);`.
class TrackerLane
{
public:
    explicit TrackerLane(int limit);

private:
    friend class TrackerRequests;
    JobQueue* const queue;
};

/// The requests that one client has under way. Whatever happens, each calls its handler exactly once, on the
/// GUI thread and never from inside `Send`, unless it is cancelled first. The end of this object cancels all,
/// so handlers may capture its owner's `this`. A client keeps one for each kind of work that it cancels by
/// itself. GUI thread.
///
///     CurlHandle request = MakeTrackerRequest(url);
///     request.SetBody(body);
///     browsing.CancelAll(); // an older list must not arrive after this one
///     browsing.Send(queryLane, std::move(request), [this](const TrackerReply& reply) { … });
class TrackerRequests
{
public:
    using Handler = std::function<void(const TrackerReply&)>;
    using Perform = std::function<TrackerReply(CurlHandle)>;
    using Steps = std::function<TrackerReply(const Perform&)>;

    TrackerRequests();
    ~TrackerRequests();
    TrackerRequests(const TrackerRequests&) = delete;
    TrackerRequests& operator=(const TrackerRequests&) = delete;

    void Send(TrackerLane& lane, CurlHandle request, Handler handler);
    /// Several transfers, or the reading of a file first, as one job of the lane. `steps` runs on another
    /// thread and owns all that it uses.
    void Run(TrackerLane& lane, Steps steps, Handler handler);

    /// Those that have not begun are never sent. What their handlers hold is released at once.
    void CancelWaiting();
    void CancelAll();  ///< running ones are broken off too, and no reply arrives
    int Count() const; ///< requests whose handler is still to be called

private:
    struct Ticket;
    struct Open;
    void Cancel(bool alsoRunning);

    std::shared_ptr<Open> open;
};
