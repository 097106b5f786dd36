#include "common/ftrack/FtrackNetwork.h"
#include "common/ftrack/FtrackSessionMedia.h"
#include "common/operations/AddMoviesResult.h"
#include "common/operations/SessionOperations.h"
#include "common/preferences/Preferences.h"
#include "common/session/AddMovieOptions.h"
#include "common/transfer/SafeStreamAccount.h"
#include "tests/common/ftrack/FtrackFixture.h"
#include "tests/support/HeadlessSession.h"
#include "tests/support/RecordingCommunication.h"
#include "tests/support/StoredItem.h"

#include <gmock/gmock.h>

namespace
{

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

class FtrackAdding : public FtrackFixture
{
protected:
    FtrackAdding()
    {
        preferences->DefaultDownloadFolder = home / "downloads";
        session.controller->FinaliseSessionSetup("offline@rooms");
        session.controller->GetState()->phase = SessionPhase::Local;
        media.onNotAdded = [this](const std::string& name) { notAdded.push_back(name); };
    }
    void Finish()
    {
        EXPECT_TRUE(Until([&] { return !media.HasPendingMedia(); }));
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
    void AddByLink(const std::string& versionId, const char* marker = "UpdateMe")
    {
        AddMovieOptions options;
        options.keepWhenMissing = true;
        options.trackerIds.ftrackAssetVersionId = versionId;
        options.trackerIds.ftrackResourceId = marker;
        session.controller->GetOperations().AddMovies(" ", options, {});
    }
    /// The number of components whose address it asks for.
    int Refresh(bool prompt = false)
    {
        server.Ask("forget");
        media.RefreshSessionMedia(prompt);
        Finish();
        return Ask("count component/get").GetInt();
    }

    Preferences& preferences = Preferences::GetInstance();
    HeadlessSession<RecordingCommunication> session{"offline@rooms"};
    OrderedMovieList& playList = session.controller->GetState()->playList;
    FtrackSessionMedia media{*session.controller, {std::chrono::seconds(120)}};
    std::vector<std::string> notAdded;
};

TEST_F(FtrackAdding, VersionsJoinOnceAndOneThatDoesNotAnswerHoldsUpOnlyItsOwnList)
{
    const std::vector<FtrackVersion> versions = GetDailies();
    server.Ask("fault hold " + versions[1].mediaComponentId);
    media.AddVersionToSession(versions[0]);
    media.AddVersionToSession(versions[0]);
    media.AddListToSession(IdOf("AssetVersionList", "Dailies"), [] { ADD_FAILURE(); });
    ASSERT_TRUE(Until([&] { return Ask("count file.mp4") == 2; }));
    media.AddReviewSessionToSession(IdOf("ReviewSession", "Client review"), [] { ADD_FAILURE(); });
    ASSERT_TRUE(Until([&] { return Names().size() == 2; }));
    EXPECT_TRUE(media.IsAdding());
    server.Ask("heal");
    Finish();
    EXPECT_FALSE(media.IsAdding());
    EXPECT_THAT(Names(),
                ElementsAre("sh010\\comp v1", "sh040\\comp v4", "sh020\\anim v2", "sh030\\light v3"));
    EXPECT_THAT(Item().transferAccount->url.ToString(), HasSubstr("/storage/file.mp4?signature="));
    EXPECT_EQ(Item().trackerIds.ftrackResourceId, versions[0].mediaComponentId);
    EXPECT_EQ(session.streams.size(), 4u);
    EXPECT_EQ(Ask("count ^GET"), 0);
}

TEST_F(FtrackAdding, VersionsKnownByTheirIdsAloneComeWithTheirNames)
{
    const std::vector<FtrackVersion> versions = GetDailies();
    media.AddVersionsToSession({versions[2].id, "unknown", versions[0].id, versions[2].id});
    Finish();
    EXPECT_THAT(Names(), ElementsAre("sh030\\light v3", "sh010\\comp v1"));
    EXPECT_THAT(notAdded, ElementsAre("1 of the 3 versions of the link"));
}

TEST_F(FtrackAdding, AFailureIsToldAndCanBeTriedAgain)
{
    const FtrackVersion version = GetDailies().at(0);
    for (const char* const fault : {"hangup component/get", "status component/get"}) {
        server.Ask(std::string("fault ") + fault + " times=1");
        media.AddVersionToSession(version);
        Finish();
        EXPECT_FALSE(media.IsVersionInSessionOrPending(version.id));
    }
    EXPECT_THAT(notAdded, ElementsAre(version.name, version.name));
    const std::string unplayable = R"({"id":"1","link":[{"type":"AssetVersion","name":"script v1"}]})";
    const std::string list = "body . 'value=[{\"data\":[{\"id\":\"2\",\"items\":[" + unplayable + "]}]}]'";
    for (const std::string& fault : {std::string("html"), list}) {
        bool hasFailed = false;
        server.Ask("fault " + fault + " times=1");
        media.AddListToSession(IdOf("AssetVersionList", "Dailies"), [&] { hasFailed = true; });
        Finish();
        EXPECT_TRUE(hasFailed) << fault;
    }
}

TEST_F(FtrackAdding, AGuestWhoIsLockedOutMeanwhileAddsNothing)
{
    media.AddVersionToSession(GetDailies().at(0));
    session.controller->GetState()->phase = SessionPhase::Live;
    session.controller->GetState()->isOwner = false;
    session.controller->GetState()->guestsLocked = true;
    Finish();
    EXPECT_EQ(playList.GetPlayListSize(), 0);
    EXPECT_EQ(notAdded.size(), 1u);
}

TEST_F(FtrackAdding, AnAddressWithTheKeyServesOnlyTheOwnDownload)
{
    server.Ask("set redirect false");
    media.AddVersionToSession(GetDailies().at(0));
    Finish();
    ASSERT_EQ(session.streams.size(), 1u);
    EXPECT_THAT(session.streams[0]->account->url.query, HasSubstr(apiKey));
    EXPECT_TRUE(Item().transferAccount->url.IsEmpty());
    EXPECT_THAT(testing::PrintToString(session.communication.lines), Not(HasSubstr("component")));
}

TEST_F(FtrackAdding, FilesOfTheStudioAreTakenWhereTheyLie)
{
    preferences->ftrackComponentSearchField = "main";
    std::vector<FtrackVersion> versions = GetDailies();
    home.Put("local.mov", "640 360 10");
    versions[0].mediaPath = home / "local.mov"; // the server has it too
    session.probe.onProbe = [] { EXPECT_FALSE(IsGuiThread()) << "the window would stand still"; };
    media.AddVersionToSession(versions[0]);
    Finish();
    EXPECT_EQ(Item(0).fullPathFileName, home / "local.mov");

    media.AddVersionToSession(versions[1], Item(0).movieIndex);
    media.AddVersionToSession(versions[1]);
    Finish();
    session.probe.onProbe = [] {};
    EXPECT_EQ(ReadWholeFile(Item(1).fullPathFileName), "640 360 48 sh020 main");
    EXPECT_EQ(Item(0).linkedHash, Item(1).hash);

    AddByLink(versions[2].id);
    EXPECT_EQ(Refresh(), 0);
    EXPECT_EQ(ReadWholeFile(Item(2).fullPathFileName), "640 360 48 sh030 main");

    server.Ask("set hub '\"cut\"'");
    media.AddReviewSessionToSession(IdOf("ReviewSession", "Client review"), [] {});
    Finish();
    EXPECT_THAT(Names(), ElementsAre("local.mov", "sh020\\anim v2", "light v3", "sh040\\comp v4"));
    EXPECT_EQ(Item(3).fullPathFileName, "");
    EXPECT_EQ(Refresh(), 0) << "the server has no address for a path of the studio";

    server.Ask("set hub '\"answer\"'"); // the program that knows the file starts later
    EXPECT_EQ(Refresh(), 0);
    EXPECT_EQ(Item(3).fullPathFileName, "");
    Item(3).urlTime -= 301;
    EXPECT_EQ(Refresh(), 0);
    EXPECT_EQ(ReadWholeFile(Item(3).fullPathFileName), "640 360 48 sh040 main");
}

TEST_F(FtrackAdding, AListKeepsItsOrderWhereOnlySomeFilesAreTheStudios)
{
    preferences->ftrackComponentSearchField = "main";
    const std::string last = MemberText(Query("select id from FileComponent where name is main").at(2), "id");
    std::string reply;
    ASSERT_TRUE(FtrackNetwork::Update("FileComponent", last, {{"name", "offline"}}).Fetch(reply, 4096).Ok());
    media.AddListToSession(IdOf("AssetVersionList", "Dailies"), [] { ADD_FAILURE(); });
    Finish();
    EXPECT_THAT(Names(), ElementsAre("sh010\\comp v1", "sh020\\anim v2", "sh030\\light v3"));
    EXPECT_FALSE(Item(2).transferAccount->url.IsEmpty());
}

TEST_F(FtrackAdding, AFileOfTheStudioWaitsWhileTheSessionGoesOnline)
{
    preferences->ftrackComponentSearchField = "main";
    media.AddVersionToSession(GetDailies().at(0));
    session.controller->GetState()->phase = SessionPhase::Entering;
    Finish();
    EXPECT_EQ(playList.GetPlayListSize(), 0);
    session.controller->GetState()->phase = SessionPhase::Local;
    media.AddAnsweredVersions();
    EXPECT_EQ(ReadWholeFile(Item().fullPathFileName), "640 360 48 sh010 main");
    EXPECT_TRUE(notAdded.empty());
}

TEST_F(FtrackAdding, AFileThatTheSessionHasBecomesTheVersionsOwn)
{
    home.Put("studio/main.mov", "640 360 10");
    session.controller->GetOperations().AddMovies(home / "studio/main.mov", {}, {});
    std::vector<FtrackVersion> versions = GetDailies();
    versions[0].mediaPath = versions[1].mediaPath = home / "studio/main.mov";
    for (const int index : {0, 1}) {
        media.AddVersionToSession(versions[index]);
        Finish();
        EXPECT_EQ(Names().size(), 1u);
        EXPECT_EQ(Item().trackerIds.ftrackAssetVersionId, versions[0].id);
    }
    EXPECT_THAT(notAdded, ElementsAre(versions[1].name)) << "the file is that of the first already";
}

TEST_F(FtrackAdding, AVersionThatAColleagueHasAddedBecomesOnesOwn)
{
    const std::vector<FtrackVersion> versions = GetDailies();
    for (const int index : {0, 1}) {
        media.AddVersionToSession(versions[index]);
        Finish();
        Item(index).trackerIds.ftrackAssetVersionId = Item(index).trackerIds.ftrackResourceId =
            ""; // the session's lines tell neither
        Item(index).addedLocally = false;
    }
    media.AddVersionToSession(versions[1]);
    Finish();
    EXPECT_EQ(Names().size(), 2u);
    EXPECT_EQ(Item(0).trackerIds.ftrackAssetVersionId, "");
    EXPECT_EQ(Item(1).trackerIds.ftrackAssetVersionId, versions[1].id);
    Item(1).urlTime -= 301;
    session.streams.at(1)->Cancel();
    EXPECT_EQ(Refresh(), 1) << "the colleague may have left";
}

TEST_F(FtrackAdding, VersionsInAStorageThatIsNotHereAreMissedTogether)
{
    std::vector<bool> isMoreToCome;
    media.onNotAdded = [&](const std::string&) { isMoreToCome.push_back(media.IsAdding()); };
    const auto describe = [](const std::string& id) {
        return R"({"id":")" + id + R"(","link":[{"type":"AssetVersion","name":"comp v1"}],"components":[)" +
               R"({"name":"film.mp4","component_locations":[{"resource_identifier":"/nowhere/film.mp4"}]}]})";
    };
    server.Ask("fault body . 'value=[{\"data\":[{\"id\":\"2\",\"items\":[" + describe("a") + "," +
               describe("b") + "]}]}]' times=1");
    media.AddListToSession(IdOf("AssetVersionList", "Dailies"), [] { ADD_FAILURE(); });
    Finish();
    EXPECT_THAT(isMoreToCome, ElementsAre(true, false)) << "one message counts them";
}

TEST_F(FtrackAdding, AVersionThatTheSessionHasIsComparedAtOnce)
{
    const std::vector<FtrackVersion> versions = GetDailies();
    for (const int index : {0, 1}) {
        media.AddVersionToSession(versions[index]);
        Finish();
        Item(index).hash = versions[index].id;
    }
    media.AddVersionToSession(versions[1], Item(1).movieIndex);
    EXPECT_EQ(Item(1).linkedHash, "") << "nothing is compared with itself";
    media.AddVersionToSession(versions[1], Item(0).movieIndex);
    EXPECT_EQ(Item(0).linkedHash, Item(1).hash);
    EXPECT_EQ(Names().size(), 2u);
}

TEST_F(FtrackAdding, ADownloadThatWaitsGetsTheRenewedAddress)
{
    media.AddVersionToSession(GetDailies().at(0));
    Finish();
    const std::string first = Item().transferAccount->url.query;
    session.streams.at(0)->SetStatus(0, DataStreamStatus::Waiting);
    Item().urlTime -= 301;
    EXPECT_EQ(Refresh(), 1);
    ASSERT_EQ(session.streams.size(), 2u);
    EXPECT_TRUE(session.streams[0]->IsFinished());
    EXPECT_NE(session.streams[1]->account->url.query, first);
    EXPECT_EQ(Item().transferStream, session.streams[1]);
}

TEST_F(FtrackAdding, MediaThatTheServerDoesNotHaveIsAskedForEveryFiveMinutes)
{
    media.AddVersionToSession(GetDailies().at(0));
    Finish();
    session.streams.at(0)->Cancel();
    Item().urlTime -= 301;
    server.Ask("fault status component/get value=503 times=1");
    EXPECT_EQ(Refresh(), 1);
    server.Ask("fault status component/get value=404 times=1");
    EXPECT_EQ(Refresh(), 1);
    EXPECT_EQ(Refresh(), 0);
    Item().urlTime -= 301;
    EXPECT_EQ(Refresh(), 1);
}

TEST_F(FtrackAdding, AFilmThatWasReplacedOnTheServerIsFetchedOnce)
{
    media.AddVersionToSession(GetDailies().at(0));
    Finish();
    Item().fullPathFileName = home.Put("former.mp4", "640 360 48");
    const auto renew = [&] {
        session.streams.back()->SetStatus(0, DataStreamStatus::Finished);
        Item().transferHandled = true;
        Item().urlTime -= 301;
        Refresh();
        return session.streams.size();
    };
    const std::string former = Item().trackerIds.ftrackResourceId;
    EXPECT_EQ(renew(), 1u);
    server.Ask("replace " + Item().trackerIds.ftrackAssetVersionId + " better");
    EXPECT_EQ(renew(), 2u);
    EXPECT_NE(Item().trackerIds.ftrackResourceId, former);
    EXPECT_EQ(renew(), 2u);
}

TEST_F(FtrackAdding, WhoHasTheOriginalKeepsItWhenItLeavesTheServer)
{
    preferences->ftrackDownloadOriginalFile = true;
    const std::string original =
        MemberText(Query("select id from FileComponent where name is main").at(0), "id");
    const std::string place =
        MemberText(Query("select id from ComponentLocation where component_id is " + original).at(0), "id");
    const auto move = [&](const std::string& location, const std::string& path) {
        std::string reply;
        ASSERT_TRUE(FtrackNetwork::Update("ComponentLocation", place,
                                          {{"location_id", location}, {"resource_identifier", path}})
                        .Fetch(reply, 4096)
                        .Ok());
    };
    const std::string studio = MemberText(Query("select id from Location where label is Studio").at(0), "id");
    move(FtrackNetwork::serverLocationId, original);
    media.AddVersionToSession(GetDailies().at(0));
    Finish();
    Item().fullPathFileName = home.Put("original.mov", "640 360 48");
    session.streams.at(0)->SetStatus(0, DataStreamStatus::Finished);
    Item().transferHandled = true;
    Item().urlTime -= 301;
    move(studio, "/archive/sh010.mov");
    Refresh();
    EXPECT_EQ(session.streams.size(), 1u) << "the film for review is no better";
}

TEST_F(FtrackAdding, WithANewKeyTheFilesOfTheStudioAreFoundAgain)
{
    preferences->ftrackComponentSearchField = "main";
    const std::vector<FtrackVersion> versions = GetDailies();
    FtrackLogin::GetInstance().connection.apiKey = "expired";
    media.AddVersionToSession(versions[0]);
    Finish();
    EXPECT_EQ(Item(0).fullPathFileName, "");
    ASSERT_TRUE(LogIn({server["url"], "ida", apiKey}));
    media.AddVersionToSession(versions[1]);
    Finish();
    EXPECT_EQ(ReadWholeFile(Item(1).fullPathFileName), "640 360 48 sh020 main");
}

TEST_F(FtrackAdding, AddressesAreRenewedAfterFiveMinutes)
{
    preferences->WatermarkFtrackHostedMedia = true;
    media.AddVersionToSession(GetDailies().at(0));
    Finish();
    const auto source = [&] { return dynamic_cast<SafeStreamAccount&>(*Item().transferAccount).sourceUrl; };
    const std::string first = source();
    Item().urlTime -= 301;
    EXPECT_EQ(Refresh(), 0); // it is being downloaded
    session.streams.at(0)->SetStatus(0, DataStreamStatus::Error);
    EXPECT_EQ(Refresh(), 1);
    EXPECT_NE(source(), first);
    session.streams.at(1)->Cancel(); // the others need the address all the same
    Item().urlTime -= 200;
    EXPECT_EQ(Refresh(), 0);
    Item().urlTime -= 101;
    EXPECT_EQ(Refresh(true), 0);
    EXPECT_EQ(Refresh(), 1);
    EXPECT_EQ(session.streams.size(), 2u) << "the user has cancelled the second one";
}

TEST_F(FtrackAdding, AnItemFromALinkAsksOnceForALoginAndIsCompletedAfterIt)
{
    const std::vector<FtrackVersion> versions = GetDailies();
    preferences->ftrackEncryptAtRest = preferences->ftrackConnectViaProxy = true;
    AddByLink(versions[0].id);
    AddByLink(versions[1].id, "Updating"); // as a session file may hold it
    FtrackLogin::GetInstance().loggedIn = false;
    EXPECT_FALSE(media.RefreshSessionMedia(false));
    EXPECT_TRUE(media.RefreshSessionMedia(true));
    EXPECT_FALSE(media.RefreshSessionMedia(true));
    EXPECT_FALSE(media.HasPendingMedia());

    FtrackLogin::GetInstance().loggedIn = true;
    server.Ask("fault cut /api times=2");
    EXPECT_EQ(Refresh(), 0);
    EXPECT_EQ(Item().trackerIds.ftrackResourceId, "UpdateMe");
    EXPECT_EQ(Refresh(), 2);
    EXPECT_THAT(Names(), ElementsAre("comp v1", "anim v2"));
    EXPECT_TRUE(Item().transferAccount->encryptFiles && Item().transferAccount->useProxy);
    EXPECT_EQ(session.streams.size(), 2u);
}

} // namespace
