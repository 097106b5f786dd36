#pragma once

#include "common/session/AddMovieOptions.h"

#include <map>
#include <string>
#include <utility>

class OrderedMovieList;

/// What only this user knows of a session's items: which they have brought in, so that they renew the links
/// to them, and to what each belongs at a tracker. A room's history tells neither, and whoever enters the
/// room again, after a lost connection, goes on as before. GUI thread.
class OwnItems
{
public:
    void Remember(const std::string& room, const OrderedMovieList& playList); ///< when it is left
    /// Once the room's history is known. The same film in another session is somebody else's.
    void Recognise(const std::string& room, OrderedMovieList& playList) const;

private:
    struct Knowledge {
        bool addedLocally = false;
        AddMovieOptions trackerIds; ///< nothing else is set
    };
    /// By the item's name, and its place on the internet or its fingerprint.
    using Items = std::map<std::pair<std::string, std::string>, Knowledge>;
    std::map<std::string, Items> rooms;
};
