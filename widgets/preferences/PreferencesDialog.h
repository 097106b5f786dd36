#pragma once

#include "widgets/boxes/QuorvaneDialog.h"

#include <wx/weakref.h>

#include <map>
#include <optional>

class PreferencesPage;
class wxToolBar;

/// The preferences: a toolbar over six pages. The settings are saved when a page is left, when the user
/// turns to another window and when the dialog is closed, which only hides it. Open it with
/// ShowPreferencesDialog.
class PreferencesDialog : public QuorvaneDialog
{
public:
    /// The values are the identifiers of their tools.
    enum class Page {
        General = 10161,
        Drawings = 10271,
        Connection = 10260,
        FileTransfers = 10018,
        Scripts = 10300,
        Debug = 10279
    };

    PreferencesDialog(wxWindow* parent, Page first);

    static inline wxWeakRef<PreferencesDialog> instance; ///< null while there is none

    void ShowPage(Page page); ///< the page before it is not committed
    /// Stores what is typed on the page. Unless the user stays there, they are told what cannot work.
    void CommitPage(std::optional<Page> next = {});
    void ShowSwitches(); ///< a setting has changed, perhaps in another window
    /// It is modal, or one of its boxes is: then it must not be destroyed.
    bool IsRunning() const;

private:
    void ChoosePage(Page page);
    void ChooseNeighbour(int step);

    std::map<Page, PreferencesPage*> pages;
    wxToolBar* toolbar;
    Page current;
};

/// Opens the one dialog on that page, over `parent` (which may be null) unless it is open already. On the
/// Connection page it is modal, since the boxes that lead there are.
void ShowPreferencesDialog(wxWindow* parent, PreferencesDialog::Page page);
