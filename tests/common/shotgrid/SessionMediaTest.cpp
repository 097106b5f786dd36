#include "common/documents/SessionFile.h"
#include "common/operations/AddMoviesResult.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/Transfers.h"
#include "common/session/AddMovieOptions.h"
#include "common/shotgrid/ShotgunSessionMedia.h"
#include "common/transfer/FileTransferAccount.h"
#include "tests/common/shotgrid/ShotgunFixture.h"
#include "tests/support/HeadlessSession.h"
#include "tests/support/RecordingCommunication.h"

namespace
{

using testing::ElementsAre;
using testing::HasSubstr;

struct ViewWithPanel : PretendedView {
    void OnSessionChange(SessionChange) override { onSessionChange(); }

    std::function<void()> onSessionChange = [] {};
};

class ShotgunAdding : public ShotgunFixture
{
protected:
    ShotgunAdding()
    {
        preferences->DefaultDownloadFolder = home / "downloads";
        session.controller->FinaliseSessionSetup("offline@rooms");
        session.controller->GetState()->phase = SessionPhase::Local;
        media.onNotAdded = [this] { ++failures; };
    }
    void FinishAdding()
    {
        EXPECT_TRUE(Until([&] { return !media.IsAdding(); }));
    }
    void Add(int versionId)
    {
        media.AddVersionToSession(versionId);
        FinishAdding();
    }
    std::vector<std::string> Names()
    {
        std::vector<std::string> names;
        for (const MovieIndex movie : playList.GetPlayList())
            names.push_back(playList.GetLockedEntry(movie)->fileName);
        return names;
    }
    MovieListEntry& Item(int position = 0)
    {
        return StoredItem(playList, playList.GetPlayList().at(position));
    }
    int Refresh()
    {
        server.Ask("forget");
        bool isOver = false;
        media.RefreshSessionMedia([&](bool) { isOver = true; });
        EXPECT_TRUE(Until([&] { return isOver; }));
        return Count("read");
    }

    HeadlessSession<RecordingCommunication, ViewWithPanel> session{"offline@rooms"};
    OrderedMovieList& playList = session.controller->GetState()->playList;
    ShotgunSessionMedia media{*session.controller};
    int failures = 0;
};

TEST_F(ShotgunAdding, APlaylistKeepsItsOrderAndHoldsUpNoOther)
{
    server.Ask(R"(fault hold 'values":.3]')");
    media.AddPlaylistToSession(1, 1, "Dailies");
    media.AddPlaylistToSession(1, 1, "Dailies");
    ASSERT_TRUE(Until([&] { return Count("read") == 4; }));
    media.AddPlaylistToSession(1, 3, "Client review");
    media.AddPlaylistToSession(1, 4, "Empty");
    ASSERT_TRUE(Until([&] { return Names().size() == 2; }));
    server.Ask("heal");
    FinishAdding();
    EXPECT_THAT(Names(), ElementsAre("sh040_comp.mp4", "sh050_comp.mp4", "sh030_comp.mp4", "sh010_comp.mp4",
                                     "sh020_comp.mp4"));
    EXPECT_EQ(playList.GetGroupMovieIndexes("Dailies", true).size(), 3u);
    EXPECT_EQ(playList.GetGroupMovieIndexes("Client review", true).size(), 3u) << "one is in both";
    EXPECT_EQ(session.streams.size(), 5u);
    EXPECT_EQ(Item().transferAccount->cookieLine, "");
    EXPECT_FALSE(media.IsAdding());
    EXPECT_EQ(failures, 1) << "there was nothing to add from the last one";
}

TEST_F(ShotgunAdding, VersionsThatTheSessionHasJoinThePlaylistsGroup)
{
    Add(3);
    media.AddPlaylistToSession(1, 1, "Dailies");
    FinishAdding();
    EXPECT_EQ(playList.GetGroupMovieIndexes("Dailies", true).size(), 3u);
    EXPECT_EQ(playList.GetGroupMovieIndexes("Dailies", true), playList.GetPlayList());
    playList.SetGroupMovies("Dailies", {});
    server.Ask("forget");
    EXPECT_TRUE(Until([&] { // it asks for the second time when the first answer has been taken
        media.SyncPlaylistVersions();
        return Count("read") > 1;
    }));
    EXPECT_EQ(playList.GetGroupMovieIndexes("Dailies", true).size(), 0u) << "the user took them out";
    EXPECT_EQ(Names().size(), 3u);
}

TEST_F(ShotgunAdding, AVersionOfTwoPlaylistsHasItsPlaceInBothGroups)
{
    SessionState& state = *session.controller->GetState();
    state.phase = SessionPhase::Live;
    state.isOwner = true;
    server.Ask(R"(change Playlist 1 '{"versions":[{"type":"Version","id":1},{"type":"Version","id":4},)"
               R"({"type":"Version","id":2},{"type":"Version","id":5}]}')");
    session.view.onSessionChange = [&] { media.AddPendingVersionsToSession(); }; // as the windows do
    media.AddPlaylistToSession(1, 3, "Client review");
    FinishAdding();
    media.AddPlaylistToSession(1, 1, "Dailies"); // before the first ones have their numbers
    MovieIndex last = MovieIndex_Invalid;
    const auto number = [&] { // as the session's server does
        std::vector<NewMovieRecord> records;
        for (const OrderedMovieList::PendingEntry& pending : playList.CopyPendingEntries())
            records.push_back({pending.entry.registrationSerial, "", "", last = last.Next()});
        session.controller->GetOperations().AnnounceNewMovies(playList.RegisterPendingMovies(records));
        session.view.onSessionChange();
        return !media.IsAdding() && !playList.HasPendingEntries();
    };
    ASSERT_TRUE(Until(number));
    const auto getVersions = [&](const std::string& group) {
        std::vector<int> versions;
        for (const MovieIndex movie : playList.GetGroupMovieIndexes(group, false))
            versions.push_back(playList.GetLockedEntry(movie)->trackerIds.shotgunVersionId);
        return versions;
    };
    EXPECT_THAT(getVersions("Client review"), ElementsAre(3, 4, 5));
    EXPECT_THAT(getVersions("Dailies"), ElementsAre(1, 4, 2, 5));
    const auto isOfGroup = [](const std::string& line) {
        return line.starts_with("SET_PLAYLIST_GROUP") && line.find("Dailies") != std::string::npos;
    };
    const std::vector<std::string>& lines = session.communication.lines;
    EXPECT_THAT(*std::find_if(lines.rbegin(), lines.rend(), isOfGroup), HasSubstr(";3;1;4;2"))
        << "what the others have";
}

TEST_F(ShotgunAdding, AFailureIsToldAndHoldsUpNothing)
{
    server.Ask("fault html read times=1");
    media.AddPlaylistToSession(1, 1, "");
    FinishAdding();
    server.Ask(R"(fault hangup 'values":.3]' times=1)");
    media.AddPlaylistToSession(1, 1, "");
    FinishAdding();
    Add(999);
    EXPECT_EQ(failures, 3);
    Add(3);
    EXPECT_THAT(Names(), ElementsAre("sh010_comp.mp4", "sh020_comp.mp4", "sh030_comp.mp4"));
}

TEST_F(ShotgunAdding, TheUsersFieldsComeFirstThenTheUploadsThenTheNameAlone)
{
    preferences->ShotgunSearchPath = "sg_path_to_movie";
    preferences->ShotgunDownloadOriginalFile = true;
    preferences->ShotgunAutoDeleteFiles = false;
    server.Ask("set media '\"site\"'");
    home.Put("local.mov", "640 360 10");
    server.Ask(R"(change Version 1 '{"sg_path_to_movie":")" + home / "local.mov" + "\"}'");
    for (const std::string id : {"2", "3"})
        server.Ask("change Version " + id + R"( '{"sg_path_to_movie":"/missing.mov","code":"../Hero A"}')");
    for (const int id : {1, 2, 3, 61})
        Add(id);
    EXPECT_THAT(Names(), ElementsAre("local.mov", ".._hero a.mov", ".._hero a(1).mov", "sh990_plate"));
    EXPECT_EQ(Count("read"), 7);
    EXPECT_EQ(session.streams.at(0)->GetLocalPath(0), home / "downloads/.._hero a.mov");
    EXPECT_THAT(Item(1).transferAccount->cookieLine, HasSubstr(ShotgunSession::GetInstance().sessionToken));

    Item(1).urlTime = 0;
    EXPECT_EQ(Refresh(), 0) << "the site's own addresses do not run out";
    session.streams[0]->SetStatus(0, DataStreamStatus::Error);
    ASSERT_EQ(LogIn("ida", "red"), Result::LoggedIn);
    media.RefetchMissingSessionMedia();
    ASSERT_TRUE(Until([&] { return session.streams.size() == 3; }));
    EXPECT_THAT(session.streams[2]->account->cookieLine,
                HasSubstr(ShotgunSession::GetInstance().sessionToken));
}

TEST_F(ShotgunAdding, AFileOfTheStudioIsPlayedWhereItLies)
{
    session.probe.onProbe = [] { EXPECT_FALSE(IsGuiThread()) << "the window would stand still"; };
    home.Put("local.mov", "640 360 10");
    server.Ask(R"(change Attachment 2 '{"local_path":")" + home / "local.mov" + "\"}'");
    Add(1);
    EXPECT_EQ(Item().fullPathFileName, home / "local.mov");
    EXPECT_EQ(session.probe.count, 1);

    preferences->ShotgunSearchPath = "sg_path_to_movie";
    home.Put("a.1001.exr", "640 360 1");
    server.Ask(R"(change Version 4 '{"sg_path_to_movie":")" + home / "a.%04d.exr" + "\"}'");
    Add(4);
    EXPECT_EQ(Names().back(), "sh040_comp.mp4") << "which everybody can fetch";
    const size_t downloads = session.streams.size();
    int version = 2;
    for (const std::string pattern : {"a.%04d.exr", "b.####.exr"}) {
        for (const std::string frame : {"1002", "1001", "1003"})
            home.Put(pattern.substr(0, 2) + frame + ".exr", "640 360 1 " + pattern + frame);
        server.Ask("change Version " + std::to_string(version) +
                   R"( '{"sg_uploaded_movie":null,"sg_uploaded_movie_mp4":null,"sg_path_to_movie":")" +
                   home / pattern + "\"}'");
        Add(version);
        EXPECT_EQ(Item(version).fullPathFileName, home / (pattern.substr(0, 2) + "1001.exr"));
        ++version;
    }
    EXPECT_EQ(session.streams.size(), downloads);
}

TEST_F(ShotgunAdding, AFileThatTheSessionHasBecomesTheVersionsOwn)
{
    for (const char* const name : {"other.mov", "local.mov"}) {
        home.Put(name, std::string("640 360 10 ") + name);
        session.controller->GetOperations().AddMovies(home / name, {}, {});
    }
    for (const std::string id : {"1", "2"})
        server.Ask("change Version " + id + R"( '{"sg_path_to_movie":")" + home / "local.mov" + "\"}'");
    preferences->ShotgunSearchPath = "sg_path_to_movie";
    media.AddVersionToSession(1, Item(0).movieIndex);
    FinishAdding();
    EXPECT_EQ(Item(1).trackerIds.shotgunVersionId, 1);
    EXPECT_EQ(Item(0).linkedHash, Item(1).hash) << "the user wanted to compare it";
    EXPECT_EQ(failures, 0);
    Add(2);
    EXPECT_EQ(Names().size(), 2u);
    EXPECT_EQ(failures, 1) << "the file is that of the first Version already";
}

TEST_F(ShotgunAdding, WhatAnswersWhileTheSessionGoesOnlineJoinsItThen)
{
    SessionState& state = *session.controller->GetState();
    state.phase = SessionPhase::Entering;
    media.AddVersionsToSession({2, 1});
    ASSERT_TRUE(Until([&] { return Count("read") == 2; }));
    GuiQueue::RunUntil([] { return false; }, std::chrono::milliseconds(300));
    EXPECT_THAT(Names(), ElementsAre());
    state.phase = SessionPhase::Local;
    media.AddPendingVersionsToSession();
    EXPECT_TRUE(Until([&] { return Names().size() == 2; }));
    EXPECT_THAT(Names(), ElementsAre("sh020_comp.mp4", "sh010_comp.mp4"));
    EXPECT_EQ(failures, 0);
}

TEST_F(ShotgunAdding, AVersionThatTheSessionHasIsComparedAtOnce)
{
    Add(1);
    Add(2);
    Item(0).hash = "first";
    Item(1).hash = "second";
    media.AddVersionToSession(2, Item(1).movieIndex);
    EXPECT_EQ(Item(1).linkedHash, "") << "nothing is compared with itself";
    media.AddVersionToSession(2, Item(0).movieIndex);
    EXPECT_EQ(Item(0).linkedHash, "second");
    EXPECT_FALSE(media.IsAdding());
}

TEST_F(ShotgunAdding, MediaThatTheSiteDoesNotGiveIsMissedAloud)
{
    Add(1);
    session.streams.at(0)->SetStatus(0, DataStreamStatus::Error);
    int missed = 0;
    media.onNotFetched = [&] { ++missed; };
    server.Ask("fault html read times=1");
    media.RefreshMovieUrl(Item().movieIndex);
    ASSERT_TRUE(Until([&] { return missed == 1; }));
    media.RefreshMovieUrl(Item().movieIndex);
    ASSERT_TRUE(Until([&] { return session.streams.size() == 2; }));
    EXPECT_EQ(missed, 1);
}

TEST_F(ShotgunAdding, ADownloadThatWaitsGetsTheRenewedAddress)
{
    Add(1);
    const std::string first = Item().transferAccount->url.query;
    session.streams.at(0)->SetStatus(0, DataStreamStatus::Waiting);
    ASSERT_TRUE(media.MarkHostedUrlsAsExpired());
    EXPECT_EQ(Refresh(), 1);
    ASSERT_EQ(session.streams.size(), 2u);
    EXPECT_TRUE(session.streams[0]->IsFinished());
    EXPECT_NE(session.streams[1]->account->url.query, first);
}

TEST_F(ShotgunAdding, VersionsWithoutAnUploadAreAskedForEveryFiveMinutes)
{
    Add(61);
    Item().urlTime -= 301;
    EXPECT_EQ(Refresh(), 1);
    EXPECT_EQ(Refresh(), 0);
    Item().urlTime -= 301;
    server.Ask("fault html read times=1");
    EXPECT_EQ(Refresh(), 1);
    EXPECT_EQ(Refresh(), 1) << "that was no answer";
}

TEST_F(ShotgunAdding, AddressesAreRenewedAfterFiveMinutes)
{
    Add(1);
    const std::string first = Item().transferAccount->url.query;
    session.streams.at(0)->SetStatus(0, DataStreamStatus::Error);
    Item().urlTime -= 200;
    EXPECT_EQ(Refresh(), 0);
    Item().urlTime -= 101;
    Item().trackerIds.shotgunSource = "https://elsewhere.example.org";
    EXPECT_EQ(Refresh(), 0);
    Item().trackerIds.shotgunSource = server["url"];
    Item().transferAccount->trackerFieldList = "description";
    EXPECT_EQ(Refresh(), 2);
    EXPECT_NE(Item().transferAccount->url.query, first);
    EXPECT_EQ(session.streams.size(), 2u);
    EXPECT_EQ(Refresh(), 0);
    EXPECT_TRUE(media.MarkHostedUrlsAsExpired());
    EXPECT_TRUE(media.TakeItemsThatNeedLogin());
    EXPECT_FALSE(media.TakeItemsThatNeedLogin());
    EXPECT_EQ(Refresh(), 1);

    session.streams[1]->SetStatus(0, DataStreamStatus::Error);
    preferences->ShotgunConnectViaProxy = true;
    media.RetryShotgunDownloads();
    EXPECT_TRUE(session.streams.at(2)->account->useProxy);
}

TEST_F(ShotgunAdding, AFilmThatTheUserHasUploadedElsewhereKeepsItsAddress)
{
    Add(1);
    const std::string address = "https://nas.example.org/films/better.mov";
    for (const bool isThere : {false, true}) { // the upload may fail
        session.controller->GetTransfers().MoveToAccount(Item().movieIndex, CreateAccountForURL(URL(address)),
                                                         isThere);
        Item().urlTime -= 301;
        EXPECT_EQ(Refresh(), isThere ? 0 : 1);
    }
    EXPECT_FALSE(media.MarkHostedUrlsAsExpired());
    EXPECT_EQ(Item().transferAccount->url.ToString(), address);
}

TEST_F(ShotgunAdding, AnUploadThatEndsDuringARenewalKeepsItsAddress)
{
    Add(1);
    Item().urlTime -= 301;
    server.Ask("fault hold read");
    bool isOver = false;
    media.RefreshSessionMedia([&](bool) { isOver = true; });
    const std::string address = "https://nas.example.org/films/better.mov";
    session.controller->GetTransfers().MoveToAccount(Item().movieIndex, CreateAccountForURL(URL(address)),
                                                     true);
    server.Ask("heal");
    EXPECT_TRUE(Until([&] { return isOver; }));
    EXPECT_EQ(Item().transferAccount->url.ToString(), address);
}

/// The site makes another film of each upload, which takes a while.
TEST_F(ShotgunAdding, WhoeverJoinsLaterFetchesTheFilmThatTheOthersHave)
{
    server.Ask(R"(change Version 1 '{"sg_uploaded_movie_mp4":null}')");
    Add(1);
    const auto renew = [&](const std::string& change) {
        server.Ask("change Version 1 '" + change + "'");
        media.MarkHostedUrlsAsExpired();
        Refresh();
        return Item().transferAccount->url.fileName;
    };
    EXPECT_EQ(renew(R"({"sg_uploaded_movie_mp4":{"type":"Attachment","id":2}})"), "sh010_comp.mov");
    EXPECT_EQ(renew(R"({"sg_uploaded_movie":null})"), "sh010_comp.mp4") << "there is no other any more";
}

TEST_F(ShotgunAdding, AFilmThatWasReplacedOnTheSiteIsFetchedOnce)
{
    Add(1);
    Item().fullPathFileName = home.Put("former.mp4", "640 360 48");
    session.streams.at(0)->SetStatus(0, DataStreamStatus::Finished);
    Item().transferHandled = true;
    const auto renew = [&] {
        Item().urlTime -= 301;
        EXPECT_EQ(Refresh(), 1);
        return session.streams.size();
    };
    EXPECT_EQ(renew(), 1u);
    server.Ask(R"(change Version 1 '{"sg_uploaded_movie_mp4":{"type":"Attachment","id":6}}')");
    EXPECT_EQ(renew(), 2u);
    EXPECT_THAT(session.streams.back()->account->url.ToString(), HasSubstr("/files/6/"));
    session.streams.at(1)->SetStatus(0, DataStreamStatus::Finished);
    Item().transferHandled = true;
    EXPECT_EQ(renew(), 2u);
    Item().transferAccount->encryptFiles = true;
    server.Ask(R"(change Version 1 '{"sg_uploaded_movie_mp4":{"type":"Attachment","id":8}}')");
    EXPECT_EQ(renew(), 2u) << "the user would be asked whether they want other content";
}

TEST_F(ShotgunAdding, ACancelledDownloadBeginsAgainOnlyWhenTheUserAsksForIt)
{
    Add(1);
    session.streams.at(0)->Cancel();
    for (const bool isCleared : {false, true}) {
        if (isCleared) // from the playlist's row
            ClearTransfer(Item());
        Item().urlTime -= 301;
        EXPECT_EQ(Refresh(), 1);
        EXPECT_EQ(session.streams.size(), 1u);
    }
    ASSERT_TRUE(media.MarkHostedUrlsAsExpired()); // as "Update Hosted Urls" does
    EXPECT_EQ(Refresh(), 1);
    EXPECT_EQ(session.streams.size(), 2u);
}

TEST_F(ShotgunAdding, AddressesCountAsRenewedOnlyWhenAllHaveCome)
{
    Add(1);
    Add(2);
    for (const bool isSiteWell : {true, false}) {
        if (!isSiteWell)
            server.Ask("fault html read times=1");
        ASSERT_TRUE(media.MarkHostedUrlsAsExpired());
        std::optional<bool> allRenewed;
        media.RefreshSessionMedia([&](bool result) { allRenewed = result; });
        ASSERT_TRUE(Until([&] { return allRenewed.has_value(); }));
        EXPECT_EQ(*allRenewed, isSiteWell);
    }
    Item().trackerIds.shotgunSource = "https://elsewhere.example.org";
    ASSERT_TRUE(media.MarkHostedUrlsAsExpired());
    std::optional<bool> allRenewed;
    media.RefreshSessionMedia([&](bool result) { allRenewed = result; });
    ASSERT_TRUE(Until([&] { return allRenewed.has_value(); }));
    EXPECT_FALSE(*allRenewed) << "another site was not even asked";
}

TEST_F(ShotgunAdding, WhoeverAsksWhileAddressesAreBeingRenewedHearsOfThose)
{
    Add(1);
    server.Ask("fault hold read");
    ASSERT_TRUE(media.MarkHostedUrlsAsExpired());
    std::vector<bool> results;
    for (int time = 0; time < 2; ++time)
        media.RefreshSessionMedia([&](bool allRenewed) { results.push_back(allRenewed); });
    server.Ask("heal");
    ASSERT_TRUE(Until([&] { return results.size() == 2; }));
    EXPECT_THAT(results, ElementsAre(true, true));
}

TEST_F(ShotgunAdding, APlaylistGrowsWithTheSitesButARemovedVersionStaysRemoved)
{
    media.AddPlaylistToSession(1, 3, "Client review");
    FinishAdding();
    playList.RemoveMovies({Item(1).movieIndex});
    server.Ask(R"(change Playlist 3 '{"versions":[{"type":"Version","id":4},{"type":"Version","id":9}]}')");
    media.SyncPlaylistVersions();
    EXPECT_TRUE(Until([&] { return Names().size() == 3; }));
    EXPECT_THAT(Names(), ElementsAre("sh030_comp.mp4", "sh050_comp.mp4", "sh090_comp.mp4"));
    EXPECT_TRUE(playList.IsMovieInGroup("Client review", Item(2).movieIndex));

    SessionOperations& operations = session.controller->GetOperations();
    home.Put("saved.qvj", WriteSessionXml(operations.TakeSnapshot()));
    playList.Clear();
    ASSERT_EQ(operations.OpenSessionFile(home / "saved.qvj"), SessionFileResult::Read);
    ASSERT_TRUE(Until([&] { return Names().size() == 3; }));
    server.Ask(R"(change Playlist 3 '{"versions":[{"type":"Version","id":4},{"type":"Version","id":10}]}')");
    media.Cancel(); // as at a log-out
    media.SyncPlaylistVersions();
    EXPECT_TRUE(Until([&] { return Names().size() == 4 && !media.IsAdding(); }));
    EXPECT_EQ(Names().back(), "sh100_comp.mp4");
    EXPECT_TRUE(playList.IsMovieInGroup("Client review", Item(3).movieIndex));
}

TEST_F(ShotgunAdding, APlaylistDoesNotBringWhatASessionFileIsStillBringing)
{
    media.AddPlaylistToSession(1, 3, "Client review");
    FinishAdding();
    ASSERT_EQ(Names().size(), 3u);
    Item(2).enableFlip = true;
    SessionOperations& operations = session.controller->GetOperations();
    std::string saved = WriteSessionXml(operations.TakeSnapshot());
    std::string others;
    for (int number = 0; number < 3000; ++number)
        others += "<media><name>" + std::to_string(number) + ".mov</name><locators><path>/none/" +
                  std::to_string(number) + ".mov</path></locators></media>";
    home.Put("saved.qvj", saved.insert(saved.rfind("<media"), others));
    playList.Clear();
    operations.OpenSessionFile(home / "saved.qvj");
    ASSERT_LT(Names().size(), 3003u);
    media.SyncPlaylistVersions();
    EXPECT_TRUE(Until([&] { return Names().size() == 3003 && !media.IsAdding(); }));
    EXPECT_TRUE(Item(3002).enableFlip) << Names().back();
}

TEST_F(ShotgunAdding, AFailureIsToldAlsoWhenTheVersionWasOnItsWayByItself)
{
    media.AddPlaylistToSession(1, 3, "Client review");
    FinishAdding();
    server.Ask(R"(change Playlist 3 '{"versions":[{"type":"Version","id":9}]}')");
    server.Ask(R"(fault hangup 'values":.9]' times=1)");
    media.SyncPlaylistVersions();
    ASSERT_TRUE(Until([&] { return media.IsAdding(); }));
    EXPECT_FALSE(media.IsAddingForUser()) << "nobody would miss it";
    media.AddVersionToSession(9);
    EXPECT_TRUE(media.IsAddingForUser());
    FinishAdding();
    EXPECT_EQ(failures, 1);
}

} // namespace
