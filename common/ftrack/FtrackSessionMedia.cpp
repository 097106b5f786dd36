#include "common/ftrack/FtrackSessionMedia.h"

#include "common/foundations/Files.h"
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
#include "common/transfer/FileTransferAccount.h"

#include <algorithm>
#include <climits>
#include <ctime>
#include <utility>

namespace
{

/// Times of an item's address that make it due for renewal at once, and never.
constexpr int longAgo = -1, neverStale = INT_MAX;

bool IsLocalFile(const std::string& component)
{
    return component.starts_with('/') && IsReadable(component);
}

} // namespace

FtrackSessionMedia::FtrackSessionMedia(SessionController& controller, FtrackLocalFileResolver::Times hubTimes)
    : controller(controller), hubTimes(hubTimes)
{
}

bool FtrackSessionMedia::IsVersionInSessionOrPending(const std::string& versionId) const
{
    return versionsAtHub.contains(versionId) ||
           std::ranges::any_of(sessionVersions,
                               [&](const Waiting& one) { return one.version.id == versionId; }) ||
           controller.GetState()->playList.ContainsFtrackAssetVersion(versionId);
}

bool FtrackSessionMedia::HasPendingMedia() const
{
    return IsReadingLists() || requests.Count() > 0 || !versionsAtHub.empty();
}

void FtrackSessionMedia::AddVersionsToSession(const std::vector<std::string>& ids)
{
    std::vector<std::string> queries;
    for (const std::string& id : ids)
        queries.push_back(FtrackQueries::Version(id));
    listRequests.Send(FtrackNetwork::QueryLane(), FtrackNetwork::Query(queries),
                      [this, missing = std::set(ids.begin(), ids.end())](const TrackerReply& answer) mutable {
                          const FtrackReply reply(answer);
                          const FtrackComponentChoice choice = FtrackComponentChoice::FromPreferences();
                          for (const FtrackReply::Entity& entity : reply.GetEntities()) {
                              const FtrackVersion version = ReadVersion(entity, choice);
                              if (version.IsComplete())
                                  missing.erase(version.id);
                              AddVersionToSession(version);
                          }
                          onChanged();
                          if (!missing.empty())
                              onNotAdded("all versions of the link");
                      });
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
    listRequests.Send(FtrackNetwork::QueryLane(), FtrackNetwork::Query({query}),
                      [this, failed = std::move(failed)](const TrackerReply& answer) {
                          const FtrackReply reply(answer);
                          const FtrackComponentChoice choice = FtrackComponentChoice::FromPreferences();
                          for (const FtrackReply::Entity& list : reply.GetEntities()) {
                              for (const FtrackReply::Entity& version : list.List("items"))
                                  AddVersionToSession(ReadVersion(version, choice));
                              for (const FtrackReply::Entity& object : list.List("review_session_objects"))
                                  AddVersionToSession(ReadVersion(object.Related("asset_version"), choice));
                          }
                          onChanged();
                          if (reply.GetEntities().empty())
                              failed();
                      });
}

void FtrackSessionMedia::AddVersionToSession(FtrackVersion version, MovieIndex compareMovie)
{
    if (!version.IsComplete() || IsVersionInSessionOrPending(version.id))
        return;
    if (IsLocalFile(version.mediaPath))
        version.mediaComponentId = version.mediaPath;
    const bool isLocal = IsLocalFile(version.mediaComponentId);
    if (!isLocal && !version.localComponentId.empty())
        return ResolveFtrackComponent({version, compareMovie});
    Waiting& waiting = sessionVersions.emplace_back(Waiting{version, compareMovie});
    if (isLocal) {
        waiting.url = "";
        return AddAnsweredVersions();
    }
    requests.Send(FtrackNetwork::QueryLane(), FtrackNetwork::GetMovieUrl(version.mediaComponentId),
                  [this, &waiting](const TrackerReply& reply) {
                      waiting.url = FtrackNetwork::ReadMovieUrl(reply);
                      AddAnsweredVersions();
                  });
}

void FtrackSessionMedia::AddAnsweredVersions()
{
    while (!sessionVersions.empty() && sessionVersions.front().url) {
        const Waiting waiting = std::move(sessionVersions.front());
        sessionVersions.pop_front();
        const std::string& component = waiting.version.mediaComponentId;
        AddMovieOptions local;
        local.trackerRefreshTime = neverStale;
        if (!(IsLocalFile(component) ? AddItem(waiting, component, local) : AddHosted(waiting)))
            onNotAdded(waiting.version.name);
    }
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

bool FtrackSessionMedia::AddHosted(const Waiting& waiting)
{
    const std::shared_ptr<FileTransferAccount> account = MakeHostedAccount(*waiting.url, GetHostedSettings());
    if (!account)
        return false;
    AddMovieOptions options;
    options.fileName = waiting.version.name;
    options.ftrackResourceId = waiting.version.mediaComponentId;
    if (FtrackNetwork::HoldsCredentials(*waiting.url)) {
        // An item's address goes to everybody. It joins without one, and the renewal fetches it in private.
        options.trackerRefreshTime = longAgo;
        const bool isAdded = AddItem(waiting, "", options);
        RefreshSessionMedia(false);
        return isAdded;
    }
    options.transferAccount = account;
    options.ownerShouldAutomaticallyDownload = options.guestShouldAutomaticallyDownload = true;
    options.trackerRefreshTime = static_cast<int>(std::time(nullptr));
    return AddItem(waiting, "", options);
}

bool FtrackSessionMedia::AddItem(const Waiting& waiting, const std::string& path, AddMovieOptions options)
{
    if (!MayChangePlaylist(*controller.GetState())) // the right may have gone since the user asked
        return false;
    options.keepWhenMissing = true;
    options.ftrackAssetVersionId = waiting.version.id;
    const OrderedMovieList& playList = controller.GetState()->playList;
    if (playList.IsMovieIndexValid(waiting.compareMovie))
        controller.GetOperations().AddTrackerRecord(
            {.hash = playList.GetEntry(waiting.compareMovie).hash, .partnerName = waiting.version.id});
    return controller.GetOperations().AddMovies(path, options, {}).notAddedFiles.empty();
}

void FtrackSessionMedia::ResolveFtrackComponent(const Waiting& waiting)
{
    const FtrackConnection& login = FtrackLogin::GetInstance().connection;
    if (!resolver || (versionsAtHub.empty() && hubLogin != login)) { // the hub would refuse an expired key
        hubLogin = login;
        resolver = std::make_unique<FtrackLocalFileResolver>(login, hubTimes);
    }
    if (!versionsAtHub.insert(waiting.version.id).second)
        return;
    const bool wasInSession = !FindItems(waiting.version.id).empty();
    resolver->AddRequest(waiting.version.localComponentId, [=, this](const std::string& path) {
        versionsAtHub.erase(waiting.version.id);
        const bool wasRemoved = wasInSession && FindItems(waiting.version.id).empty();
        if (!wasRemoved)
            TakeResolvedFile(waiting, path);
        onChanged();
    });
}

/// Without a file the item is there all the same: the user can locate it.
void FtrackSessionMedia::TakeResolvedFile(const Waiting& waiting, const std::string& path)
{
    const FtrackVersion& version = waiting.version;
    const int urlTime = path.empty() ? longAgo : neverStale;
    if (!controller.GetState()->playList.ContainsFtrackAssetVersion(version.id)) {
        AddMovieOptions options;
        options.fileName = version.name.substr(version.name.rfind('/') + 1);
        options.ftrackResourceId = version.mediaComponentId;
        options.trackerRefreshTime = urlTime;
        if (!AddItem(waiting, path, options))
            onNotAdded(version.name);
        return;
    }
    for (const MovieIndex movie : FindItems(version.id)) {
        Change(movie, [&](MovieListEntry& item) { item.urlTime = urlTime; });
        if (!path.empty())
            controller.GetLocator().GiveFile(movie, path);
    }
}

std::vector<MovieIndex> FtrackSessionMedia::FindItems(const std::string& versionId) const
{
    OrderedMovieList& playList = controller.GetState()->playList;
    std::vector<MovieIndex> movies;
    for (const MovieIndex movie : playList.GetPlayList())
        if (playList.GetLockedEntry(movie)->ftrackAssetVersionId == versionId)
            movies.push_back(movie);
    return movies;
}
