#include "widgets/viewing/ViewModes.h"

#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/session/SessionState.h"
#include "widgets/session/SessionFrame.h"

#include <utility>

void SetStereoEnabled(SessionFrame& frame, bool on)
{
    SessionState& state = *frame.GetSessionState();
    if (on) {
        const bool was360 = std::exchange(state.view->is360, false);
        // The 360-degree view has kept a compared item out of sight, which would come back now.
        if (frame.HasSecondaryMedia() || (was360 && state.playList.HasLinkedMovie(state.currentMovieIndex)))
            frame.GetSessionController()->GetOperations().UnlinkMovie(state.currentMovieIndex);
        else if (was360)
            frame.RequestMovieReload();
    }
    state.view->stereoEnabled = on;
    ShowStereoLayout(frame);
}

void Set360Enabled(SessionFrame& frame, bool on)
{
    SessionState& state = *frame.GetSessionState();
    SessionOperations& operations = frame.GetSessionController()->GetOperations();
    if (frame.HasSecondaryMedia())
        operations.UnlinkMovie(state.currentMovieIndex);
    const int fieldOfView = state.view->fieldOfView360;
    operations.Set360Settings(on, fieldOfView);
    frame.UpdateUserInterface();
}

void ShowStereoLayout(SessionFrame& frame)
{
    frame.OnSessionChange(SessionChange::Aspect);
}
