#include "widgets/media/MediaFFMpeg.h"

#include "common/foundations/Timing.h"
#include "common/preferences/Preferences.h"
#include "common/session/MovieListEntry.h"
#include "tests/support/EncryptedFile.h"
#include "tests/support/ThreadSanitizer.h"
#include "tests/widgets/media/TestScreen.h"
#include "widgets/media/ImageFile.h"
#include "widgets/media/MovieProbe.h"
#include "widgets/media/MovieReader.h"
#include "widgets/media/PlaybackClock.h"

#include <FreeImage.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <dlfcn.h>
#include <filesystem>
#include <random>
#include <sys/stat.h>
#include <unistd.h>

static std::atomic<off_t> damagedSize = -1; ///< of the file that has a damaged place in its middle

/// In place of the system's: the place cannot be read, whoever opens the file.
extern "C" ssize_t read(int file, void* buffer, size_t length)
{
    static const auto next = reinterpret_cast<decltype(&read)>(dlsym(RTLD_NEXT, "read"));
    struct stat status;
    if (damagedSize >= 0 && fstat(file, &status) == 0 && status.st_size == damagedSize) {
        const off_t begin = damagedSize / 2, at = lseek(file, 0, SEEK_CUR);
        if (at >= begin && at < begin + 4096) {
            errno = EIO;
            return -1;
        }
        if (at < begin)
            length = std::min(length, static_cast<size_t>(begin - at));
    }
    return next(file, buffer, length);
}

namespace
{

using std::chrono::milliseconds;

/// A film on a screen. Its sound has no card to go to.
class Playback : public testing::Test
{
protected:
    void SetUp() override
    {
        setenv("SDL_AUDIODRIVER", "dummy", 1);
        Preferences::GetInstance()->DisableThreadedRenderer = false;
    }

    void OpenFilm(const FilmOptions& options = {}, int frame = 0)
    {
        ASSERT_TRUE(MakeFilm(home / "a.mp4", options));
        film.Open(home / "a.mp4", frame, {&screen}, entry);
        ASSERT_TRUE(film.IsOpen());
        ASSERT_TRUE(screen.WaitForFrame(frame));
    }

    const TestHome home;
    TestScreen screen;
    MovieListEntry entry;
    MediaFFMpeg film; // ends first
};

TEST_F(Playback, EveryJumpShowsItsFrame)
{
    OpenFilm({}, 17);
    std::mt19937 random(3);
    for (int turn = 0; turn < 200; ++turn) {
        const int frame = static_cast<int>(random() % 300);
        film.SetCurrentFrame(frame);
        EXPECT_EQ(film.GetCurrentFrame(), frame);
        ASSERT_TRUE(screen.WaitForFrame(frame));
    }
    film.SetCurrentFrame(-3);
    EXPECT_EQ(film.GetCurrentFrame(), 0);
    film.SetCurrentFrame(10000);
    EXPECT_EQ(film.GetCurrentFrame(), 299);
    ASSERT_TRUE(screen.WaitForFrame(299));
}

TEST_F(Playback, ALargeFilmHasItsFirstPictureBeforeTheDecoderIsReadyAndGoesOnFromIt)
{
    screen.SetBusy(true); // no frame is taken in the usual way
    ASSERT_TRUE(MakeFilm(home / "a.mp4", {.frames = 8,
                                          .encoding = "-c:v libx264 -preset superfast",
                                          .filters = ",scale=2560:1600:flags=neighbor"}));
    film.Open(home / "a.mp4", 0, {&screen}, entry);
    ASSERT_TRUE(screen.WaitFor([&] { return screen.CountRedraws() > 0; }));
    EXPECT_EQ(ReadNumber(film.GetFrameBuffer()), 0);

    screen.SetBusy(false);
    for (const int frame : {0, 1, 2, 7}) {
        film.SetCurrentFrame(frame);
        ASSERT_TRUE(screen.WaitForFrame(frame));
    }
}

TEST_F(Playback, FramesComeInOrderAndInTime)
{
    OpenFilm({.frames = 72});
    const Stopwatch stopwatch;
    film.Play(1, 0);
    ASSERT_TRUE(screen.WaitFor([&] { return screen.CountEnds() == 1; }));
    EXPECT_GE(stopwatch.GetElapsedMs(), 2950) << "the last frame is seen as long as the others";
    const std::vector<int> shown = screen.GetShown();
    EXPECT_TRUE(std::is_sorted(shown.begin(), shown.end()));
    EXPECT_EQ(std::adjacent_find(shown.begin(), shown.end()), shown.end()) << "no frame comes twice";
    EXPECT_EQ(shown.back(), 71);
    EXPECT_EQ(film.GetCurrentFrame(), 71);
}

/// As in recordings of screens: every sixth frame here follows the one before after a fifth of a millisecond.
TEST_F(Playback, FramesThatComeNearlyAtOnceDoNotStopTheFilm)
{
    OpenFilm({.frames = 24,
              .encoding = "-c:v libx264 -bf 0 -fps_mode passthrough -enc_time_base 1/90000 "
                          "-video_track_timescale 90000",
              .filters = ",settb=1/90000,setpts='if(eq(mod(N,6),5),(N-1)*3750+18,N*3750)'"});
    film.Play(1, 0);
    ASSERT_TRUE(screen.WaitFor([&] { return screen.CountEnds() == 1; }));
    EXPECT_TRUE(screen.WaitForFrame(23));
}

TEST_F(Playback, TheRateIsKnownInALoopOfLessThanASecond)
{
    OpenFilm({.frames = 12});
    film.SetLooping(true);
    film.Play(1, 0);
    for (const bool isSecondHalf : {true, false, true, false}) {
        ASSERT_TRUE(screen.WaitFor([&] { return (screen.GetLast() >= 6) == isSecondHalf; }));
        EXPECT_EQ(film.GetPlaybackFrameRate() > 0, screen.GetShown().size() > 1);
    }
}

TEST_F(Playback, TimeGoesOnWhileThePictureIsInUse)
{
    OpenFilm();
    film.Play(1, 0);
    ASSERT_TRUE(screen.WaitFor([&] { return screen.GetLast() >= 5; }));
    screen.SetBusy(true);
    const int before = screen.GetLast();
    const double start = film.GetClock()->GetTime();
    ASSERT_TRUE(screen.WaitFor([&] { return film.GetClock()->GetTime() > start + 1500; }));
    EXPECT_EQ(screen.GetLast(), before);
    screen.SetBusy(false);
    ASSERT_TRUE(screen.WaitFor([&] { return screen.GetLast() > before; }));
    ASSERT_TRUE(screen.WaitFor([&] { return screen.GetLast() >= before + 36; })) << "left out, not caught up";
    EXPECT_LT(screen.GetShown().size(), 40u);
}

TEST_F(Playback, OtherSpeeds)
{
    OpenFilm();
    const Stopwatch watch;
    film.Play(2, 0);
    ASSERT_TRUE(screen.WaitFor([&] { return screen.GetLast() >= 72; }));
    EXPECT_GE(watch.GetElapsedMs(), 1490);
    film.Play(0, 100);
    ASSERT_TRUE(screen.WaitForFrame(100));
    EXPECT_EQ(film.GetPlaybackFrameRate(), 0);

    const size_t before = screen.GetShown().size();
    film.Play(-1, 100);
    ASSERT_TRUE(screen.WaitFor([&] { return screen.GetLast() <= 60; }));
    const std::vector<int> shown = screen.GetShown();
    EXPECT_LE(shown[before], 98);
    for (auto frame = shown.begin() + static_cast<ptrdiff_t>(before) + 1; frame != shown.end(); ++frame)
        EXPECT_LE(*frame, frame[-1] - 2) << "or earlier, on a busy machine";
    EXPECT_EQ(screen.CountEnds(), 0);
    film.SetPlaybackSpeed(3);
    ASSERT_TRUE(screen.WaitFor([&] { return screen.GetLast() >= 100; })) << "forwards from where it was";
    film.SetPlaybackSpeed(-1);
    ASSERT_TRUE(screen.WaitFor([&] { return screen.CountEnds() == 1; }));
    EXPECT_EQ(screen.GetLast(), 0);
}

TEST_F(Playback, ALoopHasNoGap)
{
    OpenFilm({.frames = 100});
    film.SetLooping(true);
    film.SetFrameRange(20, 31);
    film.Play(1, 20);
    for (const bool isSecondHalf : {true, false, true, false, true, false, true})
        ASSERT_TRUE(screen.WaitFor([&] { return (screen.GetLast() >= 26) == isSecondHalf; }));
    EXPECT_EQ(screen.CountEnds(), 0);
    film.SetFrameRange(20, 99); // while the next round is decoded already
    ASSERT_TRUE(screen.WaitFor([&] { return screen.GetLast() >= 60; }));
    const std::vector<int> shown = screen.GetShown();
    EXPECT_TRUE(std::all_of(shown.begin() + 1, shown.end(), [](int frame) { return frame >= 20; }));
}

TEST_F(Playback, DraggingEndsAtTheNewestPlace)
{
    OpenFilm({.encoding = "-c:v libx264 -g 300"});
    for (int turn = 0; turn < 3; ++turn) {
        const size_t before = screen.GetShown().size();
        for (int frame = 299; frame > 100; --frame)
            film.SetCurrentFrame(frame);
        EXPECT_EQ(film.GetCurrentFrame(), 101);
        ASSERT_TRUE(screen.WaitForFrame(101));
        EXPECT_LE(screen.GetShown().size() - before, 20u) << "nothing waits in a line";
    }
}

TEST_F(Playback, PausingKeepsTheFrameAndStepsGoOnFromIt)
{
    OpenFilm();
    film.Play(1, 0);
    ASSERT_TRUE(screen.WaitFor([&] { return screen.GetLast() >= 10; }));
    const int frame = film.GetCurrentFrame();
    film.Play(0, frame);
    ASSERT_TRUE(screen.WaitForFrame(frame));
    for (int step = 1; step <= 12; ++step) {
        film.SetCurrentFrame(frame + step);
        ASSERT_TRUE(screen.WaitForFrame(frame + step));
    }
    for (int step = 11; step >= -5; --step) {
        film.SetCurrentFrame(frame + step);
        ASSERT_TRUE(screen.WaitForFrame(frame + step));
    }
    film.Play(1, frame - 5);
    ASSERT_TRUE(screen.WaitFor([&] { return screen.GetLast() > frame; }));
}

/// A colleague who pauses has the others go back to the frame on their screen. The file has nothing left to
/// decode it from here, so it must still be there.
TEST_F(Playback, WhoIsAFewFramesAheadAtAPauseHasTheOldFrameAtOnce)
{
    const std::string rate = hasThreadSanitizer ? "2" : "8"; // frames that come too late are not kept
    // Padded, or the reader would hold all of the small file.
    const FilmOptions large{.frames = 60,
                            .rate = rate,
                            .encoding = "-c:v libx264 -preset ultrafast -b:v 80M -minrate 80M -maxrate 80M "
                                        "-bufsize 10M -x264-params nal-hrd=cbr",
                            .filters = ",scale=2560:1600:flags=neighbor"};
    const FilmOptions slow{.frames = 60,
                           .rate = rate,
                           .encoding = "-c:v prores_ks -profile:v 2 -f mov",
                           .filters = ",scale=1920:1080:flags=neighbor"};
    for (const FilmOptions& options : {slow, large}) {
        OpenFilm(options);
        film.SetWatchedByOthers(true);
        film.Play(1, 0);
        ASSERT_TRUE(screen.WaitFor([&] {
            const std::vector<int> shown = screen.GetShown();
            return shown.size() > 12 && shown.back() - shown.end()[-9] == 8;
        }));
        film.SetPlaybackSpeed(0);
        const int frame = film.GetCurrentFrame();
        std::filesystem::resize_file(home / "a.mp4", 0);
        film.Play(0, frame - 8);
        EXPECT_TRUE(screen.WaitForFrame(frame - 8)) << options.encoding;
        film.Close();
    }
}

TEST_F(Playback, AfterManyStepsBackTheFilmPlaysOnFromThere)
{
    OpenFilm({.frames = 600, .encoding = "-c:v libx264 -g 250"}, 590);
    for (const int rest : {0, 1200}) { // pressed at once, or when the decoder has come back as well
        film.Play(0, 590);
        ASSERT_TRUE(screen.WaitForFrame(590));
        for (int frame = 589; frame >= 230; --frame) {
            film.SetCurrentFrame(frame);
            ASSERT_TRUE(screen.WaitForFrame(frame));
        }
        std::this_thread::sleep_for(milliseconds(rest));
        const size_t before = screen.GetShown().size();
        film.Play(1, 230);
        ASSERT_TRUE(screen.WaitFor([&] { return screen.GetLast() >= 260; }));
        const std::vector<int> shown = screen.GetShown();
        EXPECT_TRUE(std::is_sorted(shown.begin() + static_cast<ptrdiff_t>(before), shown.end()));
        EXPECT_LE(shown[before], 240);
    }
}

TEST_F(Playback, StepsBackStayInTheVersionThatWasOpened)
{
    ASSERT_TRUE(MakeFilm(home / "new.mp4", {.filters = ",negate"})); // with other numbers
    OpenFilm({}, 200);
    std::filesystem::rename(home / "new.mp4", home / "a.mp4");
    for (int frame = 199; frame >= 150; --frame) {
        film.SetCurrentFrame(frame);
        ASSERT_TRUE(screen.WaitForFrame(frame));
    }
}

TEST_F(Playback, PaintsOnTheGuiThreadWhenItIsToldTo)
{
    Preferences::GetInstance()->DisableThreadedRenderer = true;
    ASSERT_TRUE(MakeFilm(home / "a.mp4"));
    film.Open(home / "a.mp4", 0, {&screen}, entry);
    ASSERT_TRUE(screen.WaitFor([&] { return screen.CountRedraws() > 0; }));
    EXPECT_EQ(screen.GetLast(), -1);
    screen.PaintNow(film);
    EXPECT_EQ(screen.GetLast(), 0);
    film.Play(1, 0);
    std::this_thread::sleep_for(milliseconds(500));
    EXPECT_EQ(screen.GetLast(), 0) << "the picture stands while the GUI thread is busy";
    screen.PaintNow(film);
    EXPECT_GE(screen.GetLast(), 12 - 8);
}

TEST_F(Playback, TheComparedFilmFollowsTheFirstOne)
{
    OpenFilm();
    TestScreen other;
    MediaFFMpeg second;
    MovieListEntry secondEntry;
    second.Open(home / "a.mp4", 0, {.screen = &other, .isSecondary = true, .clock = film.GetClock()},
                secondEntry);
    ASSERT_TRUE(other.WaitForFrame(0)) << "paused, it asks by itself";
    second.Play(1, 0);
    film.Play(1, 0);
    ASSERT_TRUE(screen.WaitFor([&] { return screen.GetLast() >= 30; }));
    EXPECT_EQ(other.GetLast(), 0) << "playing, it waits to be asked";
    ASSERT_TRUE(screen.WaitFor([&] {
        other.PaintNow(second);
        return other.GetLast() >= 30;
    }));
    film.SetPlaybackSpeed(0);
    const int frame = screen.GetLast();
    ASSERT_TRUE(screen.WaitFor([&] {
        other.PaintNow(second);
        return other.GetLast() == frame;
    })) << "the same one, whatever the time is";
    EXPECT_FALSE(second.HasAudio());
}

/// It decodes the beginning of the next lap while the first one is still in this lap.
TEST_F(Playback, TheComparedFilmBeginsEachLapWithTheFirstOne)
{
    ASSERT_TRUE(MakeFilm(home / "a.mp4", {.frames = 30}));
    const auto clock = std::make_shared<PlaybackClock>();
    film.Open(home / "a.mp4", 0, {.screen = &screen, .isSecondary = true, .clock = clock}, entry);
    film.SetLooping(true);
    film.SetFrameRange(0, 29);
    film.Play(1, 0);
    for (const int length : {30, 50}) { // the first film may be longer
        for (int frame = 0; frame < length; ++frame) {
            clock->SetShownFrame(frame);
            ASSERT_TRUE(screen.WaitFor([&] {
                screen.PaintNow(film);
                return screen.GetLast() == std::min(frame, 29);
            })) << frame
                << " of " << length;
        }
    }
    clock->SetShownFrame(3);
    EXPECT_TRUE(screen.WaitFor([&] {
        screen.PaintNow(film);
        return screen.GetLast() == 3;
    }));
}

/// The window would open the film again and again.
TEST_F(Playback, ADamagedPlaceOfTheDiskIsNotTakenForOneThatHasGone)
{
    struct : TestScreen {
        void OnDiskFailed() override { ++failures; }
        std::atomic<int> failures = 0;
    } watcher;
    ASSERT_TRUE(
        MakeFilm(home / "a.mp4",
                 {.frames = 72, .encoding = "-c:v libx264 -g 12", .filters = ",noise=alls=60:allf=t"}));
    damagedSize = static_cast<off_t>(std::filesystem::file_size(home / "a.mp4"));
    film.Open(home / "a.mp4", 0, {&watcher}, entry);
    ASSERT_TRUE(watcher.WaitForFrame(0));
    film.Play(1, 1);
    EXPECT_TRUE(watcher.WaitFor([&] { return watcher.CountEnds() > 0; }));
    EXPECT_LT(watcher.GetLast(), 40) << "the place was not read";
    EXPECT_EQ(watcher.failures, 0);
    std::filesystem::rename(home / "a.mp4", home / "b.mp4");
    film.SetLooping(true); // a busy machine may leave the place out once
    film.Play(1, 30);
    EXPECT_TRUE(watcher.WaitFor([&] { return watcher.failures > 0; })) << "the film has gone";
    film.Close();
    damagedSize = -1;
}

/// As "cp" does it, and whoever renders to the same place.
TEST_F(Playback, AFilmThatIsWrittenIntoItsOpenFileIsToBeOpenedAgain)
{
    struct : TestScreen {
        void OnDiskFailed() override { ++failures; }
        std::atomic<int> failures = 0;
    } watcher;
    ASSERT_TRUE(MakeFilm(home / "a.mp4", {.frames = 48}));
    ASSERT_TRUE(MakeFilm(home / "b.mp4", {.frames = 96}));
    film.Open(home / "a.mp4", 0, {&watcher}, entry);
    ASSERT_TRUE(watcher.WaitForFrame(0));
    ASSERT_EQ(std::system(("cat " + home / "b.mp4" + " > " + home / "a.mp4").c_str()), 0);
    film.SetCurrentFrame(30);
    EXPECT_TRUE(watcher.WaitFor([&] { return watcher.failures > 0; }));
}

TEST_F(Playback, ADamagedPlaceDoesNotStopTheFilm)
{
    ASSERT_TRUE(
        MakeFilm(home / "a.mp4", {.encoding = "-c:v libx264 -g 24", .filters = ",noise=alls=60:allf=t"}));
    std::fstream file(home / "a.mp4", std::ios::in | std::ios::out | std::ios::binary);
    file.seekp(200000);
    file << std::string(2048, 'Z');
    file.close();
    film.Open(home / "a.mp4", 0, {&screen}, entry);
    ASSERT_TRUE(screen.WaitForFrame(0));
    for (int frame = 0; frame < 300; frame += 7)
        film.SetCurrentFrame(frame);
    film.SetCurrentFrame(290);
    ASSERT_TRUE(screen.WaitForFrame(290));
    film.SetCurrentFrame(0);
    ASSERT_TRUE(screen.WaitForFrame(0));
    film.Play(4, 0);
    ASSERT_TRUE(screen.WaitFor([&] { return screen.CountEnds() == 1; }));
    // Late frames are left out, the last ones too. The window then asks for the last one, as here.
    EXPECT_GT(screen.GetLast(), 150) << "playing went on behind the damage";
    film.Play(0, 299);
    EXPECT_TRUE(screen.WaitForFrame(299));
}

TEST_F(Playback, FramesForExportComeAtOnce)
{
    ASSERT_TRUE(MakeFilm(home / "a.mp4"));
    film.Open(home / "a.mp4", 5, {&screen, true}, entry);
    ASSERT_TRUE(film.IsOpen());
    EXPECT_EQ(ReadNumber(film.GetFrameBuffer()), 5);
    for (const int frame : {0, 1, 2, 250, 3}) {
        film.SetCurrentFrame(frame);
        EXPECT_EQ(ReadNumber(film.GetFrameBuffer()), frame);
        EXPECT_TRUE(film.IsFrameDirty());
    }
    EXPECT_EQ(screen.GetLast(), -1);
}

/// Else the rest of a new film would show the last picture that was read.
TEST_F(Playback, AnExportGetsNoFrameOfAFilmThatIsWrittenOver)
{
    for (const int rest : {0, 2}) {
        ASSERT_TRUE(
            MakeFilm(home / "a.mp4", {.encoding = "-c:v libx264 -g 24", .filters = ",noise=alls=60:allf=t"}));
        film.Open(home / "a.mp4", 5, {&screen, true}, entry);
        ASSERT_EQ(ReadNumber(film.GetFrameBuffer()), 5);
        std::filesystem::resize_file(home / "a.mp4", std::filesystem::file_size(home / "a.mp4") * rest / 3);
        film.SetCurrentFrame(280);
        EXPECT_FALSE(film.GetFrameBuffer()) << ReadNumber(film.GetFrameBuffer());
    }
}

/// The sound card moves the clock both ways, also across the end of the last frame.
TEST_F(Playback, TheClockMayGoBackAtTheEnd)
{
    OpenFilm({.frames = 24}, 23);
    const std::jthread card([clock = film.GetClock()](const std::stop_token& stop) {
        for (bool isPast = false; !stop.stop_requested(); isPast = !isPast)
            clock->Move(isPast ? 3 : -3);
    });
    for (int end = 1; end <= 50; ++end) {
        film.Play(1, 23);
        ASSERT_TRUE(screen.WaitFor([&] { return screen.CountEnds() == end; }));
    }
    EXPECT_EQ(screen.GetShown(), std::vector<int>{23});
}

TEST_F(Playback, TheItemLearnsWhatTheFilmIs)
{
    FilmOptions options;
    options.frames = 50;
    options.sound = "-f lavfi -i sine=r=48000 -shortest";
    OpenFilm(options);
    EXPECT_EQ(entry.width, 256);
    EXPECT_EQ(entry.height, 32);
    EXPECT_EQ(entry.totalFrames, 50);
    EXPECT_EQ(entry.inFrame, 0);
    EXPECT_EQ(entry.outFrame, 49);
    EXPECT_EQ(entry.durationScale, 1000);
    EXPECT_NEAR(entry.duration, 2083, 60);
    EXPECT_FLOAT_EQ(entry.framesPerSecond, 24);
    EXPECT_EQ(entry.frameTimes[24], 1000);
    EXPECT_EQ(entry.ocioColourSpace, "sRGB");
    EXPECT_TRUE(film.HasAudio());
    EXPECT_EQ(film.GetName(), "FFmpeg");
    film.Close();
    EXPECT_FALSE(film.IsOpen());
    film.Open(home / "a.mp4", 3, {&screen, false, false, true}, entry);
    ASSERT_TRUE(screen.WaitForFrame(3));
    EXPECT_EQ(film.GetName(), "FFmpeg (YUV)");
    EXPECT_EQ(film.GetFrameBuffer().format, MediaFrameBuffer::Format::Yuv);
}

TEST_F(Playback, ThumbnailsHaveOneSize)
{
    Preferences::GetInstance()->ThumbnailFrameIndex = 24;
    const EncryptionKeys keys{"vector", "key"};
    ASSERT_TRUE(MakeFilm(home / "plain.mp4", {.frames = 30}));
    ASSERT_TRUE(EncryptFile(keys, home / "plain.mp4", home / "secret.mp4"));
    entry.thumbnailPath = home / "thumbnail.png";
    MovieReader plain;
    ASSERT_TRUE(plain.Open(home / "plain.mp4", {}) && WriteFilmThumbnail(plain, entry.thumbnailPath, {}));
    const Image picture = LoadImageFile(entry.thumbnailPath).bitmap;
    ASSERT_TRUE(picture);
    MediaFrameBuffer buffer = MakeFrameBuffer({FreeImage_Clone(picture.get()), ImageDeleter()});
    EXPECT_EQ(buffer.width, 256);
    EXPECT_EQ(buffer.height, 144);
    EXPECT_EQ(buffer.planes[0].data[0], 0) << "black above and below";
    buffer.planes[0].data += 56 * buffer.planes[0].pitch;
    buffer.height = 32;
    EXPECT_EQ(ReadNumber(buffer), 24);

    EXPECT_FALSE(MediaFFMpeg().Probe(home / "secret.mp4", entry));
    ASSERT_TRUE(MediaFFMpeg(keys).Probe(home / "secret.mp4", entry));
    EXPECT_FALSE(LoadImageFile(entry.thumbnailPath).bitmap);
    EXPECT_TRUE(LoadImageFile(entry.thumbnailPath, keys).bitmap);
}

TEST_F(Playback, TheThumbnailOfAnHdrFilmIsAsBrightAsThePicture)
{
    const std::string path = home / "hdr.mp4";
    const std::string tags = "-vf setparams=color_trc=smpte2084:color_primaries=bt2020";
    ASSERT_TRUE(
        MakeFilm(path, {.frames = 1, .encoding = tags + " -c:v libx264", .filters = ",lutyuv=y=106"}));
    const std::string thumbnail = home / "thumbnail.png";
    MovieReader hdr;
    ASSERT_TRUE(hdr.Open(path, {}) && WriteFilmThumbnail(hdr, thumbnail, {}));
    const Image picture = LoadImageFile(thumbnail).bitmap;
    RGBQUAD middle{};
    ASSERT_TRUE(picture && FreeImage_GetPixelColor(picture.get(), 128, 72, &middle));
    for (const int level : {middle.rgbRed, middle.rgbGreen, middle.rgbBlue})
        EXPECT_NEAR(level, 117, 4) << "the film has 105";
}

} // namespace
