/*
 * Starts real shell and Python scripts in a test home folder and checks the arguments, input,
 * output, log and busy box they get from RunUserScripts. WaitFor handles events of the GUI queue
 * until a condition holds, and BusyBox waits in the same way, so a blocking script nests one event
 * loop in another. Scripts built with Await hold still until the test creates a file, which lets a
 * test decide what ends first. Ends are counted in log.endedScripts, which grows over a whole
 * test.
 */
#include "common/scripts/ScriptRun.h"

#include "common/foundations/GuiQueue.h"
#include "common/foundations/IBusyBox.h"
#include "common/scripts/ScriptCommand.h"
#include "common/scripts/ScriptProcess.h"
#include "tests/support/RecordedScriptLog.h"
#include "tests/support/TestHome.h"

#include <gmock/gmock.h>

#include <chrono>
#include <filesystem>
#include <functional>
#include <string>
#include <vector>

#include <sys/wait.h>
#include <unistd.h>

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;

namespace
{

// Events go on being handled during the wait, so what scripts report can arrive. The limit of a
// minute turns a hang into a failed check.
bool WaitFor(const std::function<bool()>& condition)
{
    return GuiQueue::RunUntil(condition, std::chrono::minutes(1));
}

/// Closes the uppermost box, as the program's does.
struct BusyBox : IBusyBox {
    void Show(int, const std::string& header) override
    {
        events.push_back(header);
        // The number of boxes open before this one. With two nested boxes the outer has 0 and the
        // inner 1: when `open` falls from 2 to 1 the inner Show returns, and at 0 the outer one
        // does.
        const size_t below = open++;
        EXPECT_TRUE(WaitFor([&] { return open <= below; }));
    }
    void Close() override
    {
        events.push_back("closed");
        --open;
    }
    // Lowers the count without an entry in `events`, so tests can tell it from Close. Both need an
    // open box, since `open` is unsigned and would wrap below zero.
    void Abort(const std::string&, const std::string&, int) override { --open; }
    void ShowConnectionFailure(int, const std::string&) override {}
    void ShowMessage(const std::string&, const std::string&) override {}
    bool IsShowing() const override { return open > 0; }
    Failure GetPendingFailure() const override { return {}; }
    void ClearPendingFailure() override {}

    size_t open = 0;
    std::vector<std::string> events;
};

class ScriptRunTest : public testing::Test
{
protected:
    ScriptRunTest()
    {
        GuiQueue::Start([] {});
        run.sessionXml = "<session/>";
    }
    // The command names the file without a folder, which works because scripts run with the home
    // folder as their current one.
    UserScript Shell(const std::string& name, const std::string& text)
    {
        home.Put(name + ".sh", text);
        return MakeScript(name, "sh " + name + ".sh");
    }
    static UserScript Blocking(UserScript script)
    {
        script.SetBlocking(true);
        return script;
    }
    void RunToEnd(const UserScript& script)
    {
        // Taken before the start, because a blocking script may have ended by the time
        // RunUserScripts returns. Comparing with it also allows several runs in one test.
        const int before = log.endedScripts;
        RunUserScripts({script}, run, box);
        EXPECT_TRUE(WaitFor([&] { return log.endedScripts > before; }));
    }
    /// A line of a script that waits until the test makes that file, or has ended.
    static std::string Await(const std::string& file)
    {
        return "until [ -e " + file + " ] || [ ! -d \"$HOME\" ]; do sleep 0.02; done\n";
    }

    // Declared first and so destroyed last, after the log, the run and the box.
    const TestHome home;
    RecordedScriptLog log;
    ScriptRun run;
    BusyBox box;
};

} // namespace

TEST(ScriptCommand, IsSplitIntoWords)
{
    // A quote opens a group only at the start of a word, so `a"b` keeps its quote, and a group
    // left open reaches to the end. A backslash vanishes only before a quote: `c\'d` becomes
    // `c'd`, while `C:\My Tools` stays. A pair of quotes with nothing inside is an empty word, a
    // no-break space does not separate, and `$HOME` is not replaced.
    const std::pair<const char*, std::vector<std::string>> cases[] = {
        {"", {}},
        {" \t ", {}},
        {"  a   b ", {"a", "b"}},
        {R"("C:\My Tools\a.exe" -x)", {R"(C:\My Tools\a.exe)", "-x"}},
        {R"(p "two words" 'it"s')", {"p", "two words", "it\"s"}},
        {R"("a \" b" c\'d)", {"a \" b", "c'd"}},
        {R"(a "" b)", {"a", "", "b"}},
        {R"(a"b "open end)", {"a\"b", "open end"}},
        {"voilà\u00a0x $HOME;", {"voilà\u00a0x", "$HOME;"}},
    };
    for (const auto& [command, words] : cases)
        EXPECT_EQ(SplitCommandLine(command), words) << command;
}

TEST_F(ScriptRunTest, GetsArgumentsHomeFolderAndInput)
{
    // The three million characters are far more than a pipe holds, so they have to be written
    // while the script reads. If a shell evaluated the url, it would create a file `x` instead of
    // passing the text on.
    run = {"abc1",
           ScriptRun::Session::Online,
           "/a b.pdf",
           "/out",
           "Zoë \"Z\"",
           ScriptRun::PictureFormat::Png,
           "quorvane://script/a?'\"; $(touch x)",
           std::string(3'000'000, 'x')};
    UserScript script = Shell("store", "printf '%s\\n' \"$@\"; pwd -P; cat > input");
    script.SetCommand(script.GetCommand() + " 'own word'");
    RunToEnd(script);
    // The command's own words come before the options, and the key arrives in capitals. `pwd -P`
    // resolves symbolic links, so the expected folder is made canonical as well.
    EXPECT_EQ(GetScriptOutput(), "own word\n--key=ABC1\n--offline-key=_ONLINE_\n--pdfPath=/a b.pdf\n"
                                 "--save-dir=/out\n--user=Zoë \"Z\"\n--save-format=PNG\n"
                                 "--url=quorvane://script/a?'\"; $(touch x)\n" +
                                     std::filesystem::canonical(home / "").string() + "\n");
    // Compared within EXPECT_TRUE, so a failure does not print both long texts.
    EXPECT_TRUE(TestHome::Slurp(home / "input") == run.sessionXml);
    EXPECT_THAT(log.text, EndsWith("Detaching process\nDone\nDone\n"));
    EXPECT_THAT(box.events, ElementsAre());
}

TEST_F(ScriptRunTest, DroppedFilesAreStarted)
{
    home.Put("plain text", "echo shell $1");
    home.Put("program", "#!/usr/bin/env python3\nimport sys; print('own', sys.argv[1])");
    // Being executable, this file is run by the interpreter in its first line when
    // COMMAND_PROCESSOR stands before it. The plain text has no such permission and goes to a
    // shell.
    std::filesystem::permissions(home / "program", std::filesystem::perms::owner_all);
    for (const auto& [word, file] : {std::pair("COMMAND_PROCESSOR", "plain text"),
                                     {"COMMAND_PROCESSOR", "program"},
                                     {"python", "program"}})
        RunToEnd(MakeScript("", "\"" + std::string(word) + "\" \"" + home / file + "\""));
    EXPECT_EQ(GetScriptOutput(), "shell --key=_OFFLINE_\nown --key=_OFFLINE_\nown --key=_OFFLINE_\n");
}

TEST_F(ScriptRunTest, AFloodEndsAndItsLastPartIsKept)
{
    run.sessionXml = std::string(1'000'000, 'x') + "end";
    RunToEnd(Blocking(Shell("echo", "echo error >&2; cat")));
    const std::string output = GetScriptOutput();
    // The 6 is the length of `error` and its newline. Of the 1,000,003 characters of normal output
    // only the last ScriptOutputLimit are kept, and the error text follows them although it was
    // written first.
    EXPECT_EQ(output.size(), ScriptOutputLimit + 6);
    EXPECT_TRUE(output.ends_with("xxenderror\n")) << "errors come last";
    EXPECT_EQ(GetScriptOutput(), "");
    EXPECT_THAT(box.events, ElementsAre("Running Script 'echo'", "closed"));
}

TEST_F(ScriptRunTest, ACharacterThatComesInTwoPartsStaysWhole)
{
    // Octal 303 and 251 are the two bytes of é. The first has to be held back until the second
    // arrives after `go`. Of the zero byte and the invalid byte 377 that follow, a single
    // replacement character is left.
    RunUserScripts({Shell("parts", "printf 'a\\303'\n" + Await("go") + "printf '\\251\\0\\377.'")}, run, box);
    std::string output;
    // GetScriptOutput hands out each piece once, so the pieces are collected. Waiting for the
    // first one before `go` is made ensures that the character really comes in two parts.
    ASSERT_TRUE(WaitFor([&] { return !(output += GetScriptOutput()).empty(); }));
    home.Put("go", "");
    ASSERT_TRUE(WaitFor([&] { return log.endedScripts == 1; }));
    EXPECT_EQ(output + GetScriptOutput(), "aé\ufffd.");
}

TEST_F(ScriptRunTest, NobodyWaitsForWhatWasNotStarted)
{
    run.sessionXml = std::string(1'000'000, 'x');
    // The first script starts but leaves its long input unread, so it is not among the failures.
    // The other two are blocking, yet no box may appear, as there is nothing to wait for.
    const std::string failures =
        RunUserScripts({Shell("deaf", Await("go")), Blocking(MakeScript("empty", " ")),
                        Blocking(MakeScript("missing", "/no/such/program"))},
                       run, box);
    EXPECT_EQ(failures, "The script \"empty\" could not be started: Its command is empty. "
                        "The script \"missing\" could not be started: No such file or directory.");
    EXPECT_THAT(box.events, ElementsAre());
    EXPECT_THAT(log.text, HasSubstr("Running script: empty\nSkipping because command is empty.\nDone\n"));
    EXPECT_THAT(log.text, EndsWith("Failed to launch script\nDone\nDone\n"));
    // Now the first script ends with most of its input unwritten, which is noted in the log.
    home.Put("go", "");
    ASSERT_TRUE(WaitFor([&] { return log.endedScripts == 1; }));
    EXPECT_THAT(log.text, EndsWith("Unable to write before session XML completed\n"
                                   "Likely cause: Script did not consume stdin before exiting.\n"));
}

TEST_F(ScriptRunTest, TheNextScriptFollowsABlockingOneWhateverThatLeavesRunning)
{
    // The first script leaves a child in the background that waits for a file this test does not
    // make. Its end must therefore be seen from the shell's exit, not from its output being
    // closed. Had the second script started too early, the later `>` would have wiped out its 2.
    RunUserScripts({Blocking(Shell("first", "(" + Await("go") + ") &\nsleep 0.1; echo 1 > result")),
                    Blocking(Shell("second", "echo 2 >> result"))},
                   run, box);
    EXPECT_EQ(TestHome::Slurp(home / "result"), "1\n2\n");
}

TEST_F(ScriptRunTest, EachBoxEndsWithItsOwnScript)
{
    // The outer event runs inside the wait of the outer box and starts the inner script. The event
    // it has queued then runs inside the wait of the inner box.
    RunLater([&] { // an event, while the outer script is waited for
        RunLater([&] {
            home.Put("outer", "");
            WaitFor([&] { return log.endedScripts == 1; });
            // The outer script has ended, but Close would take the uppermost box, which is the
            // inner one. So both stay open until the inner script ends.
            EXPECT_EQ(box.open, 2u);
            home.Put("inner", "");
        });
        RunUserScripts({Blocking(Shell("inner", Await("inner")))}, run, box);
    });
    RunUserScripts({Blocking(Shell("outer", Await("outer")))}, run, box);
    EXPECT_THAT(box.events,
                ElementsAre("Running Script 'outer'", "Running Script 'inner'", "closed", "closed"));

    box.events.clear();
    // Takes the box away while its script still runs. Show returns, and the later end of the
    // script must not close anything.
    RunLater([&] { box.Abort("", "", 0); });
    RunUserScripts({Blocking(Shell("late", Await("late")))}, run, box);
    home.Put("late", "");
    ASSERT_TRUE(WaitFor([&] { return log.endedScripts == 3; }));
    EXPECT_THAT(box.events, ElementsAre("Running Script 'late'")) << "a box of somebody else would be closed";
}

TEST_F(ScriptRunTest, AScriptOutlastsTheProgram)
{
    // The numbers from seq are more than 500,000 bytes, too many for a pipe that nobody reads, and
    // `set -e` would end the script if writing them failed. Renaming `part` at the end lets
    // `input` appear only when it is complete.
    const UserScript script = Shell("late", Await("go") + "set -e; seq 100000; cat > part; mv part input");
    const pid_t program = fork();
    if (program == 0) {
        RunUserScripts({script}, run, box);
        ReleaseRunningScripts();
        // Leaves without running destructors or the rest of the tests in the child, which shares
        // the home folder with the parent.
        _exit(0);
    }
    // The program has to be gone before `go` exists, so the script does all its work without it.
    waitpid(program, nullptr, 0);
    home.Put("go", "");
    EXPECT_TRUE(WaitFor([&] { return TestHome::Slurp(home / "input") == run.sessionXml; }));
}
