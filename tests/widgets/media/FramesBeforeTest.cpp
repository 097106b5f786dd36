#include "widgets/media/FramesBefore.h"

#include "common/foundations/Files.h"
#include "tests/widgets/media/TestFilm.h"
#include "widgets/media/TwoWayReader.h"

#include <atomic>
#include <chrono>

namespace
{

constexpr int frameBytes = filmWidth * filmHeight * 3 / 2;

/// A film that begins anew nowhere, and room for a part of it, of which another program takes half.
TEST(FramesBefore, ARunThatDoesNotFitIsDecodedInPartsAndTheMemoryIsGivenBack)
{
    constexpr int count = 400;
    constexpr int room = 60;
    std::atomic<int> free = 4 * room; // frames
    const TestHome home;
    const std::string path = home / "a.mp4";
    ASSERT_TRUE(MakeFilm(path, {.frames = count, .encoding = "-c:v libx264 -g 1000 -bf 3"}));
    MovieReader film(2);
    ASSERT_TRUE(film.Open(path, {}));
    FramesBefore before(
        frameBytes,
        [&] {
            auto reader = std::make_unique<MovieReader>(2);
            return reader->Open(path, {}) ? std::move(reader) : nullptr;
        },
        [&] { return int64_t{free} * frameBytes; });
    std::vector<std::weak_ptr<const AVFrame>> pictures;
    const auto countHeld = [&] {
        return std::count_if(pictures.begin(), pictures.end(),
                             [](const auto& each) { return !each.expired(); });
    };
    for (int frame = count - 1; frame >= 0; --frame) {
        before.GoBackTo(frame, frame);
        const MovieFrame found = before.WaitFor(frame, {});
        ASSERT_EQ(found.index, frame);
        ASSERT_EQ(ReadNumber(found), frame);
        ASSERT_TRUE(frame == count - 1 || before.Find(frame + 1)) << "for a step forward from " << frame;
        pictures.push_back(found.picture);
    }
    EXPECT_LE(countHeld(), free / 3);
    EXPECT_GT(countHeld(), 0);
    free = room / 2;
    const auto isMiddleThere = [&] { return static_cast<bool>(before.Find(room / 2)); };
    EXPECT_TRUE(isMiddleThere());
    const auto limit = std::chrono::steady_clock::now() + std::chrono::seconds(60);
    while (isMiddleThere() && std::chrono::steady_clock::now() < limit)
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    EXPECT_FALSE(isMiddleThere()) << "though another program needs the memory";
    EXPECT_TRUE(before.Find(0)) << "the shown one";
    before.Rest();
    EXPECT_FALSE(before.Find(0));
    while (countHeld() > 0 && std::chrono::steady_clock::now() < limit)
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    EXPECT_EQ(countHeld(), 0);
}

TEST(FramesBefore, WhoRestsHasTheNearestFramesReadyAndNotTheWholeFilm)
{
    const TestHome home;
    const std::string path = home / "a.mp4";
    ASSERT_TRUE(
        MakeFilm(path, {.frames = 300, .encoding = "-c:v libx264 -g 60 -keyint_min 60 -sc_threshold 0"}));
    const auto open = [&] {
        auto reader = std::make_unique<MovieReader>(2);
        return reader->Open(path, {}) ? std::move(reader) : nullptr;
    };
    FramesBefore before(frameBytes, open);
    before.Prepare(250); // only ten frames lie between it and the key frame
    const auto limit = std::chrono::steady_clock::now() + std::chrono::seconds(60);
    while (before.IsDecoding() && std::chrono::steady_clock::now() < limit)
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    for (int frame = 250; frame >= 180; --frame)
        ASSERT_EQ(ReadNumber(before.Find(frame)), frame);
    EXPECT_FALSE(before.Find(179));

    MovieReader film(2);
    ASSERT_TRUE(film.Open(path, {}));
    std::atomic<int> opened = 0;
    TwoWayReader reader(film, [&] {
        ++opened;
        return open();
    });
    ASSERT_TRUE(reader.Seek(0, false, {}));
    EXPECT_TRUE(reader.Settle(true, {})) << "nothing lies before the first frame";
    ASSERT_TRUE(reader.Seek(250, false, {}));
    while (opened == 0 && std::chrono::steady_clock::now() < limit) {
        EXPECT_FALSE(reader.Settle(true, {}));
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
    }
    EXPECT_EQ(opened, 1) << "before anybody has gone back";
}

double GetMegabytes()
{
    const std::string status = ReadWholeFile("/proc/self/statm").value_or("");
    return std::strtod(status.c_str() + status.find(' '), nullptr) * 4096 / (1 << 20);
}

/// The film begins anew nowhere, and cannot be opened again for as long as this takes.
TEST(FramesBefore, WhoHasJumpedStepsBackThroughTheFramesThatWereDecodedOnTheWay)
{
    constexpr int frame = 90;
    constexpr int steps = 23;
    const TestHome home;
    const std::string path = home / "a.mp4";
    ASSERT_TRUE(MakeFilm(path, {.frames = 100,
                                .encoding = "-c:v libx264 -g 1000 -bf 0 -preset ultrafast",
                                .filters = ",scale=2048:1152:flags=neighbor"}));
    MovieReader film(2);
    ASSERT_TRUE(film.Open(path, {}));
    std::atomic<bool> isWanted = false;
    std::atomic<bool> isOver = false;
    TwoWayReader reader(film, [&]() -> std::unique_ptr<MovieReader> {
        isWanted = true;
        while (!isOver)
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        return nullptr;
    });
    const auto limit = std::chrono::steady_clock::now() + std::chrono::seconds(60);
    const auto isLate = [&] { return std::chrono::steady_clock::now() > limit; };
    ASSERT_EQ(ReadNumber(reader.Seek(frame, false, {})), frame);
    ASSERT_EQ(ReadNumber(reader.Read(frame + 1, false, {})), frame + 1); // as the player does unasked
    while (!isWanted && !isLate()) {
        reader.Settle(true, {});
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    for (int step = 1; step <= steps; ++step)
        EXPECT_EQ(ReadNumber(reader.Seek(frame - step, false, isLate)), frame - step);

    const double most = GetMegabytes() - steps * film.GetFrameBytes() / (1 << 20);
    isOver = true;
    ASSERT_EQ(ReadNumber(reader.Read(frame + 1, true, {})), frame + 1);
    while (GetMegabytes() > most && !isLate())
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    EXPECT_FALSE(isLate()) << "who plays on does not need them";
}

/// The long run must not wait until what the jump has left out is decoded. Elsewhere a jump hurries.
TEST(FramesBefore, WhoJumpsShortlyBehindALongRunHasAllFramesBackToTheKeyFrame)
{
    constexpr int way = 40;
    const TestHome home;
    const std::string path = home / "a.mp4";
    for (const int group : {150, 50}) {
        ASSERT_TRUE(MakeFilm(path, {.frames = 200,
                                    .encoding = "-c:v libx264 -bf 3 -b_strategy 0 -sc_threshold 0 -g " +
                                                std::to_string(group)}));
        MovieReader film(2);
        ASSERT_TRUE(film.Open(path, {}));
        int passed = 0;
        film.Seek(150 + way, {}, [&](const MovieFrame&) { ++passed; });
        EXPECT_EQ(passed == way, group == 150) << passed;
    }
}

/// Decoding a long run of a large film takes seconds, whatever is kept of it.
TEST(FramesBefore, ALongRunIsBegunInTimeAlsoWhereItDoesNotFitAndAgainWhenThereIsMemoryAgain)
{
    constexpr int key = 150;
    constexpr int frame = 190;
    constexpr int enough = 300; // frames
    std::atomic<int> free = enough;
    const TestHome home;
    const std::string path = home / "a.mp4";
    ASSERT_TRUE(MakeFilm(
        path, {.frames = 200, .encoding = "-c:v libx264 -bf 3 -sc_threshold 0 -g " + std::to_string(key)}));
    const auto open = [&] {
        auto reader = std::make_unique<MovieReader>(2);
        return reader->Open(path, {}) ? std::move(reader) : nullptr;
    };
    std::vector<MovieFrame> known;
    const std::unique_ptr<MovieReader> film = open();
    ASSERT_TRUE(film);
    for (int each = key; each <= frame; ++each)
        known.push_back(film->Read(each));
    FramesBefore before(frameBytes, open, [&] { return int64_t{free} * frameBytes; });
    before.Prepare(frame, std::move(known));
    const auto waitFor = [&](bool isThere) {
        const auto limit = std::chrono::steady_clock::now() + std::chrono::seconds(20);
        while (static_cast<bool>(before.Find(key - 1)) != isThere && std::chrono::steady_clock::now() < limit)
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        return static_cast<bool>(before.Find(key - 1)) == isThere;
    };
    EXPECT_TRUE(waitFor(true)) << "before anybody steps back";
    free = 0;
    EXPECT_TRUE(waitFor(false)) << "another program needs the memory";
    free = enough;
    EXPECT_TRUE(waitFor(true)) << "it has ended";
}

/// From the first frame on, all lie on the way: nothing is left to be decoded.
TEST(FramesBefore, WhoJumpedToAnEarlyFrameGivesItsMemoryBackToo)
{
    const TestHome home;
    const std::string path = home / "a.mp4";
    ASSERT_TRUE(MakeFilm(path, {.frames = 60, .encoding = "-c:v libx264 -g 1000 -bf 0"}));
    MovieReader film(2);
    ASSERT_TRUE(film.Open(path, {}));
    std::vector<MovieFrame> known;
    film.Seek(30, {}, [&](const MovieFrame& frame) { known.push_back(frame); });
    known.push_back(film.Seek(30));
    ASSERT_EQ(known.size(), 31);
    const std::weak_ptr<const AVFrame> first = known.front().picture;
    film.Rest();
    FramesBefore before(frameBytes, [] { return nullptr; });
    before.Prepare(30, std::move(known));
    EXPECT_EQ(ReadNumber(before.Find(0)), 0);
    before.Rest();
    const auto limit = std::chrono::steady_clock::now() + std::chrono::seconds(10);
    while (!first.expired() && std::chrono::steady_clock::now() < limit)
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    EXPECT_TRUE(first.expired());
}

TEST(FramesBefore, WhatAnotherReaderDecodedIsKeptWithoutTheMemoryOfItsDecoder)
{
    const TestHome home;
    const std::string path = home / "a.mp4";
    ASSERT_TRUE(MakeFilm(path, {.frames = 30}));
    MovieReader film(2);
    ASSERT_TRUE(film.Open(path, {}));
    FramesBefore before(frameBytes, [&] {
        auto reader = std::make_unique<MovieReader>(2);
        return reader->Open(path, {}) ? std::move(reader) : nullptr;
    });
    before.GoBackTo(9, 9);
    ASSERT_TRUE(before.WaitFor(9, {}));
    const MovieFrame next = film.Seek(10);
    const long holders = next.picture.use_count();
    before.Add(next);
    EXPECT_EQ(ReadNumber(before.Find(10)), 10);
    EXPECT_EQ(next.picture.use_count(), holders);
}

TEST(FramesBefore, WhoTurnsRoundAfterPlayingBackwardsPlaysOnWithoutAJump)
{
    const TestHome home;
    const std::string path = home / "a.mp4";
    ASSERT_TRUE(MakeFilm(path, {.encoding = "-c:v libx264 -g 1000 -bf 3"}));
    MovieReader film(2);
    ASSERT_TRUE(film.Open(path, {}));
    TwoWayReader reader(film, [&] {
        auto again = std::make_unique<MovieReader>(2);
        return again->Open(path, {}) ? std::move(again) : nullptr;
    });
    for (int frame = 240; frame >= 200; frame -= 2)
        ASSERT_EQ(ReadNumber(reader.Read(frame, false, {})), frame);
    const int passage = film.GetPassage();
    for (int frame = 217; frame < 260; ++frame) // the one before was on the screen
        ASSERT_EQ(ReadNumber(reader.Read(frame, true, {})), frame);
    EXPECT_EQ(film.GetPassage(), passage);
}

/// As with the mouse on the timeline. The jump would begin with the first frame.
TEST(FramesBefore, WhoHasGoneBackMovesOnWithoutAJumpWhileTheFramesAreStillDecoded)
{
    const TestHome home;
    const std::string path = home / "a.mp4";
    ASSERT_TRUE(MakeFilm(path, {.frames = 110,
                                .encoding = "-c:v libx264 -g 1000 -preset ultrafast",
                                .filters = ",scale=2688:1512:flags=neighbor"}));
    MovieReader film(2);
    ASSERT_TRUE(film.Open(path, {}));
    TwoWayReader reader(film, [&] {
        auto again = std::make_unique<MovieReader>(2);
        return again->Open(path, {}) ? std::move(again) : nullptr;
    });
    ASSERT_TRUE(reader.Seek(20, false, {}));
    ASSERT_TRUE(reader.Seek(100, false, {})); // in passing: nothing is kept on the way
    const int passage = film.GetPassage();
    for (const int frame : {77, 98})
        EXPECT_EQ(ReadNumber(reader.Seek(frame, false, {})), frame);
    EXPECT_EQ(film.GetPassage(), passage);
}

TEST(FramesBefore, WhoPlaysOnForAMomentGoesBackAgainAtOnce)
{
    const TestHome home;
    const std::string path = home / "a.mp4";
    ASSERT_TRUE(MakeFilm(path, {.encoding = "-c:v libx264 -g 1000 -bf 3"}));
    MovieReader film(2);
    ASSERT_TRUE(film.Open(path, {}));
    std::atomic<int> opened = 0;
    TwoWayReader reader(film, [&] {
        ++opened;
        auto again = std::make_unique<MovieReader>(2);
        return again->Open(path, {}) ? std::move(again) : nullptr;
    });
    for (int frame = 240; frame >= 200; frame -= 2)
        ASSERT_EQ(ReadNumber(reader.Read(frame, false, {})), frame);
    for (int frame = 201; frame < 290; ++frame)
        ASSERT_EQ(ReadNumber(reader.Read(frame, true, {})), frame);
    for (int frame = 287; frame >= 180; frame -= 2)
        ASSERT_EQ(ReadNumber(reader.Read(frame, false, {})), frame);
    EXPECT_EQ(opened, 1) << "the frames had gone";
}

/// Its handle is cut off in a sequence.
TEST(FramesBefore, NothingIsDecodedBeforeTheStart)
{
    const TestHome home;
    const std::string path = home / "a.mp4";
    ASSERT_TRUE(MakeFilm(path, {.frames = 200, .encoding = "-c:v libx264 -g 60 -keyint_min 60 -bf 3"}));
    const auto open = [&] {
        auto reader = std::make_unique<MovieReader>(2);
        return reader->Open(path, {}) ? std::move(reader) : nullptr;
    };
    FramesBefore before(frameBytes, open, GetFreeMemory, 100);
    before.GoBackTo(150, 150);
    const auto limit = std::chrono::steady_clock::now() + std::chrono::seconds(60);
    while (!before.HasAll() && std::chrono::steady_clock::now() < limit)
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    EXPECT_EQ(ReadNumber(before.Find(100)), 100);
    EXPECT_FALSE(before.Find(99));
    EXPECT_FALSE(before.IsDecoding());
}

/// As in a sequence, whose next film is got ready at its first frame.
TEST(FramesBefore, WhoComesBackToAFilmPlaysOnWithoutAJump)
{
    const TestHome home;
    const std::string path = home / "a.mp4";
    ASSERT_TRUE(MakeFilm(path, {.frames = 30}));
    MovieReader film(2);
    ASSERT_TRUE(film.Open(path, {}));
    TwoWayReader reader(film, [&] {
        auto again = std::make_unique<MovieReader>(2);
        return again->Open(path, {}) ? std::move(again) : nullptr;
    });
    ASSERT_EQ(ReadNumber(reader.Seek(9, false, {})), 9);
    reader.Leave();
    ASSERT_EQ(ReadNumber(reader.Seek(0, false, {})), 0);
    EXPECT_TRUE(reader.CanPlayOn());
}

TEST(FramesBefore, AFilmThatCannotBeOpenedAgainIsNotWaitedFor)
{
    FramesBefore before(frameBytes, [] { return nullptr; });
    before.GoBackTo(5, 5);
    EXPECT_FALSE(before.WaitFor(5, {}));
    before.GoBackTo(4, 5);
    EXPECT_FALSE(before.WaitFor(4, [] { return true; }));
}

} // namespace
