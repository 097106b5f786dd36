#include "common/session/SessionState.h"

#include "common/foundations/Encodings.h"

#include <algorithm>
#include <ctime>

SessionState::SessionState()
{
    displayStore.onRemoved = [this](const IDisplayEntry& entry) {
        ForgetDisplayEntry(entry);
        undoStacks.RemoveRecord(entry);
    };
}

SessionState::~SessionState() = default;

// -- Items

int SessionState::GetDisplayedMovieIndex() const
{
    const PlaylistLockHandle lock = playList.GetLock();
    const MovieListEntry* const current = playList.FindEntry(currentMovieIndex);
    if (!current)
        return -1;
    if (leftFrameActive || current->linkedHash.empty())
        return currentMovieIndex;
    return static_cast<int>(playList.FindMovieIndexByHash(current->linkedHash));
}

MovieListEntry& SessionState::GetDisplayedEntry()
{
    const PlaylistLockHandle lock = playList.GetLock();
    if (!leftFrameActive && playList.HasLinkedMovie(currentMovieIndex))
        return playList.GetLinkedEntry(currentMovieIndex);
    return playList.GetEntry(currentMovieIndex);
}

MovieListEntry& SessionState::GetEntryUnderFrame(int frame)
{
    const int movieIndex = sequence->SequenceFrameToMovieFrame(frame).first;
    const PlaylistLockHandle lock = playList.GetLock();
    MovieListEntry& current = playList.GetEntry(currentMovieIndex);
    MovieListEntry* const part = current.IsRefFile() ? playList.FindEntry(movieIndex) : nullptr;
    return part ? *part : current;
}

bool SessionState::IsCurrentMovieLocated() const
{
    const PlaylistLockHandle lock = playList.GetLock();
    const MovieListEntry* const current = playList.FindEntry(currentMovieIndex);
    return current && !current->fullPathFileName.empty() &&
           playList.GetPlayListPosition(currentMovieIndex) != -1;
}

std::string SessionState::GetCurrentMovieHash() const
{
    const PlaylistLockHandle lock = playList.GetLock();
    const MovieListEntry* const current = playList.FindEntry(currentMovieIndex);
    return current ? current->hash : "";
}

DrawingCamera SessionState::GetCamera() const
{
    const ViewState now = view.Copy();
    return now.is360 ? DrawingCamera{cameraPitch, cameraYaw, now.fieldOfView360} : DrawingCamera();
}

int SessionState::GetNextMovieIndex() const
{
    return static_cast<int>(playList.GetNextMovieIndex(currentMovieIndex, true));
}

int SessionState::GetPreviousMovieIndex() const
{
    return static_cast<int>(playList.GetPreviousMovieIndex(currentMovieIndex, true));
}

/// The entries of the play order, each position by itself.
template <class Test> int SessionState::CountInPlayOrder(Test test) const
{
    const PlaylistLockHandle lock = playList.GetLock();
    const std::vector<uint32_t> order = playList.GetPlayList();
    return static_cast<int>(std::count_if(order.begin(), order.end(), [&](uint32_t movieIndex) {
        const MovieListEntry* const entry = playList.FindEntry(movieIndex);
        return entry && test(*entry);
    }));
}

int SessionState::CountMoviesNamed(const std::string& fileName) const
{
    return CountInPlayOrder([&](const MovieListEntry& entry) { return entry.fileName == fileName; });
}

bool SessionState::AllMoviesLocated() const
{
    return CountInPlayOrder([](const MovieListEntry& entry) { return entry.fullPathFileName.empty(); }) == 0;
}

int SessionState::FindMovieIndexInPlayOrderByHash(const std::string& hash) const
{
    const PlaylistLockHandle lock = playList.GetLock();
    for (const uint32_t movieIndex : playList.GetPlayList()) {
        const MovieListEntry* const entry = playList.FindEntry(movieIndex);
        if (entry && entry->hash == hash)
            return static_cast<int>(movieIndex);
    }
    return -1;
}

int SessionState::FindMovieIndexForFile(const std::string& path) const
{
    const std::string fingerprint = ComputeFileFingerprint(path);
    return fingerprint.empty() ? -1 : FindMovieIndexInPlayOrderByHash(fingerprint);
}

void SessionState::RecomputeNextMovieIndex()
{
    for (const uint32_t movieIndex : playList.GetPlayList())
        nextMovieIndex = std::max(nextMovieIndex, movieIndex);
    ++nextMovieIndex;
}

/// For settings that a session file keeps.
template <class Change> void SessionState::ChangeMovie(uint32_t movieIndex, Change change)
{
    const PlaylistLockHandle lock = playList.GetLock();
    if (MovieListEntry* const entry = playList.FindEntry(movieIndex)) {
        change(*entry);
        playList.SetChanged();
    }
}

void SessionState::SetMovieHandles(uint32_t movieIndex, int inHandle, int outHandle)
{
    ChangeMovie(movieIndex, [&](MovieListEntry& entry) {
        entry.inHandle = inHandle;
        entry.outHandle = outHandle;
    });
}

void SessionState::SetMoviePlayRange(uint32_t movieIndex, int inFrame, int outFrame, bool playOnlyRange)
{
    ChangeMovie(movieIndex, [&](MovieListEntry& entry) {
        entry.inFrame = inFrame;
        entry.outFrame = outFrame;
        entry.playOnlyRange = playOnlyRange;
    });
}

void SessionState::SetMovieUserData(uint32_t movieIndex, const std::string& text)
{
    ChangeMovie(movieIndex, [&](MovieListEntry& entry) { entry.userData = text; });
}

// -- Participants

void SessionState::AddParticipant(const std::string& userId)
{
    participants.try_emplace(userId, SessionParticipant{userId, "Guest", "", 0});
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

bool SessionState::NeedsSaving()
{
    return playList.IsChanged() || GetDisplayStore()->changed;
}

SessionSnapshot SessionState::TakeSnapshot(const SessionSnapshot::Stereo& stereo, bool forSaving)
{
    SessionSnapshot snapshot;
    snapshot.movies = playList.CopyMovies();
    snapshot.groups = playList.GetGroups();
    {
        const LockedStore store = GetDisplayStore();
        snapshot.annotations.CopyFrom(*store);
        if (forSaving)
            store->changed = false;
    }
    if (forSaving)
        playList.SetChanged(false);
    snapshot.userData = userData;
    snapshot.chatText = chatText;
    const auto self = participants.find(ownUserId.Copy());
    const bool hasName = self != participants.end() && !self->second.displayName.empty();
    snapshot.noteUser = hasName ? self->second.displayName : "Quorvane";
    snapshot.stereo = stereo;
    return snapshot;
}

void SessionState::SaveFailed()
{
    playList.SetChanged();
    GetDisplayStore()->changed = true;
}
