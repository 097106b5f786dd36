// Media on its way between this computer and a server.
#include "common/foundations/Files.h"
#include "common/foundations/Log.h"
#include "common/foundations/TemporaryDownloads.h"
#include "common/foundations/Text.h"
#include "common/operations/MediaFiles.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/preferences/Preferences.h"
#include "common/transfer/FASPEXAccount.h"
#include "common/transfer/IDataStream.h"

#include <algorithm>

namespace
{

bool MakeUsable(const std::string& folder)
{
    return !folder.empty() && MakeDirectories(folder) && IsReadableDirectory(folder);
}

/// The account's folder, else the user's own for downloads, else one on the desktop from now on.
std::string GetDownloadFolder(const FileTransferAccount& account)
{
    if (MakeUsable(account.downloadFolder))
        return account.downloadFolder;
    const std::string chosen = Preferences::GetInstance()->DefaultDownloadFolder;
    if (MakeUsable(chosen))
        return chosen;
    const std::string usual = ApplicationPreferences().DefaultDownloadFolder;
    MakeUsable(usual);
    Preferences::GetInstance()->DefaultDownloadFolder = usual;
    Preferences::GetInstance().Save();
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
    const std::vector<uint32_t> movies = state.playList.GetPlayList();
    return std::any_of(state.downloads.begin(), state.downloads.end(), isGoingThere) ||
           std::any_of(movies.begin(), movies.end(), [&](uint32_t movie) {
               const MovieListEntry* const item = state.playList.FindEntry(movie);
               return item && isGoingThere(*item);
           });
}

/// Items may have the same name, but not the same file: "clip.mov", "clip (2).mov" and so on.
std::string FindFreePath(const SessionState& state, const std::string& folder, const std::string& name)
{
    const size_t dot = std::min(name.rfind('.'), name.size());
    std::string path = JoinPath(folder, name);
    for (int number = 2; !path.empty() && (FileExists(path) || IsDownloadGoingTo(state, path)); ++number)
        path = JoinPath(folder, name.substr(0, dot) + " (" + std::to_string(number) + ")" + name.substr(dot));
    return path;
}

} // namespace

/// Gives the item's file to the stream that fetches it. False for an item without a usable name.
bool SessionOperations::AddToStream(MovieListEntry& item, const std::shared_ptr<IDataStream>& stream,
                                    Text folder)
{
    const FileTransferAccount& account = *item.transferAccount;
    const std::string path = FindFreePath(State(), folder, GetDownloadName(item, account));
    if (!CHECK_THAT(!path.empty()))
        return false;
    if (account.autoDeleteDownload)
        controller.GetServices().temporaryDownloads.Add(path);
    item.transferFileIndex = stream->AddFile(path);
    item.transferStream = stream;
    item.downloadCompleted = false;
    item.encryptedTransfer = account.skipContentCheck;
    return true;
}

void SessionOperations::StartDownload(MovieListEntry& entry)
{
    if (entry.transferStream)
        return;
    const std::shared_ptr<IDataStream> stream =
        controller.GetServices().makeReceiveStream(entry.transferAccount);
    if (AddToStream(entry, stream, GetDownloadFolder(*entry.transferAccount)))
        stream->Start();
}

/// Also once more: a stream that has ended is no reason not to.
void SessionOperations::DownloadMovie(int movie)
{
    MovieListEntry* const item = State().playList.FindEntry(movie);
    if (!item)
        return;
    if (item->transferStream && item->transferStream->IsFinished())
        item->transferStream.reset();
    StartDownload(*item);
}

void SessionOperations::DownloadMovies(Account account, const std::vector<MovieListEntry*>& entries,
                                       uint64_t totalBytes)
{
    if (entries.empty())
        return;
    const std::shared_ptr<IDataStream> stream = controller.GetServices().makeReceiveStream(account);
    const std::string folder = GetDownloadFolder(*entries.front()->transferAccount);
    for (MovieListEntry* const item : entries) {
        if (item->transferAccount->url.IsSupportedScheme())
            AddToStream(*item, stream, folder);
        item->transferAccount = account;
    }
    stream->SetTotalBytes(totalBytes);
    stream->Start();
}

void SessionOperations::DownloadMoviesByIndex(Account account, Movies movies, uint64_t totalBytes)
{
    std::vector<MovieListEntry*> entries;
    for (const int movie : movies)
        if (MovieListEntry* const item = State().playList.FindEntry(movie))
            entries.push_back(item);
    DownloadMovies(account, entries, totalBytes);
}

void SessionOperations::UploadMovie(int movie)
{
    if (State().playList.IsMovieIndexValid(movie))
        UploadMovies(State().playList.GetLockedEntry(movie).entry.transferAccount, {movie});
}

void SessionOperations::UploadMovies(Account account, Movies movies)
{
    const std::shared_ptr<IDataStream> stream = controller.GetServices().makeSendStream(account);
    for (const int movie : movies)
        ChangeItem(State(), movie, [&](MovieListEntry& item) {
            if (item.transferAccount->url.IsSupportedScheme() && !item.fullPathFileName.empty()) {
                item.uploaded = false;
                item.transferStream = stream;
                item.transferFileIndex = stream->AddFile(item.fullPathFileName, item.IsEncryptedKind());
            }
            item.transferAccount = account;
        });
    if (stream->GetFileCount() > 0)
        stream->Start();
}

bool SessionOperations::IsTransferRunning(const MovieListEntry& entry)
{
    if (!entry.transferStream)
        return false;
    const DataStreamStatus status = entry.transferStream->GetStatus(entry.transferFileIndex);
    return status <= DataStreamStatus::Transferring || status == DataStreamStatus::Waiting;
}

bool SessionOperations::HasTransfersInProgress() const
{
    const OrderedMovieList& playList = State().playList;
    const PlaylistLockHandle lock = playList.GetLock();
    const std::vector<uint32_t> movies = playList.GetPlayList();
    return std::any_of(movies.begin(), movies.end(), [&](uint32_t movie) {
        const MovieListEntry* const item = playList.FindEntry(movie);
        return item && IsTransferRunning(*item);
    });
}
