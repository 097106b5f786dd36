#include "common/media/SameMedia.h"

#include "common/foundations/Files.h"
#include "common/media/Namesakes.h"
#include "common/session/MovieListEntry.h"
#include "tests/support/TestHome.h"

#include <gtest/gtest.h>

#include <pwd.h>
#include <unistd.h>

/// Somebody has told of a sequence that is missing here. Its first frame is that of another shot, too.
TEST(SameMedia, OfASequenceIsToldByTheSizeOfAllFramesWhereverTheyLie)
{
    const TestHome home;
    const std::string first = "black", path = home.Put("hall/beauty.0001.png", first);
    MovieListEntry item, file;
    item.SetContent(ReadMediaContent(path));
    item.remoteInfo.totalFrames = 2;
    file.SetFullPath(path);
    const std::string hall = "/films/hall/beauty.0001.png", next = "/films/hall_v2/sh020.0001.png";
    struct Case {
        std::string second, there;
        int64_t size;
        Likeness likeness;
    };
    for (const auto& [second, there, size, likeness] : {
             Case{"red", hall, 8, Likeness::Same},
             {"red", next, 8, Likeness::Same},
             {"red", hall, 9, Likeness::Other},
             {"white", hall, 10, Likeness::Named}, // so are those of any shot when they are uncompressed
             {"white", next, 10, Likeness::Other},
             {"white", hall, 15, Likeness::Other},
             {"white", hall, 0, Likeness::Named}, // whoever has told of it has an older program
         }) {
        home.Put("hall/beauty.0002.png", second);
        item.remoteInfo.fullPathFileName = there;
        item.fileName = GetFileNameFromPath(there);
        item.remoteInfo.fileSize = size;
        EXPECT_EQ(CompareMedia(item, file), likeness) << second << ' ' << there << ' ' << size;
    }
}

TEST(SameMedia, OfAFilmIsKnownWhateverItsFramesAndItsName)
{
    const TestHome home;
    for (const std::string name : {"a.mov", "a.qt"}) {
        MovieListEntry item, file;
        file.SetFullPath(home.Put(name, "film"));
        item.SetContent(ReadMediaContent(file.fullPathFileName));
        item.fileName = "b" + name;
        item.remoteInfo.totalFrames = 48;
        item.remoteInfo.fileSize = 4;
        EXPECT_EQ(CompareMedia(item, file), Likeness::Same) << name;
    }
}

/// The numbers of shots tell films apart, and those of disks do not.
TEST(Namesakes, HaveOtherFoldersButNotOtherDisks)
{
    struct Case {
        std::string film, copy;
        bool mayBeSame;
    };
    const std::string own = std::string("/media/") + getpwuid(getuid())->pw_name;
    for (const auto& [film, copy, mayBeSame] : {
             Case{"/media/anna/SHUTTLE_1/show/a.mov", own + "/SHUTTLE_2/show/a.mov", true},
             {"/run/media/anna/SHUTTLE_1/show/a.mov", own + "/SHUTTLE_2/show/a.mov", true},
             {"/media/anna/SHUTTLE_1/sh010/a.mov", own + "/SHUTTLE_2/sh020/a.mov", false},
             {"/media/films1/sh010/a.mov", "/media/films2/sh020/a.mov", false},
             {"/media/films/sh010/a.mov", "/media/films/sh020/a.mov", false},
             {"/media/films/sh010/a.mov", "/media/ben/SHUTTLE_2/sh020/a.mov", false},
             {"/mnt/films1/sh010/a.mov", "/mnt/films2/sh010/a.mov", true},
             {"/mnt/films/sh010/a.mov", "/mnt/films/sh020/a.mov", false},
             {"Z:\\sh010\\a.mov", "/mnt/films/sh020/a.mov", false},
             {"\\\\server1\\films1\\sh010\\a.mov", "/mnt/films2/sh010/a.mov", true},
             {"\\\\server\\films\\sh010\\a.mov", "/mnt/films/sh020/a.mov", false},
         })
        EXPECT_EQ(CountSharedNames(film, copy) >= 0, mayBeSame) << film << ' ' << copy;
}
