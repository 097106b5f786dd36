#include "widgets/media/MediaHolder.h"

#include "common/foundations/DiskWait.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/JobQueue.h"
#include "common/session/MovieListEntry.h"
#include "tests/support/TestHome.h"
#include "tests/widgets/media/ExrFixtures.h"
#include "tests/widgets/media/ImageFixtures.h"
#include "tests/widgets/media/PdfFixtures.h"
#include "tests/widgets/media/TestFilm.h"
#include "widgets/media/IMovieScreen.h"
#include "widgets/media/MakeMedia.h"
#include "widgets/media/MediaBase.h"

#include <gtest/gtest.h>

#include <atomic>
#include <climits>
#include <cstring>
#include <dlfcn.h>
#include <thread>
#include <unistd.h>

static std::atomic<bool> isDiskAway = false, isReaderWaiting = false;

/// In place of the system's: threads that read the third picture wait for as long as its disk is away.
extern "C" int faccessat(int folder, const char* path, int rights, int flags) noexcept
{
    while (isDiskAway && !IsGuiThread() && std::strstr(path, "a_0003")) {
        isReaderWaiting = true;
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    static const auto next = reinterpret_cast<decltype(&faccessat)>(dlsym(RTLD_NEXT, "faccessat"));
    return next(folder, path, rights, flags);
}

namespace
{

struct CountingScreen : IMovieScreen {
    bool ShowFrame(MediaBase&) override { return true; }
    void RequestRedraw() override { ++redraws; }
    void OnRangeEnd() override {}
    std::atomic<int> redraws = 0;
};

struct Holder : testing::Test {
    Holder()
    {
        entry.mediaKind = other.mediaKind = MediaKind_Image;
        first = Save(MakePattern(20, 10), FIF_PNG, home / "first.png");
        second = Save(MakePattern(30, 40), FIF_PNG, home / "second.png");
    }
    TestHome home;
    CountingScreen screen;
    MediaHolder holder{screen};
    MovieListEntry entry, other;
    std::string first, second;
};

} // namespace

TEST_F(Holder, OpensTheItemAndWhatItIsComparedWith)
{
    holder.Open({.path = first, .secondPath = second, .secondEntry = &other, .looping = true}, entry);
    ASSERT_TRUE(holder.IsOpen());
    EXPECT_TRUE(holder.GetMedia(0)->IsLooping());
    EXPECT_EQ(holder.GetMedia(0)->GetWidth(), 20);
    ASSERT_TRUE(holder.GetMedia(1));
    EXPECT_EQ(holder.GetMedia(1)->GetWidth(), 30);
    EXPECT_TRUE(holder.GetMedia(1)->IsFrameDirty());
    EXPECT_TRUE(holder.IsFreeImageFrame(1));
    EXPECT_FALSE(holder.IsMovie(0));
    EXPECT_EQ(holder.GetFrameCount(), 1);

    holder.Open({.path = first}, entry);
    EXPECT_FALSE(holder.GetMedia(1));
    holder.Stop();
    EXPECT_FALSE(holder.IsOpen());
    EXPECT_TRUE(holder.GetMedia(0));
    holder.ReleaseMedia();
    EXPECT_FALSE(holder.GetMedia(0));
}

TEST_F(Holder, TheComparedFilmLoopsThroughTheSameRange)
{
    ASSERT_TRUE(MakeFilm(home / "a.mp4", {.frames = 30}));
    ASSERT_TRUE(MakeFilm(home / "b.mp4", {.frames = 20}));
    entry.mediaKind = other.mediaKind = MediaKind_Movie;
    holder.Open({.path = home / "a.mp4", .secondPath = home / "b.mp4", .secondEntry = &other}, entry);
    ASSERT_TRUE(holder.GetMedia(1)->IsOpen());
    holder.SetLooping(true);
    holder.SetFrameRange(10, 25);
    EXPECT_TRUE(holder.GetMedia(1)->IsLooping());
    EXPECT_EQ(holder.GetMedia(1)->GetFirstFrame(), 10);
    EXPECT_EQ(holder.GetMedia(1)->GetLastFrame(), 19) << "it has no more";
    EXPECT_EQ(holder.GetMedia(0)->GetLastFrame(), 25);
}

TEST_F(Holder, TheWindowIsPaintedWhileTheDiskIsRead)
{
    home.Put("a.pdf", MakePdf({{}}));
    entry.mediaKind = MediaKind_Pdf;
    int readings = 0;
    SetDiskWaiter([&](const AwaitReading& await) {
        ++readings;
        EXPECT_FALSE(holder.IsOpen());
        holder.SetViewWidth(1000); // the window has been made wider
        EXPECT_TRUE(await(std::chrono::minutes(1)));
    });
    holder.Open({.path = home / "a.pdf"}, entry);
    SetDiskWaiter({});
    EXPECT_GE(readings, 1);
    ASSERT_TRUE(holder.IsOpen());
    EXPECT_EQ(holder.GetMedia(0)->GetWidth(), 1000);
}

TEST_F(Holder, TheWindowIsPaintedWhileAnotherPageOrLayerIsRead)
{
    home.Put("a.pdf", MakePdf({{}, {}}));
    WriteExr(home / "a.exr", {{.channels = {"R", "G", "B", "A"}}});
    for (const auto& [name, kind] : {std::pair("a.pdf", MediaKind_Pdf), {"a.exr", MediaKind_Exr}}) {
        entry.mediaKind = kind;
        holder.Open({.path = home / name}, entry);
        int readings = 0;
        SetDiskWaiter([&](const AwaitReading& await) {
            ++readings;
            EXPECT_EQ(holder.GetMedia(0)->GetFrameBuffer().frame, 0) << name;
            EXPECT_TRUE(await(std::chrono::minutes(1)));
        });
        holder.Play(0, 1);
        SetDiskWaiter({});
        EXPECT_EQ(readings, 1) << name;
        EXPECT_EQ(holder.GetMedia(0)->GetFrameBuffer().frame, 1) << name;
    }
}

TEST_F(Holder, APageIsDrawnForTheLastOfManyWidths)
{
    GuiQueue::Start([] {});
    home.Put("a.pdf", MakePdf({{}}));
    entry.mediaKind = MediaKind_Pdf;
    holder.SetViewWidth(700);
    holder.Open({.path = home / "a.pdf"}, entry);
    const MediaBase& page = *holder.GetMedia(0);
    const int before = screen.redraws;
    for (int width = 701; width <= 1000; ++width)
        holder.SetViewWidth(width);
    EXPECT_EQ(page.GetWidth(), 700);
    EXPECT_TRUE(GuiQueue::RunUntil([&] { return page.GetWidth() == 1000; }, std::chrono::seconds(60)));
    EXPECT_EQ(screen.redraws, before + 1);
}

TEST_F(Holder, TheWindowIsPaintedWithoutTheMediaUntilTheirThreadsHaveEnded)
{
    holder.Open({.path = first}, entry);
    int waits = 0;
    SetDiskWaiter([&](const AwaitReading& await) {
        ++waits;
        EXPECT_FALSE(holder.GetMedia(0));
        EXPECT_TRUE(await(std::chrono::minutes(1)));
    });
    holder.Stop();
    SetDiskWaiter({});
    EXPECT_EQ(waits, 1);
    ASSERT_TRUE(holder.GetMedia(0));
    EXPECT_FALSE(holder.IsOpen());
}

TEST_F(Holder, MediaWhoseDiskDoesNotAnswerAreLeftBehind)
{
    for (const char* name : {"a_0001.png", "a_0002.png", "a_0003.png"})
        Save(MakePattern(20, 10), FIF_PNG, home / name);
    const std::string path = home / "a_0001.png";
    MovieListEntry sequence;
    sequence.mediaKind = MediaKind_ImageSequence;
    sequence.thumbnailPath = home / "thumbnail.png";
    ASSERT_TRUE(MakeMedia(sequence.mediaKind, false, false, {})->Probe(path, sequence));
    isDiskAway = true;
    holder.Open({.path = path}, sequence);
    ASSERT_TRUE(holder.IsOpen());
    ASSERT_TRUE(GuiQueue::RunUntil([] { return isReaderWaiting.load(); }, std::chrono::minutes(1)));

    holder.Stop();
    EXPECT_FALSE(holder.GetMedia(0));
    holder.Open({.path = first}, entry);
    EXPECT_TRUE(holder.IsOpen());
    isDiskAway = false; // it answers after all
    EXPECT_TRUE(JobQueue::StopAll(std::chrono::minutes(1)));
}

TEST_F(Holder, ARangeStaysWithinTheFramesThatThereAre)
{
    holder.Open({.path = first}, entry);
    for (const int far : {INT_MAX, -5}) {
        holder.SetFrameRange(-far, far);
        EXPECT_EQ(holder.GetMedia(0)->GetFirstFrame(), 0);
        EXPECT_EQ(holder.GetMedia(0)->GetLastFrame(), 0);
    }
}

TEST_F(Holder, WhatCannotBeOpened)
{
    home.Put("broken.png", "nothing");
    holder.Open({.path = home / "broken.png", .secondPath = second, .secondEntry = &other}, entry);
    EXPECT_FALSE(holder.IsOpen());
    EXPECT_FALSE(holder.GetMedia(1));
    holder.Open({.path = first, .secondPath = home / "broken.png", .secondEntry = &other}, entry);
    EXPECT_TRUE(holder.IsOpen()); // the first picture is not the worse for it
    EXPECT_FALSE(holder.GetMedia(1)) << "it would be drawn on, unseen";
    entry.mediaKind = static_cast<MediaKind>(99);
    holder.Open({.path = first}, entry);
    EXPECT_FALSE(holder.GetMedia(0));
}

TEST_F(Holder, AStillPictureHasNoSpeed)
{
    holder.Play(2, 0);
    EXPECT_EQ(holder.GetPlaybackSpeed(), 0); // without media
    holder.Open({.path = first}, entry);
    holder.GetMedia(0)->SetFrameDirty(false);
    const int before = screen.redraws;
    holder.Play(1, 0);
    EXPECT_EQ(holder.GetPlaybackSpeed(), 0);
    EXPECT_TRUE(holder.GetMedia(0)->IsFrameDirty());
    EXPECT_EQ(screen.redraws, before + 1);
}
