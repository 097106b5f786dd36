/*
 * Keeps the one or two media of a window and passes on the calls to play, seek and close them.
 * OpenBoth opens the primary before the secondary, which is given the primary's clock. Stop has a
 * worker close both and takes the objects back if that ends in time; ReleaseMedia destroys what is
 * left. Places whose disk is silent are remembered in silentPlaces, and CanOpenAwaited asks about
 * them until the next opening clears the set. The lock is recursive because OpenBoth calls
 * ReleaseMedia, which calls Stop, and each of them takes it.
 */
#include "widgets/media/MediaHolder.h"

#include "common/foundations/DiskWait.h"
#include "common/foundations/Files.h"
#include "common/foundations/JobQueue.h"
#include "common/foundations/SilentDisks.h"
#include "common/session/OrderedMovieList.h"
#include "widgets/media/IMovieScreen.h"
#include "widgets/media/MakeMedia.h"
#include "widgets/media/MediaExrImage.h"
#include "widgets/media/MediaFFMpegPlayAll.h"
#include "widgets/media/ScreenLink.h"

#include <algorithm>
#include <array>

/// For media to end their threads. Each waits for the frame that it reads, perhaps from a slow disk.
static constexpr std::chrono::milliseconds closingLimit(400);

MediaHolder::MediaHolder(IMovieScreen& screen) : screen(screen), refitPages([this] { RefitPages(); }) {}

MediaHolder::~MediaHolder()
{
    ReleaseMedia();
}

void MediaHolder::Open(const MediaRequest& request, MovieListEntry& entry)
{
    OpenBoth(request, entry, false);
}

void MediaHolder::OpenForExport(const MediaRequest& request, MovieListEntry& entry)
{
    OpenBoth(request, entry, true);
}

/// The system may know a file without its disk, so its folder is asked, too.
bool MediaHolder::DoesDiskAnswer(const std::string& path, const MovieListEntry& item)
{
    const std::vector<std::string> files = item.ListPlaces(path);
    std::set<std::string> places(files.begin(), files.end());
    places.insert(GetParentDirectory(path));
    // Every place must answer: one silent folder among several is enough to refuse the item.
    if (SelectAnswering(places) == places)
        return true;
    // The whole set is kept, including places that did answer, so CanOpenAwaited later asks about
    // all of them together.
    silentPlaces.merge(places);
    return false;
}

void MediaHolder::OpenBoth(const MediaRequest& request, MovieListEntry& entry, bool forExport)
{
    const std::lock_guard guard(lock);
    ReleaseMedia();
    silentPlaces.clear();
    // Drops an answer still on its way for the previous item. The job shares ownership of its
    // promise, so it can still set it without harm to the new question.
    haveAnswered = {};
    link = std::make_shared<ScreenLink>(screen);
    // Returns the object even if it was not opened, so callers must ask IsOpen and not just test
    // for null. For the second item primary must already be set, as its clock is read here.
    const auto open = [&](const std::string& path, MovieListEntry& item, bool second) {
        std::unique_ptr<MediaBase> media =
            MakeMedia(item.mediaKind, item.IsRefFile() && !second, forExport, request.keys);
        if (!media)
            return media;
        media->SetLooping(request.looping);
        media->SetViewWidth(viewWidth);
        WaitForDisk([&] {
            // Leaves the object closed. An export does not ask first and simply waits for its
            // disk.
            if (!forExport && !DoesDiskAnswer(path, item))
                return;
            media->Open(path, request.frame,
                        {link.get(), forExport, second, request.planarFrames && !forExport, request.playList,
                         second ? primary->GetClock() : nullptr, request.isShared},
                        item);
        });
        media->SetViewWidth(viewWidth); // the window may have got another size meanwhile
        return media;
    };
    // Set before opening, because MakeMedia chooses the back-end by this kind.
    if (entry.IsRefFile())
        entry.mediaKind = MediaKind_Movie;
    primary = open(request.path, entry, false);
    if (!IsOpen())
        return;
    if (!request.secondPath.empty() && request.secondEntry)
        secondary = open(request.secondPath, *request.secondEntry, true);
    if (secondary && !secondary->IsOpen())
        secondary.reset(); // nothing is compared
    screen.RequestRedraw();
}

void MediaHolder::Stop()
{
    const std::lock_guard guard(lock);
    speed = 0;
    if (!primary)
        return;
    // Members are destroyed in reverse order of declaration, so link has to stay the first one.
    struct Closing {
        std::shared_ptr<ScreenLink> link; // the media refer to it, so it goes last
        std::array<std::unique_ptr<MediaBase>, 2> media;
        std::promise<void> ended;
    };
    // It is never deleted, so no destructor runs for it at the end of the program while a thread
    // still hangs.
    static JobQueue& queue = *new JobQueue(64); // a thread for each that hangs
    const auto closing = std::make_shared<Closing>();
    closing->link = link;
    closing->media = {std::move(primary), std::move(secondary)};
    const std::future<void> ended = closing->ended.get_future();
    // The job holds its own share of the struct, which keeps the media and the link alive after
    // Stop has given up waiting.
    queue.Add([closing] {
        for (const std::unique_ptr<MediaBase>& media : closing->media) {
            if (media) {
                media->SetPlaybackSpeed(0);
                media->Close();
            }
        }
        closing->ended.set_value();
    });
    // The windows are painted without them meanwhile.
    if (WaitForDisk([&] { return ended.wait_for(closingLimit) == std::future_status::ready; })) {
        primary = std::move(closing->media[0]);
        secondary = std::move(closing->media[1]);
    } else {
        link->Cut();
    }
}

void MediaHolder::ReleaseMedia()
{
    const std::lock_guard guard(lock);
    // Media that never opened have nothing to stop and are destroyed directly.
    if (IsOpen())
        Stop();
    secondary.reset();
    primary.reset();
}

// Only pages are drawn anew for a new width. For other media the number is just kept and handed
// over at the next opening.
void MediaHolder::SetViewWidth(int width)
{
    if (width == viewWidth)
        return;
    viewWidth = width;
    if (IsPDF(0) || IsPDF(1))
        refitPages.Request();
}

void MediaHolder::RefitPages()
{
    const std::lock_guard guard(lock);
    for (MediaBase* media : {primary.get(), secondary.get()}) {
        if (media)
            media->SetViewWidth(viewWidth);
    }
    screen.RequestRedraw();
}

bool MediaHolder::IsOpen() const
{
    return primary && primary->IsOpen();
}

// The first call starts the question on a worker, and later calls look at the same future until it
// is ready. Each waits 20 ms at most, so the window is not held up.
bool MediaHolder::CanOpenAwaited()
{
    constexpr std::chrono::milliseconds moment(20); // in which a disk that is well answers
    static JobQueue& queue = *new JobQueue(8);      // a thread for each that is slow
    if (!IsDiskAwaited())
        return false;
    if (!haveAnswered.valid()) {
        const auto answer = std::make_shared<std::promise<bool>>();
        haveAnswered = answer->get_future();
        // The job gets a copy of the places, since the set itself may be cleared or changed while
        // the disk is being asked.
        queue.Add([answer, places = silentPlaces] { answer->set_value(SelectAnswering(places) == places); });
    }
    // Reading the result empties the future, so after a "no" the next call asks the disks again.
    return haveAnswered.wait_for(moment) == std::future_status::ready && haveAnswered.get();
}

MediaBase* MediaHolder::GetMedia(int eye) const
{
    return eye == 0 ? primary.get() : secondary.get();
}

static bool IsOfType(const MediaBase* media, MediaBase::Type type)
{
    // Null gives false, so the questions below can be asked without media or without a compared
    // item.
    return media && media->GetType() == type;
}

bool MediaHolder::IsMovie(int eye) const
{
    return IsOfType(GetMedia(eye), MediaBase::Type::Movie);
}

bool MediaHolder::IsFramePlayback(int eye) const
{
    return IsOfType(GetMedia(eye), MediaBase::Type::Sequence);
}

bool MediaHolder::IsFreeImageFrame(int eye) const
{
    return IsOfType(GetMedia(eye), MediaBase::Type::Still);
}

bool MediaHolder::IsPDF(int eye) const
{
    return IsOfType(GetMedia(eye), MediaBase::Type::Page);
}

std::vector<std::string> MediaHolder::GetLayerNames() const
{
    // The cast gives null both for another kind of medium and for none at all; either way the list
    // is empty.
    const auto* picture = dynamic_cast<const MediaExrImage*>(primary.get());
    return picture ? picture->GetLayerNames() : std::vector<std::string>();
}

SequenceParts MediaHolder::GetSequenceParts() const
{
    const auto* films = dynamic_cast<const MediaFFMpegPlayAll*>(primary.get());
    return films ? films->GetParts() : SequenceParts();
}

void MediaHolder::Play(float newSpeed, int frame)
{
    const std::lock_guard guard(lock);
    if (!IsOpen()) // the next media would count as playing already
        return;
    // Stills and pages leave speed as it is. When it is 0, they take the path below that repaints
    // once, even if the caller asked for 1.
    if (IsMovie(0) || IsFramePlayback(0))
        speed = newSpeed;
    if (secondary)
        secondary->Play(newSpeed, frame);
    primary->Play(speed, frame);
    if (speed != 0)
        return;
    // At speed 0 the current frame is marked as new and a redraw requested, so that the window
    // shows it without playback.
    primary->SetFrameDirty(true);
    if (secondary)
        secondary->SetFrameDirty(true);
    screen.RequestRedraw();
}

/// A pause keeps the picture that is seen, but an image sequence that is read too slowly shows an earlier one
/// than the others see by now: it plays on from theirs.
void MediaHolder::Rest(float nextSpeed)
{
    const std::lock_guard guard(lock);
    // The member speed is left alone, so GetPlaybackSpeed still reports the old value until Play
    // or Stop changes it.
    if (primary)
        primary->SetPlaybackSpeed(0);
    if (nextSpeed == 0 && IsFramePlayback(0))
        primary->SetCurrentFrame(primary->GetClock()->GetShownFrame());
}

float MediaHolder::GetPlaybackSpeed() const
{
    return primary ? speed.load() : 0;
}

void MediaHolder::SetCurrentFrame(int frame)
{
    const std::lock_guard guard(lock);
    if (secondary)
        secondary->SetCurrentFrame(frame);
    if (primary)
        primary->SetCurrentFrame(frame);
}

void MediaHolder::SetLooping(bool on)
{
    for (MediaBase* media : {primary.get(), secondary.get()}) {
        if (media)
            media->SetLooping(on);
    }
}

void MediaHolder::SetWatchedByOthers(bool on)
{
    for (MediaBase* media : {primary.get(), secondary.get()}) {
        if (media)
            media->SetWatchedByOthers(on);
    }
}

void MediaHolder::SetVolume(int volume)
{
    if (primary)
        primary->SetVolume(volume);
}

/// Lines and session files may name any numbers. The compared film is told, too: it decodes the beginning of
/// the next loop in time.
void MediaHolder::SetFrameRange(int first, int last)
{
    // The end is limited first because the beginning is then limited to it. With 100 frames, -5 to
    // 250 becomes 0 to 99, and 120 to 50 becomes 50 to 50. Without media both are 0; the inner
    // maximum keeps the upper bound from falling below the lower one, which std::clamp does not
    // allow.
    last = std::clamp(last, 0, std::max(GetFrameCount() - 1, 0));
    first = std::clamp(first, 0, last);
    firstFrame = first;
    lastFrame = last;
    for (MediaBase* media : {primary.get(), secondary.get()}) {
        // The compared medium may be shorter: with 60 frames, a range of 70 to 99 reaches it as 59
        // to 59.
        const int end = media ? std::max(media->GetFrameCount() - 1, 0) : 0;
        if (media)
            media->SetFrameRange(std::min(first, end), std::min(last, end));
    }
}

int MediaHolder::GetCurrentFrame() const
{
    return primary ? primary->GetCurrentFrame() : 0;
}

int MediaHolder::GetFrameCount() const
{
    return primary ? primary->GetFrameCount() : 0;
}

bool MediaHolder::HasAudio() const
{
    return primary && primary->HasAudio();
}
