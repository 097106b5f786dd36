#pragma once

#include "common/annotations/DisplayStore.h"
#include "common/annotations/MovieIndex.h"
#include "common/annotations/UndoStacks.h"
#include "common/foundations/EncryptionKeys.h"
#include "common/foundations/FileVersion.h"
#include "common/foundations/Guarded.h"
#include "common/session/DrawingTool.h"
#include "common/session/DrawingsUnderWay.h"
#include "common/session/OrderedMovieList.h"
#include "common/session/SequenceParts.h"
#include "common/session/SessionParticipant.h"
#include "common/session/SessionSnapshot.h"
#include "common/session/SharedPlayback.h"
#include "common/session/ViewState.h"

#include <atomic>
#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <vector>

/// The annotations with the state's lock held. The thread that has the lock may take it again.
class LockedStore
{
public:
    LockedStore(std::unique_lock<std::recursive_mutex> lock, DisplayStore& store)
        : lock(std::move(lock)), store(&store)
    {
    }
    DisplayStore* operator->() const { return store; }
    DisplayStore& operator*() const { return *store; }
    /// False when TryGetDisplayStore did not get the lock.
    explicit operator bool() const { return lock.owns_lock(); }

private:
    std::unique_lock<std::recursive_mutex> lock;
    DisplayStore* store;
};

/// How far this client has come with its session.
enum class SessionPhase {
    None,      ///< the program starts
    Local,     ///< on this computer alone
    Entering,  ///< from the log-in until the room tells its history
    Replaying, ///< the history is being told
    Live,      ///< in step with the others
    Closed,    ///< the room is gone, or the way to it; what it held is still here
    Unheard    ///< the same, before its history was heard
};

/// The open session: its address, what it holds, who takes part and what is looked at. There is one from the
/// start of the program to its end; rooms are joined and left with it.
///
/// The GUI thread makes every change. Other threads may read what is atomic or guarded, the playlist with its
/// own lock, and the annotations with the state's lock. They take only one of the two locks at a time; the
/// GUI thread may nest them.
class SessionState
{
public:
    SessionState();
    ~SessionState();
    SessionState(const SessionState&) = delete;
    SessionState& operator=(const SessionState&) = delete;

    // -- Which session

    std::string sessionKey;  ///< the room address before its first "@"
    std::string roomAddress; ///< lines of this session go there
    std::string subject;     ///< the session's name
    std::string userData;    ///< changed by SetUserData
    std::string chatText;
    std::string sessionFilePath; ///< as chosen last for saving
    std::set<int> savedItems;    ///< what that file has, by the items' registration serials
    /// Nothing is left of what the file has: this may be another client's session by now.
    bool HasLostSavedItems() const;
    /// By path, the session files that this session has opened whole or saved: it has all that is in them.
    std::map<std::string, FileVersion> knownSessionFiles;
    /// Files that the program has written by itself; the next copy replaces them. Whoever still writes one
    /// when the session ends keeps this record, and the next session has another.
    std::shared_ptr<Guarded<std::set<std::string>>> autoSavedCopies =
        std::make_shared<Guarded<std::set<std::string>>>();
    std::string exportFolder; ///< once it was made
    void ForgetOrigin(); ///< what follows may be another client's, and has no name, chat, file or folder yet
    void ForgetFiles();  ///< the next saving asks for a name, and automatic copies begin anew

    /// The room is joined, but the service has not yet told the key that guests are to type. Until then the
    /// window shows no key, and the scripts for going on line wait.
    bool isKeyAwaited = false;
    bool HasKeyForGuests() const { return !IsOffline() && !isKeyAwaited; }

    // -- This client in it

    /// Set by SessionLife and SessionController alone.
    std::atomic<SessionPhase> phase = SessionPhase::None;
    std::atomic<bool> isOwner = false; ///< this user has created the room

    bool IsOffline() const;                                   ///< no server session
    bool IsGuest() const { return !isOwner && !IsOffline(); } ///< in somebody else's session
    bool IsRoomOpen() const;                                  ///< true off line, where nobody can close it
    bool IsInRoom() const { return !IsOffline() && IsRoomOpen(); }
    /// The user may work on it, as far as their rights go: all that it holds is known.
    bool IsSessionActive() const;
    /// Which item is chosen and whether it plays is only noted; the last one is opened when the history ends.
    bool IsReplayed() const;

    Guarded<std::string> ownUserId{"offline"};
    Guarded<EncryptionKeys> encryptionKeys;
    Guarded<ViewState> view;

    // -- Switches

    bool guestsLocked = false;
    bool drawingLocked = false; ///< guests cannot draw
    bool exportingEncryptedMediaLocked = true;

    // -- Items

    OrderedMovieList playList;
    std::vector<MovieListEntry> downloads; ///< copies of items that are being downloaded by themselves
    std::atomic<MovieIndex> currentMovieIndex = MovieIndex_Invalid;
    std::string pendingCurrentMovieName; ///< becomes current as soon as the playlist has it
    SharedPlayback playback;             ///< of the current item, whether or not its media is open here
    MovieIndex nextMovieIndex = 0;       ///< for the next item added off line
    std::atomic<float> cameraPitch = 0, cameraYaw = 0; ///< the 360-degree view: horizontal, vertical; radians
    std::atomic<bool> leftFrameActive = true;          ///< of two compared items; else the right one
    Guarded<SequenceParts> sequence;                   ///< in the movie window, which sets it; else empty

    int GetPlayedFrame(bool looping, double later = 0) const; ///< see SharedPlayback::GetFrame
    /// The active one of two compared items. Of a sequence that is the sequence, though a note or a mask is
    /// about the film under its frame: see GetFrameLookedAt in common/operations.
    MovieIndex GetDisplayedMovieIndex() const;
    bool IsLeftFrameActive() const { return leftFrameActive; }
    bool IsRightFrameActive() const { return !leftFrameActive; }
    bool IsCurrentMovieLocated() const;
    DrawingCamera GetCamera() const; ///< of the 360-degree view while it is on, else the flat one

    int CountMoviesNamed(const std::string& fileName) const; ///< counts in the play order
    bool HasMovieNamed(const std::string& fileName) const { return CountMoviesNamed(fileName) > 0; }
    bool AllMoviesLocated() const;

    // Nothing happens for an item that is not there.
    bool SetMovieHandles(MovieIndex movieIndex, int inHandle, int outHandle); ///< false when nothing changes
    void SetMoviePlayRange(MovieIndex movieIndex, int inFrame, int outFrame, bool playOnlyRange);
    void SetMovieUserData(MovieIndex movieIndex, const std::string& text);

    void SetUserData(const std::string& text); ///< the session's own

    // -- Annotations

    LockedStore GetDisplayStore();
    LockedStore TryGetDisplayStore();

    const IDisplayEntry& AddDisplayEntry(MovieIndex movieIndex, int frame,
                                         std::unique_ptr<IDisplayEntry> entry);
    /// Those of the current view, flat or not.
    void EraseAllDrawingsOnFrame(MovieIndex movieIndex, int frame);
    void RemoveFrameMarker(MovieIndex movieIndex, int frame);
    bool DeleteDisplayEntry(const std::string& objectId);
    void RemoveMovieAnnotations(MovieIndex movieIndex);

    void MoveDisplayEntryToTop(const std::string& objectId);
    const IDisplayEntry* FindDisplayEntry(const std::string& objectId); ///< to read, on the GUI thread
    std::vector<int> GetDrawingFramesOfMovie(MovieIndex movieIndex);

    /// Annotated frames of the shown sequence, in its own numbers and without handles, ascending.
    std::vector<int> GetSequenceAnnotatedFrames();
    std::vector<int> GetSequenceDrawingFrames(); ///< drawings alone
    int NextSequenceAnnotatedFrame(int current);
    int PreviousSequenceAnnotatedFrame(int current);

    // -- Undo, frame by frame, of what this client has drawn. The caller tells the others.

    /// Call it after AddDisplayEntry for a drawing of this client.
    void PushUndoRecord(const IDisplayEntry& entry);
    /// Takes the newest drawing away: send REMOVE_ANNOTATION for the object id. Empty: there was none.
    std::string Undo(FrameIdentifier place);
    struct Redone {
        const IDisplayEntry* entry = nullptr; ///< send it; null: there was none
        /// The arrow of a text box that came back: send REMOVE_ANNOTATION for it and then the arrow itself,
        /// so that the others attach it again. Null for all others.
        const IDisplayEntry* arrow = nullptr;
    };
    Redone Redo(FrameIdentifier place);
    bool CanUndo(FrameIdentifier place) const { return undoStacks.CanUndo(place); }
    bool CanRedo(FrameIdentifier place) const { return undoStacks.CanRedo(place); }
    void ClearUndo() { undoStacks.ClearAll(); }

    // -- Strokes in progress: by user id, one line and one eraser stroke each, this user's too. A record is
    // gone when its drawing has left the store.

    struct StrokeInProgress {
        FrameIdentifier place;
        std::string objectId; ///< for DisplayStore::AddLinePoint
    };
    std::map<std::string, StrokeInProgress> linesInProgress;
    std::map<std::string, StrokeInProgress> erasersInProgress;
    /// Everybody adds the next points of that user to it, whatever the stroke's author.
    void BeginStroke(const std::string& userId, const LineDisplayEntry& stroke);
    bool IsInProgress(const std::string& userId, const LineDisplayEntry& stroke) const;

    // -- Own changes on their way through the room

    DrawingsUnderWay drawingsUnderWay;
    /// A line of the room has cleared the frame. What this user has drawn after that line stays.
    void EraseDrawingsBeforeOwn(FrameIdentifier place);
    /// A line of somebody else has put a drawing in front: this user's, which come after it, return there.
    void RaiseDrawingsUnderWay(FrameIdentifier place);

    /// The names of sequences that this user has changed, as the room still knows them.
    std::map<MovieIndex, std::string> formerSequenceNames;

    // -- Changed frames: annotated since their pictures were saved last

    std::set<FrameIdentifier> changedFrames;
    void MarkFrameChanged(MovieIndex movieIndex, int frame);
    void MarkMovieFramesChanged(MovieIndex movieIndex); ///< all that have a note; the item's look has changed
    void RebuildChangedFrames();                        ///< all that have anything
    std::vector<int> GetChangedFrames(MovieIndex movieIndex) const;
    bool HasChangedFrames(MovieIndex movieIndex) const;

    // -- Participants

    std::map<std::string, SessionParticipant> participants; ///< by user id
    void AddParticipant(const std::string& userId);         ///< "Guest" until they say their name
    void RemoveParticipant(const std::string& userId) { participants.erase(userId); }
    size_t CountParticipants() const; ///< this user alone once the room is closed
    std::string GetParticipantLabel(const SessionParticipant& participant, const std::string& viewerId) const;

    struct PointerPosition {
        float x = 0, y = 0;
        int64_t time = 0; ///< seconds since the epoch
    };
    Guarded<std::map<std::string, PointerPosition>> pointerPositions;
    void SetParticipantPointer(const std::string& userId, float x, float y); ///< of the others
    void RemoveParticipantPointer(const std::string& userId);

    // -- Saving

    /// Of items, order, groups, annotations and user data, since the program began. The chat doesn't count.
    ChangeCount CountChanges();
    /// Nobody has worked on the session since it was opened or saved.
    bool IsSaved() { return CountChanges().work == savedWork; }
    void MarkSaved(); ///< what is there now is in the user's file, or is nothing
    /// What has happened since that count is no new work: a session file holds it, or it was counted before.
    void ForgetWorkSince(const ChangeCount& before);

    /// The last session file, also one that the program has written by itself, is out of date.
    bool NeedsSaving() { return !IsWritten(CountChanges()); }
    bool IsWritten(const ChangeCount& changes) const { return changes.all <= writtenChanges; }
    void MarkWritten(const ChangeCount& changes); ///< those of the snapshot
    /// For a session file. `awaited`: items that are still on their way into the session.
    SessionSnapshot TakeSnapshot(const SessionSnapshot::Stereo& stereo,
                                 std::vector<OrderedMovieList::PendingEntry> awaited = {});

    DrawingTool drawingTool = Tool_Pencil;

private:
    void ForgetDisplayEntry(const IDisplayEntry& entry);
    template <class Test> int CountInPlayOrder(Test test) const;

    std::vector<int> GetSequenceFrames(std::vector<int> (DisplayStore::*getFrames)(MovieIndex) const);

    ChangeCount userDataChanges;
    int64_t savedWork = 0;      ///< as CountChanges gave it
    int64_t writtenChanges = 0; ///< likewise

    std::recursive_mutex stateLock;
    DisplayStore displayStore;
    UndoStacks undoStacks;
};
