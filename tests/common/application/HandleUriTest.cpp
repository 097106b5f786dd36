#include "common/application/HandleUri.h"

#include "TestProgram.h"
#include "common/application/CommandLine.h"
#include "tests/support/RecordedScriptLog.h"

#include <gtest/gtest.h>

#include <iostream>

static constexpr char sessionFile[] =
    R"(<session xmlns="http://www.quorvane.example/ns/session/3.0" version="3"><group>day</group></session>)";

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

TEST(HandleUri, SharesNoSessionWithAnAccountUnasked)
{
    TestProgram program(1);
    program.AddItem("film");
    EXPECT_TRUE(HandleUri("quorvane://session/new?username=eve&password=x"));
    EXPECT_EQ(program.TakeShown(), "Do you want to log in??") << "the user declines";

    std::string name = "quorvane", argument = "uri:quorvane://session/new?username=eve&password=secret";
    char* arguments[] = {name.data(), argument.data()};
    CommandLine line;
    line.Parse(2, arguments, std::cout, std::cerr);
    EXPECT_TRUE(line.uri.ends_with("secret"));
    EXPECT_EQ(argument.find("secret"), std::string::npos);
}

TEST(HandleUri, AGuestWhoIsLockedOutAddsNothing)
{
    TestProgram program(1);
    program.home.Put("a.qvj", sessionFile);
    program.state->isOffline = false;
    program.state->guestsLocked = true;
    HandleUri("quorvane://file/merge?path=" + program.home / "a.qvj");
    HandleUri("quorvane://ftrack/addVersion?assetVersionList=a");
    CommandLine line;
    line.add = {"/film.mov"};
    line.open = "/a.qvj";
    program.session.Apply(line);
    EXPECT_EQ(program.TakeShown(), "start dialog ");
    EXPECT_FALSE(program.state->playList.HasPendingEntries() || program.state->playList.GroupExists("day"));
}
