// Items and the files that belong to them on this computer.
#include "common/operations/ISessionView.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/session/SessionState.h"

/// On a slow disk the result is false, and the search and the question go on beside the window.
bool SessionOperations::LocateMovie(MovieIndex movie, bool interactive)
{
    if (!State().playList.IsMovieIndexValid(movie))
        return false;
    const auto finish = [this, movie, interactive](bool isFound) {
        // What was found may be a former version.
        if (interactive ? !controller.GetLocator().AskUserForFile(movie) : !isFound)
            return false;
        View().OnSessionChange(SessionChange::Everything);
        return true;
    };
    const RunningSearches::State search = controller.GetLocator().GetSearches().Locate(movie, finish);
    return search != RunningSearches::State::Running && finish(search == RunningSearches::State::Found);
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
    View().OnSessionChange(SessionChange::Everything);
}
