#pragma once

#include <set>
#include <string>

/// What trackers call an item: -1 or empty where it is none of theirs. The session's lines do not tell all of
/// it, so each user knows it of the versions that they have added themselves, and can only send notes back to
/// those.
struct TrackerIds {
    int shotgunProjectId = -1, shotgunVersionId = -1, shotgunPlayListId = -1;
    std::string shotgunSource; ///< the address of the site
    std::string ftrackAssetVersionId, ftrackResourceId;
    int nimDailiesId = -1, nimTaskId = -1;
    std::set<std::string> sentNotes; ///< hashes of what trackers have: they would take it twice

    bool operator==(const TrackerIds&) const = default;
    bool HasVersion() const; ///< some tracker has the item
    bool IsSameVersion(const TrackerIds& other) const;
    /// ftrack and ShotGrid sign each link to a film anew, and it runs out. NIM does not.
    bool HasSignedLinks() const;
    /// Makes it the item of the trackers that the others name. Where it is a tracker's already, it stays
    /// that. It learns which of its notes were sent.
    void Adopt(const TrackerIds& others);
};
