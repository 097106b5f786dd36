#include "common/transfer/PartUpload.h"
#include "common/foundations/FileVersion.h"
#include "common/foundations/Guarded.h"
#include "common/foundations/Text.h"
#include "tests/common/transfer/TransferFixture.h"
#include "tests/support/LocalServer.h"

#include <atomic>
#include <map>
#include <semaphore>
#include <thread>

namespace
{

class PartUploads : public ServerFixture, public testing::WithParamInterface<const char*>
{
protected:
    Account At(const std::string& path) const { return servers.MakeAccount(GetParam(), path); }
    std::string Send(const std::string& film, const Account& account) const
    {
        const Stream stream = MakeSendDataStream(account);
        stream->AddFile(home / film);
        stream->Start();
        return End(stream);
    }
};

INSTANTIATE_TEST_SUITE_P(Each, PartUploads, testing::Values("ftp", "ftps", "sftp"),
                         [](const auto& each) { return each.param; });

/// The studio's disk is its file server, too.
TEST_P(PartUploads, AFilmThatLiesThereAlreadyIsLeftAlone)
{
    for (const std::string folder : {"jobs", "letterbox"}) {
        const std::string place = folder + "/film.mov", path = "server/" + place;
        home.Put(path, film);
        std::filesystem::remove(home / "here/film.mov");
        std::filesystem::create_symlink(home / path, home / "here/film.mov");
        const FileVersion before(home / path);
        const Account account = At(place);
        EXPECT_EQ(Send(path, account), "Finished");
        EXPECT_EQ(Send("here/film.mov", account), "Finished");
        account->encryptFiles = true;
        EXPECT_EQ(Send(path, account), "Error: Encrypted, it would replace the film itself");
        EXPECT_EQ(FileVersion(home / path), before) << folder;
    }
    EXPECT_EQ(CountFiles("server/jobs"), 1u);

    EXPECT_EQ(Send("server/jobs/film.mov", At("jobs/film-2.mov")), "Finished");
    EXPECT_TRUE(Read("server/jobs/film-2.mov") == film);
}

TEST_P(PartUploads, ABrokenOneLeavesTheFilmThatWasThere)
{
    home.Put("server/slow/film.mov", film);
    PutEndless("here/film.mov");
    for (const bool isCancelled : {true, false}) {
        const Stream stream = Upload(At("slow/film.mov"));
        ASSERT_TRUE(Reaches(stream, Status::Transferring));
        EXPECT_TRUE(Read("server/slow/film.mov") == film) << "others can fetch it meanwhile";
        EXPECT_FALSE(stream->IsOverwriting());
        EXPECT_EQ(std::ranges::count_if(ListDirectory(home / "server/slow"), IsUploadPart), 1);
        if (isCancelled)
            stream->Cancel();
        else
            servers.Ask("stop");
        EXPECT_EQ(End(stream).substr(0, 5), isCancelled ? "Cance" : "Error");
        EXPECT_TRUE(Read("server/slow/film.mov") == film);
        EXPECT_EQ(CountFiles("server/slow"), isCancelled ? 1u : 2u) << "nobody could delete the second part";
    }
    servers.Ask("cut");
    home.Put("here/film.mov", "new");
    EXPECT_EQ(End(Upload(At("slow/film.mov"))), "Finished");
    EXPECT_EQ(Read("server/slow/film.mov"), "new");
    EXPECT_EQ(CountFiles("server/slow"), 1u) << "no parts pile up";
}

TEST_P(PartUploads, ABrokenOneLeavesTheFilmWhereNobodyMayDelete)
{
    home.Put("here/film.mov", film);
    EXPECT_EQ(End(Upload(At("undeletable/film.mov"))), "Finished");
    PutEndless("here/film.mov");
    for (int attempt = 1; attempt <= 2; ++attempt) {
        const Stream stream = Upload(At("undeletable/film.mov"));
        ASSERT_TRUE(Reaches(stream, Status::Transferring));
        stream->Cancel();
        EXPECT_EQ(End(stream), "Cancelled");
        EXPECT_TRUE(Read("server/undeletable/film.mov") == film);
        EXPECT_EQ(CountFiles("server/undeletable"), 2u) << "the next one replaces the half one";
    }
    for (const char* content : {"new", "newer"}) {
        home.Put("here/film.mov", content);
        EXPECT_EQ(End(Upload(At("undeletable/film.mov"))), "Finished");
        EXPECT_EQ(Read("server/undeletable/film.mov"), content);
        EXPECT_LE(CountFiles("server/undeletable"), 2u) << "former films don't pile up";
    }
}

/// Items may share a film and its place on the server.
TEST_P(PartUploads, TheSameFilmMayGoUpTwiceAtOnce)
{
    const std::string longer = MakeFilm(3'000'000);
    home.Put("here/film.mov", longer);
    const Stream first = Upload(At("slow/film.mov"));
    ASSERT_TRUE(Reaches(first, Status::Transferring));
    const Stream second = Upload(At("slow/film.mov"));
    EXPECT_EQ(End(first), "Finished");
    EXPECT_TRUE(Read("server/slow/film.mov") == longer);
    EXPECT_EQ(End(second), "Finished");
    EXPECT_TRUE(Read("server/slow/film.mov") == longer);
    EXPECT_EQ(CountFiles("server/slow"), 1u);
}

TEST_P(PartUploads, AServerThatAllowsNoRenamingGetsTheFilmToo)
{
    for (const std::string& content : {film, std::string("new")}) {
        home.Put("here/film.mov", content);
        const Stream stream = Upload(At("letterbox/film.mov"));
        EXPECT_EQ(End(stream), "Finished");
        EXPECT_TRUE(stream->IsOverwriting());
        EXPECT_TRUE(Read("server/letterbox/film.mov") == content);
    }
    const auto logIns = std::ranges::count_if(
        SplitString(TestHome::Slurp(servers["logs"] + "/output"), '\n'),
        [](const std::string& line) { return line.ends_with("anna: Login successful."); });
    EXPECT_EQ(logIns, 2) << "who leaves a full server meanwhile may not get in again";
}

TEST_P(PartUploads, ADropBoxTakesAFilmAgainOnceItWasFetched)
{
    home.Put("here/film.mov", film);
    for (int delivery = 1; delivery <= 2; ++delivery) {
        EXPECT_EQ(End(Upload(At("dropbox/film.mov"))), "Finished");
        EXPECT_TRUE(Read("server/dropbox/film.mov") == film);
        std::filesystem::remove(home / "server/dropbox/film.mov");
    }
}

TEST_P(PartUploads, ServersThatTakeOnlyNewFilmsGetThem)
{
    home.Put("here/film.mov", film);
    for (const std::string folder : {"archive", "filtered"}) {
        MakeDirectories(home / ("server/" + folder));
        EXPECT_EQ(End(Upload(At(folder + "/film.mov"))), "Finished") << folder;
        EXPECT_TRUE(Read("server/" + folder + "/film.mov") == film);
    }
    EXPECT_EQ(CountFiles("server/filtered"), 1u);
}

TEST_P(PartUploads, AFolderOfTheFilmsNameStays)
{
    home.Put("server/jobs/film.mov/older.mov", "old");
    home.Put("here/film.mov", film);
    EXPECT_EQ(End(Upload(At("jobs/film.mov"))), "Error: The server does not take files in this folder");
    EXPECT_EQ(Read("server/jobs/film.mov/older.mov"), "old");
    EXPECT_EQ(CountFiles("server/jobs") + CountFiles("server/jobs/film.mov"), 2u);
}

using NarrowServer = ServerFixture;

TEST_F(NarrowServer, PartsAreRenamedInTheUsersOwnFolderToo)
{
    home.Put("server/jobs/film.mov", "old");
    home.Put("here/film.mov", film);
    const Account account = servers.MakeAccount("sftp", "film.mov");
    account->url.directory = "/~/jobs/";
    EXPECT_EQ(End(Upload(account)), "Finished");
    EXPECT_TRUE(Read("server/jobs/film.mov") == film);
    EXPECT_EQ(CountFiles("server/jobs"), 1u);
}

TEST_F(NarrowServer, CancelledUploadsLeaveNoPart)
{
    PutEndless("here/film.mov");
    std::vector<Stream> streams;
    for (const char* name : {"a.mov", "b.mov"}) {
        streams.push_back(Upload(servers.MakeAccount("narrow", std::string("slow/") + name)));
        ASSERT_TRUE(Reaches(streams.back(), Status::Transferring));
    }
    for (const Stream& stream : streams)
        stream->Cancel();
    for (const Stream& stream : streams)
        EXPECT_EQ(End(stream), "Cancelled");
    EXPECT_EQ(CountFiles("server/slow"), 0u);
}

using HoardingServer = TransferFixture;

/// Nobody may delete there, and a second file of one name gets another one.
TEST_F(HoardingServer, HasTheFilmUnderItsName)
{
    std::atomic<bool> wasPaused;
    std::string arrived, breaksBehind = "half";
    std::binary_semaphore hasArrived(0);
    LocalServer data([&](LocalServer::Peer& peer) {
        arrived = peer.ReadUntil(breaksBehind);
        if (!arrived.empty())
            wasPaused.wait(false);
        if (arrived == "half")
            breaksBehind = "nothing"; // the next time all of it arrives
        hasArrived.release();
    });
    Guarded<std::map<std::string, std::string>> files;
    LocalServer server([&](LocalServer::Peer& peer) {
        peer.Write("220 Films\r\n");
        std::string renamed;
        for (std::string line; !(line = peer.ReadUntil("\r\n")).empty();) {
            const std::string command = line.substr(0, 4);
            std::string name = TrimWhiteSpace(line.substr(4)), answer = "230 Yes";
            if (command == "EPSV") {
                answer = FormatText("229 Here (|||%d|)", data.GetPort());
            } else if (command == "RNFR") {
                renamed = name;
                answer = files->contains(name) ? "350 And then?" : "550 Which one?";
            } else if (command == "RNTO" && files->contains(renamed)) {
                (*files.Lock())[name] = files->at(renamed);
                files->erase(renamed);
            } else if (command == "DELE") {
                answer = "550 Never";
            } else if (command == "STOR") {
                peer.Write("150 Go on\r\n");
                hasArrived.acquire();
                while (files->contains(name))
                    name += ".1";
                files->emplace(name, arrived);
                answer = arrived == "half" ? "426 Broken" : "226 Done";
            }
            peer.Write(answer + "\r\n");
        }
    });
    const Account account = CreateAccountForURL(
        URL("ftp://anna:red@127.0.0.1:" + std::to_string(server.GetPort()) + "/film.mov"));
    dynamic_cast<FTPAccount&>(*account).passive = true;
    for (const char* content : {"new", "newer", "half a film"}) {
        home.Put("here/film.mov", content);
        wasPaused = false;
        const Stream stream = Upload(account);
        EXPECT_TRUE(Reaches(stream, Status::Transferring));
        stream->Pause(); // else what breaks off is not sent again
        stream->Resume();
        wasPaused = true;
        wasPaused.notify_all();
        EXPECT_EQ(End(stream), "Finished");
        EXPECT_EQ(files.Copy()["film.mov"], content);
    }
}

using SleepyServer = TransferFixture;

TEST_F(SleepyServer, ABrokenPartIsRemovedAfterAnotherSlowLogIn)
{
    LocalServer data([](LocalServer::Peer& peer) { peer.ReadUntil("film"); });
    std::atomic<int> connections = 0, files = 0, deletions = 0;
    LocalServer server([&](LocalServer::Peer& peer) {
        if (++connections > 1)
            std::this_thread::sleep_for(std::chrono::seconds(6));
        peer.Write("220 Films\r\n");
        for (std::string line; !(line = peer.ReadUntil("\r\n")).empty();) {
            deletions += line.starts_with("DELE");
            if (line.starts_with("STOR") && ++files > 1)
                return; // the first one was empty
            peer.Write(line.starts_with("EPSV")   ? FormatText("229 Here (|||%d|)\r\n", data.GetPort())
                       : line.starts_with("STOR") ? "150 Go on\r\n226 Done\r\n"
                       : line.starts_with("RNFR") ? "350 And then?\r\n"
                                                  : "230 Yes\r\n");
        }
    });
    PutEndless("here/film.mov");
    const Account account = CreateAccountForURL(
        URL("ftp://anna:red@127.0.0.1:" + std::to_string(server.GetPort()) + "/film.mov"));
    dynamic_cast<FTPAccount&>(*account).passive = true;
    EXPECT_THAT(End(Upload(account)), testing::StartsWith("Error: "));
    EXPECT_EQ(deletions, 2) << "of the empty part and of the half one";
}

} // namespace
