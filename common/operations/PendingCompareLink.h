#pragma once

#include "common/annotations/MovieIndex.h"

#include <string>

/// An item that shall be compared with another one as soon as both are in the session. The other one is named
/// by the first of these that is given.
struct PendingCompareLink {
    MovieIndex movie = MovieIndex_Invalid;
    std::string partnerHash;
    int partnerShotgunVersionId = -1;
    std::string partnerName; ///< an ftrack version id, or a file name
};
