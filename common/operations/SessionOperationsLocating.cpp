// Items and the files that belong to them on this computer.
#include "common/operations/ISessionView.h"
#include "common/operations/MediaAvailability.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/session/SessionState.h"

bool SessionOperations::LocateCurrentMovie()
{
    return LocateMovie(State().currentMovieIndex, true);
}

bool SessionOperations::LocateMovie(MovieIndex movie, bool interactive)
{
    if (!State().playList.IsMovieIndexValid(movie) ||
        !controller.GetLocator().LocateMovie(movie, interactive))
        return false;
    if (const MovieIndex current = State().currentMovieIndex; current != -1)
        SelectMovieAtFrame(current, State().playList.GetEntry(current).lastDisplayedFrame);
    return true;
}

void SessionOperations::UnlocateCurrentMediaFile()
{
    UnlocateMovie(State().currentMovieIndex);
}

void SessionOperations::UnlocateMovie(MovieIndex movie)
{
    if (!State().playList.IsMovieIndexValid(movie))
        return;
    controller.GetLocator().UnlocateMovie(movie);
    if (movie == State().currentMovieIndex)
        RefreshAnnotationViews();
    View().UpdateUserInterface();
}

void SessionOperations::UpdateParticipantMediaStatus()
{
    for (auto& [userId, participant] : State().participants)
        participant.status = HasUserLocatedMovie(State(), userId, State().currentMovieIndex)
                                 ? "OK"
                                 : "Missing this media file";
}
