#include "widgets/media/FilmSchedule.h"

#include "common/foundations/Timing.h"
#include "widgets/media/FrameConverter.h"
#include "widgets/media/MediaBase.h"
#include "widgets/media/MovieReader.h"
#include "widgets/media/MovieSound.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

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

// -- Speed and jumps

void FilmSchedule::SetSpeed(float newSpeed)
{
    ChangeSpeed(newSpeed);
    if (!IsWaitingForFrame())
        RunClock();
    else if (speed == 0)
        StopClock(); // it may lead in
}

void FilmSchedule::Play(float newSpeed, int frame)
{
    const bool isNextLap = hasEnded && newSpeed == speed && frame == media.GetFirstFrame();
    const double late = overdue;
    const double sinceEnd = isNextLap ? GetTimeBehindEnd() + Stopwatch::NowMs() - missingSince : 0;
    ChangeSpeed(newSpeed);
    GoTo(frame);
    if (isNextLap) {
        missingSince -= late;
        isWhole = !showAtOnce;
        if (isWatchedByOthers && speed == 1) // or they would drift apart, lap by lap
            LeadIn(-sinceEnd);
    }
}

void FilmSchedule::LeadIn(double wait)
{
    constexpr double longestDelay = 100; // of the picture: then it is silent, and begins anew with it
    if (showAtOnce && !film.isDriven)
        RunClockTo(queue.front(), wait, longestDelay);
}

double FilmSchedule::LeadOut()
{
    constexpr double untilChanged = 1e9;
    if (speed != 1 || hasEnded || IsWaitingForFrame() || current.index == -1)
        return untilChanged;
    if (film.sound)
        film.sound->PlayPart(-std::numeric_limits<double>::infinity(), GetEndOfCurrent());
    return GetEndOfCurrent() - film.clock->GetTime();
}

void FilmSchedule::PlayAfterCut(float newSpeed, int frame, double late)
{
    if (showAtOnce && queue.front().index == frame + film.inHandle)
        ChangeSpeed(newSpeed); // the clock may run already
    else
        Play(newSpeed, frame);
    missingSince = late > 0 ? Stopwatch::NowMs() - late : std::numeric_limits<double>::infinity();
}

void FilmSchedule::ChangeSpeed(float newSpeed)
{
    if ((newSpeed < 0) != (speed < 0) && target == -1 && seeking == -1) {
        // What was decoded for the other direction is not wanted, nor what is being decoded.
        QueuedFrame& first = showAtOnce ? queue.front() : current;
        first.lap = ++lastLap;
        lastDecoded = first.index;
        queue.erase(queue.begin() + (showAtOnce ? 1 : 0), queue.end());
        past.clear();
    }
    if (newSpeed == 0 && speed != 0)
        rest = hasEnded ? Rest::AtEnd : Rest::Looking;
    if (newSpeed != speed) // else the next lap has begun
        shown.MeasureAnew();
    speed = newSpeed;
    hasEnded = false;
    nextStep = Stopwatch::NowMs() + film.GetInterval();
}

void FilmSchedule::GoTo(int frame)
{
    ahead = std::clamp(frame - film.frameCount + 1, 0, lackingFrames) * film.GetInterval();
    frame = std::clamp(frame, 0, film.frameCount - 1);
    hasEnded = false;
    overdue = 0;
    isWhole = false;
    if (!film.isDriven)
        film.clock->SetShownFrame(frame);
    frame += film.inHandle;
    const auto found = std::find_if(queue.begin(), queue.end(),
                                    [frame](const QueuedFrame& each) { return each.index == frame; });
    const bool canPlayOn = (speed == 0 || lastDecoded != -1) && !HasLeftOutNext();
    if (!IsWaitingForFrame() && current.index == frame && canPlayOn) {
        const double now = film.clock->GetTime();
        if (!film.isDriven && (now < current.time || now >= current.GetEnd() || ahead > 0))
            film.clock->SetTime(current.time + std::exchange(ahead, 0));
        // Who begins to play hears it from the first moment of the frame.
        if (speed == 1 && film.sound && film.clock->GetTime() == current.time)
            RunClockTo(current, film.sound->GetLongestWay(), std::numeric_limits<double>::infinity());
        else
            RunClock();
    } else if (target == -1 && seeking == -1 && found != queue.end()) {
        queue.erase(queue.begin(), found);
        showAtOnce = true;
        StopClock();
    } else if (!GoBackTo(frame)) {
        SetTarget(frame);
    }
}

/// The frames from there on stand in the queue again, so the film goes on without a jump.
bool FilmSchedule::GoBackTo(int frame)
{
    if (speed != 0 || target != -1 || seeking != -1)
        return false;
    const auto found = std::find_if(past.begin(), past.end(),
                                    [frame](const QueuedFrame& each) { return each.index == frame; });
    const QueuedFrame& next = showAtOnce ? queue.front() : current;
    // The player may have been late, or somebody went back and on before he saw it.
    const bool isWhole =
        found != past.end() && found->lap == next.lap && next.index - frame == past.end() - found;
    if (!isWhole)
        return false;
    if (!showAtOnce)
        queue.push_front(current);
    queue.insert(queue.begin(), found, past.end());
    past.erase(found, past.end());
    showAtOnce = true;
    rest = Rest::Looking;
    StopClock();
    return true;
}

/// A colleague's film may run some frames behind, and his pause is heard some frames later. Somebody alone
/// only steps back, and does without large frames, which take much memory.
size_t FilmSchedule::CountKeptPast() const
{
    constexpr int64_t mostBytes = 300 << 20; // of eight frames at 2160p
    const int64_t frameBytes = int64_t{picture.width} * picture.height * BytesPerPixel(picture.format);
    if (!isWatchedByOthers)
        return film.isLarge ? 0 : 4;
    return static_cast<size_t>(std::clamp<int64_t>(mostBytes / std::max<int64_t>(frameBytes, 1), 1, 8));
}

void FilmSchedule::KeepPast(size_t dueCount)
{
    const size_t enough = CountKeptPast();
    const QueuedFrame& next = queue.front();
    if (!past.empty() && past.back().index + 1 == next.index && showAtOnce)
        return; // a step back
    if (enough == 0 || speed < 0 || current.lap != next.lap || current.index + 1 != next.index ||
        !current.pixels.valid()) {
        past.clear();
        return;
    }
    past.push_back(current);
    past.insert(past.end(), queue.begin(), queue.begin() + static_cast<ptrdiff_t>(dueCount) - 1);
    while (past.size() > enough)
        past.pop_front();
}

/// The player was late. From here on, the picture would stand still until the next frame is due.
bool FilmSchedule::HasLeftOutNext() const
{
    constexpr double longestPause = 200;
    const int next = queue.empty() ? lastDecoded + 1 : queue.front().index;
    return (next - current.index - 1) * film.GetInterval() > longestPause;
}

void FilmSchedule::SetTarget(int frame)
{
    target = frame;
    queue.clear();
    past.clear();
    showAtOnce = false;
    StopClock();
}

void FilmSchedule::StopClock()
{
    if (film.sound)
        film.sound->SetPlaying(false);
    if (!film.isDriven)
        film.clock->SetSpeed(0);
    missingSince = Stopwatch::NowMs();
}

void FilmSchedule::RunClock()
{
    if (!film.isDriven)
        film.clock->SetSpeed(std::max(speed, 0.0f));
    if (film.sound)
        film.sound->SetPlaying(speed == 1);
}

/// It comes to the frame after that time, and nothing is heard before.
void FilmSchedule::RunClockTo(const QueuedFrame& first, double wait, double longestSound)
{
    film.clock->SetTime(first.time - wait);
    film.clock->SetSpeed(1);
    if (!film.sound)
        return;
    film.sound->SetPassage(first.passage);
    film.sound->PlayPart(first.time, first.time + longestSound);
}

void FilmSchedule::Stop()
{
    queue.clear();
    past.clear();
    current.pixels = {};
    current.index = target = seeking = -1;
    showAtOnce = hasEnded = false;
    speed = 0;
    StopClock();
}

void FilmSchedule::Clear()
{
    Stop();
    current = {};
    picture = {};
}

// -- Answers

int FilmSchedule::GetCurrentFrame() const
{
    for (const int wish : {target, seeking, showAtOnce ? queue.front().index : -1, current.index}) {
        if (wish != -1)
            return std::clamp(wish - film.inHandle, 0, film.frameCount - 1);
    }
    return -1;
}

int FilmSchedule::GetPassedLackingFrames() const
{
    constexpr double rounding =
        1e-3; // the time of a frame is rarely a number that the computer can write down
    const bool isLast = current.index == GetLastOfFilm();
    const double passed = IsWaitingForFrame() ? ahead : isLast ? film.clock->GetTime() - current.time : 0;
    return std::clamp(static_cast<int>(passed / film.GetInterval() + rounding), 0, lackingFrames);
}

MediaFrameBuffer FilmSchedule::GetPicture() const
{
    MediaFrameBuffer buffer = picture;
    buffer.frame -= film.inHandle;
    return buffer;
}

bool FilmSchedule::IsDecoded() const
{
    return target == -1 && seeking == -1 && IsAllDecoded();
}

bool FilmSchedule::IsAllDecoded() const
{
    return lastDecoded == -1 || lastDecoded >= GetLastShown();
}

int FilmSchedule::GetFirstShown() const
{
    return media.GetFirstFrame() + film.inHandle;
}

int FilmSchedule::GetLastShown() const
{
    return media.GetLastFrame() + film.inHandle;
}

/// The last frame of a lap stays for the time of those that are missing behind it: others play them, and
/// would be told of an end that comes too early.
double FilmSchedule::GetEndOfCurrent() const
{
    const int missing = std::max(GetLastShown() - current.index, 0) + lackingFrames;
    return current.GetEnd() + missing * film.GetInterval();
}

/// In milliseconds of those who watch.
double FilmSchedule::GetTimeBehindEnd() const
{
    return (film.clock->GetTime() - GetEndOfCurrent()) / speed;
}

/// On the steady clock. Frames that could not be decoded keep their time; backwards the film goes twice as
/// fast.
double FilmSchedule::GetEndBackwards() const
{
    const double missing = film.clock->GetTime() - GetFirstShown() * film.GetInterval();
    return nextStep + (lastDecoded == -1 ? std::max(missing, 0.0) / (-2 * speed) : 0);
}

// -- Decoding

/// The frame to decode after this one; -1 when there is none. A loop begins again: its first frames are there
/// before the last one has been seen.
int FilmSchedule::GetFrameAfter(int frame) const
{
    if (speed < 0) {
        const int next = static_cast<int>(static_cast<float>(frame) + 2 * speed);
        return frame <= GetFirstShown() ? -1 : std::max(next, GetFirstShown());
    }
    const int last = speed > 0 ? GetLastShown() : GetLastOfFilm();
    if (frame < last)
        return frame + 1;
    return speed > 0 && media.IsLooping() ? GetFirstShown() : -1;
}

bool FilmSchedule::WantsFrames() const
{
    // In a pause, the decoder's threads hold the next large ones anyway.
    const size_t wanted = film.isLarge && speed == 0 ? 1 : film.framesAhead;
    return queue.size() < wanted && lastDecoded != -1 && GetFrameAfter(lastDecoded) != -1;
}

FilmSchedule::Order FilmSchedule::TakeOrder()
{
    using Kind = Order::Kind;
    if (target != -1) {
        seeking = std::exchange(target, -1);
        return {Kind::Jump, seeking, speed, ++lastLap};
    }
    if (!WantsFrames())
        return {Kind::None, -1, speed};
    const int next = GetFrameAfter(lastDecoded);
    if (speed > 0 && next <= lastDecoded) {
        lapEnd = lastDecoded;
        return {Kind::Loop, next, speed, ++lastLap};
    }
    const bool isAwaited = speed > 0 && lastLap == current.lap && queue.empty() && !IsWaitingForFrame();
    return {Kind::Next, next, speed, lastLap, isAwaited};
}

/// While the picture moves on often enough, a jump that has been overtaken by another is given up.
bool FilmSchedule::IsOvertaken(const Order& order) const
{
    constexpr double longestPause = 150;
    if (order.kind == Order::Kind::Jump)
        return target != -1 && shown.GetPause() < longestPause;
    return target != -1 || order.lap != lastLap;
}

void FilmSchedule::Add(const Order& order, const MovieFrame& frame, bool isGone)
{
    constexpr double longestPause = 200;
    const bool isJump = order.kind == Order::Kind::Jump;
    if (!isJump && IsOvertaken(order))
        return;
    if (!frame) {
        GiveUp();
        if (order.kind == Order::Kind::Next && order.speed > 0 && media.IsLooping())
            lastDecoded = GetLastOfFilm(); // the beginning may come all the same
        return;
    }
    lastDecoded = frame.index;
    // What nobody will see need not be converted, as long as something is seen.
    if (isGone && shown.GetPause() <= longestPause)
        return;
    QueuedFrame next{frame.index, order.lap,      frame.passage,
                     frame.time,  frame.duration, film.converter->Start(frame.index, frame.picture)};
    if (isJump) {
        queue.clear();
        seeking = -1;
        showAtOnce = true;
        rest = Rest::Looking;
    }
    queue.push_back(std::move(next));
}

/// Nothing more can be decoded: the film is damaged, or its drive is gone. The next jump tries again. Until
/// then the time goes on, from where a jump was to lead.
void FilmSchedule::GiveUp()
{
    const int missing = std::exchange(seeking, -1);
    lastDecoded = -1;
    if (IsWaitingForFrame())
        return;
    if (missing != -1 && !film.isDriven)
        film.clock->SetTime(missing * film.GetInterval() + std::exchange(ahead, 0));
    if (missing != -1)
        nextStep = Stopwatch::NowMs();
    RunClock();
}

void FilmSchedule::LeaveOut(const Order& order)
{
    if (seeking != -1)
        GiveUp();
    else if (order.kind != Order::Kind::None && !IsOvertaken(order) &&
             GetFrameAfter(lastDecoded) == order.frame)
        lastDecoded = order.frame;
}

void FilmSchedule::JumpToGoOn(const Order& order)
{
    if (!IsOvertaken(order))
        SetTarget(showAtOnce ? queue.front().index : current.index); // the clock waits for what follows
}

void FilmSchedule::SetSettled(bool settled, int passage)
{
    if (settled)
        rest = Rest::Settled;
    if (current.passage == passage)
        return;
    past.clear(); // its sound is not read again
    current.passage = passage;
    for (QueuedFrame& frame : queue)
        frame.passage = passage;
    if (film.sound)
        film.sound->SetPassage(passage);
}

bool FilmSchedule::ShowEarly(int frame, const MediaFrameBuffer& pixels)
{
    if (!pixels || target != frame)
        return false;
    picture = pixels;
    return true;
}

void FilmSchedule::ShowNow(const MovieFrame& frame, const MediaFrameBuffer& pixels)
{
    current = {frame.index, 0, 0, frame.time, frame.duration, {}};
    picture = pixels;
}

// -- Showing

double FilmSchedule::GetWait() const
{
    constexpr double untilChanged = 1e9;
    if (film.isDriven && speed != 0)
        return untilChanged;
    // Nobody tells when its pixels are there.
    const double longestWork = queue.empty() || queue.front().IsReady() ? 0 : 1;
    if (showAtOnce)
        return longestWork;
    if (speed == 0 || target != -1 || seeking != -1 || hasEnded || current.index == -1)
        return untilChanged;
    if (HasReachedEnd() || HasLostTheWay())
        return 0;
    const bool isLast = IsLastOfLap();
    if (!isLast && queue.empty())
        return untilChanged;
    const double wait =
        speed < 0 ? (isLast ? GetEndBackwards() : nextStep) - Stopwatch::NowMs()
                  : ((isLast ? GetEndOfCurrent() : queue.front().time) - film.clock->GetTime()) / speed;
    return std::max(wait, isLast ? 0 : longestWork);
}

/// Nothing follows the current frame but the beginning of the next loop. When playback is late, the decoder
/// may have gone on behind the play range.
bool FilmSchedule::IsLastOfLap() const
{
    if (speed < 0)
        return lastDecoded == -1 ? queue.empty() : current.index <= GetFirstShown();
    return current.index >= GetLastShown() || (IsAllDecoded() && queue.empty()) ||
           (!queue.empty() && (queue.front().lap != current.lap || queue.front().index > GetLastShown()));
}

bool FilmSchedule::HasReachedEnd() const
{
    if (hasEnded || speed == 0 || IsWaitingForFrame() || current.index == -1 || !IsLastOfLap())
        return false;
    return speed < 0 ? Stopwatch::NowMs() >= GetEndBackwards() : film.clock->GetTime() >= GetEndOfCurrent();
}

/// The frames of the next lap are there, but the play range has grown meanwhile.
bool FilmSchedule::HasLostTheWay() const
{
    return speed > 0 && !hasEnded && !IsWaitingForFrame() && !queue.empty() &&
           queue.front().lap != current.lap && lapEnd < GetLastShown();
}

bool FilmSchedule::TakeEnd()
{
    if (HasReachedEnd()) {
        hasEnded = true;
        if (overdue > 0)
            overdue = std::max(overdue, GetTimeBehindEnd());
        StopClock();
        return true;
    }
    if (HasLostTheWay())
        SetTarget(current.index + 1);
    return false;
}

/// How many frames of the queue are due; all but the last of them come too late.
size_t FilmSchedule::CountDueFrames() const
{
    if (queue.empty() || !queue.front().IsReady())
        return 0;
    if (showAtOnce)
        return 1;
    if (speed == 0 || hasEnded || (speed < 0 && !film.isDriven))
        return speed < 0 && !hasEnded && Stopwatch::NowMs() >= nextStep - 1 ? 1 : 0;
    const double now = film.clock->GetTime();
    const int leading = film.clock->GetShownFrame();
    const bool isNextLap = film.isDriven && speed > 0 && leading < current.index;
    const auto isDue = [&](const QueuedFrame& frame) {
        const bool isOfThisLap = frame.lap == current.lap;
        const bool isTime = !film.isDriven ? frame.time <= now + 1
                            : speed > 0    ? frame.index <= leading || (isNextLap && isOfThisLap)
                                           : frame.index >= leading;
        return isTime && (isOfThisLap || isNextLap) && frame.index <= GetLastShown() && frame.IsReady();
    };
    return static_cast<size_t>(std::find_if_not(queue.begin(), queue.end(), isDue) - queue.begin());
}

/// While the first frame after a jump was awaited, the others have played on, perhaps for some laps of a
/// loop. Nobody notices a few frames.
double FilmSchedule::GetMissedTime() const
{
    constexpr double unnoticed = 200;
    const double missed = Stopwatch::NowMs() - missingSince;
    if (!isWatchedByOthers || missed <= unnoticed)
        return 0;
    const double lap = (GetLastShown() - GetFirstShown() + 1 + lackingFrames) * film.GetInterval();
    return media.IsLooping() ? std::fmod(missed, lap / speed) : missed;
}

/// The clock goes to the first frame behind a jump, unless it has come there by itself, after a cut.
void FilmSchedule::BeginAtCurrent()
{
    const double missed = speed > 0 ? GetMissedTime() : 0;
    const double begin = current.time + ahead + (isWhole ? 0 : missed * speed);
    const double now = film.clock->GetTime();
    if (speed < 0 || now < begin || now >= begin + current.duration)
        film.clock->SetTime(begin);
    if (speed > 0)
        overdue = std::exchange(isWhole, false) ? missed : std::max(GetTimeBehindEnd(), 0.0);
}

bool FilmSchedule::ShowDue()
{
    const size_t count = CountDueFrames();
    if (count == 0)
        return false;
    const int passageBefore = current.passage;
    KeepPast(count);
    current = queue[count - 1];
    picture = current.Take();
    queue.erase(queue.begin(), queue.begin() + static_cast<ptrdiff_t>(count));
    if (film.sound && (showAtOnce || current.passage != passageBefore))
        film.sound->SetPassage(current.passage);
    if (!film.isDriven) {
        if (showAtOnce || speed < 0)
            BeginAtCurrent();
        film.clock->SetShownFrame(current.index - film.inHandle);
    }
    shown.Add();
    const double now = Stopwatch::NowMs();
    nextStep = std::max(nextStep + film.GetInterval(), now);
    if (showAtOnce) {
        showAtOnce = false;
        nextStep = now + film.GetInterval() + ahead / 2; // backwards it goes twice as fast
        ahead = 0;
        if (!IsWaitingForFrame())
            RunClock();
    }
    return true;
}
