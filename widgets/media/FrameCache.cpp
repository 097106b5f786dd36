#include "widgets/media/FrameCache.h"

#include "common/foundations/LastCatch.h"
#include "common/foundations/Timing.h"
#include "common/session/MediaContent.h"

#include <algorithm>
#include <cmath>
#include <ctime>
#include <utility>

FrameCache::FrameCache(std::vector<std::string> files, const Settings& settings, Decoder decodeFile,
                       std::function<void(int, State)> onChanged)
    : paths(std::move(files)), count(static_cast<int>(paths.size())),
      capacity(static_cast<int>(std::clamp<int64_t>(
          settings.memory / std::max<int64_t>(settings.frameBytes, 1), 4, std::max(count, 4)))),
      threadCount(std::clamp(settings.threads, 1, 64)), opened(static_cast<double>(std::time(nullptr))),
      decoder(std::move(decodeFile)), changed(std::move(onChanged)), frames(paths.size())
{
    for (int index = 0; index < threadCount; ++index)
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
    const bool isNext = pace == 0 ? frame != position : frame >= position;
    position = frame;
    if (!isNext)
        DoubtAll();
    else if (pace == 0)
        doubtful.push_front(frame);
    wake.notify_all();
}

void FrameCache::SetPace(double framesPerSecond)
{
    const Guard guard(lock);
    if (pace == framesPerSecond)
        return;
    if (framesPerSecond == 0)
        doubtful.push_front(position);
    else if (pace == 0)
        DoubtAll();
    pace = framesPerSecond;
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

int FrameCache::FindLastDecoded(int from, int to) const
{
    const Guard guard(lock);
    return FindLast(from, to);
}

int FrameCache::FindLast(int from, int to) const
{
    for (int frame = std::min(to, count - 1); frame >= std::max(from, 0); --frame) {
        if (frames[frame].state == State::Decoded)
            return frame;
    }
    return -1;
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
        if (frames[frame].state == State::Empty) {
            const double passing = pace * decodingSeconds; // frames, while one is decoded
            if (step < passing && passing > threadCount)
                return ClaimInTime(frame);
            return MakeRoomFor(frame) ? frame : -1;
        }
        if (frames[frame].state != State::Unreadable)
            --fitting;
    }
    return -1;
}

/// The next frame that is missing would come too late, and the threads cannot catch up.
int FrameCache::ClaimInTime(int late)
{
    const int lead = static_cast<int>(std::min<double>(std::ceil(pace * decodingSeconds), count));
    const int stride = (lead + threadCount - 1) / threadCount;
    int gap = 0; // frames since the last one that is there or on its way
    for (int step = std::max(lead - stride + 1, 0); step < count; ++step) {
        const int frame = (position + step) % count;
        gap = frames[frame].state == State::Empty ? gap + 1 : 0;
        if (gap == stride)
            return MakeRoomFor(frame) ? frame : -1;
    }
    return MakeRoomFor(late) ? late : -1; // for the next loop
}

/// Drops the frame that is needed last, if that is later than this one.
bool FrameCache::MakeRoomFor(int frame)
{
    if (held < capacity)
        return true;
    const int newest = pace > 0 ? FindLast(0, position) : -1; // it may still be waiting for the screen
    int last = -1;
    for (int other = 0; other < count; ++other) {
        if (frames[other].state == State::Decoded && other != newest &&
            (last == -1 || GetDistance(other) > GetDistance(last)))
            last = other;
    }
    if (last == -1 || GetDistance(last) <= GetDistance(frame))
        return false;
    frames[last] = {.version = frames[last].version}; // tells whether it is another when it is read again
    --held;
    return true;
}

// -- Frames that are rendered again

bool FrameCache::IsHeld(int frame) const
{
    return frame >= 0 && frame < count &&
           (frames[frame].state == State::Decoded || frames[frame].state == State::Unreadable);
}

void FrameCache::DoubtAll()
{
    doubtful.clear();
    for (int step = 0; step < count; ++step)
        if (const int frame = (position + step) % count; IsHeld(frame))
            doubtful.push_back(frame);
}

/// Without the lock meanwhile. A frame that was rendered again, or has come since, is read anew. If that is
/// the shown one, it is seldom the only one. When the disk goes away, playing goes on from memory.
void FrameCache::LookAgain(Guard& guard)
{
    const int index = doubtful.front();
    doubtful.pop_front();
    if (!IsHeld(index))
        return;
    Frame& frame = frames[index];
    const FileVersion known = frame.version;
    isLooking = true;
    guard.unlock();
    const FileVersion now(paths[index]);
    guard.lock();
    isLooking = false;
    const bool hasGone = now.number == 0 && pace > 0;
    if (hasGone || now == known || frame.version != known || !IsHeld(index))
        return;
    if (frame.state == State::Decoded)
        --held;
    frame = {.version = now};
    if (index == position)
        DoubtAll();
    hasNew = true;
    wake.notify_all();
}

void FrameCache::Work(const std::stop_token& stop)
{
    Guard guard(lock);
    while (true) {
        int claimed = -1;
        bool mayLook = false;
        wake.wait(guard, stop, [&] {
            mayLook = !doubtful.empty() && !isLooking;
            return mayLook || (claimed = Claim()) != -1;
        });
        if (stop.stop_requested())
            return;
        if (mayLook) {
            LookAgain(guard);
            if (doubtful.empty() && std::exchange(hasNew, false)) {
                guard.unlock();
                TryAndLog("Telling of new frames", [&] { changed(-1, State::Empty); });
                guard.lock();
            }
            continue;
        }
        Frame& frame = frames[claimed];
        frame.state = State::Loading;
        const FileVersion known = frame.version;
        ++held;
        guard.unlock();
        const double start = Stopwatch::NowMs();
        FileVersion version(paths[claimed]);
        const bool isNew = known.number == 0 ? GetFileAge(paths[claimed]).placed > opened : known != version;
        MediaFrameBuffer picture;
        TryAndLog("Reading " + paths[claimed], [&] { picture = decoder(paths[claimed]); });
        const double seconds = (Stopwatch::NowMs() - start) / 1000;
        guard.lock();
        if (isNew) {
            hasNew = true;
            if (pace == 0) // else it is told when the next loop or a pause begins
                doubtful.push_back(claimed);
        }
        frame.version = std::move(version);
        if (picture) {
            decodingSeconds = decodingSeconds == 0 ? seconds : 0.75 * decodingSeconds + 0.25 * seconds;
            frame.picture = std::move(picture);
            frame.state = State::Decoded;
        } else {
            // Once more for a file that is perhaps still being written; then never again.
            frame.state = frame.failedOnce ? State::Unreadable : State::Empty;
            frame.failedOnce = true;
            --held;
            wake.notify_all();
        }
        const State state = frame.state;
        if (state == State::Empty)
            continue;
        guard.unlock();
        TryAndLog("Telling of a frame", [&] { changed(claimed, state); });
        guard.lock();
    }
}
