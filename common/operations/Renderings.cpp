#include "common/operations/Renderings.h"

#include "common/foundations/DiskWait.h"
#include "common/foundations/GuiQueue.h"
#include "common/media/MediaOnDisk.h"
#include "common/media/SameMedia.h"
#include "common/operations/MediaAvailability.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/SequenceMembers.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionMedia.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/StatusTextOperations.h"
#include "common/operations/Transfers.h"
#include "common/protocol/SessionSender.h"
#include "common/session/SessionState.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <set>
#include <string>
#include <utility>

// -- On this computer ---------------------------------------------------------------------------------------

/// Everybody's film, for an item that has only a former one. The disk with it may have been away when it was
/// told of, or have got it since.
static std::optional<MovieListEntry> FindElsewhere(MovieListEntry item, const std::set<std::string>& folders,
                                                   MediaSearch& search)
{
    item.LoseFile();
    const std::string former = std::exchange(item.missingFilePath, "");
    std::optional<MovieListEntry> found = search.FindOwn(item, folders);
    if (!found)
        return {};
    found->missingFilePath = former; // the item still has that
    // By its first frame the former one passes for the new one.
    if (found->mediaKind == MediaKind_ImageSequence)
        found->copy.frames =
            MeasureFrames(found->fullPathFileName, found->totalFrames).value_or(FramesSize());
    return found;
}

void Renderings::TakeNew(const std::vector<MovieIndex>& movies)
{
    locator.TakeFiles(WaitForDisk([&] {
        std::vector<MovieListEntry> found;
        for (const MovieIndex movie : movies) {
            std::optional<MovieListEntry> item = locator.FindItem(movie);
            if (item && IsAnotherFile(*item)) {
                item->LoseFile();
                std::ranges::move(locator.GetSearch().Find(*item, {}), std::back_inserter(found));
            } else if (item && item->HasDifferingMedia()) {
                item = FindElsewhere(*item, {}, locator.GetSearch());
                if (item && item->HasSharedMedia())
                    found.push_back(*std::move(item));
            }
        }
        return found;
    }));
}

void Renderings::Notice()
{
    const std::vector<MovieIndex> movies = controller.GetState()->playList.GetPlayList();
    together.Add([this, movies, session = controller.weak_from_this()] {
        TakeNew(movies);
        for (const MovieIndex movie : movies) {
            const std::optional<MovieListEntry> item = locator.FindItem(movie);
            if (!item || !IsAnotherFile(*item)) {
                locator.GetComparison().Compare(movie);
                continue;
            }
            RunLater([this, session, movie] {
                if (const std::shared_ptr<SessionController> open = session.lock())
                    locator.GetSearches().Locate(movie);
            });
        }
    });
}

void Renderings::TakeShown()
{
    const SessionMedia& media = controller.GetMedia();
    (media.IsCurrentMovieRefFile() ? together : single).Add([this, shown = media.GetOpenMovies()] {
        TakeNew(shown);
        for (const MovieIndex movie : shown) {
            const std::optional<MovieListEntry> item = locator.FindItem(movie);
            // New frames of an image sequence come by themselves.
            const bool isAnother = item && item->mediaKind != MediaKind_ImageSequence && IsAnotherFile(*item);
            if (isAnother && IsBeingWritten(item->fullPathFileName))
                controller.GetStatusText().SetStatusText("The new " + item->GetDisplayName() +
                                                         " is still being written. Choose it again later.");
            else if (isAnother)
                TakeNew({movie}); // it has become whole meanwhile
            locator.GetComparison().Compare(movie);
        }
    });
}

void Renderings::LookAtFileAgain(MovieIndex movie)
{
    MovieListEntry item = controller.GetState()->playList.GetEntry(movie);
    item.LoseFile(); // the session's own item keeps it meanwhile
    single.Add([this, item] { locator.TakeFiles(locator.GetSearch().Find(item, {})); });
}

void Renderings::Expect(MovieIndex movie, const std::string& path)
{
    const auto expect = [&](MovieListEntry& item) {
        item.fullPathFileName.clear();
        item.missingFilePath = item.remoteInfo.fullPathFileName = path; // everybody is to look there
        item.copy = {item.GetContent()};
        item.copy.age = {}; // the user knows that the file is newer
        item.searchForFile = true;
    };
    controller.GetState()->playList.ChangeEntry(movie, expect, EntryChange::Incidental);
}

// -- A colleague's ------------------------------------------------------------------------------------------

void Renderings::Follow(MovieIndex movie)
{
    MovieListEntry item = controller.GetState()->playList.GetEntry(movie);
    item.LoseFile();
    MediaSearch& search = locator.GetSearch();
    single.Add([=, this, &search, folders = search.GetUsualFolders(), session = controller.weak_from_this()] {
        std::optional<MovieListEntry> found = FindElsewhere(item, folders, search);
        if (!found) // the film may have been rendered here, too
            found = search.FindAtItsPlace(item);
        RunLater([=, this] {
            const std::shared_ptr<SessionController> open = session.lock();
            if (!open)
                return;
            if (found &&
                (found->HasSharedMedia() ||
                 !found->copy.IsSameAs(item.copy))) // by its name the former one passes for the new one
                locator.TakeFile(*found);
            const std::optional<MovieListEntry> now = locator.FindItem(movie);
            if (now && now->GetContent().IsSameAs(item.GetContent()) && now->HasDifferingMedia())
                TellOthersHaveNew(movie);
        });
    });
}

void Renderings::TellOthersHaveNew(MovieIndex movie)
{
    TellWhetherHere(controller, movie);
    controller.FetchMedia(movie, false);
    const SessionState& state = *controller.GetState();
    const MovieListEntry item = state.playList.GetEntry(movie);
    const MediaCopy& copy = item.copy;
    const bool isFormer =
        copy.hash == item.hash || item.HadContent(copy.acceptedFor.hash.empty() ? copy : copy.acceptedFor);
    const bool isComing = HasOpenTransfer(item) || (item.uploaded && IsOnTracker(item));
    const auto author = state.participants.find(item.contentToldBy);
    const std::string name = author == state.participants.end()
                                 ? "Somebody"
                                 : state.GetParticipantLabel(author->second, state.ownUserId.Copy());
    controller.GetStatusText().SetStatusText(
        name + (isFormer ? " has a newer copy of " : " has another copy of ") + item.GetDisplayName() +
        (isComing   ? ". It is being downloaded."
         : isFormer ? ". Yours is the former one."
                    : "."));
}

// -- Telling the others -------------------------------------------------------------------------------------

void Renderings::TellContent(const MovieListEntry& former)
{
    const OrderedMovieList& playList = controller.GetState()->playList;
    SessionSender& sender = controller.GetSender();
    const std::string& room = controller.GetSessionAddress();
    const MovieIndex movie = former.movieIndex;
    const MovieListEntry item = playList.GetEntry(movie);
    sender.SendMovieInfoV21(room, movie, item);
    sender.SendMovieHash(room, movie, item.hash, item.fullHash);
    sender.SendMovieSeqcrc(room, movie, item.sequenceCrc);
    if (item.uploaded) // the former one is on the server
        controller.GetTransfers().WithdrawUpload(movie);
    if (item.outFrame != former.outFrame)
        sender.SendSetMoviePlayRange(room, movie, item.inFrame, item.outFrame, item.playOnlyRange);

    const auto renewLinks = [&](const std::string& linkedHash) {
        for (const MovieIndex linked : playList.FindMovieIndexesLinkedTo(linkedHash))
            controller.GetOperations().LinkMovies(linked, movie);
    };
    renewLinks(former.fullHash);
    // Of several versions that begin alike, the first one is meant.
    const std::vector<MovieIndex> alike = playList.FindMovieIndexesByHash(former.hash);
    const bool isFirst = alike.empty() || alike.front() > movie;
    if (isFirst)
        renewLinks(former.hash);
}

void Renderings::Tell(const std::vector<MovieListEntry>& former)
{
    const LineBatch batch(controller.GetSender());
    for (const MovieListEntry& film : former)
        TellContent(film);
    if (!former.empty())
        KeepSequenceMembers(controller, former);
}
