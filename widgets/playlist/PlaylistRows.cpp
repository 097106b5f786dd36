#include "widgets/playlist/PlaylistRows.h"

#include "common/foundations/AppPaths.h"
#include "common/foundations/Text.h"
#include "common/operations/Rights.h"
#include "common/session/SessionState.h"

#include <unordered_set>

std::vector<MovieIndex> GetFilteredMovieIndexes(const OrderedMovieList& playList,
                                                const std::string& searchText)
{
    return playList.FilterMovieIndexes(searchText, playList.GetCurrentGroupName());
}

std::vector<MovieIndex> BuildReorderedList(const std::vector<MovieIndex>& whole,
                                           const std::vector<MovieIndex>& shown)
{
    const std::unordered_set<MovieIndex> present(whole.begin(), whole.end());
    std::vector<MovieIndex> block = shown;
    std::erase_if(block, [&](MovieIndex movie) { return !present.contains(movie); });
    const std::unordered_set<MovieIndex> inBlock(block.begin(), block.end());

    std::vector<MovieIndex> order;
    for (const MovieIndex movie : whole) {
        if (!inBlock.contains(movie))
            order.push_back(movie);
        else if (movie == block.front())
            order.insert(order.end(), block.begin(), block.end());
    }
    return order;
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
