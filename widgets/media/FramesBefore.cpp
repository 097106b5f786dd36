#include "widgets/media/FramesBefore.h"

#include "common/foundations/LastCatch.h"
#include "common/foundations/Timing.h"

#include <algorithm>
#include <utility>
#include <vector>

/// So many frames ahead are enough where the film can be decoded from any of them.
static constexpr int enoughAhead = 48;

FramesBefore::FramesBefore(int bytes, std::function<std::unique_ptr<MovieReader>()> opener,
                           std::function<int64_t()> freeMemory, int start)
    : frameBytes(std::max(bytes, 1)), open(std::move(opener)), getFreeMemory(std::move(freeMemory)),
      start(start)
{
}

FramesBefore::~FramesBefore() = default;

// -- Asked by whoever shows the frames

void FramesBefore::GoBackTo(int frame, int last, std::vector<MovieFrame> known)
{
    const Guard guard(lock);
    Begin(frame, last, false, std::move(known));
}

void FramesBefore::Prepare(int frame, std::vector<MovieFrame> known)
{
    const Guard guard(lock);
    Begin(frame, frame, true, std::move(known));
}

void FramesBefore::Begin(int frame, int last, bool preparing, std::vector<MovieFrame> known)
{
    for (MovieFrame& each : known)
        frames[each.index] = std::move(each);
    if (position == -1)
        capacity = CountFittingFrames();
    position = frame;
    lastWanted = last;
    isPreparing = preparing;
    hasMemory = true;
    if (!thread.joinable())
        thread = std::jthread([this](const std::stop_token& stop) { Work(stop); });
    changed.notify_all();
}

void FramesBefore::PlayOn()
{
    constexpr double shortWhile = 10000;
    const Guard guard(lock);
    if (position != -1)
        keptUntil = Stopwatch::NowMs() + shortWhile;
    position = -1;
}

void FramesBefore::Rest()
{
    const Guard guard(lock);
    position = -1;
    keptUntil = 0;
    changed.notify_all();
}

bool FramesBefore::IsResting() const
{
    const Guard guard(lock);
    return position == -1;
}

bool FramesBefore::IsDecoding() const
{
    const Guard guard(lock);
    return position != -1 && (decodingTo != -1 || HasWork());
}

bool FramesBefore::HasAll() const
{
    const Guard guard(lock);
    return position != -1 && FindMissing() == -1;
}

MovieFrame FramesBefore::Find(int frame) const
{
    const Guard guard(lock);
    const auto found = frames.find(frame);
    return position == -1 || found == frames.end() ? MovieFrame() : found->second;
}

MovieFrame FramesBefore::WaitFor(int frame, const std::function<bool()>& cancelled)
{
    constexpr std::chrono::milliseconds pause(10); // nobody tells when it is cancelled
    Guard guard(lock);
    while (position != -1) {
        if (const auto found = frames.find(frame); found != frames.end())
            return found->second;
        if (!IsExpected(frame))
            break;
        changed.wait_for(guard, pause);
        guard.unlock();
        if (cancelled && cancelled())
            return {};
        guard.lock();
    }
    return {};
}

/// Of a long way fewer than are enough: the rest of it is still decoded while somebody rests, for their
/// next jump.
int FramesBefore::CountWorthKnowing(int way) const
{
    const Guard guard(lock);
    return std::min(CountFittingFrames(), way < MovieReader::shortWay ? way + 1 : enoughAhead - 1);
}

int FramesBefore::GetEnd(int frame) const
{
    const Guard guard(lock);
    if (position == -1)
        return frame;
    for (auto each = frames.find(frame); each != frames.end() && each->first == frame && each->second; ++each)
        ++frame;
    return frame;
}

void FramesBefore::Add(const MovieFrame& frame)
{
    const Guard guard(lock);
    if (!frames.contains(frame.index - 1) || frames.contains(frame.index))
        return;
    MovieFrame kept = frame;
    kept.picture = GiveBackAfterUse(*frame.picture);
    Store(frame.index, std::move(kept));
}

// -- With the lock

/// The nearest frame on the way back that is not there; -1 when all that are wanted are.
int FramesBefore::FindMissing() const
{
    int missing = position;
    for (auto each = frames.upper_bound(position); each != frames.begin() && missing >= start; --missing) {
        if ((--each)->first != missing)
            break;
    }
    return missing >= start ? missing : -1;
}

/// Who only rests may never go back. Then it is enough that the run can be there in time: large frames, too,
/// are decoded more than three times as fast as somebody steps through them. A run that the memory does not
/// hold begins no earlier either, but long before it has all the room: until it ends, they have moved on
/// and left more.
bool FramesBefore::HasRoomForRun(int missing) const
{
    const int ahead = position - missing;
    const int length = next.last - next.first + 1;
    const bool fits = length <= capacity - ahead;
    const int enough = std::max(isPreparing || !fits ? length / 3 : length, enoughAhead);
    return missing == position || (ahead < enough && (fits || ahead < capacity * 3 / 4));
}

bool FramesBefore::HasWork() const
{
    if (position == -1)
        return hasMemory && Stopwatch::NowMs() >= keptUntil;
    const int missing = FindMissing();
    return missing >= 0 && (next.last != missing || HasRoomForRun(missing));
}

/// A quarter of what the machine would have free without them.
int FramesBefore::CountFittingFrames() const
{
    constexpr int64_t fewest = 24;
    constexpr int64_t most = 480;
    const int64_t more = getFreeMemory() / frameBytes;
    return static_cast<int>(std::clamp((more + static_cast<int64_t>(frames.size())) / 4, fewest, most));
}

/// Else somebody is elsewhere by now, or needs other frames first.
bool FramesBefore::IsRunWanted() const
{
    return position >= next.first && FindMissing() <= next.last;
}

bool FramesBefore::IsExpected(int frame) const
{
    if (frame == position || (decodingTo != -1 && frame >= next.first && frame <= decodingTo))
        return true;
    return frame > position && frame <= lastWanted && FindMissing() == position;
}

void FramesBefore::Store(int index, MovieFrame frame)
{
    frames[index] = std::move(frame);
    while (static_cast<int>(frames.size()) > capacity)
        TakeLeastWanted(index);
}

/// The player asks for the frame behind the shown one, too: without it, the other reader would have to jump.
MovieFrame FramesBefore::TakeLeastWanted(int newest)
{
    const auto last = std::prev(frames.end());
    const bool liesBehind = position != -1 && last->first > position + 1 && last->first != newest;
    return std::move(frames.extract(liesBehind ? last : frames.begin()).mapped());
}

// -- The thread

void FramesBefore::Work(const std::stop_token& stop)
{
    using namespace std::chrono_literals;
    Guard guard(lock);
    while (true) {
        const bool hasWork =
            changed.wait_for(guard, stop, hasMemory ? 1s : 24h, [this] { return HasWork(); });
        if (stop.stop_requested())
            return;
        const bool isDone = TryAndLog("Decoding what lies before a frame", [&] {
            if (!hasWork)
                LeaveMemoryToOthers(guard);
            else if (position == -1)
                GiveMemoryBack(guard);
            else if (next.last != FindMissing())
                FindRun(guard);
            else
                DecodeRun(guard, stop);
        });
        if (isDone)
            continue;
        if (!guard.owns_lock())
            guard.lock();
        decodingTo = -1;
        position = -1; // mostly for want of memory: it is given back, and the other reader goes on alone
        keptUntil = 0;
        changed.notify_all();
    }
}

void FramesBefore::GiveMemoryBack(Guard& guard)
{
    std::map<int, MovieFrame> dropped = std::exchange(frames, {});
    next = {};
    hasMemory = false;
    guard.unlock();
    dropped.clear();
    reader.reset();
    guard.lock();
}

void FramesBefore::LeaveMemoryToOthers(Guard& guard)
{
    capacity = CountFittingFrames();
    std::vector<MovieFrame> dropped;
    while (static_cast<int>(frames.size()) > capacity)
        dropped.push_back(TakeLeastWanted(-1));
    guard.unlock();
    for (MovieFrame& frame : dropped) {
        if (frame)
            frame.picture = GiveBackAfterUse(*frame.picture);
    }
    dropped.clear();
    guard.lock();
}

/// From where the missing frame is decoded. Very short runs are joined: the decoder's threads have to begin
/// anew with each.
void FramesBefore::FindRun(Guard& guard)
{
    const int missing = FindMissing();
    const bool isAwaited = missing == position;
    guard.unlock();
    if (!reader) {
        reader = open();
        if (!reader)
            throw std::runtime_error("The film cannot be opened once more");
        reader->PrepareForKeptFrames();
    }
    const int shortest = isAwaited ? 8 : 24;
    int first = std::min(reader->FindStart(missing), missing);
    if (missing - first < shortest) {
        const int earlier = reader->FindStart(std::max(missing - shortest, 0));
        if (missing - earlier < 2 * shortest)
            first = std::min(earlier, first);
    }
    guard.lock();
    next = {std::max(first, start), missing};
}

void FramesBefore::DecodeRun(Guard& guard, const std::stop_token& stop)
{
    next.first = std::max(next.first, next.last - capacity + 1);
    const Run run = next;
    const int last =
        run.last == position ? std::max(run.last, std::min(lastWanted, run.last + enoughAhead)) : run.last;
    decodingTo = last;
    guard.unlock();
    bool wasOver = false; // what a cancelled search does not give may be there all the same
    const auto isOver = [&] {
        const Guard inner(lock);
        return wasOver = wasOver || stop.stop_requested() || !IsRunWanted();
    };
    reader->EndWith(last);
    MovieFrame frame = reader->Seek(run.first, isOver);
    for (int expected = run.first; !isOver(); frame = reader->Next()) {
        Guard inner(lock);
        const int reached = frame ? frame.index : last + 1;
        for (; expected < std::min(reached, last + 1); ++expected)
            frames.try_emplace(expected);
        if (frame && frame.index <= last)
            Store(frame.index, std::move(frame));
        expected = std::max(expected, reached + 1);
        changed.notify_all();
        if (reached >= last)
            break;
        if (reached % 16 == 0) // looking at it for each frame would take as long as decoding a small one
            LeaveMemoryToOthers(inner);
    }
    guard.lock();
    decodingTo = -1;
    next = {};
}
