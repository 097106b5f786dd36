#include "common/foundations/Encodings.h"
#include "common/foundations/JobQueue.h"
#include "common/foundations/Text.h"
#include "common/transfer/HTTPAccount.h"
#include "common/transfer/SFTPAccount.h"
#include "common/transfer/ServerAccess.h"
#include "common/transfer/ServerVisit.h"
#include "tests/common/transfer/TransferFixture.h"
#include "tests/support/LocalServer.h"

#include <atomic>
#include <csignal>
#include <sys/resource.h>

using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

namespace
{

class Protocol : public ServerFixture, public testing::WithParamInterface<const char*>
{
protected:
    Account At(const std::string& path) const { return servers.MakeAccount(GetParam(), path); }
};

INSTANTIATE_TEST_SUITE_P(Each, Protocol, testing::Values("ftp", "ftpes", "ftps", "sftp", "http", "https"),
                         [](const auto& each) { return each.param; });

TEST_P(Protocol, AFileGoesUpIntoANewFolderAndComesDownAgain)
{
    servers.Ask("password p@ss #1%é");
    saved = {"anna", "p@ss #1%é"};
    const std::string path = "new folder/50%/é #1+x?y.mov";
    const Account account = At(path);
    account->url.password.clear();
    for (const std::string& content : {film, std::string()}) {
        home.Put("here/film.mov", content);
        EXPECT_EQ(End(Upload(account)), "Finished");
        EXPECT_TRUE(Read("server/" + path) == content);
        EXPECT_EQ(CountFiles("server/new folder/50%"), 1u);

        const Stream stream = Download(account);
        EXPECT_EQ(End(stream), "Finished");
        EXPECT_TRUE(Read("here/copy.mov") == content);
        EXPECT_EQ(stream->GetReceivedSha1(), HashHex(HashKind::Sha1, content));
        EXPECT_EQ(stream->GetTransferredBytes(), content.size());
        EXPECT_EQ(stream->GetTotalBytes(), content.size());
        EXPECT_TRUE(Until([&] { return lastReported == Status::Finished; }));
        EXPECT_EQ(CountFiles("here"), 2u);
    }
    EXPECT_EQ(questions, 0);
    EXPECT_EQ(account->url.password, "") << "the session's account never learns the password";
}

TEST_P(Protocol, FailuresAreToldAndLeaveNoFile)
{
    EXPECT_EQ(End(Download(At("none.mov"))), "Error: The file is not on the server");
    EXPECT_EQ(End(Download(At("no/folder.mov"))), "Error: The file is not on the server");
    EXPECT_THAT(End(Download(At(""))), StartsWith("Error: The "));
    EXPECT_EQ(End(Download(At("none.mov"), "no folder/copy.mov")), "Error: The file could not be written");
    EXPECT_EQ(End(Upload(At("film.mov"))), "Error: The file could not be read");

    const Account elsewhere = At("film.mov");
    elsewhere->url.port = ParseInt(servers["closed"]);
    EXPECT_THAT(End(Download(elsewhere)), StartsWith("Error: Failed to connect"));
    EXPECT_EQ(CountFiles("here"), 0u);

    home.Put("here/film.mov", film);
    MakeDirectories(home / "server/locked");
    const Account locked = At("locked/film.mov");
    for (const bool passive : {true, false}) {
        if (auto* const ftp = dynamic_cast<FTPAccount*>(locked.get()))
            ftp->passive = passive;
        EXPECT_EQ(End(Upload(locked)), GetParam()[0] == 'h'
                                           ? "Error: The server answered 405"
                                           : "Error: The server does not take files in this folder");
    }
    const Account climbing = At("inner/film.mov");
    climbing->url.fileName = "../film.mov";
    EXPECT_EQ(End(Upload(climbing)), "Error: The file's name can't be used on the server");
}

TEST_P(Protocol, ARefusedLogInIsAskedAboutAndTheSameTransferGoesOn)
{
    home.Put("here/film.mov", film);
    const Account account = At("film.mov");
    account->url.password = "stale";
    answers = {{"anna", "wrong too"}, {"anna", "red"}};
    EXPECT_EQ(End(Upload(account)), "Finished");
    EXPECT_EQ(End(Download(account)), "Finished");
    EXPECT_TRUE(Read("here/copy.mov") == film);
    EXPECT_EQ(End(Download(account, "third.mov")), "Finished");
    EXPECT_EQ(questions, 2) << "a password that was replaced is not sent again";
    EXPECT_THAT(accepted, testing::ElementsAre(UserPassword{"anna", "red"}))
        << "only this one is worth keeping";

    account->url.password = "another";
    EXPECT_EQ(End(Download(account, "declined.mov")), "UnAuthorised");
    EXPECT_EQ(CountFiles("here"), 3u);
}

TEST_P(Protocol, ACutConnectionIsNeverTakenForTheEnd)
{
    PutEndless("server/slow/film.mov");
    const Stream stream = Download(At("slow/film.mov"));
    ASSERT_TRUE(Reaches(stream, Status::Transferring));
    EXPECT_EQ(stream->GetTotalBytes(), uint64_t(3) << 30);
    EXPECT_FALSE(FileExists(home / "here/copy.mov"));
    servers.Ask("cut");
    EXPECT_EQ(End(stream), "Error: The connection was lost");
    EXPECT_EQ(CountFiles("here"), 0u);

    PutEndless("here/film.mov");
    const Stream upload = Upload(At("slow/up.mov"));
    ASSERT_TRUE(Reaches(upload, Status::Transferring));
    servers.Ask("cut");
    EXPECT_EQ(End(upload), "Error: The connection was lost, or the server's disk is full");
}

TEST_P(Protocol, AConnectionThatEndsDuringAPauseIsOpenedAnew)
{
    const std::string first = MakeFilm(3'000'000), second = MakeFilm(first.size(), 2);
    home.Put("server/slow/film.mov", first);
    home.Put("here/film.mov", first);
    if (GetParam()[0] == 'h') // not slowed down, and it shall not be over before the pause
        PutEndless("here/film.mov", 300 << 20);
    const Stream download = Download(At("slow/film.mov"));
    ASSERT_TRUE(Reaches(download, Status::Transferring));
    download->Pause();
    const Stream upload = Upload(At("slow/up.mov")); // not earlier: quick machines soon send all of it
    ASSERT_TRUE(Reaches(upload, Status::Transferring));
    upload->Pause();
    servers.Ask("cut");
    home.Put("server/slow/film.mov", second); // shows which bytes came when
    download->Resume();
    upload->Resume();
    EXPECT_EQ(End(download), "Finished");
    EXPECT_EQ(End(upload), "Finished");
    EXPECT_EQ(ComputeFileSha1(home / "server/slow/up.mov"), ComputeFileSha1(home / "here/film.mov"));
    const std::string received = Read("here/copy.mov");
    EXPECT_EQ(received.size(), first.size());
    EXPECT_EQ(received[0], first[0]) << "the part that was there is not fetched again";
    EXPECT_EQ(received.back(), second.back());
    EXPECT_EQ(download->GetReceivedSha1(), HashHex(HashKind::Sha1, received));
}

TEST_P(Protocol, PauseStopsTheBytesAndResumeContinuesTheSameFile)
{
    const std::string longer = MakeFilm(3'000'000);
    home.Put("server/slow/film.mov", longer);
    const Stream stream = Download(At("slow/film.mov"));
    ASSERT_TRUE(Reaches(stream, Status::Transferring));
    stream->Pause();
    EXPECT_EQ(stream->GetStatusText(), "Paused");
    const uint64_t bound = stream->GetTransferredBytes() + 512 * 1024; // the piece that was being written
    EXPECT_FALSE(GuiQueue::RunUntil([&] { return stream->GetTransferredBytes() > bound; },
                                    std::chrono::milliseconds(1500)));
    stream->Resume();
    EXPECT_EQ(End(stream), "Finished");
    EXPECT_TRUE(Read("here/copy.mov") == longer);
    EXPECT_GT(progressReports, 0);
}

TEST_P(Protocol, CancelEndsEveryStatus)
{
    PutEndless("server/slow/film.mov");
    const Account silent = At("film.mov"), refusing = At("film.mov"), slow = At("slow/film.mov");
    silent->url.port = ParseInt(servers["silent"]);
    refusing->url.password = "stale";

    std::vector<Stream> streams = {Download(silent, "1"), Download(slow, "2")};
    ASSERT_TRUE(Reaches(streams[0], Status::Connecting));
    ASSERT_TRUE(Reaches(streams[1], Status::Transferring)); // whoever waits for the log-in may be overtaken
    for (const char* const name : {"3", "4", "5"})
        streams.push_back(Download(slow, name));
    for (const int running : {2, 3})
        ASSERT_TRUE(Reaches(streams[running], Status::Transferring));
    streams[1]->Pause();
    EXPECT_EQ(streams[4]->GetStatusText(), "Waiting") << "four run at once, paused or not";
    streams[4]->Cancel();
    EXPECT_EQ(streams[4]->GetStatusText(), "Cancelled");
    for (const Stream& stream : streams)
        stream->Cancel();
    for (const Stream& stream : streams)
        EXPECT_EQ(End(stream), "Cancelled");

    const Stream asking = Download(refusing);
    answers = {{"anna", "red"}};
    whileAsked = [&] {
        EXPECT_EQ(asking->GetStatusText(), "Authorizing");
        asking->Cancel();
    };
    EXPECT_EQ(End(asking), "Cancelled");
    EXPECT_EQ(CountFiles("here"), 0u);
}

TEST_P(Protocol, ItGoesThroughTheProxyWhoseErrorPageIsNoFilm)
{
    home.Put("server/film.mov", film);
    const Account account = At("film.mov");
    account->useProxy = true;
    settings.proxy = {"127.0.0.1", ParseInt(servers["proxy"]), "paul", "green"};
    EXPECT_EQ(End(Download(account)), "Finished");
    EXPECT_TRUE(Read("here/copy.mov") == film);
    EXPECT_THAT(TestHome::Slurp(servers["logs"] + "/proxy.log"), HasSubstr(servers[GetParam()]));

    settings.proxy.password.clear();
    EXPECT_THAT(End(Download(account, "refused.mov")), testing::ContainsRegex("^Error: .*407"));
    settings.proxy.password = "green";
    account->url.port = ParseInt(servers["closed"]);
    EXPECT_THAT(End(Download(account, "page.mov")), testing::ContainsRegex("^Error: .*500"));
    EXPECT_EQ(CountFiles("here"), 1u);
}

class Transfer : public ServerFixture
{
protected:
    /// Begins to download 3 MB with resuming on and cancels; the size of what is kept.
    int64_t DownloadAPart(const Account& account)
    {
        account->resume = true;
        std::filesystem::remove(home / "here/copy.mov");
        const Stream stream = Download(account);
        EXPECT_TRUE(Reaches(stream, Status::Transferring));
        stream->Cancel();
        EXPECT_EQ(End(stream), "Cancelled");
        return GetFileSize(home / "here/copy.mov.part");
    }
};

TEST_F(Transfer, APartIsContinuedOnlyWhileTheServersFileHasTheSameSize)
{
    const std::string first = MakeFilm(3'000'000), second = MakeFilm(first.size(), 2);
    for (const char* kind : {"ftp", "sftp", "http"}) {
        SCOPED_TRACE(kind);
        const Account account = servers.MakeAccount(kind, "slow/film.mov");
        // The server's file changes and keeps its size, so the result shows which bytes came when.
        home.Put("server/slow/film.mov", first);
        const auto kept = static_cast<size_t>(DownloadAPart(account));
        ASSERT_GT(kept, 0u);
        home.Put("server/slow/film.mov", second);
        const Stream rest = Download(account);
        EXPECT_EQ(End(rest), "Finished");
        EXPECT_TRUE(Read("here/copy.mov") == first.substr(0, kept) + second.substr(kept));
        EXPECT_EQ(rest->GetReceivedSha1(), ComputeFileSha1(home / "here/copy.mov"));

        for (const int change : {-1, 0, 1}) {
            home.Put("server/slow/film.mov", first);
            const std::string other = second.substr(0, DownloadAPart(account) + change);
            home.Put("server/slow/film.mov", other);
            EXPECT_EQ(End(Download(account)), "Finished") << change;
            EXPECT_TRUE(Read("here/copy.mov") == other) << change;
        }
    }
}

TEST_F(Transfer, APartIsNotContinuedWithAnotherFileOfTheSameSize)
{
    const std::string first = MakeFilm(3'000'000), second = MakeFilm(first.size(), 2);
    home.Put("server/slow/film.mov", first);
    home.Put("server/other.mov", second);
    ASSERT_GT(DownloadAPart(servers.MakeAccount("ftp", "slow/film.mov")), 0);
    const Account other = servers.MakeAccount("ftp", "other.mov");
    other->resume = true;
    EXPECT_EQ(End(Download(other)), "Finished");
    EXPECT_TRUE(Read("here/copy.mov") == second);
}

TEST_F(Transfer, FilesOfOneNameComeToLieSideBySide)
{
    const std::string first = MakeFilm(3'000'000);
    home.Put("server/slow/film.mov", first);
    home.Put("server/other.mov", film);
    const Stream running = Download(servers.MakeAccount("ftp", "slow/film.mov"));
    ASSERT_TRUE(Reaches(running, Status::Transferring));
    const Stream other = Download(servers.MakeAccount("ftp", "other.mov"));
    EXPECT_EQ(End(other), "Finished");
    EXPECT_EQ(other->GetLocalPath(0), home / "here/copy (2).mov");
    EXPECT_TRUE(Read("here/copy (2).mov") == film);
    home.Put("here/copy.mov", "somebody's own");
    EXPECT_EQ(End(running), "Finished");
    EXPECT_EQ(running->GetLocalPath(0), home / "here/copy (3).mov");
    EXPECT_TRUE(Read("here/copy (3).mov") == first);
    EXPECT_EQ(Read("here/copy.mov"), "somebody's own");
}

TEST_F(Transfer, FilmsWithOldOrLongNamesCome)
{
    home.Put("server/Au\xdf"
             "en/Gr\xf6\xdf"
             "e.mov",
             film);
    for (const char* kind : {"ftp", "sftp"}) {
        EXPECT_EQ(End(Download(servers.MakeAccount(kind, "Außen/Größe.mov"))), "Finished") << kind;
        EXPECT_TRUE(Read("here/copy.mov") == film);
    }
    const std::string longest = std::string(251, 'x') + ".mov";
    home.Put("server/" + longest, film);
    EXPECT_EQ(End(Download(servers.MakeAccount("ftp", longest), longest)), "Finished");
    EXPECT_TRUE(Read("here/" + longest) == film);
    const Stream second = Begin(MakeReceiveDataStream(servers.MakeAccount("ftp", longest)), {longest});
    EXPECT_EQ(End(second), "Finished");
    EXPECT_EQ(second->GetLocalPath(0), home / ("here/" + std::string(247, 'x') + " (2).mov"));
}

TEST_F(Transfer, TheWrongKindOfSslIsToldInWords)
{
    const Account account = servers.MakeAccount("ftp", "film.mov");
    auto& ftp = dynamic_cast<FTPAccount&>(*account);
    ftp.useTls = true;
    for (const bool implicit : {true, false}) {
        ftp.implicitTls = implicit;
        EXPECT_EQ(End(Download(account)), "Error: The server does not use SSL in this way");
    }
}

TEST_F(Transfer, AServerWithoutRangesSendsItAllAgain)
{
    const std::string content = MakeFilm(3'000'000);
    home.Put("server/slow/noranges/film.mov", content);
    const Account account = servers.MakeAccount("http", "slow/noranges/film.mov");
    ASSERT_GT(DownloadAPart(account), 0);
    EXPECT_EQ(End(Download(account)), "Finished");
    EXPECT_TRUE(Read("here/copy.mov") == content);
}

/// Servers lock out who sends wrong passwords.
TEST_F(Transfer, AWrongPasswordIsSentOnceAndItsAnswerServesAll)
{
    home.Put("server/film.mov", film);
    home.Put("server/slow/long.mov", MakeFilm(5'000'000));
    servers.Ask("password new");
    const auto countRefusals = [&] {
        int count = 0;
        for (const std::string& line : SplitString(TestHome::Slurp(servers["logs"] + "/output"), '\n'))
            count += line.find("Login failed") != std::string::npos;
        return count;
    };
    const struct {
        const char *kind, *password, *end;
        int refusals;
        std::vector<UserPassword> mistyped;
    } cases[] = {{"ftp", "red", "Finished", 1},
                 {"ftp", "old", "Finished", 3, {{"anna", "nwe"}, {"anna", "enw"}}},
                 {"ftp", "another", "UnAuthorised", 1},
                 {"ftp", "", "UnAuthorised", 0},
                 {"sftp", "", "Finished", 0},
                 {"sftp", "another", "UnAuthorised", 1}};
    for (const auto& test : cases) {
        SCOPED_TRACE(std::string(test.kind) + " " + test.password);
        const int before = countRefusals();
        questions = 0;
        answers = {test.mistyped.begin(), test.mistyped.end()};
        if (test.end == std::string("Finished"))
            answers.push_back({"anna", "new"});
        const Account account = servers.MakeAccount(test.kind, "film.mov");
        account->url.password = test.password;
        std::vector<Stream> streams;
        for (const char* name : {"1", "2", "3", "4", "5", "6"})
            streams.push_back(Download(account, name));
        whileAsked = [&] { // films of other servers go on
            const Account other = servers.MakeAccount("http", "film.mov");
            other->url.password = "new";
            EXPECT_EQ(End(Download(other, "other")), "Finished");
        };
        for (const Stream& stream : streams)
            EXPECT_EQ(End(stream), test.end);
        EXPECT_EQ(questions, 1 + test.mistyped.size());
        EXPECT_EQ(countRefusals() - before, test.refusals);
    }
}

/// A web server may have the film for everybody, so it is asked before the user is.
TEST_F(Transfer, NoWebServerHearsANameWithoutAPassword)
{
    home.Put("server/film.mov", film);
    home.Put("server/open/film.mov", film);
    const auto download = [&](const std::string& path, const std::string& name) {
        const Account account = servers.MakeAccount("http", path);
        account->url.password.clear();
        return Download(account, name);
    };
    EXPECT_EQ(End(download("open/film.mov", "public.mov")), "Finished");
    std::vector<Stream> streams;
    for (const char* name : {"1", "2", "3", "4", "5", "6"})
        streams.push_back(download("film.mov", name));
    for (const Stream& stream : streams)
        EXPECT_EQ(End(stream), "UnAuthorised");
    EXPECT_EQ(questions, 1);
    EXPECT_THAT(TestHome::Slurp(servers["logs"] + "/nginx.log"), Not(HasSubstr("anna")));
}

TEST_F(Transfer, FilesWaitWhileTheServerTakesNoFurtherConnection)
{
    home.Put("server/slow/film.mov", MakeFilm(1'500'000));
    const Account account = servers.MakeAccount("narrow", "slow/film.mov");
    std::vector<Stream> streams;
    for (const char* name : {"1", "2", "3", "4", "5"})
        streams.push_back(Download(account, name));
    for (const Stream& stream : streams)
        EXPECT_EQ(End(stream), "Finished");
    EXPECT_EQ(questions, 0) << "the password is right";

    LocalServer full(
        [](LocalServer::Peer& peer) { peer.Write("421 Too many connections from this IP\r\n"); });
    const Account busy = CreateAccountForURL(URL("ftp://localhost:" + std::to_string(full.GetPort()) + "/x"));
    const Stream waiting = Download(busy, "6");
    ASSERT_TRUE(Reaches(waiting, Status::Connecting));
    ASSERT_TRUE(Reaches(waiting, Status::Waiting)) << End(waiting);
    waiting->Cancel();
    EXPECT_EQ(End(waiting), "Cancelled");
}

TEST_F(Transfer, WhoIsCancelledDoesNotWaitForAPlace)
{
    const Account account = CreateAccountForURL(URL("ftp://localhost:1/film.mov"));
    const ServerVisit trial(account->url.GetServerAddress(), {"ben", "blue"});
    ServerAccess access(*account, [] { return true; });
    const TransferResult result = access.TryWithLogin([] { return TransferResult::Done; }, {});
    EXPECT_EQ(result.kind, TransferResult::Cancelled);
}

/// A server hangs up on who seems idle, and that is no reason to move hours of film again.
TEST_F(Transfer, AFilmThatHasArrivedCountsWithoutTheServersWord)
{
    home.Put("here/film.mov", film);
    const struct {
        bool isUpload;
        std::string word, size, end;
        int deletions; // the first one is that of an empty file
    } cases[] = {
        {true, "421 Timeout", "213 700000", "Finished", 1},
        {true, "421 Timeout", "213 699999", "Error: The connection was lost, or the server's disk is full",
         2},
        {true, "421 Timeout", "550 No file", "Error: The connection was lost, or the server's disk is full",
         2},
        {true, "421 Timeout", "500 What?", "Error: The server has not confirmed that the file is whole", 1},
        {true, "552 Over quota", "213 700000", "Error: The server has no room for the file", 2},
        {false, "421 Timeout", "213 700000", "Finished", 0},
        {false, "421 Timeout", "213 700001", "Error: The connection was lost", 0}};
    for (const auto& test : cases) {
        SCOPED_TRACE(test.word + ", " + test.size);
        LocalServer data([&](LocalServer::Peer& peer) {
            if (test.isUpload)
                peer.WaitForEnd();
            else
                peer.Write(film);
        });
        const std::pair<const char*, std::string> replies[] = {
            {"USER", "331 Password?"},
            {"EPSV", "229 Here (|||" + std::to_string(data.GetPort()) + "|)"},
            {"SIZE", test.size},
            {"STOR", "150 Go on\r\n" + test.word},
            {"RETR", "150 Go on\r\n" + test.word},
            {"RNFR", "350 And then?"},
            {"", "200 Yes"}};
        bool isTried = false; // with an empty file
        std::atomic<int> deletions = 0;
        LocalServer server([&](LocalServer::Peer& peer) {
            peer.Write("220 Hello\r\n");
            for (std::string line; !(line = peer.ReadUntil("\r\n")).empty();) {
                deletions += line.starts_with("DELE");
                const bool isTrial = line.starts_with("STOR") && !std::exchange(isTried, true);
                const auto answersLine = [&](const auto& reply) { return line.starts_with(reply.first); };
                peer.Write(isTrial ? "150 Go on\r\n226 Done\r\n"
                                   : std::ranges::find_if(replies, answersLine)->second + "\r\n");
            }
        });
        const Account account =
            CreateAccountForURL(URL("ftp://anna:red@localhost:" + std::to_string(server.GetPort()) + "/x"));
        dynamic_cast<FTPAccount&>(*account).passive = true;
        EXPECT_EQ(End(test.isUpload ? Upload(account) : Download(account)), test.end);
        EXPECT_EQ(deletions, test.deletions);
    }
}

/// As one before an application, which looks at the log-in when it has all of the film.
TEST_F(Transfer, AWebServerThatTakesTheFilmHasNotAcceptedTheLogIn)
{
    home.Put("here/film.mov", "film");
    LocalServer server([](LocalServer::Peer& peer) {
        while (!peer.ReadUntil("\r\n\r\n").empty()) {
            peer.Write("HTTP/1.1 100 Continue\r\n\r\n");
            peer.ReadUntil("film");
            peer.Write(MakeAnswer("", "401 Unauthorized", "WWW-Authenticate: Basic realm=\"films\"\r\n"));
        }
    });
    answers = {{"anna", "mistyped"}};
    const Stream stream = Upload(CreateAccountForURL(URL(server.GetAddress("/film.mov"))));
    EXPECT_EQ(End(stream), "UnAuthorised");
    EXPECT_EQ(questions, 2);
    EXPECT_EQ(accepted.size(), 0u);
}

TEST_F(Transfer, AnUploadThatTheServerEndsEarlyHasNotArrived)
{
    LocalServer server([](LocalServer::Peer& peer) {
        peer.ReadUntil("\r\n\r\n");
        peer.Write("HTTP/1.1 100 Continue\r\n\r\n");
        peer.ReadUntil(std::string(1000, '\0'));
        peer.Write(MakeAnswer("", "201 Created"));
        peer.WaitForEnd();
    });
    PutEndless("here/film.mov");
    EXPECT_EQ(End(Upload(CreateAccountForURL(URL(server.GetAddress("/film.mov"))))),
              "Error: The connection was lost, or the server's disk is full");
}

TEST_F(Transfer, AFilmThatIsRenderedAgainWhileItGoesUpHasNotArrived)
{
    home.Put("server/slow/film.mov", film);
    home.Put("here/film.mov", MakeFilm(3'000'000));
    const Stream upload = Upload(servers.MakeAccount("ftp", "slow/film.mov"));
    ASSERT_TRUE(Reaches(upload, Status::Transferring));
    upload->Pause();
    home.Put("here/film.mov", MakeFilm(4'000'000, 2));
    upload->Resume();
    EXPECT_EQ(End(upload), "Error: The file has changed meanwhile, please upload it again");
    EXPECT_TRUE(Read("server/slow/film.mov") == film) << "half of each version takes nobody's place";
}

TEST_F(Transfer, AFilmThatIsRenderedAgainWhileItWaitsIsEncipheredAnew)
{
    const Account account = servers.MakeAccount("narrow", "slow/film.mov");
    PutEndless("server/slow/film.mov");
    const std::vector<Stream> others = {Download(account, "1"), Download(account, "2")};
    for (const Stream& other : others)
        ASSERT_TRUE(Reaches(other, Status::Transferring));
    home.Put("here/film.mov", film);
    const Account enciphering = servers.MakeAccount("narrow", "film.mov");
    enciphering->encryptFiles = true;
    const Stream stream = Upload(enciphering);
    ASSERT_TRUE(Until([&] { return CountFiles("temp") == 1 && stream->GetStatus() == Status::Waiting; }));

    const std::string next = MakeFilm(film.size(), 2);
    home.Put("here/film.mov", next);
    for (const Stream& other : others)
        other->Cancel();
    EXPECT_EQ(End(stream), "Finished");
    EXPECT_TRUE(Read("server/film.mov") == Enciphered(next));
    EXPECT_EQ(CountFiles("temp"), 0u);
}

TEST_F(Transfer, AFullDiskIsAnError)
{
    home.Put("server/film.mov", film);
    home.Put("here/film.mov", film);
    const Account account = servers.MakeAccount("ftp", "film.mov");
    account->resume = true;
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit before{};
    getrlimit(RLIMIT_FSIZE, &before);
    const rlimit small = {film.size() / 2, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    const std::string download = End(Download(account));
    account->encryptFiles = true;
    const std::string upload = End(Upload(account));
    setrlimit(RLIMIT_FSIZE, &before);
    EXPECT_EQ(download, "Error: The file could not be written");
    EXPECT_EQ(upload, "Error: The encrypted copy could not be written to " + home / "temp");
    EXPECT_EQ(CountFiles("here"), 1u);
    EXPECT_EQ(CountFiles("temp"), 0u);
}

TEST_F(Transfer, EachFileIsEncipheredOnce)
{
    const struct {
        const char* kind;
        bool hostsMedia, offline, addedEnciphered;
        bool encipheredThere, encipheredHere;
    } cases[] = {{"ftp", false, false, false, true, true},  {"sftp", true, false, false, true, true},
                 {"ftp", false, false, true, false, false}, {"ftp", false, true, false, false, false},
                 {"ftp", true, false, false, false, true},  {"https", false, false, false, false, true}};
    home.Put("here/film.mov", film);
    for (const auto& each : cases) {
        SCOPED_TRACE(&each - cases);
        const Account account = servers.MakeAccount(each.kind, "film.mov");
        account->encryptFiles = true;
        account->hostsMedia = each.hostsMedia;
        settings.offline = each.offline;
        const Stream upload = MakeSendDataStream(account);
        upload->AddFile(home / "here/film.mov", each.addedEnciphered);
        EXPECT_EQ(End(Begin(upload, {})), "Finished");
        EXPECT_TRUE(Read("server/film.mov") == (each.encipheredThere ? Enciphered(film) : film));
        EXPECT_EQ(CountFiles("temp"), 0u);

        const Stream download = Download(account);
        EXPECT_EQ(End(download), "Finished");
        EXPECT_TRUE(Read("here/copy.mov") == (each.encipheredHere ? Enciphered(film) : film));
        EXPECT_EQ(download->GetReceivedSha1(), ComputeFileSha1(home / "here/copy.mov"));
    }
}

TEST_F(Transfer, CancelWhileEncipheringLeavesNoCopy)
{
    PutEndless("here/film.mov");
    const Account account = servers.MakeAccount("ftp", "film.mov");
    account->encryptFiles = true;
    const Stream stream = Upload(account);
    ASSERT_TRUE(Reaches(stream, Status::Encrypting));
    stream->Cancel();
    EXPECT_EQ(End(stream), "Cancelled");
    EXPECT_EQ(CountFiles("temp"), 0u);
}

TEST_F(Transfer, StrangeServersAreRefusedUnlessTheAccountSaysOtherwise)
{
    home.Put("server/film.mov", film);
    CurlHandle::SetCaFile("");
    for (const char* kind : {"ftpes", "ftps", "https"}) {
        const Account account = servers.MakeAccount(kind, "film.mov");
        EXPECT_EQ(End(Download(account)), "Error: The server's certificate could not be verified") << kind;
        if (auto* const ftp = dynamic_cast<FTPAccount*>(account.get()))
            ftp->verifyCertificate = false;
        else
            dynamic_cast<HTTPAccount&>(*account).verifyCertificate = false;
        EXPECT_EQ(End(Download(account)), "Finished") << kind;
    }

    const Account sftp = servers.MakeAccount("sftp", "film.mov");
    home.Put("host-keys", "localhost 1 of another port\n");
    EXPECT_EQ(End(Download(sftp)), "Finished");
    EXPECT_EQ(End(Download(sftp)), "Finished");
    std::string keys = Read("host-keys");
    keys[keys.size() - 2] = 'x';
    home.Put("host-keys", keys);
    EXPECT_EQ(End(Download(sftp)), "Error: The server's host key has changed");
    dynamic_cast<SFTPAccount&>(*sftp).verifyCertificate = false;
    EXPECT_EQ(End(Download(sftp)), "Finished");
    EXPECT_EQ(Read("host-keys"), keys);
}

TEST_F(Transfer, WhoDeclinesToLogInIsNotAskedForEachFileThatWaits)
{
    home.Put("server/film.mov", film);
    const Account account = servers.MakeAccount("ftp", "film.mov");
    account->url.password = "stale";
    std::vector<Stream> streams;
    for (const char* name : {"1", "2", "3", "4", "5", "6", "7", "8", "9"})
        streams.push_back(Download(account, name));
    for (const Stream& stream : streams)
        EXPECT_EQ(End(stream), "UnAuthorised");
    EXPECT_EQ(questions, 1);

    answers = {{"anna", "red"}};
    EXPECT_EQ(End(Download(account)), "Finished") << "a new transfer is a new question";
}

TEST_F(Transfer, FtpWorksInEveryMode)
{
    home.Put("server/film.mov", film);
    const auto account = std::static_pointer_cast<FTPAccount>(servers.MakeAccount("ftp", "film.mov"));
    account->writeLog = true;
    for (const std::string command : {"EPSV", "PASV", "EPRT", "PORT"}) {
        account->passive = command.ends_with("SV");
        account->extendedPassive = command.starts_with("E");
        std::filesystem::remove(home / "desktop/quorvaneTransferLog.txt");
        EXPECT_EQ(End(Download(account)), "Finished");
        EXPECT_THAT(Read("desktop/quorvaneTransferLog.txt"), HasSubstr("film.mov: " + command));
    }
}

/// The server refuses a film that comes in the clear.
TEST_F(Transfer, FtpWithTlsEnciphersTheFilmInEveryMode)
{
    home.Put("here/film.mov", film);
    for (const char* kind : {"ftpes", "ftps"})
        for (const bool passive : {true, false}) {
            SCOPED_TRACE(std::string(kind) + (passive ? " passive" : " active"));
            const Account account = servers.MakeAccount(kind, "film.mov");
            static_cast<FTPAccount&>(*account).passive = passive;
            EXPECT_EQ(End(Upload(account)), "Finished");
            EXPECT_EQ(End(Download(account)), "Finished");
            EXPECT_TRUE(Read("here/copy.mov") == film);
        }
}

TEST_F(Transfer, AnFtpServerThatCannotConnectToUsIsTriedTheOtherWay)
{
    home.Put("here/film.mov", film);
    const auto account = std::static_pointer_cast<FTPAccount>(servers.MakeAccount("oldftp", "film.mov"));
    account->passive = account->extendedPassive = false;
    EXPECT_EQ(End(Upload(account)), "Finished");
    EXPECT_EQ(End(Download(account)), "Finished");
    EXPECT_TRUE(Read("here/copy.mov") == film);
    EXPECT_FALSE(account->passive) << "the choice is the user's";
}

TEST_F(Transfer, HttpFollowsRedirectsSendsTheCookieAndLogsNoSecret)
{
    settings.logAll = true;
    for (const char* name : {"film.mov", "open/film.mov", "cookie/film.mov"})
        home.Put(std::string("server/") + name, film);
    EXPECT_EQ(End(Download(servers.MakeAccount("http", "broken/film.mov"))),
              "Error: The server answered 500");
    const Account withCookie = servers.MakeAccount("https", "cookie/film.mov");
    EXPECT_EQ(End(Download(withCookie)), "Error: The server answered 403");
    EXPECT_EQ(CountFiles("here"), 0u);
    withCookie->cookieLine = "localhost\tFALSE\t/\tTRUE\t0\tsession\tcrumbs";
    EXPECT_EQ(End(Download(withCookie)), "Finished");

    const Account moved = servers.MakeAccount("http", "moved/film.mov");
    moved->url.query = "signature=sesame";
    EXPECT_EQ(End(Download(moved, "moved.mov")), "Finished");
    EXPECT_TRUE(Read("here/moved.mov") == film);

    servers.Ask("password hunter2");
    for (const char* kind : {"ftp", "sftp", "http"}) {
        const Account account = servers.MakeAccount(kind, "film.mov");
        account->url.password = "hunter2";
        EXPECT_EQ(End(Download(account)), "Finished");
    }
    const std::string log = Read("desktop/quorvaneTransferLog.txt");
    EXPECT_THAT(log, HasSubstr("GET /open/film.mov"));
    for (const char* secret : {"crumbs", "sesame", "hunter2", "YW5uYTpodW50ZXIy"})
        EXPECT_THAT(log, Not(HasSubstr(secret)));
}

TEST_F(Transfer, TheSchemeOfTheUrlDecides)
{
    home.Put("server/film.mov", film);
    const Account account = std::make_shared<HTTPAccount>();
    account->url = servers.MakeAccount("ftp", "film.mov")->url;
    account->url.scheme = "FTP";
    EXPECT_EQ(End(Download(account)), "Finished");
    account->url = URL("file://localhost/etc/passwd");
    EXPECT_EQ(End(Download(account)), "Error: No transfer handler for the URL protocol");
}

TEST_F(Transfer, AllEndSoonWhenTheProgramDoes)
{
    PutEndless("server/slow/film.mov");
    const Account silent = servers.MakeAccount("sftp", "film.mov"),
                  refusing = servers.MakeAccount("ftp", "a");
    silent->url.port = ParseInt(servers["silent"]);
    refusing->url.password = "stale";
    const Stream paused = Download(servers.MakeAccount("sftp", "slow/film.mov"), "1");
    ASSERT_TRUE(Reaches(paused, Status::Transferring));
    paused->Pause();
    Download(servers.MakeAccount("ftps", "slow/film.mov"), "2");
    ASSERT_TRUE(Reaches(Download(silent, "3"), Status::Connecting));
    Download(refusing, "4");

    CancelAllTransfers();
    GuiQueue::Stop();
    EXPECT_TRUE(JobQueue::StopAll(std::chrono::seconds(20)));
    EXPECT_EQ(CountFiles("here"), 0u);
}

} // namespace
