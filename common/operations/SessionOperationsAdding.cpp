// Files, folders and described items on their way into the session.
#include "common/foundations/Encodings.h"
#include "common/foundations/Files.h"
#include "common/foundations/FrameNumber.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/Log.h"
#include "common/foundations/Worker.h"
#include "common/operations/AddMoviesResult.h"
#include "common/operations/FolderWalk.h"
#include "common/operations/ISessionPrompts.h"
#include "common/operations/ISessionView.h"
#include "common/operations/MediaFiles.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/NewItem.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionMedia.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/StatusTextOperations.h"
#include "common/preferences/Preferences.h"
#include "common/protocol/SessionSender.h"
#include "common/scripts/UserScriptDebugLog.h"
#include "common/session/AddMovieOptions.h"
#include "common/session/MovieAnnotations.h"
#include "common/session/SessionState.h"
#include "common/transfer/FileTransferAccount.h"

#include <algorithm>
#include <set>
#include <utility>

namespace
{

using Match = MediaLocator::Match;

// -- What an item begins with -------------------------------------------------------------------------------

/// What is not given is taken from the playlist's first item, where that speaks for all.
void SetLook(MovieListEntry& item, const AddMovieOptions& options, OrderedMovieList& playList)
{
    if (options.zoomState)
        item.zoomState = *options.zoomState;
    if (options.aspectRatio)
        item.aspectRatioModifiers = *options.aspectRatio;
    if (options.mask)
        item.movieMask = *options.mask;
    if (options.colourSettings)
        item.colourSettings = *options.colourSettings;

    const LockedEntry first = playList.GetLockedEntry(playList.GetFirstMovieIndex());
    if (!first)
        return;
    if (!options.aspectRatio && first->aspectRatioModifiers.Copy().applyToAllMovies)
        item.aspectRatioModifiers = first->aspectRatioModifiers;
    if (!options.mask && first->movieMask.Copy().GetApplyToAllMovies())
        item.movieMask = first->movieMask;
    if (options.colourSettings)
        return;
    const ColourSettings& colours = first->colourSettings;
    if (colours.applyColourGradingChangesToAllMovies) {
        item.colourSettings = colours;
        item.colourSettings.lutPath.clear();
        item.colourSettings.applyColourGradingLUTToAllMovies = false;
    }
    if (colours.applyColourGradingLUTToAllMovies) {
        item.colourSettings.lutPath = colours.lutPath;
        item.colourSettings.applyColourGradingLUTToAllMovies = true;
    }
}

// -- Whether it is new --------------------------------------------------------------------------------------

/// An item without a file is known by its content or by its address.
Match FindDescribedItem(const OrderedMovieList& playList, const AddMovieOptions& options)
{
    MovieIndex movie = MovieIndex_Invalid;
    if (!options.hash.empty())
        movie = playList.FindMovieIndexByHash(options.hash);
    else if (options.transferAccount && !options.transferAccount->url.IsEmpty())
        movie = playList.FindMovieIndexByUrl(options.transferAccount->url.ToString());
    return movie == MovieIndex_Invalid ? Match{} : Match{Match::Present, movie};
}

/// The playlist does not know the items of a batch before its end.
bool IsInBatch(std::vector<MovieListEntry>& batch, MovieListEntry& item)
{
    return std::any_of(batch.begin(), batch.end(), [&](MovieListEntry& other) {
        return !item.hash.empty() && other.hash == item.hash &&
               (other.fullPathFileName == item.fullPathFileName || other.GetFullHash() == item.GetFullHash());
    });
}

} // namespace

// -- One item -----------------------------------------------------------------------------------------------

AddMoviesResult SessionOperations::AddMovies(const std::string& path, const AddMovieOptions& options,
                                             const std::vector<std::string>& groups)
{
    AddMoviesResult result;
    AddMovieEntry(path, options, groups, true, result);
    return result;
}

/// Any thread. Without `registerNow` a new item is only put into the result. `readAhead`: what ReadNewItem
/// has made of the file already, or null.
void SessionOperations::AddMovieEntry(const std::string& givenPath, const AddMovieOptions& options,
                                      const std::vector<std::string>& groups, bool registerNow,
                                      AddMoviesResult& result, const NewItem* readAhead)
{
    const std::string path = readAhead ? readAhead->path : ResolveMediaPath(givenPath);
    const std::string& hash = readAhead ? readAhead->fingerprint : options.hash;
    Match match;
    if (path.empty())
        match = FindDescribedItem(State().playList, options);
    else if (!readAhead || !hash.empty()) // else it is known that there is no file
        match = controller.GetLocator().ClassifyMovieToAdd(path, hash);
    if (match.kind != Match::Located && Worker::IsCallerStopped()) // the comparing may have been broken off
        return;
    if (match.kind != Match::New) // what came with it belongs to the item that is there
        RunAndWait([&] { UpdatePresentItem(match.movieIndex, options); });
    if (match.kind == Match::Present) {
        if (!path.empty())
            result.alreadyPresentFiles.push_back(path);
    } else if (match.kind == Match::Located) {
        result.locatedFiles.push_back(path);
    } else if (match.kind == Match::Unreadable ||
               !AddNewItem(readAhead ? *readAhead
                                     : ReadNewItem(path, options, controller.GetServices().probe),
                           options, groups, registerNow, result)) {
        result.notAddedFiles.push_back(path);
    }
}

void SessionOperations::UpdatePresentItem(MovieIndex movie, const AddMovieOptions& options)
{
    if (!State().playList.IsMovieIndexValid(movie)) // it waits for its number
        return;
    if (options.annotations)
        ApplyNewMovies(movie, *options.annotations);
    if (options.userData)
        SetMovieUserData(movie, *options.userData);
    if (options.transferAccount && !options.transferAccount->url.IsEmpty()) {
        State().playList.ChangeEntry(
            movie, [&](MovieListEntry& item) { item.transferAccount = options.transferAccount; });
        Sender().SendMovieAccount(Room(), movie, options.transferAccount);
    }
}

bool SessionOperations::AddNewItem(NewItem newItem, const AddMovieOptions& options,
                                   const std::vector<std::string>& groups, bool registerNow,
                                   AddMoviesResult& result)
{
    MovieListEntry& item = newItem.entry;
    // The serials give the order of new items, and this one may have been read before those in front of it.
    item.registrationSerial = MovieListEntry().registrationSerial;
    SetLook(item, options, State().playList);
    item.pendingGroupNames = groups;
    if (!registerNow && IsInBatch(result.addedEntries, item)) {
        result.alreadyPresentFiles.push_back(newItem.path);
        return true;
    }
    if (!newItem.canBeAdded)
        return false;
    if (!item.fullPathFileName.empty())
        item.usersWhoHaveLocatedThis.insert(State().ownUserId.Copy());

    result.addedEntries.push_back(item);
    // The next file may be the same one: the playlist has to know this one by then.
    const bool isKnown = RunAndWait([&] {
        if (!item.userData.empty())
            LogMovieUserData(item.fileName, item.userData);
        if (registerNow)
            RegisterMovie(item, options.annotations);
        if (!item.fullPathFileName.empty() && !item.IsRefFile())
            Preferences::GetInstance().RememberMediaFolder(item.fullPathFileName, false);
    });
    if (!isKnown) // the program ends
        stopAdding = true;
    return true;
}

// -- Files and folders --------------------------------------------------------------------------------------

static bool IsIgnored(const std::string& path)
{
    static const std::set<std::string> names = {".svn",   "CVS", ".git",      ".cdv",      ".bzr",
                                                "_darcs", ".hg", "Thumbs.db", ".DS_Store", ".localized"};
    return names.contains(GetFileNameFromPath(path));
}

/// Of the item that the file has just become, or was already. 0 when that is no image sequence.
static int CountSequenceFrames(const std::string& path, const AddMoviesResult& result,
                               const OrderedMovieList& playList)
{
    const auto count = [](const MovieListEntry& item) {
        return item.mediaKind == MediaKind_ImageSequence ? item.totalFrames : 0;
    };
    if (!result.addedEntries.empty() && result.addedEntries.back().fullPathFileName == path)
        return count(result.addedEntries.back());
    const std::string fingerprint = ComputeFileFingerprint(path);
    int frames = 0;
    for (const auto& [movie, item] : playList.CollectEntriesWithHash(fingerprint))
        frames = std::max(frames, count(item));
    for (const MovieListEntry& item : playList.CollectPendingWithHash(fingerprint))
        frames = std::max(frames, count(item));
    return frames;
}

/// The other files of the image sequence that begins with this one. Of those that the user has selected, the
/// first after a gap begins an item of its own.
static std::set<std::string> ListLaterFrames(const std::string& path, const std::set<std::string>& named,
                                             const AddMoviesResult& result, const OrderedMovieList& playList)
{
    const std::string pattern = Preferences::GetInstance()->FramePlaybackRegEX;
    const std::optional<NumberedName> name = FindFrameNumber(GetFileNameFromPath(path), pattern);
    const int count = name ? CountSequenceFrames(path, result, playList) : 0;
    std::set<std::string> paths;
    bool isInRow = true;
    for (int frame = 1; frame < count; ++frame) {
        std::string later = JoinPath(GetParentDirectory(path), name->MakeName(name->number + frame));
        const bool isNamed = named.contains(later);
        isInRow = isInRow && isNamed;
        if (!isNamed || isInRow)
            paths.insert(std::move(later));
    }
    return paths;
}

AddMoviesResult SessionOperations::AddMovieFiles(const std::vector<std::string>& paths, bool asBatch,
                                                 bool showFeedback, const std::vector<std::string>& groups)
{
    StatusTextOperations& statusText = controller.GetStatusText();
    AddMoviesResult result;
    {
        const std::lock_guard lock(controller.GetMedia().addMutex);
        stopAdding = false;
        FolderWalk walk;
        walk.isStopped = [&] { return stopAdding.load(); };
        walk.enterFolder = [&](const std::string& folder) {
            if (IsIgnored(folder))
                return false;
            statusText.SetStatusText("Looking for media in " + folder + "...", {0, 128, 0}, true);
            return true;
        };
        const std::set<std::string> named(paths.begin(), paths.end());
        std::set<std::string> laterFrames;
        walk.visitFile = [&](const std::string& path) {
            if (IsIgnored(path) || laterFrames.contains(path))
                return;
            try {
                if (HasMediaExtension(path)) {
                    AddMovieEntry(path, {}, groups, !asBatch, result);
                    return laterFrames.merge(ListLaterFrames(path, named, result, State().playList));
                }
            } catch (...) {
                LogException("Adding a file");
            }
            result.notAddedFiles.push_back(path);
        };
        walk.Run(paths);
        std::erase_if(result.locatedFiles, [&](const std::string& path) { // of folders only the rest is told
            return !named.contains(path);
        });
        if (asBatch && !result.addedEntries.empty())
            RunAndWait([&] { RegisterMovies(result.addedEntries); });
        stopAdding = false;
        statusText.SetStatusText("", {}, true);
    }

    std::vector<std::string> names;
    for (const MovieListEntry& item : result.addedEntries)
        names.push_back(item.GetDisplayName());
    RunAndWait([&] {
        if (showFeedback && !(result.alreadyPresentFiles.empty() && result.notAddedFiles.empty()))
            View().Prompts().ShowAddMediaFeedback(result.alreadyPresentFiles, result.notAddedFiles);
        if (!names.empty())
            statusText.AnnounceNewMedia(names);
        else
            statusText.AnnounceLocatedMedia(result.locatedFiles);
    });
    return result;
}

// -- Media on a server --------------------------------------------------------------------------------------

bool SessionOperations::AddRemoteMovie(const std::string& fileName,
                                       const std::shared_ptr<FileTransferAccount>& account,
                                       const std::vector<std::string>& groups)
{
    {
        OrderedMovieList& playList = State().playList;
        const PlaylistLockHandle lock = playList.GetLock();
        for (const MovieIndex movie : playList.GetPlayList()) {
            const LockedEntry item = playList.GetLockedEntry(movie);
            const URL& url = item->transferAccount->url;
            if (!url.IsEmpty() && url.fileName == fileName && url.host == account->url.host &&
                url.directory == account->url.directory && !item->fullPathFileName.empty())
                return false;
        }
    }
    MovieListEntry item;
    item.fileName = fileName;
    item.transferAccount = account;
    item.pendingGroupNames = groups;
    item.usersWhoHaveLocatedThis.insert(State().ownUserId.Copy());
    StartDownload(item);
    State().downloads.push_back(std::move(item));
    return true;
}
