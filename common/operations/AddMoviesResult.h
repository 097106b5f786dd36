#pragma once

#include "common/session/MovieListEntry.h"

#include <string>
#include <vector>

/// What became of the files that were to be added to the session.
struct AddMoviesResult {
    std::vector<MovieListEntry> addedEntries; ///< new items
    std::vector<std::string> notAddedFiles;
    std::vector<std::string> alreadyPresentFiles;
    std::vector<std::string> locatedFiles; ///< of items that had no file yet
    std::vector<MovieIndex> knownMovies;   ///< the items that files or descriptions belong to already
};
