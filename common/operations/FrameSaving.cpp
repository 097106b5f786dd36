#include "common/operations/FrameSaving.h"

#include "common/annotations/AnnotatedViews.h"
#include "common/documents/ExportNames.h"
#include "common/foundations/DiskWait.h"
#include "common/foundations/Text.h"
#include "common/operations/IFrameWriter.h"
#include "common/operations/IMoviePlayer.h"
#include "common/operations/ISessionPrompts.h"
#include "common/operations/ISessionView.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/Rights.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionMedia.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/StatusTextOperations.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"

#include <algorithm>
#include <memory>
#include <set>
#include <utility>

namespace
{

constexpr StatusTextOperations::Rgb darkRed = {128, 0, 0};

/// Playing media stands still for this user as long as the object lives. The others play on meanwhile.
class Pause
{
public:
    explicit Pause(SessionController& controller)
        : operations(controller.GetOperations()), wasPlaying(controller.GetView().GetPlaybackSpeed() != 0)
    {
        if (!wasPlaying)
            return;
        operations.NotePlaying();
        controller.GetView().Player().ApplyPlayState(0, operations.HoldFrame(0));
    }
    ~Pause()
    {
        if (wasPlaying)
            operations.GoOnPlaying();
    }
    Pause(const Pause&) = delete;
    Pause& operator=(const Pause&) = delete;

private:
    SessionOperations& operations;
    const bool wasPlaying;
};

void TellProgress(SessionController& controller, size_t done, size_t all)
{
    const std::string progress = all > 1 ? FormatText(" %zu of %zu", done + 1, all) : "";
    controller.GetStatusText().UpdateStatusMessageControl("Saving..." + progress, 0, 128, 0);
}

std::vector<int> GetChangedAndMarkedFrames(SessionState& state, MovieIndex movie)
{
    const std::vector<int> changed = state.GetChangedFrames(movie);
    const std::vector<int> marked = state.GetDisplayStore()->GetAnnotatedFrames(movie);
    std::set<int> frames(changed.begin(), changed.end());
    frames.insert(marked.begin(), marked.end());
    return {frames.begin(), frames.end()};
}

} // namespace

const SavedFrames::Image* SavedFrames::Find(MovieIndex movie, int frame, const DrawingCamera& camera) const
{
    const auto found = std::ranges::find_if(images, [&](const Image& image) {
        return image.movie == movie && image.frame == frame && image.camera.IsSameView(camera);
    });
    return found == images.end() ? nullptr : &*found;
}

FrameSaving::FrameSaving(SessionController& controller)
    : controller(controller), state(*controller.GetState())
{
}

SavedFrames FrameSaving::SaveCurrentFrame(MovieIndex movie, int frame)
{
    return SaveOne(movie, frame, {});
}

SavedFrames FrameSaving::SaveCurrentView(MovieIndex movie, int frame)
{
    ZoomState zoom; // both sides of a comparison have that of the first one
    if (const LockedEntry first = state.playList.GetLockedEntry(controller.GetMedia().GetMovieUnderFrame());
        first && state.GetCamera().IsFlat())
        zoom = first->zoomState.Copy();
    return SaveOne(movie, frame, zoom);
}

SavedFrames FrameSaving::SaveOne(MovieIndex movie, int frame, const ZoomState& zoom)
{
    SavedFrames saved{.complete = false};
    if (!state.playList.IsMovieIndexValid(movie))
        return saved;
    const std::string name = state.playList.GetLockedEntry(movie)->fileName;
    if (!controller.GetLocator().LocateMovie(movie, true)) {
        controller.GetStatusText().SetStatusText(
            FormatText("Could not save drawing on frame number %d because the file \"%s\" is missing.",
                       frame + 1, name.c_str()),
            darkRed);
        return saved;
    }
    Report(SaveFrames(movie, {frame}, Selection::Current, saved, zoom), saved);
    return saved;
}

SavedFrames FrameSaving::SaveFrameImage(MovieIndex movie, const std::vector<int>& frames)
{
    SavedFrames saved;
    Report(SaveFrames(movie, frames, Selection::Listed, saved), saved);
    return saved;
}

SavedFrames FrameSaving::SaveAnnotatedFramesOfMovie(MovieIndex movie)
{
    return SaveFrameImage(movie, state.GetChangedFrames(movie));
}

SavedFrames FrameSaving::SaveAllAnnotatedFramesOnCurrentFile(bool alsoLinked)
{
    std::vector<MovieIndex> movies{state.currentMovieIndex};
    if (alsoLinked && controller.GetView().HasSecondaryMedia())
        movies.push_back(state.playList.GetLinkedEntry(movies[0])->movieIndex);
    return SaveMovies(movies, Selection::Listed);
}

SavedFrames FrameSaving::SaveAllAnnotatedFramesInPlaylist(bool mayAsk)
{
    return SavePlaylist(Selection::Listed, mayAsk);
}

SavedFrames FrameSaving::SaveAllAnnotatedAndMarkedFramesInPlaylist(bool mayAsk, SavedFrames saved)
{
    return SavePlaylist(Selection::ForThePdf, mayAsk, std::move(saved));
}

void FrameSaving::RenewLostPictures()
{
    for (const MovieIndex movie : state.playList.GetPlayList()) {
        const std::vector<int> frames = state.GetDisplayStore()->GetDrawingFrames(movie);
        if (frames.empty())
            continue;
        const MovieListEntry entry = state.playList.GetEntry(movie);
        for (const int frame : frames)
            for (const DrawingCamera& view : GetViews(movie, frame, Selection::Listed))
                if (FindSavedFrameFile(state, entry, frame, view).empty())
                    state.changedFrames.insert({movie, frame});
    }
}

std::vector<int> FrameSaving::GetDueFrames(MovieIndex movie, Selection selection) const
{
    return selection == Selection::ForThePdf ? GetChangedAndMarkedFrames(state, movie)
                                             : state.GetChangedFrames(movie);
}

/// Only files that are needed are looked for. The user is asked no more once one has stayed missing.
SavedFrames FrameSaving::SavePlaylist(Selection selection, bool mayAsk, SavedFrames saved)
{
    for (const MovieIndex movie : state.playList.GetPlayList())
        if (!GetDueFrames(movie, selection).empty() && !controller.GetLocator().LocateMovie(movie, mayAsk))
            mayAsk = false;
    return SaveMovies(state.playList.GetPlayList(), selection, std::move(saved));
}

/// One item that fails does not keep the others from being saved; the user hears of the worst, once.
SavedFrames FrameSaving::SaveMovies(const std::vector<MovieIndex>& movies, Selection selection,
                                    SavedFrames saved)
{
    Outcome worst = Outcome::Saved;
    {
        const Pause pause(controller);
        for (const MovieIndex movie : movies)
            worst = std::max(worst, SaveFrames(movie, GetDueFrames(movie, selection), selection, saved));
    }
    Report(worst, saved);
    return saved;
}

std::vector<DrawingCamera> FrameSaving::GetViews(MovieIndex movie, int frame, Selection selection) const
{
    std::vector<DrawingCamera> views = GetAnnotatedViews(*state.GetDisplayStore(), movie, frame);
    const DrawingCamera shown = state.GetCamera();
    const bool hasDirection = !views.empty() && !views.back().IsFlat();
    if (selection == Selection::Current && (shown.IsFlat() ? views.empty() : !hasDirection))
        views.push_back(shown);
    return views;
}

FrameSaving::Outcome FrameSaving::SaveFrames(MovieIndex movie, const std::vector<int>& frames,
                                             Selection selection, SavedFrames& saved, const ZoomState& zoom)
{
    if (frames.empty())
        return Outcome::Saved;
    if (!state.playList.IsMovieIndexValid(movie) || !MayExport(state, movie))
        return Outcome::Skipped;
    const MovieListEntry entry = state.playList.GetEntry(movie);
    if (entry.fullPathFileName.empty())
        return Outcome::Skipped;

    const Pause pause(controller);
    TellProgress(controller, 0, frames.size());
    const std::unique_ptr<IFrameWriter> writer = controller.GetView().Player().OpenFrameWriter(movie);
    if (!writer)
        return Outcome::NotOpened;
    for (size_t done = 0; const int frame : frames) {
        TellProgress(controller, done++, frames.size());
        for (const DrawingCamera& view : GetViews(movie, frame, selection)) {
            if (saved.Find(movie, frame, view))
                continue;
            const std::string path = WaitForDisk(
                [&] { return MakeSavedFrameFileName(state, entry, frame, view); }, "Saving frames...");
            if (path.empty() || !writer->WriteImage(frame, view, zoom, path))
                return writer->IsMediaOpen() ? Outcome::NotWritten : Outcome::NotOpened;
            saved.images.push_back({movie, frame, view, path});
        }
        if (zoom != ZoomState())
            state.changedFrames.insert({movie, frame});
        else if (selection != Selection::ForThePdf && !writer->LacksColours())
            state.changedFrames.erase({movie, frame});
    }
    if (writer->LacksColours())
        saved.remark = " (some pictures lack the chosen colours)";
    return Outcome::Saved;
}

void FrameSaving::Report(Outcome outcome, SavedFrames& saved)
{
    saved.complete = outcome == Outcome::Saved;
    StatusTextOperations& status = controller.GetStatusText();
    if (outcome == Outcome::NotOpened || outcome == Outcome::NotWritten)
        status.SetStatusText("Error saving frame...", darkRed);
    else if (!saved.images.empty())
        status.SetStatusText("Frame saved to: " + GetExportFolder(state, false) + saved.remark);
    else
        status.RefreshStatusText();
    if (outcome != Outcome::NotWritten)
        return;
    const std::string folder = Preferences::GetInstance()->SaveDrawingsFolder;
    controller.GetView().Prompts().ShowMessage(
        "It was not possible to render the frame to a file. Your hardware may not support this feature.\n\n"
        "Please also check that this folder can be written to and has room: " +
            folder,
        "Error rendering frame to file");
}
