#include "widgets/boxes/ScrolledContent.h"

#include <wx/display.h>
#include <wx/settings.h>
#include <wx/sizer.h>

#include <gtk/gtk.h>

namespace
{

gboolean PassWheelOn(GtkWidget* control, const GdkEvent*, const ScrolledContent* content)
{
    int step = 0;
    content->GetScrollPixelsPerUnit(nullptr, &step);
    if (step > 0)
        g_signal_stop_emission_by_name(control, "scroll-event"); // then what lies around the control gets it
    return FALSE;
}

/// Whoever scrolls with the wheel comes past controls that would take it for a change of their value.
void KeepWheelFromControls(GtkWidget* widget, gpointer content)
{
    if (GTK_IS_SCALE(widget) || GTK_IS_COMBO_BOX(widget) || GTK_IS_SPIN_BUTTON(widget)) {
        g_signal_handlers_disconnect_by_func(widget, reinterpret_cast<gpointer>(PassWheelOn), content);
        g_signal_connect(widget, "scroll-event", G_CALLBACK(PassWheelOn), content);
    } else if (GTK_IS_CONTAINER(widget)) {
        gtk_container_foreach(GTK_CONTAINER(widget), KeepWheelFromControls, content);
    }
}

} // namespace

ScrolledContent::ScrolledContent(wxWindow* dialog)
    : wxScrolledWindow(dialog, wxID_ANY, wxDefaultPosition, wxDefaultSize, wxVSCROLL | wxTAB_TRAVERSAL)
{
    SetSizer(new wxBoxSizer(wxVERTICAL));
    // A bar that only shows under the pointer would not tell that there is more.
    gtk_scrolled_window_set_overlay_scrolling(GTK_SCROLLED_WINDOW(GetHandle()), FALSE);
}

void ScrolledContent::FitDialog()
{
    const int titleBar = 40; // or what the window manager makes of it
    wxWindow& dialog = *GetParent();
    SetScrollRate(0, 0);
    SetMinSize(wxDefaultSize);
    InvalidateBestSize();
    const wxRect screen = wxDisplay(this).GetClientArea();
    const int tooHigh = dialog.GetSizer()->CalcMin().y + titleBar - screen.height;
    if (tooHigh > 0) {
        const wxSize whole = GetBestSize();
        SetScrollRate(0, GetCharHeight());
        SetMinSize(wxSize(whole.x + wxSystemSettings::GetMetric(wxSYS_VSCROLL_X, this), whole.y - tooHigh));
    }
    dialog.Fit();
    const int below = dialog.GetRect().GetBottom() - screen.GetBottom();
    if (below > 0)
        dialog.Move(dialog.GetPosition() - wxPoint(0, below));
    dialog.Layout();
    FitInside();
    Layout();
    KeepWheelFromControls(GetHandle(), this);
}
