#pragma once

#include "common/session/MovieListEntry.h"
#include "common/session/PlaylistGroup.h"

#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

struct MovieAnnotations;

/// Holds the playlist's lock. The thread that has it may lock again.
using PlaylistLockHandle = std::unique_lock<std::recursive_mutex>;

/// One item of the server's announcement of new items.
struct NewMovieRecord {
    int registrationSerial = -1; ///< of the client that added it
    std::string fileName;
    std::string hash;
    uint32_t movieIndex = MovieIndex_Invalid;
};

/// Registered items that now have their numbers, and what some of them brought along.
struct RegistrationResult {
    std::vector<uint32_t> movieIndexes;
    std::map<uint32_t, std::shared_ptr<MovieAnnotations>> annotations;
};

/// The media items of a session, their play order and groups, and the items that this client has
/// registered and that have no number yet.
///
/// A movie index names an item as long as the session lives; a position counts in the play order, from 0. An
/// item may be known before the play order has it. Every operation takes the lock itself. References to
/// entries last until the item is removed: whoever is not on the GUI thread, or changes what others read,
/// holds `GetLock` while he uses one. Where an item is not found, the reference is to an empty entry that
/// nobody else sees.
class OrderedMovieList
{
public:
    OrderedMovieList() = default;
    OrderedMovieList(const OrderedMovieList&) = delete;
    OrderedMovieList& operator=(const OrderedMovieList&) = delete;

    struct LockedEntry {
        PlaylistLockHandle lock;
        MovieListEntry& entry;
    };
    PlaylistLockHandle GetLock() const { return PlaylistLockHandle(mutex); }
    PlaylistLockHandle TryGetLock() const { return PlaylistLockHandle(mutex, std::try_to_lock); }
    LockedEntry GetLockedEntry(uint32_t movieIndex);
    LockedEntry GetLockedEntryAtPosition(int position);

    // -- By number and position

    bool IsMovieIndexValid(uint32_t movieIndex) const;
    MovieListEntry* FindEntry(uint32_t movieIndex); ///< null when there is none
    const MovieListEntry* FindEntry(uint32_t movieIndex) const;
    MovieListEntry& GetEntry(uint32_t movieIndex); ///< the caller knows that it is there; else it is logged
    MovieListEntry& GetEntryAtPosition(int position);
    uint32_t GetMovieIndexAtPosition(int position) const;
    int GetPlayListPosition(uint32_t movieIndex) const; ///< -1 when it is not in the play order
    bool IsPositionValid(int position) const;
    int GetPlayListSize() const;
    std::vector<uint32_t> GetPlayList() const; ///< the play order
    uint32_t GetFirstMovieIndex() const;
    uint32_t GetLastMovieIndex() const;
    /// The neighbours in the play order. Wrapping, a single item has no next one but is its own previous one.
    uint32_t GetNextMovieIndex(uint32_t movieIndex, bool wrap) const;
    uint32_t GetPreviousMovieIndex(uint32_t movieIndex, bool wrap) const;

    // -- Finding. The first match is the one with the lowest movie index.

    uint32_t FindMovieIndexByHash(const std::string& hash) const;
    uint32_t FindMovieIndexByUrl(const std::string& url) const;
    uint32_t FindMovieIndexByStream(const IDataStream* stream) const;
    std::vector<uint32_t> FindMovieIndexesByName(const std::string& fileName) const;
    std::vector<uint32_t> FindMovieIndexesByHash(const std::string& hash) const;
    std::vector<uint32_t> FindMovieIndexesLinkedTo(const std::string& hash) const;
    MovieListEntry& FindEntryBySequenceCrc(const std::string& crc);
    MovieListEntry& FindEntryByFtrackAssetVersionId(const std::string& id);
    MovieListEntry& FindEntryByShotgunVersionId(int id);
    std::map<uint32_t, MovieListEntry> CollectEntriesWithHash(const std::string& hash) const;
    std::vector<MovieListEntry> CollectPendingWithHash(const std::string& hash) const;

    bool ContainsHash(const std::string& hash) const;
    bool ContainsUrl(const std::string& url) const;
    bool ContainsEncryptedMedia() const;
    // These look among the items without a number too.
    bool ContainsPendingHash(const std::string& hash) const; ///< among those only
    bool ContainsPath(const std::string& path) const;
    bool ContainsFtrackAssetVersion(const std::string& id) const;
    bool ContainsNimDailies(int id) const;
    bool ContainsShotgunVersion(int id) const;
    bool WasShotgunVersionRemoved(int id) const; ///< the user took it out: a refresh does not bring it back

    struct ShotgunPlaylist {
        int projectId, playListId;
        bool operator==(const ShotgunPlaylist&) const = default;
    };
    std::vector<ShotgunPlaylist> GetShotgunPlaylistIds() const; ///< each playlist that items came from once

    // -- Changing items

    void ReplaceEntry(const MovieListEntry& entry, uint32_t movieIndex);
    void SetMoviePath(uint32_t movieIndex, const std::string& path);
    void MarkAddedLocally(uint32_t movieIndex);
    void ResetAllFramePositions();
    void SetSequenceFrameRate(float rate); ///< of all image sequences
    void UpdateAllSequenceCrcs();
    void RenumberSameNames(const std::string& fileName);
    void ForgetEncryptedMediaFiles();

    // -- Order

    /// A received order: items that it does not name are removed, numbers without an item are dropped. False
    /// when nothing changes.
    bool SetPlayList(const std::vector<uint32_t>& movieIndexes);
    void SetPlayListOrder(const std::vector<uint32_t>& movieIndexes); ///< only one of the same length
    /// Together, in their old order; the position counts in the old order.
    void MoveMoviesToPosition(const std::vector<uint32_t>& movieIndexes, int position);
    // Sorting sorts the selected group, or without one the play order.
    void SortByName(bool ascending);
    void SortByStatus(bool descending, uint32_t currentMovieIndex); ///< by GetListStatus

    // -- Coming and going

    void AddPendingEntry(const MovieListEntry& entry,
                         std::shared_ptr<MovieAnnotations> annotations = nullptr);
    void AddPendingEntries(const std::vector<MovieListEntry>& entries);
    bool HasPendingEntries() const;
    void ComputePendingHashes();
    /// The items of this client among the announced ones get their numbers; they are not yet in the play
    /// order.
    RegistrationResult RegisterPendingMovies(const std::vector<NewMovieRecord>& records);
    void AddRemoteMovies(const std::vector<NewMovieRecord>& records);
    void
    RemoveMovies(const std::vector<uint32_t>& movieIndexes); ///< groups keep them: RemoveMovieFromAllGroups
    void Clear();

    // -- Links: the linked item is shown beside the other

    void LinkMovie(uint32_t movieIndex, uint32_t linkedMovieIndex);
    void UnlinkMovie(uint32_t movieIndex);
    void UnlinkAllMovies();
    MovieListEntry& GetLinkedEntry(uint32_t movieIndex);
    bool HasLinkedMovie(uint32_t movieIndex) const;

    // -- Groups, sorted by name. Names are compared exactly; a group that does not exist gives false, -1 or
    // nothing. A group may name items that the play order lacks: they are not present.

    bool AddGroup(const std::string& name); ///< false when there is one
    void RemoveGroup(const std::string& name);
    void ClearGroups();
    bool GroupExists(const std::string& name) const;
    int GetGroupCount() const;
    std::vector<PlaylistGroup> GetGroups() const;
    PlaylistGroup FindGroup(const std::string& name) const;
    std::string GetCurrentGroupName() const; ///< the selected one; empty: the whole play order
    void SetCurrentGroupName(const std::string& name);

    bool AddMovieToGroup(const std::string& name, uint32_t movieIndex);
    bool RemoveMovieFromGroup(const std::string& name, uint32_t movieIndex);
    /// The names of the groups that it was in, once for each time.
    std::vector<std::string> RemoveMovieFromAllGroups(uint32_t movieIndex);
    bool SetGroupMovies(const std::string& name, const std::vector<uint32_t>& movieIndexes);
    bool SetGroupFileIndexes(const std::string& name, const std::vector<int>& fileMovieIndexes);
    /// Brings the members into the order of the session file; false while some of them are missing.
    bool ResolveGroupFileIndexes(const std::string& name);
    bool IsMovieInGroup(const std::string& name, uint32_t movieIndex) const;
    std::vector<std::string> GetGroupNamesOfMovie(uint32_t movieIndex) const;
    std::vector<uint32_t> GetGroupMovieIndexes(const std::string& name, bool onlyPresent) const;
    std::vector<int> GetGroupPositions(const std::string& name, bool onlyPresent) const;
    int GetPositionInGroup(uint32_t movieIndex, const std::string& name) const;
    /// As in the play order, but from an item outside the group to its first one.
    uint32_t GetNextMovieIndexInGroup(uint32_t movieIndex, bool wrap, const std::string& name) const;
    uint32_t GetPreviousMovieIndexInGroup(uint32_t movieIndex, bool wrap, const std::string& name) const;
    void MoveGroupMoviesToPosition(const std::string& name, const std::vector<uint32_t>& movieIndexes,
                                   int position);
    /// The items of the group, or without a name of the play order, whose file name has the text.
    std::vector<uint32_t> FilterMovieIndexes(const std::string& text, const std::string& groupName) const;

    // -- Saving

    /// Copies of the items in play order that share nothing with them: accounts are copied too, streams left
    /// out.
    std::vector<MovieListEntry> CopyMovies() const;
    /// Set by changes of items, order and groups, cleared by whoever has saved them. Who changes an entry in
    /// place sets it himself.
    bool IsChanged() const;
    void SetChanged(bool value = true);

private:
    struct PendingEntry {
        MovieListEntry entry;
        std::shared_ptr<MovieAnnotations> annotations;
    };
    using Movies = std::map<uint32_t, MovieListEntry>;

    template <class Test> const MovieListEntry* First(Test test) const;
    template <class Test> MovieListEntry& FirstOrEmpty(Test test);
    template <class Test> std::vector<uint32_t> All(Test test) const;
    template <class Test> bool AnyPending(Test test) const;
    template <class Test> bool AnyWithPending(Test test) const;
    void RenumberSameNames(const std::vector<NewMovieRecord>& records);
    void RememberRemoved(const MovieListEntry& entry);
    template <class Less> void SortSelected(Less less);
    PlaylistGroup* GroupNamed(const std::string& name);
    const PlaylistGroup* GroupNamed(const std::string& name) const;

    mutable std::recursive_mutex mutex;
    Movies movies;
    std::vector<uint32_t> playList;
    std::vector<PendingEntry> pendingEntries;
    std::set<int> removedShotgunVersions;
    std::vector<PlaylistGroup> groups;
    std::string currentGroupName;
    bool changed = false;
};
