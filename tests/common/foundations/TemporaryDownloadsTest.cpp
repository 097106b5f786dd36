#include "common/foundations/TemporaryDownloads.h"
#include "common/foundations/Files.h"
#include "tests/support/TestFolder.h"

#include <fcntl.h>
#include <filesystem>
#include <gtest/gtest.h>
#include <sys/file.h>
#include <unistd.h>

TEST(TemporaryDownloads, FilesAndListGoAtTheEnd)
{
    const TestFolder folder;
    const std::string list = folder / "temporary-downloads";
    TemporaryDownloads downloads;
    downloads.Open(folder.GetPath());
    EXPECT_FALSE(FileExists(list));
    downloads.Add(folder.Put("a.mov", "x"));
    downloads.Add(folder / "b.mov.part");
    downloads.Add(folder.Put("c.mov", "x"));
    folder.Put("b.mov.part", "x");
    downloads.Forget(folder / "a.mov");
    EXPECT_EQ(TestFolder::Slurp(list), folder / "b.mov.part" + "\n" + folder / "c.mov" + "\n");
    downloads.Add(folder / "away/d.mov");
    downloads.DeleteFiles();
    EXPECT_FALSE(FileExists(folder / "c.mov"));
    EXPECT_EQ(TestFolder::Slurp(list), folder / "away/d.mov" + "\n")
        << "its disk may be back at the next start";
    downloads.DeleteAll();
    EXPECT_EQ(ListDirectory(folder.GetPath()), std::vector{folder / "a.mov"});
}

TEST(TemporaryDownloads, WhatAnotherProgramIsStillFetchingStays)
{
    const TestFolder folder;
    const std::string part = folder.Put("a.mov.part", "x");
    const int colleague = open(part.c_str(), O_WRONLY | O_CLOEXEC);
    ASSERT_EQ(flock(colleague, LOCK_EX | LOCK_NB), 0);
    for (const bool stays : {true, false}) {
        TemporaryDownloads downloads;
        downloads.Add(part);
        downloads.DeleteAll();
        EXPECT_EQ(FileExists(part), stays);
        flock(colleague, LOCK_UN);
    }
    close(colleague);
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
        crashed.Add(home / "films/b.mov.part");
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
