#include "common/session/TrackerIds.h"

#include "common/foundations/URL.h"

bool TrackerIds::HasVersion() const
{
    return shotgunVersionId != -1 || nimDailiesId != -1 || !ftrackAssetVersionId.empty();
}

bool TrackerIds::IsSameVersion(const TrackerIds& other) const
{
    return (!ftrackAssetVersionId.empty() && ftrackAssetVersionId == other.ftrackAssetVersionId) ||
           (nimDailiesId > 0 && nimDailiesId == other.nimDailiesId) ||
           (shotgunVersionId > 0 && shotgunVersionId == other.shotgunVersionId &&
            URL(shotgunSource).GetHostAndPath() == URL(other.shotgunSource).GetHostAndPath());
}

bool TrackerIds::HasSignedLinks() const
{
    return !ftrackAssetVersionId.empty() || !ftrackResourceId.empty() || shotgunProjectId != -1 ||
           shotgunVersionId != -1;
}

void TrackerIds::Adopt(const TrackerIds& others)
{
    if (shotgunVersionId == -1) {
        shotgunProjectId = others.shotgunProjectId;
        shotgunVersionId = others.shotgunVersionId;
        shotgunPlayListId = others.shotgunPlayListId;
        shotgunSource = others.shotgunSource;
    }
    if (nimDailiesId == -1) {
        nimDailiesId = others.nimDailiesId;
        nimTaskId = others.nimTaskId;
    }
    if (ftrackAssetVersionId.empty()) {
        ftrackAssetVersionId = others.ftrackAssetVersionId;
        ftrackResourceId = others.ftrackResourceId;
    }
    sentNotes.insert(others.sentNotes.begin(), others.sentNotes.end());
}
