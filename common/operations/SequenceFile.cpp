#include "common/operations/SequenceFile.h"

#include "common/documents/ReferenceFile.h"
#include "common/foundations/Files.h"
#include "common/operations/ISessionView.h"
#include "common/operations/MediaFiles.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionMedia.h"
#include "common/operations/SessionOperations.h"
#include "common/session/SessionState.h"

#include <vector>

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

static std::vector<MovieListEntry> LocateMembers(SessionController& controller, const std::string& name)
{
    const OrderedMovieList& playList = controller.GetState()->playList;
    std::vector<MovieListEntry> members;
    for (const std::string& crc : GetSequenceMembers(name)) {
        const MovieIndex movie = playList.FindEntryBySequenceCrc(crc)->movieIndex;
        if (movie == MovieIndex_Invalid)
            return {};
        const MovieListEntry item = playList.GetEntry(movie);
        const bool isOnItsWay = item.fullPathFileName.empty() && SessionOperations::IsTransferRunning(item);
        if (isOnItsWay || !LocateMember(controller, movie))
            return {};
        members.push_back(playList.GetEntry(movie));
    }
    return members;
}

bool WriteReferenceFile(SessionController& controller, const std::string& sequencePath)
{
    // A member that is found has the shown sequence put together anew, which leads here again.
    static bool isWriting = false;
    if (isWriting)
        return false;
    isWriting = true;
    const std::shared_ptr<void> ended(nullptr, [](void*) { isWriting = false; });
    const std::vector<MovieListEntry> members = LocateMembers(controller, GetFileNameFromPath(sequencePath));
    return !members.empty() && SaveReferenceFile(members);
}
