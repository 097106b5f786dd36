#pragma once

#include "common/annotations/FrameIdentifier.h"
#include "common/annotations/Geometry.h"
#include "common/foundations/Timing.h"
#include "common/protocol/Signal.h"
#include "common/session/CompareMode.h"

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

class IDataStream;
class IDisplayEntry;
class IRemoteBrowser;
class MovieMask;
struct AspectRatioModifiers;
struct ColourSettings;
struct MovieAnnouncement;
struct RemoteMovieInfo;
struct StereoDisplaySettings;

/// What the server and the other participants say, as one signal for each kind of thing.
///
/// A signal reports; it has not changed the session. SessionController connects to those of the session in
/// group 0 and applies them, the windows hear of it afterwards. Only where a comment says so has something
/// changed before.
///
/// `room` is the address of the room, `who` the full address of the participant in it, `movie` an item's
/// movie index, `id` the object id of a drawing. Unless a comment says otherwise the item is in the playlist.
/// Own lines that come back from the room are left out where they would change nothing here.
class SignalCentre
{

public:
    static SignalCentre& GetInstance();

    // -- The connection

    Signal<void()> LoggedIn;
    Signal<void()> LoginRefused;
    Signal<void()> ProxyLoginRequired;
    Signal<void()> ConnectionLost;   ///< ended by an error or by the server
    Signal<void()> ConnectionClosed; ///< ended on purpose, or after one of the above has told why
    Signal<void(int method)> ConnectMethodChanged;       ///< to be remembered as PreferredConnectionMethod
    Signal<void(const std::string& text)> ServerMessage; ///< of the service to its users

    // -- Session keys and the account's own rooms

    /// The room is key@host.
    Signal<void(const std::string& key, const std::string& host)> NewSessionKeyGranted;
    Signal<void(const std::string& key, const std::string& host)> SessionHostFound;
    Signal<void(const std::string& keyOrRoom)> SessionKeyNotFound;
    Signal<void()> NewSessionKeyError402; ///< the account has expired
    Signal<void()> NewSessionKeyError403; ///< no seat is free
    Signal<void()> NewSessionKeyError405; ///< the account has a session running
    /// To be let into the room or, without one, to be told a key or its host.
    Signal<void(const std::string& room, const std::string& reason)> RequestRefused;
    Signal<void(const std::string& key, const std::string& subject, int participants)> OwnRoomAdded;
    Signal<void(const std::string& key, const std::string& subject, int participants)> OwnRoomChanged;
    Signal<void(const std::string& key)> OwnRoomRemoved;

    // -- Rooms

    /// By this client; again with each later presence of its own.
    Signal<void(const std::string& room)> RoomJoined;
    Signal<void(const std::string& room)> RoomDestroyed;
    Signal<void(const std::string& jid)> RoomNotFound;
    Signal<void()> RoomFullRejected;
    Signal<void(const std::string& room, bool full)> RoomFull;
    Signal<void(const std::string& room, const std::string& subject)> RoomSubjectChanged;
    /// Already in the session's list of participants.
    Signal<void(const std::string& room, const std::string& who)> ParticipantPresent;
    /// Still in that list, and removed afterwards.
    Signal<void(const std::string& room, const std::string& who)> ParticipantLeaving;
    Signal<void(const std::string& room, const std::string& who)> ParticipantLeft;

    /// Everything that was said before this client came, from the first to the last line. Own lines of an
    /// earlier visit come too.
    Signal<void(const std::string& room)> ReplayStart;
    Signal<void(const std::string& room)> ReplayStop;

    // -- The session

    Signal<void(const std::string& room, const std::string& who, const std::string& name, uint32_t colour)>
        UserInfo;
    /// Own messages too.
    Signal<void(const std::string& room, const std::string& who, const std::string& text)> Chat;
    Signal<void(const std::string& room, const std::string& who, const std::string& text)> SessionUserdata;
    Signal<void(const std::string& room, bool locked)> LockGuests;
    Signal<void(const std::string& room, bool locked)> LockDrawing;
    Signal<void(const std::string& room, bool locked)> LockExportingEncryptedMedia;
    Signal<void(const std::string& room, const std::string& initialisationVector,
                const std::string& cipherKey)>
        EncryptionKeysReceived;

    // -- Playing and looking

    Signal<void(const std::string& room, float rate, int frame, const Stopwatch& since)> PlayState;
    /// Everybody looks at that item now, or at none. With `hasMore` other lines, which may name another item,
    /// have arrived already: CaughtUp follows them.
    Signal<void(const std::string& room, MovieIndex movie, int frame, bool hasMore)> ChangeMovie;
    Signal<void(const std::string& room, MovieIndex movie)> CaughtUp; ///< the item of that ChangeMovie
    Signal<void(const std::string& room, bool looping)> LoopMode;
    Signal<void(const std::string& room, ::CompareMode mode, float opacity)> CompareMode;
    Signal<void(const std::string& room, const std::string& who, bool on, int before, int after)>
        GhostingMode;
    Signal<void(const std::string& room, bool on, int unused, int unused2, int fieldOfView)> CameraSettings;
    /// `eyes` is 0.
    Signal<void(const std::string& room, const StereoDisplaySettings&)> StereoDisplaySettingsReceived;
    Signal<void(const std::string& room, const std::string& who, float x, float y)> Cursor;

    // -- The playlist

    Signal<void(const std::string& room, const std::string& who, const MovieAnnouncement&)> NewMovies;

    /// The play order as it shall be. Items that it leaves out are removed.
    Signal<void(const std::string& room, const std::vector<MovieIndex>& order, bool own)> PlaylistReceived;
    /// The play order has changed: raised by whoever changed it.
    Signal<void(const std::string& room, const std::vector<MovieIndex>& previous,
                const std::vector<MovieIndex>& order, bool own)>
        Playlist;
    Signal<void(const std::string& room)> ResetPlaylist;

    Signal<void(const std::string& room, const std::string& name)> AddPlaylistGroup;
    Signal<void(const std::string& room, const std::string& name)> RemovePlaylistGroup;
    Signal<void(const std::string& room, const std::string& name, const std::vector<MovieIndex>& movies)>
        SetPlaylistGroup;

    // -- Items

    /// The sender has the media; also fired for this client.
    Signal<void(const std::string& room, const std::string& who, MovieIndex movie)> MovieLocated;
    Signal<void(const std::string& room, const std::string& who, MovieIndex movie)> MovieUnlocated;
    /// A name without a folder.
    Signal<void(const std::string& room, const std::string& who, MovieIndex movie, const std::string& name)>
        MovieRelocate;
    Signal<void(const std::string& room, const std::string& who, MovieIndex movie)> MovieUploaded;
    Signal<void(const std::string& room, const std::string& who, MovieIndex movie)> MovieUnuploaded;
    Signal<void(const std::string& room, const RemoteMovieInfo&)> MovieInfo; ///< maybe of an unknown item
    /// The full one may be empty.
    Signal<void(const std::string& room, const std::string& who, MovieIndex movie, const std::string& hash,
                const std::string& fullHash)>
        MovieHash;
    /// Maybe of an unknown item.
    Signal<void(const std::string& room, const std::string& who, MovieIndex movie, const std::string& text)>
        MovieUserdata;
    Signal<void(const std::string& room, MovieIndex movie, const std::string& hash)> LinkMovie;
    Signal<void(const std::string& room, MovieIndex movie)> UnlinkMovie;
    Signal<void(const std::string& room, MovieIndex movie, const std::string& url)> SetUrl;
    /// The text is for ReadAccount, and not to be trusted.
    Signal<void(const std::string& room, MovieIndex movie, const std::string& account)> SetAccount;

    Signal<void(const std::string& room, const std::string& who, MovieIndex movie, int in, int out)>
        MovieHandle;
    /// The signals from here to the end of this group may name an unknown item.
    Signal<void(const std::string& room, MovieIndex movie, int in, int out, bool playOnly)> SetMoviePlayRange;
    Signal<void(const std::string& room, MovieIndex movie, const ColourSettings&)> ColourSettingsReceived;
    Signal<void(const std::string& room, MovieIndex movie, const MovieMask&)> MovieMaskReceived;
    Signal<void(const std::string& room, MovieIndex movie, const AspectRatioModifiers&)> MovieAspect;
    Signal<void(const std::string& room, MovieIndex movie, float scale, float centreX, float centreY)>
        MovieZoom;
    Signal<void(const std::string& room, MovieIndex movie, float horizontal, float vertical)> CameraMovie;
    Signal<void(const std::string& room, MovieIndex movie, float rate)> PlaybackRateMovie;
    Signal<void(const std::string& room, MovieIndex movie, bool flip, bool flop)> FlipflopMovie;
    /// Where each item was looked at last: FrameIdentifier as item and frame.
    Signal<void(const std::string& room, const std::vector<FrameIdentifier>&)> LastFrames;

    // -- Drawings

    /// With its author, its id and its place. Of a stroke it is the beginning; its points follow.
    Signal<void(const std::string& room, const IDisplayEntry&)> DrawingAdded;
    /// An own arrow, which is there already, has come back: for the room it hangs on its text box now.
    Signal<void(const std::string& room, const IDisplayEntry&)> ArrowReturned;
    /// A stroke has begun on an item that is not there, so nothing takes the points that follow.
    Signal<void(const std::string& room, const std::string& who, bool isEraser)> StrokeDropped;
    Signal<void(const std::string& room, const std::string& who, const std::string& id, float x, float y,
                float pressure)>
        LineMove;
    Signal<void(const std::string& room, const std::string& who, const std::string& id, float x, float y)>
        EraserMove;
    Signal<void(const std::string& room, const std::string& who, const std::string& id, const QVBox2<float>&)>
        ArrowUpdatePosition;
    Signal<void(const std::string& room, const std::string& who, const std::string& id, const QVBox2<float>&)>
        TextUpdatePosition;
    Signal<void(const std::string& room, const std::string& who, const std::string& id,
                const std::string& text)>
        TextUpdateText;
    /// Own lines too.
    Signal<void(const std::string& room, const std::string& who, const std::string& id)> RemoveAnnotation;
    Signal<void(const std::string& room, const std::string& who, const std::string& id)> MoveToTop;
    Signal<void(const std::string& room, MovieIndex movie, int frame)> EraseAllDrawingsOnFrame;

    // -- Transfers of this client

    Signal<void(const std::weak_ptr<IDataStream>&)> DataStreamStatus;
    Signal<void(const std::weak_ptr<IDataStream>&)> DataTransferred;
    Signal<void(const std::shared_ptr<IRemoteBrowser>&)> RemoteBrowserStatus;

private:
    SignalCentre() = default;
};
