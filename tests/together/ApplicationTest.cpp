#include "Program.h"
#include "tests/support/TestHome.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <sys/stat.h>

namespace
{

constexpr char mainWindow[] = "^Quorvane Offline$";
constexpr char startDialog[] = "^ Login$";
constexpr char alert[] = "^Quorvane Alert$";
constexpr char agreement[] = "License Agreement";

class ApplicationTest : public testing::Test
{
protected:
    /// Nothing on the internet is asked.
    void PutSettings(const std::string& more = "") const
    {
        home.Put("config/quorvane/settings", "ServiceUpdateUrl=\n" + more);
    }
    /// The options for a start with a film, whose sound goes into a file. Unsaved work goes to "copies".
    std::vector<std::string> PutFilm() const
    {
        PutSettings("AcceptedLicenseVersion=" QUORVANE_VERSION "\nAutoSaveFolder=" + home / "copies" + "\n");
        setenv("SDL_AUDIODRIVER", "disk", 1);
        setenv("SDL_DISKAUDIOFILE", (home / "sound").c_str(), 1);
        const std::filesystem::path program = PROGRAM;
        return {"--add=" + (program.parent_path() / "share/quorvane/test_video_2.mov").string()};
    }
    bool WaitForSound() const
    {
        return WaitUntil([this] { return std::filesystem::exists(home / "sound"); });
    }
    /// False when the program has ended without it.
    bool WaitForWindow(Program& program, const std::string& title) const
    {
        WaitUntil([&] { return IsShown(title) || program.HasEnded(); });
        if (program.HasEnded())
            ADD_FAILURE() << "the program has ended: " << program.WaitForEnd();
        return !program.HasEnded();
    }
    int Close(Program& program) const
    {
        EXPECT_TRUE(WaitForWindow(program, startDialog));
        CloseWindows(startDialog);
        EXPECT_TRUE(WaitUntil([] { return !IsShown(startDialog); }));
        WaitUntil([&] {
            CloseWindows(startDialog);
            CloseWindows(mainWindow);
            return program.HasEnded();
        });
        return program.WaitForEnd();
    }
    static void ConfirmAlert()
    {
        EXPECT_TRUE(WaitUntil([] {
            Press(alert, "Return");
            return !IsShown(alert);
        }));
    }
    bool Holds(const std::string& line) const
    {
        return home.Slurp(home.GetSettingsFile()).find(line + "\n") != std::string::npos;
    }

    const TestHome home;
};

} // namespace

TEST_F(ApplicationTest, TheAgreementIsAskedOnceAndSettingsAreKept)
{
    PutSettings("DisplayName=Zoë\n");
    Program first({"--add-script=Publish=true", "--server=studio"});
    ASSERT_TRUE(WaitForWindow(first, agreement));
    ASSERT_TRUE(WaitUntil([] {
        Press(agreement, "Return");
        return !IsShown(agreement);
    }));
    ASSERT_TRUE(WaitForWindow(first, mainWindow));
    EXPECT_EQ(Close(first), 0);
    for (const char* line :
         {"ServiceUpdateUrl=", "DisplayName=Zoë", "PrimaryAlternateServer=studio", "name=Publish"})
        EXPECT_TRUE(Holds(line)) << line;

    Program second;
    ASSERT_TRUE(WaitForWindow(second, mainWindow + std::string("|") + agreement));
    EXPECT_FALSE(IsShown(agreement));
    EXPECT_EQ(Program({"uri:quorvane://file/none"}).WaitForEnd(), 0) << "the running copy takes it";
    EXPECT_EQ(Close(second), 0);
    EXPECT_TRUE(Holds("name=Publish"));
    EXPECT_TRUE(std::filesystem::is_empty(home / "runtime/quorvane"));
}

TEST_F(ApplicationTest, WithoutTheAgreementNothingStarts)
{
    PutSettings();
    Program program;
    ASSERT_TRUE(WaitForWindow(program, agreement));
    CloseWindows(agreement);
    EXPECT_EQ(program.WaitForEnd(), 1);
    EXPECT_FALSE(Holds("AcceptedLicenseVersion=" QUORVANE_VERSION));
}

TEST_F(ApplicationTest, ALinkThatOpensASessionEndsTheStartDialog)
{
    PutSettings("AcceptedLicenseVersion=" QUORVANE_VERSION "\n");
    home.Put("day.qvj", R"(<session xmlns="http://www.quorvane.example/ns/session/3.0" version="3"/>)");
    Program program;
    ASSERT_TRUE(WaitForWindow(program, startDialog));
    EXPECT_EQ(Program({"uri:quorvane://file/merge?path=" + home / "day.qvj"}).WaitForEnd(), 0);
    ASSERT_TRUE(WaitUntil([] { return !IsShown(startDialog); }));
    // The session window can't be closed while the dialog is there, or has come back.
    EXPECT_TRUE(WaitUntil([&] {
        CloseWindows(mainWindow);
        return program.HasEnded();
    }));
}

TEST_F(ApplicationTest, ALinkWaitsUntilAnOpenDialogHasClosed)
{
    constexpr char dialog[] = "^Load Session";
    PutSettings("AcceptedLicenseVersion=" QUORVANE_VERSION "\n");
    Program program;
    ASSERT_TRUE(WaitForWindow(program, startDialog));
    CloseWindows(startDialog);
    ASSERT_TRUE(WaitUntil([] { return !IsShown(startDialog); }));
    ASSERT_TRUE(WaitUntil([&] {
        Press(mainWindow, "ctrl+o");
        return IsShown(dialog);
    }));
    EXPECT_EQ(Program({"uri:quorvane://session/new?username=a"}).WaitForEnd(), 0);
    std::this_thread::sleep_for(std::chrono::seconds(2));
    EXPECT_FALSE(IsShown(startDialog));
    EXPECT_TRUE(WaitUntil([&] {
        CloseWindows(dialog);
        return IsShown(startDialog);
    }));
}

TEST_F(ApplicationTest, ACrashLeavesAReport)
{
    PutSettings("AcceptedLicenseVersion=" QUORVANE_VERSION "\n");
    {
        Program program;
        ASSERT_TRUE(WaitForWindow(program, mainWindow));
        program.Signal(SIGSEGV);
        EXPECT_EQ(program.WaitForEnd(), -SIGSEGV);
    }
    Program next; // tells where the report is, since no mail account is set up
    const std::string kept = home / "data/quorvane/crashes/kept";
    ASSERT_TRUE(WaitUntil([&] { return std::filesystem::exists(kept) && !std::filesystem::is_empty(kept); }));
}

TEST_F(ApplicationTest, AnExceptionAtTheStartIsToldAndEndsTheProgram)
{
    PutSettings("AcceptedLicenseVersion=" QUORVANE_VERSION "\n");
    Program program({}, FAILING_PROGRAM);
    ASSERT_TRUE(WaitForWindow(program, alert));
    ConfirmAlert();
    EXPECT_EQ(program.WaitForEnd(), 1);
}

TEST_F(ApplicationTest, AnExceptionAtTheStartLeavesAWindowThatIsThere)
{
    PutSettings("AcceptedLicenseVersion=" QUORVANE_VERSION "\n");
    setenv("FAIL_WITH_WINDOW", "1", 1);
    Program program({"--username=anna", "--password=red"}, FAILING_PROGRAM); // the name is saved first
    unsetenv("FAIL_WITH_WINDOW");
    ASSERT_TRUE(WaitForWindow(program, alert));
    ConfirmAlert();
    WaitUntil([&] {
        CloseWindows(mainWindow);
        return program.HasEnded();
    });
    EXPECT_EQ(program.WaitForEnd(), 0);
}

TEST_F(ApplicationTest, LoggingOutAfterAFilmWithSoundSavesTheSessionAndTheNextStartTidiesUp)
{
    const std::string temporary = home / "runtime/tmp";
    std::filesystem::create_directory(temporary);
    setenv("TMPDIR", temporary.c_str(), 1);
    Program program(PutFilm());
    ASSERT_TRUE(WaitForSound());
    program.Signal(SIGTERM);
    program.Signal(SIGHUP); // comes with it
    ASSERT_EQ(program.WaitForEnd(), -SIGTERM);
    EXPECT_NE(ReadOwnCopy(home / "copies").find("test_video_2.mov"), std::string::npos);

    std::filesystem::path left;
    for (const auto& entry : std::filesystem::directory_iterator(temporary))
        if (entry.path().filename().string().starts_with("Quorvane-"))
            left = entry.path();
    ASSERT_FALSE(left.empty());
    const Program next;
    ASSERT_TRUE(WaitUntil([] { return IsShown(alert); })) << "names the copy";
    ConfirmAlert();
    EXPECT_TRUE(WaitUntil([&] { return !std::filesystem::exists(left); }));
    unsetenv("TMPDIR");
}

TEST_F(ApplicationTest, CtrlCInTheTerminalSavesTheSession)
{
    std::signal(SIGINT, SIG_DFL); // what a shell starts in the background ignores it
    Program program(PutFilm());
    ASSERT_TRUE(WaitForSound());
    program.Signal(SIGINT);
    ASSERT_EQ(program.WaitForEnd(), -SIGTERM);
    EXPECT_NE(ReadOwnCopy(home / "copies").find("test_video_2.mov"), std::string::npos);
}

/// Some launchers do that. The log must not go into what is opened next, such as the display's connection.
TEST_F(ApplicationTest, WithClosedStandardStreamsAFilmIsShownAndTheProgramGoesOn)
{
    const std::string film = PutFilm().front().substr(6);
    home.Put("day.qvj",
             "<session xmlns=\"http://www.quorvane.example/ns/session/3.0\" version=\"3\"><media><name>"
             "test_video_2.mov</name><locators><path>" +
                 film + "</path></locators></media></session>");
    Program program({"-c", "exec " PROGRAM " " + home / "day.qvj" + " <&- >&- 2>&-"}, "/bin/sh");
    ASSERT_TRUE(WaitForSound() && WaitForWindow(program, mainWindow));
    std::this_thread::sleep_for(std::chrono::seconds(1)); // the first picture is logged
    CloseWindows(mainWindow);
    EXPECT_EQ(program.WaitForEnd(), 0);
}

/// The driver writes there through memory, which ends the program when the disk has no room for it.
TEST_F(ApplicationTest, TheIndexOfShadersHasItsRoomOnTheDiskFromTheStart)
{
    setenv("XDG_CACHE_HOME", (home / "cache").c_str(), 1);
    Program program(PutFilm());
    ASSERT_TRUE(WaitForSound() && WaitForWindow(program, startDialog));
    struct stat index;
    ASSERT_EQ(stat((home / "cache/mesa_shader_cache/index").c_str(), &index), 0);
    EXPECT_GE(index.st_blocks * 512, index.st_size);
}

/// The thread that shows the film is the first to notice.
TEST_F(ApplicationTest, ADisplayThatGoesAwayWhileAFilmPlaysLeavesACopyOfTheSession)
{
    const std::string display = std::getenv("DISPLAY"), own = ":" + std::to_string(100 + getpid() % 10000);
    const Program server({own, "-screen", "0", "1600x1000x24", "-nolisten", "tcp"}, "/usr/bin/Xvfb");
    ASSERT_TRUE(WaitUntil([&] { return std::filesystem::exists("/tmp/.X11-unix/X" + own.substr(1)); }));
    setenv("DISPLAY", own.c_str(), 1);
    Program program(PutFilm());
    ASSERT_TRUE(WaitForSound() && WaitForWindow(program, startDialog));
    ASSERT_TRUE(WaitUntil([] {
        CloseWindows(startDialog);
        return !IsShown(startDialog);
    }));
    Press(mainWindow, "space");
    std::this_thread::sleep_for(std::chrono::seconds(1));
    server.Signal(SIGTERM);
    setenv("DISPLAY", display.c_str(), 1);
    EXPECT_EQ(program.WaitForEnd(), -SIGTERM);
    EXPECT_NE(ReadOwnCopy(home / "copies").find("test_video_2.mov"), std::string::npos);
}

TEST_F(ApplicationTest, HelpErrorsAndURIsNeedNoDisplay)
{
    const std::string display = std::getenv("DISPLAY");
    unsetenv("DISPLAY");
    EXPECT_EQ(Program({"--help"}).WaitForEnd(), 0);
    EXPECT_EQ(Program({"--unknown", "--nohelp"}).WaitForEnd(), 2);
    EXPECT_FALSE(std::filesystem::exists(home / "config/quorvane")) << "nothing is started or changed";
    EXPECT_EQ(Program().WaitForEnd(), 1);
    setenv("DISPLAY", display.c_str(), 1);
}
