// What the playlist windows work out, without any of them.
#include "common/foundations/AppPaths.h"
#include "common/foundations/Encodings.h"
#include "common/operations/Transfers.h"
#include "common/preferences/Preferences.h"
#include "common/transfer/FASPEXAccount.h"
#include "tests/support/HeadlessSession.h"
#include "tests/support/RecordingCommunication.h"
#include "tests/support/StoredItem.h"
#include "tests/support/TestHome.h"
#include "widgets/playlist/MenuStates.h"
#include "widgets/playlist/PlaylistRows.h"
#include "widgets/playlist/RowTexts.h"
#include "widgets/playlist/Sequences.h"
#include "widgets/playlist/TransferPlans.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <set>

using testing::ElementsAre;
using testing::StartsWith;

TEST(Reordering, OnlyWhatWasDraggedLeavesItsPlace)
{
    const MovieIndexes whole{1, 2, 3, 4, 5, 6};
    const struct {
        MovieIndexes shown, moved, expected;
    } cases[] = {
        {{1, 5, 2, 3, 4, 6}, {5}, {1, 5, 2, 3, 4, 6}},
        {{5, 2, 4}, {5}, {1, 5, 2, 3, 4, 6}}, // a search hides the others
        {{4, 5, 2}, {2}, {1, 3, 4, 5, 2, 6}},
        {{2, 4, 3, 5, 6}, {2, 4}, {1, 2, 4, 3, 5, 6}},
        {{5, 9, 2}, {5}, {1, 5, 2, 3, 4, 6}}, // 9 has left the session
        {{2, 5, 9}, {5}, {1, 2, 5, 3, 4, 6}},
        {{9, 5}, {5}, whole},
        {{5, 2}, {}, whole},
    };
    for (const auto& [shown, moved, expected] : cases)
        EXPECT_EQ(BuildReorderedList(whole, shown, moved), expected) << testing::PrintToString(shown);
}

TEST(Names, OfGroupsAndSequences)
{
    for (const char* name : {"", " a", "All Files", "\t"})
        EXPECT_FALSE(IsUsableGroupName(name)) << name;
    for (const char* name : {"all files", "\u64ae\u5f71"})
        EXPECT_TRUE(IsUsableGroupName(name)) << name;
    EXPECT_EQ(MakeSequenceFileName("my/seq.final", {"A1", "B2"}), "myseqfinal.refA1,B2.ref");
    EXPECT_EQ(MakeSequenceFileName("?.?", {"A1"}), "Untitled Sequence.refA1.ref");
}

TEST(Handles, LeaveAtLeastOneFrame)
{
    EXPECT_EQ(ParseHandle("", 5, 10), -1);
    EXPECT_EQ(ParseHandle(" 4 ", 5, 10), 4);
    EXPECT_EQ(ParseHandle("9", -1, 10), 9);
    for (const char* text : {"5", "-1", "2x", "1.5", "99999999999999"})
        EXPECT_EQ(ParseHandle(text, 5, 10), std::nullopt) << text;
}

TEST(Menus, EnableWhatTheSessionAllows)
{
    // As distances from Media_AddMedia. Two entries are always there.
    using Ids = std::set<int>;
    const auto enabled = [](const MenuConditions& now) {
        Ids ids;
        for (int id = Media_AddMedia; id <= Media_Opacity75; ++id)
            if (IsEnabled(static_cast<MediaCommand>(id), now) && id != Media_ConfigureAccounts &&
                id != Media_MarkAsUnviewed)
                ids.insert(id - Media_AddMedia);
        return ids;
    };
    const std::pair<MenuConditions, Ids> cases[] = {
        {{.mayChange = true}, {0, 1}},
        {{.mayChange = true, .isWorking = true, .hasRows = true}, {13}},
        {{.mayChange = true, .linked = true}, {0, 1, 21, 22, 23, 24, 25, 26}},
        {{.mayChange = true, .grouped = true, .hasRows = true, .selected = 1, .ownFileSelected = true},
         {0, 1, 4, 5, 6, 10, 13, 16, 17, 18, 19}},
        {{.mayChange = true, .hasRows = true, .selected = 2}, {0, 1, 6, 12, 13, 15}},
        {{.mayChange = true, .hasRows = true, .selected = 2, .sequenceSelected = true}, {0, 1, 6, 12, 13}},
        {{.mayChange = true,
          .hasRows = true,
          .selected = 1,
          .sequenceSelected = true,
          .ownFileSelected = true},
         {0, 1, 4, 6, 13, 14}},
        {{.mayChange = true, .hasRows = true, .selected = 1, .linked = true, .in360 = true},
         {0, 1, 6, 13, 20, 21, 22, 23, 24, 25, 26}},
        {{.grouped = true,
          .hasRows = true,
          .selected = 2,
          .ownFileSelected = true,
          .canDownload = true,
          .hasTransfers = true,
          .linked = true},
         {7, 8, 10}},
    };
    for (const auto& each : cases)
        EXPECT_EQ(enabled(each.first), each.second) << "case " << &each - cases;

    const MenuConditions stacked{.compareMode = CompareMode_Stacked, .opacity = 0.75f};
    EXPECT_EQ(IsChecked(Media_Opacity75, stacked), true);
    EXPECT_EQ(IsChecked(Media_Opacity50, stacked), false);
    EXPECT_EQ(IsChecked(Media_Opacity50, {}), false) << "side by side";
}

TEST(Menus, OfferTheAccountsThatCanBeUsed)
{
    const MenuConditions now{.mayChange = true, .canUpload = true};
    for (const std::string scheme : {"ftp", "sftp", "fasp", "http", "s3", "faspex"}) {
        const auto account = CreateAccountForURL(URL(scheme + "://host/"));
        EXPECT_EQ(IsEnabled(Media_AddFromServer, *account, now), scheme.ends_with("ftp") || scheme == "fasp");
        EXPECT_TRUE(IsEnabled(Media_UploadTo, *account, now));
        EXPECT_FALSE(IsEnabled(Media_AddFromServer, *account, {.canUpload = true})) << "a locked guest";
        EXPECT_FALSE(IsEnabled(Media_UploadTo, *account, {.mayChange = true})) << "no file";
        EXPECT_FALSE(IsEnabled(Media_UploadTo, *account, {.isOffline = true, .canUpload = true}));
    }
}

namespace
{

class Plans : public testing::Test, public HeadlessSession<RecordingCommunication>
{
protected:
    Plans() : HeadlessSession("key@rooms")
    {
        state.phase = SessionPhase::Live;
        Preferences::GetInstance()->DefaultDownloadFolder = home / "downloads";
    }
    ~Plans() override { controller.reset(); } // which writes into the home

    MovieListEntry& Add(const std::string& name)
    {
        MovieIndexes order = playList.GetPlayList();
        order.push_back(MovieIndex::FromNumber(std::ssize(order)));
        playList.AddRemoteMovies({{-1, name, "hash of " + name, order.back()}});
        playList.SetPlayList(order);
        return StoredItem(playList, order.back());
    }
    MovieListEntry& AddLocated(const std::string& name)
    {
        MovieListEntry& item = Add(name);
        item.fullPathFileName = "/films/" + name;
        item.mediaKind = MediaKind_Movie;
        return item;
    }
    MovieListEntry& AddUploaded(const std::string& address)
    {
        MovieListEntry& item = Add(URL(address).fileName);
        item.transferAccount = CreateAccountForURL(URL(address));
        item.uploaded = true;
        item.remoteInfo.fileSize = 3'000'000'000;
        return item;
    }
    void DownloadAll()
    {
        for (const DownloadBatch& batch : FormDownloadBatches(playList, playList.GetPlayList()))
            StartDownload(*controller, batch);
    }

    TestHome home;
    SessionState& state = *controller->GetState();
    OrderedMovieList& playList = state.playList;
};

} // namespace

TEST_F(Plans, RowsSayWhereTheFileIs)
{
    using enum RowTexts::Bottom;
    const auto expect = [&](const MovieListEntry& item, int height, bool tellsWhoLacksIt, const char* text,
                            RowTexts::Bottom bottom) {
        const RowTexts texts = GetRowTexts(state, item, height);
        EXPECT_EQ(std::tuple(!texts.whoLacksIt.empty(), texts.text, texts.bottom),
                  std::tuple(tellsWhoLacksIt, text, bottom))
            << item.fileName << " at " << height;
    };
    MovieListEntry& here = AddLocated("a.mov");
    expect(here, 63, false, "/films/a.mov", Path);
    expect(here, 64, true, "/films/a.mov", Path);
    here.transferStream = std::make_shared<PretendedTransfer>(nullptr, true);
    expect(here, 47, false, "/films/a.mov", Path);
    expect(here, 48, false, "Uploading: ", Transfer);

    MovieListEntry& missing = Add("b.mov");
    expect(missing, 71, false, "", Locate);
    expect(missing, 72, true, "", Locate);
    missing.transferStream = std::make_shared<PretendedTransfer>(nullptr, true);
    expect(missing, 72, true, "", Locate);
    missing.transferStream.reset();
    missing.hash.clear();
    expect(missing, 32, false, "This file must be located by the person who added it.", Text);
    missing.adoptFileHash = true;
    expect(missing, 32, false, "", Locate);

    MovieListEntry& away = AddUploaded("ftp://host/c.mov");
    expect(away, 32, false, "", LocateOrDownload);
    away.uploaded = false;
    expect(away, 32, false, "", LocateOrAwaitUpload);
    away.hash.clear();
    expect(away, 32, false, "", Download);
    away.transferStream = std::make_shared<PretendedTransfer>(nullptr);
    away.transferStream->AddFile("c.mov");
    expect(away, 108, false, "Downloading: ", Transfer);
    away.transferStream->SetStatus(0, DataStreamStatus::Finished);
    EXPECT_FALSE(IsTransferIdle(away)) << "its file is still being read";
    away.transferHandled = true;
    EXPECT_TRUE(IsTransferIdle(away));
    expect(away, 71, false, "", Download); // it was unlocated since

    MovieListEntry& former = AddUploaded("ftp://host/d.mov");
    former.fullPathFileName = "/films/d.mov";
    former.copy = {{"of the former pictures", ""}};
    former.transferStream = std::make_shared<PretendedTransfer>(nullptr);
    former.transferStream->AddFile("d.mov");
    former.transferStream->SetStatus(0, DataStreamStatus::Finished);
    former.transferHandled = true;
    expect(former, 72, true, "", Download);
    former.uploaded = false;
    expect(former, 72, true, "/films/d.mov", Path);

    expect(Add("cut.refA,B.ref"), 108, false, "Sequence File", Text);
    expect(AddLocated("kitten.mp4"), 108, false, "", Text);
    missing.linkedHash = here.hash;
    EXPECT_EQ(GetRowTexts(state, missing, 72).comparedWith, "a.mov");
}

TEST_F(Plans, ComparedVersionsWithOneFileNameAreToldApart)
{
    MovieListEntry &first = AddLocated("comp.mov"), &second = AddLocated("comp.mov");
    first.fullPathFileName = "/sh010/v001/comp.mov";
    second.fullPathFileName = "/sh010/v002/comp.mov";
    first.linkedHash = second.hash = "B";
    const RowTexts texts = GetRowTexts(state, first, 72);
    EXPECT_EQ(texts.name + ", " + texts.comparedWith, "comp.mov (v001), comp.mov (v002)");
}

/// Of a class in which everybody brings a "final.mov".
TEST_F(Plans, MissingFilmsWithOneFileNameAreToldApart)
{
    Add("final.mov").remoteInfo.fullPathFileName = "/home/lena/final.mov";
    Add("final.mov").remoteInfo.fullPathFileName = "/home/tim/final.mov";
    EXPECT_EQ(GetRowTexts(state, playList.GetEntry(1), 72).name, "final.mov (tim)");
    EXPECT_EQ(GetRowTexts(state, Add("scene.mov"), 72).name, "scene.mov");
}

TEST_F(Plans, ASequenceStandsForItsMembers)
{
    AddLocated("a.mov").sequenceCrc = "A";
    AddLocated("b.mov").sequenceCrc = "B";
    Add("cut.refB,A.ref");
    EXPECT_EQ(ExpandSequences(playList, {2}), (MovieIndexes{1, 0}));
    EXPECT_EQ(ExpandSequences(playList, {0, 2}), (MovieIndexes{0, 1}));
}

TEST_F(Plans, OnlyTheProgramsOwnCopiesAreProtected)
{
    MovieListEntry& demo = AddLocated("test_video_1.mov");
    EXPECT_FALSE(IsProtected(demo));
    demo.fullPathFileName = GetResourceFolder() + demo.fileName;
    EXPECT_TRUE(IsProtected(demo));
    EXPECT_TRUE(IsProtected(AddLocated("Blackboard.png")));
}

TEST_F(Plans, AsperaFilesOfOneFolderComeTogether)
{
    AddUploaded("sftp://host:33001/in/a.mov");
    AddUploaded("fasp://host/in/b.mov");
    AddUploaded("sftp://host:33001/in/c.mov");
    AddUploaded("fasp://host/in/d.mov");
    AddUploaded("fasp://host/other/e.mov");
    AddUploaded("fasp://host/in/f.mov").uploaded = false;
    AddUploaded("fasp://host/in/g.mov").fullPathFileName = "/films/g.mov";

    std::vector<MovieIndexes> batches;
    for (const DownloadBatch& batch : FormDownloadBatches(playList, playList.GetPlayList()))
        batches.push_back(batch.movies);
    EXPECT_EQ(batches, (std::vector<MovieIndexes>{{0}, {1, 3}, {2}, {4}}));

    DownloadAll();
    ASSERT_EQ(streams.size(), 4);
    EXPECT_EQ(streams[1]->totalBytes, 6'000'000'000);
    EXPECT_EQ(controller->GetTransfers().CountActiveTransfers(), 5);
    DownloadAll();
    EXPECT_EQ(streams.size(), 4) << "all are running";

    // One file of the batch fails while the other goes on. It is fetched again, from its own address.
    streams[1]->SetStatus(1, DataStreamStatus::Error);
    DownloadAll();
    ASSERT_EQ(streams.size(), 5);
    EXPECT_EQ(streams[4]->account->url.fileName, "d.mov");
}

TEST_F(Plans, APackageIsCompletedWithItsMissingFiles)
{
    for (const std::string name : {"a.mov", "b.mov", "c.mov", "other.mov"})
        static_cast<FASPEXAccount&>(*AddUploaded("faspex://host/in/" + name).transferAccount).packageFiles = {
            "/in/a.mov", "/in/b.mov", "/in/c.mov"};
    EXPECT_FALSE(IsPartOfPackage(FormDownloadBatches(playList, {0, 1, 2}).at(0)));
    DownloadBatch batch = FormDownloadBatches(playList, {1}).at(0);
    EXPECT_TRUE(IsPartOfPackage(batch));
    CompletePackage(playList, batch);
    EXPECT_EQ(batch.movies, (MovieIndexes{0, 1, 2}));
    EXPECT_EQ(batch.totalBytes, 9'000'000'000);
}

TEST_F(Plans, UploadsToAsperaGoInThirties)
{
    for (int number = 0; number < 65; ++number)
        AddLocated(std::to_string(number) + ".mov");
    StartUploads(*controller, playList.GetPlayList(), *CreateAccountForURL(URL("fasp://host/in/")));
    std::vector<unsigned> sizes;
    for (const auto& stream : std::exchange(streams, {})) {
        sizes.push_back(stream->GetFileCount());
        stream->Cancel();
    }
    EXPECT_THAT(sizes, ElementsAre(30, 30, 5));

    const auto account = CreateAccountForURL(URL("ftp://host/in/"));
    StartUploads(*controller, playList.GetPlayList(), *account);
    ASSERT_EQ(streams.size(), 65);
    EXPECT_EQ(playList.GetEntry(3).transferAccount->url.GetPath(), "/in/3.mov");
    EXPECT_EQ(playList.GetEntry(4).transferAccount->url.GetPath(), "/in/4.mov");
    EXPECT_EQ(account->url.GetPath(), "/in/");
}

TEST_F(Plans, OnlyUploadsThatStartAreAnnounced)
{
    AddUploaded("ftp://old/a.mov");
    AddLocated("b.mov");
    AddLocated("cut.refA,B.ref");
    StartUploads(*controller, {0, 1, 2}, *CreateAccountForURL(URL("ftp://new/")));
    EXPECT_THAT(std::exchange(communication.lines, {}),
                ElementsAre(StartsWith("SET_ACCOUNT;1;"), StartsWith("SET_URL;1;"), "MOVIE_UNUPLOADED;1"));

    StartUploads(*controller, {0, 1, 2}, *CreateAccountForURL(URL("ftp://third/")));
    EXPECT_THAT(communication.lines, ElementsAre()) << "the upload is still running";
    EXPECT_EQ(playList.GetEntry(0).transferAccount->url.host, "old");
    EXPECT_EQ(playList.GetEntry(1).transferAccount->url.host, "new");
}

/// Else everybody who fetches it is asked whether they want a file with another content.
TEST_F(Plans, AFilmThatWasRenderedAgainIsUploadedAsTheNewOne)
{
    MovieListEntry& item = AddLocated("a.mov");
    item.copy.hash = item.hash;
    item.fullPathFileName = home.Put("a.mov", "half a film");
    const auto account = CreateAccountForURL(URL("ftp://host/"));
    StartUploads(*controller, {0}, *account);
    EXPECT_EQ(item.hash, item.copy.hash) << "it is still being written, which the upload will tell";
    EXPECT_EQ(streams.size(), 1u);

    streams.back()->Cancel();
    home.Put("a.mov", "64 48 96 better");
    std::filesystem::last_write_time(home / "a.mov", {}); // long ago
    StartUploads(*controller, {0}, *account);
    EXPECT_EQ(item.hash, ComputeFileFingerprint(home / "a.mov"));
    EXPECT_EQ(streams.size(), 2u);
}

TEST_F(Plans, UploadsOfTheSameNameDoNotReplaceEachOther)
{
    AddLocated("comp.mov");
    AddLocated("comp.mov").hash = "another shot";
    AddLocated("comp.mov").hash = "a third one";
    MovieListEntry &board = AddLocated("board.tif"), &next = AddLocated("board.tif");
    board.fullHash = "1"; // not compressed, they have one fingerprint
    next.SetContent({board.hash, "2"});
    const auto account = CreateAccountForURL(URL("ftp://host/in/"));
    const auto getNames = [&] {
        std::vector<std::string> names;
        for (const MovieIndex movie : playList.GetPlayList())
            names.push_back(playList.GetEntry(movie).transferAccount->url.fileName);
        return names;
    };
    StartUploads(*controller, {0, 1}, *account);
    StartUploads(*controller, {2}, *account);
    StartUploads(*controller, {3, 4}, *account);
    const std::vector<std::string> names = {"comp.mov", "comp-2.mov", "comp-3.mov", "board.tif",
                                            "board-2.tif"};
    EXPECT_EQ(getNames(), names);

    for (const auto& stream : streams)
        stream->Cancel();
    StartUploads(*controller, {1, 0, 4, 3}, *account);
    EXPECT_EQ(getNames(), names) << "once more";
}

/// Whoever joins would be asked for the server's password at once.
TEST_F(Plans, AnUploadOfATrackersFilmIsNotAnnouncedAsHosted)
{
    AddLocated("a.mov");
    const auto account = CreateAccountForURL(URL("ftp://host/"));
    for (const bool encrypts : {false, true}) {
        account->encryptFiles = encrypts;
        StoredItem(playList, 0).accountHostsMedia = true;
        communication.lines.clear();
        StartUploads(*controller, {0}, *account);
        const auto ofTrackersFilm = std::exchange(communication.lines, {});
        ASSERT_THAT(ofTrackersFilm,
                    testing::Contains(StartsWith(encrypts ? "SET_ENCRYPTED_ACCOUNT;0;" : "SET_ACCOUNT;0;")));

        streams.back()->Cancel();
        StoredItem(playList, 0).accountHostsMedia = false;
        StartUploads(*controller, {0}, *account);
        EXPECT_EQ(communication.lines, ofTrackersFilm);
        streams.back()->Cancel();
    }
}
