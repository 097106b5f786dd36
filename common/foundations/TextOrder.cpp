#include "common/foundations/TextOrder.h"

#include <fribidi/fribidi.h>

#include <algorithm>
#include <numeric>

TextOrder::TextOrder(std::u32string_view text) : text(text)
{
    constexpr char32_t firstHebrew = 0x590;
    if (std::ranges::none_of(text, [](char32_t character) { return character >= firstHebrew; }))
        return;
    const std::vector<FriBidiChar> characters(text.begin(), text.end());
    types.resize(text.size());
    levels.resize(text.size());
    fribidi_get_bidi_types(characters.data(), static_cast<FriBidiStrIndex>(text.size()), types.data());
    std::vector<FriBidiBracketType> brackets(text.size());
    fribidi_get_bracket_types(characters.data(), static_cast<FriBidiStrIndex>(text.size()), types.data(),
                              brackets.data());
    for (size_t begin = 0; begin < text.size();) {
        const size_t end = std::min(text.find(U'\n', begin), text.size() - 1) + 1;
        FriBidiParType direction = FRIBIDI_PAR_ON;
        if (fribidi_get_par_embedding_levels_ex(&types[begin], &brackets[begin],
                                                static_cast<FriBidiStrIndex>(end - begin), &direction,
                                                &levels[begin]) == 0)
            std::fill(levels.begin() + begin, levels.begin() + end, 0); // no memory
        paragraphLevels.resize(end, FRIBIDI_IS_RTL(direction) ? 1 : 0);
        begin = end;
    }
    paragraphLevels.push_back(text.back() == U'\n' ? 0 : paragraphLevels.back());
}

std::vector<TextOrder::Character> TextOrder::GetLine(size_t begin, size_t end) const
{
    std::vector<FriBidiStrIndex> places(end - begin);
    std::iota(places.begin(), places.end(), 0);
    std::vector<FriBidiLevel> lineLevels(end - begin);
    if (!levels.empty() && begin < end) {
        std::copy(levels.begin() + begin, levels.begin() + end, lineLevels.begin());
        // Blanks at the line's end get the level of the paragraph.
        if (fribidi_reorder_line(FRIBIDI_FLAGS_DEFAULT, &types[begin],
                                 static_cast<FriBidiStrIndex>(end - begin), 0,
                                 RunsLeft(begin) ? FRIBIDI_PAR_RTL : FRIBIDI_PAR_LTR, lineLevels.data(),
                                 nullptr, places.data()) == 0)
            std::iota(places.begin(), places.end(), 0); // no memory
    }
    std::vector<Character> line;
    line.reserve(places.size());
    for (const FriBidiStrIndex place : places) {
        const size_t index = begin + static_cast<size_t>(place);
        FriBidiChar shown = text[index];
        if (lineLevels[place] % 2)
            fribidi_get_mirror_char(shown, &shown);
        line.push_back({index, static_cast<char32_t>(shown), lineLevels[place]});
    }
    return line;
}
