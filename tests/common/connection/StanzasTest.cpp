// What the client makes of the server's stanzas, and what it sends.
#include "TestClient.h"
#include "TestServer.h"

#include "common/connection/Xml.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>

using testing::ElementsAre;

namespace
{
const std::string bye = "<message from='localhost'><body>bye</body></message>";

/// Logs in, joins "Room@Rooms" as "Me-1" and has the server say the stanza.
std::vector<std::string> Hear(const std::string& stanza, std::vector<std::string>* answers = nullptr)
{
    TestServer server({[&](ServerSide& server) {
        server.LogIn("jo", "");
        server.ReadStanza(); // the account
        server.Send("<iq/>");
        server.ReadStanza(); // the subscription
        server.ReadStanza(); // the list of rooms
        server.ReadStanza(); // joins
        server.Send(stanza + bye);
        for (std::string text; (text = server.ReadStanza()) != "</stream:stream>";)
            if (answers)
                answers->push_back(text);
    }});
    TestClient client(MakeLocalSettings(server.GetPort()));
    client.Start("jo", "");
    EXPECT_TRUE(client.events.WaitFor("LoggedIn"));
    client.connection.JoinRoom("Room@Rooms", "Me-1");
    std::vector<std::string> events;
    EXPECT_TRUE(client.events.TakeUntil("ServerMessage bye", events));
    client.connection.Close();
    client.Finish();
    server.Stop();
    return events;
}

std::string Presence(const std::string& from, const std::string& type = "", const std::string& inX = "",
                     const std::string& after = "")
{
    return "<presence from='" + from + "'" + (type.empty() ? "" : " type='" + type + "'") +
           "><x xmlns='http://jabber.org/protocol/muc#user'>" + inX + "</x>" + after + "</presence>";
}

std::string RoomInfo(const std::string& room, const std::string& topic, int participants)
{
    return "<iq type='result' from='" + room +
           "'><query xmlns='http://jabber.org/protocol/disco#info'><identity category='conference' "
           "type='text' "
           "topic='" +
           topic + "' number_of_participants='" + std::to_string(participants) + "'/></query></iq>";
}
} // namespace

TEST(Stanzas, BecomeEvents)
{
    using Events = std::vector<std::string>;
    const std::string message = "<message type='groupchat' from='Room@Rooms/Anna'>";
    const std::string pubsub =
        "<message from='pubsub.localhost'><x xmlns='http://jabber.org/protocol/pubsub#event'><items>";
    const std::pair<std::string, Events> cases[] = {
        {Presence("room@rooms/me-1"), {"RoomJoined room@rooms/me-1", "ParticipantPresent room@rooms/me-1"}},
        {Presence("room@rooms/me-1", "", "", "<status/>"), {"ParticipantPresent room@rooms/me-1"}},
        {Presence("room@rooms/me-1", "unavailable"), {"RoomNotFound room@rooms/me-1"}},
        {Presence("Room@Rooms/Anna"), {"ParticipantPresent room@rooms/Anna"}},
        {Presence("room@rooms/Anna", "unavailable"), {"ParticipantLeft room@rooms/Anna"}},
        {Presence("other@rooms/Anna"), {}},
        {Presence("room@rooms", "unavailable", "<destroy/>"), {"RoomDestroyed room@rooms"}},
        {"<presence from='room@rooms/Anna'/>", {}},
        {"<presence from='room@rooms/Anna'><x xmlns='vcard-temp:x:update'/><x "
         "xmlns='http://jabber.org/protocol/muc#user'/></presence>",
         {"ParticipantPresent room@rooms/Anna"}},
        {"<presence type='error' from='room@rooms/me-1'><error type='general' code='666'><text>User "
         "attempted to "
         "join "
         "full chatroom</text></error></presence>",
         {"RoomFullRejected"}},
        {"<presence type='error' from='room@rooms/me-1'><error type='auth' code='403'/></presence>",
         {"SessionKeyNotFound room@rooms"}},
        {"<presence type='error' from='room@rooms/me-1'><error type='cancel' code='409'><conflict/>"
         "</error></presence>",
         {"RequestRefused room@rooms conflict"}},
        {"<presence type='error' from='room@rooms'/>", {"RequestRefused room@rooms "}},
        {message + "<subject>a+b</subject><body>c</body></message>",
         {"RoomSubjectChanged room@rooms/Anna a+b"}},
        {message + "<body>CHAT;a&#x0D;&#x0A;</body></message>", {"GroupChatBody room@rooms/Anna CHAT;a\r\n"}},
        {message + "<body/></message>", {}},
        {"<message type='error' from='room@rooms'><error code='404' "
         "type='cancel'><item-not-found/></error></message>",
         {"RoomNotFound room@rooms"}},
        // Strangers and other participants do not speak for the room.
        {"<presence type='error' from='evil@localhost'><error type='auth' code='403'/></presence>", {}},
        {"<presence type='error' from='room@rooms/Anna'><error type='auth' code='403'/></presence>", {}},
        {"<message type='error' from='room@rooms/Anna'><error code='404' "
         "type='cancel'><item-not-found/></error></message>",
         {}},
        {Presence("room@rooms/Anna", "unavailable", "<destroy/>"), {"ParticipantLeft room@rooms/Anna"}},
        {"<message type='error' from='room@rooms'><error code='404' type='wait'/></message>", {}},
        {"<message type='chat' from='localhost'><body>a</body></message>", {}},
        {"<message from='jo@localhost/x'><body>a</body></message>", {}},
        {RoomInfo("Own@Rooms", "a%20b", 2) + RoomInfo("own@rooms", "a%20b", 2) +
             RoomInfo("own@rooms", "a%20b", 3),
         {"OwnRoomAdded own@rooms a%20b 2", "OwnRoomChanged own@rooms a%20b 3"}},
        {RoomInfo("own@rooms/participant", "a", 2), {}},
        {RoomInfo("own@rooms", "a", 2) + pubsub + "<retract id='Own@rooms'/></items></x></message>" +
             RoomInfo("own@rooms", "a", 2),
         {"OwnRoomAdded own@rooms a 2", "OwnRoomRemoved own@rooms", "OwnRoomAdded own@rooms a 2"}},
        // Nobody has asked.
        {"<iq type='result' from='localhost' id='1'><query "
         "xmlns='quorvane:session_keys'><available_session_key>k"
         "</available_session_key><conference_host>evil</conference_host></query></iq>",
         {}},
        {"<unknown/>", {}},
    };
    for (const auto& [stanza, events] : cases)
        EXPECT_EQ(Hear(stanza), events) << stanza;
}

TEST(Stanzas, AreAnswered)
{
    const std::string info = R"(<query xmlns="http://jabber.org/protocol/disco#info"/></iq>)";
    const std::string event = "xmlns='http://jabber.org/protocol/pubsub#event'><items><item "
                              "id='a@rooms'/><item id='b@rooms'/></items>";
    const std::pair<std::string, std::vector<std::string>> cases[] = {
        {Presence("room@rooms/me-1", "", "", "<status/>"),
         {R"(<presence to="room@rooms/me-1"><priority>5</priority></presence>)"}},
        {"<message from='pubsub.localhost'><event " + event + "</event></message>",
         {R"(<iq type="get" to="a@rooms" id="#">)" + info}},
        {"<message from='pubsub.localhost'><x " + event + "</x></message>",
         {R"(<iq type="get" to="a@rooms" id="#">)" + info, R"(<iq type="get" to="b@rooms" id="#">)" + info}},
        {"<iq from='pubsub.localhost'><pubsub " + event + "</pubsub></iq>",
         {R"(<iq type="get" to="a@rooms" id="#">)" + info, R"(<iq type="get" to="b@rooms" id="#">)" + info}},
        {"<iq from='x@rooms/y'><pubsub " + event + "</pubsub></iq>", {}},
        {"<iq from='rooms'><query xmlns='http://jabber.org/protocol/disco#info'><identity "
         "category='conference' "
         "type='text'/></query></iq>",
         {R"(<iq type="get" to="rooms" id="#"><query><xmlns>http://jabber.org/protocol/disco#items</xmlns></query></iq>)"}},
        {"<iq from='rooms'><query xmlns='http://jabber.org/protocol/disco#items'><item "
         "jid='a@rooms'/><item/></query></iq>",
         {R"(<iq type="get" to="a@rooms" id="#">)" + info}},
    };
    for (const auto& [stanza, expected] : cases) {
        std::vector<std::string> answers;
        Hear(stanza, &answers);
        for (std::string& answer : answers)
            if (const std::string id = FindAttribute(answer, "id"); !id.empty())
                answer.replace(answer.find("id=\"") + 4, id.size(), "#");
        EXPECT_EQ(answers, expected) << stanza;
    }
}

TEST(Stanzas, SessionKeysAreAskedForAndAnswered)
{
    struct Case {
        bool newKey;
        std::string type, answer;
        std::string event;
        std::string from = "localhost";
    };
    const std::string request = "<request_new_session_key/>";
    const Case cases[] = {
        {true, "result",
         "<available_session_key>k</available_session_key><conference_host>h</conference_host>",
         "NewSessionKeyGranted k h"},
        {true, "result",
         "<available_session_key>k</available_session_key><conference_host>h</conference_host>", "",
         "room@rooms/somebody"},
        {false, "result", "<session_key>k</session_key><conference_host>h</conference_host>",
         "SessionHostFound k h"},
        {true, "result", "<session_key>k</session_key><conference_host>h</conference_host>",
         "RequestRefused  "},
        {false, "error", "<host_for_session_key key='k'/>", "SessionKeyNotFound k"},
        {true, "error 402", request, "NewSessionKeyError402"},
        {true, "error 403", request, "NewSessionKeyError403"},
        {true, "error 405", request, "NewSessionKeyError405"},
        {true, "error 500", request, "RequestRefused  500"},
        {true, "error 503", "", "RequestRefused  503"},
        {false, "error 503", "", "RequestRefused  503"},
    };
    for (const Case& test : cases) {
        std::string question;
        TestServer server({[&](ServerSide& server) {
            server.LogIn("jo", "");
            server.ReadStanza();
            server.Send("<iq/>");
            server.ReadStanza();
            server.ReadStanza();
            question = server.ReadStanza();
            const bool error = test.type != "result";
            server.Send("<iq type='" + test.type.substr(0, test.type.find(' ')) + "' from='" + test.from +
                        "' id='" + FindAttribute(question, "id") + "'>" +
                        (test.answer.empty()
                             ? ""
                             : "<query xmlns='quorvane:session_keys'>" + test.answer + "</query>") +
                        (error ? "<error code='" + test.type.substr(test.type.size() - 3) + "'/>" : "") +
                        "</iq>" + bye);
            server.ReadStanza();
        }});
        TestClient client(MakeLocalSettings(server.GetPort()));
        client.Start("jo", "");
        ASSERT_TRUE(client.events.WaitFor("LoggedIn"));
        if (test.newKey)
            client.connection.RequestNewSessionKey();
        else
            client.connection.RequestHostForSessionKey("k\"");
        EXPECT_TRUE(client.events.WaitFor(test.event.empty() ? "ServerMessage bye" : test.event))
            << test.answer;
        client.connection.Close();
        client.Finish();
        server.Stop();
        EXPECT_THAT(question,
                    testing::HasSubstr(test.newKey ? request : "<host_for_session_key key=\"k&quot;\"/>"));
    }
}

TEST(Stanzas, AreSentAsTheServiceReadsThem)
{
    using Connection = QuorvaneClientConnection;
    const std::string room = "Room@Rooms";
    const std::pair<std::function<void(Connection&)>, std::vector<std::string>> cases[] = {
        {[&](Connection& client) { client.JoinRoom(room, "Me-1"); },
         {R"(<presence to="room@rooms/me-1"><priority>0</priority></presence>)"}},
        {[&](Connection& client) { client.LeaveRoom("never@joined"); }, {}},
        {[&](Connection& client) { client.LeaveRoom("ROOM@rooms"); },
         {R"(<presence type="unavailable" to="room@rooms/me-1"/>)"}},
        {[&](Connection& client) { client.DestroyRoom(room, "Closed by owner"); },
         {R"(<iq type="set" id="#" to="room@rooms"><query xmlns="http://jabber.org/protocol/muc#owner"><destroy><reason>Closed by owner</reason></destroy></query></iq>)"}},
        {[&](Connection& client) { client.SetRoomSubject(room, "a b&c"); },
         {R"(<message type="groupchat" to="room@rooms" id="#"><subject>a+b%26c</subject></message>)"}},
        {[&](Connection& client) { client.QueueGroupChatLine(room, "A;<\r\n"); },
         {R"(<message type="groupchat" id="#" to="room@rooms"><body>A;&lt;&#x0D;&#x0A;</body></message>)"}},
        {[&](Connection& client) {
             client.SetBatchSize(3);
             for (const char* line : {"1", "2", "3", "4"})
                 client.QueueGroupChatLine(room, line);
         },
         {R"(<message type="groupchat" id="#" to="room@rooms"><body>123</body></message>)"}},
        {[&](Connection& client) { client.QueueGroupChatLine("other@rooms", "5"); },
         {R"(<message type="groupchat" id="#" to="room@rooms"><body>4</body></message>)"}},
        {[&](Connection& client) { client.SetBatchSize(1); },
         {R"(<message type="groupchat" id="#" to="other@rooms"><body>5</body></message>)"}},
    };
    std::vector<std::string> stanzas;
    TestServer server({[&](ServerSide& server) {
        server.LogIn();
        for (std::string text; (text = server.ReadStanza()) != "</stream:stream>";)
            stanzas.push_back(text);
    }});
    TestClient client(MakeLocalSettings(server.GetPort()));
    client.Start();
    ASSERT_TRUE(client.events.WaitFor("LoggedIn"));
    std::vector<std::string> expected;
    for (const auto& [act, sent] : cases) {
        act(client.connection);
        expected.insert(expected.end(), sent.begin(), sent.end());
    }
    // What waits for others goes out before the end.
    client.connection.SetBatchSize(9);
    client.connection.QueueGroupChatLine(room, "6");
    expected.push_back(R"(<message type="groupchat" id="#" to="room@rooms"><body>6</body></message>)");
    client.connection.Close();
    client.Finish();
    server.Stop();
    for (std::string& stanza : stanzas)
        if (const std::string id = FindAttribute(stanza, "id"); !id.empty())
            stanza.replace(stanza.find("id=\"") + 4, id.size(), "#");
    EXPECT_EQ(stanzas, expected);
    EXPECT_EQ(client.connection.UserIdForGroupChatId("ROOM@ROOMS"), "room@rooms/me-1");
    EXPECT_EQ(client.connection.UserIdForGroupChatId("never@joined"), "");
}

TEST(Stanzas, LeavingAndClosingChangeTheListOfOwnRooms)
{
    TestServer server({[&](ServerSide& server) {
        server.LogIn();
        server.ReadStanza();
        server.Send(RoomInfo("room@rooms", "t", 2) + RoomInfo("closed@rooms", "t", 5) + bye);
        while (server.ReadStanza() != "</stream:stream>") {
        }
    }});
    TestClient client(MakeLocalSettings(server.GetPort()));
    client.Start();
    ASSERT_TRUE(client.events.WaitFor("LoggedIn"));
    client.connection.JoinRoom("Room@Rooms", "me");
    ASSERT_TRUE(client.events.WaitFor("ServerMessage bye"));
    client.connection.LeaveRoom("Room@Rooms");
    client.connection.LeaveRoom("Room@Rooms");
    client.connection.DestroyRoom("Closed@Rooms", "");
    client.connection.DestroyRoom("unknown@rooms", "");
    client.connection.Close();
    EXPECT_THAT(client.Finish(), ElementsAre("OwnRoomChanged room@rooms t 1", "OwnRoomRemoved room@rooms",
                                             "OwnRoomRemoved closed@rooms", "ConnectionClosed"));
}
