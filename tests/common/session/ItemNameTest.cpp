/*
 * Checks how an item gets its name from a path, and what is put in brackets behind it when several
 * items share that name. The second part fills an OrderedMovieList with items and asks for the
 * addition of one of them, which depends on the paths of the others.
 */
#include "common/session/ItemName.h"

#include "tests/common/session/Items.h"

#include <gtest/gtest.h>

#include <utility>

TEST(ItemName, AShotStaysAndFoldersGo)
{
    // A single backslash after an ordinary name belongs to the shot and stays. It separates
    // folders if a drive, dots, nothing or a control character stands before it, or if there are
    // more separators. A name that would end in `..` becomes empty.
    const std::pair<const char*, const char*> cases[] = {{"sh010\\comp v1", "sh010\\comp v1"},
                                                         {"a.mov", "a.mov"},
                                                         {"folder/a.mov", "a.mov"},
                                                         {"..\\a.mov", "a.mov"},
                                                         {"../x\\a.mov", "a.mov"},
                                                         {"C:\\a.mov", "a.mov"},
                                                         {"one\\two\\a.mov", "a.mov"},
                                                         {"\\a.mov", "a.mov"},
                                                         {"sh\n\\a.mov", "a.mov"},
                                                         {"sh010\\..", ""},
                                                         {"", ""}};
    for (const auto& [given, name] : cases)
        EXPECT_EQ(ToItemName(given), name) << given;
}

TEST(ItemName, VersionsWithOneFileNameAreToldApartByTheirFolders)
{
    // The nearest folder that differs is taken, so a shared `png` is passed over. Where `v001`
    // occurs under both sh010 and sh020, it is not enough and the folder above is added. In the
    // same way `boat` alone would also fit the second path, so the answer is `day1/boat`.
    const struct {
        std::vector<std::string> paths;
        std::string first; ///< what stands behind the first one's name
    } cases[] = {{{"/sh010/v001/comp.png"}, ""},
                 {{"/sh010/v001/comp.png", "/sh010/v002/other.png"}, ""},
                 {{"/sh010/v001/comp.png", "/sh010/v002/comp.png"}, " (v001)"},
                 {{"/sh010/v001/png/comp.png", "/sh010/v002/png/comp.png"}, " (v001)"},
                 {{"D:\\v001\\comp.png", "/v002/comp.png"}, " (v001)"},
                 {{"/sh010/v001/comp.png", "/sh010/v002/comp.png", "/sh020/v001/comp.png"}, " (sh010/v001)"},
                 {{"/day1/boat/comp.png", "/boat/day2/comp.png", "/cliff/day1/comp.png"}, " (day1/boat)"},
                 {{"/v001/comp.png", "/v001/comp.png"}, " (v001)"},
                 {{"/v001/comp.png", "/v001/comp (1).png"}, " (v001)"},
                 {{"/v001/comp (1).png", "/v001/comp.png"}, " (comp (1).png)"},
                 {{"", "/v001/comp.png"}, ""}};
    for (const auto& [paths, first] : cases) {
        OrderedMovieList list;
        // One character makes one item, so the list gets as many items as there are paths.
        AddItems(list, std::string(paths.size(), 'a'));
        for (size_t i = 0; i < paths.size(); ++i) {
            MovieListEntry& item = StoredItem(list, MovieIndex::FromNumber(i));
            // `comp (1).png` is entered as comp.png too: the items share a name although their
            // files differ. The first path is stored as a missing file and the others as present
            // ones, so both fields have to be considered.
            item.fileName = paths[i].ends_with("other.png") ? "other.png" : "comp.png";
            (i == 0 ? item.missingFilePath : item.fullPathFileName) = paths[i];
        }
        EXPECT_EQ(GetFolderToTellApart(list, list.GetEntry(0)), first) << paths.front();
    }
}

/// Whoever has downloaded them would note "comp (2).mov", and nobody else would know what is meant.
TEST(ItemName, EverybodyReadsTheFoldersOfWhoeverHasBroughtTheFilms)
{
    OrderedMovieList list;
    AddItems(list, "aa");
    // References into the list, so no item may be added while they are in use.
    MovieListEntry &first = StoredItem(list, 0), &second = StoredItem(list, 1);
    first.fileName = second.fileName = "comp.mov";
    first.fullPathFileName = "/downloads/comp.mov";
    second.fullPathFileName = "/downloads/comp (2).mov";
    // The local paths share the folder `downloads` and cannot tell the items apart by it. The
    // remote ones give sh110 and sh120.
    first.remoteInfo.fullPathFileName = "/films/sh110/comp.mov";
    second.remoteInfo.fullPathFileName = "/films/sh120/comp.mov";
    EXPECT_EQ(GetNameToTellApart(list, 0), "comp.mov (sh110)");
    EXPECT_EQ(GetNameToTellApart(list, 1), "comp.mov (sh120)");

    // Now the useful folders are in the local paths and the downloads in the remote ones. The name
    // must come out the same on both sides.
    for (MovieListEntry* const item : {&first, &second}) // they come from somebody's downloads
        std::swap(item->fullPathFileName, item->remoteInfo.fullPathFileName);
    EXPECT_EQ(GetNameToTellApart(list, 1), "comp.mov (sh120)");
}
