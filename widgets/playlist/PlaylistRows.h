// The items that a list of the playlist shows, and what follows from them. No windows; GUI thread.
#pragma once

#include "common/annotations/MovieIndex.h"

#include <string>
#include <vector>

class OrderedMovieList;
class SessionState;
struct MovieListEntry;

/// What a list shows at one moment. Items may have left the session since.
struct PlaylistRows {
    std::vector<MovieIndex> shown;
    std::vector<MovieIndex> selected; ///< in the order of their rows

    /// What a transfer is about: the selected items, or all that are shown when none is selected.
    const std::vector<MovieIndex>& GetChosen() const { return selected.empty() ? shown : selected; }
};

/// The items of the current group, or of the whole play order, whose file name holds the text.
std::vector<MovieIndex> GetFilteredMovieIndexes(const OrderedMovieList& playList,
                                                const std::string& searchText = "");

/// The whole order after some items were moved among those that are shown: they stand beside the same item as
/// there. All others keep their places, also those that a search hides.
std::vector<MovieIndex> BuildReorderedList(const std::vector<MovieIndex>& whole,
                                           const std::vector<MovieIndex>& shown,
                                           const std::vector<MovieIndex>& moved);

/// An order that lacks an item which the server is about to number would remove that item for everybody.
bool MayReorder(const SessionState& state);
bool IsSingleSequenceSelected(const OrderedMovieList& playList, const PlaylistRows& rows);
/// While a sequence is shown, nothing may go but one sequence.
bool CanDeleteSelection(const SessionState& state, const PlaylistRows& rows);
/// The boards and the demo media of the program itself. They never lose their files.
bool IsProtected(const MovieListEntry& item);
bool IsUsableGroupName(const std::string& name);

/// The items that can be shown beside `left`.
std::vector<MovieIndex> GetCompareCandidates(const OrderedMovieList& playList, MovieIndex left,
                                             const std::string& searchText);
