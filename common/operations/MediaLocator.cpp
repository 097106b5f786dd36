#include "common/operations/MediaLocator.h"

#include "common/foundations/ComposeText.h"
#include "common/foundations/DiskWait.h"
#include "common/foundations/Encodings.h"
#include "common/foundations/Files.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/NumberedNames.h"
#include "common/foundations/SilentDisks.h"
#include "common/foundations/Text.h"
#include "common/foundations/Timing.h"
#include "common/foundations/Worker.h"
#include "common/media/FolderWalk.h"
#include "common/media/FoundFile.h"
#include "common/media/MediaFiles.h"
#include "common/media/MediaOnDisk.h"
#include "common/media/SameMedia.h"
#include "common/operations/ISessionPrompts.h"
#include "common/operations/ISessionView.h"
#include "common/operations/MediaAvailability.h"
#include "common/operations/Rights.h"
#include "common/operations/SequenceMembers.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/preferences/Preferences.h"
#include "common/protocol/SessionSender.h"
#include "common/session/SessionState.h"
#include "common/transfer/FileTransferAccount.h"

#include <algorithm>
#include <filesystem>
#include <iterator>
#include <map>
#include <utility>

MediaLocator::MediaLocator(SessionController& controller)
    : controller(controller), search(*controller.GetState(), controller.GetServices().probe),
      matching(controller.GetState()->playList, search), comparison(controller, *this),
      renderings(controller, *this), returned(controller, *this), searches(controller, *this)
{
}

std::optional<MovieListEntry> MediaLocator::FindItem(MovieIndex movie) const
{
    const LockedEntry item = controller.GetState()->playList.GetLockedEntry(movie);
    return item ? std::optional(*item) : std::nullopt;
}

bool MediaLocator::HasFile(MovieIndex movie) const
{
    return !controller.GetState()->playList.GetLockedEntry(movie)->fullPathFileName.empty();
}

// -- Looking for a file -------------------------------------------------------------------------------------

bool MediaLocator::LocateMovie(MovieIndex movie, bool mayAsk)
{
    return LocateMovie(movie, search.GetUsualFolders(), mayAsk);
}

bool MediaLocator::LocateMovie(MovieIndex movie, const std::set<std::string>& folders, bool mayAsk)
{
    ForgetLostFiles({movie});
    const std::optional<MovieListEntry> item = FindItem(movie);
    if (!item || !item->fullPathFileName.empty())
        return item.has_value();
    if (item->hash.empty() && !item->adoptFileHash)
        return false;
    TakeFiles(WaitForFilms([&] { return search.Find(*item, folders); }));
    return HasFile(movie) || (mayAsk && AskUserForFile(movie));
}

/// On a slow network a hundred folders may take seconds for each film. But a film that is found need not be
/// fetched again, which would take longer.
void MediaLocator::LocateMovies(const std::vector<MovieIndex>& movies, double patience)
{
    const std::set<std::string> folders = search.GetUsualFolders(),
                                downloads = {Preferences::GetInstance()->DefaultDownloadFolder};
    std::vector<MovieListEntry> found;
    double inVain = 0;
    for (const MovieIndex movie : movies) {
        const std::optional<MovieListEntry> item = FindItem(movie);
        if (!item || !item->fullPathFileName.empty() || (item->hash.empty() && !item->adoptFileHash))
            continue;
        const std::set<std::string>& searched = inVain < patience ? folders : downloads;
        WaitForDisk(
            [&] { return search.SelectFoldersFor(*item, searched); }); // one drive may sleep, or be away
        const Stopwatch watch;
        std::vector<MovieListEntry> files = WaitForFilms([&] { return search.Find(*item, searched); });
        if (files.empty())
            inVain += watch.GetElapsedMs();
        std::ranges::move(files, std::back_inserter(found));
    }
    TakeFiles(found);
}

bool MediaLocator::LocateAllMovies(bool mayAsk)
{
    const std::vector<MovieIndex> movies = controller.GetState()->playList.GetPlayList();
    return std::ranges::all_of(movies, [&](MovieIndex movie) {
        const std::optional<MovieListEntry> item = FindItem(movie);
        const bool isFile = item && !item->IsRefFile() && (!item->hash.empty() || item->adoptFileHash);
        return !isFile || (LocateMovie(movie, mayAsk) && (!mayAsk || AskUserForFile(movie)));
    });
}

void MediaLocator::RecallPlaces(const std::vector<MovieIndex>& movies)
{
    const auto recall = [this](MovieListEntry& item) {
        if (item.fullPathFileName.empty())
            search.filmsHere.Recall(item);
    };
    for (const MovieIndex movie : movies)
        controller.GetState()->playList.ChangeEntry(movie, recall, EntryChange::Incidental);
}

void MediaLocator::NoticeLostFiles(const std::function<bool()>& isStopped)
{
    for (const MovieListEntry& item : controller.GetState()->playList.CopyMovies())
        if (!item.fullPathFileName.empty() && !isStopped())
            LocateMovie(item.movieIndex, {}, false); // not found where it was, it is missing
}

static bool IsFileLost(const MovieListEntry& item)
{
    return HasGone(item.fullPathFileName, item.mediaKind == MediaKind_ImageSequence, false) ||
           IsAnotherFile(item);
}

void MediaLocator::ForgetLostFiles(const std::vector<MovieIndex>& movies)
{
    std::vector<MovieListEntry> items;
    for (const MovieIndex movie : movies)
        if (std::optional<MovieListEntry> item = FindItem(movie);
            item && !item->IsRefFile() && !item->fullPathFileName.empty())
            items.push_back(*std::move(item));
    if (items.empty())
        return;
    const auto lost = WaitForDisk([&] { return std::ranges::partition(items, std::not_fn(IsFileLost)); });
    for (const MovieListEntry& item : std::ranges::subrange(items.begin(), lost.begin()))
        comparison.Compare(item.movieIndex);
    if (lost.empty())
        return;
    RunAndWait([&] {
        for (const MovieListEntry& item : lost) {
            const auto forget = [&](MovieListEntry& stored) {
                if (stored.fullPathFileName == item.fullPathFileName)
                    stored.LoseFile();
            };
            controller.GetState()->playList.ChangeEntry(item.movieIndex, forget, EntryChange::Look);
            TellWhetherHere(controller, item.movieIndex);
        }
    });
}

// -- With the user ------------------------------------------------------------------------------------------

/// Whoever passes on a film often renames it. Then only its sound could be another, which the user would
/// hear.
static bool HasSamePictures(const MovieListEntry& item, const MovieListEntry& file)
{
    return file.IsMovie() && item.fullHash.empty() && file.copy.IsSameAs(item.GetContent()) &&
           !MayHideOtherPictures(file);
}

std::optional<MovieListEntry> MediaLocator::AskForFile(const MovieListEntry& item)
{
    ISessionPrompts& prompts = controller.GetView().Prompts();
    std::string folder = Preferences::GetInstance()->LastDirectory;
    const std::string path = prompts.AskForMovieFile(item, folder);
    if (path.empty())
        return {};
    Preferences::GetInstance()->LastDirectory = folder;
    MovieListEntry chosen = item;
    chosen.AcceptCopy(ReadContent(path));
    if (!chosen.copy.IsSameAs(item.GetContent()))
        chosen.totalFrames = 0; // another image sequence may be shorter
    if (!search.Probe(chosen, path)) {
        prompts.ShowAddMediaFeedback({}, {GetFileNameFromPath(path)});
        return {};
    }
    const bool isKnown = item.hash.empty() || HasSamePictures(item, chosen) ||
                         search.HasContentOf(item, path, chosen.copy.hash);
    if (isKnown)
        return chosen;
    if (chosen.mediaKind == MediaKind_ImageSequence) // by its first frame it may pass for everybody's
        chosen.copy.frames = WaitForFilms([&] {
            return MeasureFrames(path, chosen.totalFrames, Worker::IsCallerStopped).value_or(FramesSize());
        });
    return AskAboutContent(item, chosen);
}

/// Only the user knows whether it is a proxy, or has been rendered again on a shared disk that has another
/// path here.
std::optional<MovieListEntry> MediaLocator::AskAboutContent(const MovieListEntry& item,
                                                            const MovieListEntry& chosen)
{
    const std::string& path = chosen.fullPathFileName;
    // The former one may have been downloaded again since, which makes its file the newer one.
    const bool isOlder = item.age.written != 0 && chosen.copy.age.IsBefore(item.age);
    const bool isNewer = !isOlder && !item.HadContent(chosen.copy);
    // Nobody else wants a proxy. If one has become everybody's film all the same, the whole one may follow
    // it.
    const int width = item.remoteInfo.width;
    const bool isWanted = chosen.width == width || width == 0 ? isNewer : chosen.width > width;
    const bool mayBeNew = isWanted && IsNamedFor(item.fileName, GetFileNameFromPath(path)) &&
                          !chosen.isCutOff && MayChangePlaylist(*controller.GetState());
    const DifferentContent answer =
        controller.GetView().Prompts().ConfirmDifferentContent(item, false, mayBeNew);
    if (answer == DifferentContent::Refused)
        return {};
    const std::optional<MovieListEntry> now = FindItem(item.movieIndex);
    const bool isAsBefore = now && now->LacksMedia() && now->GetContent().IsSameAs(item.GetContent());
    if (answer == DifferentContent::OnlyForThisUser || !isAsBefore)
        return chosen;
    renderings.Expect(item.movieIndex, path);
    return search.FindAtItsPlace(*FindItem(item.movieIndex));
}

bool MediaLocator::AskUserForFile(MovieIndex movie)
{
    std::optional<MovieListEntry> item = FindItem(movie);
    if (!item || !item->LacksMedia())
        return item.has_value();
    if (item->hash.empty() && !item->adoptFileHash)
        return false;
    item->LoseFile();
    const std::optional<MovieListEntry> chosen = AskForFile(*item);
    return chosen && TakeFile(*chosen);
}

void MediaLocator::UnlocateMovie(MovieIndex movie)
{
    SessionState& state = *controller.GetState();
    const std::optional<MovieListEntry> item = FindItem(movie);
    if (!item)
        return;
    const bool isLinkedToCurrent =
        state.playList.GetLinkedEntry(state.currentMovieIndex)->movieIndex == movie;
    const bool hadFile = !item->fullPathFileName.empty(), isSharedChange = MayChangePlaylist(state);
    if (hadFile && isSharedChange)
        controller.GetOperations().UnlinkMoviesLinkedTo(movie);
    if (hadFile)
        search.filmsHere.Forget(*item);
    const auto forget = [&](MovieListEntry& stored) {
        stored.exportedFilePath = std::exchange(stored.fullPathFileName, "");
        stored.searchForFile = false;
        if (!isLinkedToCurrent)
            stored.mediaKind = MediaKind_Unknown;
        stored.usersWhoHaveLocatedThis.erase(state.ownUserId.Copy());
    };
    state.playList.ChangeEntry(movie, forget, EntryChange::Look);
    controller.GetSender().SendMovieUnlocated(controller.GetSessionAddress(), movie);
    if (hadFile && isLinkedToCurrent && !isSharedChange)
        controller.GetOperations().ReloadCurrentMovie(); // without it; the others go on comparing
}

// -- Files that are given -----------------------------------------------------------------------------------

bool MediaLocator::GiveFile(MovieIndex movie, const std::string& path)
{
    const std::optional<MovieListEntry> item = FindItem(movie);
    return item && TakeIfPlayable(*item, path);
}

int MediaLocator::LocateMoviesByHash(const std::vector<std::string>& paths,
                                     const std::function<bool()>& isStopped)
{
    NoticeLostFiles(isStopped);
    int count = 0;
    FolderWalk walk;
    walk.isStopped = [&] { return isStopped() || controller.GetState()->AllMoviesLocated(); };
    walk.enterFolder = [](const std::string&) { return true; };
    walk.visitFile = [&](const std::string& path) {
        const std::optional<std::string> fingerprint = ReadUnlessSilent(
            {path}, [path] { return ComputeFileFingerprint(path); }, walk.isStopped);
        count += LocateByHash(path, fingerprint.value_or(""));
    };
    walk.Run(paths);
    return count;
}

int MediaLocator::LocateByHash(const std::string& path, const std::string& fingerprint)
{
    int count = 0;
    for (const MovieListEntry& item : search.CollectMissingItemsOf(path, fingerprint))
        count += TakeIfPlayable(item, path);
    return count;
}

bool MediaLocator::TakeIfPlayable(MovieListEntry item, const std::string& path)
{
    if (!item.fullPathFileName.empty())
        return false;
    item.AcceptCopy(ReadContent(path));
    return search.Probe(item, path) && TakeFile(item);
}

std::vector<std::string> MediaLocator::OfferFile(const std::string& path, const std::string& fingerprint)
{
    std::vector<std::string> located;
    for (const MovieListEntry& item : search.CollectMissingItemsOf(path, fingerprint))
        if (item.searchForFile && TakeIfPlayable(item, path))
            located.push_back(item.fileName);
    return located;
}

std::vector<std::string> MediaLocator::OfferSmallerCopies(const std::vector<std::string>& paths,
                                                          const std::function<bool()>& isStopped)
{
    std::vector<std::string> located;
    std::map<std::string, std::vector<std::string>> named; // there may be very many of both
    for (const std::string& path : paths)
        named[ComposeText(GetFileNameFromPath(path))].push_back(path);
    std::map<std::string, Namesakes> namesakes;
    for (const MovieIndex movie : controller.GetState()->playList.GetPlayList()) {
        std::optional<MovieListEntry> item = FindItem(movie);
        const bool isSought = !isStopped() && item && item->LacksMedia() && item->searchForFile &&
                              (!item->hash.empty() || item->adoptFileHash);
        if (!isSought)
            continue;
        const auto [known, isFirst] = namesakes.try_emplace(item->fileName);
        if (isFirst)
            known->second = search.CollectNamesakes(*item, named[ComposeText(LocalFileName(item->fileName))]);
        const bool hasFormer = !item->fullPathFileName.empty();
        item->LoseFile();
        const std::optional<MovieListEntry> found = search.FindSmallerCopy(*item, known->second);
        if (found && (found->HasAcceptedCopy() || !hasFormer) && TakeFile(*found))
            located.push_back(item->fileName);
    }
    return located;
}

bool MediaLocator::IsNamedLikeMissing(const std::string& path) const
{
    const OrderedMovieList& playList = controller.GetState()->playList;
    const std::string name = GetFileNameFromPath(path);
    return std::ranges::any_of(playList.GetPlayList(), [&](MovieIndex movie) {
        const LockedEntry item = playList.GetLockedEntry(movie);
        return item && item->LacksMedia() &&
               (item->transferAccount->randomNames || IsNamedFor(item->fileName, name));
    });
}

// -- Taking what was found ----------------------------------------------------------------------------------

/// Whoever has announced the item had no file of it, and since then nobody has told its size and rate. Before
/// the announcement has come, only its author can know that. The figures of differing pictures are not
/// theirs.
static bool LacksFigures(const MovieListEntry& item)
{
    const RemoteMovieInfo& told = item.remoteInfo;
    return told.height == 0 && !item.HasDifferingMedia() &&
           (item.addedLocally || (told.movieIndex == item.movieIndex && item.HasSharedMedia()));
}

/// The names that lead to the path's disk: "P:", "/mnt/films", "//server/films".
static std::vector<std::string> GetDisk(const std::string& path)
{
    std::vector<std::string> names = SplitStringOnAny(path, "/\\");
    const size_t count = !names.empty() && names.front().ends_with(':') ? 1 : 2;
    names.resize(std::min(names.size(), count));
    return names;
}

/// The file has another place on the disk where everybody looked for it. One on another disk may be this
/// user's copy, while the others still have theirs. As long as the film of whoever has brought it was
/// missing, a colleague may have told the place of such a copy.
static bool WasMoved(const MovieListEntry& former, const MovieListEntry& item)
{
    const std::string &told = former.remoteInfo.fullPathFileName, &path = item.fullPathFileName;
    const std::string& before = former.GetLastPath();
    const bool wasTold = !told.empty() && (told == before || item.addedLocally);
    return wasTold && told != path && GetDisk(before) == GetDisk(path) && item.HasSharedMedia();
}

bool MediaLocator::TakeFiles(const std::vector<MovieListEntry>& found)
{
    bool areTaken = false;
    RunAndWait([&, session = controller.weak_from_this()] {
        const std::shared_ptr<SessionController> open = session.lock();
        if (!open) // it has ended while a worker looked at the files
            return;
        const LineBatch batch(controller.GetSender());
        std::vector<MovieListEntry> replaced, items;
        areTaken = true;
        for (const MovieListEntry& file : found) {
            areTaken &= Take(file, replaced);
            items.push_back(open->GetState()->playList.GetEntry(file.movieIndex));
        }
        search.filmsHere.Remember(items); // now: nobody knows how the session will end
        std::ranges::sort(replaced, {}, &MovieListEntry::movieIndex); // of two alike, links mean the first
        renderings.Tell(replaced);
    });
    return areTaken;
}

/// While a worker looked for its file, the item may have left the session or found another one, and everybody
/// may have got other media: then its former pictures will not do.
static bool IsStillWanted(const MovieListEntry& item, const MovieListEntry& found)
{
    const MediaContent now = item.GetContent();
    return item.registrationSerial == found.registrationSerial &&
           item.GetLastPath() == found.missingFilePath &&
           (now.hash.empty() || now.IsSameAs(found.GetContent()) || now.IsSameAs(found.copy));
}

/// Those that had its file for their name are missing again, also on the screen.
void MediaLocator::ForgetMistaken(const MovieListEntry& taken)
{
    SessionState& state = *controller.GetState();
    const auto forget = [](MovieListEntry& item) {
        item.fullPathFileName.clear();
        item.copy = {};
    };
    for (const MovieIndex movie : search.FindMistaken(taken)) {
        search.filmsHere.Forget(state.playList.GetEntry(movie));
        state.playList.ChangeEntry(movie, forget, EntryChange::Look);
        TellWhetherHere(controller, movie);
        if (movie == state.currentMovieIndex)
            controller.GetOperations().RefreshAnnotationViews();
    }
}

/// `replaced` gets the item as it was if this is a new rendering for everybody.
bool MediaLocator::Take(const MovieListEntry& found, std::vector<MovieListEntry>& replaced)
{
    SessionState& state = *controller.GetState();
    const MovieIndex movie = found.movieIndex;
    bool isNew = false, isRenderedAgain = false;
    MovieListEntry former, item;
    const auto take = [&](MovieListEntry& stored) {
        isNew = IsStillWanted(stored, found);
        if (!isNew)
            return;
        former = stored;
        const bool wasShown = movie == state.currentMovieIndex || stored.lastDisplayedFrame != 0;
        if (stored.mediaKind == MediaKind_Unknown && !wasShown)
            stored.lastDisplayedFrame = found.lastDisplayedFrame;
        isRenderedAgain = BecomeFound(stored, found, MayChangePlaylist(state));
        if (stored.hash.empty())
            stored.SetContent(found.copy);
        stored.UpdateSequenceCrc();
        item = stored;
    };
    const bool isTaken = state.playList.ChangeEntry(movie, take, EntryChange::Look);
    if (!isNew)
        return isTaken;
    TellWhetherHere(controller, movie);
    ForgetMistaken(item);
    SessionSender& sender = controller.GetSender();
    const std::string& room = controller.GetSessionAddress();
    const bool hasNewHash = former.hash.empty() && !item.hash.empty();
    if (hasNewHash) { // nobody has known the media before
        sender.SendMovieHash(room, movie, item.hash, item.fullHash);
        KeepSequenceMembers(controller, {former});
    }
    if (hasNewHash || LacksFigures(item))
        sender.SendMovieInfoV21(room, movie, item);
    else if (WasMoved(former, item))
        sender.SendMoviePlace(room, item, item.fullPathFileName);
    if (isRenderedAgain)
        replaced.push_back(former);
    if (isRenderedAgain && item.mediaKind == MediaKind_ImageSequence)
        comparison.CompareBroughtFrames(movie);
    else
        comparison.CompareWhenSeen(movie);
    if (item.HasSharedMedia())
        returned.TakeBeside(GetKnownPlace(former), item.fullPathFileName);
    // What lies where the others have it is found there anyway, and would push out the user's own
    // folders.
    if (!item.IsRefFile() && item.fullPathFileName != item.remoteInfo.fullPathFileName)
        Preferences::GetInstance().RememberMediaFolder(item.fullPathFileName, false);
    const bool isReplaced = controller.GetView().IsMediaOpen(); // the item had no file until now
    RunLater([session = controller.weak_from_this(), movie, isReplaced] {
        if (const std::shared_ptr<SessionController> open = session.lock())
            ShowArrivedFile(*open, movie, isReplaced);
    });
    return isTaken;
}

bool MediaLocator::TakeMatch(const FileMatch& match)
{
    bool isTrue = true; // also at the end of the program, when nothing runs any more
    RunAndWait([&] {
        isTrue = matching.IsStillTrue(match);
        if (!isTrue)
            return;
        const std::optional<MovieListEntry> item = FindItem(match.movieIndex);
        // A colleague has brought it as it was before it was rendered again. This user has the new one.
        const bool isNewHere = item &&
                               (item->fullPathFileName != match.file.path || item->HasDifferingMedia()) &&
                               match.file.saved.HasSharedMedia() && // and no proxy of it
                               match.file.saved.HadContent(item->GetContent());
        if (isNewHere)
            renderings.Expect(match.movieIndex, match.file.path);
        else
            std::ranges::for_each(match.found, [this](const MovieListEntry& found) { TakeCompared(found); });
        if (isNewHere ||
            match.isRenderedAgain) // when the file has joined its item, so that nobody else owns it
            RunLater([this, movie = match.movieIndex, session = controller.weak_from_this()] {
                if (const std::shared_ptr<SessionController> open = session.lock())
                    searches.Locate(movie);
            });
    });
    return isTrue;
}

/// Its file has gone, or it has one now, or its hash is known.
void MediaLocator::TakeCompared(const MovieListEntry& found)
{
    const MovieIndex movie = found.movieIndex;
    const MovieListEntry known = controller.GetState()->playList.GetEntry(movie);
    const bool isLost = !known.fullPathFileName.empty() && known.fullPathFileName != found.fullPathFileName;
    const bool hasNewHash = known.fullHash.empty() && !found.fullHash.empty();
    const auto change = [&](MovieListEntry& item) {
        if (isLost)
            item.LoseFile();
        if (hasNewHash)
            item.fullHash = found.fullHash;
    };
    if (isLost || hasNewHash)
        controller.GetState()->playList.ChangeEntry(movie, change, EntryChange::Look);
    if (isLost)
        TellWhetherHere(controller, movie);
    if (hasNewHash)
        controller.GetSender().SendMovieHash(controller.GetSessionAddress(), movie, known.hash,
                                             found.fullHash);
    if (!found.fullPathFileName.empty())
        TakeFile(found);
}
