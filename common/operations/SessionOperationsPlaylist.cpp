// Groups, links and the order of the playlist.
#include "common/foundations/GuiQueue.h"
#include "common/operations/ISessionPrompts.h"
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

void SessionOperations::AddMoviesToGroup(const std::string& name, const std::vector<MovieIndex>& movies)
{
    std::vector<MovieIndex> members = State().playList.GetGroupMovieIndexes(name, false);
    const size_t before = members.size();
    for (const MovieIndex movie : movies)
        if (std::find(members.begin(), members.end(), movie) == members.end())
            members.push_back(movie);
    // The room keeps each line for those who join later, and a session file that is opened again adds
    // nothing. A panel that hears of the change may have added more.
    if (members.size() > before && ChangeGroupMembers(controller, name, members))
        Sender().SendSetPlaylistGroup(Room(), name, State().playList.GetGroupMovieIndexes(name, false));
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

/// The item that the link waits for; invalid while it is not there.
MovieIndex FindPartner(const OrderedMovieList& playList, const PendingCompareLink& link)
{
    if (!link.partnerHash.empty())
        return playList.FindNamedByLink(link.partnerHash, link.movie)->movieIndex;
    if (link.partnerShotgunVersionId != -1)
        return playList.FindEntryByShotgunVersionId(link.partnerShotgunVersionId)->movieIndex;
    if (link.partnerName.empty())
        return MovieIndex_Invalid;
    const MovieIndex version = playList.FindEntryByFtrackAssetVersionId(link.partnerName)->movieIndex;
    const std::vector<MovieIndex> named = playList.FindMovieIndexesByName(link.partnerName);
    return version != MovieIndex_Invalid || named.empty() ? version : named.front();
}

/// Later, since lines of the others may just be applied.
void TellNotComparable(SessionController& controller, const std::string& name)
{
    RunLater([session = controller.weak_from_this(), name] {
        if (const std::shared_ptr<SessionController> open = session.lock())
            open->GetView().Prompts().ShowMessage(
                "An earlier item begins with the same frame as \"" + name +
                    "\", and everybody would see that one instead. Take it out of the playlist first.",
                "Unable to compare these files.");
    });
}

} // namespace

void SessionOperations::LinkMovie()
{
    const OrderedMovieList& playList = State().playList;
    std::erase_if(trackerRecords, [&](const PendingCompareLink& link) {
        const MovieIndex partner = FindPartner(playList, link);
        if (!playList.IsMovieIndexValid(link.movie) || playList.GetLockedEntry(partner)->hash.empty())
            return false;
        if (!playList.GetLinkedHashFor(link.movie, partner).empty())
            LinkMovies(link.movie, partner);
        else if (partner != link.movie) // the media may have turned out to be the same
            TellNotComparable(controller, playList.GetEntry(partner).GetDisplayName());
        return true;
    });
}

void SessionOperations::LinkMovies(MovieIndex movie, MovieIndex otherMovie)
{
    OrderedMovieList& playList = State().playList;
    if (!playList.IsMovieIndexValid(movie) || !playList.IsMovieIndexValid(otherMovie))
        return;
    const std::string linkedHash = playList.GetLinkedHashFor(movie, otherMovie);
    if (linkedHash.empty()) // the others could not tell which item is meant
        return;
    ChangeLink(controller, movie, linkedHash);
    const MediaContent other = playList.GetLockedEntry(otherMovie)->GetContent();
    if (linkedHash != other.hash) // the others may not know that of the whole file yet
        Sender().SendMovieHash(Room(), otherMovie, other.hash, other.fullHash);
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
    const MediaContent content = playList.GetLockedEntry(movie)->GetContent();
    for (const std::string& hash : {content.hash, content.fullHash})
        for (const MovieIndex linked : playList.FindMovieIndexesLinkedTo(hash))
            if (playList.GetLinkedEntry(linked)->movieIndex == movie) // and not another one that begins alike
                UnlinkMovie(linked);
}

// -- Sequences ----------------------------------------------------------------------------------------------

void SessionOperations::SetSequenceName(MovieIndex movie, const std::string& name)
{
    State().formerSequenceNames.try_emplace(movie, State().playList.GetLockedEntry(movie)->fileName);
    const int frame = controller.GetSharedFrame();
    if (ChangeSequenceName(controller, movie, name))
        Sender().SendMovieRelocate(Room(), movie, name);
    if (controller.GetSharedFrame() != frame) // the same picture has another number now
        TellPlaying();
}
