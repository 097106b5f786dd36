#include "widgets/application/CrashReports.h"

#include "common/foundations/AppPaths.h"
#include "common/foundations/CurlHandle.h"
#include "common/foundations/Encodings.h"
#include "common/foundations/Files.h"
#include "common/foundations/Text.h"
#include "common/foundations/Worker.h"
#include "tests/peers/Peer.h"
#include "tests/support/StubApplication.h"
#include "tests/support/TestHome.h"
#include "widgets/application/CrashHandler.h"

#include <gtest/gtest.h>
#include <wx/mstream.h>
#include <wx/zipstrm.h>

#include <csignal>
#include <sys/resource.h>

namespace
{

/// By name in the report's list of calls.
extern "C" __attribute__((noinline)) void OverflowTheStack(volatile char* above)
{
    volatile char room[4096];
    room[0] = *above;
    if (room[0] == 0) // always, but the compiler cannot know
        OverflowTheStack(room);
    room[1] = room[0];
}

enum class Thread { Main, Worker };

/// Another run of the program, which ends badly. Gives the signal that ended it.
int Crash(const std::string& folder, int signal, Thread thread = Thread::Main)
{
    const pid_t child = fork();
    if (child == 0) {
        const rlimit noCore{0, 0};
        setrlimit(RLIMIT_CORE, &noCore);
        InstallCrashHandler(folder);
        char top = 0;
        Worker worker;
        if (thread == Thread::Worker)
            worker.Start([&top](const std::atomic<bool>&) { OverflowTheStack(&top); });
        worker.Join();
        if (signal == SIGSEGV)
            OverflowTheStack(&top);
        raise(signal);
        _exit(0);
    }
    int status = 0;
    waitpid(child, &status, 0);
    return WIFSIGNALED(status) ? WTERMSIG(status) : 0;
}

std::string Unzip(const std::string& archive, const std::string& name)
{
    wxMemoryInputStream stream(archive.data(), archive.size());
    wxZipInputStream zip(stream);
    while (const std::unique_ptr<wxZipEntry> entry{zip.GetNextEntry()}) {
        std::string content(static_cast<size_t>(entry->GetSize()), '\0');
        zip.Read(content.data(), content.size());
        if (entry->GetName().utf8_string() == name)
            return content;
    }
    return "(no " + name + ")";
}

class CrashReportsTest : public testing::Test
{
protected:
    CrashReportsTest()
    {
        GuiQueue::Start(nullptr);
        *App().preferences.operator->() = ApplicationPreferences();
    }

    void SetUpMail(Peer& server)
    {
        CurlHandle::SetCaFile(server["ca"]);
        Preferences& preferences = App().preferences;
        preferences->MailServer = "localhost";
        preferences->MailPort = ParseInt(server["port"]);
        preferences->MailSender = "anna@localhost";
        preferences->MailRecipient = "makers@localhost";
    }

    const TestHome home;
    const std::string folder = home / "crashes";
    StubApplication application;
};

constexpr char question[] = "Quorvane closed unexpectedly.?";

} // namespace

TEST_F(CrashReportsTest, ACrashIsMailedAtTheNextStart)
{
    ASSERT_EQ(Crash(folder, SIGSEGV), SIGSEGV) << "the crash takes its usual course";
    ASSERT_EQ(ListDirectory(folder).size(), 1u);
    const std::string path = ListDirectory(folder)[0];
    const std::string report = home.Slurp(path);
    EXPECT_TRUE(report.starts_with("Quorvane " QUORVANE_VERSION "\n")) << report;
    EXPECT_NE(report.find("\n\nsegmentation fault\n"), std::string::npos) << report;
    EXPECT_GT(SplitString(report, '\n').size(), 20u) << report;

    std::filesystem::create_directory(home / "mail");
    Peer server({"mail-server", home / "mail"});
    SetUpMail(server);
    application.answer = 8; // not now
    OfferCrashReports(folder);
    EXPECT_EQ(ListDirectory(folder).size(), 1u);
    application.answer = 2;
    OfferCrashReports(folder);
    EXPECT_EQ(application.shown, (std::vector<std::string>{question, question, "Submitting crash reports"}));
    EXPECT_TRUE(ListDirectory(folder).empty());

    std::string mail = home.Slurp(home / "mail/1.eml");
    mail.erase(0, mail.find("application/octet-stream"));
    mail.erase(0, mail.find("\r\n\r\n"));
    const std::string archive = Base64Decode(mail.substr(0, mail.find("--")));
    EXPECT_EQ(Unzip(archive, "version.txt"), report.substr(0, report.find("\n\n")) + "\n");
    EXPECT_EQ(Unzip(archive, GetFileNameFromPath(path)), report);

    application.shown.clear();
    OfferCrashReports(folder);
    EXPECT_TRUE(application.shown.empty());
}

TEST_F(CrashReportsTest, AWorkerWhoseStackHasOverflowedIsReportedToo)
{
    ASSERT_EQ(Crash(folder, SIGABRT, Thread::Worker), SIGSEGV);
    ASSERT_EQ(ListDirectory(folder).size(), 1u);
    EXPECT_NE(home.Slurp(ListDirectory(folder)[0]).find("segmentation fault"), std::string::npos);
}

TEST_F(CrashReportsTest, WhatCannotBeSentStaysForTheNextStart)
{
    ASSERT_EQ(Crash(folder, SIGABRT), SIGABRT);
    ASSERT_EQ(Crash(folder, SIGFPE), SIGFPE);
    {
        std::filesystem::create_directory(home / "mail");
        Peer server({"mail-server", home / "mail"});
        SetUpMail(server);
    }
    application.answer = 2;
    OfferCrashReports(folder);
    EXPECT_EQ(ListDirectory(folder).size(), 2u);
    ASSERT_EQ(application.shown.size(), 3u);
    EXPECT_NE(application.shown[2].find("did not take"), std::string::npos);
}

TEST_F(CrashReportsTest, WithoutAMailAccountTheUserIsToldOnceWhereTheyAre)
{
    ASSERT_EQ(Crash(folder, SIGFPE), SIGFPE);
    ASSERT_EQ(Crash(folder, SIGBUS), SIGBUS);
    OfferCrashReports(folder);
    OfferCrashReports(folder);
    ASSERT_EQ(application.shown.size(), 1u);
    EXPECT_NE(application.shown[0].find(folder + "/kept"), std::string::npos) << application.shown[0];
    EXPECT_EQ(ListDirectory(folder + "/kept").size(), 2u);
}

TEST_F(CrashReportsTest, NeverMeansNever)
{
    ASSERT_EQ(Crash(folder, SIGILL), SIGILL);
    std::filesystem::create_directory(home / "mail");
    Peer server({"mail-server", home / "mail"});
    SetUpMail(server);
    application.answer = 4;
    OfferCrashReports(folder);
    OfferCrashReports(folder);
    EXPECT_EQ(application.shown, std::vector<std::string>{question});
    EXPECT_TRUE(App().preferences->NeverAskCrashReports);
}

TEST_F(CrashReportsTest, UnsavedWorkIsToldOfOnce)
{
    TellOfUnsavedWork();
    EXPECT_TRUE(application.shown.empty());
    {
        LastingList ended("unsaved-work");
        ended.Open(GetUserDataFolder(), {});
        ended.Set({home / "autoSave_key.qvj"});
        TellOfUnsavedWork();
        EXPECT_TRUE(application.shown.empty()) << "that one is still running";
    }
    TellOfUnsavedWork();
    TellOfUnsavedWork();
    ASSERT_EQ(application.shown.size(), 1u);
    EXPECT_NE(application.shown[0].find('\n' + home / "autoSave_key.qvj"), std::string::npos);
}
