// Each figure stands beside the tool that people would measure it by: both work on the same file, take turns,
// and the best run of each counts, so that whoever else uses the machine disturbs little.
#include "benchmarks/Figure.h"
#include "benchmarks/widgets/media/FilmFigures.h"
#include "common/foundations/Files.h"
#include "common/foundations/Text.h"
#include "common/preferences/Preferences.h"
#include "common/session/MovieListEntry.h"
#include "tests/support/OffscreenGl.h"
#include "widgets/media/FfmpegPointers.h"
#include "widgets/media/FrameConverter.h"
#include "widgets/media/IMovieScreen.h"
#include "widgets/media/ImageFile.h"
#include "widgets/media/MediaFFMpeg.h"
#include "widgets/media/MediaFramePlayback.h"
#include "widgets/media/MovieReader.h"
#include "widgets/media/PictureMemory.h"

#include <FreeImage.h>
#include <GL/gl.h>
#include <OpenEXR/ImfRgbaFile.h>

#include <algorithm>
#include <atomic>
#include <climits>
#include <cstring>
#include <random>
#include <thread>

namespace
{

// Measures decoding, seeking, picture sequences, stepping back, backward play and memory, each in
// a function that prints its own figure. The main function sets up picture memory, the cache size
// and an OpenGL context once, then runs the wanted figures one after another on films that are
// made on first need. Plain throughput goes through Compare, while the functions that drive a
// player give it a Screen and poll that or the player's current frame until the awaited state is
// there.
template <class Function> Function* GetGl(const char* name)
{
    static void* const library = dlopen("libGL.so.1", RTLD_NOW | RTLD_GLOBAL);
    return reinterpret_cast<Function*>(dlsym(library, name));
}

/// Every frame becomes a texture.
void MeasureUploads(const char* name, const std::string& path)
{
    // Looked up once, so that the search for the symbol is not part of every frame.
    static const auto upload = GetGl<decltype(glTexSubImage2D)>("glTexSubImage2D");
    int width = 0;
    MeasureFrames(name, path, false, [&](const MediaFrameBuffer& buffer) {
        // Storage for the texture is made when the width changes; after that the pixels are just
        // replaced. The width outlives the single run, so the later turns on the same film do not
        // allocate again.
        if (buffer.width != width)
            GetGl<decltype(glTexImage2D)>("glTexImage2D")(GL_TEXTURE_2D, 0, GL_RGBA8, buffer.width,
                                                          buffer.height, 0, GL_RGBA, GL_UNSIGNED_BYTE,
                                                          nullptr);
        width = buffer.width;
        upload(GL_TEXTURE_2D, 0, 0, 0, buffer.width, buffer.height, GL_RGBA, GL_UNSIGNED_BYTE,
               buffer.planes[0].data);
    });
}

/// From the key frame before it, without any haste or memory.
void SeekPlainly(AVFormatContext* format, AVCodecContext* codec, int stream, int64_t stamp)
{
    // Goes to a key frame at or before the stamp, since the frames after it can only be decoded
    // from there. The flush then drops what the decoder holds from the old place and lets it take
    // packets again after an earlier end of file.
    av_seek_frame(format, stream, stamp, AVSEEK_FLAG_BACKWARD);
    avcodec_flush_buffers(codec);
    const PacketPointer packet(av_packet_alloc());
    const FramePointer frame(av_frame_alloc());
    while (true) {
        // Packets of other streams are skipped. At the end of the file an empty packet makes the
        // decoder hand out the frames that it has held back.
        const bool isThere = av_read_frame(format, packet.get()) >= 0;
        if (isThere && packet->stream_index == stream)
            avcodec_send_packet(codec, packet.get());
        else if (!isThere)
            avcodec_send_packet(codec, nullptr);
        av_packet_unref(packet.get());
        while (avcodec_receive_frame(codec, frame.get()) == 0) {
            // Frames come out in the order of showing, so the first one at or past the stamp is
            // the one sought. The stamp must not lie behind the last frame, because reaching it is
            // what ends the loop.
            if (frame->best_effort_timestamp >= stamp)
                return;
        }
    }
}

void MeasureSeeks(const char* name, const std::string& path)
{
    constexpr int seeks = 12;
    MovieReader film;
    film.Open(path, {});
    AVFormatContext* format = nullptr;
    avformat_open_input(&format, path.c_str(), nullptr, nullptr);
    avformat_find_stream_info(format, nullptr);
    const int stream = av_find_best_stream(format, AVMEDIA_TYPE_VIDEO, -1, -1, nullptr, 0);
    const AVCodecParameters* parameters = format->streams[stream]->codecpar;
    const AVCodec* decoder = avcodec_find_decoder(parameters->codec_id);
    const CodecPointer codec(avcodec_alloc_context3(decoder));
    avcodec_parameters_to_context(codec.get(), parameters);
    // Zero lets FFmpeg choose the number of threads, and it has to be set before the codec is
    // opened.
    codec->thread_count = 0;
    avcodec_open2(codec.get(), decoder, nullptr);

    // The fixed seed makes every start of the benchmark seek the same frames.
    std::mt19937 random(5);
    // From zero and not from the defaults of 1e300, as the best times are added up here.
    Times sum{0, 0};
    for (int seek = 0; seek < seeks; ++seek) {
        const int frame = static_cast<int>(random() % static_cast<unsigned>(film.GetFrameCount()));
        // The end of the film that is farther away: of 480 frames, frame 300 is approached from 0
        // and frame 100 from 479.
        const int far = frame > film.GetFrameCount() / 2 ? 0 : film.GetFrameCount() - 1;
        // Milliseconds become microseconds before rounding. At 24 frames a second frame 1 is at
        // 41.667 ms, or 41667 µs, which is 512 in a time base of 1/12288. Whole milliseconds would
        // give 516, past the frame's own stamp, and the plain loop would stop one frame late.
        const int64_t stamp =
            av_rescale_q(std::llround((film.GetStartTime() + film.GetFrameTime(frame)) * 1000), {1, 1000000},
                         format->streams[stream]->time_base);
        Times best;
        for (int turn = 0; turn < 5; ++turn) {
            film.Seek(far); // so that nothing of the frame is left from the last turn
            std::this_thread::sleep_for(
                std::chrono::milliseconds(50)); // the threads come to rest, as the other's
            best.ours = std::min(best.ours, BestMilliseconds(1, [&] { film.Seek(frame); }));
            best.theirs = std::min(
                best.theirs, BestMilliseconds(1, [&] { SeekPlainly(format, codec.get(), stream, stamp); }));
        }
        // The best of five turns for each frame is added, so the printed times are means over
        // twelve frames.
        sum.ours += best.ours;
        sum.theirs += best.theirs;
    }
    avformat_close_input(&format);
    std::printf("# %s: %.1f ms, plain loop %.1f\n", name, sum.ours / seeks, sum.theirs / seeks);
    PrintAtMost(name, sum.ours / sum.theirs, "of a plain loop", 1.2);
}

// Takes the place of the movie window for a player and notes what comes. The members are atomic
// because they may be read in a waiting loop while the player changes them.
struct Screen : IMovieScreen {
    bool ShowFrame(MediaBase& media) override
    {
        // What ShowDueFrame returns is added, so a call that yields zero or false does not count
        // as a picture.
        shown += media.ShowDueFrame();
        return true;
    }
    void RequestRedraw() override {}
    // Stays set until somebody clears it, which a second playback has to do before it starts.
    void OnRangeEnd() override { hasEnded = true; }
    std::atomic<int> shown{0};
    std::atomic<bool> hasEnded{false};
};

// The three readers return the same untyped pointer, so that MeasureSequence can take any of them.
// The shared pointer remembers how its picture is freed.
std::shared_ptr<void> ReadPicture(const std::string& path)
{
    return LoadImageFile(path).bitmap;
}

/// With nothing but FreeImage.
std::shared_ptr<void> ReadPng(const std::string& path)
{
    // The function that frees the bitmap must be given here, as a pointer to void has none of its
    // own.
    return {FreeImage_Load(FIF_PNG, path.c_str(), PNG_IGNOREGAMMA), &FreeImage_Unload};
}

/// With nothing but OpenEXR, as half floats.
std::shared_ptr<void> ReadHalfFloats(const std::string& path)
{
    Imf::RgbaInputFile file(path.c_str());
    // The data window includes its last pixel: from 0 to 1919 is a width of 1920, hence the one
    // that is added.
    const Imath::V2i size = file.dataWindow().size() + Imath::V2i(1, 1);
    const std::shared_ptr<Imf::Rgba[]> pixels(new Imf::Rgba[static_cast<size_t>(size.x) * size.y]);
    // The strides count pixels, and the base is the address of pixel (0, 0), so the window has to
    // start there.
    file.setFrameBuffer(pixels.get(), 1, static_cast<size_t>(size.x));
    file.readPixels(0, size.y - 1);
    return pixels;
}

void MeasureSequence(const char* name, const std::string& pattern, int frames,
                     std::shared_ptr<void> (*read)(const std::string&) = ReadPicture)
{
    constexpr int threads = 5; // as many as the sequence has
    std::vector<std::string> paths;
    for (int frame = 0; frame < frames; ++frame)
        paths.push_back(FormatText(pattern.c_str(), frame));
    // Each worker takes the next number from the shared counter, so every picture is read once and
    // goes into its own slot without a lock. The workers are declared last and are therefore
    // joined first, within the measured time.
    const auto readPlainly = [&] {
        std::atomic<int> next{0};
        std::vector<std::shared_ptr<void>> pictures(paths.size());
        std::vector<std::jthread> workers;
        for (int thread = 0; thread < threads; ++thread) {
            workers.emplace_back([&] {
                for (int frame = next++; frame < frames; frame = next++)
                    pictures[static_cast<size_t>(frame)] = read(paths[static_cast<size_t>(frame)]);
            });
        }
    };
    const auto fillCache = [&] {
        MovieListEntry entry;
        entry.totalFrames = frames;
        MediaFramePlayback sequence;
        Screen screen;
        sequence.Open(paths[0], 0, {.screen = &screen}, entry);
        // Ends when all frames are in the cache at the same moment, so the cache has to have room
        // for the whole sequence.
        while (true) {
            const std::vector<bool> cached = sequence.GetCachedFrameList();
            if (std::count(cached.begin(), cached.end(), true) == frames)
                return;
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
        }
    };
    constexpr size_t needed = 1024; // for all pictures
    // The block is let go as soon as it has been touched, which leaves its memory free for the run
    // that follows.
    const Times times = Compare(fillCache, readPlainly, [] { FetchMemory(needed); });
    std::printf("# %s: %.0f frames a second, plain %.0f\n", name, frames * 1000 / times.ours,
                frames * 1000 / times.theirs);
    PrintAtLeast(name, times.theirs / times.ours, "of a plain parallel read", 0.9);
}

double GetMemory()
{
    const std::string status = ReadWholeFile("/proc/self/statm").value_or("");
    // The second number in statm is the resident memory in pages of 4 KB. After "5000 25600" it is
    // 25600 pages, or 100 MB.
    return std::strtod(status.c_str() + status.find(' '), nullptr) * 4096 / (1 << 20);
}

/// Memory that is fetched for a while to come. A virtual machine gives back to its host what has been free
/// for two seconds, so this is held, and let go bit by bit as the program takes more.
class MemoryAtHand
{
public:
    explicit MemoryAtHand(size_t megabytes)
    {
        // Whole pieces only: 4608 MB are 144 of them, and a remainder would be dropped.
        for (size_t piece = 0; piece < megabytes / pieceMegabytes; ++piece)
            held.push_back(FetchMemory(pieceMegabytes));
        // Started once all pieces are held; from here on only this thread changes the list. The
        // destructor of the thread asks it to stop and waits for it.
        thread = std::jthread([this](const std::stop_token& stop) { LetGo(stop); });
    }

private:
    static constexpr size_t pieceMegabytes = 32;

    void LetGo(const std::stop_token& stop)
    {
        constexpr double ahead = 2 * pieceMegabytes;
        // Taken once, as the level to keep. With 5000 MB at the start it is 4936, so two pieces of
        // 32 MB go at once, and another follows whenever the program has taken more of that room.
        const double most = GetMemory() - ahead;
        while (!stop.stop_requested() && !held.empty()) {
            if (GetMemory() > most)
                held.pop_back();
            else
                std::this_thread::sleep_for(std::chrono::milliseconds(5));
        }
    }

    std::vector<FetchedMemory> held;
    std::jthread thread; ///< last: it uses everything above
};

/// Somebody steps back ten times a second, through films with a key frame every 250 frames, as encoders make
/// them unasked. The first step may wait; no other one does, nor does the thread that asks. Only where a
/// plain decoder would not have the frames of the first group by the time they are reached, a step may take
/// what it lacks.
void MeasureStepsBack(const char* name, const std::string& path)
{
    using namespace std::chrono_literals;
    constexpr int steps = 240;
    // Of 480 frames the steps go from 479 down to 239, and so into the first group, which ends at
    // frame 249.
    constexpr int group = 250;
    constexpr double pace = 100;
    const std::string plainly =
        "ffmpeg -nostdin -v error -i " + path + " -frames:v " + std::to_string(group) + " -f null -";
    const double plain = BestMilliseconds(1, [&] {
        if (std::system(plainly.c_str()) != 0)
            std::exit(1);
    });
    constexpr size_t needed = 4608; // for the frames that are kept
    const MemoryAtHand memory(needed);
    MovieListEntry entry;
    Screen screen;
    MediaFFMpeg film;
    film.Open(path, INT_MAX, {.screen = &screen, .planarFrames = true}, entry);
    const int from = film.GetFrameCount() - 1;
    const auto isShown = [&](int frame) {
        return film.GetFrameBuffer() && film.GetFrameBuffer().frame == frame;
    };
    // The steps are counted from the last frame, so it has to be on show before the first of them.
    while (!isShown(from))
        std::this_thread::sleep_for(1ms);
    std::this_thread::sleep_for(1s);
    std::vector<double> waits;
    double longestCall = 0;
    auto due = std::chrono::steady_clock::now();
    for (int step = 1; step <= steps; ++step, due += 100ms) {
        std::this_thread::sleep_until(due);
        // The call itself is timed apart from the wait for its picture, since it would hold up the
        // thread that asks.
        longestCall = std::max(longestCall, BestMilliseconds(1, [&] { film.SetCurrentFrame(from - step); }));
        waits.push_back(BestMilliseconds(1, [&] {
            while (!isShown(from - step))
                std::this_thread::sleep_for(1ms);
        }));
        // After a long wait the schedule moves along: if a step due at 0 is shown at 500 ms, the
        // next one is due at 500. Otherwise the steps missed meanwhile would follow in a burst,
        // faster than the pace.
        due = std::max(due, std::chrono::steady_clock::now() - 100ms);
    }
    const auto longest = std::max_element(waits.begin(), waits.end());
    std::printf(
        "# %s: step %d waited %.0f ms, the longest call %.1f ms, %.0f MB; %d frames take a plain decoder "
        "%.0f ms\n",
        name, static_cast<int>(longest - waits.begin()) + 1, *longest, longestCall, GetMemory(), group,
        plain);
    // The time that a plain decoder would still need when the first group is reached. From frame
    // 479 there are 230 steps, or 23 s, before that; from frame 299 there are 50, or 5 s, so a
    // decoder that takes 5.4 s lacks 400 ms.
    const double lacking = plain - (from + 1 - group) * pace;
    // The first wait is left out here, though the line above may name it as the longest.
    PrintAtMost(name, std::max(*std::max_element(waits.begin() + 1, waits.end()), longestCall), "ms",
                std::max(pace, lacking));
}

/// Playing backwards shows every second frame, as many a second as forwards.
void MeasurePlayingBack(const char* name, const std::string& path)
{
    MovieListEntry entry;
    Screen screen;
    MediaFFMpeg film;
    film.Open(path, 0, {.screen = &screen, .planarFrames = true}, entry);
    film.Play(-1, film.GetFrameCount() - 1);
    // Counting starts after two pictures, so that opening the film and getting under way are not
    // measured.
    while (screen.shown < 2)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    const int before = screen.shown;
    const double taken = BestMilliseconds(1, [&] {
        while (!screen.hasEnded)
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
    });
    // Pictures a second as a share of the film's rate: 238 in 10 s are 23.8, or 99 % of 24.
    PrintAtLeast(name, (screen.shown - before) * 1000 / taken / film.GetFrameRate() * 100, "% of the pace",
                 90);
}

/// Playing a film again and again takes no more memory than the first rounds. These are two, and each begins
/// with a pause: only then have the pools of frames grown to their full size, whatever else the machine does.
void MeasureMemory(const std::string& path)
{
    MovieListEntry entry;
    Screen screen;
    MediaFFMpeg film;
    film.Open(path, 0, {.screen = &screen, .planarFrames = true}, entry);
    double settled = 0;
    double highest = 0;
    for (int round = 0; round < 4; ++round) {
        film.Play(0, 0);
        std::this_thread::sleep_for(std::chrono::seconds(1));
        // Cleared before playing starts. Afterwards it could wipe out the new end, and left set it
        // would finish this round at once.
        screen.hasEnded = false;
        film.Play(1, 0);
        while (!screen.hasEnded) {
            std::this_thread::sleep_for(std::chrono::milliseconds(50));
            // Rounds 0 and 1 set the level that counts as settled, rounds 2 and 3 are held against
            // it.
            double& most = round < 2 ? settled : highest;
            most = std::max(most, GetMemory());
        }
    }
    std::printf("# media.memory: %.0f MB, %d frames shown of %d\n", highest, screen.shown.load(),
                4 * film.GetFrameCount());
    // A fall counts as no growth. The limit is about five decoded pictures of the 2160p film, at
    // 12.4 MB each.
    PrintAtMost("media.memory_growth", std::max(highest - settled, 0.0), "MB", 64);
}

} // namespace

/// Names of figures choose what is measured; without any, everything is.
int main(int argc, char** argv)
{
    // An argument may be any part of a name: "seek" chooses both seeks, and "media.sequence_png"
    // also the one with 16 bits.
    const auto isWanted = [&](const char* name) {
        return argc < 2 ||
               std::any_of(argv + 1, argv + argc, [&](const char* each) { return std::strstr(name, each); });
    };
    SetUpPictureMemory(); // or the figures would depend on what was measured before them
    Preferences::GetInstance()->FramePlaybackCacheSize = 4096;
    const OffscreenGl gl;
    // A function and not a path, so that a film is made only when a wanted figure asks for it. Its
    // name and settings have to agree with those in GetFilm, because the same name means the same
    // file.
    const auto film = [] {
        return GetMedia("1080.mp4", "1920x1080", 480, "-c:v libx264 -preset fast -pix_fmt yuv420p");
    };
    const auto largeFilm = [] {
        return GetMedia("uhd.mp4", "3840x2160", 300, "-c:v libx264 -preset veryfast -pix_fmt yuv420p");
    };
    const auto proRes = [] {
        return GetMedia("prores.mov", "1920x1080", 120, "-c:v prores_ks -profile:v 3");
    };
    if (isWanted("media.frames_h264_1080"))
        MeasureUploads("media.frames_h264_1080", film());
    if (isWanted("media.frames_h264_2160"))
        MeasureUploads("media.frames_h264_2160", largeFilm());
    if (isWanted("media.frames_prores_1080"))
        MeasureUploads("media.frames_prores_1080", proRes());
    if (isWanted("media.seek_h264_1080"))
        MeasureSeeks("media.seek_h264_1080", film());
    if (isWanted("media.seek_prores_1080"))
        MeasureSeeks("media.seek_prores_1080", proRes());
    // The number of pictures is given twice and must be the same, as the one makes the files and
    // the other reads them from 0 to 95. Without a reader of its own, this figure's plain side
    // uses the program's loader.
    if (isWanted("media.sequence_dpx"))
        MeasureSequence("media.sequence_dpx",
                        GetMedia("scan_%04d.dpx", "1920x1080", 96, "-start_number 0 -pix_fmt gbrp10be"), 96);
    if (isWanted("media.sequence_png"))
        MeasureSequence("media.sequence_png",
                        GetMedia("still_%04d.png", "1920x1080", 96, "-start_number 0 -pix_fmt rgb24"), 96,
                        ReadPng);
    if (isWanted("media.sequence_png_16"))
        MeasureSequence("media.sequence_png_16",
                        GetMedia("still_16_%04d.png", "1920x1080", 48, "-start_number 0 -pix_fmt rgb48be"),
                        48, ReadPng);
    if (isWanted("media.sequence_exr")) {
        const std::string encoding = "-start_number 0 -pix_fmt gbrpf32le -format half -compression zip16";
        MeasureSequence("media.sequence_exr", GetMedia("render_%04d.exr", "1920x1080", 48, encoding), 48,
                        ReadHalfFloats);
    }
    if (isWanted("media.step_back_1080"))
        MeasureStepsBack("media.step_back_1080", film());
    if (isWanted("media.step_back_2160"))
        MeasureStepsBack("media.step_back_2160", largeFilm());
    if (isWanted("media.play_back_1080"))
        MeasurePlayingBack("media.play_back_1080", film());
    if (isWanted("media.memory_growth"))
        MeasureMemory(largeFilm());
}
