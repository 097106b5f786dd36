#pragma once

#include "common/annotations/FrameIdentifier.h"
#include "common/annotations/Geometry.h"
#include "common/session/CompareMode.h"

#include <atomic>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

class FileTransferAccount;
class IDisplayEntry;
class LineDisplayEntry;
class MovieMask;
class QuorvaneClientCommunication;
class SessionState;
class WrittenLine;
struct AspectRatioModifiers;
struct ColourSettings;
struct MovieListEntry;
struct StereoDisplaySettings;

/// Tells the other participants what this client has done: one function for each line of the session
/// protocol.
///
/// Nothing is sent off line, and nothing for a room that exists on this computer only, so nobody needs to ask
/// before. Nothing is returned, since nobody waits for the others. Any thread, except where a comment names
/// the GUI thread. The caller has already changed the session. `room` is SessionState::roomAddress.
class SessionSender
{

public:
    explicit SessionSender(QuorvaneClientCommunication& communication);

    bool MaySend(const std::string& room) const;

    // -- Playing and looking

    void SendState(const std::string& room, float rate, int frame);
    void SendChangeMovie(const std::string& room, MovieIndex movie, int frame);
    void SendPlaybackRateMovie(const std::string& room, MovieIndex movie, float rate);
    void SendLoopMode(const std::string& room, bool looping);
    void SendCompareMode(const std::string& room, CompareMode mode, float opacity);
    void SendGhostingMode(const std::string& room, bool on, int before, int after);
    void SendFlipflopMovie(const std::string& room, MovieIndex movie, bool flip, bool flop);
    /// The horizontal angle first: an item calls it cameraPitch, the vertical one cameraYaw.
    void Send360CameraMovie(const std::string& room, MovieIndex movie, float horizontal, float vertical);
    void Send360CameraSettings(const std::string& room, bool on, int fieldOfView);
    void SendColourSettingsV27(const std::string& room, MovieIndex movie, const ColourSettings& settings);
    void SendMovieAspect(const std::string& room, MovieIndex movie, const AspectRatioModifiers& modifiers);
    void SendMovieMaskV21(const std::string& room, MovieIndex movie, const MovieMask& mask);
    /// The older form, for a mask that is back at its default: in the newer one that would be passed over.
    void SendMovieMask(const std::string& room, MovieIndex movie, const MovieMask& mask);
    void SendMovieZoom(const std::string& room, MovieIndex movie, float scale, float centreX, float centreY);
    void SendStereoDisplaySettingsV16(const std::string& room, const StereoDisplaySettings& settings);
    /// Call it for every move of the pointer: only some are sent. GUI thread.
    void SendCursor(const std::string& room, float x, float y);

    // -- The session

    void SendChat(const std::string& room, const std::string& text);
    void SendUserInfo(const std::string& room, const std::string& name, uint32_t colour);
    void SendSessionUserdata(const std::string& room, const std::string& text);
    void SendSessionSubject(const std::string& room, const std::string& subject);
    void SendLockGuests(const std::string& room);
    void SendUnlockGuests(const std::string& room);
    void SendLockDrawing(const std::string& room, bool locked);
    void SendLockExportingEncryptedMedia(const std::string& room, bool locked);
    void SendEncryptionKeys(); ///< the session's own, to its room

    // -- The playlist

    /// Asks for their numbers.
    void SendRegisterMoviesV13(const std::string& room, const std::vector<MovieListEntry>& entries);
    /// The items of a session that was begun off line: they keep their numbers (offlineMovieIndex).
    void SendRegisterOfflineMovies(const std::string& room, const std::vector<MovieListEntry>& entries);
    void SendRemoveMovie(const std::string& room, MovieIndex movie);
    void SendSetPlaylist(const std::string& room, const std::vector<MovieIndex>& order);
    void SendResetPlaylist(const std::string& room);
    void SendAddPlaylistGroup(const std::string& room, const std::string& name);
    void SendSetPlaylistGroup(const std::string& room, const std::string& name,
                              const std::vector<MovieIndex>& movies);
    void SendRemovePlaylistGroup(const std::string& room, const std::string& name);

    // -- Items

    /// This client has the media.
    void SendMovieLocated(const std::string& room, MovieIndex movie);
    /// While the item is being selected.
    void SendMovieLocatedOnly(const std::string& room, MovieIndex movie);
    void SendMovieUnlocated(const std::string& room, MovieIndex movie);
    /// The new name of a sequence.
    void SendMovieRelocate(const std::string& room, MovieIndex movie, const std::string& name);
    void SendMovieUploaded(const std::string& room, MovieIndex movie);
    void SendMovieUnuploaded(const std::string& room, MovieIndex movie);
    void SendMovieInfoV21(const std::string& room, MovieIndex movie, const MovieListEntry& entry);
    /// Where the others find the media. Everything else about it is what they know, but for a new rate.
    void SendMoviePlace(const std::string& room, const MovieListEntry& entry, const std::string& path);
    /// Nothing without a hash.
    void SendMovieHash(const std::string& room, MovieIndex movie, const std::string& hash,
                       const std::string& fullHash);
    /// Nothing for an empty text.
    void SendMovieSeqcrc(const std::string& room, MovieIndex movie, const std::string& crc);
    void SendMovieUserdata(const std::string& room, MovieIndex movie, const std::string& text);
    void SendLinkMovie(const std::string& room, MovieIndex movie, const std::string& hash);
    void SendUnlinkMovie(const std::string& room, MovieIndex movie);
    void SendMovieHandle(const std::string& room, MovieIndex movie, int in, int out);
    void SendSetMoviePlayRange(const std::string& room, MovieIndex movie, int in, int out, bool playOnly);
    /// Where the media can be fetched, without passwords. GUI thread.
    void SendMovieAccount(const std::string& room, MovieIndex movie,
                          const std::shared_ptr<FileTransferAccount>& account);
    /// How an item is looked at and played, after everything else about a new item: checksum, user data,
    /// mask, pixel ratio, zoom, grading, camera, mirroring, rate, handles and play range.
    void SendMovieSettings(const std::string& room, MovieIndex movie, const MovieListEntry& entry);

    // -- Drawings. GUI thread.

    /// The whole drawing, as often as needed: a stroke is several lines.
    void SendDisplayEntry(const std::string& room, const IDisplayEntry& entry);
    /// A stroke travels while it is drawn: this is its beginning, its points follow one by one.
    void SendStrokeStart(const std::string& room, const LineDisplayEntry& stroke);
    void SendLineMoveV10(const std::string& room, const std::string& id, float x, float y, float pressure);
    void SendEraserMove(const std::string& room, const std::string& id, float x, float y);
    void SendArrowUpdatePosition(const std::string& room, const std::string& id, const QVBox2<float>& box);
    void SendTextUpdatePosition(const std::string& room, const std::string& id, const QVBox2<float>& box);
    void SendTextUpdateText(const std::string& room, const std::string& id, const std::string& text);
    void SendRemoveAnnotation(const std::string& room, const std::string& id);
    void SendMoveToTop(const std::string& room, const std::string& id);
    void SendEraseAllDrawingsOnFrame(const std::string& room, MovieIndex movie, int frame);
    void SendEraseMarker(const std::string& room, MovieIndex movie, int frame);

private:
    friend class LineBatch;
    class DrawingSender;
    template <class... Values>
    void Send(const std::string& room, std::string_view keyword, const Values&... values);
    void NoteUnderWay(const std::string& room, const std::string& id, bool isAdded,
                      const std::string& noteId = "");
    void Queue(const std::string& room, const WrittenLine& line);
    std::shared_ptr<SessionState> GetState(const std::string& room) const;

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
