#include "common/session/Reorder.h"

#include "common/annotations/FrameIdentifier.h"

#include <algorithm>
#include <unordered_set>

std::vector<uint32_t> MoveTogether(const std::vector<uint32_t>& order,
                                   const std::vector<uint32_t>& movieIndexes, int position)
{
    const std::unordered_set<uint32_t> moving(movieIndexes.begin(), movieIndexes.end());
    std::vector<uint32_t> before, moved, after;
    for (size_t old = 0; old < order.size(); ++old) {
        const bool isBefore = static_cast<int>(old) < position;
        (moving.count(order[old]) ? moved : isBefore ? before : after).push_back(order[old]);
    }
    before.insert(before.end(), moved.begin(), moved.end());
    before.insert(before.end(), after.begin(), after.end());
    return before;
}

uint32_t GetNextInOrder(const std::vector<uint32_t>& order, uint32_t movieIndex, bool wrap)
{
    const auto found = std::find(order.begin(), order.end(), movieIndex);
    if (found == order.end())
        return MovieIndex_Invalid;
    if (found + 1 != order.end())
        return found[1];
    return wrap && order.front() != movieIndex ? order.front() : MovieIndex_Invalid;
}

uint32_t GetPreviousInOrder(const std::vector<uint32_t>& order, uint32_t movieIndex, bool wrap)
{
    const auto found = std::find(order.begin(), order.end(), movieIndex);
    if (found == order.end())
        return MovieIndex_Invalid;
    if (found != order.begin())
        return found[-1];
    return wrap ? order.back() : MovieIndex_Invalid;
}
