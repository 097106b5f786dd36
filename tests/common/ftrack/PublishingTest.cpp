#include "common/ftrack/FtrackExportList.h"
#include "common/ftrack/FtrackPublisher.h"
#include "tests/common/ftrack/FtrackFixture.h"

#include <gmock/gmock.h>

#include <filesystem>

namespace
{

class FtrackPublishing : public FtrackFixture
{
protected:
    FtrackExportNote MakeNote(const FtrackVersion& version, const std::string& text, int pictures)
    {
        FtrackExportNote note{.versionId = version.id, .content = text};
        while (pictures-- > 0) {
            ++files;
            const std::string name = std::to_string(files) + (files % 2 ? ".jpg" : ".png");
            home.Put(name, "picture " + name);
            note.frames.push_back({home / name});
        }
        return note;
    }
    bool Publish()
    {
        std::optional<bool> result;
        publisher.PublishNotes(PublishRun([&](bool allSucceeded) { result = allSucceeded; }), versions);
        EXPECT_TRUE(Until([&] { return result.has_value(); }));
        return result.value_or(false);
    }
    /// The number of pictures of each note with that text.
    std::vector<size_t> Published(const std::string& text)
    {
        std::vector<size_t> pictures;
        for (const JSONValue& note :
             Query("select note_components.id from Note where content is \"" + text + "\""))
            pictures.push_back(Member(note, "note_components").GetArray().size());
        return pictures;
    }
    int SerialOf(size_t index) const { return list.GetNotes().at(index).serial; }

    const std::vector<FtrackVersion> versions = GetDailies();
    FtrackExportList list;
    FtrackPublisher publisher{list};
    int files = 0;
};

using Pictures = std::vector<size_t>;

TEST_F(FtrackPublishing, NotesArriveWithPicturesStatusAndCategory)
{
    for (const std::string headers : {"true", "false", "typeless"}) {
        server.Ask("set put_headers " + (headers == "typeless" ? "'\"typeless\"'" : headers));
        list.Reset({MakeNote(versions[1], "Darker\n\t" + headers, 3), MakeNote(versions[1], headers, 0)});
        list.ChooseStatus(SerialOf(0), {IdOf("Status", "Needs Work"), "Needs Work"});
        ASSERT_TRUE(Publish());
        EXPECT_TRUE(list.GetNotes().empty());
        EXPECT_EQ(Published("Darker<br>    " + headers), Pictures{3});
        EXPECT_EQ(Published(headers), Pictures{0});
    }
    EXPECT_EQ(GetDailies().at(1).statusName, "Needs Work");
    EXPECT_EQ(Query("select id from NoteCategory").size(), 1u);
    EXPECT_EQ(Ask("count category_id"), 6);
}

TEST_F(FtrackPublishing, WhereverItFailsASecondTryCompletesItAndRepeatsNothing)
{
    const std::string refusal = " 'value={\"exception\":\"ServerError\"}'";
    const char* const steps[] = {"getPutMetadata",    "^PUT",
                                 "ComponentLocation", "create.*content.:.doomed",
                                 "update.*status_id", "create.*NoteComponent"};
    int round = 0;
    for (const std::string step : steps)
        for (const std::string kind : {"cut", "status", "body"}) {
            if (step == "^PUT" && kind == "body")
                continue; // the storage is judged by its status alone
            SCOPED_TRACE(kind + " at " + step);
            const std::string doomed = "doomed" + std::to_string(++round),
                              fine = "fine" + std::to_string(round);
            list.Reset({MakeNote(versions[0], doomed, 2), MakeNote(versions[2], fine, 0)});
            list.ChooseStatus(SerialOf(0), {IdOf("Status", "Approved"), "Approved"});
            server.Ask("fault " + kind + " '" + step + "' times=1" + (kind == "body" ? refusal : ""));
            EXPECT_FALSE(Publish());
            ASSERT_EQ(list.GetNotes().size(), 1u);
            EXPECT_EQ(list.GetNotes()[0].content, doomed);
            EXPECT_TRUE(Publish());
            EXPECT_EQ(Published(doomed), Pictures{2});
            EXPECT_EQ(Published(fine), Pictures{0});
        }
}

TEST_F(FtrackPublishing, ASecondTryWithAListPreparedAnewRepeatsNothingEither)
{
    const FtrackExportNote half = MakeNote(versions[0], "half", 2);
    const std::vector whole(2, MakeNote(versions[1], "whole", 1));
    server.Ask("fault cut create.*half times=1");
    list.Reset({whole[0], whole[1], half});
    EXPECT_FALSE(Publish());
    list.Reset(whole); // the user has given up the other one, and wants these again
    EXPECT_TRUE(Publish());
    EXPECT_EQ(Published("whole"), (Pictures{1, 1, 1, 1}));
    for (const Pictures& published : {Pictures{2}, Pictures{2, 2}}) {
        list.Reset({half});
        EXPECT_TRUE(Publish());
        EXPECT_EQ(Published("half"), published);
    }
}

TEST_F(FtrackPublishing, ANoteOfSomebodyElseWithTheSameTextIsNotTakenForTheOwnOne)
{
    list.Reset({MakeNote(versions[0], "OK", 2)});
    server.Ask("fault hangup create.*OK");
    EXPECT_FALSE(Publish());
    server.Ask("heal");

    FtrackExportList theirs;
    FtrackPublisher colleague(theirs);
    theirs.Reset({MakeNote(versions[0], "OK", 0)});
    const JSONValue zoe = Query("select id from User where last_name is \"Marchand\"").at(0);
    const std::string ownId = std::exchange(FtrackLogin::GetInstance().userId, MemberText(zoe, "id"));
    bool isOver = false;
    colleague.PublishNotes(PublishRun([&](bool) { isOver = true; }), versions);
    ASSERT_TRUE(Until([&] { return isOver; }));
    FtrackLogin::GetInstance().userId = ownId;

    EXPECT_TRUE(Publish());
    EXPECT_THAT(Published("OK"), testing::UnorderedElementsAre(0, 2));
}

TEST_F(FtrackPublishing, AServerThatGoesInTheMiddleOfManyNotesGetsEachOnceInTheEnd)
{
    std::vector<FtrackExportNote> notes;
    while (notes.size() < 30)
        notes.push_back(MakeNote(versions[notes.size() % 3], "note " + std::to_string(notes.size()), 1));
    list.Reset(notes);
    for (const char* const fault : {"fault hangup . skip=100", "fault cut . skip=40"}) {
        server.Ask(fault);
        EXPECT_FALSE(Publish());
        server.Ask("heal");
    }
    EXPECT_TRUE(Publish());
    for (const FtrackExportNote& note : notes)
        EXPECT_EQ(Published(note.content), Pictures{1}) << note.content;
}

TEST_F(FtrackPublishing, AListPreparedAnewDoublesNoEditedNoteEither)
{
    const std::vector notes = {MakeNote(versions[0], "one", 1), MakeNote(versions[1], "two", 1)};
    list.Reset(notes);
    list.Edit(SerialOf(0), "one, edited", notes[0].frames);
    list.Edit(SerialOf(1), "two, edited", notes[1].frames);
    server.Ask("fault cut 'two, edited' times=1");
    EXPECT_FALSE(Publish());
    list.Reset({notes[1]});
    EXPECT_TRUE(Publish());
    EXPECT_EQ(Published("one, edited"), Pictures{1}) << "as the user wanted it";
    EXPECT_EQ(Published("two"), Pictures{1}) << "as the list showed it the last time";
    EXPECT_EQ(Ask("count 'create.*parent_type'"), 2);
}

TEST_F(FtrackPublishing, WhatTheSiteSaysAgainstANoteIsTold)
{
    list.Reset({MakeNote(versions[1], "text", 0)});
    server.Ask("fault body create.*parent_type"
               " 'value={\"exception\":\"PermissionDeniedError\",\"content\":\"The shot is locked\"}'");
    EXPECT_FALSE(Publish());
    EXPECT_THAT(publisher.GetRefusal(), testing::HasSubstr("The shot is locked"));
}

TEST_F(FtrackPublishing, NothingIsPublishedWithoutItsPicturesOrItsCategory)
{
    list.Reset({MakeNote(versions[1], "text", 2)});
    server.Ask("fault html NoteCategory");
    EXPECT_FALSE(Publish());
    EXPECT_EQ(Ask("count create.*NoteCategory"), 0) << "there may be one already";
    server.Ask("heal");
    server.Ask("fault body create.*NoteCategory"
               " 'value={\"exception\":\"PermissionDeniedError\",\"content\":\"not you\"}'");
    EXPECT_FALSE(Publish());
    EXPECT_THAT(publisher.GetRefusal(), testing::HasSubstr("\"Quorvane Review\": not you"));
    server.Ask("heal");
    std::filesystem::remove(list.GetNotes().at(0).frames[1].imagePath);
    EXPECT_FALSE(Publish());
    EXPECT_EQ(publisher.GetRefusal(), "") << "that was another failure";
    EXPECT_EQ(Published("text"), Pictures{});

    list.Edit(SerialOf(0), "edited", {list.GetNotes()[0].frames[0]});
    EXPECT_TRUE(Publish());
    EXPECT_EQ(Published("edited"), Pictures{1});
    EXPECT_EQ(Ask("count ^PUT"), 1);
}

TEST_F(FtrackPublishing, AMergeStartsFromTheNotesOwnText)
{
    list.Reset({MakeNote(versions[0], "Mine. ", 1), MakeNote(versions[0], "Second item", 0)});
    const std::vector<FtrackExportNote> start = list.GetNotes();
    list.ChooseStatus(SerialOf(0), {IdOf("Status", "Approved"), "Approved"});
    client.RequestVersionsById({versions[0].id, versions[0].id},
                               [&](const auto& one) { list.CompleteFrom(one); });
    Settle();
    const std::vector<FtrackNote>& existing = client.versions.at(0).notes;
    EXPECT_EQ(list.GetNotes()[0].status.name + list.GetNotes()[1].status.name, "ApprovedPending Review");

    for (const size_t index : {0, 1}) {
        list.ChooseTarget(SerialOf(index), &existing.at(1));
        list.ChooseTarget(SerialOf(index), &existing.at(0));
        EXPECT_EQ(list.GetNotes()[index].content,
                  start[index].content + (index == 0 ? "" : "\n\n") + "New render tonight.");
        list.ChooseTarget(SerialOf(index), nullptr);
        EXPECT_EQ(list.GetNotes()[index].content, start[index].content);
        EXPECT_EQ(list.GetNotes()[index].frames, start[index].frames);
    }
    list.ChooseTarget(SerialOf(0), &existing.at(1));
    EXPECT_TRUE(list.MayMerge(SerialOf(0), existing.at(1)));
    EXPECT_FALSE(list.MayMerge(SerialOf(1), existing.at(1)));
    list.Edit(SerialOf(1), "", {});
    ASSERT_TRUE(Publish());
    const JSONValue note =
        Query("select content, note_components.id from Note where id is " + existing[1].id).at(0);
    EXPECT_THAT(MemberText(note, "content"), testing::StartsWith("Mine. The wings"));
    EXPECT_EQ(Member(note, "note_components").GetArray().size(), 6u);
    EXPECT_EQ(Query("select id from Note").size(), 4u);
}

TEST_F(FtrackPublishing, AnEditedMergeCanBeTakenBackAndLosesAndDoublesNothing)
{
    client.RequestVersionsById({versions[0].id}, [](const auto&) {});
    Settle();
    const FtrackNote existing = client.versions.at(0).notes.at(1);
    ASSERT_EQ(existing.componentIds.size(), 5u);
    list.Reset({MakeNote(versions[0], "Mine. ", 1)});
    const int serial = SerialOf(0);
    const auto edit = [&](const std::string& before, const std::string& after) {
        std::string text = list.Find(serial)->content;
        text.replace(text.find(before), before.size(), after);
        list.Edit(serial, text, list.Find(serial)->frames);
    };
    list.ChooseTarget(serial, &existing);
    edit("Mine", "Edited");
    list.ChooseTarget(serial, &existing);
    EXPECT_EQ(list.Find(serial)->content, "Edited. " + existing.content);
    EXPECT_EQ(list.Find(serial)->frames.size(), 6u);
    list.ChooseTarget(serial, nullptr);
    EXPECT_EQ(list.Find(serial)->content, "Edited. ");

    list.ChooseTarget(serial, &existing);
    edit("lamp", "bulb"); // in the existing text: it may be all that the user wants to say
    list.ChooseTarget(serial, nullptr);
    EXPECT_THAT(list.Find(serial)->content, testing::HasSubstr("bulb"));
    EXPECT_EQ(list.Find(serial)->frames.size(), 1u) << "those of the other note stay with it";
    EXPECT_TRUE(Publish());
    EXPECT_EQ(Query("select id from Note where note_components.id like \"%\"").size(), 2u);
}

TEST_F(FtrackPublishing, NotesThatArePreparedAnewKeepWhatTheUserHasDoneToThem)
{
    client.RequestVersionsById({versions[0].id}, [](const auto&) {});
    Settle();
    const FtrackNote existing = client.versions.at(0).notes.at(1);
    FtrackExportNote note = MakeNote(versions[0], "Mine. ", 2);
    list.Reset({note});
    const int serial = SerialOf(0);
    list.ChooseTarget(serial, &existing);
    std::vector<FtrackExportFrame> kept = list.Find(serial)->frames;
    kept.erase(kept.begin());
    list.Edit(serial, "Edited. " + existing.content, kept);

    note.frames.push_back(MakeNote(versions[0], "", 1).frames[0]); // drawn since
    list.Renew({MakeNote(versions[1], "Added", 0), note});
    ASSERT_EQ(SerialOf(1), serial);
    EXPECT_EQ(list.Find(serial)->content, "Edited. " + existing.content);
    EXPECT_EQ(list.Find(serial)->frames.size(), kept.size() + 1);
    note.content += "\n\nLate";
    list.Renew({note});
    EXPECT_EQ(list.Find(serial)->content, "Edited. \n\nLate\n\n" + existing.content);
    list.ChooseTarget(serial, nullptr);
    EXPECT_EQ(list.Find(serial)->content, "Edited. \n\nLate\n\n");
    EXPECT_EQ(list.Find(serial)->frames.size(), 2u);
}

TEST_F(FtrackPublishing, AnEmptiedNoteComesBackOnlyWithWhatIsNew)
{
    client.RequestVersionsById({versions[0].id}, [](const auto&) {});
    Settle();
    const FtrackNote existing = client.versions.at(0).notes.at(1);
    FtrackExportNote note = MakeNote(versions[0], "Mine", 0);
    list.Reset({note});
    const int serial = SerialOf(0);
    list.ChooseTarget(serial, &existing);
    list.Edit(serial, "", {});
    for (int time = 0; time < 2; ++time) {
        list.Renew({note});
        EXPECT_TRUE(list.GetNotes().empty());
    }
    note.content += "\n\nLate";
    list.Renew({note});
    EXPECT_EQ(list.Find(serial)->content, "Late\n\n");
    EXPECT_EQ(list.Find(serial)->mergeNoteId, "") << "it would replace the text there";
}

TEST_F(FtrackPublishing, WhatWasEmptiedInAnEarlierListTakesNothingFromThisOne)
{
    const FtrackExportNote first = MakeNote(versions[0], "Mine", 0);
    list.Reset({first});
    list.Edit(SerialOf(0), "", {});
    list.Reset({MakeNote(versions[0], "Mine, and more", 0)}); // the window was closed meanwhile
    list.Edit(SerialOf(0), "My own words", {});
    list.Renew({first});
    ASSERT_EQ(list.GetNotes().size(), 1u);
    EXPECT_THAT(list.GetNotes()[0].content, testing::StartsWith("My own words"));
}

TEST_F(FtrackPublishing, AMergeKeepsWhatOthersHaveWrittenMeanwhile)
{
    client.RequestVersionsById({versions[0].id}, [](const auto&) {});
    Settle();
    const FtrackNote existing = client.versions.at(0).notes.at(1);
    FtrackExportList theirs;
    FtrackPublisher colleague(theirs);
    list.Reset({MakeNote(versions[0], "Mine.\t", 0)});
    theirs.Reset({MakeNote(versions[0], "Theirs. ", 0)});
    list.ChooseTarget(SerialOf(0), &existing);
    theirs.ChooseTarget(theirs.GetNotes().at(0).serial, &existing);
    bool isOver = false;
    colleague.PublishNotes(PublishRun([&](bool) { isOver = true; }), versions);
    ASSERT_TRUE(Until([&] { return isOver; }));

    server.Ask("fault cut update.*Mine times=1"); // carried out, but the answer is lost
    EXPECT_FALSE(Publish());
    EXPECT_TRUE(Publish());
    const JSONValue note = Query("select content from Note where id is " + existing.id).at(0);
    EXPECT_THAT(MemberText(note, "content"), testing::StartsWith("Mine.    Theirs. The wings"));
    EXPECT_THAT(MemberText(note, "content"), testing::Not(testing::ContainsRegex("Mine.*Mine")));
}

} // namespace
