// Items that leave the session, and media that nobody may play here any more.
#include "common/media/PassOnTrackerIds.h"
#include "common/operations/ISessionView.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionMedia.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/Transfers.h"
#include "common/protocol/SessionSender.h"
#include "common/protocol/SignalCentre.h"

#include <algorithm>
#include <set>

/// Everybody goes on with another item before the current one leaves.
static void LeaveCurrentMovie(SessionController& controller, const std::vector<MovieIndex>& removed)
{
    const SessionState& state = *controller.GetState();
    MovieIndex next;
    for (const MovieIndex movie : state.playList.GetPlayList())
        if (std::find(removed.begin(), removed.end(), movie) == removed.end() &&
            !controller.GetMedia().IsMovieRefFile(movie)) {
            next = movie;
            break;
        }
    const int frame = state.playList.GetLockedEntry(next)->lastDisplayedFrame;
    controller.SelectMovieAtFrame(next, frame);
    controller.GetSender().SendChangeMovie(controller.GetSessionAddress(), next, frame);
}

void SessionOperations::RemoveMovies(const std::vector<MovieIndex>& movies)
{
    SessionState& state = State();
    SessionSender& sender = Sender();
    const std::string& room = Room();
    const std::vector<MovieIndex> previous = state.playList.GetPlayList();
    std::vector<MovieIndex> removed;
    for (const MovieIndex movie : movies)
        if (state.playList.IsMovieIndexValid(movie) &&
            std::find(removed.begin(), removed.end(), movie) == removed.end())
            removed.push_back(movie);
    if (removed.empty())
        return;

    const LineBatch batch(sender);
    const auto current = std::find(removed.begin(), removed.end(), state.currentMovieIndex.load());
    if (current != removed.end()) {
        std::rotate(current, current + 1, removed.end()); // it leaves last
        LeaveCurrentMovie(controller, removed);
    }
    controller.GetTransfers().CancelTransfersOf(removed);
    PassOnTrackerIds(state.playList, removed);
    std::set<std::string> changedGroups;
    for (const MovieIndex movie : removed) {
        UnlinkMoviesLinkedTo(movie);
        View().OnMovieRemoved(movie);
        for (std::string& group : state.playList.RemoveMovieFromAllGroups(movie))
            changedGroups.insert(std::move(group));
    }
    state.playList.RemoveMovies(removed);
    for (const std::string& group : changedGroups)
        sender.SendSetPlaylistGroup(room, group, state.playList.GetGroupMovieIndexes(group, false));
    for (const MovieIndex movie : removed)
        sender.SendRemoveMovie(room, movie);
    SignalCentre::GetInstance().Playlist(room, previous, state.playList.GetPlayList(),
                                         true); // drawings go too
}

void SessionOperations::WithdrawEncryptedMedia()
{
    SessionState& state = State();
    if (!state.encryptionKeys.Copy().cipherKey.empty())
        controller.GetTransfers().ForgetEncipheredUploads();
    state.encryptionKeys.Set({});
    const auto isEncrypted = [&](MovieIndex movie) {
        const LockedEntry item = state.playList.GetLockedEntry(movie);
        return item && item->IsEncryptedKind();
    };
    // What is open needs no file any more: neither the compared item nor the parts of a sequence.
    const bool wasShown = std::ranges::any_of(controller.GetMedia().GetOpenMovies(), isEncrypted);
    if (wasShown)
        RefreshAnnotationViews(); // closes the media
    state.playList.ForgetEncryptedMediaFiles();
    if (wasShown)
        OpenAwaitedMovie(controller); // the rest of it
    View().OnEncryptedMediaWithdrawn();
}
