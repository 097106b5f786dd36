#include "common/trackers/TrackerRequests.h"

#include "common/foundations/Encodings.h"
#include "common/foundations/Files.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/JobQueue.h"
#include "common/foundations/Log.h"
#include "common/foundations/Text.h"
#include "common/foundations/WebRequest.h"
#include "common/preferences/Preferences.h"

#include <atomic>
#include <map>
#include <optional>
#include <utility>
#include <vector>

namespace
{

constexpr long timeLimitSeconds = 300;

enum class Progress { Waiting, Running, Cancelled };

void Refuse(CurlHandle& request)
{
    request.Set(CURLOPT_URL, static_cast<const char*>(nullptr));
}

TrackerReply Transfer(CurlHandle request, std::atomic<Progress>& progress)
{
    if (progress == Progress::Cancelled)
        return {};
    request.GiveUpWhen([&progress] { return progress == Progress::Cancelled || JobQueue::AreStopping(); });
    WebRequest::Reply reply = WebRequest::Perform(std::move(request));
    if (reply.result.code != CURLE_OK) {
        if (progress != Progress::Cancelled)
            LogLine("Request to a tracker: " + reply.result.errorText);
        return {.timedOut = reply.result.code == CURLE_OPERATION_TIMEDOUT};
    }
    if (reply.contentType.empty())
        reply.body.clear();
    return {true, reply.result.status, reply.contentType, std::move(reply.body), reply.effectiveUrl};
}

} // namespace

CurlHandle MakeTrackerRequest(const std::string& url, bool viaProxy)
{
    CurlHandle request;
    request.SetUrl(url);
    request.Set(CURLOPT_PROTOCOLS_STR, "http,https"); // servers name addresses too, and might name a file
    request.Set(CURLOPT_TIMEOUT, timeLimitSeconds);
    if (viaProxy)
        request.UseProxy(Preferences::GetInstance().GetLocalProxy());
    return request;
}

const char* GetPictureType(const std::string& fileName)
{
    return StringToLower(GetFileExtension(fileName)) == "jpg" ? "image/jpeg" : "image/png";
}

void SetFileToPut(CurlHandle& request, const std::string& path)
{
    std::optional<std::string> content = IsReadable(path) ? ReadWholeFile(path) : std::nullopt;
    if (!content)
        return Refuse(request);
    request.SetBody(std::move(*content));
    request.Set(CURLOPT_CUSTOMREQUEST, "PUT");
    request.AddHeader("Expect:");
    request.AddHeader("Content-Type:"); // only the caller's own: a storage may have signed that there is none
}

TrackerLane::TrackerLane(int limit) : queue(new JobQueue(limit)) {}

/// All that a job shares with the GUI thread.
struct TrackerRequests::Ticket {
    std::atomic<Progress> progress = Progress::Waiting;
};

struct TrackerRequests::Open {
    std::map<std::shared_ptr<Ticket>, Handler> handlers;
};

TrackerRequests::TrackerRequests() : open(std::make_shared<Open>()) {}

TrackerRequests::~TrackerRequests()
{
    CancelAll();
}

void TrackerRequests::Send(TrackerLane& lane, CurlHandle request, Handler handler)
{
    const auto held = std::make_shared<CurlHandle>(std::move(request));
    Run(
        lane, [held](const Perform& perform) { return perform(std::move(*held)); }, std::move(handler));
}

void TrackerRequests::Run(TrackerLane& lane, Steps steps, Handler handler)
{
    const auto ticket = std::make_shared<Ticket>();
    open->handlers[ticket] = std::move(handler);
    lane.queue->Add([ticket, steps = std::move(steps), weakOpen = std::weak_ptr(open)] {
        Progress expected = Progress::Waiting;
        if (!ticket->progress.compare_exchange_strong(expected, Progress::Running))
            return;
        TrackerReply reply;
        try {
            reply = steps([&](CurlHandle request) { return Transfer(std::move(request), ticket->progress); });
        } catch (...) {
            LogException("Request to a tracker");
        }
        RunLater([ticket, weakOpen, reply = std::move(reply)] {
            const std::shared_ptr<Open> stillOpen = weakOpen.lock();
            if (!stillOpen)
                return;
            const auto entry = stillOpen->handlers.extract(ticket);
            if (entry && entry.mapped())
                entry.mapped()(reply);
        });
    });
}

void TrackerRequests::CancelWaiting()
{
    Cancel(false);
}

void TrackerRequests::CancelAll()
{
    Cancel(true);
}

void TrackerRequests::Cancel(bool alsoRunning)
{
    std::vector<Handler> dropped; // what they hold may send again when it is released
    for (auto entry = open->handlers.begin(); entry != open->handlers.end();) {
        std::atomic<Progress>& progress = entry->first->progress;
        Progress expected = Progress::Waiting;
        if (!progress.compare_exchange_strong(expected, Progress::Cancelled) && !alsoRunning) {
            ++entry;
            continue;
        }
        progress = Progress::Cancelled;
        dropped.push_back(std::move(entry->second));
        entry = open->handlers.erase(entry);
    }
}

int TrackerRequests::Count() const
{
    return static_cast<int>(open->handlers.size());
}
