#include "common/operations/SessionMedia.h"

#include "common/foundations/AppPaths.h"
#include "common/foundations/Files.h"
#include "common/operations/ISessionView.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/preferences/Preferences.h"
#include "common/protocol/SessionSender.h"
#include "common/protocol/SignalCentre.h"

#include <algorithm>
#include <ctime>
#include <set>

// -- Sequences ----------------------------------------------------------------------------------------------

bool SessionMedia::IsMovieRefFile(int movie) const
{
    const OrderedMovieList& playList = controller.GetState()->playList;
    const PlaylistLockHandle lock = playList.GetLock();
    const MovieListEntry* const item = playList.FindEntry(movie);
    return item && item->IsRefFile();
}

bool SessionMedia::IsCurrentMovieRefFile() const
{
    return IsMovieRefFile(controller.GetState()->currentMovieIndex);
}

std::pair<int, int> SessionMedia::SequenceFrameToMovie(int frame) const
{
    return controller.GetState()->sequence->SequenceFrameToMovieFrame(frame);
}

int SessionMedia::MovieFrameToSequenceFrame(int movie, int frame) const
{
    return controller.GetState()->sequence->MovieFrameToSequenceFrame(movie, frame);
}

std::vector<int> SessionMedia::GetSequenceStartFrames() const
{
    return controller.GetState()->sequence->GetStartFrames();
}

std::vector<int> SessionMedia::GetSequenceMovieIndexes() const
{
    return controller.GetState()->sequence->GetMovieIndexes();
}

int SessionMedia::GetMovieUnderFrame() const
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

bool SessionMedia::CanWatermarkMovie(int movie) const
{
    const OrderedMovieList& playList = controller.GetState()->playList;
    const PlaylistLockHandle lock = playList.GetLock();
    const MovieListEntry* const item = playList.FindEntry(movie);
    return item && item->IsMovieFileForPackage();
}

// -- Removing items -----------------------------------------------------------------------------------------

/// Everybody goes on with another item before the current one leaves.
void SessionMedia::LeaveCurrentMovie(const std::vector<uint32_t>& removed)
{
    SessionState& state = *controller.GetState();
    int next = -1;
    for (const uint32_t movie : state.playList.GetPlayList())
        if (std::find(removed.begin(), removed.end(), movie) == removed.end() && !IsMovieRefFile(movie)) {
            next = static_cast<int>(movie);
            break;
        }
    const int frame = next == -1 ? 0 : state.playList.GetLockedEntry(next).entry.lastDisplayedFrame;
    controller.SelectMovieAtFrame(next, frame);
    controller.GetSender().SendChangeMovie(controller.GetSessionAddress(), next, frame);
}

void SessionMedia::RemoveMovies(const std::vector<uint32_t>& movies)
{
    SessionState& state = *controller.GetState();
    SessionSender& sender = controller.GetSender();
    const std::string& room = controller.GetSessionAddress();
    const std::vector<uint32_t> previous = state.playList.GetPlayList();
    std::vector<uint32_t> removed;
    for (const uint32_t movie : movies)
        if (state.playList.IsMovieIndexValid(movie) &&
            std::find(removed.begin(), removed.end(), movie) == removed.end())
            removed.push_back(movie);
    if (removed.empty())
        return;

    const LineBatch batch(sender);
    const auto current =
        std::find(removed.begin(), removed.end(), static_cast<uint32_t>(state.currentMovieIndex));
    if (current != removed.end()) {
        std::rotate(current, current + 1, removed.end()); // it leaves last
        LeaveCurrentMovie(removed);
    }
    std::set<std::string> changedGroups;
    for (const uint32_t movie : removed) {
        UnlinkMoviesLinkedTo(movie);
        controller.GetView().OnMovieRemoved(movie);
        for (std::string& group : state.playList.RemoveMovieFromAllGroups(movie))
            changedGroups.insert(std::move(group));
    }
    state.playList.RemoveMovies(removed);
    for (const std::string& group : changedGroups)
        sender.SendSetPlaylistGroup(room, group, state.playList.GetGroupMovieIndexes(group, false));
    for (const uint32_t movie : removed)
        sender.SendRemoveMovie(room, movie);
    SignalCentre::GetInstance().Playlist(room, previous, state.playList.GetPlayList(),
                                         true); // drawings go too
}

void SessionMedia::UnlinkMoviesLinkedTo(int movie)
{
    SessionState& state = *controller.GetState();
    const std::string hash = state.playList.GetLockedEntry(movie).entry.hash;
    if (hash.empty())
        return;
    for (const uint32_t linked : state.playList.FindMovieIndexesLinkedTo(hash)) {
        ChangeItem(state, linked, [](MovieListEntry& item) { item.linkedHash.clear(); });
        controller.GetSender().SendUnlinkMovie(controller.GetSessionAddress(), linked);
    }
}

// -- Looking ------------------------------------------------------------------------------------------------

void SessionMedia::ApplyAspectToAllMovies(const AspectRatioModifiers& modifiers)
{
    SessionState& state = *controller.GetState();
    const LineBatch batch(controller.GetSender());
    for (const uint32_t movie : state.playList.GetPlayList()) {
        bool isDifferent = false;
        ChangeItem(state, movie, [&](MovieListEntry& item) {
            AspectRatioModifiers changed = modifiers;
            if (!modifiers.applyToAllMovies) {
                changed = item.aspectRatioModifiers.Copy();
                changed.applyToAllMovies = false;
            }
            isDifferent = modifiers.applyToAllMovies && changed != item.aspectRatioModifiers.Copy();
            item.aspectRatioModifiers = changed;
        });
        if (isDifferent)
            controller.GetSender().SendMovieAspect(controller.GetSessionAddress(), movie, modifiers);
    }
}

void SessionMedia::PasteColourSettings()
{
    SessionState& state = *controller.GetState();
    const int movie = IsCurrentMovieRefFile() ? GetMovieUnderFrame() : state.GetDisplayedMovieIndex();
    if (!copiedColours || movie == -1)
        return;
    controller.GetOperations().SetColourSettings(movie, *copiedColours);
    controller.GetView().SetMovieLutPath(movie, copiedColours->enabled ? copiedColours->lutPath : "");
}

void SessionMedia::WithdrawEncryptedMedia()
{
    SessionState& state = *controller.GetState();
    state.encryptionKeys.Set({});
    const int current = state.currentMovieIndex;
    const bool isEncrypted = state.playList.IsMovieIndexValid(current) &&
                             state.playList.GetLockedEntry(current).entry.IsEncryptedKind();
    if (isEncrypted)
        controller.GetOperations().UnlocateMovie(current);
    state.playList.ForgetEncryptedMediaFiles();
    controller.GetView().OnEncryptedMediaWithdrawn();
    controller.GetView().UpdateUserInterface();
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

void SessionMedia::RunDuePeriodicUserScripts()
{
    if (!controller.GetState()->sessionActive)
        return;
    const int64_t now = std::time(nullptr);
    for (UserScript& script : Preferences::GetInstance().userScripts) {
        const bool isPeriodic = script.IsTriggerEventEnabled() && script.GetTriggerEvent() == PeriodicEvent;
        if (!isPeriodic || (now - script.GetLastRunTime()) / 60 <= script.GetPeriodicTime())
            continue;
        controller.GetOperations().RunUserScriptsForEvent({script}, PeriodicEvent);
        script.StampLastRunTime();
    }
}
