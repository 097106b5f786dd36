#include "common/application/HandleUri.h"

#include "TestProgram.h"
#include "tests/support/RecordedScriptLog.h"

#include <gtest/gtest.h>

TEST(HandleUri, DoesWhatTheAddressSays)
{
    TestProgram program(1); // no server
    const struct {
        const char* uri;
        bool isDone;
        const char* shown;
        const char* subject = "";
    } cases[] = {
        {"QUORVANE://file/merge?path=/a.qvj", false, ""},
        {"quorvane://", false, ""},
        {"quorvane://file", false, ""},
        {"quorvane://session/", false, ""},
        {"quorvane://unknown/merge?path=/a.qvj", false, ""},
        {"quorvane://file/append?path=/a.qvj", false, ""},
        {"quorvane://file/merge?path=/missing.qvj", true, "open /missing.qvj"},
        {"quorvane://file/merge?path=/films/First%20cut.qvj", true, "open /films/First cut.qvj", "First cut"},
        {"quorvane://file/merge?path=/b.qvj", true, "open /b.qvj", "First cut"},
        {"quorvane://file/replace?path=/b.qvj", true, "open /b.qvj", "b"},
        {"quorvane://session/new?username=anna", true, "start dialog anna", "b"},
        {"quorvane://session/new?password=red", true, "", "b"},
        {"quorvane://ftrack/addVersion?list=a,b", false, "", "b"},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.uri);
        EXPECT_EQ(HandleUri(row.uri), row.isDone);
        while (GuiQueue::RunNext())
            ;
        EXPECT_EQ(program.TakeShown(), row.shown);
        EXPECT_EQ(program.state->subject, row.subject);
    }

    program.AddItem("film");
    EXPECT_TRUE(HandleUri("quorvane://file/replace?path=/c.qvj"));
    EXPECT_EQ(program.TakeShown(), "") << "it would replace something";
    EXPECT_TRUE(HandleUri("quorvane://session/key"));
    EXPECT_EQ(program.TakeShown(), "Warning?") << "the user stays";
}

TEST(HandleUri, WaitsForASessionInStep)
{
    TestProgram program(1);
    program.state->sessionActive = false;
    program.session.OpenUri("quorvane://file/merge?path=/a.qvj");
    program.session.OpenUri("quorvane://file/merge?path=/b.qvj");
    while (GuiQueue::RunNext())
        ;
    EXPECT_EQ(program.TakeShown(), "");
    program.session.GoOffline();
    while (GuiQueue::RunNext())
        ;
    EXPECT_EQ(program.TakeShown(), "open /a.qvj, open /b.qvj");
}

TEST(HandleUri, RunsAScriptByItsDecodedName)
{
    TestProgram program(1);
    const RecordedScriptLog log;
    App().preferences.userScripts = {MakeScript("Tag a/b", "")};
    EXPECT_TRUE(HandleUri("quorvane://script/tag%20A%2Fb?path=/a/b"));
    EXPECT_NE(log.text.find("Running script: Tag a/b\n"), std::string::npos) << log.text;
}
