#include "common/foundations/TextOrder.h"

#include "common/foundations/Text.h"

#include <gtest/gtest.h>

TEST(TextOrder, IsThatOfReading)
{
    const struct {
        const char *text, *shown;
        bool runsLeft;
    } cases[] = {
        {"", "", false},
        {"one (two)", "one (two)", false},
        {"שלום", "םולש", true},
        {"שלום!", "!םולש", true},
        {"frame אב גד ok", "frame דג בא ok", false},
        {"אב frame 12 (גד)", "(דג) frame 12 בא", true},
        {"אב 12", "12 בא", true},
        {"تم", "مت", true},
        {"é 日本", "é 日本", false},
    };
    for (const auto& row : cases) {
        const std::u32string text = ToCharacters(row.text);
        const TextOrder order(text);
        std::u32string shown;
        for (const TextOrder::Character& character : order.GetLine(0, text.size()))
            shown += character.character;
        EXPECT_EQ(FromCharacters(shown), row.shown);
        EXPECT_EQ(order.RunsLeft(0), row.runsLeft) << row.text;
    }
}

TEST(TextOrder, EachParagraphRunsItsOwnWay)
{
    const std::u32string text = U"אב\nab גד\n";
    const TextOrder order(text);
    const bool expected[] = {true, true, true, false, false, false, false, false, false, false};
    for (size_t index = 0; index <= text.size(); ++index)
        EXPECT_EQ(order.RunsLeft(index), expected[index]) << index;
    const std::vector<TextOrder::Character> wrapped = order.GetLine(5, 8); // the blank has its end's side
    EXPECT_EQ(wrapped.front().index, 5u);
    EXPECT_EQ(wrapped.back().index, 6u);
}
