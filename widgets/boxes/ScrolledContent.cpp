#include "widgets/boxes/ScrolledContent.h"

#include <wx/display.h>
#include <wx/settings.h>
#include <wx/sizer.h>

#include <gtk/gtk.h>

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
}
