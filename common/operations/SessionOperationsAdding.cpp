// Files, folders and described items on their way into the session.
#include "common/foundations/AppPaths.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/Worker.h"
#include "common/media/MediaOnDisk.h"
#include "common/media/NewItem.h"
#include "common/media/SameMedia.h"
#include "common/operations/AddMoviesResult.h"
#include "common/operations/FileAddition.h"
#include "common/operations/ISessionPrompts.h"
#include "common/operations/ISessionView.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/StatusTextOperations.h"
#include "common/preferences/Preferences.h"
#include "common/protocol/SessionSender.h"
#include "common/scripts/UserScriptDebugLog.h"
#include "common/session/AddMovieOptions.h"
#include "common/session/MovieAnnotations.h"
#include "common/session/SessionState.h"
#include "common/transfer/S3Account.h"

#include <algorithm>
#include <set>
#include <utility>

namespace
{

using Match = FileMatch;

// -- What an item begins with -------------------------------------------------------------------------------

/// What is not given is taken from the playlist's first item, where that speaks for all.
void CompleteLook(MovieListEntry& item, const AddMovieOptions& options, OrderedMovieList& playList)
{
    const LockedEntry first = playList.GetLockedEntry(playList.GetFirstMovieIndex());
    if (!first)
        return;
    if (!options.aspectRatio && first->aspectRatioModifiers.Copy().applyToAllMovies)
        item.aspectRatioModifiers = first->aspectRatioModifiers;
    if (!options.mask && first->movieMask.Copy().GetApplyToAllMovies()) {
        item.movieMask = first->movieMask;
        item.movieMask->SetMoving(false); // the user may be moving the first one
    }
    if (options.colourSettings)
        return;
    const ColourSettings& colours = first->colourSettings;
    if (colours.applyColourGradingChangesToAllMovies) {
        item.colourSettings = colours;
        item.colourSettings.lutPath.clear();
        item.colourSettings.applyColourGradingLUTToAllMovies = false;
    }
    TakeSharedProfile(item, *first);
}

// -- Whether it is new --------------------------------------------------------------------------------------

/// S3 signs each link anew, too.
bool IsSameSignedLink(const AddMovieOptions& given, const MovieListEntry& item)
{
    const bool isSigned =
        given.trackerIds.HasSignedLinks() || dynamic_cast<const S3Account*>(given.transferAccount.get());
    return isSigned &&
           given.transferAccount->url.GetHostAndPath() == item.transferAccount->url.GetHostAndPath();
}

Match FindByAddress(const OrderedMovieList& playList, const std::string& name, const AddMovieOptions& options)
{
    const MovieIndex same = playList.FindMovieIndexByUrl(options.transferAccount->url.ToString());
    if (same != MovieIndex_Invalid)
        return {Match::Present, same};
    for (const MovieIndex movie : playList.GetPlayList())
        // The session's lines do not name ftrack's versions: a colleague's has only a name here.
        if (const LockedEntry item = playList.GetLockedEntry(movie);
            item->fileName == name && !item->trackerIds.HasSignedLinks() && IsSameSignedLink(options, *item))
            return {Match::Present, movie};
    return {};
}

/// The films of trackers are gone with the program that had fetched them, and most session files do not have
/// their links.
Match FindByVersion(const OrderedMovieList& playList, const MovieListEntry& described)
{
    if (!described.trackerIds.HasVersion() || described.IsRefFile())
        return {};
    const std::vector<MovieListEntry> same = playList.CollectItems([&](const MovieListEntry& item) {
        return item.trackerIds.IsSameVersion(described.trackerIds) && !item.IsRefFile();
    });
    if (same.empty())
        return {};
    const bool isWaiting = same[0].movieIndex == MovieIndex_Invalid;
    return {Match::Present, same[0].movieIndex, isWaiting ? same[0].registrationSerial : -1};
}

/// Of what a session file names, the session may know already which item it is.
MovieListEntry GetSaved(const std::string& path, const AddMovieOptions& options)
{
    return options.hash.empty() ? MovieListEntry() : DescribeNewItem(path, options);
}

/// An item without a file is known by its content or by its address.
Match FindDescribedItem(SessionController& controller, const std::string& path,
                        const AddMovieOptions& options)
{
    const OrderedMovieList& playList = controller.GetState()->playList;
    MovieListEntry described = DescribeNewItem(path, options);
    if (!options.hash.empty()) {
        for (MovieListEntry& item :
             controller.GetLocator().GetMatching().CollectAlikeItems(options.hash, path))
            if (IsSameMedia(item, described))
                return {Match::Present, item.movieIndex};
        for (MovieListEntry& pending : playList.CollectPendingWithHash(options.hash))
            if (IsSameMedia(pending, described))
                return {.kind = Match::Present, .registrationSerial = pending.registrationSerial};
        // It was rendered again since the file was saved, and its disk is away.
        for (const MovieIndex movie : playList.FindMovieIndexesByPath(path))
            if (MovieListEntry item = playList.GetEntry(movie); item.fileName == described.fileName &&
                                                                HasGone(path, true, true) &&
                                                                IsSameMedia(item, described))
                return {Match::Present, movie};
    } else if (options.transferAccount && !options.transferAccount->url.IsEmpty()) {
        return FindByAddress(playList, described.fileName, options);
    }
    return {};
}

/// The playlist does not know the items of a batch before its end.
MovieListEntry* FindInBatch(std::vector<MovieListEntry>& batch, MovieListEntry& item)
{
    const auto found = std::ranges::find_if(batch, [&](MovieListEntry& other) {
        return !item.hash.empty() && other.hash == item.hash && IsSameMedia(other, item);
    });
    return found == batch.end() ? nullptr : &*found;
}

/// The item joins these groups, too, once it has its number.
void JoinAlso(const std::vector<std::string>& groups, MovieListEntry& item)
{
    std::vector<std::string>& names = item.pendingGroupNames;
    for (const std::string& group : groups)
        if (std::ranges::find(names, group) == names.end())
            names.push_back(group);
}

} // namespace

// -- One item -----------------------------------------------------------------------------------------------

AddMoviesResult SessionOperations::AddMovies(const std::string& path, const AddMovieOptions& options,
                                             const std::vector<std::string>& groups, const NewItem* readAhead)
{
    AddMoviesResult result;
    AddMovieEntry(path, options, groups, true, result, readAhead);
    AddKnownMovies(result, groups);
    return result;
}

void SessionOperations::AddKnownMovies(const AddMoviesResult& result, const std::vector<std::string>& groups)
{
    for (const std::string& group : groups)
        if (!result.knownMovies.empty() && State().playList.GroupExists(group))
            AddMoviesToGroup(group, result.knownMovies);
}

int SessionOperations::AddMovieEntry(const std::string& givenPath, const AddMovieOptions& options,
                                     const std::vector<std::string>& groups, bool registerNow,
                                     AddMoviesResult& result, const NewItem* readAhead)
{
    MediaLocator& locator = controller.GetLocator();
    const std::string path = readAhead ? readAhead->path : ResolveMediaPath(givenPath);
    Match match;
    if (path.empty()) {
        match = FindDescribedItem(controller, givenPath, options);
    } else {
        match =
            readAhead
                ? readAhead->match
                : locator.GetMatching().ClassifyMovieToAdd({.path = path, .saved = GetSaved(path, options)});
        while (!Worker::IsCallerStopped() && !locator.TakeMatch(match))
            match = locator.GetMatching().ClassifyMovieToAdd(match.file);
    }
    if (Worker::IsCallerStopped()) // the comparing may have been broken off
        return -1;
    if (match.kind == Match::New) {
        NewItem item =
            readAhead ? *readAhead : ReadNewItemUnlessSilent(path, options, controller.GetServices().probe);
        if (item.entry.fullPathFileName.empty())
            match = FindByVersion(State().playList, item.entry);
        else if (item.entry.hash != item.entry.copy.hash) // it stands in for other media
            match = FindDescribedItem(controller, givenPath, options);
        if (match.kind == Match::New)
            return AddNewItem(std::move(item), options, groups, registerNow, result);
    }
    // What came with it belongs to the item that is there.
    RunAndWait([&] {
        if (match.registrationSerial != -1) // it may have got its number by now
            match.movieIndex = State().playList.FindMovieIndexBySerial(match.registrationSerial);
        UpdatePresentItem(match.movieIndex, options);
        State().playList.ChangePendingEntry(match.registrationSerial,
                                            [&](OrderedMovieList::PendingEntry& waiting) {
                                                JoinAlso(groups, waiting.entry);
                                                waiting.entry.trackerIds.Adopt(options.trackerIds);
                                            });
    });
    if (match.movieIndex != MovieIndex_Invalid)
        result.knownMovies.push_back(match.movieIndex);
    if (match.kind == Match::Located || match.isRenderedAgain)
        result.locatedFiles.push_back(path);
    else if (match.kind == Match::Unreadable)
        result.notAddedFiles.push_back(path);
    else if (!path.empty())
        result.alreadyPresentFiles.push_back(path);
    return match.registrationSerial;
}

void SessionOperations::UpdatePresentItem(MovieIndex movie, const AddMovieOptions& options)
{
    if (!State().playList.IsMovieIndexValid(movie)) // it waits for its number
        return;
    const auto adopt = [&](MovieListEntry& item) {
        item.trackerIds.Adopt(options.trackerIds);
        RestoreProfile(item, options);
    };
    State().playList.ChangeEntry(movie, adopt, EntryChange::Incidental);
    if (!trackerRecords.empty()) // a comparison may have waited for what the item is now
        LinkMovie();
    if (options.annotations)
        ApplyNewMovies(movie, *options.annotations);
    if (options.userData)
        SetMovieUserData(movie, *options.userData);
    const MediaContent content = State().playList.GetLockedEntry(movie)->GetContent();
    const bool isFormer = !options.hash.empty() && !options.GetContent().IsSameAs(content); // on the server
    if (options.transferAccount && !options.transferAccount->url.IsEmpty() && !isFormer &&
        !IsSameSignedLink(options, State().playList.GetEntry(movie))) { // that one is renewed already
        State().playList.ChangeEntry(movie, [&](MovieListEntry& item) {
            item.transferAccount = options.transferAccount;
            item.uploaded = true;
        });
        Sender().SendMovieAccount(Room(), movie, options.transferAccount);
        Sender().SendMovieUploaded(Room(), movie);
    }
}

/// Returns the same as AddMovieEntry, for media that has been read already.
int SessionOperations::AddNewItem(NewItem newItem, const AddMovieOptions& options,
                                  const std::vector<std::string>& groups, bool registerNow,
                                  AddMoviesResult& result)
{
    MovieListEntry& item = newItem.entry;
    // The serials give the order of new items, and this one may have been read before those in front of it.
    item.registrationSerial = MovieListEntry().registrationSerial;
    CompleteLook(item, options, State().playList);
    item.pendingGroupNames = groups;
    const bool isAlike = !result.fingerprints.insert(item.hash).second;
    if (MovieListEntry* const known =
            isAlike && !registerNow ? FindInBatch(result.addedEntries, item) : nullptr) {
        JoinAlso(groups, *known);
        result.alreadyPresentFiles.push_back(newItem.path);
        return known->registrationSerial;
    }
    if (!newItem.canBeAdded) {
        result.notAddedFiles.push_back(newItem.path);
        return -1;
    }
    if (!item.fullPathFileName.empty() && !(State().IsInRoom() && item.HasDifferingMedia()))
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
    return -1;
}

// -- Files and folders --------------------------------------------------------------------------------------

static void TellResult(SessionController& controller, const AddMoviesResult& result, bool showFeedback)
{
    std::set<StatusTextOperations::FingerprintAndName> added;
    for (const MovieListEntry& item : result.addedEntries)
        added.emplace(item.hash, item.GetDisplayName());
    RunAndWait([&] {
        if (showFeedback && !(result.alreadyPresentFiles.empty() && result.notAddedFiles.empty()))
            controller.GetView().Prompts().ShowAddMediaFeedback(result.alreadyPresentFiles,
                                                                result.notAddedFiles);
        if (!added.empty())
            controller.GetStatusText().AnnounceNewMedia(added);
        else
            controller.GetStatusText().AnnounceLocatedMedia(result.locatedFiles);
    });
}

AddMoviesResult SessionOperations::AddMovieFiles(const std::vector<std::string>& paths, bool asBatch,
                                                 bool showFeedback, const std::vector<std::string>& groups)
{
    AddMoviesResult result;
    {
        const std::lock_guard lock(addMutex);
        stopAdding = false;
        result = FileAddition(controller, groups, asBatch).Run(paths);
        stopAdding = false;
        controller.GetStatusText().SetStatusText("", {}, true);
    }
    TellResult(controller, result, showFeedback);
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

// -- Media that comes with the program ----------------------------------------------------------------------

void SessionOperations::AddDemoFiles()
{
    const std::string group = "Demo Files", folder = GetResourceFolder();
    AddPlaylistGroup(group);
    View().AddMovies({folder + "test_video_1.mov", folder + "test_video_2.mov", folder + "test_pdf.pdf",
                      folder + "test_image.jpg"},
                     group);
}

void SessionOperations::AddDemoMovieShortcut()
{
    const std::string group = "Relax!!!", name = "kitten.mp4";
    SessionState& state = State();
    state.pendingCurrentMovieName = name;
    if (state.HasMovieNamed(name)) {
        ApplyPendingCurrentMovie();
        return;
    }
    AddPlaylistGroup(group);
    View().AddMovies({GetResourceFolder() + name}, group);
}
