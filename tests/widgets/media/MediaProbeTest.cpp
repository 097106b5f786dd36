#include "widgets/media/MediaProbe.h"

#include "ImageFixtures.h"
#include "PdfFixtures.h"
#include "TestFilm.h"

#include "common/foundations/Files.h"
#include "common/foundations/GuiQueue.h"
#include "common/preferences/Preferences.h"
#include "common/session/MovieListEntry.h"
#include "common/transfer/FileTransferAccount.h"
#include "tests/support/EncryptedFile.h"
#include "tests/support/ThreadSanitizer.h"
#include "widgets/media/MakeMedia.h"
#include "widgets/media/MediaBase.h"
#include "widgets/media/MovieProbe.h"
#include "widgets/media/MovieReader.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstring>
#include <filesystem>
#include <future>
#include <random>
#include <thread>
#include <vector>

#include <dlfcn.h>
#include <sys/inotify.h>
#include <sys/stat.h>
#include <unistd.h>

static std::atomic<bool> isFarFilmAway = false, isFarFilmAwaited = false;

/// In place of the system's: whoever asks for "far.mov" waits for as long as its disk is away.
extern "C" int stat(const char* path, struct stat* status) noexcept
{
    if (std::strstr(path, "/far.mov")) {
        while ((isFarFilmAwaited = isFarFilmAway.load()))
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    static const auto next = reinterpret_cast<decltype(&stat)>(dlsym(RTLD_NEXT, "stat64"));
    return next(path, status);
}

namespace
{

const EncryptionKeys sessionKeys = {"0123456789abcdef", "fedcba9876543210"};

class Probing : public testing::Test
{
protected:
    Probing()
    {
        FilmOptions options;
        options.frames = 10;
        EXPECT_TRUE(MakeFilm(home / "film.mov", options));
        Save(MakePattern(320, 200), FIF_PNG, home / "still.png");
        for (const char* name : {"shot.0007.png", "shot.0008.png", "shot.0009.png"})
            Save(MakePattern(64, 32), FIF_PNG, home / name);
        home.Put("text", "nothing to look at");
    }

    MovieListEntry Probe(const std::string& name, const EncryptionKeys& keys = {},
                         const std::string& url = "")
    {
        MovieListEntry item;
        item.SetFullPath(home / name);
        item.transferAccount->url = URL(url);
        MediaProbe probe([&keys] { return keys; });
        MediaInfo info;
        const bool isMedia = item.GetMediaInfo(probe, home / name, info);
        EXPECT_EQ(isMedia, item.mediaKind != MediaKind_Unknown);
        return item;
    }
    static std::string GetThumbnailSize(const MovieListEntry& item, const std::optional<EncryptionKeys>& keys)
    {
        const Image picture = LoadImageFile(item.thumbnailPath, keys).bitmap;
        return picture ? std::to_string(FreeImage_GetWidth(picture.get())) + "x" +
                             std::to_string(FreeImage_GetHeight(picture.get()))
                       : "none";
    }

    const TestHome home;
};

} // namespace

TEST_F(Probing, TellsWhatAFileIs)
{
    const struct {
        const char* name;
        const char* url;
        int kind, width, height, frames;
        const char* thumbnail;
    } cases[] = {
        {"film.mov", "", MediaKind_Movie, filmWidth, filmHeight, 10},
        {"still.png", "", MediaKind_Image, 320, 200, 1, "256x160"},
        {"shot.0007.png", "", MediaKind_ImageSequence, 64, 32, 3, "64x32"},
        {"shot.0009.png", "", MediaKind_Image, 64, 32, 1, "64x32"}, // no other one follows
        {"shot.0007.png", "ftp://host/shot.0007.png", MediaKind_Image, 64, 32, 1, "64x32"},
        {"shot.0007.png", "https://host/film/7", MediaKind_Image, 64, 32, 1, "64x32"},
        {"shot.0007.png", "https://host/shot.mp4", MediaKind_ImageSequence, 64, 32, 3, "64x32"},
    };
    for (const auto& test : cases) {
        const MovieListEntry item = Probe(test.name, {}, test.url);
        EXPECT_EQ(item.mediaKind, test.kind) << test.name;
        EXPECT_EQ(item.width, test.width) << test.name;
        EXPECT_EQ(item.height, test.height) << test.name;
        EXPECT_EQ(item.totalFrames, test.frames) << test.name;
        if (test.kind != MediaKind_Movie) { // that of a film follows later
            EXPECT_EQ(GetThumbnailSize(item, {}), test.thumbnail) << test.name;
        }
        int64_t size = GetFileSize(home / test.name);
        if (test.kind == MediaKind_ImageSequence) // all frames together
            size += GetFileSize(home / "shot.0008.png") + GetFileSize(home / "shot.0009.png");
        EXPECT_EQ(item.fileSize, size) << test.name;
    }
    EXPECT_EQ(Probe("text").mediaKind, MediaKind_Unknown);
}

TEST_F(Probing, PicturesThatOnlyTheFilmLibraryReadsAreFilmsOfOneFrame)
{
    for (const auto& [name, options] : {std::pair("a %d.bmp", ""), {"a.sgi", "-depth 16"}}) {
        ASSERT_EQ(std::system(("convert " + home / "still.png " + options + " " +
                               home / ("made." + GetFileExtension(name)))
                                  .c_str()),
                  0);
        std::filesystem::rename(home / ("made." + GetFileExtension(name)), home / name);
        MovieListEntry item = Probe(name);
        EXPECT_EQ(item.width, 320) << name;
        EXPECT_EQ(item.totalFrames, 1) << name;
        const std::unique_ptr<MediaBase> media = MakeMedia(item.mediaKind, false, true, {});
        ASSERT_TRUE(media) << name;
        media->Open(home / name, 0, {.forExport = true}, item);
        EXPECT_EQ(media->GetFrameBuffer().height, 200) << name;
    }
}

TEST_F(Probing, WhatLiesInTheMiddleOfAFileMakesItNoFilm)
{
    Save(MakePattern(320, 200), FIF_JPEG, home / "a.jpg");
    const std::string pictures = TestHome::Slurp(home / "a.jpg") + TestHome::Slurp(home / "a.jpg");
    const std::string document = MakePdf({{}, {}, {}});
    home.Put("storyboard", document + pictures + document.substr(document.rfind("startxref")));
    home.Put("archive", "PK\3\4" + std::string(100, '\0') + pictures + std::string(3000, '\0'));
    home.Put("with a small copy", pictures);
    ASSERT_TRUE(MakeFilm(home / "a.ts", {.frames = 20, .encoding = "-c:v mpeg2video"}));
    const std::string film = TestHome::Slurp(home / "a.ts");
    home.Put("films.zip", "PK\3\4" + std::string(50, '\0') + film);
    home.Put("films.tar", "a.ts" + std::string(253, '\0') + "ustar" + std::string(250, '\0') + film);
    for (const char* kind : {"gif", "apng"})
        ASSERT_TRUE(MakeFilm(home / ("animated." + std::string(kind)), {.frames = 5, .encoding = ""}));

    const struct {
        const char* name;
        int kind, frames;
    } cases[] = {{"storyboard", MediaKind_Pdf, 3},          {"archive", MediaKind_Unknown, 0},
                 {"films.zip", MediaKind_Unknown, 0},       {"films.tar", MediaKind_Unknown, 0},
                 {"with a small copy", MediaKind_Image, 1}, {"animated.gif", MediaKind_Image, 1},
                 {"animated.apng", MediaKind_Image, 1}};
    for (const auto& [name, kind, frames] : cases) {
        const MovieListEntry item = Probe(name);
        EXPECT_EQ(item.mediaKind, kind) << name;
        EXPECT_EQ(item.totalFrames, frames) << name;
        ASSERT_TRUE(EncryptFile(sessionKeys, home / name, home / "secret"));
        const MovieListEntry secret = Probe("secret", sessionKeys);
        EXPECT_EQ(secret.mediaKind, kind == MediaKind_Unknown ? kind : kind + 1) << name;
        EXPECT_EQ(secret.totalFrames, frames) << name;
    }
}

/// The same pictures with other sound have the same length then.
TEST_F(Probing, TellsWhetherTheSoundOfAFilmAlwaysTakesTheSameRoom)
{
    const std::tuple<const char*, const char*, bool> cases[] = {
        {"-an", "", false},
        {"-c:a pcm_s24le", "-f lavfi -t 4 -i sine", true},
        {"-c:a ac3", "-f lavfi -t 4 -i sine", true},
        {"-c:a aac", "-f lavfi -t 4 -i sine", false},
        {"-map 0 -map 1 -map 1 -c:a:0 pcm_s16le -c:a:1 aac", "-f lavfi -t 4 -i sine", true}};
    for (const auto& [encoding, sound, isEven] : cases) {
        ASSERT_TRUE(MakeFilm(home / "sound.mov", {.frames = 100, .encoding = encoding, .sound = sound}));
        EXPECT_EQ(Probe("sound.mov").hasEvenSound, isEven) << encoding;
    }
}

TEST_F(Probing, TellsWhetherAFilmWasOnlyCopiedInPart)
{
    const std::string sound = "-f lavfi -t 12 -i sine ", h264 = "-c:v libx264 -preset ultrafast ";
    const std::pair<std::string, std::string> cases[] = {{"a.mp4", h264 + "-movflags faststart"},
                                                         {"a.mov", "-c:v prores_ks -movflags faststart"},
                                                         {"a.mp4", h264 + "-movflags frag_keyframe"},
                                                         {"a.mkv", h264},
                                                         {"a.mxf", "-c:v mpeg2video -ar 48000"}};
    for (const auto& [name, encoding] : cases) {
        SCOPED_TRACE(name + " " + encoding);
        ASSERT_TRUE(MakeFilm(
            home / name,
            {.frames = 192, .encoding = encoding, .filters = ",noise=alls=60:allf=t", .sound = sound}));
        EXPECT_FALSE(Probe(name).isCutOff) << "its sound is longer";
        std::filesystem::resize_file(home / name, std::filesystem::file_size(home / name) / 2);
        const MovieListEntry part = Probe(name);
        EXPECT_LT(part.totalFrames, 150);
        EXPECT_TRUE(part.isCutOff);
    }
}

TEST_F(Probing, ReadsTheTimecodeThatAFilmBeginsWith)
{
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"film.mov", "", ""},
        {"film.mov", "-timecode 01:00:00:00", "01:00:00:00"},
        {"film.mov", "-timecode '01:00:00;00'", "01:00:00;00"},
        {"film.mxf", "-c:v mpeg2video -timecode 01:00:00:00", "01:00:00:00"},
        {"film.mxf", "-c:v mpeg2video -timecode '01:00:00;00'", "01:00:00;00"}};
    for (const auto& [name, encoding, timecode] : cases) {
        ASSERT_TRUE(MakeFilm(home / name, {.frames = 5, .rate = "30000/1001", .encoding = encoding}));
        EXPECT_EQ(Probe(name).startTimecode, timecode) << encoding;
    }
}

TEST_F(Probing, AFilmWithoutADurationHasItsRateAllTheSame)
{
    ASSERT_TRUE(MakeFilm(home / "a.m2v", {.frames = 50, .rate = "25", .encoding = "-c:v mpeg2video"}));
    const MovieListEntry item = Probe("a.m2v");
    EXPECT_EQ(item.framesPerSecond, 25);
    EXPECT_EQ(item.duration, 2000);
}

/// Whatever a file is called, its content decides which reader gets it.
TEST_F(Probing, CutAndDamagedPicturesAreRefusedWithoutACrash)
{
    // With it, nothing limits the decoder's time and memory: a damaged picture took all of the machine's.
    constexpr int turns = hasThreadSanitizer ? 0 : 30;
    std::mt19937 random(2);
    for (const std::string kind : {"psd", "pict", "ras", "tga", "sgi"}) {
        const std::string path = home / ("whole." + kind);
        ASSERT_EQ(std::system(("convert " + home / "still.png -compress RLE " + path).c_str()), 0);
        const auto [picture, format] = LoadImageFile(path);
        ASSERT_TRUE(picture) << kind;
        const std::string whole = TestHome::Slurp(path);
        const bool isPainting = kind == "psd" || kind == "pict"; // what is left of others may be shown
        EXPECT_TRUE(!isPainting ||
                    std::memcmp(FreeImage_GetBits(picture.get()),
                                FreeImage_GetBits(MakePattern(320, 200).get()), 320 * 200 * 3) == 0);
        const size_t headerSize = isPainting ? 700 : 20;
        for (size_t part = 1; part < 20 && isPainting; ++part) {
            home.Put("cut.png", whole.substr(0, whole.size() * part / 20));
            EXPECT_EQ(Probe("cut.png").mediaKind, MediaKind_Unknown) << kind << " " << part;
        }
        for (int turn = 0; turn < turns; ++turn) { // some of these are pictures still
            std::string damaged = whole;
            for (int count = 0; count < 200; ++count)
                damaged[headerSize + random() % (whole.size() - headerSize)] = static_cast<char>(random());
            DecodeImage(damaged);
            LoadImageFile(home.Put("damaged", damaged), format, 0); // as a frame of a sequence
            const Image next = LoadImageFile(path, format, 0).bitmap;
            ASSERT_TRUE(next) << kind << " " << turn;
            EXPECT_EQ(
                std::memcmp(FreeImage_GetBits(next.get()), FreeImage_GetBits(picture.get()), 320 * 200 * 3),
                0);
        }
    }
}

TEST_F(Probing, KnowsEncryptedMediaOnlyInItsSession)
{
    for (const char* name : {"film.mov", "still.png"})
        ASSERT_TRUE(EncryptFile(sessionKeys, home / name, home / (std::string("encrypted ") + name)));
    EXPECT_EQ(Probe("encrypted film.mov").mediaKind, MediaKind_Unknown);
    EXPECT_EQ(Probe("encrypted film.mov", {"0123456789abcdef", "another key here"}).mediaKind,
              MediaKind_Unknown);
    EXPECT_EQ(Probe("encrypted film.mov", sessionKeys).mediaKind, MediaKind_EncryptedMovie);
    const MovieListEntry still = Probe("encrypted still.png", sessionKeys);
    EXPECT_EQ(still.mediaKind, MediaKind_EncryptedImage);
    EXPECT_EQ(GetThumbnailSize(still, {}), "none");
    EXPECT_EQ(GetThumbnailSize(still, sessionKeys), "256x160");
    EXPECT_EQ(Probe("film.mov", sessionKeys).mediaKind, MediaKind_Movie);
    EXPECT_EQ(Probe("text", sessionKeys).mediaKind, MediaKind_Unknown);
}

TEST_F(Probing, TheThumbnailOfAFilmFollowsItsProbe)
{
    const std::string large = home / "large.mp4";
    ASSERT_TRUE(MakeFilm(large, {.frames = 8,
                                 .encoding = "-c:v libx264 -preset superfast",
                                 .filters = ",scale=2560:1600:flags=neighbor"}));
    ASSERT_TRUE(EncryptFile(sessionKeys, large, home / "secret.mp4"));
    Preferences::GetInstance()->ThumbnailFrameIndex = 5;
    MovieReader film(2);
    ASSERT_TRUE(film.Open(large, {}) && WriteFilmThumbnail(film, home / "expected.png", {}));

    MovieListEntry item;
    item.thumbnailPath = home / "early.png";
    ASSERT_TRUE(MakeMedia(MediaKind_Movie, false, false, {})->Probe(large, item));
    EXPECT_FALSE(FileExists(item.thumbnailPath)) << "the item does not wait for it";

    GuiQueue::Start([] {});
    int written = 0;
    MediaProbe probe([] { return sessionKeys; }, [&written] { ++written; });
    const auto probeFor = [&](const char* name, const char* thumbnail) {
        item = MovieListEntry();
        item.thumbnailPath = home / thumbnail;
        return probe.Probe(home / name, item);
    };
    ASSERT_TRUE(probeFor("large.mp4", "overtaken.png"));
    ASSERT_TRUE(probeFor("still.png", "overtaken.png"));
    ASSERT_TRUE(probeFor("secret.mp4", "secret.png"));
    EXPECT_EQ(GetThumbnailSize(item, sessionKeys), "256x144") << "at once, while the film is deciphered";
    ASSERT_TRUE(probeFor("large.mp4", "plain.png"));
    const auto isDone = [&] { return written > 0 && FileExists(home / "plain.png"); };
    ASSERT_TRUE(GuiQueue::RunUntil(isDone, std::chrono::seconds(60)));

    EXPECT_EQ(ReadWholeFile(home / "plain.png"), ReadWholeFile(home / "expected.png"));
    item.thumbnailPath = home / "overtaken.png";
    EXPECT_EQ(GetThumbnailSize(item, {}), "256x160") << "that of the file that was tried last";

    // While a film plays the decoding waits, and it comes to the same picture afterwards.
    written = 0;
    LateThumbnails::GiveWay();
    ASSERT_TRUE(probeFor("large.mp4", "waited.png"));
    const auto hasCome = [&] { return written > 0 && FileExists(home / "waited.png"); };
    ASSERT_TRUE(GuiQueue::RunUntil(hasCome, std::chrono::seconds(60)));
    EXPECT_EQ(ReadWholeFile(home / "waited.png"), ReadWholeFile(home / "expected.png"));

    // So does one that was interrupted on its way.
    MovieReader interrupted(1);
    int asked = 0;
    ASSERT_TRUE(interrupted.Open(large, {}));
    ASSERT_FALSE(interrupted.Glimpse(5, [&] { return ++asked > 2; }));
    ASSERT_TRUE(WriteFilmThumbnail(interrupted, home / "interrupted.png", {}));
    EXPECT_EQ(ReadWholeFile(home / "interrupted.png"), ReadWholeFile(home / "expected.png"));

    // While the film plays on and on, the thumbnail can only come from the player. Small films do not wait.
    const MovieFrame played = film.Seek(5);
    LateThumbnails::GiveWay();
    ASSERT_TRUE(probeFor("large.mp4", "offered.png"));
    ASSERT_TRUE(probeFor("film.mov", "small.png"));
    for (int turn = 0; turn < 3000 && !FileExists(home / "small.png"); ++turn) {
        LateThumbnails::GiveWay();
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    EXPECT_EQ(GetThumbnailSize(item, {}), "256x144");
    EXPECT_FALSE(FileExists(home / "offered.png"));
    for (int turn = 0; turn < 3000 && !FileExists(home / "offered.png"); ++turn) {
        LateThumbnails::GiveWay();
        LateThumbnails::Offer(large, played);
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    EXPECT_TRUE(FileExists(home / "offered.png"));
}

TEST_F(Probing, AFilmOnASilentDiskKeepsNoOtherFromItsLateThumbnail)
{
    std::filesystem::copy_file(home / "film.mov", home / "far.mov");
    isFarFilmAway = true;
    LateThumbnails thumbnails({});
    thumbnails.Add(home / "far.mov", home / "far.png", false);
    thumbnails.Add(home / "film.mov", home / "near.png", false);
    EXPECT_TRUE(
        GuiQueue::RunUntil([this] { return FileExists(home / "near.png"); }, std::chrono::seconds(60)));
    isFarFilmAway = false;
}

TEST_F(Probing, TheThumbnailsThatSomebodyLooksForComeFirst)
{
    std::filesystem::copy_file(home / "film.mov", home / "far.mov");
    isFarFilmAway = true; // until all are asked for
    LateThumbnails thumbnails({});
    thumbnails.Add(home / "far.mov", home / "far.png", false);
    ASSERT_TRUE(GuiQueue::RunUntil([] { return isFarFilmAwaited.load(); }, std::chrono::seconds(60)));
    const std::vector<std::string> paths = {home / "0.png", home / "1.png", home / "2.png", home / "3.png"};
    for (const std::string& path : paths)
        thumbnails.Add(home / "film.mov", path, false);
    for (const int seen : {3, 2})
        thumbnails.Hurry(paths[seen]);

    // The times of files that are written one after another may be the same.
    const int arrivals = inotify_init1(IN_NONBLOCK);
    ASSERT_NE(inotify_add_watch(arrivals, home.GetPath().c_str(), IN_MOVED_TO), -1);
    std::string order;
    const auto haveAllCome = [&] {
        alignas(inotify_event) char events[4096];
        const ssize_t size = read(arrivals, events, sizeof(events));
        for (ssize_t at = 0; at < size;) {
            const auto* const event = reinterpret_cast<const inotify_event*>(events + at);
            order += event->name + std::string(" ");
            at += sizeof(inotify_event) + event->len;
        }
        return std::ranges::count(order, ' ') == 5;
    };
    isFarFilmAway = false;
    EXPECT_TRUE(GuiQueue::RunUntil(haveAllCome, std::chrono::seconds(60)));
    EXPECT_EQ(order, "far.png 2.png 3.png 0.png 1.png ");
    close(arrivals);
}

TEST_F(Probing, ASlowFileKeepsNobodyWaitingAndTheFileOfTheLaterProbeHasTheThumbnail)
{
    std::promise<void> diskAnswers;
    std::atomic<bool> isSlow = true;
    MediaProbe probe([&, answered = diskAnswers.get_future().share()] {
        if (isSlow.exchange(false))
            answered.wait();
        return EncryptionKeys();
    });
    MovieListEntry searched, chosen;
    std::filesystem::create_directory(home / "thumbnails");
    searched.thumbnailPath = chosen.thumbnailPath = home / "thumbnails/item.png";
    std::future<bool> search =
        std::async(std::launch::async, [&] { return probe.Probe(home / "film.mov", searched); });
    while (isSlow)
        std::this_thread::yield();
    ASSERT_TRUE(probe.Probe(home / "still.png", chosen));
    diskAnswers.set_value();
    EXPECT_TRUE(search.get());
    EXPECT_EQ(GetThumbnailSize(chosen, {}), "256x160");
    EXPECT_EQ(ListDirectory(home / "thumbnails").size(), 1u);
}
