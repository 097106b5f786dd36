// How the others play and look at the session, and what becomes of it.
#include "common/foundations/GuiQueue.h"
#include "common/operations/ISessionView.h"
#include "common/operations/MediaLocator.h"
#include "common/operations/ScriptRunner.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/StatusTextOperations.h"
#include "common/preferences/Preferences.h"
#include "common/protocol/SessionSender.h"
#include "common/protocol/SignalCentre.h"
#include "common/scripts/UserScriptDebugLog.h"

#include <algorithm>
#include <map>
#include <utility>

// -- Playing ------------------------------------------------------------------------------------------------

void SessionController::HandlePlayState(float rate, int frame, const Stopwatch& since)
{
    operations->ApplyPlayState(rate, frame, since);
}

void SessionController::HandleChangeMovie(MovieIndex movie, int frame, bool hasMore)
{
    using Opening = SessionOperations::Opening;
    const bool isChanged = movie != state->currentMovieIndex;
    if (isChanged)
        operations->SelectMovieAtFrame(movie, frame, hasMore ? Opening::Awaited : Opening::AtOnce);
    // Whoever chooses an item pauses. That has to hold here too when the item is the one that plays.
    if (!isChanged || GetCurrentFrame() != frame)
        operations->ApplyPlayState(0, frame);
}

/// Somebody may leaf through the playlist faster than media can be opened here: only where they stay is
/// opened.
void SessionController::HandleCaughtUp(MovieIndex movie)
{
    if (movie == state->currentMovieIndex)
        OpenAwaitedMovie(*this);
}

void SessionController::HandleLoopMode(bool looping)
{
    operations->NotePlaying(); // without the loop it would seem to be over
    GetView().SetLooping(looping);
}

void SessionController::HandlePlaybackRateMovie(MovieIndex movie, float rate)
{
    ChangePlaybackRate(*this, movie, rate);
}

// -- Each item ----------------------------------------------------------------------------------------------

void SessionController::HandleColourSettings(MovieIndex movie, const ColourSettings& settings)
{
    // The files of this client are nobody else's business.
    const ColourSettings own = state->playList.GetLockedEntry(movie)->colourSettings;
    ColourSettings changed = settings;
    changed.lutPath = own.lutPath;
    changed.applyColourGradingLUTToAllMovies = own.applyColourGradingLUTToAllMovies;
    ChangeColourSettings(*this, movie, changed);
}

void SessionController::HandleMovieMask(MovieIndex movie, const MovieMask& mask)
{
    const MovieMask own = state->playList.GetLockedEntry(movie)->movieMask.Copy();
    MovieMask changed = mask;
    changed.SetMovieSize(own.GetMovieWidth(), own.GetMovieHeight());
    changed.SetMoving(own.IsMoving());
    ChangeMask(*this, movie, changed);
}

void SessionController::HandleMovieAspect(MovieIndex movie, const AspectRatioModifiers& modifiers)
{
    ChangeAspect(*this, movie, modifiers);
}

void SessionController::HandleMovieZoom(MovieIndex movie, float scale, float centreX, float centreY)
{
    ZoomState zoom{scale, centreX, centreY};
    zoom.Clamp();
    ChangeZoom(*this, movie, zoom);
}

void SessionController::HandleFlipflopMovie(MovieIndex movie, bool flip, bool flop)
{
    ChangeMirroring(*this, movie, flip, flop);
}

void SessionController::Handle360CameraMovie(MovieIndex movie, float horizontal, float vertical)
{
    Change360Camera(*this, movie, horizontal, vertical);
}

// -- All items ----------------------------------------------------------------------------------------------

void SessionController::HandleCompareMode(CompareMode mode, float opacity)
{
    ChangeCompareMode(*this, mode, opacity);
}

void SessionController::HandleStereoDisplaySettings(const StereoDisplaySettings& settings)
{
    StereoDisplaySettings changed = settings;
    changed.eyes = state->view->stereo.eyes; // everybody chooses their own
    ChangeStereoSettings(*this, changed);
}

void SessionController::Handle360CameraSettings(bool on, int, int, int fieldOfView)
{
    state->view->stereoEnabled = false;
    Change360Settings(*this, on, fieldOfView);
}

// -- The session --------------------------------------------------------------------------------------------

void SessionController::HandleLockGuests(bool locked)
{
    if (std::exchange(state->guestsLocked, locked) != locked)
        GetView().OnSessionChange(SessionChange::Everything);
}

void SessionController::HandleLockDrawing(bool locked)
{
    if (std::exchange(state->drawingLocked, locked) != locked)
        GetView().OnSessionChange(SessionChange::Everything);
}

void SessionController::HandleLockExportingEncryptedMedia(bool locked)
{
    if (std::exchange(state->exportingEncryptedMediaLocked, locked) != locked)
        GetView().OnSessionChange(SessionChange::Everything);
}

/// The history of the room follows: its lines are applied as if they were said now, and playing waits.
void SessionController::HandleReplayStart()
{
    if (state->IsRoomOpen())
        state->phase = SessionPhase::Replaying;
    const bool looping = Preferences::GetInstance()->Looping;
    if (!state->IsGuest())
        GetSender().SendLoopMode(GetSessionAddress(), looping);
}

void SessionController::HandleReplayStop()
{
    const bool wasReplayed = state->IsReplayed();
    state->phase = state->IsRoomOpen() ? SessionPhase::Live : SessionPhase::Closed;
    operations->RecogniseOwnItems();
    operations->GoOnOpening();
    if (wasReplayed)
        OpenAwaitedMovie(*this);
    WithdrawMissingMedia();
    locator->GetReturnedFiles().Take(state->playList.GetPlayList());
    if (!state->isOwner) // else there was no history
        for (const MovieIndex movie : state->playList.GetPlayList())
            RunLater([session = weak_from_this(), movie] {
                if (const std::shared_ptr<SessionController> open = session.lock())
                    open->FetchMedia(movie, true);
            });
    if (!state->isKeyAwaited) // else they are started when the key has come
        ScriptRunner(*this).RunUserScriptsLater(GoingOnlineEvent);
    GetView().OnSessionChange(SessionChange::Everything);
}

/// To its creator the room only repeats the name that it was made with. A file that was opened meanwhile may
/// have given the session another one.
void SessionController::HandleRoomSubject(Text subject)
{
    if (state->isOwner) {
        if (state->subject.empty())
            state->subject = subject;
    } else if (state->subject != subject) {
        state->subject = subject;
        state->sessionFilePath.clear(); // the next file is named after the new subject
    }
    statusText->RefreshStatusText();
}

void SessionController::HandleRoomDestroyed()
{
    if (!state->IsInRoom())
        return;
    CloseRoom();
    if (GetView().IsWindowShown())
        GetView().OnReviewClosed();
}

void SessionController::HandleParticipants(Text)
{
    statusText->RefreshStatusText();
    GetView().OnSessionChange(SessionChange::Participants);
}

/// One person shall tell a newcomer how things stand: the host or, without one, the first of the guests. To
/// the others, whoever has an account may be the host.
static bool TellsNewcomer(const SessionState& state, const std::string& newcomer)
{
    if (state.isOwner)
        return true;
    const auto getProgram = [](const std::string& who) { return who.substr(who.rfind('-') + 1); };
    // A host who has come back as a guest may still seem to be there, too, until the old line is missed.
    std::map<std::string, std::pair<bool, std::string>> programs;
    for (const auto& [who, participant] : state.participants) {
        auto& latest = programs[getProgram(who)];
        latest = std::max(latest, {who.find("/guest-") != std::string::npos, who});
    }
    programs.erase(getProgram(newcomer));
    const auto own = programs.extract(getProgram(state.ownUserId.Copy()));
    return own && std::ranges::all_of(programs, [&](const auto& other) {
               const bool isGuest = other.second.first;
               return isGuest && other.second > own.mapped();
           });
}

/// Everybody says their name when they join. The room's history has told them where playing began, but not
/// how long ago, so somebody says where it is by now. Nor has anybody told of its end when whoever began it
/// was gone by then.
void SessionController::HandleUserInfo(Text who, Text name, uint32_t colour)
{
    const auto found = state->participants.find(who);
    if (found == state->participants.end())
        return;
    const bool hasJoined = found->second.drawingColour == 0;
    const int frame = GetSharedFrame();
    const bool isOver = frame == state->playList.GetLockedEntry(state->currentMovieIndex)->GetLastPlayFrame();
    if (hasJoined && state->phase == SessionPhase::Live && TellsNewcomer(*state, who)) {
        if (state->playback.rate != 0 || isOver)
            operations->TellPlaying();
        locator->GetRenderings().TakeShown(); // else they look for the former ones, which nobody has
    }
    found->second.displayName = name;
    found->second.drawingColour = colour;
    GetView().OnSessionChange(SessionChange::Participants);
}

void SessionController::HandleSessionUserData(Text, Text text)
{
    state->SetUserData(text);
    LogSessionUserData(text);
}
