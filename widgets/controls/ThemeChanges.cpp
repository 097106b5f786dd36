/*
 * Waits for GTK to report another theme name and then walks through the open windows, where it
 * refits label colours, exchanges built-in pictures and gives lists and grids the new system
 * colours. The walk starts at each top-level window and goes down through its children.
 */
#include "widgets/controls/ThemeChanges.h"

#include "widgets/controls/ResourceBase.h"
#include "widgets/controls/Theme.h"

#include <wx/anybutton.h>
#include <wx/app.h>
#include <wx/grid.h>
#include <wx/listctrl.h>
#include <wx/settings.h>
#include <wx/statbmp.h>
#include <wx/toolbar.h>
#include <wx/window.h>

#include <gtk/gtk.h>

namespace
{

// `set` is called only if the theme asks for another picture, so a control that already shows the
// right one is not touched.
template <class Set> void Exchange(const wxBitmap& shown, Set set)
{
    if (const wxBitmap fitting = ResourceBase::InCurrentTheme(shown); !fitting.IsSameAs(shown))
        set(fitting);
}

void RenewPictures(wxWindow& window)
{
    if (auto* const picture = dynamic_cast<wxStaticBitmap*>(&window)) {
        Exchange(picture->GetBitmap(), [&](const wxBitmap& fitting) { picture->SetBitmap(fitting); });
    } else if (auto* const button = dynamic_cast<wxAnyButton*>(&window)) {
        Exchange(ResourceBase::FindOriginal(button->GetBitmapLabel()),
                 [&](const wxBitmap& fitting) { button->SetBitmapLabel(fitting); });
    } else if (auto* const bar = dynamic_cast<wxToolBar*>(&window)) {
        for (int place = 0; place < static_cast<int>(bar->GetToolsCount()); ++place) {
            const wxToolBarToolBase* const tool = bar->GetToolByPos(place);
            Exchange(ResourceBase::FindOriginal(tool->GetNormalBitmap()),
                     [&](const wxBitmap& fitting) { bar->SetToolNormalBitmap(tool->GetId(), fitting); });
        }
    }
}

/// The toolkit paints its lists and grids itself, in the colours that the theme had when they were made.
void RenewListColours(wxWindow& window)
{
    const auto get = wxSystemSettings::GetColour;
    if (auto* const list = dynamic_cast<wxListCtrl*>(&window)) {
        list->SetBackgroundColour(get(wxSYS_COLOUR_LISTBOX));
        list->SetForegroundColour(get(wxSYS_COLOUR_LISTBOXTEXT));
    } else if (auto* const grid = dynamic_cast<wxGrid*>(&window)) {
        grid->SetDefaultCellBackgroundColour(get(wxSYS_COLOUR_WINDOW));
        grid->SetDefaultCellTextColour(get(wxSYS_COLOUR_WINDOWTEXT));
        grid->SetLabelBackgroundColour(get(wxSYS_COLOUR_BTNFACE));
        grid->SetLabelTextColour(get(wxSYS_COLOUR_WINDOWTEXT));
        grid->SetGridLineColour(get(wxSYS_COLOUR_BTNFACE));
    }
}

// A window is renewed before its children, because a label without a background of its own looks
// for its ground among its parents. The list colours come after the text colour and so have the
// last word for lists.
void Renew(wxWindow& window)
{
    RenewTextColour(window);
    RenewPictures(window);
    RenewListColours(window);
    window.Refresh();
    // Dialogs are children of their owners too, but RenewAllWindows reaches them by itself;
    // without this test they would be renewed twice.
    for (wxWindow* const child : window.GetChildren())
        if (!child->IsTopLevel())
            Renew(*child);
}

void RenewAllWindows()
{
    for (wxWindow* const window : wxTopLevelWindows)
        Renew(*window);
}

} // namespace

void FollowThemeChanges()
{
    // Later, when the toolkit has the new colours and the windows have taken their new grounds.
    const auto changed = +[] { wxTheApp->CallAfter(&RenewAllWindows); };
    // GTK must be initialised by now. Every call connects one more handler, so a second call would
    // renew all windows twice for each change.
    g_signal_connect(gtk_settings_get_default(), "notify::gtk-theme-name", changed, nullptr);
}
