#include "common/operations/MediaLocator.h"

#include "common/foundations/AppPaths.h"
#include "common/foundations/ComposeText.h"
#include "common/foundations/DiskWait.h"
#include "common/foundations/Encodings.h"
#include "common/foundations/Files.h"
#include "common/foundations/FilmsFirst.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/Log.h"
#include "common/foundations/NumberedNames.h"
#include "common/foundations/SilentDisks.h"
#include "common/foundations/Text.h"
#include "common/foundations/Timing.h"
#include "common/operations/FolderWalk.h"
#include "common/operations/ISessionPrompts.h"
#include "common/operations/ISessionView.h"
#include "common/operations/MediaFiles.h"
#include "common/operations/MediaOnDisk.h"
#include "common/operations/NewItem.h"
#include "common/operations/RenderedAgain.h"
#include "common/operations/Rights.h"
#include "common/operations/SameMedia.h"
#include "common/operations/SequenceMembers.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionMedia.h"
#include "common/operations/SessionOperations.h"
#include "common/preferences/Preferences.h"
#include "common/protocol/SessionSender.h"
#include "common/session/IMediaProbe.h"
#include "common/session/WholeFileHashes.h"
#include "common/transfer/FileTransferAccount.h"

#include <algorithm>
#include <filesystem>
#include <future>
#include <iterator>
#include <utility>

std::optional<MovieListEntry> MediaLocator::FindItem(MovieIndex movie) const
{
    const LockedEntry item = controller.GetState()->playList.GetLockedEntry(movie);
    return item ? std::optional(*item) : std::nullopt;
}

// -- Looking for a file -------------------------------------------------------------------------------------

/// Makes the item one with that file, if the file can be played.
bool MediaLocator::Probe(MovieListEntry& item, const std::string& path) const
{
    MediaInfo info;
    item.mediaKind = MediaKind_Unknown; // what is known is that of another file
    if (!item.GetMediaInfo(controller.GetServices().probe, path, info))
        return false;
    item.fullPathFileName = path;
    return true;
}

void MediaLocator::TakeProbedFile(MovieListEntry& item, const MovieListEntry& probed)
{
    // Of a shot some have the EXR frames and others a film, whose numbers mean other colours.
    const bool isChosen = HasChosenColourSpace(item);
    item.fullPathFileName = probed.fullPathFileName;
    item.missingFilePath.clear();
    item.mediaKind = probed.mediaKind;
    item.width = probed.width;
    item.height = probed.height;
    item.totalFrames = probed.totalFrames;
    item.probedFrameCount = probed.probedFrameCount;
    item.frameDuration = probed.frameDuration;
    item.duration = probed.duration;
    item.durationScale = probed.durationScale;
    item.framesPerSecond = probed.framesPerSecond;
    item.fileSize = probed.fileSize;
    item.codecName = probed.codecName;
    item.startTimecode = probed.startTimecode;
    item.hasEvenSound = probed.hasEvenSound;
    item.isCutOff = probed.isCutOff;
    item.frameTimes = probed.frameTimes;
    item.thumbnailPath = probed.thumbnailPath;
    if (item.inFrame == -1 && item.outFrame == -1 && probed.outFrame != -1) {
        item.inFrame = probed.inFrame;
        item.outFrame = std::max(probed.outFrame, item.GetWholeFrameCount() - 1);
    }
    item.ClampPlayRange();
    if (!isChosen)
        item.ocioColourSpace = item.GetColourSpaceOfFile();
}

/// Among files with one fingerprint the one that the others have, as far as that is known.
static MovieListEntry ChooseByWholeFile(std::vector<MovieListEntry> found)
{
    const std::string fullHash = found.front().fullHash;
    if (found.size() > 1 && !fullHash.empty())
        for (const MovieListEntry& file : found)
            if (GetWholeFileHash(file.fullPathFileName) == fullHash)
                return file;
    return found.front();
}

/// How a film is compressed says what its fingerprint is worth. The others tell only that of its pictures,
/// and the file that of its sound, too.
void MediaLocator::ReadCompression(MovieListEntry& file, const MovieListEntry& missing) const
{
    const std::string path = file.fullPathFileName;
    if (file.codecName.empty() && !HasPictureExtension(path) &&
        !IsNamedFor(missing.fileName, GetFileNameFromPath(path)))
        Probe(file, path);
}

/// For a missing item and a file with its fingerprint.
bool MediaLocator::IsFileOf(MovieListEntry item, const std::string& path) const
{
    MovieListEntry file;
    file.SetFullPath(path);
    ReadCompression(file, item);
    return IsSameMedia(item, file) && !IsFileOfAnother(item, file);
}

/// Versions of a shot often have the same name and the same first frame, and the uncompressed boards of
/// several scenes the same name, size and borders. Unless the others have told the hash of a whole board,
/// only the place of the files tells them apart. Nobody would notice that somebody sees another one than
/// everybody else.
bool MediaLocator::IsFileOfAnother(const MovieListEntry& item, MovieListEntry& file) const
{
    const std::string path = file.fullPathFileName;
    if (!HasPictureExtension(path))
        return false;
    if (!item.fullHash.empty() && !BeginsImageSequence(path, CountKnownFrames(item)) &&
        GetWholeFileHash(path) == item.fullHash)
        return false;
    auto others = controller.GetState()->playList.CollectEntriesWithHash(item.hash);
    return std::ranges::any_of(others, [&](auto& each) {
        auto& [movie, other] = each;
        if (movie == item.movieIndex || GetKnownPlace(other) == GetKnownPlace(item))
            return false;
        return other.fullPathFileName.empty() ? CountKnownNames(other, path) >= CountKnownNames(item, path)
                                              : IsSameMedia(other, file);
    });
}

/// Those in the folder that may be the item's. The others may have told of a file that was renamed. Downloads
/// and what is saved from mails are numbered when another file has their name, here as well as there. But
/// "shot (2).mov" may also be another shot: without its content, only the exact name tells.
static std::vector<std::string> ListFilesFor(const std::string& itemName, const std::string& told,
                                             const std::string& folder, bool byContent)
{
    std::vector<std::string> paths;
    const auto take = [&](const std::string& path) {
        const bool isThere = !path.empty() && FileExists(path);
        if (isThere && std::ranges::count(paths, path) == 0)
            paths.push_back(path);
        return isThere;
    };
    const auto find = [&](const std::string& name) {
        return FindPathOnDisk(JoinPath(folder, LocalFileName(name)));
    };
    const std::string exact = find(itemName);
    take(exact);
    if (GetParentDirectory(told) == folder)
        take(told);
    if (!byContent)
        return paths;
    std::vector<std::string> firsts = {exact};
    if (const std::string name = WithoutNumber(itemName); name != itemName)
        firsts.push_back(find(name));
    constexpr int mostMissing = 2; // the first ones may have been deleted
    for (const std::string& path : firsts) {
        take(path);
        const std::string parent = GetParentDirectory(path), name = GetFileNameFromPath(path);
        for (int number = 1, missing = 0; missing < mostMissing; ++number)
            missing = take(JoinPath(parent, AddNumber(name, number))) ? 0 : missing + 1;
    }
    return paths;
}

/// The fingerprint of the media in a download of an encrypted session, which rests enciphered.
std::string MediaLocator::ReadDecipheredFingerprint(const std::string& path) const
{
    const EncryptionKeys keys = controller.GetState()->encryptionKeys.Copy();
    return keys.cipherKey.empty() ? "" : ReadFingerprint(path, keys);
}

bool MediaLocator::HasContentOf(const MovieListEntry& item, const std::string& path,
                                const std::string& fingerprint) const
{
    return !item.hash.empty() && (fingerprint == item.hash || ReadDecipheredFingerprint(path) == item.hash) &&
           IsFileOf(item, path);
}

std::vector<MovieListEntry> MediaLocator::CollectMissingItemsOf(const std::string& path,
                                                                const std::string& fingerprint) const
{
    if (fingerprint.empty()) // it cannot be read
        return {};
    std::set<std::string> hashes = {fingerprint, ReadDecipheredFingerprint(path)};
    hashes.erase("");
    std::vector<MovieListEntry> items;
    for (const std::string& hash : hashes)
        for (const auto& [movie, item] : controller.GetState()->playList.CollectEntriesWithHash(hash))
            if (item.fullPathFileName.empty() && IsFileOf(item, path))
                items.push_back(item);
    return items;
}

/// With the item's name in one of the folders, and with its content. A user who has other versions of the
/// same media may prefer the name and the shape of the picture to the content.
std::optional<MovieListEntry> MediaLocator::FindFile(const MovieListEntry& item,
                                                     const std::set<std::string>& folders)
{
    const bool byShape = Preferences::GetInstance()->UseFileNameForSearching;
    const FileTransferAccount& account = *item.transferAccount;
    const bool byContent = !byShape || (account.hostsMedia && !account.url.IsEmpty());
    std::vector<MovieListEntry> found;
    const auto tryFile = [&](const std::string& path) {
        const std::string fingerprint = ReadFingerprint(path);
        if (byContent && !HasContentOf(item, path, fingerprint))
            return;
        MovieListEntry file = item;
        file.copy = {ReadContent(path)};
        if (!Probe(file, path) || (byShape && !HasAnnouncedShape(file)))
            return;
        found.push_back(std::move(file));
    };
    for (const std::string& folder : folders) {
        const auto list = [name = item.fileName, told = item.remoteInfo.fullPathFileName, folder, byContent] {
            return ListFilesFor(name, told, folder, byContent);
        };
        std::vector<std::string> paths =
            ReadUnlessSilent({folder}, list).value_or(std::vector<std::string>());
        if (!byContent && paths.size() > 1)
            paths.resize(1);
        std::ranges::for_each(paths, tryFile);
    }
    if (found.empty())
        return {};
    std::ranges::stable_sort(found, std::greater(), [&](const MovieListEntry& file) {
        return CountKnownNames(item, file.fullPathFileName);
    });
    return byContent ? ChooseByWholeFile(std::move(found)) : found.front();
}

/// What lies at the item's place now is the film of another item, whose own place is empty: the user has
/// moved or written that one over a former cut. Only its sound could still be another. When all shots of a
/// reel have moved on by one number, each place has a film, which is the new one there.
std::optional<MovieListEntry> MediaLocator::FindOtherOwner(const MovieListEntry& item,
                                                           const std::string& path,
                                                           const MediaContent& content) const
{
    const auto isFree = [&](const MovieListEntry& other) {
        const std::string places[] = {other.fullPathFileName, other.missingFilePath,
                                      other.remoteInfo.fullPathFileName};
        const auto place = std::ranges::find_if_not(places, &std::string::empty);
        return place == std::end(places) || *place == path || HasGone(*place, false, false);
    };
    for (const auto& [movie, other] : controller.GetState()->playList.CollectEntriesWithHash(content.hash))
        if (movie != item.movieIndex && other.GetContent().IsSameAs(content) &&
            !MayHideOtherPictures(other) && isFree(other))
            return other;
    return {};
}

static bool IsRenderedAgain(const MovieListEntry& item, const MediaContent& content)
{
    return !content.IsSameAs(item.copy) && !content.IsSameAs(item.GetContent());
}

/// The item has only taken the place of another one, which its film was moved over. What is rendered there
/// next is the other one's.
bool MediaLocator::IsPlaceOfAnother(const MovieListEntry& item, const std::string& path) const
{
    const std::string name = GetFileNameFromPath(path);
    if (IsNamedFor(item.fileName, name))
        return false;
    const OrderedMovieList& playList = controller.GetState()->playList;
    return std::ranges::any_of(playList.GetPlayList(), [&](MovieIndex movie) {
        const LockedEntry other = playList.GetLockedEntry(movie);
        return other && movie != item.movieIndex && IsNamedFor(other->fileName, name) &&
               (other->missingFilePath == path || other->fullPathFileName == path ||
                other->remoteInfo.fullPathFileName == path);
    });
}

/// The one that the item had before its disk went away, or what was rendered again to its place. The user may
/// have chosen it, with another name and content than the others have. An older one is no new rendering: its
/// disk has not got the known one yet, or a backup lies there.
///
/// The film of another item may have been moved there. That one takes it: nobody would look for it under this
/// name.
std::optional<MovieListEntry> MediaLocator::FindFormerFile(const MovieListEntry& item)
{
    const std::string& path = item.missingFilePath;
    const MediaContent content = ReadContent(path);
    if (content.hash.empty())
        return {};
    if (!IsRenderedAgain(item, content))
        return ProbeAtItsPlace(item, content);
    if (std::optional<MovieListEntry> owner = FindOtherOwner(item, path, content)) {
        if (owner->fullPathFileName != path && owner->searchForFile && Probe(*owner, path)) {
            owner->copy = {content};
            RunLater([this, owner, session = controller.weak_from_this()] {
                if (const std::shared_ptr<SessionController> open = session.lock()) {
                    ForgetLostFiles({owner->movieIndex});
                    TakeFile(*owner);
                }
            });
        }
        return {};
    }
    const bool mayBeTaken = !item.copy.hash.empty() && !content.age.IsBefore(item.copy.age) &&
                            !IsPlaceOfAnother(item, path) && !IsBeingWritten(path);
    return mayBeTaken ? ProbeAtItsPlace(item, content) : std::nullopt;
}

std::optional<MovieListEntry> MediaLocator::ProbeAtItsPlace(const MovieListEntry& item,
                                                            const MediaContent& content) const
{
    const std::string& path = item.missingFilePath;
    const bool isNew = IsRenderedAgain(item, content);
    MovieListEntry file = item;
    file.copy = {content};
    if (isNew) // an image sequence may have more frames, most of them still to come
        file.remoteInfo.totalFrames =
            item.mediaKind == MediaKind_ImageSequence ? CountSequenceFrames(path, item.totalFrames) : 0;
    if (!Probe(file, path) || (isNew && file.isCutOff)) // nobody knows yet what it will be
        return {};
    return file;
}

bool MediaLocator::HasAnnouncedShape(const MovieListEntry& item) const
{
    const RemoteMovieInfo& announced = item.remoteInfo;
    if (announced.width <= 0 || announced.height <= 0 || announced.totalFrames <= 0)
        return true;
    return item.totalFrames == announced.totalFrames &&
           int64_t(item.width) * announced.height == int64_t(announced.width) * item.height;
}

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
    chosen.copy = {ReadContent(path)};
    if (!chosen.copy.IsSameAs(item.GetContent()))
        chosen.totalFrames = 0; // another image sequence may be shorter
    if (!Probe(chosen, path)) {
        prompts.ShowAddMediaFeedback({}, {GetFileNameFromPath(path)});
        return {};
    }
    const bool isKnown =
        item.hash.empty() || HasSamePictures(item, chosen) || HasContentOf(item, path, chosen.copy.hash);
    return isKnown ? chosen : AskAboutContent(item, chosen);
}

/// Only the user knows whether it is a proxy, or has been rendered again on a shared disk that has another
/// path here.
std::optional<MovieListEntry> MediaLocator::AskAboutContent(const MovieListEntry& item,
                                                            const MovieListEntry& chosen)
{
    const std::string& path = chosen.fullPathFileName;
    // The former one may have been downloaded again since, which makes its file the newer one.
    const bool mayBeNew = IsNamedFor(item.fileName, GetFileNameFromPath(path)) &&
                          !chosen.copy.age.IsBefore(item.age) && !item.HadContent(chosen.copy) &&
                          !chosen.isCutOff && MayChangePlaylist(*controller.GetState());
    const DifferentContent answer =
        controller.GetView().Prompts().ConfirmDifferentContent(item, false, mayBeNew);
    if (answer == DifferentContent::Refused)
        return {};
    const std::optional<MovieListEntry> now = FindItem(item.movieIndex);
    const bool isAsBefore = now && now->LacksMedia() && now->GetContent().IsSameAs(item.GetContent());
    if (answer == DifferentContent::OnlyForThisUser || !isAsBefore)
        return chosen;
    ExpectRendering(item.movieIndex, path);
    return ProbeAtItsPlace(*FindItem(item.movieIndex), chosen.copy);
}

std::set<std::string> MediaLocator::GetUsualFolders() const
{
    std::set<std::string> folders = GetMediaSearchFolders();
    folders.insert(Preferences::GetInstance()->LastDirectory);
    return folders;
}

/// Those that answer, and where the item is known to have been.
std::set<std::string> MediaLocator::SelectFoldersFor(const MovieListEntry& item,
                                                     std::set<std::string> folders)
{
    if (!Preferences::GetInstance()->IgnoreFileOwnerLocation)
        folders.insert(GetParentDirectory(item.remoteInfo.fullPathFileName));
    if (!item.missingFilePath.empty())
        folders.insert(GetParentDirectory(item.missingFilePath));
    for (const std::string& place : foldersHere.Find(GetKnownPlace(item)))
        folders.insert(GetParentDirectory(place));
    return SelectAnsweringFolders(folders);
}

std::optional<MovieListEntry> MediaLocator::SearchFile(const MovieListEntry& item,
                                                       const std::set<std::string>& folders)
{
    const bool isUntold = item.hash.empty() && !item.adoptFileHash; // its author will say what is in it
    if (!item.searchForFile || isUntold)
        return {};
    const std::set<std::string> answering = SelectFoldersFor(item, folders);
    if (answering.contains(GetParentDirectory(item.missingFilePath)))
        if (std::optional<MovieListEntry> file = FindFormerFile(item))
            return file;
    return FindFile(item, answering);
}

MediaLocator::Search MediaLocator::LocateMovieSoon(MovieIndex movie, std::function<void(bool)> ended)
{
    ForgetLostFiles({movie});
    const std::optional<MovieListEntry> item = FindItem(movie);
    if (item && !item->fullPathFileName.empty())
        return Search::Found;
    if (!item || item->hash.empty())
        return LocateMovie(movie, false) ? Search::Found : Search::Missing;
    if (IsLookingFor(*item) && !searches[item->registrationSerial].work->isForSeveral)
        searches[item->registrationSerial].isAskedAgain = true;
    else if (LookFor({*item})) // at once, also while it is looked for with a whole reel
        return FindItem(movie)->fullPathFileName.empty() ? Search::Missing : Search::Found;
    searches[item->registrationSerial].waiting.push_back(std::move(ended));
    return Search::Running;
}

bool MediaLocator::LocateTogether(const std::vector<MovieIndex>& movies)
{
    const OrderedMovieList& playList = controller.GetState()->playList;
    const auto isMissing = [&](MovieIndex movie) {
        return playList.GetLockedEntry(movie)->fullPathFileName.empty();
    };
    const auto isLookedFor = [&](MovieIndex movie) {
        return isMissing(movie) && searches.contains(playList.GetLockedEntry(movie)->registrationSerial);
    };
    if (std::ranges::any_of(movies, isLookedFor))
        return false;
    ForgetLostFiles(movies);
    std::vector<MovieListEntry> missing;
    for (const MovieIndex movie : movies)
        if (isMissing(movie))
            missing.push_back(playList.GetEntry(movie));
    return missing.empty() || (LookFor(missing) && std::ranges::none_of(movies, isMissing));
}

static bool HaveSameMedia(const MovieListEntry& one, const MovieListEntry& other)
{
    return one.hash == other.hash && one.fullHash == other.fullHash;
}

/// False also when more is known of the item than when the search began.
bool MediaLocator::IsLookingFor(const MovieListEntry& item) const
{
    const auto running = searches.find(item.registrationSerial);
    return running != searches.end() && HaveSameMedia(running->second.item, item) &&
           running->second.item.remoteInfo.fullPathFileName == item.remoteInfo.fullPathFileName;
}

/// Looks on a worker, and waits for it only a moment; true when that was enough. The items get their files
/// together.
bool MediaLocator::LookFor(const std::vector<MovieListEntry>& items)
{
    constexpr std::chrono::milliseconds patience(30);
    const bool isAlone = searches.empty();
    const auto work = std::make_shared<SearchWork>();
    work->isForSeveral = items.size() > 1;
    for (const MovieListEntry& item : items) {
        RunningSearch& search = searches[item.registrationSerial]; // who waits for an earlier one goes on
        search.work = work;
        search.item = item;
        search.isAskedAgain = false;
    }
    JobQueue& queue = items.size() > 1 ? searchingForMany : searching;
    queue.Add([=, this, folders = GetUsualFolders(), session = controller.weak_from_this()] {
        for (const MovieListEntry& item : items)
            try {
                if (std::optional<MovieListEntry> file =
                        session.expired() ? std::nullopt : SearchFile(item, folders))
                    work->found[item.registrationSerial] = *std::move(file);
            } catch (...) {
                LogException("Looking for a file");
            }
        work->ended.set_value();
        RunLater([this, session, work] {
            if (const std::shared_ptr<SessionController> open = session.lock())
                EndSearch(work);
        });
    });
    if (!isAlone || work->ended.get_future().wait_for(patience) != std::future_status::ready)
        return false;
    EndSearch(work);
    return true;
}

/// The former pictures will not do for what was rendered again meanwhile. And a file may have come when the
/// search had passed its place.
void MediaLocator::EndSearch(const std::shared_ptr<SearchWork>& work)
{
    std::vector<MovieListEntry> found, again;
    std::vector<RunningSearch> ended;
    for (auto next = searches.begin(); next != searches.end();) {
        const auto each = next++;
        const RunningSearch& search = each->second;
        if (search.work != work)
            continue;
        const auto file = work->found.find(each->first);
        const bool isFound = file != work->found.end();
        if (const std::optional<MovieListEntry> now = FindItem(search.item.movieIndex);
            now && now->registrationSerial == each->first) {
            const bool isDone =
                isFound ? HaveSameMedia(search.item, *now) || file->second.copy.IsSameAs(now->GetContent())
                        : IsLookingFor(*now) && !search.isAskedAgain;
            if (now->fullPathFileName.empty() && !isDone) {
                again.push_back(*now);
                continue;
            }
            if (isFound)
                found.push_back(file->second);
            ended.push_back(search);
        }
        searches.erase(each);
    }
    TakeFiles(found);
    if (!again.empty())
        LookFor(again);
    for (const RunningSearch& search : ended) {
        const std::optional<MovieListEntry> item = FindItem(search.item.movieIndex);
        for (const auto& tell : search.waiting)
            tell(item && !item->fullPathFileName.empty());
    }
}

bool MediaLocator::LocateMovie(MovieIndex movie, bool mayAsk)
{
    return LocateMovie(movie, GetUsualFolders(), mayAsk);
}

bool MediaLocator::LocateMovie(MovieIndex movie, const std::set<std::string>& folders, bool mayAsk)
{
    ForgetLostFiles({movie});
    const std::optional<MovieListEntry> item = FindItem(movie);
    if (!item || !item->fullPathFileName.empty())
        return item.has_value();
    if (item->hash.empty() && !item->adoptFileHash)
        return false;

    if (const std::optional<MovieListEntry> found = WaitForFilms([&] { return SearchFile(*item, folders); }))
        return TakeFile(*found);
    return mayAsk && AskUserForFile(movie);
}

/// On a slow network a hundred folders may take seconds for each film. But a film that is found need not be
/// fetched again, which would take longer.
void MediaLocator::LocateMovies(const std::vector<MovieIndex>& movies, double patience)
{
    const std::set<std::string> folders = GetUsualFolders(),
                                downloads = {Preferences::GetInstance()->DefaultDownloadFolder};
    std::vector<MovieListEntry> found;
    double inVain = 0;
    for (const MovieIndex movie : movies) {
        const std::optional<MovieListEntry> item = FindItem(movie);
        if (!item || !item->fullPathFileName.empty() || (item->hash.empty() && !item->adoptFileHash))
            continue;
        const std::set<std::string>& searched = inVain < patience ? folders : downloads;
        WaitForDisk([&] { return SelectFoldersFor(*item, searched); }); // one drive may sleep, or be away
        const Stopwatch watch;
        if (std::optional<MovieListEntry> file = WaitForFilms([&] { return SearchFile(*item, searched); }))
            found.push_back(std::move(*file));
        else
            inVain += watch.GetElapsedMs();
    }
    TakeFiles(found);
}

bool MediaLocator::AskUserForFile(MovieIndex movie)
{
    std::optional<MovieListEntry> item = FindItem(movie);
    if (!item || !item->LacksMedia())
        return item.has_value();
    if (item->hash.empty() && !item->adoptFileHash)
        return false;
    item->fullPathFileName.clear();
    const std::optional<MovieListEntry> chosen = AskForFile(*item);
    if (!chosen)
        return false;
    const auto forgetFormerFile = [](MovieListEntry& stored) {
        if (stored.LacksMedia())
            stored.fullPathFileName.clear();
    };
    controller.GetState()->playList.ChangeEntry(movie, forgetFormerFile, EntryChange::Look);
    return TakeFile(*chosen);
}

bool MediaLocator::LocateAllMovies(bool mayAsk)
{
    const std::vector<MovieIndex> movies = controller.GetState()->playList.GetPlayList();
    return std::ranges::all_of(movies, [&](MovieIndex movie) {
        const std::optional<MovieListEntry> item = FindItem(movie);
        const bool isFile = item && !item->IsRefFile() && (!item->hash.empty() || item->adoptFileHash);
        return !isFile || LocateMovie(movie, mayAsk);
    });
}

std::set<std::string> MediaLocator::GetMediaSearchFolders() const
{
    const ApplicationPreferences preferences = Preferences::GetInstance().Copy();
    std::set<std::string> folders = {GetResourceFolder(), GetExecutableDirectory(),
                                     preferences.DefaultDownloadFolder};
    for (const std::string& folder : preferences.SavedSearchDir)
        folders.insert(folder);
    OrderedMovieList& playList = controller.GetState()->playList;
    const PlaylistLockHandle lock = playList.GetLock();
    for (const MovieIndex movie : playList.GetPlayList())
        if (const LockedEntry item = playList.GetLockedEntry(movie))
            folders.insert(GetParentDirectory(item->fullPathFileName));
    folders.erase("");
    return folders;
}

// -- Taking a file ------------------------------------------------------------------------------------------

/// Whoever has announced the item had no file of it, and since then nobody has told its size and rate. Before
/// the announcement has come, only its author can know that. The figures of differing pictures are not
/// theirs.
static bool LacksFigures(const MovieListEntry& item)
{
    const RemoteMovieInfo& told = item.remoteInfo;
    return told.width == 0 && !item.HasDifferingMedia() &&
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

/// The file has another place on the disk where everybody looks for it. One on another disk may be this
/// user's copy, while the others still have theirs.
static bool WasMoved(const MovieListEntry& former, const MovieListEntry& item)
{
    const std::string &told = former.remoteInfo.fullPathFileName, &path = item.fullPathFileName;
    return !told.empty() && told == former.missingFilePath && told != path &&
           GetDisk(told) == GetDisk(path) && item.HasSharedMedia();
}

bool MediaLocator::TakeFile(const MovieListEntry& found)
{
    return TakeFiles({found});
}

bool MediaLocator::TakeFiles(const std::vector<MovieListEntry>& found)
{
    bool areTaken = false;
    RunAndWait([&, session = controller.weak_from_this()] {
        const std::shared_ptr<SessionController> open = session.lock();
        if (!open) // it has ended while a worker looked at the files
            return;
        const LineBatch batch(controller.GetSender());
        std::vector<MovieListEntry> replaced;
        areTaken = true;
        for (const MovieListEntry& file : found)
            areTaken &= Take(file, replaced);
        std::ranges::sort(replaced, {}, &MovieListEntry::movieIndex); // of two alike, links mean the first
        TellRenderings(controller, replaced);
    });
    return areTaken;
}

/// Between looking and taking the item may have found a file or left the session. `replaced` gets the item as
/// it was if this is a new rendering for everybody.
bool MediaLocator::Take(const MovieListEntry& found, std::vector<MovieListEntry>& replaced)
{
    SessionState& state = *controller.GetState();
    const MovieIndex movie = found.movieIndex;
    const std::string ownUserId = state.ownUserId.Copy();
    bool isNew = false, hasNewHash = false, isRenderedAgain = false;
    MovieListEntry former, item;
    const auto take = [&](MovieListEntry& stored) {
        isNew = stored.fullPathFileName.empty() && stored.registrationSerial == found.registrationSerial;
        if (!isNew)
            return;
        former = stored;
        const bool isAtItsPlace = found.fullPathFileName == stored.missingFilePath;
        const bool isNewRendering =
            isAtItsPlace && stored.HasSharedMedia() && !found.copy.IsSameAs(stored.GetContent());
        const bool isNewByName =
            Preferences::GetInstance()->UseFileNameForSearching && !found.copy.IsSameAs(stored.copy);
        const bool hasDiffered = isAtItsPlace && stored.copy.differsUnasked && !isNewByName;
        isRenderedAgain = isNewRendering && !found.isCutOff && MayChangePlaylist(state);
        if (isRenderedAgain)
            BecomeRendering(stored, found);
        TakeProbedFile(stored, found);
        stored.copy = found.copy;
        stored.copy.differsUnasked = isNewRendering || hasDiffered || found.copy.differsUnasked;
        stored.searchForFile = true;
        hasNewHash = stored.hash.empty() && !found.copy.hash.empty();
        if (hasNewHash)
            stored.SetContent(found.copy);
        stored.UpdateSequenceCrc();
        if (!stored.HasDifferingMedia())
            stored.usersWhoHaveLocatedThis.insert(ownUserId);
        item = stored;
    };
    const bool isTaken = state.playList.ChangeEntry(movie, take, EntryChange::Look);
    if (!isNew)
        return isTaken;
    SessionSender& sender = controller.GetSender();
    const std::string& room = controller.GetSessionAddress();
    if (!item.HasDifferingMedia())
        sender.SendMovieLocated(room, movie);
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
    comparison.CompareWhenSeen(movie);
    if (item.HasSharedMedia())
        LookBeside(GetKnownPlace(former), item.fullPathFileName);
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

bool MediaLocator::GiveFile(MovieIndex movie, const std::string& path)
{
    const std::optional<MovieListEntry> item = FindItem(movie);
    return item && TakeIfPlayable(*item, path, false);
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

void MediaLocator::WithdrawMissingFile(MovieIndex movie)
{
    SessionState& state = *controller.GetState();
    const std::string ownUserId = state.ownUserId.Copy();
    bool isCountedOn = false;
    const auto withdraw = [&](MovieListEntry& item) {
        isCountedOn = item.fullPathFileName.empty() && item.usersWhoHaveLocatedThis.erase(ownUserId) > 0;
    };
    state.playList.ChangeEntry(movie, withdraw, EntryChange::Incidental);
    if (isCountedOn)
        controller.GetSender().SendMovieUnlocated(controller.GetSessionAddress(), movie);
}

/// Its content is not the one that was looked at. False also for a file that cannot be read in time.
static bool IsAnotherFile(const MovieListEntry& item)
{
    if (item.copy.hash.empty() || item.IsRefFile())
        return false;
    const MediaContent content = ReadContent(item.fullPathFileName);
    return !content.hash.empty() && !content.IsSameAs(item.copy);
}

static bool IsFileLost(const MovieListEntry& item)
{
    return HasGone(item.fullPathFileName, item.mediaKind == MediaKind_ImageSequence, false) ||
           IsAnotherFile(item);
}

/// The files may have gone with their disk since they were found, or been rendered again: then the items are
/// missing, for the others too, until the new ones are found.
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
                    stored.missingFilePath = std::exchange(stored.fullPathFileName, "");
            };
            controller.GetState()->playList.ChangeEntry(item.movieIndex, forget, EntryChange::Look);
            WithdrawMissingFile(item.movieIndex);
        }
    });
}

/// Boards and scans are read whole to be told apart. Whoever joins a session would fetch gigabytes of them
/// over the network.
static bool WaitsUntilShown(const MovieListEntry& item)
{
    return item.missingFilePath.empty() && MayBeUncompressedPicture(item.fileName);
}

void MediaLocator::TakeReturnedFiles(const std::vector<MovieIndex>& movies, bool areShown)
{
    const bool areTold = !Preferences::GetInstance()->IgnoreFileOwnerLocation;
    const OrderedMovieList& playList = controller.GetState()->playList;
    std::vector<MovieIndex> missing;
    for (const MovieIndex movie : movies)
        if (const LockedEntry item = playList.GetLockedEntry(movie);
            item->fullPathFileName.empty() && !SessionOperations::IsTransferRunning(*item) &&
            (areShown || !WaitsUntilShown(*item)) && !IsLookingFor(*item) &&
            !(item->missingFilePath.empty() && (!areTold || item->remoteInfo.fullPathFileName.empty())))
            missing.push_back(movie);
    // Those that were asked for last come first: they may be shown.
    auto waiting = awaited.Lock();
    const size_t before = waiting->size();
    std::erase_if(*waiting, [asked = std::set(missing.begin(), missing.end())](MovieIndex movie) {
        return asked.contains(movie);
    });
    waiting->insert(waiting->begin(), missing.begin(), missing.end());
    for (size_t each = before; each < waiting->size(); ++each) // the others have theirs
        returning.Add([this] { LookAtKnownPlace(); });
}

/// What is missing lay beside a file that has another place here, and probably lies beside it here, too:
/// nobody should have to show or locate each film of a copied folder. GUI thread.
void MediaLocator::LookBeside(const std::string& knownPlace, const std::string& path)
{
    const std::optional<std::string> folder = foldersHere.Learn(knownPlace, path);
    if (!folder)
        return;
    const OrderedMovieList& playList = controller.GetState()->playList;
    std::vector<MovieIndex> movies = playList.GetPlayList();
    std::erase_if(movies, [&](MovieIndex movie) {
        const LockedEntry item = playList.GetLockedEntry(movie);
        return !item || !GetKnownPlace(*item).starts_with(*folder);
    });
    TakeReturnedFiles(movies);
}

/// On a worker. Everybody is told of many files at once: a playlist may have thousands.
void MediaLocator::LookAtKnownPlace()
{
    constexpr double pause = 500;
    MovieIndex movie = MovieIndex_Invalid;
    if (auto waiting = awaited.Lock(); !waiting->empty()) {
        movie = waiting->front();
        waiting->pop_front();
    } else {
        return; // it was asked for twice
    }
    const Stopwatch looking;
    try {
        const std::optional<MovieListEntry> item = FindItem(movie);
        if (item && item->fullPathFileName.empty())
            if (std::optional<MovieListEntry> found = SearchFile(*item, {}))
                returned->push_back(*std::move(found));
    } catch (...) {
        LogException("Looking for a file");
    }
    if (sinceReturn.GetElapsedMs() >= pause || awaited->empty()) {
        sinceReturn = {};
        takeReturned.Request();
    }
    GiveWayToFilm(looking.GetElapsedMs());
}

void MediaLocator::TakeReturned()
{
    TakeFiles(std::exchange(*returned.Lock(), {}));
}

void MediaLocator::NoticeNewRenderings()
{
    const std::vector<MovieIndex> movies = controller.GetState()->playList.GetPlayList();
    searchingForMany.Add([this, movies, session = controller.weak_from_this()] {
        TakeNewRenderings(movies);
        for (const MovieIndex movie : movies) {
            const std::optional<MovieListEntry> item = FindItem(movie);
            if (!item || item->fullPathFileName.empty())
                continue;
            if (!IsAnotherFile(*item)) {
                comparison.Compare(movie);
                continue;
            }
            RunLater([this, session, movie] {
                if (const std::shared_ptr<SessionController> open = session.lock())
                    LocateMovieSoon(movie, [](bool) {});
            });
        }
    });
}

void MediaLocator::TakeNewRenderings(const std::vector<MovieIndex>& movies)
{
    const auto find = [&] {
        std::vector<MovieListEntry> found;
        for (const MovieIndex movie : movies) {
            std::optional<MovieListEntry> item = FindItem(movie);
            if (!item || item->fullPathFileName.empty() || !IsAnotherFile(*item))
                continue;
            item->missingFilePath = std::exchange(item->fullPathFileName, "");
            if (std::optional<MovieListEntry> file = SearchFile(*item, {}))
                found.push_back(*std::move(file));
        }
        return found;
    };
    const std::vector<MovieListEntry> found = WaitForDisk(find);
    std::vector<MovieIndex> renewed;
    std::ranges::transform(found, std::back_inserter(renewed), &MovieListEntry::movieIndex);
    RunAndWait([&, session = controller.weak_from_this()] {
        if (const std::shared_ptr<SessionController> open = session.lock()) {
            ForgetLostFiles(renewed);
            TakeFiles(found);
        }
    });
}

void MediaLocator::TakeShownRenderings()
{
    const SessionMedia& media = controller.GetMedia();
    const std::vector<MovieIndex> shown = media.IsCurrentMovieRefFile()
                                              ? media.GetSequenceMovieIndexes()
                                              : std::vector{controller.GetState()->currentMovieIndex.load()};
    (shown.size() > 1 ? searchingForMany : searching).Add([this, shown] {
        TakeNewRenderings(shown);
        for (const MovieIndex movie : shown)
            comparison.Compare(movie);
    });
}

void MediaLocator::ExpectRendering(MovieIndex movie, const std::string& path)
{
    const auto expect = [&](MovieListEntry& item) {
        item.fullPathFileName.clear();
        item.missingFilePath = path;
        item.copy = {item.GetContent()};
        item.searchForFile = true;
    };
    controller.GetState()->playList.ChangeEntry(movie, expect, EntryChange::Incidental);
}

void MediaLocator::FollowRendering(MovieIndex movie)
{
    MovieListEntry item = controller.GetState()->playList.GetEntry(movie);
    item.missingFilePath = std::exchange(item.fullPathFileName, "");
    const MediaContent former = std::exchange(item.copy, {}); // it will not do
    searching.Add([=, this, folders = GetUsualFolders(), session = controller.weak_from_this()] {
        const std::optional<MovieListEntry> found = SearchFile(item, folders);
        RunLater([=, this] {
            const std::shared_ptr<SessionController> open = session.lock();
            const std::optional<MovieListEntry> now = open ? FindItem(movie) : std::nullopt;
            if (!now || now->registrationSerial != item.registrationSerial ||
                !now->GetContent().IsSameAs(item.GetContent()) ||
                now->fullPathFileName != item.missingFilePath) // it has changed again, or found a file
                return;
            // By its name and shape the former one passes for the new one.
            const bool isFormer = found && !found->HasSharedMedia() && found->copy.IsSameAs(former);
            if (!found || isFormer || found->HasDifferingMedia())
                return TellFormerMedia(controller, movie);
            const auto forget = [](MovieListEntry& stored) { stored.fullPathFileName.clear(); };
            controller.GetState()->playList.ChangeEntry(movie, forget, EntryChange::Look);
            TakeFile(*found);
        });
    });
}

// -- Files that are given -----------------------------------------------------------------------------------

void MediaLocator::NoticeLostFiles(const std::function<bool()>& isStopped)
{
    for (const MovieListEntry& item : controller.GetState()->playList.CopyMovies())
        if (!item.fullPathFileName.empty() && !isStopped())
            LocateMovie(item.movieIndex, {}, false); // not found where it was, it is missing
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
    for (const MovieListEntry& item : CollectMissingItemsOf(path, fingerprint))
        count += TakeIfPlayable(item, path, false);
    return count;
}

bool MediaLocator::TakeIfPlayable(MovieListEntry item, const std::string& path, bool byShape)
{
    if (!item.fullPathFileName.empty())
        return false;
    item.copy = {ReadContent(path)};
    if (!Probe(item, path) || (byShape && !HasAnnouncedShape(item)))
        return false;
    return TakeFile(item);
}

std::vector<std::string> MediaLocator::OfferFile(const std::string& path, const std::string& fingerprint)
{
    const bool byShape = Preferences::GetInstance()->UseFileNameForSearching;
    const std::string name = GetFileNameFromPath(path);
    if (fingerprint.empty())
        return {};
    // By its shape an older copy could pass for the file beside it that is spelt exactly as the item. But
    // some drives find one file under both names.
    const auto isNamed = [&](const MovieListEntry& item) {
        // Whoever passes on a film often renames it. Versions of an image sequence may begin alike.
        const bool isKnownByContent = !byShape && !HasPictureExtension(name);
        if (item.fileName == name || item.transferAccount->randomNames || isKnownByContent)
            return true;
        const std::string exact = JoinPath(GetParentDirectory(path), LocalFileName(item.fileName));
        std::error_code error;
        return IsNamedFor(item.fileName, name) &&
               !(byShape && FileExists(exact) && !std::filesystem::equivalent(exact, path, error));
    };
    std::vector<MovieListEntry> items;
    if (!byShape)
        items = CollectMissingItemsOf(path, fingerprint);
    else
        for (const MovieIndex movie : controller.GetState()->playList.FindMovieIndexesByName(name))
            items.push_back(controller.GetState()->playList.GetEntry(movie));
    std::vector<std::string> located;
    for (const MovieListEntry& item : items)
        if (item.searchForFile && isNamed(item) && TakeIfPlayable(item, path, byShape))
            located.push_back(item.fileName);
    return located;
}

bool MediaLocator::IsNamedLikeMissing(const std::string& path) const
{
    const OrderedMovieList& playList = controller.GetState()->playList;
    const std::string name = GetFileNameFromPath(path);
    return std::ranges::any_of(playList.GetPlayList(), [&](MovieIndex movie) {
        const LockedEntry item = playList.GetLockedEntry(movie);
        return item && item->fullPathFileName.empty() &&
               (item->transferAccount->randomNames || IsNamedFor(item->fileName, name));
    });
}
