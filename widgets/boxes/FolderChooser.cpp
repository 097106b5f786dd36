#include "widgets/boxes/FolderChooser.h"

#include "common/foundations/AppPaths.h"
#include "common/foundations/Files.h"
#include "common/foundations/SilentDisks.h"
#include "widgets/boxes/QuorvaneMessageBox.h"
#include "widgets/controls/Texts.h"

#include <gtk/gtk.h>
#include <wx/dirdlg.h>

#include <filesystem>

namespace
{

enum class Access { Given, Refused, Missing };

Access GetAccess(const std::string& folder)
{
    if (IsReadableDirectory(folder))
        return Access::Given;
    std::error_code error;
    return std::filesystem::is_directory(folder, error) ? Access::Refused : Access::Missing;
}

/// Beginning with a folder that is gone, the dialog would show none at all, and take no path that is typed.
std::string FindNearestFolder(const std::string& start)
{
    const auto climb = [folder = start]() mutable {
        while (folder.size() > 1 && !IsReadableDirectory(folder))
            folder = GetParentDirectory(folder);
        return folder;
    };
    const std::string nearest = ReadUnlessSilent({start}, climb).value_or("");
    return nearest.empty() ? GetHomeDirectory() : nearest;
}

/// What the toolkit's own dialog does at its button, but for a path that was typed and is not there: the
/// dialog would make that folder. It stays open instead, for another spelling.
void AcceptFolder(GtkButton*, gpointer data)
{
    wxDirDialog& dialog = *static_cast<wxDirDialog*>(data);
    gchar* const chosen = gtk_file_chooser_get_filename(GTK_FILE_CHOOSER(dialog.GetHandle()));
    const std::string folder = chosen ? chosen : "";
    g_free(chosen);
    // What a silent disk holds may be there.
    const Access access =
        ReadUnlessSilent({folder}, [folder] { return GetAccess(folder); }).value_or(Access::Given);
    if (access == Access::Missing)
        QuorvaneMessageBox("There is no folder " + folder + ".", "Folder not found.", &dialog);
    else if (access == Access::Refused)
        QuorvaneMessageBox("You may not read " + folder + ".", "Folder not readable.", &dialog);
    else
        gtk_dialog_response(GTK_DIALOG(dialog.GetHandle()), GTK_RESPONSE_ACCEPT);
}

/// The field completes what is typed: behind "shots/" stands what the folders in there begin with, selected,
/// and behind "shots" a slash. Return would choose the former, and with the slash a single folder in there.
gboolean OnFieldEvent(GtkWidget* widget, GdkEvent* event, gpointer)
{
    GtkEditable* const field = GTK_EDITABLE(widget);
    guint key = 0;
    gint begin = 0, end = 0;
    if (event->type != GDK_KEY_PRESS || !gdk_event_get_keyval(event, &key) ||
        (key != GDK_KEY_Return && key != GDK_KEY_KP_Enter) ||
        !gtk_editable_get_selection_bounds(field, &begin, &end) ||
        end != gtk_entry_get_text_length(GTK_ENTRY(widget)))
        return false;
    const auto endsWithSlash = [&](gint length) {
        gchar* const text = gtk_editable_get_chars(field, 0, length);
        const bool isSlash = g_str_has_suffix(text, "/");
        g_free(text);
        return isSlash;
    };
    if (endsWithSlash(begin))
        gtk_editable_delete_text(field, begin, end);
    else if (endsWithSlash(end))
        gtk_editable_delete_text(field, end - 1, end);
    gtk_editable_set_position(field, -1);
    return false;
}

/// The field appears with the first letter of a path.
void OnFocus(GtkWindow*, GtkWidget* focused, gpointer)
{
    if (!GTK_IS_ENTRY(focused))
        return;
    g_signal_handlers_disconnect_by_func(focused, reinterpret_cast<gpointer>(OnFieldEvent), nullptr);
    g_signal_connect(focused, "event", G_CALLBACK(OnFieldEvent), nullptr);
}

} // namespace

std::string AskForFolder(wxWindow* parent, const char* message, const std::string& start,
                         NewFolders newFolders)
{
    const long style = wxDD_DEFAULT_STYLE | (newFolders == NewFolders::No ? wxDD_DIR_MUST_EXIST : 0);
    wxDirDialog dialog(parent, Translated(message), ToWx(FindNearestFolder(start)), style);
    GtkWidget* const button =
        gtk_dialog_get_widget_for_response(GTK_DIALOG(dialog.GetHandle()), GTK_RESPONSE_ACCEPT);
    const guint clicked = g_signal_lookup("clicked", GTK_TYPE_BUTTON);
    g_signal_handler_disconnect(
        button, g_signal_handler_find(button, G_SIGNAL_MATCH_ID, clicked, 0, nullptr, nullptr, nullptr));
    g_signal_connect(button, "clicked", G_CALLBACK(AcceptFolder), &dialog);
    g_signal_connect(dialog.GetHandle(), "set-focus", G_CALLBACK(OnFocus), nullptr);
    return dialog.ShowModal() == wxID_OK ? FromWx(dialog.GetPath()) : "";
}
