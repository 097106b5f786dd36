#include "widgets/playlist/TransferPlans.h"

#include "common/operations/ITrackerMedia.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/Rights.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/Transfers.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"
#include "common/transfer/FASPEXAccount.h"
#include "common/transfer/IDataStream.h"

#include <algorithm>
#include <cstddef>
#include <string>
#include <typeinfo>
#include <unordered_map>

bool IsTransferIdle(const MovieListEntry& item)
{
    return !item.transferStream ||
           (HasEnded(item.transferStream->GetStatus(item.transferFileIndex)) && !item.IsArriving());
}

bool HasFailedTransfer(const MovieListEntry& item)
{
    return item.transferStream && IsTransferIdle(item) &&
           item.transferStream->GetStatus(item.transferFileIndex) != DataStreamStatus::Finished;
}

// -- Downloads ----------------------------------------------------------------------------------------------

namespace
{

bool LacksFile(const MovieListEntry& item)
{
    return item.LacksMedia() && !item.IsRefFile() && IsTransferIdle(item);
}

bool BelongsTo(const MovieListEntry& item, const DownloadBatch& batch)
{
    const FileTransferAccount &own = *item.transferAccount, &shared = *batch.account;
    const auto* const package = dynamic_cast<const FASPEXAccount*>(&shared);
    return typeid(own) == typeid(shared) && own.url.host == shared.url.host &&
           own.url.directory == shared.url.directory && own.url.port == shared.url.port &&
           (!package || !package->FindPackageFile(own.url.fileName).empty());
}

void Join(DownloadBatch& batch, const MovieListEntry& item)
{
    batch.movies.push_back(item.movieIndex);
    batch.totalBytes += static_cast<uint64_t>(std::max<int64_t>(0, item.remoteInfo.fileSize));
}

void DownloadOne(SessionController& controller, MovieIndex movie)
{
    const MovieListEntry item = controller.GetState()->playList.GetEntry(movie);
    if (IsFetchedByTracker(item)) {
        for (ITrackerMedia* const tracker : controller.GetServices().trackers)
            if (tracker->Owns(item))
                tracker->Fetch(movie, AskedBy::User);
        return;
    }
    if (item.IsOnShotGrid())
        item.transferAccount->useProxy = Preferences::GetInstance()->ShotgunConnectViaProxy;
    controller.GetOperations().DownloadMovie(movie);
}

} // namespace

/// Whoever lacks the item's file can fetch it.
static bool HasPlaceOnServer(const MovieListEntry& item)
{
    return item.uploaded && (!item.transferAccount->url.IsEmpty() || IsFetchedByTracker(item));
}

bool CanDownload(const MovieListEntry& item)
{
    return LacksFile(item) && HasPlaceOnServer(item);
}

bool IsFetchedByTracker(const MovieListEntry& item)
{
    return item.IsOnShotGrid() && item.transferAccount->requiresTrackerLogin;
}

bool IsHostedForAll(const MovieListEntry& item)
{
    return IsOnTracker(item) && !item.transferAccount->requiresTrackerLogin;
}

bool WouldReplaceOriginal(const MovieListEntry& item)
{
    return HasPlaceOnServer(item) && item.HasAcceptedCopy() && !item.IsEncryptedKind();
}

std::vector<DownloadBatch> FormDownloadBatches(const OrderedMovieList& playList,
                                               const std::vector<MovieIndex>& movies)
{
    std::vector<DownloadBatch> batches;
    for (const MovieIndex movie : movies) {
        const LockedEntry item = playList.GetLockedEntry(movie);
        if (!item || !CanDownload(*item))
            continue;
        auto batch = batches.end();
        if (dynamic_cast<const FASPAccount*>(item->transferAccount.get()))
            batch = std::ranges::find_if(batches, [&](const auto& each) { return BelongsTo(*item, each); });
        if (batch == batches.end())
            batch = batches.insert(batch, DownloadBatch{item->transferAccount->Clone(), {}});
        Join(*batch, *item);
    }
    return batches;
}

bool IsPartOfPackage(const DownloadBatch& batch)
{
    const auto* const package = dynamic_cast<const FASPEXAccount*>(batch.account.get());
    return package && package->packageFiles.size() != batch.movies.size();
}

void CompletePackage(const OrderedMovieList& playList, DownloadBatch& batch)
{
    if (!dynamic_cast<const FASPEXAccount*>(batch.account.get()))
        return;
    batch.movies.clear();
    batch.totalBytes = 0;
    for (const MovieIndex movie : playList.GetPlayList()) {
        const LockedEntry item = playList.GetLockedEntry(movie);
        if (item && LacksFile(*item) && BelongsTo(*item, batch))
            Join(batch, *item);
    }
}

void StartDownload(SessionController& controller, DownloadBatch batch)
{
    OrderedMovieList& playList = controller.GetState()->playList;
    std::erase_if(batch.movies, [&](MovieIndex movie) {
        const LockedEntry item = playList.GetLockedEntry(movie);
        return !item || !LacksFile(*item);
    });
    for (const MovieIndex movie : batch.movies)
        playList.ChangeEntry(movie, &ForgetTransfer, EntryChange::Incidental);

    if (batch.movies.size() == 1)
        DownloadOne(controller, batch.movies.front());
    else
        controller.GetOperations().DownloadMoviesByIndex(batch.account, batch.movies, batch.totalBytes);
}

// -- Uploads ------------------------------------------------------------------------------------------------

namespace
{

constexpr ptrdiff_t filesInAsperaTransfer = 30;

std::vector<MovieIndex> KeepUploadable(const OrderedMovieList& playList, std::vector<MovieIndex> movies)
{
    std::erase_if(movies, [&](MovieIndex movie) {
        const LockedEntry item = playList.GetLockedEntry(movie);
        return item->LacksMedia() || item->IsRefFile() || WouldReplaceOriginal(*item) ||
               !IsTransferIdle(*item);
    });
    return movies;
}

/// Where the session's media lies on servers or is going to.
using TakenPlaces = std::unordered_map<std::string, MediaContent>;

TakenPlaces ListTakenPlaces(const OrderedMovieList& playList)
{
    TakenPlaces taken;
    for (const MovieIndex movie : playList.GetPlayList())
        if (const LockedEntry item = playList.GetLockedEntry(movie)) {
            taken.try_emplace(item->transferAccount->url.GetHostAndPath(), item->GetContent());
            if (!IsTransferIdle(*item) && item->transferStream->IsSend())
                taken.try_emplace(item->transferStream->GetAccount()->url.GetHostAndPath(),
                                  item->GetContent());
        }
    return taken;
}

/// Items may have the same name, but not the same file: "comp.mov", "comp-2.mov" and so on.
void NameOnServer(URL& url, const MovieListEntry& item, TakenPlaces& taken)
{
    const std::string& name = item.fileName;
    const size_t dot = std::min(name.rfind('.'), name.size());
    url.SetFileName(name);
    const auto isFree = [&] {
        const auto [place, isNew] = taken.try_emplace(url.GetHostAndPath(), item.GetContent());
        return isNew || place->second.IsSameAs(item.GetContent());
    };
    for (int number = 2; !isFree(); ++number)
        url.SetFileName(name.substr(0, dot) + "-" + std::to_string(number) + name.substr(dot));
}

/// What can be fetched already keeps its address until the new copy is there: the upload may fail. Older
/// clients take an FTP address for that of a finished upload, so they hear afterwards that it is not.
void Announce(SessionController& controller, MovieIndex movie,
              const std::shared_ptr<FileTransferAccount>& account)
{
    if (HasPlaceOnServer(controller.GetState()->playList.GetEntry(movie)))
        return;
    controller.GetTransfers().MoveToAccount(movie, account, false);
    controller.GetTransfers().WithdrawUpload(movie);
}

void UploadOne(SessionController& controller, MovieIndex movie, const FileTransferAccount& account,
               TakenPlaces& taken)
{
    const std::shared_ptr<FileTransferAccount> own = account.Clone();
    NameOnServer(own->url, controller.GetState()->playList.GetEntry(movie), taken);
    Announce(controller, movie, own);
    controller.GetOperations().UploadMovies(own, {movie});
}

void UploadBatch(SessionController& controller, const std::vector<MovieIndex>& movies,
                 const FileTransferAccount& account)
{
    const std::shared_ptr<FileTransferAccount> shared = account.Clone();
    for (const MovieIndex movie : movies)
        Announce(controller, movie, shared);
    controller.GetOperations().UploadMovies(shared, movies);
}

} // namespace

void StartUploads(SessionController& controller, const std::vector<MovieIndex>& chosen,
                  const FileTransferAccount& account)
{
    if (!MayChangePlaylist(*controller.GetState()))
        return; // the right may have gone while a dialog was open
    controller.GetLocator().GetRenderings().TakeNew(chosen);
    const std::vector<MovieIndex> movies = KeepUploadable(controller.GetState()->playList, chosen);
    if (dynamic_cast<const FASPAccount*>(&account)) {
        for (auto rest = movies.begin(); rest != movies.end();) {
            const auto end = rest + std::min(filesInAsperaTransfer, movies.end() - rest);
            UploadBatch(controller, {rest, end}, account);
            rest = end;
        }
        return;
    }
    TakenPlaces taken = ListTakenPlaces(controller.GetState()->playList);
    for (const MovieIndex movie : movies)
        UploadOne(controller, movie, account, taken);
}
