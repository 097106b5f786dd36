#include "widgets/viewing/AttachViewingWindows.h"

#include "widgets/session/SessionFrame.h"
#include "widgets/viewing/GhostingPanel.h"

void AttachViewingWindows(SessionFrame& frame)
{
    frame.Attach(Command_Ghosting,
                 {[&frame] { return CommandState{frame.IsMediaOpen() && frame.MayDrawNow()}; },
                  [&frame] { GhostingPanel::instance.Open(frame).Refresh(); }});
}
