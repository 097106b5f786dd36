#include "widgets/media/FirstFrameAhead.h"

#include "common/foundations/Files.h"
#include "common/foundations/Guarded.h"
#include "common/foundations/JobQueue.h"
#include "widgets/media/ImageFile.h"
#include "widgets/media/MovieReader.h"

#include <future>
#include <utility>

namespace
{

struct FirstFrame {
    FileVersion film;
    MovieFrame frame;
};

struct ComingFrame {
    std::string path;
    std::future<FirstFrame> frame;
};

/// Never destroyed: the frame may still be on its way when the process ends.
Guarded<ComingFrame>& GetComingFrame()
{
    static auto& coming = *new Guarded<ComingFrame>;
    return coming;
}

FirstFrame DecodeFirstFrame(const std::string& path)
{
    MovieReader film(1); // the other processors are for the windows
    if (!IsReadable(path) || !BeginsAsFilm(path) || !film.Open(path, {}) || !film.IsLarge())
        return {};
    return {film.GetFile().GetVersion(), film.PeekAtFirstFrame()};
}

} // namespace

void DecodeFirstFrameAhead(const std::string& path)
{
    static JobQueue& queue = *new JobQueue(1);
    const auto task =
        std::make_shared<std::packaged_task<FirstFrame()>>([path] { return DecodeFirstFrame(path); });
    GetComingFrame().Set({path, task->get_future()});
    queue.Add([task] { (*task)(); });
}

MovieFrame TakeFirstFrameAhead(const FileVersion& film)
{
    ComingFrame coming = std::exchange(*GetComingFrame().Lock(), {});
    if (coming.path != film.path) // whose disk may be silent
        return {};
    FirstFrame found = coming.frame.get();
    return found.film == film ? std::move(found.frame) : MovieFrame();
}
