#include "Lines.h"

#include "common/annotations/ArrowDisplayEntry.h"
#include "common/annotations/CircleDisplayEntry.h"
#include "common/annotations/EraseDisplayEntry.h"
#include "common/annotations/TextDisplayEntry.h"
#include "common/foundations/Text.h"
#include "common/session/SessionState.h"
#include "common/session/StereoDisplaySettings.h"
#include "tests/support/StoredItem.h"

namespace
{

const DrawingCamera flat;
const DrawingCamera sideways{0.5f, -0.25f, 75};
const QVBox2<float> box{0.25f, 0.5f, 0.75f, 1};

void Send(SessionSender& sender, const std::string& room, IDisplayEntry&& drawing, FrameIdentifier place,
          const DrawingCamera& camera)
{
    drawing.place = place;
    drawing.camera = camera;
    sender.SendDisplayEntry(room, drawing);
}

void Start(SessionSender& sender, const std::string& room, LineDisplayEntry&& stroke, FrameIdentifier place,
           const DrawingCamera& camera)
{
    stroke.place = place;
    stroke.camera = camera;
    sender.SendStrokeStart(room, stroke);
}

ColourSettings MakeColours()
{
    ColourSettings s;
    s.linearToLog = true;
    s.offsetAll = 0.125f;
    s.offsetRed = 0.25f;
    s.offsetGreen = 0.375f;
    s.offsetBlue = -0.5f;
    s.multiplierRed = 1;
    s.multiplierGreen = 2;
    s.multiplierBlue = 3;
    s.saturation = 4;
    s.brightness = 5;
    s.gamma = 6;
    s.contrast = 7;
    s.activeChannels = Channels_Green;
    s.tint = 8;
    s.invert = true;
    s.colourRange = ColourRange_Video;
    s.lutPath = "/never/sent";
    return s;
}

MovieMask MakeMask()
{
    MovieMask mask;
    mask.SetEnabled(true);
    mask.SetAlpha(0.75f);
    mask.SetRatio(16, 9);
    mask.SetScaleFactor(0.5f);
    mask.SetCenter(0.25f, 0.375f);
    return mask;
}

AspectRatioModifiers MakeAspect()
{
    AspectRatioModifiers aspect;
    aspect.Set(2, 1, 1, 1);
    return aspect;
}

MovieListEntry MakeEntry()
{
    MovieListEntry entry;
    entry.width = 1920;
    entry.height = 1080;
    entry.totalFrames = 250;
    entry.durationScale = 24;
    entry.duration = 250;
    entry.framesPerSecond = 23.5f;
    entry.fileSize = 5'000'000'000;
    entry.trackerIds.shotgunVersionId = 17;
    entry.trackerIds.shotgunProjectId = 4;
    entry.trackerIds.shotgunSource = "https://example.com/a b";
    entry.codecName = "h264";
    entry.fullPathFileName = "/media/Überblick;1.mov";
    return entry;
}

} // namespace

void AddItems(SessionState& state)
{
    state.playList.AddRemoteMovies({{-1, "three.mov", "aa", 3}, {-1, "four.mov", "bb", 4}});
    state.playList.SetPlayList({3, 4});
}

std::string WithoutRoom(std::string signal, const std::string& room)
{
    ReplaceAll(signal, room + "/", "");
    ReplaceAll(signal, " " + room, "");
    return signal;
}

const std::vector<WrittenCase>& GetWrittenCases()
{
    using S = SessionSender;
    using R = const std::string&;
    static const std::vector<WrittenCase> cases = {
        {[](S& s, R r) { s.SendState(r, 0.5f, 25); }, "STATE;0.500000;25", "PlayState 0.5 25"},
        {[](S& s, R r) { s.SendPlaybackRateMovie(r, 3, 1.25f); }, "PLAYBACK_RATE_MOVIE;3;1.250000",
         "PlaybackRateMovie 3 1.25"},
        {[](S& s, R r) { s.SendLoopMode(r, true); }, "LOOP_MODE;1", "LoopMode 1"},
        {[](S& s, R r) { s.SendCompareMode(r, CompareMode_Stacked, 0.75f); }, "COMPARE_MODE;1;0.750",
         "CompareMode 1 0.75"},
        {[](S& s, R r) { s.SendGhostingMode(r, true, 5, 10); }, "GHOSTING_MODE;1;5;10",
         "GhostingMode ann 1 5 10"},
        {[](S& s, R r) { s.SendFlipflopMovie(r, 4, true, false); }, "FLIPFLOP_MOVIE;4;1;0",
         "FlipflopMovie 4 1 0"},
        {[](S& s, R r) { s.Send360CameraMovie(r, 4, 0.5f, -1); }, "360_CAMERA_MOVIE;4;0.500000;-1.000000",
         "CameraMovie 4 0.5 -1"},
        {[](S& s, R r) { s.Send360CameraSettings(r, true, 75); }, "360_CAMERA_SETTINGS;1;0;0;75",
         "CameraSettings 1 0 0 75"},
        {[](S& s, R r) { s.SendColourSettingsV27(r, 3, MakeColours()); },
         "COLOUR_SETTINGS_V27;3;1;0.125000;0.250000;0.375000;-0.500000;1.000000;2.000000;3.000000;4.000000;"
         "5.000000;6.000000;7.000000;1;0;2;8.000000;1;1",
         "ColourSettingsReceived 3 1 1 0 0.125 0.25 0.375 -0.5 1 2 3 4 8 1 5 6 7 1 2"},
        {[](S& s, R r) { s.SendMovieAspect(r, 3, MakeAspect()); },
         "MOVIE_ASPECT;3;1;2.000000;1.000000;1.000000;1.000000", "MovieAspect 3 1 2 1 1 1"},
        {[](S& s, R r) { s.SendMovieMaskV21(r, 3, MakeMask()); },
         "MOVIE_MASK_V21;3;0;1;0.750000;16.000000;9.000000;0.500000;0.250000;0.375000",
         "MovieMaskReceived 3 0 1 0.75 16 9 0.5 0.25 0.375"},
        {[](S& s, R r) { s.SendMovieMaskV21(r, 3, MovieMask()); },
         "MOVIE_MASK_V21;3;0;0;1.000000;1.000000;1.000000;1.000000;0.000000;0.000000", ""},
        {[](S& s, R r) { s.SendMovieZoom(r, 3, 0.5f, 0.25f, 0.75f); },
         "MOVIE_ZOOM;3;0.250000;0.750000;0.500000", "MovieZoom 3 0.5 0.25 0.75"},
        {[](S& s, R r) {
             s.SendStereoDisplaySettingsV16(r, {0.5f, 0.25f, StereoEyes_Right});
         },
         "STEREO_DISPLAY_SETTINGS_V16;0.500000;0.250000;2", "StereoDisplaySettingsReceived 0.5 0.25 0"},

        {[](S& s, R r) { s.SendChat(r, "Süß; \"gut\" + 1%\r\n2."); },
         "CHAT;\"S%C3%BC%C3%9F%3B+%22gut%22+%2B+1%25%0D%0A2.\"", "Chat ann [Süß; \"gut\" + 1%\r\n2.]"},
        {[](S& s, R r) { s.SendUserInfo(r, "\"Ann\"", 0xFFFFFFFF); }, "USER_INFO;\"%22Ann%22\";4294967295",
         "UserInfo ann \"Ann\" 4294967295"},
        {[](S& s, R r) { s.SendSessionUserdata(r, ""); }, "SESSION_USERDATA;\"\"", "SessionUserdata ann []"},
        {[](S& s, R r) { s.SendLockGuests(r); }, "LOCK_GUESTS;1", "LockGuests 1"},
        {[](S& s, R r) { s.SendUnlockGuests(r); }, "LOCK_GUESTS;0", "LockGuests 0"},
        {[](S& s, R r) { s.SendLockDrawing(r, true); }, "LOCK_DRAWING;1", "LockDrawing 1"},
        {[](S& s, R r) { s.SendLockExportingEncryptedMedia(r, false); }, "LOCK_EXPORTING_ENCRYPTED_MEDIA;0",
         "LockExportingEncryptedMedia 0"},
        {[](S& s, R) { s.SendEncryptionKeys(); }, "ENCRYPTION_KEYS;\"first\";\"second\"",
         "EncryptionKeysReceived first second"},

        {[](S& s, R r) { s.SendResetPlaylist(r); }, "RESET_PLAYLIST;", "ResetPlaylist"},
        {[](S& s, R r) { s.SendAddPlaylistGroup(r, "Best of"); }, "ADD_PLAYLIST_GROUP;\"Best+of\"",
         "AddPlaylistGroup [Best of]"},
        {[](S& s, R r) {
             s.SendSetPlaylistGroup(r, "Best of", {4, 9, 3});
         },
         "SET_PLAYLIST_GROUP;4;\"Best+of\";4;9;3", "SetPlaylistGroup [Best of] { 4 3 }"},
        {[](S& s, R r) { s.SendRemovePlaylistGroup(r, "Best of"); }, "REMOVE_PLAYLIST_GROUP;\"Best+of\"",
         "RemovePlaylistGroup [Best of]"},

        {[](S& s, R r) { s.SendMovieLocated(r, 3); }, "MOVIE_LOCATED;3", "MovieLocated ann 3"},
        {[](S& s, R r) { s.SendMovieUnlocated(r, 3); }, "MOVIE_UNLOCATED;3", "MovieUnlocated ann 3"},
        {[](S& s, R r) { s.SendMovieRelocate(r, 3, "Reel.ref[aa,bb].ref"); },
         "MOVIE_RELOCATE;3;\"Reel.ref[aa,bb].ref\"", "MovieRelocate ann 3 Reel.ref[aa,bb].ref"},
        {[](S& s, R r) { s.SendMovieUploaded(r, 3); }, "MOVIE_UPLOADED;3", "MovieUploaded ann 3"},
        {[](S& s, R r) { s.SendMovieUnuploaded(r, 3); }, "MOVIE_UNUPLOADED;3", "MovieUnuploaded ann 3"},
        {[](S& s, R r) { s.SendMovieInfoV21(r, 3, MakeEntry()); },
         "MOVIE_INFO_V21;3;1920;1080;250;24;250;23.500000;5000000000;17;4;\"https%3A//example.com/"
         "a+b\";\"h264\";"
         "\"/media/%C3%9Cberblick%3B1.mov\"",
         "MovieInfo 3 1920 1080 250 24 250 23.5 5000000000 17 4 [https://example.com/a b] h264 "
         "/media/Überblick;1.mov"},
        {[](S& s, R r) { s.SendMovieHash(r, 3, "aa", "cc"); }, "MOVIE_HASH;3;16#aa;16#cc",
         "MovieHash ann 3 aa cc"},
        {[](S& s, R r) { s.SendMovieHash(r, 3, "aa", ""); }, "MOVIE_HASH;3;16#aa;undefined",
         "MovieHash ann 3 aa []"},
        {[](S& s, R r) { s.SendMovieSeqcrc(r, 3, "E3069283"); }, "MOVIE_SEQCRC;3;\"E3069283\"", ""},
        {[](S& s, R r) { s.SendMovieUserdata(r, 3, "a;b"); }, "MOVIE_USERDATA;3;\"a%3Bb\"",
         "MovieUserdata ann 3 a;b"},
        {[](S& s, R r) { s.SendLinkMovie(r, 3, "bb"); }, "LINK_MOVIE;3;16#bb", "LinkMovie 3 bb"},
        {[](S& s, R r) { s.SendUnlinkMovie(r, 3); }, "UNLINK_MOVIE;3", "UnlinkMovie 3"},
        {[](S& s, R r) { s.SendMovieHandle(r, 3, 8, -1); }, "MOVIE_HANDLE;3;8;-1", "MovieHandle ann 3 8 -1"},
        {[](S& s, R r) { s.SendSetMoviePlayRange(r, 3, 10, 20, true); }, "SET_MOVIE_PLAY_RANGE;3;10;20;1",
         "SetMoviePlayRange 3 10 20 1"},
        {[](S& s, R r) { s.SendSetMoviePlayRange(r, 3, -1, -1, true); }, "SET_MOVIE_PLAY_RANGE;3;-1;-1;1",
         ""},

        {[](S& s, R r) {
             ArrowDisplayEntry arrow("", box, 0xFF0000FF, 9, "x:1");
             arrow.linkId = "x:2";
             Send(s, r, std::move(arrow), {3, 12}, sideways);
         },
         "ARROW_V26;\"x:1\";3;12;4278190335;0.250000;0.500000;0.750000;1.000000;9;\"x:2\";0.500;-0.250;75",
         "DrawingAdded Arrow ann x:1 3 12 0.25 0.5 0.75 1 4278190335 9 x:2 0.5 -0.25 75"},
        {[](S& s, R r) {
             Send(s, r, CircleDisplayEntry("", box, 1, "x:3"), {3, 12}, flat);
         },
         "CIRCLE_V26;\"x:3\";3;12;1;0.250000;0.500000;0.750000;1.000000;-99999.000;-99999.000;90",
         "DrawingAdded Circle ann x:3 3 12 0.25 0.5 0.75 1 1 flat"},
        {[](S& s, R r) {
             Start(s, r, LineDisplayEntry("", 0.5f, 0.015625f, 7, 2, "x:4"), {4, 0}, sideways);
         },
         "LINE_START_V26;\"x:4\";4;0;0.500000;0.015625;7;2.000;0.500;-0.250;75",
         "DrawingAdded Line ann x:4 4 0 0.5 0.015625 7 2 0.5 -0.25 75"},
        {[](S& s, R r) { s.SendLineMoveV10(r, "x:4", 0.5f, 0.015625f, 1); },
         "LINE_MOVE_V10;\"x:4\";0.500000;0.015625;1.0", "LineMove ann x:4 0.5 0.015625 1"},
        {[](S& s, R r) { s.SendLineMoveV10(r, "x:4", 0.5f, 0.125f, 0.5f); },
         "LINE_MOVE_V10;\"x:4\";0.500000;0.125000;0.50", "LineMove ann x:4 0.5 0.125 0.5"},
        {[](S& s, R r) {
             Start(s, r, EraseDisplayEntry("", 0.5f, 0.015625f, 1, 3, "x:5"), {4, 0}, flat);
         },
         "ERASER_START_V26;\"x:5\";4;0;0.500000;0.015625;3.000;-99999.000;-99999.000;90",
         "DrawingAdded Eraser ann x:5 4 0 0.5 0.015625 3 flat"},
        {[](S& s, R r) { s.SendEraserMove(r, "x:5", 0.5f, 0.015625f); },
         "ERASER_MOVE;\"x:5\";0.500000;0.015625", "EraserMove ann x:5 0.5 0.015625"},
        {[](S& s, R r) {
             Send(s, r, TextDisplayEntry("", box, 5, 6, "Höher!\nBitte", "x:6"), {3, 12}, flat);
         },
         "TEXT_V26;\"x:6\";3;12;5;6;0.250000;0.500000;0.750000;1.000000;-99999.000;-99999.000;90;"
         "\"H%C3%B6her%21%0ABitte\";0",
         "DrawingAdded Text ann x:6 3 12 0.25 0.5 0.75 1 5 6 [Höher!\nBitte] flat"},
        {[](S& s, R r) { s.SendArrowUpdatePosition(r, "x:1", box); },
         "ARROW_UPDATE_POSITION;\"x:1\";0.250000;0.500000;0.750000;1.000000",
         "ArrowUpdatePosition ann x:1 0.25 0.5 0.75 1"},
        {[](S& s, R r) { s.SendTextUpdatePosition(r, "x:6", box); },
         "TEXT_UPDATE_POSITION;\"x:6\";0.250000;0.500000;0.750000;1.000000",
         "TextUpdatePosition ann x:6 0.25 0.5 0.75 1"},
        {[](S& s, R r) { s.SendTextUpdateText(r, "x:6", "ä"); }, "TEXT_UPDATE_TEXT;\"x:6\";\"%C3%A4\";0",
         "TextUpdateText ann x:6 ä"},
        {[](S& s, R r) { s.SendRemoveAnnotation(r, "x:6"); }, "REMOVE_ANNOTATION;\"x:6\"",
         "RemoveAnnotation ann x:6"},
        {[](S& s, R r) { s.SendMoveToTop(r, "x:6"); }, "MOVE_TO_TOP;\"x:6\"", "MoveToTop ann x:6"},
        {[](S& s, R r) { s.SendEraseAllDrawingsOnFrame(r, 3, 12); }, "ERASE_ALL_DRAWINGS_ON_FRAME;3;12",
         "EraseAllDrawingsOnFrame 3 12"},
        {[](S& s, R r) { s.SendEraseMarker(r, 3, 12); }, "ERASE_MARKER;3;12", ""},
    };
    return cases;
}

const std::vector<ReadCase>& GetReadCases()
{
    static const std::vector<ReadCase> cases = {
        // Older forms give what the newest one gives
        {"COLOUR_SETTINGS_V18;3;1;1;2;3;4;5;6;7;8;9;10;0;4",
         "ColourSettingsReceived 3 0 1 0 0 1 2 3 4 5 6 7 0 0 8 9 10 0 4"},
        {"COLOUR_SETTINGS_V19;3;0;1;2;3;4;5;6;7;8;9;10;11;1;1;4",
         "ColourSettingsReceived 3 0 0 1 1 2 3 4 5 6 7 8 0 0 9 10 11 1 4"},
        {"COLOUR_SETTINGS_V22;3;0;1;2;3;4;5;6;7;8;9;10;11;1;1;4;12",
         "ColourSettingsReceived 3 0 0 1 1 2 3 4 5 6 7 8 12 0 9 10 11 1 4"},
        {"COLOUR_SETTINGS_V23;3;0;1;2;3;4;5;6;7;8;9;10;11;1;1;4;12;1",
         "ColourSettingsReceived 3 0 0 1 1 2 3 4 5 6 7 8 12 1 9 10 11 1 4"},
        {"MOVIE_MASK;3;1;0.5;16;9;0.75;0.25;0.5", "MovieMaskReceived 3 0 1 0.5 16 9 0.75 0.25 0.5"},
        {"MOVIE_MASK;3;0;1;1;1;1;0;0", "MovieMaskReceived 3 0 0 1 1 1 1 0 0"},
        {"MOVIE_INFO;3;1;2;3;4;5;6.5;7;\"h264\";\"C%3A%5Ca.mov\"",
         "MovieInfo 3 1 2 3 4 5 6.5 7 0 0 [] h264 C:\\a.mov"},
        {"MOVIE_INFO_V20;3;1;2;3;4;5;6.5;7;8;9;\"h264\";\"a\"", "MovieInfo 3 1 2 3 4 5 6.5 7 8 9 [] h264 a"},
        {"ARROW_V10;\"x:1\";3;12;4278190335;0;0.5;1;1;9",
         "DrawingAdded Arrow ann x:1 3 12 0 0.5 1 1 4278190335 9 [] flat"},
        {"ARROW_V17;\"x:1\";3;12;1;0;0.5;1;1;9;\"x:2\"",
         "DrawingAdded Arrow ann x:1 3 12 0 0.5 1 1 1 9 x:2 flat"},
        {"CIRCLE_V10;\"x:1\";3;12;1;0;0.5;1;1", "DrawingAdded Circle ann x:1 3 12 0 0.5 1 1 1 flat"},
        {"LINE_START_V10;\"x:1\";3;12;0.5;0.25;1;2", "DrawingAdded Line ann x:1 3 12 0.5 0.25 1 2 flat"},
        {"ERASER_START;\"x:1\";3;12;0.5;0.25;2", "DrawingAdded Eraser ann x:1 3 12 0.5 0.25 2 flat"},
        {"TEXT;\"x:1\";3;12;1;2;0;0.5;1;1;\"a+b\";0",
         "DrawingAdded Text ann x:1 3 12 0 0.5 1 1 1 2 [a b] flat"},

        // From the server
        {"LAST_FRAMES;4;3/25;9/1;4/7;3", "LastFrames { 3 25 4 7 }"},
        {"PLAYLIST;3;4;9;3", "PlaylistReceived { 4 3 } 0"},
        {"SET_ACCOUNT;3;\"22+archive\"", "SetAccount 3 [22 archive]"},
        {"SET_ENCRYPTED_ACCOUNT;3;\"22+archive\"", "SetAccount 3 [22 archive]"},
        {"SET_URL;3;\"ftp%3A//host/a.mov\";0", "SetUrl 3 ftp://host/a.mov"},

        // Written by somebody who writes otherwise than we do
        {"LOOP_MODE;true", "LoopMode 0"},
        {"LOOP_MODE;01", "LoopMode 0"},
        {"GHOSTING_MODE;true;1;2", "GhostingMode ann 0 1 2"},
        {"LOCK_GUESTS;1;;", "LockGuests 1"},
        {"SESSION_USERDATA;\"a\";more;of;it", "SessionUserdata ann a"},
        {"MOVIE_USERDATA;3;\"a\";more", "MovieUserdata ann 3 a"},
        {"SET_MOVIE_PLAY_RANGE;3;1;2;01", "SetMoviePlayRange 3 1 2 0"},
        {"STATE; +1.5x;  25 frames", "PlayState 1.5 25"},
        {"STATE;fast;99999999999", "PlayState 0 2147483647"},
        {"STATE;inf;nan", "PlayState 0 0"},
        {"STATE;0x10;-99999999999", "PlayState 0 -2147483648"},
        {"STATE;-.5e1;1", "PlayState -5 1"},
        {"CHAT;\"S\xFC\xDF\"", "Chat ann Süß"},
        {"CHAT;\"%53%FC%DF%00%zz\"", "Chat ann Süß%00%zz"},
        {"USER_INFO;Ann;4294967296", "UserInfo ann Ann 0"},
        {"MOVIE_MASK_V21;3;1;1;1;16;0;1;0.5;0.5", "MovieMaskReceived 3 1 0 1 1 1 1 0.5 0.5"},
        {"MOVIE_MASK_V21;3;0;1;1;-2;1;1;0.5;0.5", "MovieMaskReceived 3 0 0 1 1 1 1 0.5 0.5"},

        // Last, as it takes all items away
        {"PLAYLIST;0", "PlaylistReceived { } 0"},
    };
    return cases;
}

const std::vector<EchoedChange>& GetEchoedChanges()
{
    using S = SessionSender;
    using R = const std::string&;
    static const std::vector<EchoedChange> changes = {
        [](S& s, R r, int x) { s.SendState(r, float(x), 1); },
        [](S& s, R r, int x) { s.SendLoopMode(r, x % 2 == 0); },
        [](S& s, R r, int x) { s.SendCompareMode(r, CompareMode_SideBySide, float(x)); },
        [](S& s, R r, int x) { s.SendGhostingMode(r, true, x, 1); },
        [](S& s, R r, int x) { s.Send360CameraSettings(r, true, x); },
        [](S& s, R r, int x) {
            ColourSettings settings;
            settings.gamma = float(x);
            s.SendColourSettingsV27(r, 3, settings);
        },
        [](S& s, R r, int x) {
            AspectRatioModifiers aspect;
            aspect.Set(float(x), 1, 1, 1);
            s.SendMovieAspect(r, 3, aspect);
        },
        [](S& s, R r, int x) {
            MovieMask mask;
            mask.SetEnabled(true);
            mask.SetRatio(float(x), 1);
            s.SendMovieMaskV21(r, 3, mask);
        },
        [](S& s, R r, int x) { s.SendMovieZoom(r, 3, 1 / float(x), 0.5f, 0.5f); },
        [](S& s, R r, int x) {
            s.SendStereoDisplaySettingsV16(r, {float(x), 0});
        },
        [](S& s, R r, int x) {
            s.SendArrowUpdatePosition(r, "x:1", {float(x), 0, 0, 0});
        },
        [](S& s, R r, int x) {
            s.SendTextUpdatePosition(r, "x:1", {0, 0, 0, float(x)});
        },
        [](S& s, R r, int x) { s.SendTextUpdateText(r, "x:1", std::string(size_t(x), 'a')); },
        [](S& s, R r, int x) { s.SendMovieHandle(r, 3, x, 0); },
    };
    return changes;
}
