#pragma once

#include "common/annotations/MovieIndex.h"

#include <vector>

class OrderedMovieList;

/// Call it before items leave the session: those that stay take over what trackers call the same media. A
/// version that the session has from elsewhere is only known as such when it has been fetched, and then the
/// second item goes.
void PassOnTrackerIds(OrderedMovieList& playList, const std::vector<MovieIndex>& leaving);
