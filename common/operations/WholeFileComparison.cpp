#include "common/operations/WholeFileComparison.h"

#include "common/foundations/FileVersion.h"
#include "common/foundations/GuiQueue.h"
#include "common/media/MediaOnDisk.h"
#include "common/media/SameMedia.h"
#include "common/operations/IMoviePlayer.h"
#include "common/operations/ISessionView.h"
#include "common/operations/MediaAvailability.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/Renderings.h"
#include "common/operations/Rights.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionMedia.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/StatusTextOperations.h"
#include "common/protocol/SessionSender.h"
#include "common/session/SessionState.h"
#include "common/session/WholeFileHashes.h"

#include <chrono>
#include <optional>
#include <thread>

/// Since it was looked at. Rights and links change only when a file was placed.
static bool IsWrittenAnew(const MovieListEntry& item, const FileAge& now)
{
    return item.copy.age.written != 0 && item.copy.age.written != now.written;
}

void WholeFileComparison::Compare(MovieIndex movie)
{
    if (!waiting->insert(movie).second)
        return;
    jobs.Add([this, movie] {
        waiting->erase(movie);
        ReadWhole(movie);
        GiveAddedFile(movie);
    });
}

void WholeFileComparison::CompareWhenSeen(MovieIndex movie)
{
    const std::optional<MovieListEntry> item = locator.FindItem(movie);
    const bool isTheirs = item && !item->fullPathFileName.empty() &&
                          item->fullPathFileName == item->remoteInfo.fullPathFileName;
    if (!isTheirs || item->located || item->addedLocally || IsOpen(controller, movie))
        Compare(movie);
}

void WholeFileComparison::CompareBroughtFrames(MovieIndex movie)
{
    if (const std::optional<MovieListEntry> item = locator.FindItem(movie))
        addedByHand->insert(item->registrationSerial);
    Compare(movie);
}

void WholeFileComparison::CompareWithJoined(const std::vector<MovieIndex>& joined)
{
    const OrderedMovieList& playList = controller.GetState()->playList;
    std::set<std::string> hashes;
    for (const MovieIndex movie : joined) {
        const LockedEntry item = playList.GetLockedEntry(movie);
        hashes.insert(item->hash);
        if (!item->addedLocally || item->fileMovieIndex != -1)
            continue;
        addedByHand->insert(item->registrationSerial);
        if (item->mediaKind == MediaKind_ImageSequence) // its last frame may have been half written
            Compare(movie);
    }
    for (const MovieIndex movie : playList.GetPlayList())
        if (const LockedEntry item = playList.GetLockedEntry(movie);
            item->IsMovie() && hashes.contains(item->hash) && IsFingerprintVague(*item))
            CompareWhenSeen(movie);
}

/// On a worker.
void WholeFileComparison::ReadWhole(MovieIndex movie)
{
    const std::weak_ptr<SessionController> session = controller.weak_from_this();
    const std::optional<MovieListEntry> item = locator.FindItem(movie); // an earlier job may have compared it
    // A proxy and an enciphered copy have other fingerprints.
    if (!item || item->fullPathFileName.empty() || item->copy.hash != item->hash)
        return;
    if (item->mediaKind == MediaKind_ImageSequence)
        return CompareFrames(*item);
    if (!item->IsMovie() || !IsFingerprintVague(*item))
        return;
    const std::string& path = item->fullPathFileName;
    const FileVersion version(path);
    MediaContent content = ReadContent(path);
    const bool isAskedFor = item->copy.fullHash.empty() &&
                            (!item->fullHash.empty() || item->uploaded ||
                             controller.GetState()->playList.FindMovieIndexesByHash(item->hash).size() > 1);
    const bool isWrittenAnew = IsWrittenAnew(*item, content.age);
    if (content.hash != item->hash || !(isAskedFor || isWrittenAnew) || IsBeingWritten(path))
        return;
    if (isWrittenAnew) // whoever plays it meanwhile sees and hears the new one
        RunLater([=] {
            if (const std::shared_ptr<SessionController> open = session.lock())
                ReadShownFilesAgain(*open, movie);
        });
    content.fullHash = GetWholeFileHash(path, true);
    if (FileVersion(path) != version)
        return;
    RunAndWait([&] {
        if (const std::shared_ptr<SessionController> open = session.lock())
            TakeWholeContent(*item, content);
    });
}

/// GUI thread. Without the whole hash the file could not be read to its end: it is not tried again until it
/// changes.
void WholeFileComparison::TakeWholeContent(const MovieListEntry& read, const MediaContent& content)
{
    const MovieIndex movie = read.movieIndex;
    const std::optional<MovieListEntry> found = locator.FindItem(movie);
    if (!found || found->registrationSerial != read.registrationSerial || found->hash != content.hash ||
        found->fullPathFileName != read.fullPathFileName)
        return; // it has changed or left the session meanwhile
    const MovieListEntry& former = *found;
    const bool isRead = !content.fullHash.empty(), isWrittenAnew = IsWrittenAnew(former, content.age);
    const bool mayTell = isRead && MayChangePlaylist(*controller.GetState());
    // Whoever had not compared theirs with what the others have told may have got an older one just now.
    const bool wasCompared = former.fullHash.empty() || former.copy.fullHash == former.fullHash;
    const bool isNewer = isRead && isWrittenAnew && wasCompared && content.fullHash != former.copy.fullHash;
    const bool isNewRendering = isNewer && mayTell;
    const bool isFirstToTell = !isNewer && former.fullHash.empty() && mayTell;
    const auto take = [&](MovieListEntry& item) {
        item.copy = {content, item.copy.acceptedFor};
        if (isNewRendering || isFirstToTell)
            item.SetRenderedContent(content);
    };
    controller.GetState()->playList.ChangeEntry(movie, take, EntryChange::Look);
    const bool isShared = controller.GetState()->playList.GetEntry(movie).HasSharedMedia();
    SessionSender& sender = controller.GetSender();
    if (isNewRendering)
        locator.GetRenderings().Tell({former});
    else if (isFirstToTell)
        sender.SendMovieHash(controller.GetSessionAddress(), movie, content.hash, content.fullHash);
    else if (!isShared && former.HasSharedMedia() && !isNewer)
        locator.GetRenderings().TellOthersHaveNew(movie);
    else
        TellWhetherHere(controller, movie);
}

/// What everybody's frames take together. As long as nobody has told it, what this user has found out.
static int64_t GetKnownSize(const MovieListEntry& item)
{
    const int64_t told = item.GetContent().frames.bytes;
    return told != 0 ? told : item.fileSize;
}

/// On a worker. Each frame is asked for, so the others of a long playlist wait until they are shown, but for
/// what this user has brought just now.
void WholeFileComparison::CompareFrames(const MovieListEntry& item)
{
    const std::weak_ptr<SessionController> session = controller.weak_from_this();
    const int told = item.remoteInfo.totalFrames, count = told > 0 ? told : item.totalFrames;
    bool isWanted = item.copy.frames.count != count && addedByHand->contains(item.registrationSerial);
    RunAndWait([&] { isWanted = isWanted || (!session.expired() && IsOpen(controller, item.movieIndex)); });
    if (!isWanted)
        return;
    const std::string& path = item.fullPathFileName;
    const auto measure = [&] { return MeasureFrames(path, count, [&] { return session.expired(); }); };
    std::optional<FramesSize> frames = measure();
    if (!frames)
        return Compare(item.movieIndex); // again, behind what waits
    bool areAllThere = true;
    if (frames->bytes != GetKnownSize(item)) {
        std::this_thread::sleep_for(std::chrono::seconds(1));
        areAllThere = CountSequenceFrames(path, 1) >= count;
        if (measure() != frames)
            frames = FramesSize(); // they are being rendered, and nobody knows yet what they will be
    }
    RunAndWait([&] {
        if (const std::shared_ptr<SessionController> open = session.lock())
            TakeFrames(item, *frames, areAllThere);
    });
}

/// Only the size is new to the others: this user may have another path. They compare it with what they have.
void WholeFileComparison::TellFrames(const MovieListEntry& item)
{
    SessionSender& sender = controller.GetSender();
    const std::string& room = controller.GetSessionAddress();
    if (const RemoteMovieInfo& told = item.remoteInfo; told.height > 0)
        sender.SendMoviePlace(room, item, told.fullPathFileName);
    else
        sender.SendMovieInfoV21(room, item.movieIndex, item);
    sender.SendMovieHash(room, item.movieIndex, item.hash, item.fullHash);
}

/// GUI thread. Only who knows may say that everybody has new frames: whoever had those that were told, or has
/// brought the item or its last frames when nobody else has told of any. The same path may lead to the disk
/// of another studio. For these users a frame that is missing will come back, and others have an incomplete
/// copy.
void WholeFileComparison::TakeFrames(const MovieListEntry& measured, const FramesSize& frames,
                                     bool areAllThere)
{
    SessionState& state = *controller.GetState();
    const MovieIndex movie = measured.movieIndex;
    const std::optional<MovieListEntry> former = locator.FindItem(movie);
    if (!former || former->registrationSerial != measured.registrationSerial ||
        former->hash != measured.hash || former->fullPathFileName != measured.fullPathFileName)
        return; // it has changed or left the session meanwhile
    if (state.playback.rate == 0 && IsOpen(controller, movie) && controller.GetView().IsMediaOpen())
        controller.GetView().Player().ApplyPlayState(0, controller.GetSharedFrame()); // with its new frames
    if (frames.bytes == 0)
        return;
    const RemoteMovieInfo& told = former->remoteInfo;
    const bool wasCompared =
        former->copy.frames.bytes != 0 && told.fileSize != 0 && former->copy.frames.count == told.totalFrames;
    const bool hasBrought = (former->addedLocally && former->contentToldBy.empty()) ||
                            (told.fileSize == 0 && addedByHand->contains(former->registrationSerial));
    const bool isKnown = (hasBrought || wasCompared) && former->HasSharedMedia();
    if (isKnown && !areAllThere)
        return;
    const bool isNew = isKnown && frames.bytes != GetKnownSize(*former) && MayChangePlaylist(state);
    const auto take = [&](MovieListEntry& item) {
        item.copy.frames = frames;
        if (isNew && item.remoteInfo.totalFrames > 0)
            item.remoteInfo.fileSize = frames.bytes;
        if (item.HasSharedMedia()) // session files have this one
            item.fileSize = frames.bytes;
    };
    state.playList.ChangeEntry(movie, take, EntryChange::Look);
    const MovieListEntry item = state.playList.GetEntry(movie);
    locator.GetSearch().filmsHere.Remember({item});
    const bool isFormer = item.HasDifferingMedia(), isAsBefore = frames == former->copy.frames,
               isToldHere = HasUserLocatedMovie(state, state.ownUserId.Copy(), movie);
    if (isNew)
        TellFrames(item);
    if (isFormer && isToldHere && isAsBefore) // else the new ones may be coming here, too
        locator.GetRenderings().TellOthersHaveNew(movie);
    else if (isFormer && !isToldHere && !isAsBefore) // once more: whoever told may see these by now
        controller.GetSender().SendMovieUnlocated(controller.GetSessionAddress(), movie);
    else
        TellWhetherHere(controller, movie);
}

/// On a worker. The item is the missing one or the added one. Of two that somebody has added at the same time
/// the first stays, whoever looks.
void WholeFileComparison::GiveAddedFile(MovieIndex movie)
{
    const std::optional<MovieListEntry> item = locator.FindItem(movie);
    if (!item || item->fullHash.empty())
        return;
    std::optional<MovieListEntry> missing, added;
    for (const auto& [each, alike] : controller.GetState()->playList.CollectEntriesWithHash(item->hash)) {
        const bool isMissing = alike.fullPathFileName.empty();
        if (isMissing && !missing && alike.fullHash == item->fullHash && alike.searchForFile)
            missing = alike;
        else if (!isMissing && missing && alike.IsMovie() && alike.copy.fullHash == item->fullHash &&
                 addedByHand->contains(alike.registrationSerial))
            added = alike;
    }
    if (missing && added && locator.GiveFile(missing->movieIndex, added->fullPathFileName))
        RunAndWait([&, session = controller.weak_from_this()] {
            if (const std::shared_ptr<SessionController> open = session.lock())
                RemoveAddedTwin(*added, *missing);
        });
}

/// What somebody has drawn or noted on it, or compares with it, keeps it in the session. GUI thread.
void WholeFileComparison::RemoveAddedTwin(const MovieListEntry& twin, const MovieListEntry& found)
{
    SessionState& state = *controller.GetState();
    SessionOperations& operations = controller.GetOperations();
    const MovieIndex added = twin.movieIndex, kept = found.movieIndex;
    const auto isStillThere = [&](const MovieListEntry& item) {
        const std::optional<MovieListEntry> now = locator.FindItem(item.movieIndex);
        return now && now->registrationSerial == item.registrationSerial;
    };
    if (!isStillThere(twin) || !isStillThere(found) || !MayChangePlaylist(state) ||
        !state.playList.GetLockedEntry(added)->linkedHash.empty() ||
        state.GetDisplayStore()->HasContentForMovie(added))
        return;
    for (const PlaylistGroup& group : state.playList.GetGroups())
        if (state.playList.IsMovieInGroup(group.name, added))
            operations.AddMoviesToGroup(group.name, {kept});
    if (state.currentMovieIndex == added) { // everybody goes on with the same picture
        const float rate = state.playback.rate;
        const int frame = controller.GetSharedFrame();
        operations.SelectMovieAtFrame(kept, frame);
        controller.GetSender().SendChangeMovie(controller.GetSessionAddress(), kept, frame);
        operations.SetPlayState(rate, frame);
    }
    operations.RemoveMovie(added);
    controller.GetStatusText().SetStatusText("Located " + state.playList.GetEntry(kept).GetDisplayName() +
                                             ": it is the film that you have added as " +
                                             twin.GetDisplayName() + ".");
}
