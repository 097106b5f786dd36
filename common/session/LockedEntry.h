#pragma once

#include "common/session/MovieListEntry.h"

#include <mutex>

/// Holds the playlist's lock. The thread that has it may lock again.
using PlaylistLockHandle = std::unique_lock<std::recursive_mutex>;

/// An item to read. The playlist is locked as long as this lives, so ask nobody and call no window meanwhile.
///
///     const int frame = playList.GetLockedEntry(movie)->lastDisplayedFrame; // copy texts out, too
///     if (const LockedEntry item = playList.GetLockedEntry(movie))
///         size = {item->width, item->height};
///
/// For an item that is not there it is false, and reads as an empty entry with MovieIndex_Invalid.
class LockedEntry
{
public:
    LockedEntry(PlaylistLockHandle lock, const MovieListEntry* entry) : lock(std::move(lock)), entry(entry) {}

    explicit operator bool() const { return entry; }
    const MovieListEntry* operator->() const { return &**this; }
    const MovieListEntry& operator*() const&
    {
        static const MovieListEntry empty;
        return entry ? *entry : empty;
    }
    void operator*() const&& = delete; ///< the reference would outlive the lock

private:
    PlaylistLockHandle lock;
    const MovieListEntry* entry;
};
