/*
 * Turns what this client has done into protocol lines and queues them for a room. Most functions
 * go through Send, which drops the call unless MaySend agrees, and otherwise builds a WrittenLine
 * from the keyword and its values. Queue then notes the echo to expect, where the keyword has one,
 * and hands the text to the connection. Drawings are told apart by DrawingSender, which splits a
 * stroke into a start line and lines for its points. LineBatch objects share a counter in the
 * sender, and the connection's batch size is raised while that counter is above zero.
 */
#include "common/protocol/SessionSender.h"

#include "common/annotations/ArrowDisplayEntry.h"
#include "common/annotations/CircleDisplayEntry.h"
#include "common/annotations/EraseDisplayEntry.h"
#include "common/annotations/IDisplayEntryVisitor.h"
#include "common/annotations/TextDisplayEntry.h"
#include "common/foundations/Encodings.h"
#include "common/foundations/Text.h"
#include "common/protocol/IClientCommunicationCallback.h"
#include "common/protocol/Keywords.h"
#include "common/protocol/OfflineRoom.h"
#include "common/protocol/QuorvaneClientCommunication.h"
#include "common/protocol/WrittenLine.h"
#include "common/session/SessionState.h"
#include "common/transfer/AccountArchive.h"
#include "common/transfer/S3Account.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr int linesInBatch = 999;

/// Items as the server is told of them: a number of our own, the name and the hash.
std::vector<std::string> DescribeMovies(const std::vector<MovieListEntry>& entries, bool offline)
{
    std::vector<std::string> items;
    for (const MovieListEntry& entry : entries) {
        const std::string number = offline ? std::to_string(entry.offlineMovieIndex.ToNumber())
                                           : std::to_string(entry.registrationSerial);
        // Serial 7, file name "a/b.mov" and hash "ab12" give 7/"a_b.mov"/16#ab12, apart from what
        // UrlEncode changes in the name. Without a hash the last field is the word undefined, so
        // an item keeps its three fields.
        const std::string hash = entry.hash.empty() ? "undefined" : "16#" + entry.hash;
        std::string name = entry.fileName; // without "/", which parts the fields of an item
        std::ranges::replace(name, '/', '_');
        items.push_back(number + "/\"" + UrlEncode(name, true) + "\"/" + hash);
    }
    return items;
}

} // namespace

// -- Lines in general ---------------------------------------------------------------------------------------

SessionSender::SessionSender(QuorvaneClientCommunication& communication) : communication(communication) {}

// The callback is asked anew each time, and the result may be null, as it is while no callback is
// set.
std::shared_ptr<SessionState> SessionSender::GetState(const std::string& room) const
{
    IClientCommunicationCallback* const program = communication.GetCallback();
    return program ? program->GetSessionState(room) : nullptr;
}

// A room without a session gives false just as an offline one does, so a line for it is dropped
// without any sign to the caller.
bool SessionSender::MaySend(const std::string& room) const
{
    const std::shared_ptr<SessionState> state = GetState(room);
    return state && !state->IsOffline() && !IsOfflineRoom(room);
}

// The keyword must be one that FindKeyword knows, since its result is dereferenced at once. The
// values carry no names: their order in the call is the order of the fields. The template is
// defined here, so it can be used in this source file only.
template <class... Values>
void SessionSender::Send(const std::string& room, std::string_view keyword, const Values&... values)
{
    if (MaySend(room))
        Queue(room, WrittenLine(*FindKeyword(keyword), values...));
}

void SessionSender::Queue(const std::string& room, const WrittenLine& line)
{
    const std::string text = line.GetText();
    // The echo is noted before the line is queued; the other way round it could come back before
    // anybody expects it. The text is split at its separators, so what is expected is a list of
    // tokens with the keyword first, like the one SendMovieLocated writes by hand.
    if (!line.GetKeyword().echo.empty())
        communication.GetPendingEchoes().Expect(room, line.GetKeyword(), SplitStringOnAny(text, ";\r\n"));
    communication.QueueLine(room, text);
}

LineBatch::LineBatch(SessionSender& sender) : sender(sender)
{
    // Batches may nest or overlap: the first takes the count from 0 to 1 and raises the size to
    // 999, a second takes it to 2 and changes nothing. The size is set for the connection and not
    // for a room, so lines for other rooms are gathered as well.
    if (sender.openBatches++ == 0)
        sender.communication.SetBatchSize(linesInBatch);
}

LineBatch::~LineBatch()
{
    // The inner of two nested batches goes from 2 to 1 and leaves the size alone; the outer one
    // reaches 0 and sets it back to 1. The sender is held by reference, so it must outlive the
    // batch.
    if (--sender.openBatches == 0)
        sender.communication.SetBatchSize(1);
}

// -- Playing and looking ------------------------------------------------------------------------------------

void SessionSender::SendState(const std::string& room, float rate, int frame)
{
    Send(room, "STATE", rate, frame);
}

void SessionSender::SendChangeMovie(const std::string& room, MovieIndex movie, int frame)
{
    Send(room, "CHANGE_MOVIE", movie, frame);
}

void SessionSender::SendPlaybackRateMovie(const std::string& room, MovieIndex movie, float rate)
{
    Send(room, "PLAYBACK_RATE_MOVIE", movie, rate);
}

void SessionSender::SendLoopMode(const std::string& room, bool looping)
{
    Send(room, "LOOP_MODE", looping);
}

void SessionSender::SendCompareMode(const std::string& room, CompareMode mode, float opacity)
{
    Send(room, "COMPARE_MODE", mode, opacity);
}

void SessionSender::SendGhostingMode(const std::string& room, bool on, int before, int after)
{
    Send(room, "GHOSTING_MODE", on, before, after);
}

void SessionSender::SendFlipflopMovie(const std::string& room, MovieIndex movie, bool flip, bool flop)
{
    Send(room, "FLIPFLOP_MOVIE", movie, flip, flop);
}

void SessionSender::Send360CameraMovie(const std::string& room, MovieIndex movie, float horizontal,
                                       float vertical)
{
    Send(room, "360_CAMERA_MOVIE", movie, horizontal, vertical);
}

void SessionSender::Send360CameraSettings(const std::string& room, bool on, int fieldOfView)
{
    // The two fields between the switch and the field of view are always sent as 0.
    Send(room, "360_CAMERA_SETTINGS", on, 0, 0, fieldOfView);
}

void SessionSender::SendColourSettingsV27(const std::string& room, MovieIndex movie, const ColourSettings& s)
{
    // The order follows the line and not the struct: a new or moved value here shifts the meaning
    // of all that come after it.
    Send(room, "COLOUR_SETTINGS_V27", movie, s.linearToLog, s.offsetAll, s.offsetRed, s.offsetGreen,
         s.offsetBlue, s.multiplierRed, s.multiplierGreen, s.multiplierBlue, s.saturation, s.brightness,
         s.gamma, s.contrast, s.enabled, s.applyColourGradingChangesToAllMovies, s.activeChannels, s.tint,
         s.invert, s.colourRange);
}

void SessionSender::SendMovieAspect(const std::string& room, MovieIndex movie,
                                    const AspectRatioModifiers& modifiers)
{
    Send(room, "MOVIE_ASPECT", movie, modifiers.enabled, modifiers.sourceWidth, modifiers.sourceHeight,
         modifiers.targetWidth, modifiers.targetHeight);
}

void SessionSender::SendMovieMaskV21(const std::string& room, MovieIndex movie, const MovieMask& mask)
{
    // Asked here because the branch for an untouched mask goes straight to QueueLine, past the
    // test in Send.
    if (!MaySend(room))
        return;
    WrittenLine line(*FindKeyword("MOVIE_MASK_V21"), movie, mask.GetApplyToAllMovies(), mask.IsEnabled(),
                     mask.GetAlpha(), mask.GetWidth(), mask.GetHeight(), mask.GetScaleFactor(),
                     mask.GetCenterX(), mask.GetCenterY());
    if (mask.IsDefault()) // nobody listens to an untouched mask, so no echo is expected
        communication.QueueLine(room, line.GetText());
    else
        Queue(room, line);
}

void SessionSender::SendMovieMask(const std::string& room, MovieIndex movie, const MovieMask& mask)
{
    // This form has no field for applying the mask to all movies. It goes through Send, so even a
    // default mask is treated like any other line and its echo is expected if the keyword has one.
    Send(room, "MOVIE_MASK", movie, mask.IsEnabled(), mask.GetAlpha(), mask.GetWidth(), mask.GetHeight(),
         mask.GetScaleFactor(), mask.GetCenterX(), mask.GetCenterY());
}

void SessionSender::SendMovieZoom(const std::string& room, MovieIndex movie, float scale, float centreX,
                                  float centreY)
{
    // The line wants the centre before the scale, the reverse of the parameters.
    Send(room, "MOVIE_ZOOM", movie, centreX, centreY, scale);
}

void SessionSender::SendStereoDisplaySettingsV16(const std::string& room,
                                                 const StereoDisplaySettings& settings)
{
    Send(room, "STEREO_DISPLAY_SETTINGS_V16", settings.imageConvergence, settings.overlayConvergence,
         settings.eyes);
}

void SessionSender::SendCursor(const std::string& room, float x, float y)
{
    constexpr unsigned everyNth = 4;
    constexpr float leastMove = 0.005f;
    // The counter goes up with each call, whatever follows, so the 4th, 8th, 12th call and so on
    // get past it. Its wrap at the end of the unsigned range keeps that rhythm. Values that are
    // not finite must stop here: comparisons with NaN are false, so one would pass the distance
    // test below and be stored and sent.
    if (++cursorMoves % everyNth != 0 || !std::isfinite(x) || !std::isfinite(y))
        return;
    // The distance is taken from the last position passed on, not from the last one seen, so slow
    // movement adds up. After 0.500 a position of 0.503 is dropped, but 0.506 is sent, being 0.006
    // away. Moving far enough along one axis is sufficient.
    if (std::abs(x - lastCursor.x) < leastMove && std::abs(y - lastCursor.y) < leastMove)
        return;
    // Kept even if Send then drops the line, and shared by all rooms, as the counter is.
    lastCursor = {x, y};
    Send(room, "CURSOR", x, y);
}

// -- The session --------------------------------------------------------------------------------------------

void SessionSender::SendChat(const std::string& room, const std::string& text)
{
    if (!text.empty())
        Send(room, "CHAT", text);
}

void SessionSender::SendUserInfo(const std::string& room, const std::string& name, uint32_t colour)
{
    Send(room, "USER_INFO", name, colour);
}

void SessionSender::SendSessionUserdata(const std::string& room, const std::string& text)
{
    Send(room, "SESSION_USERDATA", text);
}

void SessionSender::SendSessionSubject(const std::string& room, const std::string& subject)
{
    // The subject is set by a call of its own and not by a protocol line. It therefore passes
    // neither Send nor Queue: the test has to stand here, and no echo is noted.
    if (MaySend(room))
        communication.SetSessionRoomSubject(room, subject);
}

void SessionSender::SendLockGuests(const std::string& room)
{
    Send(room, "LOCK_GUESTS", true);
}

void SessionSender::SendUnlockGuests(const std::string& room)
{
    Send(room, "LOCK_GUESTS", false);
}

void SessionSender::SendLockDrawing(const std::string& room, bool locked)
{
    Send(room, "LOCK_DRAWING", locked);
}

void SessionSender::SendLockExportingEncryptedMedia(const std::string& room, bool locked)
{
    Send(room, "LOCK_EXPORTING_ENCRYPTED_MEDIA", locked);
}

void SessionSender::SendEncryptionKeys()
{
    const std::shared_ptr<SessionState> state = GetState("");
    if (!state)
        return;
    // One copy serves both fields, so the vector and the key belong together even if the session's
    // keys are replaced meanwhile. The address also comes from the state that was found, not from
    // the caller.
    const EncryptionKeys keys = state->encryptionKeys.Copy();
    Send(state->roomAddress, "ENCRYPTION_KEYS", keys.initialisationVector, keys.cipherKey);
}

// -- The playlist -------------------------------------------------------------------------------------------

void SessionSender::SendRegisterMoviesV13(const std::string& room, const std::vector<MovieListEntry>& entries)
{
    // The count goes before the items. The items are numbered by registrationSerial here, by
    // offlineMovieIndex in SendRegisterOfflineMovies; the flag passed to DescribeMovies makes the
    // difference.
    Send(room, "REGISTER_MOVIES_V13", static_cast<int>(entries.size()), DescribeMovies(entries, false));
}

void SessionSender::SendRegisterOfflineMovies(const std::string& room,
                                              const std::vector<MovieListEntry>& entries)
{
    Send(room, "REGISTER_OFFLINE_MOVIES", static_cast<int>(entries.size()), DescribeMovies(entries, true));
}

void SessionSender::SendRemoveMovie(const std::string& room, MovieIndex movie)
{
    Send(room, "REMOVE_MOVIE", movie);
}

void SessionSender::SendSetPlaylist(const std::string& room, const std::vector<MovieIndex>& order)
{
    Send(room, "SET_PLAYLIST", static_cast<int>(order.size()), order);
}

void SessionSender::SendResetPlaylist(const std::string& room)
{
    Send(room, "RESET_PLAYLIST", std::string());
}

void SessionSender::SendAddPlaylistGroup(const std::string& room, const std::string& name)
{
    Send(room, "ADD_PLAYLIST_GROUP", name);
}

void SessionSender::SendSetPlaylistGroup(const std::string& room, const std::string& name,
                                         const std::vector<MovieIndex>& movies)
{
    // The name counts as one of the fields that follow: a group of three movies is sent as 4, the
    // name and three numbers, and an empty group as 1 and the name.
    Send(room, "SET_PLAYLIST_GROUP", static_cast<int>(movies.size()) + 1, name, movies);
}

void SessionSender::SendRemovePlaylistGroup(const std::string& room, const std::string& name)
{
    Send(room, "REMOVE_PLAYLIST_GROUP", name);
}

// -- Items --------------------------------------------------------------------------------------------------

void SessionSender::SendMovieLocated(const std::string& room, MovieIndex movie)
{
    // Some servers stop a current item that is found at its first frame, in this client's name.
    if (MaySend(room) && movie == GetState(room)->currentMovieIndex)
        communication.GetPendingEchoes().Expect(room, *FindKeyword("STATE"), {"STATE", "0", "0"},
                                                PendingEchoes::Certainty::Possible);
    // This comes last so that the possible STATE is already expected when the server learns of the
    // file.
    SendMovieLocatedOnly(room, movie);
}

// Expects no STATE, even if the movie is the current one.
void SessionSender::SendMovieLocatedOnly(const std::string& room, MovieIndex movie)
{
    Send(room, "MOVIE_LOCATED", movie);
}

void SessionSender::SendMovieUnlocated(const std::string& room, MovieIndex movie)
{
    Send(room, "MOVIE_UNLOCATED", movie);
}

void SessionSender::SendMovieRelocate(const std::string& room, MovieIndex movie, const std::string& name)
{
    Send(room, "MOVIE_RELOCATE", movie, name);
}

void SessionSender::SendMovieUploaded(const std::string& room, MovieIndex movie)
{
    Send(room, "MOVIE_UPLOADED", movie);
}

void SessionSender::SendMovieUnuploaded(const std::string& room, MovieIndex movie)
{
    Send(room, "MOVIE_UNUPLOADED", movie);
}

void SessionSender::SendMoviePlace(const std::string& room, const MovieListEntry& entry,
                                   const std::string& path)
{
    // Size, length, rate and codec are what others have told of the item, not what this client has
    // measured. The number and the tracker fields come from the entry itself, the path from the
    // caller.
    const RemoteMovieInfo& told = entry.remoteInfo;
    Send(room, "MOVIE_INFO_V21", entry.movieIndex, told.width, told.height, told.totalFrames,
         told.durationScale, told.duration, told.framesPerSecond, told.fileSize,
         entry.trackerIds.shotgunVersionId, entry.trackerIds.shotgunProjectId, entry.trackerIds.shotgunSource,
         told.codecName, path);
}

// Decides whose knowledge is sent. With a height of 0 here and 1080 told by others, their values
// are passed on, so that zeros do not replace them; with 0 on both sides the entry's own values go
// out all the same. The first way sends entry.movieIndex and the second sends movie, so both must
// mean the same item.
void SessionSender::SendMovieInfoV21(const std::string& room, MovieIndex movie, const MovieListEntry& entry)
{
    // Whoever has never had its file knows what the others have told of it.
    if (entry.height == 0 && entry.remoteInfo.height > 0)
        return SendMoviePlace(room, entry, entry.remoteInfo.fullPathFileName);
    // The layers of a still picture are no frames: with more than one it would count as a series of files.
    const bool isStill = entry.mediaKind == MediaKind_Exr || entry.mediaKind == MediaKind_EncryptedExr;
    // An EXR picture with totalFrames 5 is sent with 1 frame, a film of 240 frames with 240.
    const int frameCount = isStill ? 1 : entry.totalFrames;
    // What is missing here may lie for the others where somebody else has had it, or where it was here.
    const std::string& theirs = entry.remoteInfo.fullPathFileName;
    // The first path that is not empty wins: the entry's own, then the one told by others, then
    // the missing one. If all three are empty, the line is sent with an empty path.
    const std::string& path = !entry.fullPathFileName.empty() ? entry.fullPathFileName
                              : !theirs.empty()               ? theirs
                                                              : entry.missingFilePath;
    Send(room, "MOVIE_INFO_V21", movie, entry.width, entry.height, frameCount, entry.durationScale,
         entry.duration, entry.framesPerSecond, entry.fileSize, entry.trackerIds.shotgunVersionId,
         entry.trackerIds.shotgunProjectId, entry.trackerIds.shotgunSource, entry.codecName, path);
}

void SessionSender::SendMovieHash(const std::string& room, MovieIndex movie, const std::string& hash,
                                  const std::string& fullHash)
{
    // Only the first hash decides: with it present, an empty fullHash is sent as it is.
    if (!hash.empty())
        Send(room, "MOVIE_HASH", movie, hash, fullHash);
}

void SessionSender::SendMovieSeqcrc(const std::string& room, MovieIndex movie, const std::string& crc)
{
    if (!crc.empty())
        Send(room, "MOVIE_SEQCRC", movie, crc);
}

void SessionSender::SendMovieUserdata(const std::string& room, MovieIndex movie, const std::string& text)
{
    // Unlike an empty checksum, an empty text is sent, so that clearing it reaches the others.
    Send(room, "MOVIE_USERDATA", movie, text);
}

void SessionSender::SendLinkMovie(const std::string& room, MovieIndex movie, const std::string& hash)
{
    Send(room, "LINK_MOVIE", movie, hash);
}

void SessionSender::SendUnlinkMovie(const std::string& room, MovieIndex movie)
{
    Send(room, "UNLINK_MOVIE", movie);
}

void SessionSender::SendMovieHandle(const std::string& room, MovieIndex movie, int in, int out)
{
    Send(room, "MOVIE_HANDLE", movie, in, out);
}

void SessionSender::SendSetMoviePlayRange(const std::string& room, MovieIndex movie, int in, int out,
                                          bool playOnly)
{
    Send(room, "SET_MOVIE_PLAY_RANGE", movie, in, out, playOnly);
}

void SessionSender::SendMovieAccount(const std::string& room, MovieIndex movie,
                                     const std::shared_ptr<FileTransferAccount>& account)
{
    // A tracker's own address of the media holds the user's key.
    if (!MaySend(room) || !account || account->url.GetQueryParameters().contains("apiKey"))
        return;
    // The flag below is changed in a clone, so the caller's account stays as it was.
    const std::shared_ptr<FileTransferAccount> sent = account->Clone();
    {
        // The block ends the hold on the item before the account is written and the lines are
        // queued.
        const LockedEntry item = GetState(room)->playList.GetLockedEntry(movie);
        // Being an S3 account is not enough, the item must have been uploaded too. With both flags
        // false, an uploaded item on S3 is sent as hosting its media, one that is not uploaded is
        // sent as not hosting it. A flag that is already true stays true.
        const bool isOnS3 = item->uploaded && dynamic_cast<const S3Account*>(account.get());
        sent->hostsMedia = sent->hostsMedia || item->accountHostsMedia || isOnS3;
    }
    // The keyword tells the receiver which of the two kinds of account follows.
    Send(room, sent->IsEncrypting() ? "SET_ENCRYPTED_ACCOUNT" : "SET_ACCOUNT", movie, WriteAccount(sent));
    // The address goes out as text here, so a key in its query would go with it but for the test
    // at the top.
    Send(room, "SET_URL", movie, sent->url.ToString(), 0);
}

// There is no test of its own here: each call below makes it again. An item costs up to eleven
// lines, ten without a checksum, so a caller with many items gains from an open LineBatch.
void SessionSender::SendMovieSettings(const std::string& room, MovieIndex movie, const MovieListEntry& entry)
{
    // Copied once, so that the scale and the centre belong to the same moment.
    const ZoomState zoom = entry.zoomState.Copy();
    SendMovieSeqcrc(room, movie, entry.sequenceCrc);
    SendMovieUserdata(room, movie, entry.userData);
    SendMovieMaskV21(room, movie, entry.movieMask.Copy());
    SendMovieAspect(room, movie, entry.aspectRatioModifiers.Copy());
    SendMovieZoom(room, movie, zoom.scale, zoom.centreX, zoom.centreY);
    SendColourSettingsV27(room, movie, entry.colourSettings);
    Send360CameraMovie(room, movie, entry.cameraPitch, entry.cameraYaw);
    SendFlipflopMovie(room, movie, entry.enableFlip, entry.enableFlop);
    SendPlaybackRateMovie(room, movie, entry.playbackRate);
    SendMovieHandle(room, movie, entry.inHandle, entry.outHandle);
    SendSetMoviePlayRange(room, movie, entry.inFrame, entry.outFrame, entry.playOnlyRange);
}

// -- Drawings -----------------------------------------------------------------------------------------------

void SessionSender::NoteUnderWay(const std::string& room, const std::string& id, bool isAdded,
                                 const std::string& noteId)
{
    // The same test as in Send: a drawing that is not sent must not be noted as under way, since
    // no answer would come for it. The callers note first and send afterwards, so the note is
    // there before an answer can be.
    if (MaySend(room))
        GetState(room)->drawingsUnderWay.Sent({id, isAdded, noteId});
}

/// Sends a drawing as its author has drawn it.
class SessionSender::DrawingSender : public IDisplayEntryVisitor
{
public:
    DrawingSender(SessionSender& sender, const std::string& room) : sender(sender), room(room) {}

    void Visit(const ArrowDisplayEntry& arrow) override
    {
        // The arrow's linkId is noted with it, which the other drawings leave empty.
        sender.NoteUnderWay(room, arrow.objectId, true, arrow.linkId);
        sender.Send(room, "ARROW_V26", arrow.objectId, arrow.place, arrow.colour, arrow.box, arrow.flags,
                    arrow.linkId, arrow.camera);
    }
    void Visit(const CircleDisplayEntry& circle) override
    {
        sender.NoteUnderWay(room, circle.objectId, true);
        sender.Send(room, "CIRCLE_V26", circle.objectId, circle.place, circle.colour, circle.box,
                    circle.camera);
    }
    void Visit(const LineDisplayEntry& line) override
    {
        // The start line holds the first point without its pressure. A stroke of three points
        // therefore becomes four lines: the start and three moves.
        sender.SendStrokeStart(room, line);
        for (const StrokePoint& point : line.GetPoints()) // the first again, for its pressure
            sender.SendLineMoveV10(room, line.objectId, point.x, point.y, point.pressure);
    }
    void Visit(const EraseDisplayEntry& stroke) override
    {
        sender.SendStrokeStart(room, stroke);
        const std::vector<StrokePoint>& points = stroke.GetPoints();
        // Eraser moves have no pressure, so the first point need not be repeated: three points
        // become the start and two moves. Starting at 1 also means that a single point sends no
        // move.
        for (size_t i = 1; i < points.size(); ++i)
            sender.SendEraserMove(room, stroke.objectId, points[i].x, points[i].y);
    }
    void Visit(const TextDisplayEntry& note) override
    {
        sender.NoteUnderWay(room, note.objectId, true);
        sender.Send(room, "TEXT_V26", note.objectId, note.place, note.boxColour, note.textColour, note.box,
                    note.camera, note.GetText(), 0);
    }

private:
    SessionSender& sender;
    // A reference, like the sender: the visitor must not outlive the call of SendDisplayEntry that
    // creates it.
    const std::string& room;
};

void SessionSender::SendDisplayEntry(const std::string& room, const IDisplayEntry& entry)
{
    DrawingSender visitor(*this, room);
    entry.Accept(visitor);
}

void SessionSender::SendStrokeStart(const std::string& room, const LineDisplayEntry& stroke)
{
    NoteUnderWay(room, stroke.objectId, true);
    // Asks for the session only, not for MaySend, so the stroke is begun in the session's state
    // off line as well, under this client's own user id.
    if (const std::shared_ptr<SessionState> state = GetState(room))
        state->BeginStroke(state->ownUserId.Copy(), stroke);
    // The stroke must have at least one point, since front() of an empty vector is undefined.
    const StrokePoint& first = stroke.GetPoints().front();
    const QVPoint<float> point{first.x, first.y};
    // An eraser is a stroke as well, so its real type is asked for here. Its start line has no
    // colour, otherwise the two hold the same fields.
    if (EntryAs<EraseDisplayEntry>(&stroke))
        Send(room, "ERASER_START_V26", stroke.objectId, stroke.place, point, stroke.width, stroke.camera);
    else
        Send(room, "LINE_START_V26", stroke.objectId, stroke.place, point, stroke.colour, stroke.width,
             stroke.camera);
}

// A move names its stroke by id alone. Place, width, camera and colour were in the start line, so
// SendStrokeStart has to come first for the same id; the same holds for SendEraserMove.
void SessionSender::SendLineMoveV10(const std::string& room, const std::string& id, float x, float y,
                                    float pressure)
{
    Send(room, "LINE_MOVE_V10", id, x, y, pressure);
}

void SessionSender::SendEraserMove(const std::string& room, const std::string& id, float x, float y)
{
    Send(room, "ERASER_MOVE", id, x, y);
}

void SessionSender::SendArrowUpdatePosition(const std::string& room, const std::string& id,
                                            const QVBox2<float>& box)
{
    Send(room, "ARROW_UPDATE_POSITION", id, box);
}

void SessionSender::SendTextUpdatePosition(const std::string& room, const std::string& id,
                                           const QVBox2<float>& box)
{
    Send(room, "TEXT_UPDATE_POSITION", id, box);
}

void SessionSender::SendTextUpdateText(const std::string& room, const std::string& id,
                                       const std::string& text)
{
    // The text is followed by a fixed 0, as it is in TEXT_V26.
    Send(room, "TEXT_UPDATE_TEXT", id, text, 0);
}

void SessionSender::SendRemoveAnnotation(const std::string& room, const std::string& id)
{
    Send(room, "REMOVE_ANNOTATION", id);
}

void SessionSender::SendMoveToTop(const std::string& room, const std::string& id)
{
    // False, because the drawing exists already and only its order changes.
    NoteUnderWay(room, id, false);
    Send(room, "MOVE_TO_TOP", id);
}

void SessionSender::SendEraseAllDrawingsOnFrame(const std::string& room, MovieIndex movie, int frame)
{
    // The drawings are named by movie and frame instead of by id, and nothing is noted as under
    // way for them.
    Send(room, "ERASE_ALL_DRAWINGS_ON_FRAME", movie, frame);
}

void SessionSender::SendEraseMarker(const std::string& room, MovieIndex movie, int frame)
{
    Send(room, "ERASE_MARKER", movie, frame);
}
