#include "widgets/controls/DroppedFiles.h"

#include "common/foundations/DiskWait.h"
#include "common/foundations/Files.h"
#include "widgets/controls/Texts.h"

#include <gio/gio.h>
#include <wx/dnd.h>
#include <wx/window.h>

#include <memory>

namespace
{

/// A file manager names what lies on a server that was opened in it by an address, such as
/// smb://nas/film.mov. The toolkit would pass over it. The desktop has a folder for such servers; what isn't
/// there either keeps its address, and the user is told that it can't be opened.
class DroppedPaths : public wxFileDataObject
{
public:
    using wxFileDataObject::SetData;
    bool SetData(size_t length, const void* data) override
    {
        m_filenames.Clear();
        const std::string list(static_cast<const char*>(data), length);
        const std::unique_ptr<char*, void (*)(char**)> addresses(g_uri_list_extract_uris(list.c_str()),
                                                                 g_strfreev);
        for (char** address = addresses.get(); *address; ++address) {
            const std::unique_ptr<GFile, void (*)(void*)> file(g_file_new_for_uri(*address), g_object_unref);
            const std::unique_ptr<char, void (*)(void*)> path(g_file_get_path(file.get()), g_free);
            AddFile(ToWx(path ? path.get() : *address));
        }
        return true;
    }
};

} // namespace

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
    window.GetDropTarget()->SetDataObject(new DroppedPaths);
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
