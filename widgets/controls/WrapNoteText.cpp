/*
 * Fills lines word by word, with the width of a line kept as the sum of its measured words. A word
 * too wide for a line goes to BreakWord, which asks Pango where its script may be broken; the last
 * piece comes back into the open line, so that the next words can follow it.
 */
#include "widgets/controls/WrapNoteText.h"

#include "common/foundations/Text.h"

#include <pango/pango.h>

#include <algorithm>
#include <iterator>
#include <utility>

using Measure = std::function<int(const std::string&)>;

/// The lines that the word fills, and last what remains of it. Nothing is looked at behind the first
/// `mostLines`. The letters are measured one by one: the grids remember each width, and there are fewer
/// letters than words.
static std::vector<std::string> BreakWord(std::string_view word, int width, const Measure& measure,
                                          size_t mostLines)
{
    const std::u32string letters = ToCharacters(word);
    const std::string valid = FromCharacters(letters);
    // Pango fills one more entry than there are characters, for the position at the end.
    std::vector<PangoLogAttr> places(letters.size() + 1);
    pango_get_log_attrs(valid.data(), static_cast<int>(valid.size()), -1, pango_language_get_default(),
                        places.data(), static_cast<int>(places.size()));
    struct Place {
        size_t letter = 0;
        int64_t x = 0;
    };
    Place start, breakable, at;
    std::vector<std::string> pieces;
    while (at.letter < letters.size() && pieces.size() <= mostLines) {
        size_t next = at.letter + 1; // an accent stays with its letter
        while (next < letters.size() && !places[next].is_cursor_position)
            ++next;
        const Place end{next, at.x + measure(FromCharacters(letters.substr(at.letter, next - at.letter)))};
        if (places[at.letter].is_line_break)
            breakable = at;
        // Each piece gets at least one letter, however narrow the cell, so the loop moves on. With
        // a width of 10 and letters of 4, "abc" reaches 12 at "c" and is cut into "ab" and "c".
        if (at.letter > start.letter && end.x - start.x > width) {
            // After a cut at an earlier place, the letters between it and `at` belong to the next
            // piece; `start.x` moves back with it, so their widths still count.
            const Place lineEnd = breakable.letter > start.letter ? breakable : at;
            pieces.push_back(FromCharacters(letters.substr(start.letter, lineEnd.letter - start.letter)));
            start = lineEnd;
        }
        at = end;
    }
    pieces.push_back(FromCharacters(letters.substr(start.letter)));
    return pieces;
}

std::vector<std::string> WrapNoteText(std::string_view text, int width, const Measure& measure,
                                      size_t mostLines)
{
    std::vector<std::string> lines;
    std::string line;
    int lineWidth = 0;
    const auto closeLine = [&] {
        lines.push_back(std::exchange(line, {}));
        lineWidth = 0;
    };
    // `start` may equal the size, so a text that ends in a line end gets one more line: "a\n"
    // gives "a " and " ".
    for (size_t start = 0; !text.empty() && start <= text.size() && lines.size() < mostLines;) {
        const size_t end = std::min(text.find_first_of(" \n\t\r", start), text.size());
        const std::string_view letters = text.substr(start, end - start);
        std::string word = std::string(letters) + ' ';
        // The blank counts too. A word that is too wide only because of it comes back from
        // BreakWord in one piece.
        int wordWidth = measure(word);
        if (!line.empty() && lineWidth + wordWidth > width)
            closeLine();
        if (wordWidth > width && width > 0) {
            std::vector<std::string> pieces = BreakWord(letters, width, measure, mostLines - lines.size());
            word = pieces.back() + ' ';
            wordWidth = measure(word);
            pieces.pop_back();
            std::ranges::move(pieces, std::back_inserter(lines));
        }
        line += word;
        lineWidth += wordWidth;
        if (end == text.size() || text[end] == '\n')
            closeLine();
        start = end + 1;
    }
    // A broken word can add more lines than are wanted, and its last piece may be unmeasured; both
    // lie behind the limit and are cut off here.
    lines.resize(std::min(lines.size(), mostLines));
    return lines;
}
