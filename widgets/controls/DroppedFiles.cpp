#include "widgets/controls/DroppedFiles.h"

#include "common/foundations/Files.h"
#include "widgets/controls/Texts.h"

#include <wx/window.h>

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
        // The other program waits until this handler has returned.
        window.CallAfter([dropped, paths, place = event.GetPosition()] { dropped(paths, place); });
    });
}
