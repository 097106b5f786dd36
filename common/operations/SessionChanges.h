// Changes that the others and this user make in the same way.
#pragma once

#include "common/session/SessionState.h"

/// Changes an item under the playlist's lock. False, and nothing changed, when it is not there.
template <class Change> bool ChangeItem(SessionState& state, uint32_t movie, Change change)
{
    const PlaylistLockHandle lock = state.playList.GetLock();
    MovieListEntry* const item = state.playList.FindEntry(movie);
    if (!item)
        return false;
    change(*item);
    state.playList.SetChanged();
    return true;
}
