#include "widgets/media/MediaFramePlayback.h"

#include "common/foundations/Files.h"
#include "common/foundations/FrameNumber.h"
#include "common/foundations/Text.h"
#include "common/foundations/Timing.h"
#include "common/preferences/Preferences.h"
#include "common/session/MovieListEntry.h"
#include "tests/support/ThreadSanitizer.h"
#include "tests/widgets/media/ImageFixtures.h"
#include "tests/widgets/media/TestScreen.h"
#include "widgets/media/FrameCache.h"
#include "widgets/media/MediaFFMpeg.h"
#include "widgets/media/MediaFramePlaybackSaveFrame.h"
#include "widgets/media/PlaybackClock.h"

#include <FreeImage.h>

#include <atomic>
#include <cstring>
#include <ctime>
#include <filesystem>
#include <future>
#include <thread>

namespace
{

TEST(FrameNumbers, ArePartOfTheName)
{
    const std::string four = "([0-9][0-9][0-9][0-9])";
    struct Case {
        std::string name, pattern;
        int number;
        std::string next;
    };
    const Case cases[] = {
        {"a_0007.png", four, 7, "a_0008.png"},
        {"a_9999.png", four, 9999, "a_10000.png"},
        {"a_00012.png", four, 12, "a_00013.png"},
        {"scan.0086499.dpx", four, 86499, "scan.0086500.dpx"},
        {"a_0123.png", "[0-9][0-9]\\.", 123, "a_0124.png"},
        {"a_000123.dpx", "[0-9][0-9][0-9][0-9][0-9][0-9]", 123, "a_000124.dpx"},
        {"v2_shot.0099.exr", "\\.[0-9]+\\.", 99, "v2_shot.0100.exr"},
        {"ABC_0100_comp_v0003.1001.exr", four, 1001, "ABC_0100_comp_v0003.1002.exr"},
        {"plate 20240501_01001.dpx", four, 1001, "plate 20240501_01002.dpx"},
        {"sh0100_comp1001.png", four, 1001, "sh0100_comp1002.png"},
        {"0100_1001.png", "_[0-9]+", 1001, "0100_1002.png"},
        {"1001_1920x1080.png", four, 1001, "1002_1920x1080.png"},
        {"sh0100_v0001.png", four, 100, "sh0101_v0001.png"},
        {"sh0100_v0010001.png", four, 10001, "sh0100_v0010002.png"},
        {"IMG-20240501-WA0001.jpg", four, 20240501, "IMG-20240502-WA0001.jpg"},
        {"a_0001_v2.png", "[0-9]+", 1, "a_0002_v2.png"},
        {"IMG_20240501_123456.jpg", four, 20240501, "IMG_20240502_123456.jpg"},
        {"IMG_20240501_010203.jpg", four, 20240501, "IMG_20240502_010203.jpg"},
        {"Screenshot 2024-05-01 123456.png", four, 2024, "Screenshot 2025-05-01 123456.png"},
        {"A001_001_20240501_000123.dng", four, 123, "A001_001_20240501_000124.dng"},
        {"scan_20240501_086400.dpx", four, 86400, "scan_20240501_086401.dpx"},
        {"plate_20240501.001001.exr", four, 1001, "plate_20240501.001002.exr"},
        {"cloth.-0005.exr", four, -5, "cloth.-0004.exr"},
        {"cloth_-0001.exr", four, -1, "cloth_0000.exr"},
        {"smoke.-010.exr", four, -10, "smoke.-009.exr"},
        {"smoke.-001.exr", four, -1, "smoke.0000.exr"},
        {"-0002.exr", four, -2, "-0001.exr"},
        {"board-0005.png", four, 5, "board-0006.png"},
        {"board.-0000.png", four, 0, "board.-0001.png"},
        {"sh_-100_comp.1001.exr", four, 1001, "sh_-100_comp.1002.exr"},
    };
    for (const Case& each : cases) {
        const std::optional<NumberedName> name = FindFrameNumber(each.name, each.pattern);
        ASSERT_TRUE(name) << each.name;
        EXPECT_EQ(name->number, each.number);
        EXPECT_EQ(name->MakeName(name->number), each.name);
        EXPECT_EQ(name->MakeName(name->number + 1), each.next);
    }
    for (const char* pattern : {"([0-9]", "[0-9][0-9][0-9]", "_", ""})
        EXPECT_FALSE(FindFrameNumber("a_12.png", pattern)) << pattern;
    for (const char* tooHigh : {"a_99999999999.png", "a_2147483647.png"})
        EXPECT_FALSE(FindFrameNumber(tooHigh, four)) << tooHigh;
}

/// Pictures that show their numbers, beginning with 100.
class Sequence : public testing::Test
{
protected:
    void SetUp() override
    {
        Preferences::GetInstance()->DisableThreadedRenderer = false;
        Preferences::GetInstance()->FramePlaybackFloatingPointRenderType = FloatRenderType_Bytes;
        Preferences::GetInstance()->FramePlaybackCacheSize = 512;
    }

    std::string GetPath(int frame, const std::string& extension = "png") const
    {
        return home / "2024/a_" + std::to_string(frame + 1000) + "." + extension;
    }

    void Make(int count, const std::string& extension = "png")
    {
        std::filesystem::create_directories(home / "2024");
        ASSERT_TRUE(MakeFilm(home / "2024/a_%04d." + extension,
                             {.frames = count, .encoding = "-pix_fmt rgb24 -start_number 1000"}));
    }

    void Open(int frame = 0, const std::string& extension = "png")
    {
        entry.thumbnailPath = home / "thumbnail.png";
        ASSERT_TRUE(media.Probe(GetPath(0, extension), entry));
        media.Open(GetPath(0, extension), frame, {&screen}, entry);
        ASSERT_TRUE(media.IsOpen());
    }

    const TestHome home;
    TestScreen screen;
    MovieListEntry entry;
    MediaFramePlayback media;
};

TEST_F(Sequence, IsFoundFromItsFirstFileOn)
{
    Make(4);
    MovieListEntry found;
    found.thumbnailPath = home / "thumbnail.png";
    ASSERT_TRUE(MediaFramePlayback().Probe(GetPath(0), found));
    EXPECT_EQ(found.totalFrames, 4);
    EXPECT_EQ(found.frameTimes.Get(), (std::vector<int64_t>{0, 41, 83, 125}));
    EXPECT_EQ(found.inFrame, 0);
    EXPECT_EQ(found.outFrame, 3);
    EXPECT_EQ(found.width, filmWidth);
    EXPECT_EQ(found.codecName, "PNG");
    EXPECT_TRUE(FileExists(found.thumbnailPath));
    MovieListEntry later;
    ASSERT_TRUE(MediaFramePlayback().Probe(GetPath(2), later));
    EXPECT_EQ(later.totalFrames, 2);
    EXPECT_FALSE(MediaFramePlayback().Probe(GetPath(3), later));
    home.Put("2024/b_0001.png", "no picture");
    home.Put("2024/b_0002.png", "no picture");
    EXPECT_FALSE(MediaFramePlayback().Probe(home / "2024/b_0001.png", later));
}

TEST_F(Sequence, AnAbsurdAnnouncedLengthIsNotBelieved)
{
    Make(4);
    MovieListEntry found;
    found.remoteInfo.totalFrames = 3'000'000;
    ASSERT_TRUE(MediaFramePlayback().Probe(GetPath(0), found));
    EXPECT_EQ(found.totalFrames, 4);
}

/// Last night's copy to this disk was broken off, or the render has gone on since the session was saved.
TEST_F(Sequence, OfASavedSessionIsNoShorterWhenItsLastFramesAreMissing)
{
    Make(4);
    for (const auto& [saved, length] : {std::pair(6, 6), {3, 4}, {3'000'000, 4}}) {
        MovieListEntry found;
        found.totalFrames = saved;
        ASSERT_TRUE(MediaFramePlayback().Probe(GetPath(0), found));
        EXPECT_EQ(found.totalFrames, length);
        EXPECT_EQ(found.outFrame, length - 1);
    }
    MovieListEntry still;
    still.totalFrames = 6; // its layers
    EXPECT_FALSE(MediaFramePlayback().Probe(GetPath(3), still));
}

TEST_F(Sequence, APictureThatWasAnnouncedAsAStillStaysOne)
{
    Make(4);
    MovieListEntry found;
    found.remoteInfo.totalFrames = 2; // its layers
    found.remoteInfo.durationScale = 1;
    EXPECT_FALSE(MediaFramePlayback().Probe(GetPath(0), found));
}

TEST_F(Sequence, PlaysAtTheRateThatWasToldElseAtItsOwnOrTheUsers)
{
    Make(4);
    Preferences::GetInstance()->FramePlaybackFPS = 12;
    for (const auto& [own, frameDuration, told, scale, played] : {std::tuple(0, 0, 30, 1000, 30),
                                                                  {0, 0, 0, 0, 12},
                                                                  {0, 0, 1, 1, 12},
                                                                  {18, 1, 0, 0, 18},
                                                                  {50, 20, 0, 0, 12}}) {
        MediaFramePlayback sequence;
        MovieListEntry found; // the third one was a still until now, the last one a film
        found.framesPerSecond = static_cast<float>(own);
        found.frameDuration = frameDuration;
        found.remoteInfo.framesPerSecond = static_cast<float>(told);
        found.remoteInfo.durationScale = scale;
        ASSERT_TRUE(sequence.Probe(GetPath(0), found));
        EXPECT_EQ(found.framesPerSecond, played);
        sequence.Open(GetPath(0), 0, {}, found);
        EXPECT_EQ(sequence.GetFrameRate(), played);
        EXPECT_EQ(sequence.GetFrameTimes().at(3), 3000 / played);
    }
    Preferences::GetInstance()->FramePlaybackFPS = 24;
}

TEST_F(Sequence, FramesAndTimesAgree)
{
    entry.totalFrames = 20000;
    entry.width = entry.height = 8;
    for (const int rate : {8, 10, 12, 15, 16, 18, 20, 24, 25, 30, 48, 50, 60}) {
        Preferences::GetInstance()->FramePlaybackFPS = rate;
        MediaFramePlayback sequence;
        sequence.Open(home / "missing_0000.png", 0, {}, entry);
        ASSERT_EQ(sequence.GetFrameCount(), 20000);
        for (int frame = 0; frame < 20000; ++frame) {
            sequence.SetCurrentFrame(frame);
            ASSERT_EQ(sequence.GetCurrentFrame(), frame) << rate;
        }
    }
    Preferences::GetInstance()->FramePlaybackFPS = 24;
}

TEST_F(Sequence, PlaysFromMemory)
{
    Make(48);
    Open(5);
    ASSERT_TRUE(screen.WaitForFrame(5));
    for (const int frame : {40, 0, 17}) {
        media.SetCurrentFrame(frame);
        EXPECT_EQ(media.GetCurrentFrame(), frame);
        ASSERT_TRUE(screen.WaitForFrame(frame));
    }
    ASSERT_TRUE(screen.WaitFor([&] { return media.GetCachedFrameList() == std::vector<bool>(48, true); }));
    media.Play(1, 0);
    ASSERT_TRUE(screen.WaitFor([&] { return screen.CountEnds() == 1; }));
    EXPECT_EQ(screen.GetLast(), 47);
    EXPECT_EQ(media.GetCurrentFrame(), 47);
    media.SetFrameRange(10, 20);
    media.Play(2, 10);
    ASSERT_TRUE(screen.WaitFor([&] { return screen.CountEnds() == 2; }));
    EXPECT_EQ(screen.GetLast(), 20);
    EXPECT_GT(media.GetPlaybackFrameRate(), 0);
}

/// The window hears nothing of it, so it does not matter when that has time for it.
TEST_F(Sequence, ALoopKeepsItsSpeedAndItsTimeLapAfterLap)
{
    Make(48);
    Open();
    ASSERT_TRUE(screen.WaitFor([&] { return media.GetCachedFrameList() == std::vector<bool>(48, true); }));
    media.SetRange(12, 23, true);
    for (const float speed : {0.5f, 2.0f}) {
        const Stopwatch watch;
        media.Play(speed, 12);
        while (watch.GetElapsedMs() < 3000) {
            screen.SetBusy(true);
            std::this_thread::sleep_for(std::chrono::milliseconds(30));
            screen.SetBusy(false);
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        }
        const int before = static_cast<int>(watch.GetElapsedMs() * speed * 24 / 1000) % 12;
        const int frame = media.GetCurrentFrame() - 12;
        const int after = static_cast<int>(watch.GetElapsedMs() * speed * 24 / 1000) % 12;
        EXPECT_TRUE(before <= after ? frame >= before && frame <= after : frame >= before || frame <= after)
            << frame << " is not from " << before << " to " << after;
    }
    EXPECT_EQ(screen.CountEnds(), 0);
    media.SetLooping(false);
    EXPECT_TRUE(screen.WaitFor([&] { return screen.CountEnds() == 1; }));
    EXPECT_EQ(media.GetCurrentFrame(), 23);
}

TEST_F(Sequence, OnlyWhoIsAloneWaitsForTheFirstPicture)
{
    std::atomic<bool> isThere = false;
    const auto decode = [&](const std::string&) {
        while (!isThere)
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        static const unsigned char pixel[4] = {};
        MediaFrameBuffer picture;
        picture.format = MediaFrameBuffer::Format::Bgrx8;
        picture.planes[0] = {pixel, 4, 1, 1};
        return picture;
    };
    SequenceSchedule::Sequence sequence{.rate = 24, .frameCount = 48};
    sequence.cache = std::make_unique<FrameCache>(std::vector<std::string>(48), FrameCache::Settings{400, 4},
                                                  decode, [](int, FrameCache::State) {});
    SequenceSchedule schedule(media, sequence);
    media.SetFrameRange(0, 47);
    for (const bool isAlone : {false, true}) {
        schedule.SetWatchedByOthers(!isAlone);
        schedule.Play(1, 5);
        std::this_thread::sleep_for(std::chrono::milliseconds(150));
        EXPECT_EQ(schedule.GetWait() > 0 && schedule.GetFrame() == 5, isAlone);
    }
    isThere = true;
    EXPECT_TRUE(screen.WaitFor([&] { return schedule.GetWait() >= 0 && schedule.GetFrame() > 5; }));
}

TEST_F(Sequence, KeepsWhatIsNeededNext)
{
    Make(100);
    Preferences::GetInstance()->FramePlaybackCacheSize = 1; // 32 frames of 256 by 32 pixels
    Open(50);
    const auto expectCached = [&](int from, int count) {
        return screen.WaitFor([&, from, count] {
            const std::vector<bool> cached = media.GetCachedFrameList();
            int found = 0;
            for (int frame = from; frame < from + count; ++frame)
                found += cached[static_cast<size_t>(frame % 100)];
            return found == count && std::count(cached.begin(), cached.end(), true) <= 32;
        });
    };
    EXPECT_TRUE(expectCached(50, 31));
    media.SetCurrentFrame(90);
    EXPECT_TRUE(expectCached(90, 31)) << "and from the beginning, as a loop needs it";
    media.SetCurrentFrame(91);
    EXPECT_TRUE(expectCached(90, 32)) << "with the frame before";
}

/// Shows what it is given without reading numbers.
struct PlainScreen : IMovieScreen {
    bool ShowFrame(MediaBase& media) override
    {
        if (media.ShowDueFrame())
            shown = media.GetFrameBuffer().frame;
        return true;
    }
    void RequestRedraw() override {}
    void OnRangeEnd() override { ended = true; }
    void OnDiskFailed() override { diskFailed = true; }
    std::atomic<int> shown{-1};
    std::atomic<bool> ended{false}, diskFailed{false};
};

TEST_F(Sequence, MissingAndDamagedFilesHaveAPictureToo)
{
    Make(12);
    entry.thumbnailPath = home / "thumbnail.png";
    ASSERT_TRUE(media.Probe(GetPath(0), entry));
    std::filesystem::remove(GetPath(3));
    std::filesystem::resize_file(GetPath(5), 20);
    std::filesystem::resize_file(GetPath(7), 0);
    PlainScreen plain;
    MediaFramePlayback sequence;
    sequence.Open(GetPath(0), 0, {&plain}, entry);
    ASSERT_TRUE(screen.WaitFor([&] { return plain.shown == 0; }));
    for (int frame = 1; frame < 12; ++frame) {
        sequence.SetCurrentFrame(frame);
        const bool isBad = frame == 3 || frame == 5 || frame == 7;
        const auto isShown = [&] {
            return plain.shown == frame && (ReadNumber(sequence.GetFrameBuffer()) == frame) == !isBad;
        };
        ASSERT_TRUE(screen.WaitFor(isShown)) << frame;
        EXPECT_EQ(sequence.GetFrameBuffer().width, filmWidth);
    }
    sequence.Play(1, 0);
    ASSERT_TRUE(screen.WaitFor([&] { return plain.ended.load(); }));
    std::vector<bool> good(12, true);
    good[3] = good[5] = good[7] = false;
    EXPECT_EQ(sequence.GetCachedFrameList(), good);
}

TEST_F(Sequence, AFrameThatIsBeingReadDoesNotSeemToBeMissing)
{
    std::promise<void> end;
    const std::shared_future<void> isOver(end.get_future());
    SequenceSchedule::Sequence slow;
    slow.frameCount = 1;
    slow.cache = std::make_unique<FrameCache>(
        std::vector<std::string>{GetPath(0)}, FrameCache::Settings{},
        [isOver](const std::string&) {
            isOver.wait();
            return MediaFrameBuffer();
        },
        [](int, FrameCache::State) {});
    SequenceSchedule schedule(media, slow);
    schedule.GoTo(0);
    EXPECT_GT(schedule.GetWait(), 1000);
    end.set_value();
    EXPECT_TRUE(screen.WaitFor([&] { return schedule.GetWait() <= 0; }));
}

TEST_F(Sequence, AFrameThatIsRenderedAgainIsSeenAfterTheNextPauseOrStep)
{
    Make(12);
    entry.thumbnailPath = home / "thumbnail.png";
    ASSERT_TRUE(media.Probe(GetPath(0), entry));
    PlainScreen plain;
    MediaFramePlayback sequence;
    sequence.Open(GetPath(0), 0, {&plain}, entry);
    const auto shows = [&](int frame, int number) {
        return screen.WaitFor(
            [&] { return plain.shown == frame && ReadNumber(sequence.GetFrameBuffer()) == number; });
    };
    ASSERT_TRUE(screen.WaitFor([&] { return sequence.GetCachedFrameList() == std::vector<bool>(12, true); }));
    const auto render = [&](int frame, int number) {
        std::filesystem::copy_file(GetPath(number), GetPath(frame),
                                   std::filesystem::copy_options::overwrite_existing);
    };
    render(5, 9);
    sequence.SetCurrentFrame(5);
    EXPECT_TRUE(shows(5, 9));
    render(11, 2);
    sequence.Play(1, 8);
    ASSERT_TRUE(screen.WaitFor([&] { return plain.ended.load(); }));
    sequence.Play(0, 11);
    EXPECT_TRUE(shows(11, 2));
}

TEST_F(Sequence, IsMissingAsAWholeWithoutItsFolder)
{
    Make(2);
    entry.thumbnailPath = home / "thumbnail.png";
    ASSERT_TRUE(media.Probe(GetPath(0), entry));
    std::filesystem::rename(home / "2024", home / "2025"); // as when a USB disk is connected anew
    media.Open(GetPath(0), 0, {&screen}, entry);
    EXPECT_FALSE(media.IsOpen());
}

TEST_F(Sequence, TellsThatItsFolderHasGoneWhileItIsShown)
{
    Make(100);
    Preferences::GetInstance()->FramePlaybackCacheSize = 1; // 32 frames
    entry.thumbnailPath = home / "thumbnail.png";
    ASSERT_TRUE(media.Probe(GetPath(0), entry));
    PlainScreen plain;
    MediaFramePlayback sequence;
    sequence.Open(GetPath(0), 0, {&plain}, entry);
    ASSERT_TRUE(screen.WaitFor([&] { return plain.shown == 0; }));
    EXPECT_FALSE(plain.diskFailed);
    std::filesystem::rename(home / "2024", home / "2025");
    sequence.SetCurrentFrame(60);
    EXPECT_TRUE(screen.WaitFor([&] { return plain.diskFailed.load(); }));
}

TEST_F(Sequence, NobodyWhoPaintsWaitsForThePictureOfMissingFrames)
{
    std::filesystem::create_directories(home / "2024");
    entry.width = 3840;
    entry.height = 2160;
    entry.totalFrames = 2;
    media.Open(GetPath(0), 0, {}, entry);
    const auto getWorkedMs = [] {
        timespec time{};
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
        return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) / 1e6;
    };
    double longest = 0;
    ASSERT_TRUE(screen.WaitFor([&] {
        const double before = getWorkedMs();
        const bool isShown = media.ShowDueFrame();
        longest = std::max(longest, getWorkedMs() - before);
        return isShown;
    }));
    EXPECT_EQ(media.GetFrameBuffer().width, 3840);
    EXPECT_LT(longest, 40);
}

TEST_F(Sequence, FramesAreLeftOutWhenTheyDecodeTooSlowly)
{
    std::filesystem::create_directories(home / "2024");
    Save(MakePattern(2000, 1500), FIF_PNG, GetPath(0), PNG_Z_BEST_SPEED);
    entry.totalFrames = 8000;
    for (int frame = 1; frame < entry.totalFrames; ++frame)
        std::filesystem::create_symlink(GetPath(0), GetPath(frame));
    Preferences::GetInstance()->FramePlaybackCacheSize = 100;
    PlainScreen plain;
    MediaFramePlayback sequence;
    sequence.Open(GetPath(0), 0, {&plain}, entry);
    ASSERT_TRUE(screen.WaitFor([&] { return plain.shown == 0; }));
    sequence.Play(20, 100);
    constexpr int enough = hasThreadSanitizer ? 5 : 20; // the sequence must not be over before
    for (int picture = 0, last = 99; picture < enough; ++picture) {
        ASSERT_TRUE(screen.WaitFor([&] { return plain.shown > last || plain.ended; }));
        ASSERT_FALSE(plain.ended) << "after " << picture << " pictures";
        last = plain.shown;
    }
}

/// The film has 25 frames a second and the sequence 24.
TEST_F(Sequence, ComparedMediaShowTheSameFrameWhateverTheirRates)
{
    Make(120);
    ASSERT_TRUE(MakeFilm(home / "a.mp4", {.frames = 120, .rate = "25"}));
    ASSERT_TRUE(media.Probe(GetPath(0), entry));
    for (const bool isFilmFirst : {true, false}) {
        MovieListEntry filmEntry;
        PlainScreen firstScreen, secondScreen;
        MediaFFMpeg film;
        MediaFramePlayback sequence;
        MediaBase& first = isFilmFirst ? static_cast<MediaBase&>(film) : sequence;
        MediaBase& second = isFilmFirst ? static_cast<MediaBase&>(sequence) : film;
        const auto open = [&](MediaBase& which, const MediaOpenOptions& options) {
            which.Open(&which == &film ? home / "a.mp4" : GetPath(0), 0, options,
                       &which == &film ? filmEntry : entry);
        };
        open(first, {&firstScreen});
        open(second, {.screen = &secondScreen, .isSecondary = true, .clock = first.GetClock()});
        const auto bothShow = [&](int frame) {
            return screen.WaitFor([&] {
                second.ShowDueFrame();
                return ReadNumber(first.GetFrameBuffer()) == frame &&
                       ReadNumber(second.GetFrameBuffer()) == frame;
            });
        };
        second.Play(0, 100);
        first.Play(0, 100);
        EXPECT_TRUE(bothShow(100)) << isFilmFirst;
        first.SetFrameRange(0, 105);
        second.Play(1, 100);
        first.Play(1, 100);
        EXPECT_TRUE(bothShow(105)) << isFilmFirst;
        EXPECT_EQ(second.GetCurrentFrame(), 105);
        if (isFilmFirst)
            continue; // the window begins its laps
        first.SetRange(100, 105, true);
        second.SetRange(100, 105, true);
        second.Play(1, 100);
        first.Play(1, 100);
        for (int lap = 0; lap < 3; ++lap)
            for (const int frame : {104, 101})
                EXPECT_TRUE(bothShow(frame)) << lap;
    }
}

/// Whoever added it has another pattern for the numbers.
TEST_F(Sequence, IsOneForEverybodyWhateverTheirPattern)
{
    for (const std::string name : {"worm_00", "20240501_worm_00", "2024-05-01 0100 worm 00"}) {
        ASSERT_TRUE(MakeFilm(home / name + "%d.png", {.frames = 3, .encoding = "-start_number 1"}));
        const std::string path = home / name + "1.png";
        EXPECT_FALSE(MediaFramePlayback().Probe(path, entry)) << "by itself it is a still";
        MovieListEntry announced, saved;
        announced.remoteInfo.totalFrames = saved.totalFrames = 3;
        announced.remoteInfo.durationScale = 1000;
        for (MovieListEntry* const item : {&announced, &saved}) {
            MediaFramePlayback sequence;
            ASSERT_TRUE(sequence.Probe(path, *item)) << name;
            EXPECT_EQ(item->totalFrames, 3);
            PlainScreen plain;
            sequence.Open(path, 2, {&plain}, *item);
            ASSERT_TRUE(screen.WaitFor([&] { return plain.shown == 2; }));
            EXPECT_EQ(ReadNumber(sequence.GetFrameBuffer()), 2) << name;
        }
    }
}

/// The second file has not come yet, and the first one's other channels lie beside it.
TEST_F(Sequence, OtherChannelsAreNotTakenForTheMissingFrames)
{
    for (const char* name : {"cell_0001_01.png", "cell_0001_02.png", "cell_0001_03.png"})
        ASSERT_TRUE(WriteWholeFile(home / name, "picture"));
    const SequenceFiles files(home / "cell_0001_01.png", "[0-9][0-9][0-9][0-9]", 300);
    EXPECT_EQ(files.GetPath(1), home / "cell_0002_01.png");
}

/// The first frames have come so far.
TEST_F(Sequence, IsOneWithAnotherPatternAlsoWhileItIsBeingCopied)
{
    for (int frame = 1; frame <= 12; ++frame)
        ASSERT_TRUE(WriteWholeFile(home / FormatText("worm_%03d.png", frame), "picture"));
    const SequenceFiles files(home / "worm_001.png", "[0-9][0-9][0-9][0-9]", 90);
    EXPECT_EQ(files.GetPath(89), home / "worm_090.png");
}

/// Microscopes use the lowest 12 bits, and who grades a dark ramp brightens it. They shall see all of them.
TEST_F(Sequence, PicturesOf16BitsKeepTheirSmallDifferences)
{
    Preferences::GetInstance()->FramePlaybackFloatingPointRenderType = FloatRenderType_Half;
    std::filesystem::create_directories(home / "2024");
    struct Case {
        FREE_IMAGE_TYPE type;
        std::vector<uint16_t> pixels;
        std::array<uint16_t, 6> shown; ///< blue, green and red of two pixels: number / 65535 as a half float
    };
    const Case cases[] = {
        {FIT_UINT16, {512, 513}, {0x2000, 0x2000, 0x2000, 0x2002, 0x2002, 0x2002}},
        {FIT_RGB16, {65535, 512, 3, 0, 513, 512}, {0x0300, 0x2000, 0x3c00, 0x2000, 0x2002, 0}},
        {FIT_RGBA16, {65535, 512, 3, 0, 0, 513, 512, 65535}, {0x0300, 0x2000, 0x3c00, 0x2000, 0x2002, 0}}};
    for (const Case& each : cases) {
        for (const auto& [extension, format] : {std::pair("tif", FIF_TIFF), std::pair("png", FIF_PNG)}) {
            SCOPED_TRACE(testing::Message() << extension << " of type " << each.type);
            const Image picture(FreeImage_AllocateT(each.type, 32, 16));
            std::ranges::copy(each.pixels,
                              reinterpret_cast<uint16_t*>(FreeImage_GetScanLine(picture.get(), 15)));
            for (int frame = 0; frame < 2; ++frame)
                ASSERT_TRUE(FreeImage_Save(format, picture.get(), GetPath(frame, extension).c_str(), 0));
            MovieListEntry found;
            MediaFramePlayback sequence;
            ASSERT_TRUE(sequence.Probe(GetPath(0, extension), found));
            PlainScreen plain;
            sequence.Open(GetPath(0, extension), 1, {&plain}, found);
            ASSERT_TRUE(screen.WaitFor([&] { return plain.shown == 1; }));
            const MediaFrameBuffer buffer = sequence.GetFrameBuffer();
            ASSERT_EQ(buffer.format, MediaFrameBuffer::Format::BgrHalf);
            std::array<uint16_t, 6> shown{};
            std::memcpy(shown.data(), buffer.planes[0].data, sizeof(shown));
            EXPECT_EQ(shown, each.shown);
        }
    }
}

TEST_F(Sequence, FloatsStayAsTheUserWants)
{
    std::filesystem::create_directories(home / "2024");
    const Image picture(FreeImage_AllocateT(FIT_RGBF, 32, 16));
    for (unsigned y = 0; y < 16; ++y)
        std::fill_n(reinterpret_cast<FIRGBF*>(FreeImage_GetScanLine(picture.get(), static_cast<int>(y))), 32,
                    FIRGBF{4, 0.5f, 0.25f});
    for (int frame = 0; frame < 3; ++frame)
        ASSERT_TRUE(FreeImage_Save(FIF_EXR, picture.get(), GetPath(frame, "exr").c_str(), 0));
    struct Case {
        FloatRenderType type;
        const char* name;
        MediaFrameBuffer::Format format;
    };
    for (const auto& [type, name, format] :
         {Case{FloatRenderType_Float, "MediaFramePlayback (32bit float)", MediaFrameBuffer::Format::RgbFloat},
          Case{FloatRenderType_Half, "MediaFramePlayback (16bit float)", MediaFrameBuffer::Format::BgrHalf},
          Case{FloatRenderType_Bytes, "MediaFramePlayback (8bit RGB)", MediaFrameBuffer::Format::Bgrx8}}) {
        Preferences::GetInstance()->FramePlaybackFloatingPointRenderType = type;
        MovieListEntry found;
        MediaFramePlayback sequence;
        ASSERT_TRUE(sequence.Probe(GetPath(0, "exr"), found));
        EXPECT_EQ(found.ocioColourSpace, "linear");
        PlainScreen plain;
        sequence.Open(GetPath(0, "exr"), 1, {&plain}, found);
        EXPECT_EQ(sequence.GetName(), name);
        const std::vector<bool> all(3, true);
        ASSERT_TRUE(screen.WaitFor([&] { return sequence.GetCachedFrameList() == all; }));
        sequence.SetCurrentFrame(2);
        ASSERT_TRUE(screen.WaitFor([&] { return plain.shown == 2; }));
        const MediaFrameBuffer buffer = sequence.GetFrameBuffer();
        ASSERT_EQ(buffer.format, format);
        if (type == 0) {
            EXPECT_EQ(reinterpret_cast<const float*>(buffer.planes[0].data)[0], 4);
        } else if (type == 1) {
            EXPECT_EQ(reinterpret_cast<const uint16_t*>(buffer.planes[0].data)[2], 0x4400)
                << "4 as a half float";
        }
        sequence.Close();
    }
}

/// Mostly for want of memory, as when a damaged file claims too much.
TEST(FrameCache, AnExceptionCostsOneFrame)
{
    const auto decode = [](const std::string& path) -> MediaFrameBuffer {
        if (path == "2")
            throw std::bad_alloc();
        static const unsigned char pixel[4] = {};
        MediaFrameBuffer picture;
        picture.format = MediaFrameBuffer::Format::Bgrx8;
        picture.planes[0] = {pixel, 4, 1, 1};
        return picture;
    };
    std::atomic<int> ended = 0;
    const FrameCache cache({"0", "1", "2", "3"}, {.memory = 100, .frameBytes = 4, .threads = 2}, decode,
                           [&](int, FrameCache::State) { ++ended; });
    const auto limit = std::chrono::steady_clock::now() + std::chrono::seconds(60);
    while (ended < 4 && std::chrono::steady_clock::now() < limit)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    EXPECT_EQ(cache.GetDecoded(), (std::vector<bool>{true, true, false, true}));
    EXPECT_EQ(cache.GetState(2), FrameCache::State::Unreadable);
}

/// All were in memory. One of them was missing and has come.
TEST(FrameCache, OnlyWhatWasRenderedAgainIsReadAnew)
{
    const TestHome home;
    std::vector<std::string> paths;
    for (int frame = 0; frame < 8; ++frame)
        paths.push_back(home / std::to_string(frame));
    const auto render = [&](const std::vector<int>& frames, int version) {
        for (const int frame : frames)
            home.Put(std::to_string(frame), std::to_string(version));
    };
    render({0, 1, 2, 3, 4, 5, 7}, 1);
    std::atomic<int> reads = 0;
    const auto decode = [&](const std::string& path) {
        static const unsigned char pixel[4] = {};
        MediaFrameBuffer picture;
        ++reads;
        picture.frame = ParseInt(ReadWholeFile(path).value_or("0"));
        if (picture.frame > 0) {
            picture.format = MediaFrameBuffer::Format::Bgrx8;
            picture.planes[0] = {pixel, 4, 1, 1};
        }
        return picture;
    };
    std::atomic<int> timesTold = 0;
    FrameCache cache(paths, {.memory = 100, .frameBytes = 4, .threads = 2}, decode,
                     [&](int, FrameCache::State state) { timesTold += state == FrameCache::State::Empty; });
    TestScreen screen;
    ASSERT_TRUE(screen.WaitFor([&] {
        return cache.GetState(6) == FrameCache::State::Unreadable &&
               cache.GetDecoded() == std::vector{true, true, true, true, true, true, false, true};
    }));
    const std::pair<const char*, std::function<void()>> occasions[] = {
        {"playing begins", [&] { cache.SetPace(24); }},
        {"a loop begins anew",
         [&] {
             cache.SetPosition(5);
             cache.SetPosition(0);
         }},
        {"a pause shows that one is another",
         [&] {
             cache.SetPosition(3);
             cache.SetPace(0);
         }},
        {"the same frame is gone to once more", [&] { cache.SetPosition(3); }}};
    int version = 1;
    for (const auto& [what, happens] : occasions) {
        SCOPED_TRACE(what);
        render({1, 3, 6}, ++version);
        reads = timesTold = 0;
        happens();
        EXPECT_TRUE(screen.WaitFor([&] {
            return std::ranges::all_of(std::vector{1, 3, 6},
                                       [&](int frame) { return cache.GetPicture(frame).frame == version; });
        }));
        EXPECT_EQ(reads, 3);
        EXPECT_EQ(cache.GetPicture(2).frame, 1);
        EXPECT_TRUE(screen.WaitFor([&] { return timesTold == 1; }))
            << "who has the former ones shall learn it";
    }
}

/// Only some fit into the memory. One of them had to make room for others, and one is read late.
TEST(FrameCache, WhatWasRenderedAgainInTheMeantimeIsToldWhenItIsRead)
{
    const TestHome home;
    std::vector<std::string> paths;
    for (int frame = 0; frame < 9; ++frame)
        paths.push_back(home.Put(std::to_string(frame), "1"));
    static const unsigned char pixel[4] = {};
    const auto decode = [](const std::string&) {
        MediaFrameBuffer picture;
        picture.format = MediaFrameBuffer::Format::Bgrx8;
        picture.planes[0] = {pixel, 4, 1, 1};
        return picture;
    };
    std::atomic<int> timesTold = 0;
    FrameCache cache(paths, {.memory = 16, .frameBytes = 4, .threads = 2}, decode,
                     [&](int, FrameCache::State state) { timesTold += state == FrameCache::State::Empty; });
    TestScreen screen;
    const auto goTo = [&](int position) {
        cache.SetPosition(position);
        EXPECT_TRUE(
            screen.WaitFor([&] { return cache.GetState(position + 2) == FrameCache::State::Decoded; }));
    };
    const double opened = GetFileAge(paths[8]).placed;
    goTo(0);
    goTo(4);
    EXPECT_EQ(timesTold, 0);
    home.Put("2", "again");
    goTo(0);
    EXPECT_TRUE(screen.WaitFor([&] { return timesTold == 1; }));
    EXPECT_TRUE(screen.WaitFor([&] { // disks tell whole seconds
        home.Put("8", "again");
        return GetFileAge(paths[8]).placed > opened + 1;
    }));
    goTo(6);
    EXPECT_TRUE(screen.WaitFor([&] { return timesTold == 2; }));
}

/// An upright photograph among others, and a smaller copy whose sides were rounded.
TEST(FitPicture, KeepsTheShapeOfAPicture)
{
    struct Case {
        int width, height;
        int left, top; // of the picture, between bars of one size
    };
    const Case cases[] = {{100, 200, 75, 0}, {400, 100, 0, 25}, {1001, 500, 0, 0}, {200, 100, 0, 0}};
    for (const Case& each : cases) {
        Image white(FreeImage_Allocate(each.width, each.height, 24));
        std::fill_n(FreeImage_GetBits(white.get()), FreeImage_GetPitch(white.get()) * each.height, 255);
        const Image fitted = FitPicture(std::move(white), 200, 100);
        ASSERT_EQ(FreeImage_GetWidth(fitted.get()), 200u);
        ASSERT_EQ(FreeImage_GetHeight(fitted.get()), 100u);
        for (int x = 0; x < 200; ++x)
            EXPECT_EQ(FreeImage_GetScanLine(fitted.get(), 50)[3 * x] > 128,
                      x >= each.left && x < 200 - each.left);
        for (int y = 0; y < 100; ++y)
            EXPECT_EQ(FreeImage_GetScanLine(fitted.get(), y)[3 * 100] > 128,
                      y >= each.top && y < 100 - each.top);
    }
}

TEST_F(Sequence, FramesAreSavedOneByOne)
{
    Make(6);
    std::filesystem::remove(GetPath(3));
    MediaFramePlaybackSaveFrame frames;
    frames.Open(GetPath(0), 1, {.forExport = true}, entry);
    ASSERT_TRUE(frames.IsOpen());
    for (const int frame : {1, 2, 5, 0}) {
        frames.SetCurrentFrame(frame);
        EXPECT_EQ(frames.GetFrameBuffer().frame, frame);
        EXPECT_EQ(ReadNumber(frames.GetFrameBuffer()), frame);
    }
    entry.width = 300;
    entry.height = 400;
    frames.Open(GetPath(0), 3, {.forExport = true}, entry);
    EXPECT_EQ(std::pair(frames.GetWidth(), frames.GetHeight()), std::pair(300, 400))
        << "drawings on the picture for missing frames lie where they were drawn";
}

} // namespace
