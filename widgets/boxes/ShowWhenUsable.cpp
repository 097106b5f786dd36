#include "widgets/boxes/ShowWhenUsable.h"

#include <type_traits> // which weakref.h forgets to include

#include <wx/weakref.h>
#include <wx/window.h>

#include <gtk/gtk.h>

/// False when the window has to wait.
static bool TryToShow(wxWindow& window, Keyboard keyboard)
{
    GtkWidget* const grabbing = gtk_grab_get_current();
    if (grabbing && GTK_IS_WINDOW(grabbing) && gtk_window_get_modal(GTK_WINDOW(grabbing)))
        return false;
    const bool takesKeyboard = keyboard == Keyboard::GoesThere;
    gtk_window_set_focus_on_map(GTK_WINDOW(window.GetHandle()), takesKeyboard);
    window.Show();
    if (takesKeyboard)
        window.Raise();
    return true;
}

void ShowWhenUsable(wxWindow& window, Keyboard keyboard)
{
    if (TryToShow(window, keyboard))
        return;
    struct Waiting {
        wxWindowRef window;
        Keyboard keyboard;
    };
    constexpr int milliseconds = 200;
    const auto tryAgain = [](gpointer data) -> gboolean {
        const auto& [window, keyboard] = *static_cast<Waiting*>(data);
        return window && !window->IsBeingDeleted() && !TryToShow(*window, keyboard);
    };
    g_timeout_add_full(G_PRIORITY_LOW, milliseconds, tryAgain, new Waiting{wxWindowRef(&window), keyboard},
                       [](gpointer data) { delete static_cast<Waiting*>(data); });
}
