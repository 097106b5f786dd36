#include "widgets/media/FilmSchedule.h"

#include "tests/widgets/media/TestFilm.h"
#include "widgets/media/FrameConverter.h"
#include "widgets/media/MediaFFMpeg.h"
#include "widgets/media/MovieSound.h"

#include <algorithm>
#include <chrono>
#include <functional>
#include <future>
#include <optional>
#include <thread>
#include <utility>

namespace
{

/// A film of 12 frames whose threads are the test itself. It also moves the clock.
class Schedule : public testing::Test
{
protected:
    using Kind = FilmSchedule::Order::Kind;
    static constexpr double oneFrame = 2000; // ms: the machine may be busy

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
            schedule.Add(order, Read(order.frame), *converter);
        return order;
    }
    MovieFrame Read(int frame)
    {
        MovieFrame found = reader.Read(frame);
        found.way += wayToFilm;
        return found;
    }
    /// A decoder that gives something else.
    void Bring(MovieFrame frame) { schedule.Add(schedule.TakeOrder(), frame, *converter); }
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
    /// What is on the screen by now, also when that is no new frame.
    int Look()
    {
        EXPECT_TRUE(WaitFor([&] {
            schedule.ShowDue();
            return schedule.GetWait() > 1.5;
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
    int wayToFilm = 0; ///< as in the middle of a longer one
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

/// Their pictures would stay apart by what one card takes longer than the other.
TEST_F(Schedule, WithOthersAFilmBeginsAtOneMomentWhateverTheSoundCardTakes)
{
    ASSERT_FALSE(RestAt(3));
    const auto measureStart = [&](int rate) {
        film.sound = std::make_unique<MovieSound>(*film.clock, rate);
        double least = oneFrame; // the machine may be busy
        for (int turn = 0; turn < 5; ++turn) {
            schedule.Play(0, 3);
            const double before = film.clock->GetTime();
            schedule.Play(1, 3);
            least = std::min(least, film.clock->GetTime() + schedule.GetWait() - oneFrame - before);
        }
        return least;
    };
    for (const bool isAlone : {true, false}) {
        SetWatchedByOthers(!isAlone);
        const double shortWay = measureStart(48000),
                     longWay = measureStart(52000); // which takes twice as much
        EXPECT_GT(shortWay, 40);
        EXPECT_EQ(longWay - shortWay > 20, isAlone) << shortWay << " " << longWay;
    }
}

/// However late that is: nothing is left out behind a cut, where a film is opened and read from its
/// beginning.
TEST_F(Schedule, WhoIsAloneAlsoWaitsForTheFirstPictureBehindACut)
{
    schedule.Play(1, 0);
    Decode();
    Show();
    const FilmSchedule::Order first = schedule.TakeOrder();
    Pass(3.5);
    MovieFrame frame = reader.Read(1);
    ++frame.passage;
    schedule.Add(first, frame, *converter);
    EXPECT_EQ(Show(), 1);
    EXPECT_EQ(schedule.TakeOrder().skipTo, -1);
}

/// What lies before a key frame comes late, and then all of it at once.
TEST_F(Schedule, WhoPlaysBackwardsAloneAlsoWaitsForWhatTakesLongToDecode)
{
    for (const bool isAlone : {true, false}) {
        SetWatchedByOthers(!isAlone);
        schedule.Play(-1, 11);
        Decode();
        EXPECT_EQ(Show(), 11);
        const FilmSchedule::Order late = schedule.TakeOrder();
        Pass(20);
        EXPECT_EQ(schedule.TakeEnd(), !isAlone);
        if (!isAlone)
            break;
        schedule.Add(late, Read(9), *converter);
        EXPECT_FALSE(schedule.TakeEnd());
        for (const int frame : {9, 7, 5}) {
            EXPECT_EQ(Show(), frame);
            Decode();
            Pass(1.05);
        }
        EXPECT_EQ(Show(), 3);
        schedule.LeaveOut(schedule.TakeOrder()); // the last one
        Pass(3);
        EXPECT_TRUE(schedule.TakeEnd());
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

/// Its first frames are seen from memory while the decoder comes, also those from before it was played.
TEST_F(Schedule, ALoopBeginsInTimeFarBehindAKeyFrame)
{
    wayToFilm = 8;
    film.framesAhead = 2;
    SetRange(4, 9, true);
    for (const bool isAlone : {true, false}) {
        SetWatchedByOthers(!isAlone);
        EXPECT_FALSE(RestAt(4));
        schedule.Play(1, 4);
        Pass(0.2);
        std::optional<FilmSchedule::Order> slow;
        for (int step = 0; step < 18; ++step) {
            const int frame = 4 + step % 6;
            while (!slow && schedule.HasOrder()) {
                const FilmSchedule::Order order = schedule.TakeOrder();
                if (order.kind == Kind::Loop)
                    slow = order;
                else
                    schedule.Add(order, Read(order.frame), *converter);
            }
            EXPECT_EQ(Look(), frame) << step;
            if (slow && frame == 7)
                schedule.Add(*slow, Read(slow->frame), *converter);
            if (frame == 7)
                slow.reset();
            Pass(1);
        }
        schedule.Clear();
    }
}

TEST_F(Schedule, AShortLoopFarBehindAKeyFrameIsDecodedOnce)
{
    wayToFilm = 40;
    film.framesAhead = 2;
    SetWatchedByOthers(true);
    SetRange(4, 7, true);
    EXPECT_FALSE(RestAt(4));
    schedule.Play(1, 4);
    Pass(0.2);
    const auto lookAgain = [&] {
        EXPECT_TRUE(WaitFor([&] {
            while (schedule.HasOrder())
                EXPECT_NE(Decode().kind, Kind::Loop);
            schedule.ShowDue();
            return !schedule.HasOrder() && schedule.GetWait() > 1.5;
        }));
        return schedule.GetPicture().frame;
    };
    for (int step = 0; step < 12; ++step, Pass(1))
        EXPECT_EQ(lookAgain(), 4 + step % 4);
    Pass(4001); // the computer has slept
    EXPECT_EQ(lookAgain(), 5);
    SetRange(4, 9, true);
    const auto expectFrames = [&](const std::vector<int>& frames) {
        for (const int frame : frames) {
            Pass(1);
            DecodeAll();
            EXPECT_EQ(Look(), frame);
        }
    };
    expectFrames({6, 7, 8, 9, 4});
    SetRange(4, 5, true);
    expectFrames({5, 4, 5, 4, 5});
}

/// What is kept of the next lap is not decoded then.
TEST_F(Schedule, WhoIsLateAtTheEndOfALoopBeginsTheNextLapInTime)
{
    wayToFilm = 8;
    film.framesAhead = 2;
    SetWatchedByOthers(true);
    SetRange(4, 9, true);
    EXPECT_FALSE(RestAt(4));
    schedule.Play(1, 4);
    Pass(0.2);
    for (const int frame : {4, 5, 6}) {
        EXPECT_EQ(Look(), frame);
        if (frame < 6)
            Decode();
        Pass(1);
    }
    EXPECT_EQ(Look(), 7);
    const FilmSchedule::Order late = schedule.TakeOrder();
    EXPECT_EQ(late.frame, 8);
    Pass(4);
    schedule.Add(late, Read(8), *converter);
    EXPECT_EQ(schedule.TakeOrder().frame, 8);
    EXPECT_EQ(Look(), 5);
}

/// Most play from the end of the range, which they have just set.
TEST_F(Schedule, ALoopIsLateInItsFirstLapAtMost)
{
    wayToFilm = 8;
    film.framesAhead = 2;
    SetWatchedByOthers(true);
    SetRange(4, 9, true);
    EXPECT_FALSE(RestAt(9));
    schedule.Play(1, 9);
    Pass(0.2);
    std::optional<FilmSchedule::Order> slow; // the way to the beginning
    const auto decode = [&] {
        while (!slow && schedule.HasOrder()) {
            const FilmSchedule::Order order = schedule.TakeOrder();
            if (order.kind == Kind::Loop)
                slow = order;
            else
                schedule.Add(order, Read(order.frame), *converter);
        }
    };
    for (const int frame : {9, 9, 9, 6, 7, 8, 9, 4, 5, 6, 7, 8, 9, 4}) {
        if (slow && (frame == 6 || frame == 7)) {
            schedule.Add(*slow, Read(slow->frame), *converter);
            slow.reset();
        }
        EXPECT_TRUE(WaitFor([&] {
            decode();
            schedule.ShowDue();
            return (slow || !schedule.HasOrder()) && schedule.GetWait() > 1.5;
        }));
        EXPECT_EQ(schedule.GetPicture().frame, frame);
        Pass(1);
    }
}

/// By the time they are in the next lap, and the decoder still comes from the last one. The picture would
/// stand still until the time came there again.
TEST_F(Schedule, WhoEndsALoopBetweenTwoLapsSeesTheFilmGoOn)
{
    struct Case {
        int begin; ///< the film has been played from there
        int first, last;
        bool looping;
    };
    for (const Case& each : {Case{4, 0, 11, true}, Case{4, 4, 9, false}, Case{4, 0, 9, true},
                             Case{7, 0, 11, true}}) { // the beginning of the loop has not been seen yet
        wayToFilm = 20;
        schedule.Clear();
        SetWatchedByOthers(true);
        film.framesAhead = 1;
        SetRange(4, 9, true);
        schedule.Play(1, each.begin);
        DecodeAll();
        EXPECT_EQ(Show(), each.begin);
        Pass(0.2);
        for (int frame = each.begin; frame < 11; ++frame) { // the last one is that of the next lap
            if (frame < 9)
                DecodeAll();
            Pass(1);
            Look();
        }
        SetRange(each.first, each.last, each.looping);
        DecodeAll();
        Look();
        Pass(1);
        DecodeAll();
        EXPECT_EQ(Look(), 6) << each.begin << " " << each.first << " " << each.last;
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
    Pass(1.1);
    EXPECT_EQ(Look(), 5);
    Pass(4.7);
    EXPECT_EQ(Look(), 4) << "of the next lap";
    DecodeAll();
    Pass(5);
    EXPECT_EQ(Look(), 4);
    Pass(0.3);
    EXPECT_EQ(Look(), 5) << "the time waits only for what is decoded late";
}

TEST_F(Schedule, WhoBeginsOutsideOfTheRangeComesIntoIt)
{
    SetRange(4, 8, true);
    for (const auto& [speed, begin, next] : {std::tuple(1.0f, 10, 4), std::tuple(-1.0f, 1, 8)}) {
        schedule.Play(speed, begin);
        DecodeAll();
        EXPECT_EQ(Show(), begin);
        Pass(1.1);
        EXPECT_EQ(Show(), next);
    }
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

/// It goes on from what is due by now, and is in time again.
TEST_F(Schedule, WhoIsLateFindsTheFrameThatIsDue)
{
    SetWatchedByOthers(true);
    SetRange(0, 11, true);
    struct Case {
        float speed;
        int begin;
        double late;
        Kind kind;
        int frame, skipTo, next;
    };
    for (const Case& each :
         {Case{1, 0, 1.5, Kind::Next, 1, -1, 2}, // its own time has not passed
          Case{1, 0, 12 * 3 + 5.5, Kind::Next, 1, 5, 6}, Case{1, 7, 7.5, Kind::Loop, 2, -1, 3},
          Case{-1, 10, 3.1, Kind::Loop, 4, -1, 2}, Case{-1, 3, 3.1, Kind::Loop, 9, -1, 7}}) {
        schedule.Clear();
        schedule.Play(each.speed, each.begin);
        Decode();
        EXPECT_EQ(Show(), each.begin);
        Pass(each.late);
        const FilmSchedule::Order late = schedule.TakeOrder();
        EXPECT_EQ(late.kind, each.kind) << each.begin;
        EXPECT_EQ(late.frame, each.frame) << each.begin;
        EXPECT_EQ(late.skipTo, each.skipTo) << each.begin;
        schedule.Add(late, reader.Seek(std::max(late.frame, late.skipTo)), *converter);
        const FilmSchedule::Order next = schedule.TakeOrder();
        EXPECT_EQ(next.kind, Kind::Next) << each.begin;
        EXPECT_EQ(next.frame, each.next) << each.begin;
        EXPECT_EQ(next.skipTo, -1) << each.begin;
    }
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
    ASSERT_TRUE(MakeFilm(home / "b.mov", {.frames = 48,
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
    const auto decodeAll = [&] {
        while (schedule.HasOrder()) {
            const FilmSchedule::Order order = schedule.TakeOrder();
            schedule.Add(order, heard.Read(order.frame), *converter);
        }
    };
    decodeAll();
    const auto findSound = [&] {
        std::vector<int16_t> samples(2 * rate / 5);
        film.sound->Fill(samples.data(), 0, film.clock->GetTime() + 1e6); // it begins anew after a long pause
        film.sound->Fill(samples.data(), rate / 5, film.clock->GetTime());
        const auto found = std::ranges::find_if(samples, [](int16_t sample) { return sample != 0; });
        return found == samples.end() ? -1 : static_cast<int>(found - samples.begin()) / 2;
    };
    EXPECT_EQ(findSound(), -1);
    schedule.Play(2, 3);
    EXPECT_LE(schedule.GetWait(), oneFrame / 2) << "there is no sound to wait for";
    EXPECT_EQ(findSound(), -1);
    schedule.Play(0, 3);
    schedule.SetSettled(true, 70, 71); // of another film of a sequence
    for (const int frame : {3, 4}) {   // on the screen, and waiting for it
        schedule.Play(1, frame);
        EXPECT_NEAR(findSound(), film.sound->GetLongestWay() * rate / 1000, rate / 50) << frame;
        Pass(0.5);
    }

    // The beginning of the next lap is decoded too late.
    EXPECT_EQ(Show(), 4);
    SetRange(3, 4, true);
    Pass(1.2);
    const FilmSchedule::Order lap = schedule.TakeOrder();
    schedule.Add(lap, heard.Read(lap.frame), *converter);
    EXPECT_EQ(findSound(), -1) << "it waits for its picture";
    EXPECT_EQ(Show(), 3);
    EXPECT_GE(findSound(), 0);

    // The next lap comes from what the reader has kept.
    decodeAll();
    Pass(2.2);
    EXPECT_EQ(findSound(), 0);

    schedule.Play(1, 0);
    EXPECT_EQ(findSound(), -1) << "the picture is still to come";
    const FilmSchedule::Order jump = schedule.TakeOrder();
    schedule.TakeRange();
    EXPECT_EQ(findSound(), -1);
    schedule.Add(jump, heard.Seek(0), *converter);
    while (heard.ReadAhead()) {
    }
    EXPECT_EQ(Show(), 0);
    Pass(0.3);
    EXPECT_EQ(findSound(), 0);
    SetRange(0, 0, false);
    Pass(0.9);
    EXPECT_EQ(findSound(), -1) << "the range has ended";

    SetRange(0, 11, false);
    schedule.Play(1, 0);
    decodeAll();
    schedule.TakeRange();
    Pass(4.5);
    EXPECT_EQ(Show(), 4);
    decodeAll();
    EXPECT_EQ(findSound(), -1) << "its sound is over; the last of it is not repeated with each frame";
}

// -- Orders

TEST_F(Schedule, WhoPausesIsHelpedToStepBackButNotAtTheEnd)
{
    schedule.Play(1, 0); // at once: the first frame has not been decoded yet
    PlayToTheEnd();
    EXPECT_FALSE(schedule.HasOrder()) << "there is no next lap";
    schedule.SetSpeed(0);
    schedule.GoTo(11); // as the others are told to
    EXPECT_FALSE(schedule.MaySoonStepBack());
    EXPECT_TRUE(schedule.IsSettling()) << "what was decoded for steps back is still to be given up";
    EXPECT_EQ(schedule.GetCurrentFrame(), 11);

    schedule.Play(1, 3);
    EXPECT_EQ(Decode().kind, Kind::Jump);
    schedule.SetSpeed(0);
    schedule.GoTo(3); // as the others are told to
    EXPECT_TRUE(schedule.MaySoonStepBack());
    schedule.SetSettled(false, 0, 0);
    EXPECT_TRUE(schedule.IsSettling());
    schedule.SetSettled(true, 0, 0);
    EXPECT_FALSE(schedule.IsSettling());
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
    EXPECT_TRUE(schedule.IsOvertaken(next));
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
    for (const bool isDecoding : {false, true}) { // the wanted one
        RestAt(0);
        schedule.Play(1, 9);
        const FilmSchedule::Order former = schedule.TakeOrder();
        EXPECT_EQ(schedule.GetCurrentFrame(), 9) << "a step begins there";
        schedule.GoTo(5);
        schedule.Add(former, reader.Read(9), *converter);
        const FilmSchedule::Order wanted = isDecoding ? schedule.TakeOrder() : FilmSchedule::Order();
        EXPECT_EQ(Show(), 9);
        Pass(2);
        EXPECT_EQ(schedule.GetCurrentFrame(), 5);
        schedule.Add(isDecoding ? wanted : schedule.TakeOrder(), reader.Read(5), *converter);
        EXPECT_EQ(Show(), 5);
        DecodeAll();
        Pass(1.1);
        EXPECT_EQ(Show(), 6);
    }
}

/// Else somebody who drags the playhead sees nothing until they stop.
TEST_F(Schedule, AJumpIsGivenUpForANewerOneWhileThePictureMovesOn)
{
    schedule.GoTo(9);
    const FilmSchedule::Order former = schedule.TakeOrder();
    schedule.SetSpeed(0);
    EXPECT_FALSE(schedule.HasOrder()) << "a pause in a pause is no newer wish";
    schedule.ShowNow(0, {});
    EXPECT_FALSE(schedule.IsOvertaken(former));
    schedule.GoTo(5);
    EXPECT_FALSE(schedule.IsOvertaken(former)) << "nothing has been shown for long";
    ASSERT_TRUE(WaitFor([&] { // on a busy machine, the pause may be over
        RestAt(0);
        schedule.GoTo(10);
        const FilmSchedule::Order next = schedule.TakeOrder();
        const bool isWanted = !schedule.IsOvertaken(next);
        schedule.GoTo(11);
        return isWanted && schedule.IsOvertaken(next);
    }));
}

TEST_F(Schedule, WhatWaitedForTheScreenIsForgottenInAJump)
{
    SetWatchedByOthers(true);
    schedule.Play(1, 0);
    DecodeAll();
    Show();
    schedule.GoTo(11);
    Pass(2);
    EXPECT_FALSE(schedule.ShowDue());
    schedule.SetSpeed(0);
    for (const int wish : {99, -3}) {
        schedule.GoTo(wish);
        EXPECT_EQ(schedule.TakeOrder().frame, wish > 0 ? 11 : 0);
    }
}

TEST_F(Schedule, WhoGoesBackBeforeTheNextFrameIsThereStaysWhereHeIs)
{
    RestAt(3);
    schedule.GoTo(4);
    schedule.GoTo(3);
    DecodeAll();
    EXPECT_EQ(Show(), 3);
    schedule.GoTo(0);
    const FilmSchedule::Order former = schedule.TakeOrder();
    schedule.GoTo(3);
    schedule.Add(former, reader.Read(0), *converter);
    DecodeAll();
    EXPECT_EQ(Show(), 3);
}

/// Somebody plays and a colleague pauses within milliseconds, wherever the decoder and the screen are in
/// their work.
TEST_F(Schedule, APauseHoldsInWhateverOrderTheThreadsCome)
{
    std::vector<MovieFrame> frames;
    for (int frame = 0; frame < film.frameCount; ++frame)
        frames.push_back(reader.Read(frame));
    std::optional<FilmSchedule::Order> order;
    const auto begin = [&] {
        if (!order && schedule.HasOrder())
            order = schedule.TakeOrder();
    };
    const auto finish = [&] {
        if (order)
            schedule.Add(*order, frames[std::max(order->frame, order->skipTo)], *converter);
        order.reset();
    };
    const std::pair<std::string, std::function<void()>> steps[] = {
        {"begin ", begin},
        {"finish ", finish},
        {"show ", [&] { schedule.ShowDue(); }},
        {"play ", [&] { schedule.Play(1, 8); }},
    };
    for (int number = 0; number < 4 * 4 * 4 * 4 * 4; ++number) {
        schedule.Clear();
        schedule.GoTo(3);
        std::string done;
        for (int rest = number, count = 0; count < 5; ++count, rest /= 4) {
            steps[rest % 4].second();
            done += steps[rest % 4].first;
        }
        schedule.Play(0, 3);
        for (finish(); schedule.HasOrder(); finish())
            begin();
        ASSERT_EQ(Look(), 3) << done;
        ASSERT_EQ(schedule.GetCurrentFrame(), 3) << done;
    }
}

/// A large film's first frame comes in another way, before the decoder is ready.
TEST_F(Schedule, AnEarlyPictureIsOnlySeenWhereItIsWanted)
{
    const MediaFrameBuffer picture = converter->Convert(0, reader.Read(0).picture);
    schedule.GoTo(0);
    EXPECT_FALSE(schedule.ShowEarly(0, {}));
    EXPECT_FALSE(schedule.ShowEarly(1, picture));
    EXPECT_TRUE(schedule.ShowEarly(0, picture));
    EXPECT_EQ(schedule.GetPicture().memory, picture.memory);
    Decode();
    EXPECT_FALSE(schedule.ShowEarly(0, picture)) << "it is there";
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

/// What is decoded in place of damaged frames may lie before what is seen by then, or behind its own place.
TEST_F(Schedule, ADamagedPlaceNeverLeadsBack)
{
    for (const auto& [speed, begin, step] : {std::tuple(1.0f, 2, 1), std::tuple(-1.0f, 10, -2)}) {
        schedule.Play(speed, begin);
        Decode();
        EXPECT_EQ(Show(), begin);
        Decode();
        Bring(reader.Seek(begin));
        Bring(reader.Seek(begin + 4 * step));
        EXPECT_EQ(schedule.TakeOrder().frame, begin + 5 * step);
        for (const int frame : {1, 1, 1, 4}) {
            Pass(1.01);
            EXPECT_EQ(Look(), begin + frame * step);
        }
    }
}

/// Then nothing would be shown any more.
TEST_F(Schedule, AStandInBehindTheEndOfAShorterRangeIsNotWaitedFor)
{
    for (const bool isPaused : {false, true}) {
        SetRange(0, 11, true);
        schedule.Play(1, 2);
        Decode();
        EXPECT_EQ(Show(), 2);
        Bring(reader.Seek(7));
        DecodeAll();
        if (isPaused)
            schedule.SetSpeed(0);
        SetRange(0, 4, true);
        if (isPaused)
            schedule.SetSpeed(1);
        Bring(reader.Seek(7));
        DecodeAll();
        Pass(3.1);
        EXPECT_EQ(Show(), 0);
    }
}

/// Looking for them takes long. Whoever is alone would look for them for ever if the time waited for each.
TEST_F(Schedule, DamagedFramesAreNotWaitedFor)
{
    schedule.Play(-1, 10);
    Decode();
    EXPECT_EQ(Show(), 10);
    const FilmSchedule::Order damaged = schedule.TakeOrder();
    Pass(2.5);
    MovieFrame nearest = reader.Seek(9);
    ++nearest.passage;
    schedule.Add(damaged, nearest, *converter);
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
        Bring(reader.Seek(nearest)); // behind the range
        EXPECT_EQ(Decode().frame, next);
        Pass(3.1);
        EXPECT_EQ(Show(), next);
    }
}

TEST_F(Schedule, WhatCannotBeReadIsMissedForItsTime)
{
    schedule.Play(1, 0);
    Decode();
    Show();
    Pass(3);
    Bring({}); // its drive is gone, but the others play on
    Pass(8);
    EXPECT_LE(schedule.GetWait(), oneFrame) << "the end is told in time";
    EXPECT_FALSE(schedule.TakeEnd());
    Pass(1);
    EXPECT_TRUE(schedule.TakeEnd());
    schedule.SetSpeed(0);
    schedule.Play(1, 0);
    EXPECT_TRUE(schedule.HasOrder()) << "the drive may be back";
    const FilmSchedule::Order former = schedule.TakeOrder();
    schedule.GoTo(7);
    schedule.Add(former, {}, *converter);
    Pass(3);
    EXPECT_EQ(schedule.TakeOrder().frame, 7) << "who is alone still waits for it";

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

    RestAt(0);
    DecodeAll();
    schedule.LeaveOut(schedule.TakeOrder()); // nothing was ordered
    EXPECT_TRUE(RestAt(1));
    EXPECT_TRUE(schedule.HasOrder());

    schedule.Clear();
    SetRange(4, 8, true);
    schedule.Play(1, 8);
    Decode();
    EXPECT_EQ(Show(), 8);
    schedule.LeaveOut(schedule.TakeOrder()); // the beginning of the next lap
    Decode();
    Pass(2.1);
    EXPECT_EQ(Show(), 5);
}

// -- Frames at hand

/// A colleague's pause leads back to what they saw. Nothing may be missing behind it.
TEST_F(Schedule, TheLastFramesShownAreAtHandInAPause)
{
    for (int back = 1; back <= 4; ++back) {
        RestAt(0);
        for (int frame = 1; frame <= 6; ++frame)
            EXPECT_TRUE(RestAt(frame));
        for (int frame = 6 - back; frame < 12; ++frame)
            EXPECT_TRUE(RestAt(frame)) << back << " frames back";
        schedule.SetSettled(true, 0, 0);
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
    for (int frame = 3; frame <= 6; ++frame)
        RestAt(frame);
    schedule.GoTo(5);
    schedule.Play(1, 4);
    for (const int frame : {4, 5, 6, 7}) {
        EXPECT_EQ(Show(), frame);
        Pass(1.01);
    }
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
    schedule.GoTo(2);
    EXPECT_FALSE(schedule.HasOrder());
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

TEST_F(Schedule, BackwardsTheFirstFrameOfTheRangeIsTheLastOne)
{
    SetRange(2, 11, false);
    schedule.Play(-1, 11);
    PlayToTheEnd();
    EXPECT_EQ(schedule.GetPicture().frame, 2);
}

/// A jump takes longer than the frame that was left out.
TEST_F(Schedule, WhoPausesAFilmThatIsALittleLatePlaysOnAtOnce)
{
    film.timing = FrameTiming(24);
    schedule.Play(1, 0);
    Decode();
    Show();
    Bring(reader.Read(2));
    schedule.SetSpeed(0);
    schedule.Play(1, 0);
    EXPECT_NE(schedule.TakeOrder().kind, Kind::Jump);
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
        EXPECT_EQ(Show(), 0);
        const std::weak_ptr<const void> first = schedule.GetPicture().memory;
        RestAt(1);
        EXPECT_EQ(first.expired(), isLarge && !isWatchedByOthers);
        const std::weak_ptr<const void> second = schedule.GetPicture().memory;
        schedule.Clear();
        EXPECT_TRUE(first.expired());
        EXPECT_TRUE(second.expired());
        schedule.Play(1, 0);
        for (ahead = 0; schedule.HasOrder(); ++ahead)
            Decode();
        EXPECT_EQ(ahead, 8) << "while it plays";
        schedule.Clear();
    }
}

TEST_F(Schedule, WhoWatchesWithOthersKeepsAFewFrames)
{
    SetWatchedByOthers(true);
    std::vector<std::weak_ptr<const void>> shown;
    for (int frame = 0; frame < 11; ++frame) {
        RestAt(frame);
        shown.push_back(schedule.GetPicture().memory);
    }
    reader.Rest(); // it has kept some, too
    EXPECT_TRUE(shown[1].expired());
    EXPECT_FALSE(shown[2].expired());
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

/// Whoever paints holds up the windows.
TEST_F(Schedule, NobodyWaitsForPixelsThatAreNotReady)
{
    for (const bool isDriven : {false, true}) {
        schedule.Clear();
        film.isDriven = isDriven;
        film.framesAhead = 1;
        for (const int frame : {0, 1, 0}) // so the pixels of the next one are ready
            RestAt(frame);

        std::promise<void> end;
        const MovieFrame decoded = reader.Seek(5);
        const auto holdUp = [isOver = end.get_future().share(), picture = decoded.picture](const AVFrame*) {
            isOver.wait_for(std::chrono::seconds(20));
        };
        for (unsigned worker = 0; worker < 2 * std::thread::hardware_concurrency() + 8; ++worker)
            converter->Start(5, {decoded.picture.get(), holdUp});
        film.framesAhead = 8;
        schedule.Play(1, 0);
        DecodeAll();
        film.clock->SetShownFrame(2);
        Pass(2.5);
        EXPECT_TRUE(schedule.ShowDue());
        EXPECT_EQ(schedule.GetPicture().frame, 1);
        EXPECT_GT(schedule.GetWait(), 0) << "the screen's thread would ask without a pause";
        EXPECT_FALSE(schedule.ShowDue());
        schedule.GoTo(2);
        EXPECT_FALSE(schedule.ShowDue());
        end.set_value();
        EXPECT_TRUE(WaitFor([&] { return schedule.ShowDue(); }));
        EXPECT_EQ(schedule.GetPicture().frame, 2);
    }
}

/// Else a frame would be some milliseconds late whenever the sound card has moved the clock back meanwhile.
TEST_F(Schedule, AFrameIsDueALittleEarly)
{
    const auto haveNextAtHand = [&] {
        for (const int frame : {0, 1, 0})
            RestAt(frame);
    };
    haveNextAtHand();
    schedule.Play(1, 0);
    film.clock->Move(schedule.GetWait() - 0.5);
    EXPECT_TRUE(schedule.ShowDue());
    haveNextAtHand();
    schedule.GoTo(1);
    EXPECT_LE(schedule.GetWait(), 0) << "at rest, it is due at once";
}

// -- The second picture of a compare view

TEST_F(Schedule, TheComparedFilmShowsWhatTheFirstOneShows)
{
    film.isDriven = true;
    for (const auto& [first, last, speed] : {std::tuple(0, 11, 1.0f), std::tuple(4, 6, 1.0f),
                                             std::tuple(2, 9, 1.0f), std::tuple(1, 11, -1.0f)}) {
        SetRange(first, last, true);
        const int step = speed > 0 ? 1 : -2, begin = speed > 0 ? first : last;
        film.clock->SetShownFrame(begin);
        schedule.Play(speed, begin);
        int leading = begin;
        for (int moment = 0; moment < 100; ++moment) {
            for (int decoded = 0; decoded < moment % 7 && schedule.HasOrder(); ++decoded)
                Decode();
            schedule.ShowDue();
            const int steps = moment % 3; // now and then it leaves one out
            for (int passed = 0; passed < steps; ++passed)
                leading = leading == (speed > 0 ? last : first) ? begin : leading + step;
            film.clock->SetShownFrame(leading);
            ASSERT_TRUE(WaitFor([&] {
                DecodeAll();
                schedule.ShowDue();
                return schedule.GetPicture() && schedule.GetPicture().frame == leading;
            })) << leading
                << " from " << begin << " in moment " << moment;
            ASSERT_FALSE(schedule.ShowDue()) << schedule.GetPicture().frame << " in place of " << leading;
        }
    }
}

TEST_F(Schedule, TheComparedFilmHasNoTimeOfItsOwn)
{
    SetWatchedByOthers(true);
    film.isDriven = true;
    film.clock->SetShownFrame(2);
    schedule.Play(1, 3);
    EXPECT_EQ(film.clock->GetShownFrame(), 2);
    Pass(3);
    EXPECT_EQ(Decode().frame, 3);
    EXPECT_GT(schedule.GetWait(), 1e9) << "it waits to be asked";
    EXPECT_EQ(Show(), 3);
    EXPECT_EQ(film.clock->GetShownFrame(), 2);

    film.clock->SetShownFrame(6);
    schedule.JumpToGoOn(schedule.TakeOrder());
    EXPECT_EQ(Decode().frame, 6);
    const FilmSchedule::Order next = schedule.TakeOrder();
    schedule.Play(0, 1);
    schedule.JumpToGoOn(next);
    EXPECT_EQ(Decode().frame, 1);
    EXPECT_EQ(schedule.GetWait() < 1e9, true) << "at rest, it shows what it has";
    EXPECT_EQ(Show(), 1);
    DecodeAll();
    film.clock->SetShownFrame(2);
    EXPECT_FALSE(schedule.ShowDue()) << "somebody steps back, and the first film has not heard of it yet";

    film.clock->SetShownFrame(50); // the first film is longer
    film.framesAhead = 20;
    schedule.Play(1, 0);
    Decode();
    EXPECT_EQ(schedule.TakeOrder().skipTo, 11);
}

} // namespace
