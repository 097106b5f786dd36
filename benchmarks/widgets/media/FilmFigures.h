// The films that are measured, and how fast their frames come beside ffmpeg's own.
#pragma once

#include "benchmarks/Figure.h"
#include "common/foundations/Files.h"
#include "common/foundations/Text.h"
#include "widgets/media/FrameConverter.h"
#include "widgets/media/MovieReader.h"

#include <algorithm>
#include <condition_variable>
#include <cstdio>
#include <cstdlib>
#include <deque>
#include <filesystem>
#include <functional>
#include <future>
#include <memory>
#include <mutex>
#include <string>
#include <sys/mman.h>
#include <thread>

/// Made once for the build. Noise gives the films the data rate of real ones.
inline std::string GetMedia(const std::string& name, const std::string& size, int frames,
                            const std::string& encoding)
{
    const std::string folder = BUILD_FOLDER "/benchmarks/media/";
    const std::string path = folder + name;
    // For a pattern such as still_%04d.png with 96 frames this is still_0095.png. The last picture
    // is written last, so a series that was broken off is made again. It relies on numbers that
    // start at 0, which the encoding has to ask for.
    const std::string last =
        name.find('%') == std::string::npos ? path : folder + FormatText(name.c_str(), frames - 1);
    // The name alone decides whether a film is made: after a change of size or encoding under the
    // same name, the file on the disk is still used.
    if (!FileExists(last)) {
        std::filesystem::create_directories(folder);
        const std::string command = "ffmpeg -nostdin -v error -f lavfi -i testsrc2=s=" + size +
                                    ":r=24,noise=alls=12:allf=t -frames:v " + std::to_string(frames) + " " +
                                    encoding + " -y " + path;
        if (std::system(command.c_str()) != 0)
            std::exit(1);
    }
    return path;
}

struct Times {
    double ours = 1e300;
    double theirs = 1e300;
};

using FetchedMemory = std::unique_ptr<char, void (*)(void*)>;

/// So that the next pictures don't wait for their memory. A virtual machine gives what nobody uses back to
/// its host, which may need longer to bring it again than the pictures are decoded in.
inline FetchedMemory FetchMemory(size_t megabytes)
{
    constexpr size_t page = 4 << 10;
    constexpr size_t largePage = 2 << 20;
    const size_t size = megabytes << 20;
    // The size has to be a multiple of the alignment, so an even number of megabytes: 32 MB are 16
    // large pages.
    FetchedMemory memory(static_cast<char*>(std::aligned_alloc(largePage, size)), &std::free);
    madvise(memory.get(), size, MADV_HUGEPAGE);
    // Allocating only reserves addresses; the system finds real memory for a page when it is first
    // written. One byte in each 4 KB is enough, which makes 8192 writes for 32 MB.
    for (size_t place = 0; place < size; place += page)
        memory.get()[place] = 1;
    return memory;
}

// The two sides alternate and the fastest run of each is kept. The preparation comes before every
// single run and outside its time.
inline Times Compare(
    const std::function<void()>& ours, const std::function<void()>& theirs,
    const std::function<void()>& prepare = [] {})
{
    constexpr int turns = 3;
    Times best;
    for (int turn = 0; turn < turns; ++turn) {
        prepare();
        best.theirs = std::min(best.theirs, BestMilliseconds(1, theirs));
        prepare();
        best.ours = std::min(best.ours, BestMilliseconds(1, ours));
    }
    return best;
}

inline std::string GetFilm()
{
    return GetMedia("1080.mp4", "1920x1080", 480, "-c:v libx264 -preset fast -pix_fmt yuv420p");
}

inline std::string GetLargeFilm()
{
    return GetMedia("uhd.mp4", "3840x2160", 300, "-c:v libx264 -preset veryfast -pix_fmt yuv420p");
}

inline std::string GetProResFilm()
{
    return GetMedia("prores.mov", "1920x1080", 120, "-c:v prores_ks -profile:v 3");
}

using ShowFrame = std::function<void(const MediaFrameBuffer&)>;

/// Every frame is shown, as in the movie window but without a clock.
inline int ShowAllFrames(const std::string& path, bool planar, const ShowFrame& show)
{
    MovieReader film;
    film.Open(path, {});
    const FrameConverter converter({film.GetWidth(), film.GetHeight(), ColourRange_AsInFile, planar});
    std::mutex lock;
    std::condition_variable changed;
    std::deque<std::shared_future<MediaFrameBuffer>> queue;
    bool isRead = false;
    // Declared after all that the thread uses, so that on return it is joined before the queue,
    // the lock and the reader go.
    const std::jthread decoding([&] {
        for (MovieFrame frame = film.Seek(0); frame; frame = film.Next()) {
            std::shared_future<MediaFrameBuffer> pixels = converter.Start(frame.index, frame.picture);
            std::unique_lock guard(lock);
            // At most eight pictures wait in the queue. A ninth may already be started, since its
            // conversion is asked for before this wait.
            changed.wait(guard, [&] { return queue.size() < 8; });
            queue.push_back(std::move(pixels));
            changed.notify_all();
        }
        const std::lock_guard guard(lock);
        isRead = true;
        changed.notify_all();
    });
    for (int count = 0;; ++count) {
        std::unique_lock guard(lock);
        changed.wait(guard, [&] { return !queue.empty() || isRead; });
        // The wait ends on a picture or on the end of the film, so an empty queue here means that
        // all have been shown.
        if (queue.empty())
            return count;
        // The buffer is copied before the pop, because a shared future gives a reference into what
        // the queue's entry keeps alive.
        const MediaFrameBuffer buffer = queue.front().get();
        queue.pop_front();
        changed.notify_all();
        // Showing happens without the lock, so the decoding thread can add pictures meanwhile.
        guard.unlock();
        show(buffer);
    }
}

inline void MeasureFrames(const char* name, const std::string& path, bool planar, const ShowFrame& show)
{
    int frames = 0;
    const Times times = Compare(
        [&] { frames = ShowAllFrames(path, planar, show); },
        [&] {
            if (std::system(("ffmpeg -nostdin -v error -i " + path + " -pix_fmt bgra -f null -").c_str()) !=
                0)
                std::exit(1);
        });
    std::printf("# %s: %.0f frames a second, ffmpeg %.0f\n", name, frames * 1000 / times.ours,
                frames * 1000 / times.theirs);
    // A ratio of times: 900 ms for ffmpeg and 1000 ms here give 0.9, the least that is accepted.
    PrintAtLeast(name, times.theirs / times.ours, "of ffmpeg", 0.9);
}
