// Shortcuts for tests around items and their numbers.
#pragma once

#include "common/session/OrderedMovieList.h"

#include <concepts>
#include <ostream>
#include <stdexcept>
#include <string>
#include <vector>

/// The playlist's own entry, to prepare a case with. It is not locked, and must be there.
inline MovieListEntry& StoredItem(OrderedMovieList& playList, MovieIndex movie)
{
    MovieListEntry* stored = nullptr;
    playList.ChangeEntry(
        movie, [&](MovieListEntry& item) { stored = &item; }, EntryChange::Incidental);
    if (!stored)
        throw std::out_of_range("there is no item " + std::to_string(movie.ToNumber()));
    return *stored;
}

/// Shows `linked` beside `movie`, without telling anybody.
inline void LinkItems(OrderedMovieList& playList, MovieIndex movie, MovieIndex linked)
{
    StoredItem(playList, movie).linkedHash = StoredItem(playList, linked).hash;
}

/// For `EXPECT_EQ(playList.GetPlayList(), (MovieIndexes{2, 0, 1}))`.
using MovieIndexes = std::vector<MovieIndex>;

/// For `EXPECT_EQ(movie, 3)`, where the number is no longer a literal when it is compared.
template <std::integral Number> bool operator==(MovieIndex movie, Number number)
{
    return movie == MovieIndex::FromNumber(number);
}

inline std::ostream& operator<<(std::ostream& stream, MovieIndex movie)
{
    return stream << movie.ToNumber();
}
