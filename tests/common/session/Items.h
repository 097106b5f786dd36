// Playlists for tests.
#pragma once

#include "common/session/OrderedMovieList.h"
#include "tests/support/StoredItem.h"

/// Items as the server announces those of other participants, numbered from 0: "a" with the hash "#a" and so
/// on, and all of them in the play order.
inline void AddItems(OrderedMovieList& list, const std::string& names)
{
    std::vector<NewMovieRecord> records;
    std::vector<MovieIndex> order = list.GetPlayList();
    for (const char name : names) {
        const auto movieIndex = MovieIndex::FromNumber(order.size());
        records.push_back({-1, std::string(1, name), std::string("#") + name, movieIndex});
        order.push_back(movieIndex);
    }
    list.AddRemoteMovies(records);
    list.SetPlayList(order);
}

/// The names in that order.
inline std::string GetNames(const OrderedMovieList& list, const std::vector<MovieIndex>& order)
{
    std::string names;
    for (const MovieIndex movieIndex : order) {
        const LockedEntry entry = list.GetLockedEntry(movieIndex);
        names += entry ? entry->fileName : "?";
    }
    return names;
}

inline std::string GetNames(const OrderedMovieList& list)
{
    return GetNames(list, list.GetPlayList());
}
