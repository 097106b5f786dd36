#include "common/operations/SessionMedia.h"

#include "common/foundations/AppPaths.h"
#include "common/operations/ISessionView.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/Transfers.h"
#include "common/preferences/Preferences.h"
#include "common/protocol/SessionSender.h"
#include "common/protocol/SignalCentre.h"

#include <algorithm>
#include <set>

// -- Sequences ----------------------------------------------------------------------------------------------

bool SessionMedia::IsMovieRefFile(MovieIndex movie) const
{
    const OrderedMovieList& playList = controller.GetState()->playList;
    const LockedEntry item = playList.GetLockedEntry(movie);
    return item && item->IsRefFile();
}

bool SessionMedia::IsCurrentMovieRefFile() const
{
    return IsMovieRefFile(controller.GetState()->currentMovieIndex);
}

std::pair<MovieIndex, int> SessionMedia::SequenceFrameToMovie(int frame) const
{
    return controller.GetState()->sequence->SequenceFrameToMovieFrame(frame);
}

int SessionMedia::MovieFrameToSequenceFrame(MovieIndex movie, int frame) const
{
    return controller.GetState()->sequence->MovieFrameToSequenceFrame(movie, frame);
}

std::vector<int> SessionMedia::GetSequenceStartFrames() const
{
    return controller.GetState()->sequence->GetStartFrames();
}

std::vector<MovieIndex> SessionMedia::GetSequenceMovieIndexes() const
{
    return controller.GetState()->sequence->GetMovieIndexes();
}

MovieIndex SessionMedia::GetMovieUnderFrame() const
{
    return IsCurrentMovieRefFile() ? SequenceFrameToMovie(controller.GetCurrentFrame()).first
                                   : controller.GetState()->currentMovieIndex.load();
}

// -- Questions ----------------------------------------------------------------------------------------------

bool SessionMedia::HasMedia() const
{
    return controller.GetState()->playList.GetPlayListSize() > 0;
}

bool SessionMedia::HasSecondaryMedia() const
{
    return controller.GetView().HasSecondaryMedia();
}

bool SessionMedia::CanWatermarkMovie(MovieIndex movie) const
{
    const OrderedMovieList& playList = controller.GetState()->playList;
    const LockedEntry item = playList.GetLockedEntry(movie);
    return item && item->IsMovieFileForPackage();
}

// -- Removing items -----------------------------------------------------------------------------------------

/// Everybody goes on with another item before the current one leaves.
void SessionMedia::LeaveCurrentMovie(const std::vector<MovieIndex>& removed)
{
    SessionState& state = *controller.GetState();
    MovieIndex next;
    for (const MovieIndex movie : state.playList.GetPlayList())
        if (std::find(removed.begin(), removed.end(), movie) == removed.end() && !IsMovieRefFile(movie)) {
            next = movie;
            break;
        }
    const int frame = state.playList.GetLockedEntry(next)->lastDisplayedFrame;
    controller.SelectMovieAtFrame(next, frame);
    controller.GetSender().SendChangeMovie(controller.GetSessionAddress(), next, frame);
}

void SessionMedia::RemoveMovies(const std::vector<MovieIndex>& movies)
{
    SessionState& state = *controller.GetState();
    SessionSender& sender = controller.GetSender();
    const std::string& room = controller.GetSessionAddress();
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
        LeaveCurrentMovie(removed);
    }
    controller.GetTransfers().CancelTransfersOf(removed);
    std::set<std::string> changedGroups;
    for (const MovieIndex movie : removed) {
        UnlinkMoviesLinkedTo(movie);
        controller.GetView().OnMovieRemoved(movie);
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

void SessionMedia::UnlinkMoviesLinkedTo(MovieIndex movie)
{
    SessionState& state = *controller.GetState();
    const std::string hash = state.playList.GetLockedEntry(movie)->hash;
    if (hash.empty())
        return;
    for (const MovieIndex linked : state.playList.FindMovieIndexesLinkedTo(hash))
        controller.GetOperations().UnlinkMovie(linked);
}

// -- Looking ------------------------------------------------------------------------------------------------

void SessionMedia::ApplyAspectToAllMovies(const AspectRatioModifiers& modifiers)
{
    SessionState& state = *controller.GetState();
    const LineBatch batch(controller.GetSender());
    for (const MovieIndex movie : state.playList.GetPlayList()) {
        const AspectRatioModifiers before = state.playList.GetLockedEntry(movie)->aspectRatioModifiers.Copy();
        AspectRatioModifiers changed = modifiers.applyToAllMovies ? modifiers : before;
        changed.applyToAllMovies = modifiers.applyToAllMovies;
        if (changed != before && ChangeAspect(controller, movie, changed) && modifiers.applyToAllMovies)
            controller.GetSender().SendMovieAspect(controller.GetSessionAddress(), movie, modifiers);
    }
}

void SessionMedia::PasteColourSettings()
{
    SessionState& state = *controller.GetState();
    const MovieIndex movie = IsCurrentMovieRefFile() ? GetMovieUnderFrame() : state.GetDisplayedMovieIndex();
    if (!copiedColours || movie == MovieIndex_Invalid)
        return;
    // Whether all items follow is as the user has it now, not as it was when they copied.
    ColourSettings pasted = *copiedColours;
    const ColourSettings present = state.playList.GetLockedEntry(movie)->colourSettings;
    pasted.applyColourGradingChangesToAllMovies = present.applyColourGradingChangesToAllMovies;
    pasted.applyColourGradingLUTToAllMovies = present.applyColourGradingLUTToAllMovies;
    if (!pasted.enabled)
        pasted.lutPath.clear();
    controller.GetOperations().SetColourSettings(movie, pasted);
}

void SessionMedia::WithdrawEncryptedMedia()
{
    SessionState& state = *controller.GetState();
    state.encryptionKeys.Set({});
    const auto isEncrypted = [&](MovieIndex movie) {
        const LockedEntry item = state.playList.GetLockedEntry(movie);
        return item && item->IsEncryptedKind();
    };
    const MovieIndex current = state.currentMovieIndex;
    // What is open needs no file any more: neither the compared item nor the parts of a sequence.
    std::vector<MovieIndex> shown = GetSequenceMovieIndexes();
    shown.push_back(current);
    shown.push_back(state.playList.GetLinkedEntry(current)->movieIndex);
    const bool wasShown = std::ranges::any_of(shown, isEncrypted);
    if (isEncrypted(current))
        controller.GetOperations().UnlocateMovie(current);
    else if (wasShown)
        controller.GetOperations().RefreshAnnotationViews(); // closes the media
    state.playList.ForgetEncryptedMediaFiles();
    if (wasShown)
        OpenAwaitedMovie(controller); // the rest of it
    controller.GetView().OnEncryptedMediaWithdrawn();
}

// -- Media that comes with the program ----------------------------------------------------------------------

void SessionMedia::AddDemoFiles()
{
    const std::string group = "Demo Files", folder = GetResourceFolder();
    controller.GetOperations().AddPlaylistGroup(group);
    controller.GetView().AddMovies({folder + "test_video_1.mov", folder + "test_video_2.mov",
                                    folder + "test_pdf.pdf", folder + "test_image.jpg"},
                                   group);
}

void SessionMedia::AddDemoMovieShortcut()
{
    const std::string group = "Relax!!!", name = "kitten.mp4";
    SessionState& state = *controller.GetState();
    state.pendingCurrentMovieName = name;
    if (state.HasMovieNamed(name)) {
        controller.GetOperations().ApplyPendingCurrentMovie();
        return;
    }
    controller.GetOperations().AddPlaylistGroup(group);
    controller.GetView().AddMovies({GetResourceFolder() + name}, group);
}
