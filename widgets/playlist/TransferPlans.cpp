#include "widgets/playlist/TransferPlans.h"

#include "common/operations/ITrackerMedia.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/Transfers.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"
#include "common/transfer/FASPEXAccount.h"
#include "common/transfer/IDataStream.h"

#include <algorithm>
#include <typeinfo>

bool IsTransferIdle(const MovieListEntry& item)
{
    return !item.transferStream || HasEnded(item.transferStream->GetStatus(item.transferFileIndex));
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
    return item.fullPathFileName.empty() && !item.IsRefFile() && IsTransferIdle(item);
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
                tracker->Fetch(movie);
        return;
    }
    if (item.IsOnShotGrid())
        item.transferAccount->useProxy = Preferences::GetInstance()->ShotgunConnectViaProxy;
    controller.GetOperations().DownloadMovie(movie);
}

} // namespace

bool CanDownload(const MovieListEntry& item)
{
    return LacksFile(item) && item.uploaded &&
           (!item.transferAccount->url.IsEmpty() || IsFetchedByTracker(item));
}

bool IsFetchedByTracker(const MovieListEntry& item)
{
    return item.IsOnShotGrid() && item.transferAccount->requiresTrackerLogin;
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
        playList.ChangeEntry(
            movie, [](MovieListEntry& item) { item.transferStream.reset(); }, EntryChange::Incidental);

    if (batch.movies.size() == 1)
        DownloadOne(controller, batch.movies.front());
    else
        controller.GetOperations().DownloadMoviesByIndex(batch.account, batch.movies, batch.totalBytes);
}

// -- Uploads ------------------------------------------------------------------------------------------------

namespace
{

constexpr size_t filesInAsperaTransfer = 30;

std::vector<MovieIndex> KeepUploadable(const OrderedMovieList& playList, std::vector<MovieIndex> movies)
{
    std::erase_if(movies, [&](MovieIndex movie) {
        const LockedEntry item = playList.GetLockedEntry(movie);
        return item->fullPathFileName.empty() || item->IsRefFile() || !IsTransferIdle(*item);
    });
    return movies;
}

void UploadOne(SessionController& controller, MovieIndex movie, const FileTransferAccount& account)
{
    const std::shared_ptr<FileTransferAccount> own = account.Clone();
    own->url.SetFileName(controller.GetState()->playList.GetLockedEntry(movie)->fileName);
    controller.GetTransfers().MoveToAccount(movie, own);
    controller.GetOperations().UploadMovie(movie);
}

} // namespace

void StartUploads(SessionController& controller, const std::vector<MovieIndex>& chosen,
                  const FileTransferAccount& account)
{
    const std::vector<MovieIndex> movies = KeepUploadable(controller.GetState()->playList, chosen);
    const bool inBatches = dynamic_cast<const FASPAccount*>(&account);
    std::vector<MovieIndex> batch;
    std::shared_ptr<FileTransferAccount> batchAccount;
    for (const MovieIndex movie : movies) {
        controller.GetTransfers().WithdrawUpload(movie);
        if (!inBatches) {
            UploadOne(controller, movie, account);
            continue;
        }
        if (batch.empty())
            batchAccount = account.Clone();
        controller.GetTransfers().MoveToAccount(movie, batchAccount);
        batch.push_back(movie);
        if (batch.size() == filesInAsperaTransfer || movie == movies.back()) {
            controller.GetOperations().UploadMovies(batchAccount, batch);
            batch.clear();
        }
    }
}

void UploadToURL(SessionController& controller, const std::vector<MovieIndex>& movies, const URL& url)
{
    if (const std::shared_ptr<FileTransferAccount> account = CreateAccountForURL(url))
        for (const MovieIndex movie : KeepUploadable(controller.GetState()->playList, movies))
            UploadOne(controller, movie, *account);
}
