#include "widgets/viewing/ViewModes.h"

#include "common/operations/SessionController.h"
#include "common/operations/SessionOperations.h"
#include "common/session/SessionState.h"
#include "widgets/session/SessionFrame.h"

bool MayEndOtherModes(const SessionFrame& frame)
{
    const bool is360 = frame.GetSessionState()->view->is360;
    return (!is360 || frame.MayDraw()) && (!frame.HasSecondaryMedia() || frame.MayControl());
}

void SetStereoEnabled(SessionFrame& frame, bool on)
{
    frame.GetSessionController()->GetOperations().SetStereoEnabled(on);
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
