#include "widgets/media/MediaFFMpeg.h"

#include "common/foundations/LastCatch.h"
#include "common/foundations/Timing.h"
#include "common/preferences/Preferences.h"
#include "common/session/MovieListEntry.h"
#include "widgets/media/FrameConverter.h"
#include "widgets/media/LateThumbnails.h"
#include "widgets/media/MovieProbe.h"
#include "widgets/media/MovieReader.h"
#include "widgets/media/MovieSound.h"
#include "widgets/media/ShowInTime.h"
#include "widgets/media/TwoWayReader.h"

#include <algorithm>
#include <cmath>
#include <utility>

MediaFFMpeg::MediaFFMpeg(std::optional<EncryptionKeys> keys)
    : MediaBase(std::move(keys)), schedule(*this, film)
{
}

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
        if (film.sound)
            film.sound->Decode(packet, reader->GetPassage());
    };
    if (!reader->Open(path, GetKeys(), entry.rebuildFrameTimes)) {
        reader.reset();
        return false;
    }
    entry.rebuildFrameTimes = false;
    DescribeFilm(*reader, path, entry);
    width = entry.width;
    height = entry.height;
    frameTimes = entry.frameTimes;
    film.frameCount = entry.totalFrames;
    film.frameRate = entry.framesPerSecond;
    film.inHandle = 0;
    film.isLarge = reader->IsLarge();
    SetFrameRange(0, film.frameCount - 1);

    const ColourSettings& colours = entry.colourSettings;
    const bool planar = options.planarFrames && !options.forExport &&
                        colours.colourRange == ColourRange_AsInFile &&
                        !Preferences::GetInstance()->DisableYUVRenderer;
    film.converter = std::make_unique<FrameConverter>(
        FrameConverter::Options{width, height, colours.enabled ? colours.colourRange : ColourRange_AsInFile,
                                planar, reader->GetQuarterTurns()});
    // Few large frames wait, for the sake of memory. Those that are converted meanwhile are worked on
    // together.
    film.framesAhead = !film.isLarge ? 8 : film.converter->IsPlanar(reader->GetPixelFormat()) ? 2 : 4;

    screen = options.forExport ? nullptr : options.screen;
    film.isDriven = options.isSecondary && options.clock;
    film.clock = film.isDriven ? options.clock : std::make_shared<PlaybackClock>();
    if (const AVStream* sound = reader->GetFile().GetSound(); sound && screen && !options.isSecondary)
        film.sound = std::make_unique<MovieSound>(*sound, reader->GetStartTime(), *film.clock);
    else
        reader->GetFile().SkipSound();
    reader->Rest();
    frames =
        std::make_unique<TwoWayReader>(*reader, [version = reader->GetFile().GetVersion(), keys = GetKeys()] {
            auto again = std::make_unique<MovieReader>();
            const bool isSame = again->Open(version.path, keys) && again->GetFile().GetVersion() == version;
            return isSame ? std::move(again) : nullptr; // steps back would show other pictures
        });
    SetOpen(true);
    return true;
}

void MediaFFMpeg::Close()
{
    SetOpen(false);
    StopThreads();
    schedule->Clear();
    film.sound.reset();
    film.converter.reset();
    frames.reset();
    reader.reset();
}

void MediaFFMpeg::StopThreads()
{
    decodeThread.request_stop();
    showThread = {};
    decodeThread = {};
}

std::string MediaFFMpeg::GetName() const
{
    std::string name = "FFmpeg";
    if (IsEncrypted())
        name += " (Encrypted)";
    if (film.converter && film.converter->IsPlanar(reader->GetPixelFormat()))
        name += " (YUV)";
    return name;
}

// -- For a sequence of films

void MediaFFMpeg::ApplyHandles(int in, int out, int wholeCount)
{
    const int all = reader->GetFrameCount();
    const int playedCount = std::max(wholeCount - std::max(in, 0) - std::max(out, 0), 1);
    const int first = std::clamp(in, 0, all - 1);
    film.inHandle = first;
    film.frameCount = std::min(all - first, playedCount);
    frameTimes.clear();
    for (int frame = 0; frame < playedCount; ++frame) {
        const int own = first + std::min(frame, film.frameCount - 1);
        const double lacking = std::max(frame - film.frameCount + 1, 0) * film.GetInterval();
        frameTimes.push_back(std::llround(reader->GetFrameTime(own) - reader->GetFrameTime(first) + lacking));
    }
    SetFrameRange(0, film.frameCount - 1);
}

void MediaFFMpeg::ResumeDecoding(float speed, int frame)
{
    schedule->Play(speed, frame);
    StartThreads();
}

void MediaFFMpeg::PlayAfterCut(float speed, int frame, double late)
{
    schedule->PlayAfterCut(speed, frame, late);
    StartThreads();
}

void MediaFFMpeg::LeadTo(MediaFFMpeg& next)
{
    const double wait = schedule->LeadOut();
    next.schedule->LeadIn(wait);
}

void MediaFFMpeg::StartThreads()
{
    if (!decodeThread.joinable())
        decodeThread = std::jthread([this](const std::stop_token& stop) { Decode(stop); });
    if (!showThread.joinable())
        showThread =
            std::jthread([this](const std::stop_token& stop) { ShowInTime(*this, schedule, *screen, stop); });
}

void MediaFFMpeg::StopDecoding()
{
    StopThreads();
    schedule->Stop();
    if (film.sound)
        film.sound->Close();
    frames->Leave();
}

void MediaFFMpeg::EndDecoding()
{
    decodeThread = {};
    frames->Rest();
}

// -- Asked by others

int MediaFFMpeg::GetCurrentFrame() const
{
    return schedule->GetCurrentFrame();
}

void MediaFFMpeg::SetCurrentFrame(int frame)
{
    if (reader && screen)
        schedule->GoTo(frame);
    else if (reader)
        DecodeNow(std::clamp(frame, 0, film.frameCount - 1));
}

void MediaFFMpeg::SetPlaybackSpeed(float speed)
{
    schedule->SetSpeed(speed);
}

void MediaFFMpeg::Play(float speed, int frame)
{
    if (reader && screen) {
        schedule->Play(speed, frame);
    } else {
        schedule->SetSpeed(speed);
        SetCurrentFrame(frame);
    }
}

void MediaFFMpeg::SetVolume(int volume)
{
    if (film.sound)
        film.sound->SetVolume(volume / 2);
}

float MediaFFMpeg::GetPlaybackFrameRate() const
{
    return static_cast<float>(schedule->GetShownRate());
}

MediaFrameBuffer MediaFFMpeg::GetFrameBuffer() const
{
    return schedule->GetPicture();
}

bool MediaFFMpeg::ShowDueFrame()
{
    return schedule->ShowDue();
}

// -- Decoding

/// Frames are fetched one by one: nothing runs beside this.
void MediaFFMpeg::DecodeNow(int frame)
{
    if (schedule->GetCurrentFrame() == frame)
        return;
    const int own = frame + film.inHandle;
    MovieFrame decoded = reader->Read(own);
    if (decoded.index != own)
        decoded = reader->Seek(own);
    // Of a damaged film the nearest frame will do, but not when the rest has gone meanwhile.
    const FileVersion& opened = reader->GetFile().GetVersion();
    if (!decoded || (decoded.index != own && FileVersion(opened.path) != opened))
        return schedule->Clear();
    const MediaFrameBuffer pixels = film.converter->Convert(decoded.index, decoded.picture);
    schedule->ShowNow(decoded, pixels);
    SetFrameDirty(true);
}

void MediaFFMpeg::Decode(const std::stop_token& stop)
{
    TryAndLog("Decoding a film's first frame", [this] { ShowFirstFrameEarly(); });
    while (WaitForWork(stop)) {
        const Order order = schedule->TakeOrder();
        if (TryAndLog("Decoding a film", [&] { DoWork(order, stop); }))
            continue;
        // Mostly for want of memory: others may give some back meanwhile.
        constexpr double pause = 100;
        isReadingAhead = false;
        schedule->LeaveOut(order);
        schedule.Lock().Wait(stop, pause, [] { return false; });
    }
}

bool MediaFFMpeg::IsOvertaken(const Order& order) const
{
    return schedule->IsOvertaken(order);
}

/// Starting all the decoder's threads on large frames takes several times as long as one frame. The picture
/// is only looked at meanwhile: the wish for it stays, so playing still waits for the decoder.
void MediaFFMpeg::ShowFirstFrameEarly()
{
    if (!film.isLarge || film.inHandle > 0 || GetCurrentFrame() != 0 || GetPlaybackSpeed() != 0 ||
        GetFrameBuffer())
        return;
    LateThumbnails::GiveWay(std::chrono::seconds(3));
    const MovieFrame frame = reader->PeekAtFirstFrame();
    const MediaFrameBuffer pixels =
        frame ? film.converter->Convert(frame.index, frame.picture) : MediaFrameBuffer();
    if (!schedule->ShowEarly(frame.index, pixels))
        return;
    SetFrameDirty(true);
    screen->RequestRedraw();
}

/// False when it is to stop.
bool MediaFFMpeg::WaitForWork(const std::stop_token& stop)
{
    constexpr double forever = 1e9;
    constexpr double rest = 200;
    auto state = schedule.Lock();
    const bool isSettling = state->IsSettling();
    state.Wait(stop, isSettling ? rest : forever, [&] {
        return state->HasOrder() || (isReadingAhead && state->GoesForward()) ||
               state->IsSettling() > isSettling;
    });
    return !stop.stop_requested();
}

void MediaFFMpeg::DoWork(const Order& order, const std::stop_token& stop)
{
    if (film.isLarge && order.speed != 0)
        LateThumbnails::GiveWay();
    if (order.kind == Order::Kind::Jump)
        Jump(order, stop);
    else if (order.kind != Order::Kind::None)
        DecodeNext(order, stop);
    else if (schedule->IsSettling())
        Settle(stop);
    if (!schedule->GoesForward())
        return;
    if (film.sound)
        film.sound->Open();
    isReadingAhead = reader->ReadAhead();
}

void MediaFFMpeg::Jump(const Order& order, const std::stop_token& stop)
{
    const auto isOver = [&] { return stop.stop_requested() || IsOvertaken(order); };
    const MovieFrame frame = order.speed < 0 ? frames->SeekToGoBack(order.frame, isOver)
                                             : frames->Seek(order.frame, order.speed > 0, isOver);
    if (frame || !stop.stop_requested())
        Deliver(order, frame);
}

void MediaFFMpeg::DecodeNext(const Order& order, const std::stop_token& stop)
{
    const bool playing = order.speed > 0;
    if (playing && order.kind == Order::Kind::Next && !frames->CanPlayOn()) {
        schedule->JumpToGoOn(order);
        return;
    }
    const double now =
        film.isDriven ? reader->GetFrameTime(film.clock->GetShownFrame()) : film.clock->GetTime();
    const bool isLate = order.isAwaited && reader->GetFrameTime(order.frame + 1) < now;
    if (isLate)
        reader->SkipTo(reader->GetFrameAt(now));
    const MovieFrame frame =
        frames->Read(order.frame, playing, [&] { return stop.stop_requested() || IsOvertaken(order); });
    if (film.isLarge)
        LateThumbnails::Offer(reader->GetFile().GetPath(), frame);
    Deliver(order, frame, isLate && frame.time + frame.duration < now);
}

/// Where nothing has been seen since the film was opened, opening it once more would not help.
void MediaFFMpeg::Deliver(const Order& order, const MovieFrame& frame, bool isGone)
{
    schedule->Add(order, frame, isGone);
    if (!frame && schedule->GetPicture() && reader->GetFile().HasDiskFailed())
        screen->OnDiskFailed();
}

/// Somebody rests: playing is to begin at once, and so are steps back.
void MediaFFMpeg::Settle(const std::stop_token& stop)
{
    const int passage = reader->GetPassage();
    const bool maySoonStepBack = schedule->MaySoonStepBack();
    const bool isDone =
        frames->Settle(maySoonStepBack, [&] { return stop.stop_requested() || !schedule->IsSettling(); });
    isReadingAhead = isReadingAhead || reader->GetPassage() != passage;
    schedule->SetSettled(isDone, reader->GetPassage());
}
