#pragma once

#include "common/session/TrackerIds.h"

#include <map>
#include <set>
#include <string>
#include <utility>

class OrderedMovieList;
struct MovieListEntry;

/// What only this user knows of a session's items: which they have brought in, so that they renew the links
/// to them, to what each belongs at a tracker, and which of ShotGrid's Versions were taken out. A room's
/// history does not tell that, and whoever enters the room again, after a lost connection, goes on as before.
/// GUI thread.
class OwnItems
{
public:
    void Remember(const std::string& room, const OrderedMovieList& playList); ///< when it is left
    /// Once the room's history is known. The same film in another session is somebody else's.
    void Recognise(const std::string& room, OrderedMovieList& playList) const;

private:
    struct Knowledge {
        bool addedLocally = false;
        TrackerIds trackerIds;
        bool operator==(const Knowledge&) const = default;
    };
    /// By the item's name, and its place on the internet or its number with its fingerprint.
    using Items = std::map<std::pair<std::string, std::string>, Knowledge>;
    struct Room {
        Items items;
        std::set<int> removedShotgunVersions;
    };
    static void Complete(MovieListEntry& item, const Items& items);

    std::map<std::string, Room> rooms;
};
