/*
 * Checks how the setters of UserScript depend on each other: which event fixes the scope of the
 * drawings, how far the periodic time may go, and what counts as a run.
 */
#include "common/scripts/UserScript.h"

#include <gtest/gtest.h>

#include <ctime>

TEST(UserScript, SavedSessionGetsAllDrawingsWhateverTheOrderOfTheSetters)
{
    UserScript script;
    script.SetDrawingsScope(CurrentMediaFileScope);
    script.SetTriggerEvent(SavedSessionEvent);
    EXPECT_TRUE(script.CanChangeDrawingsScope()) << "the event is not enabled yet";
    EXPECT_EQ(script.GetDrawingsScope(), CurrentMediaFileScope);

    // The scope is fixed only when the event is a saved session and is also enabled. Whichever
    // setter completes this pair replaces the scope, and later calls of SetDrawingsScope have no
    // effect.
    script.SetTriggerEventEnabled(true);
    EXPECT_FALSE(script.CanChangeDrawingsScope());
    EXPECT_EQ(script.GetDrawingsScope(), AllMediaFilesScope);
    script.SetDrawingsScope(NoMediaFilesScope);
    EXPECT_EQ(script.GetDrawingsScope(), AllMediaFilesScope);

    script.SetTriggerEvent(ChangedActiveMediaEvent);
    EXPECT_TRUE(script.CanChangeDrawingsScope());
    EXPECT_EQ(script.GetDrawingsScope(), AllMediaFilesScope) << "unlocking changes nothing";
}

TEST(UserScript, PeriodicTimeIsKeptToMinutesOfAnHour)
{
    UserScript script;
    // Values outside 1 to 59 move to the nearer end: -5 becomes 1 and 60 becomes 59.
    for (const auto& [minutes, kept] : {std::pair(-5, 1), {0, 1}, {59, 59}, {60, 59}, {1000, 59}}) {
        script.SetPeriodicTime(minutes);
        EXPECT_EQ(script.GetPeriodicTime(), kept);
    }
}

TEST(UserScript, ChoosingPeriodicRunsCountsAsARun)
{
    // Read first, so the comparison below also holds within the same second. A script that has not
    // run has -1.
    const std::time_t before = std::time(nullptr);
    UserScript script;
    script.SetTriggerEventEnabled(true);
    script.SetTriggerEvent(SavedSessionEvent);
    EXPECT_EQ(script.GetLastRunTime(), -1);
    const UserScript other = script;
    script.SetTriggerEvent(PeriodicEvent);
    EXPECT_GE(script.GetLastRunTime(), before);
    EXPECT_FALSE(script == other);

    UserScript later = script;
    later.StampLastRunTime();
    EXPECT_TRUE(later == script) << "when it ran is not part of the definition";
}
