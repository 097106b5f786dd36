#include "common/operations/OwnItems.h"

#include "common/foundations/Text.h"
#include "common/protocol/OfflineRoom.h"
#include "common/session/OrderedMovieList.h"
#include "common/transfer/FileTransferAccount.h"

#include <vector>

namespace
{

/// Each link to a file is signed anew, and a file that nobody has fetched yet has no fingerprint.
/// Uncompressed boards share theirs. Media may be rendered again while the user is away.
std::vector<std::pair<std::string, std::string>> GetMarks(const MovieListEntry& item)
{
    std::vector<std::pair<std::string, std::string>> marks;
    std::set<std::string> hashes = {item.hash};
    for (const MediaContent& former : item.formerContents)
        hashes.insert(former.hash);
    hashes.erase("");
    for (const std::string& hash : hashes)
        marks.emplace_back(item.fileName, hash + FormatText(" %d", item.movieIndex.ToNumber()));
    if (const URL& address = item.transferAccount->url; !address.IsEmpty())
        marks.emplace_back(item.fileName, address.GetHostAndPath());
    return marks;
}

} // namespace

void OwnItems::Remember(const std::string& room, const OrderedMovieList& playList)
{
    if (IsOfflineRoom(room)) // nobody enters that again
        return;
    Room& left = rooms[room];
    left.removedShotgunVersions.merge(playList.GetRemovedShotgunVersions());
    for (MovieListEntry& item : playList.CopyMovies()) {
        Complete(item, left.items); // the room's history may have broken off before anything was recognised
        if (const Knowledge known{item.addedLocally, item.trackerIds}; known != Knowledge())
            for (const auto& mark : GetMarks(item))
                left.items.insert_or_assign(mark, known);
    }
}

void OwnItems::Complete(MovieListEntry& item, const Items& items)
{
    for (const auto& mark : GetMarks(item))
        if (const auto known = items.find(mark); known != items.end()) {
            const TrackerIds& ids = known->second.trackerIds;
            item.addedLocally = item.addedLocally || known->second.addedLocally;
            item.trackerIds.Adopt(ids);
            // Everybody is told the version, but not its playlist.
            if (item.trackerIds.shotgunVersionId == ids.shotgunVersionId &&
                item.trackerIds.shotgunPlayListId == -1)
                item.trackerIds.shotgunPlayListId = ids.shotgunPlayListId;
            return;
        }
}

void OwnItems::Recognise(const std::string& room, OrderedMovieList& playList) const
{
    const auto own = rooms.find(room);
    if (own == rooms.end())
        return;
    playList.RememberRemovedShotgunVersions(own->second.removedShotgunVersions);
    const auto complete = [&](MovieListEntry& item) { Complete(item, own->second.items); };
    for (const MovieIndex movie : playList.GetPlayList())
        playList.ChangeEntry(movie, complete, EntryChange::Incidental);
}
