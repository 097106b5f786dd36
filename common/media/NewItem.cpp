#include "common/media/NewItem.h"

#include "common/foundations/DiskWait.h"
#include "common/foundations/Files.h"
#include "common/foundations/SilentDisks.h"
#include "common/media/MediaFiles.h"
#include "common/session/AddMovieOptions.h"
#include "common/session/IMediaProbe.h"
#include "common/transfer/FileTransferAccount.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace
{

void CopyOptions(MovieListEntry& item, const AddMovieOptions& options)
{
    if (!options.fileName.empty()) {
        item.fileName = options.fileName;
        // A tracker may name it "sh010/comp". The others could not read the item's announcement.
        std::ranges::replace(item.fileName, '/', '_');
    }
    if (!options.hash.empty())
        item.SetContent(options.GetContent());
    item.formerContents = options.formerContents;
    if (item.copy.hash.empty()) // its disk may be away, or silent
        item.copy = options.copy;
    item.packageExcluded = options.fromScript;
    item.linkedHash = options.linkedHash;
    item.remoteInfo.fullPathFileName = options.announcedPath;
    item.remoteInfo.framesPerSecond = options.framesPerSecond;
    item.remoteInfo.width = options.width;
    item.userData = options.userData.value_or("");
    item.adoptFileHash = options.keepWhenMissing;
    item.downloadAfterRegistration = options.ownerShouldAutomaticallyDownload;
    item.accountHostsMedia = options.guestShouldAutomaticallyDownload;
    item.lastDisplayedFrame = options.currentFrame.value_or(0);
    item.fileMovieIndex = options.savedMovieIndex;
    item.totalFrames = options.totalFrames;
    item.fileSize = options.fileSize;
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
    item.trackerIds = options.trackerIds;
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
    item.uploaded = true;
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
        item.LoseFile();
        return mayBeMissing;
    }
    MediaInfo info;
    const bool isPlayable = item.GetMediaInfo(probe, item.fullPathFileName, info);
    if (isPlayable) {
        item.ClampPlayRange(); // the film may have been longer when the session was saved
        item.lastDisplayedFrame = options.currentFrame.value_or(item.lastDisplayedFrame);
        return true;
    }
    if (!options.annotations)
        return false;
    // The file may be half copied. The drawings and notes that come with the item must not be lost for that.
    item.LoseFile();
    item.SetContent(options.GetContent());
    item.copy = options.copy;
    item.adoptFileHash = item.adoptFileHash || item.hash.empty();
    item.uploaded = !item.transferAccount->url.IsEmpty();
    return true;
}

} // namespace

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
    item.fingerprint = item.entry.hash;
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
    const bool wasProxy = !options.copy.acceptedFor.hash.empty();
    return (item.HasAcceptedCopy() ? item.copy.hash : "") == (wasProxy ? options.copy.hash : "");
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
