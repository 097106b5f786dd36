// Groups, links and the order of the playlist.
#include "common/operations/ISessionView.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/protocol/SessionSender.h"
#include "common/protocol/SignalCentre.h"

#include <algorithm>

// -- Groups -------------------------------------------------------------------------------------------------

bool SessionOperations::AddPlaylistGroup(const std::string& name)
{
    const bool isNew = AddGroup(controller, name);
    if (isNew)
        Sender().SendAddPlaylistGroup(Room(), name);
    return isNew;
}

void SessionOperations::RemovePlaylistGroup(const std::string& name)
{
    Sender().SendRemovePlaylistGroup(Room(), name);
    RemoveGroup(controller, name);
}

void SessionOperations::SetOrderedGroup(const std::string& name, const std::vector<int>& fileMovieIndexes)
{
    AddPlaylistGroup(name);
    // In a group that has members these keep their order, and what is new comes behind them.
    if (!fileMovieIndexes.empty() && State().playList.GetGroupMovieIndexes(name, false).empty())
        State().playList.SetGroupFileIndexes(name, fileMovieIndexes);
}

void SessionOperations::AddMovieToGroup(const std::string& name, MovieIndex movie)
{
    if (State().playList.GroupExists(name) && !State().playList.IsMovieInGroup(name, movie))
        AddMoviesToGroup(name, {movie});
}

void SessionOperations::AddMoviesToGroup(const std::string& name, const std::vector<MovieIndex>& movies)
{
    std::vector<MovieIndex> members = State().playList.GetGroupMovieIndexes(name, false);
    for (const MovieIndex movie : movies)
        if (std::find(members.begin(), members.end(), movie) == members.end())
            members.push_back(movie);
    if (ChangeGroupMembers(controller, name, members))
        Sender().SendSetPlaylistGroup(Room(), name, members);
}

void SessionOperations::SetPlaylistGroup(const std::string& name, const std::vector<MovieIndex>& movies)
{
    std::vector<MovieIndex> members = State().playList.GetGroupMovieIndexes(name, false);
    for (const MovieIndex movie : movies)
        std::erase(members, movie);
    if (ChangeGroupMembers(controller, name, members))
        Sender().SendSetPlaylistGroup(Room(), name, State().playList.GetGroupMovieIndexes(name, true));
}

// -- Order --------------------------------------------------------------------------------------------------

/// On line the server has the last word: its order comes back to everybody, this client too.
void SessionOperations::SetOrder(const std::vector<MovieIndex>& movies)
{
    OrderedMovieList& playList = State().playList;
    const std::string group = playList.GetCurrentGroupName();
    if (!group.empty()) {
        ChangeGroupMembers(controller, group, movies);
    } else {
        const std::vector<MovieIndex> previous = playList.GetPlayList();
        playList.SetPlayListOrder(movies);
        SignalCentre::GetInstance().Playlist(Room(), previous, playList.GetPlayList(), true);
    }
    SendOrder();
}

void SessionOperations::RequestOrder(const std::vector<MovieIndex>& movies)
{
    if (State().IsOffline() || !State().playList.GetCurrentGroupName().empty())
        SetOrder(movies);
    else
        Sender().SendSetPlaylist(Room(), movies);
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
    if (group.empty())
        Sender().SendSetPlaylist(Room(), playList.GetPlayList());
    else
        Sender().SendSetPlaylistGroup(Room(), group, playList.GetGroupMovieIndexes(group, true));
}

void SessionOperations::ResetAllFramePositions()
{
    ResetFramePositions(controller);
    Sender().SendResetPlaylist(Room());
}

// -- Links --------------------------------------------------------------------------------------------------

namespace
{

/// The item that the link waits for; invalid while it is not there. The next version of an image sequence may
/// have the same first frame, and so the hash of the item that it is compared with.
MovieIndex FindPartner(OrderedMovieList& playList, const PendingCompareLink& link)
{
    if (!link.partnerHash.empty()) {
        std::vector<MovieIndex> partners = playList.FindMovieIndexesByHash(link.partnerHash);
        std::erase(partners, link.movie);
        return partners.empty() ? MovieIndex_Invalid : partners.front();
    }
    if (link.partnerShotgunVersionId != -1)
        return playList.FindEntryByShotgunVersionId(link.partnerShotgunVersionId)->movieIndex;
    if (link.partnerName.empty())
        return MovieIndex_Invalid;
    const MovieIndex version = playList.FindEntryByFtrackAssetVersionId(link.partnerName)->movieIndex;
    const std::vector<MovieIndex> named = playList.FindMovieIndexesByName(link.partnerName);
    return version != MovieIndex_Invalid || named.empty() ? version : named.front();
}

} // namespace

void SessionOperations::LinkMovie()
{
    OrderedMovieList& playList = State().playList;
    std::erase_if(trackerRecords, [&](const PendingCompareLink& link) {
        const MovieIndex partner = FindPartner(playList, link);
        const bool isReady = playList.IsMovieIndexValid(link.movie) && partner != MovieIndex_Invalid &&
                             !playList.GetLockedEntry(partner)->hash.empty();
        if (isReady)
            LinkMovies(link.movie, partner);
        return isReady;
    });
}

void SessionOperations::LinkMovies(MovieIndex movie, MovieIndex otherMovie)
{
    OrderedMovieList& playList = State().playList;
    if (!playList.IsMovieIndexValid(movie) || !playList.IsMovieIndexValid(otherMovie))
        return;
    const std::string linkedHash = playList.GetLockedEntry(otherMovie)->hash;
    ChangeLink(controller, movie, linkedHash);
    Sender().SendLinkMovie(Room(), movie, linkedHash);
}

void SessionOperations::UnlinkMovie(MovieIndex movie)
{
    if (ChangeLink(controller, movie, ""))
        Sender().SendUnlinkMovie(Room(), movie);
}

void SessionOperations::UnlinkMoviesLinkedTo(MovieIndex movie)
{
    const OrderedMovieList& playList = State().playList;
    const std::string hash = playList.GetLockedEntry(movie)->hash;
    if (hash.empty())
        return;
    for (const MovieIndex linked : playList.FindMovieIndexesLinkedTo(hash))
        if (playList.GetLinkedEntry(linked)->movieIndex == movie) // and not another version that begins alike
            UnlinkMovie(linked);
}

// -- Sequences ----------------------------------------------------------------------------------------------

void SessionOperations::SetSequenceName(MovieIndex movie, const std::string& name)
{
    if (ChangeSequenceName(controller, movie, name))
        Sender().SendMovieRelocate(Room(), movie, name);
}
