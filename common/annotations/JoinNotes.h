#pragma once

#include <string>

/// A text behind another one. Neither an empty text nor one that is there already is added.
std::string JoinNotes(const std::string& old, const std::string& text);
