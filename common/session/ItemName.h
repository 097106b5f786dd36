#pragma once

#include <string>
#include <string_view>

/// The name for an item from one that a peer or a session file gave. It is cut as by LocalFileName, except
/// that a tracker's "sh010\comp v1" stays whole: the part after the backslash is the same for many shots.
std::string ToItemName(std::string_view text);
