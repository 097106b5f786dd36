// Media on its way between this computer and a server.
#include "common/foundations/DiskWait.h"
#include "common/foundations/Files.h"
#include "common/foundations/Log.h"
#include "common/foundations/NumberedNames.h"
#include "common/foundations/TemporaryDownloads.h"
#include "common/foundations/Text.h"
#include "common/media/MediaFiles.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/Transfers.h"
#include "common/preferences/Preferences.h"
#include "common/transfer/FASPEXAccount.h"
#include "common/transfer/IDataStream.h"
#include "common/transfer/PartFile.h"

#include <algorithm>

namespace
{

bool MakeUsable(const std::string& folder)
{
    return !folder.empty() &&
           WaitForDisk([&] { return MakeDirectories(folder) && IsReadableDirectory(folder); });
}

/// The user's own for downloads, else one on the desktop from now on.
std::string GetDownloadFolder()
{
    const std::string chosen = Preferences::GetInstance()->DefaultDownloadFolder;
    if (MakeUsable(chosen))
        return chosen;
    const std::string usual = ApplicationPreferences().DefaultDownloadFolder;
    MakeUsable(usual);
    Preferences::GetInstance().Set(&ApplicationPreferences::DefaultDownloadFolder, usual);
    return usual;
}

std::string GetDownloadName(const MovieListEntry& item, const FileTransferAccount& account)
{
    const std::string remoteName = LocalFileName(account.url.fileName);
    if (dynamic_cast<const FASPAccount*>(&account) && !remoteName.empty())
        return remoteName; // Aspera names the file as it lies there
    if (!account.randomNames)
        return LocalFileName(GetLocalDownloadName(item.fileName));
    const std::string extension = GetFileExtension(item.fileName);
    return RandomAlphanumericString(24) + "." + (extension.empty() ? "mp4" : extension);
}

/// Another item's download is going there.
bool IsDownloadGoingTo(const SessionState& state, const std::string& path)
{
    const auto isGoingThere = [&](const MovieListEntry& item) {
        return item.transferStream && item.transferStream->GetLocalPath(item.transferFileIndex) == path;
    };
    const PlaylistLockHandle lock = state.playList.GetLock();
    const std::vector<MovieIndex> movies = state.playList.GetPlayList();
    return std::any_of(state.downloads.begin(), state.downloads.end(), isGoingThere) ||
           std::any_of(movies.begin(), movies.end(), [&](MovieIndex movie) {
               const LockedEntry item = state.playList.GetLockedEntry(movie);
               return item && isGoingThere(*item);
           });
}

std::string FindFreePath(const SessionState& state, const std::string& folder, const std::string& name)
{
    std::string path = JoinPath(folder, name);
    for (int number = 2; !path.empty() && (FileExists(path) || IsDownloadGoingTo(state, path)); ++number)
        path = JoinPath(folder, NumberName(name, number));
    return path;
}

/// Asked only now, since the user may have made an account of their own for the server meanwhile.
std::shared_ptr<IDataStream> MakeDownload(SessionController& controller,
                                          const std::shared_ptr<FileTransferAccount>& account)
{
    SettleSafety(*account);
    return controller.GetServices().makeReceiveStream(account);
}

/// The playlist's item takes over the transfer that was prepared on a copy of it.
void StoreTransfer(OrderedMovieList& playList, const MovieListEntry& copy)
{
    const auto change = [&](MovieListEntry& item) {
        item.transferAccount = copy.transferAccount;
        item.transferStream = copy.transferStream;
        item.transferFileIndex = copy.transferFileIndex;
        item.transferHandled = copy.transferHandled;
        item.encryptedTransfer = copy.encryptedTransfer;
    };
    playList.ChangeEntry(copy.movieIndex, change, EntryChange::Incidental);
}

} // namespace

/// Gives the item's file to the stream that fetches it. False for an item without a usable name.
bool SessionOperations::AddToStream(MovieListEntry& item, const std::shared_ptr<IDataStream>& stream,
                                    const std::string& folder)
{
    const FileTransferAccount& account = *item.transferAccount;
    const std::string path = FindFreePath(State(), folder, GetDownloadName(item, account));
    if (!CHECK_THAT(!path.empty()))
        return false;
    if (account.autoDeleteDownload) // the film itself when it has arrived
        controller.GetServices().temporaryDownloads.Add(GetPartPath(path));
    item.transferFileIndex = stream->AddFile(path);
    if (dynamic_cast<const FASPAccount*>(&account))
        stream->SetRemotePath(item.transferFileIndex, account.url.fileName);
    item.transferStream = stream;
    item.transferHandled = false;
    item.encryptedTransfer = account.skipContentCheck;
    return true;
}

void SessionOperations::StartDownload(MovieListEntry& entry)
{
    if (entry.transferStream)
        return;
    const std::shared_ptr<IDataStream> stream = MakeDownload(controller, entry.transferAccount);
    if (AddToStream(entry, stream, GetDownloadFolder()))
        stream->Start();
}

/// Also once more: a stream that has ended is no reason not to.
void SessionOperations::DownloadMovie(MovieIndex movie)
{
    if (!State().playList.IsMovieIndexValid(movie))
        return;
    MovieListEntry item = State().playList.GetEntry(movie);
    if (HasOpenTransfer(item))
        return;
    const std::shared_ptr<IDataStream> stream = MakeDownload(controller, item.transferAccount);
    if (!AddToStream(item, stream, GetDownloadFolder()))
        return;
    stream->SetTotalBytes(static_cast<uint64_t>(std::max<int64_t>(0, item.remoteInfo.fileSize)));
    StoreTransfer(State().playList, item);
    stream->Start();
}

void SessionOperations::RestartWaitingDownload(MovieIndex movie)
{
    std::shared_ptr<IDataStream> stream;
    if (const LockedEntry item = State().playList.GetLockedEntry(movie))
        stream = item->transferStream;
    const bool isWaiting = stream && !stream->IsSend() && stream->GetFileCount() == 1 &&
                           stream->GetStatus(0) == DataStreamStatus::Waiting;
    if (!isWaiting)
        return;
    State().playList.ChangeEntry(
        movie, [](MovieListEntry& item) { item.transferStream.reset(); }, EntryChange::Incidental);
    stream->Cancel();
    DownloadMovie(movie);
}

void SessionOperations::DownloadFromNewAddress(MovieIndex movie, const FileTransferAccount& former)
{
    RestartWaitingDownload(movie);
    const MovieListEntry item = State().playList.GetEntry(movie);
    const bool isReplaced = IsFilmOfTracker(item) && !former.trackerFileId.empty() &&
                            former.trackerFileId != item.transferAccount->trackerFileId;
    const bool isRenewed = item.HasDifferingMedia() && item.uploaded;
    if ((item.fullPathFileName.empty() || isReplaced || isRenewed) && !WasDownloadCancelled(item))
        DownloadMovie(movie);
}

void SessionOperations::DownloadMoviesByIndex(const std::shared_ptr<FileTransferAccount>& account,
                                              const std::vector<MovieIndex>& movies, uint64_t totalBytes)
{
    std::vector<MovieListEntry> items;
    for (const MovieIndex movie : movies)
        if (const LockedEntry item = State().playList.GetLockedEntry(movie))
            items.push_back(*item);
    if (items.empty())
        return;
    const std::shared_ptr<IDataStream> stream = MakeDownload(controller, account);
    const std::string folder = GetDownloadFolder();
    for (MovieListEntry& item : items) {
        if (item.transferAccount->url.IsSupportedScheme())
            AddToStream(item, stream, folder);
        StoreTransfer(State().playList, item);
    }
    stream->SetTotalBytes(totalBytes);
    stream->Start();
}

void SessionOperations::UploadMovies(const std::shared_ptr<FileTransferAccount>& account,
                                     const std::vector<MovieIndex>& movies)
{
    const std::shared_ptr<IDataStream> stream = controller.GetServices().makeSendStream(account);
    uint64_t totalBytes = 0;
    const auto upload = [&](MovieListEntry& item) {
        item.packageExcluded = false;
        if (!account->url.IsSupportedScheme() || item.LacksMedia())
            return;
        item.transferStream = stream;
        item.transferFileIndex = stream->AddFile(item.fullPathFileName, item.IsEncryptedKind());
        item.transferHandled = false;
        totalBytes += static_cast<uint64_t>(std::max<int64_t>(0, item.fileSize));
    };
    for (const MovieIndex movie : movies)
        State().playList.ChangeEntry(movie, upload, EntryChange::Look);
    stream->SetTotalBytes(totalBytes);
    if (stream->GetFileCount() > 0)
        stream->Start();
}

bool SessionOperations::IsTransferRunning(const MovieListEntry& entry)
{
    return entry.IsArriving() ||
           (entry.transferStream && IsRunning(entry.transferStream->GetStatus(entry.transferFileIndex)));
}

bool SessionOperations::HasTransfersInProgress() const
{
    return controller.GetTransfers().CountActiveTransfers() > 0;
}
