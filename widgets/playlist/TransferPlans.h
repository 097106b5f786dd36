// Which items go up or down in which transfer, and the start of these transfers. Nobody is asked here. GUI
// thread.
#pragma once

#include "common/annotations/MovieIndex.h"

#include <cstdint>
#include <memory>
#include <vector>

class FileTransferAccount;
class OrderedMovieList;
class SessionController;
struct MovieListEntry;

bool IsTransferIdle(const MovieListEntry& item);    ///< it has none, or that has ended and the file was read
bool HasFailedTransfer(const MovieListEntry& item); ///< or a cancelled one

// -- Downloads

/// The item lacks its file, or has only the former pictures; it lies on a server, and no transfer is running.
bool CanDownload(const MovieListEntry& item);
/// Its media is fetched by its tracker, with this user's own log-in.
bool IsFetchedByTracker(const MovieListEntry& item);

/// Items that come in one transfer.
struct DownloadBatch {
    std::shared_ptr<FileTransferAccount> account; ///< a copy of the first item's
    std::vector<MovieIndex> movies;
    uint64_t totalBytes = 0;
};

/// Of the items that can be downloaded. Those from one Aspera folder or one Faspex package share a batch; all
/// others have one each.
std::vector<DownloadBatch> FormDownloadBatches(const OrderedMovieList& playList,
                                               const std::vector<MovieIndex>& movies);
/// The batch asks for some files of a Faspex package, which can only be had whole.
bool IsPartOfPackage(const DownloadBatch& batch);
/// Gives a Faspex batch all items of its package that lack their file.
void CompletePackage(const OrderedMovieList& playList, DownloadBatch& batch);
/// Leaves out the items that have got their file or a transfer since the batch was formed.
void StartDownload(SessionController& controller, DownloadBatch batch);

/// Whoever lacks the item's file gets it from a tracker, without a log-in of their own.
bool IsHostedForAll(const MovieListEntry& item);

/// Everybody can fetch the film itself, and this user has another copy of it, such as a proxy.
bool WouldReplaceOriginal(const MovieListEntry& item);

// -- Uploads. Only items with a file and without a running transfer take part; nothing is said about the
// others, and they keep their accounts.

/// Each item goes into the account's folder under its own name, or a similar one when that is taken.
void StartUploads(SessionController& controller, const std::vector<MovieIndex>& movies,
                  const FileTransferAccount& account);
