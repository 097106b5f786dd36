#include "common/operations/SequenceMembers.h"

#include "common/foundations/DiskWait.h"
#include "common/operations/MediaFiles.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/protocol/SessionSender.h"
#include "common/session/SessionState.h"
#include "common/session/WholeFileHashes.h"

std::vector<SequenceMember> FindSequenceMembers(SessionController& controller, const std::string& fileName)
{
    const OrderedMovieList& playList = controller.GetState()->playList;
    std::vector<MovieIndex> films;
    for (const std::string& crc : GetSequenceMembers(fileName)) {
        const LockedEntry film = playList.FindEntryBySequenceCrc(crc);
        if (!film || (film->fullPathFileName.empty() && SessionOperations::IsTransferRunning(*film)))
            return {};
        films.push_back(film->movieIndex);
    }
    if (!controller.GetLocator().LocateTogether(films))
        return {};
    std::vector<SequenceMember> members;
    for (const MovieIndex movie : films)
        members.push_back({playList.GetLockedEntry(movie)->fullPathFileName, movie});
    return members;
}

std::string NameSequenceMember(SessionController& controller, MovieIndex movie)
{
    OrderedMovieList& playList = controller.GetState()->playList;
    playList.ChangeEntry(movie, &MovieListEntry::UpdateSequenceCrc, EntryChange::Incidental);
    const std::string name = playList.GetNameInSequences(movie);
    const MovieListEntry item = playList.GetEntry(movie);
    if (!name.empty() || item.fullPathFileName.empty() || !item.HasSharedMedia())
        return name;
    const std::string& known = item.copy.fullHash;
    const std::string fullHash =
        known.empty() ? WaitForFilms([&item] { return GetWholeFileHash(item.fullPathFileName); }) : known;
    if (fullHash.empty())
        return name;
    const auto learn = [&](MovieListEntry& stored) { stored.fullHash = fullHash; };
    playList.ChangeEntry(movie, learn, EntryChange::Incidental);
    controller.GetSender().SendMovieHash(controller.GetSessionAddress(), movie, item.hash, fullHash);
    return playList.GetNameInSequences(movie);
}

SequenceParts GetSequenceParts(const SessionState& state, const std::string& fileName)
{
    SequenceParts found;
    for (const std::string& crc : GetSequenceMembers(fileName)) {
        const LockedEntry film = state.playList.FindEntryBySequenceCrc(crc);
        const int frameCount = state.IsOffline() ? film->totalFrames : film->GetWholeFrameCount();
        if (frameCount <= 0)
            return {};
        found.parts.push_back(
            {film->movieIndex, film->CountWithoutHandles(frameCount), std::max(film->inHandle, 0)});
    }
    return found;
}

bool UpdateSequenceMembers(SessionController& controller, MovieIndex sequence)
{
    OrderedMovieList& playList = controller.GetState()->playList;
    const std::vector<SequenceMember> members =
        FindSequenceMembers(controller, playList.GetEntry(sequence).fileName);
    const auto change = [&](MovieListEntry& item) { item.members = members; };
    return playList.ChangeEntry(sequence, change, EntryChange::Incidental) && !members.empty();
}
