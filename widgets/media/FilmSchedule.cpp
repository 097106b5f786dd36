#include "widgets/media/FilmSchedule.h"

#include "common/foundations/Timing.h"
#include "widgets/media/FrameConverter.h"
#include "widgets/media/MediaBase.h"
#include "widgets/media/MovieReader.h"
#include "widgets/media/MovieSound.h"
#include "widgets/media/PictureMemory.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

static constexpr double never = std::numeric_limits<double>::infinity();
/// Milliseconds for which the picture may stand still while it should move.
static constexpr double longestPause = 200;

bool FilmSchedule::QueuedFrame::IsReady() const
{
    return pixels.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
}

MediaFrameBuffer FilmSchedule::QueuedFrame::Take() const
{
    try {
        return pixels.get();
    } catch (const std::future_error&) {
        return {}; // the program is ending and does no more work
    }
}

// -- Playing

void FilmSchedule::Play(float newSpeed, int frame)
{
    if (speed != 0)
        rest = HasEnded() ? Rest::AtEnd : Rest::Looking;
    shown.MeasureAnew();
    speed = newSpeed;
    frame = std::clamp(frame, 0, film.frameCount - 1);
    if (!film.isDriven)
        film.clock->SetShownFrame(frame);
    playing = {.timing = film.timing, .rate = speed, .frame = frame, .since = GetStart()};
    SetRange();
    if (!TakeFromHand(frame))
        return Jump();
    DropUnwanted();
    TimeQueue();
}

void FilmSchedule::SetSpeed(float newSpeed)
{
    if (newSpeed != speed)
        Play(newSpeed, GetCurrentFrame());
}

/// Between two laps, the film may go on behind the former one from now on, while by the time the next one has
/// begun. The picture would stand still until that comes to the same place.
void FilmSchedule::TakeRange()
{
    const double now = film.clock->GetTime();
    playing = playing.GetRest(now);
    SetRange();
    if (!IsWaitingForFrame() && FindNextMoment() > playing.GetNextChange(now + 1) + longestPause)
        return Jump();
    DropUnwanted();
    PlanSound();
}

void FilmSchedule::SetRange()
{
    playing.first = media.GetFirstFrame();
    playing.last = media.GetLastFrame();
    playing.looping = media.IsLooping();
    if (!opening.empty() && (!playing.looping || opening.front().index != playing.first))
        opening.clear();
    std::erase_if(opening, [this](const QueuedFrame& frame) { return frame.index > playing.last; });
}

/// Playing begins now. Whoever begins it hears it from the first moment of the frame. Where others watch, all
/// wait as long as most sound cards need: with each one's own, a headset without a cable would keep its owner
/// behind.
double FilmSchedule::GetStart() const
{
    constexpr double usualWay = 60;
    if (film.isDriven)
        return never;
    if (!film.sound || speed != 1)
        return film.clock->GetTime();
    return film.clock->GetTime() + (isWatchedByOthers ? usualWay : film.sound->GetLongestWay());
}

/// Playing has begun with the frame that is seen, or will be at once.
void FilmSchedule::TimeQueue()
{
    QueuedFrame& first = showAtOnce ? queue.front() : current;
    first.due = playing.since;
    double before = first.due;
    for (size_t index = showAtOnce ? 1 : 0; index < queue.size(); ++index) {
        before = queue[index].due = FindDue(queue[index], before);
        queue[index].isAwaited = false;
    }
    PlanSound();
}

/// Where the wanted frame could not be decoded, the nearest one stands for it, and the film goes on behind
/// both.
int FilmSchedule::GetPlace(const QueuedFrame& frame) const
{
    return speed < 0 ? std::min(frame.index, frame.wanted) : std::max(frame.index, frame.wanted);
}

bool FilmSchedule::IsBehindRange(int place) const
{
    return speed < 0 ? place < playing.first : speed > 0 && place > playing.last;
}

double FilmSchedule::FindDue(const QueuedFrame& frame, double after) const
{
    return playing.FindMoment(GetPlace(frame), after);
}

/// When the one behind the current frame is due, or the end is reached.
double FilmSchedule::FindNextMoment() const
{
    const int next = GetFrameAfter(GetPlace(current));
    return next == -1 ? playing.GetEnd() : playing.FindMoment(next, current.due);
}

/// Not while the time waits for a frame before it, as it does for somebody alone who plays backwards.
double FilmSchedule::GetEnd() const
{
    const bool isWaiting = speed < 0 && ordered != -1 && !isWatchedByOthers;
    return isWaiting || std::ranges::any_of(queue, &QueuedFrame::isAwaited) ? never : playing.GetEnd();
}

void FilmSchedule::Jump()
{
    isJumping = true;
    queue.clear();
    past.clear();
    showAtOnce = false;
    ordered = -1;
    if (!isWatchedByOthers)
        playing.since = never;
    PlanSound();
}

/// What is decoded lies in passages of the file, which follow each other in a loop and at a cut.
void FilmSchedule::PlanSound()
{
    if (!film.sound)
        return;
    std::vector<MovieSound::Stretch> stretches;
    const bool isHeard = playing.rate == 1 && !isJumping && seeking == -1;
    const QueuedFrame* before = nullptr;
    const auto add = [&](const QueuedFrame& frame) {
        if (!before || frame.passage != before->passage || frame.index <= before->index)
            stretches.push_back({frame.due, frame.passage, frame.time});
        before = &frame;
    };
    if (isHeard && !showAtOnce)
        add(current);
    const auto awaited = std::ranges::find_if(queue, &QueuedFrame::isAwaited); // and so is its sound
    if (isHeard)
        std::for_each(queue.begin(), awaited, add);
    film.sound->Play(std::move(stretches), awaited == queue.end() ? playing.GetEnd() : awaited->due);
}

void FilmSchedule::SetWatchedByOthers(bool on)
{
    isWatchedByOthers = on;
    film.clock->StayNear(on);
}

void FilmSchedule::Clear()
{
    speed = 0;
    playing = {};
    isJumping = showAtOnce = false;
    seeking = lastDecoded = ordered = -1;
    queue.clear();
    past.clear();
    opening.clear();
    current = {};
    picture = {};
    PlanSound();
}

int FilmSchedule::GetCurrentFrame() const
{
    if (isJumping)
        return playing.GetFrame(film.clock->GetTime());
    return seeking != -1 ? seeking : showAtOnce ? queue.front().index : current.index;
}

// -- Frames at hand

/// It becomes the first one of the queue unless it is on the screen.
bool FilmSchedule::TakeFromHand(int frame)
{
    if (seeking != -1)
        return false; // the frame that is being decoded would still come, and take the place of this one
    const bool canPlayOn = (speed == 0 || lastDecoded != -1) && !HasLeftOutNext();
    if (!IsWaitingForFrame() && current.index == frame && canPlayOn)
        return true;
    const auto found = std::ranges::find(queue, frame, &QueuedFrame::index);
    if (found == queue.end())
        return GoBackTo(frame);
    queue.erase(queue.begin(), found);
    showAtOnce = true;
    return true;
}

/// The player was late. From here on, the picture would stand still until the next frame is due.
bool FilmSchedule::HasLeftOutNext() const
{
    return !queue.empty() &&
           (queue.front().index - current.index - 1) * film.timing.GetLength() > longestPause;
}

/// The frames from there on stand in the queue again, so the film goes on without a jump.
bool FilmSchedule::GoBackTo(int frame)
{
    const auto found = std::ranges::find(past, frame, &QueuedFrame::index);
    const QueuedFrame& next = showAtOnce ? queue.front() : current;
    // The player may have been late, or somebody went back and on before they saw it.
    if (found == past.end() || next.index - frame != past.end() - found)
        return false;
    if (!showAtOnce)
        queue.push_front(current);
    queue.insert(queue.begin(), found, past.end());
    past.erase(found, past.end());
    showAtOnce = true;
    rest = Rest::Looking;
    return true;
}

static size_t CountBytes(const MediaFrameBuffer& picture)
{
    size_t bytes = 0;
    for (const MediaFrameBuffer::Plane& plane : picture.planes)
        bytes += size_t(plane.pitch) * size_t(plane.height);
    return std::max<size_t>(bytes, 1);
}

/// A colleague's film may run some frames behind, and their pause is heard some frames later. Somebody alone
/// only steps back, and does without large frames, which take much memory.
size_t FilmSchedule::CountKeptPast() const
{
    constexpr size_t mostBytes = 300 << 20; // of eight frames at 2160p
    if (!isWatchedByOthers)
        return film.isLarge ? 0 : 4;
    return std::min<size_t>(mostBytes / CountBytes(picture), 8);
}

void FilmSchedule::KeepPast(size_t dueCount)
{
    KeepForLoop(current);
    std::for_each_n(queue.begin(), dueCount - 1, [this](const QueuedFrame& frame) { KeepForLoop(frame); });
    const size_t enough = CountKeptPast();
    if (!past.empty() && past.back().index + 1 == queue.front().index)
        return; // a step back
    past.push_back(current);
    past.insert(past.end(), queue.begin(), queue.begin() + static_cast<ptrdiff_t>(dueCount) - 1);
    while (past.size() > enough)
        past.pop_front();
}

/// What was decoded for another range or the other direction, and what is being decoded.
void FilmSchedule::DropUnwanted()
{
    size_t count = showAtOnce ? 1 : 0;
    int last = GetPlace(showAtOnce ? queue.front() : current);
    for (; count < queue.size() && queue[count].wanted == GetFrameAfter(last); ++count) {
        if (IsBehindRange(GetPlace(queue[count])))
            break; // it stands for a damaged frame
        last = GetPlace(queue[count]);
    }
    if (count < queue.size()) {
        queue.resize(count);
        lastDecoded = last;
    }
    ordered = -1;
}

/// Would this frame come too late in the next lap? Decoding has to begin `way` frames before it, and is taken
/// to be four times as fast as the film.
bool FilmSchedule::IsOfOpening(int frame, int way) const
{
    const int place = frame - playing.first;
    const int enough = (way - place) / 3;
    return playing.looping && place >= 0 && frame <= playing.last && place < enough &&
           enough > static_cast<int>(film.framesAhead);
}

/// Asked for each frame in turn that has been decoded or seen.
void FilmSchedule::KeepForLoop(const QueuedFrame& frame)
{
    const bool isNext = frame.index == playing.first + static_cast<int>(opening.size());
    if (!isNext || frame.index != frame.wanted || !IsOfOpening(frame.index, frame.way) ||
        opening.size() * CountBytes(picture) >= static_cast<size_t>(GetFreeMemory() / 4))
        return;
    if (film.sound && opening.empty())
        film.sound->ForgetKept();
    if (film.sound)
        film.sound->Keep(frame.passage, frame.time, frame.time + film.timing.GetLength());
    opening.push_back(frame);
    opening.back().isKept = true;
}

/// What is left out of the opening now would be missing in each lap.
bool FilmSchedule::IsNextOfOpening(int frame) const
{
    const QueuedFrame& before = GetLast();
    const int unseen = frame - playing.first - static_cast<int>(opening.size());
    return speed > 0 && frame == before.index + 1 && unseen >= 0 &&
           unseen <= static_cast<int>(queue.size()) + 1 && IsOfOpening(frame, before.way + 1);
}

/// With the opening. The decoder goes on behind it.
bool FilmSchedule::BeginLap()
{
    KeepForLoop(current);
    std::ranges::for_each(queue, [this](const QueuedFrame& frame) { KeepForLoop(frame); });
    if (opening.empty())
        return false;
    const double length =
        (film.timing.GetBegin(playing.last + 1) - film.timing.GetBegin(playing.first)) / speed;
    double before = std::max(GetLastDue(), film.clock->GetTime() - length);
    for (QueuedFrame frame : opening) {
        before = frame.due = FindDue(frame, before);
        queue.push_back(std::move(frame));
    }
    lastDecoded = queue.back().index;
    PlanSound();
    return true;
}

// -- Decoding

/// The frame to decode after this one; -1 when there is none. A loop begins again: its first frames are there
/// before the last one has been seen. Backwards, every second frame is left out.
int FilmSchedule::GetFrameAfter(int frame) const
{
    if (speed == 0)
        return frame < film.frameCount - 1 ? frame + 1 : -1;
    const bool isLast = speed > 0 ? frame >= playing.last : frame <= playing.first;
    if (isLast)
        return !playing.looping ? -1 : speed > 0 ? playing.first : playing.last;
    return speed > 0 ? frame + 1
                     : std::max(static_cast<int>(static_cast<float>(frame) + 2 * speed), playing.first);
}

bool FilmSchedule::WantsFrames() const
{
    // In a pause, the decoder's threads hold the next large ones anyway.
    const size_t wanted = film.isLarge && speed == 0 ? 1 : film.framesAhead;
    const auto kept = static_cast<size_t>(std::ranges::count_if(queue, &QueuedFrame::isKept));
    return queue.size() < wanted + std::min(kept, opening.size()) && lastDecoded != -1 &&
           GetFrameAfter(lastDecoded) != -1;
}

FilmSchedule::Order FilmSchedule::TakeOrder()
{
    using Kind = Order::Kind;
    if (std::exchange(isJumping, false)) {
        playing = playing.GetRest(film.clock->GetTime()); // others have played on
        seeking = playing.frame;
        return {Kind::Jump, seeking, speed, -1, playing.since};
    }
    while (WantsFrames()) {
        const int next = GetFrameAfter(lastDecoded);
        const bool isBehindOpening = GetLast().isKept;
        const bool goesOn = !isBehindOpening && (speed < 0 ? next < lastDecoded : next > lastDecoded);
        Order order{goesOn ? Kind::Next : Kind::Loop, next, speed};
        HurryUp(order);
        if (speed > 0 && order.frame <= lastDecoded && BeginLap())
            continue;
        ordered = order.frame;
        return order;
    }
    return {Kind::None, -1, speed};
}

/// Whether this frame is decoded for another lap than that of the frame on the screen.
bool FilmSchedule::IsOfLaterLap(int frame) const
{
    int last = showAtOnce ? queue.front().index : current.index;
    const auto beginsLap = [&](int next) { return next < std::exchange(last, next); };
    return std::ranges::any_of(queue, beginsLap, &QueuedFrame::index) || beginsLap(frame);
}

/// Where the decoder is late, or the screen has been in use for long, it goes on with the frame that is due.
void FilmSchedule::HurryUp(Order& order) const
{
    if (IsNextOfOpening(order.frame))
        return;
    const double now = film.clock->GetTime();
    int due = film.clock->GetShownFrame();
    if (film.isDriven) {
        due = std::min(due, film.frameCount - 1); // the first film may be longer
        if (due <= order.frame || IsOfLaterLap(order.frame))
            return;
    } else {
        const double begin = playing.FindMoment(order.frame, GetLastDue());
        if (now < playing.FindMoment(GetFrameAfter(order.frame), begin) || order.kind == Order::Kind::Loop ||
            std::ranges::any_of(queue, &QueuedFrame::isAwaited))
            return;
        const Playing rest = playing.GetRest(now);
        due = rest.frame;
        order.after = rest.since - 1; // so that this frame itself is found behind it
    }
    if (speed > 0 && due > order.frame) {
        order.skipTo = due;
    } else {
        order.kind = Order::Kind::Loop;
        order.frame = due;
    }
}

/// While the picture moves on often enough, a jump that has been overtaken by another is given up.
bool FilmSchedule::IsOvertaken(const Order& order) const
{
    if (order.kind == Order::Kind::Jump)
        return isJumping && shown.GetPause() < longestPause;
    return order.frame != ordered;
}

/// Where the wanted frame is damaged, the nearest one stands for it. When that lies before the last frame at
/// hand, this one stays on the screen instead.
FilmSchedule::QueuedFrame FilmSchedule::FindFrameToShow(const Order& order, const MovieFrame& frame,
                                                        const FrameConverter& converter) const
{
    const QueuedFrame& before = GetLast();
    const bool liesBefore = speed < 0 ? frame.index >= before.index : frame.index <= before.index;
    if (order.kind == Order::Kind::Next && frame.index != order.frame && liesBefore) {
        QueuedFrame kept = before;
        kept.wanted = order.frame;
        kept.time += film.timing.GetBegin(order.frame) - film.timing.GetBegin(GetPlace(before));
        return kept;
    }
    const bool isLongKept = IsOfOpening(frame.index, frame.way);
    return {.index = frame.index,
            .wanted = order.frame,
            .passage = frame.passage,
            .way = frame.way,
            .time = frame.time,
            .pixels =
                converter.Start(frame.index, isLongKept ? GiveBackAfterUse(*frame.picture) : frame.picture)};
}

/// When it is due, and whether the time waits for it. `decoded` is the frame that came for this order.
void FilmSchedule::SetDue(QueuedFrame& next, const Order& order, int decoded, bool isBehindJump) const
{
    next.due =
        order.kind == Order::Kind::Jump ? order.after : FindDue(next, std::max(order.after, GetLastDue()));
    if (decoded < order.skipTo) // it was due before that one
        next.due = order.after - (film.timing.GetBegin(order.skipTo) - film.timing.GetBegin(decoded)) / speed;
    // Backwards, the frames before a key frame may take as long as a jump.
    const double mostLate = isBehindJump ? 0 : speed < 0 ? longestPause : never;
    next.isAwaited =
        !isWatchedByOthers && decoded == order.frame && film.clock->GetTime() - next.due > mostLate;
}

void FilmSchedule::Add(const Order& order, const MovieFrame& frame, const FrameConverter& converter)
{
    const bool isJump = order.kind == Order::Kind::Jump;
    if (!isJump && IsOvertaken(order))
        return;
    ordered = -1;
    if (!frame) {
        GiveUp();
        if (order.kind == Order::Kind::Next && order.speed > 0 && playing.looping)
            lastDecoded = playing.last; // the beginning may come all the same
        return;
    }
    lastDecoded = GetPlace({.index = frame.index, .wanted = order.frame});
    if (!isJump && IsBehindRange(lastDecoded))
        return; // the rest of the range is damaged
    // What nobody will see need not be converted, as long as something is seen.
    if (frame.index < order.skipTo && shown.GetPause() <= longestPause)
        return;
    const bool isBehindJump = order.kind != Order::Kind::Next || frame.passage != GetLast().passage;
    QueuedFrame next = FindFrameToShow(order, frame, converter);
    SetDue(next, order, frame.index, isBehindJump);
    if (isJump) {
        queue.clear();
        seeking = -1;
        showAtOnce = true;
        rest = Rest::Looking;
    }
    queue.push_back(std::move(next));
    if (isBehindJump)
        PlanSound();
}

/// Nothing more can be decoded: the film is damaged, or its drive is gone. The next jump tries again. Until
/// then the time goes on.
void FilmSchedule::GiveUp()
{
    seeking = lastDecoded = ordered = -1;
    if (!isJumping && playing.since == never)
        playing.since = film.clock->GetTime();
}

void FilmSchedule::LeaveOut(const Order& order)
{
    if (seeking != -1)
        GiveUp();
    else if (order.kind != Order::Kind::None && !IsOvertaken(order)) {
        lastDecoded = order.frame;
        ordered = -1;
    }
}

void FilmSchedule::JumpToGoOn(const Order& order)
{
    if (IsOvertaken(order))
        return;
    playing = playing.GetRest(film.clock->GetTime());
    if (film.isDriven)
        playing.frame = film.clock->GetShownFrame();
    Jump();
}

void FilmSchedule::SetSettled(bool settled, int passageBefore, int passage)
{
    if (settled)
        rest = Rest::Settled;
    if (passage == passageBefore)
        return;
    past.clear(); // its sound is not read again
    const auto follow = [&](QueuedFrame& frame) {
        if (frame.passage == passageBefore && !frame.isKept)
            frame.passage = passage;
    };
    follow(current);
    std::ranges::for_each(queue, follow);
}

bool FilmSchedule::ShowEarly(int frame, const MediaFrameBuffer& pixels)
{
    if (!pixels || !isJumping || playing.frame != frame)
        return false;
    picture = pixels;
    return true;
}

void FilmSchedule::ShowNow(int frame, const MediaFrameBuffer& pixels)
{
    current.index = frame;
    picture = pixels;
}

// -- Showing

double FilmSchedule::GetWait() const
{
    if (film.isDriven && speed != 0)
        return never;
    // Nobody tells when its pixels are there.
    const double longestWork = queue.empty() || queue.front().IsReady() ? 0 : 1;
    if (showAtOnce)
        return longestWork;
    const double now = film.clock->GetTime();
    const double next = queue.empty() ? never : std::max(queue.front().due - now, longestWork);
    return std::min(next, GetEnd() - now);
}

bool FilmSchedule::TakeEnd()
{
    const double now = film.clock->GetTime();
    if (now < GetEnd())
        return false;
    playing = playing.GetRest(now);
    playing.rate = 0;
    return true;
}

/// How many frames of the queue are due; all but the last of them come too late.
size_t FilmSchedule::CountDueFrames() const
{
    if (showAtOnce)
        return queue.front().IsReady() ? 1 : 0;
    if (film.isDriven)
        return speed == 0 ? 0 : CountReachedFrames();
    const double now = film.clock->GetTime() + 1;
    size_t count = 0;
    while (count < queue.size() && queue[count].due <= now && queue[count].IsReady()) {
        if (queue[count++].isAwaited)
            break;
    }
    return count;
}

/// The same for the second picture of a compare view: up to the frame that the first one shows.
size_t FilmSchedule::CountReachedFrames() const
{
    const int leading = film.clock->GetShownFrame();
    const auto isBehind = [this](int frame, int other) { return speed > 0 ? frame > other : frame < other; };
    bool isNextLap = isBehind(current.index, leading);
    size_t count = 0;
    for (int last = current.index; count < queue.size() && queue[count].IsReady(); ++count) {
        const int index = queue[count].index;
        if (!isBehind(index, last) && !std::exchange(isNextLap, false))
            break; // of the lap after this one
        if (!isNextLap && isBehind(index, leading))
            break;
        last = index;
    }
    return count;
}

bool FilmSchedule::ShowDue()
{
    const size_t count = CountDueFrames();
    if (count == 0)
        return false;
    KeepPast(count);
    current = queue[count - 1];
    picture = current.Take();
    queue.erase(queue.begin(), queue.begin() + static_cast<ptrdiff_t>(count));
    showAtOnce = false;
    if (film.sound)
        film.sound->SetPlace(current.passage, current.time);
    if (!film.isDriven)
        film.clock->SetShownFrame(current.index);
    shown.Add();
    if (!IsWaitingForFrame() && (current.isAwaited || playing.since == never)) {
        playing.frame = current.index;
        playing.since = GetStart();
        TimeQueue();
    }
    return true;
}
