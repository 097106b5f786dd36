#include "common/operations/PlaylistOrder.h"

#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/protocol/SessionSender.h"
#include "common/session/SessionState.h"

void RequestPlaylistOrder(SessionController& controller, const std::vector<MovieIndex>& order)
{
    const SessionState& state = *controller.GetState();
    if (state.IsOffline() || !state.playList.GetCurrentGroupName().empty())
        controller.GetOperations().SetOrder(order);
    else
        controller.GetSender().SendSetPlaylist(state.roomAddress, order);
}
