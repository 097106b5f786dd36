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

    /// At rest, with all the frames that are to wait behind it. False when the decoder had to jump for it.
    bool RestAt(int frame)
    {
        schedule.GoTo(frame);
        bool hasJumped = false;
        while (schedule.HasOrder())
            hasJumped = Decode().kind == Kind::Jump || hasJumped;
        EXPECT_TRUE(WaitFor([&] { return schedule.ShowDue(); }));
        EXPECT_EQ(schedule.GetPicture().frame, frame);
        return !hasJumped;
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

/// A jump may take long, and the time stands until its frame is there.
TEST_F(Schedule, WhoHasWaitedForTheFirstFrameGoesOnWhereTheOthersAre)
{
    const auto playLate = [&](int frame, int wait) {
        schedule.Play(1, frame);
        std::this_thread::sleep_for(std::chrono::milliseconds(wait));
        Decode();
        EXPECT_TRUE(WaitFor([&] { return schedule.ShowDue(); }));
        return film.clock->GetTime() - reader.GetFrameTime(frame);
    };
    EXPECT_LT(playLate(2, 500), 450) << "nobody else is there";
    schedule.SetWatchedByOthers(true);
    EXPECT_GE(playLate(9, 500), 500);
    playLate(5, 0);
    EXPECT_GE(playLate(0, 500), 500);
    media.SetLooping(true); // a lap takes half a second
    EXPECT_LT(playLate(2, 1500), 1000);
}

/// Decoding may take so long for it in each lap. Who was late only now and then is with the others again in
/// the next one.
TEST_F(Schedule, TheBeginningOfALoopIsSeenHoweverLongItTakes)
{
    film.framesAhead = 1;
    schedule.SetWatchedByOthers(true);
    schedule.SetLackingFrames(24); // a lap takes one and a half seconds
    media.SetLooping(true);
    schedule.Play(1, 0);
    const auto beginNextLap = [&](bool isInTime) {
        while (!schedule.TakeEnd()) {
            if (schedule.GetCurrentFrame() < 11 || isInTime)
                Decode();
            schedule.ShowDue();
        }
        schedule.Play(1, 0);
        std::this_thread::sleep_for(std::chrono::milliseconds(isInTime ? 0 : 300));
        Decode();
        EXPECT_TRUE(WaitFor([&] { return schedule.ShowDue(); }));
        return film.clock->GetTime();
    };
    EXPECT_LT(beginNextLap(false), 250);
    EXPECT_LT(beginNextLap(false), 250);
    EXPECT_GE(beginNextLap(true), 600);
}

/// Also when a sequence has come to the film before.
TEST_F(Schedule, WhoHasJumpedBehindTheFilmBeforeGoesOnWhereTheOthersAre)
{
    schedule.SetWatchedByOthers(true);
    for (int lap = 0; lap < 2; ++lap) {
        schedule.Play(0, 0);
        Decode();
        schedule.PlayAfterCut(1, 0, 300);
        ASSERT_TRUE(WaitFor([&] { return schedule.ShowDue(); }));
        EXPECT_GE(film.clock->GetTime(), 300) << lap;
        PlayToTheEnd();
        schedule.Stop();
    }
}

/// Else people who look at a loop together drift apart, lap by lap.
TEST_F(Schedule, ALoopKeepsTimeAlthoughTheWindowIsSlowToBeginTheNextLap)
{
    ASSERT_TRUE(MakeFilm(home / "b.mp4", {.frames = 2, .rate = "2"}));
    MovieReader slow{1};
    ASSERT_TRUE(slow.Open(home / "b.mp4", {}));
    film.frameRate = 2;
    film.frameCount = 2;
    schedule.SetWatchedByOthers(true);
    media.SetFrameRange(0, 1);
    media.SetLooping(true);
    schedule.Play(1, 0);
    ASSERT_TRUE(WaitFor([&] {
        if (const FilmSchedule::Order order = schedule.TakeOrder(); order.kind != Kind::None)
            schedule.Add(order, slow.Seek(order.frame));
        schedule.ShowDue();
        return schedule.TakeEnd();
    }));
    std::this_thread::sleep_for(std::chrono::milliseconds(150));
    schedule.Play(1, 0);
    EXPECT_TRUE(WaitFor([&] { return schedule.ShowDue(); }));
    EXPECT_GE(film.clock->GetTime(), 150);
}

/// The card asks for the sound long before the picture of the cut is shown.
TEST_F(Schedule, AFilmThatFollowsAnotherIsHeardFromItsFirstMoment)
{
    constexpr int rate = 48000;
    ASSERT_TRUE(MakeFilm(home / "b.mov", {.frames = 12,
                                          .rate = "2", // a busy machine shall find the first frame still due
                                          .encoding = "-c:v mpeg4 -c:a pcm_s16le",
                                          .sound = "-f lavfi -i aevalsrc=0.5:s=48000"}));
    MovieReader next{1};
    next.onSound = [&](const AVPacket& packet) {
        if (film.sound)
            film.sound->Decode(packet, next.GetPassage());
    };
    ASSERT_TRUE(next.Open(home / "b.mov", {}));
    film.frameRate = 2;
    film.inHandle = 1;
    film.frameCount = 11;
    film.sound = std::make_unique<MovieSound>(*next.GetFile().GetSound(), 0, *film.clock);
    next.Rest();
    schedule.Play(0, 0);
    schedule.Add(schedule.TakeOrder(), next.Seek(1));
    while (next.ReadAhead()) {
    }
    const auto findSound = [&](double heard) {
        std::vector<int16_t> samples(2 * rate / 10);
        film.sound->Fill(samples.data(), rate / 10, heard);
        const auto isLoud = [](int16_t sample) { return sample != 0; };
        const auto found = std::find_if(samples.begin(), samples.end(), isLoud);
        return found == samples.end() ? -1 : static_cast<int>(found - samples.begin()) / 2;
    };
    schedule.LeadIn(50);
    EXPECT_NEAR(findSound(450), rate / 20, 1) << "not before its first frame, although the film has more";
    schedule.SetSpeed(0);
    EXPECT_EQ(findSound(450), -1) << "the film before has been paused";

    schedule.LeadIn(-20); // the picture comes a little late
    schedule.PlayAfterCut(1, 0, 0);
    EXPECT_TRUE(WaitFor([&] { return schedule.ShowDue(); }));
    EXPECT_GE(film.clock->GetTime(), 520) << "some of the sound has been heard";
    EXPECT_EQ(findSound(700), 0);

    schedule.Play(0, 0);
    schedule.GoTo(2);
    schedule.Add(schedule.TakeOrder(), next.Seek(3));
    while (next.ReadAhead()) {
    }
    EXPECT_TRUE(WaitFor([&] { return schedule.ShowDue(); }));
    schedule.Play(1, 2);
    EXPECT_LT(film.clock->GetTime(), 1500) << "nor does who begins to play miss the first sound";
    EXPECT_NEAR(findSound(1450), rate / 20, 1);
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

/// Else the picture would stand still for as long as the film was late.
TEST_F(Schedule, WhoPausesALateFilmPlaysOnFromThePictureThatIsSeen)
{
    schedule.Play(1, 0);
    Decode();
    ASSERT_TRUE(WaitFor([&] { return schedule.ShowDue(); }));
    schedule.Add(schedule.TakeOrder(), reader.Read(9)); // where the film should be by now
    schedule.Play(0, 0);
    schedule.Play(1, 0);
    ASSERT_TRUE(WaitFor([&] {
        Decode();
        schedule.ShowDue();
        return schedule.GetCurrentFrame() > 0;
    }));
    EXPECT_LT(schedule.GetCurrentFrame(), 9);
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

TEST_F(Schedule, WhatCannotBeReadIsMissedForItsTime)
{
    schedule.Play(1, 0);
    Decode();
    ASSERT_TRUE(WaitFor([&] { return schedule.ShowDue(); }));
    schedule.Add(schedule.TakeOrder(), {}); // its drive is gone, but the others play on
    EXPECT_TRUE(WaitFor([&] { return schedule.TakeEnd(); }));
    EXPECT_GE(film.clock->GetTime(), reader.GetFrameTime(11));

    media.SetLooping(true);
    for (const float speed : {1.0f, -1.0f}) {
        schedule.Play(speed, 6);
        Decode();
        ASSERT_TRUE(WaitFor([&] { return schedule.ShowDue(); }));
        for (int attempt = 0; attempt < 2 && schedule.HasOrder(); ++attempt)
            schedule.Add(schedule.TakeOrder(), {});
        EXPECT_FALSE(schedule.HasOrder()) << "it would be tried without a pause";
        schedule.SetSpeed(0);
        schedule.Play(speed, 6);
        EXPECT_TRUE(schedule.HasOrder()) << "the drive may be back";
    }
}

/// A colleague plays on from another frame, or a loop begins again. It is over when it is for the others.
TEST_F(Schedule, TheTimeOfAFrameThatCannotBeReadGoesOnFromThere)
{
    for (const auto& [speed, seen, wanted] : {std::tuple(1.0f, 11, 6), std::tuple(-1.0f, 0, 11)}) {
        schedule.Play(0, seen);
        Decode();
        ASSERT_TRUE(WaitFor([&] { return schedule.ShowDue(); }));
        schedule.Play(speed, wanted);
        const FilmSchedule::Order order = schedule.TakeOrder();
        const auto start = std::chrono::steady_clock::now();
        schedule.Add(order, {});
        EXPECT_TRUE(WaitFor([&] { return schedule.TakeEnd(); }));
        EXPECT_GT(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(200))
            << "the others would be told of it";
    }
}

/// A colleague's pause leads back to what he saw. Nothing may be missing behind it.
TEST_F(Schedule, TheLastFramesShownAreAtHandInAPause)
{
    for (int back = 1; back <= 4; ++back) {
        RestAt(0);
        for (int frame = 1; frame <= 6; ++frame)
            EXPECT_TRUE(RestAt(frame));
        for (int frame = 6 - back; frame < 12; ++frame)
            EXPECT_TRUE(RestAt(frame)) << back << " frames back";
        EXPECT_TRUE(RestAt(9));
        schedule.Play(1, 9);
        PlayToTheEnd();
        EXPECT_EQ(schedule.GetPicture().frame, 11);
        schedule.SetSpeed(0);
    }
}

TEST_F(Schedule, TwoPausesAtOnceLeadBackWithoutAJump)
{
    RestAt(0);
    for (int frame = 1; frame <= 6; ++frame)
        RestAt(frame);
    schedule.GoTo(5);
    schedule.GoTo(4);
    EXPECT_TRUE(RestAt(3));
    EXPECT_TRUE(RestAt(4));
    EXPECT_TRUE(RestAt(2));
}

TEST_F(Schedule, WhereFramesAreMissingTheWayBackIsAJump)
{
    RestAt(0);
    for (int frame = 1; frame <= 6; ++frame)
        RestAt(frame);
    schedule.GoTo(4);
    EXPECT_TRUE(RestAt(7)) << "the fourth has not been seen again";
    EXPECT_FALSE(RestAt(3));

    schedule.Play(1, 0);
    Decode();
    ASSERT_TRUE(WaitFor([&] { return schedule.ShowDue(); }));
    for (const int frame : {1, 5}) // the player was late
        schedule.Add(schedule.TakeOrder(), reader.Read(frame));
    ASSERT_TRUE(WaitFor([&] { return film.clock->GetTime() > reader.GetFrameTime(5); }));
    ASSERT_TRUE(WaitFor([&] { return schedule.ShowDue() && schedule.GetPicture().frame == 5; }));
    schedule.SetSpeed(0);
    EXPECT_FALSE(RestAt(1));
}

TEST_F(Schedule, WhatIsNoLongerReadableIsStillThereForAPause)
{
    film.framesAhead = 2;
    RestAt(0);
    for (int frame = 1; frame <= 4; ++frame)
        RestAt(frame);
    schedule.GoTo(5);
    ASSERT_TRUE(WaitFor([&] { return schedule.ShowDue(); }));
    schedule.Add(schedule.TakeOrder(), {}); // its drive is gone
    schedule.Play(0, 2);
    EXPECT_FALSE(schedule.HasOrder());
    EXPECT_TRUE(WaitFor([&] { return schedule.ShowDue(); }));
    EXPECT_EQ(schedule.GetPicture().frame, 2);
    schedule.Play(1, 2);
    EXPECT_EQ(schedule.TakeOrder().kind, Kind::Jump) << "it may be back";
}

TEST_F(Schedule, AfterAPauseTheFilmAlsoPlaysBackwards)
{
    RestAt(0);
    for (int frame = 1; frame <= 6; ++frame)
        RestAt(frame);
    RestAt(4);
    schedule.Play(-1, 4);
    EXPECT_EQ(Decode().frame, 2);
    EXPECT_EQ(Decode().frame, 0);
    ASSERT_TRUE(WaitFor([&] { return schedule.ShowDue() && schedule.GetPicture().frame == 2; }));
    schedule.SetSpeed(0);
    EXPECT_FALSE(RestAt(1));
    EXPECT_TRUE(RestAt(2));
}

/// Else the film would stand still there until the lap is over.
TEST_F(Schedule, TheWayBackDoesNotLeadIntoAnEarlierLap)
{
    media.SetFrameRange(0, 3);
    media.SetLooping(true);
    schedule.Play(1, 0);
    while (schedule.HasOrder())
        Decode();
    ASSERT_TRUE(WaitFor([&] { return schedule.ShowDue(); }));
    schedule.SetSpeed(0);
    RestAt(1);
    RestAt(2);
    schedule.GoTo(3);
    EXPECT_TRUE(RestAt(2)) << "of the next lap";
    EXPECT_FALSE(RestAt(1));
}

TEST_F(Schedule, WhoGoesBackFromTheEndIsHelpedToStepBackFurther)
{
    schedule.Play(1, 0);
    PlayToTheEnd();
    schedule.Play(0, 10);
    while (schedule.HasOrder())
        Decode();
    EXPECT_TRUE(schedule.MaySoonStepBack());
}

TEST_F(Schedule, OfALargeFilmOnlyTheShownFrameStaysForWhoIsAlone)
{
    for (const auto& [isLarge, isWatchedByOthers] :
         {std::pair(false, false), std::pair(true, false), std::pair(true, true)}) {
        film.isLarge = isLarge;
        schedule.SetWatchedByOthers(isWatchedByOthers);
        RestAt(0);
        const std::weak_ptr<const void> first = schedule.GetPicture().memory;
        Decode(); // large films have one frame ahead
        RestAt(1);
        EXPECT_EQ(first.expired(), isLarge && !isWatchedByOthers);
        const std::weak_ptr<const void> second = schedule.GetPicture().memory;
        schedule.Stop();
        EXPECT_TRUE(first.expired());
        schedule.Clear();
        EXPECT_TRUE(second.expired());
    }
}

TEST_F(Schedule, WhoWatchesAnEnormousFilmWithOthersKeepsFewerFrames)
{
    film.isLarge = true;
    film.converter = std::make_unique<FrameConverter>(FrameConverter::Options{7680, 4320});
    schedule.SetWatchedByOthers(true);
    std::vector<std::weak_ptr<const void>> shown;
    for (int frame = 0; frame < 4; ++frame) {
        RestAt(frame);
        shown.push_back(schedule.GetPicture().memory);
        Decode();
    }
    EXPECT_TRUE(shown[0].expired());
    EXPECT_FALSE(shown[1].expired());
}

TEST_F(Schedule, AFailureCostsOneFrameAtMost)
{
    schedule.Play(1, 0);
    Decode();
    schedule.LeaveOut(schedule.TakeOrder()); // the frame itself could not be decoded
    const FilmSchedule::Order second = Decode();
    EXPECT_EQ(second.frame, 2);
    schedule.LeaveOut(second); // it is there, and something else went wrong
    EXPECT_EQ(Decode().frame, 3);
}

} // namespace
