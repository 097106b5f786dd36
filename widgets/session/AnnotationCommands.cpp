/*
 * Connects the annotation and export commands of a session window with the tests that enable them
 * and the actions they run. The tests combine the user's rights with what is drawn on the shown
 * frames, movies or playlist, and read the session anew at each call. Pictures are saved through
 * FrameSaving and drawings cleared through the session's operations. Where saving precedes
 * clearing, an incomplete save leaves the drawings alone. In a compare view both sides count, so
 * the helpers work on lists of frames or movies.
 */
#include "common/documents/ExportNames.h"
#include "common/operations/FrameSaving.h"
#include "common/operations/NotesExport.h"
#include "common/operations/Rights.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/ShownFrames.h"
#include "common/operations/StatusTextOperations.h"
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

std::vector<FrameIdentifier> GetShownFrames(const SessionFrame& frame)
{
    // The controller as argument selects the overload from ShownFrames.h, so this is no recursion.
    return GetShownFrames(*frame.GetSessionController());
}

/// The current item, which may be a sequence, and in a compare view the one beside it.
std::vector<MovieIndex> GetShownMovies(const SessionFrame& frame)
{
    std::vector<MovieIndex> movies{frame.GetSessionState()->currentMovieIndex};
    // With one frame there is no comparison. With two, the last belongs to the item beside: item 3
    // compared with 7 gives {3, 7}.
    if (const std::vector<FrameIdentifier> shown = GetShownFrames(frame); shown.size() > 1)
        movies.push_back(shown.back().movieIndex);
    return movies;
}

/// The user hears where the pictures are also when all have been saved before.
void SaveAnnotated(const SessionFrame& frame, const std::function<SavedFrames(FrameSaving&)>& save)
{
    SessionController& controller = *frame.GetSessionController();
    FrameSaving saving(controller);
    saving.RenewLostPictures();
    // Complete without images means that there was nothing left to write. An incomplete save gets
    // no message here.
    if (const SavedFrames saved = save(saving); saved.complete && saved.images.empty())
        controller.GetStatusText().SetStatusText("All annotated frames are saved already: " +
                                                 GetExportFolder(*controller.GetState(), false));
}

bool IsFrameDrawn(const SessionFrame& frame)
{
    // Drawings on one side of a comparison are enough.
    return std::ranges::any_of(GetShownFrames(frame), [&frame](const FrameIdentifier& shown) {
        return frame.GetSessionState()->GetDisplayStore()->HasEntriesAt(shown.movieIndex, shown.frame);
    });
}

bool IsMovieDrawn(const SessionFrame& frame)
{
    return std::ranges::any_of(GetShownMovies(frame), [&frame](MovieIndex movie) {
        return frame.GetSessionState()->GetDisplayStore()->MovieHasEntries(movie);
    });
}

/// A frame that was cleared stays so, for everybody: whoever may not draw may not do it either.
bool MayClear(const SessionFrame& frame)
{
    // Shared by the commands that clear, and asked again by ClearAllFrames after its dialog.
    return frame.IsPaused() && frame.MayControl() && frame.MayDraw() && frame.IsLive();
}

/// What is cleared must have been saved, on both sides of a comparison.
bool MayExportAllShown(const SessionFrame& frame)
{
    // Stricter than SaveShownFrames, which leaves out the side that may not be exported: here one
    // such side disables the command, since both would be cleared.
    return std::ranges::all_of(GetShownFrames(frame), [&frame](const FrameIdentifier& shown) {
        return MayExport(*frame.GetSessionState(), shown.movieIndex);
    });
}

bool MayExportPlaylist(const SessionFrame& frame)
{
    SessionState& state = *frame.GetSessionState();
    const std::vector<MovieIndex> annotated = state.GetDisplayStore()->GetAnnotatedMovies();
    const bool is360 = state.view->is360;
    // One annotated movie that may be exported is enough. Without annotated movies, or in a 360
    // view, the answer is no.
    return !is360 && std::any_of(annotated.begin(), annotated.end(),
                                 [&state](MovieIndex movie) { return MayExport(state, movie); });
}

bool MayExportCurrentMovie(const SessionFrame& frame)
{
    SessionState& state = *frame.GetSessionState();
    const bool is360 = state.view->is360;
    // The order matters: the playlist entry is looked up only when there is a current movie.
    return frame.IsMediaOpen() && frame.HasCurrentMovie() && frame.MayExport() && !is360 &&
           !state.playList.GetLockedEntry(state.currentMovieIndex)->IsRefFile();
}

// -- Saving and clearing ------------------------------------------------------------------------------------

void TellNothingCleared(SessionFrame& frame)
{
    QuorvaneMessageBox("Nothing was cleared, and all drawings are still there. A session file keeps them.",
                       "The drawings could not be saved as pictures.", &frame);
}

using SaveFrame = SavedFrames (FrameSaving::*)(MovieIndex movie, int frame);

bool SaveFrames(SessionFrame& frame, const std::vector<FrameIdentifier>& places, SaveFrame save)
{
    // Stops at the first frame that isn't saved completely: if the first of two fails, the second
    // is not tried. An empty list counts as saved.
    FrameSaving saving(*frame.GetSessionController());
    return std::all_of(places.begin(), places.end(), [&saving, save](const FrameIdentifier& place) {
        return (saving.*save)(place.movieIndex, place.frame).complete;
    });
}

/// Of a comparison the one that may be saved.
void SaveShownFrames(SessionFrame& frame)
{
    std::vector<FrameIdentifier> places = GetShownFrames(frame);
    std::erase_if(places, [&frame](const FrameIdentifier& place) {
        return !MayExport(*frame.GetSessionState(), place.movieIndex);
    });
    SaveFrames(frame, places, &FrameSaving::SaveCurrentView);
}

void ClearFrames(SessionFrame& frame, const std::vector<FrameIdentifier>& places)
{
    // Checks no rights and saves nothing; MayClear is part of the enabling test of both commands
    // that lead here.
    for (const FrameIdentifier& place : places)
        frame.GetSessionController()->GetOperations().ClearFrame(place.movieIndex, place.frame);
}

void SaveAndClearFrame(SessionFrame& frame)
{
    // The list is taken once, so that exactly the frames that were saved are cleared. If one side
    // fails, neither is cleared.
    const std::vector<FrameIdentifier> places = GetShownFrames(frame);
    if (SaveFrames(frame, places, &FrameSaving::SaveCurrentFrame))
        ClearFrames(frame, places);
    else
        TellNothingCleared(frame);
}

void ClearAllFrames(SessionFrame& frame)
{
    // The shared pointer keeps this controller alive while the dialog is open, even if the window
    // gets another session meanwhile.
    const std::shared_ptr<SessionController> controller = frame.GetSessionController();
    const std::vector<MovieIndex> movies = GetShownMovies(frame);
    SessionState& state = *controller->GetState();
    const auto isUnsaved = [&](MovieIndex movie) { // a frame stays changed when its drawings are undone
        return state.HasChangedFrames(movie) && state.GetDisplayStore()->MovieHasEntries(movie);
    };
    // When nothing is unsaved, the drawings are cleared without a question.
    if (std::any_of(movies.begin(), movies.end(), isUnsaved)) {
        // A copy, to be compared with the address after the dialog.
        const std::string room = state.roomAddress;
        const int answer = UnsavedDrawingsDialog(&frame).ShowModal();
        // Closing the dialog in another way counts as cancelling.
        const bool isAnswer =
            answer == UnsavedDrawingsDialog::Save || answer == UnsavedDrawingsDialog::DontSave;
        // The session has gone on while the user was asked, or another one has come.
        if (!isAnswer || state.roomAddress != room || movies != GetShownMovies(frame) || !MayClear(frame))
            return;
        // After "don't save" the first test fails and the drawings are cleared at once. After
        // "save", an incomplete save ends the command with nothing cleared.
        if (answer == UnsavedDrawingsDialog::Save &&
            !FrameSaving(*controller).SaveAllAnnotatedFramesOnCurrentFile(true).complete) {
            TellNothingCleared(frame);
            return;
        }
    }
    controller->GetOperations().ClearAllFramesOnCurrentFile(true);
}

std::vector<MovieIndex> GetAnnotatedMovies(SessionState& state)
{
    // Starts from the playlist and strikes out movies without content, so the result keeps the
    // order of the playlist.
    std::vector<MovieIndex> movies = state.playList.GetPlayList();
    const LockedStore store = state.GetDisplayStore();
    std::erase_if(movies, [&store](MovieIndex movie) { return !store->HasContentForMovie(movie); });
    return movies;
}

} // namespace

// The actions and tests hold the frame by reference, so it has to outlive the commands attached to
// it.
void AttachAnnotationCommands(SessionFrame& frame)
{
    // Wraps a plain yes or no into the CommandState that Attach expects. `isEnabled` must not be
    // empty, because it is called without a test.
    const auto attach = [&frame](int command, std::function<bool()> isEnabled, std::function<void()> run) {
        frame.Attach(command, {[isEnabled] { return CommandState{isEnabled()}; }, std::move(run)});
    };

    attach(
        Command_SaveCurrentFrame, [&frame] { return frame.IsPaused() && frame.MayExport(); },
        [&frame] { SaveShownFrames(frame); });
    attach(
        Command_SaveAndClearCurrentFrame,
        [&frame] { return MayClear(frame) && IsFrameDrawn(frame) && MayExportAllShown(frame); },
        [&frame] { SaveAndClearFrame(frame); });
    // Needs no pause, unlike the commands for a single frame, because it saves the whole movie.
    attach(
        Command_SaveAnnotatedFramesOnFile, [&frame] { return IsMovieDrawn(frame) && frame.MayExport(); },
        [&frame] {
            SaveAnnotated(
                frame, [](FrameSaving& saving) { return saving.SaveAllAnnotatedFramesOnCurrentFile(true); });
        });
    attach(
        Command_SaveAnnotatedFramesInPlaylist, [&frame] { return MayExportPlaylist(frame); },
        [&frame] {
            // If AwaitItems returns false, nothing is saved.
            if (frame.GetSessionController()->GetOperations().AwaitItems())
                SaveAnnotated(frame,
                              [](FrameSaving& saving) { return saving.SaveAllAnnotatedFramesInPlaylist(); });
        });

    attach(
        Command_ClearFrame, [&frame] { return MayClear(frame) && IsFrameDrawn(frame); },
        [&frame] { ClearFrames(frame, GetShownFrames(frame)); });
    attach(
        Command_ClearAllFramesOnFile, [&frame] { return MayClear(frame) && IsMovieDrawn(frame); },
        [&frame] { ClearAllFrames(frame); });

    // Both export commands share this one object, so while one export runs, both are disabled.
    const auto films = std::make_shared<MovieExport>(frame); // lives as long as the window's commands
    attach(
        Command_ExportCurrentMovie,
        [&frame, films] { return !films->IsRunning() && MayExportCurrentMovie(frame); },
        [&frame, films] { films->Start(GetShownMovies(frame)); });
    // The movies are collected when the command runs, so annotations made since the last enabling
    // test count too.
    attach(
        Command_ExportAnnotatedMovies,
        [&frame, films] { return !films->IsRunning() && MayExportPlaylist(frame); },
        [&frame, films] { films->Start(GetAnnotatedMovies(*frame.GetSessionState())); });

    // These two have no enabling test. They bypass `attach`, whose wrapper would call the empty
    // function, which throws.
    frame.Attach(Command_ExportNotesOnly,
                 {nullptr, [&frame] { ExportNotesOnlyPDF(*frame.GetSessionController()); }});
    frame.Attach(Command_ExportNotesAndAnnotations,
                 {nullptr, [&frame] { ExportNotesAndAnnotationsPDF(*frame.GetSessionController()); }});
}
