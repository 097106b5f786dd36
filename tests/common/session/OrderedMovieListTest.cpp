#include "common/session/OrderedMovieList.h"

#include "common/session/MovieAnnotations.h"
#include "common/session/Reorder.h"
#include "common/transfer/FTPAccount.h"
#include "tests/common/session/Items.h"
#include "tests/support/StoredItem.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <future>

using testing::ElementsAre;
using testing::IsEmpty;

namespace
{

class PlayList : public testing::Test
{
protected:
    void Add(const std::string& names) { AddItems(list, names); }
    std::string Names() const { return GetNames(list); }

    MovieListEntry Pending(const std::string& name, const std::string& hash)
    {
        MovieListEntry entry;
        entry.fileName = name;
        entry.hash = hash;
        return entry;
    }

    OrderedMovieList list;
};

} // namespace

TEST_F(PlayList, TakesAReceivedOrder)
{
    Add("abcd");
    const ChangeCount before = list.CountChanges();
    EXPECT_FALSE(list.SetPlayList({0, 1, 2, 3}));
    EXPECT_EQ(list.CountChanges(), before);
    StoredItem(list, 3).trackerIds.shotgunVersionId = 77;
    MovieListEntry& kept = StoredItem(list, 2);

    EXPECT_TRUE(list.SetPlayList({2, 9, 0}));
    EXPECT_EQ("ca", Names());
    EXPECT_GT(list.CountChanges().work, before.work);
    EXPECT_FALSE(list.IsMovieIndexValid(3) || list.IsMovieIndexValid(9));
    EXPECT_EQ(&kept, &StoredItem(list, 2)) << "references to those that stay live on";
    EXPECT_TRUE(list.GetRemovedShotgunVersions().contains(77));
    EXPECT_FALSE(list.GetRemovedShotgunVersions().contains(-1));

    EXPECT_TRUE(list.SetPlayList({}));
    EXPECT_EQ("", Names());
}

TEST_F(PlayList, MovesItemsTogether)
{
    const struct {
        std::vector<MovieIndex> moved;
        int position;
        const char* order;
    } cases[] = {{{2}, 0, "cab"},  {{0}, 3, "bca"}, {{0}, 10, "bca"}, {{2, 0}, 1, "acb"},
                 {{1}, -1, "bac"}, {{}, 1, "abc"},  {{7}, 0, "abc"},  {{0, 1, 2}, 2, "abc"}};
    for (const auto& test : cases) {
        list.Clear();
        Add("abc");
        list.SetPlayListOrder(MoveTogether(list.GetPlayList(), test.moved, test.position));
        EXPECT_EQ(test.order, Names());
    }
}

TEST_F(PlayList, StepsToNeighbours)
{
    EXPECT_EQ(MovieIndex_Invalid, list.GetNextMovieIndex(0, true));
    Add("a");
    EXPECT_EQ(MovieIndex_Invalid, list.GetNextMovieIndex(0, true));
    EXPECT_EQ(0u, list.GetPreviousMovieIndex(0, true));
    Add("b");
    EXPECT_EQ(1u, list.GetNextMovieIndex(0, false));
    EXPECT_EQ(0u, list.GetNextMovieIndex(1, true));
    EXPECT_EQ(MovieIndex_Invalid, list.GetNextMovieIndex(1, false));
    EXPECT_EQ(1u, list.GetPreviousMovieIndex(0, true));
    EXPECT_EQ(MovieIndex_Invalid, list.GetPreviousMovieIndex(0, false));
    EXPECT_EQ(MovieIndex_Invalid, list.GetPreviousMovieIndex(7, true));
}

TEST_F(PlayList, Sorts)
{
    Add("bCaD");
    list.SortByName(true);
    EXPECT_EQ("abCD", Names());
    list.SortByName(false);
    EXPECT_EQ("DCba", Names());
    StoredItem(list, 2).located = true; // a
    list.SortByStatus(true, 0);         // b is the current one
    EXPECT_EQ("abDC", Names());
    list.SortByStatus(false, 0);
    EXPECT_EQ("DCba", Names());

    list.AddGroup("g");
    list.SetGroupMovies("g", {3, 0, 2});
    list.SetCurrentGroupName("g");
    list.SortByName(true);
    EXPECT_EQ("DCba", Names());
    EXPECT_EQ(list.GetGroupMovieIndexes("g", false), (MovieIndexes{2, 0, 3}));
    list.SetCurrentGroupName("absent");
    list.SortByName(true);
    EXPECT_EQ("DCba", Names());
}

TEST_F(PlayList, NumbersItsOwnRegistrations)
{
    const MovieListEntry first = Pending("a", "#1"), second = Pending("a", "#2"), third = Pending("b", "");
    auto annotations = std::make_shared<MovieAnnotations>();
    annotations->notes = "hello";
    list.AddPendingEntry(first, annotations);
    list.AddPendingEntry(second);
    list.AddPendingEntry(third);
    EXPECT_TRUE(list.HasPendingEntries());
    EXPECT_FALSE(list.ContainsHash("#1"));

    const RegistrationResult result = list.RegisterPendingMovies({
        {first.registrationSerial, "a", "#1", 7},
        {second.registrationSerial, "a", "other", 8}, // the hash must agree
        {third.registrationSerial, "b", "", 9},
        {third.registrationSerial, "b", "", 10}, // once only
    });
    EXPECT_EQ(result.movieIndexes, (MovieIndexes{7, 9}));
    EXPECT_EQ("hello", result.annotations.at(7)->notes);
    EXPECT_EQ(1u, result.annotations.size());
    EXPECT_EQ("a", StoredItem(list, 7).fileName);
    EXPECT_EQ(7u, StoredItem(list, 7).movieIndex);
    EXPECT_EQ(1u, StoredItem(list, 7).displayNumber);
    ASSERT_EQ(1u, list.CollectPendingWithHash("#2").size());
    EXPECT_EQ(2u, list.CollectPendingWithHash("#2")[0].displayNumber);
    EXPECT_EQ("", Names()) << "the play order comes by itself";
}

TEST_F(PlayList, RemovesItems)
{
    Add("abc");
    StoredItem(list, 0).trackerIds.shotgunVersionId = 5;
    const MovieListEntry twin = StoredItem(list, 1);
    list.AddPendingEntry(twin);
    list.RemoveMovies({0, 1, 9});
    EXPECT_EQ("c", Names());
    EXPECT_FALSE(list.HasPendingEntries());
    EXPECT_TRUE(list.GetRemovedShotgunVersions().contains(5));
    list.RemoveMovies({2});
    EXPECT_FALSE(list.GetRemovedShotgunVersions().contains(5)) << "an empty list starts anew";
}

TEST_F(PlayList, FindsItems)
{
    Add("abab");
    StoredItem(list, 1).linkedHash = "#a";
    StoredItem(list, 2).transferAccount->url = URL("ftp://me:secret@host/a b.mov");
    StoredItem(list, 3).mediaKind = MediaKind_EncryptedExr;
    StoredItem(list, 3).trackerIds.ftrackAssetVersionId = "v1";
    EXPECT_TRUE(list.ContainsHash("#a"));
    EXPECT_FALSE(list.ContainsHash("#x"));
    EXPECT_EQ(list.FindMovieIndexesByName("b"), (MovieIndexes{1, 3}));
    EXPECT_EQ(list.FindMovieIndexesByHash("#a"), (MovieIndexes{0, 2}));
    EXPECT_EQ(list.FindMovieIndexesLinkedTo("#a"), (MovieIndexes{1}));
    EXPECT_EQ(2u, list.FindMovieIndexByUrl("ftp://host/a%20b.mov"));
    EXPECT_EQ(MovieIndex_Invalid, list.FindMovieIndexByUrl(""));
    EXPECT_EQ(MovieIndex_Invalid, list.FindMovieIndexByUrl("ftp://host/other.mov"));
    EXPECT_EQ(3u, list.FindEntryByFtrackAssetVersionId("v1")->movieIndex);
    EXPECT_TRUE(list.ContainsEncryptedMedia());
    EXPECT_EQ(2u, list.CollectEntriesWithHash("#b").size());

    MovieListEntry pending = Pending("p", "#p");
    pending.fullPathFileName = "/p";
    pending.trackerIds.nimDailiesId = 4;
    list.AddPendingEntry(pending);
    EXPECT_TRUE(list.ContainsNimDailies(4));
    EXPECT_FALSE(list.ContainsNimDailies(5));
}

TEST_F(PlayList, FindsItemsByTheMediaThatTheyHaveNow)
{
    Add("aba");
    EXPECT_EQ(list.FindMovieIndexesByHash("#a"), (MovieIndexes{0, 2}));
    list.SetMoviePath(1, "/films/b.mov");
    EXPECT_EQ(list.FindMovieIndexesByPath("/films/b.mov"), (MovieIndexes{1}));

    list.ChangeEntry(0, [](MovieListEntry& item) { item.SetContent({"#new", "whole"}); });
    list.SetMoviePath(1, "/films/b_v2.mov");
    LinkItems(list, 1, 0);
    EXPECT_EQ(list.FindMovieIndexesByHash("#a"), (MovieIndexes{2}));
    EXPECT_EQ(list.FindMovieIndexesByHash("#new"), (MovieIndexes{0}));
    EXPECT_EQ(list.GetLinkedEntry(1)->movieIndex, 0u);
    EXPECT_EQ(list.FindMovieIndexesByPath("/films/b.mov"), MovieIndexes());
    EXPECT_EQ(list.FindMovieIndexesByPath("/films/b_v2.mov"), (MovieIndexes{1}));

    list.RemoveMovies({0});
    EXPECT_FALSE(list.ContainsHash("#new"));
}

TEST_F(PlayList, CountsWhatAChangeOfAnItemIsWorth)
{
    Add("a");
    const auto flip = [](MovieListEntry& item) { item.enableFlip = !item.enableFlip; };
    const ChangeCount before = list.CountChanges();
    EXPECT_TRUE(list.ChangeEntry(0, flip, EntryChange::Incidental));
    EXPECT_EQ(list.CountChanges(), before);
    EXPECT_TRUE(list.ChangeEntry(0, flip, EntryChange::Look));
    EXPECT_EQ(list.CountChanges(), (before + ChangeCount{0, 1}));
    EXPECT_TRUE(list.ChangeEntry(0, flip));
    EXPECT_EQ(list.CountChanges(), (before + ChangeCount{1, 2}));
    EXPECT_TRUE(list.GetEntry(0).enableFlip);
}

TEST_F(PlayList, GivesAnEmptyEntryForWhatIsNotThere)
{
    Add("a");
    EXPECT_FALSE(list.FindEntryBySequenceCrc("12"));
    const ChangeCount before = list.CountChanges();
    EXPECT_FALSE(list.ChangeEntry(99, [](MovieListEntry&) { ADD_FAILURE(); }));
    EXPECT_EQ(list.CountChanges(), before);
    EXPECT_EQ("", list.GetEntry(99).fileName);
    EXPECT_EQ(MovieIndex_Invalid, list.GetLinkedEntry(0)->movieIndex);
}

TEST_F(PlayList, LinksItems)
{
    Add("ab");
    LinkItems(list, 0, 1);
    EXPECT_TRUE(list.HasLinkedMovie(0));
    EXPECT_EQ("b", list.GetLinkedEntry(0)->fileName);
    StoredItem(list, 0).linkedHash.clear();
    EXPECT_FALSE(list.HasLinkedMovie(0));

    StoredItem(list, 0).hash = StoredItem(list, 1).hash; // two versions that begin with the same frame
    LinkItems(list, 0, 1);
    EXPECT_EQ("b", list.GetLinkedEntry(0)->fileName);
    LinkItems(list, 1, 0);
    EXPECT_EQ("a", list.GetLinkedEntry(1)->fileName);
}

/// Such as the same reel in two languages.
TEST_F(PlayList, SequencesTellFilmsApartThatBeginAlike)
{
    Add("abcd");
    const std::vector<MovieIndex> alike = {0, 1, 2};
    for (const MovieIndex movie : alike)
        StoredItem(list, movie).SetContent({"alike", ""});
    StoredItem(list, 3).SetContent({"another", ""});
    std::vector<std::string> names;
    for (const MovieIndex movie : alike)
        names.push_back(list.GetNameInSequences(movie));
    EXPECT_EQ(names[1], GetSequenceCrc("alike") + "-1");
    EXPECT_EQ(list.GetNameInSequences(3), GetSequenceCrc("another")) << "nothing is like it";
    StoredItem(list, 1).SetRenderedContent({"new", ""});
    for (const MovieIndex movie : alike)
        EXPECT_EQ(list.FindEntryBySequenceCrc(names[movie.ToNumber()])->movieIndex, movie);
    EXPECT_FALSE(list.FindEntryBySequenceCrc(GetSequenceCrc("alike") + "-")) << "its number is still to come";
    list.RemoveMovies({2});
    EXPECT_FALSE(list.FindEntryBySequenceCrc(names[2])) << "no other one takes its place";
    EXPECT_EQ(list.GetNameInSequences(0), GetSequenceCrc("alike"));
}

/// As saved sessions have them.
TEST_F(PlayList, SequencesMayNameFilmsByTheirFileNamesOrByTheirWholeFiles)
{
    Add("abcc");
    for (const MovieIndex movie : {MovieIndex(0), MovieIndex(1), MovieIndex(2), MovieIndex(3)})
        StoredItem(list, movie).SetContent({"alike", std::to_string(movie.ToNumber())});
    EXPECT_EQ(list.FindEntryBySequenceCrc(GetSequenceCrc("alike"))->movieIndex, MovieIndex(0));
    EXPECT_EQ(list.FindEntryBySequenceCrc(GetSequenceCrc("alikeb"))->movieIndex, MovieIndex(1));
    EXPECT_EQ(list.FindEntryBySequenceCrc(GetSequenceCrc("3"))->movieIndex, MovieIndex(3));
}

TEST_F(PlayList, ForgetsEncryptedMedia)
{
    Add("abc");
    for (const MovieIndex movieIndex : MovieIndexes{0, 1, 2}) {
        MovieListEntry& entry = StoredItem(list, movieIndex);
        entry.mediaKind = movieIndex == 0   ? MediaKind_Movie
                          : movieIndex == 1 ? MediaKind_EncryptedExr
                                            : MediaKind_EncryptedPdf;
        entry.fullPathFileName = "/x";
        entry.transferAccount->url = URL("ftp://host/x");
    }
    list.ForgetEncryptedMediaFiles();
    EXPECT_EQ("/x", StoredItem(list, 0).fullPathFileName);
    for (const MovieIndex movieIndex : MovieIndexes{1, 2}) {
        EXPECT_EQ("", StoredItem(list, movieIndex).fullPathFileName + StoredItem(list, movieIndex).hash);
        EXPECT_TRUE(StoredItem(list, movieIndex).transferAccount->url.IsEmpty());
    }
}

TEST_F(PlayList, IsLockedByOneThreadAtATime)
{
    Add("a");
    const PlaylistLockHandle lock = list.GetLock();
    EXPECT_TRUE(list.TryGetLock().owns_lock());
    EXPECT_EQ(1, list.GetPlayListSize());
    EXPECT_FALSE(std::async(std::launch::async, [&] { return list.TryGetLock().owns_lock(); }).get());
}

// -- Groups

TEST_F(PlayList, SortsGroupsByName)
{
    for (const char* const name : {"b", "A", "c", "a"})
        EXPECT_TRUE(list.AddGroup(name));
    EXPECT_FALSE(list.AddGroup("A"));
    std::string names;
    for (const PlaylistGroup& group : list.GetGroups())
        names += group.name;
    EXPECT_EQ("Aabc", names);

    list.SetCurrentGroupName("b");
    list.RemoveGroup("c");
    EXPECT_EQ("b", list.GetCurrentGroupName());
    list.RemoveGroup("b");
    EXPECT_EQ("", list.GetCurrentGroupName());
    EXPECT_FALSE(list.GroupExists("b") || list.SetGroupMovies("b", {}));
}

TEST_F(PlayList, KeepsGroupMembersThatAreNotPresent)
{
    Add("abc");
    list.AddGroup("g");
    list.AddGroup("h");
    list.SetGroupMovies("g", {2, 9, 0, 2});
    list.SetGroupMovies("h", {2});
    EXPECT_EQ(list.GetGroupMovieIndexes("g", true), (MovieIndexes{2, 0, 2}));
    EXPECT_THAT(list.RemoveMovieFromAllGroups(2), ElementsAre("g", "g", "h"));
    EXPECT_EQ(list.GetGroupMovieIndexes("g", false), (MovieIndexes{9, 0}));
}

TEST_F(PlayList, StepsWithinAGroup)
{
    Add("abcd");
    list.AddGroup("g");
    EXPECT_EQ(MovieIndex_Invalid, list.GetNextMovieIndexInGroup(0, true, "g"));
    list.SetGroupMovies("g", {3, 1});
    EXPECT_EQ(1u, list.GetNextMovieIndexInGroup(3, true, "g"));
    EXPECT_EQ(3u, list.GetNextMovieIndexInGroup(1, true, "g"));
    EXPECT_EQ(3u, list.GetNextMovieIndexInGroup(0, false, "g"));
    EXPECT_EQ(3u, list.GetPreviousMovieIndexInGroup(0, false, "g"));
    list.SetGroupMovies("g", {1});
    EXPECT_EQ(MovieIndex_Invalid, list.GetNextMovieIndexInGroup(1, true, "g"));
    EXPECT_EQ(1u, list.GetPreviousMovieIndexInGroup(1, true, "g"));
}

TEST_F(PlayList, BringsGroupsIntoTheOrderOfTheirFile)
{
    Add("pqr");
    for (const auto& [movieIndex, saved] :
         {std::pair<MovieIndex, int>{MovieIndex(0), 3}, {MovieIndex(1), 9}, {MovieIndex(2), 7}})
        StoredItem(list, movieIndex).fileMovieIndex = saved;
    list.AddGroup("g");
    list.SetGroupMovies("g", {0, 1, 2});
    list.SetGroupFileIndexes("g", {7, 3, 4});
    EXPECT_FALSE(list.ResolveGroupFileIndexes("g"));
    EXPECT_THAT(list.FindGroup("g").fileMovieIndexes, ElementsAre(7, 3, 4));
    list.SetGroupFileIndexes("g", {7, 3});
    EXPECT_TRUE(list.ResolveGroupFileIndexes("g"));
    EXPECT_EQ("rpq", GetNames(list, list.GetGroupMovieIndexes("g", false)));
    EXPECT_FALSE(list.ResolveGroupFileIndexes("g"));
}

TEST_F(PlayList, FiltersWithinGroups)
{
    Add("abc");
    list.AddGroup("g");
    list.SetGroupMovies("g", {2, 0, 1});

    StoredItem(list, 0).fileName = "Été 1.mov";
    StoredItem(list, 1).fileName = "Winter 1.mov";
    EXPECT_EQ(list.FilterMovieIndexes("éTÉ", ""), (MovieIndexes{0}));
    EXPECT_EQ(list.FilterMovieIndexes(" 1.", "g"), (MovieIndexes{0, 1}));
    StoredItem(list, 2).fileName = "Reel.ref1f8.ref";
    EXPECT_EQ(list.FilterMovieIndexes("f8", ""), MovieIndexes{})
        << "nobody sees the codes of a sequence's members";
    EXPECT_EQ(list.FilterMovieIndexes("", "g"), (MovieIndexes{2, 0, 1}));
    EXPECT_EQ(list.FilterMovieIndexes("", ""), (MovieIndexes{0, 1, 2}));
}
