#include "widgets/media/LateThumbnails.h"

#include "common/foundations/GuiQueue.h"
#include "widgets/media/ImageFile.h"
#include "widgets/media/MovieProbe.h"
#include "widgets/media/MovieReader.h"

#include <atomic>
#include <chrono>
#include <thread>
#include <utility>

using namespace std::chrono_literals;

static std::atomic<std::chrono::steady_clock::time_point> playingUntil;

static bool IsLargeFilmPlaying()
{
    return std::chrono::steady_clock::now() < playingUntil.load();
}

void LateThumbnails::GiveWay()
{
    playingUntil = std::chrono::steady_clock::now() + 500ms;
}

LateThumbnails::LateThumbnails(std::function<void()> onWritten) : onWritten(std::move(onWritten)) {}

void LateThumbnails::Add(const std::string& filmPath, const std::string& thumbnailPath)
{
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
    MovieReader film(1); // the other processors and the memory are for the film that is shown
    if (cancelled() || !film.Open(order.filmPath, {}))
        return;
    MediaFrameBuffer pixels;
    for (bool gaveWay = true; gaveWay && !pixels && !cancelled();) {
        gaveWay = IsLargeFilmPlaying();
        if (gaveWay)
            std::this_thread::sleep_for(100ms);
        else
            pixels =
                ReadThumbnailFrame(film, [&] { return (gaveWay |= IsLargeFilmPlaying()) || cancelled(); });
    }

    const std::lock_guard guard(lock);
    if (!IsWanted(order))
        return;
    wanted.erase(order.thumbnailPath);
    if (WriteBorderedThumbnail(pixels, order.thumbnailPath, {}) && onWritten)
        RunLater(onWritten);
}
