// Playlists for tests.
#pragma once

#include "common/session/OrderedMovieList.h"

/// Items as the server announces those of other participants, numbered from 0: "a" with the hash "#a" and so
/// on, and all of them in the play order.
inline void AddItems(OrderedMovieList& list, const std::string& names)
{
    std::vector<NewMovieRecord> records;
    std::vector<uint32_t> order = list.GetPlayList();
    for (const char name : names) {
        const auto movieIndex = static_cast<uint32_t>(order.size());
        records.push_back({-1, std::string(1, name), std::string("#") + name, movieIndex});
        order.push_back(movieIndex);
    }
    list.AddRemoteMovies(records);
    list.SetPlayList(order);
}

/// The names in that order.
inline std::string GetNames(const OrderedMovieList& list, const std::vector<uint32_t>& order)
{
    std::string names;
    for (const uint32_t movieIndex : order) {
        const MovieListEntry* const entry = list.FindEntry(movieIndex);
        names += entry ? entry->fileName : "?";
    }
    return names;
}

inline std::string GetNames(const OrderedMovieList& list)
{
    return GetNames(list, list.GetPlayList());
}
