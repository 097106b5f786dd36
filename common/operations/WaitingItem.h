#pragma once

#include "common/operations/SessionOperations.h"
#include "common/session/MovieListEntry.h"

#include <memory>

struct MovieAnnotations;

/// An item on its way to the server, which numbers it.
struct SessionOperations::WaitingItem {
    MovieListEntry entry;
    std::shared_ptr<MovieAnnotations> annotations; ///< they are applied when it has its number
    MovieIndex movieIndex = MovieIndex_Invalid;    ///< once it has a number
};
