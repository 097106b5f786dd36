#include "widgets/media/MediaFFMpegPlayAll.h"

#include "common/foundations/AppPaths.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/Timing.h"
#include "common/preferences/Preferences.h"
#include "common/session/OrderedMovieList.h"
#include "tests/support/StoredItem.h"
#include "tests/support/ThreadSanitizer.h"
#include "tests/widgets/media/TestScreen.h"

#include <filesystem>
#include <thread>

using namespace std::string_literals;

namespace
{

/// Three films of 50, 30 and 40 frames in a playlist.
class PlayAll : public testing::Test
{
protected:
    void SetUp() override
    {
        setenv("SDL_AUDIODRIVER", "dummy", 1);
        Preferences::GetInstance()->DisableThreadedRenderer = false;
        GuiQueue::Start([] {});
        const int counts[] = {50, 30, 40};
        for (int index = 0; index < 3; ++index) {
            const std::string path = home / std::to_string(index) + ".mp4";
            ASSERT_TRUE(MakeFilm(path, {.frames = counts[index],
                                        .encoding = "-c:v libx264 -bf 2 -c:a aac -shortest",
                                        .sound = "-f lavfi -i sine"}));
            const auto movieIndex = MovieIndex::FromNumber(index + 7);
            playList.AddRemoteMovies({{-1, path, "hash" + std::to_string(index), movieIndex}});
            StoredItem(playList, movieIndex).mediaKind = MediaKind_Movie;
            entry.members.push_back({path, movieIndex});
        }
    }
    void TearDown() override { DeleteTempDirectory(); }

    void Open(int frame = 0)
    {
        media.Open("all.ref", frame, {.screen = &screen, .playList = &playList}, entry);
        ASSERT_TRUE(media.IsOpen());
        ASSERT_TRUE(WaitForFrame(frame));
    }
    /// The films follow each other on the GUI thread, which is this one.
    bool WaitFor(const std::function<bool()>& isSo)
    {
        return GuiQueue::RunUntil(isSo, std::chrono::seconds(60));
    }
    bool WaitForFrame(int frame)
    {
        return WaitFor([&] { return whole.GetLast() == frame; });
    }

    /// Pictures count from 0 in each film.
    class WholeScreen : public IMovieScreen
    {
    public:
        bool ShowFrame(MediaBase& shown) override
        {
            const Stopwatch watch;
            while (isSlow && watch.GetElapsedMs() < 10'000)
                isAwaited = true;
            if (!shown.ShowDueFrame())
                return true;
            const MediaFrameBuffer buffer = shown.GetFrameBuffer();
            const int inFilm = buffer.frame < 50   ? buffer.frame
                               : buffer.frame < 80 ? buffer.frame - 50
                                                   : buffer.frame - 80;
            EXPECT_EQ(ReadNumber(buffer), isShort ? 49 : inFilm + handle);
            const std::lock_guard guard(lock);
            frames.push_back(buffer.frame);
            return true;
        }
        void RequestRedraw() override {}
        void OnRangeEnd() override { ++ends; }
        int GetLast()
        {
            const std::lock_guard guard(lock);
            return frames.empty() ? -1 : frames.back();
        }
        std::vector<int> GetFrames()
        {
            const std::lock_guard guard(lock);
            return frames;
        }
        std::atomic<int> ends{0};
        std::atomic<bool> isSlow = false, isAwaited = false; ///< a thread of the film does not come back
        int handle = 0;
        bool isShort = false; ///< the first film has no more than its 50 frames

    private:
        std::mutex lock;
        std::vector<int> frames;
    };

    const TestHome home;
    OrderedMovieList playList;
    MovieListEntry entry;
    WholeScreen whole;
    IMovieScreen& screen = whole;
    MediaFFMpegPlayAll media{EncryptionKeys{"vector", "key"}};
};

TEST_F(PlayAll, NobodyWaitsForAFilmThatIsLeftBeforeItsFrameHasCome)
{
    Open();
    whole.isSlow = true;
    media.SetCurrentFrame(10);
    ASSERT_TRUE(WaitFor([&] { return whole.isAwaited.load(); }));
    media.SetCurrentFrame(60);
    EXPECT_EQ(media.GetCurrentFrame(), 60);
    whole.isSlow = false;
    EXPECT_TRUE(WaitForFrame(60));
}

TEST_F(PlayAll, FramesCountThrough)
{
    ASSERT_TRUE(media.Probe("all.ref", entry));
    EXPECT_EQ(entry.totalFrames, 120);
    EXPECT_EQ(entry.outFrame, 119);
    EXPECT_EQ(entry.width, filmWidth);
    EXPECT_TRUE(std::is_sorted(entry.frameTimes.begin(), entry.frameTimes.end()));
    Open(60);
    EXPECT_EQ(media.GetFrameCount(), 120);
    EXPECT_EQ(media.GetParts().SequenceFrameToMovieFrame(60), std::pair(MovieIndex(8), 10));
    EXPECT_EQ(media.GetParts().MovieFrameToSequenceFrame(9, 39), 119);
    for (const int frame : {49, 50, 79, 80, 119, 0, 80, 79, 50, 49}) {
        media.SetCurrentFrame(frame);
        EXPECT_EQ(media.GetCurrentFrame(), frame);
        ASSERT_TRUE(WaitForFrame(frame)) << frame;
    }
}

TEST_F(PlayAll, AFilmThatIsShorterHereKeepsTheNumbersOfTheOthers)
{
    StoredItem(playList, 7).remoteInfo.totalFrames = 60;
    whole.isShort = true;
    media.Open("all.ref", 55, {.screen = &screen, .playList = &playList, .isShared = true}, entry);
    ASSERT_TRUE(WaitForFrame(55));
    EXPECT_EQ(ReadNumber(media.GetFrameBuffer()), 49) << "its last picture stands for the others";
    EXPECT_EQ(media.GetFrameCount(), 130);
    EXPECT_EQ(media.GetParts().SequenceFrameToMovieFrame(60), std::pair(MovieIndex(8), 0));
}

TEST_F(PlayAll, PlaysAcrossTheBordersInBothDirections)
{
    if (hasThreadSanitizer)
        GTEST_SKIP() << "frames take longer than they are shown";
    Open(30);
    media.Play(1, 30);
    ASSERT_TRUE(WaitFor([&] { return whole.ends == 1; }));
    std::vector<int> frames = whole.GetFrames();
    EXPECT_EQ(frames.back(), 119);
    EXPECT_TRUE(std::is_sorted(frames.begin(), frames.end()));
    for (const int frame : {49, 50, 79, 80})
        EXPECT_TRUE(std::any_of(frames.begin(), frames.end(),
                                [frame](int shown) { return std::abs(shown - frame) < 8; }));

    media.SetFrameRange(40, 60);
    media.Play(-1, 60);
    ASSERT_TRUE(WaitFor([&] { return whole.ends == 2; }));
    EXPECT_EQ(whole.GetLast(), 40);
    media.Play(1, 40); // as a loop does
    ASSERT_TRUE(WaitFor([&] { return whole.ends == 3; }));
    EXPECT_EQ(whole.GetLast(), 60);
}

/// He has waited for a frame near the end of a film for longer than the others have taken for the next one.
TEST_F(PlayAll, WhoJoinsJustBeforeACutIsWithTheOthersBehindIt)
{
    Open(0);
    media.SetWatchedByOthers(true);
    whole.isSlow = true;
    media.Play(1, 45);
    GuiQueue::RunUntil([] { return false; }, std::chrono::milliseconds(2000));
    whole.isSlow = false;
    ASSERT_TRUE(WaitFor([&] { return whole.ends == 1; }));
    const std::vector<int> frames = whole.GetFrames();
    EXPECT_LT(std::count_if(frames.begin(), frames.end(), [](int shown) { return shown >= 50; }), 45)
        << "they have seen most of them already";
}

/// Over cuts and laps, whether or not the window has time for them.
TEST_F(PlayAll, ALoopKeepsItsTime)
{
    if (hasThreadSanitizer)
        GTEST_SKIP() << "frames take longer than they are shown";
    Open(70);
    media.SetWatchedByOthers(true);
    for (const auto& [first, last] : {std::pair(0, 119), std::pair(45, 55), std::pair(85, 100)}) {
        const int count = last - first + 1;
        media.SetRange(first, last, true);
        media.Play(0, first);
        ASSERT_TRUE(WaitForFrame(first));
        const Stopwatch watch;
        media.Play(1, first);
        int late = 0, looks = 0;
        while (watch.GetElapsedMs() < 6000) {
            std::this_thread::sleep_for(std::chrono::milliseconds(50));
            const int due = static_cast<int>(watch.GetElapsedMs() * 24 / 1000) % count;
            const int behind = (due - (whole.GetLast() - first) + count) % count;
            late += behind > 4 && behind < count - 1;
            ++looks;
        }
        EXPECT_LT(late, looks / 4) << first;
    }
    EXPECT_EQ(whole.ends, 0);
}

/// The frames up to the old end are all decoded, and the beginning waits already.
TEST_F(PlayAll, ALoopWhosePlayRangeGrowsAtItsEndPlaysOn)
{
    Open(50);
    media.SetLooping(true);
    media.SetFrameRange(10, 60);
    media.Play(1, 50);
    ASSERT_TRUE(WaitFor([&] { return whole.GetLast() >= 58; }));
    media.SetFrameRange(10, 100);
    const size_t before = whole.GetFrames().size();
    ASSERT_TRUE(WaitFor([&] { return whole.GetLast() >= 98; }));
    const std::vector<int> frames = whole.GetFrames();
    EXPECT_TRUE(std::is_sorted(frames.begin() + static_cast<ptrdiff_t>(before), frames.end()));
}

/// It was to be silent behind the old end, where the first film was to be heard.
TEST_F(PlayAll, ALoopWhosePlayRangeGrowsAtItsEndIsStillHeard)
{
    setenv("SDL_AUDIODRIVER", "disk", 1);
    setenv("SDL_DISKAUDIOFILE", (home / "card.raw").c_str(), 1);
    ASSERT_TRUE(MakeFilm(entry.members[0].path, {.frames = 50}));
    ASSERT_TRUE(MakeFilm(entry.members[1].path,
                         {.frames = 30, .encoding = "-c:v mpeg4 -c:a aac", .sound = "-f lavfi -i sine"}));
    ASSERT_TRUE(MakeFilm(entry.members[2].path, {.frames = 40}));
    Open(50);
    media.SetLooping(true);
    media.SetFrameRange(10, 58);
    media.Play(1, 50);
    ASSERT_TRUE(WaitFor([&] { return whole.GetLast() >= 54; }));
    media.SetFrameRange(10, 79);
    ASSERT_TRUE(WaitFor([&] { return whole.GetLast() >= 78; }));
    media.Close();
    const std::string heard = TestHome::Slurp(home / "card.raw");
    const auto silent = std::count(heard.begin(), heard.end(), '\0');
    constexpr int second = 44100 * 4;
    EXPECT_GT(static_cast<int>(heard.size() - silent), second / 2);
}

/// A reel whose sound goes on over its cuts: they lie between two milliseconds.
TEST_F(PlayAll, NoSampleIsMissingBetweenTheFilms)
{
    setenv("SDL_AUDIODRIVER", "disk", 1);
    setenv("SDL_DISKAUDIOFILE", (home / "card.raw").c_str(), 1);
    const std::string seconds[] = {"0.833333", "0.916666", "0.833333"}; // 20, 22 and 20 frames
    for (size_t index = 0; index < 3; ++index) {
        const std::string length = " -f lavfi -t " + seconds[index] + " -i ";
        const std::string command = "ffmpeg -nostdin -v error" + length + "color=s=64x32:r=24" + length +
                                    "aevalsrc=0.5:s=48000 -c:v mpeg4 -c:a pcm_s16le -f mov -y ";
        ASSERT_EQ(std::system((command + entry.members[index].path).c_str()), 0);
    }
    struct : IMovieScreen { // the pictures have no numbers
        bool ShowFrame(MediaBase& shown) override { return shown.ShowDueFrame(); }
        void RequestRedraw() override {}
        void OnRangeEnd() override {}
    } plain;
    {
        MediaFFMpegPlayAll reel{EncryptionKeys{}};
        reel.Open("all.ref", 0, {.screen = &plain, .playList = &playList}, entry);
        reel.SetLooping(true);
        reel.Play(1, 0);
        for (const bool isAtEnd : {true, false, true})
            ASSERT_TRUE(WaitFor([&] { return (reel.GetCurrentFrame() >= 50) == isAtEnd; }));
    }
    const std::string heard = TestHome::Slurp(home / "card.raw");
    const size_t begin = heard.find_first_not_of('\0');
    ASSERT_GT(heard.size() - begin, 48000u * 4) << "a second";
    // Where the machine is too busy, more is missing.
    constexpr size_t millisecond = 48 * 4;
    for (size_t gap = heard.find("\0\0\0\0"s, begin); gap != std::string::npos;) {
        const size_t end = heard.find_first_not_of('\0', gap);
        EXPECT_GT(std::min(end, heard.size()) - gap, millisecond) << gap - begin;
        gap = end == std::string::npos ? end : heard.find("\0\0\0\0"s, end);
    }
}

TEST_F(PlayAll, AComparedFilmThatIsShorterWaitsForThem)
{
    Open();
    TestScreen other;
    MediaFFMpeg second;
    MovieListEntry secondEntry;
    second.Open(entry.members[1].path, 0, {.screen = &other, .isSecondary = true, .clock = media.GetClock()},
                secondEntry);
    ASSERT_TRUE(other.WaitForFrame(0));
    second.Play(1, 0);
    media.Play(1, 0);
    EXPECT_TRUE(WaitFor([&] {
        other.PaintNow(second);
        return whole.GetLast() >= 60 && other.GetLast() == 29;
    }));
    EXPECT_EQ(other.CountEnds(), 0) << "all would be taken for played";
}

TEST_F(PlayAll, OneFilmIsDecodedAtATime)
{
    const auto countThreads = [] {
        return std::distance(std::filesystem::directory_iterator("/proc/self/task"),
                             std::filesystem::directory_iterator());
    };
    Open(0);
    media.SetCurrentFrame(10);
    ASSERT_TRUE(WaitForFrame(10));
    const auto before = countThreads();
    for (const int frame : {60, 100, 20, 70}) {
        media.SetCurrentFrame(frame);
        ASSERT_TRUE(WaitForFrame(frame));
        EXPECT_LE(countThreads(), before + 8) << "conversions share theirs";
    }
}

/// The picture would stand still at the cut.
TEST_F(PlayAll, BackwardsTheEndOfAFilmIsDecodedBeforeItIsReached)
{
    const auto isDecoded = [&] { // by a reader of its own
        const std::filesystem::directory_iterator files("/proc/self/fd");
        return std::count_if(begin(files), end(files), [&](const auto& each) {
                   std::error_code gone;
                   return read_symlink(each.path(), gone) == home / "0.mp4";
               }) == 2;
    };
    Open(79);
    EXPECT_FALSE(isDecoded());
    media.Play(-0.01f, 79);
    EXPECT_TRUE(WaitFor(isDecoded));
    EXPECT_GT(whole.GetLast(), 50);
    media.Play(1, 79);
    EXPECT_TRUE(WaitFor([&] { return !isDecoded(); })) << "who turns round does not come there";
}

TEST_F(PlayAll, HandlesAreLeftOut)
{
    for (const uint32_t index : {7u, 8u, 9u}) {
        StoredItem(playList, MovieIndex::FromNumber(index)).inHandle = 5;
        StoredItem(playList, MovieIndex::FromNumber(index)).outHandle = 2;
    }
    whole.handle = 5;
    media.Open("all.ref", 0, {.screen = &screen, .playList = &playList}, entry);
    EXPECT_EQ(media.GetFrameCount(), 120 - 3 * 7);
    EXPECT_EQ(media.GetParts().SequenceFrameToMovieFrame(43), std::pair(MovieIndex(8), 5));
    ASSERT_TRUE(WaitForFrame(0));
    EXPECT_EQ(StoredItem(playList, 7).totalFrames, 0) << "the items stay as they are";
}

TEST_F(PlayAll, WhatCannotBePlayedIsLeftOut)
{
    std::filesystem::remove(home / "1.mp4");
    Open(70);
    EXPECT_EQ(media.GetFrameCount(), 90);
    media.Close();
    entry.members.clear();
    EXPECT_FALSE(media.Probe("all.ref", entry));
    media.Open("all.ref", 0, {.screen = &screen}, entry);
    EXPECT_FALSE(media.IsOpen());
}

} // namespace
