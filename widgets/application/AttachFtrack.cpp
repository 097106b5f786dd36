#include "widgets/application/AttachFtrack.h"

#include "common/operations/SessionController.h"
#include "widgets/ftrack/FtrackWindows.h"
#include "widgets/session/ISessionPanel.h"
#include "widgets/session/SessionFrame.h"

namespace
{

class FtrackPanel : public FtrackWindows, public ISessionPanel
{
public:
    using FtrackWindows::FtrackWindows;

    void OnSessionChange(SessionChange change) override
    {
        if (change == SessionChange::Playlist || change == SessionChange::Everything)
            OnPlaylistChanged();
    }
    void HidePanel() override { HideAll(); }
};

} // namespace

void AttachFtrack(SessionFrame& frame)
{
    SessionController& controller = *frame.GetSessionController();
    auto* const ftrack = new FtrackPanel(&frame, controller); // lives to the end, as the window does
    controller.GetServices().trackers.push_back(ftrack);
    frame.Attach(*ftrack);
    frame.Attach(Command_BrowseFtrack, {{}, [ftrack] { ftrack->ShowBrowser(); }});
    frame.Attach(Command_ExportToFtrack, {{}, [ftrack] { ftrack->ExportNotes(); }});
    frame.Attach(Command_FtrackPreferences, {{}, [ftrack] { ftrack->ShowPreferences(); }});
}
