#include "common/protocol/ReceivedWork.h"

#include <gtest/gtest.h>

#include <chrono>
#include <string>
#include <thread>

TEST(ReceivedWork, OtherWorkComesBetweenSlowLines)
{
    GuiQueue::Start([] {});
    ReceivedWork received;
    std::string order;
    for (const char line : {'1', '2', '3'})
        received.Add([&order, line] {
            std::this_thread::sleep_for(std::chrono::milliseconds(20)); // longer than a slice
            order += line;
        });
    RunLater([&] { order += '-'; });
    while (GuiQueue::RunNext()) {
    }
    EXPECT_EQ(order, "1-23");
}
