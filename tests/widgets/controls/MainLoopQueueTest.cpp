/*
 * Makes sure that work which keeps queueing itself with RunLater does not starve GLib sources of
 * default priority.
 */
#include "widgets/controls/MainLoopQueue.h"

#include "common/foundations/GuiQueue.h"
#include "tests/support/Windows.h"

#include <glib.h>
#include <gtest/gtest.h>

#include <functional>

TEST(MainLoopQueue, WorkThatKeepsComingLetsInputThrough)
{
    StartGuiQueueOnMainLoop();
    constexpr int mostPieces = 1000;
    int pieces = 0;
    bool hasInput = false;
    const auto onInput = [](gpointer flag) -> gboolean {
        *static_cast<bool*>(flag) = true;
        return G_SOURCE_REMOVE;
    };
    const std::function<void()> piece = [&] {
        if (++pieces == 1)
            g_idle_add_full(G_PRIORITY_DEFAULT, onInput, &hasInput, nullptr); // the rank of keys and clicks
        // Queues itself again until the input source has run. The cap ends the chain after 1000
        // pieces, so starved input fails the last check instead of looping forever.
        if (!hasInput && pieces < mostPieces)
            RunLater(piece);
    };
    RunLater(piece);
    ASSERT_TRUE(WaitFor([&] { return hasInput && pieces > 1; }));
    EXPECT_LT(pieces, mostPieces);
}
