#include "common/session/Playing.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <vector>

namespace
{

constexpr double never = std::numeric_limits<double>::infinity();
constexpr double start = 86'400'000.125; // a computer's clock has long been running

Playing Play(double rate, bool looping, int first = 0, int last = 47)
{
    return {FrameTiming(24), first, last, looping, rate, rate > 0 ? first : last, start};
}

TEST(Playing, IsWhereItHasToBeHoweverLongAgoItBegan)
{
    struct {
        const char* what;
        double rate;
        bool looping;
        int first, last;
        double seconds;
        int frame;
    } const cases[] = {
        {"the beginning", 1, false, 0, 47, 0, 0},
        {"before it, where a sound card may ask", 1, false, 0, 47, -1, 0},
        {"on the way", 1, false, 0, 47, 1, 24},
        {"the end", 1, false, 0, 47, 3, 47},
        {"a loop at half speed keeps it in each lap", 0.5, true, 0, 47, 401, 12},
        {"and at double speed", 2, true, 0, 47, 400.25, 12},
        {"a part of the film", 1, true, 12, 23, 100.25, 18},
        {"one frame", 1, true, 12, 12, 100.25, 12},
        {"backwards it goes twice as fast", -1, false, 0, 47, 0.5, 23},
        {"to the first one", -1, false, 0, 47, 9, 0},
        {"and round", -0.5, true, 0, 47, 200.5, 35},
        {"a pause", 0, true, 0, 47, 100, 47},
        {"a line of another program may say anything", 1e30, true, 0, 47, 1, 47},
        {"", never, true, 0, 47, 1, 0},
        {"", -1e30, false, 0, 47, 1, 0},
        {"", std::nan(""), false, 0, 47, 1, 47},
    };
    for (const auto& [what, rate, looping, first, last, seconds, frame] : cases)
        EXPECT_EQ(Play(rate, looping, first, last).GetFrame(start + 1000 * seconds), frame) << what;
}

TEST(Playing, HasItsFirstFrameUntilItBegins)
{
    for (const double rate : {1.0, -1.0, 0.3})
        for (int frame = 0; frame < 2000; ++frame)
            for (const double since : {start, never}) {
                const Playing playing{FrameTiming(24), 0, 1999, true, rate, frame, since};
                EXPECT_EQ(playing.GetFrame(start - 10), frame);
                EXPECT_EQ(playing.GetRest(start - 10).frame, frame);
                EXPECT_EQ(playing.GetRest(start - 10).since, since);
            }
}

/// Whoever shows it waits from change to change. None may be left out, or asked for twice.
TEST(Playing, TellsWhenEachFrameIsDue)
{
    const FrameTiming recording(10, std::vector<int64_t>{0, 1, 2, 3, 10'000, 20'000}, 1000);
    for (const FrameTiming& timing : {FrameTiming(24), FrameTiming(23.976f), FrameTiming(30), recording})
        for (const double rate : {1.0, 0.3, 2.0, -1.0, -0.7}) {
            Playing playing{timing, 1, 5, true, rate, 3, start};
            double moment = start;
            for (int count = 0, frame = 3; count < 1000; ++count) {
                EXPECT_EQ(playing.GetFrame(moment), frame) << count;
                const double next = playing.GetNextChange(moment);
                EXPECT_EQ(playing.GetFrame(next - 0.1), frame) << count;
                moment = next;
                frame = rate > 0 ? (frame == 5 ? 1 : frame + 1) : (frame == 1 ? 5 : frame - 1);
            }
            playing.looping = false;
            const double end = playing.GetEnd();
            EXPECT_EQ(playing.GetFrame(end - 0.1), rate > 0 ? 5 : 1);
            EXPECT_NEAR(playing.GetNextChange(end - 0.1), end, 1e-6);
            EXPECT_EQ(playing.GetNextChange(end), never);
        }
}

/// An hour of one-second loops, and a computer that has looked at it a million times.
TEST(Playing, ChangesNothingWhenItIsToldAnew)
{
    for (const double rate : {1.0, -0.5}) {
        const Playing playing = Play(rate, true, 3, 26);
        Playing rest = playing;
        double moment = start;
        for (int count = 0; count < 1'000'000; ++count)
            rest = rest.GetRest(moment += 3.6);
        EXPECT_NEAR(rest.GetNextChange(moment), playing.GetNextChange(moment), 0.01);
        EXPECT_EQ(rest.GetFrame(moment), playing.GetFrame(moment));
    }
}

TEST(Playing, GoesOnWhenTheRangeChanges)
{
    Playing playing = Play(1, true, 0, 23);
    playing = playing.GetRest(start + 2500); // the third lap
    playing.last = 47;
    EXPECT_EQ(playing.GetFrame(start + 2500), 12);
    EXPECT_EQ(playing.GetFrame(start + 3500), 36);
    EXPECT_EQ(playing.GetFrame(start + 4000), 0);

    playing = playing.GetRest(start + 3500);
    playing.last = 12; // it has passed there: the frame is seen to its end
    EXPECT_EQ(playing.GetFrame(start + 3530), 36);
    EXPECT_EQ(playing.GetFrame(start + 3550), 0);

    playing.looping = false;
    playing = playing.GetRest(start + 9000);
    EXPECT_EQ(playing.GetFrame(start + 10'000), 12);
}

TEST(Playing, HasNoTimeWhereNothingCanBePlayed)
{
    const Playing pages{{}, 0, 9, true, 1, 4, start};
    EXPECT_EQ(pages.GetFrame(start + 5000), 4);
    EXPECT_EQ(pages.GetNextChange(start), never);
    EXPECT_EQ(pages.GetEnd(), never);
    EXPECT_EQ(pages.GetRest(start + 5000).GetFrame(start + 9000), 4);
}

} // namespace
