#include "common/operations/ScriptRunner.h"

#include "common/documents/SessionFile.h"
#include "common/foundations/GuiQueue.h"
#include "common/operations/SessionOperations.h"
#include "common/preferences/Preferences.h"
#include "common/scripts/ScriptProcess.h"
#include "tests/common/operations/TestSession.h"
#include "tests/support/FullSession.h"
#include "tests/support/HeadlessSession.h"
#include "tests/support/RecordedScriptLog.h"
#include "tests/support/RecordingCommunication.h"
#include "tests/support/TestHome.h"

#include <gmock/gmock.h>

#include <chrono>
#include <string>
#include <vector>

using testing::HasSubstr;
using testing::Not;

namespace
{

/// A session without a server, with notes and drawings on its film.
class ScriptRunnerTest : public testing::Test
{
protected:
    ScriptRunnerTest()
    {
        GuiQueue::Start([] {});
        state.phase = SessionPhase::Local;
        state.AddParticipant("offline");
        state.participants["offline"].displayName = "Zoë";
        session.controller->CreateSessionWindow();
        home.Put("films/été & 日本.mov", "640 480 100");
        home.Put("films/still.png", "64 48 1");
        home.Put("full.qvj", WriteSessionXml(FullSession(home / "films")));
        operations.OpenSessionFile(home / "full.qvj");
        operations.FinishOpening();
        while (GuiQueue::RunNext())
            ;
        userDataLog = std::exchange(log.text, {});
    }
    bool WaitForEnds(int count)
    {
        return GuiQueue::RunUntil([&] { return log.endedScripts == count; }, std::chrono::minutes(1));
    }
    static UserScript Storing(const std::string& name, TriggerEvent event = UserTriggeredEvent)
    {
        return MakeScript(name, "sh -c 'cat > " + name + "'", event);
    }

    const TestHome home;
    RecordedScriptLog log;
    std::string userDataLog;
    HeadlessSession<RecordingCommunication> session{"key1@offline"};
    SessionState& state = *session.controller->GetState();
    SessionOperations& operations = session.controller->GetOperations();
    ScriptRunner runner{*session.controller};
    std::vector<UserScript>& scripts = Preferences::GetInstance().userScripts;
};

} // namespace

TEST_F(ScriptRunnerTest, TheLogOfASavedSession)
{
    scripts = {Storing("saved", SavedSessionEvent), Storing("other", GoingOnlineEvent),
               Storing("off", SavedSessionEvent)};
    scripts[2].SetTriggerEventEnabled(false);
    ASSERT_TRUE(operations.SaveSession(home / "saved.qvj"));
    ASSERT_TRUE(WaitForEnds(1));
    EXPECT_EQ(log.text, "\n"
                        "Event triggered: saved session\n"
                        "Saving frames on no media files\n"
                        "Done\n"
                        "\n"
                        "Running script: saved\n"
                        "Executing shell command: sh -c 'cat > saved' \"--key=_OFFLINE_\" "
                        "\"--offline-key=KEY1\" \"--user=Zoë\" \"--save-format=JPEG\"\n"
                        "Launched script\n"
                        "Writing session XML\n"
                        "Closing stdin\n"
                        "Detaching process\n"
                        "Done\n"
                        "Done\n"
                        "Done\n");
    EXPECT_EQ(TestHome::Slurp(home / "saved"), WriteSessionXml(operations.TakeSnapshot(), false));
    EXPECT_THAT(userDataLog, HasSubstr("Replacing user data for session\na \"quoted\" <text> & more"));
    EXPECT_THAT(userDataLog, HasSubstr("Replacing user data for movie: été & 日本.mov\nx;y"));
}

TEST_F(ScriptRunnerTest, TheLargestScopeDecidesOnTheDrawingsForAll)
{
    const struct {
        MediaScope scope;
        const char* current;
        bool hasDrawings;
    } cases[] = {{NoMediaFilesScope, "été & 日本.mov", false},
                 {CurrentMediaFileScope, "été & 日本.mov", true},
                 {CurrentMediaFileScope, "still.png", false},
                 {AllMediaFilesScope, "still.png", true}};
    scripts = {Storing("a", GoingOnlineEvent), Storing("b", GoingOnlineEvent)};
    for (const auto& row : cases) {
        SCOPED_TRACE(std::to_string(row.scope) + " " + row.current);
        operations.SelectMovie(state.playList.FindMovieIndexesByName(row.current).at(0));
        scripts[1].SetDrawingsScope(row.scope);
        log.endedScripts = 0;
        runner.RunUserScriptsForTriggerEvent(GoingOnlineEvent);
        ASSERT_TRUE(WaitForEnds(2));
        const std::string xml = TestHome::Slurp(home / "a");
        EXPECT_EQ(xml, TestHome::Slurp(home / "b"));
        EXPECT_EQ(xml.find("me:3") != std::string::npos, row.hasDrawings);
        EXPECT_THAT(xml, HasSubstr("look here"));
    }
}

TEST_F(ScriptRunnerTest, ALinkRunsTheFirstScriptOfItsName)
{
    scripts = {MakeScript("tag", "echo first"), MakeScript("Tag", "echo second", HandleURLEvent)};
    EXPECT_FALSE(runner.RunUserScriptForURL("ta", "quorvane://script/ta"));
    EXPECT_THAT(log.text,
                HasSubstr("Handling URL: quorvane://script/ta\nNo matching scripts found.\nDone\n"));
    EXPECT_TRUE(runner.RunUserScriptForURL("TAG", "quorvane://script/TAG?a=1"));
    ASSERT_TRUE(WaitForEnds(1));
    EXPECT_THAT(GetScriptOutput(), testing::MatchesRegex("first .* --url=quorvane://script/TAG.a=1\n"));
    EXPECT_THAT(log.text, HasSubstr("Multiple matching scripts found; only running first one.\n"));
}

TEST_F(ScriptRunnerTest, PeriodicScriptsRunWhenDueAndInStep)
{
    // Choosing the event counts as a run; the test sets the last one back.
    scripts = {Storing("due", PeriodicEvent), Storing("recent", PeriodicEvent)};
    scripts[0].StampLastRunTime(scripts[0].GetLastRunTime() - 60);
    state.phase = SessionPhase::Entering;
    runner.RunDuePeriodicUserScripts();
    runner.RunUserScriptFromMenu(scripts[1]);
    EXPECT_EQ(log.text, "\nScript selected from menu\nDone\n");

    state.phase = SessionPhase::Local;
    runner.RunDuePeriodicUserScripts();
    ASSERT_TRUE(WaitForEnds(1));
    EXPECT_THAT(log.text, HasSubstr("Running script: due"));
    EXPECT_THAT(log.text, Not(HasSubstr("recent")));
    log.text.clear();
    runner.RunDuePeriodicUserScripts();
    EXPECT_EQ(log.text, "");
}

TEST_F(TestSession, TheUserHearsWhyTheirScriptDoesNotStart)
{
    home.Put("plain text", "");
    const std::pair<std::string, std::string> cases[] = {
        {"/no/such/program", "No such file or directory"},
        {"COMMAND_PROCESSOR /no/such/file", "No such file or directory"},
        {"'" + home / "plain text" + "'", "Permission denied"},
        {" ", "Its command is empty"},
    };
    for (const auto& [command, reason] : cases) {
        view.status.clear();
        const UserScript script = MakeScript("tag", command, GoingOnlineEvent);
        Preferences::GetInstance().userScripts = {script};
        ScriptRunner(controller).RunUserScriptsForTriggerEvent(GoingOnlineEvent);
        EXPECT_EQ(view.status, "");
        ScriptRunner(controller).RunUserScriptFromMenu(script);
        EXPECT_EQ(view.status, "The script \"tag\" could not be started: " + reason + ".");
    }
}

TEST_F(ScriptRunnerTest, TheExampleListsTheNotes)
{
    const FrameMarker drawn("me", "", "Drawing", home.Put("frame.png", "a picture of frame 9"));
    state.GetDisplayStore()->SetFrameMarker(state.playList.GetFirstMovieIndex(), 8, drawn);
    const std::string saved = WriteSessionXml(operations.TakeSnapshot()); // indented, as in the file
    Preferences::GetInstance().userScripts = {
        MakeScript("", "python3 '" SOURCE_FOLDER "/documentation/list-notes.py'", SavedSessionEvent)};
    runner.RunUserScriptsForTriggerEvent(SavedSessionEvent, &saved);
    ASSERT_TRUE(WaitForEnds(1));
    EXPECT_EQ(GetScriptOutput(), "3 notes written to notes.txt\n");
    EXPECT_EQ(TestHome::Slurp(home / "notes.txt"), "- Session: About all of it &#x41;\n"
                                                   "- été & 日本.mov: on the film\n"
                                                   "- été & 日本.mov, frame 3: look here\n");
}
