/*
 * Turns each signal of SignalCentre that the constructor connects into one line of text: the
 * signal's name, then its arguments. Listen connects a lambda that hands the arguments to a fresh
 * Writer. The finished line goes to the `heard` callback if there is one, otherwise it is queued
 * until Take fetches it. Writer breaks a record down by passing its fields back to its own call
 * operator, so nested values come out flat and in one format. Tests compare the lines literally,
 * so the order of the fields and the blanks are part of what they expect.
 */
#include "SignalRecord.h"

#include "common/annotations/ArrowDisplayEntry.h"
#include "common/annotations/CircleDisplayEntry.h"
#include "common/annotations/EraseDisplayEntry.h"
#include "common/annotations/IDisplayEntryVisitor.h"
#include "common/annotations/TextDisplayEntry.h"
#include "common/foundations/Text.h"
#include "common/protocol/MovieAnnouncement.h"
#include "common/session/AspectRatioModifiers.h"
#include "common/session/ColourSettings.h"
#include "common/session/MovieMask.h"
#include "common/session/RemoteMovieInfo.h"
#include "common/session/StereoDisplaySettings.h"
#include "tests/support/StoredItem.h"

#include <type_traits>
#include <utility>

namespace
{

/// Values with a blank before each; texts in brackets when they are empty or hold a blank.
class Writer : public IDisplayEntryVisitor
{
public:
    // The fold over the comma operator writes the values from left to right. Without values it
    // writes nothing, so a signal without arguments is just its name.
    template <class... Values> Writer& operator()(const Values&... values)
    {
        (Write(values), ...);
        return *this;
    }
    std::string text;

private:
    // The constraint keeps classes out, so they need an overload of their own or fail to compile.
    // Enums and bools become numbers, true is 1. Since everything passes through double, integers
    // beyond 2^53 may be rounded.
    template <class Number>
    requires std::is_arithmetic_v<Number> || std::is_enum_v<Number>
    void Write(Number value) { text += " " + FormatShortest(static_cast<double>(value)); }
    void Write(MovieIndex movie) { Write(movie.ToNumber()); }
    void Write(const std::string& value)
    {
        // A newline calls for brackets too, a tab does not. `Reel 1` gives ` [Reel 1]` and an
        // empty text ` []`, so an empty argument still shows in its place.
        const bool isPlain = !value.empty() && value.find_first_of(" \n") == std::string::npos;
        text += isPlain ? " " + value : " [" + value + "]";
    }
    // Each element is written by the overload for its type, including those declared further down,
    // as member bodies see the complete class. The numbers 3, 4 and 5 give ` { 3 4 5 }`, an empty
    // vector gives ` { }`.
    template <class Value> void Write(const std::vector<Value>& values)
    {
        text += " {";
        for (const Value& value : values)
            Write(value);
        text += " }";
    }
    // Writes nothing, not even a blank, so the line reads as if the signal had no such argument.
    void Write(const Stopwatch&) {}
    void Write(const FrameIdentifier& place) { (*this)(place.movieIndex, place.frame); }
    void Write(const QVPoint<float>& point) { (*this)(point.x, point.y); }
    void Write(const QVBox2<float>& box) { (*this)(box.x1, box.y1, box.x2, box.y2); }
    // A camera equal to the default one is the single word `flat`, any other is three numbers.
    void Write(const DrawingCamera& camera)
    {
        if (camera == DrawingCamera())
            text += " flat";
        else
            (*this)(camera.pitch, camera.yaw, camera.fov);
    }
    // Accept calls back the Visit for the concrete type, which appends to the same text. This way
    // a signal that only knows the interface still gets the fields of the actual drawing.
    void Write(const IDisplayEntry& drawing) { drawing.Accept(*this); }
    void Visit(const ArrowDisplayEntry& d) override
    {
        text += " Arrow";
        (*this)(d.userName, d.objectId, d.place, d.box, d.colour, d.flags, d.linkId, d.camera);
    }
    void Visit(const CircleDisplayEntry& d) override
    {
        text += " Circle";
        (*this)(d.userName, d.objectId, d.place, d.box, d.colour, d.camera);
    }
    // Of the points only the first is written, so two lines that differ further along give the
    // same text.
    void Visit(const LineDisplayEntry& d) override
    {
        text += " Line";
        (*this)(d.userName, d.objectId, d.place, GetStart(d), d.colour, d.width, d.camera);
    }
    void Visit(const EraseDisplayEntry& d) override
    {
        text += " Eraser";
        (*this)(d.userName, d.objectId, d.place, GetStart(d), d.width, d.camera);
    }
    void Visit(const TextDisplayEntry& d) override
    {
        text += " Text";
        (*this)(d.userName, d.objectId, d.place, d.box, d.boxColour, d.textColour, d.GetText(), d.camera);
    }
    // Serves erasers as well, which are passed here as lines. The drawing must have a point
    // already, because front() of an empty container is undefined.
    static QVPoint<float> GetStart(const LineDisplayEntry& d)
    {
        return {d.GetPoints().front().x, d.GetPoints().front().y};
    }
    void Write(const NewMovieRecord& record)
    {
        (*this)(record.registrationSerial, record.movieIndex, record.fileName, record.hash);
    }
    // One record gives for example ` { 7 5 new.mov cc } 1 0`: serial, index, file name and hash in
    // braces, then the two flags. Records have no brackets of their own, so several of them follow
    // each other directly within the braces.
    void Write(const MovieAnnouncement& announcement)
    {
        (*this)(announcement.records, announcement.own, announcement.replayed);
    }
    void Write(const StereoDisplaySettings& s) { (*this)(s.imageConvergence, s.overlayConvergence, s.eyes); }
    void Write(const AspectRatioModifiers& m)
    {
        (*this)(m.enabled, m.sourceWidth, m.sourceHeight, m.targetWidth, m.targetHeight);
    }
    void Write(const MovieMask& m)
    {
        (*this)(m.GetApplyToAllMovies(), m.IsEnabled(), m.GetAlpha(), m.GetWidth(), m.GetHeight(),
                m.GetScaleFactor(), m.GetCenterX(), m.GetCenterY());
    }
    void Write(const ColourSettings& s)
    {
        (*this)(s.colourRange, s.linearToLog, s.applyColourGradingChangesToAllMovies, s.offsetAll,
                s.offsetRed, s.offsetGreen, s.offsetBlue, s.multiplierRed, s.multiplierGreen,
                s.multiplierBlue, s.saturation, s.tint, s.invert, s.brightness, s.gamma, s.contrast,
                s.enabled, s.activeChannels);
    }
    void Write(const RemoteMovieInfo& i)
    {
        (*this)(i.movieIndex, i.width, i.height, i.totalFrames, i.durationScale, i.duration,
                i.framesPerSecond, i.fileSize, i.shotgunVersionId, i.shotgunProjectId, i.shotgunSource,
                i.codecName, i.fullPathFileName);
    }
};

} // namespace

// The template can be defined here because it is private and the constructor below is its user.
// `name` is kept as a pointer, so it has to outlive the connection; the string literals from
// LISTEN do.
template <class... Arguments> void SignalRecord::Listen(const char* name, Signal<void(Arguments...)>& signal)
{
    // The lambda holds `this`, so the record must stay at its address as long as it is connected.
    connections.push_back(signal.Connect([this, name](Arguments... arguments) {
        const std::string text = name + Writer()(arguments...).text;
        if (heard)
            heard(text);
        else
            signals.push_back(text);
    }));
}

// In the initialiser `std::move(heard)` means the parameter, which is empty afterwards. The
// lambdas made by Listen use the member.
SignalRecord::SignalRecord(std::function<void(const std::string&)> heard) : heard(std::move(heard))
{
    SignalCentre& centre = SignalCentre::GetInstance();
// One word gives both the text and the member of the centre, so the two cannot differ. A signal
// without a line here is not recorded, and no error tells of it.
#define LISTEN(name) Listen(#name, centre.name)
    LISTEN(LoggedIn);
    LISTEN(LoginRefused);
    LISTEN(ProxyLoginRequired);
    LISTEN(ConnectionLost);
    LISTEN(ConnectionClosed);
    LISTEN(ConnectMethodChanged);
    LISTEN(ServerMessage);
    LISTEN(NewSessionKeyGranted);
    LISTEN(SessionHostFound);
    LISTEN(SessionKeyNotFound);
    LISTEN(NewSessionKeyError402);
    LISTEN(NewSessionKeyError403);
    LISTEN(NewSessionKeyError405);
    LISTEN(RequestRefused);
    LISTEN(OwnRoomAdded);
    LISTEN(OwnRoomChanged);
    LISTEN(OwnRoomRemoved);
    LISTEN(RoomJoined);
    LISTEN(RoomDestroyed);
    LISTEN(RoomNotFound);
    LISTEN(RoomFullRejected);
    LISTEN(RoomFull);
    LISTEN(RoomSubjectChanged);
    LISTEN(ParticipantPresent);
    LISTEN(ParticipantLeaving);
    LISTEN(ParticipantLeft);
    LISTEN(ReplayStart);
    LISTEN(ReplayStop);
    LISTEN(UserInfo);
    LISTEN(Chat);
    LISTEN(SessionUserdata);
    LISTEN(LockGuests);
    LISTEN(LockDrawing);
    LISTEN(LockExportingEncryptedMedia);
    LISTEN(EncryptionKeysReceived);
    LISTEN(PlayState);
    LISTEN(ChangeMovie);
    LISTEN(CaughtUp);
    LISTEN(LoopMode);
    LISTEN(CompareMode);
    LISTEN(GhostingMode);
    LISTEN(CameraSettings);
    LISTEN(StereoDisplaySettingsReceived);
    LISTEN(Cursor);
    LISTEN(NewMovies);
    LISTEN(PlaylistReceived);
    LISTEN(Playlist);
    LISTEN(ResetPlaylist);
    LISTEN(AddPlaylistGroup);
    LISTEN(RemovePlaylistGroup);
    LISTEN(SetPlaylistGroup);
    LISTEN(MovieLocated);
    LISTEN(MovieUnlocated);
    LISTEN(MovieRelocate);
    LISTEN(MovieUploaded);
    LISTEN(MovieUnuploaded);
    LISTEN(MovieInfo);
    LISTEN(MovieHash);
    LISTEN(MovieUserdata);
    LISTEN(LinkMovie);
    LISTEN(UnlinkMovie);
    LISTEN(SetUrl);
    LISTEN(SetAccount);
    LISTEN(MovieHandle);
    LISTEN(SetMoviePlayRange);
    LISTEN(ColourSettingsReceived);
    LISTEN(MovieMaskReceived);
    LISTEN(MovieAspect);
    LISTEN(MovieZoom);
    LISTEN(CameraMovie);
    LISTEN(PlaybackRateMovie);
    LISTEN(FlipflopMovie);
    LISTEN(LastFrames);
    LISTEN(DrawingAdded);
    LISTEN(ArrowReturned);
    LISTEN(StrokeDropped);
    LISTEN(LineMove);
    LISTEN(EraserMove);
    LISTEN(ArrowUpdatePosition);
    LISTEN(TextUpdatePosition);
    LISTEN(TextUpdateText);
    LISTEN(RemoveAnnotation);
    LISTEN(MoveToTop);
    LISTEN(EraseAllDrawingsOnFrame);
#undef LISTEN
}

std::vector<std::string> SignalRecord::Take()
{
    // Leaves an empty vector behind, which a plain move would not promise. With a `heard` callback
    // nothing is queued and the result is empty.
    return std::exchange(signals, {});
}
