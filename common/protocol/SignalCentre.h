#pragma once

#include "common/annotations/DrawingCamera.h"
#include "common/annotations/FrameIdentifier.h"
#include "common/annotations/Geometry.h"
#include "common/protocol/Signal.h"

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

class IDataStream;
class IRemoteBrowser;
class MovieMask;
struct AspectRatioModifiers;
struct ColourSettings;
struct MovieAnnouncement;
struct RemoteMovieInfo;
struct StereoDisplaySettings;

/// An arrow as it was received.
struct OnArrowSignalContainer {
    std::string objectId;
    FrameIdentifier place;
    QVBox2<float> box;
    uint32_t colour = 0;
    int flags = 0;
    std::string linkId; ///< of the text note that it is attached to; empty: none
    DrawingCamera camera;
};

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
    using Text = const std::string&;
    using Movies = const std::vector<uint32_t>&;

public:
    static SignalCentre& GetInstance();

    // -- The connection

    Signal<void()> LoggedIn;
    Signal<void()> LoginRefused;
    Signal<void()> ProxyLoginRequired;
    Signal<void()> ConnectionLost;   ///< ended by an error or by the server
    Signal<void()> ConnectionClosed; ///< ended on purpose, or after one of the above has told why
    Signal<void(int method)> ConnectMethodChanged; ///< to be remembered as PreferredConnectionMethod
    Signal<void(Text text)> ServerMessage;         ///< of the service to its users

    // -- Session keys and the account's own rooms

    Signal<void(Text key, Text host)> NewSessionKeyGranted; ///< the room is key@host, as in the next
    Signal<void(Text key, Text host)> SessionHostFound;
    Signal<void(Text keyOrRoom)> SessionKeyNotFound;
    Signal<void()> NewSessionKeyError402; ///< the account has expired
    Signal<void()> NewSessionKeyError403; ///< no seat is free
    Signal<void()> NewSessionKeyError405; ///< the account has a session running
    Signal<void(Text key, Text subject, int participants)> OwnRoomAdded;
    Signal<void(Text key, Text subject, int participants)> OwnRoomChanged;
    Signal<void(Text key)> OwnRoomRemoved;

    // -- Rooms

    Signal<void(Text room)> RoomJoined; ///< by this client; again with each later presence of its own
    Signal<void(Text room)> RoomDestroyed;
    Signal<void(Text jid)> RoomNotFound;
    Signal<void()> RoomFullRejected;
    Signal<void(Text room, bool full)> RoomFull;
    Signal<void(Text room, Text subject)> RoomSubjectChanged;
    Signal<void(Text room, Text who)> ParticipantPresent; ///< he is among the session's participants already
    Signal<void(Text room, Text who)> ParticipantLeaving; ///< he still is, and is removed after it
    Signal<void(Text room, Text who)> ParticipantLeft;

    /// Everything that was said before this client came, from the first to the last line. Own lines of an
    /// earlier visit come too.
    Signal<void(Text room)> ReplayStart;
    Signal<void(Text room)> ReplayStop;

    // -- The session

    Signal<void(Text room, Text who, Text name, uint32_t colour)> UserInfo;
    Signal<void(Text room, Text who, Text text)> Chat; ///< own messages too
    Signal<void(Text room, Text who, Text text)> SessionUserdata;
    Signal<void(Text room, bool locked)> LockGuests;
    Signal<void(Text room, bool locked)> LockDrawing;
    Signal<void(Text room, bool locked)> LockExportingEncryptedMedia;
    Signal<void(Text room, Text initialisationVector, Text cipherKey)> EncryptionKeysReceived;

    // -- Playing and looking

    /// The client has already been asked to select the item (IClientCommunicationCallback) when another one
    /// became current.
    Signal<void(Text room, float rate, int frame)> PlayState;
    Signal<void(Text room, bool looping)> LoopMode;
    Signal<void(Text room, int mode, float opacity)> CompareMode;
    Signal<void(Text room, Text who, bool on, int before, int after)> GhostingMode;
    Signal<void(Text room, bool on, int unused, int unused2, int fieldOfView)> CameraSettings;
    Signal<void(Text room, const StereoDisplaySettings&)> StereoDisplaySettingsReceived; ///< `eyes` is 0
    Signal<void(Text room, Text who, float x, float y)> Cursor;

    // -- The playlist

    /// First for whoever keeps the playlist, then `NewMovies` for those who only want to know.
    Signal<void(Text room, Text who, const MovieAnnouncement&)> MoviesAnnounced;
    Signal<void(Text room, Text who, const std::vector<std::string>& fileNames)> NewMovies;

    /// The play order as it shall be. Items that it leaves out are removed.
    Signal<void(Text room, Movies order, bool own)> PlaylistReceived;
    /// The play order has changed: raised by whoever changed it.
    Signal<void(Text room, Movies previous, Movies order, bool own)> Playlist;
    Signal<void(Text room)> ResetPlaylist;

    Signal<void(Text room, Text name)> AddPlaylistGroup;
    Signal<void(Text room, Text name)> RemovePlaylistGroup;
    Signal<void(Text room, Text name, Movies movies)> SetPlaylistGroup;

    // -- Items

    Signal<void(Text room, Text who, uint32_t movie)> MovieLocated; ///< he has the media; this client too
    Signal<void(Text room, Text who, uint32_t movie)> MovieUnlocated;
    Signal<void(Text room, Text who, uint32_t movie, Text name)> MovieRelocate; ///< a name without a folder
    Signal<void(Text room, Text who, uint32_t movie)> MovieUploaded;
    Signal<void(Text room, Text who, uint32_t movie)> MovieUnuploaded;
    Signal<void(Text room, const RemoteMovieInfo&)> MovieInfo; ///< maybe of an unknown item
    Signal<void(Text room, uint32_t movie, Text hash, Text fullHash)>
        MovieHash;                                                              ///< the full one may be empty
    Signal<void(Text room, Text who, uint32_t movie, Text text)> MovieUserdata; ///< maybe of an unknown item
    Signal<void(Text room, uint32_t movie, Text hash)> LinkMovie;
    Signal<void(Text room, uint32_t movie)> UnlinkMovie;
    Signal<void(Text room, uint32_t movie, Text url)> SetUrl;
    Signal<void(Text room, uint32_t movie, Text account)> SetAccount; ///< for ReadAccount, from a stranger

    Signal<void(Text room, Text who, uint32_t movie, int in, int out)> MovieHandle;
    /// Maybe of an unknown item, as all that follow here.
    Signal<void(Text room, uint32_t movie, int in, int out, bool playOnly)> SetMoviePlayRange;
    Signal<void(Text room, uint32_t movie, const ColourSettings&)> ColourSettingsReceived;
    Signal<void(Text room, uint32_t movie, const MovieMask&)> MovieMaskReceived;
    Signal<void(Text room, uint32_t movie, const AspectRatioModifiers&)> MovieAspect;
    Signal<void(Text room, uint32_t movie, float scale, float centreX, float centreY)> MovieZoom;
    Signal<void(Text room, uint32_t movie, float horizontal, float vertical)> CameraMovie;
    Signal<void(Text room, uint32_t movie, float rate)> PlaybackRateMovie;
    Signal<void(Text room, uint32_t movie, bool flip, bool flop)> FlipflopMovie;
    /// Where each item was looked at last: FrameIdentifier as item and frame.
    Signal<void(Text room, const std::vector<FrameIdentifier>&)> LastFrames;

    // -- Drawings

    Signal<void(Text room, Text who, const OnArrowSignalContainer&)> Arrow;
    Signal<void(Text room, Text who, Text id, uint32_t movie, int frame, const QVBox2<float>&,
                uint32_t colour, const DrawingCamera&)>
        Circle;
    Signal<void(Text room, Text who, Text id, FrameIdentifier, QVPoint<float>, uint32_t colour, float width,
                const DrawingCamera&)>
        LineStart;
    Signal<void(Text room, Text who, Text id, float x, float y, float pressure)> LineMove;
    Signal<void(Text room, Text who, Text id, FrameIdentifier, QVPoint<float>, float width,
                const DrawingCamera&)>
        EraserStart;
    Signal<void(Text room, Text who, Text id, float x, float y)> EraserMove;
    /// The colours are those of the box and of the text.
    Signal<void(Text room, Text who, Text id, FrameIdentifier, const QVBox2<float>&,
                std::pair<uint32_t, uint32_t> colours, Text text, const DrawingCamera&)>
        TextNote;
    Signal<void(Text room, Text who, Text id, const QVBox2<float>&)> ArrowUpdatePosition;
    Signal<void(Text room, Text who, Text id, const QVBox2<float>&)> TextUpdatePosition;
    Signal<void(Text room, Text who, Text id, Text text)> TextUpdateText;
    Signal<void(Text room, Text who, Text id)> RemoveAnnotation;
    Signal<void(Text room, Text who, Text id)> MoveToTop;
    Signal<void(Text room, uint32_t movie, int frame)> EraseAllDrawingsOnFrame;

    // -- Transfers of this client

    Signal<void(const std::weak_ptr<IDataStream>&)> DataStreamStatus;
    Signal<void(const std::weak_ptr<IDataStream>&)> DataTransferred;
    Signal<void(const std::shared_ptr<IRemoteBrowser>&)> RemoteBrowserStatus;

private:
    SignalCentre() = default;
};
