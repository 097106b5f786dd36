#include "common/nim/NIMClient.h"

#include "common/foundations/Files.h"
#include "common/foundations/GuiQueue.h"
#include "common/nim/NimExportNote.h"
#include "common/session/OrderedMovieList.h"
#include "common/trackers/ReplyValues.h"
#include "tests/peers/Peer.h"
#include "tests/support/TestHome.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <optional>
#include <thread>

using Identity = NIMClient::Identity;
using testing::ElementsAre;

TEST(NimSettings, TypedServers)
{
    for (const auto& [typed, url] : {std::pair("nim", "http://nim/"),
                                     {" nim:8080 ", "http://nim:8080/"},
                                     {"https://nim:443/nimAPI.php?", "https://nim/"},
                                     {"nim/path", "http://nim/"},
                                     {"", ""}})
        EXPECT_EQ(MakeNimServerUrl(typed), url) << typed;
}

TEST(NimSettings, TheFilesKeepWhatOtherProgramsWrote)
{
    const TestHome home;
    const std::string foreign = "NIM_URL=http://nim/nimAPI.php?\r\nNIM_Job=7\r\nNIM_User=ida\r\n";
    home.Put(".nim/prefs.nim", foreign);
    EXPECT_EQ(ReadNimPreferences(), (NimSettings{"", "http://nim/", "ida"}));
    WriteNimPreferences({"secret", "http://nim/", "ida"});
    EXPECT_EQ(ReadWholeFile(home / ".nim/prefs.nim"), foreign);
    using std::filesystem::perms;
    EXPECT_EQ(std::filesystem::status(home / ".nim/nim.key").permissions(),
              perms::owner_read | perms::owner_write);

    WriteNimPreferences({"", "http://nim/", "ben"});
    EXPECT_EQ(ReadWholeFile(home / ".nim/prefs.nim"),
              "NIM_URL=http://nim/nimAPI.php?\nNIM_User=ben\nNIM_Job=7\n");
    WriteNimPreferences({"", "http://other/", "ben"});
    EXPECT_EQ(ReadWholeFile(home / ".nim/prefs.nim"),
              "NIM_URL=http://other/nimAPI.php?\nNIM_User=ben\nNIM_Job=7\n");
    EXPECT_EQ(ReadNimPreferences().key, "secret");
}

TEST(NimRecords, ErrorsAndOddShapesAreNoRecords)
{
    const auto read = [](const char* text) { return ReadNimRecords(ParseReply(text), NimLevel::Shows); };
    EXPECT_THAT(read(R"([{"ID":"3","showname":"a"},{"error":"No."},7,{"ID":4,"showname":5,"error":""}])"),
                ElementsAre(NIMRecord{3, "a"}, NIMRecord{4, ""}));
    for (const char* text : {"", "<html>", "{}", "null", "[[]]"})
        EXPECT_THAT(read(text), testing::IsEmpty()) << text;
}

namespace
{

class Nim : public testing::Test
{
protected:
    Nim()
    {
        GuiQueue::Start([] {});
        CurlHandle::SetCaFile(server["ca"]);
        client.SetServer(server["url"] + "/", "ida");
    }
    template <class Value> static Value Await(const std::optional<Value>& value)
    {
        GuiQueue::RunUntil([&] { return value.has_value(); }, std::chrono::minutes(1));
        return value.value();
    }
    Identity Identify()
    {
        std::optional<Identity> identity;
        client.RequestUserID(requests, [&](Identity found) { identity = found; });
        return Await(identity);
    }
    bool Export()
    {
        std::optional<bool> allExported;
        UploadNotes(client, requests, notes, playList,
                    PublishRun([&](bool all) { allExported = all; }).AddStep(), refusal);
        return Await(allExported);
    }
    /// Of each note that the server has stored.
    std::vector<std::string> GetStored(const char* member)
    {
        std::vector<std::string> values;
        const JSONValue stored = ParseReply(server.Ask("notes"));
        for (const JSONValue& note : stored.GetArray())
            values.push_back(Member(note, member).IsString() ? MemberText(note, member)
                                                             : Member(note, member).Serialize());
        return values;
    }

    const TestHome home;
    Peer server{{"nim-server"}};
    NIMClient client;
    std::string refusal;
    OrderedMovieList playList;
    TrackerRequests requests;
    const std::shared_ptr<NimExportNotes> notes = std::make_shared<NimExportNotes>();
};

} // namespace

TEST_F(Nim, TheKeyIsSentOnlyOnceTheServerAsksForIt)
{
    server.Ask("set key true");
    EXPECT_EQ(Identify(), Identity::KeyNeeded);
    client.SetKey("wrong");
    EXPECT_EQ(Identify(), Identity::KeyNeeded);
    EXPECT_EQ(server.Ask("count"), "3");
    client.SetKey("nim-key-of-ida");
    EXPECT_EQ(Identify(), Identity::Known);
    EXPECT_EQ(server.Ask("count"), "4");
    EXPECT_EQ(client.GetUserId(), 12);

    server.Ask("set key false");
    server.Ask("forget");
    client.SetServer(server["url"] + "/", "a b&c");
    EXPECT_EQ(Identify(), Identity::Known);
    EXPECT_EQ(client.GetUserId(), 13);
    EXPECT_THAT(server.Ask("log"), testing::Not(testing::HasSubstr("nim-key")));
}

TEST_F(Nim, FilesAreFoundWhateverTheirNames)
{
    client.SetServer("https://nim/", "ida");
    EXPECT_EQ(client.GetFileUrl("media/sh 10 #3 + é.mp4"),
              "https://nim/media/sh%2010%20%233%20%2B%20%C3%A9.mp4");
}

TEST_F(Nim, AServerThatIsNotWhoItClaimsGetsNothing)
{
    const Peer other{{"nim-server"}};
    CurlHandle::SetCaFile(other["ca"]);
    EXPECT_EQ(Identify(), Identity::SetupNeeded);
    EXPECT_EQ(server.Ask("count"), "0");
}

TEST_F(Nim, FramesGoFromLastToFirstAndThenTheMovieNote)
{
    ASSERT_EQ(Identify(), Identity::Known);
    home.Put("a b#1.jpg", "picture");
    *notes = {{"ok", {{"a b&c", home / "a b#1.jpg", 12}, {"é", "", 40}}, 401, 301}};
    EXPECT_TRUE(Export());
    EXPECT_THAT(GetStored("frame"), ElementsAre("40", "12", "0"));
    EXPECT_THAT(GetStored("note"), ElementsAre("é", "a b&c", "Movie Note\n\nok"));
    EXPECT_THAT(GetStored("name"), ElementsAre("", "a b#1.jpg", ""));
    EXPECT_THAT(GetStored("file"), ElementsAre("null", R"(["a b#1.jpg","image\/jpeg",7])", "null"));
    EXPECT_THAT(GetStored("userID"), testing::Each("12"));
}

TEST_F(Nim, ANoteWhosePictureHasGoneStaysUntilItIsBack)
{
    ASSERT_EQ(Identify(), Identity::Known);
    *notes = {{"", {{"one", "", 1}, {"", home / "drawn.png", 2}, {"three", "", 3}}, 401, 301}};
    EXPECT_FALSE(Export());
    EXPECT_THAT(GetStored("frame"), ElementsAre("3", "1"));
    home.Put("drawn.png", "picture");
    EXPECT_TRUE(Export());
    EXPECT_THAT(GetStored("frame"), ElementsAre("3", "1", "2"));
}

TEST_F(Nim, WhatIsLeftOfAnExportGoesToNoOtherServer)
{
    ASSERT_EQ(Identify(), Identity::Known);
    *notes = {{"whole", {{"one", "", 1}, {"two", "", 2}}, 401, 301}};
    server.Ask("fault hold upload");
    RunLater([&] {
        while (server.Ask("open") != "1")
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
        client.SetServer(server["second"] + "/", "ida");
        server.Ask("heal");
    });
    EXPECT_FALSE(Export());
    EXPECT_THAT(GetStored("note"), ElementsAre("two"));
}

TEST_F(Nim, ANoteThatWasNotTakenIsAFailureAndAloneIsSentAgain)
{
    ASSERT_EQ(Identify(), Identity::Known);
    server.Ask("set old true");
    size_t stored = 0;
    for (const std::string fault :
         {"hangup upload", "status upload", "html upload", "empty upload",
          R"(body upload 'value={"success":false}')", R"(body upload 'value={"success":"false"}')",
          R"(body upload 'value=[{"error":"No."}]')", "body upload value=0"}) {
        *notes = {{"whole", {{"one", "", 1}, {"two", "", 2}}, 401, 301}};
        server.Ask("fault " + fault + " skip=1 times=1");
        EXPECT_FALSE(Export()) << fault;
        EXPECT_EQ(CountUnsentNotes(*notes), 1) << fault;
        EXPECT_TRUE(Export()) << fault;
        EXPECT_EQ(GetStored("note").size(), stored += 3) << fault;
    }
}
