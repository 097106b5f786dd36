#include "common/shotgrid/ShotgunExportList.h"
#include "common/shotgrid/ShotgunPublisher.h"
#include "tests/common/shotgrid/ShotgunFixture.h"

namespace
{

using testing::ElementsAre;
using testing::HasSubstr;

/// The parameter: whether files go by way of the site's storage.
class ShotgunPublishing : public ShotgunFixture, public testing::WithParamInterface<bool>
{
protected:
    ShotgunPublishing()
    {
        preferences->ShotgunForceDirectUpload = !GetParam();
        client.FindVersionsById({1, 2});
        Settle();
        server.Ask("forget");
    }
    ShotgunExportNote MakeNote(int versionId, const std::string& content, const std::vector<int>& frames = {})
    {
        ShotgunExportNote note{
            .projectId = 1, .versionId = versionId, .subject = "Quorvane_KEY", .content = content};
        for (const int frame : frames) {
            const std::string name = "frame" + std::to_string(frame) + ".jpg";
            home.Put(name, name);
            note.attachments.push_back({home / name, {}, frame});
        }
        return note;
    }
    int Serial(int row) { return list.GetNotes().at(row).serial; }
    bool Publish()
    {
        std::optional<bool> result;
        publisher.PublishNotes(PublishRun([&](bool succeeded) { result = succeeded; }), client);
        EXPECT_TRUE(Until([&] { return result.has_value(); }));
        return result.value_or(false);
    }
    /// For each note of the site with that text, the frames of its attachments.
    std::vector<std::vector<int>> FramesOnSite(int versionId, const std::string& content)
    {
        ShotgunClient reader(site, ShotgunPriority::Browser, [] {});
        reader.FindVersionsById({versionId});
        EXPECT_TRUE(Until([&] { return !reader.IsUpdating(); }));
        std::vector<std::vector<int>> notes;
        for (const ShotgunNote& note : reader.FindVersion(versionId).notes)
            if (note.content == content) {
                notes.emplace_back();
                for (const ShotgunAttachment& attachment : note.attachments)
                    notes.back().push_back(attachment.frame);
            }
        return notes;
    }

    ShotgunExportList list;
    ShotgunPublisher publisher{list, site};
};
INSTANTIATE_TEST_SUITE_P(Ways, ShotgunPublishing, testing::Bool());

TEST_P(ShotgunPublishing, ANoteArrivesWithFramesLinksAddresseesAndStatus)
{
    server.Ask(GetParam() ? "set wrapped false" : "set wrapped true");
    ShotgunExportNote note = MakeNote(2, "Darker", {4, 9, 12});
    note.playlistId = 1;
    list.SetNotes({note, MakeNote(3, "Fine"), MakeNote(4, "")});
    list.ToggleAddressee(Serial(0), {"Lighting", 1, true});
    list.ToggleAddressee(list.allNotes, {"Noor Haddad", 2});
    list.ChooseStatus(Serial(0), "apr");
    EXPECT_TRUE(Publish());
    EXPECT_TRUE(list.GetNotes().empty());
    EXPECT_EQ(Count(GetParam() ? "api_link_file" : "upload_file"), 3);
    EXPECT_EQ(Count("\"update\""), 1) << "a status that nobody has picked is not sent";
    EXPECT_THAT(FramesOnSite(2, "Darker"), ElementsAre(ElementsAre(4, 9, 12)));
    EXPECT_THAT(server.Ask("find Attachment filename"), HasSubstr(".12.jpg"))
        << "as it is, for those who open it";

    const JSONValue stored = Element(Ask("find Note note_links,addressings_to content=Darker"), 0);
    std::vector<std::string> names;
    for (const char* const field : {"note_links", "addressings_to"})
        for (const JSONValue& link : Member(stored, field).GetArray())
            names.push_back(MemberText(link, "name"));
    EXPECT_THAT(names, ElementsAre("sh020_comp", "sh020", "Dailies", "Noor Haddad", "Lighting"));
    EXPECT_THAT(server.Ask("find Version sg_status_list id=2"), HasSubstr("apr"));
}

TEST_P(ShotgunPublishing, AMergeKeepsTheOldFramesAndAnEmptiedNoteIsDeleted)
{
    const std::vector<ShotgunNote> existing = client.FindVersion(1).notes;
    list.SetNotes({MakeNote(1, "New. ", {40}), MakeNote(1, "x"), MakeNote(2, "y"), MakeNote(3, "z")});
    list.ChooseTarget(Serial(0), &existing.at(1));
    list.ChooseTarget(Serial(0), &existing.at(2));
    EXPECT_EQ(list.GetSummary(), "3 new notes will be created and 1 note will be modified.");
    list.ChooseTarget(Serial(1), &existing.at(1));
    list.Edit(Serial(1), "", {});
    EXPECT_EQ(list.GetSummary(),
              "2 new notes will be created, 1 note will be deleted and 1 note will be modified.");
    EXPECT_TRUE(Publish());
    EXPECT_THAT(FramesOnSite(1, "New. " + existing[2].content),
                ElementsAre(ElementsAre(3, 11, 19, 27, 35, 40)));
    EXPECT_EQ(server.Ask("find Note content id=2"), "[]");
}

TEST_P(ShotgunPublishing, AMergeLeavesTheOldNoteToThoseWhomItWasFor)
{
    server.Ask(R"(change Note 1 '{"addressings_to":[{"type":"Group","id":1},{"type":"HumanUser","id":2}]}')");
    list.SetNotes({MakeNote(1, "New. ")});
    list.ChooseTarget(Serial(0), &client.FindVersion(1).notes.at(2));
    list.ToggleAddressee(Serial(0), {"Noor Haddad", 2});
    list.ToggleAddressee(Serial(0), {"Ida Berg", 1});
    EXPECT_TRUE(Publish());
    const JSONValue stored = Element(Ask("find Note addressings_to id=1"), 0);
    std::vector<std::string> names;
    for (const JSONValue& link : Member(stored, "addressings_to").GetArray())
        names.push_back(MemberText(link, "name"));
    EXPECT_THAT(names, testing::UnorderedElementsAre("Ida Berg", "Noor Haddad", "Lighting"));
}

TEST_P(ShotgunPublishing, ANoteOutlivesThePlaylistThatItsVersionCameFrom)
{
    ShotgunExportNote note = MakeNote(2, "Darker", {4});
    note.playlistId = 1;
    list.SetNotes({note});
    server.Ask("delete Playlist 1");
    EXPECT_TRUE(Publish());
    EXPECT_THAT(FramesOnSite(2, "Darker"), ElementsAre(ElementsAre(4)));
    EXPECT_THAT(server.Ask("find Note note_links content=Darker"), HasSubstr("Shot"));
}

TEST_P(ShotgunPublishing, TheUserLearnsWhatTheSiteHasAgainstANote)
{
    ShotgunExportNote note = MakeNote(2, "Darker");
    note.playlistId = 1;
    note.statusCode = "gone";
    list.SetNotes({note});
    server.Ask("delete Playlist 1"); // is no hindrance
    EXPECT_FALSE(Publish());
    EXPECT_EQ(publisher.GetRefusal(), "There is no such status");
    list.SetNotes({MakeNote(3, "Lighter")});
    EXPECT_TRUE(Publish());
    EXPECT_EQ(publisher.GetRefusal(), "");
}

TEST_P(ShotgunPublishing, ANoteOfTheSiteIsTheTargetOfOneNoteOnly)
{
    const ShotgunNote existing = client.FindVersion(1).notes.at(2);
    list.SetNotes({MakeNote(1, "One. "), MakeNote(2, "Two. ")});
    EXPECT_TRUE(list.MayMerge(Serial(1), existing));
    list.ChooseTarget(Serial(0), &existing);
    EXPECT_TRUE(list.MayMerge(Serial(0), existing));
    EXPECT_FALSE(list.MayMerge(Serial(1), existing));
    list.ChooseTarget(Serial(0), nullptr);
    EXPECT_TRUE(list.MayMerge(Serial(1), existing));
}

TEST_P(ShotgunPublishing, AnEditedTextStaysWhateverTargetIsChosen)
{
    const std::vector<ShotgunNote> existing = client.FindVersion(1).notes;
    list.SetNotes({MakeNote(1, "Mine. ", {40})});
    list.ChooseTarget(Serial(0), &existing.at(2));
    list.Edit(Serial(0), "Edited. " + existing[2].content, list.GetNotes()[0].attachments);
    list.ChooseTarget(Serial(0), &existing[2]);
    EXPECT_EQ(list.GetNotes()[0].content, "Edited. " + existing[2].content);
    EXPECT_EQ(list.GetNotes()[0].attachments.size(), 6u);
    list.ChooseTarget(Serial(0), &existing.at(1));
    EXPECT_EQ(list.GetNotes()[0].content, "Edited. " + existing[1].content);
    list.Edit(Serial(0), "", {}); // which would delete that note
    list.ChooseTarget(Serial(0), &existing[1]);
    EXPECT_EQ(list.GetNotes()[0].content, "Edited. " + existing[1].content);
    list.Edit(Serial(0), "", {});
    list.ChooseTarget(Serial(0), nullptr);
    EXPECT_EQ(list.GetNotes()[0].content, "Edited. ");
    EXPECT_EQ(list.GetNotes()[0].attachments.size(), 1u);
    list.Edit(Serial(0), "Edited", {});
    list.ChooseTarget(Serial(0), &existing[1]);
    EXPECT_EQ(list.GetNotes()[0].content, "Edited\n\n" + existing[1].content);
}

TEST_P(ShotgunPublishing, NotesThatAreCollectedAnewKeepWhatTheUserHasDoneToThem)
{
    const ShotgunNote existing = client.FindVersion(1).notes.at(2);
    list.SetNotes({MakeNote(1, "Mine. ", {40, 41}), MakeNote(2, "Gone")});
    list.ToggleAddressee(list.allNotes, {"Noor Haddad", 2});
    list.ChooseStatus(Serial(0), "apr");
    list.ChooseTarget(Serial(0), &existing);
    std::vector<ShotgunAttachment> kept = list.GetNotes()[0].attachments;
    kept.erase(kept.begin()); // the drawing on frame 40
    list.Edit(Serial(0), "Edited. " + existing.content, kept);

    list.Renew({MakeNote(3, "Added"), MakeNote(1, "Mine. ", {40, 41, 42})});
    ASSERT_EQ(list.GetNotes().size(), 2u);
    const ShotgunExportNote& note = list.GetNotes()[1];
    EXPECT_EQ(note.content, "Edited. " + existing.content);
    EXPECT_EQ(note.attachments.size(), kept.size() + 1);
    EXPECT_EQ(note.statusCode, "apr");
    EXPECT_EQ(list.GetAddressees(note.serial).size(), 1u);
    EXPECT_FALSE(list.MayMerge(Serial(0), existing));

    list.Renew({MakeNote(1, "Mine. \n\nLate", {40, 41, 42})});
    const ShotgunExportNote& grown = list.GetNotes()[0];
    EXPECT_EQ(grown.content, "Edited. \n\nLate\n\n" + existing.content);
    list.ChooseTarget(grown.serial, nullptr);
    EXPECT_EQ(grown.content, "Edited. \n\nLate\n\n");
    EXPECT_EQ(grown.attachments.size(), 2u);
}

TEST_P(ShotgunPublishing, NotesOfTheNextSessionAreNotSentToThePeopleOfTheLastOne)
{
    ShotgunExportNote note = MakeNote(1, "Mine");
    note.movieIndex = 7;
    list.SetNotes({note});
    list.ToggleAddressee(list.allNotes, {"Noor Haddad", 2});
    list.ForgetSession();
    EXPECT_EQ(list.GetAddressees(Serial(0)).size(), 1u) << "it can still be published";
    list.Renew({note});
    EXPECT_TRUE(list.GetAddressees(Serial(0)).empty());
}

TEST_P(ShotgunPublishing, ANoteOfAVersionThatWasNotReadIsLinkedToItsShotToo)
{
    list.SetNotes({MakeNote(9, "Darker")});
    EXPECT_TRUE(Publish());
    EXPECT_THAT(server.Ask("find Note note_links content=Darker"), HasSubstr("\"sh090\""));
}

TEST_P(ShotgunPublishing, AMergeKeepsWhatOthersHaveChangedMeanwhile)
{
    const std::vector<ShotgunNote> existing = client.FindVersion(1).notes;
    list.SetNotes({MakeNote(1, "New. ", {40}), MakeNote(1, "Edited")});
    list.ChooseTarget(Serial(0), &existing.at(2));
    list.ChooseTarget(Serial(1), &existing.at(1));
    list.Edit(Serial(1), "Mine", {});
    server.Ask(R"(change Note 1 '{"content":"Theirs","attachments":[{"type":"Attachment","id":124},)"
               R"({"type":"Attachment","id":1}]}')");
    server.Ask(R"(change Note 2 '{"content":"Theirs"}')");
    server.Ask("fault cut '\"update\"' times=2");
    EXPECT_FALSE(Publish());
    EXPECT_TRUE(Publish());
    const std::vector<std::vector<int>> frames = FramesOnSite(1, "New. Theirs");
    ASSERT_EQ(frames.size(), 1u);
    EXPECT_THAT(frames[0], testing::UnorderedElementsAre(27, -1, 40));
    EXPECT_EQ(FramesOnSite(1, "Mine\n\nTheirs").size(), 1u);
}

TEST_P(ShotgunPublishing, AMergeKeepsWhatOthersWriteWhileTheFramesGoUp)
{
    const std::vector<ShotgunNote> existing = client.FindVersion(1).notes;
    list.SetNotes({MakeNote(1, "New. ", {40})});
    list.ChooseTarget(Serial(0), &existing.at(2));
    server.Ask("fault hold /upload/");
    bool isOver = false;
    publisher.PublishNotes(PublishRun([&](bool) { isOver = true; }), client);
    ASSERT_TRUE(Until([&] { return server.Ask("open") == "1"; }));
    server.Ask(R"(change Note 1 '{"content":"Theirs"}')");
    server.Ask("heal");
    ASSERT_TRUE(Until([&] { return isOver; }));
    EXPECT_THAT(server.Ask("find Note content id=1"), HasSubstr("Theirs"));
}

TEST_P(ShotgunPublishing, ANoteThatWasDeletedAfterAFailureIsCreatedAgain)
{
    list.SetNotes({MakeNote(3, "Darker", {4})});
    list.ChooseStatus(Serial(0), "apr");
    server.Ask("fault status sg_status_list.,.value times=1");
    EXPECT_FALSE(Publish());
    const int id = ReadId(Element(Ask("find Note content content=Darker"), 0));
    ASSERT_NE(id, -1);
    server.Ask("delete Note " + std::to_string(id));
    EXPECT_TRUE(Publish());
    EXPECT_THAT(FramesOnSite(3, "Darker"), ElementsAre(ElementsAre(4)));
}

TEST_P(ShotgunPublishing, APreviewOpenedAnewAfterAFailureDoublesNothing)
{
    list.SetNotes({MakeNote(3, "Darker", {4}), MakeNote(4, "Fine", {2})});
    server.Ask("fault cut create.*Darker");
    EXPECT_FALSE(Publish());
    server.Ask("heal");
    list.SetNotes({MakeNote(4, "Fine", {2})});
    EXPECT_TRUE(Publish());
    EXPECT_EQ(FramesOnSite(4, "Fine").size(), 2u) << "after a success the user means a new note";
    list.SetNotes({MakeNote(3, "Darker", {4, 7})});
    EXPECT_TRUE(Publish());
    EXPECT_THAT(FramesOnSite(3, "Darker"), ElementsAre(ElementsAre(4, 7)));
}

TEST_P(ShotgunPublishing, AnotherNoteAfterAFailureOverwritesNothing)
{
    list.SetNotes({MakeNote(3, "Darker", {4}), MakeNote(4, "Fine", {2})});
    server.Ask("fault cut create.*Darker");
    EXPECT_FALSE(Publish());
    server.Ask("heal");
    list.SetNotes({MakeNote(4, "Warmer", {7})});
    EXPECT_TRUE(Publish());
    EXPECT_THAT(FramesOnSite(4, "Fine"), ElementsAre(ElementsAre(2)));
    EXPECT_THAT(FramesOnSite(4, "Warmer"), ElementsAre(ElementsAre(7)));
}

TEST_P(ShotgunPublishing, AFailedNoteStaysAndIsNotPublishedTwice)
{
    std::vector<std::string> faults = {"cut create.*Darker", "hangup create.*Darker", "html create.*Darker",
                                       "notype create.*Darker", "status sg_status_list.,.value"};
    if (GetParam())
        faults.insert(faults.end(),
                      {"status ^PUT value=403 skip=1", "body link_info value=2", "cut api_link_file skip=1",
                       "notype api_link_file", "body api_link_file value=2"});
    else
        faults.insert(faults.end(),
                      {"hangup upload_file skip=1", "notype upload_file", "body upload_file value=1"});
    for (int versionId = 2; const std::string& fault : faults) {
        SCOPED_TRACE(fault);
        list.SetNotes({MakeNote(++versionId, "Darker", {4, 9}), MakeNote(versionId, "Fine")});
        list.ChooseStatus(Serial(0), "apr");
        server.Ask("fault " + fault);
        EXPECT_FALSE(Publish());
        ASSERT_EQ(list.GetNotes().size(), 1u);
        server.Ask("heal");
        EXPECT_TRUE(Publish());
        EXPECT_THAT(FramesOnSite(versionId, "Darker"), ElementsAre(ElementsAre(4, 9)));
        EXPECT_EQ(FramesOnSite(versionId, "Fine").size(), 1u);
    }
}

TEST_P(ShotgunPublishing, AnOlderNoteWithTheSameTextIsNotTakenForTheNewOne)
{
    for (const int versionId : {3, 4}) {
        list.SetNotes({MakeNote(versionId, "Darker", {4})});
        EXPECT_TRUE(Publish());
        client.FindVersionsById({4}); // the preview knows this one only
        Settle();
        list.SetNotes({MakeNote(versionId, "Darker", {9})});
        server.Ask("fault hangup create.*Darker");
        EXPECT_FALSE(Publish());
        server.Ask("heal");
        EXPECT_TRUE(Publish());
        EXPECT_THAT(FramesOnSite(versionId, "Darker"),
                    testing::UnorderedElementsAre(ElementsAre(4), ElementsAre(9)));
    }
}

TEST_P(ShotgunPublishing, AColleaguesEqualNoteIsNotTakenForOnesOwn)
{
    const ShotgunExportNote note = MakeNote(3, "Darker", {4});
    list.SetNotes({note});
    server.Ask("fault hangup create.*Darker");
    EXPECT_FALSE(Publish());
    server.Ask("heal");

    ShotgunExportList theirs;
    theirs.SetNotes({note});
    std::optional<bool> isOver;
    ShotgunPublisher colleague(theirs, site);
    colleague.PublishNotes(PublishRun([&](bool succeeded) { isOver = succeeded; }), client);
    ASSERT_TRUE(Until([&] { return isOver.has_value(); }));
    const int id = ReadId(Element(Ask("find Note content content=Darker"), 0));
    server.Ask("change Note " + std::to_string(id) + R"( '{"created_by":{"type":"HumanUser","id":2}}')");

    EXPECT_TRUE(Publish());
    EXPECT_THAT(FramesOnSite(3, "Darker"), ElementsAre(ElementsAre(4), ElementsAre(4)));
}

TEST_P(ShotgunPublishing, AStatusIsSetWithoutANoteToo)
{
    list.SetNotes({MakeNote(2, "Darker")});
    list.ChooseStatus(Serial(0), "apr");
    list.Edit(Serial(0), "", {});
    EXPECT_TRUE(Publish());
    EXPECT_THAT(server.Ask("find Version sg_status_list id=2"), HasSubstr("apr"));
    EXPECT_TRUE(FramesOnSite(2, "").empty());
}

TEST_P(ShotgunPublishing, AVersionIsCreatedWithItsThumbnail)
{
    ShotgunNetwork network(ShotgunPriority::Browser);
    home.Put("small.png", "picture");
    std::vector<std::optional<int>> ids;
    for (const int project : {2, 99, 2}) {
        CreateVersion(network, {project, "new", "", "/films/new.mov", home / "small.png"},
                      [&](std::optional<int> id) { ids.push_back(id); });
        ASSERT_TRUE(Until([&] { return !network.IsBusy(); }));
        if (project == 99)
            server.Ask("fault cut '\"create\"'");
    }
    EXPECT_THAT(ids, ElementsAre(62, -1, std::nullopt)) << "the last one is there, but its answer was lost";
    EXPECT_THAT(server.Ask("find Version image,sg_path_to_movie id=62"),
                testing::AllOf(HasSubstr("uploaded"), HasSubstr("new.mov")));
    EXPECT_EQ(Count("publish_thumbnail"), GetParam() ? 0 : 1);
}

TEST_P(ShotgunPublishing, OnlyTheStepsOfTheStorageAreRepeated)
{
    list.SetNotes({MakeNote(2, "Darker", {4})});
    server.Ask("fault hangup 'api_get_upload_link_info|upload_file' times=2");
    server.Ask("fault hangup ^PUT times=2");
    server.Ask("fault cut api_link_file times=1");
    server.Ask("fault body api_link_file value=1:errors times=3");
    EXPECT_EQ(Publish(), GetParam());
    if (GetParam()) {
        EXPECT_THAT(FramesOnSite(2, "Darker"), ElementsAre(ElementsAre(4)))
            << "the lost answer was a success";
    }
    list.SetNotes({MakeNote(2, "Darker", {4})});
    server.Ask("fault hangup /upload/");
    server.Ask("forget");
    EXPECT_FALSE(Publish());
    EXPECT_EQ(Count("/upload/"), GetParam() ? 3 : 1);

    preferences->ShotgunConnectViaProxy = true;
    preferences->LocalProxy = "localhost"; // where there is none
    preferences->LocalProxyPort = 1;
    EXPECT_FALSE(Publish());
    EXPECT_EQ(Count("/upload/"), GetParam() ? 3 : 1) << "nothing goes past the proxy";
}

} // namespace
