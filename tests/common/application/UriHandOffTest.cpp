#include "common/application/UriHandOff.h"

#include "common/foundations/GuiQueue.h"
#include "tests/support/TestHome.h"

#include <gtest/gtest.h>

#include <functional>
#include <vector>

#include <sys/socket.h>
#include <sys/un.h>
#include <sys/wait.h>
#include <unistd.h>

namespace
{

/// Another copy of the program. It returns when `ready` is true there, and lives until it is killed.
pid_t StartCopy(const std::function<void()>& work)
{
    int ready[2];
    EXPECT_EQ(pipe(ready), 0);
    const pid_t copy = fork();
    if (copy == 0) {
        work();
        EXPECT_EQ(write(ready[1], "", 1), 1);
        pause();
    }
    char byte;
    close(ready[1]);
    EXPECT_EQ(read(ready[0], &byte, 1), 1);
    close(ready[0]);
    return copy;
}

int RunCopy(const std::function<int()>& work)
{
    const pid_t copy = fork();
    if (copy == 0)
        _exit(work());
    int status = 0;
    waitpid(copy, &status, 0);
    return WEXITSTATUS(status);
}

size_t CountSockets(const TestHome& home)
{
    const std::filesystem::directory_iterator folder(home / "runtime/quorvane");
    return static_cast<size_t>(std::distance(begin(folder), end(folder)));
}

} // namespace

TEST(UriHandOff, TheOldestCopyThatLivesTakesIt)
{
    const TestHome home;
    EXPECT_FALSE(HandOverUri("quorvane://session/nobody"));

    UriListener dead;
    const pid_t killed = StartCopy([&] { dead.Start([](const std::string&) {}); });
    kill(killed, SIGKILL);
    waitpid(killed, nullptr, 0);
    EXPECT_EQ(CountSockets(home), 1u);
    EXPECT_EQ(RunCopy([] { return HandOverUri("quorvane://session/nobody") ? 1 : 0; }), 0);
    EXPECT_EQ(CountSockets(home), 0u) << "what a killed copy has left is gone";

    const pid_t again = StartCopy([&] { dead.Start([](const std::string&) {}); });
    kill(again, SIGKILL);
    waitpid(again, nullptr, 0);
    // Two copies that start within a tick of the clock are equally old.
    for (const std::filesystem::path& socket : std::filesystem::directory_iterator(home / "runtime/quorvane"))
        last_write_time(socket, last_write_time(socket) - std::chrono::seconds(1));
    // Forked before this process has threads.
    int go[2];
    ASSERT_EQ(pipe(go), 0);
    const std::string uri = "quorvane://session/new?username=anna&password=" + std::string(7000, 'x');
    const pid_t sender = fork();
    if (sender == 0) {
        char byte;
        const bool started = read(go[0], &byte, 1) == 1;
        _exit(started && HandOverUri(uri) && HandOverUri("second") ? 0 : 1);
    }
    GuiQueue::Start(nullptr);
    std::vector<std::string> received;
    UriListener listener;
    listener.Start([&](const std::string& taken) {
        EXPECT_TRUE(IsGuiThread());
        received.push_back(taken);
    });
    ASSERT_EQ(write(go[1], "", 1), 1);
    EXPECT_TRUE(GuiQueue::RunUntil([&] { return received.size() == 2; }, std::chrono::seconds(60)));
    int status = 1;
    waitpid(sender, &status, 0);
    EXPECT_EQ(status, 0);
    EXPECT_EQ(received, (std::vector<std::string>{uri, "second"}));

    EXPECT_FALSE(HandOverUri("quorvane://a\nhandleuri b"));
    EXPECT_FALSE(HandOverUri(std::string(8192, 'x')));
    listener.Stop();
    EXPECT_EQ(CountSockets(home), 0u);
    EXPECT_FALSE(HandOverUri("quorvane://late"));
}

TEST(UriHandOff, AFolderThatOthersCanUseIsNotTrusted)
{
    const TestHome home;
    std::filesystem::create_directory(home / "runtime/quorvane");
    std::filesystem::permissions(home / "runtime/quorvane", std::filesystem::perms::all);
    UriListener listener;
    listener.Start([](const std::string&) { ADD_FAILURE(); });
    EXPECT_EQ(CountSockets(home), 0u);
    EXPECT_FALSE(HandOverUri("quorvane://session/a"));
}

/// A peer that connects and says nothing, or nonsense, keeps nobody else out.
TEST(UriHandOff, NonsenseIsIgnored)
{
    const TestHome home;
    GuiQueue::Start(nullptr);
    std::vector<std::string> received;
    UriListener listener;
    listener.Start([&](const std::string& uri) { received.push_back(uri); });
    sockaddr_un address{};
    address.sun_family = AF_UNIX;
    (home / "runtime/quorvane/uri-" + std::to_string(getpid()))
        .copy(address.sun_path, sizeof address.sun_path - 1);
    std::vector<int> peers;
    for (const std::string text : {"", "handleuri quorvane://unfinished", "exit\n", "handleuri \x01\n"}) {
        peers.push_back(socket(AF_UNIX, SOCK_STREAM, 0));
        ASSERT_EQ(connect(peers.back(), reinterpret_cast<const sockaddr*>(&address), sizeof address), 0);
        EXPECT_EQ(send(peers.back(), text.data(), text.size(), 0), static_cast<ssize_t>(text.size()));
    }
    while (!HandOverUri("good")) { // the others have a second each
    }
    EXPECT_TRUE(GuiQueue::RunUntil([&] { return !received.empty(); }, std::chrono::seconds(60)));
    EXPECT_EQ(received, std::vector<std::string>{"good"});
    for (const int peer : peers)
        close(peer);
}

TEST(UriQueue, GivesTheOldestFirst)
{
    UriQueue queue;
    EXPECT_FALSE(queue.TakeOldest());
    queue.Add("one");
    queue.Add("two");
    EXPECT_EQ(queue.TakeOldest(), "one");
    EXPECT_EQ(queue.TakeOldest(), "two");
    EXPECT_FALSE(queue.TakeOldest());
}
