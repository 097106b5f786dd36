#pragma once

#include <string>

/// A text behind another one. Neither an empty text nor what it has in common with the old one is added. A
/// longer note that somebody has gone on writing takes the place of its beginning.
std::string JoinNotes(const std::string& old, const std::string& text);
