#include "common/session/OrderedMovieList.h"

#include "common/foundations/ComposeText.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/Log.h"
#include "common/foundations/Text.h"
#include "common/session/MovieAnnotations.h"
#include "common/session/Reorder.h"
#include "common/transfer/FTPAccount.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

using Lock = std::lock_guard<std::recursive_mutex>;

// -- Reading and changing an item

const MovieListEntry OrderedMovieList::GetEntry(MovieIndex movieIndex) const
{
    const LockedEntry entry = GetLockedEntry(movieIndex);
    return CHECK_THAT(entry) ? *entry : MovieListEntry();
}

LockedEntry OrderedMovieList::GetLockedEntry(MovieIndex movieIndex) const
{
    const Lock lock(mutex);
    return {GetLock(), FindEntry(movieIndex)};
}

bool OrderedMovieList::ChangeEntry(MovieIndex movieIndex, const std::function<void(MovieListEntry&)>& change,
                                   EntryChange kind)
{
    CHECK_THAT(IsGuiThread());
    const Lock lock(mutex);
    MovieListEntry* const entry = FindEntry(movieIndex);
    if (!entry)
        return false;
    change(*entry);
    unmarkedMovies.insert(movieIndex);
    changes.Add(kind);
    return true;
}

// -- By number and position

bool OrderedMovieList::IsMovieIndexValid(MovieIndex movieIndex) const
{
    return FindEntry(movieIndex);
}

bool OrderedMovieList::WasRemoved(MovieIndex movieIndex) const
{
    const Lock lock(mutex);
    return removedMovies.contains(movieIndex) && !movies.contains(movieIndex);
}

const MovieListEntry* OrderedMovieList::FindEntry(MovieIndex movieIndex) const
{
    const Lock lock(mutex);
    const auto found = movies.find(movieIndex);
    return found == movies.end() ? nullptr : &found->second;
}

MovieListEntry* OrderedMovieList::FindEntry(MovieIndex movieIndex)
{
    return const_cast<MovieListEntry*>(std::as_const(*this).FindEntry(movieIndex));
}

int OrderedMovieList::GetPlayListPosition(MovieIndex movieIndex) const
{
    const Lock lock(mutex);
    const auto found = std::find(playList.begin(), playList.end(), movieIndex);
    return found == playList.end() ? -1 : static_cast<int>(found - playList.begin());
}

int OrderedMovieList::GetPlayListSize() const
{
    const Lock lock(mutex);
    return static_cast<int>(playList.size());
}

std::vector<MovieIndex> OrderedMovieList::GetPlayList() const
{
    const Lock lock(mutex);
    return playList;
}

MovieIndex OrderedMovieList::GetFirstMovieIndex() const
{
    const Lock lock(mutex);
    return playList.empty() ? MovieIndex_Invalid : playList.front();
}

MovieIndex OrderedMovieList::GetNextMovieIndex(MovieIndex movieIndex, bool wrap) const
{
    const Lock lock(mutex);
    return GetNextInOrder(playList, movieIndex, wrap);
}

MovieIndex OrderedMovieList::GetPreviousMovieIndex(MovieIndex movieIndex, bool wrap) const
{
    const Lock lock(mutex);
    return GetPreviousInOrder(playList, movieIndex, wrap);
}

// -- Finding

/// It tells films apart that begin alike.
static std::string GetNumberInSequences(MovieIndex movieIndex)
{
    return "-" + std::to_string(movieIndex.ToNumber());
}

template <class Test> const MovieListEntry* OrderedMovieList::First(Test test) const
{
    const auto found =
        std::find_if(movies.begin(), movies.end(), [&](const auto& item) { return test(item.second); });
    return found == movies.end() ? nullptr : &found->second;
}

template <class Test> LockedEntry OrderedMovieList::LockFirst(Test test) const
{
    const Lock lock(mutex);
    return {GetLock(), First(test)};
}

template <class Test> std::vector<MovieIndex> OrderedMovieList::All(Test test) const
{
    const Lock lock(mutex);
    std::vector<MovieIndex> found;
    for (const auto& [movieIndex, entry] : movies)
        if (test(entry))
            found.push_back(movieIndex);
    return found;
}

template <class Test> bool OrderedMovieList::AnyPending(Test test) const
{
    const Lock lock(mutex);
    return std::any_of(pendingEntries.begin(), pendingEntries.end(),
                       [&](const PendingEntry& pending) { return test(pending.entry); });
}

template <class Test> bool OrderedMovieList::AnyWithPending(Test test) const
{
    const Lock lock(mutex);
    return First(test) || AnyPending(test);
}

template <class Test>
std::vector<MovieIndex> OrderedMovieList::AllMarked(const std::string& mark, Test test) const
{
    const Lock lock(mutex);
    for (const MovieIndex movieIndex : std::exchange(unmarkedMovies, {}))
        if (const MovieListEntry* const entry = FindEntry(movieIndex))
            for (const std::string& own :
                 {entry->hash, entry->fullHash, entry->fullPathFileName, entry->missingFilePath})
                marks.emplace(own, movieIndex);
    std::vector<MovieIndex> found;
    for (auto each = marks.lower_bound({mark, MovieIndex(0)}); each != marks.end() && each->first == mark;
         ++each)
        if (const MovieListEntry* const entry = FindEntry(each->second); entry && test(*entry))
            found.push_back(each->second);
    return found;
}

MovieIndex OrderedMovieList::FindMovieIndexByUrl(const std::string& url) const
{
    const URL wanted(url);
    const std::vector<MovieIndex> found = All([&](const MovieListEntry& entry) {
        const URL& own = entry.transferAccount->url; // making its text is slow: first what tells most apart
        return !own.IsEmpty() && own.fileName == wanted.fileName && own.ToString() == url;
    });
    return found.empty() ? MovieIndex_Invalid : found.front();
}

MovieIndex OrderedMovieList::FindMovieIndexBySerial(int registrationSerial) const
{
    const auto isNamed = [&](const MovieListEntry& entry) {
        return entry.registrationSerial == registrationSerial;
    };
    return LockFirst(isNamed)->movieIndex;
}

std::vector<MovieIndex> OrderedMovieList::FindMovieIndexesByName(const std::string& fileName) const
{
    return All([&](const MovieListEntry& entry) { return IsSameName(entry.fileName, fileName); });
}

std::vector<MovieIndex> OrderedMovieList::FindMovieIndexesByHash(const std::string& hash) const
{
    return AllMarked(hash, [&](const MovieListEntry& entry) { return entry.hash == hash; });
}

std::vector<MovieIndex> OrderedMovieList::FindMovieIndexesByPath(const std::string& path) const
{
    return AllMarked(path, [&](const MovieListEntry& entry) {
        return !path.empty() && (entry.fullPathFileName == path || entry.missingFilePath == path);
    });
}

std::vector<MovieIndex> OrderedMovieList::FindMovieIndexesLinkedTo(const std::string& hash) const
{
    return All([&](const MovieListEntry& entry) { return !hash.empty() && entry.linkedHash == hash; });
}

LockedEntry OrderedMovieList::FindEntryBySequenceCrc(const std::string& crc,
                                                     const std::map<MovieIndex, MovieListEntry>& former) const
{
    const std::string mark = crc.substr(0, crc.find('-')), number = crc.substr(mark.size());
    const auto find = [&](auto isNamed) {
        return LockFirst([&](const MovieListEntry& entry) {
            const auto before = former.find(entry.movieIndex);
            return (number.empty() || number == GetNumberInSequences(entry.movieIndex)) &&
                   isNamed(before == former.end() ? entry : before->second);
        });
    };
    if (LockedEntry named = find([&](const MovieListEntry& entry) { return entry.sequenceCrc == mark; }))
        return named;
    const auto isNamed = [&](const MovieListEntry& entry, const MediaContent& content) {
        // Saved sessions may name films that begin alike by their file names, or by their whole files.
        const std::string names[] = {content.hash, content.hash + entry.fileName, content.fullHash};
        return std::ranges::count(names, mark, GetSequenceCrc) > 0;
    };
    if (LockedEntry present =
            find([&](const MovieListEntry& entry) { return isNamed(entry, entry.GetContent()); }))
        return present;
    return find([&](const MovieListEntry& entry) { // somebody may have kept a former version beside it
        return std::ranges::any_of(entry.formerContents,
                                   [&](const MediaContent& content) { return isNamed(entry, content); });
    });
}

std::string OrderedMovieList::GetNameInSequences(MovieIndex movieIndex) const
{
    const LockedEntry item = GetLockedEntry(movieIndex);
    const bool isOnlyOne = item->hash.empty() || FindMovieIndexesByHash(item->hash).size() == 1;
    return isOnlyOne ? item->sequenceCrc : item->sequenceCrc + GetNumberInSequences(movieIndex);
}

LockedEntry OrderedMovieList::FindEntryByFtrackAssetVersionId(const std::string& id) const
{
    return LockFirst(
        [&](const MovieListEntry& entry) { return entry.trackerIds.ftrackAssetVersionId == id; });
}

LockedEntry OrderedMovieList::FindEntryByShotgunVersionId(int id) const
{
    return LockFirst([&](const MovieListEntry& entry) { return entry.trackerIds.shotgunVersionId == id; });
}

std::map<MovieIndex, MovieListEntry> OrderedMovieList::CollectEntriesWithHash(const std::string& hash) const
{
    const Lock lock(mutex);
    std::map<MovieIndex, MovieListEntry> found;
    for (const MovieIndex movieIndex : FindMovieIndexesByHash(hash))
        found.emplace(movieIndex, movies.at(movieIndex));
    return found;
}

std::vector<MovieListEntry> OrderedMovieList::CollectPendingWithHash(const std::string& hash) const
{
    const Lock lock(mutex);
    std::vector<MovieListEntry> found;
    for (const PendingEntry& pending : pendingEntries)
        if (pending.entry.hash == hash)
            found.push_back(pending.entry);
    return found;
}

std::vector<MovieListEntry>
OrderedMovieList::CollectItems(const std::function<bool(const MovieListEntry&)>& test) const
{
    const Lock lock(mutex);
    std::vector<MovieListEntry> found;
    for (const auto& [movieIndex, entry] : movies)
        if (test(entry))
            found.push_back(entry);
    for (const PendingEntry& pending : pendingEntries)
        if (test(pending.entry))
            found.push_back(pending.entry);
    return found;
}

bool OrderedMovieList::ContainsHash(const std::string& hash) const
{
    return !FindMovieIndexesByHash(hash).empty();
}

bool OrderedMovieList::ContainsEncryptedMedia() const
{
    const Lock lock(mutex);
    return First([](const MovieListEntry& entry) { return entry.IsEncryptedKind(); });
}

bool OrderedMovieList::ContainsFtrackAssetVersion(const std::string& id) const
{
    return AnyWithPending(
        [&](const MovieListEntry& entry) { return entry.trackerIds.ftrackAssetVersionId == id; });
}

bool OrderedMovieList::ContainsNimDailies(int id) const
{
    return AnyWithPending([&](const MovieListEntry& entry) { return entry.trackerIds.nimDailiesId == id; });
}

bool OrderedMovieList::ContainsShotgunVersion(int id) const
{
    return AnyWithPending(
        [&](const MovieListEntry& entry) { return entry.trackerIds.shotgunVersionId == id; });
}

std::set<int> OrderedMovieList::GetRemovedShotgunVersions() const
{
    const Lock lock(mutex);
    return removedShotgunVersions;
}

void OrderedMovieList::RememberRemovedShotgunVersions(const std::set<int>& ids)
{
    const Lock lock(mutex);
    removedShotgunVersions.insert(ids.begin(), ids.end());
}

std::vector<OrderedMovieList::ShotgunPlaylist> OrderedMovieList::GetShotgunPlaylistIds() const
{
    const Lock lock(mutex);
    std::vector<ShotgunPlaylist> playlists;
    std::set<int> known;
    for (const auto& [movieIndex, entry] : movies)
        if (entry.trackerIds.shotgunProjectId != -1 && entry.trackerIds.shotgunPlayListId != -1 &&
            known.insert(entry.trackerIds.shotgunPlayListId).second)
            playlists.push_back({entry.trackerIds.shotgunProjectId, entry.trackerIds.shotgunPlayListId});
    return playlists;
}

// -- Changing items

void OrderedMovieList::ReplaceEntry(const MovieListEntry& entry, MovieIndex movieIndex)
{
    ChangeEntry(
        movieIndex, [&](MovieListEntry& stored) { stored = entry; }, EntryChange::Incidental);
}

void OrderedMovieList::SetMoviePath(MovieIndex movieIndex, const std::string& path)
{
    ChangeEntry(
        movieIndex, [&](MovieListEntry& entry) { entry.fullPathFileName = path; }, EntryChange::Look);
}

void OrderedMovieList::MarkAddedLocally(MovieIndex movieIndex)
{
    const Lock lock(mutex);
    if (MovieListEntry* const entry = FindEntry(movieIndex))
        entry->addedLocally = true;
}

void OrderedMovieList::ResetAllFramePositions()
{
    const Lock lock(mutex);
    for (auto& [movieIndex, entry] : movies)
        entry.lastDisplayedFrame = 0;
}

void OrderedMovieList::SetSequenceFrameRate(float rate, MovieIndex only)
{
    const Lock lock(mutex);
    for (auto& [movieIndex, entry] : movies)
        if (entry.mediaKind == MediaKind_ImageSequence &&
            (only == MovieIndex_Invalid || movieIndex == only)) {
            entry.framesPerSecond = entry.remoteInfo.framesPerSecond = rate;
            changes.Add(EntryChange::Work);
        }
}

void OrderedMovieList::UpdateAllSequenceCrcs()
{
    const Lock lock(mutex);
    for (auto& [movieIndex, entry] : movies)
        entry.UpdateSequenceCrc();
}

void OrderedMovieList::RenumberSameNames(const std::vector<NewMovieRecord>& records)
{
    const Lock lock(mutex);
    std::unordered_map<std::string_view, uint64_t> counts;
    for (const NewMovieRecord& record : records)
        counts[record.fileName] = 0;
    const auto number = [&](MovieListEntry& entry) {
        const auto count = counts.find(entry.fileName);
        if (count != counts.end())
            entry.displayNumber = ++count->second;
    };
    for (auto& [movieIndex, entry] : movies)
        number(entry);
    for (PendingEntry& pending : pendingEntries)
        number(pending.entry);
}

void OrderedMovieList::ForgetEncryptedMediaFiles()
{
    const Lock lock(mutex);
    for (auto& [movieIndex, entry] : movies) {
        if (!entry.IsEncryptedKind())
            continue;
        entry.transferAccount = std::make_shared<FTPAccount>();
        for (std::string* const text : {&entry.fullPathFileName, &entry.hash, &entry.fullHash})
            text->clear();
        entry.copy = {};
        unmarkedMovies.insert(movieIndex);
    }
}

// -- Order

bool OrderedMovieList::SetPlayList(const std::vector<MovieIndex>& movieIndexes)
{
    CHECK_THAT(IsGuiThread());
    const Lock lock(mutex);
    if (movieIndexes == playList)
        return false;
    Movies kept;
    std::vector<MovieIndex> order;
    for (const MovieIndex movieIndex : movieIndexes) {
        kept.insert(movies.extract(movieIndex));
        if (kept.count(movieIndex))
            order.push_back(movieIndex);
    }
    for (const auto& [movieIndex, entry] : movies)
        RememberRemoved(entry);
    movies = std::move(kept);
    // Items that join were counted when they were added.
    const std::unordered_set<MovieIndex> present(playList.begin(), playList.end());
    std::vector<MovieIndex> stayed;
    std::ranges::copy_if(order, std::back_inserter(stayed),
                         [&](MovieIndex movieIndex) { return present.contains(movieIndex); });
    changes.Add(stayed == playList ? EntryChange::Look : EntryChange::Work);
    playList = std::move(order);
    return true;
}

void OrderedMovieList::SetPlayListOrder(const std::vector<MovieIndex>& movieIndexes)
{
    CHECK_THAT(IsGuiThread());
    const Lock lock(mutex);
    if (movieIndexes.size() != playList.size() || movieIndexes == playList)
        return;
    playList = movieIndexes;
    changes.Add(EntryChange::Work);
}

template <class Less> void OrderedMovieList::SortSelected(Less less)
{
    CHECK_THAT(IsGuiThread());
    PlaylistGroup* const group = GroupNamed(currentGroupName);
    if (!currentGroupName.empty() && !group)
        return;
    std::vector<MovieIndex>& order = group ? group->movieIndexes : playList;
    const std::vector<MovieIndex> before = order;
    std::stable_sort(order.begin(), order.end(), less);
    if (order != before)
        changes.Add(EntryChange::Work);
}

void OrderedMovieList::SortByName(bool ascending)
{
    const Lock lock(mutex);
    std::unordered_map<MovieIndex, std::string> names;
    for (const auto& [movieIndex, entry] : movies)
        names[movieIndex] = FoldCase(entry.fileName);
    SortSelected(
        [&](MovieIndex a, MovieIndex b) { return ascending ? names[a] < names[b] : names[b] < names[a]; });
}

void OrderedMovieList::SortByStatus(bool descending, MovieIndex currentMovieIndex)
{
    const Lock lock(mutex);
    std::unordered_map<MovieIndex, int> statuses;
    for (const auto& [movieIndex, entry] : movies)
        statuses[movieIndex] = entry.GetListStatus(currentMovieIndex);
    SortSelected([&](MovieIndex a, MovieIndex b) {
        return descending ? statuses[b] < statuses[a] : statuses[a] < statuses[b];
    });
}

// -- Coming and going

void OrderedMovieList::AddPendingEntry(const MovieListEntry& entry,
                                       std::shared_ptr<MovieAnnotations> annotations)
{
    CHECK_THAT(IsGuiThread());
    const Lock lock(mutex);
    pendingEntries.push_back({entry, std::move(annotations)});
    changes.Add(EntryChange::Work);
}

bool OrderedMovieList::HasPendingEntries() const
{
    const Lock lock(mutex);
    return !pendingEntries.empty();
}

void OrderedMovieList::ChangePendingEntry(int registrationSerial,
                                          const std::function<void(PendingEntry&)>& change)
{
    CHECK_THAT(IsGuiThread());
    const Lock lock(mutex);
    for (PendingEntry& pending : pendingEntries)
        if (pending.entry.registrationSerial == registrationSerial)
            change(pending);
}

RegistrationResult OrderedMovieList::RegisterPendingMovies(const std::vector<NewMovieRecord>& records)
{
    CHECK_THAT(IsGuiThread());
    const Lock lock(mutex);
    std::unordered_multimap<int, PendingEntry*> waiting;
    for (PendingEntry& pending : pendingEntries)
        waiting.emplace(pending.entry.registrationSerial, &pending);

    RegistrationResult result;
    std::unordered_set<const PendingEntry*> registered;
    for (const NewMovieRecord& record : records) {
        const auto [first, last] = waiting.equal_range(record.registrationSerial);
        const auto found = std::find_if(
            first, last, [&](const auto& item) { return item.second->entry.hash == record.hash; });
        if (found == last || record.movieIndex == MovieIndex_Invalid)
            continue;
        PendingEntry& pending = *found->second;
        waiting.erase(found);
        registered.insert(&pending);
        pending.entry.movieIndex = record.movieIndex;
        movies.insert_or_assign(record.movieIndex, std::move(pending.entry));
        unmarkedMovies.insert(record.movieIndex);
        result.movieIndexes.push_back(record.movieIndex);
        if (pending.annotations)
            result.annotations[record.movieIndex] = std::move(pending.annotations);
    }
    std::vector<PendingEntry> left;
    for (PendingEntry& pending : pendingEntries)
        if (!registered.count(&pending))
            left.push_back(std::move(pending));
    pendingEntries = std::move(left);
    RenumberSameNames(records);
    changes.Add(EntryChange::Look);
    return result;
}

void OrderedMovieList::AddRemoteMovies(const std::vector<NewMovieRecord>& records)
{
    CHECK_THAT(IsGuiThread());
    const Lock lock(mutex);
    for (const NewMovieRecord& record : records) {
        if (record.movieIndex == MovieIndex_Invalid)
            continue;
        MovieListEntry entry;
        entry.fileName = record.fileName;
        entry.hash = record.hash;
        entry.movieIndex = record.movieIndex;
        movies.insert_or_assign(record.movieIndex, std::move(entry));
        unmarkedMovies.insert(record.movieIndex);
    }
    RenumberSameNames(records);
    if (!records.empty())
        changes.Add(EntryChange::Work);
}

void OrderedMovieList::RememberRemoved(const MovieListEntry& entry)
{
    removedMovies.insert(entry.movieIndex);
    if (entry.trackerIds.shotgunVersionId != -1)
        removedShotgunVersions.insert(entry.trackerIds.shotgunVersionId);
}

void OrderedMovieList::RemoveMovies(const std::vector<MovieIndex>& movieIndexes)
{
    CHECK_THAT(IsGuiThread());
    const Lock lock(mutex);
    std::unordered_set<MovieIndex> removed;
    std::set<std::pair<int, std::string>> registrations;
    for (const MovieIndex movieIndex : movieIndexes) {
        const auto node = movies.extract(movieIndex);
        if (!node)
            continue;
        removed.insert(movieIndex);
        registrations.emplace(node.mapped().registrationSerial, node.mapped().hash);
        RememberRemoved(node.mapped());
    }
    std::erase_if(playList, [&](MovieIndex movieIndex) { return removed.count(movieIndex) > 0; });
    std::erase_if(pendingEntries, [&](const PendingEntry& pending) {
        return registrations.count({pending.entry.registrationSerial, pending.entry.hash}) > 0;
    });
    if (movies.empty())
        removedShotgunVersions.clear();
    changes.Add(EntryChange::Work);
}

void OrderedMovieList::Clear()
{
    const Lock lock(mutex);
    movies.clear();
    marks.clear();
    unmarkedMovies.clear();
    playList.clear();
    pendingEntries.clear();
    removedMovies.clear();
    removedShotgunVersions.clear();
    groups.clear();
    currentGroupName.clear();
}

// -- Links

LockedEntry OrderedMovieList::FindNamedByLink(const std::string& linkedHash, MovieIndex movieIndex) const
{
    if (linkedHash.empty())
        return GetLockedEntry(MovieIndex_Invalid);
    const Lock lock(mutex);
    const std::vector<MovieIndex> named = AllMarked(linkedHash, [&](const MovieListEntry& other) {
        return (other.hash == linkedHash || other.fullHash == linkedHash) && other.movieIndex != movieIndex;
    });
    if (named.empty()) // it was rendered again since somebody linked them
        return LockFirst([&](const MovieListEntry& other) {
            return other.movieIndex != movieIndex &&
                   std::ranges::any_of(other.formerContents, [&](const MediaContent& former) {
                       return former.hash == linkedHash || former.fullHash == linkedHash;
                   });
        });
    return GetLockedEntry(named.front());
}

std::string OrderedMovieList::GetLinkedHashFor(MovieIndex movieIndex, MovieIndex otherMovie) const
{
    const LockedEntry other = GetLockedEntry(otherMovie);
    for (const std::string& name : {other->hash, other->fullHash})
        if (const LockedEntry named = FindNamedByLink(name, movieIndex);
            named && named->movieIndex == otherMovie)
            return name;
    return "";
}

LockedEntry OrderedMovieList::GetLinkedEntry(MovieIndex movieIndex) const
{
    const Lock lock(mutex);
    const MovieListEntry* const entry = FindEntry(movieIndex);
    return entry ? FindNamedByLink(entry->linkedHash, movieIndex) : GetLockedEntry(MovieIndex_Invalid);
}

bool OrderedMovieList::HasLinkedMovie(MovieIndex movieIndex) const
{
    const LockedEntry linked = GetLinkedEntry(movieIndex);
    return static_cast<bool>(linked);
}

// -- Saving

using AccountCopies = std::unordered_map<const FileTransferAccount*, std::shared_ptr<FileTransferAccount>>;

/// Items that share an account do so as copies, too.
static MovieListEntry CopyApart(const MovieListEntry& entry, AccountCopies& accounts)
{
    MovieListEntry copy = entry;
    copy.transferStream.reset();
    std::shared_ptr<FileTransferAccount>& account = accounts[entry.transferAccount.get()];
    if (!account)
        account = entry.transferAccount->Clone();
    copy.transferAccount = account;
    return copy;
}

std::vector<MovieIndex> OrderedMovieList::GetUnorderedMovies() const
{
    const Lock lock(mutex);
    const std::unordered_set<MovieIndex> ordered(playList.begin(), playList.end());
    std::vector<MovieIndex> rest;
    for (const auto& [movieIndex, entry] : movies)
        if (!ordered.contains(movieIndex))
            rest.push_back(movieIndex);
    return rest;
}

std::vector<MovieListEntry> OrderedMovieList::CopyMovies() const
{
    const Lock lock(mutex);
    std::vector<MovieListEntry> copies;
    copies.reserve(movies.size());
    AccountCopies accounts;
    for (const MovieIndex movieIndex : playList)
        if (const MovieListEntry* const entry = FindEntry(movieIndex))
            copies.push_back(CopyApart(*entry, accounts));
    for (const MovieIndex movieIndex : GetUnorderedMovies())
        copies.push_back(CopyApart(*FindEntry(movieIndex), accounts));
    return copies;
}

std::vector<OrderedMovieList::PendingEntry> OrderedMovieList::CopyPendingEntries() const
{
    const Lock lock(mutex);
    std::vector<PendingEntry> copies;
    AccountCopies accounts;
    for (const PendingEntry& pending : pendingEntries)
        copies.push_back({CopyApart(pending.entry, accounts), pending.annotations});
    return copies;
}

ChangeCount OrderedMovieList::CountChanges() const
{
    const Lock lock(mutex);
    return changes;
}
