#include "widgets/application/AttachNim.h"

#include "widgets/nim/NimWindows.h"
#include "widgets/session/SessionFrame.h"

namespace
{

class NimPanel : public NimWindows, public ISessionPanel
{
public:
    using NimWindows::NimWindows;

    void OnSessionChange(SessionChange change) override
    {
        if (change == SessionChange::Playlist || change == SessionChange::Everything)
            OnPlaylistChanged();
    }
    void HidePanel() override { HideAll(); }
};

} // namespace

void AttachNim(SessionFrame& frame)
{
    auto* const nim =
        new NimPanel(&frame, *frame.GetSessionController()); // lives to the end, as the window does
    frame.Attach(*nim);
    frame.Attach(Command_BrowseNim, {{}, [nim] { nim->ShowBrowser(); }});
    frame.Attach(Command_ExportToNim, {{}, [nim] { nim->ExportNotes(); }});
}
