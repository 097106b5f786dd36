#pragma once

#include "common/annotations/ChangeCount.h"
#include "common/annotations/MovieIndex.h"
#include "common/session/LockedEntry.h"
#include "common/session/MovieListEntry.h"
#include "common/session/PlaylistGroup.h"

#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <utility>
#include <vector>

struct MovieAnnotations;

/// One item of the server's announcement of new items.
struct NewMovieRecord {
    int registrationSerial = -1; ///< of the client that added it
    std::string fileName;
    std::string hash;
    MovieIndex movieIndex = MovieIndex_Invalid;
};

/// Registered items that now have their numbers, and what some of them brought along.
struct RegistrationResult {
    std::vector<MovieIndex> movieIndexes;
    std::map<MovieIndex, std::shared_ptr<MovieAnnotations>> annotations;
};

/// The media items of a session, their play order and groups, and the items that this client has
/// registered and that have no number yet.
///
/// A movie index names an item as long as the session lives; a position counts in the play order, from 0. An
/// item may be known before the play order has it. Every operation takes the lock itself.
///
/// An item is read as a copy (GetEntry) or under the lock (GetLockedEntry), and changed by ChangeEntry.
class OrderedMovieList
{
public:
    OrderedMovieList() = default;
    OrderedMovieList(const OrderedMovieList&) = delete;
    OrderedMovieList& operator=(const OrderedMovieList&) = delete;

    /// For several reads that have to agree.
    PlaylistLockHandle GetLock() const { return PlaylistLockHandle(mutex); }
    PlaylistLockHandle TryGetLock() const { return PlaylistLockHandle(mutex, std::try_to_lock); }

    // -- Reading and changing an item

    /// A copy, which may be kept while the user is asked or a file is read. The caller knows that the item is
    /// there; otherwise that is logged and the copy is empty. It is const so that nobody changes it by
    /// mistake.
    const MovieListEntry GetEntry(MovieIndex movieIndex) const;
    LockedEntry GetLockedEntry(MovieIndex movieIndex) const;
    /// Calls `change` with the item, under the lock, and counts it. False, and nothing is called, when the
    /// item is not there. What the others have to see too goes through SessionOperations.
    bool ChangeEntry(MovieIndex movieIndex, const std::function<void(MovieListEntry&)>& change,
                     EntryChange kind = EntryChange::Work);

    // -- By number and position

    bool IsMovieIndexValid(MovieIndex movieIndex) const;
    bool WasRemoved(MovieIndex movieIndex) const; ///< it was in the session once

    int GetPlayListPosition(MovieIndex movieIndex) const; ///< -1 when it is not in the play order
    int GetPlayListSize() const;
    std::vector<MovieIndex> GetPlayList() const; ///< the play order
    MovieIndex GetFirstMovieIndex() const;
    /// The neighbours in the play order. Wrapping, a single item has no next one but is its own previous one.
    MovieIndex GetNextMovieIndex(MovieIndex movieIndex, bool wrap) const;
    MovieIndex GetPreviousMovieIndex(MovieIndex movieIndex, bool wrap) const;

    // -- Finding. The first match is the one with the lowest movie index.

    MovieIndex FindMovieIndexByUrl(const std::string& url) const;
    MovieIndex FindMovieIndexBySerial(int registrationSerial) const;
    std::vector<MovieIndex> FindMovieIndexesByName(const std::string& fileName) const;
    std::vector<MovieIndex> FindMovieIndexesByHash(const std::string& hash) const;
    std::vector<MovieIndex>
    FindMovieIndexesByPath(const std::string& path) const; ///< their file is or was there
    std::vector<MovieIndex> FindMovieIndexesLinkedTo(const std::string& hash) const;
    /// The film that a sequence names so (GetNameInSequences). `former`: what some items were before, for the
    /// names from then.
    LockedEntry FindEntryBySequenceCrc(const std::string& crc,
                                       const std::map<MovieIndex, MovieListEntry>& former = {}) const;
    /// Names the item in the names of sequences: its `sequenceCrc`, and where others have the same, with its
    /// number behind it, such as "E3069283-12". Empty while its media is not known.
    std::string GetNameInSequences(MovieIndex movieIndex) const;
    LockedEntry FindEntryByFtrackAssetVersionId(const std::string& id) const;
    LockedEntry FindEntryByShotgunVersionId(int id) const;
    std::map<MovieIndex, MovieListEntry> CollectEntriesWithHash(const std::string& hash) const;
    std::vector<MovieListEntry> CollectPendingWithHash(const std::string& hash) const;
    /// Those that the test, which must not read files, is true of; last come those without a number.
    std::vector<MovieListEntry> CollectItems(const std::function<bool(const MovieListEntry&)>& test) const;

    bool ContainsHash(const std::string& hash) const;
    bool ContainsEncryptedMedia() const;
    // These look among the items without a number too.
    bool ContainsFtrackAssetVersion(const std::string& id) const;
    bool ContainsNimDailies(int id) const;
    bool ContainsShotgunVersion(int id) const;
    /// Somebody took them out: a refresh of their playlist does not bring them back.
    std::set<int> GetRemovedShotgunVersions() const;
    void RememberRemovedShotgunVersions(const std::set<int>& ids); ///< from a file or an earlier visit

    struct ShotgunPlaylist {
        int projectId, playListId;
        bool operator==(const ShotgunPlaylist&) const = default;
    };
    std::vector<ShotgunPlaylist> GetShotgunPlaylistIds() const; ///< each playlist that items came from once

    // -- Changing items

    void ReplaceEntry(const MovieListEntry& entry, MovieIndex movieIndex);
    void SetMoviePath(MovieIndex movieIndex, const std::string& path);
    void MarkAddedLocally(MovieIndex movieIndex);
    void ResetAllFramePositions();
    /// Of one image sequence, or of all.
    void SetSequenceFrameRate(float rate, MovieIndex only = MovieIndex_Invalid);
    void UpdateAllSequenceCrcs();
    void ForgetEncryptedMediaFiles();

    // -- Order

    /// A received order: items that it does not name are removed, numbers without an item are dropped. False
    /// when nothing changes.
    bool SetPlayList(const std::vector<MovieIndex>& movieIndexes);
    /// Ignored unless it is as long as the present order.
    void SetPlayListOrder(const std::vector<MovieIndex>& movieIndexes);
    // Sorting sorts the selected group, or without one the play order.
    void SortByName(bool ascending);
    void SortByStatus(bool descending, MovieIndex currentMovieIndex); ///< by GetListStatus

    // -- Coming and going

    struct PendingEntry {
        MovieListEntry entry;
        std::shared_ptr<MovieAnnotations> annotations; ///< null when it has none
    };
    void AddPendingEntry(const MovieListEntry& entry,
                         std::shared_ptr<MovieAnnotations> annotations = nullptr);
    bool HasPendingEntries() const;
    /// Nothing happens when no item with that serial waits for its number.
    void ChangePendingEntry(int registrationSerial, const std::function<void(PendingEntry&)>& change);
    /// The items of this client among the announced ones get their numbers; they are not yet in the play
    /// order.
    RegistrationResult RegisterPendingMovies(const std::vector<NewMovieRecord>& records);
    void AddRemoteMovies(const std::vector<NewMovieRecord>& records);
    std::vector<MovieIndex> GetUnorderedMovies() const; ///< numbered, without a place in the play order
    /// Groups keep them: see RemoveMovieFromAllGroups.
    void RemoveMovies(const std::vector<MovieIndex>& movieIndexes);
    void Clear();

    // -- Links: the linked item is shown beside the other

    /// The item that a link of that one names, by its fingerprint or by the hash of its whole file. Versions
    /// of a shot may share the fingerprint, even with the item that they are compared with: the first one
    /// counts.
    LockedEntry FindNamedByLink(const std::string& linkedHash, MovieIndex movieIndex) const;
    /// By what everybody finds the other item; empty when nothing tells it from an earlier one.
    std::string GetLinkedHashFor(MovieIndex movieIndex, MovieIndex otherMovie) const;
    LockedEntry GetLinkedEntry(MovieIndex movieIndex) const;
    bool HasLinkedMovie(MovieIndex movieIndex) const;

    // -- Groups, sorted by name. Names are compared exactly; a group that does not exist gives false, -1 or
    // nothing. A group may name items that the play order lacks: they are not present.

    bool AddGroup(const std::string& name); ///< false when there is one
    void RemoveGroup(const std::string& name);
    bool GroupExists(const std::string& name) const;
    int GetGroupCount() const;
    std::vector<PlaylistGroup> GetGroups() const;
    PlaylistGroup FindGroup(const std::string& name) const;
    std::string GetCurrentGroupName() const; ///< the selected one; empty: the whole play order
    void SetCurrentGroupName(const std::string& name);

    /// The names of the groups that it was in, once for each time.
    std::vector<std::string> RemoveMovieFromAllGroups(MovieIndex movieIndex);
    bool SetGroupMovies(const std::string& name, const std::vector<MovieIndex>& movieIndexes);
    bool SetGroupFileIndexes(const std::string& name, const std::vector<int>& fileMovieIndexes);
    /// Brings the members into the order of the session file; false while some of them are missing.
    bool ResolveGroupFileIndexes(const std::string& name);
    bool IsMovieInGroup(const std::string& name, MovieIndex movieIndex) const;
    std::vector<MovieIndex> GetGroupMovieIndexes(const std::string& name, bool onlyPresent) const;
    /// As in the play order, but from an item outside the group to its first one.
    MovieIndex GetNextMovieIndexInGroup(MovieIndex movieIndex, bool wrap, const std::string& name) const;
    MovieIndex GetPreviousMovieIndexInGroup(MovieIndex movieIndex, bool wrap, const std::string& name) const;
    /// The items whose file name contains the text: those of the group, or all when no group is named.
    std::vector<MovieIndex> FilterMovieIndexes(const std::string& text, const std::string& groupName) const;

    // -- Saving

    /// Copies of the items in play order that share nothing with them: accounts are copied too, streams left
    /// out. Those that have a number and no place in the order yet come last.
    std::vector<MovieListEntry> CopyMovies() const;
    std::vector<PendingEntry> CopyPendingEntries() const; ///< likewise, but for the annotations
    ChangeCount CountChanges() const;                     ///< of items, order and groups

private:
    using Movies = std::map<MovieIndex, MovieListEntry>;

    MovieListEntry* FindEntry(MovieIndex movieIndex); ///< null when there is none
    const MovieListEntry* FindEntry(MovieIndex movieIndex) const;
    template <class Test> const MovieListEntry* First(Test test) const;
    template <class Test> LockedEntry LockFirst(Test test) const;
    template <class Test> std::vector<MovieIndex> All(Test test) const;
    template <class Test> std::vector<MovieIndex> AllMarked(const std::string& mark, Test test) const;
    template <class Test> bool AnyPending(Test test) const;
    template <class Test> bool AnyWithPending(Test test) const;
    void RenumberSameNames(const std::vector<NewMovieRecord>& records);
    void RememberRemoved(const MovieListEntry& entry);
    template <class Less> void SortSelected(Less less);
    PlaylistGroup* GroupNamed(const std::string& name);
    const PlaylistGroup* GroupNamed(const std::string& name) const;

    mutable std::recursive_mutex mutex;
    Movies movies;
    /// Each hash and path that an item has or had, so that thousands of files can be compared with thousands
    /// of items. Finding one brings them up to date.
    mutable std::set<std::pair<std::string, MovieIndex>> marks;
    mutable std::set<MovieIndex> unmarkedMovies; ///< they have changed since then
    std::vector<MovieIndex> playList;
    std::vector<PendingEntry> pendingEntries;
    std::set<MovieIndex> removedMovies;
    std::set<int> removedShotgunVersions;
    std::vector<PlaylistGroup> groups;
    std::string currentGroupName;
    ChangeCount changes;
};
