// How the others play and look at the session, and what becomes of it.
#include "common/operations/ISessionView.h"
#include "common/operations/SessionChanges.h"
#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/operations/StatusTextOperations.h"
#include "common/preferences/Preferences.h"
#include "common/protocol/SessionSender.h"
#include "common/protocol/SignalCentre.h"

// -- Playing ------------------------------------------------------------------------------------------------

void SessionController::HandlePlayState(float rate, int frame)
{
    operations->ApplyPlayState(rate, frame);
}

void SessionController::HandleLoopMode(bool looping)
{
    GetView().SetLooping(looping);
}

void SessionController::HandlePlaybackRateMovie(uint32_t movie, float rate)
{
    if (!ChangeItem(*state, movie, [&](MovieListEntry& item) { item.playbackRate = rate; }))
        return;
    const bool isPlaying = GetView().GetPlaybackSpeed() != 0;
    if (isPlaying && static_cast<int>(movie) == state->currentMovieIndex)
        operations->ApplyPlayState(rate, GetCurrentFrame());
    GetView().RequestUserInterfaceUpdate();
}

// -- Each item ----------------------------------------------------------------------------------------------

void SessionController::HandleColourSettings(uint32_t movie, const ColourSettings& settings)
{
    ColourSettings changed = settings;
    const auto change = [&](MovieListEntry& item) {
        // The files of this client are nobody else's business.
        changed.lutPath = item.colourSettings.lutPath;
        changed.applyColourGradingLUTToAllMovies = item.colourSettings.applyColourGradingLUTToAllMovies;
        item.colourSettings = changed;
    };
    if (!ChangeItem(*state, movie, change))
        return;
    GetView().ColourSettingsChanged(movie, changed);
    state->MarkMovieFramesChanged(movie);
}

void SessionController::HandleMovieMask(uint32_t movie, const MovieMask& mask)
{
    const auto change = [&](MovieListEntry& item) {
        auto current = item.movieMask.Lock();
        MovieMask changed = mask;
        changed.SetMovieSize(current->GetMovieWidth(), current->GetMovieHeight());
        changed.SetMoving(current->IsMoving());
        *current = changed;
    };
    if (!ChangeItem(*state, movie, change))
        return;
    if (IsShown(movie))
        GetView().MaskChanged();
    state->MarkMovieFramesChanged(movie);
}

void SessionController::HandleMovieAspect(uint32_t movie, const AspectRatioModifiers& modifiers)
{
    const auto change = [&](MovieListEntry& item) { item.aspectRatioModifiers = modifiers; };
    if (ChangeItem(*state, movie, change) && IsShown(movie))
        GetView().OnAspectRatioChanged();
}

void SessionController::HandleMovieZoom(uint32_t movie, float scale, float centreX, float centreY)
{
    ZoomState zoom{scale, centreX, centreY};
    zoom.Clamp();
    const auto change = [&](MovieListEntry& item) { item.zoomState = zoom; };
    if (ChangeItem(*state, movie, change) && IsShown(movie))
        GetView().Repaint();
}

void SessionController::HandleFlipflopMovie(uint32_t movie, bool flip, bool flop)
{
    const auto change = [&](MovieListEntry& item) {
        item.enableFlip = flip;
        item.enableFlop = flop;
    };
    if (!ChangeItem(*state, movie, change))
        return;
    GetView().RedrawMovieOverlay();
    GetView().RequestUserInterfaceUpdate();
}

void SessionController::Handle360CameraMovie(uint32_t movie, float horizontal, float vertical)
{
    const auto change = [&](MovieListEntry& item) {
        item.cameraPitch = horizontal;
        item.cameraYaw = vertical;
    };
    if (!ChangeItem(*state, movie, change))
        return;
    if (static_cast<int>(movie) == state->currentMovieIndex) {
        state->cameraPitch = horizontal;
        state->cameraYaw = vertical;
    }
    GetView().RedrawMovieOverlay();
    GetView().RequestUserInterfaceUpdate();
}

// -- All items ----------------------------------------------------------------------------------------------

void SessionController::HandleCompareMode(int mode, float opacity)
{
    state->view->compareMode = mode;
    state->view->compareOpacity = opacity;
    GetView().RedrawMovie();
}

void SessionController::HandleStereoDisplaySettings(const StereoDisplaySettings& settings)
{
    state->view->stereo.imageConvergence = settings.imageConvergence;
    state->view->stereo.overlayConvergence = settings.overlayConvergence;
    GetView().OnStereoSettingsChanged();
}

void SessionController::Handle360CameraSettings(bool on, int, int, int fieldOfView)
{
    const bool isSwitched = state->view->is360 != on;
    state->view->is360 = on;
    state->view->fieldOfView360 = fieldOfView;
    state->view->stereoEnabled = false; // never both
    if (isSwitched && state->playList.IsMovieIndexValid(state->currentMovieIndex))
        operations->DeleteMovieTextures();
    GetView().RedrawMovieOverlay();
    GetView().RequestUserInterfaceUpdate();
    GetView().LayoutMoviePanel();
}

// -- The session --------------------------------------------------------------------------------------------

void SessionController::HandleLockGuests(bool locked)
{
    state->guestsLocked = locked;
    GetView().RequestUserInterfaceUpdate();
}

void SessionController::HandleLockDrawing(bool locked)
{
    state->drawingLocked = locked;
    GetView().RequestUserInterfaceUpdate();
}

void SessionController::HandleLockExportingEncryptedMedia(bool locked)
{
    state->exportingEncryptedMediaLocked = locked;
    GetView().RequestUserInterfaceUpdate();
}

/// The history of the room follows: its lines are applied as if they were said now, and playing waits.
void SessionController::HandleReplayStart()
{
    state->sessionActive = false;
    if (!state->isGuest)
        GetSender().SendLoopMode(GetSessionAddress(), Preferences::GetInstance()->Looping);
}

void SessionController::HandleReplayStop()
{
    state->sessionActive = true;
    WithdrawMissingMedia();
    operations->RunUserScriptsLater(GoingOnlineEvent);
}

void SessionController::HandleRoomSubject(Text subject)
{
    if (state->subject != subject) {
        state->subject = subject;
        state->sessionFilePath.clear(); // the next file is named after the new subject
    }
    statusText->RefreshStatusText();
}

void SessionController::HandleRoomDestroyed()
{
    if (state->isOffline || !state->roomOpen)
        return;
    state->roomOpen = false;
    if (GetView().IsWindowShown())
        GetView().OnReviewClosed();
}

void SessionController::HandleUserInfo(Text who, Text name, uint32_t colour)
{
    const auto found = state->participants.find(who);
    if (found == state->participants.end())
        return;
    found->second.displayName = name;
    found->second.drawingColour = colour;
    GetView().UpdateParticipants();
}

void SessionController::HandleSessionUserData(Text, Text text)
{
    state->userData = text;
}
