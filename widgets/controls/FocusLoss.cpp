#include "widgets/controls/FocusLoss.h"

#include <wx/window.h>

#include <gdk/gdkx.h>
#include <gtk/gtk.h>

FocusLoss::FocusLoss(wxWindow& window, std::function<void()> lost) : window(window), lost(std::move(lost))
{
    window.Bind(wxEVT_SET_FOCUS, &FocusLoss::OnFocus, this);
    window.Bind(wxEVT_KILL_FOCUS, &FocusLoss::OnFocusLost, this);
    lent.Bind(wxEVT_TIMER, [this](wxTimerEvent&) { Check(); });
}

/// For the X server the focus stays where it is while somebody takes the keyboard.
static bool HasFocusOfServer(const wxWindow& window)
{
    GtkWidget* const top = gtk_widget_get_toplevel(window.m_widget);
    GdkWindow* const topWindow = gtk_widget_get_window(top);
    if (!GTK_IS_WINDOW(top) || !topWindow || !GDK_IS_X11_WINDOW(topWindow))
        return false;
    GtkWidget* const control = gtk_window_get_focus(GTK_WINDOW(top));
    if (!control || (control != window.m_widget && !gtk_widget_is_ancestor(control, window.m_widget)))
        return false;
    GdkDisplay* const display = gdk_window_get_display(topWindow);
    Window focused = 0;
    int revertTo = 0;
    XGetInputFocus(gdk_x11_display_get_xdisplay(display), &focused, &revertTo);
    return gdk_x11_window_lookup_for_display(display, focused) == topWindow;
}

void FocusLoss::OnFocus(wxFocusEvent& event)
{
    event.Skip();
    lent.Stop();
}

void FocusLoss::OnFocusLost(wxFocusEvent& event)
{
    event.Skip();
    Check();
}

/// The desktop may give the keyboard to another window in the end, and GTK does not tell that any more.
void FocusLoss::Check()
{
    if (window.IsBeingDeleted()) // and with it what `lost` is about
        return;
    if (HasFocusOfServer(window))
        lent.StartOnce(100);
    else
        lost();
}
