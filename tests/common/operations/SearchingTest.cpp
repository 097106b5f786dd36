// Looking for the files of all items that have none on this computer.
#include "TestSession.h"

#include "common/foundations/Encodings.h"
#include "common/foundations/Files.h"
#include "common/transfer/FileTransferAccount.h"
#include "tests/support/StoredItem.h"

#include <atomic>
#include <filesystem>
#include <map>
#include <set>
#include <thread>

using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

namespace
{

class Searching : public TestSession
{
protected:
    Searching()
    {
        AddItems(3);
        for (const auto& [movie, name] :
             {std::pair(0, "a.mov"), std::pair(1, "b.mov"), std::pair(2, "c.mov")})
            Item(MovieIndex::FromNumber(movie)).fileName = name;
    }
    /// The others have the file with this content.
    void SetContent(MovieIndex movie, const std::string& content)
    {
        home.Put("theirs", content);
        Item(movie).hash = ComputeFileFingerprint(home / "theirs");
    }
    std::string Search()
    {
        operations.LocateMoviesInFolder(home / "media", true);
        return view.status;
    }
};

/// Whoever has smaller copies has not heard of the preference yet.
constexpr const char* nothingByContent =
    "Located 0 media files. For smaller copies, tick \"Search using filename and metadata\".";

} // namespace

TEST_F(Searching, KnowsFilesByTheirContent)
{
    SetContent(0, "10 10 5 film");
    SetContent(1, "20 20 5 film");
    home.Put("media/old/a.mov", "10 10 5 decoy");
    home.Put("media/renamed/deep/a.mov", "10 10 5 film");
    home.Put("media/renamed/another name.mov", "20 20 5 film"); // who passes on a film often renames it
    std::filesystem::create_directory_symlink(home / "media", home / "media/old/parent");
    state.currentMovieIndex = 0;
    EXPECT_EQ(Search(), "Located 2 media files.");
    EXPECT_EQ(Item(0).fullPathFileName, home / "media/renamed/deep/a.mov");
    EXPECT_EQ(Item(1).fullPathFileName, home / "media/renamed/another name.mov");
    EXPECT_THAT(Sent(), UnorderedElementsAre("MOVIE_LOCATED;0", "MOVIE_LOCATED;1"));
    RunQueue();
    EXPECT_EQ(view.media, Item(0).fullPathFileName) << "it is the current one";
    EXPECT_EQ(Search(), nothingByContent);
}

/// Their fingerprints are the same when both begin with black.
TEST_F(Searching, DoesNotTakeOneVersionOfAnUncompressedFilmForAnother)
{
    struct : IMediaProbe {
        bool Probe(const std::string&, MovieListEntry& item) override
        {
            item.mediaKind = MediaKind_Movie;
            item.codecName = "VC3/DNxHD";
            return true;
        }
    } dnxhd;
    session.probe.realProbe = &dnxhd;
    SetContent(0, "film");
    Item(0).fileName = "shot_v002.mov";
    home.Put("media/shot_v001.mov", "film");
    for (const char* told : {"", "VC3/DNxHD"}) { // by nobody, as in a saved session, and by the others
        Item(0).remoteInfo.codecName = told;
        EXPECT_EQ(Search(), nothingByContent);
        EXPECT_EQ(controller.GetLocator()
                      .GetMatching()
                      .ClassifyMovieToAdd({.path = home / "media/shot_v001.mov"})
                      .kind,
                  FileMatch::New);
    }
    home.Put("media/shot_v002.mov", "film");
    EXPECT_EQ(Search(), "Located one media file.");
    EXPECT_EQ(Item(0).fullPathFileName, home / "media/shot_v002.mov");
}

/// A reel has the same pictures in each language, and sound that is not compressed takes the same room.
TEST_F(Searching, DoesNotTakeAReelForThatOfAnotherLanguage)
{
    struct : IMediaProbe {
        bool Probe(const std::string&, MovieListEntry& item) override
        {
            item.mediaKind = MediaKind_Movie;
            item.codecName = "H.264";
            item.hasEvenSound = true;
            return true;
        }
    } reel;
    session.probe.realProbe = &reel;
    const std::string ends(1500, ' '), german = ends + "de" + ends, english = ends + "en" + ends;
    SetContent(0, german);
    Item(0).fileName = "reel_de.mov";
    Item(0).remoteInfo.codecName = "H.264";
    const std::string path = home.Put("media/reel_en.mov", english);
    ASSERT_EQ(ComputeFileFingerprint(path), Item(0).hash);
    for (const std::string& told : {std::string(), ComputeFileSha1(home / "theirs")}) {
        Item(0).fullHash = told;
        EXPECT_EQ(Search(), nothingByContent);
        EXPECT_EQ(controller.GetLocator().GetMatching().ClassifyMovieToAdd({.path = path}).kind,
                  FileMatch::New);
    }
    home.Put("media/renamed.mov", german);
    EXPECT_EQ(Search(), "Located one media file.");
    EXPECT_EQ(Item(0).fullPathFileName, home / "media/renamed.mov");

    view.chosenFile = path;
    for (const bool isKnown : {true, false}) { // else it may only have been renamed
        view.calls.clear();
        Item(0).fullPathFileName.clear();
        Item(0).fullHash = isKnown ? ComputeFileSha1(home / "theirs") : "";
        EXPECT_EQ(controller.GetLocator().AskUserForFile(0), !isKnown);
        EXPECT_EQ(view.Was("ConfirmDifferentContent"), isKnown);
    }
}

TEST_F(Searching, LocatingReplacesAFormerCopy)
{
    SetContent(0, "10 10 5 new film");
    const std::string former = home.Put("media/a.mov", "10 10 5 former film");
    Item(0).SetFullPath(former);
    Item(0).copy.hash = ComputeFileFingerprint(former);
    EXPECT_FALSE(operations.LocateMovie(0, true)) << "no file was chosen";
    EXPECT_EQ(Item(0).fullPathFileName, former);

    view.chosenFile = home.Put("new/a.mov", "10 10 5 new film");
    EXPECT_TRUE(operations.LocateMovie(0, true));
    EXPECT_EQ(Item(0).fullPathFileName, view.chosenFile);
    EXPECT_FALSE(Item(0).LacksMedia());
    EXPECT_THAT(Sent(), testing::Contains("MOVIE_LOCATED;0"));
}

TEST_F(Searching, TakesPicturesOnlyWithTheirNames)
{
    SetContent(0, "10 10 5 film");
    Item(0).fileName = "a.0001.png";
    home.Put("media/b.0001.png", "10 10 5 film"); // another version may begin alike
    EXPECT_EQ(Search(), nothingByContent);
    Item(0).transferAccount->randomNames = true; // a download of it may be called anything
    EXPECT_EQ(Search(), "Located one media file.");
}

TEST_F(Searching, FindsAllFilmsOfAFolderThatWasMoved)
{
    for (const auto& [movie, content] : {std::pair(0, "10 10 5 film"), std::pair(1, "20 20 5 film")}) {
        MovieListEntry& item = Item(MovieIndex::FromNumber(movie));
        SetContent(item.movieIndex, content);
        home.Put("media/shots/" + std::to_string(movie) + "/" + item.fileName, content);
        item.fullPathFileName = home / "before/" + item.fileName;
    }
    Item(0).fullPathFileName.clear(); // somebody has tried to open it
    EXPECT_EQ(Search(), "Located 2 media files.");
    EXPECT_EQ(Item(1).fullPathFileName, home / "media/shots/1/b.mov");
}

/// A film that a colleague has beside another one is looked for as soon as that is found.
TEST_F(Searching, CountsAlsoWhatWasFoundByItselfMeanwhile)
{
    struct : IMediaProbe {
        bool Probe(const std::string& path, MovieListEntry& item) override
        {
            while (path.ends_with("b.mov") && !isLastFound())
                std::this_thread::yield();
            item.mediaKind = MediaKind_Movie;
            return true;
        }
        std::function<bool()> isLastFound;
    } films;
    films.isLastFound = [&] { return !state.playList.GetLockedEntry(2)->fullPathFileName.empty(); };
    session.probe.realProbe = &films;
    using Film = std::pair<int, std::string>;
    for (const auto& [movie, name] : {Film(0, "a.mov"), Film(1, "b.mov"), Film(2, "later/c.mov")}) {
        SetContent(MovieIndex::FromNumber(movie), name);
        home.Put("media/" + name, name);
        if (movie != 1)
            Item(MovieIndex::FromNumber(movie)).remoteInfo.fullPathFileName = "/anna/films/" + name;
    }
    std::atomic<bool> isOver = false;
    std::thread search([&] {
        operations.LocateMoviesInFolder(home / "media", true);
        isOver = true;
    });
    EXPECT_TRUE(WaitFor([&] { return isOver.load(); }));
    search.join();
    RunQueue();
    EXPECT_EQ(view.status, "Located 3 media files.");
}

TEST_F(Searching, TakesFilesWhateverTheCaseOfTheirExtension)
{
    SetContent(0, "10 10 5 film");
    Item(0).fileName = "CLIP.MOV";
    home.Put("media/CLIP.MOV", "10 10 5 film");
    EXPECT_EQ(Search(), "Located one media file.");
}

TEST_F(Searching, LeavesUnlocatedItemsAlone)
{
    SetContent(0, "10 10 5 film");
    home.Put("media/a.mov", "10 10 5 film");
    Search();
    operations.UnlocateMovie(0);
    EXPECT_EQ(Search(), nothingByContent);
}

TEST_F(Searching, MayGoByNameAndShape)
{
    Preferences::GetInstance()->UseFileNameForSearching = true;
    for (const MovieIndex movie : MovieIndexes{0, 1}) {
        Item(movie).remoteInfo.width = 1920;
        Item(movie).remoteInfo.height = 1080;
        Item(movie).remoteInfo.totalFrames = 100;
    }
    home.Put("media/a.mov", "854 480 100"); // rounded to whole pixels
    home.Put("media/b.mov", "960 540 99");
    EXPECT_EQ(Search(), "Located one media file.");
    EXPECT_EQ(Item(0).fullPathFileName, home / "media/a.mov");
}

/// Films often have one name in a folder for each shot or version, and nobody would notice that somebody
/// looks at another one than everybody else.
TEST_F(Searching, GivesEachItemTheSmallerCopyWhoseFoldersFit)
{
    const std::string whole = "1920 1080 100 ", small = "960 540 100 ";
    struct Film {
        std::string folder, content; ///< where the others have it
        std::string found;           ///< the folder here; empty: it stays missing
    };
    struct Case {
        std::string name;
        std::vector<Film> films;
        std::map<std::string, std::string> files; ///< what lies in which folder here
    };
    const Case cases[] = {
        {"one has none",
         {{"sh110", whole + "1", "sh110"}, {"sh120", whole + "2", "sh120"}, {"sh130", whole + "3", ""}},
         {{"sh110", small + "1"}, {"sh120", small + "2"}}},
        {"a delivery has other levels",
         {{"SQ010/SH_0110/v003", whole + "1", "SQ010_SH0110"},
          {"SQ010/SH_0120/v003", whole + "2", ""},
          {"SQ020/SH_0110/v003", whole + "3", "SQ020_SH0110"}},
         {{"SQ010_SH0110", small + "1"}, {"SQ020_SH0110", small + "3"}}},
        {"folders are called by their numbers",
         {{"110/v2", whole + "1", "26-12-31/110/v2"}, {"120/v2", whole + "2", ""}},
         {{"26-12-31/110/v2", small}}},
        {"the only copy is that of another shot", {{"SQ010/SH0150", whole, ""}}, {{"SQ010_SH0110", small}}},
        {"or of another version", {{"sh110/v003", whole, ""}}, {{"sh110/v002", small}}},
        {"a delivery has numbers of its own",
         {{"20261230/4k/reel_01/v003", whole, "client 2026-12-31/2k/part_02/v001/v003"}},
         {{"client 2026-12-31/2k/part_02/v001/v003", small}}},
        {"a date tells the day",
         {{"20261230", whole + "1", ""}, {"20261231", whole + "2", "20261231"}},
         {{"20261231", small}}},
        {"folders without numbers",
         {{"hall", whole + "1", ""}, {"kitchen", whole + "2", "kitchen"}},
         {{"kitchen", small}}},
        {"the folder tells nothing of the only one", {{"reel", whole, "mail"}}, {{"mail", small}}},
        {"nor of two", {{"latest", whole + "1", ""}, {"v002", whole + "2", ""}}, {{"mail", small}}},
        {"the film itself comes first",
         {{"sh110", whole + "1", "mail"}, {"sh120", whole + "2", ""}},
         {{"sh110", small}, {"mail", whole + "1"}}},
        {"it is the other film itself",
         {{"latest", whole + "1", "v002"}, {"v002", whole + "2", ""}},
         {{"v002", whole + "1"}}},
    };
    Preferences::GetInstance()->UseFileNameForSearching = true;
    for (const auto& [name, films, files] : cases)
        for (const bool isReversed : {false, true})
            for (const bool isFolderShown : {true, false}) {
                SCOPED_TRACE(name + (isReversed ? ", reversed" : "") + (isFolderShown ? ", at once" : ""));
                std::filesystem::remove_all(home / "media");
                std::set<std::string> folders;
                for (const auto& [folder, content] : files)
                    folders.insert(GetParentDirectory(home.Put("media/" + folder + "/comp.mov", content)));
                const auto getMovie = [&](size_t film) {
                    return MovieIndex::FromNumber(
                        static_cast<int>(isReversed ? films.size() - 1 - film : film));
                };
                for (const MovieIndex movie : MovieIndexes{0, 1, 2})
                    Item(movie).fileName = "none";
                for (size_t film = 0; film < films.size(); ++film) {
                    const auto lock = state.playList.GetLock(); // films are still being compared
                    MovieListEntry& item = Item(getMovie(film));
                    item.fileName = "comp.mov";
                    item.fullPathFileName.clear();
                    item.missingFilePath.clear();
                    item.copy = {};
                    SetContent(item.movieIndex, films[film].content);
                    item.remoteInfo.fullPathFileName = "/mnt/films/shots/" + films[film].folder + "/comp.mov";
                    item.remoteInfo.width = 1920;
                    item.remoteInfo.height = 1080;
                    item.remoteInfo.totalFrames = 100;
                }
                if (isFolderShown)
                    Search();
                for (size_t film = 0; film < films.size() && !isFolderShown; ++film)
                    controller.GetLocator().LocateMovie(MovieIndex::FromNumber(static_cast<int>(film)),
                                                        folders, false);
                for (size_t film = 0; film < films.size(); ++film)
                    EXPECT_EQ(Item(getMovie(film)).fullPathFileName,
                              films[film].found.empty() ? ""
                                                        : home / ("media/" + films[film].found + "/comp.mov"))
                        << films[film].folder;
            }
}

/// The version in the name of the folder is that of the delivery.
TEST_F(Searching, ASmallerCopyWhoseOwnNameTellsTheVersionMayLieAnywhere)
{
    Preferences::GetInstance()->UseFileNameForSearching = true;
    Item(0).fileName = "110_v003.mov";
    Item(0).remoteInfo.fullPathFileName = "/mnt/films/shots/110/v003/110_v003.mov";
    const std::string path = home.Put("media/review_v012/part 456/110_v003.mov", "960 540 100");
    EXPECT_EQ(Search(), "Located one media file.");
    EXPECT_EQ(Item(0).fullPathFileName, path);
}

/// Until then nothing spoke against it.
TEST_F(Searching, ASmallerCopyGoesToTheItemThatItFitsBetterOnceThatIsThere)
{
    Preferences::GetInstance()->UseFileNameForSearching = true;
    const std::string path = home.Put("media/kitchen/comp.mov", "960 540 100");
    const auto bring = [&](MovieIndex movie, const std::string& folder) {
        Item(movie).fileName = "comp.mov";
        Item(movie).remoteInfo.fullPathFileName = "/mnt/films/" + folder + "/comp.mov";
    };
    bring(0, "hall");
    EXPECT_EQ(Search(), "Located one media file.");
    EXPECT_EQ(Item(0).fullPathFileName, path);
    operations.SelectMovie(0);
    ASSERT_EQ(view.media, path);
    bring(1, "kitchen");
    EXPECT_EQ(Search(), "Located one media file.");
    EXPECT_EQ(Item(1).fullPathFileName, path);
    EXPECT_EQ(Item(0).fullPathFileName, "");
    EXPECT_EQ(view.media, "") << "nobody looks at it under the wrong name";
    MovieListEntry hall = Item(0);
    EXPECT_FALSE(controller.GetLocator().GetSearch().filmsHere.Recall(hall)) << "nor tomorrow";
    EXPECT_TRUE(hall.searchForFile);
    EXPECT_THAT(Sent(), testing::Contains("MOVIE_UNLOCATED;0"));
    EXPECT_EQ(Search(), "Located 0 media files.");
}

/// There may be hundreds, and nobody wants to locate each.
TEST_F(Searching, TheNextDeliveryTakesThePlaceOfSmallerCopiesOfFormerFilms)
{
    Preferences::GetInstance()->UseFileNameForSearching = true;
    Item(0).remoteInfo.fullPathFileName = "/mnt/films/a.mov";
    home.Put("media/1/a.mov", "960 540 100 former");
    EXPECT_EQ(Search(), "Located one media file.");
    Say("MOVIE_HASH;0;16#" + std::string(40, '1') + ";undefined");
    ASSERT_TRUE(WaitFor([&] { return Item(0).HasDifferingMedia(); }));
    home.Put("media/copied/a.mov", "960 540 100 former");
    EXPECT_EQ(Search(), "Located 0 media files.");
    EXPECT_EQ(Item(0).fullPathFileName, home / "media/1/a.mov");
    home.Put("media/2/a.mov", "960 540 100 new");
    EXPECT_EQ(Search(), "Located one media file.");
    EXPECT_EQ(Item(0).fullPathFileName, home / "media/2/a.mov");
    EXPECT_FALSE(Item(0).LacksMedia());
}

/// Nobody would notice that it shows the version before, or the one after.
TEST_F(Searching, ASmallerCopyOfAFilmThatHasLeftTheSessionIsNoneOfItsOtherVersions)
{
    Preferences::GetInstance()->UseFileNameForSearching = true;
    for (const MovieIndex movie : MovieIndexes{0, 1, 2})
        Item(movie).fileName = "none";
    const auto add = [&](MovieIndex movie, const std::string& version) {
        Item(movie).fileName = "b.mov";
        Item(movie).hash = version;
        Search();
        EXPECT_EQ(Item(movie).fullPathFileName, home / "media/b.mov");
        return !Item(movie).HasDifferingMedia();
    };
    home.Put("media/b.mov", "960 540 100 first");
    EXPECT_TRUE(add(1, "first version"));
    Say("PLAYLIST;2;0;2");
    EXPECT_FALSE(add(2, "second version"));
    home.Put("media/b.mov", "960 540 100 second");
    EXPECT_TRUE(add(2, "second version"));
    operations.RemoveMovies({2});
    EXPECT_FALSE(add(0, "first version"));
}

/// The others have removed the former version, rendered the next one to its place, and added that.
TEST_F(Searching, AFilmThatHasLeftTheSessionIsNoSmallerCopyOfItsNextVersion)
{
    Preferences::GetInstance()->UseFileNameForSearching = true;
    const std::string path = home.Put("media/b.mov", "960 540 100");
    SetContent(1, "960 540 100");
    EXPECT_EQ(Search(), "Located one media file.");
    Say("PLAYLIST;2;0;2");
    Item(2).fileName = "b.mov";
    Item(2).hash = "next version";
    Search();
    EXPECT_EQ(Item(2).fullPathFileName, path);
    EXPECT_TRUE(Item(2).HasDifferingMedia());
}

/// They have rendered it again, and then removed it and added it anew.
TEST_F(Searching, AFormerCopyIsStillOneWhenItsItemIsRemovedAndAddedAgain)
{
    Preferences::GetInstance()->UseFileNameForSearching = true;
    const std::string path = home.Put("media/b.mov", "960 540 100");
    SetContent(1, "960 540 100");
    EXPECT_EQ(Search(), "Located one media file.");
    Say("MOVIE_HASH;1;16#" + std::string(40, '1') + ";undefined");
    ASSERT_TRUE(WaitFor([&] { return Item(1).HasDifferingMedia(); }));
    Item(2).fileName = "b.mov";
    Item(2).hash = Item(1).hash;
    Say("PLAYLIST;2;0;2");
    Search();
    EXPECT_EQ(Item(2).fullPathFileName, path);
    EXPECT_TRUE(Item(2).HasDifferingMedia());
}

TEST_F(Searching, AsksHow)
{
    operations.LocateMissingMedia();
    EXPECT_THAT(view.calls, IsEmpty());

    view.locateBehaviour = LocateBehaviour::SearchFolder;
    operations.LocateMissingMedia();
    EXPECT_THAT(view.calls, IsEmpty()) << "no folder was chosen";
    view.chosenFolder = home / "media";
    operations.LocateMissingMedia();
    EXPECT_THAT(view.calls, ElementsAre("Search " + (home / "media")));
    EXPECT_EQ(Preferences::GetInstance()->LastDirectory, home / "media");

    // The second file is not chosen: nobody is asked for the third one.
    view.locateBehaviour = LocateBehaviour::AskForEachFile;
    SetContent(0, "10 10 5 film");
    home.Put("elsewhere/x.mov", "10 10 5 film");
    view.chosenFile = home / "elsewhere/x.mov";
    int questions = 0;
    view.onQuestion = [&] {
        if (++questions == 2)
            view.chosenFile.clear();
    };
    state.currentMovieIndex = 0;
    operations.LocateMissingMedia();
    EXPECT_EQ(questions, 2);
    RunQueue();
    EXPECT_EQ(view.media, home / "elsewhere/x.mov");
}
