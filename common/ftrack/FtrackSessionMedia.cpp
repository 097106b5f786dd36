/*
 * Brings versions into a running session. A query's reply is read into FtrackVersion records, and
 * AddVersion gives a new one a Waiting entry in sessionVersions and starts the search for its
 * media: a readable file, the event hub, or an address from the server. The answers come back in
 * callbacks that set the entry's `add` and call AddAnsweredVersions, through which entries join or
 * are reported. Callbacks for addresses and files hold references to their entries, so requests
 * have to be cancelled before the entries are cleared. The hub's answers also serve items that are
 * in the playlist already.
 */
#include "common/ftrack/FtrackSessionMedia.h"

#include "common/foundations/Files.h"
#include "common/foundations/SilentDisks.h"
#include "common/ftrack/FtrackLogin.h"
#include "common/ftrack/FtrackNetwork.h"
#include "common/ftrack/FtrackQueries.h"
#include "common/ftrack/FtrackReply.h"
#include "common/operations/AddMoviesResult.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/Rights.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/preferences/Preferences.h"
#include "common/session/AddMovieOptions.h"
#include "common/session/SessionState.h"
#include "common/trackers/HostedMedia.h"
#include "common/trackers/StudioFile.h"
#include "common/transfer/FileTransferAccount.h"

#include <algorithm>
#include <climits>
#include <ctime>
#include <utility>

namespace
{

/// Times of an item's address that make it due for renewal at once, and never.
constexpr int longAgo = -1, neverStale = INT_MAX;

// Only an absolute path reaches the disk, so a component's id is turned down at once. When
// ReadUnlessSilent gives no value the file counts as unreadable, and the version goes by the hub
// or the server.
bool IsLocalFile(const std::string& component)
{
    return component.starts_with('/') &&
           ReadUnlessSilent({component}, [component] { return IsReadable(component); }).value_or(false);
}

AddMovieOptions MakeOptions(const std::string& versionId)
{
    AddMovieOptions options;
    options.keepWhenMissing = true;
    options.trackerIds.ftrackAssetVersionId = versionId;
    return options;
}

std::string CountVersions(size_t some, size_t all)
{
    return std::to_string(some) + " of the " + std::to_string(all) + " versions of the ";
}

} // namespace

FtrackSessionMedia::FtrackSessionMedia(SessionController& controller, FtrackLocalFileResolver::Times hubTimes)
    : controller(controller), hubTimes(hubTimes)
{
}

// Entries that still wait count too; without them a version asked for twice before its media is
// known would be queued twice.
bool FtrackSessionMedia::IsVersionInSessionOrPending(const std::string& versionId) const
{
    return std::ranges::any_of(sessionVersions.waiting,
                               [&](const Waiting& one) { return one.version.id == versionId; }) ||
           controller.GetState()->playList.ContainsFtrackAssetVersion(versionId);
}

bool FtrackSessionMedia::IsAdding() const
{
    return listRequests.Count() > 0 || !sessionVersions.waiting.empty();
}

// Differs from IsAdding for a version that has its answer and is merely held back while the
// session goes on line: it still waits to join, but no request is out for it. Renewals of items,
// on the other hand, count here and not there.
bool FtrackSessionMedia::HasPendingMedia() const
{
    return listRequests.Count() > 0 || requests.Count() > 0 || !versionsAtHub.empty();
}

void FtrackSessionMedia::ForgetSession()
{
    listRequests.CancelAll();
    requests.CancelAll();
    resolver.reset(); // with all that it was asked for
    sessionVersions.waiting.clear();
    // These three sets keep a second request from being sent while one is out. A cancelled request
    // does not take its mark away, so marks left here would block the same version or index in the
    // next session.
    versionsAtHub.clear();
    queriedVersions.clear();
    refreshedMovies.clear();
}

void FtrackSessionMedia::Ask(TrackerRequests& lane, const std::vector<std::string>& queries,
                             std::function<void(const FtrackReply&)> read)
{
    lane.Send(FtrackNetwork::QueryLane(), FtrackNetwork::Query(queries),
              [read = std::move(read)](const TrackerReply& answer) {
                  read(FtrackReply(answer));
                  FtrackLogin::GetInstance().IsEndedBy(answer);
              });
}

void FtrackSessionMedia::AskForUrl(const std::string& componentId, TrackerRequests::Handler handler)
{
    requests.Send(FtrackNetwork::QueryLane(), FtrackNetwork::GetMovieUrl(componentId),
                  [handler = std::move(handler)](const TrackerReply& reply) {
                      handler(reply);
                      if (FtrackNetwork::HoldsCredentials(reply.finalUrl)) // else the storage has answered
                          FtrackLogin::GetInstance().IsEndedBy(reply);
                  });
}

void FtrackSessionMedia::AddVersionsToSession(const std::vector<std::string>& ids)
{
    std::vector<std::string> queries;
    for (const std::string& id : ids)
        queries.push_back(FtrackQueries::Version(id));
    // The ids go into a set, so one that is named twice counts once in the message. What stays in
    // `missing` had no answer, or an incomplete one.
    const auto add = [this, asked = std::set(ids.begin(), ids.end())](const FtrackReply& reply) {
        const FtrackComponentChoice choice = FtrackComponentChoice::FromPreferences();
        std::set<std::string> missing = asked;
        for (const int list = ++lastList; const FtrackReply::Entity& entity : reply.GetEntities()) {
            const FtrackVersion version = ReadVersion(entity, choice);
            if (version.IsComplete())
                missing.erase(version.id);
            AddVersion(version, list);
        }
        if (!missing.empty())
            onNotAdded(CountVersions(missing.size(), asked.size()) + "link");
        AddAnsweredVersions();
        onChanged();
    };
    Ask(listRequests, queries, add);
}

void FtrackSessionMedia::AddListToSession(const std::string& listId, std::function<void()> failed)
{
    AddWhole(FtrackQueries::WholeList(listId), std::move(failed));
}

void FtrackSessionMedia::AddReviewSessionToSession(const std::string& reviewSessionId,
                                                   std::function<void()> failed)
{
    AddWhole(FtrackQueries::WholeReviewSession(reviewSessionId), std::move(failed));
}

void FtrackSessionMedia::AddWhole(const std::string& query, std::function<void()> failed)
{
    Ask(listRequests, {query}, [this, failed = std::move(failed)](const FtrackReply& reply) {
        const FtrackComponentChoice choice = FtrackComponentChoice::FromPreferences();
        std::vector<FtrackVersion> versions;
        for (const FtrackReply::Entity& list : reply.GetEntities()) {
            for (const FtrackReply::Entity& version : list.List("items"))
                versions.push_back(ReadVersion(version, choice));
            for (const FtrackReply::Entity& object : list.List("review_session_objects"))
                versions.push_back(ReadVersion(object.Related("asset_version"), choice));
        }
        ++lastList;
        for (const FtrackVersion& version : versions)
            AddVersion(version, lastList);
        const auto missing = versions.size() - std::ranges::count_if(versions, &FtrackVersion::IsComplete);
        // An empty reply gives 0 == 0 and so counts as failed, like one in which no version is
        // complete. With 2 incomplete versions out of 5 the others go on, and the message says "2
        // of the 5 versions of the list".
        if (missing == versions.size())
            failed();
        else if (missing > 0)
            onNotAdded(CountVersions(missing, versions.size()) + "list");
        AddAnsweredVersions();
        onChanged();
    });
}

void FtrackSessionMedia::AddVersionToSession(FtrackVersion version, MovieIndex compareMovie)
{
    if (version.IsComplete())
        CompareWith(compareMovie, version.id);
    AddVersion(std::move(version), ++lastList);
    AddAnsweredVersions();
}

void FtrackSessionMedia::CompareWith(MovieIndex movie, const std::string& versionId)
{
    const OrderedMovieList& playList = controller.GetState()->playList;
    if (!playList.IsMovieIndexValid(movie) || !MayChangePlaylist(*controller.GetState()) ||
        playList.GetLockedEntry(movie)->trackerIds.ftrackAssetVersionId == versionId)
        return;
    SessionOperations& operations = controller.GetOperations();
    operations.AddTrackerRecord({.movie = movie, .partnerName = versionId});
    operations.LinkMovie(); // the session may have that version already
}

/// AddAnsweredVersions follows, for all that were asked for together.
void FtrackSessionMedia::AddVersion(FtrackVersion version, int list)
{
    // Incomplete versions are dropped without a word here; the callers that read a whole reply
    // count them for their messages.
    if (!version.IsComplete() || IsVersionInSessionOrPending(version.id))
        return;
    if (IsLocalFile(version.mediaPath))
        version.mediaComponentId = version.mediaPath;
    Waiting& waiting = sessionVersions.waiting.emplace_back(Waiting{version, list});
    const std::string& component = waiting.version.mediaComponentId;
    const bool isLocal = IsLocalFile(component);
    // The hub goes before the server: when both could supply the media, a file is tried first, and
    // TakeResolvedFile falls back to an address if the hub knows none.
    if (!isLocal && !version.localComponentId.empty()) {
        waiting.isAtHub = true;
        return ResolveFtrackComponent(version);
    }
    // The reference to the entry outlives this call, which relies on sessionVersions keeping its
    // entries in place while others come and go.
    if (!isLocal && FtrackNetwork::IsOnServer(component))
        return AskForUrl(component, [this, &waiting](const TrackerReply& reply) {
            // Takes copies and reads the address now, because `add` may run much later, when the
            // reply is gone.
            waiting.add = [this, version = waiting.version, url = FtrackNetwork::ReadMovieUrl(reply)] {
                return AddHosted(version, url);
            };
            AddAnsweredVersions();
        });
    if (!isLocal) {
        // Even this case needs an answer: without `add` the entry would count as unanswered for
        // good. Returning false makes AddAnsweredVersions report the name.
        waiting.add = [] { return false; };
        return;
    }
    AddMovieOptions options = MakeOptions(version.id);
    options.trackerRefreshTime = neverStale;
    ReadFile(waiting, component, options);
}

void FtrackSessionMedia::ReadFile(Waiting& version, const std::string& path, const AddMovieOptions& options)
{
    const auto take = [=, this, &version](const NewItem& file) {
        // Capturing `file` by value copies the item itself, although it is a reference, so `&file`
        // points into the closure and stays good while `add` runs.
        version.add = [=, this] { return AddItem(path, options, &file); };
        AddAnsweredVersions();
    };
    ReadStudioFile(requests, path, options, controller, take);
}

void FtrackSessionMedia::AddAnsweredVersions()
{
    // To be called for answered entries only, as an empty `add` would throw.
    const auto join = [this](const Waiting& waiting) {
        if (!waiting.add())
            onNotAdded(waiting.version.name);
    };
    if (sessionVersions.JoinAnswered(*controller.GetState(), join))
        onChanged();
}

HostedMediaSettings FtrackSessionMedia::GetHostedSettings() const
{
    const ApplicationPreferences settings = Preferences::GetInstance().Copy();
    return {.watermark = settings.WatermarkFtrackHostedMedia,
            .encrypt = settings.ftrackEncryptAtRest,
            .useProxy = settings.ftrackConnectViaProxy,
            .isOffline = controller.GetState()->IsOffline()};
}

bool FtrackSessionMedia::AddHosted(const FtrackVersion& version, const std::string& url)
{
    const std::shared_ptr<FileTransferAccount> account = MakeHostedAccount(url, GetHostedSettings());
    if (!account)
        return false;
    AddMovieOptions options = MakeOptions(version.id);
    options.fileName = version.name;
    options.trackerIds.ftrackResourceId = version.mediaComponentId;
    if (FtrackNetwork::HoldsCredentials(url)) {
        // An item's address goes to everybody. It joins without one, and the renewal fetches it in private.
        options.trackerRefreshTime = longAgo;
        const bool isAdded = AddItem("", options);
        // The item has to be in the playlist by now, since the renewal looks for its work there.
        // It goes through the whole list, so other items that are due are renewed along with this
        // one.
        RefreshSessionMedia(false);
        return isAdded;
    }
    options.transferAccount = account;
    account->trackerFileId = version.mediaComponentId;
    options.ownerShouldAutomaticallyDownload = options.guestShouldAutomaticallyDownload = true;
    options.trackerRefreshTime = static_cast<int>(std::time(nullptr));
    const bool isAdded = AddItem("", options);
    // Its link is renewed here too, when a colleague has brought it in: they may leave.
    for (const MovieIndex movie : FindItems(version.id))
        Change(movie, [](MovieListEntry& item) { item.addedLocally = true; });
    return isAdded;
}

// An empty path adds an item that has no file yet. Success is judged by whether the playlist holds
// the version afterwards, not by what AddMovies returns.
bool FtrackSessionMedia::AddItem(const std::string& path, const AddMovieOptions& options,
                                 const NewItem* readAhead)
{
    if (!MayChangePlaylist(*controller.GetState())) // the right may have gone since the user asked
        return false;
    controller.GetOperations().AddMovies(path, options, {}, readAhead);
    const OrderedMovieList& playList = controller.GetState()->playList;
    // Else the file is another version's, too.
    return playList.ContainsFtrackAssetVersion(options.trackerIds.ftrackAssetVersionId);
}

void FtrackSessionMedia::ResolveFtrackComponent(const FtrackVersion& version)
{
    const FtrackConnection& login = FtrackLogin::GetInstance().connection;
    // A changed log-in replaces the resolver only while no version waits at the hub, since
    // requests made through the old one would be lost with it.
    if (!resolver || (versionsAtHub.empty() && hubLogin != login)) { // the hub would refuse an expired key
        hubLogin = login;
        resolver = std::make_unique<FtrackLocalFileResolver>(login, hubTimes);
    }
    // Comes after the test above, which needs the set without this version. A repeated request is
    // left out, as one answer serves the waiting entry and the version's items alike.
    if (!versionsAtHub.insert(version.id).second)
        return;
    resolver->AddRequest(version.localComponentId, [=, this](const std::string& path) {
        versionsAtHub.erase(version.id);
        TakeResolvedFile(version, path);
        onChanged();
    });
}

/// Without a file the item is there all the same: the user can locate it, and the hub is asked again later,
/// since the program that knows the file may not run yet.
void FtrackSessionMedia::TakeResolvedFile(const FtrackVersion& version, const std::string& path)
{
    const bool isOnServerToo = FtrackNetwork::IsOnServer(version.mediaComponentId);
    // With a file no address is wanted. Without one, a version on the server is due at the next
    // renewal, which fetches an address; any other becomes due after five minutes, when it is
    // looked up again.
    const int urlTime = !path.empty()   ? neverStale
                        : isOnServerToo ? longAgo
                                        : static_cast<int>(std::time(nullptr));
    for (const MovieIndex movie : FindItems(version.id)) {
        Change(movie, [&](MovieListEntry& item) { item.urlTime = urlTime; });
        if (!path.empty())
            controller.GetLocator().GiveFile(movie, path);
    }
    const auto waiting = std::ranges::find_if(sessionVersions.waiting, [&](const Waiting& one) {
        return one.isAtHub && one.version.id == version.id;
    });
    if (waiting == sessionVersions.waiting.end())
        return;
    waiting->isAtHub = false;
    AddMovieOptions options = MakeOptions(version.id);
    // Keeps what follows the last slash: "reel/shot/v3" gives "v3". Without a slash rfind returns
    // npos, and npos + 1 wraps to 0, so the whole name stays.
    options.fileName = version.name.substr(version.name.rfind('/') + 1);
    options.trackerIds.ftrackResourceId = version.mediaComponentId;
    options.trackerRefreshTime = urlTime;
    if (!path.empty())
        return ReadFile(*waiting, path, options);
    waiting->add = [=, this] { return AddItem("", options); };
    AddAnsweredVersions();
}

// The indices are gathered before anything is done with them, so callers can change entries while
// they go through the result.
std::vector<MovieIndex> FtrackSessionMedia::FindItems(const std::string& versionId) const
{
    OrderedMovieList& playList = controller.GetState()->playList;
    std::vector<MovieIndex> movies;
    for (const MovieIndex movie : playList.GetPlayList())
        if (playList.GetLockedEntry(movie)->trackerIds.ftrackAssetVersionId == versionId)
            movies.push_back(movie);
    return movies;
}
