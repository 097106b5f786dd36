// How a run begins, goes on and ends, against servers that follow a script.
#include "TestClient.h"
#include "TestServer.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;

namespace
{
using namespace std::chrono_literals;

constexpr size_t longLine = 30'000'000; ///< bytes, more than the system takes from a sender at once

struct Ending {
    const char* name;
    TestServer::Script script;
    std::vector<std::string> events;
    const char* user = "guest";
};

} // namespace

TEST(Run, EveryEndIsToldOnceAndByItsName)
{
    const std::string refused = "<presence type='error' from='ROOM@rooms/a'><error type='auth' code='403'>";
    const std::vector<Ending> endings = {
        {"the server hangs up at once", [](ServerSide&) {}, {"ConnectionLost"}},
        {"it hangs up before it has said all",
         [](ServerSide& server) { server.Send("<?xml version='1"); },
         {"ConnectionLost"}},
        {"it talks about something else",
         [](ServerSide& server) { server.Send("HTTP/1.1 400 Bad Request\r\n\r\n"); },
         {"ConnectionLost"}},
        {"it ends the stream after its features",
         [](ServerSide& server) {
             server.OpenStream();
             server.Send("</stream:stream>");
         },
         {"ConnectionLost"}},
        {"wrong password",
         [](ServerSide& server) {
             server.OpenStream();
             server.Authenticate("guest", "another");
             EXPECT_TRUE(server.WaitForEnd());
         },
         {"LoginRefused", "ConnectionClosed"}},
        {"the log-in is not possible",
         [](ServerSide& server) {
             server.OpenStream();
             server.ReadStanza();
             server.Send("<failure xmlns='urn:ietf:params:xml:ns:xmpp-sasl'><invalid-mechanism/></failure>");
         },
         {"LoginRefused", "ConnectionClosed"}},
        {"a server that does not know the password",
         [](ServerSide& server) {
             server.OpenStream();
             server.Authenticate("guest", "guest", false);
         },
         {"LoginRefused", "ConnectionClosed"}},
        {"the resource is in use",
         [](ServerSide& server) {
             server.OpenStream();
             server.Authenticate("guest", "guest");
             server.OpenStream();
             server.ReadStanza();
             server.Send("<iq type='error'><error code='405'/></iq>");
             server.WaitForEnd();
         },
         {"ConnectionClosed"}},
        {"the stream ends while nothing happens",
         [](ServerSide& server) { server.LogIn(); },
         {"LoggedIn", "ConnectionLost"}},
        {"it ends in the middle of a stanza",
         [](ServerSide& server) {
             server.LogIn();
             server.Send("<message><body>");
         },
         {"LoggedIn", "ConnectionLost"}},
        {"the server ends it",
         [](ServerSide& server) {
             server.LogIn();
             server.Send("<stream:error><system-shutdown/></stream:error></stream:stream>");
             server.WaitForEnd();
         },
         {"LoggedIn", "ConnectionLost"}},
        {"broken XML",
         [](ServerSide& server) {
             server.LogIn();
             server.Send("<message><body></message>");
             server.WaitForEnd();
         },
         {"LoggedIn", "ConnectionLost"}},
        {"a guest who may not enter",
         [&](ServerSide& server) {
             server.LogIn();
             server.Send(refused + "<text>no</text></error></presence>");
             server.WaitForEnd();
         },
         {"LoggedIn", "SessionKeyNotFound room@rooms", "ConnectionClosed"}},
        {"a guest before a full room",
         [&](ServerSide& server) {
             server.LogIn();
             server.Send(refused + "<text>The chatroom is full</text></error></presence>");
             server.WaitForEnd();
         },
         {"LoggedIn", "RoomFull room@rooms true", "ConnectionClosed"}},
    };
    for (const Ending& ending : endings) {
        TestServer server({ending.script});
        TestClient client(MakeLocalSettings(server.GetPort()));
        client.connection.JoinRoom("room@rooms", "a"); // only its errors count
        client.Start(ending.user);
        EXPECT_EQ(client.Finish(), ending.events) << ending.name;
    }
}

TEST(Run, CloseEndsItWhereverItIs)
{
    // A server that answers the end, one that does not, one that does not even greet.
    const std::vector<TestServer::Script> scripts = {
        [](ServerSide& server) {
            server.LogIn();
            EXPECT_EQ(server.ReadStanza(),
                      "<someXML meaning=\"notMuch\"/>"); // sent before the end, so it arrives
            EXPECT_EQ(server.ReadStanza(), "</stream:stream>");
            server.Send("</stream:stream>");
            server.WaitForEnd();
        },
        [](ServerSide& server) {
            server.LogIn();
            server.WaitForEnd();
        },
        [](ServerSide& server) {
            server.ReadStanza();
            server.WaitForEnd();
        }};
    for (size_t i = 0; i < scripts.size(); ++i) {
        TestServer server({scripts[i]});
        TestClient client(MakeLocalSettings(server.GetPort()));
        client.Start();
        ASSERT_TRUE(i == 2 || client.events.WaitFor("LoggedIn"));
        while (server.CountClients() == 0)
            std::this_thread::sleep_for(1ms);
        client.connection.SendKeepAlive();
        client.connection.Close();
        EXPECT_THAT(client.Finish(), ElementsAre("ConnectionClosed")) << i;
        EXPECT_FALSE(client.connection.IsConnected());
    }
}

TEST(Run, LogsInStepByStep)
{
    std::vector<std::string> stanzas;
    TestServer server({[&](ServerSide& server) {
        server.OpenStream("<compression><method>zlib</method></compression>");
        stanzas.push_back(server.ReadStanza());
        server.Send("<failure xmlns='http://jabber.org/protocol/compress'><setup-failed/></failure>");
        EXPECT_THAT(server.Authenticate("jo;example.com", "pass word"),
                    testing::StartsWith(
                        "username=\"jo;example.com\",realm=\"localhost\",nonce=\"271828\",cnonce=\""));
        server.OpenStream("<bind/>");
        for (const std::string answer : {"", "",
                                         "<vCard><N><MIDDLE>true</MIDDLE></N><ORG><ORGNAME>Film &amp; "
                                         "Co</ORGNAME><ORGUNIT>5</ORGUNIT></ORG></vCard>"}) {
            stanzas.push_back(server.ReadStanza());
            server.Send("\r\n<iq type='result' id='1'>" + answer + "</iq>\n");
        }
        stanzas.push_back(server.ReadStanza());
        stanzas.push_back(server.ReadStanza());
    }});
    TestClient client(MakeLocalSettings(server.GetPort()));
    client.Start("Jo@Example.com", "pass word");
    EXPECT_THAT(client.Finish(), ElementsAre("LoggedIn", "ConnectionLost"));
    server.Stop();
    EXPECT_EQ(client.connection.AccountLimit(), 5);
    EXPECT_TRUE(client.connection.MiddleFlag());

    const auto withId = [&](size_t index, const std::string& expected) {
        std::string stanza = expected;
        stanza.replace(stanza.find('#'), 1, FindAttribute(stanzas.at(index), "id"));
        EXPECT_EQ(stanzas.at(index), stanza);
    };
    ASSERT_EQ(stanzas.size(), 6u);
    EXPECT_EQ(stanzas[0],
              R"(<compress xmlns="http://jabber.org/protocol/compress"><method>zlib</method></compress>)");
    withId(
        1,
        R"(<iq type="set" id="#"><bind xmlns="urn:ietf:params:xml:ns:xmpp-bind"><resource>Quorvane test</resource></bind></iq>)");
    withId(2, R"(<iq type="set" id="#"><session xmlns="urn:ietf:params:xml:ns:xmpp-session"/></iq>)");
    withId(3, R"(<iq type="get" id="#" to="jo;example.com@localhost"><vCard xmlns="vcard-temp"/></iq>)");
    withId(
        4,
        R"(<iq type="set" id="#" to="pubsub.localhost"><pubsub xmlns="http://jabber.org/protocol/pubsub"><subscribe node="home/localhost/Film &amp; Co/muc_rooms" jid="jo;example.com@localhost/Quorvane test"/></pubsub></iq>)");
    withId(
        5,
        R"(<iq type="get" id="#" to="pubsub.localhost"><pubsub xmlns="http://jabber.org/protocol/pubsub"><items><node>home/localhost/Film &amp; Co/muc_rooms</node></items></pubsub></iq>)");
}

TEST(Run, ReadsWhateverPiecesTheStreamArrivesIn)
{
    // Byte by byte, then compressed with a mask.
    for (const bool compressed : {false, true}) {
        TestServer server({[&](ServerSide& server) {
            if (compressed) {
                server.OpenStream("<compression><method>zlib</method></compression>");
                server.ReadStanza();
                server.Send("<compressed xmlns='http://jabber.org/protocol/compress'/>");
                server.StartCompression(0x5A);
            }
            server.LogIn();
            // The first line arrives by itself, without a second one that would push it out.
            EXPECT_EQ(FindText(server.ReadStanza(), "body"), "CHAT;a\r\n");
            server.SendBytewise("<message type='groupchat' from='room@rooms/b'><body>1 > "
                                "0\r\n</body></message>\r\n <presence/>");
            EXPECT_EQ(server.ReadStanza(), "</stream:stream>");
        }});
        ConnectionSettings settings = MakeLocalSettings(server.GetPort());
        settings.compressionMask = 0x5A;
        TestClient client(settings);
        client.Start();
        EXPECT_TRUE(client.events.WaitFor("LoggedIn"));
        client.connection.QueueGroupChatLine("room@rooms", "CHAT;a\r\n");
        EXPECT_TRUE(client.events.WaitFor("GroupChatBody room@rooms/b 1 > 0\r\n")) << compressed;
        client.connection.Close();
        EXPECT_THAT(client.Finish(), ElementsAre("ConnectionClosed"));
    }
}

TEST(Run, CorruptCompressedDataEndsIt)
{
    TestServer server({[](ServerSide& server) {
        server.OpenStream("<compression><method>zlib</method></compression>");
        server.ReadStanza();
        server.Send("<compressed xmlns='http://jabber.org/protocol/compress'/>");
        server.Send("this is not compressed");
        server.WaitForEnd();
    }});
    TestClient client(MakeLocalSettings(server.GetPort()));
    client.Start();
    EXPECT_THAT(client.Finish(), ElementsAre("ConnectionLost"));
}

TEST(Run, ASilentServerEndsTheLogInButNotTheSession)
{
    TestServer server({[](ServerSide& server) {
                           server.ReadStanza();
                           server.WaitForEnd();
                       },
                       [](ServerSide& server) {
                           server.LogIn();
                           server.ReadStanza(); // the question
                           server.WaitForEnd();
                       },
                       [](ServerSide& server) {
                           server.LogIn();
                           // It answers no pings, so its silence says nothing; the client tells of itself.
                           for (int sign = 0; sign < 6; ++sign)
                               EXPECT_EQ(server.ReadStanza(), "<someXML meaning=\"notMuch\"/>");
                           server.Send("<message from='localhost'><body>still there</body></message>");
                           server.ReadStanza();
                       }});
    ConnectionSettings settings = MakeLocalSettings(server.GetPort());
    settings.answerLimit = 300ms;
    {
        TestClient client(settings);
        client.Start();
        EXPECT_THAT(client.Finish(), ElementsAre("ConnectionLost"));
    }
    {
        TestClient client(settings);
        client.Start();
        ASSERT_TRUE(client.events.WaitFor("LoggedIn"));
        client.connection.RequestHostForSessionKey("k");
        EXPECT_THAT(client.Finish(), ElementsAre("ConnectionLost"));
        EXPECT_THAT(client.connection.GetConnectFailure(), testing::HasSubstr("the server does not answer"));
    }
    settings.answerLimit = 30s;
    settings.keepAliveInterval = 100ms;
    TestClient client(settings);
    client.Start();
    EXPECT_TRUE(client.events.WaitFor("ServerMessage still there"));
}

TEST(Run, AServerThatHasFallenSilentEndsItButASlowLineDoesNot)
{
    const std::string answer = "<iq type='error' id='ping'/>"; // also from servers that know no pings
    std::promise<void> lineIsSent;
    TestServer server({[&](ServerSide& server) {
                           server.LogIn();
                           server.ReadPing();
                           server.Send(answer);
                           server.WaitForEnd(); // takes everything, as a proxy does
                       },
                       [&](ServerSide& server) {
                           server.LogIn();
                           server.ReadPing();
                           server.Send(answer + "<message from='localhost'><body>");
                           for (int interval = 0; interval < 5; ++interval) {
                               server.ReadPing();
                               server.Send("z");
                           }
                           server.Send("</body></message>");
                           lineIsSent.get_future().wait();
                           std::this_thread::sleep_for(2500ms); // more intervals than may be silent
                           server.Count(longLine);
                           server.Send("<message from='localhost'><body>all heard</body></message>");
                           server.WaitForEnd();
                       }});
    ConnectionSettings settings = MakeLocalSettings(server.GetPort());
    settings.keepAliveInterval = 100ms;
    {
        TestClient client(settings);
        client.Start();
        EXPECT_THAT(client.Finish(), ElementsAre("LoggedIn", "ConnectionLost"));
    }
    settings.keepAliveInterval = 500ms;
    TestClient client(settings);
    client.Start();
    EXPECT_TRUE(client.events.WaitFor("ServerMessage zzzzz"));
    client.connection.QueueGroupChatLine("room@rooms", std::string(longLine, 'x'));
    lineIsSent.set_value();
    EXPECT_TRUE(client.events.WaitFor("ServerMessage all heard"));
}

TEST(Run, KeepsQuietWhileLinesWait)
{
    std::vector<std::string> stanzas;
    TestServer server({[&](ServerSide& server) {
        server.LogIn();
        while (stanzas.empty() || stanzas.back() != "</stream:stream>")
            stanzas.push_back(server.ReadStanza());
    }});
    TestClient client(MakeLocalSettings(server.GetPort()));
    client.Start();
    ASSERT_TRUE(client.events.WaitFor("LoggedIn"));
    client.connection.SetBatchSize(2);
    client.connection.QueueGroupChatLine("room@rooms", "A\r\n");
    client.connection.SendKeepAlive();
    client.connection.QueueGroupChatLine("room@rooms", "B\r\n");
    client.connection.SendKeepAlive();
    client.connection.Close();
    client.Finish();
    server.Stop();
    ASSERT_EQ(stanzas.size(), 3u);
    EXPECT_EQ(FindText(stanzas[0], "body"), "A\r\nB\r\n");
    EXPECT_EQ(stanzas[1], "<someXML meaning=\"notMuch\"/>");
}

TEST(Run, NothingIsLostWhenTheServerReadsLateWhileItSpeaks)
{
    // Both sides fill the line before either reads on: whoever waits for the other to take its part hangs.
    constexpr int lines = 500;
    const std::string line = std::string(10'000, 'x') + "\r\n";
    std::atomic<bool> queued = false;
    size_t received = 0;
    TestServer server({[&](ServerSide& server) {
        server.LogIn();
        while (!queued)
            std::this_thread::sleep_for(1ms);
        const std::string message =
            "<message type='groupchat' from='room@rooms/b'><body>" + line + "</body></message>";
        for (int i = 0; i < lines; ++i)
            server.Send(message);
        server.Send("<message from='localhost'><body>all said</body></message>");
        for (int i = 0; i < lines; ++i)
            received += FindText(server.ReadStanza(), "body") == line;
        server.Send("<message from='localhost'><body>all heard</body></message>");
        server.ReadStanza();
    }});
    TestClient client(MakeLocalSettings(server.GetPort()));
    client.Start();
    ASSERT_TRUE(client.events.WaitFor("LoggedIn"));
    for (int i = 0; i < lines; ++i)
        client.connection.QueueGroupChatLine("room@rooms", line);
    queued = true;
    EXPECT_TRUE(client.events.WaitFor("ServerMessage all said"));
    EXPECT_TRUE(client.events.WaitFor("ServerMessage all heard"));
    client.connection.Close();
    client.Finish();
    server.Stop();
    EXPECT_EQ(received, size_t(lines));
}

TEST(Run, WhatTheServerSaysLastIsHeardThoughItTakesNothingMore)
{
    std::promise<void> clientIsBusy;
    TestServer server({[&](ServerSide& server) {
        server.LogIn();
        server.Send("<message from='localhost'><body>hello</body></message>");
        clientIsBusy.get_future().wait();
        server.Send("<message from='localhost'><body>closed for today</body></message>");
        server.Reset();
    }});
    TestClient client(MakeLocalSettings(server.GetPort()));
    client.events.whileTold = [&](const std::string& event) {
        if (event != "ServerMessage hello")
            return;
        client.connection.SendKeepAlive(); // there is something to send when the connection breaks
        clientIsBusy.set_value();
        server.Stop();
    };
    client.Start();
    EXPECT_THAT(client.Finish(), ElementsAre("LoggedIn", "ServerMessage hello",
                                             "ServerMessage closed for today", "ConnectionLost"));
}

TEST(Run, WhyTheServerEndsALogInIsTold)
{
    TestServer server({[](ServerSide& server) {
        server.OpenStream();
        server.Send("<stream:error><host-unknown xmlns='urn:ietf:params:xml:ns:xmpp-streams'/></stream:error>"
                    "</stream:stream>");
    }});
    TestClient client(MakeLocalSettings(server.GetPort()));
    client.Start();
    EXPECT_THAT(client.Finish(), ElementsAre("ConnectionLost"));
    EXPECT_THAT(client.connection.GetConnectFailure(), testing::HasSubstr("host-unknown"));
}

TEST(Run, ANewRunStartsAfresh)
{
    TestServer server({[](ServerSide& server) { server.LogIn(); },
                       [](ServerSide& server) {
                           server.LogIn();
                           EXPECT_EQ(FindText(server.ReadStanza(), "body"), "new\r\n");
                       }});
    TestClient client(MakeLocalSettings(server.GetPort()));
    client.connection.QueueGroupChatLine("room@rooms", "before\r\n");
    client.Start();
    EXPECT_THAT(client.Finish(), ElementsAre("LoggedIn", "ConnectionLost"));
    client.connection.SetBatchSize(2);
    client.connection.QueueGroupChatLine("room@rooms", "between\r\n");
    client.events.WaitFor("ConnectionLost");
    client.Start();
    ASSERT_TRUE(client.events.WaitFor("LoggedIn"));
    client.connection.SetBatchSize(1);
    client.connection.QueueGroupChatLine("room@rooms", "new\r\n");
    EXPECT_THAT(client.Finish(), ElementsAre("ConnectionLost"));
}
