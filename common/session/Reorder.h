#pragma once

#include <cstdint>
#include <vector>

/// The order with the given items moved together to the position, in their old order. The position counts in
/// the old order.
std::vector<uint32_t> MoveTogether(const std::vector<uint32_t>& order,
                                   const std::vector<uint32_t>& movieIndexes, int position);

// The neighbours of an item in an order; MovieIndex_Invalid when the order lacks it or there is none.
// Wrapping, a single item has no next one but is its own previous one.
uint32_t GetNextInOrder(const std::vector<uint32_t>& order, uint32_t movieIndex, bool wrap);
uint32_t GetPreviousInOrder(const std::vector<uint32_t>& order, uint32_t movieIndex, bool wrap);
