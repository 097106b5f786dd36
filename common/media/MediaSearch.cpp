#include "common/media/MediaSearch.h"

#include "common/foundations/AppPaths.h"
#include "common/foundations/ComposeText.h"
#include "common/foundations/Encodings.h"
#include "common/foundations/Files.h"
#include "common/foundations/NumberedNames.h"
#include "common/foundations/SilentDisks.h"
#include "common/foundations/Text.h"
#include "common/media/MediaFiles.h"
#include "common/media/MediaOnDisk.h"
#include "common/media/SameMedia.h"
#include "common/preferences/Preferences.h"
#include "common/session/IMediaProbe.h"
#include "common/session/SessionState.h"
#include "common/session/WholeFileHashes.h"
#include "common/transfer/FileTransferAccount.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <tuple>
#include <utility>

static bool ProbeFile(MovieListEntry& item, const std::string& path, IMediaProbe& probe)
{
    MediaInfo info;
    item.mediaKind = MediaKind_Unknown; // what is known is that of another file
    if (!item.GetMediaInfo(probe, path, info))
        return false;
    item.fullPathFileName = path;
    return true;
}

bool MediaSearch::Probe(MovieListEntry& item, const std::string& path) const
{
    return ProbeFile(item, path, probe);
}

// -- By the content ----------------------------------------------------------------------------------------

void MediaSearch::ReadCompression(MovieListEntry& file, const MovieListEntry& missing) const
{
    const std::string path = file.fullPathFileName;
    if (file.codecName.empty() && !HasPictureExtension(path) &&
        !IsNamedFor(missing.fileName, GetFileNameFromPath(path)))
        Probe(file, path);
}

/// For one with the item's fingerprint.
bool MediaSearch::IsFileOf(MovieListEntry item, const std::string& path) const
{
    MovieListEntry file;
    file.SetFullPath(path);
    ReadCompression(file, item);
    if (std::ranges::count(FindPlacesHere(GetKnownPlace(item)), path) > 0)
        item.missingFilePath = path; // where the others have it, under another name of the disk
    const Likeness likeness = CompareMedia(item, file);
    return likeness == Likeness::Same || (likeness == Likeness::Named && !IsFileOfAnother(item, file));
}

/// Versions of a shot often have the same name, and so have the boards of several scenes. Then only their
/// places tell to which item of the session the file belongs, or to which film that was here before.
bool MediaSearch::IsFileOfAnother(const MovieListEntry& item, MovieListEntry& file) const
{
    const std::string path = file.fullPathFileName;
    auto others = state.playList.CollectEntriesWithHash(item.hash);
    return filmsHere.IsOfAnother(path, item) || std::ranges::any_of(others, [&](auto& each) {
               auto& [movie, other] = each;
               if (movie == item.movieIndex || GetKnownPlace(other) == GetKnownPlace(item))
                   return false;
               return other.fullPathFileName.empty()
                          ? CountKnownNames(other, path) >= CountKnownNames(item, path)
                          : IsSameMedia(other, file);
           });
}

std::string MediaSearch::ReadDecipheredFingerprint(const std::string& path) const
{
    const EncryptionKeys keys = state.encryptionKeys.Copy();
    return keys.cipherKey.empty() ? "" : ReadFingerprint(path, keys);
}

bool MediaSearch::HasContentOf(const MovieListEntry& item, const std::string& path,
                               const std::string& fingerprint) const
{
    return !item.hash.empty() && (fingerprint == item.hash || ReadDecipheredFingerprint(path) == item.hash) &&
           IsFileOf(item, path);
}

std::vector<MovieListEntry> MediaSearch::CollectMissingItemsOf(const std::string& path,
                                                               const std::string& fingerprint) const
{
    if (fingerprint.empty()) // it cannot be read
        return {};
    std::set<std::string> hashes = {fingerprint, ReadDecipheredFingerprint(path)};
    hashes.erase("");
    std::vector<MovieListEntry> items;
    for (const std::string& hash : hashes)
        for (auto& [movie, item] : state.playList.CollectEntriesWithHash(hash)) {
            const bool isMissing = item.LacksMedia();
            item.LoseFile(); // it may be a former one
            if (isMissing && IsFileOf(item, path))
                items.push_back(item);
        }
    return items;
}

// -- In the folders ----------------------------------------------------------------------------------------

std::set<std::string> MediaSearch::GetUsualFolders() const
{
    const ApplicationPreferences preferences = Preferences::GetInstance().Copy();
    std::set<std::string> folders = {GetResourceFolder(), GetExecutableDirectory(),
                                     preferences.DefaultDownloadFolder, preferences.LastDirectory};
    for (const std::string& folder : preferences.SavedSearchDir)
        folders.insert(folder);
    const PlaylistLockHandle lock = state.playList.GetLock();
    for (const MovieIndex movie : state.playList.GetPlayList())
        if (const LockedEntry item = state.playList.GetLockedEntry(movie))
            folders.insert(GetParentDirectory(item->fullPathFileName));
    folders.erase("");
    return folders;
}

/// Where the others' file may be on this computer.
std::vector<std::string> MediaSearch::FindPlacesHere(const std::string& there) const
{
    std::vector<std::string> places = foldersHere.Find(there);
    std::ranges::move(filmsHere.folders.Find(there), std::back_inserter(places));
    return places;
}

bool MediaSearch::LiesWhereTold(const MovieListEntry& item) const
{
    const std::string& there = item.remoteInfo.fullPathFileName;
    std::vector<std::string> places = FindPlacesHere(there);
    places.push_back(there);
    const auto isItem = [&](const std::string& path) {
        return !filmsHere.IsForgotten(path, item) && ReadFingerprint(path) == item.hash;
    };
    return !item.hash.empty() && std::ranges::any_of(places, isItem);
}

/// With those where the item is known to be or to have been.
static std::set<std::string> AddFoldersOf(const MovieListEntry& item, std::set<std::string> folders)
{
    if (!Preferences::GetInstance()->IgnoreFileOwnerLocation)
        folders.insert(GetParentDirectory(item.remoteInfo.fullPathFileName));
    if (!item.missingFilePath.empty())
        folders.insert(GetParentDirectory(item.missingFilePath));
    return folders;
}

/// Those that answer, and where the item may be.
std::set<std::string> MediaSearch::SelectFoldersFor(const MovieListEntry& item, std::set<std::string> folders)
{
    folders = AddFoldersOf(item, std::move(folders));
    for (const std::string& place : FindPlacesHere(GetKnownPlace(item)))
        folders.insert(GetParentDirectory(place));
    return SelectAnswering(folders);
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

/// Those in the folder that may be the item's. The others may have told of a file that was renamed. Downloads
/// and what is saved from mails are numbered when another file has their name, here as well as there.
static std::vector<std::string> ListFilesFor(const std::string& itemName, const std::string& told,
                                             const std::string& folder)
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
    if (GetParentDirectory(told) == folder)
        take(told);
    std::vector<std::string> firsts = {find(itemName)};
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

void MediaSearch::AcceptNamed(MovieListEntry& item, const std::string& path,
                              const MediaContent& content) const
{
    item.AcceptCopy(content);
    if (item.HasAcceptedCopy() && filmsHere.WasCopyOfAnother(path, content, item))
        item.copy.acceptedFor = {};
}

/// With the item's name in one of the folders, and with its content. A user who has smaller copies may let
/// them be found by their names in some. Where another delivery lies, they would be those of former films.
std::optional<MovieListEntry> MediaSearch::FindFile(const MovieListEntry& item,
                                                    const std::set<std::string>& folders,
                                                    const std::set<std::string>& withSmallerCopies) const
{
    std::vector<MovieListEntry> found;
    std::vector<std::string> others;
    for (const std::string& folder : folders) {
        const auto list = [name = item.fileName, told = item.remoteInfo.fullPathFileName, folder] {
            return ListFilesFor(name, told, folder);
        };
        for (const std::string& path :
             ReadUnlessSilent({folder}, list).value_or(std::vector<std::string>())) {
            if (filmsHere.IsForgotten(path, item))
                continue;
            if (!HasContentOf(item, path, ReadFingerprint(path))) {
                if (withSmallerCopies.contains(folder))
                    others.push_back(path);
                continue;
            }
            MovieListEntry file = item;
            file.AcceptCopy(ReadContent(path));
            if (Probe(file, path))
                found.push_back(std::move(file));
        }
    }
    const FileTransferAccount& account = *item.transferAccount;
    const bool isFetched = account.hostsMedia && !account.url.IsEmpty();
    if (found.empty())
        return isFetched ? std::nullopt : FindSmallerCopy(item, CollectNamesakes(item, others));
    std::ranges::stable_sort(found, std::greater(), [&](const MovieListEntry& file) {
        return CountKnownNames(item, file.fullPathFileName);
    });
    return ChooseByWholeFile(std::move(found));
}

Namesakes MediaSearch::CollectNamesakes(const MovieListEntry& item, std::vector<std::string> paths) const
{
    std::erase_if(paths, [name = LocalFileName(item.fileName)](const std::string& path) {
        return !IsSameName(name, GetFileNameFromPath(path));
    });
    if (paths.empty() || !Preferences::GetInstance()->UseFileNameForSearching)
        return {};
    std::vector<MovieListEntry> items = state.playList.CollectItems([&](const MovieListEntry& other) {
        return other.registrationSerial != item.registrationSerial &&
               IsSameName(other.fileName, item.fileName);
    });
    items.push_back(item); // it may not have joined the session yet
    return Namesakes(items, paths);
}

/// The length and the proportions of the picture, as far as the others have told them.
static bool HasShapeOf(const MovieListEntry& item, const MovieListEntry& file)
{
    const RemoteMovieInfo& announced = item.remoteInfo;
    if (announced.width <= 0 || announced.height <= 0 || announced.totalFrames <= 0)
        return true;
    // A smaller copy has whole pixels, and most encoders want even numbers.
    const double scale = double(file.width) / announced.width, other = double(file.height) / announced.height;
    const bool hasShape = std::abs(announced.height * scale - file.height) <= 1 ||
                          std::abs(announced.width * other - file.width) <= 1;
    return file.totalFrames == announced.totalFrames && hasShape;
}

std::optional<MovieListEntry> MediaSearch::FindSmallerCopy(const MovieListEntry& item,
                                                           const Namesakes& namesakes) const
{
    using Rank = std::tuple<int, bool, double>; // of several deliveries the last one counts
    std::vector<std::pair<Rank, std::string>> files;
    for (const auto& [path, likeness] : namesakes.GetCopiesOf(item)) {
        const FileAge age = ReadUnlessSilent({path}, [path] { return GetFileAge(path); }).value_or(FileAge());
        files.emplace_back(Rank(likeness, GetFileNameFromPath(path) == item.fileName, age.written), path);
    }
    std::ranges::sort(files, std::greater());
    std::optional<MovieListEntry> former; // better than none, and told
    double formerWritten = 0;             // what is even older is not the new one
    for (const auto& [rank, path] : files) {
        const double written = std::get<2>(rank);
        const bool isRefused = path == item.missingFilePath && !item.copy.hash.empty(); // by FindFormerFile
        const MediaContent content = isRefused ? MediaContent() : ReadContent(path);
        if (content.hash.empty() || content.hash == item.hash || state.playList.ContainsHash(content.hash))
            continue; // it is no smaller copy, but a film of the session
        MovieListEntry file = item;
        // By its name and shape the former one passes for the new one.
        if (content.IsSameAs(item.copy))
            file.copy = {content, item.copy.acceptedFor};
        else
            AcceptNamed(file, path, content);
        if (!Probe(file, path) || !HasShapeOf(item, file))
            continue;
        if (file.HasAcceptedCopy() && written >= formerWritten)
            return file;
        formerWritten = std::max(formerWritten, written);
        if (!former)
            former = std::move(file);
    }
    return former;
}

std::vector<MovieIndex> MediaSearch::FindMistaken(const MovieListEntry& taken) const
{
    const std::string& path = taken.fullPathFileName;
    std::vector<MovieIndex> mistaken = state.playList.FindMovieIndexesByPath(path);
    std::erase_if(mistaken, [&](MovieIndex movie) {
        const MovieListEntry other = state.playList.GetEntry(movie);
        if (movie == taken.movieIndex || other.fullPathFileName != path || !other.HasAcceptedCopy() ||
            !IsSameName(LocalFileName(other.fileName), GetFileNameFromPath(path)))
            return true;
        const int shared = CountSharedNames(other, path); // -1: the user has chosen it
        return shared < 0 || (taken.HasAcceptedCopy() && shared >= CountSharedNames(taken, path));
    });
    return mistaken;
}

// -- At its place ------------------------------------------------------------------------------------------

std::optional<MovieListEntry> MediaSearch::FindOtherOwner(const MovieListEntry& item, const std::string& path,
                                                          const MediaContent& content) const
{
    const std::string name = GetFileNameFromPath(path);
    const bool isNamedElse = !IsNamedFor(item.fileName, name);
    const auto hasContent = [&](const MovieListEntry& other) {
        return other.GetContent().IsSameAs(content) && !MayHideOtherPictures(other);
    };
    // What the session had before may turn out to be the very item that a session file brings.
    const auto isOther = [&](const MovieListEntry& other) {
        const bool wasThere = other.movieIndex != MovieIndex_Invalid && other.fileMovieIndex == -1;
        return other.registrationSerial != item.registrationSerial &&
               !(wasThere && item.movieIndex == MovieIndex_Invalid &&
                 IsNamedFor(item.fileName, other.fileName));
    };
    const auto isOwner = [&](const MovieListEntry& other) {
        const std::string places[] = {other.GetLastPath(), other.remoteInfo.fullPathFileName};
        return isOther(other) && (hasContent(other) || (isNamedElse && IsNamedFor(other.fileName, name) &&
                                                        std::ranges::count(places, path) > 0));
    };
    std::vector<MovieListEntry> others;
    {
        auto awaited = coming.Lock(); // first: meanwhile it may join the session
        for (const auto& [place, other] : *awaited)
            if (isOwner(other))
                others.push_back(other);
    }
    std::ranges::move(state.playList.CollectItems(isOwner), std::back_inserter(others));
    std::ranges::stable_partition(others, hasContent);
    const auto isFree = [&](const MovieListEntry& other) {
        const std::string& last = other.GetLastPath();
        const std::string& place = last.empty() ? other.remoteInfo.fullPathFileName : last;
        return !hasContent(other) || place.empty() || place == path || HasGone(place, false, false);
    };
    const auto owner = std::ranges::find_if(others, isFree);
    return owner == others.end() ? std::nullopt : std::optional(*owner);
}

static bool IsRenderedAgain(const MovieListEntry& item, const MediaContent& content)
{
    return !content.IsSameAs(item.copy) && !content.IsSameAs(item.GetContent());
}

/// A disk is asked once for all that is wanted: a session may have thousands of films.
MediaSearch::FileThere MediaSearch::ReadAtItsPlace(const MovieListEntry& item) const
{
    const auto read = [item, &probe = probe] {
        const std::string& path = item.missingFilePath;
        const MediaContent content = ReadMediaContent(path);
        const bool isNew = IsRenderedAgain(item, content);
        FileThere found{content, item};
        MovieListEntry& file = *found.item;
        file.copy = {content, item.copy.acceptedFor};
        if (isNew) { // an image sequence may have more frames, most of them still to come
            file.remoteInfo.totalFrames =
                item.mediaKind == MediaKind_ImageSequence ? CountSequenceFrames(path, item.totalFrames) : 0;
            file.remoteInfo.fileSize = 0;
        }
        const bool isThere = !content.hash.empty() && ProbeFile(file, path, probe); // it may just be coming
        if (!isThere || (isNew && file.isCutOff)) // nobody knows yet what it will be
            found.item.reset();
        else if (isNew && file.mediaKind == MediaKind_ImageSequence)
            file.fileSize = 0; // its later frames are measured when they have come, too
        return found;
    };
    FileThere found = ReadUnlessSilent({item.missingFilePath}, read).value_or(FileThere());
    const bool isNew = IsRenderedAgain(item, found.content);
    const bool mayBeNewForAll = item.HasSharedMedia() && !found.content.age.IsBefore(item.copy.age);
    if (found.item && isNew && !mayBeNewForAll && Preferences::GetInstance()->UseFileNameForSearching)
        AcceptNamed(*found.item, item.missingFilePath, found.content);
    return found;
}

std::optional<MovieListEntry> MediaSearch::FindAtItsPlace(const MovieListEntry& item) const
{
    return ReadAtItsPlace(item).item;
}

/// The one that the item had before its disk went away, or what was rendered again to its place. The user may
/// have chosen it, with another name and content than the others have. An older one is no new rendering: its
/// disk has not got the known one yet, or a backup lies there. It may also be the film of another item, which
/// nobody would look for under this name.
std::optional<MovieListEntry> MediaSearch::FindFormerFile(const MovieListEntry& item) const
{
    const std::string& path = item.missingFilePath;
    const FileThere file = ReadAtItsPlace(item);
    const MediaContent& content = file.content;
    if (content.hash.empty() || !IsRenderedAgain(item, content))
        return file.item;
    if (std::optional<MovieListEntry> other = FindOtherOwner(item, path, content)) {
        const bool wasMoved = other->GetContent().IsSameAs(content) && other->GetLastPath() != path;
        other->LoseFile();
        other->copy = {content};
        return wasMoved && other->searchForFile && Probe(*other, path) ? other : std::nullopt;
    }
    const bool mayBeProxy = // whoever goes by names may have an older one there
        Preferences::GetInstance()->UseFileNameForSearching && !item.HadContent(content);
    const bool isWanted = !content.age.IsBefore(item.copy.age) || mayBeProxy;
    return isWanted && !IsBeingWritten(path) ? file.item : std::nullopt;
}

/// A film often lies in several folders of a disk, and only for today in "latest". So the one counts that the
/// others mean, also where this user had another one. Copies on other disks are there for their speed, and so
/// are smaller ones.
std::optional<MovieListEntry> MediaSearch::FindWhereOthersLook(const MovieListEntry& item)
{
    const std::string &path = item.missingFilePath, &there = GetKnownPlace(item);
    if (path.empty() || path == there || item.HasAcceptedCopy())
        return {};
    std::vector<std::string> places = FindPlacesHere(there);
    if (!Preferences::GetInstance()->IgnoreFileOwnerLocation)
        places.push_back(there);
    std::set<std::string> folders;
    for (const std::string& place : places)
        if (CountSameNames(place, there) > CountSameNames(path, there) && AreOnOneDisk(place, path))
            folders.insert(GetParentDirectory(place));
    std::optional<MovieListEntry> found = FindFile(item, folders, {});
    return found && found->HasSharedMedia() ? found : std::nullopt;
}

std::vector<MovieListEntry> MediaSearch::Find(const MovieListEntry& item,
                                              const std::set<std::string>& folders)
{
    const bool isUntold = item.hash.empty() && !item.adoptFileHash; // its author will say what is in it
    if (!item.searchForFile || isUntold)
        return {};
    if (std::optional<MovieListEntry> meant = FindWhereOthersLook(item))
        return {*std::move(meant)};
    std::optional<MovieListEntry> there;
    if (!item.missingFilePath.empty() && !filmsHere.IsForgotten(item.missingFilePath, item))
        there = FindFormerFile(item);
    const bool isOther = there && there->registrationSerial != item.registrationSerial;
    if (there && !isOther && (item.HasSharedMedia() || !there->HasDifferingMedia()))
        return {*there};
    // A copy that differs is only shown when the very film is nowhere else.
    std::optional<MovieListEntry> elsewhere =
        FindFile(item, SelectFoldersFor(item, folders), AddFoldersOf(item, folders));
    std::vector<MovieListEntry> found;
    if (there && (isOther || !elsewhere || !elsewhere->HasSharedMedia()))
        found.push_back(*std::move(there));
    if (elsewhere && (found.empty() || isOther))
        found.push_back(*std::move(elsewhere));
    return found;
}

std::optional<MovieListEntry> MediaSearch::FindOwn(const MovieListEntry& item,
                                                   const std::set<std::string>& folders)
{
    std::vector<MovieListEntry> found = Find(item, folders);
    const bool isOwn = !found.empty() && found.back().registrationSerial == item.registrationSerial;
    return isOwn ? std::optional(std::move(found.back())) : std::nullopt;
}
