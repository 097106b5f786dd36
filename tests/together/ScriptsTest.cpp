#include "Program.h"
#include "tests/peers/Peer.h"
#include "tests/support/TestHome.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <string>

TEST(Scripts, AreStartedByJoiningByMediaAndByLinksOneAtATime)
{
    Peer server{{"session-server", "--end-with-parent", "--account", "anna red"}};
    setenv("QUORVANE_LOGIN_SERVER", "localhost", 1);
    setenv("QUORVANE_LOGIN_PORT", server["tls"].c_str(), 1);
    const TestHome home;
    home.Put("store.sh", "echo \"$@\" $(cat) > $1.part; mv $1.part $1");
    home.Put("wait.sh", "touch waiting; until [ -e go ] || [ ! -d ~ ]; do sleep 0.02; done; touch waited");
    home.Put("config/quorvane/settings",
             "AcceptedLicenseVersion=" QUORVANE_VERSION "\nServiceUpdateUrl=\nServiceCaFile=" + server["ca"] +
                 "\nServiceWebUrl=https://localhost:" + server["web"] + R"(
[UserScripts/script00]
command=sh store.sh online
triggerEventEnabled=1
triggerEvent=1
[UserScripts/script01]
command=sh store.sh media
triggerEventEnabled=1
triggerEvent=2
[UserScripts/script02]
name=wait
command=sh wait.sh
blocking=1
[UserScripts/script03]
name=next
command=sh -c 'sh store.sh link $(ls waited) "$@"'
)");
    const auto gets = [&](const std::string& file, const std::string& text) {
        WaitUntil([&] { return std::filesystem::exists(home / file); });
        return TestHome::Slurp(home / file).find(text) != std::string::npos;
    };

    const std::string film = std::filesystem::path(PROGRAM).parent_path() / "share/quorvane/test_video_2.mov";
    const Program program({"--username=anna", "--password=red", "--add=" + film});
    EXPECT_TRUE(gets("online", "--offline-key=_ONLINE_"));
    EXPECT_TRUE(gets("media", "<name>test_video_2.mov</name>"));

    EXPECT_EQ(Program({"uri:quorvane://script/wait"}).WaitForEnd(), 0);
    ASSERT_TRUE(gets("waiting", ""));
    EXPECT_EQ(Program({"uri:quorvane://script/Next?a=1"}).WaitForEnd(), 0);
    home.Put("go", "");
    EXPECT_TRUE(gets("link", "link waited "));
    EXPECT_TRUE(gets("link", "--url=quorvane://script/Next?a=1 "));
}

TEST(Links, OneWithAUserNameFillsInTheStartDialogThatIsOpen)
{
    Peer server{{"session-server", "--end-with-parent", "--account", "anna red"}};
    setenv("QUORVANE_LOGIN_SERVER", "localhost", 1);
    setenv("QUORVANE_LOGIN_PORT", server["tls"].c_str(), 1);
    const TestHome home;
    home.Put("config/quorvane/settings",
             "AcceptedLicenseVersion=" QUORVANE_VERSION "\nServiceUpdateUrl=\nServiceCaFile=" + server["ca"] +
                 "\nServiceWebUrl=https://localhost:" + server["web"] + "\n");
    const Program program;
    std::vector<unsigned long> first;
    ASSERT_TRUE(WaitUntil([&] { return !(first = FindWindows("Login")).empty(); }));
    EXPECT_EQ(Program({"uri:quorvane://session/new?username=anna"}).WaitForEnd(), 0);
    ASSERT_TRUE(WaitUntil([&] { return FindWindows("Login") != first && IsShown("Login"); }));
    Press("Login", "r e d Return"); // the password is all that is left to type
    EXPECT_TRUE(WaitUntil([] { return IsShown("^Session Key"); }));
}

TEST(Scripts, AndTheTitleGetNoKeyBeforeTheServiceHasToldTheOneForGuests)
{
    Peer server{{"session-server", "--end-with-parent"}};
    ASSERT_EQ(server.Ask("account anna red managed=1"), "ok");
    ASSERT_EQ(server.Ask("pause web"), "ok");
    setenv("QUORVANE_LOGIN_SERVER", "localhost", 1);
    setenv("QUORVANE_LOGIN_PORT", server["tls"].c_str(), 1);
    const TestHome home;
    home.Put("store.sh", "echo \"$@\" > $1.part; mv $1.part $1");
    home.Put("config/quorvane/settings",
             "AcceptedLicenseVersion=" QUORVANE_VERSION "\nServiceUpdateUrl=\nServiceCaFile=" + server["ca"] +
                 "\nServiceWebUrl=https://localhost:" + server["web"] + R"(
[UserScripts/script00]
command=sh store.sh online
triggerEventEnabled=1
triggerEvent=1
[UserScripts/script01]
command=sh store.sh media
triggerEventEnabled=1
triggerEvent=2
)");

    // The film is added once the session is in step, so its script tells that this moment has passed.
    const std::string film = std::filesystem::path(PROGRAM).parent_path() / "share/quorvane/test_video_2.mov";
    const Program program({"--username=anna", "--password=red", "--add=" + film});
    ASSERT_TRUE(WaitUntil([&] { return std::filesystem::exists(home / "media"); }));
    EXPECT_FALSE(IsShown("^Session Key"));
    EXPECT_FALSE(std::filesystem::exists(home / "online"));

    ASSERT_EQ(server.Ask("resume web"), "ok");
    ASSERT_TRUE(WaitUntil([&] { return std::filesystem::exists(home / "online"); }));
    const std::string arguments = TestHome::Slurp(home / "online");
    const size_t begin = arguments.find("--key=") + 6;
    const std::string key = arguments.substr(begin, arguments.find(' ', begin) - begin);
    EXPECT_TRUE(WaitUntil([&] { return IsShown("^Session Key: " + key + "$"); })) << arguments;
}
