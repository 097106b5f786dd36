#include "common/operations/SequenceMembers.h"

#include "common/operations/MediaFiles.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/protocol/SessionSender.h"
#include "common/session/SessionState.h"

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

void NameSequenceMembers(SessionController& controller, MovieIndex sequence,
                         const std::vector<MovieIndex>& films,
                         const std::map<MovieIndex, MovieListEntry>& former)
{
    const OrderedMovieList& playList = controller.GetState()->playList;
    const MovieListEntry item = playList.GetEntry(sequence);
    const std::vector<std::string> present = GetSequenceMembers(item.fileName);
    std::vector<std::string> members = present;
    bool haveOtherLength = false;
    for (size_t place = 0; place < members.size() && place < films.size(); ++place) {
        const MovieIndex film = films[place];
        const auto before = former.find(film);
        haveOtherLength |= before != former.end() &&
                           before->second.totalFrames != playList.GetLockedEntry(film)->totalFrames;
        const bool isNamed = playList.FindEntryBySequenceCrc(present[place])->movieIndex == film;
        const std::string name = playList.GetNameInSequences(film);
        if ((!isNamed || before != former.end()) && !name.empty())
            members[place] = name;
    }
    if (members == present)
        return;
    controller.GetOperations().SetSequenceName(sequence, WithSequenceMembers(item.fileName, members));
    // The play range goes with the name, since it counts the frames of the films.
    if (haveOtherLength || item.inFrame == -1 || item.outFrame == -1)
        return;
    ChangePlayRange(controller, sequence, item.inFrame, item.outFrame, item.playOnlyRange);
    controller.GetSender().SendSetMoviePlayRange(controller.GetSessionAddress(), sequence, item.inFrame,
                                                 item.outFrame, item.playOnlyRange);
}

void KeepSequenceMembers(SessionController& controller, const std::vector<MovieListEntry>& former)
{
    const OrderedMovieList& playList = controller.GetState()->playList;
    std::map<MovieIndex, MovieListEntry> before;
    for (const MovieListEntry& film : former)
        before.emplace(film.movieIndex, film);
    for (const MovieIndex sequence : playList.GetPlayList()) {
        std::vector<MovieIndex> films;
        for (const std::string& crc : GetSequenceMembers(playList.GetLockedEntry(sequence)->fileName))
            films.push_back(playList.FindEntryBySequenceCrc(crc, before)->movieIndex);
        if (!films.empty())
            NameSequenceMembers(controller, sequence, films, before);
    }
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
