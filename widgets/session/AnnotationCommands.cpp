#include "common/operations/FrameSaving.h"
#include "common/operations/NotesExport.h"
#include "common/operations/Rights.h"
#include "common/operations/SessionOperations.h"
#include "common/session/SessionState.h"
#include "widgets/boxes/QuorvaneMessageBox.h"
#include "widgets/boxes/UnsavedDrawingsDialog.h"
#include "widgets/session/AttachCommands.h"
#include "widgets/session/MovieExport.h"
#include "widgets/session/SessionFrame.h"

#include <algorithm>
#include <functional>
#include <memory>
#include <vector>

namespace
{

// -- What is shown ------------------------------------------------------------------------------------------

/// The current item, and in a compare view the one beside it.
std::vector<MovieIndex> GetShownMovies(const SessionFrame& frame)
{
    const SessionState& state = *frame.GetSessionState();
    std::vector<MovieIndex> movies{state.currentMovieIndex};
    if (frame.HasSecondaryMedia())
        movies.push_back(state.playList.GetLinkedEntry(movies[0])->movieIndex);
    return movies;
}

/// A compared item that is shorter stays on its last frame.
std::vector<FrameIdentifier> GetShownFrames(const SessionFrame& frame)
{
    std::vector<FrameIdentifier> shown{{frame.GetCurrentMovieIndex(), frame.GetCurrentMovieFrame()}};
    if (frame.HasSecondaryMedia()) {
        const SessionState& state = *frame.GetSessionState();
        const int current = frame.GetCurrentFrame();
        const LockedEntry linked = state.playList.GetLinkedEntry(state.currentMovieIndex);
        shown.push_back({linked->movieIndex, linked->GetFrameBeside(current)});
    }
    return shown;
}

bool IsFrameDrawn(const SessionFrame& frame)
{
    const FrameIdentifier shown = GetShownFrames(frame).front();
    return frame.GetSessionState()->GetDisplayStore()->HasEntriesAt(shown.movieIndex, shown.frame);
}

bool IsMovieDrawn(const SessionFrame& frame)
{
    SessionState& state = *frame.GetSessionState();
    return state.GetDisplayStore()->MovieHasEntries(state.currentMovieIndex);
}

bool MayClear(const SessionFrame& frame)
{
    return frame.IsPaused() && frame.MayControl() && frame.IsLive();
}

bool MayExportPlaylist(const SessionFrame& frame)
{
    SessionState& state = *frame.GetSessionState();
    const std::vector<MovieIndex> annotated = state.GetDisplayStore()->GetAnnotatedMovies();
    const bool is360 = state.view->is360;
    return !is360 && std::any_of(annotated.begin(), annotated.end(),
                                 [&state](MovieIndex movie) { return MayExport(state, movie); });
}

bool MayExportCurrentMovie(const SessionFrame& frame)
{
    SessionState& state = *frame.GetSessionState();
    const bool is360 = state.view->is360;
    return frame.IsMediaOpen() && frame.HasCurrentMovie() && frame.MayExport() && !is360 &&
           !state.playList.GetLockedEntry(state.currentMovieIndex)->IsRefFile();
}

// -- Saving and clearing ------------------------------------------------------------------------------------

void TellNothingCleared(SessionFrame& frame)
{
    QuorvaneMessageBox("Nothing was cleared, and all drawings are still there. A session file keeps them.",
                       "The drawings could not be saved as pictures.", &frame);
}

bool SaveFrames(SessionFrame& frame, const std::vector<FrameIdentifier>& places)
{
    FrameSaving saving(*frame.GetSessionController());
    return std::all_of(places.begin(), places.end(), [&saving](const FrameIdentifier& place) {
        return saving.SaveCurrentFrame(place.movieIndex, place.frame).complete;
    });
}

void ClearFrames(SessionFrame& frame, const std::vector<FrameIdentifier>& places)
{
    for (const FrameIdentifier& place : places)
        frame.GetSessionController()->GetOperations().ClearFrame(place.movieIndex, place.frame);
    frame.UpdateNoteThumbnails();
}

void SaveAndClearFrame(SessionFrame& frame)
{
    const std::vector<FrameIdentifier> places = GetShownFrames(frame);
    if (SaveFrames(frame, places))
        ClearFrames(frame, places);
    else
        TellNothingCleared(frame);
}

void ClearAllFrames(SessionFrame& frame)
{
    const std::shared_ptr<SessionController> controller = frame.GetSessionController();
    const std::vector<MovieIndex> movies = GetShownMovies(frame);
    SessionState& state = *controller->GetState();
    const auto isUnsaved = [&](MovieIndex movie) { // a frame stays changed when its drawings are undone
        return state.HasChangedFrames(movie) && state.GetDisplayStore()->MovieHasEntries(movie);
    };
    if (std::any_of(movies.begin(), movies.end(), isUnsaved)) {
        const int answer = UnsavedDrawingsDialog(&frame).ShowModal();
        const bool isAnswer =
            answer == UnsavedDrawingsDialog::Save || answer == UnsavedDrawingsDialog::DontSave;
        // The session has gone on while the user was asked.
        if (!isAnswer || movies != GetShownMovies(frame) || !frame.MayControl())
            return;
        if (answer == UnsavedDrawingsDialog::Save &&
            !FrameSaving(*controller).SaveAllAnnotatedFramesOnCurrentFile(true).complete) {
            TellNothingCleared(frame);
            return;
        }
    }
    controller->GetOperations().ClearAllFramesOnCurrentFile(true);
    frame.UpdateNoteThumbnails();
}

std::vector<MovieIndex> GetAnnotatedMovies(SessionState& state)
{
    std::vector<MovieIndex> movies = state.playList.GetPlayList();
    const LockedStore store = state.GetDisplayStore();
    std::erase_if(movies, [&store](MovieIndex movie) { return !store->HasContentForMovie(movie); });
    return movies;
}

} // namespace

void AttachAnnotationCommands(SessionFrame& frame)
{
    const auto attach = [&frame](int command, std::function<bool()> isEnabled, std::function<void()> run) {
        frame.Attach(command, {[isEnabled] { return CommandState{isEnabled()}; }, std::move(run)});
    };
    const auto saving = [&frame] { return FrameSaving(*frame.GetSessionController()); };

    attach(
        Command_SaveCurrentFrame, [&frame] { return frame.IsPaused() && frame.MayExport(); },
        [&frame] { SaveFrames(frame, GetShownFrames(frame)); });
    attach(
        Command_SaveAndClearCurrentFrame,
        [&frame] { return MayClear(frame) && IsFrameDrawn(frame) && frame.MayExport(); },
        [&frame] { SaveAndClearFrame(frame); });
    attach(
        Command_SaveAnnotatedFramesOnFile, [&frame] { return IsMovieDrawn(frame) && frame.MayExport(); },
        [saving] { saving().SaveAllAnnotatedFramesOnCurrentFile(true); });
    attach(
        Command_SaveAnnotatedFramesInPlaylist, [&frame] { return MayExportPlaylist(frame); },
        [saving] { saving().SaveAllAnnotatedFramesInPlaylist(); });

    attach(
        Command_ClearFrame, [&frame] { return MayClear(frame) && IsFrameDrawn(frame); },
        [&frame] { ClearFrames(frame, GetShownFrames(frame)); });
    attach(
        Command_ClearAllFramesOnFile, [&frame] { return MayClear(frame) && IsMovieDrawn(frame); },
        [&frame] { ClearAllFrames(frame); });

    const auto films = std::make_shared<MovieExport>(frame); // lives as long as the window's commands
    attach(
        Command_ExportCurrentMovie,
        [&frame, films] { return !films->IsRunning() && MayExportCurrentMovie(frame); },
        [&frame, films] { films->Start(GetShownMovies(frame)); });
    attach(
        Command_ExportAnnotatedMovies,
        [&frame, films] { return !films->IsRunning() && MayExportPlaylist(frame); },
        [&frame, films] { films->Start(GetAnnotatedMovies(*frame.GetSessionState())); });

    frame.Attach(Command_ExportNotesOnly,
                 {nullptr, [&frame] { ExportNotesOnlyPDF(*frame.GetSessionController()); }});
    frame.Attach(Command_ExportNotesAndAnnotations,
                 {nullptr, [&frame] { ExportNotesAndAnnotationsPDF(*frame.GetSessionController()); }});
}
