#include "common/operations/SequenceMembers.h"

#include "common/operations/ISessionView.h"
#include "common/operations/MediaFiles.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionMedia.h"
#include "common/operations/SessionOperations.h"
#include "common/session/SessionState.h"

/// False also while a slow disk is still being searched. The current sequence is then shown afterwards.
static bool LocateMember(SessionController& controller, MovieIndex member)
{
    const auto ended = [&controller, shown = controller.GetState()->currentMovieIndex.load()](bool isFound) {
        if (!isFound || shown != controller.GetState()->currentMovieIndex.load() ||
            !controller.GetMedia().IsCurrentMovieRefFile())
            return;
        if (controller.GetView().IsMediaOpen())
            controller.GetOperations().ReloadCurrentMovie();
        else
            OpenAwaitedMovie(controller);
    };
    return controller.GetLocator().LocateMovieSoon(member, ended) == MediaLocator::Search::Found;
}

std::vector<SequenceMember> FindSequenceMembers(SessionController& controller, const std::string& fileName)
{
    const OrderedMovieList& playList = controller.GetState()->playList;
    std::vector<SequenceMember> members;
    for (const std::string& crc : GetSequenceMembers(fileName)) {
        const MovieIndex movie = playList.FindEntryBySequenceCrc(crc)->movieIndex;
        if (movie == MovieIndex_Invalid)
            return {};
        const MovieListEntry item = playList.GetEntry(movie);
        const bool isOnItsWay = item.fullPathFileName.empty() && SessionOperations::IsTransferRunning(item);
        if (isOnItsWay || !LocateMember(controller, movie))
            return {};
        members.push_back({playList.GetEntry(movie).fullPathFileName, movie});
    }
    return members;
}

bool UpdateSequenceMembers(SessionController& controller, MovieIndex sequence)
{
    OrderedMovieList& playList = controller.GetState()->playList;
    const std::vector<SequenceMember> members =
        FindSequenceMembers(controller, playList.GetEntry(sequence).fileName);
    return !members.empty() &&
           playList.ChangeEntry(
               sequence, [&](MovieListEntry& item) { item.members = members; }, EntryChange::Incidental);
}
