#include "MemoryStore.h"

#include "common/foundations/AppPaths.h"
#include "common/foundations/GuiQueue.h"
#include "common/preferences/Preferences.h"
#include "common/transfer/FTPAccount.h"
#include "tests/support/TestHome.h"

#include <gtest/gtest.h>

#include <atomic>
#include <cerrno>
#include <sys/file.h>
#include <sys/syscall.h>
#include <unistd.h>

/// So often is whoever asks for the settings told that another copy of the program has them.
static std::atomic<int> refusals = 0;

/// Called in place of the system's.
extern "C" int flock(int file, int operation) noexcept
{
    if (refusals == 0)
        return static_cast<int>(syscall(SYS_flock, file, operation));
    --refusals;
    errno = EWOULDBLOCK;
    return -1;
}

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

TEST(TwoCopies, ListsThatBothHaveChangedKeepTheChangesOfBoth)
{
    const TestHome home;
    GuiQueue::Start([] {});
    MemoryStore store;
    const auto add = [](Preferences& preferences, const std::string& name) {
        preferences.credentials.passwords.Set("server", name, "of " + name);
        preferences.userScripts.emplace_back().SetName(name);
        preferences.accounts.emplace_back(std::make_shared<FTPAccount>())->name = name;
        preferences.Save();
        preferences.Flush();
    };
    Preferences earlier, first, second, next;
    earlier.Load(store);
    add(earlier, "kept");
    add(earlier, "removed");
    first.Load(store);
    second.Load(store);
    add(first, "anna");
    second.userScripts.pop_back();
    second.accounts.pop_back();
    add(second, "ben");
    add(first, "carl");
    add(second, "dora");

    next.Load(store);
    const std::vector<std::string> expected{"kept", "anna", "ben", "carl", "dora"};
    std::vector<std::string> scripts, accounts;
    for (const UserScript& script : next.userScripts)
        scripts.push_back(script.GetName());
    for (const auto& account : next.accounts)
        accounts.push_back(account->name);
    EXPECT_EQ(scripts, expected);
    EXPECT_EQ(accounts, expected);
    EXPECT_EQ(next.credentials.passwords.GetEntries().size(), 6u);
    for (std::string user : expected) {
        std::string password;
        EXPECT_TRUE(next.credentials.passwords.GetWithUser("server", user, password));
        EXPECT_EQ(password, "of " + user);
    }
}

TEST(TwoCopies, OneReadsOnlyWhatTheOtherHasWrittenWhole)
{
    struct Store : MemoryStore {
        PreferenceTexts Read() override
        {
            isReadTooEarly = isReadTooEarly || refusals > 0;
            return MemoryStore::Read();
        }
        std::atomic<bool> isReadTooEarly = false;
    };
    const TestHome home;
    GuiQueue::Start([] {});
    Store store;
    Preferences preferences;
    preferences.Load(store);
    refusals = 2;
    preferences.Save();
    store.WaitForWrites(1);
    EXPECT_FALSE(store.isReadTooEarly);
}
