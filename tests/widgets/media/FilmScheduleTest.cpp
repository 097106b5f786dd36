#include "widgets/media/FilmSchedule.h"

#include "tests/widgets/media/TestFilm.h"
#include "widgets/media/FrameConverter.h"
#include "widgets/media/MediaFFMpeg.h"
#include "widgets/media/MovieSound.h"

#include <chrono>
#include <functional>
#include <thread>

namespace
{

/// A film whose threads are the test itself.
class Schedule : public testing::Test
{
protected:
    using Kind = FilmSchedule::Order::Kind;

    void SetUp() override
    {
        ASSERT_TRUE(MakeFilm(home / "a.mp4", {.frames = 12}));
        ASSERT_TRUE(reader.Open(home / "a.mp4", {}));
        film.frameCount = reader.GetFrameCount();
        film.frameRate = 24;
        film.converter =
            std::make_unique<FrameConverter>(FrameConverter::Options{reader.GetWidth(), reader.GetHeight()});
        media.SetFrameRange(0, film.frameCount - 1);
    }

    FilmSchedule::Order Decode()
    {
        const FilmSchedule::Order order = schedule.TakeOrder();
        if (order.kind != Kind::None)
            schedule.Add(order, reader.Read(order.frame));
        return order;
    }

    static bool WaitFor(const std::function<bool()>& isSo)
    {
        const auto limit = std::chrono::steady_clock::now() + std::chrono::seconds(20);
        while (!isSo()) {
            if (std::chrono::steady_clock::now() > limit)
                return false;
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        return true;
    }

    void PlayToTheEnd()
    {
        ASSERT_TRUE(WaitFor([&] {
            Decode();
            schedule.ShowDue();
            return schedule.TakeEnd();
        }));
    }

    const TestHome home;
    MovieReader reader{1};
    MediaFFMpeg media; // has the range
    FilmSchedule::Film film;
    FilmSchedule schedule{media, film};
};

TEST_F(Schedule, WhoPausesIsHelpedToStepBackButNotAtTheEnd)
{
    schedule.Play(1, 0); // at once: the first frame has not been decoded yet
    PlayToTheEnd();
    schedule.SetSpeed(0);
    EXPECT_FALSE(schedule.MaySoonStepBack());
    EXPECT_TRUE(schedule.IsSettling()) << "what was decoded for steps back is still to be given up";
    EXPECT_EQ(schedule.GetCurrentFrame(), 11);

    schedule.Play(1, 3);
    EXPECT_EQ(Decode().kind, Kind::Jump);
    schedule.SetSpeed(0);
    EXPECT_TRUE(schedule.MaySoonStepBack());
}

TEST_F(Schedule, ALateFilmEndsWithItsPlayRange)
{
    media.SetFrameRange(0, 3);
    schedule.Play(1, 0);
    Decode();
    ASSERT_TRUE(WaitFor([&] { return schedule.ShowDue(); }));
    ASSERT_TRUE(WaitFor([&] { return film.clock->GetTime() > reader.GetFrameTime(6); }));
    const FilmSchedule::Order order = schedule.TakeOrder();
    EXPECT_EQ(order.frame, 1);
    schedule.Add(order, reader.Read(6)); // where the film should be by now
    EXPECT_TRUE(WaitFor([&] { return schedule.TakeEnd(); }));
}

TEST_F(Schedule, AWishIsNotLostWhenTheFilmHasToJumpToPlayOn)
{
    schedule.Play(1, 0);
    EXPECT_EQ(Decode().frame, 0);
    const FilmSchedule::Order next = schedule.TakeOrder();
    EXPECT_EQ(next.frame, 1);
    schedule.GoTo(7);
    schedule.JumpToGoOn(next);
    EXPECT_EQ(Decode().frame, 7);
}

} // namespace
