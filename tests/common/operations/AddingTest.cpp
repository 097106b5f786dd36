// Files, folders and described items on their way into the session.
#include "TestSession.h"

#include "common/foundations/Encodings.h"
#include "common/foundations/Worker.h"
#include "common/media/NewItem.h"
#include "common/media/SameMedia.h"
#include "common/operations/AddMoviesResult.h"
#include "common/protocol/SignalCentre.h"
#include "common/session/AddMovieOptions.h"
#include "common/session/MovieAnnotations.h"
#include "common/transfer/FTPAccount.h"
#include "tests/support/StoredItem.h"

#include <atomic>
#include <chrono>
#include <filesystem>
#include <future>
#include <linux/capability.h>
#include <sys/syscall.h>
#include <thread>
#include <unistd.h>

using testing::_;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

namespace
{

class Adding : public TestSession
{
protected:
    Adding() { Clear(); }

    /// As the window does it: on a worker, while this thread serves the queue.
    AddMoviesResult AddFiles(const std::vector<std::string>& paths, bool asBatch = false)
    {
        std::future<AddMoviesResult> work = std::async(
            std::launch::async, [&] { return operations.AddMovieFiles(paths, asBatch, true, {"Dailies"}); });
        const auto isDone = [&] {
            return work.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
        };
        EXPECT_TRUE(GuiQueue::RunUntil(isDone, std::chrono::seconds(60)));
        return work.get();
    }
    /// The server numbers what was registered, from `movie` on.
    void Number(MovieIndex movie)
    {
        std::string order = "PLAYLIST;" + std::to_string(state.playList.GetPlayListSize() + 1);
        for (const MovieIndex known : state.playList.GetPlayList())
            order += ";" + std::to_string(known.ToNumber());
        for (const std::string& line : std::vector<std::string>(Sent()))
            if (const std::string start = "REGISTER_MOVIES_V13;1;"; line.starts_with(start)) {
                const size_t serialEnd = line.find('/', start.size());
                Say("NEW_MOVIES_V13;1;" + line.substr(start.size(), serialEnd - start.size()) + "/" +
                        std::to_string(movie.ToNumber()) + line.substr(serialEnd),
                    "me");
                Say(order + ";" + std::to_string(movie.ToNumber()), "me");
            }
    }
    std::vector<std::string> GetNames() const
    {
        std::vector<std::string> names;
        for (const MovieIndex movie : state.playList.GetPlayList())
            names.push_back(state.playList.GetLockedEntry(movie)->fileName);
        return names;
    }
    static std::vector<std::string> NamesOf(const std::vector<std::string>& paths)
    {
        std::vector<std::string> names;
        for (const std::string& path : paths)
            names.push_back(GetFileNameFromPath(path));
        return names;
    }

    const std::string clip = "1920 1080 100 " + std::string(3000, 'x');
};

/// Pictures whose texts begin with how many frames there are from them on.
struct : IMediaProbe {
    bool Probe(const std::string& path, MovieListEntry& item) override
    {
        item.totalFrames = std::stoi(*ReadWholeFile(path));
        item.mediaKind = item.totalFrames > 1 ? MediaKind_ImageSequence : MediaKind_Image;
        item.inFrame = 0;
        item.outFrame = item.totalFrames - 1;
        return true;
    }
} framesFromHereOn;

/// Pictures as they lie there, but for what the others have told of them.
struct : IMediaProbe {
    bool Probe(const std::string& path, MovieListEntry& item) override
    {
        const RemoteMovieInfo& told = item.remoteInfo;
        item.totalFrames = told.totalFrames > 0 ? told.totalFrames : CountSequenceFrames(path, 1);
        item.mediaKind = item.totalFrames > 1 ? MediaKind_ImageSequence : MediaKind_Image;
        item.durationScale = item.totalFrames > 1 ? 1000 : 1;
        item.framesPerSecond = item.totalFrames > 1 ? 24 : 1;
        return true;
    }
} framesThere;

class AddingOffline : public Adding
{
protected:
    AddingOffline() { state.phase = SessionPhase::Local; }
};

} // namespace

TEST_F(Adding, WaitsForTheServersNumber)
{
    home.Put("clip.mov", clip);
    AddMovieOptions options;
    options.currentFrame = 7;
    options.userData = "take 3";
    options.annotations = std::make_shared<MovieAnnotations>();
    options.annotations->notes = "all of it";
    EXPECT_EQ(operations.AddMovies(home / "clip.mov", options, {}).addedEntries.size(), 1u);
    ASSERT_EQ(Sent().size(), 1u);
    EXPECT_THAT(Sent()[0], testing::StartsWith("REGISTER_MOVIES_V13;1;"));
    EXPECT_THAT(GetNames(), IsEmpty());
    EXPECT_THAT(operations.AddMovies(home / "clip.mov", {}, {}).alreadyPresentFiles,
                ElementsAre(home / "clip.mov"))
        << "it is on its way";

    Number(4);
    EXPECT_THAT(GetNames(), ElementsAre("clip.mov"));
    EXPECT_EQ(Item(4).fullPathFileName, home / "clip.mov");
    EXPECT_EQ(Item(4).lastDisplayedFrame, 7);
    EXPECT_EQ(Item(4).userData, "take 3");
    EXPECT_EQ(Item(4).totalFrames, 100);
    EXPECT_THAT(Item(4).usersWhoHaveLocatedThis, ElementsAre(own));
}

TEST_F(Adding, MediaWithoutAFileIsKnownWhileItWaitsForItsNumber)
{
    AddMovieOptions options;
    options.fileName = "far.mov";
    options.hash = "1234";
    for (const char* const group : {"Dailies", "Selects"}) {
        operations.AddPlaylistGroup(group);
        operations.AddMovies("", options, {group});
    }
    EXPECT_EQ(state.playList.CopyPendingEntries().size(), 1u);
    Number(4);
    for (const char* const group : {"Dailies", "Selects"})
        EXPECT_THAT(state.playList.GetGroupMovieIndexes(group, false), ElementsAre(MovieIndex(4)));
}

TEST_F(Adding, AFileThatIsNumberedWhileItIsAddedAgainJoinsTheSecondGroupToo)
{
    const std::string path = home.Put("clip.mov", clip);
    operations.AddPlaylistGroup("Dailies");
    operations.AddMovies(path, {}, {});
    RunQueue();
    std::atomic<bool> hasLooked = false; // the worker has found that the item waits for its number
    GuiQueue::Start([&] {
        hasLooked = true;
        hasLooked.notify_all();
    });
    std::future<AddMoviesResult> again = std::async(
        std::launch::async, [&] { return operations.AddMovieFiles({path}, false, false, {"Dailies"}); });
    hasLooked.wait(false);
    GuiQueue::Start([] {});
    Number(4);
    EXPECT_TRUE(GuiQueue::RunUntil(
        [&] { return again.wait_for(std::chrono::seconds(0)) == std::future_status::ready; },
        std::chrono::minutes(1)));
    EXPECT_THAT(state.playList.GetGroupMovieIndexes("Dailies", false), ElementsAre(MovieIndex(4)));
}

TEST_F(Adding, NothingWaitsForTheNumberOfAClosedRoom)
{
    home.Put("clip.mov", clip);
    home.Put("next.mov", "64 36 100");
    operations.AddMovies(home / "clip.mov", {}, {});
    SignalCentre::GetInstance().RoomDestroyed("key@rooms");
    EXPECT_THAT(GetNames(), ElementsAre("clip.mov")) << "whoever saves the session now finds it in the file";
    operations.AddMovies(home / "next.mov", {}, {}); // the rest of a session file that is being opened
    EXPECT_THAT(GetNames(), ElementsAre("clip.mov", "next.mov"));
}

TEST_F(Adding, LocatesWhatTheOthersHaveAdded)
{
    home.Put("my copy.mov", clip);
    AddItems(2);
    Item(1).hash = ComputeFileFingerprint(home / "my copy.mov");
    state.currentMovieIndex = 1;
    const AddMoviesResult result = AddFiles({home / "my copy.mov"});
    EXPECT_THAT(result.addedEntries, IsEmpty());
    EXPECT_THAT(result.locatedFiles, ElementsAre(home / "my copy.mov"));
    EXPECT_THAT(Sent(), ElementsAre("MOVIE_LOCATED;1"));
    EXPECT_EQ(view.media, home / "my copy.mov") << "it is the current one";
    EXPECT_EQ(view.status, "Located my copy.mov.");

    home.Put("folder/b", clip + "b");
    Item(0).hash = ComputeFileFingerprint(home / "folder/b");
    EXPECT_THAT(AddFiles({home / "folder"}).locatedFiles, IsEmpty());
    EXPECT_EQ(Item(0).fullPathFileName, home / "folder/b");
}

/// With the first of them, those beside it are found while the adding goes on.
TEST_F(Adding, FilesThatWereMissingAreNoDuplicates)
{
    AddItems(2);
    std::vector<std::string> paths;
    for (const MovieIndex movie : MovieIndexes{0, 1}) {
        paths.push_back(home.Put("here/" + Item(movie).fileName, clip + Item(movie).fileName));
        Item(movie).hash = ComputeFileFingerprint(paths.back());
        Item(movie).remoteInfo.fullPathFileName = "/there/" + Item(movie).fileName;
    }
    paths.insert(paths.begin() + 1, home.Put("new.mov", clip));
    static struct : IMediaProbe {
        bool Probe(const std::string& path, MovieListEntry&) override
        {
            while (path.ends_with("new.mov") && items->GetEntry(1).fullPathFileName.empty())
                std::this_thread::yield();
            return true;
        }
    } waits;
    session.probe.realProbe = &waits;
    const AddMoviesResult result = AddFiles(paths);
    EXPECT_THAT(result.alreadyPresentFiles, IsEmpty());
    EXPECT_THAT(result.locatedFiles, ElementsAre(paths[0], paths[2]));
}

TEST_F(Adding, ChangesAnItemThatIsPresent)
{
    AddItems(1);
    AddMovieOptions options;
    options.hash = "#a";
    EXPECT_THAT(operations.AddMovies("", options, {}).addedEntries, IsEmpty());
    EXPECT_THAT(Sent(), IsEmpty());
    Item(0).userData = "old";
    options.userData = "";
    options.transferAccount = std::make_shared<FTPAccount>();
    options.transferAccount->url = URL("ftp://host/a.mov");
    operations.AddMovies("", options, {});
    EXPECT_EQ(Item(0).userData, "");
    EXPECT_EQ(Item(0).transferAccount, options.transferAccount);
    EXPECT_THAT(Sent(), testing::Contains(testing::StartsWith("SET_ACCOUNT;0;")));

    options.hash.clear(); // known by its address
    EXPECT_THAT(operations.AddMovies("", options, {}).addedEntries, IsEmpty());
}

TEST_F(AddingOffline, TakesWhatCanBePlayedOrLookedFor)
{
    home.Put("text", "no media");
    const struct {
        const char *path, *hash;
        bool keep, isAdded;
    } cases[] = {{"", "", false, false},     {"", "12", false, true},     {"", "", true, true},
                 {"gone", "", false, false}, {"gone", "34", false, true}, {"gone", "", true, true},
                 {"text", "", true, false},  {"cut.ref", "", false, true}};
    for (const auto& test : cases) {
        AddMovieOptions options;
        options.hash = test.hash;
        options.keepWhenMissing = test.keep;
        options.fileName = *test.path ? "" : "described.mov";
        const std::string path = *test.path ? home / test.path : "";
        const AddMoviesResult result = operations.AddMovies(path, options, {});
        EXPECT_EQ(result.addedEntries.size(), test.isAdded ? 1u : 0u) << test.path << test.hash << test.keep;
        EXPECT_EQ(result.notAddedFiles.size(), test.isAdded ? 0u : 1u) << test.path << test.hash << test.keep;
        if (test.isAdded && !path.ends_with(".ref")) {
            EXPECT_EQ(result.addedEntries[0].fullPathFileName, "") << test.path;
        }
    }
}

/// Two versions of a shot begin with the same frame, and a later session file has only the second of them.
TEST_F(AddingOffline, WhatLiesOnASilentDriveBelongsToTheVersionFromTheSameFolder)
{
    AddMovieOptions options;
    options.hash = "1234";
    for (const int version : {1, 2}) {
        options.savedMovieIndex = version;
        operations.AddMovies("/silent/v" + std::to_string(version) + "/comp.0001.png", options, {});
    }
    ASSERT_EQ(state.playList.GetPlayListSize(), 2);
    Item(0).fileMovieIndex = Item(1).fileMovieIndex = -1;
    const std::string path = "/silent/v2/comp.0001.png";
    const NewItem unread{"", options.hash, DescribeNewItem(path, options), true, {}};
    AddMoviesResult result;
    operations.AddMovieEntry(path, options, {}, false, result, &unread);
    EXPECT_THAT(result.knownMovies, ElementsAre(MovieIndex(1)));
}

TEST_F(AddingOffline, AnItemIsKnownAlthoughItsLinkWasSignedAnew)
{
    const auto add = [&](const std::string& link, AddMovieOptions options) {
        options.transferAccount = CreateAccountForURL(URL("https://storage/" + link));
        options.fileName = "sh010/comp v1";
        options.keepWhenMissing = true;
        operations.AddMovies("", options, {});
        return state.playList.GetPlayListSize();
    };
    AddMovieOptions ftrack, shotgun;
    ftrack.trackerIds.ftrackAssetVersionId = "a";
    shotgun.trackerIds.shotgunVersionId = 7;
    EXPECT_EQ(add("a.mp4?signature=1", {}), 1) << "as the others know it";
    EXPECT_EQ(add("a.mp4?signature=2", ftrack), 1);
    EXPECT_EQ(Item(0).trackerIds.ftrackAssetVersionId, "a");
    EXPECT_EQ(Item(0).transferAccount->url.ToString(), "https://storage/a.mp4?signature=1");
    EXPECT_EQ(add("b.mp4?signature=1", shotgun), 2) << "another sequence has a sh010, too";
    EXPECT_EQ(add("b.mp4?signature=2", shotgun), 2);
    shotgun.trackerIds.shotgunVersionId = 8;
    EXPECT_EQ(add("b.mp4?signature=3", shotgun), 3);
    EXPECT_EQ(add("get?file=1", {}), 4);
    EXPECT_EQ(add("get?file=2", {}), 5) << "an address of no tracker counts as it stands";
}

TEST_F(AddingOffline, NewItemsLookLikeTheFirstWhereThatSpeaksForAll)
{
    for (const char* name : {"a.mov", "b.mov", "c.mov"})
        home.Put(name, "1 1 1 " + std::string(name));
    operations.AddMovies(home / "a.mov", {}, {});
    Item(0).aspectRatioModifiers->applyToAllMovies = true;
    Item(0).aspectRatioModifiers->sourceWidth = 2;
    Item(0).movieMask->SetApplyToAllMovies(true);
    Item(0).movieMask->SetRatio(2, 1);
    Item(0).movieMask->SetMoving(true);
    Item(0).colourSettings.applyColourGradingLUTToAllMovies = true;
    Item(0).colourSettings.lutPath = "film.cube";
    Item(0).colourSettings.gamma = 0.5f;
    Item(0).ocioColourSpace = "ACEScct";
    Item(0).ocioLook = "warm";
    operations.AddMovies(home / "b.mov", {}, {});
    EXPECT_EQ(Item(1).aspectRatioModifiers.Copy().sourceWidth, 2);
    EXPECT_EQ(Item(1).movieMask.Copy().GetWidth(), 2);
    EXPECT_FALSE(Item(1).movieMask.Copy().IsMoving())
        << "only the item that the user is busy with has handles";
    EXPECT_EQ(Item(1).colourSettings.lutPath, "film.cube");
    EXPECT_EQ(Item(1).colourSettings.gamma, 0);
    EXPECT_EQ(Item(1).ocioColourSpace, "ACEScct");
    EXPECT_EQ(Item(1).ocioLook, "warm");

    Item(0).colourSettings.applyColourGradingLUTToAllMovies = false;
    Item(0).colourSettings.applyColourGradingChangesToAllMovies = true;
    AddMovieOptions options;
    options.aspectRatio = AspectRatioModifiers();
    operations.AddMovies(home / "c.mov", options, {});
    EXPECT_EQ(Item(2).aspectRatioModifiers.Copy().sourceWidth, 1);
    EXPECT_EQ(Item(2).colourSettings.lutPath, "");
    EXPECT_EQ(Item(2).colourSettings.gamma, 0.5f);
}

TEST_F(AddingOffline, WalksThroughFolders)
{
    for (const char* name :
         {"drop/a.MOV", "drop/deep/er/b.mov", "drop/.git/c.mov", "drop/Thumbs.db", "drop/._a.MOV",
          "drop/deep/notes.txt", "drop/deep/README", "drop/uploading.quorvane-part-x7Kq2mPa-1.mov",
          "drop/.Trash-1000/files/deleted.mov", "drop/$RECYCLE.BIN/$R1.mov"})
        home.Put(name, std::string("10 10 10 ") + name);
    home.Put("drop/deep/README", "text");
    home.Put("drop/deep/copy of a.mov", "10 10 10 drop/a.MOV");
    std::filesystem::create_directory_symlink(home / "drop", home / "drop/deep/parent");

    for (const bool asBatch : {true, false}) {
        const AddMoviesResult result = AddFiles({home / "drop"}, asBatch);
        if (asBatch) {
            EXPECT_EQ(result.addedEntries.size(), 2u);
            EXPECT_EQ(result.alreadyPresentFiles.size(), 1u);
            EXPECT_EQ(view.status, "2 new media files have been added to the playlist.");
        } else {
            EXPECT_THAT(NamesOf(result.alreadyPresentFiles),
                        UnorderedElementsAre("a.MOV", "b.mov", "copy of a.mov"));
        }
        EXPECT_THAT(NamesOf(result.notAddedFiles),
                    UnorderedElementsAre("notes.txt", "README", "uploading.quorvane-part-x7Kq2mPa-1.mov"));
        EXPECT_EQ(state.playList.GetPlayListSize(), 2);
        EXPECT_EQ(view.calls.back().substr(0, 8), "NotAdded");
    }
    EXPECT_EQ(state.playList.GetGroupMovieIndexes("Dailies", true).size(), 0u)
        << "nobody has made that group";
    EXPECT_EQ(AddFiles({home / "drop/.Trash-1000"}).addedEntries.size(), 1u) << "the user has chosen it";
}

/// Root, as whom tests may run, could read every folder.
void GiveUpRightsOfRoot()
{
    __user_cap_header_struct header{_LINUX_CAPABILITY_VERSION_3, 0};
    const __user_cap_data_struct none[_LINUX_CAPABILITY_U32S_3] = {};
    ASSERT_EQ(syscall(SYS_capset, &header, none), 0);
}

TEST_F(AddingOffline, TellsOfFoldersThatMayNotBeRead)
{
    GiveUpRightsOfRoot();
    home.Put("drop/a.mov", "10 10 10 a");
    const std::filesystem::path drop = home / "drop", secret = drop / "secret",
                                index = drop / ".Spotlight-V100";
    for (const std::filesystem::path& folder : {secret, index}) {
        std::filesystem::create_directory(folder);
        std::filesystem::permissions(folder, std::filesystem::perms::none);
    }
    EXPECT_THAT(AddFiles({drop}).notAddedFiles, ElementsAre(secret));
    EXPECT_THAT(AddFiles({secret}).notAddedFiles, ElementsAre(secret));
    EXPECT_EQ(state.playList.GetPlayListSize(), 1);
    for (const std::filesystem::path& folder : {secret, index})
        std::filesystem::permissions(folder, std::filesystem::perms::owner_all);
}

TEST_F(AddingOffline, TakesTheNumberedFilesOfAFolderInTheOrderOfTheirNumbers)
{
    for (const std::string name : {"Scan 1.jpg", "Scan 10.jpg", "Scan 9.jpg"})
        home.Put("scans/" + name, "10 10 10 " + name);
    AddFiles({home / "scans"});
    EXPECT_THAT(GetNames(), ElementsAre("Scan 1.jpg", "Scan 9.jpg", "Scan 10.jpg"));
}

TEST_F(AddingOffline, AnImageSequenceIsOneItemInAFolderAndWhenAllItsFilesAreSelected)
{
    session.probe.realProbe = &framesFromHereOn;
    for (const auto& [name, frames] : {std::pair("a.0009.exr", "3"),
                                       {"a.0010.exr", "2"},
                                       {"a.0011.exr", "1"},
                                       {"a.0013.exr", "1"},
                                       {"b.0010.exr", "2"},
                                       {"b.0011.exr", "1"}})
        home.Put(std::string("shots/sh10/") + name, std::string(frames) + name);

    for (int pass = 0; pass < 2; ++pass) {
        AddFiles({home / "shots"});
        EXPECT_THAT(GetNames(), ElementsAre("a.0009.exr", "a.0013.exr", "b.0010.exr")) << pass;
    }
    for (const char* name : {"b.0010.exr", "b.0011.exr", "b.0012.exr"})
        home.Put(std::string("shots/sh10/") + name, std::string("3 again ") + name);
    AddFiles({home / "shots"});
    EXPECT_THAT(GetNames(), ElementsAre("a.0009.exr", "a.0013.exr", "b.0010.exr")) << "it was rendered again";
    const std::string first = home / "shots/sh10/a.0009.exr", last = home / "shots/sh10/a.0011.exr";
    AddFiles({first, home / "shots/sh10/a.0010.exr", last});
    EXPECT_EQ(GetNames().size(), 3u);
    AddFiles({first, last});
    EXPECT_EQ(GetNames().back(), "a.0011.exr") << "somebody wants this one";

    Preferences::GetInstance()->FramePlaybackRegEX = "([0-9]+)";
    home.Put("take.0002.mov", "1 take 2");
    home.Put("take.0001.mov", "1 take 1");
    for (const auto& [name, frames] : {std::pair("c.8.exr", "3"), {"c.9.exr", "2"}, {"c.10.exr", "1"}})
        home.Put(name, std::string(frames) + name);
    AddFiles({home / "c.10.exr", home / "take.0002.mov", home / "c.9.exr", home / "take.0001.mov",
              home / "c.8.exr"});
    EXPECT_THAT(GetNames(), ElementsAre(_, _, _, _, "c.8.exr", "take.0002.mov", "take.0001.mov"))
        << "the dialog may list the newest files first";
}

TEST_F(Adding, ARenderThatWentOnIsAsLongAsItIsNow)
{
    session.probe.realProbe = &framesFromHereOn;
    for (const char* name : {"a.0001.exr", "a.0002.exr", "a.0003.exr"})
        home.Put(std::string("render/") + name, std::string("3") + name);
    AddFiles({home / "render"});
    Number(4);
    Item(4).remoteInfo.framesPerSecond = 25;
    Item(4).remoteInfo.fullPathFileName = "/theirs/a.0001.exr";
    operations.SelectMovie(4);
    for (const char* name : {"a.0004.exr", "a.0005.exr"})
        home.Put(std::string("render/") + name, std::string("2") + name);
    for (int pass = 0; pass < 2; ++pass) {
        Clear();
        EXPECT_EQ(AddFiles({home / "render"}).alreadyPresentFiles.size(), pass == 0 ? 0u : 1u);
        EXPECT_THAT(GetNames(), ElementsAre("a.0001.exr"));
        EXPECT_EQ(Item(4).GetLastPlayFrame(), 4);
        EXPECT_EQ(view.Count("ReloadCurrentMovie"), 1) << "frames that were missing here may have come";
        if (pass == 1)
            EXPECT_THAT(Sent(), IsEmpty());
        else // nothing else is new
            EXPECT_THAT(Sent(),
                        ElementsAre(testing::AllOf(testing::StartsWith("MOVIE_INFO_V21;4;0;0;5;0;0;25.0"),
                                                   testing::EndsWith("\"/theirs/a.0001.exr\"")),
                                    "SET_MOVIE_PLAY_RANGE;4;0;4;1"));
    }
    const auto announce = [&](const std::string& frames) {
        Say("MOVIE_INFO_V21;4;0;0;" + frames + ";0;0;0;0;-1;-1;\"\";\"\";\"C:\\theirs\\a.0001.exr\"");
        return Item(4).totalFrames;
    };
    EXPECT_EQ(announce("7"), 7);
    EXPECT_EQ(announce("2000000000"), 7);
}

TEST_F(Adding, AStillIsTheSequenceForEverybodyWhenTheRestOfTheRenderIsThere)
{
    session.probe.realProbe = &framesThere;
    home.Put("render/a.0001.exr", "first");
    AddFiles({home / "render"});
    Number(4);
    Say("MOVIE_INFO_V21;4;64;48;1;1;1;1;5;-1;-1;\"\";\"EXR\";\"/theirs/a.0001.exr\"");
    for (const char* name : {"a.0002.exr", "a.0003.exr"})
        home.Put(std::string("render/") + name, name);
    Clear();
    EXPECT_THAT(AddFiles({home / "render"}).alreadyPresentFiles, IsEmpty());
    EXPECT_THAT(GetNames(), ElementsAre("a.0001.exr"));
    EXPECT_EQ(Item(4).mediaKind, MediaKind_ImageSequence);
    EXPECT_EQ(Item(4).GetLastPlayFrame(), 2);
    EXPECT_THAT(Sent(),
                ElementsAre(testing::AllOf(testing::StartsWith("MOVIE_INFO_V21;4;64;48;3;1000;1;24.0"),
                                           testing::EndsWith("\"/theirs/a.0001.exr\"")),
                            "SET_MOVIE_PLAY_RANGE;4;0;2;1"));

    // Boards that are drawn one after the other are items of their own.
    for (const MovieIndex movie : MovieIndexes{5, 6, 7}) {
        const std::string name = "boards/board.000" + std::to_string(movie.ToNumber()) + ".png";
        home.Put(name, name);
        Clear();
        EXPECT_EQ(AddFiles({home / "boards"}).alreadyPresentFiles.size(), movie.ToNumber() - 5u);
        Number(movie);
        EXPECT_EQ(Item(5).mediaKind, MediaKind_Image) << name;
    }
}

/// Here it lies among other photographs, and the others have only this one.
TEST_F(Adding, AStillThatIsLocatedStaysOne)
{
    session.probe.realProbe = &framesThere;
    for (const char* name : {"photo.0001.jpg", "photo.0002.jpg", "photo.0003.jpg"})
        home.Put(name, name);
    AddItems(1);
    Item(0).hash = ComputeFileFingerprint(home / "photo.0001.jpg");
    Item(0).remoteInfo.totalFrames = Item(0).remoteInfo.durationScale = 1;
    EXPECT_THAT(AddFiles({home / "photo.0001.jpg"}).locatedFiles, ElementsAre(home / "photo.0001.jpg"));
    EXPECT_EQ(Item(0).mediaKind, MediaKind_Image);
}

TEST_F(Adding, AStillOfSomebodyElseIsTheSequenceHereToo)
{
    session.probe.realProbe = &framesThere;
    home.Put("a.0001.exr", "first");
    AddFiles({home / "a.0001.exr"});
    Number(4);
    const auto tell = [&](const std::string& frames) {
        Say("MOVIE_INFO_V21;4;64;48;" + frames + ";5;-1;-1;\"\";\"EXR\";\"/theirs/a.0001.exr\"");
    };
    tell("1;1;1;1");
    EXPECT_EQ(Item(4).mediaKind, MediaKind_Image);
    tell("3;1000;1;24");
    EXPECT_TRUE(WaitFor([&] { return Item(4).mediaKind == MediaKind_ImageSequence; }));
    EXPECT_EQ(Item(4).fullPathFileName, home / "a.0001.exr");
}

/// A colleague keeps boards apart, and this user has only the first of them at first.
TEST_F(Adding, ABoardStaysOneWhenTheOthersAreStillMissingHere)
{
    session.probe.realProbe = &framesThere;
    AddItems(3);
    home.Put("boards/board.0001.png", "board 1");
    for (const MovieIndex movie : MovieIndexes{0, 1, 2}) {
        const int each = static_cast<int>(movie.ToNumber());
        const std::string name = "board.000" + std::to_string(each + 1) + ".png";
        home.Put("other/" + name, "board " + std::to_string(each + 1));
        Item(movie).fileName = name;
        Item(movie).hash = ComputeFileFingerprint(home / ("other/" + name));
        Item(movie).remoteInfo.totalFrames = Item(movie).remoteInfo.durationScale = 1;
        Item(movie).remoteInfo.fullPathFileName = "/theirs/boards/" + name;
    }
    AddFiles({home / "boards"});
    EXPECT_EQ(Item(0).fullPathFileName, home / "boards/board.0001.png");
    EXPECT_EQ(Item(1).fullPathFileName, "");
    home.Put("boards/board.0002.png", "board 2");
    home.Put("boards/board.0003.png", "board 3");
    Clear();
    AddFiles({home / "boards"});
    EXPECT_EQ(Item(0).mediaKind, MediaKind_Image);
    EXPECT_EQ(Item(0).totalFrames, 1);
    EXPECT_EQ(Item(1).fullPathFileName, home / "boards/board.0002.png");
    EXPECT_EQ(Item(2).fullPathFileName, home / "boards/board.0003.png");

    for (const MovieIndex movie : MovieIndexes{1, 2}) // this user has them in another folder
        Item(movie).SetFullPath(home / ("other/" + Item(movie).fileName));
    AddFiles({home / "boards"});
    EXPECT_EQ(Item(0).mediaKind, MediaKind_Image);
}

/// A colleague has added it, with another pattern for the numbers and another rate.
TEST_F(Adding, ARenderOfSomebodyElseGetsItsNewFramesAndRate)
{
    session.probe.realProbe = &framesFromHereOn;
    Preferences::GetInstance()->FramePlaybackRegEX = "[0-9][0-9][0-9]";
    for (const char* name : {"a.001.exr", "a.002.exr", "a.003.exr"})
        home.Put(name, std::string("3") + name);
    AddFiles({home / "a.001.exr"});
    Number(4);
    Preferences::GetInstance()->FramePlaybackRegEX = "[0-9][0-9][0-9][0-9]";
    for (const char* name : {"a.004.exr", "a.005.exr"})
        home.Put(name, std::string("2") + name);
    AddFiles({home / "a.001.exr"});
    EXPECT_EQ(Item(4).totalFrames, 5);
    Say("MOVIE_INFO_V21;4;64;48;5;1000;1;50;9000;-1;-1;\"\";\"EXR\";\"/theirs/a.001.exr\"");
    EXPECT_EQ(Item(4).framesPerSecond, 50) << "also when nobody looks at it before the session is saved";
}

/// "board 2.pdf" is no second frame of "board 1.pdf", though that has two pages.
TEST_F(AddingOffline, ACopyOfANumberedDocumentIsTheSameItem)
{
    struct : IMediaProbe {
        bool Probe(const std::string&, MovieListEntry& item) override
        {
            item.mediaKind = MediaKind_Pdf;
            item.totalFrames = item.probedFrameCount = item.duration = 2;
            item.durationScale = 1;
            return true;
        }
    } documents;
    session.probe.realProbe = &documents;
    for (const char* name : {"boards/board 1.pdf", "boards/board 2.pdf", "mail/board 1.pdf"})
        home.Put(name, GetFileNameFromPath(name));
    AddFiles({home / "boards", home / "mail/board 1.pdf"});
    EXPECT_THAT(GetNames(), ElementsAre("board 1.pdf", "board 2.pdf"));
}

TEST_F(AddingOffline, StopsAtTheNextFile)
{
    std::vector<std::string> paths;
    for (int file = 0; file < 5; ++file) {
        paths.push_back(home / std::to_string(file));
        home.Put(std::to_string(file), "10 10 10 " + std::to_string(file));
    }
    const int before = session.probe.count;
    session.probe.onProbe = [&] { operations.stopAdding = session.probe.count == before + 2; };
    EXPECT_EQ(AddFiles(paths).addedEntries.size(), 2u);
    session.probe.onProbe = [] {};
    EXPECT_EQ(AddFiles(paths).addedEntries.size(), 3u) << "the next addition runs";
}

TEST_F(AddingOffline, AStopThatComesBeforeTheFirstFileCounts)
{
    home.Put("a", "10 10 10 1");
    Worker worker;
    worker.Start([&](const std::atomic<bool>& stop) {
        while (!stop)
            std::this_thread::yield();
        operations.AddMovieFiles({home / "a"}, false, true, {});
    });
    worker.RequestStop();
    worker.Join();
    EXPECT_EQ(session.probe.count, 0);
}

TEST_F(AddingOffline, CanBeStoppedWhileADiskIsSilent)
{
    static struct : IMediaProbe {
        bool Probe(const std::string& path, MovieListEntry& item) override
        {
            if (path.ends_with("far.mov")) {
                isAwaited = true;
                isAwaited.notify_all();
                answers.wait(false);
            }
            item.mediaKind = MediaKind_Movie;
            return true;
        }
        std::atomic<bool> isAwaited = false, answers = false;
    } disk;
    session.probe.realProbe = &disk;
    const std::string far = home.Put("far.mov", "far"), near = home.Put("near.mov", "near");
    Worker worker;
    worker.Start([&](const std::atomic<bool>&) { operations.AddMovieFiles({far, near}, false, true, {}); });
    disk.isAwaited.wait(false);
    worker.RequestStop();
    EXPECT_TRUE(worker.JoinWithin(std::chrono::seconds(30)));
    EXPECT_EQ(AddFiles({near}).addedEntries.size(), 1u);
    disk.answers = true;
    disk.answers.notify_all();
}

/// The GUI thread waits for the worker then, and serves nobody.
TEST_F(AddingOffline, EndsWithTheProgram)
{
    std::vector<std::string> paths;
    for (int file = 0; file < 50; ++file) {
        paths.push_back(home / std::to_string(file));
        home.Put(std::to_string(file), "10 10 10 " + std::to_string(file));
    }
    session.probe.onProbe = [] { GuiQueue::Stop(); };
    std::async(std::launch::async, [&] { operations.AddMovieFiles(paths, false, true, {}); }).get();
    EXPECT_EQ(session.probe.count, 1);
}

TEST_F(AddingOffline, WhatTheSessionHasAlreadyJoinsTheGroup)
{
    home.Put("folder/a.mov", "10 10 10 a");
    home.Put("folder/b.mov", "10 10 10 b");
    operations.AddMovies(home / "folder/a.mov", {}, {});
    operations.AddPlaylistGroup("Dailies");
    AddFiles({home / "folder"}, true);
    EXPECT_THAT(state.playList.GetGroupMovieIndexes("Dailies", true),
                UnorderedElementsAre(MovieIndex(0), MovieIndex(1)));
}
