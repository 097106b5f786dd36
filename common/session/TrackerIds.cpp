#include "common/session/TrackerIds.h"

bool TrackerIds::HasVersion() const
{
    return shotgunVersionId != -1 || nimDailiesId != -1 || !ftrackAssetVersionId.empty();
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
