#include "common/operations/Transfers.h"

#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/preferences/Preferences.h"
#include "common/protocol/SessionSender.h"
#include "common/session/SessionState.h"
#include "common/transfer/FASPEXAccount.h"
#include "common/transfer/FTPAccount.h"
#include "common/transfer/HTTPAccount.h"
#include "common/transfer/IDataStream.h"
#include "common/transfer/S3Account.h"
#include "common/transfer/SFTPAccount.h"
#include "common/transfer/SafeStreamAccount.h"

#include <algorithm>
#include <ctime>
#include <set>

bool IsOnTracker(const MovieListEntry& item)
{
    const FileTransferAccount& account = *item.transferAccount;
    return (account.hostsMedia && !dynamic_cast<const S3Account*>(&account)) || item.accountHostsMedia;
}

bool IsFilmOfTracker(const MovieListEntry& item)
{
    return item.uploaded && IsOnTracker(item) && !item.transferAccount->encryptFiles &&
           !dynamic_cast<const SafeStreamAccount*>(item.transferAccount.get());
}

bool HasOpenTransfer(const MovieListEntry& item)
{
    return item.transferStream && (!item.transferStream->IsFinished() || item.IsArriving());
}

bool WasDownloadCancelled(const MovieListEntry& item)
{
    if (!item.transferStream)
        return item.transferHandled;
    return !item.transferStream->IsSend() &&
           item.transferStream->GetStatus(item.transferFileIndex) == DataStreamStatus::Cancelled;
}

bool HasSentFile(const MovieListEntry& item)
{
    return item.transferStream && item.transferStream->IsSend() &&
           item.transferStream->GetStatus(item.transferFileIndex) == DataStreamStatus::Finished;
}

void MarkAsNotUploaded(MovieListEntry& item)
{
    item.uploaded = false;
    if (HasSentFile(item))
        ForgetTransfer(item);
}

void ClearTransfer(MovieListEntry& item)
{
    item.transferHandled = WasDownloadCancelled(item);
    item.transferStream.reset();
}

void ForgetTransfer(MovieListEntry& item)
{
    item.transferHandled = false;
    item.transferStream.reset();
}

/// Downloads by themselves first, then the items in play order.
template <class Visit> static void ForEachItem(const SessionState& state, Visit visit)
{
    std::ranges::for_each(state.downloads, visit);
    const PlaylistLockHandle lock = state.playList.GetLock();
    for (const MovieIndex movie : state.playList.GetPlayList())
        if (const LockedEntry item = state.playList.GetLockedEntry(movie))
            visit(*item);
}

std::vector<std::shared_ptr<IDataStream>> Transfers::GetDataStreams(bool unfinishedOnly) const
{
    std::vector<std::shared_ptr<IDataStream>> streams;
    std::set<const IDataStream*> known;
    ForEachItem(*controller.GetState(), [&](const MovieListEntry& item) {
        const std::shared_ptr<IDataStream>& stream = item.transferStream;
        const bool isAskedFor = stream && (!unfinishedOnly || HasOpenTransfer(item));
        if (isAskedFor && known.insert(stream.get()).second)
            streams.push_back(stream);
    });
    return streams;
}

int Transfers::CountActiveTransfers() const
{
    int count = 0;
    ForEachItem(*controller.GetState(),
                [&](const MovieListEntry& item) { count += SessionOperations::IsTransferRunning(item); });
    return count;
}

int Transfers::GetTransferProgress()
{
    if (CountActiveTransfers() == 0) {
        seen.clear();
        return 0;
    }
    for (const std::shared_ptr<IDataStream>& stream : GetDataStreams(true))
        if (std::none_of(seen.begin(), seen.end(), [&](const auto& known) { return known == stream; }))
            seen.push_back(stream);
    uint64_t done = 0, total = 0;
    for (const std::shared_ptr<IDataStream>& stream : seen) {
        done += stream->GetTransferredBytes();
        total += stream->GetTotalBytes();
    }
    return total == 0 ? 0 : static_cast<int>(std::min(done, total) * 100 / total);
}

bool Transfers::IsAsperaTransferInProgress() const
{
    return std::ranges::any_of(GetDataStreams(true), [](const std::shared_ptr<IDataStream>& stream) {
        return dynamic_cast<const FASPAccount*>(stream->GetAccount().get());
    });
}

void Transfers::MoveToAccount(MovieIndex movie, const std::shared_ptr<FileTransferAccount>& account,
                              bool isThere)
{
    const auto change = [&](MovieListEntry& item) {
        item.transferAccount = account;
        item.uploaded = isThere;
        // Announced as a tracker's, the film would be fetched at once: before it has been uploaded, and with
        // a question for the server's password to everybody who joins.
        item.accountHostsMedia = false;
        if (dynamic_cast<const S3Account*>(account.get())) {
            item.urlTime = static_cast<int>(std::time(nullptr));
            item.addedLocally = true; // whoever else has brought it can't sign its next link
        }
    };
    controller.GetState()->playList.ChangeEntry(movie, change, EntryChange::Look);
    controller.GetSender().SendMovieAccount(controller.GetSessionAddress(), movie, account);
}

void Transfers::WithdrawUpload(MovieIndex movie)
{
    controller.GetState()->playList.ChangeEntry(movie, &MarkAsNotUploaded, EntryChange::Look);
    controller.GetSender().SendMovieUnuploaded(controller.GetSessionAddress(), movie);
}

void Transfers::ForgetEncipheredUploads()
{
    const auto change = [](MovieListEntry& item) {
        if (item.accountHostsMedia || !item.transferAccount->HoldsEncipheredMedia())
            return;
        item.transferAccount = std::make_shared<FTPAccount>();
        item.uploaded = false;
        if (item.transferStream && item.transferStream->IsSend()) // "Complete" would be wrong
            ForgetTransfer(item);
    };
    OrderedMovieList& playList = controller.GetState()->playList;
    for (const MovieIndex movie : playList.GetPlayList())
        playList.ChangeEntry(movie, change, EntryChange::Incidental);
}

void Transfers::ReplaceAccount(const std::shared_ptr<FileTransferAccount>& before,
                               const std::shared_ptr<FileTransferAccount>& now)
{
    OrderedMovieList& playList = controller.GetState()->playList;
    for (const MovieIndex movie : playList.GetPlayList())
        if (playList.GetLockedEntry(movie)->transferAccount == before) {
            playList.ChangeEntry(
                movie, [&](MovieListEntry& item) { item.transferAccount = now; }, EntryChange::Incidental);
            controller.GetSender().SendMovieAccount(controller.GetSessionAddress(), movie, now);
        }
}

namespace
{

/// The account of an item of this user whose link has to be signed anew; else null.
std::shared_ptr<S3Account> CopyExpiringAccount(const LockedEntry& item, time_t now)
{
    constexpr time_t renewAfter = 1800;
    if (!item || !item->addedLocally || now - item->urlTime <= renewAfter)
        return nullptr;
    const bool isNotThereYet = !item->uploaded && item->transferStream && item->transferStream->IsSend();
    return isNotThereYet ? nullptr : std::dynamic_pointer_cast<S3Account>(item->transferAccount->Clone());
}

} // namespace

void Transfers::RenewExpiringTransferLinks()
{
    OrderedMovieList& playList = controller.GetState()->playList;
    const time_t now = std::time(nullptr);
    for (const MovieIndex movie : playList.GetPlayList()) {
        const std::shared_ptr<S3Account> account = CopyExpiringAccount(playList.GetLockedEntry(movie), now);
        if (account && account->secretAccessKey.empty())
            account->secretAccessKey = FindSavedS3Secret(*account);
        if (!account || account->secretAccessKey.empty())
            continue;
        account->SignLink(now);
        playList.ChangeEntry(
            movie,
            [&](MovieListEntry& item) {
                item.transferAccount = account;
                item.urlTime = static_cast<int>(now);
            },
            EntryChange::Incidental);
        controller.GetSender().SendMovieAccount(controller.GetSessionAddress(), movie, account);
        controller.GetOperations().DownloadFromNewAddress(movie, *account);
    }
}

void Transfers::CancelTransfersOf(const std::vector<MovieIndex>& leaving)
{
    const OrderedMovieList& playList = controller.GetState()->playList;
    std::set<std::shared_ptr<IDataStream>> streams;
    for (const MovieIndex movie : leaving)
        if (const LockedEntry item = playList.GetLockedEntry(movie); item && item->transferStream)
            streams.insert(item->transferStream);
    if (streams.empty())
        return;
    const std::set<MovieIndex> gone(leaving.begin(), leaving.end());
    for (const MovieIndex movie : playList.GetPlayList())
        if (const LockedEntry item = playList.GetLockedEntry(movie); item && !gone.contains(movie))
            streams.erase(item->transferStream);
    for (const std::shared_ptr<IDataStream>& stream : streams)
        if (!stream->IsFinished())
            stream->Cancel();
}

namespace
{

/// Null for the kinds that have no such choice.
bool* FindVerification(FileTransferAccount& account)
{
    if (auto* const ftp = dynamic_cast<FTPAccount*>(&account))
        return &ftp->verifyCertificate;
    if (auto* const sftp = dynamic_cast<SFTPAccount*>(&account))
        return &sftp->verifyCertificate;
    auto* const http = dynamic_cast<HTTPAccount*>(&account);
    return http ? &http->verifyCertificate : nullptr;
}

} // namespace

void SettleSafety(FileTransferAccount& received)
{
    bool* const isVerified = FindVerification(received);
    if (!isVerified)
        return;
    const std::string server = received.url.GetServerAddress();
    for (const std::shared_ptr<FileTransferAccount>& own : Preferences::GetInstance().accounts)
        if (const bool* const chosen = FindVerification(*own);
            chosen && own->url.GetServerAddress() == server) {
            *isVerified = *chosen;
            const auto* const ownFtp = dynamic_cast<const FTPAccount*>(own.get());
            if (auto* const ftp = dynamic_cast<FTPAccount*>(&received); ftp && ownFtp && ownFtp->useTls) {
                ftp->useTls = true;
                ftp->implicitTls = ownFtp->implicitTls;
            }
            return;
        }
    *isVerified = *isVerified || received.hostsMedia;
}

std::string FindSavedS3Secret(const S3Account& account)
{
    const auto isSamePlace = [&](const std::shared_ptr<FileTransferAccount>& each) {
        const auto* const own = dynamic_cast<const S3Account*>(each.get());
        return own && own->bucket == account.bucket && own->keyId == account.keyId &&
               own->url.host == account.url.host && own->url.port == account.url.port &&
               own->url.directory == account.url.directory;
    };
    Preferences& preferences = Preferences::GetInstance();
    std::string keyId = account.keyId, secret;
    if (account.url.fileName.find('/') == std::string::npos &&
        std::ranges::any_of(preferences.accounts, isSamePlace))
        preferences.credentials.passwords.GetWithUser(account.bucket, keyId, secret);
    return secret;
}

void Transfers::PurgeEndedDownloads()
{
    std::erase_if(controller.GetState()->downloads, &MovieListEntry::transferHandled);
}

void Transfers::CancelDownloads()
{
    for (const MovieListEntry& item : std::exchange(controller.GetState()->downloads, {}))
        if (item.transferStream && !item.transferStream->IsFinished())
            item.transferStream->Cancel();
}
