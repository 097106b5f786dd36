// Items and the files that belong to them on this computer.
#include "TestSession.h"

#include "common/documents/SessionFile.h"
#include "common/foundations/Encodings.h"
#include "common/foundations/SilentDisks.h"
#include "common/media/FoundFile.h"
#include "common/media/MediaFiles.h"
#include "common/media/NewItem.h"
#include "common/operations/AddMoviesResult.h"
#include "common/operations/MediaAvailability.h"
#include "common/operations/SequenceMembers.h"
#include "common/operations/SessionChanges.h"
#include "common/session/AddMovieOptions.h"
#include "tests/support/EncryptedFile.h"
#include "tests/support/StoredItem.h"

#include <atomic>
#include <filesystem>
#include <thread>

#include <dlfcn.h>
#include <sys/stat.h>

using testing::ElementsAre;
using testing::IsEmpty;

static std::atomic<bool> isDriveAway = false;

/// In place of the C library's: the first to look at the "sleeping drive" waits until it is awake, and who
/// looks at the "silent drive" waits for as long as that is away.
int StatOnDrive(const char* path, struct stat* status) asm("stat");
int StatOnDrive(const char* path, struct stat* status)
{
    static const auto next = reinterpret_cast<decltype(&StatOnDrive)>(dlsym(RTLD_NEXT, "stat"));
    static std::atomic<bool> isAwake = false;
    if (std::string_view(path).find("/sleeping drive/") != std::string_view::npos && !isAwake.exchange(true))
        std::this_thread::sleep_for(std::chrono::milliseconds(500));
    while (isDriveAway && std::string_view(path).find("/silent drive/") != std::string_view::npos)
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    return next(path, status);
}

namespace
{

using Match = FileMatch;

class Locating : public TestSession
{
protected:
    Locating() { AddItems(3); }

    /// An item of the others with this content, which nobody has here.
    void SetContent(MovieIndex movie, const std::string& content)
    {
        home.Put("theirs", content);
        Item(movie).hash = ComputeFileFingerprint(home / "theirs");
        Item(movie).fullHash = ComputeFileSha1(home / "theirs");
    }
    std::string Locate(MovieIndex movie, const std::set<std::string>& folders, bool mayAsk = false)
    {
        return locator.LocateMovie(movie, folders, mayAsk) ? Item(movie).fullPathFileName : "";
    }

    /// What the file is for the session, which takes it over.
    Match Add(const std::string& path)
    {
        const Match match = locator.GetMatching().ClassifyMovieToAdd({.path = path});
        EXPECT_TRUE(locator.TakeMatch(match));
        return match;
    }

    MediaLocator& locator = controller.GetLocator();
    const std::string clip = "1920 1080 100 " + std::string(3000, 'x'), other = "1920 1080 99";
};

/// Uncompressed pictures with empty borders differ in their middles only.
std::string MakeBoard(char drawing)
{
    return "64 36 1 " + std::string(2000, ' ') + drawing + std::string(2000, ' ');
}

} // namespace

/// What was downloaded in an encrypted session rests enciphered.
TEST_F(Locating, ADownloadOfTheEncryptedSessionIsKnownByWhatItHolds)
{
    struct : IMediaProbe {
        bool Probe(const std::string& path, MovieListEntry& item) override
        {
            item.SetFullPath(path);
            return true;
        }
    } playsAll;
    session.probe.realProbe = &playsAll;
    const EncryptionKeys keys = {"0718e2098e34e266", "42970ea490e5ff86"};
    state.encryptionKeys.Set(keys);
    SetContent(0, clip);
    const std::string path = home.Put("moved/a.mov", "");
    ASSERT_TRUE(EncryptFile(keys, home / "theirs", path));
    Item(0).fileName = "a.mov";
    const std::pair<const char*, std::function<void()>> ways[] = {
        {"by hand",
         [&] {
             view.chosenFile = path;
             Locate(0, {}, true);
             EXPECT_FALSE(view.Was("ConfirmDifferentContent"));
         }},
        {"searching a folder", [&] { operations.LocateMoviesInFolder(home / "moved", false); }},
        {"dropping it as a guest", [&] { locator.LocateMoviesByHash({home / "moved"}); }},
        {"adding it", [&] { EXPECT_EQ(Add(path).kind, Match::Located); }},
        {"adding it again", [&] {
             locator.GiveFile(0, path);
             EXPECT_EQ(Add(path).kind, Match::Present);
         }}};
    for (const auto& [way, take] : ways) {
        Item(0).fullPathFileName.clear();
        take();
        EXPECT_EQ(Item(0).fullPathFileName, path) << way;
        EXPECT_FALSE(Item(0).LacksMedia()) << way;
    }

    SetContent(1, other);
    EXPECT_EQ(Locate(1, {}, true), "") << "it is another film's";
    EXPECT_TRUE(view.Was("ConfirmDifferentContent"));
}

/// Each shot has a folder of its own there, so a playlist would take hours.
TEST_F(Locating, ASilentDriveIsNotWaitedForInEachOfItsFolders)
{
    constexpr std::chrono::milliseconds moment(300);
    const auto begun = std::make_shared<std::atomic<int>>(0);
    isDriveAway = true;
    for (const std::chrono::milliseconds patience : {diskPatience, moment}) {
        const std::string path = home / ("silent drive/" + std::to_string(patience.count()) + "/comp.mov");
        const auto read = [path, begun] {
            ++*begun;
            return FileExists(path);
        };
        EXPECT_FALSE(ReadUnlessSilent(
            {path}, read, [] { return false; }, patience));
        std::this_thread::sleep_for(2 * moment); // meanwhile the drive itself is asked
    }
    isDriveAway = false;
    EXPECT_EQ(*begun, 1);
}

TEST_F(Locating, WhatIsAddedFromASilentDriveIsMissingOrNotAdded)
{
    state.phase = SessionPhase::Local;
    const std::string path = home / "silent drive/far.mov";
    isDriveAway = true;
    operations.AddMovies(path, {.keepWhenMissing = true}, {});
    const AddMoviesResult result = operations.AddMovies(path, {}, {});
    isDriveAway = false;
    EXPECT_THAT(result.notAddedFiles, ElementsAre(path));
    ASSERT_EQ(state.playList.GetPlayListSize(), 4);
    EXPECT_EQ(Item(3).missingFilePath, path);
}

/// The window opens it a moment later.
TEST_F(Locating, NobodyIsAskedForTheShownItemWhenItsFileIsFound)
{
    SetContent(0, clip);
    state.currentMovieIndex = 0;
    const std::string path = home.Put("media/a", clip);
    Item(0).missingFilePath = path;
    view.onQuestion = [] { ADD_FAILURE() << "the film has just been found"; };
    operations.LocateMovie(0, true); // on a busy machine the search goes on beside the window
    EXPECT_TRUE(WaitFor([&] { return Item(0).fullPathFileName == path; }));
}

/// The session is opened before its disk is there, or while that is silent. The film may have been rendered
/// again overnight, or the disk have an older one.
TEST_F(Locating, WhatWasSavedIsFoundWhenItsDiskComesBackLate)
{
    state.phase = SessionPhase::Local;
    struct Case {
        std::string file, saved, later;
        double age;
        bool isTaken;
    };
    const Case cases[] = {{"lost drive/same.mov", "640 480 100", "640 480 100", 0, true},
                          {"lost drive/new.mov", "641 480 100", "641 480 168", 0, true},
                          {"lost drive/old.mov", "642 480 100", "642 480 90", 9, false},
                          {"silent drive/far.mov", "643 480 100", "643 480 168", 0, true}};
    for (const auto& [file, content, later, age, isTaken] : cases) {
        SCOPED_TRACE(file);
        const std::string path = home.Put(file, content);
        SessionSnapshot saved;
        MovieListEntry& item = saved.movies.emplace_back();
        item.SetFullPath(path);
        item.ComputeHash();
        item.copy.age.placed += age;
        item.copy.age.written += age;
        FilmsHere().Remember(saved.movies); // whoever saves it knows them
        home.Put("evening.qvj", WriteSessionXml(saved));
        home.Put(file, later);
        using namespace std::chrono_literals; // long enough ago to be whole
        std::filesystem::last_write_time(path, std::filesystem::file_time_type::clock::now() - 1h);

        isDriveAway = true;
        std::filesystem::rename(home / "lost drive", home / "away");
        operations.OpenSessionFile(home / "evening.qvj");
        operations.FinishOpening();
        isDriveAway = false;
        std::filesystem::rename(home / "away", home / "lost drive");
        const MovieIndex movie = state.playList.GetPlayList().back();
        ASSERT_EQ(Item(movie).missingFilePath, path);
        ASSERT_TRUE(WaitFor([&] { return !SelectAnswering({path}).empty(); }));
        EXPECT_EQ(Locate(movie, {}), isTaken ? path : "");
        EXPECT_EQ(Item(movie).hash == ComputeFileFingerprint(path), isTaken);
    }
}

TEST_F(Locating, FindsFilesByTheirContent)
{
    SetContent(0, clip);
    home.Put("1/a", other); // a decoy of the same name
    home.Put("2/b", clip);  // another name
    home.Put("3/a", clip);
    home.Put("4/a", clip);
    EXPECT_EQ(Locate(0, {home / "1", home / "2", ""}), "");
    EXPECT_EQ(Locate(0, {home / "1", home / "2", home / "4", home / "3"}), home / "3/a");
    EXPECT_EQ(Item(0).width, 1920);
    EXPECT_THAT(Item(0).usersWhoHaveLocatedThis, ElementsAre(own));
    EXPECT_THAT(Sent(), ElementsAre("MOVIE_LOCATED;0"));
    EXPECT_THAT(Preferences::GetInstance().Copy().SavedSearchDir, ElementsAre(home / "3"));
    EXPECT_EQ(Locate(0, {}), home / "3/a") << "it has one";
    EXPECT_EQ(Sent().size(), 1u);
}

/// As a picture of several passes does, at the finished one.
TEST_F(Locating, AnItemThatNobodyHasLookedAtBeginsWhereItsMediaDoes)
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
    Item(2).lastDisplayedFrame = 1;
    state.currentMovieIndex = 0; // everybody looks at its first frame
    const int expected[] = {0, 2, 1};
    for (const MovieIndex movie : MovieIndexes{0, 1, 2}) {
        const std::string& name = Item(movie).fileName;
        SetContent(movie, "passes of " + name);
        home.Put("here/" + name, "passes of " + name);
        ASSERT_NE(Locate(movie, {home / "here"}), "");
        EXPECT_EQ(Item(movie).lastDisplayedFrame, expected[movie.ToNumber()]);
    }

    home.Put("saved", "passes of a session file");
    home.Put("new", "new passes");
    AddMovieOptions options;
    EXPECT_EQ(ReadNewItem(home / "new", options, passes).entry.lastDisplayedFrame, 2);
    options.currentFrame = 0;
    EXPECT_EQ(ReadNewItem(home / "saved", options, passes).entry.lastDisplayedFrame, 0);
}

/// A session file tells the colour space of whoever has saved it. Some have a shot's EXR frames, others its
/// film.
TEST_F(Locating, AFilmInPlaceOfExrFramesHasTheColoursOfAFilm)
{
    struct Case {
        std::string before, missingPath, codecBefore, codec, after;
    };
    const Case cases[] = {
        {"linear", "", "", "H.264", "sRGB"},                 // saved with the frames
        {"linear", "", "EXR", "H.264", "sRGB"},              // the frames were here
        {"sRGB", "", "H.264", "EXR", "linear"},              // the film was here
        {"sRGB", "/theirs/a_v012.MOV", "", "EXR", "linear"}, // saved with the film
        {"linear", "/theirs/a_v012.1001.EXR", "", "EXR", "linear"},
        {"default", "", "", "EXR", "linear"},
        {"ACEScg", "", "", "H.264", "ACEScg"}, // chosen
        {"sRGB", "", "", "EXR", "sRGB"},
        {"", "", "", "H.264", ""}, // the user wants none
    };
    for (const Case& each : cases) {
        MovieListEntry item, probed;
        item.fileName = "a_v012.1001.exr";
        item.missingFilePath = each.missingPath;
        item.codecName = each.codecBefore;
        item.ocioColourSpace = each.before;
        probed.codecName = each.codec;
        TakeProbedFile(item, probed);
        EXPECT_EQ(item.ocioColourSpace, each.after)
            << each.before << " " << each.missingPath << each.codecBefore << " " << each.codec;
    }
}

/// Macs write "ü" as "u" and two dots, and copies of one film come on different ways.
TEST_F(Locating, FindsNamesThatAreSpeltOtherwise)
{
    const std::string fromMac = "u\u0308ber 1.mov", usual = "über 1.mov";
    for (const auto& [named, onDisk] : {std::pair(fromMac, usual), std::pair(usual, fromMac)}) {
        SetContent(0, clip);
        Item(0).fullPathFileName.clear();
        Item(0).fileName = named;
        home.Put("copies/" + onDisk, clip);
        EXPECT_EQ(Locate(0, {home / "copies"}), home / ("copies/" + onDisk));
        Item(0).fullPathFileName.clear();
        operations.LocateMoviesInFolder(home / "copies", false);
        EXPECT_EQ(Item(0).fullPathFileName, home / ("copies/" + onDisk));
        std::filesystem::remove(home / ("copies/" + onDisk));
    }
    SetContent(1, clip);
    home.Put("für/b", clip);
    EXPECT_EQ(Locate(1, {home / "fu\u0308r"}), home / "für/b") << "the folder";
}

TEST_F(Locating, FindsManyItemsAtOnce)
{
    SetContent(0, clip);
    SetContent(2, other);
    home.Put("1/a", clip);
    home.Put("1/c", other);
    Preferences::GetInstance()->LastDirectory = home / "1";
    locator.LocateMovies({0, 1, 2, 7});
    EXPECT_EQ(Item(0).fullPathFileName, home / "1/a");
    EXPECT_EQ(Item(1).fullPathFileName, "");
    EXPECT_EQ(Item(2).fullPathFileName, home / "1/c");
    EXPECT_THAT(Sent(), ElementsAre("MOVIE_LOCATED;0", "MOVIE_LOCATED;2"));
}

/// Two companies each send a "turntable.mov". The next day both downloads are still there.
TEST_F(Locating, FindsTheDownloadThatStandsBesideAnotherOfItsName)
{
    Item(0).fileName = Item(1).fileName = "über sq.010.mov";
    SetContent(0, clip);
    SetContent(1, other);
    home.Put("1/über sq.010.mov", "1920 1080 97");
    home.Put("1/über sq.010 (2).mov", clip);
    home.Put("1/über sq.010 (3).mov", other);
    EXPECT_EQ(Locate(0, {home / "1"}), home / "1/über sq.010 (2).mov");
    EXPECT_EQ(Locate(1, {home / "1"}), home / "1/über sq.010 (3).mov");

    Item(0).fullPathFileName.clear();
    Item(1).fullPathFileName.clear();
    operations.LocateMoviesInFolder(home / "1", false);
    EXPECT_EQ(Item(0).fullPathFileName, home / "1/über sq.010 (2).mov");
    EXPECT_EQ(Item(1).fullPathFileName, home / "1/über sq.010 (3).mov");
}

/// Everybody has the films from mails of their own, and the owner had saved some of them twice.
TEST_F(Locating, FindsCopiesThatAreNumberedOtherwise)
{
    struct Case {
        std::string item, file;
    };
    const Case cases[] = {{"spot (1).mp4", "spot.mp4"},
                          {"spot.mp4", "spot (1).mp4"},
                          {"spot (1).mp4", "spot (2).mp4"},
                          {"spot (1).mp4", "spot (1) (2).mp4"},
                          {"spu\u0308t (1).mp4", "spüt.mp4"}};
    SetContent(0, clip);
    for (const auto& [item, file] : cases) {
        SCOPED_TRACE(item + " is " + file);
        const std::string folder = home / ("mails/" + item + file);
        Item(0).fileName = item;
        Item(0).fullPathFileName.clear();
        const std::string path = home.Put("mails/" + item + file + "/" + file, "960 540 100");
        Preferences::GetInstance()->UseFileNameForSearching = true;
        EXPECT_EQ(Locate(0, {folder}), "") << "it may be another shot";
        Preferences::GetInstance()->UseFileNameForSearching = false;
        home.Put("mails/" + item + file + "/" + file, clip);
        EXPECT_EQ(Locate(0, {folder}), path);
    }

    SetContent(1, other);
    for (const int movie : {0, 1}) {
        const MovieIndex index = MovieIndex::FromNumber(movie);
        Item(index).fileName = movie == 0 ? "spot (1).mp4" : "end (1).mp4";
        Item(index).fullPathFileName.clear();
        Item(index).remoteInfo.fullPathFileName = "/home/pia/Downloads/" + Item(index).fileName;
    }
    home.Put("dan/spot.mp4", clip);
    const std::string end = home.Put("dan/end.mp4", other);
    EXPECT_NE(Locate(0, {home / "dan"}), "");
    EXPECT_TRUE(WaitFor([&] { return Item(1).fullPathFileName == end; })) << "with the first one";
}

/// Many films take long on a slow disk, and all that were left out would be downloaded once more.
TEST_F(Locating, OnlyWhatIsLookedForInVainTriesThePatience)
{
    Preferences::GetInstance()->LastDirectory = home / "1";
    SetContent(0, clip);
    SetContent(1, other);
    SetContent(2, clip + other);
    home.Put("1/a", clip);
    home.Put("1/c", clip + other);
    constexpr double patience = 0.0001;
    locator.LocateMovies({0, 2}, patience);
    EXPECT_EQ(Item(0).fullPathFileName, home / "1/a");
    EXPECT_EQ(Item(2).fullPathFileName, home / "1/c");

    Item(2).fullPathFileName.clear();
    locator.LocateMovies({1, 2}, patience);
    EXPECT_EQ(Item(2).fullPathFileName, "");
}

TEST_F(Locating, ADriveThatWakesUpDoesNotTryThePatience)
{
    Preferences::GetInstance()->LastDirectory = home / "1";
    SetContent(0, clip);
    SetContent(1, other);
    Item(0).remoteInfo.fullPathFileName = home / "sleeping drive/a";
    home.Put("1/b", other);
    locator.LocateMovies({0, 1}, 400);
    EXPECT_EQ(Item(1).fullPathFileName, home / "1/b");
}

/// Size, beginning and end are equal: the rest tells them apart.
TEST_F(Locating, TellsLikeFilesApart)
{
    SetContent(0, clip);
    std::string alike = clip;
    alike[1500] = 'y';
    home.Put("1/a", alike);
    home.Put("2/a", clip);
    ASSERT_EQ(ComputeFileFingerprint(home / "1/a"), Item(0).hash);
    EXPECT_EQ(Locate(0, {home / "1", home / "2"}), home / "2/a");
}

TEST_F(Locating, FindsOtherVersionsByNameAndShape)
{
    Preferences::GetInstance()->UseFileNameForSearching = true;
    Say("MOVIE_INFO_V21;0;1920;1080;100;0;0;0;0;-1;-1;\"\";\"\";\"C:\\theirs\\a\"");
    home.Put("1/a", "1920 1080 99");
    home.Put("2/a", "1920 800 100");
    home.Put("3/a", "960 540 100");
    EXPECT_EQ(Locate(0, {home / "1", home / "2"}), "");
    EXPECT_EQ(Locate(0, {home / "1", home / "2", home / "3"}), home / "3/a");
}

TEST_F(Locating, ByShapeTheLastDeliveryCounts)
{
    Preferences::GetInstance()->UseFileNameForSearching = true;
    for (const std::string newer : {"2026-12-30", "2026-12-31"}) {
        for (const std::string day : {"2026-12-30", "2026-12-31"}) {
            const std::string path = home.Put(day + "/a", "960 540 100 of " + day);
            if (day != newer)
                std::filesystem::last_write_time(path, std::filesystem::file_time_type::clock::now() -
                                                           std::chrono::hours(24));
        }
        EXPECT_EQ(Locate(0, {home / "2026-12-30", home / "2026-12-31"}), home / (newer + "/a"));
        Item(0).fullPathFileName.clear();
        Item(0).copy = {};
    }
}

/// An older delivery may lie beside the newer one, under what people take for the same name.
TEST_F(Locating, ByShapeAFileDoesNotPassForTheOneBesideItWithTheExactName)
{
    Preferences::GetInstance()->UseFileNameForSearching = true;
    const std::string older = home.Put("1/u\u0308ber.mov", clip), exact = home.Put("1/über.mov", clip + "2");
    Item(0).fileName = "über.mov";
    EXPECT_THAT(locator.OfferSmallerCopies({older, exact}), ElementsAre("über.mov"));
    EXPECT_EQ(Item(0).fullPathFileName, exact);
}

/// As on a drive of a Mac.
TEST_F(Locating, ByShapeAFileIsTakenThatItsDriveFindsUnderBothNames)
{
    Preferences::GetInstance()->UseFileNameForSearching = true;
    const std::string listed = home.Put("1/u\u0308ber.mov", clip);
    std::filesystem::create_hard_link(listed, home / "1/über.mov");
    Item(0).fileName = "über.mov";
    EXPECT_THAT(locator.OfferSmallerCopies({listed}), ElementsAre("über.mov"));
}

TEST_F(Locating, AsksForTheFileWithoutHoldingALock)
{
    SetContent(0, clip);
    home.Put("there/mine.mov", other);
    view.onQuestion = [&] { std::thread([&] { EXPECT_EQ(state.playList.GetPlayListSize(), 3); }).join(); };
    EXPECT_EQ(Locate(0, {}, true), "") << "cancelled";
    view.chosenFile = home / "there/mine.mov";
    EXPECT_EQ(Locate(0, {}, true), "") << "it has other content, and the user does not want that";
    EXPECT_THAT(Sent(), IsEmpty());
    view.differentContent = DifferentContent::OnlyForThisUser;
    EXPECT_EQ(Locate(0, {}, true), view.chosenFile);
    EXPECT_NE(Item(0).copy.hash, Item(0).hash);

    home.Put("text", "no film");
    view.chosenFile = home / "text";
    EXPECT_EQ(Locate(1, {}, true), "");
    EXPECT_TRUE(view.Was("NotAdded text"));

    // Nobody knows its content: the chosen file is the media from now on.
    Item(2).hash.clear();
    view.chosenFile = home / "there/mine.mov";
    EXPECT_EQ(Locate(2, {}, true), "");
    Item(2).adoptFileHash = true;
    Clear();
    EXPECT_EQ(Locate(2, {}, true), view.chosenFile);
    EXPECT_EQ(Item(2).hash, Item(2).copy.hash);
    EXPECT_THAT(Sent(), ElementsAre("MOVIE_LOCATED;2", testing::StartsWith("MOVIE_HASH;2"),
                                    testing::StartsWith("MOVIE_INFO_V21;2;1920;1080;99")));
}

/// Nothing else would find a proxy.
TEST_F(Locating, WhoeverEntersASessionAgainHasTheFilesThatTheyHadChosen)
{
    std::string paths[] = {home.Put("proxies/small.mov", other), home.Put("1/board.tif", MakeBoard('1')),
                           home.Put("2/board.tif", MakeBoard('2'))};
    for (const MovieIndex movie : MovieIndexes{1, 2}) {
        SetContent(movie, MakeBoard(movie == 1 ? '1' : '2'));
        Item(movie).fileName = "board.tif";
    }
    for (const MovieIndex movie : MovieIndexes{0, 1, 2})
        ASSERT_TRUE(locator.GiveFile(movie, paths[movie.ToNumber()]));
    Item(0).missingFilePath = std::exchange(Item(0).fullPathFileName, ""); // its disk went with the network
    controller.SetSessionAddress("left@offline");
    for (const MovieIndex movie : MovieIndexes{0, 1, 2}) {
        Item(movie).fullPathFileName.clear();
        Item(movie).missingFilePath.clear();
        Item(movie).copy = {};
    }
    Preferences::GetInstance()->LastDirectory.clear();
    controller.SetSessionAddress("key@rooms");
    Say("REPLAY_STOP_V13", "me");
    for (const MovieIndex movie : MovieIndexes{0, 1, 2})
        EXPECT_EQ(Locate(movie, {}), paths[movie.ToNumber()]);
}

/// The program may be killed before the session is saved or left.
TEST_F(Locating, WhatIsLocatedOrUnlocatedIsSoInTheNextSession)
{
    const std::string path = home.Put("proxies/small.mov", other);
    for (const bool isUnlocated : {false, true}) {
        ASSERT_TRUE(locator.GiveFile(0, path));
        if (isUnlocated)
            operations.UnlocateMovie(0);
        locator.GetSearch().filmsHere.Flush();
        FilmsHere next;
        next.Refresh();
        MovieListEntry item = Item(0);
        item.fullPathFileName.clear();
        item.searchForFile = true;
        EXPECT_EQ(next.Recall(item), !isUnlocated);
        EXPECT_EQ(next.IsForgotten(path, item), isUnlocated);
        Item(0).fullPathFileName.clear();
    }
}

/// Over night the film may have come to where the others have it.
TEST_F(Locating, AnUnlocatedFileIsNotFoundAgainButTheFilmElsewhere)
{
    SetContent(0, clip);
    Item(0).fileName = "a.mov";
    const std::string file = home.Put("here/a.mov", clip);
    ASSERT_EQ(Locate(0, {home / "here"}), file);
    operations.UnlocateMovie(0);
    Item(0).searchForFile = true; // it is a new item in the next session
    for (const std::string& saved : {std::string(), file}) {
        Item(0).missingFilePath = saved;
        EXPECT_EQ(Locate(0, {home / "here"}), "");
    }
    const std::string film = home.Put("there/a.mov", clip);
    EXPECT_EQ(Locate(0, {home / "here", home / "there"}), film);
    operations.UnlocateMovie(0);
    Item(0).searchForFile = true;
    operations.LocateMoviesInFolder(home / "here", false); // its user wants what is there
    EXPECT_EQ(Item(0).fullPathFileName, file);
}

TEST_F(Locating, KnowsWhatAnAddedFileMeans)
{
    home.Put("x", clip);
    home.Put("copy", clip);
    std::string alike = clip;
    alike[1500] = 'y';
    home.Put("alike", alike);
    std::string third = clip;
    third[1500] = 'z';
    home.Put("third", third);
    SetContent(0, alike); // two items with one fingerprint, the first has its file
    state.playList.SetMoviePath(0, home / "alike");
    SetContent(1, clip);

    Match match = Add(home / "x");
    EXPECT_EQ(std::pair(match.kind, match.movieIndex), std::pair(Match::Located, MovieIndex(1)));
    EXPECT_EQ(Item(1).fullPathFileName, home / "x");
    EXPECT_EQ(Item(0).fullPathFileName, home / "alike") << "the other one keeps its own";
    EXPECT_EQ(Add(home / "x").kind, Match::Present);
    EXPECT_EQ(Add(home / "copy").kind, Match::Present);
    EXPECT_EQ(Add(home / "third").kind, Match::New);
    EXPECT_EQ(Add(home / "nothing").kind, Match::New);

    MovieListEntry pending;
    pending.SetFullPath(home / "third");
    pending.ComputeHash();
    operations.RegisterMovie(pending);
    match = Add(home / "third");
    EXPECT_EQ(std::pair(match.kind, match.movieIndex), std::pair(Match::Present, MovieIndex(-1)));

    home.Put("text", "no film");
    Item(2).hash = ComputeFileFingerprint(home / "text");
    EXPECT_EQ(Add(home / "text").kind, Match::Unreadable);
    EXPECT_EQ(Item(2).fullPathFileName, "");
}

TEST_F(Locating, ACopyTakesThePlaceOfAFileThatHasGoneWithItsDisk)
{
    SetContent(0, clip);
    Item(0).fullPathFileName = view.media = home / "stick/a";
    Item(0).usersWhoHaveLocatedThis = {own};
    state.currentMovieIndex = 0;
    EXPECT_EQ(Add(home.Put("copies/b", clip)).kind, Match::Located);
    EXPECT_EQ(Item(0).fullPathFileName, home / "copies/b");
    EXPECT_THAT(Sent(), ElementsAre("MOVIE_UNLOCATED;0", "MOVIE_LOCATED;0"));
    RunQueue();
    EXPECT_EQ(view.Count("ReloadCurrentMovie"), 1) << "it was still open from the lost one";

    SetContent(1, other);
    Item(1).fileName = "comp.0001.png";
    Item(1).fullPathFileName = home / "v001/comp.0001.png";
    Item(1).fullHash.clear(); // mostly nobody has needed it yet
    home.Put("v002/comp.0002.png", clip);
    EXPECT_EQ(Add(home.Put("v002/comp.0001.png", other)).kind, Match::New)
        << "the next version, which begins like the one that is gone";
}

TEST_F(Locating, ASequenceOpensAnewOnceForAllItsFilmsThatWereMoved)
{
    std::string members;
    for (const auto& [movie, content] : {std::pair(MovieIndex(0), clip), {MovieIndex(1), other}}) {
        SetContent(movie, content);
        Item(movie).fullPathFileName = home / "before/" + Item(movie).fileName;
        Item(movie).UpdateSequenceCrc();
        members += (members.empty() ? "" : ",") + Item(movie).sequenceCrc;
        home.Put("after/" + Item(movie).fileName, content);
    }
    Item(2).fileName = "cut.ref" + members + ".ref";
    state.currentMovieIndex = 2;
    view.media = "before";
    EXPECT_EQ(locator.LocateMoviesByHash({home / "after"}), 2);
    while (!view.Was("ReloadCurrentMovie"))
        ASSERT_TRUE(GuiQueue::RunNext());
    ASSERT_TRUE(UpdateSequenceMembers(controller, 2)); // as the window does then
    RunQueue();
    EXPECT_EQ(view.Count("ReloadCurrentMovie"), 1);
    Item(0).copy.age.placed += 1; // another film lies there now
    ShowArrivedFile(controller, 0, true);
    EXPECT_EQ(view.Count("ReloadCurrentMovie"), 2);
}

TEST_F(Locating, LooksThroughFoldersWithCircles)
{
    SetContent(0, clip);
    SetContent(1, clip);
    home.Put("media/deep/z", clip);
    std::filesystem::create_directory_symlink(home / "media", home / "media/deep/again");
    operations.SelectMovie(1);
    locator.LocateMoviesByHash({home / "media"});
    EXPECT_EQ(Item(0).fullPathFileName, home / "media/deep/z");
    EXPECT_EQ(Item(1).fullPathFileName, home / "media/deep/z");
    RunQueue();
    EXPECT_EQ(view.media, home / "media/deep/z") << "the current item opens";
}

TEST_F(Locating, TakesDroppedFilesInPlaceOfThoseThatWereMoved)
{
    SetContent(0, clip);
    Item(0).fullPathFileName = home / "before/a.mov"; // nobody has opened it since
    EXPECT_EQ(locator.LocateMoviesByHash({home.Put("after/a.mov", clip)}), 1);
    EXPECT_EQ(Item(0).fullPathFileName, home / "after/a.mov");
}

TEST_F(Locating, ForgetsFiles)
{
    home.Put("a", clip);
    ASSERT_TRUE(locator.GiveFile(0, home / "a"));
    Item(0).mediaKind = MediaKind_Movie;
    operations.LinkMovies(1, 0);
    operations.SelectMovie(1);
    Clear();
    operations.UnlocateMovie(0);
    EXPECT_THAT(Sent(), ElementsAre("UNLINK_MOVIE;1", "MOVIE_UNLOCATED;0"));
    EXPECT_EQ(Item(0).fullPathFileName + "|" + Item(0).exportedFilePath, "|" + home / "a");
    EXPECT_THAT(Item(0).usersWhoHaveLocatedThis, IsEmpty());
    EXPECT_TRUE(view.Was("ReloadCurrentMovie")) << "it was shown beside the current one";
    SetContent(0, clip);
    EXPECT_EQ(Locate(0, {home / ""}), "") << "it is not looked for by itself any more";
}

TEST_F(Locating, TellsWhoIsMissingMedia)
{
    EXPECT_EQ(GetMissingMediaText(state, 0), "You and Guest are missing this media file.");
    Say("MOVIE_LOCATED;0");
    EXPECT_EQ(GetMissingMediaText(state, 0), "You are missing this media file.");
    EXPECT_EQ(GetLocationSummaryText(state, 0), "You are missing this media file.");
    ASSERT_TRUE(locator.GiveFile(0, home.Put("a", clip)));
    EXPECT_EQ(GetMissingMediaText(state, 0), "All located.");
    EXPECT_EQ(GetLocationSummaryText(state, 0), "All participants have located this media file.");
    for (const char* id : {"c", "d", "e"})
        state.AddParticipant(id);
    EXPECT_EQ(GetMissingMediaText(state, 0), "Guest, Guest and Guest are missing this media file.");
    EXPECT_EQ(GetLocationSummaryText(state, 0), "3 participants have not located this media file.");
    state.AddParticipant("f");
    EXPECT_EQ(GetMissingMediaText(state, 0), "4 people are missing this media file.");
    EXPECT_EQ(GetMissingMediaText(state, 1), "Everyone is missing this media file.");
    EXPECT_EQ(CountParticipantsWithoutMovie(state, -1), 0);

    state.participants.clear(); // also before the own presence is known
    EXPECT_EQ(GetMissingMediaText(state, 1), "You are missing this media file.");
    EXPECT_TRUE(state.participants.empty());
    state.phase = SessionPhase::Local;
    EXPECT_EQ(GetMissingMediaText(state, 1), "");
}

TEST_F(Locating, EncryptedMediaLeavesThePictureThatItIsAPartOf)
{
    AddItems(2);
    Item(0).fullPathFileName = home.Put("a", "film");
    const auto withdraw = [&](const std::string& linkedHash, const std::vector<SequenceParts::Part>& parts) {
        Item(0).linkedHash = linkedHash;
        state.sequence->parts = parts;
        Item(1).hash = "#b";
        Item(1).fullPathFileName = "/b";
        Item(1).mediaKind = MediaKind_EncryptedMovie;
        view.media = "as it was";
        controller.GetOperations().WithdrawEncryptedMedia();
        EXPECT_EQ(Item(1).fullPathFileName, "");
        return view.media;
    };
    operations.SelectMovie(0);
    EXPECT_EQ(withdraw("", {}), "as it was");
    EXPECT_EQ(withdraw("#b", {}), home / "a") << "opened again without the compared item";
    EXPECT_EQ(withdraw("", {{0, 10, 0}, {1, 10, 0}}), home / "a");
}

TEST_F(Locating, AGuestWhoIsLockedOutForgetsAFileForThemselvesAlone)
{
    ASSERT_TRUE(locator.GiveFile(0, home.Put("a", clip)));
    operations.LinkMovies(1, 0);
    operations.SelectMovie(1);
    state.isOwner = false;
    state.guestsLocked = true;
    Clear();
    operations.UnlocateMovie(0);
    EXPECT_THAT(Sent(), ElementsAre("MOVIE_UNLOCATED;0"));
    EXPECT_TRUE(view.Was("ReloadCurrentMovie")) << "without it";
}

TEST_F(Locating, WhoeverLosesEncryptedMediaLeavesTheOthersTheirComparison)
{
    Item(0).fullPathFileName = "/a";
    Item(0).mediaKind = MediaKind_EncryptedMovie;
    operations.LinkMovies(1, 0);
    operations.SelectMovie(0);
    Clear();
    operations.WithdrawEncryptedMedia();
    EXPECT_EQ(Item(0).fullPathFileName + view.media, "");
    EXPECT_THAT(Sent(), IsEmpty());
}

TEST_F(Locating, KnowsNamesOfFiles)
{
    EXPECT_EQ(SessionNameFromPath("/x/Reel 1.qvj"), "Reel 1");
    EXPECT_EQ(SessionNameFromPath("/x/SCRIPT.XML"), "SCRIPT");
    EXPECT_EQ(GetLocalDownloadName("a.mov"), "a.mov");
    EXPECT_EQ(GetLocalDownloadName("test_video_1.mov").size(), std::string("test_video_1.mov").size() + 4);
    EXPECT_THAT(GetSequenceMembers("/tmp/all.refA1,B2.ref"), ElementsAre("A1", "B2"));
    EXPECT_THAT(GetSequenceMembers("all.ref"), IsEmpty());
}

/// A fade in from black begins like many others, and a new version like the one before.
TEST_F(Locating, ImageSequencesWithTheSameFirstFrameAreTwo)
{
    const std::string black = "64 36 3", dark = std::string(4000, 'd'), bright = dark + "b";
    const auto put = [&](const std::string& start, const std::string& second) {
        home.Put(start + "0001.png", black);
        home.Put(start + "0002.png", second);
        home.Put(start + "0003.png", dark);
        return home / (start + "0001.png");
    };
    const std::string ours = put("v001/sh010.", dark), copy = put("copy/sh010.", dark),
                      renamed = put("copy/comp.", dark), next = put("v002/sh010.", dark + "n");
    std::string middle = dark;
    middle[2000] = 'm';
    const std::string subtle = put("v003/sh010.", middle);
    SetContent(0, black);
    Item(0).fileName = "sh010.0001.png";
    Item(1).hash = Item(0).hash;
    Item(1).fileName = "sh020.0001.png";

    EXPECT_EQ(Add(renamed).kind, Match::New) << "nobody knows what the others have";
    const Match match = Add(put("sh020.", bright));
    EXPECT_EQ(std::pair(match.kind, match.movieIndex), std::pair(Match::Located, MovieIndex(1)));
    locator.LocateMoviesByHash({home / "sh020.0001.png"});
    EXPECT_EQ(Item(0).fullPathFileName, "") << "it would be reported as found, and show another shot";

    EXPECT_EQ(Add(ours).kind, Match::Located);
    for (const std::string& same : {copy, renamed})
        EXPECT_EQ(Add(same).kind, Match::Present) << same;
    for (const std::string& other : {next, subtle})
        EXPECT_EQ(Add(other).kind, Match::New) << other;
    EXPECT_EQ(Add(home.Put("black.0001.png", black)).kind, Match::New) << "a still";
}

TEST_F(Locating, ABoardIsNotTakenForAnotherOfItsSize)
{
    for (const int movie : {0, 1}) {
        const char name = static_cast<char>('a' + movie);
        SetContent(MovieIndex::FromNumber(movie), MakeBoard(name));
        Item(MovieIndex::FromNumber(movie)).fileName = std::string("board ") + name + ".tif";
    }
    EXPECT_EQ(Add(home.Put("board c.tif", MakeBoard('c'))).kind, Match::New);
    locator.LocateMoviesByHash({home.Put("board b.tif", MakeBoard('b'))});
    EXPECT_EQ(Item(0).fullPathFileName, "");
    EXPECT_EQ(Item(1).fullPathFileName, home / "board b.tif");
    EXPECT_EQ(Add(home.Put("board a (2).tif", MakeBoard('a'))).movieIndex, MovieIndex(0))
        << "as a download is named";
}

TEST_F(Locating, BoardsOfSeveralScenesAreToldApartByTheirFolders)
{
    for (const int movie : {0, 1, 2}) {
        MovieListEntry& item = Item(MovieIndex::FromNumber(movie));
        const std::string path = "sc" + std::to_string(movie) + "/board.tif";
        home.Put("boards/" + path, MakeBoard(static_cast<char>('a' + movie)));
        item.fileName = "board.tif";
        item.remoteInfo.fullPathFileName = "/theirs/" + path;
        item.hash = ComputeFileFingerprint(home / ("boards/" + path));
    }
    std::filesystem::remove_all(home / "boards/sc1");
    operations.LocateMoviesInFolder(home / "boards", false);
    EXPECT_EQ(Item(0).fullPathFileName, home / "boards/sc0/board.tif");
    EXPECT_EQ(Item(1).fullPathFileName, "");
    EXPECT_EQ(Item(2).fullPathFileName, home / "boards/sc2/board.tif");
}

/// Downloads of them lie in one folder. The others have told the hashes of the whole files.
TEST_F(Locating, BoardsWithOneNameAreKnownByTheirWholeContent)
{
    for (const int movie : {0, 1}) {
        SetContent(MovieIndex::FromNumber(movie), MakeBoard(static_cast<char>('a' + movie)));
        Item(MovieIndex::FromNumber(movie)).fileName = "board.tif";
        Item(MovieIndex::FromNumber(movie)).remoteInfo.fullPathFileName =
            "/theirs/sc" + std::to_string(movie) + "/board.tif";
    }
    EXPECT_EQ(Add(home.Put("new/board.tif", MakeBoard('c'))).kind, Match::New);
    home.Put("1/board.tif", MakeBoard('b'));
    home.Put("1/board (2).tif", MakeBoard('a'));
    EXPECT_EQ(Locate(0, {home / "1"}), home / "1/board (2).tif");
    EXPECT_EQ(Locate(1, {home / "1"}), home / "1/board.tif");
    Item(0).fullPathFileName.clear();
    EXPECT_EQ(Add(home.Put("renamed.tif", MakeBoard('a'))).kind, Match::Located);
}

TEST_F(Locating, ABoardThatWasPaintedOverIsFoundWhereTheOthersHaveIt)
{
    SetContent(0, MakeBoard('a'));
    Item(0).fileName = "board.tif";
    Item(0).remoteInfo.fullPathFileName = home.Put("sc0/board.tif", MakeBoard('b'));
    EXPECT_EQ(Locate(0, {home / "sc0"}), home / "sc0/board.tif");
    EXPECT_TRUE(Item(0).HasDifferingMedia()) << "it may also be yesterday's copy on a disk of one's own";
    EXPECT_THAT(Sent(), IsEmpty()) << "nobody counts on it";
}

/// They have the same name, and only their folders tell them apart. Elsewhere the disk has another name.
TEST_F(Locating, VersionsWithTheSameFirstFrameAreNotTakenForEachOther)
{
    const auto put = [&](const std::string& folder, const std::string& second) {
        home.Put(folder + "/comp.0002.png", second);
        return home.Put(folder + "/comp.0001.png", "64 36 2");
    };
    const std::string first = put("disk/v1", "red"), second = put("disk/v2", "blue");
    for (const int movie : {0, 1}) {
        SetContent(MovieIndex::FromNumber(movie), "64 36 2");
        Item(MovieIndex::FromNumber(movie)).fileName = "comp.0001.png";
        Item(MovieIndex::FromNumber(movie)).remoteInfo.fullPathFileName =
            "V:\\shots\\v" + std::to_string(movie + 1) + "\\comp.0001.png";
    }
    EXPECT_EQ(Locate(1, {home / "disk/v1"}), "") << "that is the other one's";
    EXPECT_EQ(Locate(1, {home / "disk/v1", home / "disk/v2"}), second);
    operations.LocateMoviesInFolder(home / "disk", false);
    EXPECT_EQ(Item(0).fullPathFileName, first);

    const std::string next = put("disk/v3", "green");
    Item(0).fullPathFileName.clear(); // it has not been opened here yet
    EXPECT_EQ(Add(next).kind, Match::New);
    EXPECT_EQ(Item(0).fullPathFileName, first);
}

/// A Mac has told their names, and the folders are all that tells them apart.
TEST_F(Locating, VersionsAreNotTakenForEachOtherWhenTheirNamesAreSpeltOtherwise)
{
    for (const int version : {1, 2}) {
        const MovieIndex movie = MovieIndex::FromNumber(version - 1);
        const std::string folder = "v" + std::to_string(version);
        SetContent(movie, "64 36 3");
        Item(movie).fileName = "u\u0308ber.0001.png";
        Item(movie).remoteInfo.fullPathFileName = "/Volumes/shots/" + folder + "/u\u0308ber.0001.png";
        home.Put(folder + "/über.0001.png", "64 36 3");
        home.Put(folder + "/über.0002.png", folder);
    }
    const Match match = Add(home / "v2/über.0001.png");
    EXPECT_EQ(std::pair(match.kind, match.movieIndex), std::pair(Match::Located, MovieIndex(1)));
    EXPECT_EQ(Locate(0, {home / "v1", home / "v2"}), home / "v1/über.0001.png");
}

/// A session file brings the link before anybody knows where the other item's file is.
TEST_F(Locating, TheItemBesideTheCurrentOneIsLookedForWhereTheOthersHaveIt)
{
    SetContent(1, clip);
    Item(0).fullPathFileName = "/a";
    Item(0).linkedHash = Item(1).hash;
    operations.SelectMovie(0);
    const std::string path = home.Put("shared/b", clip);
    Say("MOVIE_INFO_V21;1;1920;1080;100;0;0;0;0;-1;-1;\"\";\"\";\"" + path + "\"");
    EXPECT_TRUE(WaitFor([&] { return Item(1).fullPathFileName == path; }));
}

/// Else the others read for days that somebody lacks a film which lies on everybody's disk.
TEST_F(Locating, FilesOnASharedDiskAreTakenBeforeTheirItemsAreShown)
{
    const auto announce = [this](MovieIndex movie, const std::string& name) {
        Item(movie).hash = ComputeFileFingerprint(home.Put(name, "64 48 100 " + name));
        Say("MOVIE_INFO_V21;" + std::to_string(movie.ToNumber()) +
            ";64;48;100;1000;4000;24.0;0;-1;-1;\"\";\"\";\"" + home / name + "\"");
    };
    Say("REPLAY_START_V13", "me");
    announce(0, "a");
    announce(1, "b");
    Say("REPLAY_STOP_V13", "me");
    ASSERT_TRUE(WaitFor([&] { return Item(1).fullPathFileName == home / "b"; }));
    announce(2, "c"); // somebody adds it now
    ASSERT_TRUE(WaitFor([&] { return Item(2).fullPathFileName == home / "c"; }));
    for (const char* const line : {"MOVIE_LOCATED;0", "MOVIE_LOCATED;1", "MOVIE_LOCATED;2"})
        EXPECT_THAT(Sent(), testing::Contains(line));
    EXPECT_THAT(Preferences::GetInstance().Copy().SavedSearchDir, testing::IsEmpty())
        << "it keeps the folders that only this user knows";
}

/// They are read whole, which would be gigabytes for whoever joins. Until then it does that they lie there.
TEST_F(Locating, BoardsOfOthersAreOpenedWhenTheyAreShown)
{
    for (const auto& [movie, name] : {std::pair(MovieIndex(0), "a.tif"), {MovieIndex(1), "b.mov"}}) {
        const std::string path = home.Put(name, "64 48 1 " + std::string(name));
        Item(movie).fileName = name;
        Item(movie).hash = ComputeFileFingerprint(path);
        Item(movie).remoteInfo.fullPathFileName = path;
    }
    const auto isHere = [&](MovieIndex movie) { return !Item(movie).fullPathFileName.empty(); };
    state.currentMovieIndex = 1;
    locator.GetReturnedFiles().Take({0, 1}); // one after the other
    ASSERT_TRUE(WaitFor([&] { return isHere(1); }));
    EXPECT_FALSE(isHere(0));
    EXPECT_EQ(GetMissingMediaText(state, 0), "Guest is missing this media file.");
    EXPECT_THAT(Sent(), testing::Contains("MOVIE_LOCATED;0"));
    operations.SelectMovie(0);
    EXPECT_TRUE(WaitFor([&] { return isHere(0); }));
}

TEST_F(Locating, ABoardThatHasGoneBeforeItIsShownIsToldMissingAgain)
{
    const std::string path = home.Put("a.tif", "64 48 1 a");
    Item(0).fileName = "a.tif";
    Item(0).hash = ComputeFileFingerprint(path);
    Item(0).remoteInfo.fullPathFileName = path;
    locator.GetReturnedFiles().Take({0});
    ASSERT_TRUE(WaitFor([&] { return HasUserLocatedMovie(state, state.ownUserId.Copy(), 0); }));
    std::filesystem::remove(path);
    operations.SelectMovie(0);
    EXPECT_TRUE(WaitFor([&] { return !HasUserLocatedMovie(state, state.ownUserId.Copy(), 0); }));
    EXPECT_THAT(Sent(), testing::Contains("MOVIE_UNLOCATED;0"));
}

/// Its author is about to. Else the proxy of somebody who searches by names would become everybody's film.
TEST_F(Locating, NobodyTellsWhatIsInAnItemOfSomebodyElse)
{
    Preferences::GetInstance()->UseFileNameForSearching = true;
    const std::vector<MovieIndex> movies = {0, 1};
    for (const MovieIndex movie : movies) {
        const std::string name = Item(movie).fileName;
        Item(movie).remoteInfo.fullPathFileName = home.Put(name, "64 48 100 proxy of " + name);
    }
    Item(0).hash = "";
    Item(1).hash = "known";
    locator.GetReturnedFiles().Take(movies); // one after the other
    ASSERT_TRUE(WaitFor([&] { return !Item(1).fullPathFileName.empty(); }));
    EXPECT_EQ(Item(0).fullPathFileName, "");
    EXPECT_THAT(Sent(), testing::Not(testing::Contains(testing::StartsWith("MOVIE_HASH"))));
}

/// Whoever works from home has copied it, and locates one film.
TEST_F(Locating, TheOtherFilesOfACopiedFolderAreTakenWithTheFirstOne)
{
    const std::string names[] = {"dailies/a", "older/b", "dailies/renders/c"};
    for (const std::string disk : {"told by the others", "known from a session file"}) {
        SCOPED_TRACE(disk);
        for (int movie = 0; movie < 3; ++movie) {
            const auto lock = state.playList.GetLock(); // the other version may still be compared
            MovieListEntry& item = Item(MovieIndex::FromNumber(movie));
            const std::string path = home.Put(disk + "/" + names[movie], "64 48 100 " + disk + names[movie]);
            item.fileName = GetFileNameFromPath(path);
            item.SetContent(ReadMediaContent(path));
            item.fullPathFileName.clear();
            item.usersWhoHaveLocatedThis.clear();
            item.remoteInfo.fullPathFileName.clear();
            (disk.starts_with("told") ? item.remoteInfo.fullPathFileName : item.missingFilePath) =
                "P:\\" + disk + "\\show\\" + names[movie];
        }
        std::filesystem::rename(home / disk, home / "copies of what is " + disk);
        home.Put("copies of what is " + disk + "/older/b", "64 48 100 another version");
        const std::string folder = home / "copies of what is " + disk + "/dailies";
        EXPECT_EQ(Locate(0, {folder}), folder + "/a");
        EXPECT_TRUE(WaitFor([&] { return Item(2).fullPathFileName == folder + "/renders/c"; }));
        EXPECT_EQ(Item(1).fullPathFileName, "");
        EXPECT_THAT(Sent(), testing::Contains("MOVIE_LOCATED;2"));
        Clear();
    }
}

/// A colleague has mailed one film, and the disk with all of them comes later.
TEST_F(Locating, TheFolderThatWasLocatedLastIsLookedInToo)
{
    for (const std::string copy : {"copies", "copies/dailies"}) {
        SCOPED_TRACE(copy);
        const std::string names[] = {"a", "b", "c"};
        for (int movie = 0; movie < 3; ++movie) {
            MovieListEntry& item = Item(MovieIndex::FromNumber(movie));
            const std::string path = home.Put((movie == 0 ? "mail" : copy) + "/" + names[movie],
                                              "64 48 100 " + copy + names[movie]);
            item.fileName = names[movie];
            item.SetContent(ReadMediaContent(path));
            item.fullPathFileName.clear();
            item.missingFilePath.clear();
            item.remoteInfo.fullPathFileName = "P:\\" + copy + " of all\\dailies\\" + names[movie];
        }
        EXPECT_EQ(Locate(0, {home / "mail"}), home / "mail/a");
        EXPECT_EQ(Locate(1, {home / copy}), home / copy + "/b");
        EXPECT_TRUE(WaitFor([&] { return Item(2).fullPathFileName == home / copy + "/c"; }));
    }
}

/// Else whoever has the shared disk at another path would have to locate one of each morning's films. Between
/// the two days they have opened the session themselves, where nobody tells another path.
TEST_F(Locating, NewFilmsAreFoundOnTheDiskThatHadYesterdaysAtAnotherPath)
{
    MovieListEntry yesterdays;
    yesterdays.SetFullPath(home.Put("films/monday/a", "64 48 100 a"));
    yesterdays.SetContent(ReadMediaContent(yesterdays.fullPathFileName));
    yesterdays.copy = {yesterdays.GetContent(), {}};
    yesterdays.remoteInfo.fullPathFileName = "/Volumes/films/monday/a";
    for (const bool isOwn : {false, true}) {
        FilmsHere program;
        program.Refresh();
        yesterdays.addedLocally = isOwn;
        program.Remember({yesterdays});
    }
    locator.GetSearch().filmsHere.Refresh();
    const std::string path = home.Put("films/tuesday/b", "64 48 100 b");
    Item(1).hash = ComputeFileFingerprint(path);
    Say("MOVIE_INFO_V21;1;64;48;100;1000;4000;24.0;0;-1;-1;\"\";\"\";\"/Volumes/films/tuesday/b\"");
    EXPECT_TRUE(WaitFor([&] { return Item(1).fullPathFileName == path; }));
}

/// Yesterday "latest" was reviewed, today the version that it led to then. The next one is nothing to that.
TEST_F(Locating, OfTwoFoldersOfTheDiskTheOneCountsThatTheOthersMean)
{
    const std::string meant = home.Put("films/v001/a", clip);
    for (const std::string& disk : {home / "films", std::string("/Volumes/films")})
        for (const std::string& present : {clip, other}) {
            SCOPED_TRACE(disk + " " + present.substr(0, 13));
            MovieListEntry yesterdays;
            yesterdays.SetFullPath(home.Put("films/latest/a", clip));
            yesterdays.SetContent(ReadMediaContent(yesterdays.fullPathFileName));
            yesterdays.copy = {yesterdays.GetContent(), {}};
            yesterdays.remoteInfo.fullPathFileName = disk + "/latest/a";
            FilmsHere().Remember({yesterdays});
            locator.GetSearch().filmsHere.Refresh();
            home.Put("films/latest/a", present);
            Item(0).SetContent(yesterdays.GetContent());
            Item(0).LoseFile();
            Item(0).missingFilePath.clear();
            Say("MOVIE_INFO_V21;0;1920;1080;100;1000;4000;24.0;0;-1;-1;\"\";\"\";\"" + disk + "/v001/a\"");
            ASSERT_TRUE(WaitFor([&] { return !Item(0).fullPathFileName.empty(); }));
            EXPECT_EQ(Item(0).fullPathFileName, meant);
            EXPECT_EQ(Item(0).hash, yesterdays.hash);
        }
}

/// Their line is slow, or their computer. The film itself lies where the others have it, on the same disk.
TEST_F(Locating, TheSmallerCopyOfYesterdayIsStillTheOneThatTheUserHasChosen)
{
    const std::string film = home.Put("films/v001/a", clip);
    MovieListEntry yesterdays;
    yesterdays.SetFullPath(home.Put("films/proxies/a", "960 540 100"));
    yesterdays.SetContent(ReadMediaContent(film));
    yesterdays.AcceptCopy(ReadMediaContent(yesterdays.fullPathFileName));
    yesterdays.remoteInfo.fullPathFileName = film;
    locator.GetSearch().filmsHere.Remember({yesterdays});
    Item(0).SetContent(yesterdays.GetContent());
    Say("MOVIE_INFO_V21;0;1920;1080;100;1000;4000;24.0;0;-1;-1;\"\";\"\";\"" + film + "\"");
    ASSERT_TRUE(WaitFor([&] { return !Item(0).fullPathFileName.empty(); }));
    EXPECT_EQ(Item(0).fullPathFileName, yesterdays.fullPathFileName);
}

/// What is found by its name there may be of any version, and nothing would say so.
TEST_F(Locating, SmallerCopiesOfNewFilmsAreNotTakenFromYesterdaysDelivery)
{
    Preferences::GetInstance()->UseFileNameForSearching = true;
    home.Put("monday/sh020/comp.mov", "960 540 100 old");
    for (const bool isWhole : {false, true}) {
        MovieListEntry yesterdays;
        yesterdays.SetFullPath(home.Put("monday/sh010/comp.mov", isWhole ? clip : "960 540 100"));
        yesterdays.SetContent(isWhole ? ReadMediaContent(yesterdays.fullPathFileName)
                                      : MediaContent{"everybody's", "", {}});
        yesterdays.AcceptCopy(ReadMediaContent(yesterdays.fullPathFileName));
        yesterdays.remoteInfo.fullPathFileName = "/Volumes/films/sh010/comp.mov";
        FilmsHere().Remember({yesterdays});
        locator.GetSearch().filmsHere.Refresh();
        Item(1).fileName = "comp.mov";
        Item(1).hash = "new";
        Item(1).remoteInfo.fullPathFileName = "/Volumes/films/sh020/comp.mov";
        EXPECT_EQ(Locate(1, {}), "") << isWhole;
    }
}

/// Whoever has prepared the session had only heard of it, or had its file on another disk.
TEST_F(Locating, WhatGoesOnLineWithoutItsFileIsAnnouncedWithWhatIsKnownOfIt)
{
    SetContent(0, clip);
    SetContent(1, clip + "1");
    for (const MovieIndex movie : MovieIndexes{0, 1})
        Item(movie).addedLocally = true;
    Say("MOVIE_INFO_V21;0;1920;1080;100;1000;4000;25;9000;-1;-1;\"\";\"PNG\";\"/theirs/a\"");
    operations.SendSessionToRoom();
    EXPECT_THAT(Sent(),
                testing::Contains(testing::StartsWith("MOVIE_INFO_V21;0;1920;1080;100;1000;4000;25")));
    Clear();
    home.Put("1/b", clip + "1");
    EXPECT_EQ(Locate(1, {home / "1"}), home / "1/b");
    EXPECT_THAT(Sent(), testing::Contains(testing::StartsWith("MOVIE_INFO_V21;1;1920;1080;100;")));
}

/// Else everybody would play a sequence of pictures at a rate of their own.
TEST_F(Locating, TheFirstWhoHasTheFileTellsWhatItsAuthorCouldNotTell)
{
    const auto tellsItsFigures = [&](MovieIndex movie, const std::string& content) {
        SetContent(movie, clip);
        Clear();
        EXPECT_TRUE(locator.GiveFile(movie, home.Put(std::to_string(movie.ToNumber()), content)));
        const std::string line = "MOVIE_INFO_V21;" + std::to_string(movie.ToNumber()) + ";1920;1080;";
        return testing::Value(Sent(), testing::Contains(testing::StartsWith(line)));
    };
    EXPECT_FALSE(tellsItsFigures(0, clip)) << "the author's line is still on its way";
    for (const std::string movie : {"1", "2"})
        Say("MOVIE_INFO_V21;" + movie + ";0;0;96;0;0;0;0;-1;-1;\"\";\"\";\"\"");
    EXPECT_TRUE(tellsItsFigures(1, clip));
    EXPECT_FALSE(tellsItsFigures(2, other)) << "this is not what the others have";
}

/// Somebody else has noticed that it was rendered again, before this user has ever looked at it.
TEST_F(Locating, ANewRenderingIsLookedForWhenTheOthersTellWhatItHolds)
{
    SetContent(0, clip);
    const std::string path = home.Put("shots/a", other);
    Say("MOVIE_INFO_V21;0;1920;1080;99;0;0;0;0;-1;-1;\"\";\"\";\"" + path + "\"");
    Say("CHANGE_MOVIE;0;0");
    EXPECT_EQ(Item(0).fullPathFileName, "");
    Say("MOVIE_HASH;0;16#" + ComputeFileFingerprint(path) + ";undefined");
    EXPECT_TRUE(WaitFor([&] { return view.media == path; }));
}

/// On a disk that several people share it is enough when one of them finds it.
TEST_F(Locating, TheOthersHearWhereAFileWasMoved)
{
    const auto getLine = [](const std::string& path) {
        return "MOVIE_INFO_V21;0;1920;1080;100;1000;1;25.000000;9000;-1;-1;\"\";\"PNG\";\"" + path + "\"";
    };
    const std::string top = home.GetPath().substr(0, home.GetPath().find('/', 1));
    const struct {
        std::string before, content;
        bool isTold;
    } cases[] = {{home / "shots/v1/a", clip, true},
                 {"/another disk/v1/a", clip, false}, // there it may still be for the others
                 {top + "/films/v1/a", clip, false},
                 {home / "shots/v1/a", other, false}};
    const std::string now = home / "shots/approved/renamed";
    for (const auto& [before, content, isTold] : cases) {
        SetContent(0, clip);
        Say(getLine(before));
        Item(0).missingFilePath = before;
        Item(0).fullPathFileName.clear();
        Clear();
        EXPECT_TRUE(locator.GiveFile(0, home.Put("shots/approved/renamed", content)));
        EXPECT_EQ(testing::Value(Sent(), testing::Contains(getLine(now))), isTold)
            << before << " " << content;
    }
    for (const bool hasBroughtIt : {false, true}) { // a guest has told meanwhile where their own copy is
        SetContent(0, clip);
        Say(getLine("/home of a guest/a"));
        Item(0).missingFilePath = home / "shots/v1/a";
        Item(0).fullPathFileName.clear();
        Item(0).addedLocally = hasBroughtIt;
        Clear();
        EXPECT_TRUE(locator.GiveFile(0, home.Put("shots/approved/renamed", clip)));
        EXPECT_EQ(testing::Value(Sent(), testing::Contains(getLine(now))), hasBroughtIt);
    }
    Item(0).fullPathFileName.clear();
    Say(getLine(now));
    EXPECT_EQ(Locate(0, {}), now);
}

TEST_F(Locating, EachFileIsAskedForBehindWhatHasNone)
{
    Item(0).fileName = "cut.refA1.ref";
    Item(0).hash.clear();
    Item(1).hash.clear(); // still to be fetched
    SetContent(2, clip);
    view.chosenFile = home.Put("mine", clip);
    EXPECT_TRUE(locator.LocateAllMovies(true));
    EXPECT_EQ(Item(2).fullPathFileName, home / "mine");
    state.playList.SetPlayList({0, 2});
    EXPECT_TRUE(state.AllMoviesLocated());
}
