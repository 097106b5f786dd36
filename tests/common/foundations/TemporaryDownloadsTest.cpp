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
    const std::string data = home / "data";
    std::filesystem::create_directories(home / "films/folder");
    std::filesystem::create_directories(data);
    {
        TemporaryDownloads crashed;
        crashed.Open(data);
        crashed.Add(home.Put("films/a.mov", "x"));
        crashed.Add(home / "films/b.mov");
        crashed.Add(home / "films/folder");
        home.Put("films/b.mov.part", "x");
    }
    home.Put("films/kept.mov", "x");
    TemporaryDownloads().Open(data);
    EXPECT_EQ(ListDirectory(home / "films").size(), 2u);
    EXPECT_TRUE(FileExists(home / "films/kept.mov"));
    EXPECT_TRUE(ListDirectory(data).empty());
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
