#include "common/foundations/Timing.h"

#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>

TEST(Timing, TimesAreRoundedBeforeTheyAreCutIntoFields)
{
    EXPECT_EQ(FormatTimeHMS(0, 5), "00:00:00.000");
    EXPECT_EQ(FormatTimeHMS(5, 0), "00:00:00.000");
    EXPECT_EQ(FormatTimeHMS(599996, 10000), "00:01:00.000");
    EXPECT_EQ(FormatTimeHMS(3723004, 1000), "01:02:03.004");
    EXPECT_EQ(FormatTimeHMS(360000, 1), "100:00:00.000");
    EXPECT_EQ(FormatTimeHMS(INT64_C(4000000000000000), INT64_C(1000000000000)), "01:06:40.000");
}

/// The frames of two minutes: every one has a timecode of its own, and they count up.
TEST(Timing, EveryFrameHasItsOwnTimecodeAtAnyRate)
{
    for (double rate : {24000 / 1001.0, 24.0, 25.0, 30000 / 1001.0}) {
        constexpr int64_t scale = 90000;
        std::vector<int64_t> times;
        for (int frame = 0; frame < rate * 120; ++frame)
            times.push_back(std::llround(frame * scale / rate));
        std::string previous;
        for (int frame = 0; frame < static_cast<int>(times.size()); ++frame) {
            const std::string timecode = FormatTimecode(frame, times, scale, rate);
            EXPECT_GT(timecode, previous) << rate << " frames a second, frame " << frame;
            previous = timecode;
        }
        EXPECT_EQ(FormatTimecode(0, times, scale, rate), "00:00:00:00");
    }
}

/// At 23.976 frames a second they fall behind the clock; at 29.97 and 59.94 they leave out numbers to keep to
/// it.
TEST(Timing, TimecodesAtVideoSpeedAreThoseOfEditingPrograms)
{
    const struct {
        int counted; // frames in a second, which lasts 1.001 seconds
        int frame;
        const char* timecode;
    } cases[] = {{24, 1439, "00:00:59:23"},   {24, 1440, "00:01:00:00"},  {24, 99999, "01:09:26:15"},
                 {30, 1799, "00:00:59:29"},   {30, 1800, "00:01:00:02"},  {30, 3597, "00:01:59:29"},
                 {30, 3598, "00:02:00:02"},   {30, 17981, "00:09:59:29"}, {30, 17982, "00:10:00:00"},
                 {30, 107892, "01:00:00:00"}, {60, 3599, "00:00:59:59"},  {60, 3600, "00:01:00:04"},
                 {60, 35964, "00:10:00:00"}};
    for (const auto& row : cases) {
        std::vector<int64_t> times;
        for (int frame = 0; frame < 110'000; ++frame)
            times.push_back(std::llround(frame * 1001.0 / row.counted));
        EXPECT_EQ(FormatTimecode(row.frame, times, 1000, row.counted / 1.001f), row.timecode) << row.frame;
    }
}

TEST(Timing, TimecodesOfANonDropFilmLeaveNoNumberOut)
{
    EXPECT_EQ(FormatTimecode(1800, {}, 1000, 30 / 1.001f, true), "00:01:00:00");
    EXPECT_EQ(FormatTimecode(18000, {}, 1000, 30 / 1.001f, true), "00:10:00:00");
    EXPECT_EQ(FormatTimecode(3600 * 60, {}, 1000, 60 / 1.001f, true), "01:00:00:00");
}

/// It has the rate of its first film.
TEST(Timing, AFilmGoesOnFromTheTimecodeThatIsStoredInIt)
{
    const struct {
        const char* start;
        int frame;
        double rate;
        const char* timecode;
    } cases[] = {{"01:00:00:00", 0, 24, "01:00:00:00"},
                 {"09:59:59:20", 5, 25, "10:00:00:00"},
                 {"00:00:59;29", 1, 30 / 1.001, "00:01:00:02"},
                 {"00:00:59:29", 1, 30 / 1.001, "00:01:00:00"},
                 {"23:59:59:24", 1, 25, "00:00:00:00"},
                 {"01:00:00", 1, 25, ""},
                 {"0a:00:00:00", 1, 25, ""}};
    for (const auto& c : cases)
        EXPECT_EQ(ContinueTimecode(c.start, c.frame, c.rate), c.timecode) << c.start;
}

TEST(Timing, TimecodeOfASequenceWithFilmsOfSeveralRatesFollowsTheClock)
{
    std::vector<int64_t> times;
    for (int frame = 0; frame < 240; ++frame)
        times.push_back(std::llround(frame * 1001 / 24.0));
    for (int frame = 0; frame < 3000; ++frame)
        times.push_back(10010 + frame * 20);
    EXPECT_EQ(FormatTimecode(3239, times, 1000, 24000 / 1001.0f), "00:01:09:49");

    times.clear(); // 300 frames at 59.94 and 100 at 29.97 a second make 47.952 on the average
    for (int frame = 0; frame <= 400; ++frame)
        times.push_back(std::llround((frame + std::max(frame - 300, 0)) * 1001 / 60.0));
    EXPECT_EQ(FormatTimecode(400, times, 1000, 60 / 1.001f), "00:00:08:10");
}

TEST(Timing, TimecodeWithoutTimes)
{
    EXPECT_EQ(FormatTimecode(24 * 3600 + 5, {}, 0, 23.976), "01:00:00:05");
    EXPECT_EQ(FormatTimecode(5, {}, 0, 0), "00:00:05:00");
    EXPECT_EQ(FormatTimecode(-5, {}, 0, 25), "00:00:00:00");
}

TEST(Timing, FramesAndTheirTimes)
{
    const std::vector<int64_t> times = {0, 10, 20, 40};
    EXPECT_EQ(GetFrameTime(3, {}), 0);
    EXPECT_EQ(GetFrameTime(-1, times), 0);
    EXPECT_EQ(GetFrameTime(2, times), 20);
    EXPECT_EQ(GetFrameTime(9, times), 40);

    const std::pair<int64_t, int> cases[] = {{-5, 0}, {5, 0}, {6, 1}, {20, 2}, {30, 2}, {31, 3}, {99, 3}};
    for (const auto& [time, frame] : cases)
        EXPECT_EQ(FindNearestFrame(time, times), frame) << time;
    EXPECT_EQ(FindNearestFrame(50, {7}), 0);
}

TEST(Timing, AStoppedWatchHoldsItsReadingAndAStartedOneBeginsAnew)
{
    const auto passTime = [] {
        const double begin = Stopwatch::NowMs();
        while (Stopwatch::NowMs() < begin + 5) {
        }
    };
    const double before = Stopwatch::NowMs();
    Stopwatch watch;
    passTime();
    watch.Stop();
    const double reading = watch.GetElapsedMs(), stopped = Stopwatch::NowMs();
    EXPECT_GT(reading, 4);
    EXPECT_LE(reading, stopped - before);
    passTime();
    watch.Stop(); // once is enough
    EXPECT_EQ(watch.GetElapsedMs(), reading);
    watch.Start();
    const double anew = watch.GetElapsedMs();
    EXPECT_LT(anew, Stopwatch::NowMs() - stopped);
}
