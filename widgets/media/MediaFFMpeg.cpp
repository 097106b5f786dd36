#include "widgets/media/MediaFFMpeg.h"

#include "common/foundations/FilmsFirst.h"
#include "common/foundations/LastCatch.h"
#include "common/preferences/Preferences.h"
#include "common/session/MovieListEntry.h"
#include "widgets/media/FfmpegPointers.h"
#include "widgets/media/FirstFrameAhead.h"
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

/// One of those that are played as one.
struct MediaFFMpeg::Film {
    MovieReader reader;
    std::unique_ptr<TwoWayReader> frames; ///< reads them through it
    std::unique_ptr<FrameConverter> converter;
    std::unique_ptr<SoundDecoder> sound;
    int width = 0;
    int height = 0;
    float frameRate = 0;
    int start = 0;  ///< its first frame in the whole
    double end = 0; ///< the time behind its last one there
    Cut cut;

    int passagesBefore = 0; ///< that were read of other films

    int GetPassage() const { return passagesBefore + reader.GetPassage(); }
    int GetLastFrame() const { return std::min(cut.first + cut.frameCount, reader.GetFrameCount()) - 1; }
};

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
    const auto choose = [&](const MovieListEntry& item) { return Cut{0, CountFrames(item, options)}; };
    Begin(options);
    if (AddFilm(path, GetKeys(), options, entry, choose))
        Start(frame);
}

int MediaFFMpeg::CountFrames(const MovieListEntry& entry, const MediaOpenOptions& options)
{
    constexpr int mostFrames = 10'000'000; // what others announce may be damaged
    const int whole = options.isShared && !options.isSecondary ? entry.GetWholeFrameCount() : 0;
    return whole > 0 && whole <= mostFrames ? whole : entry.totalFrames;
}

void MediaFFMpeg::Begin(const MediaOpenOptions& options)
{
    Close();
    screen = options.forExport ? nullptr : options.screen;
    film.isDriven = options.isSecondary && options.clock;
    film.clock = film.isDriven ? options.clock : std::make_shared<PlaybackClock>();
    film.isLarge = false;
    film.framesAhead = 8;
}

bool MediaFFMpeg::AddFilm(const std::string& path, std::optional<EncryptionKeys> fileKeys,
                          const MediaOpenOptions& options, MovieListEntry& entry,
                          const std::function<Cut(const MovieListEntry&)>& choose)
{
    auto added = std::make_unique<Film>();
    MovieReader& reader = added->reader;
    reader.onSound = [this, &from = *added](const AVPacket& packet) {
        if (from.sound)
            from.sound->Decode(packet, from.GetPassage(),
                               [this](SoundChunk chunk) { film.sound->Add(std::move(chunk)); });
    };
    if (!reader.Open(path, fileKeys, std::exchange(entry.rebuildFrameTimes, false)))
        return false;
    DescribeFilm(reader, path, entry);
    added->width = entry.width;
    added->height = entry.height;
    added->frameRate = std::max(entry.framesPerSecond, 1.0f);
    added->cut = choose(entry);
    added->cut.first = std::clamp(added->cut.first, 0, reader.GetFrameCount() - 1);
    added->start = film.frameCount;

    const ColourSettings& colours = entry.colourSettings;
    const bool planar = options.planarFrames && !options.forExport &&
                        colours.colourRange == ColourRange_AsInFile &&
                        !Preferences::GetInstance()->DisableYUVRenderer;
    added->converter = std::make_unique<FrameConverter>(FrameConverter::Options{
        entry.width, entry.height, colours.enabled ? colours.colourRange : ColourRange_AsInFile, planar,
        reader.GetQuarterTurns()});
    // Few large frames wait, for the sake of memory. Those that are converted meanwhile are worked on
    // together.
    if (reader.IsLarge()) {
        film.isLarge = true;
        const size_t enough = added->converter->IsPlanar(reader.GetPixelFormat()) ? 2 : 4;
        film.framesAhead = std::min(film.framesAhead, enough);
    }

    const AVStream* const sound = options.isSecondary || !screen ? nullptr : reader.GetFile().GetSound();
    if (sound && !film.sound)
        film.sound = std::make_unique<MovieSound>(*film.clock, sound->codecpar->sample_rate);
    if (sound)
        added->sound = std::make_unique<SoundDecoder>(*sound, reader.GetStartTime(), film.sound->GetRate());
    else
        reader.GetFile().SkipSound();
    reader.Rest();
    added->frames = std::make_unique<TwoWayReader>(
        reader,
        [version = reader.GetFile().GetVersion(), fileKeys = std::move(fileKeys)] {
            auto again = std::make_unique<MovieReader>();
            const bool isSame =
                again->Open(version.path, fileKeys) && again->GetFile().GetVersion() == version;
            return isSame ? std::move(again) : nullptr; // steps back would show other pictures
        },
        added->cut.first);

    const double before = films.empty() ? 0 : films.back()->end;
    const int last = added->GetLastFrame();
    const auto getTime = [&](int frame) {
        const int own = std::min(added->cut.first + frame, last);
        const double lacking = (added->cut.first + frame - own) * 1000 / added->frameRate;
        return before + reader.GetFrameTime(own) - reader.GetFrameTime(added->cut.first) + lacking;
    };
    for (int frame = 0; frame < added->cut.frameCount; ++frame) {
        // Recordings of screens have frames that come nearly at once. What lasted no time would never be due.
        const int64_t earliest = exactTimes.empty() ? 0 : exactTimes.back() + 1000;
        exactTimes.push_back(std::max<int64_t>(std::llround(getTime(frame) * 1000), earliest));
        frameTimes.push_back((exactTimes.back() + 500) / 1000);
    }
    added->end = getTime(added->cut.frameCount);
    film.frameCount += added->cut.frameCount;
    films.push_back(std::move(added));
    return true;
}

void MediaFFMpeg::Start(int frame)
{
    film.timing = FrameTiming(films.front()->frameRate, std::exchange(exactTimes, {}), 1'000'000);
    read = films.front().get();
    SetFrameRange(0, film.frameCount - 1);
    SetCurrentFrame(frame);
    if (screen) {
        decodeThread = std::jthread([this](const std::stop_token& stop) { Decode(stop); });
        showThread =
            std::jthread([this](const std::stop_token& stop) { ShowInTime(*this, schedule, *screen, stop); });
    }
    SetOpen(true);
}

void MediaFFMpeg::Close()
{
    SetOpen(false);
    decodeThread.request_stop();
    showThread = {};
    decodeThread = {};
    schedule->Clear();
    film.sound.reset();
    film.frameCount = 0;
    frameTimes.clear();
    exactTimes.clear();
    read = prepared = nullptr;
    films.clear();
}

// -- Asked by others

MediaFFMpeg::Place MediaFFMpeg::Find(int frame) const
{
    const auto isBehind = [frame](const std::unique_ptr<Film>& each) { return each->start > frame; };
    const auto next = std::find_if(films.begin() + 1, films.end(), isBehind);
    Film& found = **std::prev(next);
    return {found, std::min(frame - found.start + found.cut.first, found.GetLastFrame())};
}

const MediaFFMpeg::Film* MediaFFMpeg::GetShownFilm() const
{
    if (films.empty())
        return nullptr;
    const MediaFrameBuffer picture = GetFrameBuffer();
    return &Find(std::max(picture ? picture.frame : GetCurrentFrame(), 0)).film;
}

int MediaFFMpeg::GetWidth() const
{
    const Film* const shown = GetShownFilm();
    return shown ? shown->width : 0;
}

int MediaFFMpeg::GetHeight() const
{
    const Film* const shown = GetShownFilm();
    return shown ? shown->height : 0;
}

float MediaFFMpeg::GetFrameRate() const
{
    const Film* const shown = GetShownFilm();
    return shown ? shown->frameRate : 0;
}

std::string MediaFFMpeg::GetName() const
{
    std::string name = "FFmpeg";
    if (IsEncrypted())
        name += " (Encrypted)";
    if (!films.empty() && films.front()->converter->IsPlanar(films.front()->reader.GetPixelFormat()))
        name += " (YUV)";
    return name;
}

void MediaFFMpeg::Play(float speed, int frame)
{
    if (films.empty())
        return;
    if (screen)
        schedule->Play(speed, frame);
    else
        DecodeNow(std::clamp(frame, 0, film.frameCount - 1));
}

void MediaFFMpeg::SetVolume(int volume)
{
    if (film.sound)
        film.sound->SetVolume(volume / 2);
}

// -- Decoding

/// Frames are fetched one by one: nothing runs beside this.
void MediaFFMpeg::DecodeNow(int frame)
{
    if (schedule->GetCurrentFrame() == frame)
        return;
    const Place place = Find(frame);
    MovieReader& reader = place.film.reader;
    MovieFrame decoded = reader.Read(place.frame);
    if (decoded.index != place.frame)
        decoded = reader.Seek(place.frame);
    // Of a damaged film the nearest frame will do, but not when the rest has gone meanwhile.
    const FileVersion& opened = reader.GetFile().GetVersion();
    if (!decoded || (decoded.index != place.frame && FileVersion(opened.path) != opened))
        return schedule->Clear();
    const MediaFrameBuffer pixels = place.film.converter->Convert(frame, decoded.picture);
    schedule->ShowNow(frame, pixels);
    SetFrameDirty(true);
}

void MediaFFMpeg::Decode(const std::stop_token& stop)
{
    if (film.sound)
        film.sound->Open(); // while the first frame is decoded
    TryAndLog("Decoding a film's first frame", [&] { ShowFirstFrameEarly(stop); });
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

/// Starting all the decoder's threads on large frames takes several times as long as one frame. The picture
/// is only looked at meanwhile: the wish for it stays, so playing still waits for the decoder.
void MediaFFMpeg::ShowFirstFrameEarly(const std::stop_token& stop)
{
    // Also when it is not needed: it would stay in memory for ever.
    MovieFrame frame = TakeFirstFrameAhead(read->reader.GetFile().GetVersion());
    if (!read->reader.IsLarge() || read->cut.first > 0 || GetCurrentFrame() != 0 || GetPlaybackSpeed() != 0 ||
        GetFrameBuffer())
        return;
    LateThumbnails::GiveWay(std::chrono::seconds(3));
    if (!frame)
        frame = read->reader.PeekAtFirstFrame();
    const MediaFrameBuffer pixels =
        frame ? read->converter->Convert(frame.index, frame.picture) : MediaFrameBuffer();
    if (!schedule->ShowEarly(frame.index, pixels))
        return;
    isPainted = film.isDriven; // the screen tells it of the first picture of a compare view only
    SetFrameDirty(true);
    screen->RequestRedraw();
    // The decoder's threads would keep the processors from the painting.
    constexpr double longest = 300;
    auto state = schedule.Lock();
    state.Wait(stop, longest,
               [&] { return isPainted || state->GetSpeed() != 0 || state->GetCurrentFrame() != 0; });
}

void MediaFFMpeg::OnFramePainted()
{
    if (!isPainted.exchange(true))
        schedule.Wake();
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
    if (order.speed != 0)
        TellThatFilmPlays();
    if (film.isLarge && order.speed != 0)
        LateThumbnails::GiveWay();
    if (order.kind == Order::Kind::Jump)
        Jump(order, stop);
    else if (order.kind != Order::Kind::None)
        DecodeNext(order, stop);
    else if (schedule->IsSettling())
        Settle(stop);
    PrepareToGoBack(order.speed < 0);
    if (!schedule->GoesForward())
        return;
    if (film.sound)
        film.sound->Open();
    isReadingAhead = read->reader.ReadAhead();
}

/// One film is decoded at a time. False when it is the one already.
bool MediaFFMpeg::GoTo(Film& next)
{
    if (&next == read)
        return false;
    read->frames->Leave();
    if (read->sound)
        read->sound->Rest();
    next.passagesBefore = read->GetPassage() + 1 - next.reader.GetPassage();
    read = &next;
    return true;
}

/// Backwards, a film begins with its end, which may lie far behind a key frame. So it is decoded while the
/// one that comes before it on the screen is still seen.
void MediaFFMpeg::PrepareToGoBack(bool isGoingBack)
{
    const int last = read->start > GetFirstFrame() ? read->start - 1 : IsLooping() ? GetLastFrame() : -1;
    Film* const next = isGoingBack && last != -1 ? &Find(last).film : nullptr;
    if (prepared && prepared != next) {
        if (prepared != read)
            prepared->frames->Leave();
        prepared = nullptr;
    }
    if (!next || next == read || prepared || !read->frames->HasAllBefore())
        return;
    prepared = next;
    prepared->frames->PrepareToGoBack(Find(last).frame);
}

void MediaFFMpeg::Jump(const Order& order, const std::stop_token& stop)
{
    const auto isOver = [&] { return stop.stop_requested() || schedule->IsOvertaken(order); };
    const Place place = Find(order.frame);
    GoTo(place.film);
    const MovieFrame frame = order.speed < 0 ? read->frames->SeekToGoBack(place.frame, isOver)
                                             : read->frames->Seek(place.frame, order.speed > 0, isOver);
    if (frame || !stop.stop_requested())
        Deliver(order, place, frame);
}

void MediaFFMpeg::DecodeNext(const Order& order, const std::stop_token& stop)
{
    const auto isOver = [&] { return stop.stop_requested() || schedule->IsOvertaken(order); };
    const bool playing = order.speed > 0;
    const Place place = Find(order.frame);
    while (&place.film != read && playing &&
           read->reader.ReadAhead()) { // the sound may lie behind its pictures
    }
    const bool isCut = GoTo(place.film);
    if (order.speed < 0 && (isCut || order.kind == Order::Kind::Loop))
        return Deliver(order, place, read->frames->SeekToGoBack(place.frame, isOver));
    if (isCut)
        return Deliver(order, place, read->frames->Seek(place.frame, playing, isOver));
    if (playing && order.kind == Order::Kind::Next && !read->frames->CanPlayOn()) {
        schedule->JumpToGoOn(order);
        return;
    }
    if (order.skipTo != -1) {
        const Place due = Find(order.skipTo);
        read->reader.SkipTo(&due.film == read ? due.frame : read->GetLastFrame());
    }
    const MovieFrame frame = read->frames->Read(place.frame, playing, isOver);
    if (film.isLarge)
        LateThumbnails::Offer(read->reader.GetFile().GetPath(), frame);
    Deliver(order, place, frame);
}

/// By another film in the same file. One that has been deleted or given a successor can still be read.
static bool IsOverwritten(const FileVersion& opened)
{
    const FileVersion now(opened.path);
    return now != opened && now.number == opened.number;
}

/// Where nothing has been seen since the film was opened, opening it once more would not help.
void MediaFFMpeg::Deliver(const Order& order, const Place& place, MovieFrame frame)
{
    // Another film that is written into the same file gives wrong frames, or none.
    const bool mayBeAnother = order.kind == Order::Kind::Jump || frame.index != place.frame;
    const bool isAnother = mayBeAnother && IsOverwritten(read->reader.GetFile().GetVersion());
    if (isAnother)
        frame = {};
    frame.index = frame.index == place.frame ? order.frame : frame.index - read->cut.first + read->start;
    frame.passage += read->passagesBefore;
    schedule->Add(order, frame, *read->converter);
    if (!frame && schedule->GetPicture() && (isAnother || read->reader.GetFile().HasDiskFailed()))
        screen->OnDiskFailed();
}

/// Somebody rests: playing is to begin at once, and so are steps back.
void MediaFFMpeg::Settle(const std::stop_token& stop)
{
    const int passage = read->GetPassage();
    const bool maySoonStepBack = schedule->MaySoonStepBack();
    const bool isDone = read->frames->Settle(
        maySoonStepBack, [&] { return stop.stop_requested() || !schedule->IsSettling(); });
    isReadingAhead = isReadingAhead || read->GetPassage() != passage;
    schedule->SetSettled(isDone, passage, read->GetPassage());
}
