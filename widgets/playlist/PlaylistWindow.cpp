#include "widgets/playlist/PlaylistWindow.h"

#include "common/foundations/Files.h"
#include "widgets/controls/Texts.h"
#include "widgets/session/SessionFrame.h"

void BindPlaylistShortcuts(wxWindow& window, SessionFrame& frame)
{
    window.Bind(wxEVT_CHAR_HOOK, [&frame](wxKeyEvent& event) {
        const int key = event.GetKeyCode();
        if (!event.ControlDown() || !event.ShiftDown() || (key != 'K' && key != 'L'))
            event.Skip();
        else if (key == 'L')
            frame.RunCommand(Command_ViewPlaylist);
        else
            frame.RunCommand(event.AltDown() ? Command_AddDemoMovie : Command_ViewMinimalPlaylist);
    });
}

void AcceptDroppedFiles(wxWindow& window,
                        std::function<void(const std::vector<std::string>&, const wxPoint&)> dropped)
{
    window.DragAcceptFiles(true);
    window.Bind(wxEVT_DROP_FILES, [&window, dropped](wxDropFilesEvent& event) {
        std::vector<std::string> paths;
        for (int each = 0; each < event.GetNumberOfFiles(); ++each) {
            const std::string path = FromWx(event.GetFiles()[each]);
            paths.push_back(ResolveShortcut(path).value_or(path));
        }
        window.CallAfter([dropped, paths, place = event.GetPosition()] { dropped(paths, place); });
    });
}
