#pragma once

#include "common/session/MovieListEntry.h"

#include <set>
#include <string>
#include <vector>

/// What became of the files that were to be added to the session.
struct AddMoviesResult {
    std::vector<MovieListEntry> addedEntries; ///< new items
    std::set<std::string> fingerprints;       ///< of these
    std::vector<std::string> notAddedFiles;
    std::vector<std::string> alreadyPresentFiles;
    std::vector<std::string> locatedFiles; ///< which items have taken: missing ones, or new pictures
    std::vector<MovieIndex> knownMovies;   ///< the items that files or descriptions belong to already
};
