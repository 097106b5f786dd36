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
struct AspectRatioModifiers;
struct ColourSettings;
struct DrawingCamera;
struct MovieAnnouncement;
struct OnArrowSignalContainer;
struct RemoteMovieInfo;
struct StereoDisplaySettings;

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
    bool IsOpenSession(Text room) const;
    bool IsShown(uint32_t movie) const;

    // -- What the others say. Each handler belongs to the signal of its name.

    void ConnectSignals();
    template <class Signal, class Handler> void Connect(Signal& signal, Handler handler);

    // Drawings
    void HandleArrow(Text room, Text who, const OnArrowSignalContainer& arrow);
    void HandleArrowUpdatePosition(Text room, Text who, Text id, const QVBox2<float>& box);
    void HandleCircle(Text room, Text who, Text id, uint32_t movie, int frame, const QVBox2<float>& box,
                      uint32_t colour, const DrawingCamera& camera);
    void HandleLineStart(Text room, Text who, Text id, FrameIdentifier place, QVPoint<float> point,
                         uint32_t colour, float width, const DrawingCamera& camera);
    void HandleLineMove(Text room, Text who, Text id, float x, float y, float pressure);
    void HandleEraserStart(Text room, Text who, Text id, FrameIdentifier place, QVPoint<float> point,
                           float width, const DrawingCamera& camera);
    void HandleEraserMove(Text room, Text who, Text id, float x, float y);
    void HandleText(Text room, Text who, Text id, FrameIdentifier place, const QVBox2<float>& box,
                    std::pair<uint32_t, uint32_t> colours, Text text, const DrawingCamera& camera);
    void HandleTextUpdatePosition(Text room, Text who, Text id, const QVBox2<float>& box);
    void HandleTextUpdateText(Text room, Text who, Text id, Text text);
    void HandleRemoveAnnotation(Text room, Text who, Text id);
    void HandleMoveToTop(Text room, Text who, Text id);
    void HandleEraseAllDrawingsOnFrame(Text room, uint32_t movie, int frame);
    void HandleCursor(Text room, Text who, float x, float y);
    void HandleParticipantLeft(Text room, Text who);
    void HandleGhostingMode(Text room, Text who, bool on, int before, int after);

    // The playlist and its items
    void HandleNewMovies(Text room, Text who, const MovieAnnouncement& announcement);
    void HandlePlaylistReceived(Text room, Movies order, bool own);
    void HandlePlaylist(Text room, Movies previous, Movies order, bool own);
    void HandleResetPlaylist(Text room);
    void HandleAddPlaylistGroup(Text room, Text name);
    void HandleRemovePlaylistGroup(Text room, Text name);
    void HandleSetPlaylistGroup(Text room, Text name, Movies movies);
    void HandleMovieLocated(Text room, Text who, uint32_t movie);
    void HandleMovieUnlocated(Text room, Text who, uint32_t movie);
    void HandleMovieRelocate(Text room, Text who, uint32_t movie, Text name);
    void HandleMovieUploaded(Text room, Text who, uint32_t movie);
    void HandleMovieUnuploaded(Text room, Text who, uint32_t movie);
    void HandleMovieInfo(Text room, const RemoteMovieInfo& info);
    void HandleMovieHash(Text room, uint32_t movie, Text hash, Text fullHash);
    void HandleMovieHandle(Text room, Text who, uint32_t movie, int in, int out);
    void HandleMovieUserData(Text room, Text who, uint32_t movie, Text text);
    void HandleSetMoviePlayRange(Text room, uint32_t movie, int in, int out, bool playOnly);
    void HandleLinkMovie(Text room, uint32_t movie, Text hash);
    void HandleUnlinkMovie(Text room, uint32_t movie);
    void HandleSetUrl(Text room, uint32_t movie, Text url);
    void HandleSetAccount(Text room, uint32_t movie, Text account);
    void HandleEncryptionKeys(Text room, Text initialisationVector, Text cipherKey);
    void HandleLastFrames(Text room, const std::vector<FrameIdentifier>& frames);
    void FetchMedia(int movie);

    // Playing, looking and the session
    void HandlePlayState(Text room, float rate, int frame);
    void HandleLoopMode(Text room, bool looping);
    void HandleCompareMode(Text room, int mode, float opacity);
    void HandleColourSettings(Text room, uint32_t movie, const ColourSettings& settings);
    void HandleMovieMask(Text room, uint32_t movie, const MovieMask& mask);
    void HandleMovieAspect(Text room, uint32_t movie, const AspectRatioModifiers& modifiers);
    void HandleMovieZoom(Text room, uint32_t movie, float scale, float centreX, float centreY);
    void HandleStereoDisplaySettings(Text room, const StereoDisplaySettings& settings);
    void Handle360CameraMovie(Text room, uint32_t movie, float horizontal, float vertical);
    void Handle360CameraSettings(Text room, bool on, int unused, int unused2, int fieldOfView);
    void HandlePlaybackRateMovie(Text room, uint32_t movie, float rate);
    void HandleFlipflopMovie(Text room, uint32_t movie, bool flip, bool flop);
    void HandleLockGuests(Text room, bool locked);
    void HandleLockDrawing(Text room, bool locked);
    void HandleLockExportingEncryptedMedia(Text room, bool locked);
    void HandleReplayStart(Text room);
    void HandleReplayStop(Text room);
    void HandleRoomSubject(Text room, Text subject);
    void HandleRoomDestroyed(Text room);
    void HandleUserInfo(Text room, Text who, Text name, uint32_t colour);
    void HandleSessionUserData(Text room, Text who, Text text);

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
