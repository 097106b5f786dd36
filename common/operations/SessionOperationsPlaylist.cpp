// Groups, links and the order of the playlist.
#include "common/foundations/AppPaths.h"
#include "common/foundations/Files.h"
#include "common/operations/ISessionView.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionMedia.h"
#include "common/operations/SessionOperations.h"
#include "common/protocol/SessionSender.h"
#include "common/protocol/SignalCentre.h"

// -- Groups -------------------------------------------------------------------------------------------------

bool SessionOperations::AddPlaylistGroup(Text name)
{
    const bool isNew = State().playList.AddGroup(name);
    if (isNew)
        Sender().SendAddPlaylistGroup(Room(), name);
    return isNew;
}

void SessionOperations::RemovePlaylistGroup(Text name)
{
    Sender().SendRemovePlaylistGroup(Room(), name);
    State().playList.RemoveGroup(name);
}

void SessionOperations::SetOrderedGroup(Text name, Movies fileMovieIndexes)
{
    AddPlaylistGroup(name);
    if (!fileMovieIndexes.empty())
        State().playList.SetGroupFileIndexes(name, fileMovieIndexes);
}

void SessionOperations::AddMovieToGroup(Text name, int movie)
{
    OrderedMovieList& playList = State().playList;
    if (!playList.IsMovieInGroup(name, movie) && playList.AddMovieToGroup(name, movie))
        Sender().SendSetPlaylistGroup(Room(), name, playList.GetGroupMovieIndexes(name, false));
}

void SessionOperations::AddMoviesToGroup(Text name, Movies movies)
{
    OrderedMovieList& playList = State().playList;
    for (const int movie : movies)
        if (!playList.IsMovieInGroup(name, movie))
            playList.AddMovieToGroup(name, movie);
    Sender().SendSetPlaylistGroup(Room(), name, playList.GetGroupMovieIndexes(name, false));
}

void SessionOperations::RemoveMovieFromGroup(Text name, int movie)
{
    if (State().playList.IsMovieInGroup(name, movie))
        SetPlaylistGroup(name, {movie});
}

void SessionOperations::SetPlaylistGroup(Text name, Movies movies)
{
    OrderedMovieList& playList = State().playList;
    for (const int movie : movies)
        playList.RemoveMovieFromGroup(name, movie);
    Sender().SendSetPlaylistGroup(Room(), name, playList.GetGroupMovieIndexes(name, true));
}

// -- Order --------------------------------------------------------------------------------------------------

/// On line the server has the last word: its order comes back to everybody, this client too.
void SessionOperations::SetOrder(const std::vector<uint32_t>& movies)
{
    OrderedMovieList& playList = State().playList;
    const std::string group = playList.GetCurrentGroupName();
    if (!group.empty()) {
        playList.SetGroupMovies(group, movies);
    } else {
        const std::vector<uint32_t> previous = playList.GetPlayList();
        playList.SetPlayListOrder(movies);
        SignalCentre::GetInstance().Playlist(Room(), previous, playList.GetPlayList(), true);
    }
    SendOrder();
}

void SessionOperations::SortByName(bool ascending)
{
    State().playList.SortByName(ascending);
    SendOrder();
}

void SessionOperations::SortByStatus(bool descending)
{
    State().playList.SortByStatus(descending, State().currentMovieIndex);
    SendOrder();
}

void SessionOperations::SendOrder()
{
    OrderedMovieList& playList = State().playList;
    const std::string group = playList.GetCurrentGroupName();
    playList.SetChanged();
    if (group.empty())
        Sender().SendSetPlaylist(Room(), playList.GetPlayList());
    else
        Sender().SendSetPlaylistGroup(Room(), group, playList.GetGroupMovieIndexes(group, true));
}

void SessionOperations::ResetAllFramePositions()
{
    ApplyPlayState(0, 0);
    State().playList.ResetAllFramePositions();
    Sender().SendResetPlaylist(Room());
}

// -- Links --------------------------------------------------------------------------------------------------

namespace
{

/// The item that the link waits for; -1 while it is not there.
int FindPartner(OrderedMovieList& playList, const PendingCompareLink& link)
{
    if (!link.partnerHash.empty())
        return playList.FindMovieIndexByHash(link.partnerHash);
    if (link.partnerShotgunVersionId != -1)
        return playList.FindEntryByShotgunVersionId(link.partnerShotgunVersionId).movieIndex;
    if (link.partnerName.empty())
        return -1;
    const int version = playList.FindEntryByFtrackAssetVersionId(link.partnerName).movieIndex;
    const std::vector<uint32_t> named = playList.FindMovieIndexesByName(link.partnerName);
    return version != -1 || named.empty() ? version : named.front();
}

} // namespace

void SessionOperations::LinkMovie()
{
    OrderedMovieList& playList = State().playList;
    std::erase_if(trackerRecords, [&](const PendingCompareLink& link) {
        const int movie = link.hash.empty() ? -1 : playList.FindMovieIndexByHash(link.hash);
        const int partner = FindPartner(playList, link);
        const bool isReady =
            movie != -1 && partner != -1 && !playList.GetLockedEntry(partner).entry.hash.empty();
        if (isReady)
            LinkMovies(movie, partner);
        return isReady;
    });

    // The linked item has come, or has found its file: it is shown from now on.
    if (controller.GetMedia().HasSecondaryMedia() || !playList.HasLinkedMovie(State().currentMovieIndex))
        return;
    bool isLocated;
    {
        const PlaylistLockHandle lock = playList.GetLock();
        isLocated = !playList.GetLinkedEntry(State().currentMovieIndex).fullPathFileName.empty();
    }
    if (isLocated)
        ReloadCurrentMovie();
}

void SessionOperations::LinkMovies(int movie, int otherMovie)
{
    OrderedMovieList& playList = State().playList;
    if (!playList.IsMovieIndexValid(movie) || !playList.IsMovieIndexValid(otherMovie))
        return;
    playList.LinkMovie(movie, otherMovie);
    playList.SetChanged();
    if (movie == State().currentMovieIndex)
        ReloadCurrentMovie();
    const std::string linkedHash = playList.GetLockedEntry(movie).entry.linkedHash;
    Sender().SendLinkMovie(Room(), movie, linkedHash);
}

void SessionOperations::UnlinkMovie(int movie)
{
    if (!ChangeItem(State(), movie, [](MovieListEntry& item) { item.linkedHash.clear(); }))
        return;
    if (movie == State().currentMovieIndex)
        ReloadCurrentMovie();
    Sender().SendUnlinkMovie(Room(), movie);
}

// -- Sequences ----------------------------------------------------------------------------------------------

void SessionOperations::SetSequenceName(int movie, Text name)
{
    const auto change = [&](MovieListEntry& item) {
        item.fileName = name;
        item.fullPathFileName = JoinPath(GetTempDirectory(), name);
    };
    if (!ChangeItem(State(), movie, change))
        return;
    Sender().SendMovieRelocate(Room(), movie, name);
    if (movie == State().currentMovieIndex)
        ReloadCurrentMovie();
    View().UpdateUserInterface();
}
