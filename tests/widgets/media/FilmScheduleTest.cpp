#include "widgets/media/FilmSchedule.h"

#include "tests/widgets/media/TestFilm.h"
#include "widgets/media/FrameConverter.h"
#include "widgets/media/MediaFFMpeg.h"
#include "widgets/media/MovieSound.h"

#include <algorithm>
#include <chrono>
#include <functional>
#include <thread>

namespace
{

/// A film of 12 frames whose threads are the test itself. It also moves the clock.
class Schedule : public testing::Test
{
protected:
    using Kind = FilmSchedule::Order::Kind;
    static constexpr double oneFrame = 500; // ms: the machine may be busy

    void SetUp() override
    {
        ASSERT_TRUE(MakeFilm(home / "a.mp4", {.frames = 12}));
        ASSERT_TRUE(reader.Open(home / "a.mp4", {}));
        film.frameCount = reader.GetFrameCount();
        film.timing = FrameTiming(1000 / oneFrame);
        SetRange(0, 11, false);
    }
    void SetRange(int first, int last, bool looping)
    {
        media.SetRange(first, last, looping);
        schedule.TakeRange();
    }
    void SetWatchedByOthers(bool on)
    {
        schedule.SetWatchedByOthers(on);
        film.clock->StayNear(false); // the test moves it far
    }
    void Pass(double frames) { film.clock->Move(frames * oneFrame); }

    FilmSchedule::Order Decode()
    {
        const FilmSchedule::Order order = schedule.TakeOrder();
        if (order.skipTo != -1)
            reader.SkipTo(order.skipTo);
        if (order.kind != Kind::None)
            schedule.Add(order, reader.Read(order.frame), *converter);
        return order;
    }
    void DecodeAll()
    {
        while (schedule.HasOrder())
            Decode();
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
    /// The one that is due, when its pixels are there.
    int Show()
    {
        bool isShown = false;
        EXPECT_TRUE(WaitFor([&] {
            isShown = schedule.ShowDue() || isShown;
            return isShown && schedule.GetWait() > 1.5;
        }));
        return schedule.GetPicture().frame;
    }
    void PlayToTheEnd()
    {
        ASSERT_TRUE(WaitFor([&] {
            Decode();
            schedule.ShowDue();
            Pass(0.1);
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
        EXPECT_EQ(Show(), frame);
        return !hasJumped;
    }

    const TestHome home;
    MovieReader reader{1};
    std::unique_ptr<FrameConverter> converter =
        std::make_unique<FrameConverter>(FrameConverter::Options{filmWidth, filmHeight});
    MediaFFMpeg media; // has the range
    FilmSchedule::Film film;
    FilmSchedule schedule{media, film};
};

// -- Time

TEST_F(Schedule, OnlyWhoIsAloneWaitsForTheFirstPicture)
{
    for (const bool isAlone : {true, false}) {
        SetWatchedByOthers(!isAlone);
        for (const auto& [speed, frame, there] : {std::tuple(1.0f, 2, 5), std::tuple(-1.0f, 11, 5)}) {
            schedule.Play(speed, frame);
            Pass(3.5);
            EXPECT_EQ(Decode().frame, isAlone ? frame : there - (speed < 0 ? 1 : 0));
            Pass(0.2); // it takes its time, too
            const int shown = Show();
            Decode();
            Pass(1.05);
            EXPECT_EQ(Show(), shown + (speed > 0 ? 1 : -2));
        }
    }
}

/// However seldom anybody looks: the frame is the one of the moment, lap after lap, also after an hour.
TEST_F(Schedule, ALoopThatOthersWatchKeepsItsTime)
{
    SetWatchedByOthers(true);
    for (const auto& [first, last, speed] :
         {std::tuple(0, 11, 1.0f), std::tuple(3, 5, 1.0f), std::tuple(2, 9, 0.5f), std::tuple(0, 11, 2.0f)}) {
        schedule.Clear();
        SetRange(first, last, true);
        schedule.Play(0, first);
        DecodeAll();
        Show();
        schedule.Play(speed, first);
        const double start = film.clock->GetTime();
        const int count = last - first + 1;
        const auto countPassed = [&] {
            return static_cast<int>((film.clock->GetTime() - start) / oneFrame * speed);
        };
        for (int step = 1; step < 200; ++step) {
            Pass(step % 50 == 0 ? 2000.3 : step % 7 * 0.9);
            const int before = countPassed();
            WaitFor([&] {
                DecodeAll();
                schedule.ShowDue();
                return !schedule.HasOrder() && schedule.GetWait() > 1.5;
            });
            const int shown = schedule.GetPicture().frame - first;
            ASSERT_LE((shown - before % count + count) % count, countPassed() + 1 - before)
                << shown << " in place of " << before % count << " in step " << step;
        }
        EXPECT_FALSE(schedule.TakeEnd());
    }
}

/// Else its beginning would never be seen when the decoder takes long for it in each lap.
TEST_F(Schedule, WhoIsAloneSeesAllOfALoop)
{
    film.framesAhead = 1;
    SetRange(4, 8, true);
    schedule.Play(1, 4);
    std::vector<int> seen;
    for (int frame = 0; frame < 15; ++frame) {
        if (frame % 5 == 0)
            Pass(8);
        Decode();
        seen.push_back(Show());
        Pass(1);
    }
    EXPECT_EQ(seen, (std::vector<int>{4, 5, 6, 7, 8, 4, 5, 6, 7, 8, 4, 5, 6, 7, 8}));
    film.framesAhead = 8;
    Pass(8);
    DecodeAll();
    EXPECT_EQ(Show(), 4) << "although others wait behind it";
}

TEST_F(Schedule, ALateFilmLeavesFramesOut)
{
    schedule.Play(1, 0);
    Decode();
    EXPECT_EQ(Show(), 0);
    Pass(6.5);
    const FilmSchedule::Order late = schedule.TakeOrder();
    EXPECT_EQ(late.skipTo, 6);
    schedule.Add(late, reader.Read(1), *converter); // nobody would see it
    EXPECT_EQ(schedule.GetWait() > 1000, true);
    std::this_thread::sleep_for(std::chrono::milliseconds(250));
    schedule.Add(schedule.TakeOrder(), reader.Read(2), *converter);
    EXPECT_EQ(Show(), 2) << "else nothing is seen at all";
    DecodeAll();
    EXPECT_GE(Show(), 6);
    Pass(5.5);
    EXPECT_TRUE(schedule.TakeEnd()) << "the time has not waited";
    EXPECT_FALSE(schedule.TakeEnd()) << "it is told once";
}

TEST_F(Schedule, GoesOnWhenTheRangeChangesWhileItsEndIsDecodedAlready)
{
    SetRange(0, 3, true);
    schedule.Play(1, 0);
    DecodeAll(); // two laps
    EXPECT_EQ(Show(), 0);
    Pass(2.5);
    EXPECT_EQ(Show(), 2);
    const FilmSchedule::Order overtaken = schedule.TakeOrder();
    SetRange(0, 6, true);
    schedule.LeaveOut(overtaken);
    schedule.Add(overtaken, reader.Read(0), *converter);
    for (const int frame : {3, 4, 5, 6, 0, 1}) {
        DecodeAll();
        Pass(1);
        EXPECT_EQ(Show(), frame);
    }
    SetRange(0, 6, false);
    PlayToTheEnd();
    EXPECT_EQ(schedule.GetPicture().frame, 6);
}

/// The card asks for the sound before the picture is shown.
TEST_F(Schedule, IsHeardFromTheFirstMomentOfAFrame)
{
    constexpr int rate = 48000;
    ASSERT_TRUE(MakeFilm(home / "b.mov", {.frames = 12,
                                          .encoding = "-c:v mpeg4 -c:a pcm_s16le",
                                          .sound = "-f lavfi -i aevalsrc=0.5:s=48000"}));
    film.sound = std::make_unique<MovieSound>(*film.clock, rate);
    MovieReader heard{1};
    std::unique_ptr<SoundDecoder> decoder;
    heard.onSound = [&](const AVPacket& packet) {
        if (decoder)
            decoder->Decode(packet, heard.GetPassage(),
                            [&](SoundChunk chunk) { film.sound->Add(std::move(chunk)); });
    };
    ASSERT_TRUE(heard.Open(home / "b.mov", {}));
    decoder = std::make_unique<SoundDecoder>(*heard.GetFile().GetSound(), 0, rate);
    heard.Rest();
    schedule.Play(0, 3);
    schedule.Add(schedule.TakeOrder(), heard.Seek(3), *converter);
    while (heard.ReadAhead()) {
    }
    EXPECT_EQ(Show(), 3);
    const auto findSound = [&] {
        std::vector<int16_t> samples(2 * rate / 5);
        film.sound->Fill(samples.data(), rate / 5, film.clock->GetTime());
        const auto found = std::ranges::find_if(samples, [](int16_t sample) { return sample != 0; });
        return found == samples.end() ? -1 : static_cast<int>(found - samples.begin()) / 2;
    };
    EXPECT_EQ(findSound(), -1);
    schedule.Play(2, 3);
    EXPECT_EQ(findSound(), -1);
    schedule.Play(0, 3);
    schedule.Play(1, 3);
    EXPECT_NEAR(findSound(), film.sound->GetLongestWay() * rate / 1000, rate / 50);

    const auto decodeNext = [&] {
        const FilmSchedule::Order order = schedule.TakeOrder();
        schedule.Add(order, heard.Read(order.frame), *converter);
    };
    // The beginning of the next lap is decoded too late.
    SetRange(3, 4, true);
    decodeNext();
    Pass(2.2);
    decodeNext();
    EXPECT_EQ(findSound(), -1) << "it waits for its picture";
    EXPECT_EQ(Show(), 3);
    EXPECT_GE(findSound(), 0);

    // The next lap comes from what the reader has kept.
    while (schedule.HasOrder())
        decodeNext();
    Pass(2.2);
    EXPECT_EQ(findSound(), 0);
    SetWatchedByOthers(true);
    schedule.Play(1, 10);
    EXPECT_EQ(findSound(), -1) << "the picture is still to come";
}

// -- Orders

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

/// Else the picture would stand still for as long as the film was late.
TEST_F(Schedule, WhoPausesALateFilmPlaysOnFromThePictureThatIsSeen)
{
    schedule.Play(1, 0);
    Decode();
    EXPECT_EQ(Show(), 0);
    schedule.Add(schedule.TakeOrder(), reader.Read(9), *converter); // where the film should be by now
    schedule.Play(0, 0);
    schedule.Play(1, 0);
    Decode();
    EXPECT_EQ(Show(), 0);
    Decode();
    Pass(1.05);
    EXPECT_EQ(Show(), 1);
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
    EXPECT_EQ(Show(), 7);
    Decode();
    Pass(1.1);
    EXPECT_EQ(Show(), 8);
    schedule.JumpToGoOn(schedule.TakeOrder());
    EXPECT_EQ(Decode().frame, 8) << "from where it is by now";
}

/// Somebody drags the playhead while the film plays: each frame that comes is seen, and the last wish counts.
TEST_F(Schedule, AFrameThatIsNoLongerWantedIsSeenOnTheWay)
{
    schedule.Play(1, 3);
    const FilmSchedule::Order former = schedule.TakeOrder();
    schedule.GoTo(7);
    schedule.Add(former, reader.Read(3), *converter);
    EXPECT_EQ(Show(), 3);
    Pass(2);
    EXPECT_EQ(schedule.GetCurrentFrame(), 7);
    EXPECT_EQ(Decode().frame, 7);
}

TEST_F(Schedule, ADamagedBeginningOfALoopDoesNotStopIt)
{
    SetRange(4, 8, true);
    schedule.Play(1, 8);
    Decode();
    EXPECT_EQ(Show(), 8);
    schedule.Add(schedule.TakeOrder(), reader.Read(3), *converter); // the nearest one
    schedule.Add(schedule.TakeOrder(), reader.Read(5), *converter);
    for (const int frame : {3, 5}) {
        Pass(1.1);
        EXPECT_EQ(Show(), frame);
    }
}

TEST_F(Schedule, ADamagedPlaceIsPassedInBothDirections)
{
    for (const auto& [speed, begin] : {std::pair(1.0f, 2), std::pair(-1.0f, 8)}) {
        schedule.Play(speed, begin);
        Decode();
        EXPECT_EQ(Show(), begin);
        for (const int step : {1, 2}) { // instead of these frames comes the one before the damage
            const FilmSchedule::Order order = schedule.TakeOrder();
            EXPECT_EQ(order.frame, begin + step * (speed > 0 ? 1 : -2));
            schedule.Add(order, reader.Seek(begin), *converter);
        }
        const int next = begin + 3 * (speed > 0 ? 1 : -2);
        schedule.Add(schedule.TakeOrder(), reader.Seek(next), *converter);
        Pass(3.1);
        EXPECT_EQ(Show(), next);
    }
}

/// Looking for them takes long. Who is alone would look for them for ever if the time waited for each.
TEST_F(Schedule, DamagedFramesAreNotWaitedFor)
{
    schedule.Play(-1, 10);
    Decode();
    EXPECT_EQ(Show(), 10);
    Pass(2.5);
    schedule.Add(schedule.TakeOrder(), reader.Seek(10), *converter);
    Show();
    Pass(3.6);
    EXPECT_TRUE(schedule.TakeEnd());
}

TEST_F(Schedule, ADamagedEndOfALoopDoesNotStopIt)
{
    SetRange(4, 8, true);
    for (const auto& [speed, begin, nearest, next] :
         {std::tuple(1.0f, 6, 10, 4), std::tuple(-1.0f, 6, 1, 8)}) {
        schedule.Play(speed, begin);
        Decode();
        EXPECT_EQ(Show(), begin);
        schedule.Add(schedule.TakeOrder(), reader.Seek(nearest), *converter); // behind the range
        schedule.Add(schedule.TakeOrder(), reader.Seek(next), *converter);
        Pass(3.1);
        EXPECT_EQ(Show(), next);
    }
}

TEST_F(Schedule, WhatCannotBeReadIsMissedForItsTime)
{
    schedule.Play(1, 0);
    Decode();
    Show();
    schedule.Add(schedule.TakeOrder(), {}, *converter); // its drive is gone, but the others play on
    Pass(11);
    EXPECT_FALSE(schedule.TakeEnd());
    Pass(1);
    EXPECT_TRUE(schedule.TakeEnd());

    SetRange(0, 11, true);
    schedule.Play(1, 5);
    Decode();
    schedule.Add(schedule.TakeOrder(), {}, *converter);
    EXPECT_EQ(Decode().frame, 0) << "the next lap may come all the same";
    for (const float speed : {1.0f, -1.0f}) {
        schedule.Play(speed, 6);
        Decode();
        Show();
        for (int attempt = 0; attempt < 2 && schedule.HasOrder(); ++attempt)
            schedule.Add(schedule.TakeOrder(), {}, *converter);
        EXPECT_FALSE(schedule.HasOrder()) << "it would be tried without a pause";
        schedule.SetSpeed(0);
        schedule.Play(speed, 6);
        EXPECT_TRUE(schedule.HasOrder()) << "the drive may be back";
    }
}

/// A colleague plays on from another frame. It is over when it is for the others.
TEST_F(Schedule, TheTimeOfAFrameThatCannotBeReadGoesOnFromThere)
{
    for (const auto& [speed, seen, wanted] : {std::tuple(1.0f, 11, 6), std::tuple(-1.0f, 0, 11)}) {
        RestAt(seen);
        schedule.Play(speed, wanted);
        schedule.Add(schedule.TakeOrder(), {}, *converter);
        Pass(5.5);
        EXPECT_FALSE(schedule.TakeEnd()) << "the others would be told of it";
        Pass(0.6);
        EXPECT_TRUE(schedule.TakeEnd());
    }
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

    schedule.Play(1, 9);
    schedule.LeaveOut(schedule.TakeOrder());
    Pass(3.1);
    EXPECT_TRUE(schedule.TakeEnd()) << "it is not waited for";
}

// -- Frames at hand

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
    Show();
    for (const int frame : {1, 5}) // the player was late
        schedule.Add(schedule.TakeOrder(), reader.Read(frame), *converter);
    Pass(5.5);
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
    EXPECT_EQ(Show(), 5);
    schedule.Add(schedule.TakeOrder(), {}, *converter); // its drive is gone
    schedule.Play(0, 2);
    EXPECT_FALSE(schedule.HasOrder());
    EXPECT_EQ(Show(), 2);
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
    Pass(1.05);
    EXPECT_EQ(Show(), 2);
    schedule.SetSpeed(0);
    EXPECT_FALSE(RestAt(1));
    EXPECT_TRUE(RestAt(2));
}

TEST_F(Schedule, InAPauseWhatFollowsIsTheNextFrameAndNotTheNextLap)
{
    SetRange(0, 3, true);
    schedule.Play(1, 0);
    DecodeAll();
    Show();
    schedule.SetSpeed(0);
    for (const int frame : {1, 2, 3, 4, 5, 4, 3, 2})
        EXPECT_TRUE(RestAt(frame)) << frame;
}

TEST_F(Schedule, WhoGoesBackFromTheEndIsHelpedToStepBackFurther)
{
    schedule.Play(1, 0);
    PlayToTheEnd();
    schedule.Play(0, 10);
    DecodeAll();
    EXPECT_TRUE(schedule.MaySoonStepBack());
}

TEST_F(Schedule, OfALargeFilmOnlyTheShownFrameStaysForWhoIsAlone)
{
    for (const auto& [isLarge, isWatchedByOthers] :
         {std::pair(false, false), std::pair(true, false), std::pair(true, true)}) {
        film.isLarge = isLarge;
        SetWatchedByOthers(isWatchedByOthers);
        schedule.GoTo(0);
        int ahead = 0;
        for (; schedule.HasOrder(); ++ahead)
            Decode();
        EXPECT_EQ(ahead, isLarge ? 1 : 8);
        Show();
        const std::weak_ptr<const void> first = schedule.GetPicture().memory;
        RestAt(1);
        EXPECT_EQ(first.expired(), isLarge && !isWatchedByOthers);
        const std::weak_ptr<const void> second = schedule.GetPicture().memory;
        schedule.Clear();
        EXPECT_TRUE(first.expired());
        EXPECT_TRUE(second.expired());
    }
}

TEST_F(Schedule, WhoWatchesAnEnormousFilmWithOthersKeepsFewerFrames)
{
    film.isLarge = true;
    converter = std::make_unique<FrameConverter>(FrameConverter::Options{7680, 4320});
    SetWatchedByOthers(true);
    std::vector<std::weak_ptr<const void>> shown;
    for (int frame = 0; frame < 4; ++frame) {
        RestAt(frame);
        shown.push_back(schedule.GetPicture().memory);
        Decode();
    }
    EXPECT_TRUE(shown[0].expired());
    EXPECT_FALSE(shown[1].expired());
}

} // namespace
