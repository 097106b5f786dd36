#pragma once

#include "common/session/OrderedMovieList.h"

#include <vector>

/// New items with the numbers that the server has given them.
struct MovieAnnouncement {
    std::vector<NewMovieRecord> records;
    bool own = false;      ///< this client has asked for the numbers
    bool replayed = false; ///< it happened before this client came, maybe on an earlier visit

    /// Puts the items into the playlist; where they stand in the play order is announced later. The result
    /// are those that this client had registered: it now tells the others all about them.
    RegistrationResult AddTo(OrderedMovieList& playList) const;
};
