#pragma once

#include "common/shotgrid/ShotgunReply.h"
#include "common/shotgrid/ShotgunRequests.h"
#include "common/trackers/TrackerRequests.h"

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

/// Each kind of work has workers of its own, so that none holds up another.
enum class ShotgunPriority { Browser, Publishing, Adding };

/// The requests to ShotGrid of one kind of work, in the name of whoever is logged in when they are made. As
/// with TrackerRequests each handler is called once, unless it is cancelled, and may capture the owner's
/// `this`. Without a log-in nothing is sent, and the handler hears of a failure. GUI thread.
class ShotgunNetwork
{
public:
    explicit ShotgunNetwork(ShotgunPriority priority) : priority(priority) {}

    using Handler = std::function<void(const ShotgunReply&)>;
    void Call(const ShotgunCall& call, Handler handler);
    void CallWithoutLogin(const std::string& host, const ShotgunCall& call, Handler handler);

    /// One page. The handler also gets the request that was answered: the site may lack the user's own
    /// fields, and is then asked without them.
    using PageHandler = std::function<void(const ShotgunReply&, const ShotgunFindRequest&)>;
    void FindPage(const ShotgunFindRequest& find, PageHandler handler);

    /// Nothing when a page has failed.
    using Entities = std::optional<std::vector<JSONValue>>;
    enum class LastPage { ByCount, FirstEmpty };
    /// Reads one page after the other.
    void FindAll(ShotgunFindRequest find, std::function<void(const Entities&)> handler,
                 LastPage lastPage = LastPage::ByCount);

    /// A picture, one download at a time.
    void DownloadFile(const std::string& url, TrackerRequests::Handler handler);

    /// For work that takes several transfers. It runs on another thread.
    void Run(TrackerRequests::Steps steps, TrackerRequests::Handler handler);

    void CancelQueued() { requests.CancelWaiting(); }
    void CancelAll() { requests.CancelAll(); }
    bool IsBusy() const { return requests.Count() > 0; }

private:
    struct Paging;
    void FindNextPage(const std::shared_ptr<Paging>& paging);

    const ShotgunPriority priority;
    TrackerRequests requests;
};
