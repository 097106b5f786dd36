#include "widgets/media/LateThumbnails.h"

#include "common/foundations/Guarded.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/LastCatch.h"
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

/// The frame of the large film whose turn it is.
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

/// Of a large film from the player, or decoded while no such film plays. Nothing when it cannot be decoded.
MovieFrame FetchFrame(MovieReader& film, const std::string& path)
{
    const int index = GetThumbnailFrameIndex(film);
    if (!film.IsLarge())
        return film.Glimpse(index, IsReadingLeft);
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

void LateThumbnails::Add(const std::string& filmPath, const std::string& thumbnailPath, bool isLarge)
{
    if (isLarge)
        GiveWay(); // the film was only just added, and is mostly opened next
    const std::lock_guard guard(lock);
    wanted[thumbnailPath] = {filmPath, thumbnailPath, isLarge, ++lastNumber, {}};
    (isLarge ? largeFilms : films).Add([this, isLarge] { WriteNext(isLarge); });
}

void LateThumbnails::Hurry(const std::string& thumbnailPath)
{
    const std::lock_guard guard(lock);
    if (const auto found = wanted.find(thumbnailPath); found != wanted.end())
        found->second.lookedFor = std::chrono::steady_clock::now();
}

void LateThumbnails::Cancel(const std::string& thumbnailPath)
{
    const std::lock_guard untilWritten(writing);
    const std::lock_guard guard(lock);
    wanted.erase(thumbnailPath);
}

bool LateThumbnails::IsWanted(const Order& order) const
{
    const auto found = wanted.find(order.thumbnailPath);
    return found != wanted.end() && found->second.number == order.number && !JobQueue::AreStopping();
}

/// A list looks for the pictures of all its visible rows whenever it is painted. The oldest of these comes
/// first.
std::optional<LateThumbnails::Order> LateThumbnails::Choose(bool isLarge)
{
    constexpr auto onePainting = 200ms;
    const std::lock_guard guard(lock);
    std::chrono::steady_clock::time_point last;
    for (const auto& [path, order] : wanted)
        if (order.isLarge == isLarge)
            last = std::max(last, order.lookedFor);
    const Order* best = nullptr;
    for (const auto& [path, order] : wanted)
        if (order.isLarge == isLarge && order.lookedFor + onePainting > last &&
            (!best || order.number < best->number))
            best = &order;
    return best ? std::optional(*best) : std::nullopt;
}

void LateThumbnails::WriteNext(bool isLarge)
{
    const std::optional<Order> order = Choose(isLarge);
    if (!order) // cancelled
        return;
    const auto cancelled = [&] {
        const std::lock_guard guard(lock);
        return !IsWanted(*order);
    };
    const auto read = [path = order->filmPath] { return ReadThumbnail(path); };
    std::optional<MediaFrameBuffer> pixels;
    TryAndLog("Making a small picture",
              [&] { pixels = ReadUnlessSilent({order->filmPath}, read, cancelled); });

    const std::lock_guard untilWritten(writing);
    {
        const std::lock_guard guard(lock);
        if (!IsWanted(*order))
            return;
        wanted.erase(order->thumbnailPath);
    }
    if (pixels && WriteBorderedThumbnail(*pixels, order->thumbnailPath, {}) && onWritten)
        RunLater(onWritten);
}
