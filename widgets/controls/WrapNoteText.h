#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

/// The lines of a note for a cell of that width; none for an empty text. Words end at blanks, tabs and line
/// ends, and each is followed by one blank. A word that is wider than the cell, such as a sentence in
/// Japanese, is broken where its script allows that, or else anywhere. `measure` gives the width of a text.
/// What follows the first `mostLines` lines is not looked at.
std::vector<std::string> WrapNoteText(std::string_view text, int width,
                                      const std::function<int(const std::string&)>& measure,
                                      size_t mostLines = SIZE_MAX);
