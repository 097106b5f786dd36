#include "common/preferences/WebPages.h"

#include "common/preferences/Preferences.h"
#include "tests/support/TestHome.h"

#include <gtest/gtest.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

/// In place of the desktop's own program for opening addresses.
static void PutOpener(const TestHome& home, const std::string& script)
{
    std::filesystem::permissions(home.Put("bin/xdg-open", "#!/bin/sh\n" + script + "\n"),
                                 std::filesystem::perms::owner_all);
    setenv("PATH", (home / "bin:" + std::getenv("PATH")).c_str(), 1);
}

TEST(WebPages, ThoseOfNoServiceLeadToTheGuide)
{
    const TestHome home;
    PutOpener(home,
              "echo \"$1\" > " + home / "opening" + " && mv " + home / "opening" + " " + home / "opened");
    Preferences::GetInstance()->ServiceWebUrl = "";
    Preferences::GetInstance()->ServiceManualUrl = "https://help.example.com";
    OpenServicePage(GetPasswordPage());
    for (int wait = 0; wait < 1000 && !std::filesystem::exists(home / "opened"); ++wait)
        usleep(10'000);
    EXPECT_TRUE(home.Slurp(home / "opened").starts_with("https://help.example.com/manual/"));
}

/// An FTP server takes the end of the connection for the end of the film.
TEST(WebPages, ABrowserHoldsNoConnectionOpen)
{
    const TestHome home;
    PutOpener(home, "exec sleep 20");
    int connection[2];
    ASSERT_EQ(socketpair(AF_UNIX, SOCK_STREAM, 0, connection), 0);
    OpenUrlInBrowser("https://localhost/");
    close(connection[0]);
    pollfd end = {connection[1], POLLIN, 0};
    EXPECT_EQ(poll(&end, 1, 10'000), 1);
    close(connection[1]);
}
