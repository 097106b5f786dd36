#include "widgets/controls/DroppedFiles.h"

#include "common/foundations/DiskWait.h"
#include "common/foundations/Files.h"
#include "widgets/controls/Texts.h"

#include <wx/window.h>

static std::vector<std::string> ResolveShortcuts(std::vector<std::string> paths)
{
    for (std::string& path : paths)
        path = ResolveShortcut(path).value_or(path);
    return paths;
}

void AcceptDroppedFiles(wxWindow& window,
                        std::function<void(const std::vector<std::string>&, const wxPoint&)> dropped)
{
    window.DragAcceptFiles(true);
    window.Bind(wxEVT_DROP_FILES, [&window, dropped](wxDropFilesEvent& event) {
        std::vector<std::string> paths;
        for (int each = 0; each < event.GetNumberOfFiles(); ++each)
            paths.push_back(FromWx(event.GetFiles()[each]));
        // The other program waits until this handler has returned.
        window.CallAfter([dropped, paths, place = event.GetPosition()] {
            dropped(WaitForDisk([&] { return ResolveShortcuts(paths); }), place);
        });
    });
}
