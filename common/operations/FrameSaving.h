#pragma once

#include "common/annotations/DrawingCamera.h"
#include "common/annotations/MovieIndex.h"
#include "common/session/ZoomState.h"

#include <string>
#include <vector>

class SessionController;
class SessionState;

/// What a save has written.
struct SavedFrames {
    struct Image {
        MovieIndex movie;
        int frame = 0;
        DrawingCamera camera; ///< flat, or the direction of the 360-degree view
        std::string path;
    };
    std::vector<Image> images;
    const Image* Find(MovieIndex movie, int frame, const DrawingCamera& camera) const;
    /// Every picture that was due is among them. Nothing may be cleared or removed otherwise.
    bool complete = true;
    /// What the status bar adds when files for the chosen colours could not be read; else empty.
    std::string remark;
};

/// Saves frames with their drawings as pictures in the session's export folder, and tells the user how it
/// went. Any item can be saved that has a file and that the user may export. Nothing is told to the others. A
/// frame counts as changed (SessionState::changedFrames) until all of its pictures are written in their
/// colours. GUI thread.
///
///     const SavedFrames saved = FrameSaving(controller).SaveAllAnnotatedFramesInPlaylist();
class FrameSaving
{
public:
    explicit FrameSaving(SessionController& controller);

    /// One frame, also when nothing is drawn on it. The user may be asked for a missing file.
    SavedFrames SaveCurrentFrame(MovieIndex movie, int frame);
    /// The same, but whoever has zoomed in gets what is seen then. Drawings may lie outside it, so the frame
    /// counts as changed.
    SavedFrames SaveCurrentView(MovieIndex movie, int frame);
    /// These frames of the item, changed or not. Those without drawings and notes need no picture.
    SavedFrames SaveFrameImage(MovieIndex movie, const std::vector<int>& frames);

    // The frames that were changed since they were saved last. FindSavedFrameFile knows the earlier pictures.
    SavedFrames SaveAnnotatedFramesOfMovie(MovieIndex movie);
    SavedFrames SaveAllAnnotatedFramesOnCurrentFile(bool alsoLinked); ///< also of the item shown beside it
    /// May ask for missing files, if the user has started it.
    SavedFrames SaveAllAnnotatedFramesInPlaylist(bool mayAsk = true);

    /// Drawn frames whose pictures were deleted or moved count as changed again.
    void RenewLostPictures();

    /// All that have drawings or a note, for the notes' PDF. Changed frames stay changed. What has been saved
    /// just now is not saved again; the new pictures follow it.
    SavedFrames SaveAllAnnotatedAndMarkedFramesInPlaylist(bool mayAsk = true, SavedFrames saved = {});

private:
    enum class Selection {
        Listed,    ///< what the frames have
        Current,   ///< and in any case the view that is on the screen
        ForThePdf, ///< as Listed, and they stay changed
    };
    enum class Outcome { Saved, Skipped, NotOpened, NotWritten };

    SavedFrames SaveOne(MovieIndex movie, int frame, const ZoomState& zoom);
    std::vector<int> GetDueFrames(MovieIndex movie, Selection selection) const;
    SavedFrames SavePlaylist(Selection selection, bool mayAsk, SavedFrames saved = {});
    SavedFrames SaveMovies(const std::vector<MovieIndex>& movies, Selection selection,
                           SavedFrames saved = {});
    Outcome SaveFrames(MovieIndex movie, const std::vector<int>& frames, Selection selection,
                       SavedFrames& saved, const ZoomState& zoom = {});
    std::vector<DrawingCamera> GetViews(MovieIndex movie, int frame, Selection selection) const;
    void Report(Outcome outcome, SavedFrames& saved);

    SessionController& controller;
    SessionState& state;
};
