#include "widgets/media/FrameCache.h"

#include <algorithm>

FrameCache::FrameCache(std::vector<std::string> files, const Settings& settings, Decoder decodeFile,
                       std::function<void(int)> onChanged)
    : paths(std::move(files)), count(static_cast<int>(paths.size())),
      capacity(static_cast<int>(std::clamp<int64_t>(
          settings.memory / std::max<int64_t>(settings.frameBytes, 1), 4, std::max(count, 4)))),
      decoder(std::move(decodeFile)), changed(std::move(onChanged)), frames(paths.size())
{
    for (int index = 0; index < std::clamp(settings.threads, 1, 64); ++index)
        threads.emplace_back([this](const std::stop_token& stop) { Work(stop); });
}

FrameCache::~FrameCache()
{
    for (std::jthread& thread : threads)
        thread.request_stop();
}

void FrameCache::SetPosition(int frame)
{
    const Guard guard(lock);
    if (position == frame)
        return;
    position = frame;
    wake.notify_all();
}

FrameCache::State FrameCache::GetState(int frame) const
{
    const Guard guard(lock);
    return frame >= 0 && frame < count ? frames[frame].state : State::Unreadable;
}

MediaFrameBuffer FrameCache::GetPicture(int frame) const
{
    const Guard guard(lock);
    return frame >= 0 && frame < count ? frames[frame].picture : MediaFrameBuffer();
}

std::vector<bool> FrameCache::GetDecoded() const
{
    const Guard guard(lock);
    std::vector<bool> decoded(frames.size());
    std::transform(frames.begin(), frames.end(), decoded.begin(),
                   [](const Frame& frame) { return frame.state == State::Decoded; });
    return decoded;
}

// -- Which frame comes next

/// How long until it is needed, in frames; 0 for the one before the current frame.
int FrameCache::GetDistance(int frame) const
{
    return (frame - position + 1 + count) % count;
}

int FrameCache::Claim()
{
    int fitting = capacity;
    for (int step = 0; step < count && fitting > 0; ++step) {
        const int frame = (position + step) % count;
        if (frames[frame].state == State::Empty)
            return MakeRoomFor(frame) ? frame : -1;
        if (frames[frame].state != State::Unreadable)
            --fitting;
    }
    return -1;
}

/// Drops the frame that is needed last, if that is later than this one.
bool FrameCache::MakeRoomFor(int frame)
{
    if (held < capacity)
        return true;
    int last = -1;
    for (int other = 0; other < count; ++other) {
        if (frames[other].state == State::Decoded && (last == -1 || GetDistance(other) > GetDistance(last)))
            last = other;
    }
    if (last == -1 || GetDistance(last) <= GetDistance(frame))
        return false;
    frames[last] = {};
    --held;
    return true;
}

void FrameCache::Work(const std::stop_token& stop)
{
    Guard guard(lock);
    while (true) {
        int claimed = -1;
        wake.wait(guard, stop, [&] { return (claimed = Claim()) != -1; });
        if (stop.stop_requested())
            return;
        Frame& frame = frames[claimed];
        frame.state = State::Loading;
        ++held;
        guard.unlock();
        MediaFrameBuffer picture = decoder(paths[claimed]);
        guard.lock();
        if (picture) {
            frame.picture = std::move(picture);
            frame.state = State::Decoded;
        } else {
            // Once more for a file that is perhaps still being written; then never again.
            frame.state = frame.failedOnce ? State::Unreadable : State::Empty;
            frame.failedOnce = true;
            --held;
            wake.notify_all();
        }
        if (frame.state == State::Empty)
            continue;
        guard.unlock();
        changed(claimed);
        guard.lock();
    }
}
