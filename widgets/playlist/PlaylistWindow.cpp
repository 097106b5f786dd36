#include "widgets/playlist/PlaylistWindow.h"

#include "widgets/controls/LatinKey.h"
#include "widgets/session/SessionFrame.h"

void BindPlaylistShortcuts(wxWindow& window, SessionFrame& frame)
{
    window.Bind(wxEVT_CHAR_HOOK, [&frame](wxKeyEvent& event) {
        const int key = GetLatinKey(event);
        if (!event.ControlDown() || !event.ShiftDown() || (key != 'K' && key != 'L'))
            event.Skip();
        else if (key == 'L')
            frame.RunCommand(Command_ViewPlaylist);
        else
            frame.RunCommand(event.AltDown() ? Command_AddDemoMovie : Command_ViewMinimalPlaylist);
    });
}
