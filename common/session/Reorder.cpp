#include "common/session/Reorder.h"

#include "common/annotations/FrameIdentifier.h"

#include <algorithm>
#include <unordered_set>

std::vector<MovieIndex> MoveTogether(const std::vector<MovieIndex>& order,
                                     const std::vector<MovieIndex>& movieIndexes, int position)
{
    const std::unordered_set<MovieIndex> moving(movieIndexes.begin(), movieIndexes.end());
    std::vector<MovieIndex> before, moved, after;
    for (size_t old = 0; old < order.size(); ++old) {
        const bool isBefore = static_cast<int>(old) < position;
        (moving.count(order[old]) ? moved : isBefore ? before : after).push_back(order[old]);
    }
    before.insert(before.end(), moved.begin(), moved.end());
    before.insert(before.end(), after.begin(), after.end());
    return before;
}

MovieIndex GetNextInOrder(const std::vector<MovieIndex>& order, MovieIndex movieIndex, bool wrap)
{
    const auto found = std::find(order.begin(), order.end(), movieIndex);
    if (found == order.end())
        return MovieIndex_Invalid;
    if (found + 1 != order.end())
        return found[1];
    return wrap && order.front() != movieIndex ? order.front() : MovieIndex_Invalid;
}

MovieIndex GetPreviousInOrder(const std::vector<MovieIndex>& order, MovieIndex movieIndex, bool wrap)
{
    const auto found = std::find(order.begin(), order.end(), movieIndex);
    if (found == order.end())
        return MovieIndex_Invalid;
    if (found != order.begin())
        return found[-1];
    return wrap ? order.back() : MovieIndex_Invalid;
}
