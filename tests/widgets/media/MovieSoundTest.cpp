#include "widgets/media/MovieSound.h"

#include "common/foundations/Timing.h"
#include "common/preferences/Preferences.h"
#include "common/session/MovieListEntry.h"
#include "tests/widgets/media/TestScreen.h"
#include "widgets/media/FfmpegPointers.h"
#include "widgets/media/MediaFFMpeg.h"
#include "widgets/media/MovieFile.h"
#include "widgets/media/PlaybackClock.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <csignal>
#include <cstring>
#include <filesystem>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace
{

constexpr int rate = 48000;

/// A tone that rises with the time, so that each moment of it can be told from the others.
std::string GetTone(const std::string& codec)
{
    return "-f lavfi -i \"aevalsrc=0.5*sin(2*PI*(200*t+100*t*t)):s=48000:d=6\" -shortest -c:a " + codec;
}

std::vector<int16_t> ReadSamples(const std::string& path)
{
    const std::string bytes = TestHome::Slurp(path);
    std::vector<int16_t> samples(bytes.size() / 2);
    std::memcpy(samples.data(), bytes.data(), samples.size() * 2);
    return samples;
}

/// From the film's time 0 on: the sound may begin before it.
std::vector<int16_t> DecodeWithFfmpeg(const std::string& path, const std::string& target)
{
    const std::string command = "ffmpeg -nostdin -v error -copyts -i " + path +
                                " -vn -af aresample=first_pts=0 -ac 2 -ar 48000 -f s16le -y " + target;
    EXPECT_EQ(std::system(command.c_str()), 0);
    return ReadSamples(target);
}

int CountWrongAt(const std::vector<int16_t>& heard, const std::vector<int16_t>& source, int64_t offset,
                 size_t count)
{
    int wrong = 0;
    for (size_t index = 0; index < count; ++index) {
        const int64_t at = static_cast<int64_t>(index) + 2 * offset;
        const int expected =
            at >= 0 && at < static_cast<int64_t>(source.size()) ? source[static_cast<size_t>(at)] : 0;
        wrong += std::abs(heard[index] - expected) > 40;
    }
    return wrong;
}

/// How many samples (of left and right together) differ audibly from the source at that time. Some formats
/// know the time of their sound to the millisecond only.
int CountWrong(const std::vector<int16_t>& heard, const std::vector<int16_t>& source, int64_t offset)
{
    constexpr size_t beginning = 4000;
    int64_t best = offset - rate / 1000;
    for (int64_t at = best; at <= offset + rate / 1000; ++at) {
        if (CountWrongAt(heard, source, at, beginning) < CountWrongAt(heard, source, best, beginning))
            best = at;
    }
    return CountWrongAt(heard, source, best, heard.size());
}

struct SoundOfFilm : testing::TestWithParam<const char*> {
    void SetUp() override
    {
        ASSERT_TRUE(
            MakeFilm(path, {.frames = 144, .encoding = "-c:v libx264", .sound = GetTone(GetParam())}));
        ASSERT_TRUE(film.Open(path, {}));
        ASSERT_TRUE(film.GetSound());
        decoder = std::make_unique<SoundDecoder>(*film.GetSound(), 0, rate);
        source = DecodeWithFfmpeg(path, home / "source.raw");
    }
    void DecodeAll(int passage)
    {
        const PacketPointer packet(av_packet_alloc());
        film.SeekToStart();
        while (film.ReadPacket(*packet)) {
            if (packet->stream_index == film.GetSound()->index)
                decoder->Decode(*packet, passage, [&](SoundChunk chunk) { sound->Add(std::move(chunk)); });
            av_packet_unref(packet.get());
        }
    }
    void PlayFromStart(int passage) { sound->Play({{0, passage, 0}}); }
    /// What the card gets from that moment on, asking for some samples at once.
    std::vector<int16_t> Listen(double from, int count, int atOnce, double cardIsFasterBy = 1)
    {
        std::vector<int16_t> heard(static_cast<size_t>(count) * 2);
        for (int done = 0; done < count; done += atOnce) {
            const double now = from + done * 1000.0 / rate / cardIsFasterBy;
            sound->Fill(heard.data() + 2 * done, std::min(atOnce, count - done), now);
        }
        return heard;
    }

    const TestHome home;
    const std::string path = home / "a.mkv";
    MovieFile film;
    PlaybackClock clock;
    std::unique_ptr<SoundDecoder> decoder;
    std::unique_ptr<MovieSound> sound = std::make_unique<MovieSound>(clock, rate);
    std::vector<int16_t> source;
};

TEST_P(SoundOfFilm, IsHeardWithoutABreakWhateverTheCardAsksFor)
{
    for (const int atOnce : {512, 2048, 1000}) {
        sound->Close();
        decoder->Rest();
        DecodeAll(0);
        PlayFromStart(0);
        EXPECT_LE(CountWrong(Listen(1000, 3 * rate, atOnce), source, rate), 20) << atOnce;
    }
}

TEST_P(SoundOfFilm, KeepsStepWithTheClock)
{
    DecodeAll(0);
    PlayFromStart(0);
    const auto getAhead = [&] { return clock.GetTime() - Stopwatch::NowMs(); };
    const double before = getAhead();
    // The card is a little off: nothing is left out or put in, and the clock gives way.
    EXPECT_LE(CountWrong(Listen(500, rate, 1024, 1.0005), source, rate / 2), 20);
    EXPECT_GT(std::abs(getAhead() - before), 0.05);
    // After a jump of the time, the sound jumps as well, also back.
    EXPECT_LE(CountWrong(Listen(3000, rate, 1024), source, 3 * rate), 20);
    EXPECT_LE(CountWrong(Listen(1000, rate, 1024), source, rate), 20);
}

TEST_P(SoundOfFilm, BelongsToItsPassage)
{
    DecodeAll(0);
    sound->SetPlace(0, 6000);
    DecodeAll(1); // the next lap
    PlayFromStart(0);
    EXPECT_LE(CountWrong(Listen(4000, rate, 1024), source, 4 * rate), 20);
    sound->SetPlace(1, 0);
    const std::vector<int16_t> silence(2 * rate);
    EXPECT_EQ(Listen(2000, rate, 1024), silence);
    PlayFromStart(1);
    EXPECT_LE(CountWrong(Listen(1000, rate, 1024), source, rate), 20);
    sound->Play({});
    EXPECT_EQ(Listen(2000, rate, 1024), silence);
    PlayFromStart(1);
    sound->SetVolume(0);
    EXPECT_EQ(Listen(3000, rate, 1024), silence);
}

TEST_P(SoundOfFilm, IsKeptForTheBeginningOfALoop)
{
    DecodeAll(0);
    sound->Keep(0, 1000, 1040);
    sound->Keep(0, 1040, 2000);
    DecodeAll(1);
    sound->SetPlace(1, 0);
    PlayFromStart(0);
    EXPECT_LE(CountWrong(Listen(1000, rate, 1024), source, rate), 20);
    const std::vector<int16_t> silence(2 * rate);
    EXPECT_EQ(Listen(4000, rate, 1024), silence) << "the rest is over";
    sound->ForgetKept();
    sound->SetPlace(1, 0);
    EXPECT_EQ(Listen(1000, rate, 1024), silence);
}

/// At the end of a lap or a film, the next sample is the first one of what follows, and silence comes at the
/// end of all.
TEST_P(SoundOfFilm, GoesOnWithoutAGapOverLapsAndCuts)
{
    DecodeAll(0);
    DecodeAll(1);
    sound->Play({{1000, 0, 500}, {1700.3, 1, 3000}, {2400, 1, 1000}}, 3000);
    const std::vector<int16_t> heard = Listen(900, 5 * rate / 2, 1000);
    const auto cut = [&](double from, double to) {
        const auto find = [&](double moment) {
            return heard.begin() + 2 * std::lround((moment - 900) * rate / 1000);
        };
        return std::vector<int16_t>(find(from), find(to));
    };
    const auto isSilent = [](const std::vector<int16_t>& part) {
        return std::ranges::all_of(part, [](int16_t sample) { return sample == 0; });
    };
    EXPECT_TRUE(isSilent(cut(900, 1000)));
    EXPECT_LE(CountWrong(cut(1000, 1700.3), source, rate / 2), 20);
    EXPECT_LE(CountWrong(cut(1700.3, 2400), source, 3 * rate), 20);
    EXPECT_LE(CountWrong(cut(2400, 3000), source, rate), 20);
    EXPECT_TRUE(isSilent(cut(3000, 3400)));
}

INSTANTIATE_TEST_SUITE_P(Codecs, SoundOfFilm, testing::Values("aac", "flac", "pcm_s16le"),
                         [](const auto& info) { return std::string(info.param); });

/// Sound services ask for some buffers at once, and their clocks are a little off.
/// The times of cuts are rounded, and the card's samples lie anywhere between them.
TEST(MovieSound, HasNoSilentSampleAtACut)
{
    constexpr int length = rate / 2;
    constexpr double sample = 1000.0 / rate;
    const std::vector<int16_t> loud(2 * length, 10000);
    for (const double between : {0.0, 0.25, 0.49, 0.5, 0.51, 0.75}) {
        for (const double late : {-0.05, 0.0, 0.05}) {
            PlaybackClock clock;
            MovieSound sound(clock, rate);
            for (int passage = 0; passage < 2; ++passage)
                sound.Add({.samples = loud, .time = 0, .end = 500, .passage = passage});
            const double begin = 1000 - between * sample;
            sound.Play({{begin, 0, 0}, {begin + 500 + late * sample, 1, 0}});
            std::vector<int16_t> heard(2 * (2 * length - 2));
            sound.Fill(heard.data(), static_cast<int>(heard.size() / 2), 1000);
            EXPECT_EQ(std::ranges::count(heard, 0), 0) << between << " " << late;
        }
    }
}

TEST(MovieSound, IsHeardWithoutABreakByCardsOfTheirOwnPace)
{
    struct Card {
        double pace;
        int questionsAtOnce;
    };
    constexpr int seconds = 60, atOnce = 1024, questions = seconds * rate / atOnce;
    SoundChunk counted{.end = seconds * 1000.0};
    for (int sample = 0; sample < seconds * rate; ++sample)
        counted.samples.insert(counted.samples.end(), 2, static_cast<int16_t>(sample % 30000 + 1));
    for (const Card& card : {Card{1.005, 1}, {0.995, 1}, {1, 2}, {1.0002, 4}}) {
        PlaybackClock clock;
        MovieSound sound(clock, rate);
        sound.Add(counted);
        sound.Play({{1000, 0, 0}});
        const double before = clock.GetTime() - Stopwatch::NowMs();
        int breaks = 0;
        int last = 0;
        double late = 0;
        for (int question = 0; question < questions - 50; ++question) {
            std::vector<int16_t> heard(2 * atOnce);
            const int whole = question / card.questionsAtOnce * card.questionsAtOnce;
            const double now = 1000 + whole * atOnce * 1000.0 / rate / card.pace + clock.GetTime() -
                               Stopwatch::NowMs() - before;
            sound.Fill(heard.data(), atOnce, now);
            for (int sample = 0; sample < atOnce; ++sample) {
                breaks += heard[2 * sample] != last % 30000 + 1;
                last = heard[2 * sample];
            }
            late = now - 1000 - question * atOnce * 1000.0 / rate;
        }
        EXPECT_EQ(breaks, 0) << card.pace << ", " << card.questionsAtOnce;
        EXPECT_LT(std::abs(late), 50) << card.pace << ", " << card.questionsAtOnce;
    }
}

/// The samples between the first and the last one that is not silent.
std::vector<int16_t> CutSilence(const std::vector<int16_t>& samples)
{
    const auto isLoud = [](int16_t sample) { return sample != 0; };
    const auto first = std::find_if(samples.begin(), samples.end(), isLoud);
    const auto last = std::find_if(samples.rbegin(), samples.rend(), isLoud).base();
    return first < last ? std::vector<int16_t>(first - (first - samples.begin()) % 2, last)
                        : std::vector<int16_t>();
}

TEST(MovieSound, IsHeardAtNormalSpeedAlone)
{
    const TestHome home;
    setenv("SDL_AUDIODRIVER", "disk", 1);
    Preferences::GetInstance()->DisableThreadedRenderer = false;
    ASSERT_TRUE(
        MakeFilm(home / "a.ts", {.frames = 144, .encoding = "-c:v libx264", .sound = GetTone("aac")}));
    const auto record = [&](float speed) {
        const std::string target = home / "card.raw";
        std::filesystem::remove(target);
        setenv("SDL_DISKAUDIOFILE", target.c_str(), 1);
        TestScreen screen;
        MovieListEntry entry;
        MediaFFMpeg film;
        film.Open(home / "a.ts", 0, {.screen = &screen}, entry);
        film.SetVolume(128); // half of the loudest
        EXPECT_TRUE(film.HasAudio());
        EXPECT_TRUE(screen.WaitForFrame(0));
        film.Play(speed, 24);
        EXPECT_TRUE(screen.WaitFor([&] { return screen.GetLast() >= 96; }));
        film.Close();
        return CutSilence(ReadSamples(target));
    };
    EXPECT_TRUE(record(2).empty());
    const std::vector<int16_t> heard = record(1);
    ASSERT_GT(heard.size(), size_t{rate});
    // Some early piece of it is the source's sound of about the time at which the film began. Not the first
    // piece for certain: on a busy machine the card can run dry in it.
    const std::vector<int16_t> source = DecodeWithFfmpeg(home / "a.ts", home / "source.raw");
    const auto isFromSource = [&](std::vector<int16_t>::const_iterator piece) {
        const auto isNear = [](int first, int second) { return std::abs(2 * first - second) <= 40; };
        for (int64_t at = rate * 12 / 5; at < rate * 4; ++at) { // such a file begins at 1.5 seconds
            if (std::equal(piece, piece + 2000, source.begin() + 2 * at, isNear))
                return true;
        }
        return false;
    };
    ASSERT_GT(source.size(), size_t{rate} * 6);
    bool isFound = false;
    for (int begin = 200; begin < rate - 2000 && !isFound; begin += 2000)
        isFound = isFromSource(heard.begin() + begin);
    EXPECT_TRUE(isFound);
}

/// A pipe is a card that can be pulled out.
TEST(MovieSound, ComesBackWithTheCard)
{
    const TestHome home;
    std::signal(SIGPIPE, SIG_IGN);
    setenv("SDL_AUDIODRIVER", "disk", 1);
    setenv("SDL_DISKAUDIOFILE", (home / "card.raw").c_str(), 1);
    ASSERT_EQ(mkfifo((home / "card.raw").c_str(), 0600), 0);
    ASSERT_TRUE(MakeFilm(home / "a.mp4", {.frames = 48, .sound = GetTone("aac")}));
    TestScreen screen;
    MovieListEntry entry;
    MediaFFMpeg media;
    media.Open(home / "a.mp4", 0, {.screen = &screen}, entry);
    media.SetLooping(true);
    media.SetVolume(256);
    media.Play(1, 0);
    for (int card = 0; card < 2; ++card) {
        const int pipe = open((home / "card.raw").c_str(), O_RDONLY); // until the film opens it
        const auto hearsSomething = [&] {
            std::array<int16_t, 2048> samples{};
            const auto isLoud = [](int16_t sample) { return sample != 0; };
            return read(pipe, samples.data(), sizeof samples) > 0 && std::ranges::any_of(samples, isLoud);
        };
        EXPECT_TRUE(screen.WaitFor(hearsSomething)) << card;
        close(pipe);
        const size_t shown = screen.GetShown().size();
        EXPECT_TRUE(screen.WaitFor([&] { return screen.GetShown().size() > shown + 20; })) << card;
    }
}

TEST(MovieSound, DoesNotHoldThePicturesWhenItsServiceIsSilent)
{
    const TestHome home;
    setenv("SDL_AUDIODRIVER", "disk", 1);
    setenv("SDL_DISKAUDIOFILE", (home / "card.raw").c_str(), 1);
    ASSERT_EQ(mkfifo((home / "card.raw").c_str(), 0600), 0); // opening it waits for somebody who reads it
    ASSERT_TRUE(MakeFilm(home / "a.mp4", {.frames = 48, .sound = GetTone("aac")}));
    for (int film = 0; film < 2; ++film) {
        TestScreen screen;
        MovieListEntry entry;
        MediaFFMpeg media;
        media.Open(home / "a.mp4", 0, {.screen = &screen}, entry);
        EXPECT_TRUE(media.HasAudio());
        EXPECT_TRUE(screen.WaitForFrame(0));
        media.Play(1, 10);
        EXPECT_TRUE(screen.WaitFor([&] { return screen.GetLast() >= 30; }));
    }
    // The tests after this one want to hear something. It stays open until all of them are over.
    EXPECT_NE(open((home / "card.raw").c_str(), O_RDONLY | O_NONBLOCK), -1);
}

/// Editing programs write all mixes of a reel into one track, without a word which channel is which.
TEST(MovieSound, IsHeardOfATrackOfManyNamelessChannels)
{
    const TestHome home;
    const std::string samples = home.Put("tone.raw", std::string(960000, '\x20'));
    for (const char* const count : {"8", "9", "10", "12", "20"}) {
        ASSERT_TRUE(MakeFilm(home / "a.mov", {.frames = 10,
                                              .sound = "-f s16le -ar 48000 -ac " + std::string(count) +
                                                       " -i " + samples + " -c:a pcm_s16le"}));
        MovieFile film;
        ASSERT_TRUE(film.Open(home / "a.mov", {}));
        ASSERT_TRUE(film.GetSound());
        SoundDecoder decoder(*film.GetSound(), 0, rate);
        int loudest = 0;
        film.SeekToStart();
        for (const PacketPointer packet(av_packet_alloc()); film.ReadPacket(*packet);
             av_packet_unref(packet.get()))
            if (packet->stream_index == film.GetSound()->index)
                decoder.Decode(*packet, 0, [&](const SoundChunk& chunk) {
                    loudest = std::max<int>(loudest, std::ranges::max(chunk.samples));
                });
        EXPECT_GT(loudest, 1000) << count;
    }
}

/// Most sounds are shorter than what the file stores as one, and not each of them has a place of its own
/// there.
TEST(SoundOfJoinedFilms, FollowsThePictures)
{
    const TestHome home;
    const FilmOptions options{
        .frames = 100, .rate = "25", .encoding = "-c:v mpeg2video", .sound = GetTone("mp2")};
    ASSERT_TRUE(MakeFilm(home / "a.mpg", options));
    const std::string part = TestHome::Slurp(home / "a.mpg");
    MovieFile film;
    ASSERT_TRUE(film.Open(home.Put("joined.mpg", part + part), {}));
    ASSERT_EQ(film.ReadFrameStamps().size(), 200);
    film.SeekToStart();
    const double unit = av_q2d(film.GetSound()->time_base);
    double latest = 0;
    double longestStep = 0;
    for (const PacketPointer packet(av_packet_alloc()); film.ReadPacket(*packet);
         av_packet_unref(packet.get())) {
        if (packet->stream_index != film.GetSound()->index)
            continue;
        const double time = static_cast<double>(packet->pts) * unit;
        longestStep = std::max(longestStep, latest > 0 ? std::abs(time - latest) : 0);
        latest = time;
    }
    EXPECT_LT(longestStep, 0.2);
    EXPECT_GT(latest, 7.5);
}

} // namespace
