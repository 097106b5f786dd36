#include "widgets/media/LateThumbnails.h"

#include "common/foundations/Guarded.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/SilentDisks.h"
#include "widgets/media/ImageFile.h"
#include "widgets/media/MovieProbe.h"
#include "widgets/media/MovieReader.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <optional>
#include <thread>
#include <utility>

using namespace std::chrono_literals;

namespace
{

std::atomic<std::chrono::steady_clock::time_point> busyUntil;

bool IsLargeFilmBusy()
{
    return std::chrono::steady_clock::now() < busyUntil.load();
}

/// The frame of the thumbnail whose turn it is.
struct AwaitedFrame {
    std::string filmPath;
    int index = -1;
    MovieFrame offered;
};

/// Never destroyed: a film may still play when the process ends.
Guarded<AwaitedFrame>& GetAwaited()
{
    static auto& awaited = *new Guarded<AwaitedFrame>;
    return awaited;
}

/// From the player, or decoded while nothing plays. Nothing when it cannot be decoded.
MovieFrame FetchFrame(MovieReader& film, const std::string& path)
{
    const int index = GetThumbnailFrameIndex(film);
    *GetAwaited().Lock() = {path, index};
    MovieFrame frame;
    for (bool gaveWay = true; gaveWay && !frame && !IsReadingLeft();) {
        gaveWay = IsLargeFilmBusy();
        if (gaveWay)
            std::this_thread::sleep_for(100ms);
        else
            frame = film.Glimpse(index, [&] { return (gaveWay |= IsLargeFilmBusy()) || IsReadingLeft(); });
        if (!frame)
            frame = GetAwaited()->offered;
    }
    *GetAwaited().Lock() = {};
    return frame;
}

MediaFrameBuffer ReadThumbnail(const std::string& path)
{
    MovieReader film(1); // the other processors and the memory are for the film that is shown
    return film.Open(path, {}) ? MakeThumbnailPixels(film, FetchFrame(film, path)) : MediaFrameBuffer();
}

} // namespace

void LateThumbnails::Offer(const std::string& filmPath, const MovieFrame& frame)
{
    if (auto awaited = GetAwaited().Lock(); frame.index == awaited->index && filmPath == awaited->filmPath)
        awaited->offered = frame;
}

void LateThumbnails::GiveWay(std::chrono::milliseconds time)
{
    busyUntil = std::max(busyUntil.load(), std::chrono::steady_clock::now() + time);
}

LateThumbnails::LateThumbnails(std::function<void()> onWritten) : onWritten(std::move(onWritten)) {}

void LateThumbnails::Add(const std::string& filmPath, const std::string& thumbnailPath)
{
    GiveWay(); // the film was only just added, and is mostly opened next
    const std::lock_guard guard(lock);
    wanted[thumbnailPath] = ++lastNumber;
    jobs.Add([this, order = Order{filmPath, thumbnailPath, lastNumber}] { Write(order); });
}

void LateThumbnails::Cancel(const std::string& thumbnailPath)
{
    const std::lock_guard guard(lock);
    wanted.erase(thumbnailPath);
}

bool LateThumbnails::IsWanted(const Order& order) const
{
    const auto found = wanted.find(order.thumbnailPath);
    return found != wanted.end() && found->second == order.number && !JobQueue::AreStopping();
}

void LateThumbnails::Write(const Order& order)
{
    const auto cancelled = [&] {
        const std::lock_guard guard(lock);
        return !IsWanted(order);
    };
    const auto read = [path = order.filmPath] { return ReadThumbnail(path); };
    const std::optional<MediaFrameBuffer> pixels = ReadUnlessSilent({order.filmPath}, read, cancelled);

    const std::lock_guard guard(lock);
    if (!pixels || !IsWanted(order))
        return;
    wanted.erase(order.thumbnailPath);
    if (WriteBorderedThumbnail(*pixels, order.thumbnailPath, {}) && onWritten)
        RunLater(onWritten);
}
