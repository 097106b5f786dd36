// The three ways to the server, with proxies that are scripts.
#include "common/connection/ConnectPaths.h"

#include "TestCertificates.h"
#include "TestClient.h"
#include "TestServer.h"

#include "common/connection/LoginServerSelection.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

using testing::ElementsAre;

namespace
{
/// Answers a CONNECT in two pieces, the second with the first bytes of the server, and becomes a tunnel.
TestServer::Script MakeProxy(int port, std::vector<std::string>& requests, const std::string& status)
{
    return [&requests, port, status](ServerSide& client) {
        requests.push_back(client.ReadUntil("\r\n\r\n"));
        client.Send(status.substr(0, 10));
        client.Send(status.substr(10) + "\r\nVia: a proxy\r\n\r\n");
        if (status.find(" 200") != std::string::npos)
            client.Forward(port);
    };
}

/// A port that is taken, but where nobody listens.
struct DeadPort {
    DeadPort()
    {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof address;
        EXPECT_EQ(bind(socket, reinterpret_cast<const sockaddr*>(&address), size), 0);
        getsockname(socket, reinterpret_cast<sockaddr*>(&address), &size);
        port = ntohs(address.sin_port);
    }
    ~DeadPort() { close(socket); }

    const int socket = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    int port = 0;
};

const TestServer::Script letIn = [](ServerSide& server) { server.LogIn(); };
} // namespace

TEST(ConnectPaths, AreTriedFromThePreferredOneOn)
{
    const int expected[3][3] = {{0, 1, 2}, {1, 0, 2}, {2, 0, 1}};
    for (int mode = 0; mode < 3; ++mode)
        for (int attempt = 0; attempt < 3; ++attempt)
            EXPECT_EQ(ConnectByMode(mode, attempt), expected[mode][attempt]);
    EXPECT_EQ(ConnectByMode(7, 1), 1);
}

TEST(ConnectPaths, TheServerIsSelectedOrNamedByTheEnvironment)
{
    ConnectionSettings settings;
    settings.servers.defaultServers[0] = "one";
    settings.servers.defaultServers[1] = "two";
    settings.servers.primaryAlternateServer = "three";
    EXPECT_EQ(settings.GetLoginServerHost(), "one");
    EXPECT_TRUE(settings.servers.HasSecondServer());
    settings.servers.usePrimary = false;
    EXPECT_EQ(settings.GetLoginServerHost(), "two");
    EXPECT_FALSE(settings.servers.HasSecondServer());
    settings.servers.usingDefaultServers = false;
    EXPECT_EQ(settings.GetLoginServerHost(), "");
    settings.servers.usePrimary = true;
    EXPECT_EQ(settings.GetLoginServerHost(), "three");
    EXPECT_FALSE(settings.servers.HasSecondServer());

    const std::pair<const char*, int> ports[] = {{"17", 17}, {"port", 5068}, {"", 5068}};
    for (const auto& [text, port] : ports) {
        setenv("QUORVANE_LOGIN_PORT", text, 1);
        EXPECT_EQ(settings.GetLoginServerPort(), port);
    }
    settings.useTls = false;
    EXPECT_EQ(settings.GetLoginServerPort(), 5069);
    setenv("QUORVANE_LOGIN_SERVER", "four", 1);
    EXPECT_EQ(settings.GetLoginServerHost(), "four");
}

TEST(ConnectPaths, TheRelayIsTheSecondWayAndIsRemembered)
{
    std::vector<std::string> requests;
    TestServer server({letIn});
    const DeadPort dead; // so that only the relay leads to the server
    TestServer relay({MakeProxy(server.GetPort(), requests, "HTTP/1.0 200 Connection established"),
                      MakeProxy(server.GetPort(), requests, "HTTP/1.1 200 OK")});
    ConnectionSettings settings = MakeLocalSettings(dead.port);
    settings.relay = "127.0.0.1:" + std::to_string(relay.GetPort());
    TestClient client(settings);
    client.Start();
    EXPECT_THAT(client.Finish(), ElementsAre("ConnectMethodChanged 1", "LoggedIn", "ConnectionLost"));
    // The second answer is not one of the service's relay.
    EXPECT_EQ(OpenConnection(ConnectViaProxy, settings).failure, "Unexpected response");
    relay.Stop();
    ASSERT_EQ(requests.size(), 2u);
    EXPECT_EQ(requests[0], "CONNECT localhost:" + std::to_string(dead.port) + " HTTP/1.0\r\n\r\n");
}

TEST(ConnectPaths, TheUserIsToldWhyTheirOwnWayHasFailed)
{
    const DeadPort dead;
    TestClient client(MakeLocalSettings(dead.port));
    client.Start();
    EXPECT_THAT(client.Finish(), ElementsAre("ConnectionLost"));
    EXPECT_EQ(client.connection.GetConnectFailure(),
              "localhost, port " + std::to_string(dead.port) + ": Connection refused");
}

TEST(ConnectPaths, TheUserIsToldThatTheServerHasHungUp)
{
    TestServer server({[](ServerSide&) {}});
    TestClient client(MakeLocalSettings(server.GetPort()));
    client.Start();
    EXPECT_THAT(client.Finish(), testing::Contains("ConnectionLost"));
    EXPECT_EQ(client.connection.GetConnectFailure(),
              "localhost, port " + std::to_string(server.GetPort()) + ": End of stream");
}

TEST(ConnectPaths, TheUsersProxyIsAskedAgainWithCredentials)
{
    struct Case {
        std::vector<std::string> answers;
        std::vector<std::string> events;
    };
    const std::string refused = "HTTP/1.0 407 Proxy Authentication Required", open = "HTTP/1.1 200 OK";
    const Case cases[] = {
        {{open}, {"ConnectMethodChanged 2", "LoggedIn", "ConnectionLost"}},
        {{refused, open}, {"ConnectMethodChanged 2", "LoggedIn", "ConnectionLost"}},
        {{refused, "HTTP/1.1 403 Forbidden"}, {"ProxyLoginRequired", "ConnectionClosed"}},
        {{"HTTP/1.0 502 Bad Gateway"}, {"ConnectionLost"}},
        {{"it does not speak HTTP"}, {"ConnectionLost"}},
    };
    for (const Case& test : cases) {
        std::vector<std::string> requests;
        TestServer server({letIn});
        std::vector<TestServer::Script> scripts;
        for (const std::string& answer : test.answers)
            scripts.push_back(MakeProxy(server.GetPort(), requests, answer));
        TestServer proxy(scripts);
        ConnectionSettings settings = MakeLocalSettings(server.GetPort());
        settings.useProxy = true;
        settings.localProxy = {"127.0.0.1", proxy.GetPort(), "jo", "pass"};
        TestClient client(settings);
        client.Start();
        EXPECT_EQ(client.Finish(), test.events) << test.answers[0];
        proxy.Stop();
        ASSERT_EQ(requests.size(), test.answers.size());
        if (requests.size() == 2) {
            const std::string name = "localhost:" + std::to_string(server.GetPort());
            EXPECT_EQ(requests[1], "CONNECT " + name + " HTTP/1.1\r\nHost: " + name +
                                       "\r\nProxy-Authorization: Basic am86cGFzcw==\r\n\r\n");
        }
    }
}

TEST(ConnectPaths, EachRefusesWhatItIsNotMeantFor)
{
    ConnectionSettings settings = MakeLocalSettings(1);
    EXPECT_EQ(OpenConnection(ConnectViaProxy, settings).failure, "No Quorvane HTTP Proxy server set");
    EXPECT_EQ(OpenConnection(ConnectViaLocalProxy, settings).failure, "No localProxy Information set");
    settings.localProxy.host = "127.0.0.1";
    EXPECT_EQ(OpenConnection(ConnectViaLocalProxy, settings).failure, "localProxy not enabled");
    settings.useProxy = true;
    settings.localProxy.port = 1;
    EXPECT_EQ(OpenConnection(ConnectViaLocalProxy, settings).failure,
              "the proxy 127.0.0.1:1: Connection refused");
    EXPECT_EQ(OpenConnection(ConnectDirect, settings).failure, "Connecting via proxy");
    EXPECT_EQ(OpenConnection(ConnectViaProxy, settings).failure, "Connecting via proxy");
}

TEST(ConnectPaths, TheCertificateIsCheckedOnTheStreamOfTheLogIn)
{
    TestCertificates certificates;
    struct Case {
        TestCertificates::Wish wish;
        bool accepted;
    };
    const Case cases[] = {{{"localhost", {}}, true},
                          {{"localhost", {"other.example.com"}}, false},
                          {{"localhost", {}, false, true}, false},
                          {{"localhost", {}, false, false, true}, false}};
    for (const Case& test : cases) {
        TestServer server({letIn}, certificates.MakeServer(test.wish));
        std::vector<std::string> requests;
        TestServer proxy({MakeProxy(server.GetPort(), requests, "HTTP/1.0 200 OK")});
        ConnectionSettings settings = MakeLocalSettings(server.GetPort());
        settings.useTls = true;
        settings.caFile = certificates.GetCaFile();
        settings.relay = "127.0.0.1:" + std::to_string(proxy.GetPort());
        for (const int method : {0, 1, 2}) {
            settings.useProxy = method == 2;
            settings.localProxy = {"127.0.0.1", proxy.GetPort(), "", ""};
            for (const bool check : {true, false}) {
                settings.checkDomainCertificate = check;
                const ConnectResult result = OpenConnection(static_cast<ConnectMethod>(method), settings);
                EXPECT_EQ(result.connection != nullptr, test.accepted || !check) << method << result.failure;
                EXPECT_TRUE(result.connection || result.failure.starts_with("Connection not active"));
            }
        }
    }
}

TEST(ConnectPaths, ALogInByTls)
{
    TestCertificates certificates;
    TestServer server({[](ServerSide& server) {
                          server.LogIn();
                          EXPECT_EQ(FindText(server.ReadStanza(), "body"), std::string(1'000'000, 'x'));
                          server.Send("<message from='localhost'><body>" + std::string(1'000'000, 'y') +
                                      "</body></message>");
                          EXPECT_EQ(server.ReadStanza(), "</stream:stream>");
                      }},
                      certificates.MakeServer({"localhost", {}}));
    ConnectionSettings settings = MakeLocalSettings(server.GetPort());
    settings.useTls = true;
    settings.caFile = certificates.GetCaFile();
    TestClient client(settings);
    client.Start();
    ASSERT_TRUE(client.events.WaitFor("LoggedIn"));
    client.connection.QueueGroupChatLine("room@rooms", std::string(1'000'000, 'x'));
    EXPECT_TRUE(client.events.WaitFor("ServerMessage " + std::string(1'000'000, 'y')));
    client.connection.Close();
    EXPECT_THAT(client.Finish(), ElementsAre("ConnectionClosed"));
}

TEST(ConnectPaths, TheTestTriesEveryMethodTwice)
{
    TestServer server({[](ServerSide&) {}});
    ConnectionSettings settings = MakeLocalSettings(server.GetPort());
    settings.servers.usePrimary = false; // the test is about the first server whatever is current
    {
        TestClient client(settings);
        EXPECT_TRUE(client.connection.TestConnectivity());
        EXPECT_FALSE(client.connection.IsConnected());
    }
    std::vector<std::string> requests;
    TestServer proxy({MakeProxy(server.GetPort(), requests, "HTTP/1.0 500 Sorry"),
                      MakeProxy(server.GetPort(), requests, "HTTP/1.0 200 OK"),
                      MakeProxy(server.GetPort(), requests, "HTTP/1.0 500 Sorry")});
    settings.useProxy = true;
    settings.preferredMethod = 0; // the proxy is new: the last log-in went without it
    settings.localProxy = {"127.0.0.1", proxy.GetPort(), "", ""};
    TestClient client(settings);
    EXPECT_TRUE(client.connection.TestConnectivity());
    EXPECT_FALSE(client.connection.TestConnectivity());
    proxy.Stop();
    EXPECT_EQ(requests.size(), 4u);
}
