#include "common/operations/SessionController.h"

#include "common/foundations/Log.h"
#include "common/foundations/Text.h"
#include "common/foundations/Timing.h"
#include "common/operations/EndedTransfers.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/NoView.h"
#include "common/operations/ReceivedChat.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionMedia.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/StatusTextOperations.h"
#include "common/operations/Transfers.h"
#include "common/preferences/Preferences.h"
#include "common/protocol/SessionSender.h"
#include "common/protocol/SignalCentre.h"
#include "common/session/SessionState.h"

#include <algorithm>

std::shared_ptr<SessionController> SessionController::Create(const std::string& roomAddress,
                                                             SessionServices services)
{
    return std::shared_ptr<SessionController>(new SessionController(roomAddress, std::move(services)));
}

SessionController::SessionController(const std::string& roomAddress, SessionServices services)
    : services(std::move(services)), state(std::make_shared<SessionState>()),
      timeDisplayMode(Preferences::GetInstance()->TimeDisplayType),
      statusText(std::make_unique<StatusTextOperations>(*this)),
      locator(std::make_unique<MediaLocator>(*this)), media(std::make_unique<SessionMedia>(*this)),
      transfers(std::make_unique<Transfers>(*this)), endedTransfers(std::make_unique<EndedTransfers>(*this)),
      operations(std::make_unique<SessionOperations>(*this))
{
    const StereoEyes eyes = Preferences::GetInstance()->StereoEyes;
    state->view->stereo.eyes = eyes;
    SetSessionAddress(roomAddress);
    ConnectSignals();
}

SessionController::~SessionController() = default;

// -- The window ---------------------------------------------------------------------------------------------

void SessionController::FinaliseSessionSetup(const std::string& roomAddress)
{
    if (!view)
        view = services.createWindow(shared_from_this());
    GetView().FinaliseSessionSetup(roomAddress);
}

/// Without its file, the film was played by the others alone. It would go on by itself once the file is
/// found.
static void StopUnseenPlaying(SessionController& controller)
{
    if (!controller.GetView().IsMediaOpen() && controller.GetState()->playback.rate != 0)
        controller.GetOperations().ApplyPlayState(0, controller.GetSharedFrame());
}

void SessionController::MakeLocal()
{
    StopUnseenPlaying(*this);
    const bool wasReplayed = state->IsReplayed();
    state->phase = SessionPhase::Local;
    state->isOwner = false;
    if (wasReplayed)
        OpenAwaitedMovie(*this);     // the history was cut short
    operations->SetupWaitingItems(); // nobody else will number them any more
    operations->GoOnOpening();
}

void SessionController::CloseRoom()
{
    StopUnseenPlaying(*this);
    // What the owner has brought into the room is here, also while its history is still to come.
    const bool isWhole = state->isOwner || state->IsSessionActive();
    state->phase = isWhole ? SessionPhase::Closed : SessionPhase::Unheard;
    operations->SetupWaitingItems(); // nobody else will number them any more
    operations->GoOnOpening();
}

void SessionController::CreateSessionWindow()
{
    if (!view)
        view = services.createWindow(shared_from_this());
    GetView().ShowSessionWindow();
}

ISessionView& SessionController::GetView() const
{
    static NoView none;
    return view ? *view : none;
}

// -- The session --------------------------------------------------------------------------------------------

const std::string& SessionController::GetSessionAddress() const
{
    return state->roomAddress;
}

const std::string& SessionController::GetSessionKey() const
{
    return state->sessionKey;
}

void SessionController::SetSessionAddress(const std::string& roomAddress)
{
    if (state->roomAddress != roomAddress) {
        operations->RememberOwnItems();
        state->drawingsUnderWay = {}; // nothing comes back from a room that was left
        state->formerSequenceNames.clear();
    }
    state->roomAddress = roomAddress;
    state->sessionKey = roomAddress.substr(0, roomAddress.find('@'));
}

int SessionController::GetCurrentFrame() const
{
    return GetView().GetCurrentFrame();
}

int SessionController::GetSharedFrame() const
{
    return GetView().IsMediaOpen() ? GetCurrentFrame() : state->GetPlayedFrame(GetView().IsLooping());
}

int SessionController::GetFrameOfOthers() const
{
    const bool isBehind = !state->IsOffline() && GetView().Player().IsHeldUp();
    return isBehind ? state->GetPlayedFrame(GetView().IsLooping()) : GetSharedFrame();
}

void SessionController::SelectMovieAtFrame(MovieIndex movie, int frame)
{
    operations->SelectMovieAtFrame(movie, frame);
}

bool SessionController::AreGuestsAllowed() const
{
    return !state->guestsLocked;
}

void SessionController::SetGuestControl(bool allowed)
{
    HandleLockGuests(!allowed);
    if (allowed)
        GetSender().SendUnlockGuests(GetSessionAddress());
    else
        GetSender().SendLockGuests(GetSessionAddress());
}

bool SessionController::IsDrawingAllowed() const
{
    return !state->drawingLocked;
}

void SessionController::SetDrawingControl(bool allowed)
{
    HandleLockDrawing(!allowed);
    GetSender().SendLockDrawing(GetSessionAddress(), !allowed);
}

bool SessionController::IsExportingEncryptedMediaLocked() const
{
    return state->exportingEncryptedMediaLocked;
}

void SessionController::SetExportingEncryptedMediaLocked(bool locked)
{
    HandleLockExportingEncryptedMedia(locked);
    GetSender().SendLockExportingEncryptedMedia(GetSessionAddress(), locked);
}

void SessionController::ShareEncryptionKeys(const EncryptionKeys& keys)
{
    HandleEncryptionKeys(keys.initialisationVector, keys.cipherKey);
    GetSender().SendEncryptionKeys();
}

void SessionController::AddMovies(const std::vector<std::string>& paths)
{
    AddMoviesWithText(paths, "");
}

void SessionController::AddMoviesWithText(const std::vector<std::string>& paths, const std::string& group)
{
    GetView().AddMovies(paths, group);
}

bool SessionController::OpenSessionFile(const std::string& path)
{
    return GetView().OpenSessionFile(path);
}

bool SessionController::CanPlay() const
{
    return state->IsSessionActive() && media->HasMedia() && GetView().IsMediaOpen() &&
           GetView().GetFrameCount() > 1;
}

// -- How times are shown ------------------------------------------------------------------------------------

namespace
{

constexpr const char* timeDisplays[] = {"Frame Number", "Time", "Timecode", "Embedded Timecode"};
constexpr int timeDisplayCount = std::size(timeDisplays);

bool IsTimeDisplay(TimeDisplay mode)
{
    return mode >= 0 && mode < timeDisplayCount;
}

} // namespace

void SessionController::SetTimeDisplayMode(TimeDisplay mode)
{
    if (!CHECK_THAT(IsTimeDisplay(mode)))
        return;
    timeDisplayMode = mode;
    Preferences::GetInstance().Set(&ApplicationPreferences::TimeDisplayType, mode);
}

void SessionController::CycleTimeDisplayMode()
{
    SetTimeDisplayMode(static_cast<TimeDisplay>((timeDisplayMode + 1) % timeDisplayCount));
    ValidateTimeDisplayMode();
}

bool SessionController::HasEmbeddedTimecode() const
{
    const LockedEntry current = state->playList.GetLockedEntry(state->currentMovieIndex);
    return current && !current->startTimecode.empty();
}

bool SessionController::ValidateTimeDisplayMode()
{
    if (timeDisplayMode != TimeDisplay_EmbeddedTimecode || HasEmbeddedTimecode())
        return false;
    SetTimeDisplayMode(TimeDisplay_FrameNumber);
    return true;
}

std::string SessionController::GetTimeDisplayTitle(TimeDisplay mode)
{
    return CHECK_THAT(IsTimeDisplay(mode)) ? timeDisplays[mode] : "";
}

std::string SessionController::FormatTimeDisplay(TimeDisplay mode, MovieIndex movie, int frame,
                                                 bool withCount) const
{
    if (movie == MovieIndex_Invalid || frame == -1)
        return "";
    const LockedEntry entry = state->playList.GetLockedEntry(movie);
    if (!entry)
        return "";
    if (mode == TimeDisplay_EmbeddedTimecode) {
        const bool isSequence = movie == state->currentMovieIndex && media->IsCurrentMovieRefFile();
        const auto [film, frameOfFilm] =
            isSequence ? media->SequenceFrameToMovie(frame) : std::pair(movie, frame);
        const LockedEntry shown = state->playList.GetLockedEntry(film);
        const std::string timecode =
            shown ? ContinueTimecode(shown->startTimecode, frameOfFilm, shown->framesPerSecond) : "";
        return timecode.empty() ? "Not Available" : timecode;
    }

    // A part of the shown sequence: its times count from the beginning of the sequence.
    MovieIndex timedMovie = movie;
    if (movie != state->currentMovieIndex && media->IsCurrentMovieRefFile())
        if (const int inSequence = media->MovieFrameToSequenceFrame(movie, frame); inSequence != -1) {
            timedMovie = state->currentMovieIndex;
            frame = inSequence;
        }
    const LockedEntry timed = state->playList.GetLockedEntry(timedMovie);
    const std::vector<int64_t>& times = timed->frameTimes;
    switch (mode) {
    case TimeDisplay_Time:
        return FormatTimeHMS(GetFrameTime(frame, times), timed->durationScale);
    case TimeDisplay_Timecode:
        return FormatTimecode(frame, times, timed->durationScale, timed->framesPerSecond,
                              IsNonDropTimecode(timed->startTimecode));
    default:
        return withCount ? FormatText("%d/%d", frame + 1, entry->totalFrames) : std::to_string(frame + 1);
    }
}

// -- What the others say ------------------------------------------------------------------------------------

/// The handler gets what the signal carries behind the room, and only what concerns this session. It runs
/// before the windows hear of it.
template <class... Values, class... Parameters>
void SessionController::Connect(Signal<void(const std::string&, Values...)>& signal,
                                void (SessionController::*handler)(Parameters...))
{
    connections.push_back(signal.Connect(
        [this, handler](const std::string& room, Values... values) {
            const std::shared_ptr<SessionController> untilReturn = weak_from_this().lock();
            if (room == GetSessionAddress())
                (this->*handler)(values...);
        },
        0));
}

void SessionController::ConnectSignals()
{
    using C = SessionController;
    SignalCentre& signals = SignalCentre::GetInstance();

    Connect(signals.DrawingAdded, &C::HandleDrawingAdded);
    Connect(signals.ArrowReturned, &C::HandleArrowReturned);
    Connect(signals.StrokeDropped, &C::HandleStrokeDropped);
    Connect(signals.ArrowUpdatePosition, &C::HandleArrowUpdatePosition);
    Connect(signals.LineMove, &C::HandleLineMove);
    Connect(signals.EraserMove, &C::HandleEraserMove);
    Connect(signals.TextUpdatePosition, &C::HandleTextUpdatePosition);
    Connect(signals.TextUpdateText, &C::HandleTextUpdateText);
    Connect(signals.RemoveAnnotation, &C::HandleRemoveAnnotation);
    Connect(signals.MoveToTop, &C::HandleMoveToTop);
    Connect(signals.EraseAllDrawingsOnFrame, &C::HandleEraseAllDrawingsOnFrame);
    Connect(signals.Cursor, &C::HandleCursor);
    Connect(signals.ParticipantLeaving, &C::HandleParticipantLeft);
    Connect(signals.GhostingMode, &C::HandleGhostingMode);

    Connect(signals.NewMovies, &C::HandleNewMovies);
    Connect(signals.PlaylistReceived, &C::HandlePlaylistReceived);
    Connect(signals.Playlist, &C::HandlePlaylist);
    Connect(signals.ResetPlaylist, &C::HandleResetPlaylist);
    Connect(signals.AddPlaylistGroup, &C::HandleAddPlaylistGroup);
    Connect(signals.RemovePlaylistGroup, &C::HandleRemovePlaylistGroup);
    Connect(signals.SetPlaylistGroup, &C::HandleSetPlaylistGroup);
    Connect(signals.MovieLocated, &C::HandleMovieLocated);
    Connect(signals.MovieUnlocated, &C::HandleMovieUnlocated);
    Connect(signals.MovieRelocate, &C::HandleMovieRelocate);
    Connect(signals.MovieUploaded, &C::HandleMovieUploaded);
    Connect(signals.MovieUnuploaded, &C::HandleMovieUnuploaded);
    Connect(signals.MovieInfo, &C::HandleMovieInfo);
    Connect(signals.MovieHash, &C::HandleMovieHash);
    Connect(signals.MovieHandle, &C::HandleMovieHandle);
    Connect(signals.MovieUserdata, &C::HandleMovieUserData);
    Connect(signals.SetMoviePlayRange, &C::HandleSetMoviePlayRange);
    Connect(signals.LinkMovie, &C::HandleLinkMovie);
    Connect(signals.UnlinkMovie, &C::HandleUnlinkMovie);
    Connect(signals.SetUrl, &C::HandleSetUrl);
    Connect(signals.SetAccount, &C::HandleSetAccount);
    Connect(signals.EncryptionKeysReceived, &C::HandleEncryptionKeys);
    Connect(signals.LastFrames, &C::HandleLastFrames);

    Connect(signals.PlayState, &C::HandlePlayState);
    Connect(signals.ChangeMovie, &C::HandleChangeMovie);
    Connect(signals.CaughtUp, &C::HandleCaughtUp);
    Connect(signals.LoopMode, &C::HandleLoopMode);
    Connect(signals.CompareMode, &C::HandleCompareMode);
    Connect(signals.ColourSettingsReceived, &C::HandleColourSettings);
    Connect(signals.MovieMaskReceived, &C::HandleMovieMask);
    Connect(signals.MovieAspect, &C::HandleMovieAspect);
    Connect(signals.MovieZoom, &C::HandleMovieZoom);
    Connect(signals.StereoDisplaySettingsReceived, &C::HandleStereoDisplaySettings);
    Connect(signals.CameraMovie, &C::Handle360CameraMovie);
    Connect(signals.CameraSettings, &C::Handle360CameraSettings);
    Connect(signals.PlaybackRateMovie, &C::HandlePlaybackRateMovie);
    Connect(signals.FlipflopMovie, &C::HandleFlipflopMovie);
    Connect(signals.LockGuests, &C::HandleLockGuests);
    Connect(signals.LockDrawing, &C::HandleLockDrawing);
    Connect(signals.LockExportingEncryptedMedia, &C::HandleLockExportingEncryptedMedia);
    Connect(signals.ReplayStart, &C::HandleReplayStart);
    Connect(signals.ReplayStop, &C::HandleReplayStop);
    Connect(signals.RoomSubjectChanged, &C::HandleRoomSubject);
    Connect(signals.RoomDestroyed, &C::HandleRoomDestroyed);
    connections.push_back(std::make_shared<ReceivedChat>(*this));
    Connect(signals.ParticipantPresent, &C::HandleParticipants);
    Connect(signals.ParticipantLeft, &C::HandleParticipants);
    Connect(signals.UserInfo, &C::HandleUserInfo);
    Connect(signals.SessionUserdata, &C::HandleSessionUserData);

    connections.push_back(signals.DataStreamStatus.Connect(
        [this](const std::weak_ptr<IDataStream>& ofStream) {
            if (const std::shared_ptr<IDataStream> stream = ofStream.lock())
                endedTransfers->OnDataStreamStatusChanged(stream);
        },
        0));
}
