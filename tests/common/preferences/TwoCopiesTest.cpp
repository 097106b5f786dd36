#include "MemoryStore.h"

#include "common/foundations/GuiQueue.h"
#include "common/preferences/Preferences.h"
#include "tests/support/TestHome.h"

#include <gtest/gtest.h>

TEST(TwoCopies, ASaveUndoesNothingThatTheOtherHasChanged)
{
    const TestHome home;
    GuiQueue::Start([] {});
    MemoryStore store;
    Preferences first, second, next;
    first.Load(store);
    second.Load(store);
    const auto save = [](Preferences& preferences) {
        preferences.Save();
        preferences.Flush();
    };
    first.credentials.passwords.Set("server", "anna", "red");
    first.userScripts.emplace_back().SetName("publish");
    first->DisplayName = "Anna";
    first->LineThickness = 8;
    save(first);
    second->LineThickness = 16;
    save(second);
    save(second);
    save(first);

    next.Load(store);
    std::string user = "anna", password;
    EXPECT_TRUE(next.credentials.passwords.GetWithUser("server", user, password));
    EXPECT_EQ(password, "red");
    EXPECT_EQ(next.userScripts.size(), 1u);
    EXPECT_EQ(next.Copy().DisplayName, "Anna");
    EXPECT_EQ(next.Copy().LineThickness, 16);
}
