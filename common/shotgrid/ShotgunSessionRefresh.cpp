// The part of ShotgunSessionMedia that looks after items which are in the session already.
#include "common/operations/ISessionView.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/Transfers.h"
#include "common/operations/Watermarks.h"
#include "common/preferences/Preferences.h"
#include "common/protocol/SessionSender.h"
#include "common/session/SessionState.h"
#include "common/shotgrid/ShotgunSession.h"
#include "common/shotgrid/ShotgunSessionMedia.h"
#include "common/trackers/HostedMedia.h"
#include "common/transfer/IDataStream.h"
#include "common/transfer/SafeStreamAccount.h"

#include <algorithm>
#include <ctime>

namespace
{

constexpr int64_t addressLifetimeSeconds = 300;

bool IsServedBySite(const MovieListEntry& item)
{
    return ShotgunSession::GetInstance().IsOnSite(item.transferAccount->url.ToString());
}

/// The site's own addresses do not run out, and nobody shares one that needs a log-in.
bool IsDue(const MovieListEntry& item)
{
    return item.addedLocally && !item.transferAccount->requiresTrackerLogin && !IsServedBySite(item) &&
           HasRenewableAddress(item) &&
           std::time(nullptr) - static_cast<int64_t>(item.urlTime) > addressLifetimeSeconds;
}

/// The account that takes the place of the old one. Of that only the marks are kept: it may have come from a
/// peer, and the new one gets this user's token.
std::shared_ptr<FileTransferAccount> RenewAccount(const FileTransferAccount& old, const std::string& url,
                                                  HostedMediaSettings settings)
{
    if (dynamic_cast<const SafeStreamAccount*>(&old) && IsSafeStreamEnabled()) {
        const std::shared_ptr<FileTransferAccount> account = old.Clone();
        static_cast<SafeStreamAccount&>(*account).sourceUrl = url;
        account->autoDeleteDownload = account->randomNames = settings.temporary;
        account->useProxy = settings.useProxy;
        account->hostsMedia = true;
        return account;
    }
    settings.watermark = settings.isOffline = false;
    settings.encrypt = old.encryptFiles;
    settings.requireLogin = old.requiresTrackerLogin || (old.url.IsEmpty() && settings.requireLogin);
    const std::shared_ptr<FileTransferAccount> account = MakeHostedAccount(url, settings);
    account->cookieLine = ShotgunSession::GetInstance().GetCookieLine(url);
    account->hostsMedia = old.hostsMedia || old.url.IsEmpty();
    account->skipContentCheck = account->skipContentCheck || old.skipContentCheck;
    if (!old.url.IsEmpty()) {
        account->autoDeleteDownload = old.autoDeleteDownload;
        account->randomNames = old.randomNames;
    }
    return account;
}

} // namespace

std::vector<MovieListEntry> ShotgunSessionMedia::GetShotgunItems() const
{
    OrderedMovieList& playList = controller.GetState()->playList;
    std::vector<MovieListEntry> items;
    for (const MovieIndex movie : playList.GetPlayList())
        if (const LockedEntry item = playList.GetLockedEntry(movie); item->trackerIds.shotgunVersionId != -1)
            items.push_back(*item);
    return items;
}

bool ShotgunSessionMedia::LinkMovie(MovieIndex movie, int projectId, int versionId)
{
    const bool isLinked = controller.GetState()->playList.ChangeEntry(movie, [&](MovieListEntry& item) {
        item.trackerIds.shotgunProjectId = projectId;
        item.trackerIds.shotgunVersionId = versionId;
        item.trackerIds.shotgunSource = ShotgunSession::GetInstance().host;
    });
    controller.GetView().OnSessionChange(SessionChange::Item);
    return isLinked;
}

void ShotgunSessionMedia::RefreshSessionMedia(PublishRun::Ended ended)
{
    const PublishRun run(std::move(ended));
    if (!ShotgunSession::GetInstance().loggedIn)
        return;
    for (const MovieListEntry& item : GetShotgunItems()) {
        if (!IsDue(item))
            continue;
        const PublishRun::Step step = run.AddStep();
        if (ShotgunSession::GetInstance().IsOnSite(
                item.trackerIds.shotgunSource)) // only its own site can renew it
            RefreshVersionMedia(item, Renewal::Announced, step);
    }
}

bool ShotgunSessionMedia::TakeItemsThatNeedLogin()
{
    bool areThereAny = false;
    for (const MovieListEntry& item : GetShotgunItems())
        if (item.addedLocally && item.shotgunRefreshCount < 1)
            areThereAny = controller.GetState()->playList.ChangeEntry(
                item.movieIndex, [](MovieListEntry& stored) { stored.shotgunRefreshCount = 1; },
                EntryChange::Incidental);
    return areThereAny;
}

bool ShotgunSessionMedia::MarkHostedUrlsAsExpired()
{
    const auto expire = [](MovieListEntry& item) {
        item.addedLocally = item.downloadAfterRegistration = item.accountHostsMedia = true;
        item.urlTime = item.shotgunRefreshCount = 0;
        if (item.fullPathFileName.empty() && !HasOpenTransfer(item))
            ForgetTransfer(item);
    };
    bool areThereAny = false;
    for (const MovieListEntry& item : GetShotgunItems())
        if (!item.transferAccount->requiresTrackerLogin && HasRenewableAddress(item))
            areThereAny =
                controller.GetState()->playList.ChangeEntry(item.movieIndex, expire, EntryChange::Incidental);
    return areThereAny;
}

void ShotgunSessionMedia::RefetchMissingSessionMedia()
{
    for (const MovieListEntry& item : GetShotgunItems()) {
        const bool needsLogin = item.transferAccount->requiresTrackerLogin &&
                                ShotgunSession::GetInstance().IsOnSite(item.trackerIds.shotgunSource);
        const bool isOnItsWay = HasOpenTransfer(item) && !item.transferStream->IsSend();
        if ((needsLogin || IsServedBySite(item)) && !isOnItsWay && !WasDownloadCancelled(item) &&
            item.fullPathFileName.empty())
            RefreshVersionMedia(item, Renewal::Private);
    }
}

void ShotgunSessionMedia::RefreshMovieUrl(MovieIndex movie)
{
    const OrderedMovieList& playList = controller.GetState()->playList;
    if (playList.IsMovieIndexValid(movie))
        RefreshVersionMedia(playList.GetEntry(movie), Renewal::Private);
}

void ShotgunSessionMedia::RefreshVersionMedia(const MovieListEntry& item, Renewal renewal,
                                              std::optional<PublishRun::Step> step)
{
    const MovieIndex movie = item.movieIndex;
    const auto [asked, isFirst] = refreshedMovies.try_emplace(movie);
    if (step)
        asked->second.push_back(*step);
    if (!isFirst)
        return;
    const std::string& ownFields = item.transferAccount->trackerFieldList;
    ResolveVersionMedia(
        item.trackerIds.shotgunVersionId,
        ownFields.empty() ? ShotgunRequests::PreferredMediaFields() : ownFields, Purpose::Renewing,
        [this, movie, renewal, id = item.trackerIds.shotgunVersionId](const std::optional<Media>& media) {
            const std::vector<PublishRun::Step> steps = std::move(refreshedMovies[movie]);
            refreshedMovies.erase(movie);
            // In another session the number may belong to another item.
            OrderedMovieList& playList = controller.GetState()->playList;
            const bool isStillThere = playList.GetLockedEntry(movie)->trackerIds.shotgunVersionId == id;
            if (isStillThere && renewal == Renewal::Private && (!media || media->location.empty()))
                onNotFetched();
            if (!isStillThere || !media)
                return;
            const MovieListEntry current = playList.GetEntry(movie);
            // An upload to another server may have ended meanwhile.
            const bool isWanted = renewal == Renewal::Private || HasRenewableAddress(current);
            if (!media->location.empty() && isWanted)
                TakeFreshUrl(current, *media, renewal);
            else // there is none, as for films on a shared disk, and there will hardly be one in a minute
                playList.ChangeEntry(
                    movie,
                    [](MovieListEntry& stored) { stored.urlTime = static_cast<int>(std::time(nullptr)); },
                    EntryChange::Incidental);
            const bool hadAddress = !current.transferAccount->url.IsEmpty();
            if (!media->location.empty() || !hadAddress)
                std::ranges::for_each(steps, &PublishRun::Step::Succeed);
        });
}

void ShotgunSessionMedia::TakeFreshUrl(const MovieListEntry& item, const Media& media, Renewal renewal)
{
    const auto account = RenewAccount(*item.transferAccount, media.location, GetHostedSettings());
    account->trackerFieldList = media.fieldList;
    account->trackerFileId = std::to_string(media.fileId);
    controller.GetState()->playList.ChangeEntry(
        item.movieIndex,
        [&](MovieListEntry& stored) {
            stored.transferAccount = account;
            stored.urlTime = static_cast<int>(std::time(nullptr));
            ++stored.shotgunRefreshCount;
        },
        EntryChange::Incidental);
    if (renewal == Renewal::Announced)
        controller.GetSender().SendMovieAccount(controller.GetSessionAddress(), item.movieIndex, account);
    controller.GetOperations().DownloadFromNewAddress(item.movieIndex, *item.transferAccount);
}

void ShotgunSessionMedia::RetryShotgunDownloads()
{
    for (const MovieListEntry& item : GetShotgunItems()) {
        const IDataStream* const stream = item.transferStream.get();
        if (!stream || stream->IsSend() ||
            stream->GetStatus(item.transferFileIndex) != DataStreamStatus::Error)
            continue;
        item.transferAccount->useProxy = Preferences::GetInstance()->ShotgunConnectViaProxy;
        controller.GetOperations().DownloadMovie(item.movieIndex);
    }
    controller.GetView().OnSessionChange(SessionChange::Item);
}
