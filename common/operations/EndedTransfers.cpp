#include "common/operations/EndedTransfers.h"

#include "common/foundations/Encodings.h"
#include "common/foundations/Files.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/Log.h"
#include "common/foundations/TemporaryDownloads.h"
#include "common/foundations/Text.h"
#include "common/media/FoundFile.h"
#include "common/media/NewItem.h"
#include "common/operations/AddMoviesResult.h"
#include "common/operations/ISessionPrompts.h"
#include "common/operations/ISessionView.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/Rights.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/StatusTextOperations.h"
#include "common/operations/Transfers.h"
#include "common/protocol/SessionSender.h"
#include "common/session/AddMovieOptions.h"
#include "common/session/IMediaProbe.h"
#include "common/transfer/FASPEXAccount.h"
#include "common/transfer/IDataStream.h"
#include "common/transfer/ITransferHost.h"
#include "common/transfer/S3Account.h"
#include "common/transfer/SafeStreamAccount.h"

#include <algorithm>
#include <cstdio>
#include <utility>

EndedTransfers::EndedTransfers(SessionController& controller)
    : controller(controller), state(*controller.GetState())
{
}

static std::vector<MovieListEntry> CopyItemsOfStream(const OrderedMovieList& playList,
                                                     const std::shared_ptr<IDataStream>& stream)
{
    std::vector<MovieListEntry> items;
    const PlaylistLockHandle lock = playList.GetLock();
    for (const MovieIndex movie : playList.GetPlayList())
        if (const LockedEntry item = playList.GetLockedEntry(movie); item && item->transferStream == stream)
            items.push_back(*item);
    return items;
}

/// The item's address is the one from which its stream fetches the file, or to which it sends it.
static bool IsAtPlaceOfStream(const MovieListEntry& item)
{
    URL place = item.transferStream->GetAccount()->url;
    if (const std::string path = item.transferStream->GetRemotePath(item.transferFileIndex); !path.empty())
        place.SetFileName(path); // of a list, each file has its own
    return place.GetHostAndPath() == item.transferAccount->url.GetHostAndPath();
}

/// A tracker's private address is not kept.
static bool IsUploadedElsewhere(const MovieListEntry& item)
{
    return !item.transferAccount->url.IsEmpty() && !IsAtPlaceOfStream(item);
}

/// The link of a saved session has run out, and is signed anew while others are already fetching with it.
static bool HasNewLink(const MovieListEntry& item)
{
    return item.transferAccount->url.query != item.transferStream->GetAccount()->url.query;
}

/// A stream reports often, but each end counts once. Questions to the user may change the session meanwhile.
void EndedTransfers::OnDataStreamStatusChanged(const std::shared_ptr<IDataStream>& stream)
{
    for (size_t each = 0; each < state.downloads.size(); ++each) {
        MovieListEntry& item = state.downloads[each];
        if (item.transferStream != stream || item.transferHandled)
            continue;
        const DataStreamStatus status = stream->GetStatus(item.transferFileIndex);
        if (status == DataStreamStatus::Finished) {
            ReadNewDownload(item);
            continue;
        }
        // About other servers the user was asked.
        const bool isRefusedByS3 = status == DataStreamStatus::UnAuthorised &&
                                   dynamic_cast<const S3Account*>(item.transferAccount.get());
        item.transferHandled = HasEnded(status);
        if (status == DataStreamStatus::Error || isRefusedByS3)
            RunLater([this, session = controller.weak_from_this(),
                      text = item.fileName + ": " +
                             (isRefusedByS3 ? "The server refuses access" : stream->GetErrorText()) + "."] {
                if (const std::shared_ptr<SessionController> open = session.lock())
                    ShowInTurn([open, text] {
                        open->GetView().Prompts().ShowMessage(text, "Error Downloading file.");
                    });
            });
    }

    for (const MovieIndex movie : state.playList.GetPlayList()) {
        if (state.playList.GetLockedEntry(movie)->transferStream != stream)
            continue;
        const MovieListEntry item = state.playList.GetEntry(movie);
        const DataStreamStatus status = stream->GetStatus(item.transferFileIndex);
        const auto safeStream = std::dynamic_pointer_cast<SafeStreamAccount>(item.transferAccount);
        if (status == DataStreamStatus::Finished && !item.transferHandled) {
            stream->IsSend() ? FinishUpload(item, stream) : ReadDownload(item);
        } else if ((status == DataStreamStatus::Transferring || status == DataStreamStatus::Paused) &&
                   stream->IsOverwriting() && item.uploaded && IsAtPlaceOfStream(item)) {
            controller.GetTransfers().WithdrawUpload(movie);
        } else if (status == DataStreamStatus::UnAuthorised && !stream->IsSend() && HasNewLink(item)) {
            controller.GetOperations().DownloadMovie(movie);
        } else if (status == DataStreamStatus::Error && !stream->IsSend() && item.uploaded &&
                   IsUploadedElsewhere(item)) {
            controller.GetOperations().DownloadMovie(movie);
        } else if (status == DataStreamStatus::Error && safeStream && safeStream->processing) {
            safeStream->processing = false;
            controller.GetSender().SendMovieAccount(controller.GetSessionAddress(), movie, safeStream);
        }
    }
    controller.GetView().OnSessionChange(SessionChange::Item);
}

/// Beside an open box others wait: a hundred downloads may end before the user has answered.
void EndedTransfers::ShowInTurn(std::function<void()> box)
{
    boxes.push_back(std::move(box));
    if (boxes.size() > 1)
        return;
    for (; !boxes.empty(); boxes.pop_front())
        try {
            if (!AreAllTransfersCancelled()) // else the program has ended beside the open box
                boxes.front()();
        } catch (...) { // the others must still come
            LogException("A box about a transfer");
        }
}

/// One box for all that have come while another was open.
void EndedTransfers::TellNotAdded(const AddMoviesResult& result)
{
    presentFiles.insert(presentFiles.end(), result.alreadyPresentFiles.begin(),
                        result.alreadyPresentFiles.end());
    refusedFiles.insert(refusedFiles.end(), result.notAddedFiles.begin(), result.notAddedFiles.end());
    ShowInTurn([this] {
        const std::vector<std::string> present = std::exchange(presentFiles, {});
        const std::vector<std::string> refused = std::exchange(refusedFiles, {});
        if (!present.empty() || !refused.empty())
            controller.GetView().Prompts().ShowAddMediaFeedback(present, refused);
    });
}

/// Likewise.
void EndedTransfers::TellDuplicates()
{
    const std::vector<std::string> names = std::exchange(duplicates, {});
    const std::string others = names.size() > 1 ? FormatText(" and %zu more", names.size() - 1) : "";
    if (!names.empty())
        controller.GetView().Prompts().ShowMessage(
            "The file " + names[0] + others + (others.empty() ? " already exists" : " already exist") +
                " in the playlist, and will have to be removed.",
            "Duplicate file detected.");
}

// -- Uploads ------------------------------------------------------------------------------------------------

/// The others are told where the file is. Those of a Faspex package can be had only all together.
void EndedTransfers::FinishUpload(const MovieListEntry& item, const std::shared_ptr<IDataStream>& stream)
{
    state.playList.ChangeEntry(
        item.movieIndex, [](MovieListEntry& stored) { stored.transferHandled = true; },
        EntryChange::Incidental);
    const std::shared_ptr<FileTransferAccount>& shared = stream->GetAccount();
    std::vector<MovieListEntry> finished = {item};
    if (dynamic_cast<const FASPEXAccount*>(shared.get())) {
        finished = CopyItemsOfStream(state.playList, stream);
        if (!std::ranges::all_of(finished, &MovieListEntry::transferHandled))
            return;
    }
    std::vector<MovieIndex> movies;
    std::ranges::transform(finished, std::back_inserter(movies), &MovieListEntry::movieIndex);
    controller.GetLocator().GetRenderings().TakeNew(
        movies); // the upload may have waited for hours before it began
    const LineBatch batch(controller.GetSender());
    for (const MovieListEntry& each : finished) {
        std::shared_ptr<FileTransferAccount> account = shared;
        if (dynamic_cast<const FASPAccount*>(shared.get())) { // each file has an address of its own
            account = shared->Clone();
            account->url.SetFileName(stream->GetRemotePath(each.transferFileIndex));
        }
        controller.GetTransfers().MoveToAccount(each.movieIndex, account, true);
    }
    for (const MovieListEntry& each : finished) {
        controller.GetSender().SendMovieUploaded(controller.GetSessionAddress(), each.movieIndex);
        // Unless all of it is known, a copy of it would pass for a new one.
        controller.GetLocator().GetComparison().Compare(each.movieIndex);
    }
}

// -- Downloads ----------------------------------------------------------------------------------------------

/// Many films may arrive while somebody draws, so a worker reads each, and tells it from those of the
/// session. Then `take` goes on with what it has found out.
void EndedTransfers::ReadSoon(const MovieListEntry& item, const std::function<NewItem()>& read,
                              const std::function<void(const NewItem&)>& take)
{
    const std::string path = item.transferStream->GetLocalPath(item.transferFileIndex);
    if (!arriving.insert(path).second) // this is another report of the same end
        return;
    if (item.transferAccount->autoDeleteDownload)
        controller.GetServices().temporaryDownloads.Add(path);
    reading.Add([=, this, session = controller.weak_from_this()] {
        NewItem film;
        try {
            film = read();
        } catch (...) {
            LogException("Reading a film that has arrived");
        }
        RunLater([=, this] {
            const std::shared_ptr<SessionController> open = session.lock();
            if (!open)
                return;
            arriving.erase(path);
            if (!controller.GetLocator().GetMatching().IsStillTrue(
                    film.match)) // the same film may have come before it
                return ReadSoon(item, read, take);
            take(film);
            controller.GetView().OnSessionChange(SessionChange::Playlist); // until now it was a transfer
        });
    });
}

/// An error page, perhaps: it must not lie there under the film's name.
void EndedTransfers::DeleteRefused(const std::string& path)
{
    std::remove(path.c_str());
    controller.GetServices().temporaryDownloads.Forget(path);
}

/// Until it is in the session it stays among the downloads, and ends with them.
void EndedTransfers::ReadNewDownload(const MovieListEntry& item)
{
    const std::string path = item.transferStream->GetLocalPath(item.transferFileIndex);
    AddMovieOptions options;
    options.fileName = item.fileName; // the file may have got another name
    options.transferAccount = item.transferAccount;
    const auto read = [this, path, options] {
        NewItem film = ReadNewItem(ResolveMediaPath(path), options, controller.GetServices().probe);
        film.match = controller.GetLocator().GetMatching().ClassifyMovieToAdd(
            {.path = film.path, .content = film.entry.copy});
        return film;
    };
    const auto take = [this, path, options, stream = item.transferStream](const NewItem& film) {
        const auto download = std::ranges::find_if(state.downloads, [&](const MovieListEntry& each) {
            return each.transferStream == stream && !each.transferHandled &&
                   stream->GetLocalPath(each.transferFileIndex) == path;
        });
        if (download == state.downloads.end())
            return;
        download->transferHandled = true;
        if (!film.path.empty())
            FinishNewDownload(film, options, download->pendingGroupNames);
    };
    ReadSoon(item, read, take);
}

/// Media that no item has waited for becomes one, or the file of those that lack it.
void EndedTransfers::FinishNewDownload(const NewItem& film, const AddMovieOptions& options,
                                       std::vector<std::string> groups)
{
    if (state.playList.FindMovieIndexesByHash(film.fingerprint).size() > 1) {
        controller.GetLocator().LocateByHash(film.path, film.fingerprint);
        return;
    }
    if (state.IsSessionActive() && !MayControl(state)) { // the guests were locked out meanwhile
        CheckMayAddMedia(controller);
        return;
    }
    if (const std::string current = state.playList.GetCurrentGroupName(); groups.empty() && !current.empty())
        groups.push_back(current);
    const AddMoviesResult result = controller.GetOperations().AddMovies(film.path, options, groups, &film);
    if (!result.notAddedFiles.empty() && !film.canBeAdded)
        DeleteRefused(film.path);
    TellNotAdded(result);
}

/// Enciphered media has another fingerprint, but keeps its size: a shorter file is one whose upload is still
/// going on or was broken off, a longer one is other media of the same name. A tracker's file may differ in
/// every way.
static bool MayDifferUnasked(const MovieListEntry& item, const std::string& path)
{
    const int64_t announced = item.remoteInfo.fileSize;
    return item.encryptedTransfer && (IsOnTracker(item) || announced <= 0 || GetFileSize(path) == announced);
}

void EndedTransfers::ReadDownload(const MovieListEntry& item)
{
    const std::string path = item.transferStream->GetLocalPath(item.transferFileIndex);
    const auto read = [this, path, item] {
        NewItem film{.path = path, .entry = item};
        film.entry.copy = {ReadMediaContent(path)};
        MediaInfo info;
        film.entry.mediaKind = MediaKind_Unknown;
        if (film.entry.GetMediaInfo(controller.GetServices().probe, path, info))
            film.entry.fullPathFileName = path;
        film.match = controller.GetLocator().GetMatching().ClassifyMovieToAdd(
            {.path = path, .content = film.entry.copy, .fetchedFor = item.movieIndex});
        return film;
    };
    ReadSoon(item, read, [this, movie = item.movieIndex, stream = item.transferStream](const NewItem& film) {
        if (state.playList.GetLockedEntry(movie)->transferStream != stream)
            return;
        state.playList.ChangeEntry(
            movie, [](MovieListEntry& stored) { stored.transferHandled = true; }, EntryChange::Incidental);
        if (!film.path.empty())
            FinishDownload(state.playList.GetEntry(movie), film);
    });
}

void EndedTransfers::FinishDownload(MovieListEntry item, const NewItem& film)
{
    const MovieIndex movie = item.movieIndex;
    const std::shared_ptr<IDataStream> stream = item.transferStream;
    const std::string path = stream->GetLocalPath(item.transferFileIndex);
    const MediaContent expected = item.GetContent();
    if (film.entry.mediaKind == MediaKind_Unknown) {
        DeleteRefused(path);
        if (item.fullPathFileName.empty()) // else the user keeps the former pictures
            controller.GetOperations().UnlocateMovie(movie);
        stream->SetErrorText("This is not a valid file and could not be added to the playlist");
        stream->SetStatus(item.transferFileIndex, DataStreamStatus::Error);
        return;
    }
    const bool wasFound = !item.fullPathFileName.empty() && item.HasSharedMedia(); // meanwhile
    const std::string former = wasFound ? "" : item.GetLastPath();
    TakeProbedFile(item, film.entry);
    item.lastDisplayedFrame = film.entry.lastDisplayedFrame;
    item.missingFilePath = former; // it takes the place of that
    item.copy = film.entry.copy;
    if (item.copy.fullHash.empty())
        item.copy.fullHash = stream->GetReceivedSha1();
    if (!expected.hash.empty() && !item.copy.IsSameAs(expected))
        return TakeDifferentContent(item);
    if (film.match.kind == FileMatch::Present && RemoveIfDuplicate(item))
        return;
    if (!expected.hash.empty())
        state.playList.ChangeEntry(
            movie, [&](MovieListEntry& stored) { stored.SetContent(item.copy); }, EntryChange::Look);
    TakeDownload(item, expected.hash.empty());
}

/// Everybody knows the item by another one.
void EndedTransfers::TakeDifferentContent(MovieListEntry item)
{
    const std::shared_ptr<IDataStream> stream = item.transferStream;
    const std::string path = stream->GetLocalPath(item.transferFileIndex);
    const bool isFormer = item.HadContent(item.copy);
    const bool hasNewAddress =
        !item.transferAccount->url.IsEmpty() && (!IsAtPlaceOfStream(item) || HasNewLink(item));
    // A colleague has found another film at that address, behind a proxy that keeps the former one or with a
    // watermark for each user. Telling them in turn would have no end.
    const bool wasTold =
        IsFilmOfTracker(item) && state.playList.GetLockedEntry(item.movieIndex)->HasDifferingMedia();
    if (isFormer && item.uploaded && hasNewAddress) { // it was replaced while it was being fetched
        DeleteRefused(path);
        controller.GetOperations().DownloadMovie(item.movieIndex);
    } else if (IsFilmOfTracker(item) && !wasTold) {
        TakeReplacement(item);
    } else if (isFormer || wasTold || MayDifferUnasked(item, path)) {
        if (!isFormer && !wasTold)
            item.AcceptCopy(item.copy);
        TakeDownload(item, false);
    } else {
        ShowInTurn([this, item, stream]() mutable {
            const auto isWaiting = [&] {
                return state.playList.IsMovieIndexValid(item.movieIndex) &&
                       state.playList.GetEntry(item.movieIndex).transferStream == stream;
            };
            ISessionPrompts& prompts = controller.GetView().Prompts();
            if (isWaiting() &&
                prompts.ConfirmDifferentContent(item, true, false) != DifferentContent::Refused &&
                isWaiting()) {
                item.AcceptCopy(item.copy);
                TakeDownload(item, false);
            }
        });
    }
}

/// `isNewContent`: nobody knew what the file would hold.
void EndedTransfers::TakeDownload(const MovieListEntry& item, bool isNewContent)
{
    const MovieIndex movie = item.movieIndex;
    if (!controller.GetLocator().TakeFile(item))
        return;
    TellWhereItIs(item);
    if (isNewContent)
        controller.GetSender().SendMovieSeqcrc(controller.GetSessionAddress(), movie,
                                               state.playList.GetEntry(movie).sequenceCrc);
    controller.GetOperations().LinkMovie();
    controller.GetView().OnSessionChange(SessionChange::Everything);
}

/// It counts as rendered again to the place of everybody's film: the others hear of it, and then fetch it
/// too.
void EndedTransfers::TakeReplacement(MovieListEntry item)
{
    item.missingFilePath = item.fullPathFileName;
    controller.GetLocator().GetRenderings().Expect(item.movieIndex, item.fullPathFileName);
    const auto ended = [this, item](bool isFound) {
        if (!isFound)
            return;
        TellWhereItIs(item);
        controller.GetStatusText().SetStatusText("The tracker has new pictures of " + item.GetDisplayName() +
                                                 ".");
    };
    if (item.copy.hash == item.hash) // only the whole file tells them apart, as the download has
        return ended(controller.GetLocator().TakeFile(item));
    const RunningSearches::State search =
        controller.GetLocator().GetSearches().Locate(item.movieIndex, ended);
    ended(search == RunningSearches::State::Found);
}

/// Whether everybody's media can be had from where `item` was fetched: other media would be fetched again
/// with each new link. Nobody knows what is at an address that it has been given meanwhile.
void EndedTransfers::TellWhereItIs(const MovieListEntry& item)
{
    const MovieListEntry now = state.playList.GetEntry(item.movieIndex);
    const bool isThere = now.HasSharedMedia();
    const bool isKnown = isThere || now.HasDifferingMedia(); // an enciphered copy is neither
    if (now.transferStream != item.transferStream || !IsAtPlaceOfStream(now) || !isKnown)
        return;
    state.playList.ChangeEntry(
        item.movieIndex, [&](MovieListEntry& stored) { stored.uploaded = isThere; }, EntryChange::Incidental);
    if (isThere)
        controller.GetSender().SendMovieUploaded(controller.GetSessionAddress(), item.movieIndex);
}

/// Media that another item has already is not kept twice. But the item leaves the session for everybody, so
/// what somebody has drawn or noted on it keeps it there.
bool EndedTransfers::RemoveIfDuplicate(const MovieListEntry& item)
{
    if (!MayChangePlaylist(state) || state.GetDisplayStore()->HasContentForMovie(item.movieIndex))
        return false;
    if (item.hash.empty()) { // by it, whoever has added a tracker's version learns which item that is
        state.playList.ChangeEntry(
            item.movieIndex, [&](MovieListEntry& stored) { stored.SetContent(item.copy); },
            EntryChange::Incidental);
        controller.GetSender().SendMovieHash(controller.GetSessionAddress(), item.movieIndex, item.copy.hash,
                                             item.copy.fullHash);
    }
    controller.GetOperations().RemoveMovie(item.movieIndex);
    duplicates.push_back(item.fileName);
    ShowInTurn([this] { TellDuplicates(); });
    return true;
}
