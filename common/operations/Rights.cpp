#include "common/operations/Rights.h"

#include "common/operations/ISessionView.h"
#include "common/operations/SessionController.h"
#include "common/operations/StatusTextOperations.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"

/// In a closed room the owner's word no longer counts: the guests are told that they may go on alone.
static bool IsGuestInRoom(const SessionState& state)
{
    return state.IsGuest() && state.IsRoomOpen();
}

bool MayControl(const SessionState& state)
{
    return state.IsSessionActive() && !(IsGuestInRoom(state) && state.guestsLocked);
}

bool MayChangePlaylist(const SessionState& state)
{
    return state.IsRoomOpen() && MayControl(state);
}

bool CheckMayAddMedia(SessionController& controller)
{
    const bool may = MayChangePlaylist(*controller.GetState());
    if (!may)
        controller.GetStatusText().SetStatusText(
            "Nothing was added: you may not change the playlist of this session.", {128, 0, 0});
    return may;
}

bool MayDraw(const SessionState& state)
{
    return state.IsSessionActive() && !(IsGuestInRoom(state) && state.drawingLocked);
}

bool MayDrawNow(const SessionController& controller)
{
    const bool isPlaying = controller.GetView().GetPlaybackSpeed() != 0;
    return MayDraw(*controller.GetState()) &&
           (!isPlaying || Preferences::GetInstance()->DisplayDrawingsWhilstPlaying);
}

bool MayChangeGuestRights(const SessionState& state)
{
    return state.IsSessionActive() && state.isOwner;
}

bool MayExport(const SessionState& state, MovieIndex movie)
{
    return state.isOwner || !state.exportingEncryptedMediaLocked ||
           !state.playList.GetLockedEntry(movie)->IsEncryptedKind();
}
