#include "widgets/playlist/PlaylistRows.h"

#include "common/foundations/AppPaths.h"
#include "common/foundations/Text.h"
#include "common/operations/Rights.h"
#include "common/session/Reorder.h"
#include "common/session/SessionState.h"

#include <algorithm>

std::vector<MovieIndex> GetFilteredMovieIndexes(const OrderedMovieList& playList,
                                                const std::string& searchText)
{
    return playList.FilterMovieIndexes(searchText, playList.GetCurrentGroupName());
}

std::vector<MovieIndex> BuildReorderedList(const std::vector<MovieIndex>& whole,
                                           const std::vector<MovieIndex>& shown,
                                           const std::vector<MovieIndex>& moved)
{
    const auto getPosition = [&](MovieIndex movie) {
        return static_cast<int>(std::ranges::find(whole, movie) - whole.begin());
    };
    const auto keepsPlace = [&](MovieIndex movie) { // unlike one that has left the session meanwhile
        return getPosition(movie) < std::ssize(whole) && std::ranges::find(moved, movie) == moved.end();
    };
    const auto behind = std::find_first_of(shown.rbegin(), shown.rend(), moved.begin(), moved.end()).base();
    const auto next = std::find_if(behind, shown.end(), keepsPlace);
    if (next != shown.end())
        return MoveTogether(whole, moved, getPosition(*next));
    const auto previous = std::find_if(shown.rbegin(), shown.rend(), keepsPlace);
    return previous == shown.rend() ? whole : MoveTogether(whole, moved, getPosition(*previous) + 1);
}

bool MayReorder(const SessionState& state)
{
    return MayChangePlaylist(state) && !state.playList.HasPendingEntries();
}

bool IsSingleSequenceSelected(const OrderedMovieList& playList, const PlaylistRows& rows)
{
    return rows.selected.size() == 1 && playList.GetLockedEntry(rows.selected.front())->IsRefFile();
}

bool CanDeleteSelection(const SessionState& state, const PlaylistRows& rows)
{
    return !state.playList.GetLockedEntry(state.currentMovieIndex)->IsRefFile() ||
           IsSingleSequenceSelected(state.playList, rows);
}

bool IsProtected(const MovieListEntry& item)
{
    return item.fileName == "Blackboard.png" || item.fileName == "Whiteboard.png" ||
           (item.IsDemoMedia() && item.fullPathFileName == GetResourceFolder() + item.fileName);
}

bool IsUsableGroupName(const std::string& name)
{
    return HasVisibleText(name) && !name.starts_with(' ') && name != "All Files";
}

std::vector<MovieIndex> GetCompareCandidates(const OrderedMovieList& playList, MovieIndex left,
                                             const std::string& searchText)
{
    std::vector<MovieIndex> movies = GetFilteredMovieIndexes(playList, searchText);
    std::erase_if(movies, [&](MovieIndex movie) {
        const LockedEntry item = playList.GetLockedEntry(movie);
        return movie == left || item->IsRefFile() || item->hash.empty();
    });
    return movies;
}
