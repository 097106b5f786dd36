#pragma once

#include "common/annotations/MovieIndex.h"

#include <memory>
#include <string>
#include <vector>

class FileTransferAccount;
class IDataStream;
class S3Account;
class SessionController;
struct MovieListEntry;

/// The uploads and downloads of the session's items, all together. GUI thread.
class Transfers
{
public:
    explicit Transfers(SessionController& controller) : controller(controller) {}

    /// Each stream once: downloads by themselves first, then those of the items in play order. A download is
    /// unfinished until its film has been read: nobody knows of it before, and the session's keys may be
    /// needed.
    std::vector<std::shared_ptr<IDataStream>> GetDataStreams(bool unfinishedOnly = false) const;
    int CountActiveTransfers() const; ///< files, not streams
    /// Per cent of the bytes of all transfers since none was running.
    int GetTransferProgress();
    bool IsAsperaTransferInProgress() const;

    /// The item's file can be had through the account now, or will be after an upload. The others hear it.
    void MoveToAccount(MovieIndex movie, const std::shared_ptr<FileTransferAccount>& account, bool isThere);
    /// Tells the others that the item's file cannot be fetched any more from where it was uploaded.
    void WithdrawUpload(MovieIndex movie);
    /// The session's keys are gone: nobody can read any more what was enciphered with them for a server.
    void ForgetEncipheredUploads();
    /// The items with the account get the other one, and the others hear of it.
    void ReplaceAccount(const std::shared_ptr<FileTransferAccount>& before,
                        const std::shared_ptr<FileTransferAccount>& now);
    /// Links to S3 last an hour. Those of this user's items are signed anew and sent when half of it is over,
    /// and an item that lacks its file is fetched.
    void RenewExpiringTransferLinks();
    /// Before the items leave the playlist: cancels the transfers that no other item waits for.
    void CancelTransfersOf(const std::vector<MovieIndex>& leaving);

    // Downloads by themselves: their items join the playlist when they have arrived
    void PurgeEndedDownloads();
    void CancelDownloads();

private:
    SessionController& controller;
    std::vector<std::shared_ptr<IDataStream>> seen; ///< since none was running
};

/// Everybody fetches the item's film unasked from where it lies, and nobody here has put it there.
bool IsOnTracker(const MovieListEntry& item);
/// The same, and everybody's film is the one there: when another one lies there, it has been replaced. What
/// is enciphered here, or gets a watermark on its way, can't tell.
bool IsFilmOfTracker(const MovieListEntry& item);

/// The item's stream is still at work, or the film that it has brought is still being read.
bool HasOpenTransfer(const MovieListEntry& item);

/// The user has cancelled the item's download. It begins again only when they ask for it.
bool WasDownloadCancelled(const MovieListEntry& item);
/// The item's upload has arrived whole.
bool HasSentFile(const MovieListEntry& item);
/// What was uploaded of the item does not count any more, so its upload is not shown as complete either.
void MarkAsNotUploaded(MovieListEntry& item);
/// Drops a transfer that has ended. A cancelled download stays cancelled.
void ClearTransfer(MovieListEntry& item);
/// The same, but the item's file is wanted from now on.
void ForgetTransfer(MovieListEntry& item);

/// How the connection is protected: the user's saved log-in may be sent there. The user's own account for
/// that server decides whether its certificate or host key is checked, and FTP uses TLS where that one does.
/// Without such an account the received one decides, but what is fetched without asking is always checked.
void SettleSafety(FileTransferAccount& received);

/// The saved secret for the account's bucket and key. It is given only for a folder that one of the user's
/// own accounts names, since peers and session files can bring accounts too. Empty when there is none.
std::string FindSavedS3Secret(const S3Account& account);
