// No participant can stop another one by what they say.
#include "tests/common/operations/TestSession.h"
#include "tests/common/preferences/MemoryStore.h"

#include <atomic>
#include <thread>

using HostileLines = TestSession;

TEST_F(HostileLines, GhostCountsAreBoundedAndNotSaved)
{
    static MemoryStore& store = *new MemoryStore; // the preferences keep it
    store.texts = {{"GhostPreFrame", "3"}, {"GhostPostFrame", "2147483647"}};
    Preferences& preferences = Preferences::GetInstance();
    preferences.Load(store);
    EXPECT_LE(preferences->GhostPostFrame, 999);

    Say("GHOSTING_MODE;1;-5;2147483647");
    EXPECT_EQ(preferences->GhostPreFrame, 0);
    EXPECT_EQ(preferences->GhostPostFrame, 999);
    Say("GHOSTING_MODE;1;7;7");
    preferences.Save();
    preferences.Flush();
    EXPECT_EQ(store.texts["GhostPreFrame"], "3");

    operations.SetGhosting(true, 7, 7);
    preferences.Flush();
    EXPECT_EQ(store.texts["GhostPreFrame"], "7");
}

TEST_F(HostileLines, OnlyTheServiceBeginsAndEndsAReplay)
{
    Say("REPLAY_START");
    Say("REPLAY_START_V13");
    EXPECT_TRUE(state.IsSessionActive());
    Say("REPLAY_START", "me");
    Say("REPLAY_STOP");
    Say("REPLAY_STOP_V13");
    EXPECT_FALSE(state.IsSessionActive());
}

TEST_F(HostileLines, AHistoryOpensOnlyItsLastItem)
{
    AddItems(2);
    Item(0).fullPathFileName = home.Put("a", "film");
    Item(1).fullPathFileName = home.Put("b", "film");
    Say("REPLAY_START", "me");
    for (const char* const line : {"CHANGE_MOVIE;0;3", "STATE;1;5", "CHANGE_MOVIE;1;0", "STATE;2;40"}) {
        Say(line);
        EXPECT_FALSE(view.IsMediaOpen()) << line;
    }
    Say("REPLAY_STOP", "me");
    EXPECT_EQ(std::tuple(view.media, view.frame, view.speed), std::tuple(home / "b", 40, 2));
}

TEST_F(HostileLines, AFloodWaitsInTheNetworkAndLetsOtherWorkThrough)
{
    AddItems(1);
    Item(0).fullPathFileName = "/a";
    Say("CHANGE_MOVIE;0;0");
    constexpr int lines = 30'000;
    view.frameCount = lines + 1;
    std::atomic<int> read = 0;
    std::thread receiver([&] {
        for (; read < lines; ++read)
            session.communication.OnGroupChatBody(ben, "STATE;0;" + std::to_string(read + 1));
    });
    while (read < 3000)
        std::this_thread::yield();
    int frameAtOtherWork = -1, mostWaiting = 0;
    RunLater([&] { frameAtOtherWork = view.frame; });
    EXPECT_TRUE(GuiQueue::RunUntil(
        [&] {
            mostWaiting = std::max(mostWaiting, read - view.frame);
            return view.frame == lines;
        },
        std::chrono::minutes(1)));
    receiver.join();
    EXPECT_LT(frameAtOtherWork, lines);
    EXPECT_LE(mostWaiting, 4000);
}
