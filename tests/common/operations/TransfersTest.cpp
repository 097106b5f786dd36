// Media on its way between this computer and a server, and what follows.
#include "TestSession.h"

#include "common/documents/SessionFile.h"
#include "common/foundations/Encodings.h"
#include "common/operations/Transfers.h"
#include "common/protocol/SignalCentre.h"
#include "common/transfer/AccountArchive.h"
#include "common/transfer/FASPEXAccount.h"
#include "common/transfer/FTPAccount.h"
#include "common/transfer/HTTPAccount.h"
#include "common/transfer/ITransferHost.h"
#include "common/transfer/S3Account.h"

#include <filesystem>
#include <future>

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;

namespace
{

class TransferTest : public TestSession
{
protected:
    TransferTest()
    {
        Preferences::GetInstance()->DefaultDownloadFolder = home / "downloads";
        AddItems(3);
        for (const MovieIndex movie : MovieIndexes{0, 1, 2}) {
            const std::string name = std::string(1, static_cast<char>('a' + movie.ToNumber())) + ".mov";
            Item(movie).fileName = name;
            Item(movie).transferAccount = std::make_shared<FTPAccount>();
            Item(movie).transferAccount->url = URL("ftp://host/" + name);
        }
    }
    /// The name of the file in the download folder.
    std::string Download(MovieIndex movie)
    {
        operations.DownloadMovie(movie);
        return GetFileNameFromPath(streams.back()->files.at(0).localPath);
    }
    void Finish(PretendedTransfer& stream, unsigned file = 0,
                DataStreamStatus status = DataStreamStatus::Finished)
    {
        stream.SetStatus(file, status);
        for (const auto& each : std::vector(streams))
            if (each.get() == &stream)
                for (int time = 0; time < reports; ++time)
                    SignalCentre::GetInstance().DataStreamStatus(each);
    }
    /// A worker reads what has come.
    void Receive(const std::string& content)
    {
        BeginToReceive(content);
        AwaitReading();
    }
    void AwaitReading()
    {
        const auto isRead = [&](MovieIndex movie) { return !state.playList.GetEntry(movie).IsArriving(); };
        const auto areRead = [&] {
            return std::ranges::all_of(state.playList.GetPlayList(), isRead) &&
                   std::ranges::none_of(state.downloads, &MovieListEntry::IsArriving);
        };
        EXPECT_TRUE(WaitFor(areRead));
    }
    void BeginToReceive(const std::string& content)
    {
        home.Put("downloads/" + GetFileNameFromPath(streams.back()->files[0].localPath), content);
        streams.back()->receivedSha1 = ComputeFileSha1(streams.back()->files[0].localPath);
        Clear();
        Finish(*streams.back());
    }

    std::vector<std::shared_ptr<PretendedTransfer>>& streams = session.streams;
    int reports = 2; ///< of each end, which counts once
    const std::string film = "10 10 5 film";
};

} // namespace

TEST_F(TransferTest, DownloadsStayInTheirFolder)
{
    const struct {
        const char *name, *expected;
    } cases[] = {{"../../.profile", ".profile"}, {"..\\x.mov", "x.mov"}, {"a/b.mov", "b.mov"}};
    for (const auto& test : cases) {
        Item(0).fileName = test.name;
        Item(0).transferStream.reset();
        EXPECT_EQ(Download(0), test.expected);
        EXPECT_EQ(GetParentDirectory(streams.back()->files[0].localPath), home / "downloads");
    }
    Item(0).fileName = "..";
    Item(0).transferStream.reset();
    operations.DownloadMovie(0);
    EXPECT_THAT(streams.back()->files, IsEmpty());

    Preferences::GetInstance()->DefaultDownloadFolder = home / "chosen later";
    Download(1);
    EXPECT_EQ(streams.back()->files[0].localPath, home / "chosen later/b.mov");
}

TEST_F(TransferTest, NamesAreTakenOnce)
{
    Item(1).fileName = Item(2).fileName = "a.mov";
    home.Put("downloads/a (2).mov", "is there");
    EXPECT_EQ(Download(0), "a.mov");
    EXPECT_EQ(Download(1), "a (3).mov");
    Item(2).transferAccount->randomNames = true;
    const std::string name = Download(2);
    EXPECT_EQ(name.size(), 28u);
    EXPECT_TRUE(name.ends_with(".mov"));
}

/// Somebody's own copy, or a colleague's in a shared folder, may lie under the name of a failed download.
TEST_F(TransferTest, OnlyWhatHasArrivedIsDeletedAtTheEnd)
{
    for (const MovieIndex movie : MovieIndexes{0, 1, 2})
        Item(movie).transferAccount->autoDeleteDownload = true;
    Download(0);
    home.Put("downloads/a.mov.part", "half");
    Finish(*streams.back(), 0, DataStreamStatus::Error);
    home.Put("downloads/a.mov", film);
    Download(1);
    Receive(film);
    Download(2);
    Receive("an error page");
    home.Put("downloads/c.mov", film);
    session.temporaryDownloads.DeleteAll();
    EXPECT_THAT(ListDirectory(home / "downloads"),
                testing::UnorderedElementsAre(home / "downloads/a.mov", home / "downloads/c.mov"));
}

TEST_F(TransferTest, TheProgressCountsFilesThatStillWait)
{
    home.Put("up.mov", film);
    Item(0).remoteInfo.fileSize = 1000;
    Download(0);
    EXPECT_EQ(streams.back()->totalBytes, 1000u);
    for (const MovieIndex movie : MovieIndexes{1, 2}) {
        Item(movie).fullPathFileName = home / "up.mov";
        Item(movie).fileSize = 500;
    }
    operations.UploadMovies(Item(1).transferAccount, {1, 2});
    EXPECT_EQ(streams.back()->totalBytes, 1000u);
}

TEST_F(TransferTest, StartsOnceAndAgainAfterAnEnd)
{
    Download(0);
    operations.DownloadMovie(0);
    EXPECT_EQ(streams.size(), 1u);
    EXPECT_TRUE(operations.HasTransfersInProgress());
    Finish(*streams[0], 0, DataStreamStatus::Error);
    EXPECT_FALSE(operations.HasTransfersInProgress());
    Download(0);
    EXPECT_EQ(streams.size(), 2u);
}

TEST_F(TransferTest, ADownloadThatWaitsForItsTurnFollowsTheItemsNewAddress)
{
    Item(0).transferAccount = std::make_shared<HTTPAccount>();
    Item(0).transferAccount->url = URL("https://host/a.mov?signature=old");
    Download(0);
    const auto receive = [&](const char* address) {
        const auto account = std::make_shared<HTTPAccount>();
        account->url = URL(address);
        SignalCentre::GetInstance().SetAccount("key@rooms", 0, WriteAccount(account));
    };
    receive("https://host/a.mov?signature=new");
    EXPECT_EQ(streams.size(), 1u) << "it is being transferred";

    streams[0]->SetStatus(0, DataStreamStatus::Waiting);
    receive("https://host/a.mov?signature=new");
    EXPECT_EQ(streams.size(), 1u) << "the address is the same";
    receive("https://host/a.mov?signature=newest");
    ASSERT_EQ(streams.size(), 2u);
    EXPECT_EQ(streams[0]->GetStatus(0), DataStreamStatus::Cancelled);
    EXPECT_EQ(streams[1]->account->url.query, "signature=newest");
    EXPECT_EQ(GetFileNameFromPath(streams[1]->GetLocalPath(0)), "a.mov");
}

/// The history of a room names all addresses that an item has had, and links that have run out among them.
TEST_F(TransferTest, WhoeverJoinsFetchesMediaFromWhereItIsByNow)
{
    state.phase = SessionPhase::Replaying;
    state.isOwner = false;
    for (const char* const signature : {"old", "new"}) {
        const auto account = std::make_shared<HTTPAccount>();
        account->url = URL("https://host/a.mov?signature=" + std::string(signature));
        account->hostsMedia = true;
        SignalCentre::GetInstance().SetAccount("key@rooms", 0, WriteAccount(account));
    }
    EXPECT_THAT(streams, IsEmpty());
    SignalCentre::GetInstance().ReplayStop("key@rooms");
    ASSERT_TRUE(WaitFor([&] { return streams.size() == 1; }));
    EXPECT_EQ(streams[0]->account->url.query, "signature=new");
}

TEST_F(TransferTest, ADownloadBecomesTheItemsFile)
{
    home.Put("theirs", film);
    Item(0).hash = ComputeFileFingerprint(home / "theirs");
    state.currentMovieIndex = 0;
    Download(0);
    Receive(film);
    EXPECT_EQ(Item(0).fullPathFileName, home / "downloads/a.mov");
    EXPECT_THAT(Sent(), ElementsAre("MOVIE_LOCATED;0", "MOVIE_UPLOADED;0"));
    RunQueue();
    EXPECT_EQ(view.media, home / "downloads/a.mov");
}

/// As a picture of several passes does, at the finished one.
TEST_F(TransferTest, AnItemThatNobodyHasLookedAtBeginsWhereItsDownloadDoes)
{
    struct : IMediaProbe {
        bool Probe(const std::string&, MovieListEntry& item) override
        {
            item.mediaKind = MediaKind_Exr;
            item.lastDisplayedFrame = 2;
            return true;
        }
    } passes;
    session.probe.realProbe = &passes;
    home.Put("theirs", film);
    Item(0).hash = ComputeFileFingerprint(home / "theirs");
    Download(0);
    Receive(film);
    EXPECT_EQ(Item(0).lastDisplayedFrame, 2);
}

TEST_F(TransferTest, ADownloadWaitsForAWorkerToTellItFromAnotherFilm)
{
    home.Put("own.mov", film);
    Item(1).fullPathFileName = home / "own.mov";
    Item(0).hash = Item(1).hash = ComputeFileFingerprint(home / "own.mov");
    Download(0);
    BeginToReceive(film);
    EXPECT_EQ(state.playList.GetPlayListSize(), 3);
    const auto isRemoved = [&] { return !state.playList.IsMovieIndexValid(0); };
    EXPECT_TRUE(GuiQueue::RunUntil(isRemoved, std::chrono::seconds(30))) << "it is the same film";
}

TEST_F(TransferTest, FilmsThatArriveAreReadBesideTheSession)
{
    std::promise<void> diskAnswers;
    session.probe.onProbe = [answered = diskAnswers.get_future().share()] {
        ASSERT_FALSE(IsGuiThread());
        answered.wait();
    };
    home.Put("theirs", film);
    Item(0).hash = ComputeFileFingerprint(home / "theirs");
    Download(0);
    BeginToReceive(film);
    EXPECT_EQ(Item(0).fullPathFileName, "");
    operations.DownloadMovie(0);
    EXPECT_EQ(streams.size(), 1u) << "it is here already";
    Download(1);
    BeginToReceive("another one");
    EXPECT_TRUE(operations.HasTransfersInProgress()) << "off line the keys would be missing";
    operations.AddRemoteMovie("new.mov", std::make_shared<FTPAccount>(), {});
    BeginToReceive(film + " of somebody else");
    EXPECT_THAT(controller.GetTransfers().GetDataStreams(true),
                ElementsAre(streams[2], streams[0], streams[1]))
        << "the session would be left without them";
    Item(1).transferStream.reset(); // the user has found another file for it

    diskAnswers.set_value();
    const auto areAllThere = [&] { return !operations.HasTransfersInProgress(); };
    EXPECT_TRUE(GuiQueue::RunUntil(areAllThere, std::chrono::seconds(30)));
    EXPECT_EQ(Item(0).fullPathFileName, home / "downloads/a.mov");
    EXPECT_EQ(Item(1).fullPathFileName, "");
    EXPECT_THAT(Sent(), Contains(StartsWith("REGISTER_MOVIES_V13;1;")));
    EXPECT_EQ(session.probe.count, 3) << "each was read once";
}

TEST_F(TransferTest, TheWindowHearsOfTheEndOfADownloadThatBringsNothing)
{
    const auto isTold = [&] { return std::ranges::count(view.changes, SessionChange::Playlist) > 0; };
    Download(0);
    BeginToReceive(film);
    EXPECT_FALSE(isTold());
    EXPECT_TRUE(GuiQueue::RunUntil(isTold, std::chrono::seconds(30))) << "it still says \"Downloading\"";
    EXPECT_EQ(view.Count("ConfirmDifferentContent"), 1);

    operations.AddRemoteMovie("new.mov", std::make_shared<FTPAccount>(), {});
    BeginToReceive("a page");
    EXPECT_TRUE(GuiQueue::RunUntil(isTold, std::chrono::seconds(30))) << "it still says \"1 Transfer\"";
    EXPECT_FALSE(operations.HasTransfersInProgress());
}

TEST_F(TransferTest, ADownloadThatIsStillComparedEndsWithItsSession)
{
    reports = 1; // a second one may come after the comparison
    for (const bool ends : {false, true}) {
        SCOPED_TRACE(ends);
        const std::string content = film + (ends ? "2" : "1"), name = ends ? "2.mov" : "1.mov";
        home.Put(name, content);
        Item(0).fullPathFileName = home / name;
        Item(0).hash = ComputeFileFingerprint(home / name);
        Item(0).fullHash.clear();
        operations.AddRemoteMovie("new.mov", std::make_shared<FTPAccount>(), {});
        BeginToReceive(content);
        controller.GetTransfers().PurgeEndedDownloads(); // the list of transfers is closed
        if (ends)
            controller.GetTransfers().CancelDownloads();
        const auto isTold = [&] { return view.Was("NotAdded "); };
        EXPECT_EQ(GuiQueue::RunUntil(isTold, std::chrono::seconds(ends ? 2 : 30)), !ends);
    }
}

TEST_F(TransferTest, CopiesThatArriveBesideAnOpenBoxAreToldTogether)
{
    home.Put("own.mov", film);
    Item(2).fullPathFileName = home / "own.mov";
    Say("NEW_MOVIES_V13;1;9/3/\"d\"/16##d");
    Say("PLAYLIST;4;0;1;2;3");
    for (const MovieIndex movie : MovieIndexes{0, 1, 2})
        Item(movie).hash = ComputeFileFingerprint(home / "own.mov");
    Item(3).transferAccount = Item(0).transferAccount;
    view.onQuestion = [this] {
        for (const MovieIndex movie : MovieIndexes{0, 1}) {
            Download(movie);
            Receive(film);
        }
    };
    Download(3);
    Receive("10 10 5 something else");
    EXPECT_THAT(view.calls, ElementsAre("The file a.mov and 1 more already exist in the playlist, and will "
                                        "have to be removed."));
}

TEST_F(TransferTest, OtherContentIsAskedAboutOnce)
{
    Download(0);
    Receive(film);
    EXPECT_EQ(view.Count("ConfirmDifferentContent"), 1);
    EXPECT_EQ(Item(0).fullPathFileName, "");
    EXPECT_THAT(Sent(), IsEmpty());

    view.differentContent = DifferentContent::OnlyForThisUser;
    Download(0);
    Receive(film);
    EXPECT_EQ(Item(0).fullPathFileName, streams.back()->files[0].localPath);
    EXPECT_EQ(Item(0).hash, "#a") << "the session's item stays what it is";

    Item(1).transferAccount->skipContentCheck = true;
    Item(1).uploaded = true;
    Download(1);
    Receive(film + " enciphered");
    EXPECT_FALSE(view.Was("ConfirmDifferentContent"));
    EXPECT_TRUE(Item(1).uploaded);
    EXPECT_NE(Item(1).fullPathFileName, "");
}

TEST_F(TransferTest, QuestionsAboutDownloadsComeOneAfterTheOther)
{
    for (const MovieIndex movie : MovieIndexes{0, 1, 2})
        Download(movie);
    for (const auto& stream : streams)
        home.Put("downloads/" + GetFileNameFromPath(stream->files[0].localPath), film);
    view.differentContent = DifferentContent::OnlyForThisUser;
    int open = 0;
    view.onQuestion = [&] {
        EXPECT_EQ(++open, 1);
        if (view.Count("ConfirmDifferentContent") == 1) {
            Finish(*streams[1]);
            Finish(*streams[2]);
            AwaitReading();
            Item(2).transferStream.reset(); // the user has found another file for it
        }
        --open;
    };
    Clear();
    Finish(*streams[0]);
    AwaitReading();
    EXPECT_EQ(view.Count("ConfirmDifferentContent"), 2);
    EXPECT_NE(Item(1).fullPathFileName, "");
    EXPECT_EQ(Item(2).fullPathFileName, "");
}

TEST_F(TransferTest, AnEncipheredUploadOfAnotherSizeIsNotTakenUnasked)
{
    const auto s3 = std::make_shared<S3Account>();
    s3->hostsMedia = true;
    Item(2).transferAccount = s3;
    const struct {
        MovieIndex movie;
        int missingBytes;
    } cases[] = {{0, 1}, {1, -1}, {2, -1}};
    for (const auto& [movie, missingBytes] : cases) {
        Item(movie).remoteInfo.fileSize = static_cast<int64_t>(film.size()) + missingBytes;
        Item(movie).transferAccount->skipContentCheck = true;
        Download(movie);
        Receive(film);
        EXPECT_TRUE(view.Was("ConfirmDifferentContent"));
        EXPECT_EQ(Item(movie).fullPathFileName, "");
    }
}

TEST_F(TransferTest, ATrackersFilmThatIsUploadedEncipheredNoLongerCountsAsHosted)
{
    Item(0).fullPathFileName = home / "a.mov";
    Item(0).accountHostsMedia = Item(0).transferAccount->encryptFiles = true;
    operations.UploadMovies(Item(0).transferAccount, {0});
    Finish(*streams.back());
    EXPECT_FALSE(state.playList.GetEntry(0).accountHostsMedia);
}

/// A new session has other keys. Its guests would fetch whole films that nobody can read.
TEST_F(TransferTest, EncipheredUploadsEndWithTheKeysOfTheirSession)
{
    state.encryptionKeys.Set({"vector", "key"});
    for (const MovieIndex movie : MovieIndexes{0, 1, 2})
        Item(movie).uploaded = true;
    Item(0).transferAccount->encryptFiles = true;
    Item(2).transferAccount = CreateAccountForURL(URL("https://tracker/c.mov"));
    Item(2).transferAccount->encryptFiles = true; // on this computer alone
    operations.WithdrawEncryptedMedia();
    EXPECT_FALSE(Item(0).uploaded);
    EXPECT_TRUE(Item(0).transferAccount->url.IsEmpty());
    EXPECT_TRUE(Item(1).uploaded && Item(2).uploaded);
}

TEST_F(TransferTest, WhatCannotBePlayedIsAnError)
{
    Download(0);
    Receive("an error page");
    EXPECT_FALSE(FileExists(home / "downloads/a.mov"));
    EXPECT_EQ(Item(0).fullPathFileName, "");
    EXPECT_EQ(streams.back()->files[0].status, DataStreamStatus::Error);
    EXPECT_THAT(streams.back()->errorText, StartsWith("This is not a valid file"));
    EXPECT_THAT(Sent(), ElementsAre("MOVIE_UNLOCATED;0"));
}

TEST_F(TransferTest, ASecondCopyLeavesTheSession)
{
    home.Put("mine.mov", film);
    Item(1).fullPathFileName = home / "mine.mov";
    Item(0).hash = Item(1).hash = ComputeFileFingerprint(home / "mine.mov");
    Download(0);
    Receive(film);
    EXPECT_FALSE(state.playList.IsMovieIndexValid(0));
    EXPECT_THAT(Sent(), Contains("REMOVE_MOVIE;0"));
    EXPECT_TRUE(view.Was("The file a.mov already exists in the playlist, and will have to be removed."));
}

/// Else nobody could send notes back to a version that the session has from elsewhere. Whoever has fetched it
/// first removes it, and only the one who has added it knows what the tracker calls it.
TEST_F(TransferTest, ASecondCopyPassesOnWhatATrackerCallsIt)
{
    home.Put("mine.mov", film);
    const std::string hash = ComputeFileFingerprint(home / "mine.mov");
    Item(1).fullPathFileName = home / "mine.mov";
    Item(1).hash = hash;
    Item(0).hash = "";
    Item(0).trackerIds.nimDailiesId = Item(0).trackerIds.nimTaskId = 402;
    Download(0);
    Receive(film);
    EXPECT_THAT(Sent(), ElementsAre(StartsWith("MOVIE_HASH;0;16#" + hash), "REMOVE_MOVIE;0"));
    EXPECT_EQ(Item(1).trackerIds.nimTaskId, 402);

    Item(2).hash = "";
    Item(2).trackerIds.ftrackAssetVersionId = "version";
    Say("MOVIE_HASH;2;16#" + hash + ";undefined");
    Say("PLAYLIST;1;1");
    EXPECT_FALSE(state.playList.IsMovieIndexValid(2));
    EXPECT_EQ(Item(1).trackerIds.ftrackAssetVersionId, "version");
}

/// Two versions of a shot: the notes on the second one would go to the first.
TEST_F(TransferTest, AFilmThatOnlyBeginsLikeTheRemovedOneIsNotTakenForItByTrackers)
{
    for (MovieListEntry* const item : {&Item(0), &Item(1)}) {
        item->hash = "1234";
        item->codecName = "VC3/DNxHD";
    }
    Item(0).trackerIds.nimDailiesId = 402;
    operations.RemoveMovie(0);
    EXPECT_EQ(Item(1).trackerIds.nimDailiesId, -1);
}

TEST_F(TransferTest, ASecondCopyStaysForTheSakeOfItsDrawingsAndOfTheRightsOfGuests)
{
    home.Put("mine.mov", film);
    Item(1).fullPathFileName = home / "mine.mov";
    Item(0).hash = Item(1).hash = Item(2).hash = ComputeFileFingerprint(home / "mine.mov");
    state.GetDisplayStore()->SetMovieMarker(0, FrameMarker(ben, "too dark", "Label"));
    Download(0);
    Receive(film);
    EXPECT_EQ(Item(0).fullPathFileName, home / "downloads/a.mov");
    state.isOwner = false;
    state.guestsLocked = true;
    Download(2);
    Receive(film);
    EXPECT_EQ(Item(2).fullPathFileName, home / "downloads/c.mov");
    EXPECT_THAT(Sent(), testing::Not(Contains(StartsWith("REMOVE_MOVIE"))));
}

TEST_F(TransferTest, ADownloadThatFailsLeavesTheOthersTheirComparison)
{
    operations.LinkMovies(1, 0);
    Download(0);
    Receive("an error page");
    EXPECT_THAT(Sent(), ElementsAre("MOVIE_UNLOCATED;0"));
    EXPECT_EQ(Item(1).linkedHash, Item(0).hash);
}

TEST_F(TransferTest, RemoteMediaIsAddedWhenItHasArrived)
{
    const auto account = std::make_shared<FTPAccount>();
    account->url = URL("ftp://host/reel/new.mov");
    EXPECT_TRUE(operations.AddRemoteMovie("new.mov", account, {}));
    EXPECT_EQ(controller.GetTransfers().GetDataStreams().size(), 1u);
    EXPECT_THAT(Sent(), IsEmpty());
    Receive(film);
    ASSERT_EQ(Sent().size(), 1u);
    EXPECT_THAT(Sent()[0], StartsWith("REGISTER_MOVIES_V13;1;"));

    Item(0).transferAccount = account;
    Item(0).fullPathFileName = "new.mov";
    EXPECT_FALSE(operations.AddRemoteMovie("new.mov", account, {}));

    const auto other = std::make_shared<FTPAccount>();
    other->url = URL("ftp://host/reel/other.mov");
    EXPECT_TRUE(operations.AddRemoteMovie("other.mov", other, {}));
    streams.back()->errorText = "The server is gone";
    Finish(*streams.back(), 0, DataStreamStatus::Error);
    GuiQueue::RunUntil([&] { return view.Was("other.mov: The server is gone."); }, std::chrono::seconds(10));
    EXPECT_EQ(view.Count("other.mov: The server is gone."), 1);

    EXPECT_TRUE(operations.AddRemoteMovie("x.mov", CreateAccountForURL(URL("s3://reels/x.mov")), {}));
    Finish(*streams.back(), 0, DataStreamStatus::UnAuthorised);
    const std::string refused = "x.mov: The server refuses access.";
    EXPECT_TRUE(GuiQueue::RunUntil([&] { return view.Was(refused); }, std::chrono::seconds(10)));

    EXPECT_TRUE(operations.AddRemoteMovie("page.mov", CreateAccountForURL(URL("http://host/page.mov")), {}));
    Receive("a page");
    EXPECT_FALSE(FileExists(home / "downloads/page.mov")) << "the next try would be called page (2).mov";
}

/// The list of transfers is closed just when the download has ended.
TEST_F(TransferTest, ADownloadIsForgottenOnlyAfterItsFileWasTaken)
{
    EXPECT_TRUE(operations.AddRemoteMovie("new.mov", std::make_shared<FTPAccount>(), {}));
    EXPECT_TRUE(operations.HasTransfersInProgress());
    streams.back()->SetStatus(0, DataStreamStatus::Finished);
    controller.GetTransfers().PurgeEndedDownloads();
    Receive(film);
    EXPECT_THAT(Sent(), Contains(StartsWith("REGISTER_MOVIES_V13;1;")));
    controller.GetTransfers().PurgeEndedDownloads();
    EXPECT_THAT(controller.GetTransfers().GetDataStreams(), IsEmpty());
}

TEST_F(TransferTest, WhatAGuestHasDownloadedStaysOutAfterTheyWereLockedOut)
{
    state.phase = SessionPhase::Live;
    state.isOwner = false;
    EXPECT_TRUE(operations.AddRemoteMovie("new.mov", std::make_shared<FTPAccount>(), {}));
    state.guestsLocked = true;
    Receive(film);
    EXPECT_THAT(Sent(), IsEmpty());
    EXPECT_TRUE(FileExists(home / "downloads/new.mov"));
    EXPECT_THAT(view.status, StartsWith("Nothing was added"));
}

TEST_F(TransferTest, UploadsAreAnnounced)
{
    home.Put("a.mov", film);
    operations.UploadMovies(Item(0).transferAccount, {0});
    EXPECT_THAT(streams.back()->files, IsEmpty()) << "there is none here";
    Item(0).fullPathFileName = home / "a.mov";
    Item(0).mediaKind = MediaKind_EncryptedExr;
    operations.UploadMovies(Item(0).transferAccount, {0});
    EXPECT_TRUE(streams.back()->files.at(0).enciphered);
    EXPECT_THAT(Sent(), IsEmpty());
    Finish(*streams.back());
    ASSERT_EQ(Sent().size(), 3u);
    EXPECT_THAT(Sent(),
                ElementsAre(StartsWith("SET_ACCOUNT;0;"), StartsWith("SET_URL;0;"), "MOVIE_UPLOADED;0"));
}

/// Other uploads may go first, for hours.
TEST_F(TransferTest, AFilmThatIsRenderedAgainBeforeItsUploadBeginsIsAnnouncedAsTheNewOne)
{
    Item(0).SetFullPath(home.Put("a.mov", film));
    Item(0).ComputeHash();
    operations.UploadMovies(Item(0).transferAccount, {0});
    home.Put("a.mov", film + " better");
    std::filesystem::last_write_time(home / "a.mov", {}); // long ago
    Finish(*streams.back());
    const auto told =
        std::ranges::find(Sent(), "MOVIE_HASH;0;16#" + ComputeFileFingerprint(home / "a.mov") + ";undefined");
    EXPECT_EQ(std::count(told, Sent().end(), "MOVIE_UPLOADED;0"), 1)
        << "else everybody who fetches it is asked whether they want other content";
    EXPECT_EQ(Sent().back(), "MOVIE_UPLOADED;0");
}

/// The others go on fetching it from where it is.
TEST_F(TransferTest, AFileThatIsOnAServerKeepsItsPlaceUntilAnotherUploadHasEnded)
{
    home.Put("a.mov", film);
    Item(0).fullPathFileName = home / "a.mov";
    Item(0).uploaded = true;
    const std::shared_ptr<FileTransferAccount> other = CreateAccountForURL(URL("ftp://other/a.mov"));
    for (const DataStreamStatus end :
         {DataStreamStatus::Cancelled, DataStreamStatus::UnAuthorised, DataStreamStatus::Error}) {
        operations.UploadMovies(other, {0});
        Finish(*streams.back(), 0, DataStreamStatus::Transferring);
        Finish(*streams.back(), 0, end);
        EXPECT_EQ(Item(0).transferAccount->url.host, "host");
        EXPECT_TRUE(Item(0).uploaded);
    }
    EXPECT_THAT(Sent(), IsEmpty());

    operations.UploadMovies(other, {0});
    Say("MOVIE_UPLOADED;0"); // somebody has fetched it from there
    Finish(*streams.back());
    EXPECT_EQ(Item(0).transferAccount->url.host, "other");
    EXPECT_THAT(Sent(),
                ElementsAre(StartsWith("SET_ACCOUNT;0;"), StartsWith("SET_URL;0;"), "MOVIE_UPLOADED;0"));

    Clear();
    for (const bool isFormerKept : {true, false}) {
        operations.UploadMovies(other->Clone(), {0});
        EXPECT_THAT(Sent(), IsEmpty());
        streams.back()->isFormerKept = isFormerKept;
        Finish(*streams.back(), 0, DataStreamStatus::Transferring);
        if (isFormerKept)
            Finish(*streams.back(), 0, DataStreamStatus::Error);
        EXPECT_EQ(Item(0).uploaded, isFormerKept);
    }
    EXPECT_THAT(Sent(), ElementsAre("MOVIE_UNUPLOADED;0")) << "the file is being replaced";

    Clear();
    Say("MOVIE_UPLOADED;0");
    EXPECT_THAT(Sent(), ElementsAre("MOVIE_UNUPLOADED;0")) << "also while a colleague's upload of it ends";
    EXPECT_FALSE(Item(0).uploaded);
}

/// Somebody has uploaded the right version of what everybody had already.
TEST_F(TransferTest, ADownloadTakesThePlaceOfFormerPictures)
{
    Item(0).fullPathFileName = home.Put("former/a.mov", "10 10 5 former");
    Item(0).copy = {{ComputeFileFingerprint(home / "former/a.mov"), ""}};
    Item(0).hash = ComputeFileFingerprint(home.Put("sent", film));
    Download(0);
    Receive("an error page");
    EXPECT_EQ(Item(0).fullPathFileName, home / "former/a.mov");
    EXPECT_THAT(Sent(), IsEmpty());

    Item(0).transferStream.reset();
    Download(0);
    Receive(film);
    EXPECT_EQ(Item(0).fullPathFileName, home / "downloads/a.mov");
    EXPECT_TRUE(Item(0).HasSharedMedia());
    EXPECT_THAT(Sent(), Contains("MOVIE_LOCATED;0"));
}

/// As for those who lack the file.
TEST_F(TransferTest, NewPicturesOnS3ComeByThemselves)
{
    Item(0).fullPathFileName = home.Put("former/a.mov", "10 10 5 former");
    Item(0).copy = {{"of the former pictures", ""}};
    const auto account = CreateAccountForURL(URL("s3://films/a.mov"));
    account->hostsMedia = true;
    SignalCentre::GetInstance().SetAccount("key@rooms", 0, WriteAccount(account));
    EXPECT_THAT(streams, IsEmpty()) << "they are still on their way";
    Say("MOVIE_UPLOADED;0");
    EXPECT_EQ(streams.size(), 1u);
}

/// A film that everybody has fetched from a tracker, and that an artist replaces there.
class ReplacedFilm : public TransferTest
{
protected:
    ReplacedFilm()
    {
        TakeAddress("https://tracker/1/a.mov");
        Item(0).uploaded = true;
        Item(0).fullPathFileName = home.Put("former/a.mov", film);
        Item(0).copy = {ReadMediaContent(home / "former/a.mov")};
        Item(0).SetContent(Item(0).copy);
    }
    void TakeAddress(const char* address)
    {
        const auto account = CreateAccountForURL(URL(address));
        account->hostsMedia = true;
        SignalCentre::GetInstance().SetAccount("key@rooms", 0, WriteAccount(account));
    }
    bool WaitForStatus(const std::string& text)
    {
        return WaitFor([&] {
            controller.GetStatusText().SetStatusText("");
            return view.status == text;
        });
    }

    const std::string replacement = "10 10 7 better",
                      hash = ComputeFileFingerprint(home.Put("replacement", replacement)),
                      tellsHash = "MOVIE_HASH;0;16#" + hash + ";undefined";
};

TEST_F(ReplacedFilm, IsToldByWhoeverFetchesItFirst)
{
    for (const std::string& content :
         {replacement, replacement + " still", film}) { // the artist thinks again
        if (content.ends_with("still"))                 // who has just joined
            Item(0).fullPathFileName.clear();
        Item(0).transferStream.reset();
        Download(0);
        Receive(content);
        const std::string path = streams.back()->files[0].localPath;
        ASSERT_TRUE(WaitFor([&] { return Item(0).fullPathFileName == path && Item(0).HasSharedMedia(); }));
        EXPECT_EQ(Item(0).GetWholeFrameCount(), content == film ? 5 : 7);
        const auto told = std::ranges::find_if(
            Sent(), [](const std::string& line) { return line.starts_with("MOVIE_HASH;0;"); });
        EXPECT_NE(told, Sent().end());
        EXPECT_EQ(std::count(told, Sent().end(), "MOVIE_UPLOADED;0"), 1) << "then the others fetch it";
        EXPECT_TRUE(Item(0).uploaded);
        EXPECT_FALSE(view.Was("ConfirmDifferentContent"));
    }
}

TEST_F(ReplacedFilm, IsFetchedByWhoeverHearsOfIt)
{
    for (const bool isOwnItem : {false, true}) {
        Item(0).transferAccount->hostsMedia = !isOwnItem;
        Item(0).accountHostsMedia = isOwnItem;
        Item(0).transferStream.reset();
        Item(0).SetContent(Item(0).copy);
        Item(0).usersWhoHaveLocatedThis.insert(own);
        const size_t before = streams.size();
        Say(tellsHash);
        Say("MOVIE_UNUPLOADED;0");
        if (isOwnItem) { // the line below can also come while the new one is still looked for here
            ASSERT_TRUE(WaitFor([&] { return !Item(0).usersWhoHaveLocatedThis.contains(own); }));
            EXPECT_EQ(streams.size(), before) << "the tracker may still have the former one";
        }
        Say("MOVIE_UPLOADED;0");
        EXPECT_TRUE(WaitFor([&] { return streams.size() == before + 1; }));
        EXPECT_THAT(view.status, testing::HasSubstr("newer copy of a.mov"));
    }
    Receive(replacement);
    EXPECT_EQ(Item(0).fullPathFileName, streams.back()->files[0].localPath);
    EXPECT_TRUE(Item(0).HasSharedMedia());
    EXPECT_THAT(Sent(), Contains("MOVIE_LOCATED;0"));
    EXPECT_THAT(Sent(), Not(Contains(StartsWith("MOVIE_HASH;"))));
}

/// With another sound mix, only the whole file is another one.
TEST_F(ReplacedFilm, IsToldWhenItHasTheFingerprintOfTheFormerOne)
{
    const auto mix = [](const char* sound) {
        return "10 10 5 " + std::string(2000, ' ') + sound + std::string(2000, ' ');
    };
    Item(0).copy = {ReadMediaContent(home.Put("former/a.mov", mix("a")))};
    Item(0).copy.fullHash = ComputeFileSha1(home / "former/a.mov");
    Item(0).SetContent(Item(0).copy);
    Download(0);
    const std::string whole = ComputeFileSha1(home.Put("replacement", mix("b")));
    streams.back()->receivedSha1 = whole;
    Receive(mix("b"));
    ASSERT_TRUE(WaitFor([&] { return Item(0).fullPathFileName == streams.back()->files[0].localPath; }));
    EXPECT_EQ(Item(0).fullHash, whole);
    EXPECT_TRUE(Item(0).HasSharedMedia() && Item(0).uploaded);
    EXPECT_THAT(Sent(), Contains(StartsWith("MOVIE_HASH;0;")));
}

TEST_F(ReplacedFilm, IsToldToAGuestWhoMayNotTellTheOthers)
{
    state.isOwner = false;
    state.guestsLocked = true;
    state.currentMovieIndex = 0;
    Item(0).fullPathFileName.clear();
    Download(0);
    Receive(replacement);
    EXPECT_TRUE(WaitForStatus("Your copy of this media file differs from that of the others."));
    TakeAddress("https://tracker/1/a.mov?signed=anew");
    EXPECT_EQ(streams.size(), 1u) << "it is here";
    EXPECT_THAT(Sent(), Not(Contains(testing::AnyOf(StartsWith("MOVIE_HASH"), "MOVIE_LOCATED;0",
                                                    "MOVIE_UPLOADED;0"))));
}

/// A proxy in between that keeps the former one, or a watermark for each user: if both told the other what
/// they get, neither would ever come to an end.
TEST_F(ReplacedFilm, IsNotToldAgainByWhoeverGetsAnotherOneThanTheColleagueWhoToldIt)
{
    state.currentMovieIndex = 0;
    Item(0).transferStream.reset();
    for (const std::string& content : {film, std::string("10 10 7 for this user")}) {
        const size_t before = streams.size();
        Say(tellsHash);
        Say("MOVIE_UNUPLOADED;0");
        Say("MOVIE_UPLOADED;0");
        ASSERT_TRUE(WaitFor([&] { return streams.size() == before + 1; }));
        Receive(content);
        EXPECT_TRUE(WaitForStatus("Your copy of this media file differs from that of the others."));
        EXPECT_EQ(Item(0).fullPathFileName, streams.back()->files[0].localPath);
        EXPECT_EQ(Item(0).hash, hash);
        TakeAddress("https://tracker/1/a.mov?signed=anew");
        EXPECT_EQ(streams.size(), before + 1) << "it would be the same again";
    }
    EXPECT_THAT(Sent(), Not(Contains(testing::AnyOf(StartsWith("MOVIE_HASH"), "MOVIE_UPLOADED;0"))));
    EXPECT_FALSE(view.Was("ConfirmDifferentContent"));
}

/// The link to the former one is still good.
TEST_F(ReplacedFilm, IsFetchedByWhoeverWasFetchingTheFormerOne)
{
    Item(0).fullPathFileName.clear();
    Download(0);
    Say(tellsHash);
    TakeAddress("https://tracker/2/a.mov");
    Say("MOVIE_UPLOADED;0");
    ASSERT_EQ(streams.size(), 1u);
    Receive(film);
    ASSERT_EQ(streams.size(), 2u);
    Receive(replacement);
    EXPECT_TRUE(Item(0).HasSharedMedia());
    EXPECT_FALSE(view.Was("ConfirmDifferentContent"));
}

/// A colleague has rendered it again on a disk that is not here.
TEST_F(ReplacedFilm, TheFormerOneIsNotTakenForANewerOne)
{
    state.currentMovieIndex = 0;
    Item(0).fullPathFileName.clear();
    Say(tellsHash);
    Say("MOVIE_UNUPLOADED;0");
    Download(0);
    Receive(film);
    EXPECT_EQ(Item(0).hash, hash);
    EXPECT_TRUE(WaitForStatus("Your copy of this media file differs from that of the others."));
    EXPECT_THAT(Sent(), IsEmpty());
}

/// Whoever opens yesterday's session signs its links anew while the others are already fetching.
TEST_F(TransferTest, ADownloadWhoseLinkHasRunOutTakesTheNewOne)
{
    const auto receive = [&](const char* address) {
        const auto account = CreateAccountForURL(URL(address));
        account->hostsMedia = true;
        SignalCentre::GetInstance().SetAccount("key@rooms", 0, WriteAccount(account));
    };
    receive("s3://films/a.mov?Expires=1");
    ASSERT_TRUE(WaitFor([&] { return streams.size() == 1; })) << "it is looked for on this computer first";
    receive("s3://films/a.mov?Expires=2");
    Finish(*streams[0], 0, DataStreamStatus::UnAuthorised);
    ASSERT_EQ(streams.size(), 2u);
    Finish(*streams[1], 0, DataStreamStatus::UnAuthorised);
    EXPECT_EQ(streams.size(), 2u) << "there is no newer one";
}

/// The agency may not reach the studio's tracker, and gets the film by FTP.
TEST_F(TransferTest, ADownloadThatFailsGoesOnFromWhereTheFileWasUploadedMeanwhile)
{
    Item(0).transferAccount = CreateAccountForURL(URL("https://tracker/a.mov"));
    Item(0).uploaded = true;
    Download(0);
    SignalCentre::GetInstance().SetAccount("key@rooms", 0,
                                           WriteAccount(CreateAccountForURL(URL("ftp://host/films/a.mov"))));
    EXPECT_EQ(streams.size(), 1u) << "it may still come";
    Finish(*streams[0], 0, DataStreamStatus::Error);
    ASSERT_EQ(streams.size(), 2u);
    EXPECT_EQ(streams[1]->account->url.host, "host");
    Finish(*streams[1], 0, DataStreamStatus::Error);
    EXPECT_EQ(streams.size(), 2u) << "it is nowhere else";
}

TEST_F(TransferTest, ADownloadSaysNothingAboutAnotherAddress)
{
    for (const MovieIndex movie : MovieIndexes{0, 1}) {
        const std::string scheme = movie == 0 ? "ftp" : "http";
        Item(movie).transferAccount = CreateAccountForURL(URL(scheme + "://host/film.mov"));
        Item(movie).hash.clear();
        Download(movie);
        SignalCentre::GetInstance().SetAccount(
            "key@rooms", movie, WriteAccount(CreateAccountForURL(URL(scheme + "://other/film.mov"))));
        Receive("10 10 5 " + scheme);
        EXPECT_EQ(Item(movie).transferAccount->url.host, "other");
        EXPECT_THAT(Sent(), Contains(StartsWith("MOVIE_LOCATED;")));
        EXPECT_THAT(Sent(), Not(Contains(StartsWith("MOVIE_UPLOADED;"))));
    }
}

/// Its text would stand in the row in place of the offer to download.
TEST_F(TransferTest, AFailedDownloadIsForgottenWhenTheFileIsUploadedAnew)
{
    const auto fail = [&] {
        Download(0);
        Finish(*streams.back(), 0, DataStreamStatus::Error);
    };
    const auto receive = [&](const char* address) {
        SignalCentre::GetInstance().SetAccount("key@rooms", 0,
                                               WriteAccount(CreateAccountForURL(URL(address))));
    };
    Item(0).uploaded = true;
    fail();
    receive("ftp://host/a.mov");
    Say("MOVIE_UPLOADED;0"); // somebody else has fetched it from there
    EXPECT_TRUE(Item(0).transferStream);
    receive("ftp://other/a.mov");
    EXPECT_FALSE(Item(0).transferStream);

    fail();
    Say("MOVIE_UNUPLOADED;0");
    EXPECT_FALSE(Item(0).transferStream) << "it is being uploaded over the former one";

    Download(0);
    receive("ftp://host/a.mov");
    Say("MOVIE_UNUPLOADED;0");
    EXPECT_TRUE(Item(0).transferStream) << "it is being transferred";
    Finish(*streams.back(), 0, DataStreamStatus::Error); // the file has changed under it
    Say("MOVIE_UPLOADED;0");
    EXPECT_FALSE(Item(0).transferStream) << "the new one is there";

    Item(0).fullPathFileName = "/films/a.mov";
    Item(0).copy = {{"former", ""}};
    fail();
    Say("MOVIE_UNUPLOADED;0");
    EXPECT_FALSE(Item(0).transferStream) << "who has the former pictures wants the new ones, too";
}

/// Its own announcement comes back only then.
TEST_F(TransferTest, AnUploadThatIsQuickerThanTheSessionServerStaysComplete)
{
    home.Put("a.mov", film);
    Item(0).fullPathFileName = home / "a.mov";
    operations.UploadMovies(CreateAccountForURL(URL("ftp://host/a.mov")), {0});
    streams[0]->SetStatus(0, DataStreamStatus::Finished); // nobody has heard of it yet
    Say("MOVIE_UNUPLOADED;0", "me");
    Finish(*streams[0]);
    EXPECT_THAT(Sent(), Contains("MOVIE_UPLOADED;0"));
    Say("MOVIE_UNUPLOADED;0", "me");
    EXPECT_TRUE(Item(0).uploaded && Item(0).transferStream);
}

/// A package can be fetched once it is complete.
TEST_F(TransferTest, PackagesAreAnnouncedWhenTheirLastFileIsThere)
{
    const auto account = std::make_shared<FASPEXAccount>();
    account->url = URL("faspex://host/aspera/faspex");
    for (const MovieIndex movie : MovieIndexes{0, 1, 2}) {
        Item(movie).fullPathFileName = home / Item(movie).fileName;
        Item(movie).transferAccount = account;
    }
    operations.UploadMovies(account, {0, 1, 2});
    EXPECT_EQ(streams.size(), 1u);
    streams[0]->remoteFolder = "package/";
    Finish(*streams[0], 1);
    Finish(*streams[0], 0);
    EXPECT_THAT(Sent(), IsEmpty());
    Finish(*streams[0], 2);
    std::string keywords;
    for (const std::string& line : Sent())
        if (!line.starts_with("SET_URL"))
            keywords += line.substr(0, line.find(';', line.find(';') + 1)) + " ";
    EXPECT_EQ(keywords, "SET_ACCOUNT;0 SET_ACCOUNT;1 SET_ACCOUNT;2 MOVIE_UPLOADED;0 MOVIE_UPLOADED;1 "
                        "MOVIE_UPLOADED;2 ");
    EXPECT_EQ(Item(1).transferAccount->url.fileName, "package/b.mov");
}

TEST_F(TransferTest, ATransferEndsWithTheLastItemThatWaitsForIt)
{
    Download(0);
    operations.DownloadMoviesByIndex(std::make_shared<FASPAccount>(), {1, 2}, 0);
    Say("PLAYLIST;1;2");
    EXPECT_EQ(streams[0]->GetStatus(0), DataStreamStatus::Cancelled);
    EXPECT_FALSE(streams[1]->IsFinished());
    controller.GetOperations().RemoveMovies({2});
    EXPECT_EQ(streams[1]->GetStatus(1), DataStreamStatus::Cancelled);
}

TEST_F(TransferTest, ASessionFileGetsTheSavedSecretOnlyForTheUsersOwnFolder)
{
    state.phase = SessionPhase::Local;
    const auto saved = std::static_pointer_cast<S3Account>(CreateAccountForURL(URL("s3://films/dailies/")));
    saved->keyId = "KEYID";
    Preferences::GetInstance().accounts = {saved};
    Preferences::GetInstance().credentials.passwords.Set("films", "KEYID", "sesame");
    for (const MovieIndex movie : MovieIndexes{0, 1, 2}) {
        Item(movie).transferAccount = saved->Clone();
        Item(movie).transferAccount->url.fileName = Item(movie).fileName;
        Item(movie).uploaded = true;
    }
    Item(1).transferAccount->url.host = "elsewhere.example.org";
    Item(2).transferAccount->url.directory = "/contracts/";
    home.Put("sent.qvj", WriteSessionXml(operations.TakeSnapshot()));
    controller.GetOperations().RemoveMovies({0, 1, 2});

    operations.OpenSessionFile(home / "sent.qvj");
    operations.FinishOpening();
    std::vector<std::string> secrets;
    for (const MovieIndex movie : state.playList.GetPlayList())
        if (const auto* const account = dynamic_cast<S3Account*>(Item(movie).transferAccount.get()))
            secrets.push_back(account->secretAccessKey);
    EXPECT_THAT(secrets, ElementsAre("sesame", "", ""));
}

TEST_F(TransferTest, OldLinksToTheUsersOwnBucketAreSignedAnew)
{
    const auto saved = std::static_pointer_cast<S3Account>(CreateAccountForURL(URL("s3://films/dailies/")));
    saved->keyId = "KEYID";
    Preferences::GetInstance().accounts = {saved};
    Preferences::GetInstance().credentials.passwords.Set("films", "KEYID", "sesame");
    for (const MovieIndex movie : MovieIndexes{0, 1, 2}) {
        Item(movie).transferAccount = saved->Clone();
        Item(movie).transferAccount->url.fileName = Item(movie).fileName;
        Item(movie).addedLocally = Item(movie).uploaded = true;
    }
    Item(1).addedLocally = false;
    Item(2).transferAccount->url.directory = "/contracts/"; // as a peer could set it
    Clear();

    controller.GetTransfers().RenewExpiringTransferLinks();
    EXPECT_THAT(Sent(), ElementsAre(StartsWith("SET_ACCOUNT;0"), StartsWith("SET_URL;0")));
    EXPECT_THAT(Item(0).transferAccount->url.query, StartsWith("AWSAccessKeyId=KEYID&Expires="));
    EXPECT_EQ(streams.size(), 1u) << "the item lacks its file";
    Clear();
    Item(0).urlTime -= 1700;
    controller.GetTransfers().RenewExpiringTransferLinks();
    EXPECT_THAT(Sent(), IsEmpty());
    Item(0).urlTime -= 101;
    streams[0]->Cancel();
    controller.GetTransfers().RenewExpiringTransferLinks();
    EXPECT_EQ(Sent().size(), 2u);
    EXPECT_EQ(streams.size(), 1u) << "the user has cancelled the download";
}

/// An artist has added it, and only the coordinator has a key of the bucket.
TEST_F(TransferTest, WhoeverPutsAColleaguesFilmOnS3RenewsItsLink)
{
    const auto bucket = std::static_pointer_cast<S3Account>(CreateAccountForURL(URL("s3://films/one.mov")));
    bucket->secretAccessKey = "sesame";
    Item(0).addedLocally = false;
    controller.GetTransfers().MoveToAccount(0, bucket, true);
    Item(0).urlTime -= 1801;
    Clear();

    controller.GetTransfers().RenewExpiringTransferLinks();
    EXPECT_THAT(Sent(), ElementsAre(StartsWith("SET_ACCOUNT;0"), StartsWith("SET_URL;0")));
}

/// The history of a room tells neither whose an item is, nor what it is called at a tracker.
TEST_F(TransferTest, WhoeverEntersASessionAgainKnowsTheirItemsThere)
{
    const TrackerIds told{.shotgunVersionId = 5};
    TrackerIds known = told;
    known.shotgunPlayListId = 5;
    known.ftrackAssetVersionId = known.ftrackResourceId = "version";
    known.nimDailiesId = known.nimTaskId = 7;
    for (const MovieIndex movie : MovieIndexes{0, 1}) {
        Item(movie).addedLocally = true;
        Item(movie).trackerIds = known;
    }
    Item(1).transferAccount->url = URL();
    Item(1).hash = "fingerprint";
    Item(2).trackerIds = told;
    Item(2).trackerIds.sentNotes = {"note"};
    const auto enter = [&](const std::string& room) {
        controller.SetSessionAddress("left@offline");
        operations.ForgetAwaitedItems();
        for (const MovieIndex movie : MovieIndexes{0, 1, 2}) {
            Item(movie).addedLocally = false;
            Item(movie).trackerIds = told;
        }
        controller.SetSessionAddress(room);
    };
    enter("other@rooms");
    SignalCentre::GetInstance().ReplayStop("other@rooms");
    EXPECT_FALSE(Item(0).addedLocally) << "a colleague has brought the same film into another session";
    EXPECT_EQ(Item(0).trackerIds.shotgunPlayListId, -1)
        << "versions of that playlist would join this session";

    enter("key@rooms");
    enter("key@rooms"); // the connection was lost once more, before the history had ended
    Item(0).transferAccount->url.query = "signature=new";
    SignalCentre::GetInstance().ReplayStop("key@rooms");
    for (const MovieIndex movie : MovieIndexes{0, 1}) {
        EXPECT_TRUE(Item(movie).addedLocally);
        EXPECT_TRUE(Item(movie).trackerIds == known);
    }
    EXPECT_FALSE(Item(2).addedLocally);
    EXPECT_THAT(Item(2).trackerIds.sentNotes, ElementsAre("note")) << "the tracker would get it twice";
    enter("key@rooms");
    Item(0).fileName = Item(1).fileName = "another.mov";
    SignalCentre::GetInstance().ReplayStop("key@rooms");
    EXPECT_FALSE(Item(0).addedLocally || Item(1).addedLocally);
}

TEST_F(TransferTest, WhoeverEntersTheirSessionAgainStillKnowsTheVersionsThatWereTakenOut)
{
    OrderedMovieList& playList = controller.GetState()->playList;
    playList.RememberRemovedShotgunVersions({5}); // from its file: the room has never heard of them
    controller.SetSessionAddress("left@offline");
    playList.Clear();
    for (const std::string room : {"other@rooms", "key@rooms"}) {
        controller.SetSessionAddress(room);
        SignalCentre::GetInstance().ReplayStop(room);
        EXPECT_EQ(playList.GetRemovedShotgunVersions().contains(5), room == "key@rooms");
    }
}

TEST_F(TransferTest, ASessionFileDoesNotBringBackAnOldLinkToS3)
{
    Item(0).hash = std::string(40, 'a');
    Item(0).transferAccount = CreateAccountForURL(URL("s3://films/a.mov?Signature=old"));
    home.Put("yesterday.qvj", WriteSessionXml(operations.TakeSnapshot()));
    Item(0).transferAccount->url.query = "Signature=new";
    Clear();
    operations.OpenSessionFile(home / "yesterday.qvj");
    operations.FinishOpening();
    EXPECT_EQ(Item(0).transferAccount->url.query, "Signature=new");
    EXPECT_THAT(Sent(), testing::Not(Contains(StartsWith("SET_ACCOUNT;0"))));
}

TEST_F(TransferTest, QuestionsThatWaitEndWithTheProgram)
{
    for (const MovieIndex movie : MovieIndexes{0, 1})
        Download(movie);
    for (const auto& stream : streams)
        home.Put("downloads/" + GetFileNameFromPath(stream->files[0].localPath), film);
    view.onQuestion = [&] {
        Finish(*streams[1]);
        AwaitReading();
        CancelAllTransfers(); // as the program does when it quits
    };
    Clear();
    Finish(*streams[0]);
    AwaitReading();
    EXPECT_EQ(view.Count("ConfirmDifferentContent"), 1);
}

TEST_F(TransferTest, AFileThatWasLocatedMeanwhileStays)
{
    home.Put("own/a.mov", film);
    Item(0).hash = ComputeFileFingerprint(home / "own/a.mov");
    Download(0);
    ASSERT_TRUE(controller.GetLocator().GiveFile(0, home / "own/a.mov"));
    Receive(film);
    EXPECT_EQ(Item(0).fullPathFileName, home / "own/a.mov");
}

TEST_F(TransferTest, AFileThatWasLocatedMeanwhileStaysAlsoBesideAnEncipheredOne)
{
    home.Put("own/a.mov", film);
    Item(0).hash = ComputeFileFingerprint(home / "own/a.mov");
    Item(0).transferAccount->skipContentCheck = true;
    Item(0).uploaded = true;
    Download(0);
    ASSERT_TRUE(controller.GetLocator().GiveFile(0, home / "own/a.mov"));
    Receive(film + " enciphered");
    EXPECT_EQ(Item(0).fullPathFileName, home / "own/a.mov");
    EXPECT_TRUE(Item(0).HasSharedMedia());
}

TEST_F(TransferTest, AnEncipheredDownloadInThePlaceOfALostFileIsNoNewRendering)
{
    Item(0).SetFullPath(home.Put("downloads/a.mov", film));
    Item(0).ComputeHash();
    const std::string everybodys = Item(0).hash;
    Item(0).transferAccount->skipContentCheck = true;
    Item(0).uploaded = true;
    std::filesystem::remove(home / "downloads/a.mov");
    controller.GetLocator().LocateMovie(0, {}, false);
    ASSERT_EQ(Item(0).fullPathFileName, "");
    EXPECT_EQ(Download(0), "a.mov");
    Receive(film + " enciphered");
    EXPECT_EQ(Item(0).fullPathFileName, home / "downloads/a.mov");
    EXPECT_EQ(Item(0).hash, everybodys);
    EXPECT_FALSE(Item(0).LacksMedia());
}

/// While a large film is on its way, the user goes on with a proxy.
TEST_F(TransferTest, ADownloadTakesThePlaceOfAProxyThatWasChosenMeanwhile)
{
    Item(0).hash = ComputeFileFingerprint(home.Put("theirs", film));
    Download(0);
    view.chosenFile = home.Put("own/a.mov", "5 5 5 proxy");
    view.differentContent = DifferentContent::OnlyForThisUser;
    ASSERT_TRUE(controller.GetLocator().AskUserForFile(0));
    ASSERT_FALSE(Item(0).LacksMedia());
    Receive(film);
    EXPECT_EQ(Item(0).fullPathFileName, home / "downloads/a.mov");
    EXPECT_TRUE(Item(0).HasSharedMedia());
}

/// The others would fetch what they have already.
TEST_F(TransferTest, FormerPicturesAreNotUploadedForTheNewOnes)
{
    Item(0).SetFullPath(home.Put("own/a.mov", film));
    Item(0).ComputeHash();
    Say("MOVIE_HASH;0;16#" + ComputeFileFingerprint(home.Put("new", film + " better")) + ";undefined");
    ASSERT_TRUE(WaitFor([&] { return Item(0).HasDifferingMedia(); }));
    Clear();
    const size_t before = streams.size();
    operations.UploadMovies(Item(0).transferAccount, {0});
    if (streams.size() > before && !streams.back()->files.empty())
        Finish(*streams.back());
    RunQueue();
    EXPECT_THAT(Sent(), testing::Not(Contains("MOVIE_UPLOADED;0")));
}
