#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>
#include <vector>

/// Where the characters of a text stand on its lines. Hebrew and Arabic are read from right to left, also
/// between words that are not. Places count characters.
class TextOrder
{
public:
    /// Paragraphs end with '\n'. The first letter of each decides how it runs.
    explicit TextOrder(std::u32string_view text); ///< the text must live as long

    struct Character {
        size_t index;       ///< in the text
        char32_t character; ///< as it is painted: brackets open the other way in what runs to the left
        int level;          ///< odd when it runs to the left; higher inside of what runs the other way
    };
    std::vector<Character> GetLine(size_t begin, size_t end) const; ///< from left to right

    /// Whether the paragraph does that has this character, or ends there.
    bool RunsLeft(size_t index) const { return index < paragraphLevels.size() && paragraphLevels[index] % 2; }

private:
    const std::u32string_view text;
    // For each character; empty when nothing runs to the left
    std::vector<uint32_t> types;
    std::vector<signed char> levels;
    std::vector<signed char> paragraphLevels; ///< also for the text's end
};
