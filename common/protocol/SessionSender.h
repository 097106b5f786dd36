#pragma once

#include "common/annotations/FrameIdentifier.h"
#include "common/annotations/Geometry.h"

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

class FileTransferAccount;
class IDisplayEntry;
class MovieMask;
class QuorvaneClientCommunication;
class SessionState;
class WrittenLine;
struct AspectRatioModifiers;
struct ColourSettings;
struct DrawingCamera;
struct MovieAnnotations;
struct MovieListEntry;
struct StereoDisplaySettings;

/// Tells the other participants what this client has done: one function for each line of the session
/// protocol.
///
/// Nothing is sent off line, and nothing for a room that exists on this computer only, so nobody needs to ask
/// before. Nothing is returned, since nobody waits for the others. Any thread, except where a comment names
/// the GUI thread. The caller has already changed the session.
class SessionSender
{
    using Text = const std::string&;
    using Room = const std::string&; ///< SessionState::roomAddress
    using Movies = const std::vector<uint32_t>&;

public:
    explicit SessionSender(QuorvaneClientCommunication& communication);

    bool MaySend(Room room) const;

    // -- Playing and looking

    void SendState(Room room, float rate, int frame);
    void SendChangeMovie(Room room, int movie, int frame);
    void SendPlaybackRateMovie(Room room, int movie, float rate);
    void SendLoopMode(Room room, bool looping);
    void SendCompareMode(Room room, int mode, float opacity);
    void SendGhostingMode(Room room, bool on, int before, int after);
    void SendFlipflopMovie(Room room, int movie, bool flip, bool flop);
    /// The horizontal angle first: an item calls it cameraPitch, the vertical one cameraYaw.
    void Send360CameraMovie(Room room, int movie, float horizontal, float vertical);
    void Send360CameraSettings(Room room, bool on, int fieldOfView);
    void SendColourSettingsV27(Room room, int movie, const ColourSettings& settings);
    void SendMovieAspect(Room room, int movie, const AspectRatioModifiers& modifiers);
    /// Off line, too, the mask becomes the last used one.
    void SendMovieMaskV21(Room room, int movie, const MovieMask& mask);
    void SendMovieZoom(Room room, int movie, float scale, float centreX, float centreY);
    void SendStereoDisplaySettingsV16(Room room, const StereoDisplaySettings& settings);
    /// Call it for every move of the pointer: only some are sent. GUI thread.
    void SendCursor(Room room, float x, float y);

    // -- The session

    void SendChat(Room room, Text text);
    void SendUserInfo(Room room, Text name, uint32_t colour);
    void SendSessionUserdata(Room room, Text text);
    void SendSessionSubject(Room room, Text subject);
    void SendLockGuests(Room room);
    void SendUnlockGuests(Room room);
    void SendLockDrawing(Room room, bool locked);
    void SendLockExportingEncryptedMedia(Room room, bool locked);
    void SendEncryptionKeys(); ///< the session's own, to its room

    // -- The playlist

    /// The items wait in the playlist, off line too, until the server has numbered them.
    /// `annotations`: one for each entry, or none at all.
    void SendRegisterMoviesV13(Room room, const std::vector<MovieListEntry>& entries,
                               const std::vector<std::shared_ptr<MovieAnnotations>>& annotations = {});
    void RegisterMovie(Room room, const MovieListEntry& entry,
                       std::shared_ptr<MovieAnnotations> annotations = nullptr);
    /// The items of a session that was begun off line: they keep their numbers (offlineMovieIndex).
    void SendRegisterOfflineMovies(Room room, const std::vector<MovieListEntry>& entries);
    void SendRemoveMovie(Room room, int movie);
    void SendSetPlaylist(Room room, Movies order);
    void SendResetPlaylist(Room room);
    void SendAddPlaylistGroup(Room room, Text name);
    void SendSetPlaylistGroup(Room room, Text name, Movies movies);
    void SendRemovePlaylistGroup(Room room, Text name);

    // -- Items

    /// This client has the media. Off line it is noted at the item.
    void SendMovieLocated(Room room, int movie);
    void SendMovieLocatedOnly(Room room, int movie); ///< while the item is being selected
    void SendMovieUnlocated(Room room, int movie);
    void SendMovieRelocate(Room room, int movie, Text name); ///< the new name of a sequence
    void SendMovieUploaded(Room room, int movie);
    void SendMovieUnuploaded(Room room, int movie);
    void SendMovieInfoV21(Room room, int movie, const MovieListEntry& entry);
    void SendMovieHash(Room room, int movie, Text hash, Text fullHash); ///< nothing without a hash
    void SendMovieSeqcrc(Room room, int movie, Text crc);               ///< nothing for an empty text
    void SendMovieUserdata(Room room, int movie, Text text);
    void SendLinkMovie(Room room, int movie, Text hash);
    void SendUnlinkMovie(Room room, int movie);
    void SendMovieHandle(Room room, int movie, int in, int out);
    void SendSetMoviePlayRange(Room room, int movie, int in, int out, bool playOnly);
    /// Where the media can be fetched, without passwords. GUI thread.
    void SendMovieAccount(Room room, int movie, const std::shared_ptr<FileTransferAccount>& account);
    /// How an item is looked at and played, after everything else about a new item: checksum, user data,
    /// mask, pixel ratio, zoom, grading, camera, mirroring, rate, handles and play range.
    void SendMovieSettings(Room room, int movie, const MovieListEntry& entry);

    // -- Drawings

    /// The whole drawing, as often as needed: a stroke is several lines.
    void SendDisplayEntry(Room room, const IDisplayEntry& entry);
    void SendArrowV26(Room room, Text id, FrameIdentifier place, uint32_t colour, const QVBox2<float>& box,
                      int flags, Text linkId, const DrawingCamera& camera);
    void SendCircleV26(Room room, Text id, FrameIdentifier place, uint32_t colour, const QVBox2<float>& box,
                       const DrawingCamera& camera);
    void SendLineStartV26(Room room, Text id, FrameIdentifier place, QVPoint<float> point, uint32_t colour,
                          float width, const DrawingCamera& camera);
    void SendLineMoveV10(Room room, Text id, float x, float y, float pressure);
    void SendEraserStartV26(Room room, Text id, FrameIdentifier place, QVPoint<float> point, float width,
                            const DrawingCamera& camera);
    void SendEraserMove(Room room, Text id, float x, float y);
    void SendTextV26(Room room, Text id, FrameIdentifier place, uint32_t boxColour, uint32_t textColour,
                     const QVBox2<float>& box, const DrawingCamera& camera, Text text);
    void SendArrowUpdatePosition(Room room, Text id, const QVBox2<float>& box);
    void SendTextUpdatePosition(Room room, Text id, const QVBox2<float>& box);
    void SendTextUpdateText(Room room, Text id, Text text);
    void SendRemoveAnnotation(Room room, Text id);
    void SendMoveToTop(Room room, Text id);
    void SendEraseAllDrawingsOnFrame(Room room, int movie, int frame);
    void SendEraseMarker(Room room, int movie, int frame);

    /// Told every mask that this client uses, switched off: for the preference LastUsedMask.
    std::function<void(const MovieMask&)> rememberMask;

private:
    friend class LineBatch;
    template <class... Values> void Send(Room room, std::string_view keyword, const Values&... values);
    void Queue(Room room, const WrittenLine& line);
    std::shared_ptr<SessionState> GetState(Room room) const;

    QuorvaneClientCommunication& communication;
    std::atomic<int> openBatches = 0;
    QVPoint<float> lastCursor{-1, -1};
    unsigned cursorMoves = 0;
};

/// While one exists, lines travel many in a message. For changes that send many of them.
class LineBatch
{
public:
    explicit LineBatch(SessionSender& sender);
    ~LineBatch();
    LineBatch(const LineBatch&) = delete;
    LineBatch& operator=(const LineBatch&) = delete;

private:
    SessionSender& sender;
};
