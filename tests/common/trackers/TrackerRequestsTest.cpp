/*
 * Sends real requests to a local echo server and checks what comes back through the reply
 * callbacks, for faults, proxying, file uploads and cancelling. The fixture points curl at the
 * server's CA and starts the GUI queue, which has to be pumped for replies to arrive. A test sets
 * a fault on the server, sends through the shared lane, then pumps until its condition holds.
 */
#include "common/trackers/TrackerRequests.h"

#include "common/foundations/GuiQueue.h"
#include "common/preferences/Preferences.h"
#include "common/trackers/PublishRun.h"
#include "tests/peers/Peer.h"
#include "tests/support/TestHome.h"

#include <gtest/gtest.h>

#include <optional>
#include <vector>

namespace
{

using namespace std::chrono_literals;

class Requests : public testing::Test
{
protected:
    Requests()
    {
        GuiQueue::Start([] {});
        CurlHandle::SetCaFile(server["ca"]);
    }
    CurlHandle Post(const std::string& body)
    {
        CurlHandle request = MakeTrackerRequest(server["url"] + "/api");
        request.SetBody(body);
        return request;
    }
    // Waits for the fixture's whole request count to reach zero, so a request still pending from
    // earlier in the test would hold this up too. Replies are collected in a vector so that a
    // second callback is noticed, and at(0) throws if none came.
    TrackerReply Await(CurlHandle request)
    {
        std::vector<TrackerReply> replies;
        requests.Send(lane, std::move(request), [&](const TrackerReply& reply) {
            EXPECT_TRUE(IsGuiThread());
            replies.push_back(reply);
        });
        EXPECT_TRUE(Until([&] { return requests.Count() == 0; }));
        EXPECT_EQ(replies.size(), 1u);
        return replies.at(0);
    }
    static bool Until(const std::function<bool()>& done) { return GuiQueue::RunUntil(done, 60s); }

    TestHome home;
    Peer server{{"echo-server"}};
    // Static, so all tests and both senders in the cancelling test share its two places.
    static inline TrackerLane lane{2};
    TrackerRequests requests;
};

TEST_F(Requests, WhateverHappensThereIsOneReply)
{
    const struct {
        const char* fault;
        bool transferred, ok;
        // An error status still counts as transferred, but Ok() is false and the text is a
        // message; a broken connection fails both and leaves the text empty.
        const char* text;
    } cases[] = {{"delay . value=0", true, true, "hello"},
                 {"notype", true, true, ""},
                 {"cut", false, false, ""},
                 {"hangup", false, false, ""},
                 {"status", true, false, "The server has failed."}};
    for (const auto& expected : cases) {
        SCOPED_TRACE(expected.fault);
        server.Ask(std::string("fault ") + expected.fault);
        const TrackerReply reply = Await(Post("hello"));
        EXPECT_EQ(reply.transferred, expected.transferred);
        EXPECT_EQ(reply.Ok(), expected.ok);
        EXPECT_EQ(reply.text, expected.text);
        server.Ask("heal");
    }
}

TEST_F(Requests, StrangersAndLocalFilesAreNotReached)
{
    home.Put("secret", "secret");
    EXPECT_FALSE(Await(MakeTrackerRequest("file://" + home / "secret")).transferred);
    const Peer stranger({"echo-server"});
    EXPECT_FALSE(Await(MakeTrackerRequest(stranger["url"])).transferred);
}

TEST_F(Requests, TheProxyIsUsedByTheTrackersOwnSwitch)
{
    Peer proxy({"echo-server", "--plain"});
    Preferences::GetInstance()->LocalProxy = "127.0.0.1";
    Preferences::GetInstance()->LocalProxyPort = std::stoi(proxy["port"]);
    EXPECT_TRUE(Await(MakeTrackerRequest(server["url"])).Ok());
    // Names under .invalid never resolve, so a good reply can only have come through the proxy.
    EXPECT_TRUE(Await(MakeTrackerRequest("http://tracker.invalid/api", true)).Ok());
    EXPECT_EQ(proxy.Ask("count tracker.invalid"), "1");
}

TEST_F(Requests, AFileIsPutWholeOrNotAtAll)
{
    const std::string content(2 << 20, '\xff');
    home.Put("frame.png", content);
    for (const bool isThere : {true, false}) {
        CurlHandle request = MakeTrackerRequest(server["url"]);
        SetFileToPut(request, home / (isThere ? "frame.png" : "missing.png"));
        // Compared inside EXPECT_TRUE because EXPECT_EQ would print both strings, 2 MiB each, on
        // failure.
        EXPECT_TRUE(Await(std::move(request)).text == (isThere ? content : ""));
        // Both totals are still 1 after the second pass, so the missing file causes no request at
        // all, not even an empty one.
        EXPECT_EQ(server.Ask("count ^PUT"), "1");
        EXPECT_EQ(server.Ask("count"), "1");
    }
}

TEST_F(Requests, AClientCancelsOnlyItsOwnAndAPublishEndsAsFailed)
{
    server.Ask("fault hold");
    std::optional<bool> result;
    int mine = 0, theirs = 0;
    {
        const PublishRun run([&](bool allSucceeded) { result = allSucceeded; });
        for (int i = 0; i < 5; ++i)
            requests.Send(lane, Post("mine"), [&, step = run.AddStep()](const TrackerReply&) {
                ++mine;
                step.Succeed();
            });
    }
    TrackerRequests other;
    other.Send(lane, Post("theirs"), [&](const TrackerReply&) { ++theirs; });
    // Six requests are sent but two are open, which fills the lane; three of ours and the other
    // client's still wait.
    ASSERT_TRUE(Until([&] { return server.Ask("open") == "2"; }));
    requests.CancelWaiting();
    bool hasQueueRun = false; // the end of a run is told through the queue
    RunLater([&] { hasQueueRun = true; });
    ASSERT_TRUE(Until([&] { return hasQueueRun; }));
    // The three dropped steps have already failed the run, but the two open requests still hold
    // theirs, so no result is due.
    EXPECT_FALSE(result);
    server.Ask("heal");
    ASSERT_TRUE(Until([&] { return result && theirs == 1; }));
    EXPECT_EQ(mine, 2);
    EXPECT_EQ(server.Ask("count mine"), "2");
    EXPECT_FALSE(*result);
}

TEST_F(Requests, BrokenOffRequestsFreeTheirLane)
{
    server.Ask("fault hold old");
    for (int i = 0; i < 2; ++i)
        requests.Send(lane, Post("old"), [](const TrackerReply&) { ADD_FAILURE(); });
    ASSERT_TRUE(Until([&] { return server.Ask("open") == "2"; }));
    requests.CancelAll();
    // The hold applies to "old" alone, so "new" is answered once it gets a place; if the cancelled
    // pair kept theirs, Await would time out.
    EXPECT_EQ(Await(Post("new")).text, "new");
}

} // namespace
