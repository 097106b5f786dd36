#include "widgets/media/LateThumbnails.h"

#include "common/foundations/GuiQueue.h"
#include "widgets/media/ImageFile.h"
#include "widgets/media/MovieProbe.h"
#include "widgets/media/MovieReader.h"

#include <utility>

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
    const MediaFrameBuffer pixels = ReadThumbnailFrame(film, cancelled);

    const std::lock_guard guard(lock);
    if (!IsWanted(order))
        return;
    wanted.erase(order.thumbnailPath);
    if (WriteBorderedThumbnail(pixels, order.thumbnailPath, {}) && onWritten)
        RunLater(onWritten);
}
