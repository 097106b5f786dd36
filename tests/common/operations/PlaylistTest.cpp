// The playlist: what the others do to it, and what this user does.
#include "TestSession.h"

#include "common/annotations/CircleDisplayEntry.h"
#include "common/foundations/Encodings.h"
#include "common/foundations/Text.h"
#include "common/foundations/Timing.h"
#include "common/operations/AddMoviesResult.h"
#include "common/operations/SequenceMembers.h"
#include "common/operations/Transfers.h"
#include "common/protocol/SignalCentre.h"
#include "common/session/AddMovieOptions.h"
#include "common/session/MovieAnnotations.h"
#include "common/transfer/AccountArchive.h"
#include "common/transfer/FASPEXAccount.h"
#include "common/transfer/FTPAccount.h"
#include "common/transfer/HTTPAccount.h"
#include "tests/support/StoredItem.h"

using testing::Contains;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;

namespace
{

class Playlist : public TestSession
{
protected:
    std::shared_ptr<FileTransferAccount> Account(MovieIndex movie) { return Item(movie).transferAccount; }
    void SayAccount(MovieIndex movie, const std::shared_ptr<FileTransferAccount>& account)
    {
        const std::string text = WriteAccount(account);
        SignalCentre::GetInstance().SetAccount("key@rooms", movie, text);
    }
};

/// The keywords of the lines, each run of one keyword once.
std::vector<std::string> GetKeywords(const std::vector<std::string>& lines)
{
    std::vector<std::string> keywords;
    for (const std::string& line : lines)
        if (const std::string keyword = line.substr(0, line.find(';'));
            keywords.empty() || keywords.back() != keyword)
            keywords.push_back(keyword);
    return keywords;
}

} // namespace

/// An item is there once the server has numbered it. Then the others hear everything, in this order.
TEST_F(Playlist, TellsTheOthersAllAboutANewItem)
{
    operations.AddPlaylistGroup("Day 1");
    Clear();
    MovieListEntry item;
    item.SetFullPath(home / "new.mov");
    item.hash = "cc";
    item.fullHash = "dd";
    item.sequenceCrc = "EE";
    item.uploaded = true;
    item.transferAccount->url = URL("ftp://anna:secret@studio/reels/new.mov");
    item.pendingGroupNames = {"Day 1"};
    auto annotations = std::make_shared<MovieAnnotations>();
    annotations->markers[5] = FrameMarker(own, "Too dark", "Label");
    annotations->notes = "Approved";
    annotations->drawings[5].push_back(
        std::make_unique<CircleDisplayEntry>(own, QVBox2<float>{0, 0, 1, 1}, 255, "mine"));
    operations.RegisterMovie(item, annotations);
    const std::string serial = std::to_string(item.registrationSerial);
    EXPECT_THAT(Sent(), ElementsAre("REGISTER_MOVIES_V13;1;" + serial + "/\"new.mov\"/16#cc"));
    EXPECT_EQ(state.playList.GetPlayListSize(), 0);

    Clear();
    Say("NEW_MOVIES_V13;1;" + serial + "/7/\"new.mov\"/16#cd", "me"); // another item's hash
    EXPECT_THAT(Sent(), IsEmpty());
    Say("NEW_MOVIES_V13;1;" + serial + "/7/\"new.mov\"/16#cc", "me");
    EXPECT_THAT(GetKeywords(Sent()),
                ElementsAre("MOVIE_LOCATED", "MOVIE_INFO_V21", "MOVIE_HASH", "SET_PLAYLIST_GROUP",
                            "SET_ACCOUNT", "SET_URL", "MOVIE_UPLOADED", "MOVIE_SEQCRC", "MOVIE_USERDATA",
                            "MOVIE_MASK_V21", "MOVIE_ASPECT", "MOVIE_ZOOM", "COLOUR_SETTINGS_V27",
                            "360_CAMERA_MOVIE", "FLIPFLOP_MOVIE", "PLAYBACK_RATE_MOVIE", "MOVIE_HANDLE",
                            "SET_MOVIE_PLAY_RANGE", "CIRCLE_V26"));
    for (const std::string& line : Sent())
        EXPECT_EQ(line.find("secret"), std::string::npos) << line;
    EXPECT_EQ(session.communication.batchSize, 1);
    Say("PLAYLIST;1;7", "me");
    EXPECT_TRUE(Item(7).addedLocally);
    EXPECT_EQ(state.GetDisplayStore()->GetFrameMarkerText(7, 5), "Too dark");
    EXPECT_EQ(state.GetDisplayStore()->GetMovieMarkerText(7), "Approved");
    EXPECT_EQ(view.status, "A new media file (new.mov) has been added to the playlist.");
}

TEST_F(Playlist, NumbersItemsItselfOffLine)
{
    state.phase = SessionPhase::Local;
    std::vector<MovieListEntry> items(2);
    items[0].fileName = "a";
    items[0].lastDisplayedFrame = 4;
    items[1].fileName = "b";
    operations.RegisterMovies(items);
    EXPECT_EQ(state.playList.GetPlayList(), (MovieIndexes{0, 1}));
    EXPECT_EQ(state.currentMovieIndex, 0);
    EXPECT_EQ(Item(0).lastDisplayedFrame, 4);
    EXPECT_FALSE(state.playList.HasPendingEntries());
    EXPECT_THAT(Sent(), IsEmpty());
}

/// The server may end at any moment between the registration and the new play order.
TEST_F(Playlist, LosesNoNewItemWithTheServer)
{
    AddItems(1);
    std::vector<MovieListEntry> items(3);
    for (MovieListEntry& item : items)
        item.fileName = "new" + std::to_string(item.registrationSerial);
    operations.RegisterMovies(items);
    const auto announce = [&](int item, const std::string& number) {
        Say("NEW_MOVIES_V13;1;" + std::to_string(items[item].registrationSerial) + "/" + number + "/\"" +
                items[item].fileName + "\"/undefined",
            "me");
    };
    announce(0, "1");
    Say("PLAYLIST;2;0;1", "me");
    announce(1, "2");
    controller.MakeLocal();
    EXPECT_EQ(state.playList.GetPlayList(), (MovieIndexes{0, 1, 2, 3}));
    EXPECT_EQ(Item(3).fileName, items[2].fileName);
}

TEST_F(Playlist, GroupsItems)
{
    AddItems(4);
    EXPECT_TRUE(operations.AddPlaylistGroup("G"));
    EXPECT_FALSE(operations.AddPlaylistGroup("G"));
    operations.AddMoviesToGroup("G", {0});
    operations.AddMoviesToGroup("G", {0});
    operations.AddMoviesToGroup("None", {0});
    operations.AddMoviesToGroup("G", {1, 2});
    state.playList.SetCurrentGroupName("G");
    operations.RequestOrder({2, 0, 1});
    operations.SetPlaylistGroup("G", {0, 1, 3}); // takes them out
    operations.RemovePlaylistGroup("G");
    EXPECT_THAT(Sent(), ElementsAre("ADD_PLAYLIST_GROUP;\"G\"", "SET_PLAYLIST_GROUP;2;\"G\";0",
                                    "SET_PLAYLIST_GROUP;4;\"G\";0;1;2", "SET_PLAYLIST_GROUP;4;\"G\";2;0;1",
                                    "SET_PLAYLIST_GROUP;2;\"G\";2", "REMOVE_PLAYLIST_GROUP;\"G\""));
    Say("ADD_PLAYLIST_GROUP;\"H\"");
    Say("SET_PLAYLIST_GROUP;3;\"H\";3;1");
    EXPECT_EQ(state.playList.GetGroupMovieIndexes("H", true), (MovieIndexes{3, 1}));
}

TEST_F(Playlist, LinksItemsOnceBothAreThere)
{
    operations.AddTrackerRecord({0, "", -1, "c"}); // "a" shall be compared with the file "c"
    AddItems(2);
    EXPECT_EQ(Item(0).linkedHash, "");
    operations.SelectMovie(0);
    Clear();
    Say("NEW_MOVIES_V13;1;9/2/\"c\"/undefined");
    EXPECT_THAT(Sent(), IsEmpty()) << "nobody knows its content yet";
    Say("MOVIE_HASH;2;16##c;undefined");
    operations.LinkMovie();
    operations.LinkMovie();
    EXPECT_THAT(Sent(), ElementsAre("LINK_MOVIE;0;16##c"));
    EXPECT_EQ(Item(0).linkedHash, "#c");
    EXPECT_TRUE(view.Was("ReloadCurrentMovie"));
}

TEST_F(Playlist, TheCurrentItemIsOpenedAgainOnlyForTheOneThatItIsComparedWith)
{
    AddItems(2);
    const std::string film = home.Put("b.mov", "64 48 100");
    Item(0).fullPathFileName = home.Put("a.mov", "64 48 200");
    operations.SelectMovie(0);
    operations.LinkMovies(0, 1);
    Item(1).fullPathFileName = film; // which cannot be opened
    Clear();
    Say("NEW_MOVIES_V13;1;9/2/\"c\"/16##c");
    Say("PLAYLIST;3;0;1;2");
    EXPECT_FALSE(view.Was("ReloadCurrentMovie"));

    operations.RemoveMovies({1});
    Item(0).linkedHash = ComputeFileFingerprint(film); // as a session file brings it
    Clear();
    operations.AddMovies(film, {}, {});
    EXPECT_FALSE(view.Was("ReloadCurrentMovie"));
    Say("NEW_MOVIES_V13;1;" +
            std::to_string(state.playList.CopyPendingEntries()[0].entry.registrationSerial) +
            "/3/\"b.mov\"/16#" + Item(0).linkedHash,
        "me");
    Say("PLAYLIST;3;0;2;3", "me");
    EXPECT_EQ(view.Count("ReloadCurrentMovie"), 1);
}

TEST_F(Playlist, WhatAColleagueAddsTakesTheProfileThatThisUserHasForAll)
{
    AddItems(2);
    Item(0).ocioColourSpace = "ACEScct";
    Item(0).ocioLook = "warm";
    Say("NEW_MOVIES_V13;1;9/2/\"c\"/16##c");
    EXPECT_EQ(Item(2).ocioColourSpace, "default");
    Item(0).colourSettings.applyColourGradingLUTToAllMovies = true;
    Say("NEW_MOVIES_V13;1;9/3/\"d\"/16##d");
    EXPECT_EQ(Item(3).ocioColourSpace, "ACEScct");
    EXPECT_EQ(Item(3).ocioLook, "warm");
    EXPECT_TRUE(Item(3).colourSettings.applyColourGradingLUTToAllMovies);
}

TEST_F(Playlist, TheNextVersionOfAnItemMayBeginWithTheSameFrame)
{
    AddItems(2);
    operations.AddTrackerRecord({1, "#b"});
    operations.LinkMovie();
    EXPECT_THAT(Sent(), IsEmpty()) << "it is not its own next version";
    Say("NEW_MOVIES_V13;1;9/2/\"next\"/16##b");
    EXPECT_THAT(Sent(), ElementsAre("LINK_MOVIE;1;16##b"));
}

/// A link tells the others nothing but the hash.
TEST_F(Playlist, AVersionOfATrackerIsNotComparedWhenAnotherOneWouldBeShown)
{
    AddItems(2);
    Say("NEW_MOVIES_V13;1;9/2/\"v3\"/16##b");
    Item(2).trackerIds.shotgunVersionId = 7;
    operations.AddTrackerRecord({.movie = 0, .partnerShotgunVersionId = 7});
    operations.LinkMovie();
    operations.LinkMovie();
    EXPECT_THAT(Sent(), IsEmpty());
    RunQueue();
    EXPECT_EQ(view.calls.size(), 1u);
    EXPECT_THAT(view.calls[0], testing::HasSubstr("\"v3\""));
    operations.AddTrackerRecord({.movie = 1, .partnerShotgunVersionId = 7});
    operations.LinkMovie();
    EXPECT_THAT(Sent(), ElementsAre("LINK_MOVIE;1;16##b"));
}

TEST_F(Playlist, AComparisonOutlastsAThirdVersionThatBeginsWithTheSameFrame)
{
    AddItems(2);
    Say("NEW_MOVIES_V13;1;9/2/\"third\"/16##b");
    Say("PLAYLIST;3;0;1;2");
    operations.LinkMovies(0, 1);
    operations.RemoveMovies({2});
    EXPECT_EQ(Item(0).linkedHash, "#b");
    operations.RemoveMovies({1});
    EXPECT_EQ(Item(0).linkedHash, "");
}

/// Uncompressed ones of one size have one fingerprint.
TEST_F(Playlist, AnyTwoBoardsCanBeCompared)
{
    AddItems(4);
    for (const std::string board : {"0", "1", "2", "3"})
        Say("MOVIE_HASH;" + board + ";16##b;16##" + board);
    operations.LinkMovies(0, 2);
    EXPECT_THAT(Sent(), ElementsAre("MOVIE_HASH;2;16##b;16##2", "LINK_MOVIE;0;16##2"))
        << "only who has downloaded it may know the second hash";
    EXPECT_EQ(state.playList.GetLinkedEntry(0)->movieIndex, 2);
    operations.RemoveMovies({1});
    EXPECT_EQ(Item(0).linkedHash, "#2");
    operations.RemoveMovies({2});
    EXPECT_EQ(Item(0).linkedHash, "");
}

/// Each may be compared with any other.
TEST_F(Playlist, AThousandItemsAreRemovedAtOnce)
{
    constexpr int count = 2000;
    std::string items = "NEW_MOVIES_V13;" + std::to_string(count),
                order = "PLAYLIST;" + std::to_string(count);
    MovieIndexes removed;
    for (int each = 0; each < count; ++each) {
        items += FormatText(";%d/%d/\"%d\"/16##%d", each, each, each, each);
        order += FormatText(";%d", each);
        if (each % 2 == 1)
            removed.push_back(MovieIndex::FromNumber(each));
    }
    Say(items);
    Say(order);
    const Stopwatch sinceBegin;
    operations.RemoveMovies(removed);
    EXPECT_LT(sinceBegin.GetElapsedMs(), 10'000);
    EXPECT_EQ(state.playList.GetPlayListSize(), count / 2);
}

TEST_F(Playlist, RemovesItemsWithAllThatBelongsToThem)
{
    AddItems(4);
    operations.AddPlaylistGroup("G");
    operations.AddMoviesToGroup("G", {0, 1, 2});
    operations.LinkMovies(3, 1);
    operations.SelectMovie(0);
    Say("CIRCLE_V26;\"x\";1;5;1;0;0;1;1;-99999;-99999;90");
    Clear();
    controller.GetOperations().RemoveMovies({0, 1, 0, 9});
    EXPECT_THAT(Sent(), ElementsAre("CHANGE_MOVIE;2;0", "UNLINK_MOVIE;3", "SET_PLAYLIST_GROUP;2;\"G\";2",
                                    "REMOVE_MOVIE;1", "REMOVE_MOVIE;0"));
    EXPECT_EQ(state.playList.GetPlayList(), (MovieIndexes{2, 3}));
    EXPECT_EQ(state.currentMovieIndex, 2);
    EXPECT_EQ(Item(3).linkedHash, "");
    EXPECT_FALSE(state.GetDisplayStore()->HasContentForMovie(1));
    EXPECT_THAT(view.changes, testing::Contains(SessionChange::Drawings));
    controller.GetOperations().RemoveMovies({2, 3});
    EXPECT_EQ(state.currentMovieIndex, -1);
}

TEST_F(Playlist, FollowsTheServersOrder)
{
    AddItems(3);
    operations.SelectMovie(1);
    operations.SetOrder({2, 1, 0});
    EXPECT_EQ(state.playList.GetPlayList(), (MovieIndexes{2, 1, 0})) << "at once";
    Say("PLAYLIST;3;0;2;1"); // somebody was faster
    Say("PLAYLIST;3;2;1;0", "me");
    EXPECT_EQ(state.playList.GetPlayList(), (MovieIndexes{2, 1, 0}));
    Say("CIRCLE_V26;\"x\";1;5;1;0;0;1;1;-99999;-99999;90");
    Clear();
    Say("PLAYLIST;2;2;0");
    EXPECT_EQ(state.currentMovieIndex, -1) << "it was removed by somebody else";
    EXPECT_THAT(view.changes, testing::Contains(SessionChange::Drawings));
    EXPECT_EQ(view.changes.front(), SessionChange::Everything) << "first it is let go of";
}

/// Whoever has removed the item had not seen them, and nobody else has a copy.
TEST_F(Playlist, TellsOfOwnDrawingsThatAnItemHasTakenAlong)
{
    AddItems(3);
    const auto draw = [&](MovieIndex movie) {
        auto circle = std::make_unique<CircleDisplayEntry>(own, QVBox2<float>{0, 0, 1, 1}, 255);
        const std::string id = state.AddDisplayEntry(movie, 5, std::move(circle)).objectId;
        state.drawingsUnderWay.Sent({.objectId = id, .isAdded = true});
        return id;
    };
    state.drawingsUnderWay.Confirm(draw(1), true);
    draw(2);
    Say("PLAYLIST;2;0;2");
    RunQueue();
    EXPECT_THAT(view.calls, Each(Not(HasSubstr("last drawings")))) << "the others had them";
    Say("PLAYLIST;1;0");
    RunQueue();
    EXPECT_THAT(view.calls, Contains(HasSubstr("\"c\" from the playlist before your last drawings")));
}

TEST_F(Playlist, SelectsTheItemThatIsWaitedFor)
{
    state.pendingCurrentMovieName = "/renders/b";
    Say("NEW_MOVIES_V13;1;0/0/\"a\"/16##a");
    Say("PLAYLIST;1;0");
    EXPECT_EQ(state.currentMovieIndex, -1);
    Say("NEW_MOVIES_V13;1;0/1/\"b\"/16##b");
    Say("PLAYLIST;2;0;1");
    EXPECT_EQ(state.currentMovieIndex, 1);
    EXPECT_THAT(Sent(), ElementsAre("CHANGE_MOVIE;1;0"));
}

TEST_F(Playlist, ShowsTheFirstItemToEverybody)
{
    const char newItems[] = "NEW_MOVIES_V13;2;0/0/\"a\"/16##a;0/1/\"b\"/16##b";
    Say(newItems);
    Say("PLAYLIST;2;0;1");
    EXPECT_EQ(state.currentMovieIndex, -1) << "whoever has brought it does that";
    Say("PLAYLIST;0");
    Say(newItems);
    Say("PLAYLIST;2;1;0", "me");
    EXPECT_EQ(state.currentMovieIndex, 1);
    EXPECT_THAT(Sent(), ElementsAre("CHANGE_MOVIE;1;0"));
}

// -- Media on servers ---------------------------------------------------------------------------------------

TEST_F(Playlist, TakesAccountsOfTheOthers)
{
    AddItems(2);
    auto http = std::make_shared<HTTPAccount>();
    http->url = URL("https://studio/a.mov");
    SayAccount(0, http);
    const std::shared_ptr<FileTransferAccount> first = Account(0);
    EXPECT_EQ(first->url.ToString(), "https://studio/a.mov");
    first->cookieLine = "login";
    http->url = URL("https://studio/b.mov");
    SayAccount(0, http);
    const std::shared_ptr<FileTransferAccount> second = Account(0);
    EXPECT_EQ(second->cookieLine, "login") << "only its address is new";
    EXPECT_EQ(second->url.fileName, "b.mov");
    EXPECT_EQ(first->url.fileName, "a.mov") << "a transfer may be at work with it";
    SignalCentre::GetInstance().SetAccount("key@rooms", 0, "22 serialization::archive nonsense");
    EXPECT_EQ(Account(0), second);

    auto ftp = std::make_shared<FTPAccount>();
    ftp->url = URL("ftp://studio/reels/b");
    ftp->useTls = true;
    SayAccount(1, ftp);
    Say("SET_URL;1;\"sftp%3A//studio/reels/b\";0");
    EXPECT_FALSE(Item(1).uploaded);
    Say("SET_URL;1;\"ftp%3A//studio/reels/b\";0");
    EXPECT_FALSE(Item(1).uploaded) << "it may still be on its way there";
    EXPECT_TRUE(dynamic_cast<FTPAccount&>(*Account(1)).useTls) << "the account came just before";
    Say("SET_URL;1;\"ftp%3A//elsewhere/reels/x\";0"); // from an old client
    EXPECT_TRUE(Item(1).uploaded);
    EXPECT_EQ(Account(1)->url.ToString(), "ftp://elsewhere/reels/b");
}

/// The user's saved log-in may be sent there.
TEST_F(Playlist, APeerDoesNotSwitchOffTheCheckOfTheServer)
{
    AddItems(1);
    const struct {
        std::optional<bool> own;
        bool received, isFetchedUnasked, expected;
    } cases[] = {{{}, false, false, false},  {{}, false, true, true},     {{}, true, false, true},
                 {true, false, false, true}, {false, false, true, false}, {false, true, false, false}};
    for (const auto& each : cases) {
        SCOPED_TRACE(&each - cases);
        auto own = std::make_shared<HTTPAccount>();
        own->url = URL("https://" + std::string(each.own ? "studio" : "elsewhere") + "/in/");
        own->verifyCertificate = each.own.value_or(false);
        Preferences::GetInstance().accounts = {own};
        auto received = std::make_shared<HTTPAccount>();
        received->url = URL("https://studio/a.mov");
        received->verifyCertificate = each.received;
        received->hostsMedia = each.isFetchedUnasked;
        Item(0).transferAccount = std::make_shared<HTTPAccount>();
        Item(0).transferStream.reset();
        SayAccount(0, received);
        operations.DownloadMovie(0);
        EXPECT_EQ(dynamic_cast<HTTPAccount&>(*Account(0)).verifyCertificate, each.expected);
    }
}

/// As above. Peers may have an account that does without.
TEST_F(Playlist, WhereTheUsersOwnAccountUsesTlsNobodysDoesWithout)
{
    AddItems(1);
    const auto own = std::make_shared<FTPAccount>();
    own->url = URL("ftp://studio/in/");
    own->useTls = true;
    own->implicitTls = false;
    for (const std::string server : {"studio", "elsewhere"}) {
        Preferences::GetInstance().accounts.clear();
        const auto received = std::make_shared<FTPAccount>();
        received->url = URL("ftp://" + server + "/a");
        const auto usesTls = [&] {
            Item(0).transferStream.reset();
            operations.DownloadMovie(0);
            const auto& account = dynamic_cast<const FTPAccount&>(*Account(0));
            return account.useTls && !account.implicitTls;
        };
        SayAccount(0, received);
        EXPECT_FALSE(usesTls());
        Preferences::GetInstance().accounts = {own}; // made after the other one has come
        EXPECT_EQ(usesTls(), server == "studio");
        Item(0).transferAccount = std::make_shared<FTPAccount>();
        Say("SET_URL;0;\"ftp%3A//" + server + "/a\";0"); // from an old client
        EXPECT_EQ(usesTls(), server == "studio");
    }
}

/// Media that lies on a server for everybody. A name from outside never leads out of the folder.
TEST_F(Playlist, FetchesMediaThatIsNotHere)
{
    Say("NEW_MOVIES_V13;2;0/0/\"..%2F..%2Fx.mov\"/16#aa;1/1/\"x.mov\"/16#bb");
    Say("NEW_MOVIES_V13;1;2/2/\"..%2F..\"/16#cc"); // names nothing: nobody can fetch it
    Say("PLAYLIST;3;0;1;2");
    EXPECT_FALSE(state.playList.IsMovieIndexValid(2));
    Preferences::GetInstance()->DefaultDownloadFolder = home / "downloads";
    auto account = std::make_shared<HTTPAccount>();
    account->url = URL("https://studio/x.mov");
    SayAccount(0, account);
    EXPECT_TRUE(session.streams.empty()) << "it is only offered";
    account->hostsMedia = true;
    SayAccount(0, account);
    SayAccount(0, account);
    ASSERT_TRUE(WaitFor([&] { return session.streams.size() == 1; }));
    SayAccount(1, account);
    ASSERT_TRUE(WaitFor([&] { return session.streams.size() == 2; })) << "one is on its way already";
    EXPECT_EQ(session.streams[0]->GetLocalPath(0), home / "downloads/x.mov");
    EXPECT_EQ(session.streams[1]->GetLocalPath(0), home / "downloads/x (2).mov");
    EXPECT_TRUE(operations.HasTransfersInProgress());

    Transfers& transfers = controller.GetTransfers();
    session.streams[0]->totalBytes = session.streams[1]->totalBytes = 100;
    session.streams[0]->transferredBytes = 50;
    EXPECT_EQ(transfers.GetTransferProgress(), 25);
    session.streams[0]->SetStatus(0, DataStreamStatus::Finished);
    session.streams[0]->transferredBytes = 100;
    EXPECT_EQ(transfers.CountActiveTransfers(), 2) << "its file is still being read";
    Item(0).transferHandled = true;
    EXPECT_EQ(transfers.CountActiveTransfers(), 1);
    EXPECT_EQ(transfers.GetTransferProgress(), 50) << "the ended one still counts";

    session.streams[1]->SetStatus(0, DataStreamStatus::Error);
    home.Put("found/x.mov", "10 10 10");
    Item(1).hash = ComputeFileFingerprint(home / "found/x.mov");
    Preferences::GetInstance().RememberMediaFolder(home / "found", true);
    session.streams[0]->SetStatus(0, DataStreamStatus::Cancelled);
    for (const MovieIndex movie : MovieIndexes{0, 1}) // whoever has added them has renewed their addresses
        SayAccount(movie, account);
    EXPECT_TRUE(WaitFor([&] { return Item(1).fullPathFileName == home / "found/x.mov"; }));
    EXPECT_EQ(session.streams.size(), 2u) << "the user does not want the one, and has the other";
}

TEST_F(Playlist, KnowsWhatCameInOnePackage)
{
    AddItems(3);
    auto package = std::make_shared<FASPEXAccount>();
    package->packageFiles = {"PKG/a", "PKG/b"};
    for (const MovieIndex movie : MovieIndexes{0, 1, 2}) {
        package->url = URL("faspex://studio/packages/" + Item(movie).fileName);
        Item(movie).transferAccount = package->Clone();
    }
    Say("MOVIE_UPLOADED;0");
    EXPECT_TRUE(Item(0).uploaded && Item(1).uploaded && !Item(2).uploaded);
    Say("MOVIE_UNUPLOADED;0");
    EXPECT_FALSE(Item(0).uploaded);
}

TEST_F(Playlist, AShownSequenceOpensWhenTheLastOfItsFilmsJoins)
{
    AddItems(2);
    Item(0).fileName = "all.refA,B,A.ref";
    Item(1).sequenceCrc = "B";
    Item(1).fullPathFileName = home.Put("b", "film");
    operations.SelectMovie(0);
    EXPECT_EQ(view.media, "");
    state.playList.AddRemoteMovies({{-1, "a.mov", "#1", 2}});
    Item(2).sequenceCrc = "A";
    Item(2).fullPathFileName = home.Put("a", "film");
    Say("PLAYLIST;3;0;1;2");
    EXPECT_EQ(view.media, GetTempDirectory() + "/all.refA,B,A.ref");
    std::string films;
    for (const SequenceMember& member : Item(0).members)
        films += std::to_string(member.movieIndex.ToNumber()) + GetFileNameFromPath(member.path) + " ";
    EXPECT_EQ(films, "2a 1b 2a ");
}

TEST_F(Playlist, SequencesAreRenamedWithTheirMembers)
{
    AddItems(3);
    for (const MovieIndex member : {MovieIndex(1), MovieIndex(2)}) {
        Item(member).sequenceCrc = member == 1 ? "A" : "B";
        Item(member).fullPathFileName = home.Put("film", "film");
        Item(member).thumbnailPath = Item(member).sequenceCrc + ".png";
    }
    const auto getThumbnail = [&] { return GetThumbnailPath(state.playList, Item(0)); };
    Say("MOVIE_RELOCATE;0;\"all.refA,B.ref\"");
    EXPECT_EQ(Item(0).fileName, "a") << "it is no sequence";
    Item(0).fileName = "all.ref";
    Say("MOVIE_RELOCATE;0;\"..%2F..%2Fx.ref\"");
    Say("MOVIE_RELOCATE;0;\"/etc/all.refA,B.ref\"");
    EXPECT_EQ(Item(0).fileName, "all.refA,B.ref");
    EXPECT_EQ(Item(0).fullPathFileName, GetTempDirectory() + "/all.refA,B.ref");
    operations.SelectMovie(0);
    EXPECT_EQ(getThumbnail(), "A.png");
    Item(0).thumbnailPath = "shown.png";
    Clear();
    Say("SET_MOVIE_PLAY_RANGE;0;5;150;1");
    Say("MOVIE_RELOCATE;0;\"new.refA,B.ref\"");
    EXPECT_FALSE(view.Was("ReloadCurrentMovie")) << "it plays the same";
    EXPECT_EQ(Item(0).outFrame, 150);
    EXPECT_EQ(getThumbnail(), "shown.png");
    Say("MOVIE_RELOCATE;0;\"new.refB.ref\"");
    EXPECT_EQ(getThumbnail(), "B.png");
    EXPECT_TRUE(view.Was("ReloadCurrentMovie"));
    EXPECT_EQ(Item(0).outFrame, -1) << "B may be shorter";
    EXPECT_TRUE(Item(0).playOnlyRange) << "the next range is to be played again";
}
