#include "common/operations/SequenceMembers.h"

#include "common/media/MediaFiles.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/protocol/SessionSender.h"
#include "common/session/SessionState.h"

std::vector<MovieIndex> GetSequenceFilms(const OrderedMovieList& playList, const std::string& fileName,
                                         const std::map<MovieIndex, MovieListEntry>& former)
{
    std::vector<MovieIndex> films;
    for (const std::string& crc : GetSequenceMembers(fileName))
        films.push_back(playList.FindEntryBySequenceCrc(crc, former)->movieIndex);
    return films;
}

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
    if (!controller.GetLocator().GetSearches().LocateTogether(films))
        return {};
    std::vector<SequenceMember> members;
    for (const MovieIndex movie : films) {
        const LockedEntry film = playList.GetLockedEntry(movie);
        members.push_back({film->fullPathFileName, movie, film->copy.age});
    }
    return members;
}

void NameSequenceMembers(SessionController& controller, MovieIndex sequence,
                         const std::vector<MovieIndex>& films,
                         const std::map<MovieIndex, MovieListEntry>& former)
{
    const OrderedMovieList& playList = controller.GetState()->playList;
    const MovieListEntry item = playList.GetEntry(sequence);
    std::vector<std::string> members = GetSequenceMembers(item.fileName);
    bool areNamed = true, haveOtherLength = false;
    for (size_t place = 0; place < members.size() && place < films.size(); ++place) {
        const MovieIndex film = films[place];
        const std::string name = playList.GetNameInSequences(film);
        if (name.empty())
            continue;
        areNamed = areNamed && (members[place] == name ||
                                (members[place].starts_with(playList.GetLockedEntry(film)->sequenceCrc) &&
                                 playList.FindEntryBySequenceCrc(members[place])->movieIndex == film));
        members[place] = name;
        const auto before = former.find(film);
        haveOtherLength |= before != former.end() &&
                           before->second.totalFrames != playList.GetLockedEntry(film)->totalFrames;
    }
    if (areNamed)
        return;
    controller.GetOperations().SetSequenceName(sequence, WithSequenceMembers(item.fileName, members));
    // The play range goes with the name, since it counts the frames of the films.
    if (haveOtherLength || item.inFrame == -1 || item.outFrame == -1)
        return;
    controller.GetState()->formerSequenceNames.erase(sequence);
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
        const std::string fileName = playList.GetLockedEntry(sequence)->fileName;
        const std::vector<MovieIndex> films = GetSequenceFilms(playList, fileName, before);
        if (!films.empty())
            NameSequenceMembers(controller, sequence, films, before);
    }
}

std::string GetThumbnailPath(const OrderedMovieList& playList, const MovieListEntry& item)
{
    const std::vector<std::string> members = GetSequenceMembers(item.fileName);
    return item.thumbnailPath.empty() && !members.empty()
               ? playList.FindEntryBySequenceCrc(members.front())->thumbnailPath
               : item.thumbnailPath;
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
