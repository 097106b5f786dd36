#include "common/operations/SessionMedia.h"

#include "common/media/MediaFiles.h"
#include "common/operations/ISessionView.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/ShownFrames.h"
#include "common/session/SessionState.h"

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

MovieIndex SessionMedia::GetMovieToLocate() const
{
    const SessionState& state = *controller.GetState();
    const MovieIndex current = state.currentMovieIndex;
    for (const std::string& crc : GetSequenceMembers(state.playList.GetLockedEntry(current)->fileName))
        if (const LockedEntry member = state.playList.FindEntryBySequenceCrc(crc);
            member && member->fullPathFileName.empty())
            return member->movieIndex;
    return current;
}

std::vector<MovieIndex> SessionMedia::GetOpenMovies() const
{
    const SessionState& state = *controller.GetState();
    std::vector<MovieIndex> movies = GetSequenceMovieIndexes();
    movies.push_back(state.currentMovieIndex);
    if (const LockedEntry compared = state.playList.GetLinkedEntry(state.currentMovieIndex))
        movies.push_back(compared->movieIndex);
    return movies;
}

// -- Questions ----------------------------------------------------------------------------------------------

bool SessionMedia::HasMedia() const
{
    return controller.GetState()->playList.GetPlayListSize() > 0;
}

bool SessionMedia::IsAwaited() const
{
    const SessionState& state = *controller.GetState();
    return !controller.GetView().IsMediaOpen() && state.playList.IsMovieIndexValid(state.currentMovieIndex) &&
           !state.playList.GetLockedEntry(GetMovieToLocate())->fullPathFileName.empty();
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

// -- Grading ------------------------------------------------------------------------------------------------

void SessionMedia::PasteColourSettings()
{
    SessionState& state = *controller.GetState();
    const MovieIndex movie = GetFrameLookedAt(controller).movieIndex;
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
