#include "common/media/FilmsHere.h"

#include "common/foundations/Files.h"
#include "common/foundations/Text.h"
#include "common/session/MovieListEntry.h"
#include "tests/support/TestHome.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <tuple>
#include <utility>

namespace
{
class FilmsHereTest : public testing::Test
{
protected:
    /// It was at `path`, and the others had it at `there`.
    static MovieListEntry MakeFilm(const std::string& path, const std::string& hash,
                                   const std::string& there = "")
    {
        MovieListEntry item;
        item.SetFullPath(path);
        item.SetContent({hash, "", {}});
        item.copy = {item.GetContent(), {}};
        item.remoteInfo.fullPathFileName = there;
        return item;
    }
    /// Where `films` tells the item to be; empty when it is not known.
    static std::string Recall(FilmsHere& films, MovieListEntry item)
    {
        item.fullPathFileName.clear();
        return films.Recall(item) ? item.missingFilePath : "";
    }
    size_t CountStored() const { return SplitString(ReadWholeFile(file).value_or(""), '\n').size() - 1; }

    TestHome home;
    const std::string file = home / "data/quorvane/films";
};
} // namespace

TEST_F(FilmsHereTest, OfAllCopiesOfTheProgramJoinOneFileThatOnlyTheirUserReads)
{
    const std::vector<MovieListEntry> items = {
        MakeFilm("/films/a b.mov", "1"),      MakeFilm("/films/a\tb.mov", "2"),
        MakeFilm("/films/a\nb.mov", "3"),     MakeFilm("/films/100 %20.mov", "4"),
        MakeFilm("/films/été 日本.mov", "5"), MakeFilm("/films/\xFFlatin.mov", "6")};
    {
        FilmsHere programs[6];
        for (size_t program = 0; program < items.size(); ++program)
            programs[program].Remember({items[program]}); // at the same time
    }
    FilmsHere next;
    next.Refresh();
    for (const MovieListEntry& item : items)
        EXPECT_EQ(Recall(next, item), item.fullPathFileName);
    using std::filesystem::perms;
    EXPECT_EQ(std::filesystem::status(file).permissions(), perms::owner_read | perms::owner_write);
}

/// Only by their size are the frames of yesterday told from those that were rendered again. Former programs
/// forget what has more fields than they know.
TEST_F(FilmsHereTest, OfAnImageSequenceTheSizeIsKnown)
{
    MovieListEntry item = MakeFilm("/films/a.1001.exr", "1");
    item.copy.frames = {240, 5'000'000'000};
    FilmsHere().Remember({item});
    FilmsHere next;
    next.Refresh();
    item.LoseFile();
    item.copy = {};
    EXPECT_TRUE(next.Recall(item));
    EXPECT_EQ(item.copy.frames, (FramesSize{240, 5'000'000'000}));

    item.missingFilePath.clear(); // a colleague has it elsewhere
    item.remoteInfo = {
        .totalFrames = 240, .fileSize = 5'000'000'000, .fullPathFileName = "/theirs/a.1001.exr"};
    EXPECT_TRUE(next.Recall(item));
    item.remoteInfo.fileSize = 5'000'000'001;
    EXPECT_FALSE(next.Recall(item));
    EXPECT_EQ(SplitString(ReadWholeFile(file).value_or(""), ' ').size(), 9);
}

TEST_F(FilmsHereTest, AreForgottenWhereTheFileIsDamaged)
{
    const std::vector<MovieListEntry> items = {MakeFilm("/films/a.mov", "1"), MakeFilm("/films/b.mov", "2"),
                                               MakeFilm("/films/c.mov", "3")};
    FilmsHere().Remember(items);
    std::string text = ReadWholeFile(file).value();
    const size_t second = text.find('\n') + 1;
    text.replace(second, text.find('\n', second) - second, std::string("\0\xFF %zz  x", 9));
    home.Put("data/quorvane/films", text.substr(0, text.size() - 9)); // and the end is missing
    FilmsHere next;
    next.Refresh();
    EXPECT_EQ(Recall(next, items[0]), "/films/a.mov");
    EXPECT_EQ(Recall(next, items[1]), "");
    next.Remember(items);
    next.Flush();
    EXPECT_EQ(CountStored(), 3);
}

TEST_F(FilmsHereTest, AreForgottenWhenTenThousandNewerOnesCame)
{
    const MovieListEntry old = MakeFilm("/films/old.mov", "old");
    FilmsHere().Remember({old});
    std::string text = ReadWholeFile(file).value();
    home.Put("data/quorvane/films", text.replace(text.rfind(' '), text.npos, " 1\n")); // in 1970
    FilmsHere films;
    films.Refresh();
    EXPECT_EQ(Recall(films, old), "/films/old.mov");
    std::vector<MovieListEntry> items;
    constexpr int count = 10'000;
    for (int film = 0; film < count; ++film)
        items.push_back(MakeFilm("/films/" + std::to_string(film), std::to_string(film)));
    films.Remember(items);
    films.Flush();
    EXPECT_EQ(Recall(films, old), "") << "memory has a limit, too";
    EXPECT_EQ(Recall(films, items[0]), "/films/0");
    EXPECT_EQ(CountStored(), count);
}

/// Of two copies the one counts that lies like the others' file. Boards share their fingerprint, so another
/// one would pass for the item.
TEST_F(FilmsHereTest, AreKnownByWhereTheOthersHaveThem)
{
    FilmsHere films;
    films.Remember({MakeFilm("/mnt/v1/comp.mov", "1", "/Volumes/v1/comp.mov"),
                    MakeFilm("/mnt/v2/comp.mov", "1", "/Volumes/v2/comp.mov"),
                    MakeFilm("/mnt/one/board.tif", "2", "/Volumes/one/board.tif"),
                    MakeFilm("/mnt/show/v1/sh01/sh01.1001.png", "3"),
                    MakeFilm("/mnt/show/hall/beauty/v1/beauty.1001.png", "4")});
    films.folders.Learn("/Volumes/show/trailer.mov", "/mnt/show/trailer.mov");
    const std::pair<MovieListEntry, std::string> cases[] = {
        {MakeFilm("comp.mov", "1", "/Volumes/v1/comp.mov"), "/mnt/v1/comp.mov"},
        {MakeFilm("comp.mov", "1", "/Volumes/v2/comp.mov"), "/mnt/v2/comp.mov"},
        {MakeFilm("comp.mov", "1", "/elsewhere/v2/comp.mov"), "/mnt/v2/comp.mov"},
        {MakeFilm("other.mov", "1", "/Volumes/v1/other.mov"), ""},
        {MakeFilm("board.tif", "2", "/Volumes/one/board.tif"), "/mnt/one/board.tif"},
        {MakeFilm("board.tif", "2", "/Volumes/two/board.tif"), ""},
        {MakeFilm("sh01.1001.png", "3", "/Volumes/show/v1/sh01/sh01.1001.png"),
         "/mnt/show/v1/sh01/sh01.1001.png"},
        {MakeFilm("sh01.1001.png", "3", "/Volumes/show/v2/sh01/sh01.1001.png"), ""},
        {MakeFilm("beauty.1001.png", "4", "/Volumes/show/kitchen/beauty/v1/beauty.1001.png"), ""}};
    for (const auto& [item, path] : cases)
        EXPECT_EQ(Recall(films, item), path) << item.remoteInfo.fullPathFileName;
}

/// Each shot may begin with the same black frame.
TEST_F(FilmsHereTest, SequencesAreNotKnownByTheWholeOfTheirFirstFrame)
{
    MovieListEntry item = MakeFilm("/home/hall.1001.tif", "1");
    item.copy.fullHash = item.fullHash = "whole";
    FilmsHere films;
    films.Remember({item});
    item.fileName = "kitchen.1001.tif";
    item.remoteInfo.fullPathFileName = "/Volumes/kitchen.1001.tif";
    for (const int frames : {1, 24}) {
        item.remoteInfo.totalFrames = frames;
        EXPECT_EQ(Recall(films, item), frames == 1 ? "/home/hall.1001.tif" : "");
    }
}

TEST_F(FilmsHereTest, AreForgottenWhenTheirUserUnlocatesThem)
{
    const MovieListEntry wrong = MakeFilm("/films/wrong.mov", "1", "/Volumes/a.mov");
    FilmsHere().Remember({wrong});
    FilmsHere films;
    films.Refresh();
    EXPECT_EQ(Recall(films, wrong), "/films/wrong.mov");
    films.Forget(wrong);
    films.Flush();
    FilmsHere next;
    next.Refresh();
    EXPECT_EQ(Recall(next, wrong), "");
}

/// Session files tell the place of whoever saved them.
TEST_F(FilmsHereTest, AreForgottenForOneItemAndAsLongAsTheFileIsTheSame)
{
    const std::string path = home.Put("copies/sh010.mov", "wrong");
    MovieListEntry item = MakeFilm(path, "1", "/mnt/wip/sh010.mov");
    item.copy.age = GetFileAge(path);
    FilmsHere films;
    films.Forget(item);
    for (const auto& [there, isForgotten] : {std::pair(std::string("/mnt/wip/sh010.mov"), true),
                                             {"/mnt/approved/sh010.mov", true},
                                             {path, true},
                                             {"", true},
                                             {"/mnt/wip/sh020.mov", false},
                                             {"/mnt/copies/sh010.mov", false}}) {
        const MovieListEntry next = MakeFilm("", "1", there);
        EXPECT_EQ(films.IsForgotten(path, next), isForgotten) << there;
        EXPECT_FALSE(films.IsOfAnother(path, next)) << there;
    }
    std::filesystem::last_write_time(path, std::filesystem::last_write_time(path) - std::chrono::hours(1));
    EXPECT_FALSE(films.IsForgotten(path, item)); // the film was delivered there
}

/// Many films move from one folder to the next while they are reviewed, and copies at home stay where they
/// are.
TEST_F(FilmsHereTest, AreThoseOfAnotherVersionOrShotAndNotOfTheSameThatWasMoved)
{
    FilmsHere films;
    for (const auto& [path, before, now, isOther] :
         {std::tuple("/home/sh010.mov", "/mnt/show/wip/v1/sh010.mov", "/mnt/show/approved/v1/sh010.mov",
                     false),
          {"/home/sh010.mov", "/mnt/show/wip/v1/sh010.mov", "/mnt/show/wip/v2/sh010.mov", true},
          {"/home/sh010.mov", "/mnt/show/wip/v1/sh010.mov", "/Volumes/films/wip/v2/sh010.mov", true},
          {"/home/sh010.1001.tif", "/mnt/show/wip/sh010.1001.tif", "/mnt/show/done/sh010.1001.tif", false},
          {"/home/hall/comp.mp4", "/mnt/show/hall/comp.mp4", "/mnt/show/kitchen/comp.mp4", true},
          {"/home/hall/comp.mp4", "/mnt/show/wip/hall/comp.mp4", "/mnt/show/done/hall/comp.mp4", false},
          {"/home/comp.mp4", "/mnt/show/hall/comp.mp4", "/Volumes/films/hall/comp.mp4", false}}) {
        films.Remember({MakeFilm(path, "1", before)});
        EXPECT_EQ(films.IsOfAnother(path, MakeFilm(path, "1", now)), isOther) << path << ' ' << now;
    }
}

/// Whoever was told that theirs is the former one has got the new one since, into another folder.
TEST_F(FilmsHereTest, AreRememberedWhereTheirLastDeliveryIs)
{
    FilmsHere films;
    MovieListEntry former = MakeFilm("/home/monday/comp.mov", "new"),
                   proxy = MakeFilm("/home/tuesday/comp.mov", "new");
    former.copy = {{"old", "", {}}, {}};
    proxy.copy = {{"small", "", {}}, proxy.GetContent()};
    films.Remember({former});
    films.Remember({proxy});
    EXPECT_EQ(Recall(films, proxy), "/home/tuesday/comp.mov");
}
