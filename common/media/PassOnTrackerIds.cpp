#include "common/media/PassOnTrackerIds.h"

#include "common/media/SameMedia.h"
#include "common/session/OrderedMovieList.h"

#include <map>
#include <set>
#include <string>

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
            item && !item->hash.empty() && item->trackerIds.HasVersion())
            named.emplace(item->hash, *item);
    if (named.empty())
        return;
    const auto takeOver = [&](MovieListEntry& item) {
        if (const auto same = named.find(item.hash);
            same != named.end() && HaveSamePictures(same->second, item))
            item.trackerIds.Adopt(same->second.trackerIds);
    };
    for (const MovieIndex movie : playList.GetPlayList())
        if (!gone.contains(movie))
            playList.ChangeEntry(movie, takeOver, EntryChange::Incidental);
}
