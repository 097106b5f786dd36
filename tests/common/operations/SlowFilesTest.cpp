// Large files and slow disks do not hold the GUI thread.
#include "common/documents/SessionFile.h"
#include "common/documents/TimelineXml.h"
#include "common/foundations/DiskWait.h"
#include "common/foundations/Encodings.h"
#include "common/foundations/FilmsFirst.h"
#include "common/foundations/Timing.h"
#include "common/foundations/Worker.h"
#include "common/operations/AddMoviesResult.h"
#include "common/operations/FrameSaving.h"
#include "common/operations/NotesExport.h"
#include "common/operations/SequenceMembers.h"
#include "common/operations/TimelineExchange.h"
#include "common/session/AddMovieOptions.h"
#include "common/session/WholeFileHashes.h"
#include "tests/common/operations/TestSession.h"

#include <algorithm>
#include <atomic>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <future>
#include <optional>
#include <thread>
#include <utility>

namespace
{

class SlowFiles : public TestSession
{
protected:
    SlowFiles()
    {
        SetDiskWaiter([](const AwaitReading& await) { EXPECT_TRUE(await(std::chrono::minutes(1))); });
    }
    ~SlowFiles() override { SetDiskWaiter({}); }

    /// Of these films, by their paths. One without a path is known by its content alone.
    std::string PutSessionFile(const std::vector<std::string>& paths)
    {
        SessionSnapshot snapshot;
        for (const std::string& path : paths) {
            MovieListEntry& item = snapshot.movies.emplace_back();
            item.movieIndex = MovieIndex::FromNumber(std::ssize(snapshot.movies));
            item.fileName = "elsewhere.mov";
            item.hash = "1234";
            if (!path.empty()) {
                item.SetFullPath(path);
                item.ComputeHash();
            }
        }
        home.Put("review.qvj", WriteSessionXml(snapshot));
        return home / "review.qvj";
    }
    std::vector<std::string> GetNames()
    {
        std::vector<std::string> names;
        for (const MovieIndex movie : state.playList.GetPlayList())
            names.push_back(Item(movie).fileName);
        return names;
    }
    /// Its file lies where the user has looked last, and is read when the promise is kept.
    std::promise<void> AddItemOnSlowDisk()
    {
        home.Put("films/a", "64 48 100");
        Preferences::GetInstance()->LastDirectory = home / "films";
        AddItems(1);
        Item(0).hash = ComputeFileFingerprint(home / "films/a");
        std::promise<void> diskAnswers;
        session.probe.onProbe = [answered = diskAnswers.get_future().share()] {
            ASSERT_FALSE(IsGuiThread());
            answered.wait();
        };
        return diskAnswers;
    }
    /// All states of an uncompressed board have one fingerprint.
    void PaintOverWhileLookingFor(const std::function<bool(MediaLocator&)>& look)
    {
        const auto paint = [&](const std::string& name, char drawing) {
            return home.Put(name, "64 36 1 " + std::string(2000, ' ') + drawing + std::string(2000, ' '));
        };
        const std::string former = paint("mine/a.tif", 'a'), painted = paint("downloads/a.tif", 'b');
        Preferences::GetInstance()->DefaultDownloadFolder = home / "downloads";
        std::promise<void> diskAnswers = AddItemOnSlowDisk();
        Preferences::GetInstance()->LastDirectory = home / "mine";
        Item(0).fileName = "a.tif";
        Item(0).SetContent(ReadMediaContent(former));
        EXPECT_FALSE(look(controller.GetLocator()));
        Say("MOVIE_HASH;0;16#" + Item(0).hash + ";16#" + ComputeFileSha1(painted));
        diskAnswers.set_value();
        EXPECT_TRUE(WaitFor([&] { return !Item(0).fullPathFileName.empty(); }));
        EXPECT_EQ(Item(0).fullPathFileName, painted);
    }
};

/// Bytes, as the system counts them for the calling thread.
std::optional<int64_t> CountBytesRead()
{
    std::string name;
    int64_t count = 0;
    return std::ifstream("/proc/thread-self/io") >> name >> count ? std::optional(count) : std::nullopt;
}

/// Of the calling thread: unlike the time that passes, it hardly depends on what else the machine does.
double GetProcessorMs()
{
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) * 1000 + static_cast<double>(time.tv_nsec) / 1e6;
}

} // namespace

TEST_F(SlowFiles, WhoeverNeedsTheAnswerAtOnceReadsNothingOnTheGuiThread)
{
    if (!CountBytesRead())
        GTEST_SKIP() << "this system does not count what a thread reads";
    state.phase = SessionPhase::Local;
    Preferences::GetInstance()->SaveDrawingsFolder = home / "reviews";
    MediaLocator& locator = controller.GetLocator();
    std::string film, twin; // the same content in two files
    MovieIndex movie;
    const auto isLocated = [&] { return Item(movie).fullPathFileName == film; };
    const auto addTwin = [&] { operations.AddMovies(twin, {}, {}); };
    const auto isCompared = [&] { return !Item(movie).fullHash.empty(); };
    enum class Before { Missing, Located };
    const struct {
        const char* caller;
        Before before;
        std::function<void()> call;
        std::function<bool()> isDone;
    } cases[] = {
        {"an export or a sequence", Before::Missing, [&] { locator.LocateMovie(movie, false); }, isLocated},
        {"saving a frame", Before::Missing, [&] { FrameSaving(controller).SaveCurrentFrame(movie, 0); },
         isLocated},
        {"saving all frames", Before::Missing,
         [&] {
             state.MarkFrameChanged(movie, 0);
             FrameSaving(controller).SaveAllAnnotatedFramesInPlaylist();
         },
         isLocated},
        {"locating each file", Before::Missing, [&] { operations.LocateEachMissingFile(); }, isLocated},
        {"a file picked by hand", Before::Missing, [&] { locator.AskUserForFile(movie); }, isLocated},
        {"a file that a tracker has found", Before::Missing, [&] { locator.GiveFile(movie, film); },
         isLocated},
        {"a download that items wait for", Before::Missing, [&] { locator.LocateMoviesByHash({film}); },
         isLocated},
        {"a tracker's version", Before::Located, addTwin, isCompared},
        {"a timeline", Before::Located,
         [&] {
             home.Put("cut.xml", WriteTimelineXml({{twin, {{1, "a note"}}, "twin", 100, 24}}));
             ImportTimelineXml(controller, home / "cut.xml");
         },
         isCompared},
        {"a session file that is needed whole", Before::Located,
         [&] {
             operations.OpenSessionFile(PutSessionFile({twin}));
             operations.FinishOpening();
         },
         isCompared},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.caller);
        const std::string name = test.caller, content = "64 48 100 " + name + std::string(5000, '.');
        home.Put(name + "/a.mov", content);
        home.Put(name + "/twin.mov", content);
        view.chosenFile = film = home / (name + "/a.mov");
        twin = home / (name + "/twin.mov");
        const int64_t before = *CountBytesRead();
        ASSERT_EQ(operations.AddMovies(film, {}, {}).addedEntries.size(), 1u);
        movie = state.playList.GetPlayList().back();
        if (test.before == Before::Missing)
            Item(movie).missingFilePath = std::exchange(Item(movie).fullPathFileName, "");
        test.call();
        EXPECT_LT(*CountBytesRead() - before, 1000); // the counting itself reads a little
        EXPECT_TRUE(test.isDone());
    }
}

TEST_F(SlowFiles, TheItemsOfASessionFileAreReadBesideTheWindowAndKeepTheirOrder)
{
    state.phase = SessionPhase::Local;
    home.Put("a.mov", "64 48 100");
    home.Put("b.mov", "64 48 200");
    const std::string file = PutSessionFile({home / "a.mov", "", home / "b.mov"});
    std::promise<void> diskAnswers;
    session.probe.onProbe = [answered = diskAnswers.get_future().share()] {
        ASSERT_FALSE(IsGuiThread());
        answered.wait();
    };
    operations.OpenSessionFile(file);
    EXPECT_THAT(GetNames(), testing::IsEmpty());
    const SessionSnapshot early = operations.TakeSnapshotAsItIs();
    ASSERT_EQ(early.movies.size(), 3u) << "who cannot wait for the disk loses nothing";
    EXPECT_EQ(early.movies[0].missingFilePath, home / "a.mov");
    EXPECT_EQ(early.movies[2].hash, ComputeFileFingerprint(home / "b.mov"));
    diskAnswers.set_value();
    operations.FinishOpening();
    EXPECT_THAT(GetNames(), testing::ElementsAre("a.mov", "elsewhere.mov", "b.mov"));
    EXPECT_EQ(session.probe.count, 2);
    EXPECT_TRUE(state.IsSaved());
}

TEST_F(SlowFiles, OffLineAnItemIsThereWhileTheNextOneIsStillRead)
{
    state.phase = SessionPhase::Local;
    for (const char* const name : {"a.mov", "b.mov", "c.mov"})
        home.Put(name, std::string("64 48 100 ") + name);
    std::promise<void> diskAnswers;
    session.probe.onProbe = [this, answered = diskAnswers.get_future().share()] {
        session.probe.count < 3 ? std::this_thread::sleep_for(std::chrono::milliseconds(50))
                                : answered.wait();
    };
    operations.OpenSessionFile(PutSessionFile({home / "a.mov", home / "b.mov", home / "c.mov"}));
    EXPECT_TRUE(GuiQueue::RunUntil([&] { return GetNames().size() == 2; }, std::chrono::seconds(10)));
    diskAnswers.set_value();
    operations.FinishOpening();
}

/// The box that waits for the disk offers it.
TEST_F(SlowFiles, ACopyThatIsSavedWhileASilentDiskIsAwaitedHasAllItems)
{
    for (const char* const name : {"a.mov", "b.mov", "c.mov"})
        home.Put(name, std::string("64 48 100 ") + name);
    std::promise<void> diskAnswers;
    session.probe.onProbe = [answered = diskAnswers.get_future().share()] { answered.wait(); };
    operations.OpenSessionFile(PutSessionFile({home / "a.mov", home / "b.mov", home / "c.mov"}));
    std::vector<size_t> copied;
    SetDiskWaiter([&](const AwaitReading& await) {
        copied.push_back(operations.TakeSnapshotAsItIs().movies.size());
        if (copied.size() == 1)
            diskAnswers.set_value();
        await(std::chrono::minutes(1));
    });
    operations.FinishOpening();
    EXPECT_THAT(copied, testing::AllOf(testing::Not(testing::IsEmpty()), testing::Each(3u)));
}

TEST_F(SlowFiles, AFilmThatASessionFileHasTwiceKeepsAllNotesAndGroups)
{
    state.phase = SessionPhase::Local;
    home.Put("a.mov", "64 48 100");
    const auto describe = [this](const std::string& word) {
        return "<movie><name>a.mov</name><path>" + home / "a.mov" + "</path><groups><group>" + word +
               "</group></groups><marker><in>5</in><name>" + word + "</name></marker></movie>";
    };
    home.Put("old.qvj",
             "<session version=\"2\" movies=\"2\">" + describe("dark") + describe("late") + "</session>");
    std::promise<void> diskAnswers;
    session.probe.onProbe = [answered = diskAnswers.get_future().share()] { answered.wait(); };
    operations.OpenSessionFile(home / "old.qvj");
    diskAnswers.set_value();
    operations.FinishOpening(); // both at once
    ASSERT_EQ(state.playList.GetPlayListSize(), 1);
    EXPECT_EQ(state.GetDisplayStore()->GetFrameMarkerText(0, 5), "dark\n\n---\nlate");
    for (const char* group : {"dark", "late"})
        EXPECT_EQ(state.playList.GetGroupMovieIndexes(group, false), MovieIndexes{0}) << group;
}

TEST_F(SlowFiles, ASessionFileGivesAMissingItemItsFileBesideTheWindow)
{
    std::promise<void> diskAnswers = AddItemOnSlowDisk();
    operations.OpenSessionFile(PutSessionFile({home / "films/a"}));
    EXPECT_EQ(Item(0).fullPathFileName, "");
    diskAnswers.set_value();
    EXPECT_TRUE(WaitFor([&] { return Item(0).fullPathFileName == home / "films/a"; }));
}

TEST_F(SlowFiles, WhatIsReadOfASessionFileAfterItWasGivenUpJoinsNoOtherSession)
{
    state.phase = SessionPhase::Local;
    home.Put("a.mov", "64 48 100");
    home.Put("b.mov", "64 48 200");
    std::promise<void> diskAnswers;
    session.probe.onProbe = [answered = diskAnswers.get_future().share()] {
        ASSERT_FALSE(IsGuiThread());
        answered.wait();
    };
    operations.OpenSessionFile(PutSessionFile({home / "a.mov"}));
    EXPECT_THAT(view.status, testing::HasSubstr("still to come: 1")) << "the playlist looks empty";
    operations.ForgetAwaitedItems();
    EXPECT_THAT(view.status, testing::Not(testing::HasSubstr("still to come")));
    operations.OpenSessionFile(PutSessionFile({home / "b.mov"}));
    diskAnswers.set_value();
    ASSERT_TRUE(WaitFor([&] { return !GetNames().empty(); }));
    EXPECT_THAT(GetNames(), testing::ElementsAre("b.mov"));
}

TEST_F(SlowFiles, ComparingTwoLargeFilmsEndsWhenTheAddingIsStopped)
{
    state.phase = SessionPhase::Local;
    for (const char* name : {"a.mov", "twin.mov"})
        home.Put(name, "64 48 100");
    operations.AddMovies(home / "a.mov", {}, {});
    const MovieIndex movie = state.playList.GetFirstMovieIndex();
    AddMoviesResult result;
    Worker adding;
    adding.Start([&](const std::atomic<bool>& stop) {
        WaitFor([&] { return stop.load(); });
        result = operations.AddMovieFiles({home / "twin.mov"}, false, false, {});
    });
    adding.RequestStop();
    adding.Join();
    EXPECT_EQ(Item(movie).fullHash, "");
    EXPECT_TRUE(result.addedEntries.empty() && result.alreadyPresentFiles.empty());
    EXPECT_EQ(GetWholeFileHash(home / "a.mov"),
              ComputeFileSha1(home / "a.mov")); // nothing half is remembered
}

TEST_F(SlowFiles, WhatNobodyWaitsForLeavesMostOfTheDiskToAFilmThatPlays)
{
    constexpr double work = 1000;
    const Stopwatch alone;
    GiveWayToFilm(work);
    EXPECT_LT(alone.GetElapsedMs(), work) << "no film plays";

    std::filesystem::resize_file(home.Put("a", "film"), 50'000'000);
    double reading = work;
    for (int turn = 0; turn < 3; ++turn) {
        const double start = GetProcessorMs();
        EXPECT_FALSE(ComputeFileSha1(home / "a").empty());
        reading = std::min(reading, GetProcessorMs() - start);
    }
    const Stopwatch watch;
    TellThatFilmPlays();
    EXPECT_FALSE(GetWholeFileHash(home / "a", true).empty());
    EXPECT_GT(watch.GetElapsedMs(), 3 * reading);
}

/// Whoever joins a session with thousands of films on a shared disk wants to see the one that plays.
TEST_F(SlowFiles, FilmsOfOthersAreLookedForMoreSlowlyWhileAFilmPlays)
{
    constexpr int reading = 20, count = 4;
    session.probe.onProbe = [=] {
        TellThatFilmPlays();
        std::this_thread::sleep_for(std::chrono::milliseconds(reading));
    };
    AddItems(count);
    for (const MovieIndex movie : state.playList.GetPlayList()) {
        const std::string name = std::to_string(movie.ToNumber());
        Item(movie).missingFilePath = home.Put(name, "64 48 100 " + name);
        Item(movie).hash = ComputeFileFingerprint(home / name);
    }
    const Stopwatch watch;
    controller.GetLocator().GetReturnedFiles().Take(state.playList.GetPlayList());
    ASSERT_TRUE(WaitFor([&] { return !Item(count - 1).fullPathFileName.empty(); }));
    EXPECT_GT(watch.GetElapsedMs(), (count - 1) * 5 * reading);
}

TEST_F(SlowFiles, AnItemIsLookedForBesideTheWindowAndThenPlaysWithTheOthers)
{
    std::promise<void> diskAnswers = AddItemOnSlowDisk();
    Say("CHANGE_MOVIE;0;0");
    Say("STATE;1;20");
    EXPECT_FALSE(view.IsMediaOpen());
    view.speed = 0; // there is nothing to play yet
    diskAnswers.set_value();
    ASSERT_TRUE(WaitFor([&] { return view.IsMediaOpen(); }));
    EXPECT_EQ(std::pair(view.frame, view.speed), std::pair(20, 1.f));
}

TEST_F(SlowFiles, TheUserLocatesAnItemBesideTheWindow)
{
    std::promise<void> diskAnswers = AddItemOnSlowDisk();
    EXPECT_FALSE(operations.LocateMovie(0, true));
    diskAnswers.set_value();
    EXPECT_TRUE(WaitFor([&] { return Item(0).fullPathFileName == home / "films/a"; }));
}

TEST_F(SlowFiles, ASearchIsNotEndedByTheOneBeforeIt)
{
    std::promise<void> diskAnswers = AddItemOnSlowDisk();
    MediaLocator& locator = controller.GetLocator();
    Preferences::GetInstance()->LastDirectory = home / "elsewhere";
    for (bool hasEnded = false;
         locator.GetSearches().Locate(0, [&](bool) { hasEnded = true; }) != RunningSearches::State::Missing;
         hasEnded = false)
        ASSERT_TRUE(WaitFor([&] { return hasEnded; }));         // it took too long for the window to wait
    Preferences::GetInstance()->LastDirectory = home / "films"; // where a colleague has the file, say
    bool isFound = false;
    EXPECT_EQ(locator.GetSearches().Locate(0, [&](bool found) { isFound = found; }),
              RunningSearches::State::Running);
    RunQueue();
    diskAnswers.set_value();
    EXPECT_TRUE(WaitFor([&] { return isFound; }));
}

/// Whoever joins hears of all renderings at once, and may have a former one.
TEST_F(SlowFiles, TheFormerPicturesWillNotDoWhenAFilmIsRenderedAgainWhileItIsLookedFor)
{
    std::promise<void> diskAnswers = AddItemOnSlowDisk();
    std::optional<bool> isFound;
    EXPECT_EQ(controller.GetLocator().GetSearches().Locate(0, [&](bool found) { isFound = found; }),
              RunningSearches::State::Running);
    Say("MOVIE_HASH;0;16#new;undefined");
    diskAnswers.set_value();
    ASSERT_TRUE(WaitFor([&] { return isFound.has_value(); }));
    EXPECT_FALSE(*isFound);
    EXPECT_EQ(Item(0).fullPathFileName, "");
    EXPECT_THAT(Sent(), testing::Not(testing::Contains("MOVIE_LOCATED;0")));
}

TEST_F(SlowFiles, TheFormerDrawingWillNotDoWhenABoardIsPaintedOverWhileItIsLookedFor)
{
    PaintOverWhileLookingFor([](MediaLocator& locator) {
        return locator.GetSearches().Locate(0, [](bool) {}) == RunningSearches::State::Found;
    });
}

TEST_F(SlowFiles, TheFormerPicturesWillNotDoEitherWhenSeveralItemsAreLookedForTogether)
{
    PaintOverWhileLookingFor([](MediaLocator& locator) { return locator.GetSearches().LocateTogether({0}); });
}

TEST_F(SlowFiles, AMemberOfASequenceIsLookedForBesideTheWindow)
{
    std::promise<void> diskAnswers = AddItemOnSlowDisk();
    state.playList.ChangeEntry(0, &MovieListEntry::UpdateSequenceCrc);
    const std::string sequence = "cut.ref" + Item(0).sequenceCrc + ".ref";
    EXPECT_TRUE(FindSequenceMembers(controller, sequence).empty());
    diskAnswers.set_value();
    ASSERT_TRUE(WaitFor([&] { return !Item(0).fullPathFileName.empty(); }));
    EXPECT_EQ(FindSequenceMembers(controller, sequence).size(), 1u);
}

/// Those of a long reel may take minutes.
TEST_F(SlowFiles, AFilmThatIsShownNeedNotWaitForAllThatAreLookedForWithIt)
{
    AddItems(2);
    Preferences::GetInstance()->LastDirectory = home / "films";
    Item(0).hash = ComputeFileFingerprint(home.Put("films/a", "64 48 100 one"));
    Item(1).hash = ComputeFileFingerprint(home.Put("films/b", "64 48 100 two"));
    std::promise<void> diskAnswers;
    std::atomic<int> probes = 0;
    session.probe.onProbe = [&, answered = diskAnswers.get_future().share()] {
        if (probes++ == 0)
            answered.wait();
    };
    EXPECT_FALSE(controller.GetLocator().GetSearches().LocateTogether({0, 1}));
    ASSERT_TRUE(WaitFor([&] { return probes > 0; }));
    controller.GetLocator().GetSearches().Locate(1, [](bool) {});
    EXPECT_TRUE(WaitFor([&] { return !Item(1).fullPathFileName.empty(); }));
    EXPECT_EQ(Item(0).fullPathFileName, "");
    diskAnswers.set_value();
    EXPECT_TRUE(WaitFor([&] { return !Item(0).fullPathFileName.empty(); }));
}

/// A download, say, or one that the user has located.
TEST_F(SlowFiles, ASequenceNeedNotWaitForTheSearchWhenItsFilmsComeOtherwise)
{
    std::promise<void> diskAnswers = AddItemOnSlowDisk();
    state.playList.ChangeEntry(0, &MovieListEntry::UpdateSequenceCrc);
    const std::string sequence = "cut.ref" + Item(0).sequenceCrc + ".ref";
    EXPECT_TRUE(FindSequenceMembers(controller, sequence).empty());
    MovieListEntry come = Item(0);
    come.fullPathFileName = home / "films/a";
    come.copy = {ReadMediaContent(come.fullPathFileName)};
    ASSERT_TRUE(controller.GetLocator().TakeFile(come));
    EXPECT_EQ(FindSequenceMembers(controller, sequence).size(), 1u);
    diskAnswers.set_value();
}

TEST_F(SlowFiles, ASessionFileWaitsForAWorkerToTellTwoFilmsApart)
{
    state.phase = SessionPhase::Local;
    home.Put("a.mov", "64 48 100");
    home.Put("copy.mov", "64 48 100");
    operations.AddMovies(home / "a.mov", {}, {});
    SessionSnapshot other = operations.TakeSnapshot();
    other.movies[0].SetFullPath(home / "copy.mov");
    other.annotations.SetMovieMarker(0, FrameMarker("me", "from the copy", "Label"));
    home.Put("other.qvj", WriteSessionXml(other));

    operations.OpenSessionFile(home / "other.qvj");
    ASSERT_TRUE(WaitFor([&] { return state.GetDisplayStore()->GetMovieMarkerText(0) == "from the copy"; }));
    EXPECT_EQ(state.playList.GetPlayListSize(), 1);

    const std::string before = GetWholeFileHash(home / "a.mov");
    home.Put("a.mov", "64 48 1000");
    EXPECT_NE(GetWholeFileHash(home / "a.mov"), before);
}

/// Feature films on a shared disk take minutes.
TEST_F(SlowFiles, NobodyWaitsUntilTheFilmsOfASessionFileWereComparedWithThoseOfTheSession)
{
    struct : IMediaProbe {
        bool Probe(const std::string&, MovieListEntry& item) override
        {
            item.mediaKind = MediaKind_Movie;
            return true;
        }
    } films;
    session.probe.realProbe = &films;
    state.phase = SessionPhase::Local;
    for (const char* const name : {"a.mov", "copy.mov"})
        std::filesystem::resize_file(home.Put(name, "film"), 200'000'000);
    home.Put("b.mov", "another one");
    operations.AddMovies(home / "a.mov", {}, {});
    SessionSnapshot other = operations.TakeSnapshot();
    other.movies[0].SetFullPath(home / "copy.mov");
    other.annotations.SetMovieMarker(0, FrameMarker("me", "from the copy", "Label"));
    home.Put("other.qvj", WriteSessionXml(other));

    operations.OpenSessionFile(home / "other.qvj");
    TellThatFilmPlays(); // a film plays
    operations.OpenSessionFile(PutSessionFile({home / "b.mov"}));
    operations.AddOpenedItems();
    EXPECT_THAT(GetNames(), testing::ElementsAre("a.mov", "b.mov"));
    EXPECT_EQ(state.GetDisplayStore()->GetMovieMarkerText(0), "");
    EXPECT_EQ(operations.TakeSnapshot().movies.size(), 3u) << "what is saved now has the notes";
    SetDiskWaiter([](const AwaitReading& await) {
        if (await.leave)
            await.leave(); // the user stops waiting
        await(std::chrono::minutes(1));
    });
    EXPECT_EQ(ExportNotesOnlyPDF(controller), "") << "it would lack the notes";

    state.phase = SessionPhase::Entering; // the session goes on line
    for (const char* const name : {"a.mov", "copy.mov"})
        GetWholeFileHash(home / name);
    RunQueue();
    EXPECT_TRUE(operations.IsOpeningSessionFile()) << "nobody would hear of what joins now";
    EXPECT_EQ(ExportNotesOnlyPDF(controller), "");
    EXPECT_EQ(view.status, "Please try again once the session has been entered.");
    Say("REPLAY_STOP_V13", "me");
    ASSERT_TRUE(WaitFor([&] { return !operations.IsOpeningSessionFile(); }));
    EXPECT_EQ(state.GetDisplayStore()->GetMovieMarkerText(0), "from the copy");
    EXPECT_EQ(GetNames().size(), 2u);
}

TEST_F(SlowFiles, TheWindowDoesNotWaitForEachMissingFileOfASession)
{
    state.phase = SessionPhase::Local;
    const std::string file = PutSessionFile({home / "a.mov", home / "b.mov", home / "c.mov"});
    int waits = 0;
    SetDiskWaiter([&](const AwaitReading& await) {
        ++waits;
        await(std::chrono::minutes(1));
    });
    operations.OpenSessionFile(file);
    EXPECT_TRUE(WaitFor([&] { return state.playList.GetPlayListSize() == 3; }));
    EXPECT_EQ(waits, 3) << "for the session file, for what it says, and for the item that is shown";
}

TEST_F(SlowFiles, TheWindowIsPaintedWhileTheNotesAreWritten)
{
    Preferences::GetInstance()->SaveDrawingsFolder = home / "reviews";
    AddItems(1);
    int waits = 0;
    SetDiskWaiter([&](const AwaitReading& await) {
        ++waits;
        await(std::chrono::minutes(1));
    });
    EXPECT_TRUE(FileExists(ExportNotesOnlyPDF(controller)));
    EXPECT_GT(waits, 0);
}

TEST_F(SlowFiles, AFileWithoutAnEndIsNoSessionFileAtOnce)
{
    EXPECT_EQ(operations.OpenSessionFile("/proc/self/pagemap"), SessionFileResult::NoSessionFile);
}

TEST_F(SlowFiles, TheSearchInADroppedFolderCanBeStopped)
{
    AddItems(2);
    for (const MovieIndex movie : MovieIndexes{0, 1}) {
        const std::string name = "films/" + Item(movie).fileName;
        home.Put(name, "64 48 100 " + name);
        Item(movie).hash = ComputeFileFingerprint(home / name);
    }
    controller.GetLocator().LocateMoviesByHash({home / "films"}, [&] { return session.probe.count > 0; });
    EXPECT_EQ(session.probe.count, 1);
}
