#include "widgets/application/AttachNim.h"

#include "widgets/application/TrackerPanel.h"
#include "widgets/nim/NimWindows.h"
#include "widgets/session/SessionFrame.h"

void AttachNim(SessionFrame& frame)
{
    auto* const nim = AttachTrackerPanel<NimWindows>(frame);
    frame.Attach(Command_BrowseNim, {{}, [nim] { nim->ShowBrowser(); }});
    frame.Attach(Command_ExportToNim, {{}, [nim] { nim->ExportNotes(); }});
}
