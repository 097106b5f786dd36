#include "common/foundations/AppPaths.h"
#include "common/foundations/Files.h"
#include "common/foundations/JobQueue.h"
#include "common/foundations/Text.h"
#include "common/ftrack/FtrackLocalFileResolver.h"
#include "common/ftrack/WebSocket.h"
#include "tests/common/ftrack/FtrackFixture.h"

#include <gmock/gmock.h>

namespace
{

using namespace std::chrono_literals;

class WebSockets : public FtrackFixture
{
protected:
    static std::unique_ptr<WebSocket> Open(const std::string& httpsUrl)
    {
        return WebSocket::fromUrl("wss" + httpsUrl.substr(5), [] { return false; });
    }
    /// The next message; nothing when the connection ends first.
    std::optional<std::string> Exchange(const std::string& text)
    {
        std::optional<std::string> answer;
        socket->send(text);
        EXPECT_TRUE(Until([&] {
            socket->poll(10ms);
            socket->dispatch([&](const std::string& message) { answer = message; });
            return answer || socket->readyState() == WebSocket::State::Closed;
        }));
        return answer;
    }
    std::unique_ptr<WebSocket> socket = Open(server["url"] + "/echo");
};

TEST_F(WebSockets, CarryEveryLengthFragmentsAndPings)
{
    ASSERT_TRUE(socket);
    for (const size_t length : {0, 125, 126, 65535, 65536, 1 << 20}) {
        const std::string text = RandomAlphanumericString(length);
        EXPECT_TRUE(Exchange(text) == text) << length;
    }
    // "ab" without its end, a ping "xyz", and "c" masked
    EXPECT_EQ(Exchange("hex:01026162 890378797a 80810102030462"), "abc");
    EXPECT_EQ(Exchange("hex:8800"), std::nullopt);
    EXPECT_TRUE(Until([&] { return server.Ask("heard") == R"(["10 xyz", "8 "])"; }));
}

TEST_F(WebSockets, RefuseWhatIsNotRight)
{
    ASSERT_TRUE(socket);
    EXPECT_EQ(Exchange("hex:817fffffffffffffffff41"), std::nullopt);
    EXPECT_FALSE(Open(server["url"] + "/api"));
    EXPECT_FALSE(Open(Peer({"ftrack-server"})["url"] + "/echo")); // of an unknown authority
    EXPECT_FALSE(WebSocket::fromUrl(server["url"] + "/echo", [] { return false; }));
}

class EventHub : public FtrackFixture
{
protected:
    void Start(FtrackLocalFileResolver::Times times)
    {
        resolver.emplace(FtrackLogin::GetInstance().connection, times);
    }
    std::string Resolve()
    {
        const auto paths = std::make_shared<std::vector<std::string>>();
        resolver->AddRequest(component, [paths](const std::string& path) { paths->push_back(path); });
        EXPECT_TRUE(Until([&] { return !paths->empty(); }));
        return paths->empty() ? "no call" : paths->front();
    }
    const std::string component = IdOf("FileComponent", "main");
    std::optional<FtrackLocalFileResolver> resolver;
};

TEST_F(EventHub, SubscribesAsksAndKeepsTheLineAlive)
{
    Start({60s, 60s});
    EXPECT_EQ(ReadWholeFile(Resolve()), "640 360 48 sh010 main");
    const std::string session = GetFileNameFromPath(MemberText(Element(Ask("log /websocket/"), 0), "target"));
    const auto event = [&](const std::string& data, const std::string& id, const std::string& topic) {
        return R"({"args":[{"data":)" + data + R"(,"id":")" + id +
               R"(","in_reply_to_event":null,"sent":null,"source":{"id":")" + session +
               R"(","user":{"username":"ida"}},"target":"","topic":")" + topic +
               R"("}],"name":"ftrack.event"})";
    };
    const std::string subscription =
        R"({"subscriber":{"id":")" + session + R"("},"subscription":"topic=ftrack.meta.reply"})";
    const JSONValue heard = Ask("heard");
    EXPECT_EQ(Element(heard, 0).GetString(),
              "5:1+::" + event(subscription, GetClientId(), "ftrack.meta.subscribe"));
    EXPECT_EQ(Element(heard, 1).GetString(),
              "5:2+::" + event(R"({"componentId":")" + component + "\"}", GetClientId() + "_1",
                               "ftrack.location.request-resolve"));
    Start({60s, 50ms});
    Resolve();
    EXPECT_TRUE(Until([&] { return server.Ask("heard").find("\"2:4+::Hello\"") != std::string::npos; }));
}

TEST_F(EventHub, AServerThatGreetsInWordsTooIsSubscribedToOnce)
{
    server.Ask("set hub '\"welcome\"'");
    Start({60s, 60s});
    EXPECT_NE(Resolve(), "");
    EXPECT_EQ(Ask("heard").GetArray().size(), 2u);
}

TEST_F(EventHub, AnImageSequenceBeginsWithItsFirstFrame)
{
    server.Ask("set hub '\"sequence\"'");
    Start({60s, 60s});
    EXPECT_EQ(ReadWholeFile(Resolve()), "640 360 48 sh010 main 1001");
}

TEST_F(EventHub, WrongAnswersAreNone)
{
    for (const std::string behaviour : {"mute", "silent", "foreign", "missing"}) {
        Start({1s, 60s});
        server.Ask("set hub '\"" + behaviour + "\"'");
        EXPECT_EQ(Resolve(), "") << behaviour;
    }
}

TEST_F(EventHub, ALongListWaitsAsLongAsItsAnswersGoOn)
{
    server.Ask("set hub '\"slow\"'");
    Start({1500ms, 60s});
    std::vector<std::string> paths;
    for (int request = 0; request < 6; ++request)
        resolver->AddRequest(component, [&](const std::string& path) { paths.push_back(path); });
    EXPECT_TRUE(Until([&] { return paths.size() == 6; }));
    EXPECT_THAT(paths, testing::Each(testing::Not("")));
}

TEST_F(EventHub, AfterEveryEndOfTheLineTheNextRequestConnectsAgain)
{
    Start({120s, 120s});
    for (const char* const trouble : {"fault status socket.io/1/[?]", "fault html /websocket/",
                                      "set hub '\"cut\"'", "set hub '\"end\"'"}) {
        server.Ask(trouble);
        EXPECT_EQ(Resolve(), "") << trouble;
        server.Ask("heal");
    }
    server.Ask("set hub '\"answer\"'");
    EXPECT_NE(Resolve(), "");
}

class EventHubAtTheEnd : public EventHub, public testing::WithParamInterface<const char*>
{
};

TEST_P(EventHubAtTheEnd, DoesNotHoldUpTheProgram)
{
    Start({120s, 120s});
    server.Ask("set hub '\"silent\"'");
    server.Ask(std::string("fault hold ") + GetParam());
    resolver->AddRequest(component, [](const std::string&) {});
    ASSERT_TRUE(Until([&] { return Ask("open") == 1 || Ask("heard").GetArray().size() == 2; }));
    EXPECT_TRUE(JobQueue::StopAll(10s));
}

INSTANTIATE_TEST_SUITE_P(While, EventHubAtTheEnd, testing::Values("api_user", "/websocket/", "nothing"));

} // namespace
