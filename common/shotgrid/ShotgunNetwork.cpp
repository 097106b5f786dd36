/*
 * Wraps TrackerRequests for ShotGrid: it builds the requests, picks the lane they wait in and
 * turns raw answers into ShotgunReply. Call adds the session's token and watches for its expiry;
 * FindPage builds on Call and asks again with fewer fields when refused, and FindAll chains
 * FindPage until the last page. The lanes are static, so all objects of one priority share them,
 * while each object cancels and counts through its own `requests`.
 */
#include "common/shotgrid/ShotgunNetwork.h"

#include "common/preferences/Preferences.h"
#include "common/shotgrid/ShotgunSession.h"

#include <set>
#include <utility>

namespace
{

constexpr int tokenRefused = 102;

TrackerLane& GetRequestLane(ShotgunPriority priority)
{
    // Indexed by the value of ShotgunPriority, so a further enumerator needs an entry here, or the
    // index runs past the end.
    static TrackerLane lanes[] = {TrackerLane(4), TrackerLane(4), TrackerLane(4)};
    return lanes[static_cast<int>(priority)];
}

// Publishing and Adding share one lane, so their downloads wait for each other, but not for the
// browser's.
TrackerLane& GetDownloadLane(ShotgunPriority priority)
{
    static TrackerLane browser(1), others(1);
    return priority == ShotgunPriority::Browser ? browser : others;
}

CurlHandle MakeRequest(const std::string& url)
{
    const bool viaProxy = Preferences::GetInstance()->ShotgunConnectViaProxy;
    return MakeTrackerRequest(url, viaProxy);
}

CurlHandle MakeApiRequest(const std::string& host, std::string body)
{
    CurlHandle request = MakeRequest(host + "/api3/json");
    request.SetBody(std::move(body));
    return request;
}

} // namespace

void ShotgunNetwork::Call(const ShotgunCall& call, Handler handler)
{
    const ShotgunSession& session = ShotgunSession::GetInstance();
    // Keeps the token that the request is sent with, since the user may have logged in anew before
    // the answer comes.
    auto read = [&session, token = session.sessionToken,
                 handler = std::move(handler)](const TrackerReply& answer) {
        const ShotgunReply reply(answer);
        // A refusal counts as expiry only while that same token is in use; a late answer to an
        // earlier log-in must not end the present one. The handler gets the reply in either case.
        if (reply.GetErrorCode() == tokenRefused && session.loggedIn && token == session.sessionToken &&
            session.onTokenExpired)
            session.onTokenExpired();
        handler(reply);
    };
    if (session.loggedIn)
        requests.Send(GetRequestLane(priority),
                      MakeApiRequest(session.host, call.GetBody(session.sessionToken)), std::move(read));
    else
        Run([](const TrackerRequests::Perform&) { return TrackerReply(); }, std::move(read));
}

void ShotgunNetwork::CallWithoutLogin(const std::string& host, const ShotgunCall& call, Handler handler)
{
    // Goes past the expiry check in Call: during a log-in, 102 is an answer for the log-in's own
    // handler.
    requests.Send(
        GetRequestLane(priority), MakeApiRequest(host, call.GetBody(std::nullopt)),
        [handler = std::move(handler)](const TrackerReply& answer) { handler(ShotgunReply(answer)); });
}

void ShotgunNetwork::FindPage(const ShotgunFindRequest& find, PageHandler handler)
{
    Call(find.ToCall(), [this, find, handler = std::move(handler)](const ShotgunReply& reply) {
        ShotgunFindRequest again = find;
        // A refused token is left out, as fewer fields would not help there. The retry goes
        // through FindPage again and ends once LeaveOutOwnFields returns false.
        const bool isRefused = reply.WasRefused() && reply.GetErrorCode() != tokenRefused;
        if (isRefused && ShotgunRequests::LeaveOutOwnFields(again))
            return FindPage(again, handler);
        handler(reply, find);
    });
}

// What has to last from one page to the next. The handler of the pending request holds it, so it
// goes away with the last one.
struct ShotgunNetwork::Paging {
    ShotgunFindRequest find;
    std::function<void(const Entities&)> handler;
    LastPage lastPage;
    Entities entities = std::vector<JSONValue>();
    std::set<int> ids;
};

void ShotgunNetwork::FindAll(ShotgunFindRequest find, std::function<void(const Entities&)> handler,
                             LastPage lastPage)
{
    FindNextPage(std::make_shared<Paging>(Paging{std::move(find), std::move(handler), lastPage}));
}

void ShotgunNetwork::FindNextPage(const std::shared_ptr<Paging>& paging)
{
    FindPage(paging->find, [this, paging](const ShotgunReply& reply, const ShotgunFindRequest& answered) {
        if (!reply.HasEntities())
            return paging->handler(std::nullopt);
        // The next pages start from the request that was answered, so that fields the site has
        // refused are not asked for again.
        paging->find = answered;
        // An entity that is created meanwhile moves another one onto two pages.
        const size_t known = paging->ids.size();
        for (JSONValue& entity : reply.GetEntities())
            if (paging->ids.insert(ReadId(entity)).second)
                paging->entities->push_back(std::move(entity));
        // With a count of 3, page 3 ends it without a further request. FirstEmpty does not look at
        // the count.
        const bool isLast =
            paging->lastPage == LastPage::ByCount && paging->find.page >= reply.GetPageCount(paging->find);
        // A page that brought no new id ends the search in both modes. With FirstEmpty it is the
        // only regular end: after two filled pages a third is requested, adds nothing, and the
        // result is handed over.
        if (isLast || paging->ids.size() == known)
            return paging->handler(paging->entities);
        ++paging->find.page;
        FindNextPage(paging);
    });
}

void ShotgunNetwork::DownloadFile(const std::string& url, TrackerRequests::Handler handler)
{
    CurlHandle request = MakeRequest(url);
    request.Set(CURLOPT_FOLLOWLOCATION, 1L); // the cookie names its host, and does not follow to another
    // Without a cookie for this address the request is sent all the same.
    if (const std::string cookie = ShotgunSession::GetInstance().GetCookieLine(url); !cookie.empty()) {
        request.Set(CURLOPT_COOKIEFILE, "");
        request.Set(CURLOPT_COOKIELIST, cookie.c_str());
    }
    requests.Send(GetDownloadLane(priority), std::move(request), std::move(handler));
}

void ShotgunNetwork::Run(TrackerRequests::Steps steps, TrackerRequests::Handler handler)
{
    // Shares the lane with the calls of the same priority, so long steps can hold those up.
    requests.Run(GetRequestLane(priority), std::move(steps), std::move(handler));
}
