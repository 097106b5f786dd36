// Whole programs against the session server.
#include "OtherProgram.h"
#include "TestProgram.h"
#include "common/application/CommandLine.h"
#include "common/connection/GuestAuthenticationManager.h"
#include "common/foundations/Text.h"
#include "common/transfer/FTPAccount.h"
#include "tests/support/PretendedTransfer.h"
#include "tests/support/SessionServer.h"
#include "tests/support/TransferServers.h"

#include <gtest/gtest.h>

#include <chrono>
#include <memory>
#include <thread>

namespace
{

std::string DescribeView(const SessionState& state)
{
    const ViewState view = state.view.Copy();
    return FormatText("%d %g %g %d %d %d", view.compareMode, view.compareOpacity,
                      view.stereo.imageConvergence, view.is360, view.fieldOfView360, view.ghosting);
}

void ChangeView(TestProgram& program, CompareMode mode, float value)
{
    SessionOperations& operations = program.session.GetSessionController()->GetOperations();
    operations.SetCompareMode(mode, value);
    operations.SetStereoDisplaySettings({value});
    operations.Set360Settings(true, 60);
    operations.SetGhosting(true, 1, 1);
}

/// Does what the line says, and answers with what the program then holds and has told its user.
std::string Obey(TestProgram& program, const std::string& line)
{
    const std::string word = line.substr(0, line.find(' ')), value = line.substr(line.find(' ') + 1);
    if (word == "join" && program.session.JoinAsGuest(value))
        TestProgram::WaitFor([&] { return program.state->IsSessionActive(); });
    else if (word == "login" && program.session.LogIn(value, value))
        TestProgram::WaitFor([&] { return program.state->IsSessionActive(); });
    else if (word == "see")
        TestProgram::WaitFor([&] { return program.GetItems().find(value) != std::string::npos; });
    else if (word == "view")
        return DescribeView(*program.state);
    else if (word == "key")
        return program.state->sessionKey;
    else if (word == "leave")
        program.session.LeaveSession(false);
    else if (word == "closed")
        TestProgram::WaitFor([&] { return !program.state->IsRoomOpen(); });
    return program.GetItems() + (program.session.IsOffline() ? "off line" : "on line") + ": " +
           program.TakeShown();
}

class Sessions : public testing::Test
{
protected:
    bool LogIn(const std::string& password = "red")
    {
        return program.session.LogIn("anna", password) &&
               program.WaitFor([&] { return program.state->IsSessionActive(); });
    }

    SessionServer server{{"anna red", "ben ben"}};
    OtherProgram other{[this] {
        const auto guest = std::make_shared<TestProgram>(server.GetPort("plain"));
        return [guest](const std::string& line) { return Obey(*guest, line); };
    }};
    TestProgram program{server.GetPort("plain")};
};

} // namespace

TEST_F(Sessions, AreCreatedJoinedAndLeft)
{
    program.AddItem("film");
    ASSERT_TRUE(LogIn());
    EXPECT_FALSE(program.session.IsGuest());
    EXPECT_EQ(program.GetItems(), "film ");
    EXPECT_EQ(program.state->participants.size(), 1u);

    const std::string key = program.state->sessionKey;
    EXPECT_EQ(other.Ask("join " + StringToUpper(key)), "film on line: Connecting...");
    EXPECT_TRUE(program.WaitFor([&] { return program.state->participants.size() == 2; }));
    program.AddItem("second");
    EXPECT_TRUE(program.WaitFor([&] { return program.GetItems() == "film second "; }));
    EXPECT_EQ(other.Ask("see second"), "film second on line: ");
    EXPECT_EQ(other.Ask("leave"), "film second off line: ") << "the guest keeps what they have seen";
    EXPECT_TRUE(program.WaitFor([&] { return program.state->participants.size() == 1; }));
    EXPECT_EQ(other.Ask("join " + key), "film second on line: Connecting...");

    program.session.LeaveSession(false);
    EXPECT_EQ(program.GetItems(), "film second ");
    EXPECT_EQ(other.Ask("closed"), "film second on line: session closed");
    EXPECT_EQ(program.TakeShown(), "Connecting to '127.0.0.1'");
    ASSERT_TRUE(LogIn()) << "the same session again, in a new room";
    EXPECT_EQ(program.GetItems(), "film second ");
}

TEST_F(Sessions, TakeNothingOfTheOneBefore)
{
    SessionState& state = *program.state;
    const std::shared_ptr<SessionController> controller = program.session.GetSessionController();
    const auto account = std::make_shared<FTPAccount>();
    const auto transfer = std::make_shared<PretendedTransfer>(account);
    controller->GetServices().makeReceiveStream = [&](const auto&) { return transfer; };
    SessionOperations& operations = controller->GetOperations();
    ASSERT_TRUE(LogIn());
    const auto fill = [&] {
        program.AddItem("film");
        operations.AddPlaylistGroup("Client A");
        operations.SetSessionSubject("Client A");
        operations.SetSessionUserData("Client A");
        operations.AddTrackerRecord({0, "#other", -1, "Client A"});
        controller->ShareEncryptionKeys({"a", "b"});
        controller->SetExportingEncryptedMediaLocked(false);
        ChangeView(program, CompareMode_Stacked, 0.25f);
        state.view->stereoEnabled = true;
        account->url.Parse("ftp://studio/secret.mov");
        operations.AddRemoteMovie("secret.mov", account, {});
    };
    const auto describe = [&] {
        return program.GetItems() + state.subject + "," + state.userData + "," + state.chatText + "," +
               state.encryptionKeys.Copy().cipherKey + "," + DescribeView(state) +
               (state.view->stereoEnabled ? " stereo" : "") +
               (state.exportingEncryptedMediaLocked ? "" : " exporting") +
               (state.playList.GroupExists("Client A") ? " group" : "") +
               (state.playList.HasPendingEntries() ? " waiting" : "") +
               (state.downloads.empty() ? "" : " download");
    };
    fill();
    program.session.LeaveSession(true);
    program.session.ClearSession();
    const std::string empty = describe();
    EXPECT_EQ(empty, ",,,," + DescribeView(SessionState()));
    EXPECT_EQ(transfer->GetStatus(0), DataStreamStatus::Cancelled);
    ASSERT_TRUE(LogIn());
    EXPECT_TRUE(program.WaitFor([&] { return describe() == "Untitled" + empty; })) << describe();

    program.session.LeaveSession(true);
    fill();
    other.Ask("login ben");
    ASSERT_TRUE(program.session.JoinAsGuest(other.Ask("key")));
    EXPECT_TRUE(program.WaitFor([&] { return state.IsSessionActive(); }));
    EXPECT_TRUE(program.WaitFor([&] { return describe() == "Untitled" + empty; })) << describe();
}

TEST_F(Sessions, AreSeenAsTheirOwnerSawThemOffLine)
{
    ChangeView(program, CompareMode_Stacked, 0.25f);
    ASSERT_TRUE(LogIn());
    program.AddItem("last");
    other.Ask("join " + program.state->sessionKey);
    other.Ask("see last");
    EXPECT_EQ(other.Ask("view"), DescribeView(*program.state));
}

TEST_F(Sessions, AreNotSeenAsTheGuestSawAnotherOne)
{
    const std::string untouched = DescribeView(*program.state);
    ChangeView(program, CompareMode_Stacked, 0.25f);
    other.Ask("login ben");
    ASSERT_TRUE(program.session.JoinAsGuest(other.Ask("key")));
    EXPECT_EQ(DescribeView(*program.state), untouched);
}

TEST_F(Sessions, AreEnteredByALinkWhenTheOneBeforeWasClosed)
{
    App().preferences->ServiceWebUrl = "https://127.0.0.1:1"; // nobody answers
    other.Ask("login ben");
    ASSERT_TRUE(program.session.JoinAsGuest(other.Ask("key")));
    ASSERT_TRUE(program.WaitFor([&] { return program.state->IsSessionActive(); }));
    program.AddItem("film");
    other.Ask("see film");
    other.Ask("leave");
    EXPECT_TRUE(program.WaitFor([&] { return !program.state->IsRoomOpen(); }));
    other.Ask("login ben");
    const std::string key = other.Ask("key");
    program.session.OpenUri("quorvane://session/" + key);
    EXPECT_TRUE(program.WaitFor([&] { return program.TakeShown().ends_with("Warning?"); }));
    EXPECT_FALSE(program.state->IsOffline()) << "the user stays";
    program.answer = IApplication::FirstButton;
    program.session.OpenUri("quorvane://session/" + key);
    EXPECT_TRUE(program.WaitFor([&] { return program.state->phase == SessionPhase::Live; }));
    EXPECT_EQ(program.state->sessionKey, key);
}

TEST_F(Sessions, StillHoldWhatTheirGuestHasBroughtInWhenTheyComeBack)
{
    other.Ask("login ben");
    const std::string key = other.Ask("key");
    const auto join = [&] {
        return program.session.JoinAsGuest(key) &&
               program.WaitFor([&] { return program.state->IsSessionActive(); });
    };
    const auto isOwn = [&] {
        const std::vector<MovieIndex> items = program.state->playList.GetPlayList();
        return items.size() == 1 && program.state->playList.GetLockedEntry(items.front())->addedLocally;
    };
    ASSERT_TRUE(join());
    program.AddItem("film");
    EXPECT_TRUE(program.WaitFor(isOwn));
    program.session.LeaveSession(false);
    ASSERT_TRUE(join());
    EXPECT_TRUE(isOwn()) << "its links would be renewed by nobody";
}

TEST_F(Sessions, AreNotReachedWithWrongWords)
{
    program.AddItem("film");
    EXPECT_FALSE(LogIn("blue"));
    EXPECT_EQ(program.GetPendingFailure().header, "Sorry, you entered an invalid username or password.");
    EXPECT_FALSE(program.session.JoinAsGuest("nokey"));
    EXPECT_EQ(program.GetPendingFailure().header, "Sorry, you entered an invalid session key.");
    EXPECT_EQ(program.GetItems(), "film ");
    EXPECT_TRUE(program.state->IsSessionActive());
}

TEST_F(Sessions, AreFoundByTheKeyOfTheirGuestsOnceTheProxyHasItsLogIn)
{
    other.Ask("login ben");
    program.roomKey = other.Ask("key");
    const std::string key = server.Command("manage " + program.roomKey);
    const FileServers proxy(program.home / "files");
    CurlHandle::SetCaFile(server.GetCaFile());
    App().preferences->ServiceWebUrl = "https://localhost:" + std::to_string(server.GetPort("web"));
    App().preferences->UseProxy = true;
    App().preferences->LocalProxy = "127.0.0.1";
    App().preferences->LocalProxyPort = std::stoi(proxy["proxy"]);
    program.proxyLogin = UserPassword{"paul", "green"};
    EXPECT_TRUE(program.session.JoinByTypedKey(key));
    EXPECT_EQ(program.TakeShown(), "Checking session key..., Connecting..., proxy log-in?, "
                                   "Checking session key..., guest log-in for " +
                                       key + "?, Connecting...");

    // Some proxies let the service through without a log-in: then the key of the room is known already.
    program.session.LeaveSession(false);
    App().credentials.SetProxyCredentials("", "");
    program.proxyLogin = UserPassword{"paul", "green"};
    GuestAuthenticationManager& service = GuestAuthenticationManager::GetInstance();
    service.SetService(App().preferences->ServiceWebUrl, {});
    service.JoinManagedSession("ben", "ben", key, {});
    ASSERT_TRUE(program.WaitFor([&] { return service.GetResult() == program.roomKey; }));
    EXPECT_TRUE(program.session.JoinAsGuest(program.roomKey));
    EXPECT_EQ(program.TakeShown(), "Connecting..., proxy log-in?, Connecting...");
    EXPECT_EQ(program.state->sessionKey, key) << "with the room's own key anybody gets in";
}

TEST_F(Sessions, GoOnOffLineWhenTheServerDies)
{
    program.AddItem("film");
    ASSERT_TRUE(LogIn());
    program.TakeShown();
    server.Command("kill");
    EXPECT_TRUE(program.WaitFor([&] { return !program.state->IsRoomOpen(); }));
    EXPECT_EQ(program.TakeShown(), "connection failure");
    program.AddItem("unheard"); // nobody numbers it
    program.session.LeaveSession(false);
    EXPECT_EQ(program.GetItems(), "film unheard ");
    EXPECT_TRUE(program.state->IsSessionActive() && program.state->IsRoomOpen());
}

/// Nobody can control it any more, also where the service allows the account several.
TEST_F(Sessions, WithLockedGuestsMakeRoomForTheirOwnerWhoseLineBroke)
{
    program.AddItem("film");
    ASSERT_TRUE(LogIn());
    for (const char* account : {"account anna red", "account anna red several=1"}) {
        SCOPED_TRACE(account);
        server.Command(account);
        const std::string key = program.state->sessionKey;
        program.session.GetSessionController()->SetGuestControl(false);
        EXPECT_EQ(other.Ask("join " + key), "film on line: Connecting...");
        server.Command("kill anna");
        ASSERT_TRUE(program.WaitFor([&] { return !program.state->IsRoomOpen(); }));
        program.session.LeaveSession(false);
        program.TakeShown();
        ASSERT_TRUE(LogIn());
        EXPECT_EQ(program.TakeShown(), "Connecting to '127.0.0.1'");
        EXPECT_NE(program.state->sessionKey, key);
        EXPECT_EQ(program.GetItems(), "film ");
        EXPECT_EQ(other.Ask("closed"), "film on line: session closed");
        other.Ask("leave");
    }
}

TEST_F(Sessions, AreClosedWhenTheirOwnerEndsTheProgram)
{
    ASSERT_TRUE(LogIn());
    EXPECT_EQ(other.Ask("join " + program.state->sessionKey), "on line: Connecting...");
    program.session.EndSession();
    EXPECT_EQ(other.Ask("closed"), "on line: session closed");
}

TEST_F(Sessions, OfAnAccountRunOnce)
{
    EXPECT_EQ(other.Ask("login ben"), "on line: Connecting to '127.0.0.1'");
    EXPECT_FALSE(program.session.LogIn("ben", "ben"));
    EXPECT_EQ(program.TakeShown(), "Connecting to '127.0.0.1', running elsewhere?");
    EXPECT_FALSE(program.session.IsQuitting());
    program.goesOffline = false;
    EXPECT_FALSE(program.session.LogIn("ben", "ben"));
    EXPECT_TRUE(program.session.IsQuitting());
}

TEST_F(Sessions, AreReachedThroughTheSecondServer)
{
    App().preferences->PrimaryAlternateServer = "127.0.0.2"; // nobody listens there
    App().preferences->SecondayAlternateServer = "127.0.0.1";
    EXPECT_TRUE(LogIn());
    EXPECT_EQ(program.TakeShown(), "Connecting to '127.0.0.2'");
}

TEST_F(Sessions, AreNotWaitedForAtTheEndOfTheProgram)
{
    server.Command("pause");
    program.whileBusy = [&] { RunLater([&] { program.session.Quit(); }); };
    CommandLine commandLine;
    commandLine.username = "anna";
    commandLine.password = "red";
    program.session.Apply(commandLine);
    EXPECT_TRUE(program.hasExited);
    EXPECT_EQ(program.TakeShown(), "Connecting to '127.0.0.1'") << "and no start dialog";
}

TEST_F(Sessions, AreEnteredFromTheCommandLine)
{
    CommandLine commandLine;
    commandLine.username = "anna";
    commandLine.add = {"/films/a.mov"};
    program.session.Apply(commandLine);
    EXPECT_EQ(program.TakeShown(), "add /films/a.mov, start dialog anna");
    commandLine.isFileAlone = true;
    program.session.Apply(commandLine);
    EXPECT_EQ(program.TakeShown(), "add /films/a.mov");
    commandLine.isFileAlone = false;

    commandLine.password = "red";
    program.session.Apply(commandLine);
    EXPECT_TRUE(program.WaitFor([&] { return program.state->IsSessionActive(); }));
    EXPECT_EQ(program.TakeShown(), "Connecting to '127.0.0.1', add /films/a.mov")
        << "once the session is in step";
}

/// The line breaks at the moment when the program has entered the session.
TEST(SessionLife, TellsOfALineThatBreaksRightAfterTheLogIn)
{
    SessionServer server{{"anna red"}};
    class Program : public TestProgram
    {
    public:
        explicit Program(SessionServer& server) : TestProgram(server.GetPort("plain")), server(server) {}
        void Show(int cancelAction, const std::string& header) override
        {
            TestProgram::Show(cancelAction, header);
            server.Command("kill");
            const auto limit = std::chrono::steady_clock::now() + std::chrono::seconds(10);
            while (session.IsConnected() && std::chrono::steady_clock::now() < limit)
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }

    private:
        SessionServer& server;
    } program(server);
    EXPECT_FALSE(program.session.LogIn("anna", "red"));
    GuiQueue::RunUntil([&] { return program.shown.size() > 1; }, std::chrono::seconds(10));
    EXPECT_EQ(program.TakeShown(), "Connecting to '127.0.0.1', connection failure");
}
