#pragma once

#include "common/annotations/MovieIndex.h"

#include <cstdint>
#include <vector>

/// The order with the given items moved together to the position, in their old order. The position counts in
/// the old order.
std::vector<MovieIndex> MoveTogether(const std::vector<MovieIndex>& order,
                                     const std::vector<MovieIndex>& movieIndexes, int position);

// The neighbours of an item in an order; MovieIndex_Invalid when the order lacks it or there is none.
// Wrapping, a single item has no next one but is its own previous one.
MovieIndex GetNextInOrder(const std::vector<MovieIndex>& order, MovieIndex movieIndex, bool wrap);
MovieIndex GetPreviousInOrder(const std::vector<MovieIndex>& order, MovieIndex movieIndex, bool wrap);
