#pragma once

#include "common/annotations/MovieIndex.h"

#include <cstdint>
#include <string>
#include <vector>

/// A named part of the playlist with an order of its own.
struct PlaylistGroup {
    std::string name;
    std::vector<MovieIndex> movieIndexes;
    std::vector<int> fileMovieIndexes; ///< the order in a session file, until all its items are numbered

    bool operator==(const PlaylistGroup&) const = default;
};
