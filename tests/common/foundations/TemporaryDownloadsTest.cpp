#include "common/foundations/TemporaryDownloads.h"
#include "common/foundations/Files.h"
#include "tests/support/TestFolder.h"

#include <filesystem>
#include <gtest/gtest.h>

TEST(TemporaryDownloads, FilesAndListGoAtTheEnd)
{
    const TestFolder folder;
    const std::string list = folder / "temporary-downloads";
    TemporaryDownloads downloads;
    downloads.Open(folder.GetPath());
    EXPECT_FALSE(FileExists(list));
    downloads.Add(folder.Put("a.mov", "x"));
    downloads.Add(folder / "b.mov");
    folder.Put("b.mov.part", "x");
    EXPECT_EQ(TestFolder::Slurp(list), folder / "a.mov" + "\n" + folder / "b.mov" + "\n");
    downloads.DeleteAll();
    EXPECT_TRUE(ListDirectory(folder.GetPath()).empty());
}

TEST(TemporaryDownloads, ACrashLeavesNothingAndTakesNothingElseAlong)
{
    const TestFolder home;
    const std::string folder = home / "downloads", other = home / "film.mov";
    std::filesystem::create_directories(folder + "/sub");
    home.Put("film.mov", "x");
    home.Put("downloads/a.mov.part", "x");
    home.Put("downloads/kept.mov", "x");
    home.Put("downloads/sub/b.mov", "x");
    std::filesystem::create_directory_symlink(home.GetPath(), folder + "/up");
    home.Put("downloads/.QuorvaneDownloads", folder + "/a.mov\n" + folder + "/sub/b.mov\n" + other + "\n" +
                                                 folder + "/../film.mov\n" + folder + "/up/film.mov\n" +
                                                 folder + "/sub\n\n");
    TemporaryDownloads().Open(folder);
    EXPECT_TRUE(FileExists(other));
    EXPECT_TRUE(FileExists(folder + "/kept.mov"));
    EXPECT_TRUE(FileExists(folder + "/sub"));
    EXPECT_FALSE(FileExists(folder + "/a.mov.part"));
    EXPECT_FALSE(FileExists(folder + "/sub/b.mov"));
    EXPECT_FALSE(FileExists(folder + "/.QuorvaneDownloads"));
}

TEST(TemporaryDownloads, ASecondInstanceLeavesTheFirstOnesFilesAlone)
{
    const TestFolder folder;
    const std::string first = folder.Put("first.mov", "x"), second = folder.Put("second.mov", "x");
    {
        TemporaryDownloads running, starting;
        running.Open(folder.GetPath());
        running.Add(first);
        starting.Open(folder.GetPath());
        EXPECT_TRUE(FileExists(first));
        starting.Add(second);
        starting.DeleteAll();
        EXPECT_FALSE(FileExists(second));
        EXPECT_TRUE(FileExists(first));
    } // the first one crashes
    TemporaryDownloads().Open(folder.GetPath());
    EXPECT_TRUE(ListDirectory(folder.GetPath()).empty());
}
