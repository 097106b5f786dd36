// What follows from each thing that the server may say to somebody who logs in. The server itself accepts
// connections and says nothing.
#include "TestProgram.h"
#include "common/foundations/Files.h"
#include "common/protocol/QuorvaneClientCommunication.h"
#include "tests/support/StoredItem.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <arpa/inet.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <deque>

namespace
{

class SilentServer
{
public:
    SilentServer()
    {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        if (bind(listener, reinterpret_cast<sockaddr*>(&address), sizeof address) != 0 ||
            listen(listener, 8) != 0)
            std::abort();
        socklen_t size = sizeof address;
        getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size);
        port = ntohs(address.sin_port);
    }
    ~SilentServer()
    {
        HangUp();
        close(listener);
    }
    void Accept() { connection = accept(listener, nullptr, nullptr); }
    void HangUp()
    {
        if (connection != -1)
            close(std::exchange(connection, -1));
    }

    int port = 0;

private:
    const int listener = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    int connection = -1;
};

using Event = ServerEvent;
using Events = std::deque<ServerEvent>;

class LogIn : public testing::Test
{
protected:
    /// Says these things while the busy box is up. After a question about the proxy the rest is for the next
    /// attempt.
    void Say(Events events)
    {
        program.whileBusy = [this, events = std::move(events)]() mutable {
            server.HangUp();
            server.Accept(); // the run before this one has ended by now
            while (GuiQueue::RunNext())
                ;
            while (!events.empty()) {
                const Event event = events.front();
                events.pop_front();
                if (event.kind == Event::ProxyLoginRequired)
                    Say(events);
                App().communication.HandleServerEvent(event);
                if (event.kind == Event::ProxyLoginRequired)
                    return;
            }
        };
    }

    SilentServer server;
    TestProgram program{server.port};
};

const Event loggedIn{Event::LoggedIn}, granted{Event::NewSessionKeyGranted, "", "", {"NewKey", "rooms"}},
    found{Event::SessionHostFound, "", "", {"key", "rooms"}};

} // namespace

TEST_F(LogIn, EachEventHasItsEnd)
{
    const std::string proxy = "Connecting to '127.0.0.1', proxy log-in?",
                      account = "Connecting to '127.0.0.1'", guest = "Connecting...";
    const struct {
        const char* name;
        Events events;
        std::string shown, failure;
        std::string room; ///< that the user is in afterwards
        bool isGuest = false, hasProxyLogin = false;
    } cases[] = {
        {"refused", {{Event::LoginRefused}}, account, "Sorry, you entered an invalid username or password."},
        {"lost", {{Event::ConnectionLost}}, account + ", connection failure", ""},
        {"ended without a reason", {{Event::ConnectionClosed}}, account + ", connection failure", ""},
        {"no seat",
         {loggedIn, {Event::NewSessionKeyError403}},
         account,
         "All seats of your account are in use."},
        {"expired", {loggedIn, {Event::NewSessionKeyError402}}, account + ", account expired", ""},
        {"running elsewhere",
         {loggedIn, {Event::NewSessionKeyError405}},
         account + ", running elsewhere?",
         ""},
        {"no key",
         {loggedIn, {Event::RequestRefused}},
         account,
         "Sorry, the server has refused the session."},
        {"room refused",
         {loggedIn, granted, {Event::RequestRefused, "newkey@rooms", "", {"conflict"}}},
         account,
         "Sorry, the session could not be created."},
        {"closed while it is made",
         {loggedIn, granted, {Event::RoomDestroyed, "newkey@rooms"}},
         account,
         "Sorry, the session could not be created."},
        {"created", {loggedIn, granted, {Event::RoomJoined, "newkey@rooms"}}, account, "", "newkey@rooms"},
        {"proxy, given up", {{Event::ProxyLoginRequired}}, proxy, ""},
        {"proxy, answered",
         {{Event::ProxyLoginRequired}, loggedIn, granted, {Event::RoomJoined, "newkey@rooms"}},
         proxy + ", " + account,
         "",
         "newkey@rooms",
         false,
         true},
        {"unknown key",
         {loggedIn, {Event::SessionKeyNotFound, "", "", {"key"}}},
         guest,
         "Sorry, you entered an invalid session key.",
         "",
         true},
        {"full",
         {loggedIn, found, {Event::RoomFullRejected}},
         guest,
         "Sorry, this session is full.",
         "",
         true},
        {"also full",
         {loggedIn, found, {Event::RoomFull, "key@rooms", "", {}, 1}},
         guest,
         "Sorry, this session is full.",
         "",
         true},
        {"gone",
         {loggedIn, found, {Event::RoomNotFound, "", "", {"key@rooms"}}},
         guest,
         "Sorry, this session no longer exists.",
         "",
         true},
        {"closed at that moment",
         {loggedIn, found, {Event::RoomDestroyed, "key@rooms"}},
         guest,
         "Sorry, this session no longer exists.",
         "",
         true},
        {"room refuses the guest",
         {loggedIn, found, {Event::RequestRefused, "key@rooms", "", {"conflict"}}},
         guest,
         "Sorry, the server has refused the session.",
         "",
         true},
        {"joined",
         {loggedIn,
          {Event::SessionHostFound, "", "", {"other", "rooms"}},
          found,
          {Event::RoomJoined, "other@rooms"},
          {Event::RoomJoined, "key@rooms"}},
         guest,
         "",
         "key@rooms",
         true},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.name);
        if (row.hasProxyLogin)
            program.proxyLogin = UserPassword{"proxy user", "secret"};
        Say(row.events);
        const bool isIn =
            row.isGuest ? program.session.JoinAsGuest(" KEY ") : program.session.LogIn("a", "b");
        EXPECT_EQ(isIn, !row.room.empty());
        EXPECT_EQ(program.TakeShown(), row.shown);
        EXPECT_EQ(program.GetPendingFailure().header, row.failure);
        EXPECT_EQ(program.session.IsOffline(), row.room.empty());
        EXPECT_EQ(program.session.IsLoggedIn(), !row.room.empty());
        EXPECT_EQ(program.session.IsGuest(), row.isGuest && !row.room.empty());
        EXPECT_EQ(program.state->IsSessionActive(), row.room.empty()) << "on line only after the replay";
        if (!row.room.empty()) {
            EXPECT_EQ(program.state->roomAddress, row.room);
        }
        program.session.LeaveSession(false);
        EXPECT_TRUE(program.state->roomAddress.ends_with("@offline"));
    }
    EXPECT_EQ(App().credentials.GetProxyCredentials(), (UserPassword{"proxy user", "secret"}));
}

TEST_F(LogIn, WhoseSessionHasEndedGoesOnFromTheListOfSessions)
{
    Say({loggedIn, granted, {Event::RoomJoined, "newkey@rooms"}});
    ASSERT_TRUE(program.session.LogIn("a", "b"));
    program.AddItem("film");
    program.TakeShown();
    const auto say = [](const Event& event) { App().communication.HandleServerEvent(event); };
    say({Event::NewSessionKeyError403});
    say({Event::RoomDestroyed, "other@rooms"});
    EXPECT_EQ(program.TakeShown(), "") << "nothing that concerns the user";
    EXPECT_FALSE(program.manager->IsShown());

    say({Event::RoomDestroyed, "newkey@rooms"});
    EXPECT_EQ(program.TakeShown(), "session closed");
    EXPECT_TRUE(program.manager->IsShown());
    EXPECT_TRUE(program.session.IsNewSessionKeyPending());
    say({Event::NewSessionKeyError405});
    say({Event::NewSessionKeyError405});
    say({Event::NewSessionKeyError403});
    say({Event::SessionKeyNotFound, "", "", {"key"}});
    EXPECT_EQ(program.TakeShown(), "manager: already running, manager: no seat, manager: invalid key");

    say({Event::NewSessionKeyGranted, "", "", {"second", "rooms"}});
    program.session.CreateSession("Evening", true);
    say({Event::RoomJoined, "second@rooms"});
    EXPECT_FALSE(program.manager->IsShown());
    EXPECT_TRUE(program.state->guestsLocked && program.state->drawingLocked);
    EXPECT_EQ(program.state->subject, "Evening");
    EXPECT_EQ(program.state->participants.size(), 1u);

    say({Event::RoomDestroyed, "second@rooms"});
    EXPECT_EQ(program.TakeShown(), "session closed");
    for (const Event& gone :
         {Event{Event::RoomNotFound, "", "", {"key@rooms/me"}}, Event{Event::RoomDestroyed, "key@rooms"}}) {
        program.session.EnterSession("KEY");
        say(found);
        say(gone);
        EXPECT_EQ(program.TakeShown(), "Checking session key..., manager: invalid key");
    }
    say({Event::NewSessionKeyGranted, "", "", {"third", "rooms"}});
    program.session.CreateSession("Night", false);
    say({Event::RequestRefused, "third@rooms", "", {"conflict"}});
    EXPECT_EQ(program.state->subject, "Evening") << "the closed session keeps its name";
    program.TakeShown();
    program.session.EnterSession("KEY");
    say(found);
    say({Event::RoomJoined, "key@rooms"});
    EXPECT_TRUE(program.session.IsGuest());
    EXPECT_EQ(program.GetItems(), "") << "the room tells what its session holds";
    say({Event::ProtocolLine, "key@rooms", "key@rooms/host", {"LOCK_GUESTS", "1"}});
    EXPECT_TRUE(program.state->guestsLocked);
    program.TakeShown();
    say({Event::ConnectionLost});
    EXPECT_EQ(program.TakeShown(), "connection failure");
    program.state->playList.AddRemoteMovies({{-1, "a.mov", "", 0}});
    program.state->playList.SetPlayList({0});
    StoredItem(program.state->playList, 0).SetFullPath("/a.mov");
    program.session.LeaveSession(false);
    EXPECT_FALSE(program.state->guestsLocked) << "nobody is told of it in the next room";
    EXPECT_THAT(StoredItem(program.state->playList, 0).usersWhoHaveLocatedThis,
                testing::ElementsAre("offline"));
}

TEST_F(LogIn, EncryptedMediaOfSomebodyElseStaysOutOfAnOwnRoom)
{
    Say({loggedIn, granted, {Event::RoomJoined, "newkey@rooms"}});
    ASSERT_TRUE(program.session.LogIn("a", "b"));
    const auto say = [](const Event& event) { App().communication.HandleServerEvent(event); };
    const auto goOnInOwnRoom = [&](const std::string& closed, const std::string& key) {
        program.state->playList.AddRemoteMovies({{-1, "a.mov", "", 0}});
        program.state->playList.SetPlayList({0});
        MovieListEntry& item = StoredItem(program.state->playList, 0);
        item.mediaKind = MediaKind_EncryptedMovie;
        item.SetFullPath("/a.mov");
        program.state->encryptionKeys.Set({"a", "b"});
        say({Event::RoomDestroyed, closed});
        say({Event::NewSessionKeyGranted, "", "", {key, "rooms"}});
        program.session.CreateSession("", false);
        say({Event::RoomJoined, key + "@rooms"});
        EXPECT_EQ(program.state->roomAddress, key + "@rooms");
        return item.fullPathFileName + program.state->encryptionKeys.Copy().cipherKey;
    };
    EXPECT_EQ(goOnInOwnRoom("newkey@rooms", "second"), "/a.movb");

    say({Event::RoomDestroyed, "second@rooms"});
    program.session.EnterSession("KEY");
    say(found);
    say({Event::RoomJoined, "key@rooms"});
    ASSERT_TRUE(program.session.IsGuest());
    EXPECT_EQ(goOnInOwnRoom("key@rooms", "third"), "");
}

/// An export has taken the guest off line with what they were lent.
TEST_F(LogIn, EncryptedMediaThatAGuestTookAlongStaysOutOfTheirOwnRoom)
{
    Say({loggedIn, found, {Event::RoomJoined, "key@rooms"}});
    ASSERT_TRUE(program.session.JoinAsGuest("key"));
    program.state->playList.AddRemoteMovies({{-1, "a.mov", "", 0}});
    program.state->playList.SetPlayList({0});
    MovieListEntry& item = StoredItem(program.state->playList, 0);
    item.mediaKind = MediaKind_EncryptedMovie;
    item.SetFullPath("/a.mov");
    program.state->encryptionKeys.Set({"a", "b"});
    program.session.LeaveSession(false);
    Say({loggedIn, granted, {Event::RoomJoined, "newkey@rooms"}});
    ASSERT_TRUE(program.session.LogIn("a", "b"));
    EXPECT_EQ(item.fullPathFileName + program.state->encryptionKeys.Copy().cipherKey, "");
}

TEST_F(LogIn, AConnectionThatEndsUnderAnOpenSessionIsShown)
{
    Say({loggedIn, granted, {Event::RoomJoined, "newkey@rooms"}});
    ASSERT_TRUE(program.session.LogIn("a", "b"));
    App().communication.HandleServerEvent({Event::ConnectionClosed});
    EXPECT_FALSE(program.state->IsRoomOpen());
}

TEST_F(LogIn, WaitsForTheFilesThatAreBeingAdded)
{
    program.view.finishAdding = [&] { program.AddItem("last"); };
    Say({loggedIn, granted, {Event::RoomJoined, "newkey@rooms"}});
    ASSERT_TRUE(program.session.LogIn("a", "b"));
    EXPECT_EQ(program.GetItems(), "last ");
}

TEST_F(LogIn, FilesThatAreStillBeingAddedStayOutOfTheNextSession)
{
    Say({loggedIn, granted, {Event::RoomJoined, "newkey@rooms"}});
    ASSERT_TRUE(program.session.LogIn("a", "b"));
    App().communication.HandleServerEvent({Event::RoomDestroyed, "newkey@rooms"});
    program.view.finishAdding = [&] { program.AddItem("last"); };
    program.session.EnterSession("KEY");
    EXPECT_EQ(program.GetItems(), "last ");
    App().communication.HandleServerEvent(found);
    App().communication.HandleServerEvent({Event::RoomJoined, "key@rooms"});
    EXPECT_EQ(program.GetItems(), "");
}

TEST_F(LogIn, TheRightToExportEndsWithItsRoom)
{
    Say({loggedIn, granted, {Event::RoomJoined, "newkey@rooms"}});
    ASSERT_TRUE(program.session.LogIn("a", "b"));
    program.session.GetSessionController()->SetExportingEncryptedMediaLocked(false);
    program.session.LeaveSession(false);
    EXPECT_TRUE(program.state->exportingEncryptedMediaLocked);
}

TEST_F(LogIn, WhoLeafsThroughThePlaylistHasOnlyTheLastItemOpenedByTheOthers)
{
    for (const char* name : {"a", "b", "c"})
        program.AddItem(name);
    const std::vector<MovieIndex> movies = program.state->playList.GetPlayList();
    for (const MovieIndex movie : movies) {
        const std::string path = program.home / program.state->playList.GetEntry(movie).fileName;
        program.home.Put(GetFileNameFromPath(path), "64 48 100");
        program.state->playList.ChangeEntry(
            movie, [&](MovieListEntry& item) { item.fullPathFileName = path; }, EntryChange::Incidental);
        const std::string room = program.state->roomAddress, number = std::to_string(movie.ToNumber());
        const Event line{Event::ProtocolLine, room, room + "/host", {"CHANGE_MOVIE", number, "5"}};
        App().communication.RunAfterEvents([line] { App().communication.HandleServerEvent(line); });
    }
    App().communication.RunAfterEvents(
        [&] { program.session.GetSessionController()->GetOperations().ApplyPlayState(1, 24); });
    program.view.openings = 0;
    EXPECT_TRUE(program.WaitFor([&] { return program.view.media == program.home / "c"; }));
    EXPECT_EQ(program.view.openings, 1);
    EXPECT_EQ(program.view.frame, 24);
    EXPECT_EQ(program.view.speed, 1);
}

TEST_F(LogIn, WhoLosesTheServerWhileTheirRoomIsMadeCanSaveTheirWork)
{
    program.AddItem("film");
    Say({loggedIn, granted, {Event::RoomJoined, "newkey@rooms"}});
    ASSERT_TRUE(program.session.LogIn("a", "b"));
    App().communication.HandleServerEvent({Event::ConnectionLost});
    EXPECT_TRUE(program.state->IsSessionActive());
}
