#pragma once

#include "common/annotations/MovieIndex.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/Timing.h"
#include "common/operations/DragStep.h"
#include "common/operations/PendingCompareLink.h"
#include "common/session/CompareMode.h"
#include "common/session/SessionFileResult.h"

#include <atomic>
#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

class ArrowDisplayEntry;
class FileTransferAccount;
class IDataStream;
class ISessionView;
class MovieMask;
class OwnItems;
class SessionController;
class SessionFileOpening;
class SessionSender;
class SessionState;
struct AddMovieOptions;
struct AddMoviesResult;
struct AspectRatioModifiers;
struct ColourSettings;
struct FileVersion;
struct MovieAnnotations;
struct MovieListEntry;
struct NewItem;
struct RegistrationResult;
struct SequenceParts;
struct SessionSnapshot;
struct StereoDisplaySettings;
struct ZoomState;

/// What this user does to the open session, by a window, a tracker, a session file or a script.
///
/// An operation changes the session, tells the others, and has the window show it. One about an item that is
/// not there does nothing. GUI thread, except where a comment says so. There is one source file for each
/// subject.
class SessionOperations
{
public:
    explicit SessionOperations(SessionController& controller);
    ~SessionOperations();
    SessionOperations(const SessionOperations&) = delete;
    SessionOperations& operator=(const SessionOperations&) = delete;

    // -- Adding media (SessionOperationsAdding.cpp) -------------------------------------------------------

    /// One item: a file, or without a path what the options tell. It appears once it is numbered.
    /// `readAhead`: what ReadNewItem has made of the file already, or null.
    AddMoviesResult AddMovies(const std::string& path, const AddMovieOptions& options,
                              const std::vector<std::string>& groups, const NewItem* readAhead = nullptr);
    /// The same as a part of a larger addition. Without `registerNow` a new item is only put into the result.
    /// The caller calls AddKnownMovies.
    /// What is returned is the serial of an item without a number that is this media already, or -1. Any
    /// thread.
    int AddMovieEntry(const std::string& path, const AddMovieOptions& options,
                      const std::vector<std::string>& groups, bool registerNow, AddMoviesResult& result,
                      const NewItem* readAhead = nullptr);
    /// What the session had already joins the groups, too.
    void AddKnownMovies(const AddMoviesResult& result, const std::vector<std::string>& groups);
    /// Files and folders with all below them, on a worker thread. `asBatch` announces all new items at once.
    AddMoviesResult AddMovieFiles(const std::vector<std::string>& paths, bool asBatch, bool showFeedback,
                                  const std::vector<std::string>& groups);
    /// Media that is fetched first and added when it has arrived. False when an item has it already.
    bool AddRemoteMovie(const std::string& fileName, const std::shared_ptr<FileTransferAccount>& account,
                        const std::vector<std::string>& groups);
    void SetMovieUserData(MovieIndex movie, const std::string& text);
    /// Compares the two items as soon as both are there.
    void AddTrackerRecord(const PendingCompareLink& link) { trackerRecords.push_back(link); }

    void AddDemoFiles(); ///< they come with the program
    void AddDemoMovieShortcut();

    std::atomic<bool> stopAdding = false; ///< set it to end AddMovieFiles at the next file

    // -- New items (SessionOperationsNewItems.cpp) --------------------------------------------------------

    /// New items: they wait in the playlist, and appear as soon as they are numbered. On line the server does
    /// that, off line it is done at once.
    void RegisterMovies(const std::vector<MovieListEntry>& entries,
                        const std::vector<std::shared_ptr<MovieAnnotations>>& annotations = {});
    void RegisterMovie(const MovieListEntry& entry, std::shared_ptr<MovieAnnotations> annotations = nullptr);
    /// The session has lost its server: items that it has not yet numbered, or not yet put into order,
    /// appear.
    void SetupWaitingItems();
    /// Everything about the items of this client that the server has just numbered.
    void AnnounceNewMovies(const RegistrationResult& registered);
    /// Gives the item the notes and drawings that came with it; takes them out of the record.
    void ApplyNewMovies(MovieIndex movie, MovieAnnotations& annotations);
    /// The whole session, for a room that this client has opened with it.
    void SendSessionToRoom();
    void SendAnnotationsToRoom(); ///< all drawings, as a part of that

    // -- Removing items (SessionOperationsRemoving.cpp) ---------------------------------------------------

    /// Out of the session, with their drawings and notes and for everybody.
    void RemoveMovies(const std::vector<MovieIndex>& movies);
    void RemoveMovie(MovieIndex movie) { RemoveMovies({movie}); }
    void WithdrawEncryptedMedia(); ///< nobody can play it any more on this computer

    // -- Locating media (SessionOperationsLocating.cpp) ---------------------------------------------------

    void LocateMissingMedia(); ///< asks how
    void LocateMissingMediaInFolder();
    void LocateEachMissingFile();
    /// On a worker thread: the folder and all below it.
    void LocateMoviesInFolder(const std::string& folder, bool showResult);
    /// True when the item has a file afterwards; `interactive`: the user may be asked for it.
    bool LocateMovie(MovieIndex movie, bool interactive);
    void UnlocateCurrentMediaFile();
    void UnlocateMovie(MovieIndex movie);

    std::atomic<bool> stopLocating = false; ///< set it to end LocateMoviesInFolder at the next file

    // -- Transfers (SessionOperationsTransfers.cpp) -------------------------------------------------------

    void StartDownload(MovieListEntry& entry); ///< nothing when it has a stream already
    void DownloadMovie(MovieIndex movie);
    /// After the item's address has changed: a download that is still waiting for its turn would ask for the
    /// old one, which may be dead by then. Nothing for any other item.
    void RestartWaitingDownload(MovieIndex movie);
    /// The same, and an item that lacks its file is fetched, but for a download that the user has cancelled.
    /// So is a film that the tracker has replaced since it gave the `former` address.
    void DownloadFromNewAddress(MovieIndex movie, const FileTransferAccount& former);
    /// All in one transfer. `totalBytes`: 0 when it is not known.
    void DownloadMoviesByIndex(const std::shared_ptr<FileTransferAccount>& account,
                               const std::vector<MovieIndex>& movies, uint64_t totalBytes);
    /// In one transfer. The items take the account when their files have arrived there.
    void UploadMovies(const std::shared_ptr<FileTransferAccount>& account,
                      const std::vector<MovieIndex>& movies);
    static bool IsTransferRunning(const MovieListEntry& entry);
    bool HasTransfersInProgress() const;

    // -- Groups, links and order (SessionOperationsPlaylist.cpp) ------------------------------------------

    bool AddPlaylistGroup(const std::string& name); ///< false when there is one of that name
    void RemovePlaylistGroup(const std::string& name);
    /// The members by their numbers in a session file; they get into order once all are there.
    void SetOrderedGroup(const std::string& name, const std::vector<int>& fileMovieIndexes);
    void AddMoviesToGroup(const std::string& name, const std::vector<MovieIndex>& movies);
    /// Takes them out of the group.
    void SetPlaylistGroup(const std::string& name, const std::vector<MovieIndex>& movies);

    // Of the selected group, or without one of the play order
    void SetOrder(const std::vector<MovieIndex>& movies);
    /// The same, but the playlist of a room takes the order when the room's line comes back.
    void RequestOrder(const std::vector<MovieIndex>& movies);
    void SortByName(bool ascending);
    void SortByStatus(bool descending);

    void LinkMovie();                                         ///< the links that were waiting for their items
    void LinkMovies(MovieIndex movie, MovieIndex otherMovie); ///< the other one is shown beside it
    void UnlinkMovie(MovieIndex movie);
    void UnlinkMoviesLinkedTo(MovieIndex movie);
    void SetSequenceName(MovieIndex movie, const std::string& name); ///< it names the sequence's members, too
    void ResetAllFramePositions();

    // -- Playing (SessionOperationsPlaying.cpp) -----------------------------------------------------------

    void SetPlayState(float rate, int frame); ///< nothing is sent when nothing changes
    /// The same without telling the others. When they began a while ago, it goes on where they are by now.
    void ApplyPlayState(float rate, int frame, const Stopwatch& since = {});
    void Play(float rate); ///< from the other end of the play range when it is over
    /// The frame at which playing is to go on with another rate, or to pause. The film rests there until
    /// then: else it would go on while the window is busy, and come back for everybody.
    int HoldFrame(float nextRate);
    /// The end of the range has been reached. That happens everywhere at nearly the same time. Only who has
    /// begun the playing, and so is the first, tells the others: a later line would stop what follows.
    void EndPlayback(int frame);
    /// For a player that this client has to stop for a while: where playing is now is noted, and later it
    /// goes on where the others are by then.
    void NotePlaying();
    void GoOnPlaying();
    /// Says again how all play and where the film is. From then on this user is the one who tells its end.
    void TellPlaying();
    /// With its file, which is looked for if need be. An item without a file stays current.
    void OpenCurrentMovie(int frame);
    enum class Opening { AtOnce, Awaited }; ///< the second leaves it to OpenAwaitedMovie
    void SelectMovie(MovieIndex movie, Opening opening = Opening::AtOnce); ///< where it was left
    /// Without telling the others; also no item.
    void SelectMovieAtFrame(MovieIndex movie, int frame, Opening opening = Opening::AtOnce);
    void ApplyPendingCurrentMovie(); ///< SessionState::pendingCurrentMovieName, once the playlist has it
    void SetMoviePlayRange(int in, int out, bool playOnly); ///< of the current item
    void SetMovieHandles(MovieIndex movie, int in, int out);
    void SetPlaybackRate(MovieIndex movie, float rate);
    /// Of that image sequence, or of all that are here: their pictures have no rate of their own.
    void SetSequenceFrameRate(float rate, MovieIndex only = MovieIndex_Invalid);
    void SetLooping(bool looping);

    void GoToNextMediaFile();
    void GoToPreviousMediaFile();
    void GoToNextMediaFileInGroup();
    void GoToPreviousMediaFileInGroup();
    void GoToNextMediaFileInSequence();
    void GoToPreviousMediaFileInSequence();
    void GoToNextAnnotation(); ///< in the 360-degree view to the frame's next view first
    void GoToPreviousAnnotation();
    bool HasAnnotatedFrames();                             ///< to go to, in the current item
    void OnDisplayEntryAdded(MovieIndex movie, int frame); ///< stepping goes on from the newest view

    // The movie window alone
    void OpenMovieInWindow(const std::string& path, int frame);
    void ReloadCurrentMovie();
    void DeleteMovieTextures();
    void RefreshAnnotationViews(); ///< despite its name, this stops and closes the media

    // -- Looking (SessionOperationsViewing.cpp). For the whole playlist when the record says so. ----------

    void SetColourSettings(MovieIndex movie, const ColourSettings& settings, DragStep drag = DragStep::Ends);
    void SetMovieMask(MovieIndex movie, const MovieMask& mask, DragStep drag = DragStep::Ends);
    void SetMovieAspect(MovieIndex movie, const AspectRatioModifiers& modifiers);
    /// The record's flag tells whether all items take it over, or none is bound to the others any more.
    void ApplyAspectToAllMovies(const AspectRatioModifiers& modifiers);
    void SetMovieZoom(MovieIndex movie, const ZoomState& zoom);
    void SetMovieMirrored(MovieIndex movie, bool flip, bool flop);
    void SetCompareMode(CompareMode mode, float opacity);
    void SetGhosting(bool on, int before, int after);
    void SetStereoDisplaySettings(const StereoDisplaySettings& settings);
    /// For this user alone; but a comparison and the 360-degree view end for everybody.
    void SetStereoEnabled(bool on);
    void Set360Settings(bool on, int fieldOfView);
    void Set360Camera(MovieIndex movie, float horizontal, float vertical, int fieldOfView,
                      DragStep drag = DragStep::Ends);

    // -- Drawings and frames (SessionOperationsUndoAndClear.cpp) ------------------------------------------

    /// What this client has drawn last on the frame.
    void Undo(MovieIndex movie, int frame);
    void Redo(MovieIndex movie, int frame);
    void ClearFrame(MovieIndex movie, int frame);
    void ClearAllFramesOnCurrentFile(bool alsoLinked); ///< `alsoLinked`: the compared item too

    // -- Session files (SessionOperationsSessionFiles.cpp) ------------------------------------------------

    /// Adds the file's contents to the session. Of a large file only the first items are there at once; the
    /// main loop adds the others, while the window goes on.
    SessionFileResult OpenSessionFile(const std::string& path);
    /// Adds them now. False: some are still to come, and the user does not want to wait for them.
    bool FinishOpening();
    /// The same, and waits for the numbers that the server gives to new items: only then their notes and
    /// drawings are in the session. A silent server is waited for three seconds. While a room is being
    /// entered the user is told to try again later: its notes are still to come.
    bool AwaitItems();
    /// Adds them now, but does not wait until films that may be copies of the session's were compared with
    /// them: that can take minutes.
    void AddOpenedItems();
    void GoOnOpening();                ///< once a room has been entered, or left
    bool IsOpeningSessionFile() const; ///< some are still to come
    /// The session ends: nothing that was still to join it does.
    void ForgetAwaitedItems();
    void RememberOwnItems();  ///< its room is left: the user may come back to it
    void RecogniseOwnItems(); ///< a room has been entered
    bool SaveSession(const std::string& path);
    /// What a session file holds, at this moment. AddOpenedItems comes first. Items that are still to come
    /// are as their session file has them.
    SessionSnapshot TakeSnapshot();
    /// The same at once: nobody waits for a slow disk.
    SessionSnapshot TakeSnapshotAsItIs();
    /// Any thread. Nothing when it could not be written, else the caller tells SessionState::MarkWritten.
    /// What is in the file later, somebody else may have written.
    static std::optional<FileVersion> SaveSessionFromThread(const std::string& path,
                                                            const SessionSnapshot& snapshot);

    // -- Chat, names and user data (SessionOperationsChatAndUserData.cpp) ---------------------------------

    void SetSessionUserData(const std::string& text);
    void SetSessionSubject(const std::string& name);
    void SendChat(const std::string& text);
    void SetUserInfo(const std::string& name, uint32_t colour); ///< of the own participant

private:
    SessionState& State() const;
    ISessionView& View() const;
    SessionSender& Sender() const;
    const std::string& Room() const;

    void UpdatePresentItem(MovieIndex movie, const AddMovieOptions& options);
    int AddNewItem(NewItem newItem, const AddMovieOptions& options, const std::vector<std::string>& groups,
                   bool registerNow, AddMoviesResult& result);

    void PauseAndSelect(MovieIndex movie);
    void StepInSequence(bool forward);
    void StepAnnotation(bool forward);
    bool ShowAnnotationView(MovieIndex movie, int frame);

    void AttachAgain(const ArrowDisplayEntry& arrow);
    void NumberOffline();
    void JoinGroups(const std::map<std::string, std::vector<MovieIndex>>& newMembers,
                    const MovieListEntry& item);
    void SendOrder();
    bool IsToBeTold(DragStep drag);
    /// The next item that gets a mask begins with the one that this user has used last.
    static void RememberMask(const MovieMask& mask);
    bool PrepareSequence(MovieIndex movie);
    void KeepPlayRange(const MovieListEntry& before, const SequenceParts& parts);
    bool AddToStream(MovieListEntry& item, const std::shared_ptr<IDataStream>& stream,
                     const std::string& folder);

    SessionController& controller;
    const std::unique_ptr<SessionFileOpening> opening;
    const std::unique_ptr<OwnItems> ownItems;
    std::vector<PendingCompareLink> trackerRecords;
    /// Held for the whole of an addition of files, so that two never mix. Never taken on the GUI thread.
    std::mutex addMutex;
    int annotationCursor = -1; ///< among the 360-degree views of the frame
    double toldAt = -1e9;      ///< milliseconds: the last step of a drag
    double leafedAt = -1e9;    ///< milliseconds: the last step from item to item
    PostedCall openLeafed;     ///< when the keys that are waiting have been heard
};
