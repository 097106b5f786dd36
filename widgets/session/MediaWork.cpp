#include "widgets/session/MediaWork.h"

#include "common/application/ApplicationInterface.h"
#include "common/application/SessionLife.h"
#include "common/foundations/Files.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/IBusyBox.h"
#include "common/foundations/Log.h"
#include "common/foundations/SilentDisks.h"
#include "common/foundations/Text.h"
#include "common/media/MediaFiles.h"
#include "common/operations/AddMoviesResult.h"
#include "common/operations/FrameSaving.h"
#include "common/operations/ISessionPrompts.h"
#include "common/operations/ISessionView.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/Rights.h"
#include "common/operations/SequenceMembers.h"
#include "common/operations/SessionMedia.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/StatusTextOperations.h"
#include "common/session/SessionNotes.h"
#include "common/session/SessionState.h"
#include "widgets/boxes/QuorvaneMessageBox.h"
#include "widgets/boxes/QuorvaneQuestionBox.h"
#include "widgets/boxes/UnsavedDrawingsDialog.h"
#include "widgets/session/SessionFrame.h"
#include "widgets/session/StatusBar.h"
#include "widgets/session/WidgetsSessionState.h"

#include <wx/evtloop.h>
#include <wx/weakref.h>

#include <algorithm>
#include <filesystem>
#include <iterator>
#include <utility>

namespace
{

constexpr char addingText[] = "Adding media...";
constexpr char locatingText[] = "Locating media...";

/// The path of a folder ends in its name afterwards, also when it was given as "shots/" or ".".
std::string ResolvePath(const std::string& given)
{
    const std::string path = ResolveShortcut(given).value_or(given);
    if (!IsReadableDirectory(path))
        return path;
    const std::string name = GetFileNameFromPath(path);
    if (!name.empty() && name != "." && name != "..")
        return path;
    std::error_code error;
    const std::filesystem::path whole = std::filesystem::canonical(path, error);
    return error ? path : whole.string();
}

struct Addition {
    std::vector<std::string> paths;
    std::string group;
    bool isFolder = false;
};

/// A folder goes into a group of its name. Files stay together, also with what lies on a silent disk.
std::vector<Addition> SortAdditions(const std::vector<std::string>& paths, const std::string& group,
                                    const std::atomic<bool>& stop)
{
    std::vector<Addition> additions;
    Addition files{{}, group};
    for (const std::string& given : paths) {
        const auto look = [given] {
            const std::string path = ResolvePath(given);
            return std::pair(path, IsReadableDirectory(path));
        };
        const auto [path, isFolder] = ReadUnlessSilent({given}, look, [&stop] {
                                          return stop.load();
                                      }).value_or(std::pair(given, false));
        if (isFolder)
            additions.push_back({{path}, GetFileNameFromPath(path), true});
        else
            files.paths.push_back(path);
    }
    if (!files.paths.empty())
        additions.push_back(std::move(files));
    return additions;
}

bool HasAllMembers(SessionState& state, MovieIndex sequence, const std::vector<MovieIndex>& removed)
{
    const std::string fileName = state.playList.GetLockedEntry(sequence)->fileName;
    return std::ranges::none_of(GetSequenceFilms(state.playList, fileName), [&](MovieIndex movie) {
        return movie == MovieIndex_Invalid || std::ranges::count(removed, movie) > 0;
    });
}

/// Asks when more goes with the media than the user has chosen: their notes, and the sequences that need it.
bool ConfirmRemoving(SessionFrame& frame, const std::vector<MovieIndex>& movies, const std::string& sequences)
{
    const bool hasNotes = std::any_of(movies.begin(), movies.end(), [&frame](MovieIndex movie) {
        return !ListNotes(*frame.GetSessionState(), movie).empty();
    });
    std::string warning;
    if (!sequences.empty())
        warning = "Sequences that will be removed with this media: " + sequences +
                  ".\n\nTo keep them, take the media out of them first, with Edit Sequence.\n\n";
    if (hasNotes)
        warning += "Your notes on this media will be removed with it, this action cannot be undone.\n\n";
    return warning.empty() ||
           QuorvaneQuestionBox(warning + "Do you wish to continue?",
                               hasNotes ? "Remove Media and Notes." : "Remove Media and Sequences.",
                               GetWindowInUse(frame), "Yes", "No")
                   .answer == QuorvaneQuestionBox::First;
}

/// False when the user wants to keep everything, or their drawings could not be saved.
bool SaveDrawings(SessionFrame& frame, const std::vector<MovieIndex>& movies)
{
    SessionState& state = *frame.GetSessionState();
    bool asked = false;
    for (const MovieIndex movie : movies) {
        if (!state.HasChangedFrames(movie) || !state.GetDisplayStore()->MovieHasEntries(movie)) // all undone
            continue;
        if (!asked) {
            const int answer = UnsavedDrawingsDialog(GetWindowInUse(frame)).ShowModal();
            if (answer == UnsavedDrawingsDialog::DontSave)
                return true;
            if (answer != UnsavedDrawingsDialog::Save)
                return false;
            asked = true;
        }
        if (!FrameSaving(*frame.GetSessionController()).SaveAnnotatedFramesOfMovie(movie).complete) {
            QuorvaneMessageBox(
                "Nothing was removed, and all drawings are still there. A session file keeps them.",
                "The drawings could not be saved as pictures.", GetWindowInUse(frame));
            return false;
        }
    }
    return true;
}

/// Of dropped files that could only stand in for missing ones.
void TellLocated(SessionFrame& frame, int count)
{
    if (count > 0)
        frame.GetSessionController()->GetStatusText().SetStatusText(
            count == 1 ? "Located one media file." : FormatText("Located %d media files.", count));
    else
        QuorvaneMessageBox("You cannot add media to this session now. Files that you drop here are only used "
                           "to find missing media.",
                           "Nothing was added.", &frame);
}

} // namespace

MediaWork::MediaWork(SessionFrame& frame, StatusBar& statusBar)
    : frame(frame), statusBar(statusBar), ended([this] { OnEnded(); })
{
    download = [&frame](MovieIndex movie) {
        frame.GetSessionController()->GetOperations().DownloadMovie(movie);
    };
}

// -- The worker ---------------------------------------------------------------------------------------------

void MediaWork::Start(const char* progressText, Task task)
{
    if (isRunning)
        return;
    isRunning = true;
    const bool hasBegun =
        worker.Start([this, task = std::move(task),
                      controller = frame.GetSessionController()](const std::atomic<bool>& stop) {
            try {
                task(*controller, stop);
            } catch (...) {
                LogException("Adding or locating media");
            }
            ended.Request();
        });
    if (hasBegun)
        return statusBar.ShowWork(progressText);
    isRunning = false;
    QuorvaneMessageBox("The computer is short of memory, or runs too many programs.", "Cannot create thread!",
                       &frame);
}

void MediaWork::OnEnded()
{
    if (worker.IsRunning()) // about to return: what is served in Join may wait for this call
        return ended.Request();
    worker.Join();
    isRunning = false;
    statusBar.ShowWork("");
    frame.OnSessionChange(SessionChange::Item);
    frame.OnSessionChange(SessionChange::Playlist);
    if (const std::function<void()> tell = std::exchange(afterwards, nullptr))
        tell();
    while (!dropped.empty() && !isRunning) {
        const Drop next = std::move(dropped.front());
        dropped.pop_front();
        TakeDropped(next);
    }
}

void MediaWork::Finish()
{
    wxEventLoopBase* const loop = wxEventLoopBase::GetActive();
    while (loop && (worker.IsRunning() || (isRunning && !App().session.IsQuitting()))) // drops may wait
        loop->DispatchTimeout(20); // the button to stop it goes on working
    worker.Join();
}

void MediaWork::End()
{
    isEnding = true;
    Stop();
    worker.Join();
    isEnding = false;
}

void MediaWork::EndWithin(std::chrono::milliseconds limit)
{
    isEnding = true;
    Stop();
    worker.JoinWithin(limit);
    isEnding = false;
}

void MediaWork::Stop()
{
    SessionOperations& operations = frame.GetSessionController()->GetOperations();
    operations.stopAdding = true;
    operations.stopLocating = true;
    dropped.clear();
    worker.RequestStop();
}

void MediaWork::Add(const std::vector<std::string>& paths, const std::string& group)
{
    if (paths.empty() || isRunning)
        return;
    Start(addingText, [paths, group](SessionController& controller, const std::atomic<bool>& stop) {
        const std::vector<Addition> additions = SortAdditions(paths, group, stop);
        for (const Addition& addition : additions) {
            if (!addition.isFolder) // these are read at once, also while the window is still being painted
                continue;
            RunAndWait([&] {
                if (!stop)
                    controller.GetOperations().AddPlaylistGroup(addition.group);
            });
        }
        std::vector<std::string> present, notAdded; // in all of them
        for (const Addition& addition : additions) {
            if (stop)
                break;
            std::vector<std::string> groups;
            if (!addition.group.empty())
                groups.push_back(addition.group);
            const AddMoviesResult result =
                controller.GetOperations().AddMovieFiles(addition.paths, false, false, groups);
            std::ranges::copy(result.alreadyPresentFiles, std::back_inserter(present));
            std::ranges::copy(result.notAddedFiles, std::back_inserter(notAdded));
        }
        if (!present.empty() || !notAdded.empty())
            RunAndWait([&] { controller.GetView().Prompts().ShowAddMediaFeedback(present, notAdded); });
    });
}

void MediaWork::LocateInFolder(const std::string& folder, bool showResult)
{
    Start(locatingText, [folder, showResult](SessionController& controller, const std::atomic<bool>&) {
        controller.GetOperations().LocateMoviesInFolder(folder, showResult);
    });
}

// -- Media in the window ------------------------------------------------------------------------------------

/// Who cannot add media may still have the files that are missing here.
void MediaWork::LocateDropped(const std::vector<std::string>& paths)
{
    Start(locatingText, [this, paths](SessionController& controller, const std::atomic<bool>& stop) {
        const int count = controller.GetLocator().LocateMoviesByHash(paths, [&stop] { return stop.load(); });
        if (!stop)
            afterwards = [this, count] { TellLocated(frame, count); };
    });
}

void MediaWork::OnDropFiles(const std::vector<std::string>& paths, std::optional<std::string> group)
{
    if (frame.BusyBox().IsShowing())
        return;
    const std::string current = frame.GetSessionState()->playList.GetCurrentGroupName();
    const Drop drop{paths, group.value_or(current), group.has_value()};
    if (isRunning)
        dropped.push_back(drop);
    else
        TakeDropped(drop);
}

void MediaWork::TakeDropped(const Drop& drop)
{
    std::vector<std::string> sessions, media;
    for (const std::string& path : drop.paths)
        (IsSessionFile(path) ? sessions : media).push_back(path);
    if (!MayChangePlaylist(*frame.GetSessionState()))
        return LocateDropped(media);
    if (drop.isForGroup)
        return Add(drop.paths, drop.group);
    const std::string header = "Error loading session files.";
    if (sessions.size() > 1)
        QuorvaneMessageBox("You cannot load multiple sessions files in the same operation. Please add each "
                           "session file separately.",
                           header, &frame);
    else if (!sessions.empty() && !media.empty())
        QuorvaneMessageBox(
            "You cannot load sessions files and add media to the playlist in the same operation. "
            "Please load the session files separately.",
            header, &frame);
    else if (!sessions.empty())
        frame.OpenSessionFile(sessions.front());
    else
        Add(media, drop.group);
}

void MediaWork::RemoveMovies(std::vector<MovieIndex> movies)
{
    const std::shared_ptr<SessionState> state = frame.GetSessionState();
    const auto isRemoved = [&movies](MovieIndex movie) {
        return std::find(movies.begin(), movies.end(), movie) != movies.end();
    };
    std::string sequences;
    for (const MovieIndex movie : state->playList.GetPlayList()) {
        const bool isSequence = frame.GetSessionController()->GetMedia().IsMovieRefFile(movie);
        if (!isSequence || isRemoved(movie) || HasAllMembers(*state, movie, movies))
            continue;
        movies.push_back(movie);
        sequences +=
            (sequences.empty() ? "" : ", ") + state->playList.GetLockedEntry(movie)->GetDisplayName();
    }
    if (isRemoved(state->currentMovieIndex))
        frame.GetSessionController()->GetOperations().Play(0);
    const std::string room = state->roomAddress;
    if (!ConfirmRemoving(frame, movies, sequences) || !SaveDrawings(frame, movies))
        return;
    // While the user was asked, another session may have come, or the right may have gone.
    if (state->roomAddress != room || !MayChangePlaylist(*state))
        return;
    SessionOperations& operations = frame.GetSessionController()->GetOperations();
    operations.RemoveMovies(movies);
    if (!state->IsOffline() || operations.IsOpeningSessionFile() || state->playList.GetPlayListSize() > 0)
        return;
    // The next film may be another client's.
    state->ForgetFiles();
    if (!isRunning && !HasItemsOrNote(*state)) { // nothing is left of this one, and nothing on its way
        state->ForgetOrigin();
        frame.OnSessionChange(SessionChange::Chat);
    }
}

bool MediaWork::OfferDownload(MovieIndex movie)
{
    const auto answer =
        QuorvaneQuestionBox("Would you like to download this media file?",
                            "An internet location has been specified for this media.", &frame, "Yes", "No")
            .answer;
    if (answer == QuorvaneQuestionBox::None || !frame.GetSessionState()->playList.IsMovieIndexValid(movie))
        return false;
    if (answer != QuorvaneQuestionBox::First)
        return true;
    download(movie);
    return false;
}

void MediaWork::OpenMovie(MovieIndex movie)
{
    const std::shared_ptr<SessionState> state = frame.GetSessionState();
    if (!frame.MayControl() || !state->playList.IsMovieIndexValid(movie))
        return;
    const unsigned request = ++openRequests;
    const MovieListEntry entry = state->playList.GetEntry(movie);
    if (!entry.fullPathFileName.empty() || entry.IsDemoMedia() || entry.IsRefFile()) {
        frame.GetSessionController()->GetOperations().SelectMovie(movie);
        return;
    }
    // A search that ends after the review has gone on must not take everybody back.
    const auto ended = [this, movie, request, shown = state->currentMovieIndex.load(),
                        window = wxWeakRef<wxWindow>(&frame)](bool isFound) {
        if (window && !window->IsBeingDeleted() && request == openRequests &&
            shown == frame.GetSessionState()->currentMovieIndex.load())
            OpenSearchedMovie(movie, isFound);
    };
    const RunningSearches::State search =
        frame.GetSessionController()->GetLocator().GetSearches().Locate(movie, ended);
    if (search != RunningSearches::State::Running)
        OpenSearchedMovie(movie, search == RunningSearches::State::Found);
}

void MediaWork::OpenSearchedMovie(MovieIndex movie, bool isFound)
{
    const std::shared_ptr<SessionController> controller = frame.GetSessionController();
    if (!isFound) {
        if (controller->GetState()->playList.GetEntry(movie).uploaded && !OfferDownload(movie))
            return;
        const auto answer = QuorvaneQuestionBox("This movie is missing, would you like to locate it now.",
                                                "Missing movie.", &frame, "Yes", "No")
                                .answer;
        if (answer == QuorvaneQuestionBox::None)
            return;
        isFound = answer == QuorvaneQuestionBox::First;
        if (isFound && !controller->GetLocator().AskUserForFile(movie))
            return;
    }
    if (isFound)
        controller->GetOperations().LocateMovie(movie,
                                                false); // it has its file: this shows it, if it is current
    if (frame.MayControl())
        controller->GetOperations().SelectMovie(movie);
}

void MediaWork::LocateCurrentMedia()
{
    if (!frame.HasCurrentMovie())
        return;
    const MovieIndex movie = frame.GetSessionController()->GetMedia().GetMovieToLocate();
    const MovieListEntry entry = frame.GetSessionState()->playList.GetEntry(movie);
    if (SessionOperations::IsTransferRunning(entry)) {
        QuorvaneMessageBox(
            "This media file is currently downloading. Please wait until the download is complete.",
            "Media Downloading.", &frame);
        return;
    }
    if (!entry.uploaded || OfferDownload(movie)) // by now another item may be shown
        frame.GetSessionController()->GetOperations().LocateMovie(movie, true);
}
