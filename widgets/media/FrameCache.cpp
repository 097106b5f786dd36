#include "widgets/media/FrameCache.h"

#include "common/foundations/Files.h"

#include <algorithm>

FrameCache::FrameCache(std::vector<std::string> files, const Settings& settings, Decoder decodeFile,
                       std::function<void(int)> onChanged)
    : paths(std::move(files)), count(static_cast<int>(paths.size())),
      capacity(static_cast<int>(std::clamp<int64_t>(
          settings.memory / std::max<int64_t>(settings.frameBytes, 1), 4, std::max(count, 4)))),
      waitingLimit(2 * std::max(settings.decoders, 1)), decoder(std::move(decodeFile)),
      changed(std::move(onChanged)), frames(paths.size())
{
    for (int index = 0; index < std::clamp(settings.loaders, 1, 64); ++index)
        threads.emplace_back([this](const std::stop_token& stop) { Load(stop); });
    for (int index = 0; index < std::clamp(settings.decoders, 1, 64); ++index)
        threads.emplace_back([this](const std::stop_token& stop) { Decode(stop); });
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

void FrameCache::Put(int frame, Picture picture)
{
    const Guard guard(lock);
    if (frame < 0 || frame >= count || frames[frame].state != State::Empty)
        return;
    frames[frame].picture = std::move(picture);
    frames[frame].state = State::Decoded;
    ++held;
}

FrameCache::State FrameCache::GetState(int frame) const
{
    const Guard guard(lock);
    return frame >= 0 && frame < count ? frames[frame].state : State::Unreadable;
}

FrameCache::Picture FrameCache::GetPicture(int frame) const
{
    const Guard guard(lock);
    return frame >= 0 && frame < count ? frames[frame].picture : nullptr;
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

int FrameCache::ClaimToLoad()
{
    if (waiting >= waitingLimit)
        return -1;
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
        const State state = frames[other].state;
        if ((state == State::Decoded || state == State::Loaded) &&
            (last == -1 || GetDistance(other) > GetDistance(last)))
            last = other;
    }
    if (last == -1 || GetDistance(last) <= GetDistance(frame))
        return false;
    waiting -= frames[last].state == State::Loaded ? 1 : 0;
    frames[last] = {};
    --held;
    return true;
}

int FrameCache::ClaimToDecode()
{
    int next = -1;
    for (int frame = 0; frame < count && waiting > 0; ++frame) {
        if (frames[frame].state == State::Loaded && (next == -1 || GetDistance(frame) < GetDistance(next)))
            next = frame;
    }
    return next;
}

// -- The threads

/// Once more for a file that is perhaps still being written; then never again.
void FrameCache::GiveUp(Frame& frame)
{
    const bool again = !frame.failedOnce;
    frame = {};
    frame.failedOnce = true;
    frame.state = again ? State::Empty : State::Unreadable;
    --held;
    --waiting;
}

void FrameCache::Load(const std::stop_token& stop)
{
    Guard guard(lock);
    while (true) {
        int claimed = -1;
        wake.wait(guard, stop, [&] { return (claimed = ClaimToLoad()) != -1; });
        if (stop.stop_requested())
            return;
        Frame& frame = frames[claimed];
        frame.state = State::Loading;
        ++held;
        ++waiting;
        guard.unlock();
        std::optional<std::string> data = ReadWholeFile(paths[claimed]);
        const bool isThere = data && !data->empty();
        guard.lock();
        if (isThere) {
            frame.data = std::move(*data);
            frame.state = State::Loaded;
        } else {
            frame.failedOnce = true;
            GiveUp(frame);
        }
        wake.notify_all();
        if (!isThere) {
            guard.unlock();
            changed(claimed);
            guard.lock();
        }
    }
}

void FrameCache::Decode(const std::stop_token& stop)
{
    Guard guard(lock);
    while (true) {
        int claimed = -1;
        wake.wait(guard, stop, [&] { return (claimed = ClaimToDecode()) != -1; });
        if (stop.stop_requested())
            return;
        Frame& frame = frames[claimed];
        frame.state = State::Decoding;
        const std::string data = std::move(frame.data);
        guard.unlock();
        Picture picture = decoder(data);
        guard.lock();
        if (picture) {
            frame.picture = std::move(picture);
            frame.state = State::Decoded;
            frame.data = {};
            --waiting;
        } else {
            GiveUp(frame);
        }
        wake.notify_all();
        guard.unlock();
        changed(claimed);
        guard.lock();
    }
}
