#include "common/preferences/WebPages.h"

#include "tests/support/TestHome.h"

#include <gtest/gtest.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

/// An FTP server takes the end of the connection for the end of the film.
TEST(WebPages, ABrowserHoldsNoConnectionOpen)
{
    const TestHome home;
    std::filesystem::permissions(home.Put("bin/xdg-open", "#!/bin/sh\nexec sleep 20\n"),
                                 std::filesystem::perms::owner_all);
    setenv("PATH", (home / "bin:" + std::getenv("PATH")).c_str(), 1);
    int connection[2];
    ASSERT_EQ(socketpair(AF_UNIX, SOCK_STREAM, 0, connection), 0);
    OpenUrlInBrowser("https://localhost/");
    close(connection[0]);
    pollfd end = {connection[1], POLLIN, 0};
    EXPECT_EQ(poll(&end, 1, 10'000), 1);
    close(connection[1]);
}
