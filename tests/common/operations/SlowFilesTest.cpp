// Large files and slow disks do not hold the GUI thread.
#include "common/documents/SessionFile.h"
#include "common/foundations/Encodings.h"
#include "common/operations/AddMoviesResult.h"
#include "common/operations/SequenceFile.h"
#include "common/session/AddMovieOptions.h"
#include "common/session/WholeFileHashes.h"
#include "tests/common/operations/TestSession.h"

#include <future>

namespace
{

class SlowFiles : public TestSession
{
protected:
    SlowFiles() { controller.GetServices().readsInBackground = true; }
    static bool WaitFor(const std::function<bool()>& done)
    {
        return GuiQueue::RunUntil(done, std::chrono::minutes(1));
    }
};

} // namespace

TEST_F(SlowFiles, AnItemIsLookedForBesideTheWindowAndThenPlaysWithTheOthers)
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
    home.Put("films/a", "64 48 100");
    Preferences::GetInstance()->LastDirectory = home / "films";
    AddItems(1);
    Item(0).hash = ComputeFileFingerprint(home / "films/a");
    std::promise<void> diskAnswers;
    session.probe.onProbe = [answered = diskAnswers.get_future().share()] {
        ASSERT_FALSE(IsGuiThread());
        answered.wait();
    };
    EXPECT_FALSE(operations.LocateMovie(0, true));
    diskAnswers.set_value();
    EXPECT_TRUE(WaitFor([&] { return Item(0).fullPathFileName == home / "films/a"; }));
}

TEST_F(SlowFiles, AMemberOfASequenceIsLookedForBesideTheWindow)
{
    home.Put("films/a", "64 48 100");
    Preferences::GetInstance()->LastDirectory = home / "films";
    AddItems(1);
    Item(0).hash = ComputeFileFingerprint(home / "films/a");
    state.playList.ChangeEntry(0, &MovieListEntry::UpdateSequenceCrc);
    const std::string sequence = home / ("cut.ref" + Item(0).sequenceCrc + ".ref");
    std::promise<void> diskAnswers;
    session.probe.onProbe = [answered = diskAnswers.get_future().share()] {
        ASSERT_FALSE(IsGuiThread());
        answered.wait();
    };
    EXPECT_FALSE(WriteReferenceFile(controller, sequence));
    diskAnswers.set_value();
    ASSERT_TRUE(WaitFor([&] { return !Item(0).fullPathFileName.empty(); }));
    EXPECT_TRUE(WriteReferenceFile(controller, sequence));
}

TEST_F(SlowFiles, ASessionFileWaitsForAWorkerToTellTwoFilmsApart)
{
    state.isOffline = true;
    home.Put("a.mov", "64 48 100");
    home.Put("copy.mov", "64 48 100");
    operations.AddMovies(home / "a.mov", {}, {});
    SessionSnapshot other = operations.TakeSnapshot(false);
    other.movies[0].SetFullPath(home / "copy.mov");
    other.annotations.SetMovieMarker(0, FrameMarker("me", "from the copy", "Label"));
    home.Put("other.qvj", WriteSessionXml(other));

    operations.OpenSessionFile(home / "other.qvj");
    EXPECT_EQ(state.GetDisplayStore()->GetMovieMarkerText(0), "");
    ASSERT_TRUE(WaitFor([&] { return state.GetDisplayStore()->GetMovieMarkerText(0) == "from the copy"; }));
    EXPECT_EQ(state.playList.GetPlayListSize(), 1);

    const std::string before = GetWholeFileHash(home / "a.mov");
    home.Put("a.mov", "64 48 1000");
    EXPECT_NE(GetWholeFileHash(home / "a.mov"), before);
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

TEST_F(SlowFiles, PicturesOfRunsThatHaveEndedAreRemoved)
{
    DeleteTempDirectory();
    const std::string ended = "tmp/Quorvane-999999999-abcdef/a.png", running = "tmp/Quorvane-1-abcdef/a.png",
                      foreign = "tmp/Quorvane-999999999-notes.d/a.png";
    for (const std::string& path : {ended, running, foreign})
        home.Put(path, "a picture");
    setenv("TMPDIR", (home / "tmp").c_str(), 1);
    DeleteAbandonedTempDirectories();
    EXPECT_FALSE(FileExists(home / ended));
    EXPECT_TRUE(FileExists(home / running) && FileExists(home / foreign));
}
