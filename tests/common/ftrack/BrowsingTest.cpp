#include "common/ftrack/FtrackReply.h"
#include "common/preferences/Preferences.h"
#include "tests/common/ftrack/FtrackFixture.h"

#include <gmock/gmock.h>

#include <cstdlib>

namespace
{

using testing::ElementsAre;
using testing::EndsWith;

class FtrackBrowsing : public FtrackFixture
{
};

template <class Record> std::vector<std::string> Names(const std::vector<Record>& records)
{
    std::vector<std::string> names;
    for (const Record& record : records)
        names.push_back(record.name);
    return names;
}

TEST_F(FtrackBrowsing, AFailedLoginLeavesTheGoodOne)
{
    const std::string userId = FtrackLogin::GetInstance().userId;
    EXPECT_FALSE(LogIn({server["url"], "ida", "wrong"}));
    EXPECT_FALSE(Preferences::GetInstance()->ftrackLastLoginSuccessful);
    EXPECT_FALSE(FtrackLogin::GetInstance().loginRunning);
    EXPECT_EQ(GetDailies().size(), 3u);

    ASSERT_TRUE(LogIn({server["url"], "zoé+vfx&\"co\"", apiKey}));
    EXPECT_NE(FtrackLogin::GetInstance().userId, userId);
    std::optional<std::string> bytes;
    client.RequestThumbnail(client.versions[0].thumbnailId, 141,
                            [&](const std::string& got) { bytes = got; });
    ASSERT_TRUE(Until([&] { return bytes.has_value(); }));
    EXPECT_TRUE(bytes->starts_with("\x89PNG"));
    EXPECT_THAT(server.Ask("log /storage/"), testing::Not(testing::HasSubstr(apiKey)));
}

TEST_F(FtrackBrowsing, EveryFormOfReplyGivesTheSameRecords)
{
    setenv("TZ", "Europe/Berlin", 1);
    for (const char* const form : {"repeat '\"all\"'", "repeat '\"first\"'", "repeat '\"last\"'",
                                   "link '\"_link\"'", "zone '\"Z\"'"}) {
        SCOPED_TRACE(form);
        ASSERT_EQ(Ask(std::string("set ") + form), "ok");
        client.RequestProjects();
        const std::vector<FtrackVersion> versions = GetDailies();
        EXPECT_THAT(Names(FilterProjects(client.projects, {})), ElementsAre("Harbour Lights", "Moth"));
        for (const FtrackProject& project : client.projects)
            EXPECT_THAT(Names(project.statuses), ElementsAre("Pending Review", "Approved", "Needs Work"));
        ASSERT_THAT(Names(versions), ElementsAre("sh010\\comp v1", "sh020\\anim v2", "sh030\\light v3"));
        EXPECT_EQ(versions[0].userName + versions[1].userName, "Ida BergIda Berg");
        EXPECT_EQ(versions[0].date, "05/03/24 15:07");
        EXPECT_EQ(versions[1].statusName, "Approved");
        EXPECT_EQ(versions[1].projectId, IdOf("Project", "Moth"));

        client.RequestNotes(versions[0].noteIds);
        Settle();
        ASSERT_EQ(client.notes.size(), 2u);
        EXPECT_EQ(client.notes[0].content, "New render tonight.");
        const FtrackNote& older = client.notes[1];
        EXPECT_THAT(older.content, testing::HasSubstr("lamp.\nLift"));
        EXPECT_EQ(older.componentIds.size(), 5u);
        ASSERT_EQ(older.replies.size(), 2u);
        EXPECT_EQ(older.authorName + older.replies[0].authorName + older.replies[1].authorName,
                  "Zoé MarchandIda BergZoé Marchand");
    }
}

TEST_F(FtrackBrowsing, TheServerFiltersSortsAndPagesAsTheClientDoes)
{
    const std::string project = IdOf("Project", "Moth");
    const auto fetch = [&](const FtrackListing& listing) {
        nextOffset = -1;
        client.RequestVersions(FtrackQueries::ProjectVersions(project, listing));
        Settle();
        return client.versions;
    };
    const std::vector<FtrackVersion> all = fetch({});
    ASSERT_EQ(all.size(), 60u);
    EXPECT_EQ(nextOffset, -1);
    const FtrackListing listings[] = {{"APPR", false, true, FtrackSort::ByDate, 0, 100},
                                      {"anim", false, false, FtrackSort::ByStatus, 0, 100},
                                      {"\" or name like \"", false, false, FtrackSort::ByName, 0, 100}};
    for (const FtrackListing& listing : listings)
        EXPECT_EQ(Names(fetch(listing)), Names(FilterVersions(all, listing))) << listing.searchText;

    server.Ask("set gap 11");
    EXPECT_EQ(fetch({.pageSize = 25}).size(), 25u);
    EXPECT_EQ(nextOffset, 36);
    EXPECT_EQ(fetch({.offset = 36, .pageSize = 25}).size(), 24u);
    EXPECT_EQ(nextOffset, -1);

    for (const int pageSize : {25, -1}) {
        client.RequestLists(project, {.pageSize = pageSize});
        Settle();
        client.RequestReviewSessions(project, {.pageSize = pageSize});
        Settle();
        EXPECT_EQ(client.lists.size(), pageSize == -1 ? 3u : 2u);
        EXPECT_THAT(Names(FilterLists(client.lists, {})), ElementsAre("Dailies", "Everything"));
        EXPECT_THAT(Names(FilterLists(client.reviewSessions, {})), ElementsAre("Client review", "Last day"));
    }
}

TEST_F(FtrackBrowsing, ABadReplyEndsInAnEmptyList)
{
    for (const char* const fault :
         {"cut .", "hangup .", "empty .", "html .", "notype .", "status .",
          "body . 'value=[[1],{\"data\":7}]'",
          "body . 'value=[{\"data\":[null,{\"id\":5,\"link\":{},\"components\":[[]]}]}]'",
          "body . 'value={\"exception\":\"ServerError\",\"content\":\"no\"}'"}) {
        SCOPED_TRACE(fault);
        ASSERT_EQ(GetDailies().size(), 3u);
        ASSERT_EQ(Ask(std::string("fault ") + fault + " times=1"), "ok");
        changes = 0;
        EXPECT_TRUE(GetDailies().empty());
        EXPECT_EQ(changes, 1);
    }
}

TEST_F(FtrackBrowsing, ALateListDoesNotArriveUnderTheNextOne)
{
    const std::string everything = IdOf("AssetVersionList", "Everything");
    server.Ask("fault hold " + everything);
    client.RequestVersions(FtrackQueries::ListVersions(everything, {.pageSize = 25}));
    ASSERT_TRUE(Until([&] { return Ask("open") == 1; }));
    EXPECT_EQ(GetDailies().size(), 3u); // which also waits for all that the client still expects
    EXPECT_EQ(nextOffset, -1);
}

TEST_F(FtrackBrowsing, PicturesAndQueriesHaveLanesOfTheirOwn)
{
    const std::string picture = GetDailies().at(0).thumbnailId;
    server.Ask("fault hold");
    std::vector<std::unique_ptr<FtrackClient>> clients;
    int pictures = 0;
    for (int i = 0; i < 6; ++i) {
        clients.push_back(std::make_unique<FtrackClient>(*this));
        clients.back()->RequestThumbnail(picture, 141, [&](const std::string&) { ++pictures; });
        clients.back()->RequestProjects();
    }
    ASSERT_TRUE(Until([&] { return Ask("open").GetInt() >= 5; }));
    EXPECT_EQ(Ask("open /api"), 2);
    EXPECT_EQ(Ask("open thumbnail\\\\?"), 3);
    changes = 0;
    server.Ask("heal");
    EXPECT_TRUE(Until([&] { return pictures == 6 && changes == 6; }));
}

TEST(FtrackQueries, HaveTheTextsThatServersKnow)
{
    EXPECT_EQ(
        FtrackQueries::ListVersions("l1", {"a", false, true, FtrackSort::ByDate, 61, 25}),
        "select id, status.name, thumbnail_id, link, date, user.first_name, user.last_name, notes.id, "
        "notes.in_reply_to_id, notes.parent_type, notes.in_reply_to_id, components.name, components.size, "
        "components.metadata.key, components.metadata.value, "
        "components.component_locations.resource_identifier, components.component_locations.location.label "
        "from AssetVersion where lists.id is l1 and components.size > 0 and status.name like \"%a%\" "
        "order by date descending offset 61 limit 25");
    EXPECT_THAT(FtrackQueries::Version("v1 or id like \"%\\"), EndsWith(R"(id is "v1 or id like \"%\\")"));
}

TEST(FtrackReplies, TheComponentIsChosenByTheSettings)
{
    const auto component = [](const std::string& name, const std::string& places,
                              const std::string& more = "") {
        return R"({"id":"id of )" + name + R"(","name":")" + name + R"(","component_locations":[)" + places +
               "]" + more + "}";
    };
    const std::string disk = R"({"resource_identifier":"/disk","location":{"id":"s","label":"Studio"}})";
    const std::string labelled = R"({"resource_identifier":"hosted","location":{"id":"x","label":"Server"}})";
    const std::string known =
        R"({"resource_identifier":"hosted","location":{"id":"3a372bde-05bc-11e4-8908-20c9d081909b"}})";
    const std::string image = component("still-image", R"({"resource_identifier":"image"})");
    const std::string movie =
        component("review-mp4", R"({"resource_identifier":"movie","location":{"id":"x"}})",
                  R"(,"metadata":[{"key":"source_component_id","value":"id of main"}])");
    const struct {
        std::string components;
        FtrackComponentChoice choice;
        const char *media, *local;
    } cases[] = {
        {image, {}, "image", ""},
        {movie + "," + image + "," + component("main", disk), {}, "movie", ""},
        {movie + "," + component("main", disk), {"main"}, "/disk", "id of main"},
        {movie + "," + component("main", labelled), {"main"}, "hosted", ""},
        {component("main", disk + "," + known), {"main"}, "hosted", ""},
        {component("main", known + "," + disk), {"main"}, "hosted", ""},
        {movie + "," + component("other", labelled), {"review-mp4"}, "movie", ""}, // its label comes later
        {movie + "," + component("main", labelled), {"", true}, "hosted", ""},
        {movie + "," + component("main", disk), {"", true}, "movie", ""}, // where the disk is not there
        {movie + "," + image, {"", true}, "movie", ""},                   // the original was deleted
        {component("main", ""), {}, "", ""},
    };
    for (const auto& [components, choice, media, local] : cases) {
        const FtrackReply reply({true, 200, "", R"([{"data":[{"components":[)" + components + "]}]}]"});
        const FtrackVersion version = ReadVersion(reply.GetEntities().at(0), choice);
        EXPECT_EQ(version.mediaComponentId, media) << components;
        EXPECT_EQ(version.localComponentId, local) << components;
        const bool isFirstOnDisk = components.find("[" + disk) != std::string::npos &&
                                   (choice.searchedName == "main" || choice.original);
        EXPECT_EQ(version.mediaPath, isFirstOnDisk ? "/disk" : "") << components;
    }
}

TEST(FtrackLogin, TakesOverTheOneAccountOfTheDesktopProgram)
{
    const TestHome home;
    const std::string account = R"({"api_key":"k","server_url":"https://s","api_user":"u"})";
    Preferences::GetInstance()->ftrackUsername = "mine";
    home.Put("data/ftrack/ftrack-connect/config.json", R"({"accounts":[)" + account + "," + account + "]}");
    AdoptFtrackConnectAccount();
    EXPECT_EQ(GetSavedFtrackConnection(), (FtrackConnection{"", "mine", ""}));
    home.Put("data/ftrack-connect/config.json", R"({"accounts":[)" + account + "]}");
    AdoptFtrackConnectAccount();
    EXPECT_EQ(GetSavedFtrackConnection(), (FtrackConnection{"https://s", "mine", "k"}));
}

} // namespace
