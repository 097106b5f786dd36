#include "widgets/media/MediaFFMpeg.h"

#include "common/foundations/LastCatch.h"
#include "common/foundations/Timing.h"
#include "common/preferences/Preferences.h"
#include "common/session/MovieListEntry.h"
#include "widgets/media/FrameConverter.h"
#include "widgets/media/IMovieScreen.h"
#include "widgets/media/LateThumbnails.h"
#include "widgets/media/MovieProbe.h"
#include "widgets/media/MovieReader.h"
#include "widgets/media/MovieSound.h"
#include "widgets/media/PlaybackClock.h"
#include "widgets/media/TwoWayReader.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <utility>

/// Differs once another version of the film has taken its place.
static auto GetFileVersion(const std::string& path)
{
    std::error_code error;
    return std::pair(std::filesystem::file_size(path, error), std::filesystem::last_write_time(path, error));
}

bool MediaFFMpeg::QueuedFrame::IsReady() const
{
    return pixels.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
}

MediaFrameBuffer MediaFFMpeg::QueuedFrame::Take() const
{
    try {
        return pixels.get();
    } catch (const std::future_error&) {
        return {}; // the program is ending and does no more work
    }
}

MediaFFMpeg::MediaFFMpeg(std::optional<EncryptionKeys> keys) : MediaBase(std::move(keys)) {}

MediaFFMpeg::~MediaFFMpeg()
{
    MediaFFMpeg::Close();
}

// -- Opening

void MediaFFMpeg::Open(const std::string& path, int frame, const MediaOpenOptions& options,
                       MovieListEntry& entry)
{
    if (!OpenAtRest(path, options, entry))
        return;
    if (screen)
        ResumeDecoding(0, frame);
    else
        SetCurrentFrame(frame);
}

bool MediaFFMpeg::OpenAtRest(const std::string& path, const MediaOpenOptions& options, MovieListEntry& entry)
{
    Close();
    reader = std::make_unique<MovieReader>();
    reader->onSound = [this](const AVPacket& packet) {
        if (sound)
            sound->Decode(packet, reader->GetPassage());
    };
    const auto version = GetFileVersion(path);
    if (!reader->Open(path, GetKeys(), entry.rebuildFrameTimes)) {
        reader.reset();
        return false;
    }
    entry.rebuildFrameTimes = false;
    DescribeFilm(*reader, path, entry);
    width = entry.width;
    height = entry.height;
    frameCount = entry.totalFrames;
    frameRate = entry.framesPerSecond;
    frameTimes = entry.frameTimes;
    inHandle = 0;
    isLarge = reader->IsLarge();
    SetFrameRange(0, frameCount - 1);

    const ColourSettings& colours = entry.colourSettings;
    const bool planar = options.planarFrames && !options.forExport &&
                        colours.colourRange == ColourRange_AsInFile &&
                        !Preferences::GetInstance()->DisableYUVRenderer;
    converter = std::make_unique<FrameConverter>(
        FrameConverter::Options{width, height, colours.enabled ? colours.colourRange : ColourRange_AsInFile,
                                planar, reader->GetQuarterTurns()});

    screen = options.forExport ? nullptr : options.screen;
    isDriven = options.isSecondary && options.clock;
    clock = isDriven ? options.clock : std::make_shared<PlaybackClock>();
    paintsOnThread = !Preferences::GetInstance()->DisableThreadedRenderer;
    hasAudio = screen && !options.isSecondary && reader->GetFile().GetSound();
    if (hasAudio)
        sound = std::make_unique<MovieSound>(*reader->GetFile().GetSound(), reader->GetStartTime(), *clock);
    else
        reader->GetFile().SkipSound();
    reader->Rest();
    frames = std::make_unique<TwoWayReader>(*reader, [path, version, keys = GetKeys()] {
        auto again = std::make_unique<MovieReader>();
        const bool isSame = GetFileVersion(path) == version; // else steps back would show other pictures
        return isSame && again->Open(path, keys) ? std::move(again) : nullptr;
    });
    SetOpen(true);
    return true;
}

void MediaFFMpeg::Close()
{
    SetOpen(false);
    StopThreads();
    sound.reset();
    converter.reset();
    frames.reset();
    reader.reset();
    const Guard guard(lock);
    current = {};
    currentPixels = {};
    speed = 0;
    measuredRate = 0;
}

void MediaFFMpeg::ApplyHandles(int in, int out, int wholeCount)
{
    const int all = reader->GetFrameCount();
    const int playedCount = std::max(wholeCount - std::max(in, 0) - std::max(out, 0), 1);
    inHandle = std::clamp(in, 0, all - 1);
    frameCount = std::min(all - inHandle, playedCount);
    frameTimes.clear();
    for (int frame = 0; frame < playedCount; ++frame) {
        const int own = inHandle + std::min(frame, frameCount - 1);
        const double lacking = std::max(frame - frameCount + 1, 0) * GetStepInterval();
        frameTimes.push_back(
            std::llround(reader->GetFrameTime(own) - reader->GetFrameTime(inHandle) + lacking));
    }
    SetFrameRange(0, frameCount - 1);
}

void MediaFFMpeg::ResumeDecoding(float newSpeed, int frame)
{
    const Guard guard(lock);
    ChangeSpeed(newSpeed);
    ahead = std::clamp(frame - frameCount + 1, 0, lackingFrames.load()) * GetStepInterval();
    GoTo(std::clamp(frame, 0, frameCount - 1) + inHandle);
    if (!decodeThread.joinable())
        decodeThread = std::jthread([this](const std::stop_token& stop) { Decode(stop); });
    if (!showThread.joinable())
        showThread = std::jthread([this](const std::stop_token& stop) { Show(stop); });
}

void MediaFFMpeg::StopDecoding()
{
    StopThreads();
    if (sound)
        sound->Close();
    frames->Rest();
}

int MediaFFMpeg::GetPassedLackingFrames() const
{
    constexpr double rounding =
        1e-3; // the time of a frame is rarely a number that the computer can write down
    const Guard guard(lock);
    const bool isLast = current.index == inHandle + frameCount - 1;
    const double passed = IsWaitingForFrame() ? ahead : isLast ? clock->GetTime() - current.time : 0;
    return std::clamp(static_cast<int>(passed / GetStepInterval() + rounding), 0, lackingFrames.load());
}

bool MediaFFMpeg::IsDecoded() const
{
    const Guard guard(lock);
    return target == -1 && seeking == -1 && lastDecoded >= GetLastShown();
}

bool MediaFFMpeg::HasEnded() const
{
    const Guard guard(lock);
    return endTold;
}

void MediaFFMpeg::EndDecoding()
{
    decodeThread = {};
    frames->Rest();
}

void MediaFFMpeg::StopThreads()
{
    decodeThread.request_stop();
    showThread = {};
    decodeThread = {};
    const Guard guard(lock);
    queue.clear();
    current.index = target = seeking = -1; // the pixels stay for whoever paints meanwhile
    showAtOnce = false;
    speed = 0;
    if (clock)
        StopClock();
}

std::string MediaFFMpeg::GetName() const
{
    std::string name = "FFmpeg";
    if (IsEncrypted())
        name += " (Encrypted)";
    if (converter && converter->IsPlanar(reader->GetPixelFormat()))
        name += " (YUV)";
    return name;
}

// -- Asked by others

int MediaFFMpeg::GetCurrentFrame() const
{
    const Guard guard(lock);
    for (const int wish : {target, seeking, showAtOnce ? queue.front().index : -1, current.index}) {
        if (wish != -1)
            return std::clamp(wish - inHandle, 0, frameCount - 1);
    }
    return -1;
}

void MediaFFMpeg::SetCurrentFrame(int frame)
{
    if (!reader)
        return;
    const int wish = std::clamp(frame, 0, frameCount - 1) + inHandle;
    if (!screen) {
        DecodeNow(wish);
        return;
    }
    const Guard guard(lock);
    GoTo(wish);
}

void MediaFFMpeg::SetPlaybackSpeed(float newSpeed)
{
    const Guard guard(lock);
    ChangeSpeed(newSpeed);
    if (clock && !IsWaitingForFrame())
        RunClock();
}

/// Both in one go: at the new speed, the old frame might be the last one.
void MediaFFMpeg::Play(float newSpeed, int frame)
{
    {
        const Guard guard(lock);
        ChangeSpeed(newSpeed);
        if (screen && reader) {
            GoTo(std::clamp(frame, 0, frameCount - 1) + inHandle);
            return;
        }
    }
    SetCurrentFrame(frame);
}

void MediaFFMpeg::SetVolume(int volume)
{
    if (sound)
        sound->SetVolume(volume / 2);
}

float MediaFFMpeg::GetPlaybackFrameRate() const
{
    return speed != 0 ? static_cast<float>(measuredRate) : 0;
}

MediaFrameBuffer MediaFFMpeg::GetFrameBuffer() const
{
    const Guard guard(lock);
    MediaFrameBuffer buffer = currentPixels;
    buffer.frame -= inHandle;
    return buffer;
}

// -- With the lock

int MediaFFMpeg::GetFirstShown() const
{
    return GetFirstFrame() + inHandle;
}

int MediaFFMpeg::GetLastShown() const
{
    return GetLastFrame() + inHandle;
}

void MediaFFMpeg::ChangeSpeed(float newSpeed)
{
    if ((newSpeed < 0) != (speed < 0) && target == -1 && seeking == -1) {
        // What was decoded for the other direction is not wanted, nor what is being decoded.
        QueuedFrame& first = showAtOnce ? queue.front() : current;
        first.lap = ++lastLap;
        lastDecoded = first.index;
        queue.erase(queue.begin() + (showAtOnce ? 1 : 0), queue.end());
        lap = lastLap;
    }
    if (newSpeed == 0 && speed != 0 && !endTold)
        isSettled = false; // a pause to look closely; at the end, most begin anew
    speed = newSpeed;
    endTold = false;
    nextStep = Stopwatch::NowMs() + GetStepInterval();
    countedFrames = 0;
    measuredRate = 0;
    changed.notify_all();
}

double MediaFFMpeg::GetStepInterval() const
{
    return 1000 / std::max(frameRate, 1.0f);
}

double MediaFFMpeg::GetEndOfCurrent() const
{
    const bool isLast = current.index == inHandle + frameCount - 1;
    return current.GetEnd() + (isLast ? lackingFrames * GetStepInterval() : 0);
}

void MediaFFMpeg::GoTo(int frame)
{
    endTold = false;
    if (!isDriven)
        clock->SetShownFrame(frame - inHandle);
    const auto found = std::find_if(queue.begin(), queue.end(),
                                    [frame](const QueuedFrame& each) { return each.index == frame; });
    if (!IsWaitingForFrame() && current.index == frame) {
        const double now = clock->GetTime();
        if (!isDriven && (now < current.time || now >= current.GetEnd() || ahead > 0))
            clock->SetTime(current.time + std::exchange(ahead, 0));
        RunClock();
    } else if (target == -1 && seeking == -1 && found != queue.end()) {
        queue.erase(queue.begin(), found);
        showAtOnce = true;
        StopClock();
    } else {
        SetTarget(frame);
    }
    changed.notify_all();
}

void MediaFFMpeg::SetTarget(int frame)
{
    target = frame;
    queue.clear();
    showAtOnce = false;
    StopClock();
}

void MediaFFMpeg::StopClock()
{
    if (sound)
        sound->SetPlaying(false);
    if (!isDriven)
        clock->SetSpeed(0);
}

void MediaFFMpeg::RunClock()
{
    if (!isDriven)
        clock->SetSpeed(std::max(speed.load(), 0.0f));
    if (sound)
        sound->SetPlaying(speed == 1);
}

// -- Decoding

/// Frames are fetched one by one: nothing runs beside this.
void MediaFFMpeg::DecodeNow(int frame)
{
    if (current.index == frame)
        return;
    MovieFrame decoded = reader->Read(frame);
    if (decoded.index != frame)
        decoded = reader->Seek(frame);
    if (!decoded)
        return;
    const Guard guard(lock);
    current = {decoded.index, 0, 0, decoded.time, decoded.duration, {}};
    currentPixels = converter->Convert(decoded.index, decoded.picture);
    SetFrameDirty(true);
}

MediaFFMpeg::QueuedFrame MediaFFMpeg::MakeQueued(const MovieFrame& frame, int frameLap) const
{
    return {frame.index, frameLap,       frame.passage,
            frame.time,  frame.duration, converter->Start(frame.index, frame.picture)};
}

void MediaFFMpeg::Decode(const std::stop_token& stop)
{
    bool isSoundOpen = false;
    Guard guard(lock);
    if (isLarge && target == 0 && speed == 0 && !currentPixels &&
        !TryAndLog("Decoding a film's first frame", [&] { ShowFirstFrameEarly(guard); }) &&
        !guard.owns_lock())
        guard.lock();
    const auto work = [&] {
        if (isLarge && speed != 0)
            LateThumbnails::GiveWay();
        if (target != -1)
            DecodeTarget(guard, stop);
        else if (WantsFrames())
            DecodeNext(guard, stop);
        else if (!isSettled && speed == 0)
            Settle(guard, stop);
        if (target == -1 && speed >= 0) {
            guard.unlock();
            if (sound && !isSoundOpen)
                sound->Open(); // after the first frame: a sound card may take its time
            isSoundOpen = true;
            const bool more = reader->ReadAhead();
            guard.lock();
            isReadingAhead = more;
        }
    };
    while (WaitForWork(guard, stop)) {
        if (!TryAndLog("Decoding a film", work))
            LeaveOutFrame(guard, stop);
    }
}

/// False when it is to stop.
bool MediaFFMpeg::WaitForWork(Guard& guard, const std::stop_token& stop)
{
    const auto hasWork = [this] { return target != -1 || WantsFrames() || (isReadingAhead && speed >= 0); };
    constexpr std::chrono::milliseconds rest(250);
    if (isSettled || speed != 0)
        changed.wait(guard, stop, [&] { return hasWork() || (!isSettled && speed == 0); });
    else
        changed.wait_for(guard, stop, rest, hasWork);
    return !stop.stop_requested();
}

/// Somebody rests: playing is to begin at once, and so are steps back.
void MediaFFMpeg::Settle(Guard& guard, const std::stop_token& stop)
{
    const int passage = reader->GetPassage();
    guard.unlock();
    const bool done = frames->Settle([&] {
        const Guard inner(lock);
        return stop.stop_requested() || target != -1 || speed != 0;
    });
    guard.lock();
    isSettled = done;
    if (reader->GetPassage() == passage)
        return;
    isReadingAhead = true;
    current.passage = reader->GetPassage();
    for (QueuedFrame& frame : queue)
        frame.passage = current.passage;
    if (sound)
        sound->SetPassage(current.passage);
}

/// After an exception, mostly for want of memory: it costs one frame.
void MediaFFMpeg::LeaveOutFrame(Guard& guard, const std::stop_token& stop)
{
    if (!guard.owns_lock())
        guard.lock();
    isReadingAhead = false;
    if (seeking != -1)
        GiveUpTarget();
    else if (WantsFrames())
        lastDecoded = GetFrameAfter(lastDecoded);
    changed.notify_all();
    constexpr std::chrono::milliseconds pause(100); // others may give memory back meanwhile
    changed.wait_for(guard, stop, pause, [] { return false; });
}

/// The frame to decode after this one; -1 when there is none. A loop begins again: its first frames are there
/// before the last one has been seen.
int MediaFFMpeg::GetFrameAfter(int frame) const
{
    if (speed < 0) {
        const int next = static_cast<int>(static_cast<float>(frame) + 2 * speed);
        return frame <= GetFirstShown() ? -1 : std::max(next, GetFirstShown());
    }
    const int last = speed > 0 ? GetLastShown() : inHandle + frameCount - 1;
    if (frame < last)
        return frame + 1;
    return speed > 0 && IsLooping() ? GetFirstShown() : -1;
}

bool MediaFFMpeg::WantsFrames() const
{
    // Few large frames wait, and in a pause only one: the decoder's threads hold the next ones anyway.
    const size_t wanted = isLarge ? (speed == 0 ? 1 : 4) : 8;
    return queue.size() < wanted && lastDecoded != -1 && GetFrameAfter(lastDecoded) != -1;
}

/// Starting all the decoder's threads on large frames takes several times as long as one frame. The picture
/// is only looked at meanwhile: the wish for it stays, so playing still waits for the decoder.
void MediaFFMpeg::ShowFirstFrameEarly(Guard& guard)
{
    guard.unlock();
    const MovieFrame frame = reader->PeekAtFirstFrame();
    MediaFrameBuffer pixels = frame ? converter->Convert(frame.index, frame.picture) : MediaFrameBuffer();
    guard.lock();
    if (!pixels || target != frame.index)
        return;
    currentPixels = std::move(pixels);
    SetFrameDirty(true);
    guard.unlock();
    screen->RequestRedraw();
    guard.lock();
}

/// The newest wish. While the picture moves on often enough, one that has been overtaken is given up.
void MediaFFMpeg::DecodeTarget(Guard& guard, const std::stop_token& stop)
{
    constexpr double longestPause = 150;
    seeking = target;
    target = -1;
    const int wish = seeking;
    const int newLap = ++lastLap;
    const float direction = speed;
    guard.unlock();
    const auto isOver = [&] {
        const Guard inner(lock);
        return stop.stop_requested() || (target != -1 && Stopwatch::NowMs() - lastShown < longestPause);
    };
    const MovieFrame frame =
        direction < 0 ? frames->SeekToGoBack(wish, isOver) : frames->Seek(wish, direction > 0, isOver);
    guard.lock();
    seeking = -1;
    isSettled = false;
    if (!frame) {
        if (!stop.stop_requested())
            GiveUpTarget();
        return;
    }
    lastDecoded = frame.index;
    queue.clear();
    queue.push_back(MakeQueued(frame, newLap));
    showAtOnce = true;
    changed.notify_all();
}

/// Nothing can be decoded: playing comes to its end.
void MediaFFMpeg::GiveUpTarget()
{
    seeking = -1;
    if (target != -1)
        return;
    lastDecoded = inHandle + frameCount - 1;
    RunClock();
    changed.notify_all();
}

void MediaFFMpeg::DecodeNext(Guard& guard, const std::stop_token& stop)
{
    const int next = GetFrameAfter(lastDecoded);
    const bool playing = speed > 0;
    if (playing && next == lastDecoded + 1 && !frames->CanPlayOn()) {
        SetTarget(showAtOnce ? queue.front().index
                             : current.index); // the clock waits for the frames after it
        return;
    }
    const bool isNextLap = speed > 0 && next <= lastDecoded;
    if (isNextLap) {
        ++lastLap;
        lapEnd = lastDecoded;
    }
    const int frameLap = lastLap;
    const double now = isDriven ? reader->GetFrameTime(clock->GetShownFrame()) : clock->GetTime();
    const bool isLate = speed > 0 && !isNextLap && frameLap == lap && queue.empty() && !IsWaitingForFrame() &&
                        reader->GetFrameTime(next + 1) < now;
    guard.unlock();
    if (isLate)
        reader->SkipTo(reader->GetFrameAt(now));
    const MovieFrame frame = frames->Read(next, playing, [&] {
        const Guard inner(lock);
        return stop.stop_requested() || target != -1 || frameLap != lastLap;
    });
    if (isLarge)
        LateThumbnails::Offer(reader->GetFile().GetPath(), frame);
    guard.lock();
    if (target != -1 || frameLap != lastLap)
        return;
    if (!frame) {
        lastDecoded = inHandle + frameCount - 1; // the rest cannot be decoded
        return;
    }
    lastDecoded = frame.index;
    // What nobody will see need not be converted, as long as something is seen.
    constexpr double longestPause = 200;
    const bool isGone = isLate && frame.time + frame.duration < now;
    if (!isGone || Stopwatch::NowMs() - lastShown > longestPause)
        queue.push_back(MakeQueued(frame, frameLap));
    changed.notify_all();
}

// -- Showing

void MediaFFMpeg::Show(const std::stop_token& stop)
{
    while (!stop.stop_requested()) {
        if (!TryAndLog("Showing a film", [&] { ShowNext(stop); }))
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
    }
}

void MediaFFMpeg::ShowNext(const std::stop_token& stop)
{
    Guard guard(lock);
    const double wait = GetWait();
    if (wait > 0) {
        const std::chrono::duration<double, std::milli> limit(std::min(wait, 1000.0));
        changed.wait_for(guard, stop, limit, [this, wait] { return GetWait() < wait - 1; });
    } else if (HasReachedEnd()) {
        endTold = true;
        StopClock();
        guard.unlock();
        screen->OnRangeEnd(speed);
    } else if (HasLostTheWay()) {
        SetTarget(current.index + 1);
        changed.notify_all();
    } else if (!queue.empty()) { // empty when the sound has just set the clock back from the end
        ShowFront(guard, stop);
    }
}

/// Milliseconds until there is something to do.
double MediaFFMpeg::GetWait() const
{
    constexpr double untilChanged = 1e9;
    if (isDriven && speed != 0)
        return untilChanged;
    if (showAtOnce)
        return 0;
    if (speed == 0 || target != -1 || seeking != -1 || endTold || current.index == -1)
        return untilChanged;
    if (HasReachedEnd() || HasLostTheWay())
        return 0;
    const bool isLast = IsLastOfLap();
    if (speed < 0)
        return isLast || !queue.empty() ? nextStep - Stopwatch::NowMs() : untilChanged;
    if (!isLast && queue.empty())
        return untilChanged;
    return ((isLast ? GetEndOfCurrent() : queue.front().time) - clock->GetTime()) / speed;
}

/// Nothing follows the current frame but the beginning of the next loop.
bool MediaFFMpeg::IsLastOfLap() const
{
    if (speed < 0)
        return current.index <= GetFirstShown();
    return current.index >= GetLastShown() || (lastDecoded >= GetLastShown() && queue.empty()) ||
           (!queue.empty() && queue.front().lap != lap);
}

bool MediaFFMpeg::HasReachedEnd() const
{
    if (endTold || speed == 0 || IsWaitingForFrame() || current.index == -1 || !IsLastOfLap())
        return false;
    return speed < 0 ? Stopwatch::NowMs() >= nextStep : clock->GetTime() >= GetEndOfCurrent();
}

/// The frames of the next lap are there, but the play range has grown meanwhile.
bool MediaFFMpeg::HasLostTheWay() const
{
    return speed > 0 && !endTold && !IsWaitingForFrame() && !queue.empty() && queue.front().lap != lap &&
           lapEnd < GetLastShown();
}

void MediaFFMpeg::ShowFront(Guard& guard, const std::stop_token& stop)
{
    const QueuedFrame front = queue.front();
    guard.unlock();
    front.pixels.wait();
    const bool asked = paintsOnThread && screen->ShowFrame(*this);
    if (!paintsOnThread)
        screen->RequestRedraw();
    guard.lock();
    // Not yet: the picture is in use by somebody else, or is painted later on the GUI thread.
    const auto isTaken = [&] { return queue.empty() || queue.front().index != front.index; };
    if (!isTaken())
        changed.wait_for(guard, stop, std::chrono::milliseconds(asked || !paintsOnThread ? 20 : 1), isTaken);
}

/// How many frames of the queue are due; all but the last of them come too late.
size_t MediaFFMpeg::CountDueFrames() const
{
    if (queue.empty() || !queue.front().IsReady())
        return 0;
    if (showAtOnce)
        return 1;
    if (speed == 0 || endTold || (speed < 0 && !isDriven))
        return speed < 0 && !endTold && Stopwatch::NowMs() >= nextStep - 1 ? 1 : 0;
    const double now = clock->GetTime();
    const int leading = clock->GetShownFrame();
    const auto isDue = [&](const QueuedFrame& frame) {
        const bool isTime = !isDriven   ? frame.time <= now + 1
                            : speed > 0 ? frame.index <= leading
                                        : frame.index >= leading;
        return isTime && frame.lap == lap && frame.index <= GetLastShown() && frame.IsReady();
    };
    return static_cast<size_t>(std::find_if_not(queue.begin(), queue.end(), isDue) - queue.begin());
}

bool MediaFFMpeg::ShowDueFrame()
{
    const Guard guard(lock);
    const size_t count = CountDueFrames();
    if (count == 0)
        return false;
    const int passageBefore = current.passage;
    current = queue[count - 1];
    currentPixels = current.Take();
    current.pixels = {};
    queue.erase(queue.begin(), queue.begin() + static_cast<ptrdiff_t>(count));
    if (sound && (showAtOnce || current.passage != passageBefore))
        sound->SetPassage(current.passage);
    if (!isDriven) {
        if (showAtOnce || speed < 0)
            clock->SetTime(current.time + ahead);
        clock->SetShownFrame(current.index - inHandle);
    }
    nextStep = std::max(nextStep + GetStepInterval(), Stopwatch::NowMs());
    if (showAtOnce) {
        showAtOnce = false;
        lap = current.lap;
        nextStep = Stopwatch::NowMs() + GetStepInterval() + ahead / 2; // backwards it goes twice as fast
        ahead = 0;
        if (!IsWaitingForFrame())
            RunClock();
    }
    CountShownFrame();
    changed.notify_all();
    return true;
}

void MediaFFMpeg::CountShownFrame()
{
    lastShown = Stopwatch::NowMs();
    if (speed == 0)
        return;
    if (countedFrames++ == 0) {
        countedSince = lastShown;
    } else if (lastShown - countedSince >= 1000) {
        measuredRate = countedFrames - 1;
        countedFrames = 1;
        countedSince = lastShown;
    }
}
