#include "widgets/media/MediaFFMpegPlayAll.h"

#include "common/foundations/DiskWait.h"
#include "common/session/OrderedMovieList.h"
#include "widgets/media/MovieProbe.h"
#include "widgets/media/MovieReader.h"

#include <algorithm>
#include <cmath>

namespace
{

/// The times go on from film to film.
void Append(std::vector<int64_t>& times, const std::vector<int64_t>& more, float frameRate)
{
    const int64_t start =
        times.empty() ? 0 : times.back() + std::max<int64_t>(std::llround(1000 / frameRate), 1);
    for (const int64_t time : more)
        times.push_back(start + time);
}

void Describe(MovieListEntry& entry, const std::vector<int64_t>& times)
{
    const int last = std::max(static_cast<int>(times.size()) - 1, 0);
    const bool isWhole =
        entry.inFrame <= 0 && (entry.outFrame == -1 || entry.outFrame >= entry.totalFrames - 1);
    entry.frameTimes = times;
    entry.totalFrames = static_cast<int>(times.size());
    entry.durationScale = 1000;
    if (isWhole) {
        entry.inFrame = 0;
        entry.outFrame = last;
    }
}

} // namespace

MediaFFMpegPlayAll::MediaFFMpegPlayAll(EncryptionKeys keys)
    : MediaBase({}), memberKeys(std::move(keys)), advance([this] {
          if (IsOpen()) // else another thread is closing it
              Advance();
      }),
      prepare([this] {
          if (IsOpen())
              Prepare();
      })
{
}

MediaFFMpegPlayAll::~MediaFFMpegPlayAll()
{
    MediaFFMpegPlayAll::Close();
}

// -- Opening

bool MediaFFMpegPlayAll::Probe(const std::string&, MovieListEntry& entry)
{
    std::vector<int64_t> times;
    for (const SequenceMember& member : entry.members) {
        MovieReader film;
        const std::optional<EncryptionKeys> keys =
            film.Open(member.path, {}) ? std::nullopt : std::optional(memberKeys);
        MovieReader encrypted;
        MovieReader& readable = keys ? encrypted : film;
        if (keys && !encrypted.Open(member.path, keys))
            continue;
        MovieListEntry item;
        DescribeFilm(readable, member.path, item);
        if (times.empty()) {
            WriteFilmThumbnail(readable, entry.thumbnailPath, keys);
            entry.width = item.width;
            entry.height = item.height;
            entry.framesPerSecond = item.framesPerSecond;
        }
        Append(times, item.frameTimes, std::max(item.framesPerSecond, 1.0f));
    }
    entry.fileSize = 0;
    entry.duration = 0;
    Describe(entry, times);
    entry.probedFrameCount = entry.totalFrames;
    return !entry.members.empty();
}

void MediaFFMpegPlayAll::Open(const std::string&, int frame, const MediaOpenOptions& options,
                              MovieListEntry& entry)
{
    Close();
    screen = options.screen;
    MediaOpenOptions memberOptions = options;
    memberOptions.screen = this;
    for (const SequenceMember& member : entry.members) {
        MovieListEntry item;
        if (options.playList && options.playList->IsMovieIndexValid(member.movieIndex))
            item = options.playList->GetEntry(member.movieIndex);
        Film film;
        film.media = item.mediaKind == MediaKind_EncryptedMovie ? std::make_unique<MediaFFMpeg>(memberKeys)
                                                                : std::make_unique<MediaFFMpeg>();
        if (!film.media->OpenAtRest(member.path, memberOptions, item))
            continue;
        constexpr int mostFrames = 10'000'000; // what others announce may be damaged
        const int announced = options.isShared ? item.remoteInfo.totalFrames : 0;
        film.media->ApplyHandles(item.inHandle, item.outHandle,
                                 announced > 0 && announced <= mostFrames ? announced : item.totalFrames);
        film.frameCount = static_cast<int>(film.media->GetFrameTimes().size());
        film.movieIndex = member.movieIndex;
        film.inHandle = std::max(item.inHandle, 0);
        film.start = GetFrameCount();
        Append(frameTimes, film.media->GetFrameTimes(), std::max(film.media->GetFrameRate(), 1.0f));
        films.push_back(std::move(film));
    }
    if (films.empty())
        return;
    Describe(entry, frameTimes);
    entry.width = GetWidth();
    entry.height = GetHeight();
    entry.framesPerSecond = GetFrameRate();
    SetFrameRange(entry.inFrame, entry.outFrame);
    SetVolume(volume);
    const int start = std::clamp(frame, 0, std::max(entry.outFrame, 0));
    SwitchTo(std::max(FindFilm(start), 0), start, 0);
    SetOpen(true);
}

void MediaFFMpegPlayAll::Close()
{
    SetOpen(false);
    for (Film& film : films)
        film.media->Close(); // before any of them goes: their threads look at the list
    advance.Cancel();
    prepare.Cancel();
    films.clear();
    frameTimes.clear();
    current = 0;
    prepared = -1;
}

SequenceParts MediaFFMpegPlayAll::GetParts() const
{
    SequenceParts parts;
    for (const Film& film : films)
        parts.parts.push_back({film.movieIndex, film.frameCount, film.inHandle});
    return parts;
}

// -- The current film answers

MediaFFMpeg* MediaFFMpegPlayAll::GetFilm()
{
    return films.empty() ? nullptr : films[static_cast<size_t>(current)].media.get();
}

const MediaFFMpeg* MediaFFMpegPlayAll::GetFilm() const
{
    return const_cast<MediaFFMpegPlayAll*>(this)->GetFilm();
}

int MediaFFMpegPlayAll::GetWidth() const
{
    return GetFilm() ? GetFilm()->GetWidth() : 0;
}

int MediaFFMpegPlayAll::GetHeight() const
{
    return GetFilm() ? GetFilm()->GetHeight() : 0;
}

float MediaFFMpegPlayAll::GetFrameRate() const
{
    return GetFilm() ? GetFilm()->GetFrameRate() : 0;
}

float MediaFFMpegPlayAll::GetPlaybackFrameRate() const
{
    return GetFilm() ? GetFilm()->GetPlaybackFrameRate() : 0;
}

float MediaFFMpegPlayAll::GetPlaybackSpeed() const
{
    return GetFilm() ? GetFilm()->GetPlaybackSpeed() : 0;
}

bool MediaFFMpegPlayAll::HasAudio() const
{
    return GetFilm() && GetFilm()->HasAudio();
}

void MediaFFMpegPlayAll::SetVolume(int newVolume)
{
    volume = newVolume;
    for (const Film& film : films)
        film.media->SetVolume(volume);
}

void MediaFFMpegPlayAll::SetWatchedByOthers(bool on)
{
    for (const Film& film : films)
        film.media->SetWatchedByOthers(on);
}

MediaFrameBuffer MediaFFMpegPlayAll::GetFrameBuffer() const
{
    if (films.empty())
        return {};
    const Film& film = films[static_cast<size_t>(current)];
    MediaFrameBuffer buffer = film.media->GetFrameBuffer();
    buffer.frame += film.start;
    return buffer;
}

int MediaFFMpegPlayAll::GetCurrentFrame() const
{
    if (films.empty())
        return 0;
    const Film& film = films[static_cast<size_t>(current)];
    return film.start + std::max(film.media->GetCurrentFrame(), 0) + film.media->GetPassedLackingFrames();
}

// -- Going to another film

int MediaFFMpegPlayAll::FindFilm(int frame) const
{
    for (size_t index = 0; index < films.size(); ++index) {
        const int inFilm = frame - films[index].start;
        if (inFilm >= 0 && inFilm < films[index].frameCount)
            return static_cast<int>(index);
    }
    return -1;
}

void MediaFFMpegPlayAll::SetFilmRange(size_t index)
{
    const Film& film = films[index];
    const int ownCount = film.media->GetFrameCount(), last = ownCount - 1;
    film.media->SetLooping(IsLooping() && FindFilm(GetFirstFrame()) == FindFilm(GetLastFrame()));
    film.media->SetLackingFrames(
        std::clamp(GetLastFrame() - film.start + 1 - ownCount, 0, film.frameCount - ownCount));
    film.media->SetFrameRange(std::clamp(GetFirstFrame() - film.start, 0, last),
                              std::clamp(GetLastFrame() - film.start, 0, last));
}

void MediaFFMpegPlayAll::SetCurrentFrame(int frame)
{
    Play(GetPlaybackSpeed(), frame);
}

void MediaFFMpegPlayAll::SetPlaybackSpeed(float speed)
{
    if (GetFilm())
        GetFilm()->SetPlaybackSpeed(speed);
    if (prepared != -1)
        films[static_cast<size_t>(prepared)].media->SetPlaybackSpeed(0); // its sound may be about to begin
}

void MediaFFMpegPlayAll::Play(float speed, int frame)
{
    frame = std::clamp(frame, 0, std::max(GetFrameCount() - 1, 0));
    if (const int index = FindFilm(frame); index != -1)
        SwitchTo(index, frame, speed);
}

void MediaFFMpegPlayAll::SwitchTo(int index, int frame, float speed)
{
    const int before = current;
    const Film& film = films[static_cast<size_t>(index)];
    const int inFilm = frame - film.start;
    const bool isPrepared = index == prepared;
    const bool isCut = index != before && GetFilm()->HasEnded();
    const double late = GetFilm()->GetOverdue();
    advance.Cancel();
    prepare.Cancel();
    if (!isPrepared) {
        StopPrepared();
        if (index != before)
            StopFilm(before);
    }
    prepared = -1;
    SetFilmRange(static_cast<size_t>(index));
    current = index;
    clock->SetShownFrame(frame);
    if (isCut)
        film.media->PlayAfterCut(speed, inFilm, late);
    else
        film.media->ResumeDecoding(speed, inFilm);
    if (isPrepared)
        StopFilm(before);
}

/// Its thread ends when the frame that it reads has come.
void MediaFFMpegPlayAll::StopFilm(int index)
{
    WaitForDisk([&] { films[static_cast<size_t>(index)].media->StopDecoding(); });
}

/// The current film has been seen to its end.
void MediaFFMpegPlayAll::Advance()
{
    const float speed = GetPlaybackSpeed();
    const int next = current + (speed > 0 ? 1 : -1);
    if (next < 0 || next >= static_cast<int>(films.size()) || !GetFilm()->HasEnded())
        return;
    const Film& film = films[static_cast<size_t>(next)];
    SwitchTo(next, film.start + (speed > 0 ? 0 : film.frameCount - 1), speed);
}

/// The current film needs its decoder no more: the next one gets its turn, in a loop also the first one. Each
/// frame that is shown until the cut tells it better when that will be.
void MediaFFMpegPlayAll::Prepare()
{
    const int end =
        films[static_cast<size_t>(current)].start + films[static_cast<size_t>(current)].frameCount;
    const int start = end <= GetLastFrame() ? end : IsLooping() ? GetFirstFrame() : -1;
    const int next = FindFilm(start);
    SetFilmRange(static_cast<size_t>(current)); // it may have changed
    const bool isDue = next != -1 && next != current && GetPlaybackSpeed() > 0 && GetFilm()->IsDecoded();
    if (prepared != -1 && (!isDue || next != prepared)) { // the play range has changed
        StopPrepared();
        GetFilm()->SetPlaybackSpeed(GetPlaybackSpeed()); // its sound was to end there
    }
    if (!isDue)
        return;
    if (prepared == next)
        GetFilm()->LeadTo(*films[static_cast<size_t>(next)].media);
    if (prepared != -1)
        return;
    if (end <= GetLastFrame() + 1) // else the play range may grow, and it plays on
        GetFilm()->EndDecoding();
    prepared = next;
    SetFilmRange(static_cast<size_t>(next));
    const Film& film = films[static_cast<size_t>(next)];
    film.media->ResumeDecoding(0, start - film.start);
}

void MediaFFMpegPlayAll::StopPrepared()
{
    if (prepared != -1)
        StopFilm(prepared);
    prepared = -1;
}

// -- What the films see as their screen

bool MediaFFMpegPlayAll::ShowFrame(MediaBase& media)
{
    return &media != GetFilm() || screen->ShowFrame(*this);
}

void MediaFFMpegPlayAll::RequestRedraw()
{
    screen->RequestRedraw();
}

void MediaFFMpegPlayAll::OnRangeEnd(float speed)
{
    const Film& film = films[static_cast<size_t>(current)];
    const bool isLast =
        speed > 0 ? film.start + film.frameCount > GetLastFrame() : film.start <= GetFirstFrame();
    if (isLast)
        screen->OnRangeEnd(speed);
    else
        advance.Request();
}

bool MediaFFMpegPlayAll::ShowDueFrame()
{
    if (films.empty())
        return false;
    SetFilmRange(static_cast<size_t>(current)); // it may have changed
    if (!GetFilm()->ShowDueFrame())
        return false;
    clock->SetShownFrame(GetCurrentFrame());
    if (prepared != -1 || (GetPlaybackSpeed() > 0 && GetFilm()->IsDecoded()))
        prepare.Request();
    return true;
}
