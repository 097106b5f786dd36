// Films that are rendered again to their places while everybody reviews them.
#include "TestSession.h"

#include "common/foundations/Encodings.h"
#include "common/media/MediaFiles.h"
#include "common/media/SameMedia.h"
#include "common/operations/AddMoviesResult.h"
#include "common/operations/SequenceMembers.h"
#include "common/operations/WholeFileComparison.h"
#include "common/session/AddMovieOptions.h"
#include "common/session/SequenceParts.h"

#include <atomic>
#include <filesystem>
#include <fstream>
#include <future>
#include <thread>
#include <utility>

using testing::Contains;
using testing::IsSupersetOf;
using testing::Not;
using testing::StartsWith;

namespace
{

struct SequenceProbe : IMediaProbe {
    bool Probe(const std::string& first, MovieListEntry& item) override
    {
        const int announced = item.remoteInfo.totalFrames;
        item.totalFrames = announced > 0 ? announced : CountSequenceFrames(first, 0);
        item.mediaKind = item.totalFrames > 1 ? MediaKind_ImageSequence : MediaKind_Image;
        item.framesPerSecond = item.remoteInfo.framesPerSecond;
        item.fileSize = item.remoteInfo.fileSize;
        item.width = item.height = 64;
        return true;
    }
};

class RenderedAgain : public TestSession
{
protected:
    /// Long enough ago to be whole.
    std::string Put(const std::string& name, const std::string& content)
    {
        const std::string there = home.Put(name, content);
        using namespace std::chrono_literals;
        std::filesystem::last_write_time(there, std::filesystem::file_time_type::clock::now() - 1h);
        return there;
    }
    void UseFileInSpiteOfItsContent()
    {
        view.chosenFile = path;
        view.differentContent = DifferentContent::OnlyForThisUser;
        EXPECT_TRUE(controller.GetLocator().AskUserForFile(0));
        EXPECT_TRUE(view.Was("ConfirmDifferentContent"));
    }
    /// "a" lies here, with a copy of the media that everybody knows.
    RenderedAgain()
    {
        AddItems(3);
        Render(before);
        Item(0).SetFullPath(path);
        Item(0).ComputeHash();
        Item(0).sequenceCrc.clear();
        Item(0).UpdateSequenceCrc();
        Item(0).totalFrames = 96;
        Item(0).inFrame = 0;
        Item(0).outFrame = 95;
        Item(0).usersWhoHaveLocatedThis = {own};
        Clear();
    }
    void Render(const std::string& content) { fingerprint = ComputeFileFingerprint(Put("films/a", content)); }
    bool WaitForNewMedia()
    {
        return WaitFor([&] { return Item(0).hash == fingerprint && !Item(0).fullPathFileName.empty(); });
    }

    const std::string path = home / "films/a", before = "64 48 96", after = "64 48 168 better";
    std::string fingerprint;
};

/// Item 0 is a sequence of two frames, which take nine bytes. The others know that.
class FramesRenderedAgain : public RenderedAgain
{
protected:
    FramesRenderedAgain() { session.probe.realProbe = &sequences; }
    void MakeSequence(MovieIndex movie, const std::string& name, const std::string& ending = ".png")
    {
        Item(movie).SetFullPath(Put("films/" + name + ".1001" + ending, "black"));
        Put("films/" + name + ".1002" + ending, "1234");
        Item(movie).ComputeHash();
        Item(movie).mediaKind = MediaKind_ImageSequence;
        Item(movie).width = Item(movie).height = 64;
        Item(movie).totalFrames = 2;
        Item(movie).outFrame = 1;
    }
    void Tell(int size, const std::string& who = "ben")
    {
        Say("MOVIE_INFO_V21;0;64;64;2;1000;1;24;" + std::to_string(size) + ";-1;-1;\"\";\"\";\"" +
                Item(0).fullPathFileName + "\"",
            who);
        if (who == "ben")
            Say("MOVIE_HASH;0;16#" + Item(0).hash + ";undefined");
    }
    void ShowAsMeasured(const std::string& who = "ben")
    {
        Tell(9, who);
        operations.SelectMovie(0);
        ASSERT_TRUE(WaitFor([&] { return Item(0).copy.frames.bytes == 9; }));
    }
    void ShowAgain()
    {
        operations.SelectMovie(1);
        operations.SelectMovie(0);
    }
    void TakeDiskAway()
    {
        std::filesystem::rename(home / "films", home / "away");
        ShowAgain();
        ASSERT_TRUE(WaitFor([&] { return Item(0).fullPathFileName.empty(); }));
    }
    bool IsTold(int frames, int size)
    {
        const auto isSize = [&](const std::string& line) {
            return line.starts_with("MOVIE_INFO_V21;0;64;64;" + std::to_string(frames) + ";") &&
                   line.find(";" + std::to_string(size) + ";") != line.npos;
        };
        return GuiQueue::RunUntil([&] { return std::ranges::any_of(Sent(), isSize); },
                                  std::chrono::seconds(5));
    }
    SequenceProbe sequences;
};

} // namespace

TEST_F(RenderedAgain, IsNoticedWhenItIsShownAndToldToEverybody)
{
    const std::string former = Item(0).hash, crc = Item(0).sequenceCrc;
    operations.LinkMovies(1, 0);
    Item(2).fileName = "cut.ref" + crc + "," + Item(1).sequenceCrc + ".ref";
    state.GetDisplayStore()->SetMovieMarker(0, FrameMarker(ben, "too dark", "Label"));
    Render(after);
    Clear();
    operations.SelectMovie(0);
    ASSERT_TRUE(WaitForNewMedia());
    EXPECT_EQ(Item(0).totalFrames, 168);
    EXPECT_EQ(Item(0).GetLastPlayFrame(), 167) << "all of it was played before";
    EXPECT_EQ(Item(1).linkedHash, fingerprint);
    EXPECT_EQ(Item(2).fileName, "cut.ref" + Item(0).sequenceCrc + "," + Item(1).sequenceCrc + ".ref");
    EXPECT_EQ(state.GetDisplayStore()->GetMovieMarkerText(0), "too dark");
    EXPECT_THAT(
        Sent(),
        IsSupersetOf({StartsWith("MOVIE_INFO_V21;0;64;48;168;"), StartsWith("MOVIE_HASH;0;16#" + fingerprint),
                      StartsWith("SET_MOVIE_PLAY_RANGE;0;0;167;"),
                      StartsWith("LINK_MOVIE;1;16#" + fingerprint), StartsWith("MOVIE_RELOCATE;2;")}));
    EXPECT_TRUE(WaitFor([&] { return view.media == path; }));
}

/// Each tells the whole new name, and the last one holds.
TEST_F(RenderedAgain, ASequenceStaysWholeWhenTwoPeopleNoticeItsNewFilmsAtOnce)
{
    Item(1).totalFrames = 96;
    const std::string former = "cut.ref" + Item(0).sequenceCrc + "," + Item(1).sequenceCrc + ".ref";
    Item(2).fileName = former;
    Render(after);
    operations.SelectMovie(0);
    ASSERT_TRUE(WaitForNewMedia());
    EXPECT_NE(Item(2).fileName, former);
    Say("MOVIE_RELOCATE;2;\"" + former + "\"");
    const SequenceParts played = GetSequenceParts(state, Item(2).fileName);
    EXPECT_EQ(played.GetMovieIndexes(), (std::vector<MovieIndex>{0, 1}));
}

/// "mv v2.mov latest.mov", with both in the session.
TEST_F(RenderedAgain, AFilmThatWasMovedOverAnotherOneStaysTheSameItem)
{
    const std::string next = "64 48 100 the next version", former = Item(0).hash;
    const MovieIndex latest = 0, moved = 1;
    for (const MovieIndex shownFirst : {latest, moved}) {
        SCOPED_TRACE(shownFirst.ToNumber());
        Render(before);
        Item(latest).fullPathFileName = path;
        Item(moved).SetFullPath(home.Put("films/b", next));
        Item(moved).ComputeHash();
        std::filesystem::rename(home / "films/b", path);
        operations.SelectMovie(shownFirst);
        operations.SelectMovie(shownFirst == latest ? moved : latest);
        EXPECT_TRUE(WaitFor([&] { return Item(moved).fullPathFileName == path; }));
        EXPECT_EQ(Item(latest).fullPathFileName, "") << "nobody has the former film any more";
        EXPECT_EQ(Item(latest).hash, former);
    }
}

/// A local copy was taken while the disk was away, or the film was downloaded.
TEST_F(RenderedAgain, IsTakenFromItsPlaceAlsoByWhoeverHasAFormerCopyElsewhere)
{
    Say("MOVIE_INFO_V21;0;64;48;168;1000;7000;24;900;-1;-1;\"\";\"\";\"" + (home / "disk/a") + "\"");
    const std::string tell = "MOVIE_HASH;0;16#";
    Say(tell + ComputeFileFingerprint(home.Put("new", after)) + ";undefined");
    ASSERT_TRUE(WaitFor([&] { return std::ranges::count(Sent(), "MOVIE_UNLOCATED;0") > 0; }));
    const auto isTaken = [&] {
        return GuiQueue::RunUntil([&] { return Item(0).HasSharedMedia(); }, std::chrono::seconds(8));
    };
    home.Put("disk/a", after);
    operations.SelectMovie(0);
    ASSERT_TRUE(isTaken()) << "when it is shown";
    EXPECT_EQ(Item(0).fullPathFileName, home / "disk/a");
    EXPECT_THAT(Sent(), Contains("MOVIE_LOCATED;0"));
    EXPECT_TRUE(WaitFor([&] { return view.Was("ReloadCurrentMovie"); }));

    Item(0).fullPathFileName = path;
    Item(0).copy = {ReadMediaContent(path)};
    Say(tell + ComputeFileFingerprint(home.Put("disk/a", after + " still")) + ";undefined");
    EXPECT_TRUE(isTaken()) << "when a colleague tells of it";
}

/// The new version is broken, or the client prefers the former one.
TEST_F(RenderedAgain, AVersionIsEverybodysAgainWhenItsFolderIsBackInPlace)
{
    using namespace std::chrono_literals;
    const auto link = [&](const std::string& folder) {
        std::filesystem::remove(home / "link");
        std::filesystem::create_directory_symlink(home / folder, home / "link");
    };
    const auto rename = [&](const std::string& folder, const std::string& place) {
        std::filesystem::rename(home / folder, home / place);
    };
    const auto put = [&](const std::string& file, const std::string& content, std::chrono::hours age) {
        home.Put(file, content);
        std::filesystem::last_write_time(home / file, std::filesystem::file_time_type::clock::now() - age);
    };
    put("v001/shots/a", before, 2h);
    std::this_thread::sleep_for(1100ms); // ages are whole seconds
    put("v002/shots/a", after, 1h);
    put("latest/shots/a", after, 1h);
    link("v002");
    const std::pair<std::string, std::function<void()>> ways[] = {{"link", [&] { link("v001"); }},
                                                                  {"latest", [&] {
                                                                       rename("latest", "broken");
                                                                       rename("v001", "latest");
                                                                   }}};
    for (const auto& [place, goBack] : ways) {
        SCOPED_TRACE(place);
        Item(0).SetFullPath(home / (place + "/shots/a"));
        Item(0).mediaKind = MediaKind_Unknown;
        Item(0).ComputeHash();
        goBack();
        fingerprint = ComputeFileFingerprint(Item(0).fullPathFileName);
        ASSERT_NE(Item(0).hash, fingerprint);
        operations.SelectMovie(0);
        EXPECT_TRUE(GuiQueue::RunUntil(
            [&] { return Item(0).hash == fingerprint && !Item(0).fullPathFileName.empty(); }, 8s));
    }
}

/// "mv v3.mov latest.mov", the next day.
TEST_F(RenderedAgain, WhatIsRenderedOverAMovedFilmBelongsToTheItemOfThatName)
{
    const std::string next = home.Put("films/b", "64 48 100 the next version");
    std::filesystem::last_write_time(next, std::filesystem::last_write_time(path));
    Item(1).SetFullPath(next);
    Item(1).ComputeHash();
    const std::string moved = Item(1).hash;
    std::filesystem::rename(next, path);
    operations.SelectMovie(0);
    ASSERT_TRUE(WaitFor([&] { return Item(1).fullPathFileName == path; }));
    Render(after);
    operations.SelectMovie(1);
    operations.SelectMovie(0);
    EXPECT_TRUE(WaitForNewMedia());
    EXPECT_EQ(Item(1).hash, moved);
}

/// A new first shot was put in, and all others were exported under the next number.
TEST_F(RenderedAgain, EachShotIsWhatLiesAtItsPlaceWhenTheirNumbersHaveMovedOn)
{
    const std::string contents[] = {"64 48 96 new", "64 48 96 first", "64 48 96 second", "64 48 96 third"};
    const std::string names[] = {"a", "b", "c"};
    const auto exportFrom = [&](int first) {
        for (int shot = 0; shot < 3; ++shot) {
            const std::string place = home.Put("films/" + names[shot], contents[first + shot]);
            std::filesystem::last_write_time(place, std::filesystem::last_write_time(path));
        }
    };
    for (const std::vector<MovieIndex>& order : {std::vector<MovieIndex>{0, 1, 2}, {2, 1, 0}}) {
        exportFrom(1);
        for (const MovieIndex movie : order) {
            Item(movie).SetFullPath(home / "films/" + names[movie.ToNumber()]);
            Item(movie).ComputeHash();
        }
        exportFrom(0);
        for (const MovieIndex movie : order)
            operations.SelectMovie(movie);
        for (const MovieIndex movie : order) {
            const std::string place = home / "films/" + names[movie.ToNumber()];
            EXPECT_TRUE(WaitFor([&] {
                return Item(movie).fullPathFileName == place &&
                       Item(movie).hash == ComputeFileFingerprint(place);
            })) << place;
        }
    }
}

/// Overnight, say. A reel of 300 would be opened 300 times, and a former name that comes back late would undo
/// the next one.
TEST_F(RenderedAgain, ASequenceGetsOneNameForAllItsNewFilms)
{
    const std::string other = home.Put("films/b", "64 48 96 the next scene");
    Item(1).SetFullPath(other);
    Item(1).ComputeHash();
    Item(1).sequenceCrc.clear();
    Item(1).UpdateSequenceCrc();
    Item(2).fileName = "cut.ref" + Item(0).sequenceCrc + "," + Item(1).sequenceCrc + ".ref";
    Item(2).fullPathFileName = home / Item(2).fileName;
    std::filesystem::rename(home.Put("new", "64 48 96 the next scene, better"), other);
    std::filesystem::last_write_time(other, std::filesystem::last_write_time(path));
    Render(after);
    Clear();
    operations.SelectMovie(2);
    ASSERT_TRUE(WaitFor([&] { return view.IsMediaOpen(); }));
    const std::string present = "cut.ref" + GetSequenceCrc(ComputeFileFingerprint(path)) + "," +
                                GetSequenceCrc(ComputeFileFingerprint(other)) + ".ref";
    EXPECT_EQ(Item(2).fileName, present);
    std::vector<std::string> names = Sent();
    std::erase_if(names, [](const std::string& line) { return !line.starts_with("MOVIE_RELOCATE"); });
    EXPECT_THAT(names, testing::ElementsAre("MOVIE_RELOCATE;2;\"" + present + "\""));
}

/// Somebody may notice and put the right film back.
TEST_F(RenderedAgain, ASequenceGoesOnPlayingBothFilmsWhenOneWasCopiedOverTheOther)
{
    const std::string next = "64 48 100 the next scene", other = home.Put("films/b", next);
    const MovieIndex first = 0, second = 1;
    for (const auto& [overwritten, kept] : {std::pair(first, second), std::pair(second, first)}) {
        SCOPED_TRACE(overwritten.ToNumber());
        Render(before);
        Item(overwritten).SetFullPath(path);
        Item(kept).SetFullPath(other);
        for (const MovieIndex movie : {first, second}) {
            Item(movie).ComputeHash();
            Item(movie).formerContents.clear();
            Item(movie).totalFrames = 96;
        }
        Item(2).fileName = "cut.ref" + Item(0).sequenceCrc + "," + Item(1).sequenceCrc + ".ref";
        for (const std::string& content : {next, before}) {
            Render(content);
            operations.SelectMovie(overwritten);
            ASSERT_TRUE(WaitFor([&] {
                return Item(overwritten).hash == fingerprint && !Item(overwritten).fullPathFileName.empty();
            }));
            const SequenceParts played = GetSequenceParts(state, Item(2).fileName);
            EXPECT_EQ(played.GetMovieIndexes(), std::vector({first, second})) << Item(2).fileName;
        }
    }
}

/// Uncompressed films of one length may begin and end alike, and these have one file name in two folders.
TEST_F(RenderedAgain, ASequenceGoesOnPlayingBothFilmsWhenTheyBeginAlikeNow)
{
    const std::string ends(1500, ' '), other = home.Put("other/a", "64 48 168" + ends + "other" + ends);
    Item(1).SetFullPath(other);
    Item(1).ComputeHash();
    Item(1).totalFrames = 168;
    const std::string cut = "cut.ref" + Item(0).sequenceCrc + "," + Item(1).sequenceCrc + ".ref";
    Item(2).fileName = cut;
    for (const std::string present : {"first", "first, again"}) {
        Render("64 48 168" + ends + present + ends);
        operations.SelectMovie(1);
        operations.SelectMovie(0);
        ASSERT_TRUE(WaitFor([&] { return Item(0).hash == fingerprint; }));
        EXPECT_EQ(Item(0).hash == Item(1).hash, present == "first");
        EXPECT_EQ(GetSequenceParts(state, Item(2).fileName).GetMovieIndexes(),
                  (std::vector<MovieIndex>{0, 1}))
            << Item(2).fileName;
    }
    EXPECT_NE(Item(2).fileName, cut);
}

/// Such as one that was downloaded just now.
TEST_F(RenderedAgain, ASequenceKeepsItsFilmWhenAnEarlierItemTurnsOutToBeginAlike)
{
    Item(1).SetFullPath(home.Put("films/b", before));
    Item(1).ComputeHash();
    Item(2).fileName = "cut.ref" + Item(1).sequenceCrc + ".ref";
    const MovieListEntry arrived = Item(0);
    Item(0).SetContent({});
    Item(0).fullPathFileName.clear();
    ASSERT_TRUE(controller.GetLocator().TakeFile(arrived));
    ASSERT_EQ(Item(0).hash, Item(1).hash);
    EXPECT_EQ(state.playList.FindEntryBySequenceCrc(GetSequenceMembers(Item(2).fileName).at(0))->movieIndex,
              MovieIndex(1));
}

TEST_F(RenderedAgain, IsNoticedWhenTheShownItemIsChosenOnceMore)
{
    operations.SelectMovie(0);
    ASSERT_TRUE(WaitFor([&] { return view.media == path; }));
    Render(after);
    operations.SelectMovie(0);
    EXPECT_TRUE(WaitForNewMedia());
}

TEST_F(RenderedAgain, WhoeverShowsItTooEarlyIsToldSo)
{
    operations.SelectMovie(0);
    ASSERT_TRUE(WaitFor([&] { return view.media == path; }));
    home.Put("films/a", "x");
    std::atomic<bool> isTold = false;
    const std::future<void> render = std::async(std::launch::async, [&] {
        for (; !isTold; std::this_thread::sleep_for(std::chrono::milliseconds(50)))
            std::ofstream(path, std::ios::app) << 'x';
    });
    operations.SelectMovie(0);
    EXPECT_TRUE(
        WaitFor([&] { return view.status == "The new a is still being written. Choose it again later."; }));
    isTold = true;
}

/// They would look for the former one, which nobody has.
TEST_F(RenderedAgain, IsNoticedWhenSomebodyJoins)
{
    operations.SelectMovie(0);
    ASSERT_TRUE(WaitFor([&] { return view.media == path; }));
    Render(after);
    state.isOwner = true;
    state.participants[ben].drawingColour = 0;
    Say("USER_INFO;\"Ben\";255");
    EXPECT_TRUE(WaitForNewMedia());
}

TEST_F(RenderedAgain, IsFoundAlthoughTheFormerOneWasDeletedFirst)
{
    std::filesystem::remove(path);
    operations.SelectMovie(0);
    EXPECT_TRUE(WaitFor([&] { return Item(0).fullPathFileName.empty(); }));
    Render(after);
    operations.SelectMovie(0);
    EXPECT_TRUE(WaitForNewMedia());
}

/// Everybody would get a shorter film, and lose it again.
TEST_F(RenderedAgain, IsNotToldWhileOnlyAPartWasCopied)
{
    const std::string whole = fingerprint;
    Render("64 48 60 of 168");
    operations.SelectMovie(0);
    ASSERT_TRUE(WaitFor([&] { return Item(0).fullPathFileName.empty(); }));
    ASSERT_FALSE(controller.GetLocator().LocateMovie(0, {}, false));
    EXPECT_EQ(Item(0).hash, whole);
    EXPECT_THAT(Sent(), Not(Contains(StartsWith("MOVIE_HASH"))));

    view.chosenFile = path; // the user wants to see what is there
    view.differentContent = DifferentContent::OnlyForThisUser;
    EXPECT_TRUE(controller.GetLocator().AskUserForFile(0));
    EXPECT_EQ(Item(0).fullPathFileName, path);
    EXPECT_EQ(Item(0).hash, whole);
    // What comes to be there may also be an old proxy: the user says whether everybody is to have it.
    Render(after);
    operations.SelectMovie(0);
    EXPECT_TRUE(WaitFor([&] { return Item(0).copy.hash == fingerprint; }));
    EXPECT_THAT(Sent(), Not(Contains(StartsWith("MOVIE_HASH"))));
    view.differentContent = DifferentContent::NewForEverybody;
    EXPECT_TRUE(controller.GetLocator().AskUserForFile(0));
    EXPECT_TRUE(WaitForNewMedia());
}

TEST_F(RenderedAgain, IsFoundWhenItComesAfterTheRunningSearchHasPassedItsPlace)
{
    Preferences::GetInstance()->DefaultDownloadFolder = home / "downloads";
    home.Put("downloads/a", before);
    std::atomic<bool> hasPassed = false;
    std::promise<void> isChosenAgain;
    session.probe.onProbe = [&] {
        if (hasPassed.exchange(true))
            return;
        isChosenAgain.get_future().wait();
        home.Put("downloads/a", "damaged");
    };
    std::filesystem::remove(path);
    operations.SelectMovie(0);
    ASSERT_TRUE(WaitFor([&] { return hasPassed.load(); }));
    Render(after);
    operations.SelectMovie(0);
    isChosenAgain.set_value();
    EXPECT_TRUE(WaitForNewMedia());
}

/// Its frames come one by one, over hours. Those that are still to come may have drawings.
TEST_F(FramesRenderedAgain, KeepTheirCountAndRateWhileTheFirstOnesAreThere)
{
    Item(0).SetFullPath(Put("films/a.1001.png", before));
    Item(0).ComputeHash();
    Item(0).mediaKind = MediaKind_ImageSequence;
    Item(0).remoteInfo = {.totalFrames = 96, .framesPerSecond = 24};
    for (const int rendered : {1, 100}) {
        for (int frame = 1; frame <= rendered; ++frame)
            Put("films/a." + std::to_string(1000 + frame) + ".png", after + std::to_string(rendered));
        fingerprint = ComputeFileFingerprint(Item(0).fullPathFileName);
        operations.SelectMovie(1);
        operations.SelectMovie(0);
        ASSERT_TRUE(WaitForNewMedia());
        EXPECT_EQ(Item(0).mediaKind, MediaKind_ImageSequence);
        EXPECT_EQ(Item(0).totalFrames, std::max(96, rendered));
        EXPECT_EQ(Item(0).GetLastPlayFrame(), std::max(96, rendered) - 1);
        EXPECT_THAT(Sent(), Contains(testing::MatchesRegex("MOVIE_INFO_V21;0;64;64;.*;24\\.0*;.*")));
        Clear();
    }
}

/// Its first frame is black, and stays as it is.
TEST_F(FramesRenderedAgain, AreKnownByTheSizeOfAll)
{
    MakeSequence(0, "a");
    ShowAsMeasured();
    Clear();
    Put("films/a.1002.png", "12345678");
    operations.SelectMovie(0);
    EXPECT_TRUE(IsTold(2, 13)) << "whoever had the former one tells";
    EXPECT_THAT(Sent(), Contains(StartsWith("MOVIE_HASH;0;16#" + Item(0).hash)));
    Put("films/a.1002.png", "123456789");
    Say("MOVIE_UNLOCATED;0");
    EXPECT_TRUE(IsTold(2, 14)) << "a colleague has looked at the same disk later";

    Clear();
    Tell(15); // a colleague has the next one
    EXPECT_TRUE(WaitFor([&] {
        return view.status.find("has a newer copy of a.1001.png. Yours is the former one.") !=
               std::string::npos;
    }));
    EXPECT_THAT(Sent(), Contains("MOVIE_UNLOCATED;0"));
    EXPECT_EQ(view.media, Item(0).fullPathFileName) << "it is better than none";
    operations.SelectMovie(0);
    EXPECT_FALSE(GuiQueue::RunUntil([&] { return Item(0).HasSharedMedia(); }, std::chrono::seconds(2)))
        << "it is found when the new one is looked for, and stays the former one";

    Put("films/a.1002.png", "1234567890");
    operations.SelectMovie(0);
    EXPECT_TRUE(WaitFor([&] { return std::ranges::count(Sent(), "MOVIE_LOCATED;0") > 0; }));
    EXPECT_TRUE(Item(0).HasSharedMedia());
}

TEST_F(FramesRenderedAgain, AreToldAlsoOfTheItemThatTheShownOneIsComparedWith)
{
    MakeSequence(0, "a");
    ShowAsMeasured();
    MakeSequence(1, "b");
    LinkItems(state.playList, 1, 0);
    operations.SelectMovie(1);
    ASSERT_TRUE(WaitFor([&] { return view.media == Item(1).fullPathFileName; }));
    Clear();
    Put("films/a.1002.png", "12345678");
    operations.SelectMovie(1);
    EXPECT_TRUE(IsTold(2, 13));
}

/// Of TIFF files the first frame is read whole.
TEST_F(FramesRenderedAgain, AreToldWhenTheirDiskComesBackWithThem)
{
    for (const std::string ending : {".png", ".tif"}) {
        SCOPED_TRACE(ending);
        MakeSequence(0, "a", ending);
        ShowAsMeasured();
        TakeDiskAway();
        Put("away/a.1002" + ending, "12345678");
        std::filesystem::rename(home / "away", home / "films");
        Clear();
        ShowAgain();
        EXPECT_TRUE(IsTold(2, 13));
        EXPECT_FALSE(Item(0).HasDifferingMedia());
        std::filesystem::remove_all(home / "films");
        operations.SelectMovie(1);
    }
}

TEST_F(FramesRenderedAgain, AreEverybodysWhenTheUserShowsThemAndSaysSo)
{
    MakeSequence(0, "a");
    ShowAsMeasured();
    Tell(12); // the others have other frames
    ASSERT_TRUE(WaitFor([&] { return std::ranges::count(Sent(), "MOVIE_UNLOCATED;0") > 0; }));
    view.chosenFile = Put("own/a.1001.png", "black");
    Put("own/a.1002.png", "12345678");
    view.differentContent = DifferentContent::NewForEverybody;
    Clear();
    EXPECT_TRUE(controller.GetLocator().AskUserForFile(0));
    EXPECT_TRUE(IsTold(2, 13));
    EXPECT_EQ(Item(0).fullPathFileName, view.chosenFile);
    EXPECT_FALSE(Item(0).HasDifferingMedia());
}

TEST_F(FramesRenderedAgain, AFormerCopyStaysThatOfWhoeverHasBroughtTheItem)
{
    MakeSequence(0, "a");
    Item(0).addedLocally = true;
    ShowAsMeasured("me");
    TakeDiskAway();
    view.chosenFile = Put("own/a.1001.png", "black");
    Put("own/a.1002.png", "1");
    view.differentContent = DifferentContent::OnlyForThisUser;
    Clear();
    EXPECT_TRUE(controller.GetLocator().AskUserForFile(0));
    EXPECT_FALSE(IsTold(2, 6));
    EXPECT_TRUE(Item(0).HasDifferingMedia());
}

TEST_F(FramesRenderedAgain, TheirSizeIsToldByWhoeverAddsTheRest)
{
    MakeSequence(0, "a");
    ShowAsMeasured();
    Put("films/a.1003.png", "123");
    Clear();
    operations.AddMovieFiles({home / "films/a.1001.png"}, false, false, {});
    EXPECT_TRUE(IsTold(3, 12));
}

/// The later ones may still be coming, and others who see the same disk would tell another half.
TEST_F(FramesRenderedAgain, AreToldWithoutTheirSizeUntilAllAreThere)
{
    MakeSequence(0, "a");
    ShowAsMeasured();
    Put("films/a.1001.png", "white");
    Put("films/a.1002.png", "12345678");
    Clear();
    ShowAgain();
    EXPECT_TRUE(IsTold(2, 0));
    EXPECT_TRUE(IsTold(2, 13));
}

/// This user had the former ones yesterday, and a colleague brings the item today. Where only the former ones
/// lie, that is told when the item is shown: nobody reads all frames of a long playlist before.
TEST_F(FramesRenderedAgain, OverNightAreMissingToNobodyBeforeTheyAreMeasured)
{
    for (const bool areHere : {true, false}) {
        SCOPED_TRACE(areHere);
        operations.SelectMovie(0);
        MakeSequence(1, "a");
        Item(1).copy.frames = {2, 9};
        controller.GetLocator().GetSearch().filmsHere.Remember({Item(1)});
        const std::string first = std::exchange(Item(1).fullPathFileName, "");
        Item(1).mediaKind = MediaKind_Unknown;
        Item(1).copy = {};
        Item(1).usersWhoHaveLocatedThis.clear();
        if (areHere)
            Put("films/a.1002.png", "12345678");
        Clear();
        Say("MOVIE_INFO_V21;1;64;64;2;1000;1;24;13;-1;-1;\"\";\"\";\"" + first + "\"");
        ASSERT_TRUE(WaitFor([&] { return Item(1).fullPathFileName == first; }));
        EXPECT_THAT(Sent(), Contains("MOVIE_LOCATED;1"));
        operations.SelectMovie(1);
        ASSERT_TRUE(WaitFor([&] { return Item(1).copy.frames.bytes == (areHere ? 13 : 9); }));
        EXPECT_EQ(std::ranges::count(Sent(), "MOVIE_UNLOCATED;1"), areHere ? 0 : 1);
        controller.GetStatusText().SetStatusText(""); // what was told a moment ago
        EXPECT_EQ(view.status == "Your copy of this media file differs from that of the others.", !areHere);
    }
}

/// Two see one disk. One has measured half of what is rendered, and takes that back.
TEST_F(FramesRenderedAgain, AreHereAgainForWhoeverLackedThemAMomentAgoAndTellsTheNextOnes)
{
    MakeSequence(0, "a");
    ShowAsMeasured();
    Tell(12);
    ASSERT_TRUE(WaitFor([&] { return std::ranges::count(Sent(), "MOVIE_UNLOCATED;0") > 0; }));
    Put("films/a.1002.png", "12345678");
    Clear();
    Tell(9);
    EXPECT_TRUE(IsTold(2, 13));
    EXPECT_THAT(Sent(), Contains("MOVIE_LOCATED;0"));
}

/// It was copied while the render went on.
TEST_F(FramesRenderedAgain, DifferFromAnIncompleteCopy)
{
    MakeSequence(0, "a");
    Say("MOVIE_INFO_V21;0;64;64;3;1000;1;24;20;-1;-1;\"\";\"\";\"/theirs/a.1001.png\"");
    operations.SelectMovie(0);
    EXPECT_TRUE(WaitFor([&] { return Item(0).HasDifferingMedia(); }));
}

/// They were compared when there were only two. The third one is an old one, too.
TEST_F(FramesRenderedAgain, OfAFormerRenderingAreNotToldByWhoeverHasMoreOfIt)
{
    MakeSequence(0, "a");
    ShowAsMeasured();
    Put("films/a.1003.png", "123");
    Clear();
    Say("MOVIE_INFO_V21;0;64;64;3;1000;1;24;20;-1;-1;\"\";\"\";\"/theirs/a.1001.png\"");
    ShowAgain();
    EXPECT_TRUE(WaitFor([&] { return std::ranges::count(Sent(), "MOVIE_UNLOCATED;0") > 0; }));
    EXPECT_FALSE(IsTold(3, 12));
    EXPECT_TRUE(Item(0).HasDifferingMedia());

    // A colleague who sees the same disk, and has looked at half of what was rendered, shall look once more.
    Clear();
    Put("films/a.1003.png", "1234");
    ShowAgain();
    EXPECT_TRUE(WaitFor([&] { return std::ranges::count(Sent(), "MOVIE_UNLOCATED;0") > 0; }));
}

/// It is chosen again and again meanwhile.
TEST_F(FramesRenderedAgain, OtherItemsDoNotWaitForOneThatIsWrittenForLong)
{
    MakeSequence(0, "a");
    MakeSequence(1, "b");
    Tell(9);
    Item(0).addedLocally = true;
    controller.GetLocator().GetComparison().CompareWithJoined({0});
    std::atomic<bool> ends = false;
    std::jthread writer([&] {
        for (std::string content = "1"; !ends; content += "1") {
            home.Put("films/a.1002.png", content);
            std::this_thread::sleep_for(std::chrono::milliseconds(200));
        }
    });
    for (int times = 0; times < 12; ++times) {
        operations.SelectMovie(0);
        GuiQueue::RunUntil([] { return false; }, std::chrono::milliseconds(300));
    }
    operations.SelectMovie(1);
    EXPECT_TRUE(GuiQueue::RunUntil([&] { return Item(1).copy.frames.bytes == 9; }, std::chrono::seconds(6)));
    ends = true;
}

TEST_F(RenderedAgain, ItsFormerUploadIsNoLongerShownAsComplete)
{
    const auto upload = [&] {
        operations.UploadMovies(Item(0).transferAccount, {0});
        session.streams.back()->SetStatus(0, DataStreamStatus::Finished);
        Item(0).uploaded = true;
    };
    Item(0).transferAccount = CreateAccountForURL(URL("ftp://host/a"));
    upload();
    Render(after);
    Clear();
    operations.SelectMovie(0);
    ASSERT_TRUE(WaitForNewMedia());
    EXPECT_THAT(Sent(), Contains("MOVIE_UNUPLOADED;0"));
    EXPECT_FALSE(Item(0).transferStream);

    upload();
    Say("MOVIE_UNUPLOADED;0"); // a colleague has noticed the next one
    EXPECT_FALSE(Item(0).transferStream);
}

TEST_F(RenderedAgain, IsTheSameItemWhenItIsAddedAgain)
{
    Render(after);
    const AddMoviesResult result = operations.AddMovies(path, {}, {});
    EXPECT_THAT(result.locatedFiles, Contains(path));
    EXPECT_THAT(result.alreadyPresentFiles, testing::IsEmpty()) << "they have not been added, users are told";
    EXPECT_TRUE(WaitForNewMedia());
    EXPECT_THAT(Sent(), Not(Contains(StartsWith("REGISTER_MOVIES"))));
}

/// Yesterday's cut was added by mistake, and today's written over it, which everybody looks at.
TEST_F(RenderedAgain, GoesToTheItemThatLacksItAndNotToTheFormerCutThatLayThere)
{
    const std::string former = Item(0).hash;
    Item(1).fileName = "cut.mov"; // the file has another name
    for (const bool isNoticedFirst : {false, true}) {
        SCOPED_TRACE(isNoticedFirst);
        Render(before);
        Item(0).fullPathFileName = path;
        Render(after);
        Item(1).fullPathFileName.clear();
        Item(1).SetContent(ReadMediaContent(path));
        Item(1).copy = {};
        if (isNoticedFirst)
            controller.GetLocator().LocateMovie(0, {}, false);
        const AddMoviesResult result = operations.AddMovies(path, {}, {});
        EXPECT_EQ(isNoticedFirst ? result.alreadyPresentFiles : result.locatedFiles, std::vector{path});
        EXPECT_TRUE(WaitFor([&] { return Item(1).fullPathFileName == path; }));
        operations.SelectMovie(0);
        EXPECT_TRUE(WaitFor([&] { return Item(0).fullPathFileName.empty(); }));
        EXPECT_EQ(Item(0).hash, former);
    }
}

/// Each artist has a path of their own to the shared disk.
TEST_F(RenderedAgain, BecomesEverybodysWhenTheUserShowsItUnderAnotherPathAndSaysSo)
{
    struct Case {
        const char* what;
        std::string name;
        double age;
        bool mayChange, becomesEverybodys;
        std::string content;
    };
    const std::string oldest = "64 48 90 first";
    Item(0).RememberFormerContent({ReadMediaContent(home.Put("oldest", oldest))});
    const Case cases[] = {{"an older one", "a", 7200, true, false, after},
                          {"another version", "b", 0, true, false, after},
                          {"shown by a guest of a locked session", "a", 0, false, false, after},
                          {"a former one that was downloaded again", "a", 0, true, false, oldest},
                          {"a download that broke off", "a", 0, true, false, "64 48 60 of 168"},
                          {"a proxy of the new one", "a", 0, true, false, "32 24 168 proxy"},
                          {"a new one", "a", 0, true, true, after}};
    view.differentContent = DifferentContent::NewForEverybody;
    const std::string former = Item(0).hash;
    Item(0).remoteInfo.width = 64;
    std::filesystem::remove(path);
    for (const auto& [what, name, age, mayChange, becomesEverybodys, content] : cases) {
        SCOPED_TRACE(what);
        using namespace std::chrono_literals;
        view.chosenFile = home.Put("Volumes/films/" + name, content);
        std::filesystem::last_write_time(view.chosenFile, std::filesystem::file_time_type::clock::now() - 1h);
        Item(0).age = GetFileAge(view.chosenFile);
        Item(0).age.placed += age;
        Item(0).age.written += age;
        state.isOwner = mayChange;
        state.guestsLocked = !mayChange;
        Clear();
        EXPECT_EQ(controller.GetLocator().LocateMovie(0, {}, true), becomesEverybodys);
        EXPECT_TRUE(view.Was("ConfirmDifferentContent"));
    }
    EXPECT_EQ(Item(0).fullPathFileName, view.chosenFile);
    EXPECT_EQ(Item(0).hash, ComputeFileFingerprint(view.chosenFile));
    EXPECT_EQ(Item(0).GetLastPlayFrame(), 167) << "all of it was played before";
    EXPECT_THAT(Sent(), Contains(StartsWith("MOVIE_HASH;0;16#" + Item(0).hash)));
    EXPECT_NE(Item(0).hash, former);
}

/// Somebody with a slow line has made theirs everybody's, off line and with an older program.
TEST_F(RenderedAgain, ASmallerCopyThatIsEverybodysGivesWayToTheWholeFilm)
{
    const std::string whole = Item(0).hash;
    Item(0).SetRenderedContent({"small", "", {.placed = 9e9, .written = 9e9}});
    Item(0).remoteInfo.width = 32;
    Item(0).fullPathFileName.clear();
    view.chosenFile = path;
    view.differentContent = DifferentContent::NewForEverybody;
    EXPECT_TRUE(controller.GetLocator().AskUserForFile(0));
    EXPECT_EQ(Item(0).hash, whole);
    EXPECT_THAT(Sent(), Contains(StartsWith("MOVIE_HASH;0;16#" + whole)));
}

TEST_F(RenderedAgain, ReachesTheRoomOfASessionThatWasPreparedAlone)
{
    Render(after);
    operations.SendSessionToRoom();
    EXPECT_TRUE(WaitForNewMedia());
    EXPECT_THAT(Sent(), Contains(StartsWith("MOVIE_HASH;0;16#" + fingerprint)));
}

TEST_F(RenderedAgain, IsOnlyToldByWhoeverHasTheMediaOfEverybody)
{
    Item(0).hash = "ours"; // the user has chosen a proxy of it
    Render(after);
    operations.SelectMovie(0);
    EXPECT_TRUE(WaitFor([&] { return Item(0).copy.hash == fingerprint; }));
    EXPECT_EQ(Item(0).hash, "ours");
    EXPECT_THAT(Sent(), Not(Contains(StartsWith("MOVIE_HASH"))));
}

/// Everybody has a copy of their own, and a colleague's was rendered again.
TEST_F(RenderedAgain, IsLookedForWhenAColleagueTellsOfIt)
{
    const std::string former = fingerprint;
    home.Put("new", after);
    const std::string line = "MOVIE_HASH;0;16#" + ComputeFileFingerprint(home / "new") + ";undefined";
    operations.SelectMovie(0);
    Clear();
    Say(line);
    EXPECT_TRUE(WaitFor([&] {
        return view.status.find("has a newer copy of a. Yours is the former one.") != std::string::npos;
    }));
    EXPECT_THAT(Sent(), Contains("MOVIE_UNLOCATED;0")) << "the others see who lacks them";
    EXPECT_EQ(Item(0).fullPathFileName, path);
    EXPECT_EQ(view.media, path);
    Item(1).linkedHash = Item(0).hash;
    Item(2).members = {{path, 0}};
    for (const int shown : {0, 1, 2}) { // itself, a film that is compared with it, a sequence that plays it
        state.currentMovieIndex = MovieIndex::FromNumber(shown);
        controller.GetStatusText().SetStatusText("");
        EXPECT_EQ(view.status, "Your copy of this media file differs from that of the others.") << shown;
    }

    Clear();
    home.Put("copies/a", after); // the user has got it
    EXPECT_THAT(operations.AddMovies(home / "copies/a", {}, {}).locatedFiles, Contains(home / "copies/a"));
    EXPECT_TRUE(Item(0).HasSharedMedia());
    EXPECT_THAT(Sent(), Contains("MOVIE_LOCATED;0"));
    EXPECT_THAT(Sent(), Not(Contains(StartsWith("MOVIE_HASH"))));
}

TEST_F(RenderedAgain, IsLookedForAlsoByWhoeverLacksTheRenderingBefore)
{
    Say("MOVIE_HASH;0;16#" + ComputeFileFingerprint(home.Put("new", after)) + ";undefined");
    ASSERT_TRUE(WaitFor([&] { return Item(0).HasDifferingMedia(); }));
    Render("64 48 168 best");
    Say("MOVIE_HASH;0;16#" + fingerprint + ";undefined");
    EXPECT_TRUE(WaitFor([&] { return Item(0).HasSharedMedia(); }));
}

/// The former pictures come back with the disk, and the user has not chosen them as a proxy.
TEST_F(RenderedAgain, IsToldToWhoeverHadNoDiskThen)
{
    std::filesystem::rename(home / "films", home / "away");
    operations.SelectMovie(0);
    ASSERT_TRUE(WaitFor([&] { return Item(0).fullPathFileName.empty(); }));
    Say("MOVIE_HASH;0;16#new;undefined");
    std::filesystem::rename(home / "away", home / "films");
    Clear();
    operations.SelectMovie(0);
    ASSERT_TRUE(WaitFor([&] { return !Item(0).fullPathFileName.empty(); }));
    EXPECT_TRUE(Item(0).HasDifferingMedia());
    EXPECT_THAT(Sent(), Not(Contains("MOVIE_LOCATED;0")));
}

TEST_F(RenderedAgain, IsToldToWhoeverHadLostTheConnection)
{
    Item(0).addedLocally = true;
    controller.SetSessionAddress("left@offline");
    Item(0).fullPathFileName.clear();
    Item(0).copy = {};
    Item(0).addedLocally = false;
    Item(0).SetRenderedContent({"new", ""});
    controller.SetSessionAddress("key@rooms");
    Say("REPLAY_STOP_V13", "me");
    Clear();
    EXPECT_TRUE(Item(0).addedLocally);
    operations.SelectMovie(0);
    ASSERT_TRUE(WaitFor([&] { return !Item(0).fullPathFileName.empty(); }));
    EXPECT_TRUE(Item(0).HasDifferingMedia());
    EXPECT_THAT(Sent(), Not(Contains("MOVIE_LOCATED;0")));
}

/// Its fingerprint was another one from the start.
TEST_F(RenderedAgain, IsToldToWhoeverHasAnEncipheredCopyOfTheFormerOne)
{
    Item(0).AcceptCopy({"enciphered"});
    Item(0).mediaKind = MediaKind_EncryptedMovie;
    Say("MOVIE_HASH;0;16#" + ComputeFileFingerprint(home.Put("new", after)) + ";undefined");
    EXPECT_TRUE(WaitFor([&] { return std::ranges::count(Sent(), "MOVIE_UNLOCATED;0") > 0; }));
    EXPECT_TRUE(Item(0).HasDifferingMedia());
}

/// The user has chosen that to see everybody's pictures in another size, and not older ones.
TEST_F(RenderedAgain, IsToldToWhoeverHasAProxyOfTheFormerOne)
{
    Item(0).AcceptCopy(ReadMediaContent(home.Put("films/proxy", "32 24 96")));
    Item(0).fullPathFileName = home / "films/proxy";
    Say("MOVIE_HASH;0;16#" + ComputeFileFingerprint(home.Put("new", after)) + ";undefined");
    EXPECT_TRUE(WaitFor([&] { return std::ranges::count(Sent(), "MOVIE_UNLOCATED;0") > 0; }));
    EXPECT_TRUE(Item(0).HasDifferingMedia());
    EXPECT_EQ(Item(0).fullPathFileName, home / "films/proxy");
}

/// The proxies were found by their names, as this one would be again.
TEST_F(RenderedAgain, IsToldToWhoeverFindsProxiesByNameUntilTheyHaveTheNewOne)
{
    Preferences::GetInstance()->UseFileNameForSearching = true;
    const std::string proxy = home.Put("proxies/a", "32 24 96");
    Item(0).AcceptCopy(ReadMediaContent(proxy));
    Item(0).fullPathFileName = proxy;
    Say("MOVIE_HASH;0;16#" + ComputeFileFingerprint(home.Put("new", after)) + ";undefined");
    EXPECT_TRUE(WaitFor([&] { return std::ranges::count(Sent(), "MOVIE_UNLOCATED;0") > 0; }));
    EXPECT_TRUE(Item(0).HasDifferingMedia());
    EXPECT_THAT(Sent(), Not(Contains("MOVIE_LOCATED;0")));

    Clear();
    home.Put("proxies/a", "32 24 96 better");
    operations.SelectMovie(0);
    EXPECT_TRUE(WaitFor([&] { return !Item(0).LacksMedia(); }));
    EXPECT_EQ(Item(0).fullPathFileName, proxy);
    EXPECT_THAT(Sent(), Contains("MOVIE_LOCATED;0"));
    EXPECT_THAT(Sent(), Not(Contains(StartsWith("MOVIE_HASH")))) << "it is this user's alone";
}

/// Each delivery has a folder of its own. One from before the former film's is not the new film's.
TEST_F(RenderedAgain, IsToldToWhoeverHasAnEvenOlderProxy)
{
    Preferences::GetInstance()->UseFileNameForSearching = true;
    const std::string older = home.Put("monday/a", "32 24 96 older"),
                      proxy = home.Put("tuesday/a", "32 24 96");
    std::filesystem::last_write_time(older,
                                     std::filesystem::file_time_type::clock::now() - std::chrono::hours(24));
    Preferences::GetInstance()->SavedSearchDir = {home / "monday", home / "tuesday"};
    Item(0).AcceptCopy(ReadMediaContent(proxy));
    Item(0).fullPathFileName = proxy;
    Say("MOVIE_HASH;0;16#" + ComputeFileFingerprint(home.Put("new", after)) + ";undefined");
    EXPECT_TRUE(WaitFor([&] { return std::ranges::count(Sent(), "MOVIE_UNLOCATED;0") > 0; }));
    EXPECT_EQ(Item(0).fullPathFileName, proxy);
}

/// Whoever has only the former pictures may open the next session.
TEST_F(RenderedAgain, TheFormerPicturesCountForNobodyInTheNextSessionEither)
{
    Say("MOVIE_INFO_V21;0;64;48;168;1000;7000;24;900;-1;-1;\"\";\"\";\"/theirs/a\"");
    Say("MOVIE_HASH;0;16#" + ComputeFileFingerprint(home.Put("new", after)) + ";undefined");
    ASSERT_TRUE(WaitFor([&] { return Item(0).HasDifferingMedia(); }));
    Clear();
    operations.SendSessionToRoom();
    EXPECT_THAT(Sent(), Not(Contains("MOVIE_LOCATED;0")));
    EXPECT_THAT(Sent(), Contains(StartsWith("MOVIE_INFO_V21;0;64;48;168;")));
    operations.SelectMovie(0);
    session.controller->GetStatusText().SetStatusText(""); // what was told a moment ago
    EXPECT_EQ(view.status, "Your copy of this media file differs from that of the others.");
}

/// Its disk was away when the session file was opened.
TEST_F(RenderedAgain, FormerPicturesThatAreFoundLaterAnnounceNoLengthForTheOthers)
{
    Item(0).addedLocally = true;
    Item(0).hash = "new";
    Item(0).missingFilePath = std::exchange(Item(0).fullPathFileName, "");
    operations.SelectMovie(0);
    ASSERT_TRUE(WaitFor([&] { return Item(0).HasDifferingMedia(); }));
    EXPECT_THAT(Sent(), Not(Contains(StartsWith("MOVIE_INFO_V21"))));
}

/// Uncompressed pictures keep their length, and often their first and last bytes.
class PaintedOver : public RenderedAgain
{
protected:
    PaintedOver()
    {
        Paint('a');
        Item(0).SetFullPath(board);
        Item(0).ComputeHash();
        formerHash = Item(0).fullHash;
    }
    void Paint(char drawing)
    {
        home.Put("board.tif", "64 36 1 " + std::string(2000, ' ') + drawing + std::string(2000, ' '));
        std::filesystem::last_write_time(board, {}); // long ago
    }
    std::string TellContent(const std::string& fullHash) const
    {
        return "MOVIE_HASH;0;16#" + ComputeFileFingerprint(board) + ";16#" + fullHash;
    }

    const std::string board = home / "board.tif";
    std::string formerHash;
};

TEST_F(PaintedOver, IsNoticedWhenItIsShownAndToldToEverybody)
{
    Item(1).linkedHash = formerHash;
    Paint('b');
    operations.SelectMovie(0);
    const std::string line = TellContent(ComputeFileSha1(board));
    EXPECT_TRUE(WaitFor([&] { return std::ranges::count(Sent(), line) == 1; }));
    EXPECT_TRUE(Item(0).HasSharedMedia());
    EXPECT_EQ(state.playList.GetLinkedEntry(1)->movieIndex, 0) << "they are still compared";
}

TEST_F(PaintedOver, IsToldToWhoeverHasTheFormerDrawing)
{
    Say(TellContent(formerHash));
    RunQueue();
    EXPECT_THAT(Sent(), testing::IsEmpty());
    Say(TellContent(std::string(40, 'b')));
    EXPECT_TRUE(WaitFor([&] {
        return view.status.find("has a newer copy of board.tif. Yours is the former one.") !=
               std::string::npos;
    }));
    EXPECT_TRUE(Item(0).HasDifferingMedia());
    EXPECT_THAT(Sent(), testing::ElementsAre("MOVIE_UNLOCATED;0"));

    Clear();
    Paint('b'); // the new one has come to this disk, too
    Say(TellContent(ComputeFileSha1(board)));
    EXPECT_TRUE(WaitFor([&] { return Item(0).HasSharedMedia(); }));
    EXPECT_THAT(Sent(), Contains("MOVIE_LOCATED;0"));
}

/// With the same pictures, sound that is not compressed takes the same room. The fingerprint stays.
class MixedAgain : public RenderedAgain
{
protected:
    MixedAgain()
    {
        Mix('a');
        Item(0).ComputeHash();
        Item(0).mediaKind = MediaKind_Movie;
        Item(0).hasEvenSound = true;
        operations.SelectMovie(0);
        EXPECT_TRUE(WaitFor([&] { return view.media == path; }));
        Clear();
    }
    static std::string GetReel(char sound)
    {
        return "64 36 96 " + std::string(2000, ' ') + sound + std::string(2000, ' ');
    }
    void Mix(char sound)
    {
        using namespace std::chrono_literals; // the times of files have steps
        std::this_thread::sleep_for(10ms);
        Render(GetReel(sound));
        std::filesystem::last_write_time(path, std::filesystem::file_time_type::clock::now() - sound * 1h);
    }
    std::string Tell(char sound) const
    {
        home.Put("theirs", GetReel(sound));
        return "MOVIE_HASH;0;16#" + fingerprint + ";16#" + ComputeFileSha1(home / "theirs");
    }
    bool HasSent(const std::string& line) { return std::ranges::count(Sent(), line) > 0; }
};

TEST_F(MixedAgain, IsNoticedWhenItIsShownAndToldToEverybody)
{
    for (const char sound : {'b', 'c'}) {
        Mix(sound);
        operations.SelectMovie(0);
        EXPECT_TRUE(WaitFor([&] { return HasSent(Tell(sound)); })) << sound;
        EXPECT_TRUE(Item(0).HasSharedMedia());
        EXPECT_TRUE(view.Was("ReloadCurrentMovie")) << "the former file may still be open";
        view.calls.clear();
    }
}

/// Only its date is new. Else the others would fetch what they have.
TEST_F(MixedAgain, ACopyOfTheUploadedReelIsNoNewOne)
{
    Item(0).uploaded = true;
    controller.GetLocator().GetComparison().Compare(0);
    ASSERT_TRUE(WaitFor([&] { return !Item(0).copy.fullHash.empty(); }));
    Clear();
    const double before = Item(0).copy.age.written;
    Render(GetReel('a'));
    operations.SelectMovie(0);
    EXPECT_TRUE(WaitFor([&] { return Item(0).copy.age.written != before; }));
    EXPECT_TRUE(Item(0).uploaded);
    EXPECT_FALSE(HasSent(Tell('a')));
}

/// The user may never have seen the film by itself, and it may lie where all have it.
TEST_F(MixedAgain, IsHeardInASequenceThatIsOpenAndChosenAgainOrWhenSomebodyTellsOfIt)
{
    Item(2).fileName = "cut.ref" + Item(0).sequenceCrc + ".ref";
    Item(2).members = {{.path = path}};
    state.sequence->parts = {{0, 96, 0}};
    operations.SelectMovie(2);
    ASSERT_TRUE(WaitFor([&] { return view.IsMediaOpen(); }));
    Item(0).located = Item(0).addedLocally = false;
    Item(0).remoteInfo.fullPathFileName = path;
    for (const char sound : {'b', 'c'}) {
        view.calls.clear();
        Mix(sound);
        if (sound == 'b')
            operations.SelectMovie(2);
        else
            Say(Tell(sound));
        EXPECT_TRUE(WaitFor([&] { return view.Was("ReloadCurrentMovie"); })) << sound;
    }
}

TEST_F(MixedAgain, IsToldToWhoeverHasTheFormerSound)
{
    Say(Tell('a'));
    EXPECT_TRUE(WaitFor([&] { return !Item(0).copy.fullHash.empty(); }));
    EXPECT_THAT(Sent(), testing::IsEmpty());
    for (const char sound : {'b', 'c'}) {
        Clear();
        view.status.clear();
        Say(Tell(sound));
        EXPECT_TRUE(WaitFor([&] { return view.status.ends_with("Yours is the former one."); }));
        EXPECT_TRUE(Item(0).HasDifferingMedia());
        EXPECT_FALSE(Item(0).usersWhoHaveLocatedThis.contains(own));
    }
    Clear();
    Mix('c'); // it has come to this disk, too
    operations.SelectMovie(0);
    EXPECT_TRUE(WaitFor([&] { return HasSent("MOVIE_LOCATED;0"); }));
    EXPECT_TRUE(Item(0).HasSharedMedia());
    EXPECT_FALSE(HasSent(Tell('c'))) << "the others know it";
}

TEST_F(MixedAgain, IsToldWithANameToWhoeverFindsTheFormerSoundLater)
{
    Item(0).fullPathFileName.clear();
    Item(0).copy = {};
    Say(Tell('b'));
    ASSERT_TRUE(controller.GetLocator().GiveFile(0, path));
    ASSERT_TRUE(WaitFor([&] { return view.status.find("has a newer copy of a") != std::string::npos; }));
    EXPECT_THAT(view.status, StartsWith(state.GetParticipantLabel(state.participants.at(ben), own)));
}

/// Only the whole file tells a renamed copy from the reel in another language, and that is read later.
TEST_F(MixedAgain, AMissingReelTakesTheRenamedCopyThatTheUserHasAdded)
{
    struct : IMediaProbe {
        bool Probe(const std::string&, MovieListEntry& item) override
        {
            item.mediaKind = MediaKind_Movie;
            item.hasEvenSound = true;
            item.width = item.height = 64;
            item.totalFrames = 96;
            return true;
        }
    } reels;
    session.probe.realProbe = &reels;
    const auto add = [&](const std::string& name, char sound, const std::string& number) {
        using namespace std::chrono_literals;
        const std::string copy = home.Put(name, GetReel(sound));
        std::filesystem::last_write_time(copy, std::filesystem::file_time_type::clock::now() - 1h);
        Clear();
        EXPECT_EQ(operations.AddMovies(copy, {}, {}).addedEntries.size(), 1u);
        std::string record = Sent().front().substr(std::string("REGISTER_MOVIES_V13;1;").size());
        Say("NEW_MOVIES_V13;1;" + record.insert(record.find('/'), "/" + number), "me");
        Say("PLAYLIST;4;0;1;2;" + number, "me");
        return copy;
    };
    std::filesystem::remove(path);
    for (const auto& [number, sound, isNoted] :
         {std::tuple(3, 'b', false), std::tuple(4, 'a', false), std::tuple(5, 'a', true)}) {
        SCOPED_TRACE(number);
        Item(0).fullPathFileName.clear();
        Item(0).usersWhoHaveLocatedThis.clear();
        Item(0).fullHash.clear();
        Item(0).copy = {};
        const std::string text = std::to_string(number),
                          copy = add("mine/reel_" + text + ".mov", sound, text);
        if (isNoted)
            state.GetDisplayStore()->SetMovieMarker(MovieIndex::FromNumber(number),
                                                    FrameMarker("me", "too loud", "Label"));
        ASSERT_TRUE(WaitFor([&] { return !Item(MovieIndex::FromNumber(number)).copy.fullHash.empty(); }));
        EXPECT_NE(state.playList.GetNameInSequences(MovieIndex::FromNumber(number)), "")
            << "a sequence can have both at once";
        operations.SelectMovie(MovieIndex::FromNumber(number));
        operations.SetPlayState(1, 20);
        Clear();
        Say(Tell('a'));
        if (sound == 'a') {
            EXPECT_TRUE(WaitFor([&] { return HasSent("MOVIE_LOCATED;0"); }));
            EXPECT_EQ(Item(0).fullPathFileName, copy);
        }
        Say(Tell('a')); // what this asks for comes after all that was asked for before
        controller.GetLocator().GetComparison().Compare(0);
        RunQueue();
        const bool isGone = sound == 'a' && !isNoted;
        EXPECT_TRUE(!isGone || WaitFor([&] { return HasSent("REMOVE_MOVIE;" + text); }));
        EXPECT_EQ(HasSent("REMOVE_MOVIE;" + text), isGone);
        EXPECT_EQ(HasSent("CHANGE_MOVIE;0;20"), isGone) << "everybody goes on with the same picture";
        EXPECT_EQ(HasSent("STATE;1.000000;20"), isGone) << "and it plays on";
    }
}

TEST_F(MixedAgain, IsNoFormerOneWhenAGuestMayNotTellTheOthers)
{
    Say(Tell('a'));
    ASSERT_TRUE(WaitFor([&] { return !Item(0).copy.fullHash.empty(); }));
    state.isOwner = false;
    state.guestsLocked = true;
    Mix('b');
    operations.SelectMovie(0);
    EXPECT_TRUE(WaitFor([&] { return HasSent("MOVIE_UNLOCATED;0"); }));
    EXPECT_TRUE(Item(0).HasDifferingMedia());
    EXPECT_EQ(view.status.find("newer copy"), std::string::npos) << view.status;
    EXPECT_FALSE(HasSent(Tell('b')));
}

TEST_F(RenderedAgain, IsToldToAGuestWhoMayNotTellTheOthers)
{
    state.isOwner = false;
    state.guestsLocked = true;
    Render(after);
    operations.SelectMovie(0);
    ASSERT_TRUE(WaitFor([&] { return view.media == path && Item(0).copy.hash == fingerprint; }));
    Render("64 48 168 best");
    controller.GetLocator().GetRenderings().Notice();
    ASSERT_TRUE(WaitFor([&] { return Item(0).copy.hash == fingerprint; }));
    session.controller->GetStatusText().SetStatusText(""); // what was told a moment ago
    EXPECT_EQ(view.status, "Your copy of this media file differs from that of the others.");
    EXPECT_THAT(Sent(), Contains("MOVIE_UNLOCATED;0"));
    EXPECT_THAT(Sent(), Not(Contains("MOVIE_LOCATED;0")));
}

TEST_F(RenderedAgain, WhoeverChoosesTheFormerOneByHandHasAcceptedIt)
{
    Say("MOVIE_HASH;0;16#" + ComputeFileFingerprint(home.Put("new", after)) + ";undefined");
    ASSERT_TRUE(WaitFor([&] { return std::ranges::count(Sent(), "MOVIE_UNLOCATED;0") > 0; }));
    ASSERT_TRUE(Item(0).HasDifferingMedia());
    Clear();
    UseFileInSpiteOfItsContent();
    EXPECT_EQ(Item(0).fullPathFileName, path);
    EXPECT_FALSE(Item(0).HasDifferingMedia());
    EXPECT_THAT(Sent(), Contains("MOVIE_LOCATED;0"));
}

TEST_F(RenderedAgain, WhoeverChoosesTheNewProxyByHandHasAcceptedIt)
{
    const std::string proxy = home.Put("proxies/a", "32 24 96");
    operations.UnlocateMovie(0);
    view.chosenFile = proxy;
    view.differentContent = DifferentContent::OnlyForThisUser;
    ASSERT_TRUE(controller.GetLocator().AskUserForFile(0));
    ASSERT_FALSE(Item(0).LacksMedia());
    Say("MOVIE_HASH;0;16#" + ComputeFileFingerprint(home.Put("new", after)) + ";undefined");
    ASSERT_TRUE(WaitFor(
        [&] { return Item(0).HasDifferingMedia() && std::ranges::count(Sent(), "MOVIE_UNLOCATED;0") > 1; }));
    home.Put("proxies/a", "32 24 96 better");
    using namespace std::chrono_literals;
    std::filesystem::last_write_time(proxy, std::filesystem::file_time_type::clock::now() - 10min);
    operations.SelectMovie(0);
    ASSERT_TRUE(WaitFor([&] { return Item(0).copy.hash == ComputeFileFingerprint(proxy); }));
    RunQueue();
    Clear();
    EXPECT_TRUE(controller.GetLocator().AskUserForFile(0));
    EXPECT_FALSE(Item(0).LacksMedia());
}

TEST_F(RenderedAgain, AnOlderOneThatOnlyThisUserWantsStaysTheirs)
{
    const std::string everybodys = Item(0).hash;
    Item(0).copy.age.placed += 7200; // this disk has an older one now
    Item(0).copy.age.written += 7200;
    Render("64 48 96 older");
    operations.SelectMovie(0);
    ASSERT_TRUE(WaitFor([&] { return Item(0).fullPathFileName.empty(); }));
    ASSERT_FALSE(controller.GetLocator().LocateMovie(0, {}, false));
    Clear();
    UseFileInSpiteOfItsContent();
    EXPECT_EQ(Item(0).hash, everybodys);
    EXPECT_FALSE(Item(0).LacksMedia());
    EXPECT_THAT(Sent(), Not(Contains(StartsWith("MOVIE_HASH"))));
}

/// The film lies on a disk that all share, and a colleague has seen the new mix first.
TEST_F(MixedAgain, IsTakenFromTheSharedDiskWhenAColleagueTellsOfItFirst)
{
    Item(0).copy.fullHash = Item(0).fullHash = ComputeFileSha1(path);
    Item(0).usersWhoHaveLocatedThis.insert(own);
    Mix('b');
    Clear();
    view.status.clear();
    Say(Tell('b'));
    EXPECT_TRUE(GuiQueue::RunUntil([&] { return Item(0).HasSharedMedia(); }, std::chrono::seconds(8)));
    EXPECT_THAT(Sent(), Not(Contains("MOVIE_UNLOCATED;0")));
    EXPECT_EQ(view.status.find("former"), std::string::npos) << view.status;
}

TEST_F(RenderedAgain, AnOlderOneIsNotTakenByItsNameEither)
{
    Preferences::GetInstance()->UseFileNameForSearching = true;
    const std::string everybodys = Item(0).hash;
    Item(0).copy.age.placed += 7200; // this disk has an older one now
    Item(0).copy.age.written += 7200;
    Render("64 48 96 older");
    operations.SelectMovie(0);
    GuiQueue::RunUntil([] { return false; }, std::chrono::milliseconds(1500));
    EXPECT_EQ(Item(0).hash, everybodys);
    EXPECT_THAT(Sent(), Not(Contains(StartsWith("MOVIE_HASH"))));
}

/// The user looked at the former pictures until the disk had the new ones.
TEST_F(RenderedAgain, IsToldToEverybodyAlsoWhereAStandInLayBefore)
{
    Say("MOVIE_HASH;0;16#" + ComputeFileFingerprint(home.Put("new", after)) + ";undefined");
    ASSERT_TRUE(WaitFor([&] { return std::ranges::count(Sent(), "MOVIE_UNLOCATED;0") > 0; }));
    view.chosenFile = path;
    view.differentContent = DifferentContent::OnlyForThisUser;
    ASSERT_TRUE(controller.GetLocator().AskUserForFile(0));
    Render(after);
    operations.SelectMovie(0);
    ASSERT_TRUE(WaitFor([&] { return Item(0).HasSharedMedia(); }));
    Render("64 48 168 best");
    Clear();
    operations.SelectMovie(0);
    ASSERT_TRUE(WaitFor([&] { return Item(0).copy.hash == fingerprint; }));
    EXPECT_EQ(Item(0).hash, fingerprint);
    EXPECT_THAT(Sent(), Contains(StartsWith("MOVIE_HASH;0;16#" + fingerprint)));
}

/// The disk with the reel went away, and a copy lies among the downloads.
TEST_F(MixedAgain, ACopyElsewhereLeavesTheUpload)
{
    Item(0).uploaded = true;
    home.Put("downloads/a", GetReel('a'));
    std::filesystem::remove(path);
    Clear();
    ASSERT_TRUE(controller.GetLocator().LocateMovie(0, {home / "downloads"}, false));
    ASSERT_TRUE(WaitFor([&] { return !Item(0).copy.fullHash.empty(); }));
    RunQueue();
    EXPECT_TRUE(Item(0).uploaded);
    EXPECT_FALSE(HasSent("MOVIE_UNUPLOADED;0"));
}

/// A colleague has told of the new one, and a folder has it.
TEST_F(RenderedAgain, IsFoundInAFolderThatIsSearched)
{
    Say("MOVIE_HASH;0;16#" + ComputeFileFingerprint(home.Put("new", after)) + ";undefined");
    ASSERT_TRUE(WaitFor([&] { return std::ranges::count(Sent(), "MOVIE_UNLOCATED;0") > 0; }));
    home.Put("copies/a", after);
    operations.RemoveMovies({1, 2}); // nothing else is missing
    controller.GetLocator().LocateMoviesByHash({home / "copies"});
    EXPECT_TRUE(Item(0).HasSharedMedia());
}
