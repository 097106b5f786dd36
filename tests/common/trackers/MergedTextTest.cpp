/*
 * Gives one merger the same text and the same seen text three times, changing only the third
 * argument, and expects no duplicate.
 */
#include "common/trackers/MergedText.h"

#include <gtest/gtest.h>

TEST(MergedText, IsWrittenOnceHoweverOftenItIsTried)
{
    MergedText merged;
    const std::string text = "mine\n\nold", seen = "old";
    EXPECT_EQ(merged.Update(text, seen, "old"), "mine\n\nold");
    EXPECT_EQ(merged.Update(text, seen, "mine\n\nold\n"), "mine\n\nold") << "the answer was lost";
    EXPECT_EQ(merged.Update(text, seen, "mine\n\nold\nthanks"), "mine\n\nold\nthanks")
        << "and somebody has added a line";
}
