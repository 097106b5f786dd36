#include "common/operations/NewItem.h"

#include "common/foundations/DiskWait.h"
#include "common/foundations/Files.h"
#include "common/foundations/SilentDisks.h"
#include "common/operations/MediaFiles.h"
#include "common/operations/TrackerIds.h"
#include "common/session/AddMovieOptions.h"
#include "common/session/IMediaProbe.h"
#include "common/transfer/FileTransferAccount.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace
{

/// The fingerprint does not show each change of a film. If the file was written since the session was saved,
/// it counts as what it was then, with that age, and so is read whole when it is in the session
/// (WholeFileComparison). It may only have been copied anew: where nothing can tell, its upload stays.
void CompareWithSaved(MovieListEntry& item, const MediaContent& saved, bool isUploaded)
{
    MediaCopy& copy = item.copy;
    if (saved.age.written == 0 || saved.hash != copy.hash || !copy.fullHash.empty())
        return;
    const bool isUnchanged = copy.age.written == saved.age.written;
    if (!isUnchanged && !copy.age.IsBefore(saved.age)) {
        if (isUploaded && saved.fullHash.empty())
            return;
        copy.age = saved.age;
        copy.fullHash = saved.fullHash;
        return;
    }
    item.SetContent(saved);
    if (isUnchanged)
        copy.fullHash = saved.fullHash;
}

void CopyOptions(MovieListEntry& item, const AddMovieOptions& options)
{
    if (!options.fileName.empty()) {
        item.fileName = options.fileName;
        // A tracker may name it "sh010/comp". The others could not read the item's announcement.
        std::ranges::replace(item.fileName, '/', '_');
    }
    // A file may have been rendered again since its session was saved: nobody has the old one any more. But
    // what a tracker holds is known to everybody as it is there, and may be enciphered here.
    const FileTransferAccount* const account = options.transferAccount.get();
    const bool isFetched = account && account->MayDifferFromItem();
    const bool isStandIn = !options.standInHash.empty(); // the item stays what everybody knows
    if (!options.hash.empty() && (item.hash.empty() || isFetched || isStandIn))
        item.SetContent(options.GetContent());
    CompareWithSaved(item, GetSavedCopy(options), account && !account->url.IsEmpty());
    item.formerContents = options.formerContents;
    item.RememberFormerContent(options.GetContent());
    if (item.copy.hash.empty()) // its disk may be away, or silent
        item.copy = {GetSavedCopy(options)};
    item.copy.differsUnasked = options.differsUnasked;
    item.packageExcluded = options.fromScript;
    item.linkedHash = options.linkedHash;
    item.remoteInfo.fullPathFileName = options.announcedPath;
    item.remoteInfo.framesPerSecond = options.framesPerSecond;
    item.userData = options.userData.value_or("");
    item.adoptFileHash = options.keepWhenMissing;
    item.downloadAfterRegistration = options.ownerShouldAutomaticallyDownload;
    item.accountHostsMedia = options.guestShouldAutomaticallyDownload;
    item.lastDisplayedFrame = options.currentFrame;
    item.fileMovieIndex = options.savedMovieIndex;
    item.totalFrames = options.totalFrames;
    item.inFrame = options.inFrame;
    item.outFrame = options.outFrame;
    item.playOnlyRange = options.playOnlyRange;
    item.inHandle = options.inHandle;
    item.outHandle = options.outHandle;
    item.playbackRate = options.playbackRate;
    item.enableFlip = options.enableFlip;
    item.enableFlop = options.enableFlop;
    item.ocioLook = options.ocioLook;
    item.ocioColourSpace = options.ocioColourSpace;
    item.urlTime = options.trackerRefreshTime;
    AdoptTrackerIds(item, options);
}

void SetAccount(MovieListEntry& item, const AddMovieOptions& options)
{
    const std::shared_ptr<FileTransferAccount>& account = options.transferAccount;
    if (!account)
        return;
    if (account->url.IsEmpty()) {
        item.transferAccount->encryptFiles = account->encryptFiles;
        item.transferAccount->savedUrl = account->savedUrl;
        return;
    }
    item.transferAccount = account;
    const bool isThere = options.hash.empty() || item.GetContent().IsSameAs(options.GetContent());
    item.uploaded = isThere; // else the server has a former rendering
}

void ApplyOptions(MovieListEntry& item, const AddMovieOptions& options)
{
    CopyOptions(item, options);
    if (item.fileName.empty()) // some trackers' media has none, and lists and session files need one
        item.fileName = "Untitled";
    SetAccount(item, options);
    if (options.zoomState)
        item.zoomState = *options.zoomState;
    if (options.aspectRatio)
        item.aspectRatioModifiers = *options.aspectRatio;
    if (options.mask)
        item.movieMask = *options.mask;
    if (options.colourSettings)
        item.colourSettings = *options.colourSettings;
}

/// With its file, or without one when that is allowed. An item with a hash can be looked for later.
bool CanBeAdded(MovieListEntry& item, const AddMovieOptions& options, IMediaProbe& probe)
{
    const bool mayBeMissing = item.adoptFileHash || !item.hash.empty();
    if (item.fullPathFileName.empty())
        return mayBeMissing;
    if (item.IsRefFile())
        return true;
    if (!WaitForDisk([&] { return IsReadable(item.fullPathFileName); })) {
        item.missingFilePath = std::exchange(item.fullPathFileName, "");
        return mayBeMissing;
    }
    MediaInfo info;
    const MovieListEntry unread = item;
    const bool isPlayable = item.GetMediaInfo(probe, item.fullPathFileName, info);
    const std::string saved = GetSavedCopy(options).hash;
    const bool isHalfCopied = item.isCutOff && !saved.empty() && item.copy.hash != saved;
    if (options.annotations && isHalfCopied) {
        item = unread; // it would count as a new rendering
    } else if (isPlayable) {
        if (item.HasDifferingMedia()) { // the range is that of the others' pictures, which may be more
            item.inFrame = options.inFrame;
            item.outFrame = options.outFrame;
        } else {
            item.ClampPlayRange(); // the film may have been longer when the session was saved
        }
        return true;
    }
    if (!options.annotations)
        return false;
    // The file may be half copied. The drawings and notes that come with the item must not be lost for that.
    item.missingFilePath = std::exchange(item.fullPathFileName, "");
    item.SetContent(options.GetContent());
    item.copy = {GetSavedCopy(options), options.differsUnasked};
    item.adoptFileHash = item.adoptFileHash || item.hash.empty();
    item.uploaded = !item.transferAccount->url.IsEmpty();
    return true;
}

} // namespace

bool CanBeRenderedAgain(const AddMovieOptions& options)
{
    const FileTransferAccount* const account = options.transferAccount.get();
    return !account || (!account->url.IsEmpty() && !account->MayDifferFromItem());
}

MediaContent GetSavedCopy(const AddMovieOptions& options)
{
    if (!options.standInHash.empty())
        return {.hash = options.standInHash};
    const bool isKnown = !options.hash.empty() && options.age.placed != 0 && CanBeRenderedAgain(options);
    return isKnown ? options.GetContent() : MediaContent();
}

std::string ResolveMediaPath(const std::string& given)
{
    if (given.empty())
        return given;
    const auto resolve = [given] { return FindPathOnDisk(ResolveShortcut(given).value_or(given)); };
    return ReadUnlessSilent({given}, resolve).value_or(given);
}

NewItem ReadNewItem(const std::string& path, const AddMovieOptions& options, IMediaProbe& probe)
{
    NewItem item;
    item.path = path;
    if (!path.empty()) {
        item.entry.SetFullPath(path);
        item.entry.ComputeHash();
    }
    ApplyOptions(item.entry, options);
    item.fingerprint = options.hash.empty() ? item.entry.hash : options.hash;
    item.canBeAdded = CanBeAdded(item.entry, options, probe);
    return item;
}

NewItem ReadNewItemUnlessSilent(const std::string& given, const AddMovieOptions& options, IMediaProbe& probe)
{
    const auto read = [given, options, &probe] {
        return ReadNewItem(ResolveMediaPath(given), options, probe);
    };
    if (std::optional<NewItem> item = ReadUnlessSilent({given}, read))
        return *std::move(item);
    return {.path = given,
            .fingerprint = options.hash,
            .entry = DescribeNewItem(given, options),
            .canBeAdded = options.keepWhenMissing || !options.hash.empty() || options.annotations};
}

MovieListEntry DescribeNewItem(const std::string& path, const AddMovieOptions& options)
{
    MovieListEntry item;
    item.fileName = GetFileNameFromPath(path);
    item.missingFilePath = path;
    ApplyOptions(item, options);
    item.adoptFileHash = item.adoptFileHash || item.hash.empty(); // else it could never get a file
    return item;
}

bool HasChosenColourSpace(const MovieListEntry& item)
{
    return item.ocioColourSpace != "default" && item.ocioColourSpace != item.GetColourSpaceOfFile();
}

/// Of a shot some have the frames and others a film, whose numbers mean other colours.
static bool HasSavedProxy(const MovieListEntry& item, const AddMovieOptions& options)
{
    const bool isProxy = !item.copy.hash.empty() && !item.HasSharedMedia() && !item.copy.differsUnasked;
    return (isProxy ? item.copy.hash : "") == (options.differsUnasked ? "" : options.standInHash);
}

void RestoreProfile(MovieListEntry& item, const AddMovieOptions& options)
{
    bool& isForAll = item.colourSettings.applyColourGradingLUTToAllMovies;
    if (isForAll || !item.ocioLook.empty() || HasChosenColourSpace(item))
        return;
    item.ocioLook = options.ocioLook;
    const bool isKnown = options.ocioColourSpace != "default"; // which a missing item has
    if (isKnown && HasSavedProxy(item, options))
        item.ocioColourSpace = options.ocioColourSpace;
    isForAll = options.colourSettings && options.colourSettings->applyColourGradingLUTToAllMovies;
}

void TakeSharedProfile(MovieListEntry& item, const MovieListEntry& other)
{
    if (!other.colourSettings.applyColourGradingLUTToAllMovies)
        return;
    item.colourSettings.lutPath = other.colourSettings.lutPath;
    item.colourSettings.applyColourGradingLUTToAllMovies = true;
    if (other.ocioColourSpace != "default") // which a missing item has
        item.ocioColourSpace = other.ocioColourSpace;
    item.ocioLook = other.ocioLook;
}
