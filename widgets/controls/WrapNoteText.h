#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

/// The lines of a note for a cell of that width; none for an empty text. Words end at blanks, tabs and line
/// ends, and each is followed by one blank. A word that is wider than the cell has a line of its own and is
/// not broken. `measure` gives the width of a word. What follows the first `mostLines` lines is not looked
/// at.
std::vector<std::string> WrapNoteText(std::string_view text, int width,
                                      const std::function<int(const std::string&)>& measure,
                                      size_t mostLines = SIZE_MAX);
