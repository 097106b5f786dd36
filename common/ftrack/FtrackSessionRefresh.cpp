// The part of FtrackSessionMedia that looks after items which are in the session already.
#include "common/ftrack/FtrackLogin.h"
#include "common/ftrack/FtrackNetwork.h"
#include "common/ftrack/FtrackQueries.h"
#include "common/ftrack/FtrackReply.h"
#include "common/ftrack/FtrackSessionMedia.h"
#include "common/operations/ISessionView.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/protocol/SessionSender.h"
#include "common/session/SessionState.h"
#include "common/trackers/HostedMedia.h"
#include "common/transfer/IDataStream.h"
#include "common/transfer/SafeStreamAccount.h"

#include <algorithm>
#include <ctime>

namespace
{

constexpr int64_t addressLifetimeSeconds = 300;

// In place of a component's id, while only the version is known. Session files hold them too.
constexpr char updateMe[] = "UpdateMe", updating[] = "Updating";

// "Updating" counts as well: a session file may have been saved while the query was out, and such
// an item would otherwise keep the mark for good.
bool LacksComponent(const MovieListEntry& item)
{
    return item.trackerIds.ftrackResourceId == updateMe || item.trackerIds.ftrackResourceId == updating;
}

bool IsDue(const MovieListEntry& item)
{
    // A download that waits for its turn needs an address that is still good then.
    const bool isTransferring =
        item.transferStream && !item.transferStream->IsFinished() &&
        item.transferStream->GetStatus(item.transferFileIndex) != DataStreamStatus::Waiting;
    // An item that has its file, and whose component is not on the server, has no use for an
    // address.
    const bool isStudioFile =
        !item.fullPathFileName.empty() && !FtrackNetwork::IsOnServer(item.trackerIds.ftrackResourceId);
    if (!item.addedLocally || isTransferring || isStudioFile || item.trackerIds.ftrackResourceId.empty() ||
        !HasRenewableAddress(item))
        return false;
    // Marked items are due whatever their time. For the others, at a clock of 1,700,000,000 a time
    // of -1 gives an age of 1,700,000,001 seconds and is due, while INT_MAX gives a negative age
    // and is not. An age of exactly 300 is not due yet.
    return LacksComponent(item) ||
           std::time(nullptr) - static_cast<int64_t>(item.urlTime) > addressLifetimeSeconds;
}

/// The account that takes the place of the old one. A watermarking account stays, with a new source.
std::shared_ptr<FileTransferAccount> RenewAccount(const FileTransferAccount& old, const std::string& url,
                                                  HostedMediaSettings settings)
{
    // An item that has had an address keeps its encryption: with it off in the old account and on
    // in the preferences, false || (false && true) leaves it off. Without a former address the
    // preferences decide, though encryption that was on stays on.
    const bool hadAddress = !old.url.IsEmpty();
    settings.encrypt = old.encryptFiles || (!hadAddress && settings.encrypt);
    settings.watermark = settings.watermark && !hadAddress;
    std::shared_ptr<FileTransferAccount> account = MakeHostedAccount(url, settings);
    if (!account)
        return nullptr;
    // The account made above then serves only to show that the address is usable. The cast relies
    // on Clone returning the same type as the old account.
    if (dynamic_cast<const SafeStreamAccount*>(&old)) {
        account = old.Clone();
        static_cast<SafeStreamAccount&>(*account).sourceUrl = url;
        account->autoDeleteDownload = account->randomNames = true;
        account->useProxy = settings.useProxy;
    }
    account->hostsMedia = true;
    return account;
}

} // namespace

/// What the tracker can tell again is no reason to save the session.
void FtrackSessionMedia::Change(MovieIndex movie, const std::function<void(MovieListEntry&)>& change)
{
    controller.GetState()->playList.ChangeEntry(movie, change, EntryChange::Incidental);
}

// Puts off the next request by setting the time as if an address had just come. It does not hold
// back items that lack a component, which are due at any time.
void FtrackSessionMedia::AskAgainLater(MovieIndex movie)
{
    Change(movie, [](MovieListEntry& item) { item.urlTime = static_cast<int>(std::time(nullptr)); });
}

bool FtrackSessionMedia::RefreshSessionMedia(bool prompt)
{
    const bool loggedIn = FtrackLogin::GetInstance().loggedIn;
    if (!loggedIn && !prompt)
        return false;
    OrderedMovieList& playList = controller.GetState()->playList;
    bool needsLogin = false;
    for (const MovieIndex movie : playList.GetPlayList()) {
        // A copy, because the changes below replace the stored component's id while the old one is
        // still needed to choose the request.
        const MovieListEntry item = playList.GetEntry(movie);
        if (!IsDue(item) || (prompt && item.shotgunRefreshCount > 0))
            continue;
        // Counted without a log-in too, so that with `prompt` an item leads to one question and is
        // passed over from then on.
        Change(movie, [](MovieListEntry& stored) { ++stored.shotgunRefreshCount; });
        if (!loggedIn) {
            needsLogin = true;
        } else if (LacksComponent(item)) {
            Change(movie, [](MovieListEntry& stored) { stored.trackerIds.ftrackResourceId = updating; });
            RequestVersionAgain(item.trackerIds.ftrackAssetVersionId);
        } else if (FtrackNetwork::IsOnServer(item.trackerIds.ftrackResourceId)) {
            // While the hub is being asked, its answer decides whether an address is needed at
            // all.
            if (!versionsAtHub.contains(item.trackerIds.ftrackAssetVersionId))
                RequestFreshUrl(movie, item.trackerIds.ftrackAssetVersionId,
                                item.trackerIds.ftrackResourceId);
        } else { // its file may be known by now
            AskAgainLater(movie);
            RequestVersionAgain(item.trackerIds.ftrackAssetVersionId);
        }
    }
    return needsLogin;
}

void FtrackSessionMedia::RequestVersionAgain(const std::string& versionId)
{
    // Items of the same version share one query, since CompleteItems goes through all of them.
    if (!queriedVersions.insert(versionId).second)
        return;
    Ask(requests, {FtrackQueries::Version(versionId)}, [this, versionId](const FtrackReply& reply) {
        queriedVersions.erase(versionId);
        CompleteItems(versionId, reply);
    });
}

void FtrackSessionMedia::CompleteItems(const std::string& versionId, const FtrackReply& reply)
{
    FtrackVersion version;
    for (const FtrackReply::Entity& entity : reply.GetEntities()) {
        version = ReadVersion(entity, FtrackComponentChoice::FromPreferences());
        version.name = ReadLinkVersionName(entity);
    }
    // A reply without entities leaves `version` incomplete, so the items are then treated as
    // unanswered.
    const bool hasArrived = version.id == versionId && version.IsComplete();
    for (const MovieIndex movie : FindItems(versionId)) {
        if (const LockedEntry item = controller.GetState()->playList.GetLockedEntry(movie);
            !version.originalId.empty() && item->trackerIds.ftrackResourceId == version.originalId &&
            !item->fullPathFileName.empty())
            continue; // who has the original keeps it when it leaves the server
        std::string former;
        // The order matters: the former id is kept and the mark is tested before the new id
        // overwrites both. A name such as "reel/shot/v3" becomes "reel_shot_v3". Without an answer
        // "Updating" goes back to "UpdateMe", and a real id stays as it was.
        Change(movie, [&](MovieListEntry& item) {
            former = item.trackerIds.ftrackResourceId;
            if (hasArrived && LacksComponent(item)) {
                item.fileName = version.name;
                std::ranges::replace(item.fileName, '/', '_'); // as the others are told of a new item
            }
            if (hasArrived)
                item.trackerIds.ftrackResourceId = version.mediaComponentId;
            else if (LacksComponent(item))
                item.trackerIds.ftrackResourceId = updateMe;
        });
        if (!hasArrived)
            continue;
        if (!version.localComponentId.empty()) {
            if (controller.GetState()->playList.GetLockedEntry(movie)->fullPathFileName.empty())
                ResolveFtrackComponent(version);
        } else if (FtrackNetwork::IsOnServer(version.mediaComponentId) &&
                   version.mediaComponentId != former) {
            // Asked for only when the component has changed. RequestFreshUrl queries the version
            // again when the server has no film, so asking for the same component here would send
            // the two round in circles.
            RequestFreshUrl(movie, versionId, version.mediaComponentId);
        }
    }
    if (hasArrived)
        controller.GetView().OnSessionChange(SessionChange::Item);
}

void FtrackSessionMedia::RequestFreshUrl(MovieIndex movie, const std::string& versionId,
                                         const std::string& componentId)
{
    if (!refreshedMovies.insert(movie).second)
        return;
    AskForUrl(componentId, [=, this](const TrackerReply& reply) {
        // Erased before the early return, or the index would stay blocked for whatever item has it
        // later.
        refreshedMovies.erase(movie);
        if (std::ranges::count(FindItems(versionId), movie) == 0) // removed meanwhile
            return;
        // Any other failure changes nothing: the time stays old, so the item is still due at the
        // next renewal.
        if (const std::string url = FtrackNetwork::ReadMovieUrl(reply); !url.empty())
            TakeFreshUrl(movie, url);
        else if (FtrackNetwork::SaysThereIsNone(reply)) {
            AskAgainLater(movie);
            RequestVersionAgain(versionId); // the version may have another film now
        }
    });
}

void FtrackSessionMedia::TakeFreshUrl(MovieIndex movie, const std::string& url)
{
    // A copy, which keeps the old account alive: DownloadFromNewAddress is given it after the
    // entry has taken the new one.
    const MovieListEntry item = controller.GetState()->playList.GetEntry(movie);
    const auto account = RenewAccount(*item.transferAccount, url, GetHostedSettings());
    // The user's key goes to nobody else, not to the watermarking service either.
    const bool isPrivate = FtrackNetwork::HoldsCredentials(url);
    if (!account || (isPrivate && dynamic_cast<const SafeStreamAccount*>(account.get())))
        return;
    account->trackerFileId = item.trackerIds.ftrackResourceId;
    Change(movie, [&](MovieListEntry& stored) {
        stored.transferAccount = account;
        stored.urlTime = static_cast<int>(std::time(nullptr));
    });
    if (!isPrivate)
        controller.GetSender().SendMovieAccount(controller.GetSessionAddress(), movie, account);
    controller.GetOperations().DownloadFromNewAddress(movie, *item.transferAccount);
    // Has to follow the start of the download, which needs the address. Changing a clone leaves
    // the account that the download may hold untouched.
    if (isPrivate) { // the download has what it needs
        const std::shared_ptr<FileTransferAccount> withoutAddress = account->Clone();
        withoutAddress->url = URL();
        withoutAddress->hostsMedia = false;
        Change(movie, [&](MovieListEntry& stored) { stored.transferAccount = withoutAddress; });
    }
}
