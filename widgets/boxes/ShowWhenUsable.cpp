#include "widgets/boxes/ShowWhenUsable.h"

#include <type_traits> // which weakref.h forgets to include

#include <wx/weakref.h>
#include <wx/window.h>

#include <gtk/gtk.h>

/// False when the window has to wait.
static bool TryToShow(wxWindow& window)
{
    GtkWidget* const grabbing = gtk_grab_get_current();
    if (grabbing && GTK_IS_WINDOW(grabbing) && gtk_window_get_modal(GTK_WINDOW(grabbing)))
        return false;
    window.Show();
    window.Raise();
    return true;
}

void ShowWhenUsable(wxWindow& window)
{
    if (TryToShow(window))
        return;
    constexpr int milliseconds = 200;
    const auto tryAgain = [](gpointer data) -> gboolean {
        const wxWindowRef& waiting = *static_cast<wxWindowRef*>(data);
        return waiting && !waiting->IsBeingDeleted() && !TryToShow(*waiting);
    };
    g_timeout_add_full(G_PRIORITY_LOW, milliseconds, tryAgain, new wxWindowRef(&window),
                       [](gpointer data) { delete static_cast<wxWindowRef*>(data); });
}
