#include "widgets/media/MovieReader.h"

#include "common/foundations/Files.h"
#include "common/preferences/Preferences.h"
#include "tests/support/EncryptedFile.h"
#include "tests/support/LocalServer.h"
#include "tests/widgets/media/InterlacedFilm.h"
#include "tests/widgets/media/TestFilm.h"
#include "widgets/media/FfmpegPointers.h"
#include "widgets/media/MovieProbe.h"
#include "widgets/media/TwoWayReader.h"

#include <atomic>
#include <chrono>
#include <cstring>
#include <filesystem>
#include <map>
#include <random>
#include <thread>

namespace
{

struct Case {
    const char* name;
    const char* file;
    FilmOptions options;
};

void PrintTo(const Case& value, std::ostream* out)
{
    *out << value.name;
}

class ExactFrames : public testing::TestWithParam<Case>
{
};

TEST_P(ExactFrames, TheFrameAskedForIsTheOneThatComes)
{
    const TestHome home;
    const std::string path = home / GetParam().file;
    ASSERT_TRUE(MakeFilm(path, GetParam().options));
    MovieReader film(2);
    ASSERT_TRUE(film.Open(path, {}));
    const int count = film.GetFrameCount();
    ASSERT_EQ(count, GetParam().options.frames);
    const auto expect = [](const MovieFrame& frame, int number, const char* where) {
        ASSERT_EQ(frame.index, number) << where;
        ASSERT_EQ(ReadNumber(frame), number) << where;
    };

    std::mt19937 random(7);
    for (int turn = 0; turn < 40; ++turn) {
        const int frame = static_cast<int>(random() % static_cast<unsigned>(count));
        expect(film.Seek(frame), frame, "jump");
        for (int next = frame + 1; next < std::min(frame + 4, count); ++next)
            expect(film.Next(), next, "after a jump");
    }
    for (int frame = 60; frame > 30; --frame)
        expect(film.Seek(frame), frame, "step back");
    for (int frame = 10; frame < 40; frame += 3)
        expect(film.Seek(frame), frame, "step forward");
    expect(film.Seek(count - 1), count - 1, "last");
    EXPECT_FALSE(film.Next());
    expect(film.Seek(0), 0, "first");
    for (int frame = 1; frame < count; ++frame)
        expect(film.Next(), frame, "in order");
    EXPECT_FALSE(film.Next());
    for (const int last : {count - 2, count / 2, count / 3 + 1}) {
        film.FindStart(last);
        film.EndWith(last);
        for (int frame = last - 9; frame <= last; ++frame)
            expect(film.Read(frame), frame, "last ones");
    }
    for (const int frame : {0, 24, count / 2, count - 1}) {
        MovieReader thumbnail(1);
        ASSERT_TRUE(thumbnail.Open(path, {}));
        expect(thumbnail.Glimpse(frame), frame, "glimpse");
        expect(thumbnail.Seek(frame), frame, "after a glimpse");
    }
}

/// As reviewers go: mostly a step back, sometimes a few forth, a jump, or a stretch that is played.
TEST_P(ExactFrames, GoingBackAndForthGivesEachFrame)
{
    const TestHome home;
    const std::string path = home / GetParam().file;
    ASSERT_TRUE(MakeFilm(path, GetParam().options));
    MovieReader film(2);
    ASSERT_TRUE(film.Open(path, {}));
    const int count = film.GetFrameCount();
    TwoWayReader reader(film, [&] {
        auto again = std::make_unique<MovieReader>(2);
        EXPECT_TRUE(again->Open(path, {}));
        EXPECT_EQ(again->GetPixelFormat(), film.GetPixelFormat()) << "which FFmpeg need not find out again";
        EXPECT_EQ(again->GetFrameRate(), film.GetFrameRate());
        return again;
    });
    const auto expect = [](const MovieFrame& frame, int number) {
        ASSERT_EQ(frame.index, number);
        ASSERT_EQ(ReadNumber(frame), number);
    };
    std::mt19937 random(11);
    int frame = count - 1;
    for (int turn = 0; turn < 400; ++turn) {
        const unsigned kind = random() % 40;
        const bool playing = kind == 0;
        frame += kind < 3 ? static_cast<int>(random() % 60) : kind < 8 ? 1 : -1;
        frame = std::clamp(kind == 39 ? static_cast<int>(random()) % count : frame, 0, count - 1);
        expect(kind == 39 && turn % 2 ? reader.SeekToGoBack(frame, {}) : reader.Seek(frame, playing, {}),
               frame);
        ASSERT_TRUE(reader.CanPlayOn() || !playing);
        for (int next = frame + 1; next < std::min(frame + (playing ? 12 : 2), count); ++next)
            expect(reader.Read(next, playing, {}), next);
    }
}

const Case cases[] = {
    {"LongGroups", "a.mp4", {}},
    {"OpenGroups",
     "a.mp4",
     {.encoding = "-c:v libx264 -g 30 -bf 4 -x264-params open-gop=1:b-pyramid=strict"}},
    // The last frame is made from the last key frame, but shown after others that are, too.
    {"OpenGroupAtTheEnd",
     "a.mp4",
     {.frames = 200,
      .encoding = "-c:v libx264 -g 15 -bf 5 -x264-params open-gop=1:scenecut=0:b-adapt=0:b-pyramid=normal"}},
    {"Matroska", "a.mkv", {.rate = "30000/1001", .encoding = "-c:v libx264 -g 50"}},
    {"LateStart", "a.ts", {.encoding = "-c:v libx264 -g 48 -muxdelay 3"}},
    {"VariableRate",
     "a.mp4",
     {.encoding = "-c:v libx264 -g 60 -vsync vfr -enc_time_base 1/1000 -video_track_timescale 1000",
      .filters = ",settb=1/1000,setpts='41*N+15*mod(N*7,3)+if(gt(N,150),2000)'"}},
    // Screen recorders leave out what stays the same.
    {"PauseInMatroska",
     "a.mkv",
     {.encoding = "-c:v libx264 -g 60 -bf 3 -vsync vfr -enc_time_base 1/1000",
      .filters = ",settb=1/1000,setpts='41*N+2000*(gt(N,100)+gt(N,121)+gt(N,142)+gt(N,163))'"}},
    {"PauseInStream",
     "a.ts",
     {.encoding = "-c:v libx264 -g 60 -bf 3 -vsync vfr -enc_time_base 1/1000",
      .filters = ",settb=1/1000,setpts='41*N+2000*(gt(N,100)+gt(N,121)+gt(N,142)+gt(N,163))'"}},
    // Nothing happens at first.
    {"PauseAtTheBeginning",
     "a.mkv",
     {.encoding = "-c:v libx264 -g 60 -bf 3 -x264-params b-adapt=0 -vsync vfr -enc_time_base 1/1000",
      .filters = ",settb=1/1000,setpts='41*N+2000*gt(N,0)'"}},
    {"Hevc",
     "a.mp4",
     {.frames = 150, .encoding = "-c:v libx265 -preset ultrafast -x265-params log-level=none:pools=2"}},
    {"ProRes", "a.mov", {.rate = "25", .encoding = "-c:v prores_ks"}},
    {"MotionJpeg", "a.avi", {.encoding = "-c:v mjpeg"}},
    {"OldAvi", "a.avi", {.encoding = "-c:v mpeg4 -bf 2 -q:v 2 -g 40"}},
    {"Mpeg2",
     "a.mpg",
     {.rate = "25", .encoding = "-c:v mpeg2video -bf 2 -q:v 2 -g 15", .filters = ",noise=alls=40:allf=t"}},
    // Where pictures are small, as dark ones are, several share a time in the file.
    {"SmallMpeg2", "a.mpg", {.encoding = "-c:v mpeg2video -bf 2 -q:v 2 -g 12"}},
    {"SmallMpeg1", "a.mpg", {.rate = "25", .encoding = "-c:v mpeg1video -bf 2 -q:v 2 -g 12 -f mpeg"}},
    // After a jump no picture comes until all of it has been refreshed.
    {"RollingRefresh", "a.mp4", {.encoding = "-c:v libx264 -x264-params intra-refresh=1:keyint=80:ref=1"}},
    {"RollingRefreshInStream",
     "a.ts",
     {.encoding = "-c:v libx264 -x264-params intra-refresh=1:keyint=80:ref=1"}},
    // These do not store when each picture is shown.
    {"H264InAvi", "a.avi", {.encoding = "-c:v libx264 -g 40 -bf 3"}},
    {"H264InAsf", "a.asf", {.encoding = "-c:v libx264 -g 40 -bf 3"}},
    {"OpenGroupsInAvi", "a.avi", {.encoding = "-c:v libx264 -g 30 -bf 3 -x264-params open-gop=1"}},
    {"H264InProgramStream", "a.mpg", {.encoding = "-c:v libx264 -g 40 -bf 3"}},
    {"LargeH264InProgramStream",
     "a.mpg",
     {.encoding = "-c:v libx264 -g 40 -bf 3", .filters = ",noise=alls=40:allf=t"}},
    {"BareH264", "a.h264", {.encoding = "-c:v libx264 -g 40 -bf 3"}},
    {"BareHevc",
     "a.hevc",
     {.frames = 150,
      .encoding = "-c:v libx265 -preset ultrafast -x265-params log-level=none:pools=2:keyint=40"}},
    {"BareMpeg2", "a.m2v", {.encoding = "-c:v mpeg2video -bf 2 -q:v 2 -g 15"}},
    // Programs that put a bare stream into a file don't know the order either.
    {"H264WithTimesOfDecoding", "a.mp4", {.encoding = "-c:v libx264 -g 40 -bf 3 -bsf:v setts=dts=N:pts=N"}},
    {"TimesOfDecodingFromBefore0",
     "a.mp4",
     {.encoding = "-c:v libx264 -g 40 -bf 3 -bsf:v setts=dts=N-2:pts=N-2"}},
    {"HevcWithTimesOfDecoding",
     "a.mov",
     {.frames = 150,
      .encoding = "-c:v libx265 -preset ultrafast -x265-params log-level=none:pools=2:keyint=40"
                  " -bsf:v setts=dts=N:pts=N"}},
    {"H264InMxf", "a.mxf", {.rate = "25", .encoding = "-c:v libx264 -g 40 -bf 3"}},
    {"Vp9", "a.webm", {.frames = 120, .encoding = "-c:v libvpx-vp9 -deadline realtime -cpu-used 8 -g 60"}},
};

INSTANTIATE_TEST_SUITE_P(Kinds, ExactFrames, testing::ValuesIn(cases),
                         [](const auto& info) { return std::string(info.param.name); });

} // namespace

namespace
{

/// Overwrites a part of the file in its middle.
void Damage(const std::string& path, double from, int size)
{
    std::fstream file(path, std::ios::in | std::ios::out | std::ios::binary);
    file.seekp(static_cast<std::streamoff>(static_cast<double>(std::filesystem::file_size(path)) * from));
    file << std::string(static_cast<size_t>(size), '\x5a');
}

TEST(MovieReader, ADamagedPlaceGivesTheNearestFrameAndTheNextJumpGoesThrough)
{
    const TestHome home;
    const std::string path = home / "a.mp4";
    ASSERT_TRUE(MakeFilm(path, {.encoding = "-c:v libx264 -g 24 -bf 2", .filters = ",noise=alls=60:allf=t"}));
    Damage(path, 0.5, 2048);
    MovieReader film(2);
    ASSERT_TRUE(film.Open(path, {}));
    for (int frame = 130; frame < 170; ++frame) {
        const MovieFrame found = film.Seek(frame);
        ASSERT_TRUE(found) << frame;
        EXPECT_LE(std::abs(found.index - frame), 24) << frame;
    }
    for (const int frame : {20, 280, 0, 299})
        EXPECT_EQ(ReadNumber(film.Seek(frame)), frame);
}

TEST(MovieReader, ACutFilmEndsWithItsLastWholeFrame)
{
    for (const char* encoding :
         {"-c:v libx264 -g 24 -movflags faststart", "-c:v prores_ks -movflags faststart"}) {
        SCOPED_TRACE(encoding);
        const TestHome home;
        const std::string path = home / "a.mov";
        ASSERT_TRUE(MakeFilm(path, {.encoding = encoding, .filters = ",noise=alls=60:allf=t"}));
        std::filesystem::resize_file(path, std::filesystem::file_size(path) / 2);
        MovieReader film(2);
        ASSERT_TRUE(film.Open(path, {}));
        const int last = film.GetFrameCount() - 1;
        EXPECT_GT(last, 100);
        EXPECT_LT(last, 200);
        EXPECT_EQ(ReadNumber(film.Seek(last)), last);
        EXPECT_FALSE(film.Next());
    }
}

/// It lacks some pictures before its last ones.
TEST(MovieReader, AFilmThatWasTrimmedWithoutEncodingItAgainHasItsLastPicture)
{
    const TestHome home;
    ASSERT_TRUE(MakeFilm(home / "a.mp4", {.encoding = "-c:v libx264 -g 48 -bf 3 -x264-params b-adapt=0"}));
    for (const std::string length : {"2.00", "2.04", "2.08", "2.12"}) {
        const auto readLast = [&](const std::string& name) {
            const std::string path = home / name;
            EXPECT_EQ(std::system(("ffmpeg -nostdin -v error -y -i " + home / "a.mp4" + " -t " + length +
                                   " -c copy " + path)
                                      .c_str()),
                      0);
            MovieReader film(2);
            EXPECT_TRUE(film.Open(path, {}));
            const int last = film.GetFrameCount() - 1;
            const MovieFrame& frame = film.Seek(last);
            EXPECT_EQ(frame.index, last) << name << " of " << length;
            return ReadNumber(frame);
        };
        EXPECT_EQ(readLast("cut.mp4"), readLast("cut.mkv")) << length;
    }
}

/// Its time of decoding lies before theirs, and in an open group they are even decoded after it.
TEST(MovieReader, TheLastFramesBeforeAKeyFrameComeWithoutAJumpToTheOneBefore)
{
    constexpr int key = 100;
    const TestHome home;
    const std::string encoding = "-c:v libx264 -bf 3 -b_strategy 0 -sc_threshold 0 -g 100";
    const std::string open = encoding + " -x264-params open-gop=1";
    for (const auto& [name, options] : std::map<std::string, std::string>{
             {"closed.mp4", encoding}, {"closed.mkv", encoding}, {"open.mp4", open}, {"open.mkv", open}}) {
        SCOPED_TRACE(name);
        ASSERT_TRUE(MakeFilm(home / name, {.frames = 2 * key, .encoding = options}));
        ASSERT_TRUE(MovieReader(1).Open(home / name, {})); // as when it was added
        MovieReader film(1);
        ASSERT_TRUE(film.Open(home / name, {}));
        for (int frame = key - 4; frame < key; ++frame) {
            film.Seek(frame - 12);
            const int passage = film.GetPassage();
            EXPECT_EQ(ReadNumber(film.Seek(frame)), frame);
            EXPECT_EQ(film.GetPassage(), passage) << frame;
        }
        for (int frame = key; frame < key + 4; ++frame) {
            film.Seek(12);
            EXPECT_EQ(ReadNumber(film.Seek(frame)), frame);
            EXPECT_EQ(film.GetStartOfPassage(), key) << "nothing before it is decoded for " << frame;
        }
    }
}

/// A download that broke off kept the windows waiting for minutes.
TEST(MovieReader, TheEndOfALongFilmThatIsCutIsFoundWithoutDecodingIt)
{
    const TestHome home;
    const std::string path = home / "a.mp4";
    ASSERT_TRUE(MakeFilm(path, {.frames = 2000,
                                .encoding = "-c:v libx264 -preset ultrafast -g 24 -movflags faststart",
                                .filters = ",noise=alls=60:allf=t"}));
    std::filesystem::resize_file(path, std::filesystem::file_size(path) * 2 / 5);
    MovieReader film(1);
    ASSERT_TRUE(film.Open(path, {}));
    const int last = film.GetFrameCount() - 1;
    EXPECT_GT(last, 600);
    EXPECT_LT(last, 1000);
    EXPECT_GT(film.GetStartOfPassage(), last - 50) << "decoded to find the end, from this frame on";
    for (MovieFrame frame = film.Seek(0); frame; frame = film.Next())
        EXPECT_LE(frame.index, last);
    EXPECT_EQ(ReadNumber(film.Seek(last)), last);
}

/// Without encoding it anew: the film keeps hidden frames from before the cut.
bool CutFilm(const std::string& path, const std::string& start, const std::string& cut)
{
    return std::system(
               ("ffmpeg -nostdin -v error -y -ss " + start + " -i " + path + " -c copy " + cut).c_str()) == 0;
}

TEST(MovieReader, AFilmHasTheSizeOfItsPicturesWhateverItsHeadSays)
{
    for (const auto& [encoding, name] : {std::pair("-c:v libx264", "avc1"), {"-c:v prores_ks", "apch"}}) {
        SCOPED_TRACE(name);
        const TestHome home;
        ASSERT_TRUE(MakeFilm(home / "a.mov", {.frames = 10, .encoding = encoding}));
        std::string film = TestHome::Slurp(home / "a.mov");
        const size_t entry = film.find(name, film.find("stsd"));
        ASSERT_NE(entry, std::string::npos);
        constexpr size_t sizeInEntry = 28;
        film.replace(entry + sizeInEntry, 4, std::string("\1\x40\0\x28", 4)); // 320 by 40
        home.Put("b.mov", film);
        for (const char* turn : {"new", "known by now"}) {
            MovieReader reader(1);
            ASSERT_TRUE(reader.Open(home / "b.mov", {}));
            EXPECT_EQ(reader.GetWidth(), filmWidth) << turn;
            EXPECT_EQ(reader.GetHeight(), filmHeight) << turn;
        }
    }
}

TEST(MovieReader, ADamagedFirstPictureDoesNotTellTheSize)
{
    const TestHome home;
    ASSERT_TRUE(MakeFilm(home / "a.mov", {.frames = 10, .encoding = "-c:v prores_ks"}));
    const std::string film = TestHome::Slurp(home / "a.mov");
    constexpr size_t sizeBehindMark = 12;
    for (const std::string& size :
         {std::string(4, '\xf0'), std::string(4, '\0'), std::string("\0\x50\0\x50", 4)}) {
        home.Put("b.mov", std::string(film).replace(film.find("icpf") + sizeBehindMark, 4, size));
        for (const char* turn : {"new", "known by now"}) {
            MovieReader reader(1);
            ASSERT_TRUE(reader.Open(home / "b.mov", {})) << turn;
            EXPECT_EQ(reader.GetWidth(), filmWidth) << turn;
            EXPECT_EQ(reader.GetHeight(), filmHeight) << turn;
            EXPECT_EQ(reader.Seek(5).index, 5) << turn;
        }
    }
}

/// The index, which tells the places of the frames, comes last.
TEST(MovieReader, AFilmThatIsStillRecordedHasEachFrameInItsPlace)
{
    for (const char* encoding : {"-c:v mpeg2video -b:v 8M -minrate 8M -maxrate 8M -bufsize 4M -bf 2 -g 12",
                                 "-c:v libx264 -g 12 -bf 2", "-c:v jpeg2000"}) {
        const TestHome home;
        const std::string path = home / "a.mxf";
        // Long frames at first, short ones later
        ASSERT_TRUE(
            MakeFilm(path, {.frames = 200,
                            .rate = "25",
                            .encoding = std::string("-map 0 -map 1 -shortest -c:a pcm_s16le ") + encoding,
                            .filters = ",noise=alls=60:allf=t:enable='lt(n,80)'",
                            .sound = "-f lavfi -i sine=r=48000"}));
        std::filesystem::resize_file(path, GetFileSize(path) * 3 / 4);
        MovieReader film(2);
        ASSERT_TRUE(film.Open(path, {})) << encoding;
        const int count = film.GetFrameCount();
        ASSERT_GT(count, 60) << encoding;
        // Of the last three, one may have been shown before another that is not there yet.
        for (const int frame : {count - 5, count / 2, count / 2 - 1, 5, count - 20, 0}) {
            EXPECT_EQ(ReadNumber(film.Seek(frame)), frame) << encoding;
            EXPECT_EQ(ReadNumber(film.Next()), frame + 1) << encoding;
        }
    }
}

/// Which comes with the first packet only.
TEST(MovieReader, AFilmOfFewColoursKeepsItsPaletteAfterAJump)
{
    for (const auto& [name, encoding] : {std::pair("greys.mov", "-c:v qtrle -pix_fmt gray"),
                                         {"colours.avi", "-c:v rawvideo -pix_fmt pal8"}}) {
        const TestHome home;
        ASSERT_TRUE(MakeFilm(home / name, {.frames = 20, .encoding = encoding}));
        for (const char* turn : {"new", "known by now"}) {
            MovieReader film(1);
            ASSERT_TRUE(film.Open(home / name, {})) << name;
            for (const int frame : {13, 0, 14, 6})
                EXPECT_EQ(ReadNumber(film.Seek(frame)), frame) << name << ", " << turn;
        }
    }
}

TEST(MovieReader, AnEditListMayBeginAnywhere)
{
    const TestHome home;
    for (const auto& [source, encoding] :
         {std::pair<std::string, std::string>("a.mov", "-c:v mpeg2video -q:v 2 -g 12 -bf 2"),
          {"a.mov", "-c:v libx264 -g 250 -bf 3"},
          {"a.mov", "-c:v libx264 -g 12 -bf 2 -x264-params open-gop=1:b-adapt=0"},
          {"a.avi", "-c:v libx264 -g 250 -bf 3"}}) {
        ASSERT_TRUE(MakeFilm(home / source, {.frames = 72, .encoding = encoding}));
        for (const auto& [start, first] : {std::pair("1.9", 46), {"2.2", 53}, {"2.9", 70}}) {
            SCOPED_TRACE(source + ", " + encoding + " from " + start);
            const std::string path = home / (first == 46 ? "b.mov" : "b.mp4");
            ASSERT_TRUE(CutFilm(home / source, start, path));
            MovieReader film(2);
            ASSERT_TRUE(film.Open(path, {}, true));
            ASSERT_EQ(film.GetFrameCount(), 72 - first);
            for (const int frame : {0, 71 - first, 1}) {
                film.Rest();
                EXPECT_EQ(ReadNumber(film.Seek(frame)), first + frame);
            }
            for (int frame = 0; frame < film.GetFrameCount(); ++frame)
                EXPECT_EQ(ReadNumber(film.Read(frame)), first + frame);
        }
    }
}

using Part = std::pair<int, int>; ///< its first frame, and the one after its last

/// As editors do that cut and join without encoding: the film has all its frames, and a list of those shown.
/// Nothing is shown for the first milliseconds of `delay`, as where the sound begins earlier.
void ListParts(const std::string& source, const std::string& path, const std::vector<Part>& parts,
               uint32_t delay = 0)
{
    constexpr uint32_t unit = 512, milliseconds = 40, normalSpeed = 0x10000; // of a frame, at 25 a second
    std::string film = TestHome::Slurp(source);
    const auto write = [&film](size_t at, uint32_t number) {
        for (size_t byte = 0; byte < 4; ++byte)
            film[at + byte] = static_cast<char>(number >> (24 - 8 * byte));
    };
    const auto read = [&film](size_t at) {
        uint32_t number = 0;
        for (size_t byte = 0; byte < 4; ++byte)
            number = number << 8 | static_cast<uint8_t>(film[at + byte]);
        return number;
    };
    const size_t count = film.rfind("elst") + 8;
    size_t entry = count + 4;
    const uint32_t start = read(entry + 4);
    const auto listed = static_cast<uint32_t>(parts.size() + (delay > 0 ? 1 : 0));
    const uint32_t added = 12 * (listed - read(count));
    film.insert(entry, added, '\0');
    for (const char* box : {"moov", "trak", "edts", "elst"})
        write(film.rfind(box) - 4, read(film.rfind(box) - 4) + added);
    write(count, listed);
    const auto add = [&](uint32_t duration, uint32_t from) {
        write(entry, duration);
        write(entry + 4, from);
        write(entry + 8, normalSpeed);
        entry += 12;
    };
    constexpr uint32_t nothing = UINT32_MAX, rounding = 1; // as where frames do not last whole milliseconds
    if (delay > 0)
        add(delay, nothing);
    for (const auto& [first, end] : parts)
        add(static_cast<uint32_t>(end - first) * milliseconds + rounding,
            start + static_cast<uint32_t>(first) * unit);
    ASSERT_TRUE(WriteWholeFile(path, film));
}

TEST(MovieReader, NothingFollowsTheCutAtTheEnd)
{
    const TestHome home;
    const std::string whole = home / "a.mov", path = home / "b.mov";
    constexpr int pauseBegins = 60, pauseEnds = 75; // as in recordings of a screen on which nothing moves
    ASSERT_TRUE(MakeFilm(whole, {.frames = 150,
                                 .rate = "25",
                                 .encoding = "-c:v libx264 -g 24 -bf 0 -fps_mode vfr",
                                 .filters = ",select='lt(n,60)+gte(n,75)'"}));
    for (const uint32_t delay : {0, 400}) {
        ListParts(whole, path, {{0, pauseEnds + 1}}, delay);
        MovieReader film(2);
        ASSERT_TRUE(film.Open(path, {}, true));
        EXPECT_EQ(film.GetFrameCount(), pauseBegins + 1) << delay;
        EXPECT_EQ(ReadNumber(film.Seek(pauseBegins)), pauseEnds) << delay;
        EXPECT_FALSE(film.Next()) << delay;
    }
}

TEST(MovieReader, AnEditListMayHaveSeveralParts)
{
    const TestHome home;
    const std::string whole = home / "a.mov", path = home / "b.mov";
    for (const std::string encoding :
         {"-c:v libx264", "-c:v libx264 -g 48 -bf 3", "-c:v libx264 -g 24 -bf 0",
          "-c:v libx264 -g 20 -bf 3 -x264-params open-gop=1:b-adapt=0:scenecut=0",
          "-c:v libx265 -preset ultrafast -x265-params log-level=none:pools=2:keyint=20:open-gop=1",
          "-c:v prores_ks"}) {
        ASSERT_TRUE(MakeFilm(whole, {.frames = 200, .rate = "25", .encoding = encoding}));
        for (const std::vector<Part>& parts : {std::vector<Part>{{0, 60}, {125, 200}},
                                               {{115, 177}},         // only its ends were cut off
                                               {{0, 7}, {39, 80}},   // it hides more frames than came before
                                               {{0, 60}, {63, 200}}, // both around the same key frame
                                               {{7, 48}, {48, 101}, {130, 131}, {150, 170}},
                                               {{110, 170}, {5, 90}, {5, 20}}}) {
            SCOPED_TRACE(encoding + " from " + std::to_string(parts[0].first));
            ListParts(whole, path, parts);
            std::vector<int> shown;
            for (const auto& [first, end] : parts)
                for (int frame = first; frame < end; ++frame)
                    shown.push_back(frame);
            MovieReader film(2);
            ASSERT_TRUE(film.Open(path, {}, true));
            const int count = film.GetFrameCount();
            ASSERT_EQ(count, static_cast<int>(shown.size()));
            EXPECT_NEAR(film.GetFrameTime(count - 1), (count - 1) * 40, 4);
            EXPECT_EQ(ReadNumber(film.PeekAtFirstFrame()), shown[0]);
            for (int frame = 0; frame < count; ++frame)
                EXPECT_EQ(ReadNumber(film.Read(frame)), shown[frame]) << frame;
            std::mt19937 random(7);
            for (int turn = 0; turn < 50; ++turn) {
                const int frame = static_cast<int>(random() % static_cast<unsigned>(count - 1));
                EXPECT_EQ(ReadNumber(film.Seek(frame)), shown[frame]) << frame;
                EXPECT_EQ(ReadNumber(film.Next()), shown[frame + 1]) << frame << " and one";
            }
        }
    }
}

/// A cut may leave such a frame that nobody is to see, but this film has none.
TEST(MovieReader, AFrameThatIsShownForAMomentCountsInAFilmThatWasNotCut)
{
    const TestHome home;
    ASSERT_TRUE(MakeFilm(home / "a.mov", {.frames = 40,
                                          .encoding = "-c:v mjpeg -pix_fmt yuvj420p -vsync passthrough "
                                                      "-enc_time_base 1/90000 -video_track_timescale 90000",
                                          .filters = ",settb=1/90000,setpts=3600*N-3500*mod(N\\,2)"}));
    MovieReader film(2);
    ASSERT_TRUE(film.Open(home / "a.mov", {}));
    ASSERT_EQ(film.GetFrameCount(), 40);
    for (int frame = 0; frame < 40; ++frame)
        EXPECT_EQ(ReadNumber(film.Read(frame)), frame);
}

/// Their decoder does not keep the hidden frames to itself.
TEST(MovieReader, AV1FilmsMayBeCutToo)
{
    const TestHome home;
    ASSERT_TRUE(MakeFilm(home / "a.mp4",
                         {.frames = 48, .encoding = "-c:v libaom-av1 -usage realtime -cpu-used 8 -g 48"}));
    ASSERT_TRUE(CutFilm(home / "a.mp4", "1", home / "b.mp4"));
    MovieReader film(2);
    ASSERT_TRUE(film.Open(home / "b.mp4", {}));
    ASSERT_EQ(film.GetFrameCount(), 24);
    for (int frame = 0; frame < 24; ++frame)
        EXPECT_EQ(ReadNumber(film.Read(frame)), 24 + frame);
    for (const int frame : {0, 23, 1})
        EXPECT_EQ(ReadNumber(film.Seek(frame)), 24 + frame);
}

/// Xvid puts two pictures into one packet of an AVI. An empty one follows, and the one behind a key frame is
/// marked like it.
TEST(MovieReader, AnEmptyPacketIsNoKeyFrame)
{
    const TestHome home;
    ASSERT_TRUE(MakeFilm(
        home / "a.avi",
        {.frames = 120, .encoding = "-c:v libxvid -bf 2 -g 12 -q:v 2", .filters = ",noise=alls=20:allf=t"}));
    MovieReader film(2);
    ASSERT_TRUE(film.Open(home / "a.avi", {}));
    const auto getRow = [](const MovieFrame& frame) {
        return std::string(reinterpret_cast<const char*>(frame.picture->data[0]), filmWidth);
    };
    std::map<int, std::string> rows;
    for (MovieFrame frame = film.Seek(0); frame; frame = film.Next())
        rows[frame.index] = getRow(frame);
    for (const int target : {50, 60, 90, 100}) {
        film.Seek(0);
        while (film.ReadAhead()) {
        }
        EXPECT_EQ(getRow(film.Seek(target)), rows[target]) << target;
    }
    film.Seek(0);
    for (int late = 15; late < 110; late += 19) {
        film.SkipTo(late);
        const MovieFrame frame = film.Next();
        const std::string row = getRow(frame);
        // Whole, but after a skip perhaps a frame early.
        EXPECT_TRUE(row == rows[frame.index] || row == rows[frame.index + 1]) << frame.index;
    }
}

/// Takes the times off all pictures of an MPEG-2 program stream but those with which decoding can begin.
void KeepTimesOfKeyFrames(const std::string& path)
{
    std::string file = ReadWholeFile(path).value_or("");
    const std::string pictures("\0\0\1\xe0", 4), sequence("\0\0\1\xb3", 4);
    for (size_t at = 0; (at = file.find(pictures, at)) != std::string::npos; at += pictures.size()) {
        const auto byte = [&](size_t place) { return static_cast<unsigned char>(file.at(at + place)); };
        const size_t timeBytes = byte(7) >> 6 == 3 ? 10 : byte(7) >> 6 == 2 ? 5 : 0;
        const size_t end = at + 6 + byte(4) * 256 + byte(5);
        if (file.find(sequence, at) < end)
            continue;
        file[at + 7] = static_cast<char>(byte(7) & 0x3f);
        file.erase(at + 9, timeBytes).insert(at + 9 + byte(8) - timeBytes, timeBytes, '\xff');
    }
    EXPECT_TRUE(WriteWholeFile(path, file));
}

TEST(MovieReader, AnMpegFilmMayTellTheTimesOfItsKeyFramesOnly)
{
    const TestHome home;
    const std::string path = home / "a.mpg";
    ASSERT_TRUE(MakeFilm(path, {.frames = 90,
                                .rate = "25",
                                .encoding = "-c:v mpeg2video -bf 2 -b:v 6M -maxrate 8M -bufsize 1835k -f dvd",
                                .filters = ",scale=720:576:flags=neighbor,noise=alls=40:allf=t"}));
    KeepTimesOfKeyFrames(path);
    MovieReader film(2);
    ASSERT_TRUE(film.Open(path, {}));
    ASSERT_EQ(film.GetFrameCount(), 90);
    for (int frame = 89; frame >= 0; frame -= 5) {
        film.Rest();
        EXPECT_EQ(ReadNumber(film.Seek(frame)), frame);
    }
}

TEST(MovieReader, AJumpToTheEndDecodesFromTheLastKeyFrame)
{
    const TestHome home;
    ASSERT_TRUE(
        MakeFilm(home / "a.mp4", {.frames = 205, .encoding = "-c:v libx264 -g 100 -bf 3 -sc_threshold 0"}));
    MovieReader film(2);
    ASSERT_TRUE(film.Open(home / "a.mp4", {}));
    EXPECT_EQ(ReadNumber(film.Seek(203)), 203);
    EXPECT_EQ(film.GetStartOfPassage(), 200);
    EXPECT_EQ(ReadNumber(film.Next()), 204);
}

TEST(MovieReader, AFrameTellsHowFarItLiesBehindItsKeyFrame)
{
    const TestHome home;
    for (const char* const name : {"a.mp4", "a.ts"}) { // the second has no list of them
        ASSERT_TRUE(
            MakeFilm(home / name, {.frames = 90, .encoding = "-c:v libx264 -g 30 -bf 3 -sc_threshold 0"}));
        MovieReader film(4);
        ASSERT_TRUE(film.Open(home / name, {}));
        for (const int begin : {0, 50}) {
            EXPECT_EQ(film.Seek(begin).way, begin % 30);
            for (int frame = begin + 1; frame < 90; ++frame)
                EXPECT_EQ(film.Next().way, frame % 30) << name << " " << frame;
        }
    }
}

TEST(MovieReader, APictureInTwoHalvesIsOneFrame)
{
    const TestHome home;
    ASSERT_TRUE(MakeInterlacedFilm(home / "a.mp4", 40));
    MovieReader film(2);
    ASSERT_TRUE(film.Open(home / "a.mp4", {}));
    ASSERT_EQ(film.GetFrameCount(), 40);
    EXPECT_DOUBLE_EQ(film.GetFrameRate(), 25);
    EXPECT_DOUBLE_EQ(film.GetFrameTime(30), 1200);
    for (const int frame : {39, 0, 17, 5, 6})
        EXPECT_EQ(ReadNumber(film.Seek(frame)), frame);
}

/// The decoder of CineForm writes a little beyond each plane of a picture.
TEST(MovieReader, KeptFramesAreWhole)
{
    const TestHome home;
    ASSERT_TRUE(MakeFilm(home / "a.mov", {.frames = 2, .encoding = "-c:v cfhd"}));
    MovieReader film(2), withKept(2);
    withKept.PrepareForKeptFrames();
    ASSERT_TRUE(film.Open(home / "a.mov", {}) && withKept.Open(home / "a.mov", {}));
    const MovieFrame expected = film.Seek(1), kept = withKept.Seek(1);
    ASSERT_TRUE(expected && kept);
    for (const int plane : {0, 1, 2})
        EXPECT_EQ(std::memcmp(expected.picture->data[plane], kept.picture->data[plane], filmWidth), 0)
            << plane;
}

/// Phones store the picture lying, and how to turn it.
TEST(MovieReader, APhonesFilmStandsUpright)
{
    const TestHome home;
    constexpr int number = 37;
    ASSERT_TRUE(MakeFilm(home / "a.mp4", {.frames = 40}));
    for (const int angle : {90, 180, 270}) { // to the left
        SCOPED_TRACE(angle);
        const std::string path = home / (std::to_string(angle) + ".mp4");
        const std::string turn = std::to_string(angle), lying = " -i " + (home / "a.mp4") + " -c copy ";
        const std::string command = LIBAVFORMAT_VERSION_MAJOR < 60 ? lying + "-metadata:s:v rotate=" + turn
                                                                   : " -display_rotation " + turn + lying;
        ASSERT_EQ(std::system(("ffmpeg -nostdin -v error" + command + " " + path).c_str()), 0);
        MovieReader film(2);
        ASSERT_TRUE(film.Open(path, {}));
        EXPECT_EQ(film.GetWidth(), angle == 180 ? filmWidth : filmHeight);
        EXPECT_EQ(film.GetHeight(), angle == 180 ? filmHeight : filmWidth);
        const FrameConverter converter({.width = film.GetWidth(),
                                        .height = film.GetHeight(),
                                        .planarFrames = true,
                                        .quarterTurns = film.GetQuarterTurns()});
        const MovieFrame frame = film.Seek(number);
        for (const MediaFrameBuffer& upright :
             {converter.Convert(number, frame.picture), MakeThumbnailPixels(film, frame)})
            for (int digit = 0; digit < 16; ++digit) {
                const int along = 16 * digit + 8;
                const int x = angle == 180 ? filmWidth - along : filmHeight / 2;
                const int y = angle == 180 ? filmHeight / 2 : angle == 270 ? along : filmWidth - along;
                const MediaFrameBuffer::Plane& plane = upright.planes[0];
                EXPECT_EQ(plane.data[y * plane.pitch + 4 * x] > 127, (number >> digit & 1) != 0) << digit;
            }
    }
}

/// Cameras that face their user may store the picture as in a mirror.
TEST(MovieReader, AMirroredFilmShowsWhatWasThere)
{
    const TestHome home;
    const std::string path = home / "a.mp4"; // white in its upper left corner alone
    ASSERT_TRUE(MakeFilm(path, {.frames = 2, .filters = ",drawbox=t=fill,drawbox=c=white:w=32:h=16:t=fill"}));
    std::string file = ReadWholeFile(path).value_or("");
    const size_t matrix = file.find("tkhd") + 44;
    struct Case {
        signed char right[2], down[2]; ///< where the stored picture's axes lead
        bool isRight, isLow;           ///< the white corner
    };
    for (const Case& test : std::initializer_list<Case>{{{-1, 0}, {0, 1}, true, false},
                                                        {{1, 0}, {0, -1}, false, true},
                                                        {{0, 1}, {1, 0}, false, false},
                                                        {{0, -1}, {-1, 0}, true, true}}) {
        SCOPED_TRACE(testing::PrintToString(test.right));
        for (int i = 0; i < 2; ++i)
            for (const auto& [place, value] : {std::pair(i, test.right[i]), std::pair(i + 3, test.down[i])})
                file.replace(
                    matrix + 4 * place, 4,
                    {value < 0 ? '\xff' : '\0', value < 0 ? '\xff' : static_cast<char>(value), '\0', '\0'});
        ASSERT_TRUE(WriteWholeFile(path, file));
        MovieReader film(2);
        ASSERT_TRUE(film.Open(path, {}));
        const int width = film.GetWidth(), height = film.GetHeight();
        const FrameConverter converter(
            {.width = width, .height = height, .quarterTurns = film.GetQuarterTurns()});
        const MediaFrameBuffer upright = converter.Convert(0, film.Seek(0).picture);
        for (const bool isRight : {false, true})
            for (const bool isLow : {false, true}) {
                const int x = isRight ? width - 8 : 8, y = isLow ? height - 8 : 8;
                const unsigned char pixel = upright.planes[0].data[y * upright.planes[0].pitch + 4 * x];
                EXPECT_EQ(pixel > 127, isRight == test.isRight && isLow == test.isLow) << x << ", " << y;
            }
    }
}

TEST(MovieReader, AJumpIntoALongDamagedEndGivesTheLastWholeFrame)
{
    const TestHome home;
    const std::string path = home / "a.mov";
    ASSERT_TRUE(MakeFilm(path, {.encoding = "-c:v prores_ks -movflags faststart"}));
    Damage(path, 0.3, static_cast<int>(static_cast<double>(std::filesystem::file_size(path)) * 0.7));
    MovieReader film(2);
    ASSERT_TRUE(film.Open(path, {}));
    EXPECT_LT(film.GetFrameCount(), 120);
    EXPECT_GT(ReadNumber(film.Seek(299)), 60);
}

TEST(MovieReader, ALargeFilmOpensWithoutAJumpToItsEndAndGivesTheThumbnailsFrame)
{
    const TestHome home;
    ASSERT_TRUE(MakeFilm(home / "a.mp4", {.frames = 16,
                                          .encoding = "-c:v libx264 -preset superfast",
                                          .filters = ",scale=2560:1600:flags=neighbor"}));
    MovieReader film(2);
    ASSERT_TRUE(film.Open(home / "a.mp4", {}));
    EXPECT_EQ(film.GetPassage(), 1) << "only the look at its last packets";
    EXPECT_EQ(ReadNumber(film.Glimpse(6)), 6);
    EXPECT_EQ(ReadNumber(film.Next()), 7);
    EXPECT_EQ(ReadNumber(film.PeekAtFirstFrame()), 0);
    EXPECT_EQ(ReadNumber(film.Seek(0)), 0);
    EXPECT_EQ(ReadNumber(film.Next()), 1) << "the decoder goes on, although it was told of an end";
}

/// Else a film that is decoded too slowly would fall further and further behind.
TEST(MovieReader, ALatePlayerGoesOnWhereItShouldBeHoweverFarThatIs)
{
    const TestHome home;
    ASSERT_TRUE(MakeFilm(home / "a.mov", {.encoding = "-c:v mjpeg -pix_fmt yuvj420p"}));
    MovieReader film(2);
    ASSERT_TRUE(film.Open(home / "a.mov", {}));
    ASSERT_EQ(film.Seek(0).index, 0);
    for (const int late : {100, 250, 299}) {
        MovieFrame frame;
        for (int turn = 0; frame.index < late && turn < 5; ++turn) { // some are in the decoder's threads
            film.SkipTo(late);
            frame = film.Next();
        }
        EXPECT_EQ(frame.index, late);
        EXPECT_EQ(ReadNumber(frame), late);
    }
}

bool IsSamePicture(const MovieFrame& one, const MovieFrame& other)
{
    for (int row = 0; row < filmHeight; ++row) {
        const AVFrame &first = *one.picture, &second = *other.picture;
        if (std::memcmp(first.data[0] + row * first.linesize[0], second.data[0] + row * second.linesize[0],
                        filmWidth) != 0)
            return false;
    }
    return true;
}

/// Some pictures are made from those before the key frame that follows them in the file. Where these were
/// left out, an H.264 decoder makes up others and goes on from them.
TEST(MovieReader, ALatePlayerSeesNoBrokenPictures)
{
    const TestHome home;
    for (const char* encoding :
         {"-c:v libx264 -g 12 -bf 4 -x264-params open-gop=1:scenecut=0:ref=4",
          "-c:v libx264 -x264-params intra-refresh=1:keyint=20:bframes=0:ref=1:scenecut=0",
          "-c:v libx265 -preset ultrafast -x265-params "
          "log-level=none:pools=2:keyint=10:bframes=4:open-gop=1"}) {
        ASSERT_TRUE(MakeFilm(home / "a.mp4", {.encoding = encoding, .filters = ",noise=alls=40:allf=t"}));
        MovieReader film(1), inOrder(2);
        ASSERT_TRUE(film.Open(home / "a.mp4", {}));
        ASSERT_TRUE(inOrder.Open(home / "a.mp4", {}));
        ASSERT_EQ(film.Seek(0).index, 0);
        MovieFrame whole = inOrder.Seek(0);
        std::mt19937 random(7);
        for (MovieFrame frame; frame.index < 250;) {
            if (random() % 3 != 0)
                film.SkipTo(frame.index + 2 + static_cast<int>(random() % 25));
            frame = film.Next();
            ASSERT_TRUE(frame);
            while (whole.index < frame.index)
                whole = inOrder.Next();
            EXPECT_TRUE(IsSamePicture(frame, whole)) << frame.index << ' ' << encoding;
        }
    }
}

/// The decoder still has the pictures from before the packets that are left out.
TEST(MovieReader, AShortJumpOverWhatWasReadAheadGivesAWholePicture)
{
    const TestHome home;
    ASSERT_TRUE(MakeFilm(home / "a.mp4",
                         {.encoding = "-c:v libx264 -g 12 -bf 4 -x264-params open-gop=1:scenecut=0"}));
    for (const int step : {17, 30, 41}) {
        MovieReader film(2);
        ASSERT_TRUE(film.Open(home / "a.mp4", {}));
        for (int frame = 0; frame < 250; frame += step) {
            for (int next = frame; next < frame + 8; ++next) {
                const MovieFrame found = film.Read(next);
                ASSERT_EQ(found.index, next);
                EXPECT_EQ(ReadNumber(found), next);
            }
            while (film.ReadAhead())
                continue;
        }
    }
}

/// A pause, a jump and the end of the film have to wait for it, and no picture comes meanwhile.
TEST(MovieReader, ALatePlayerIsNotHeldUpByASlowDisk)
{
    const TestHome home;
    ASSERT_TRUE(MakeFilm(home / "a.mov", {.encoding = "-shortest -c:v mjpeg -pix_fmt yuvj420p -c:a pcm_s16le",
                                          .sound = "-f lavfi -i sine"}));
    MovieReader film(1);
    std::chrono::milliseconds delay(0);
    film.onSound = [&](const AVPacket&) { std::this_thread::sleep_for(delay); };
    ASSERT_TRUE(film.Open(home / "a.mov", {}));
    ASSERT_EQ(film.Seek(0).index, 0);
    delay = std::chrono::milliseconds(20);
    film.SkipTo(299);
    delay = {};
    const int onTheWay = film.Next().index;
    EXPECT_GT(onTheWay, 0);
    EXPECT_LT(onTheWay, 299);
}

TEST(MovieReader, TimesCountFromTheFirstFrame)
{
    const TestHome home;
    const std::string path = home / "a.ts";
    ASSERT_TRUE(MakeFilm(path, {.frames = 50, .rate = "25"}));
    MovieReader film(2);
    ASSERT_TRUE(film.Open(path, {}));
    EXPECT_GT(film.GetStartTime(), 1000);
    EXPECT_DOUBLE_EQ(film.GetFrameTime(0), 0);
    EXPECT_DOUBLE_EQ(film.GetFrameTime(25), 1000);
}

TEST(MovieReader, AnIrregularTimeAmongTheFirstFramesIsFoundAlthoughTheRatesAgree)
{
    const TestHome home;
    const std::string path = home / "a.mp4";
    ASSERT_TRUE(MakeFilm(
        path, {.frames = 200,
               .encoding = "-c:v libx264 -vsync vfr -enc_time_base 1/24000 -video_track_timescale 24000",
               .filters = ",settb=1/24000,setpts='1000*N+if(eq(N,50),300)'"}));
    MovieReader film(2);
    ASSERT_TRUE(film.Open(path, {}));
    ASSERT_EQ(film.GetFrameCount(), 200);
    EXPECT_NEAR(film.GetFrameTime(50), 50 * 1000 / 24.0 + 12.5, 0.1);
    EXPECT_NEAR(film.GetFrameTime(199), 199 * 1000 / 24.0, 0.1);
}

static size_t CountBytesRead()
{
    std::string name;
    size_t count = 0;
    std::ifstream("/proc/self/io") >> name >> count;
    return count;
}

/// Such as recordings that were joined: one kept all others of a session waiting for as long as its disk took
/// to give all of it.
TEST(MovieReader, IrregularTimesAreFoundWithoutReadingTheWholeFilm)
{
    const TestHome home;
    const std::string path = home / "film.mov";
    const auto read = [&](bool isQuick) {
        Preferences::GetInstance().Set(&ApplicationPreferences::DisableFastInterestingTimes, !isQuick);
        MovieFile film;
        EXPECT_TRUE(film.Open(path, {}));
        const size_t before = CountBytesRead();
        const std::vector<int64_t> stamps = film.ReadFrameStamps();
        return std::pair(stamps, CountBytesRead() - before);
    };
    for (const std::string codec : {"libx264 -bf 3 -crf 1", "libx265 -crf 1 -x265-params log-level=none",
                                    "mpeg4 -bf 2 -q:v 1", "prores_ks"}) {
        SCOPED_TRACE(codec);
        ASSERT_TRUE(MakeFilm(path, {.frames = 300,
                                    .encoding = "-c:v " + codec + " -vsync vfr -enc_time_base 1/1000",
                                    .filters = ",noise=alls=100:allf=t,settb=1/1000,setpts='40*N+7*mod(N,3)'",
                                    .sound = "-f lavfi -i sine=duration=12"}));
        const auto [stamps, bytes] = read(true);
        const auto [known, allBytes] = read(false);
        EXPECT_LT(bytes, allBytes * 2 / 3); // the beginning is looked at in any case
        EXPECT_EQ(stamps, known);
        EXPECT_EQ(stamps.size(), 300);
    }
}

/// A recorded screen leaves out frames that show nothing new. A film made at the named rate would be too
/// short.
TEST(MovieReader, AFilmWithManyGapsHasTheRateOfItsFrames)
{
    const TestHome home;
    ASSERT_TRUE(MakeFilm(home / "a.mp4",
                         {.frames = 100,
                          .rate = "30",
                          .encoding = "-c:v libx264 -vsync vfr -enc_time_base 1/30 -video_track_timescale 30",
                          .filters = ",setpts='floor(N*3/2)'"}));
    MovieReader film(2);
    ASSERT_TRUE(film.Open(home / "a.mp4", {}));
    EXPECT_NEAR(film.GetFrameRate(), 20, 0.2);
}

/// As when it is rendered once more while a slow disk is read.
TEST(MovieReader, WhatWasFoundInAFilmIsNotTakenForThatOfItsNextVersion)
{
    const TestHome home;
    const std::string path = home / "a.mp4";
    ASSERT_TRUE(MakeFilm(path, {.frames = 30}));
    ASSERT_TRUE(MakeFilm(home / "new.mp4", {.frames = 20, .encoding = "-c:v libx264 -pix_fmt yuv444p"}));
    MovieFile before;
    ASSERT_TRUE(before.Open(path, {}));
    const FrameStamps stamps = std::make_shared<const std::vector<int64_t>>(before.ReadFrameStamps());
    std::filesystem::rename(home / "new.mp4", path);
    before.RememberFrameStamps(stamps);

    MovieReader film(2);
    ASSERT_TRUE(film.Open(path, {}));
    EXPECT_EQ(film.GetFrameCount(), 20);
    EXPECT_EQ(ReadNumber(film.Seek(19)), 19);
}

TEST(MovieReader, EncryptedFilmsAreReadFromMemory)
{
    const TestHome home;
    const EncryptionKeys keys{"vector", "key"};
    // With its table of contents behind the pictures, the file is read from its end as well.
    ASSERT_TRUE(MakeFilm(home / "plain.mp4", {.frames = 100}));
    ASSERT_TRUE(EncryptFile(keys, home / "plain.mp4", home / "a.mp4"));
    MovieReader film(2);
    ASSERT_TRUE(film.Open(home / "a.mp4", keys));
    for (const int frame : {99, 0, 57})
        EXPECT_EQ(ReadNumber(film.Seek(frame)), frame);
    EXPECT_FALSE(MovieReader(2).Open(home / "a.mp4", {}));
    EXPECT_FALSE(MovieReader(2).Open(home / "a.mp4", EncryptionKeys{"vector", "other"}));
}

/// A list of films counts as a film, and whoever has the session's keys can offer one.
TEST(MovieReader, AnEncryptedFilmCallsNoAddress)
{
    const TestHome home;
    std::atomic<int> calls = 0;
    const LocalServer server([&](LocalServer::Peer& peer) {
        ++calls;
        peer.ReadRequest();
        peer.Write(MakeAnswer("no film"));
    });
    home.Put("list.xml", "<?xml version=\"1.0\"?><MPD xmlns=\"urn:mpeg:dash:schema:mpd:2011\" "
                         "type=\"static\" profiles=\"urn:mpeg:dash:profile:isoff-on-demand:2011\" "
                         "mediaPresentationDuration=\"PT10S\" minBufferTime=\"PT1S\"><Period><AdaptationSet "
                         "mimeType=\"video/mp4\"><Representation id=\"1\" bandwidth=\"1000\" width=\"64\" "
                         "height=\"48\"><BaseURL>" +
                             server.GetAddress("/film.mp4") +
                             "</BaseURL></Representation></AdaptationSet></Period></MPD>");
    const EncryptionKeys keys{"vector", "key"};
    ASSERT_TRUE(EncryptFile(keys, home / "list.xml", home / "film.mp4"));
    EXPECT_FALSE(MovieReader(2).Open(home / "film.mp4", keys));
    EXPECT_EQ(calls, 0);
}

/// Old captures and copies of discs are several films in one file, and the times begin again in each.
TEST(MovieReader, JoinedFilmsFollowEachOther)
{
    const TestHome home;
    constexpr int first = 120, second = 90;
    // Captures of a broadcast have the times of its clock.
    for (const auto& [kind, encoding, clock] :
         {std::tuple("mpg", "-c:v mpeg2video -bf 2 -q:v 2 -g 15", ""),
          {"ts", "-c:v libx264 -g 30 -bf 3", ""},
          {"ts", "-c:v libx264 -g 30 -bf 3", " -output_ts_offset 7200"}}) {
        SCOPED_TRACE(std::string(kind) + clock);
        const std::string path = home / "joined." + kind;
        const std::string parts[] = {home / "a." + kind, home / "b." + kind};
        const std::string noise = ",noise=alls=40:allf=t";
        ASSERT_TRUE(MakeFilm(parts[0], {first, "25", std::string(encoding) + clock, noise}));
        ASSERT_TRUE(MakeFilm(parts[1], {second, "25", encoding, noise}));
        ASSERT_TRUE(WriteWholeFile(path, TestHome::Slurp(parts[0]) + TestHome::Slurp(parts[1])));
        MovieReader film(2);
        ASSERT_TRUE(film.Open(path, {}));
        ASSERT_EQ(film.GetFrameCount(), first + second);
        EXPECT_NEAR(film.GetFrameTime(first + 10), (first + 10) * 40, 1);
        for (int frame = 0; frame < first + second; ++frame)
            ASSERT_EQ(ReadNumber(film.Read(frame)), frame % first) << frame;
        for (const int frame : {20, 150, 119, 120, 209, 0, 121, 118, 200})
            EXPECT_EQ(ReadNumber(film.Seek(frame)), frame % first) << frame;
    }
}

/// Where another encoding begins, FFmpeg guesses times of decoding wrongly in Matroska, which has none, and
/// knows none for the first packet of a stream.
TEST(MovieReader, AFilmOfTwoEncodingsIsWhole)
{
    const TestHome home;
    constexpr int first = 60, second = 140;
    ASSERT_TRUE(MakeFilm(home / "a.ts", {first, "25", "-c:v libx264 -bf 0"}));
    ASSERT_TRUE(
        MakeFilm(home / "b.ts",
                 {second, "25", "-c:v libx264 -bf 3 -x264-params b-adapt=0 -vsync vfr -enc_time_base 1/1000",
                  ",settb=1/1000,setpts='40*N+3000*floor(N/7)'"}));
    home.Put("list", "file a.ts\nfile b.ts\n");
    for (const char* name : {"joined.mkv", "joined.ts"}) {
        SCOPED_TRACE(name);
        const std::string path = home / name;
        ASSERT_EQ(
            std::system(
                ("ffmpeg -nostdin -v error -f concat -i " + home / "list" + " -c copy " + path).c_str()),
            0);
        MovieReader film(2);
        ASSERT_TRUE(film.Open(path, {}));
        ASSERT_EQ(film.GetFrameCount(), first + second);
        for (int frame = 0; frame < first + second; ++frame)
            ASSERT_EQ(ReadNumber(film.Read(frame)), frame < first ? frame : frame - first) << frame;
    }
}

TEST(MovieReader, OnlyFilmsAreOpened)
{
    const TestHome home;
    home.Put("a.txt", "Notes about the cut\n\nThe second shot is too long.\n");
    home.Put("a.nfo", std::string(3000, 'x'));
    home.Put("empty.mp4", "");
    ASSERT_EQ(std::system(("ffmpeg -nostdin -v error -f lavfi -i sine -t 1 " + home / "sound.m4a").c_str()),
              0);
    ASSERT_TRUE(MakeFilm(home / "a.dpx", {.frames = 1, .encoding = ""}));
    std::filesystem::rename(home / "a.dpx", home / "scan.mov");
    for (const char* name : {"a.txt", "a.nfo", "empty.mp4", "sound.m4a", "scan.mov", "missing.mp4"})
        EXPECT_FALSE(MovieReader(2).Open(home / name, {})) << name;
}

TEST(MovieReader, NamesWithColonsAndSignsAreFiles)
{
    const TestHome home;
    const std::string path = home / "sc:12 %03d é.mp4";
    ASSERT_TRUE(MakeFilm(home / "a.mp4", {.frames = 10}));
    std::filesystem::rename(home / "a.mp4", path);
    EXPECT_TRUE(MovieReader(2).Open(path, {}));
}

} // namespace
