#pragma once

#include <string>

/// An item that shall be compared with another one as soon as both are in the session. The other one is named
/// by the first of these that is given.
struct PendingCompareLink {
    std::string hash; ///< of the item
    std::string partnerHash;
    int partnerShotgunVersionId = -1;
    std::string partnerName; ///< an ftrack version id, or a file name
};
