#include "common/application/HandleUri.h"
#include "common/operations/ITrackerMedia.h"
#include "common/operations/SessionOperations.h"

#include "TestProgram.h"
#include "common/application/CommandLine.h"
#include "common/foundations/Encodings.h"
#include "tests/support/RecordedScriptLog.h"

#include <gtest/gtest.h>

#include <future>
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
    } cases[] = {
        {"QUORVANE://file/merge?path=/a.qvj", false, ""},
        {"quorvane://", false, ""},
        {"quorvane://file", false, ""},
        {"quorvane://session/", false, ""},
        {"quorvane://unknown/merge?path=/a.qvj", false, ""},
        {"quorvane://file/append?path=/a.qvj", false, ""},
        {"quorvane://session/new?username=anna", true, "start dialog anna"},
        {"quorvane://session/new?password=red", true, ""},
        {"quorvane://ftrack/addVersion?list=a,b", false, ""},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.uri);
        EXPECT_EQ(HandleUri(row.uri), row.isDone);
        while (GuiQueue::RunNext())
            ;
        EXPECT_EQ(program.TakeShown(), row.shown);
    }

    program.state->GetDisplayStore()->SetSessionMarker(FrameMarker("me", "a note on the session", "Label"));
    EXPECT_TRUE(HandleUri("quorvane://session/key"));
    EXPECT_EQ(program.TakeShown(), "Warning?") << "the user stays";
    program.state->GetDisplayStore()->SetSessionMarker(FrameMarker());
    program.AddItem("film");
    EXPECT_TRUE(HandleUri("quorvane://session/key"));
    EXPECT_EQ(program.TakeShown(), "Warning?");
}

TEST(HandleUri, WaitsForASessionInStep)
{
    TestProgram program(1);
    program.state->phase = SessionPhase::Entering;
    program.session.OpenUri("quorvane://session/new?username=a");
    program.session.OpenUri("quorvane://session/new?username=b");
    while (GuiQueue::RunNext())
        ;
    EXPECT_EQ(program.TakeShown(), "");
    program.session.GoOffline();
    while (GuiQueue::RunNext())
        ;
    EXPECT_EQ(program.TakeShown(), "start dialog a, start dialog b");
}

TEST(HandleUri, WaitsWhileTheUserIsAskedAboutTheOpenSession)
{
    TestProgram program(1);
    program.isAsking = true;
    program.session.OpenUri("quorvane://session/new?username=a");
    while (GuiQueue::RunNext())
        ;
    EXPECT_EQ(program.TakeShown(), "");
    program.isAsking = false;
    program.session.OpenWaitingUris();
    while (GuiQueue::RunNext())
        ;
    EXPECT_EQ(program.TakeShown(), "start dialog a");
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

TEST(HandleUri, ASessionWhoseFirstItemIsStillBeingReadIsNotEmpty)
{
    TestProgram program(1);
    SessionController& controller = *program.session.GetSessionController();
    program.home.Put("a.mov", "64 48 100");
    program.home.Put("a.qvj",
                     R"(<session xmlns="http://www.quorvane.example/ns/session/3.0" version="3"><media>)"
                     "<name>a.mov</name><locators><path>" +
                         program.home / "a.mov" + "</path></locators></media></session>");
    std::promise<void> diskAnswers;
    program.probe.onProbe = [answered = diskAnswers.get_future().share()] { answered.wait(); };
    controller.GetOperations().OpenSessionFile(program.home / "a.qvj");
    diskAnswers.set_value();
    EXPECT_TRUE(HandleUri("quorvane://session/new?username=eve&password=x"));
    EXPECT_EQ(program.TakeShown(), "Do you want to log in??");
}

TEST(HandleUri, AGuestWhoIsLockedOutAddsNothing)
{
    TestProgram program(1);
    program.home.Put("a.qvj", sessionFile);
    program.state->phase = SessionPhase::Live;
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

TEST(HandleUri, ADoubleClickOnASessionFileAsksNothing)
{
    TestProgram program(1);
    program.state->phase = SessionPhase::Local;
    const struct {
        std::string file;
        bool isFileAlone;
        std::string shown;
    } cases[] = {{"/a.qvj", true, "open /a.qvj"},
                 {"/a.qvj", false, "open /a.qvj, start dialog "},
                 {"/missing.qvj", true, "open /missing.qvj, start dialog "}};
    for (const auto& [file, isFileAlone, shown] : cases) {
        CommandLine line;
        line.open = file;
        line.isFileAlone = isFileAlone;
        program.session.Apply(line);
        EXPECT_EQ(program.TakeShown(), shown);
    }
}

TEST(HandleUri, VersionsAreOpenedByTheirOwnTracker)
{
    struct Recorder : ITrackerMedia {
        explicit Recorder(Tracker tracker) : tracker(tracker) {}
        Tracker GetTracker() const override { return tracker; }
        bool Owns(const MovieListEntry&) const override { return false; }
        void Fetch(MovieIndex, AskedBy) override {}
        void RefreshSession(bool) override {}
        void Open(const std::string& kind, const std::vector<std::string>& ids) override
        {
            opened += kind;
            for (const std::string& id : ids)
                opened += " " + id;
            opened += ";";
        }
        void ChooseForCompare(MovieIndex) override {}
        const Tracker tracker;
        std::string opened;
    } ftrack(Tracker::Ftrack), shotGrid(Tracker::ShotGrid);
    TestProgram program(1);
    program.session.GetSessionController()->GetServices().trackers = {&ftrack, &shotGrid};
    EXPECT_TRUE(HandleUri("quorvane://ftrack/addVersion?assetVersionList=a,b%2Cc"));
    const std::string open = "quorvane://script/Open%20from%20Shotgun?entity_type=";
    EXPECT_TRUE(HandleUri(open + "Version&ids=7&selected_ids="));
    EXPECT_TRUE(HandleUri(open + "Playlist&project_id=1&ids=2%2C3%2C4&selected_ids=3"));
    program.state->phase = SessionPhase::Live;
    program.state->guestsLocked = true;
    EXPECT_TRUE(HandleUri("quorvane://ftrack/addVersion?assetVersionList=d"));
    EXPECT_EQ(ftrack.opened, "Version a b c;");
    EXPECT_EQ(shotGrid.opened, "Version 7;Playlist 1 3;");
}

TEST(HandleUri, OnlineAFileIsSharedOnlyWhenTheUserAgrees)
{
    TestProgram program(1);
    program.home.Put("a.qvj", sessionFile);
    program.state->phase = SessionPhase::Live;
    for (const int answer : {0, int(IApplication::FirstButton)}) {
        program.answer = answer;
        EXPECT_TRUE(HandleUri("quorvane://file/merge?path=" + program.home / "a.qvj"));
        EXPECT_EQ(program.TakeShown(), "Do you want to share this file??");
        EXPECT_EQ(program.state->playList.GroupExists("day"), answer != 0);
    }
}

TEST(HandleUri, WhatHappensBesideTheQuestionCounts)
{
    TestProgram program(1);
    program.home.Put("a.qvj", sessionFile);
    program.state->phase = SessionPhase::Live;
    program.answer = IApplication::FirstButton;
    program.whileAsked = [&] { program.state->guestsLocked = true; };
    HandleUri("quorvane://file/merge?path=" + program.home / "a.qvj");
    EXPECT_FALSE(program.state->playList.GroupExists("day")) << "the right has gone";
    program.state->guestsLocked = false;
    program.whileAsked = [&] { program.state->playList.AddGroup("of a colleague"); };
    HandleUri("quorvane://file/replace?path=" + program.home / "a.qvj");
    EXPECT_FALSE(program.state->playList.GroupExists("day")) << "it would replace a group";
}

TEST(HandleUri, AnOpenedFileMayNameTheSessionButIsNotItsOwn)
{
    TestProgram program(1);
    const auto open = [&](const std::string& how, const std::string& name) {
        EXPECT_TRUE(HandleUri("quorvane://file/" + how + "?path=" + UrlEncode(program.home / name, false)));
        return program.state->subject;
    };
    program.home.Put("First cut.qvj", sessionFile);
    program.home.Put("b.qvj", sessionFile);
    program.state->sessionFilePath = "/mine.qvj";
    EXPECT_EQ(open("merge", "missing.qvj"), "");
    EXPECT_EQ(open("merge", "First cut.qvj"), "First cut");
    EXPECT_EQ(open("merge", "b.qvj"), "First cut");
    EXPECT_EQ(program.state->sessionFilePath, "/mine.qvj");
    EXPECT_EQ(program.TakeShown(), "") << "the window's way of opening would adopt the file";
    EXPECT_EQ(open("replace", "b.qvj"), "First cut") << "it would replace a group";
    for (const PlaylistGroup& group : program.state->playList.GetGroups())
        program.state->playList.RemoveGroup(group.name);
    EXPECT_EQ(open("replace", "b.qvj"), "b");
    EXPECT_EQ(program.state->sessionFilePath, "");

    program.state->sessionFilePath = "/mine.qvj";
    program.state->savedItems = {1};
    EXPECT_EQ(open("merge", "First cut.qvj"), "First cut") << "what the session had was removed before";
    EXPECT_EQ(program.state->sessionFilePath, "");
}
