#include "common/shotgrid/DesktopAppLogin.h"
#include "tests/common/shotgrid/ShotgunFixture.h"

namespace
{

using namespace ShotgunRequests;
using testing::ElementsAre;
using testing::Field;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

template <class Record> std::vector<std::string> Names(const std::vector<Record>& records)
{
    std::vector<std::string> names;
    for (const Record& record : records)
        names.push_back(record.name);
    return names;
}

TEST(ShotgunBodies, AreWrittenByteForByte)
{
    const std::pair<ShotgunCall, const char*> cases[] = {
        {Delete("Note", 1234567), R"({"id":1234567,"type":"Note"})"},
        {ShotgunFindRequest{"Shot"}.ToCall(),
         R"({"api_return_image_urls":true,"paging":{"current_page":1,"entities_per_page":200},"return_fields":[],"type":"Shot"})"},
        {ReadStatusSchema(-1), R"({"field_name":"sg_status_list","type":"Version"})"},
        {ReadStatusSchema(7),
         R"({"field_name":"sg_status_list","project":{"id":7,"type":"Project"},"type":"Version"})"},
        {Create("Note", {{"content", "a/\"b\"\n"}, {"attachments", JSONValue::Array()}}),
         R"({"fields":[{"field_name":"content","value":"a\/\"b\"\n"},{"field_name":"attachments","value":[]}],"return_fields":["id"],"type":"Note"})"}};
    for (const auto& [call, arguments] : cases)
        EXPECT_EQ(call.GetBody("T"), R"({"method_name":")" + call.method +
                                         R"(","params":[{"reject_if_expired":true,"session_token":"T"},)" +
                                         arguments + "]}");
    EXPECT_EQ(Info().GetBody({}), R"({"method_name":"info","params":[]})");
    EXPECT_EQ(TokenForUser("a", "b", "").GetBody({}),
              R"({"method_name":"get_session_token","params":[{"user_login":"a","user_password":"b"}]})");
}

using ShotgunBrowsing = ShotgunFixture;

TEST_F(ShotgunBrowsing, TheQueryForVersions)
{
    client.FindVersions({.projectId = 70, .playlistId = 12, .searchText = "bg", .pageSize = 75});
    Settle();
    EXPECT_THAT(
        MemberText(Element(Ask("log"), 0), "body"),
        HasSubstr(
            R"({"api_return_image_urls":true,"filters":{"conditions":[{"path":"project","relation":"is","values":[{"id":70,"type":"Project"}]},)"
            R"({"path":"playlists","relation":"is","values":[{"id":12,"type":"Playlist"}]},{"conditions":[{"path":"sg_uploaded_movie.Attachment.id","relation":"is_not","values":[null]},)"
            R"({"path":"sg_uploaded_movie_mp4.Attachment.id","relation":"is_not","values":[null]},{"path":"sg_uploaded_movie_image.Attachment.id","relation":"is_not","values":[null]}],)"
            R"("logical_operator":"or"},{"path":"cached_display_name","relation":"contains","values":["bg"]}],"logical_operator":"and"},"paging":{"current_page":1,"entities_per_page":75},)"
            R"("return_fields":["cached_display_name","image","entity","project","view_by_current_user","created_at","created_by","created_by.HumanUser.image","user","description","sg_task","sg_status_list"],)"
            R"("sorts":[{"direction":"asc","field_name":"playlists.PlaylistVersionConnection.sg_sort_order"}],"type":"Version"})"));
    preferences->ShotgunSearchPath = "sg_qt, sg_path_to_movie,";
    EXPECT_THAT(VersionsWithMedia(1, -1).ToCall().GetBody(""),
                HasSubstr(R"("sg_qt.Attachment.id","relation":"is_not","values":[null]},)"
                          R"({"path":"sg_path_to_movie","relation":"is_not","values":[null]}],)"));
    client.FindPlaylists({.projectId = 1, .sortPlaylistsByDate = true, .pageSize = 1});
    Settle();
    EXPECT_EQ(Count(R"("direction":"desc","field_name":"updated_at")"), 1) << "the newest first";
}

TEST_F(ShotgunBrowsing, ASiteThatLacksTheUsersOwnFieldsIsAskedWithoutThem)
{
    preferences->ShotgunSearchPath = "sg_of_another_site";
    for (const int pageSize : {25, ShotgunListing::allResults}) {
        client.FindVersions({.projectId = 1, .searchText = "comp", .pageSize = pageSize});
        Settle();
        EXPECT_FALSE(client.HasFailed());
        EXPECT_EQ(client.GetVersions({.searchText = "comp"}).size(), 20u);
    }
    EXPECT_EQ(Count("read"), 4);
    server.Ask("fault body read 'value={\"exception\":true}'");
    client.FindVersions({.projectId = 1});
    Settle();
    EXPECT_TRUE(client.HasFailed());
    EXPECT_EQ(Count("read"), 6) << "it is asked twice at most";
    preferences->ShotgunSearchPath = " ,";
    client.FindVersions({.projectId = 1});
    Settle();
    EXPECT_EQ(Count("read"), 7) << "no field is named";
}

TEST_F(ShotgunBrowsing, EveryLoginHasOneResult)
{
    EXPECT_EQ(LogIn("ida", "blue"), Result::AuthenticationError);
    EXPECT_FALSE(ShotgunSession::GetInstance().loggedIn);
    EXPECT_EQ(LogIn("locked", "x"), Result::AccountLocked);
    EXPECT_EQ(LogIn("signon", "x"), Result::AuthenticationError);
    for (const std::string fault : {"hangup", "cut", "html", "empty", "notype", "status"})
        for (const char* const step : {" info", " get_session_token"}) {
            server.Ask("fault " + fault + step + " times=1");
            EXPECT_EQ(LogIn("ida", "red"), Result::ConnectionFailed) << fault << step;
        }
    for (const std::string version : {"[5,2]", "[4,9]", "null", "[5]"}) {
        server.Ask("set version " + version);
        EXPECT_EQ(LogIn("ida", "red"), Result::SiteTooOld) << version;
    }
    login.LoginWithPassword("ida", "red", "HTTPS://localhost");
    EXPECT_EQ(TakeResult(), Result::BadAddress);

    server.Ask("set version [5,3]");
    server.Ask("set wrapped true");
    server.Ask("forget");
    EXPECT_EQ(LogIn("noor", "green"), Result::NeedsCode);
    login.SubmitTwoFactorCode("000000");
    EXPECT_EQ(TakeResult(), Result::NeedsCode);
    login.SubmitTwoFactorCode("314159");
    EXPECT_EQ(TakeResult(), Result::LoggedIn);
    EXPECT_EQ(Count("info"), 3);
    login.LoginWithApiKey("pipeline", "moth-script-key", server["url"]);
    EXPECT_EQ(TakeResult(), Result::LoggedIn);
}

TEST_F(ShotgunBrowsing, NoPasswordGoesToASiteThatIsNotTrusted)
{
    Peer stranger{{"shotgrid-server"}};
    login.LoginWithPassword("ida", "red", stranger["url"]);
    EXPECT_EQ(TakeResult(), Result::ConnectionFailed);
    EXPECT_EQ(stranger.Ask("count"), "0");
}

TEST_F(ShotgunBrowsing, TheDesktopApplicationsLoginIsFoundAndItsEndIsTold)
{
    const std::string host = "https://moth.example.org";
    home.Put(".shotgun/moth/authentication.yml", "current_user: Ida\nusers:\n- login: noor\n  session_token: "
                                                 "ffff\n- {login: ida, session_token: 0a1b2c3d}\n");
    const DesktopLogin desktop = ReadDesktopAppLogin(GetDesktopAppLoginPath(host));
    EXPECT_EQ(desktop.login, "Ida");
    for (const char* const damaged :
         {"", "[", "users: 3", "current_user: x\nusers: [{login: y, session_token: z}]"}) {
        home.Put(".shotgun/moth.example.org/authentication.yml", damaged + std::string("\n"));
        EXPECT_EQ(ReadDesktopAppLogin(GetDesktopAppLoginPath(host)).token, "") << damaged;
    }

    int expiries = 0;
    ShotgunSession::GetInstance().onTokenExpired = [&] {
        ++expiries;
        login.Logout();
    };
    login.LoginWithSessionToken(desktop.token, desktop.login, server["url"]);
    EXPECT_EQ(TakeResult(), Result::LoggedIn);
    client.FindProjects();
    Settle();
    EXPECT_THAT(Names(client.GetProjects()), ElementsAre("Harbour", "Moth"));
    server.Ask("expire");
    client.FindVersionsById({1, 2, 3});
    Settle();
    EXPECT_EQ(expiries, 1);
}

TEST_F(ShotgunBrowsing, AllResultsComeInPagesHoweverTheSiteCounts)
{
    server.Ask("grow Version 390");
    for (const std::string paging : {"'\"entity_count\"'", "'\"page_count\"'", "null"}) {
        server.Ask("set paging " + paging);
        server.Ask("forget");
        changes = 0;
        client.FindVersions({.projectId = 1});
        Settle();
        EXPECT_EQ(client.GetVersions({}).size(), 450u);
        EXPECT_EQ(Count("read"), 3);
        EXPECT_EQ(changes, 1);
        client.FindVersions({.projectId = 2});
        Settle();
        EXPECT_EQ(Count("read"), 4);
        client.FindVersions({.projectId = 1, .page = 2, .pageSize = 200});
        Settle();
        EXPECT_EQ(client.GetPageCount(), 3);
    }
    server.Ask(
        R"(fault body read 'value={"results":{"entities":[{"id":1}],"paging_info":{"page_count":1e9}}}')");
    client.FindVersions({.projectId = 1});
    Settle();
    EXPECT_EQ(client.GetVersions({}).size(), 1u);
}

TEST_F(ShotgunBrowsing, ASpoiltAnswerIsAFailureAndALateOneIsDropped)
{
    for (const std::string fault :
         {"hangup read", "cut read", "html read", "empty read", "notype read", "body read value=[]",
          R"(body read 'value={"results":{"entities":7}}')"}) {
        server.Ask("fault " + fault + " times=1");
        client.FindPlaylists({.projectId = 1, .pageSize = 25});
        Settle();
        EXPECT_TRUE(client.HasFailed()) << fault;
    }
    server.Ask("fault hold read times=1");
    client.FindVersions({.projectId = 1});
    ASSERT_TRUE(Until([&] { return Ask("open") == 1; }));
    client.FindVersions({.projectId = 1, .playlistId = 1});
    server.Ask("heal");
    Settle();
    EXPECT_THAT(Names(client.GetVersions({})), ElementsAre("sh030_comp", "sh010_comp", "sh020_comp"));
    EXPECT_FALSE(client.HasFailed());
}

TEST_F(ShotgunBrowsing, FourRequestsOfAKindRunAtOnce)
{
    server.Ask("fault hold view_by");
    client.FindVersionsById({1, 2, 3, 4, 5, 6, 7, 8, 9, 10});
    ASSERT_TRUE(Until([&] { return Ask("open") == 4; }));
    for (const ShotgunPriority priority : {ShotgunPriority::Publishing, ShotgunPriority::Adding}) {
        ShotgunNetwork other(priority);
        other.Call(ReadStatusSchema(-1), [](const ShotgunReply&) {});
        EXPECT_TRUE(Until([&] { return !other.IsBusy(); }));
    }
    client.FindPlaylists({.projectId = 1});
    Settle();
    EXPECT_EQ(Count("view_by"), 4);
}

TEST_F(ShotgunBrowsing, NotesHaveAllTheirAttachments)
{
    server.Ask("grow Attachment 445");
    client.FindVersionsById({1});
    Settle();
    const ShotgunVersion& version = client.FindVersion(1);
    ASSERT_EQ(version.notes.size(), 3u);
    EXPECT_TRUE(version.attachmentsLoaded);
    EXPECT_EQ(Count("this_file"), 4);
    EXPECT_EQ(version.notes[0].creatorName, "Retired User");
    EXPECT_EQ(version.notes[1].attachments.size(), 445u);
    EXPECT_EQ(version.notes[1].attachments.at(0).frame, -1);
    EXPECT_THAT(version.notes[2].content, HasSubstr("flicker < 10"));
    EXPECT_EQ(version.notes[2].attachments.at(1).frame, 11);

    // The site's address redirects to the storage, under another host name.
    preferences->ShotgunUrl = server["second"];
    const std::string& address = version.notes[2].attachments[0].path;
    EXPECT_THAT(Download({address, "Attachment", -1, "this_file"}), StartsWith("\x89PNG"));
    EXPECT_THAT(server.Ask("log GET./storage"),
                testing::AllOf(HasSubstr("review"), Not(HasSubstr("_session_id"))));
}

/// The site signs them for some minutes only.
TEST_F(ShotgunBrowsing, PicturesAreStillFoundWhenTheirAddressesHaveRunOut)
{
    client.FindProjects();
    client.FindVersionsById({1});
    Settle();
    const ShotgunVersion& version = client.FindVersion(1);
    const ShotgunAttachment& attachment = version.notes.at(2).attachments.at(0);
    server.Ask("expire links");
    for (const ShotgunPicture& picture :
         {client.GetProjects().at(1).image, version.image, version.creatorImage,
          version.notes[2].creatorImage, attachment.image,
          ShotgunPicture{version.image.url, "Attachment", attachment.attachmentId, "this_file"}})
        EXPECT_THAT(Download(picture), StartsWith("\x89PNG")) << picture.entityType << picture.field;

    server.Ask("fault status GET./storage");
    server.Ask("forget");
    EXPECT_EQ(Download(version.image), "");
    EXPECT_EQ(Count("GET./storage"), 2) << "once more, and not for ever";
}

TEST_F(ShotgunBrowsing, PeopleAndStatusesAreLoadedOnceInAnyOrder)
{
    server.Ask("grow HumanUser 250");
    site.ReadStatusSchema(1);
    Settle();
    site.Load();
    site.Load();
    Settle();
    EXPECT_EQ(site.GetAddressees().size(), 255u);
    EXPECT_EQ(site.GetAddressees().back().name, "Lighting");
    EXPECT_THAT(Names(site.GetStatuses(1)), ElementsAre("Approved", "Pending Review", "In Progress"));

    ShotgunListing listing{.projectId = 1, .searchText = "approved", .searchByStatus = true};
    for (const int pageSize : {25, -1}) {
        listing.pageSize = pageSize;
        client.FindVersions(listing);
        Settle();
        EXPECT_THAT(
            client.GetVersions(listing),
            testing::AllOf(testing::SizeIs(20), testing::Each(Field(&ShotgunVersion::statusCode, "apr"))));
        EXPECT_EQ(client.FindVersion(3).userName, "Retired User") << "the artist, not who has created it";
    }
}

} // namespace
