// What trackers call the items of a session. The session's lines do not tell all of it, so each user knows it
// of the versions that they have added themselves, and can only send notes back to those.
#pragma once

#include "common/annotations/MovieIndex.h"

#include <vector>

class OrderedMovieList;
struct AddMovieOptions;
struct MovieListEntry;

AddMovieOptions GetTrackerIds(const MovieListEntry& item); ///< nothing else is set

/// Makes it the item of the trackers that the options name. Where it is a tracker's already, it stays that.
/// It learns which of its notes were sent.
void AdoptTrackerIds(MovieListEntry& item, const AddMovieOptions& options);

/// Call it before items leave the session: those that stay take over the names of the same media. A version
/// that the session has from elsewhere is only known as such when it has been fetched, and then the second
/// item goes.
void PassOnTrackerIds(OrderedMovieList& playList, const std::vector<MovieIndex>& leaving);
