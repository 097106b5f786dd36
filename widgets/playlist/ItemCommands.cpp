#include "common/foundations/Text.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/Rights.h"
#include "common/operations/SessionMedia.h"
#include "common/operations/SessionOperations.h"
#include "common/session/SessionState.h"
#include "widgets/boxes/QuorvaneMessageBox.h"
#include "widgets/controls/Texts.h"
#include "widgets/playlist/PlaylistCommands.h"
#include "widgets/playlist/ShowInFolder.h"
#include "widgets/playlist/TransferPlans.h"
#include "widgets/session/MediaWork.h"
#include "widgets/session/SessionFrame.h"

#include <wx/textdlg.h>

SessionController& CommandTarget::Controller() const
{
    return *frame.GetSessionController();
}

SessionOperations& CommandTarget::Operations() const
{
    return Controller().GetOperations();
}

SessionState& CommandTarget::State() const
{
    return *Controller().GetState();
}

void GoToMovie(const CommandTarget& target, MovieIndex movie)
{
    const SessionState& state = target.State();
    if (movie == state.currentMovieIndex)
        return target.Controller().GetLocator().GetRenderings().TakeShown();
    if (!MayControl(state) || !state.playList.IsMovieIndexValid(movie))
        return;
    target.Operations().Play(0);
    target.Operations().SelectMovie(movie);
}

// -- Order --------------------------------------------------------------------------------------------------

void ApplyPlaylistOrder(const CommandTarget& target, const std::vector<MovieIndex>& shown)
{
    const SessionState& state = target.State();
    if (!MayReorder(state))
        return;
    target.Operations().RequestOrder(
        BuildReorderedList(GetFilteredMovieIndexes(state.playList), shown, target.rows.selected));
}

void SortPlaylist(const CommandTarget& target, SortKey key, bool ascending)
{
    if (!MayReorder(target.State()))
        return;
    if (key == SortKey::Name)
        target.Operations().SortByName(ascending);
    else
        target.Operations().SortByStatus(!ascending);
    target.frame.OnSessionChange(SessionChange::Playlist);
}

// -- Removing -----------------------------------------------------------------------------------------------

static void TellThatASequenceIsActive(wxWindow* parent)
{
    QuorvaneMessageBox("It is not possible to delete media from the playlist whilst a sequence is active.",
                       "Cannot delete media", parent);
}

static bool CheckRemoval(const CommandTarget& target)
{
    if (!MayChangePlaylist(target.State()) || target.rows.selected.empty())
        return false;
    if (CanDeleteSelection(target.State(), target.rows))
        return true;
    TellThatASequenceIsActive(target.window);
    return false;
}

void RemoveSelectedFromPlaylist(const CommandTarget& target)
{
    if (!CheckRemoval(target))
        return;
    const OrderedMovieList& playList = target.State().playList;
    std::vector<MovieIndex> movies = target.rows.selected;
    const auto isBusy = [&](MovieIndex movie) {
        const LockedEntry item = playList.GetLockedEntry(movie);
        return !IsTransferIdle(*item);
    };
    if (std::erase_if(movies, isBusy) > 0)
        QuorvaneMessageBox("It is not possible to delete some of the media from the playlist as they are "
                           "either being uploaded or downloaded.",
                           "Cannot delete media", target.window);
    std::erase_if(movies, [&](MovieIndex movie) { return !playList.IsMovieIndexValid(movie); });
    if (movies.empty() || !MayChangePlaylist(target.State()))
        return;
    target.frame.GetMediaWork().RemoveMovies(movies);
    target.frame.UpdateUserInterface();
}

void RemoveSelectedFromGroup(const CommandTarget& target)
{
    const std::string group = target.State().playList.GetCurrentGroupName();
    if (group.empty() || !CheckRemoval(target))
        return;
    target.Operations().SetPlaylistGroup(group, target.rows.selected);
    target.frame.UpdateUserInterface();
}

void RemoveSelected(const CommandTarget& target)
{
    if (target.State().playList.GetCurrentGroupName().empty())
        RemoveSelectedFromPlaylist(target);
    else
        RemoveSelectedFromGroup(target);
}

// -- Files --------------------------------------------------------------------------------------------------

void UnlocateSelected(const CommandTarget& target)
{
    const OrderedMovieList& playList = target.State().playList;
    bool hasFailed = false;
    for (const MovieIndex movie : target.rows.selected) {
        if (!playList.IsMovieIndexValid(movie))
            continue;
        const MovieListEntry item = playList.GetEntry(movie);
        if (item.IsRefFile())
            QuorvaneMessageBox("It is not possible to unlocate a sequence.", "Unable to unlocate sequence.",
                               target.window);
        else if (IsTransferIdle(item) && !IsProtected(item))
            target.Operations().UnlocateMovie(movie);
        else
            hasFailed = true;
    }
    if (hasFailed)
        QuorvaneMessageBox("It is not possible to unlocate some of the media as they are either being "
                           "uploaded, downloaded or are part of the Quorvane application.",
                           "Cannot unlocate all media", target.window);
}

void ShowSelectedInFolder(const CommandTarget& target)
{
    std::vector<std::string> paths;
    for (const MovieIndex movie : target.rows.selected) {
        const LockedEntry item = target.State().playList.GetLockedEntry(movie);
        if (!item->fullPathFileName.empty() && !item->IsRefFile() && !IsProtected(*item))
            paths.push_back(item->fullPathFileName);
    }
    ShowInFolder(paths);
}

void MarkSelectedAsUnviewed(const CommandTarget& target)
{
    for (const MovieIndex movie : target.rows.selected)
        target.State().playList.ChangeEntry(
            movie, [](MovieListEntry& item) { item.located = false; }, EntryChange::Incidental);
}

// -- Groups -------------------------------------------------------------------------------------------------

std::optional<std::string> AskForName(const CommandTarget& target, const char* message)
{
    wxTextEntryDialog dialog(target.window, Translated(message), Translated("Input Text"));
    if (dialog.ShowModal() != wxID_OK || !MayChangePlaylist(target.State()))
        return std::nullopt;
    return TrimWhiteSpace(FromWx(dialog.GetValue()));
}

void AskAndAddGroup(const CommandTarget& target)
{
    const std::optional<std::string> name = AskForName(target, "Enter Group Name");
    if (name && IsUsableGroupName(*name))
        target.Operations().AddPlaylistGroup(*name);
}

void RemovePlaylistGroup(const CommandTarget& target, const std::string& group)
{
    if (target.Controller().GetMedia().IsCurrentMovieRefFile())
        TellThatASequenceIsActive(target.window);
    else if (!group.empty() && MayChangePlaylist(target.State()))
        target.Operations().RemovePlaylistGroup(group);
}
