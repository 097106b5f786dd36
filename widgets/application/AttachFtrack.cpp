#include "widgets/application/AttachFtrack.h"

#include "common/operations/SessionController.h"
#include "widgets/application/TrackerPanel.h"
#include "widgets/ftrack/FtrackWindows.h"
#include "widgets/session/SessionFrame.h"

void AttachFtrack(SessionFrame& frame)
{
    auto* const ftrack = AttachTrackerPanel<FtrackWindows>(frame);
    frame.GetSessionController()->GetServices().trackers.push_back(ftrack);
    frame.Attach(Command_BrowseFtrack, {{}, [ftrack] { ftrack->ShowBrowser(); }});
    frame.Attach(Command_ExportToFtrack, {{}, [ftrack] { ftrack->ExportNotes(); }});
    frame.Attach(Command_FtrackPreferences, {{}, [ftrack] { ftrack->ShowPreferences(); }});
}
