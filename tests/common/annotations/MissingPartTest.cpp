#include "common/annotations/MissingPart.h"
#include "common/annotations/DisplayStore.h"
#include "tests/common/annotations/Drawings.h"

#include <gtest/gtest.h>

namespace
{
/// Opens the same file again and again, and each time the connection breaks after two points.
TEST(MissingPart, AStrokeGoesOnFromWhereItWasCutOff)
{
    DisplayStore store;
    const auto take = [&] { return TakeMissingPart(store, MakeLine<EraseDisplayEntry>("stroke", 4)); };
    const auto cutOff = [&](const std::string& id, float x) {
        auto begun = std::make_unique<EraseDisplayEntry>("ann", x, 0.f, 0xFFFFFFFF, 2.f, id);
        begun->AddPoint({x + 0.01f, 0, 1}, false);
        store.AddEntry(0, 0, std::move(begun));
    };
    EXPECT_EQ(take()->objectId, "stroke");
    cutOff("stroke", 0);
    EXPECT_EQ(take()->objectId, "stroke-rest");
    cutOff("stroke-rest", 0.01f);
    const std::unique_ptr<IDisplayEntry> rest = take();
    ASSERT_TRUE(EntryAs<EraseDisplayEntry>(rest.get()));
    EXPECT_EQ(rest->objectId, "stroke-rest-rest");
    const std::vector<StrokePoint> last = {{0.02f, 0, 1}, {0.02f, 0, 1}, {0.03f, 0, 1}};
    EXPECT_EQ(EntryAs<EraseDisplayEntry>(rest.get())->GetPoints(), last);
    cutOff("stroke-rest-rest", 0.02f);
    EXPECT_FALSE(take());
}

TEST(MissingPart, WhatIsThereStays)
{
    DisplayStore store;
    store.AddEntry(0, 0, MakeLine("stroke", 4));
    store.AddEntry(0, 0, MakeText("text", "answer"));
    EXPECT_FALSE(TakeMissingPart(store, MakeLine("stroke", 3))) << "saved earlier";
    auto other = std::make_unique<LineDisplayEntry>("ann", 0.5f, 0.f, 0xFFFFFFFF, 2.f, "stroke");
    for (int point = 0; point < 9; ++point)
        other->AddPoint({0.5f, 0.1f * static_cast<float>(point), 1}, false);
    EXPECT_FALSE(TakeMissingPart(store, std::move(other))) << "no continuation";
    for (const char* const text : {"", "answ", "answer", "an answer", "Answer and more"})
        EXPECT_FALSE(TakeMissingPart(store, MakeText("text", text))) << text;
    EXPECT_TRUE(TakeMissingPart(store, MakeText("text", "answer and more")));
    EXPECT_FALSE(TakeMissingPart(store, MakeText("stroke")));
}
} // namespace
