#include "common/media/TrackerIds.h"

#include "common/media/SameMedia.h"
#include "common/session/AddMovieOptions.h"
#include "common/session/OrderedMovieList.h"

#include <map>
#include <set>
#include <string>

AddMovieOptions GetTrackerIds(const MovieListEntry& item)
{
    AddMovieOptions ids;
    ids.shotgunProjectId = item.shotgunProjectId;
    ids.shotgunVersionId = item.shotgunVersionId;
    ids.shotgunPlayListId = item.shotgunPlayListId;
    ids.shotgunSource = item.shotgunSource;
    ids.nimDailiesId = item.nimDailiesId;
    ids.nimTaskId = item.nimTaskId;
    ids.ftrackAssetVersionId = item.ftrackAssetVersionId;
    ids.ftrackResourceId = item.ftrackResourceId;
    ids.sentNotes = item.sentNotes;
    return ids;
}

void AdoptTrackerIds(MovieListEntry& item, const AddMovieOptions& options)
{
    if (item.shotgunVersionId == -1) {
        item.shotgunProjectId = options.shotgunProjectId;
        item.shotgunVersionId = options.shotgunVersionId;
        item.shotgunPlayListId = options.shotgunPlayListId;
        item.shotgunSource = options.shotgunSource;
    }
    if (item.nimDailiesId == -1) {
        item.nimDailiesId = options.nimDailiesId;
        item.nimTaskId = options.nimTaskId;
    }
    if (item.ftrackAssetVersionId.empty()) {
        item.ftrackAssetVersionId = options.ftrackAssetVersionId;
        item.ftrackResourceId = options.ftrackResourceId;
    }
    item.sentNotes.insert(options.sentNotes.begin(), options.sentNotes.end());
}

/// The next version of a shot may have the same fingerprint, and its notes are not for the former one.
static bool HaveSamePictures(const MovieListEntry& one, const MovieListEntry& other)
{
    const bool areKnownWhole = !one.fullHash.empty() && !other.fullHash.empty();
    return one.GetContent().IsSameAs(other.GetContent()) &&
           (areKnownWhole || !(MayHideOtherPictures(one) || MayHideOtherPictures(other)));
}

void PassOnTrackerIds(OrderedMovieList& playList, const std::vector<MovieIndex>& leaving)
{
    const std::set<MovieIndex> gone(leaving.begin(), leaving.end());
    std::map<std::string, MovieListEntry> named; // by their fingerprints
    for (const MovieIndex movie : gone)
        if (const LockedEntry item = playList.GetLockedEntry(movie);
            item && !item->hash.empty() &&
            (item->nimDailiesId != -1 || item->shotgunVersionId != -1 || !item->ftrackAssetVersionId.empty()))
            named.emplace(item->hash, *item);
    if (named.empty())
        return;
    const auto takeOver = [&](MovieListEntry& item) {
        if (const auto same = named.find(item.hash);
            same != named.end() && HaveSamePictures(same->second, item))
            AdoptTrackerIds(item, GetTrackerIds(same->second));
    };
    for (const MovieIndex movie : playList.GetPlayList())
        if (!gone.contains(movie))
            playList.ChangeEntry(movie, takeOver, EntryChange::Incidental);
}
