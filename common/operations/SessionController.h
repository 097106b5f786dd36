#pragma once

#include "common/annotations/FrameIdentifier.h"
#include "common/annotations/Geometry.h"
#include "common/operations/SessionServices.h"

#include <cstdint>
#include <memory>
#include <string>
#include <utility>
#include <vector>

class ISessionView;
class MediaLocator;
class MovieMask;
class SessionMedia;
class SessionOperations;
class SessionState;
class StatusTextOperations;
class Transfers;
class IDisplayEntry;
struct AspectRatioModifiers;
struct ColourSettings;
struct DrawingCamera;
struct MovieAnnouncement;
struct OnArrowSignalContainer;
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
    void CreateSessionWindow(); ///< once; shows it
    bool HasView() const { return view; }
    ISessionView& GetView() const; ///< a NoView while there is no window

    // -- The session

    const std::string& GetSessionAddress() const;           ///< of its room
    const std::string& GetSessionKey() const;               ///< the address before its first "@"
    void SetSessionAddress(const std::string& roomAddress); ///< and the key with it; nothing else changes
    int GetCurrentFrame() const;
    void SelectMovieAtFrame(int movie, int frame);

    bool AreGuestsAllowed() const;
    void
    SetGuestControl(bool allowed); ///< whether guests may play and change the playlist. Told to all, as below
    bool IsDrawingAllowed() const;
    void SetDrawingControl(bool allowed);
    bool IsExportingEncryptedMediaLocked() const;
    void SetExportingEncryptedMediaLocked(bool locked);

    void AddMovies(const std::vector<std::string>& paths);
    void AddMoviesWithText(const std::vector<std::string>& paths, const std::string& group);
    bool OpenSessionFile(const std::string& path);
    bool CanPlay() const; ///< in step, with media of more than one frame

    // -- How times are shown: 0 frame number, 1 time, 2 timecode, 3 embedded timecode

    int GetTimeDisplayMode() const { return timeDisplayMode; }
    void SetTimeDisplayMode(int mode); ///< without saving it
    void CycleTimeDisplayMode();
    bool
    ValidateTimeDisplayMode(); ///< true: the item has no timecode in it, so frame numbers are shown again
    static std::string GetTimeDisplayTitle(int mode);
    static std::string GetTimeDisplayShortTitle(int mode);
    std::string FormatTimeDisplay(int mode, int movie, int frame, bool withCount) const;

private:
    using Text = const std::string&;
    using Movies = const std::vector<uint32_t>&;

    SessionController(const std::string& roomAddress, SessionServices services);
    bool IsShown(uint32_t movie) const;

    // -- What the others say. A handler belongs to the signal of its name, and has its arguments
    // but for the room.

    void ConnectSignals();
    template <class... Values, class... Parameters>
    void Connect(Signal<void(const std::string&, Values...)>& signal,
                 void (SessionController::*handler)(Parameters...));

    // Drawings
    void HandleArrow(Text who, const OnArrowSignalContainer& arrow);
    void HandleArrowUpdatePosition(Text who, Text id, const QVBox2<float>& box);
    void HandleCircle(Text who, Text id, uint32_t movie, int frame, const QVBox2<float>& box, uint32_t colour,
                      const DrawingCamera& camera);
    void HandleLineStart(Text who, Text id, FrameIdentifier place, QVPoint<float> point, uint32_t colour,
                         float width, const DrawingCamera& camera);
    void HandleLineMove(Text who, Text id, float x, float y, float pressure);
    void HandleEraserStart(Text who, Text id, FrameIdentifier place, QVPoint<float> point, float width,
                           const DrawingCamera& camera);
    void HandleEraserMove(Text who, Text id, float x, float y);
    void HandleText(Text who, Text id, FrameIdentifier place, const QVBox2<float>& box,
                    std::pair<uint32_t, uint32_t> colours, Text text, const DrawingCamera& camera);
    void HandleTextUpdatePosition(Text who, Text id, const QVBox2<float>& box);
    void HandleTextUpdateText(Text who, Text id, Text text);
    void HandleRemoveAnnotation(Text who, Text id);
    void HandleMoveToTop(Text who, Text id);
    void HandleEraseAllDrawingsOnFrame(uint32_t movie, int frame);
    void HandleCursor(Text who, float x, float y);
    void HandleParticipantLeft(Text who);
    void HandleGhostingMode(Text who, bool on, int before, int after);
    void AddReceivedEntry(FrameIdentifier place, std::unique_ptr<IDisplayEntry> entry);
    template <class Kind, class Change> void ChangeEntry(Text id, Change change);

    // The playlist and its items
    void HandleNewMovies(Text who, const MovieAnnouncement& announcement);
    void HandlePlaylistReceived(Movies order, bool own);
    void HandlePlaylist(Movies previous, Movies order, bool own);
    void HandleResetPlaylist();
    void HandleAddPlaylistGroup(Text name);
    void HandleRemovePlaylistGroup(Text name);
    void HandleSetPlaylistGroup(Text name, Movies movies);
    void HandleMovieLocated(Text who, uint32_t movie);
    void HandleMovieUnlocated(Text who, uint32_t movie);
    void UpdateMediaStatus(uint32_t movie);
    void WithdrawMissingMedia();
    void HandleMovieRelocate(Text who, uint32_t movie, Text name);
    void HandleMovieUploaded(Text who, uint32_t movie);
    void HandleMovieUnuploaded(Text who, uint32_t movie);
    void HandleMovieInfo(const RemoteMovieInfo& info);
    void HandleMovieHash(uint32_t movie, Text hash, Text fullHash);
    void HandleMovieHandle(Text who, uint32_t movie, int in, int out);
    void HandleMovieUserData(Text who, uint32_t movie, Text text);
    void HandleSetMoviePlayRange(uint32_t movie, int in, int out, bool playOnly);
    void HandleLinkMovie(uint32_t movie, Text hash);
    void HandleUnlinkMovie(uint32_t movie);
    void HandleSetUrl(uint32_t movie, Text url);
    void HandleSetAccount(uint32_t movie, Text account);
    void HandleEncryptionKeys(Text initialisationVector, Text cipherKey);
    void HandleLastFrames(const std::vector<FrameIdentifier>& frames);
    void FetchMedia(int movie);

    // Playing, looking and the session
    void HandlePlayState(float rate, int frame);
    void HandleLoopMode(bool looping);
    void HandleCompareMode(int mode, float opacity);
    void HandleColourSettings(uint32_t movie, const ColourSettings& settings);
    void HandleMovieMask(uint32_t movie, const MovieMask& mask);
    void HandleMovieAspect(uint32_t movie, const AspectRatioModifiers& modifiers);
    void HandleMovieZoom(uint32_t movie, float scale, float centreX, float centreY);
    void HandleStereoDisplaySettings(const StereoDisplaySettings& settings);
    void Handle360CameraMovie(uint32_t movie, float horizontal, float vertical);
    void Handle360CameraSettings(bool on, int unused, int unused2, int fieldOfView);
    void HandlePlaybackRateMovie(uint32_t movie, float rate);
    void HandleFlipflopMovie(uint32_t movie, bool flip, bool flop);
    void HandleLockGuests(bool locked);
    void HandleLockDrawing(bool locked);
    void HandleLockExportingEncryptedMedia(bool locked);
    void HandleReplayStart();
    void HandleReplayStop();
    void HandleRoomSubject(Text subject);
    void HandleRoomDestroyed();
    void HandleUserInfo(Text who, Text name, uint32_t colour);
    void HandleSessionUserData(Text who, Text text);

    SessionServices services;
    const std::shared_ptr<SessionState> state;
    int timeDisplayMode;
    ISessionView* view = nullptr;
    const std::unique_ptr<StatusTextOperations> statusText;
    const std::unique_ptr<MediaLocator> locator;
    const std::unique_ptr<SessionMedia> media;
    const std::unique_ptr<Transfers> transfers;
    const std::unique_ptr<SessionOperations> operations;
    std::vector<std::shared_ptr<void>> connections; ///< to the signals; they end first
};
