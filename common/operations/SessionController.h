#pragma once

#include "common/annotations/FrameIdentifier.h"
#include "common/annotations/Geometry.h"
#include "common/foundations/ViewingModes.h"
#include "common/operations/SessionServices.h"
#include "common/session/CompareMode.h"

#include <cstdint>
#include <memory>
#include <string>
#include <utility>
#include <vector>

class EndedTransfers;
class ISessionView;
class MediaLocator;
class MovieMask;
class SessionMedia;
class SessionOperations;
class SessionState;
class StatusTextOperations;
class Stopwatch;
class Transfers;
class IDisplayEntry;
struct AspectRatioModifiers;
struct ColourSettings;
struct DrawingCamera;
struct EncryptionKeys;
struct MovieAnnouncement;
struct RemoteMovieInfo;
struct StereoDisplaySettings;
template <class Signature> class Signal;

/// The open session and all who work on it. There is one from the start of the program to its end.
///
/// What the others do arrives through SignalCentre: the controller changes the session and then has the
/// window show it. What this user does goes through GetOperations. GUI thread, except where a comment says
/// so.
class SessionController : public std::enable_shared_from_this<SessionController>
{
public:
    static std::shared_ptr<SessionController> Create(const std::string& roomAddress,
                                                     SessionServices services);
    ~SessionController();
    SessionController(const SessionController&) = delete;
    SessionController& operator=(const SessionController&) = delete;

    // -- Its parts. Any thread may ask for them; each part says who may use it.

    const std::shared_ptr<SessionState>& GetState() const { return state; }
    SessionOperations& GetOperations() { return *operations; } ///< what this user does to the session
    SessionMedia& GetMedia() { return *media; }
    MediaLocator& GetLocator() { return *locator; }
    Transfers& GetTransfers() { return *transfers; }
    StatusTextOperations& GetStatusText() { return *statusText; }
    SessionSender& GetSender() { return services.sender; }
    SessionServices& GetServices() { return services; }

    // -- The window

    /// A room was joined, or the session has become a local one: the window is made, or shows it.
    void FinaliseSessionSetup(const std::string& roomAddress);
    void CreateSessionWindow();    ///< once; shows it
    ISessionView& GetView() const; ///< a NoView while there is no window

    // -- The session

    const std::string& GetSessionAddress() const;           ///< of its room
    const std::string& GetSessionKey() const;               ///< the address before its first "@"
    void SetSessionAddress(const std::string& roomAddress); ///< and the key with it; nothing else changes
    /// Whatever room it was in, the session goes on without one.
    void MakeLocal();
    /// The room is gone, or the way to it. What was being added to the session joins it all the same.
    void CloseRoom();
    int GetCurrentFrame() const; ///< the shown one
    /// Where everybody is: the shown frame, unless this client has no file.
    int GetSharedFrame() const;
    /// The same, but where the others play by now when this client has had to wait for its disk.
    int GetFrameOfOthers() const;
    void SelectMovieAtFrame(MovieIndex movie, int frame);

    bool AreGuestsAllowed() const;
    /// Whether guests may play and change the playlist. This and the two rights below are told to all.
    void SetGuestControl(bool allowed);
    bool IsDrawingAllowed() const;
    void SetDrawingControl(bool allowed);
    bool IsExportingEncryptedMediaLocked() const;
    void SetExportingEncryptedMediaLocked(bool locked);
    void ShareEncryptionKeys(const EncryptionKeys& keys); ///< they become the session's, for everybody

    void AddMovies(const std::vector<std::string>& paths);
    void AddMoviesWithText(const std::vector<std::string>& paths, const std::string& group);
    bool OpenSessionFile(const std::string& path);
    bool CanPlay() const; ///< in step, with media of more than one frame

    /// Media that lies on a server for everybody is fetched without asking, unless it is on this computer.
    /// While the history is being replayed nothing is: it may name a newer address, or remove the item.
    void FetchMedia(MovieIndex movie, bool searchFirst);

    // -- How times are shown

    TimeDisplay GetTimeDisplayMode() const { return timeDisplayMode; }
    void SetTimeDisplayMode(TimeDisplay mode); ///< without saving it
    void CycleTimeDisplayMode();
    bool HasEmbeddedTimecode() const; ///< the current item; of a sequence its first film
    /// True when the item has no timecode in it, so that frame numbers are shown again.
    bool ValidateTimeDisplayMode();
    static std::string GetTimeDisplayTitle(TimeDisplay mode);
    std::string FormatTimeDisplay(TimeDisplay mode, MovieIndex movie, int frame, bool withCount) const;

private:
    using Text = const std::string&;

    SessionController(const std::string& roomAddress, SessionServices services);

    // -- What the others say. A handler belongs to the signal of its name, and has its arguments
    // but for the room.

    void ConnectSignals();
    template <class... Values, class... Parameters>
    void Connect(Signal<void(const std::string&, Values...)>& signal,
                 void (SessionController::*handler)(Parameters...));

    // Drawings
    void HandleDrawingAdded(const IDisplayEntry& drawing);
    void HandleArrowReturned(const IDisplayEntry& arrow);
    void HandleStrokeDropped(Text who, bool isEraser);
    void HandleArrowUpdatePosition(Text who, Text id, const QVBox2<float>& box);
    void HandleLineMove(Text who, Text id, float x, float y, float pressure);
    void HandleEraserMove(Text who, Text id, float x, float y);
    void HandleTextUpdatePosition(Text who, Text id, const QVBox2<float>& box);
    void HandleTextUpdateText(Text who, Text id, Text text);
    void HandleRemoveAnnotation(Text who, Text id);
    void HandleMoveToTop(Text who, Text id);
    void HandleEraseAllDrawingsOnFrame(MovieIndex movie, int frame);
    void HandleCursor(Text who, float x, float y);
    void HandleParticipantLeft(Text who); ///< hears ParticipantLeaving: the session still knows them
    void HandleGhostingMode(Text who, bool on, int before, int after);

    // The playlist and its items
    void HandleNewMovies(Text who, const MovieAnnouncement& announcement);
    void HandlePlaylistReceived(const std::vector<MovieIndex>& order, bool own);
    void HandlePlaylist(const std::vector<MovieIndex>& previous, const std::vector<MovieIndex>& order,
                        bool own);
    void HandleResetPlaylist();
    void HandleAddPlaylistGroup(Text name);
    void HandleRemovePlaylistGroup(Text name);
    void HandleSetPlaylistGroup(Text name, const std::vector<MovieIndex>& movies);
    void HandleMovieLocated(Text who, MovieIndex movie);
    void HandleMovieUnlocated(Text who, MovieIndex movie);
    void UpdateMediaStatus(MovieIndex movie);
    void WithdrawMissingMedia();
    void HandleMovieRelocate(Text who, MovieIndex movie, Text name);
    void HandleMovieUploaded(Text who, MovieIndex movie);
    void HandleMovieUnuploaded(Text who, MovieIndex movie);
    void HandleMovieInfo(const RemoteMovieInfo& info);
    void HandleMovieHash(Text who, MovieIndex movie, Text hash, Text fullHash);
    void HandleMovieHandle(Text who, MovieIndex movie, int in, int out);
    void HandleMovieUserData(Text who, MovieIndex movie, Text text);
    void HandleSetMoviePlayRange(MovieIndex movie, int in, int out, bool playOnly);
    void HandleLinkMovie(MovieIndex movie, Text hash);
    void HandleUnlinkMovie(MovieIndex movie);
    void HandleSetUrl(MovieIndex movie, Text url);
    void HandleSetAccount(MovieIndex movie, Text account);
    void HandleEncryptionKeys(Text initialisationVector, Text cipherKey);
    void HandleLastFrames(const std::vector<FrameIdentifier>& frames);

    // Playing, looking and the session
    void HandlePlayState(float rate, int frame, const Stopwatch& since);
    void HandleChangeMovie(MovieIndex movie, int frame, bool hasMore);
    void HandleCaughtUp(MovieIndex movie);
    void HandleLoopMode(bool looping);
    void HandleCompareMode(CompareMode mode, float opacity);
    void HandleColourSettings(MovieIndex movie, const ColourSettings& settings);
    void HandleMovieMask(MovieIndex movie, const MovieMask& mask);
    void HandleMovieAspect(MovieIndex movie, const AspectRatioModifiers& modifiers);
    void HandleMovieZoom(MovieIndex movie, float scale, float centreX, float centreY);
    void HandleStereoDisplaySettings(const StereoDisplaySettings& settings);
    void Handle360CameraMovie(MovieIndex movie, float horizontal, float vertical);
    void Handle360CameraSettings(bool on, int unused, int unused2, int fieldOfView);
    void HandlePlaybackRateMovie(MovieIndex movie, float rate);
    void HandleFlipflopMovie(MovieIndex movie, bool flip, bool flop);
    void HandleLockGuests(bool locked);
    void HandleLockDrawing(bool locked);
    void HandleLockExportingEncryptedMedia(bool locked);
    void HandleReplayStart();
    void HandleReplayStop();
    void HandleRoomSubject(Text subject);
    void HandleRoomDestroyed();
    void HandleParticipants(Text who);
    void HandleUserInfo(Text who, Text name, uint32_t colour);
    void HandleSessionUserData(Text who, Text text);

    SessionServices services;
    const std::shared_ptr<SessionState> state;
    TimeDisplay timeDisplayMode;
    ISessionView* view = nullptr;
    const std::unique_ptr<StatusTextOperations> statusText;
    const std::unique_ptr<MediaLocator> locator;
    const std::unique_ptr<SessionMedia> media;
    const std::unique_ptr<Transfers> transfers;
    const std::unique_ptr<EndedTransfers> endedTransfers;
    const std::unique_ptr<SessionOperations> operations;
    /// To the signals; last, so that they are destroyed first.
    std::vector<std::shared_ptr<void>> connections;
};
