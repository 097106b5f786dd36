// The drawings of whole frames: undone, redone and cleared.
#include "common/annotations/ArrowDisplayEntry.h"
#include "common/operations/IMoviePlayer.h"
#include "common/operations/ISessionView.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionMedia.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/StatusTextOperations.h"
#include "common/protocol/SessionSender.h"

// -- Undo ---------------------------------------------------------------------------------------------------

static void ShowChangedFrame(ISessionView& view, MovieIndex movie, int frame)
{
    view.OnFrameChanged(movie, frame, true);
    view.OnSessionChange(SessionChange::Everything);
}

void SessionOperations::Undo(MovieIndex movie, int frame)
{
    const std::string removed = State().Undo({movie, frame});
    if (!removed.empty())
        Sender().SendRemoveAnnotation(Room(), removed);
    ShowChangedFrame(View(), movie, frame);
}

/// An arrow of somebody else is replaced by the same one in this user's name.
static void TakeOver(SessionState& state, const ArrowDisplayEntry& arrow)
{
    const std::string author = state.ownUserId.Copy();
    if (arrow.userName == author)
        return;
    auto own =
        std::make_unique<ArrowDisplayEntry>(author, arrow.box, arrow.colour, arrow.flags, arrow.objectId);
    own->camera = arrow.camera;
    own->linkId = arrow.linkId;
    state.AddDisplayEntry(arrow.place.movieIndex, arrow.place.frame, std::move(own));
}

/// The arrow's note has come back. The others attach the arrow only when it is sent to them again, and then
/// it is this user's and lies under the note. The same is done here.
void SessionOperations::AttachAgain(const ArrowDisplayEntry& arrow)
{
    const std::string note = arrow.linkId;
    Sender().SendRemoveAnnotation(Room(), arrow.objectId);
    Sender().SendDisplayEntry(Room(), arrow);
    State().MoveDisplayEntryToTop(arrow.objectId);
    TakeOver(State(), arrow);
    State().MoveDisplayEntryToTop(note);
}

void SessionOperations::Redo(MovieIndex movie, int frame)
{
    const SessionState::Redone redone = State().Redo({movie, frame});
    if (redone.entry)
        Sender().SendDisplayEntry(Room(), *redone.entry);
    if (const auto* const arrow = EntryAs<ArrowDisplayEntry>(redone.arrow))
        AttachAgain(*arrow);
    ShowChangedFrame(View(), movie, frame);
}

// -- Clearing -----------------------------------------------------------------------------------------------

void SessionOperations::ClearFrame(MovieIndex movie, int frame)
{
    if (!State().playList.IsMovieIndexValid(movie))
        return;
    ClearFrames(controller, movie, {frame}, ChangedBy::ThisUser);
    Sender().SendEraseAllDrawingsOnFrame(Room(), movie, frame);
}

/// The current item and, when asked for, the one that is shown beside it.
static std::vector<MovieIndex> GetCurrentMovies(const SessionState& state, bool alsoLinked)
{
    const OrderedMovieList& playList = state.playList;
    const PlaylistLockHandle lock = playList.GetLock();
    std::vector<MovieIndex> movies;
    if (playList.IsMovieIndexValid(state.currentMovieIndex))
        movies.push_back(state.currentMovieIndex);
    if (alsoLinked && playList.HasLinkedMovie(state.currentMovieIndex))
        movies.push_back(playList.GetLinkedEntry(state.currentMovieIndex)->movieIndex);
    return movies;
}

void SessionOperations::ClearAllFramesOnCurrentFile(bool alsoLinked)
{
    const LineBatch batch(Sender());
    const bool alsoOther = alsoLinked && controller.GetMedia().HasSecondaryMedia();
    for (const MovieIndex movie : GetCurrentMovies(State(), alsoOther)) {
        const std::vector<int> frames = State().GetDrawingFramesOfMovie(movie);
        ClearFrames(controller, movie, frames, ChangedBy::ThisUser);
        for (const int frame : frames)
            Sender().SendEraseAllDrawingsOnFrame(Room(), movie, frame);
    }
}
