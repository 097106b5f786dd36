#pragma once

#include <compare>
#include <cstdint>
#include <functional>

/// The number of a media item. It names the item as long as the session lives, wherever the item stands in
/// the play order. Positions in the play order and rows of a grid are plain `int`, and the compiler keeps the
/// two apart: only a number that is written in the source becomes a MovieIndex by itself.
class MovieIndex
{
public:
    constexpr MovieIndex() = default; ///< no item
    consteval MovieIndex(int literal) : number(static_cast<uint32_t>(literal)) {}

    /// For files and protocol lines, where -1 means no item.
    static constexpr MovieIndex FromNumber(int64_t number)
    {
        MovieIndex movie;
        movie.number = static_cast<uint32_t>(number);
        return movie;
    }
    constexpr int ToNumber() const { return static_cast<int>(number); }

    /// The number that the item after this one gets.
    constexpr MovieIndex Next() const { return FromNumber(number + 1); }

    constexpr auto operator<=>(const MovieIndex&) const = default;

private:
    uint32_t number = 0xFFFFFFFF;
};

/// No item. It sorts behind all others.
constexpr MovieIndex MovieIndex_Invalid;

template <> struct std::hash<MovieIndex> {
    size_t operator()(MovieIndex movie) const { return static_cast<uint32_t>(movie.ToNumber()); }
};
