#include "common/session/SessionState.h"

#include "common/foundations/GuiQueue.h"
#include "common/foundations/Log.h"
#include "common/session/MovieAnnotations.h"

#include <algorithm>
#include <ctime>
#include <unordered_map>

SessionState::SessionState()
{
    displayStore.onRemoved = [this](const IDisplayEntry& entry) {
        ForgetDisplayEntry(entry);
        undoStacks.RemoveRecord(entry);
    };
}

SessionState::~SessionState() = default;

// -- This client in it

void SessionState::ForgetOrigin()
{
    subject.clear();
    chatText.clear();
    exportFolder.clear();
    ForgetFiles();
}

void SessionState::ForgetFiles()
{
    // The next session shall not be saved over this one. It may be the same: who returns to it has no notes
    // yet.
    sessionFilePath.clear();
    knownSessionFiles.clear();
    savedItems.clear();
    autoSavedCopies = std::make_shared<Guarded<std::set<std::string>>>();
}

bool SessionState::HasLostSavedItems() const
{
    const auto isSaved = [this](const MovieListEntry& item) {
        return savedItems.contains(item.registrationSerial);
    };
    return !sessionFilePath.empty() && !savedItems.empty() &&
           std::ranges::none_of(playList.CopyMovies(), isSaved) &&
           std::ranges::none_of(playList.CopyPendingEntries(), isSaved,
                                &OrderedMovieList::PendingEntry::entry);
}

bool SessionState::IsOffline() const
{
    const SessionPhase now = phase;
    return now == SessionPhase::None || now == SessionPhase::Local;
}

bool SessionState::IsRoomOpen() const
{
    return phase < SessionPhase::Closed;
}

bool SessionState::IsSessionActive() const
{
    const SessionPhase now = phase;
    return now == SessionPhase::Local || now == SessionPhase::Live || now == SessionPhase::Closed;
}

bool SessionState::IsReplayed() const
{
    const SessionPhase now = phase;
    return now == SessionPhase::Replaying || now == SessionPhase::Unheard;
}

// -- Items

MovieIndex SessionState::GetDisplayedMovieIndex() const
{
    const LockedEntry current = playList.GetLockedEntry(currentMovieIndex);
    if (!current)
        return MovieIndex_Invalid;
    if (leftFrameActive || current->linkedHash.empty())
        return currentMovieIndex;
    return playList.GetLinkedEntry(currentMovieIndex)->movieIndex;
}

bool SessionState::IsCurrentMovieLocated() const
{
    const LockedEntry current = playList.GetLockedEntry(currentMovieIndex);
    return current && !current->fullPathFileName.empty() &&
           playList.GetPlayListPosition(currentMovieIndex) != -1;
}

DrawingCamera SessionState::GetCamera() const
{
    const ViewState now = view.Copy();
    return now.is360 ? DrawingCamera{cameraPitch, cameraYaw, now.fieldOfView360} : DrawingCamera();
}

/// The entries of the play order, each position by itself.
template <class Test> int SessionState::CountInPlayOrder(Test test) const
{
    const PlaylistLockHandle lock = playList.GetLock();
    const std::vector<MovieIndex> order = playList.GetPlayList();
    return static_cast<int>(std::count_if(order.begin(), order.end(), [&](MovieIndex movieIndex) {
        const LockedEntry entry = playList.GetLockedEntry(movieIndex);
        return entry && test(*entry);
    }));
}

int SessionState::CountMoviesNamed(const std::string& fileName) const
{
    return CountInPlayOrder([&](const MovieListEntry& entry) { return entry.fileName == fileName; });
}

bool SessionState::AllMoviesLocated() const
{
    return CountInPlayOrder([](const MovieListEntry& entry) { // a sequence has a file once it is shown
               return entry.LacksMedia() && !entry.IsRefFile();
           }) == 0;
}

int SessionState::GetPlayedFrame(bool looping, double later) const
{
    const LockedEntry item = playList.GetLockedEntry(currentMovieIndex);
    return playback.GetFrame(*item, looping, later);
}

bool SessionState::SetMovieHandles(MovieIndex movieIndex, int inHandle, int outHandle)
{
    const LockedEntry item = playList.GetLockedEntry(movieIndex);
    if (item->inHandle == inHandle && item->outHandle == outHandle)
        return false;
    return playList.ChangeEntry(movieIndex, [&](MovieListEntry& entry) {
        entry.inHandle = inHandle;
        entry.outHandle = outHandle;
    });
}

void SessionState::SetMoviePlayRange(MovieIndex movieIndex, int inFrame, int outFrame, bool playOnlyRange)
{
    const LockedEntry item = playList.GetLockedEntry(movieIndex);
    if (item->inFrame == inFrame && item->outFrame == outFrame && item->playOnlyRange == playOnlyRange)
        return; // the user's own line has come back
    playList.ChangeEntry(movieIndex, [&](MovieListEntry& entry) {
        entry.inFrame = inFrame;
        entry.outFrame = outFrame;
        entry.playOnlyRange = playOnlyRange;
    });
}

void SessionState::SetMovieUserData(MovieIndex movieIndex, const std::string& text)
{
    if (playList.GetLockedEntry(movieIndex)->userData != text)
        playList.ChangeEntry(movieIndex, [&](MovieListEntry& entry) { entry.userData = text; });
}

void SessionState::SetUserData(const std::string& text)
{
    CHECK_THAT(IsGuiThread());
    if (userData != text)
        userDataChanges.Add(EntryChange::Work);
    userData = text;
}

// -- Participants

void SessionState::AddParticipant(const std::string& userId)
{
    CHECK_THAT(IsGuiThread());
    participants.try_emplace(userId, SessionParticipant{userId, "Guest"});
}

size_t SessionState::CountParticipants() const
{
    return IsRoomOpen() ? participants.size() : 1;
}

std::string SessionState::GetParticipantLabel(const SessionParticipant& participant,
                                              const std::string& viewerId) const
{
    return participant.userName == viewerId ? "You" : participant.displayName;
}

void SessionState::SetParticipantPointer(const std::string& userId, float x, float y)
{
    if (userId != ownUserId.Copy() && participants.count(userId))
        (*pointerPositions.Lock())[userId] = {x, y, std::time(nullptr)};
}

void SessionState::RemoveParticipantPointer(const std::string& userId)
{
    pointerPositions->erase(userId);
}

// -- Saving

ChangeCount SessionState::CountChanges()
{
    const ChangeCount ofItems = playList.CountChanges(); // its lock opens before the next closes
    return ofItems + GetDisplayStore()->changes + userDataChanges;
}

void SessionState::MarkSaved()
{
    const ChangeCount changes = CountChanges();
    savedWork = changes.work;
    MarkWritten(changes);
}

void SessionState::ForgetWorkSince(const ChangeCount& before)
{
    savedWork += CountChanges().work - before.work;
}

void SessionState::MarkWritten(const ChangeCount& changes)
{
    writtenChanges = std::max(writtenChanges, changes.all);
}

/// The members stand as in the session file that brought them.
static void OrderAsInFile(PlaylistGroup& group, const std::vector<MovieListEntry>& movies)
{
    std::unordered_map<int, size_t> places;
    for (const int fileMovieIndex : group.fileMovieIndexes)
        places.emplace(fileMovieIndex, places.size());
    std::unordered_map<MovieIndex, size_t> order;
    for (const MovieListEntry& movie : movies)
        if (const auto place = places.find(movie.fileMovieIndex); place != places.end())
            order.emplace(movie.movieIndex, place->second);
    std::ranges::stable_sort(group.movieIndexes, {}, [&](MovieIndex movie) {
        const auto place = order.find(movie);
        return place == order.end() ? places.size() : place->second;
    });
}

/// Items without a number of the server get one that holds in the snapshot alone.
static void AddPendingItems(std::vector<OrderedMovieList::PendingEntry> items, SessionSnapshot& snapshot)
{
    MovieIndex first = 0;
    for (const MovieListEntry& movie : snapshot.movies)
        first = std::max(first, movie.movieIndex.Next());
    MovieIndex next = first;
    for (OrderedMovieList::PendingEntry& pending : items) {
        pending.entry.movieIndex = next;
        for (PlaylistGroup& group : snapshot.groups)
            if (std::ranges::count(pending.entry.pendingGroupNames, group.name) > 0)
                group.movieIndexes.push_back(next);
        if (pending.annotations)
            CopyAnnotations(*pending.annotations, next, snapshot.annotations);
        snapshot.movies.push_back(std::move(pending.entry));
        next = next.Next();
    }
    // The others keep the order that the user has given them, also when an item of their file never comes.
    for (PlaylistGroup& group : snapshot.groups)
        if (!group.fileMovieIndexes.empty() && !group.movieIndexes.empty() &&
            group.movieIndexes.back() >= first)
            OrderAsInFile(group, snapshot.movies);
}

SessionSnapshot SessionState::TakeSnapshot(const SessionSnapshot::Stereo& stereo,
                                           std::vector<OrderedMovieList::PendingEntry> awaited)
{
    SessionSnapshot snapshot;
    snapshot.changes = CountChanges();
    snapshot.movies = playList.CopyMovies();
    snapshot.groups = playList.GetGroups();
    snapshot.removedShotgunVersions = playList.GetRemovedShotgunVersions();
    snapshot.annotations.CopyFrom(*GetDisplayStore());
    AddPendingItems(playList.CopyPendingEntries(), snapshot);
    AddPendingItems(std::move(awaited), snapshot);
    snapshot.userData = userData;
    snapshot.chatText = chatText;
    const auto self = participants.find(ownUserId.Copy());
    const bool hasName = self != participants.end() && !self->second.displayName.empty();
    snapshot.noteUser = hasName ? self->second.displayName : "Quorvane";
    snapshot.stereo = stereo;
    return snapshot;
}
