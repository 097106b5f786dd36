/*
 * Holds six pages in one column, of which one is shown at a time, and keeps one dialog for reuse.
 * A page chosen by toolbar or keyboard goes through ChoosePage, which commits the current page and
 * then calls ShowPage. ShowPage itself commits nothing, so ShowPreferencesDialog commits a visible
 * dialog before it changes the page. `current` tells CommitPage which page to store and check.
 */
#include "widgets/preferences/PreferencesDialog.h"

#include "common/preferences/Preferences.h"
#include "widgets/controls/ResourceBase.h"
#include "widgets/controls/Texts.h"
#include "widgets/preferences/ConnectionPage.h"
#include "widgets/preferences/DebugPage.h"
#include "widgets/preferences/DrawingsPage.h"
#include "widgets/preferences/FileTransfersPage.h"
#include "widgets/preferences/GeneralPage.h"
#include "widgets/preferences/ScriptsPage.h"

#include <wx/sizer.h>
#include <wx/statline.h>
#include <wx/toolbar.h>

#include <algorithm>

PreferencesDialog::PreferencesDialog(wxWindow* parent, Page first)
    : QuorvaneDialog(parent, 10152, "Preferences", Leave::Freely), current(first)
{
    toolbar =
        new wxToolBar(this, 10160, wxDefaultPosition, wxDefaultSize, wxTB_FLAT | wxTB_TEXT | wxTB_NODIVIDER);
    toolbar->SetToolBitmapSize(wxSize(32, 32));
    column->Add(toolbar, wxSizerFlags().Expand());
    column->Add(new wxStaticLine(this), wxSizerFlags().Expand().Border(wxTOP | wxBOTTOM));
    // Each page hides itself on construction, so all of them can share the column. The tool's
    // identifier is the page's value, which lets the handler below turn an event back into a Page.
    const auto add = [&](Page id, const char* label, const char* picture, PreferencesPage* page) {
        toolbar->AddRadioTool(int(id), Translated(label), ResourceBase::BitmapFromResource(picture));
        column->Add(pages[id] = page, wxSizerFlags(1).Expand());
    };
    add(Page::General, "General", "../Images/GeneralWidgets.png", new GeneralPage(this));
    add(Page::Drawings, "Drawings/Colour", "../Images/Drawings.png", new DrawingsPage(this));
    add(Page::Connection, "Connection", "../Images/GenericNetworkIcon.png", new ConnectionPage(this));
    add(Page::FileTransfers, "File Transfers", "../Images/FileTransfers.png", new FileTransfersPage(this));
    add(Page::Scripts, "Scripts", "../Images/Scripts.png", new ScriptsPage(this));
    add(Page::Debug, "Debug", "../Images/Debug.png", new DebugPage(this));
    toolbar->Realize();
    toolbar->SetMinSize(toolbar->GetBestSize());

    toolbar->Bind(wxEVT_TOOL, [this](wxCommandEvent& event) { ChoosePage(Page(event.GetId())); });
    Bind(wxEVT_CHAR_HOOK, [this](wxKeyEvent& event) {
        const int key = event.GetKeyCode();
        if (event.GetModifiers() == wxMOD_CONTROL && (key == WXK_PAGEUP || key == WXK_PAGEDOWN))
            return ChooseNeighbour(key == WXK_PAGEUP ? -1 : 1);
        event.Skip();
    });
    Bind(wxEVT_CLOSE_WINDOW, [this](wxCloseEvent&) {
        CommitPage();
        End(wxID_CANCEL);
    });
    Bind(wxEVT_ACTIVATE, [this](wxActivateEvent& event) {
        // Naming the current page as the next one skips Check, so no message box opens while
        // another window takes over.
        if (!event.GetActive() && IsShown())
            CommitPage(current); // the user may go on line now, or quit
        event.Skip();
    });
}

void PreferencesDialog::ChoosePage(Page page)
{
    if (page == current)
        return;
    CommitPage();
    ShowPage(page);
}

/// The toolbar takes no focus, so the keyboard needs another way to the pages.
void PreferencesDialog::ChooseNeighbour(int step)
{
    const int count = static_cast<int>(toolbar->GetToolsCount());
    // Adding `count` keeps the left side from going negative: with six tools, a step of -1 from
    // place 0 gives 5, and a step of 1 from place 5 gives 12 % 6 = 0.
    const int place = (toolbar->GetToolPos(int(current)) + step + count) % count;
    ChoosePage(Page(toolbar->GetToolByPos(place)->GetId()));
}

void PreferencesDialog::ShowPage(Page page)
{
    pages.at(current)->Hide();
    current = page;
    // Needed because the keyboard and ShowPreferencesDialog lead here without a click on the tool.
    toolbar->ToggleTool(int(page), true);
    pages.at(current)->Show();
    pages.at(current)->RefreshPage();
    pages.at(current)->SetFocus(); // else the keys, Escape too, would go to the page that is hidden now
}

void PreferencesDialog::ShowSwitches()
{
    pages.at(current)->ShowSwitches();
}

void PreferencesDialog::CommitPage(std::optional<Page> next)
{
    // The save comes before Check, so the settings are stored even while Check has a box open. An
    // empty `next` differs from every page, so Check runs then.
    pages.at(current)->Commit();
    Preferences::GetInstance().Save();
    if (next != current)
        pages.at(current)->Check();
}

bool PreferencesDialog::IsRunning() const
{
    // Only direct children are searched, so a box must have the dialog as its parent to be found.
    return IsModal() || std::any_of(GetChildren().begin(), GetChildren().end(), [](const wxWindow* child) {
               const auto* box = dynamic_cast<const wxDialog*>(child);
               return box && box->IsModal();
           });
}

void ShowPreferencesDialog(wxWindow* parent, PreferencesDialog::Page page)
{
    wxWeakRef<PreferencesDialog>& dialog = PreferencesDialog::instance;
    if (dialog && dialog->IsShown()) // a box may lead here while somebody is typing
        dialog->CommitPage(page);
    if (dialog && dialog->IsRunning())
        return dialog->ShowPage(page);
    // Somebody may be typing an account there. A minimised one can't be sized, and would not be seen.
    const bool isInUse = dialog && dialog->IsShown() && !dialog->IsIconized();
    if (dialog && dialog->GetParent() != parent && !isInUse) {
        dialog->Hide();
        dialog->Destroy();
        // Destroy deletes a top-level window only later, so the reference would still point to the
        // old dialog and no new one would be made below.
        dialog.Release();
    }
    if (!dialog)
        dialog = new PreferencesDialog(parent, page);
    dialog->ShowPage(page);
    dialog->Centre();
    if (page == PreferencesDialog::Page::Connection) {
        // It may be open without being modal, so it is hidden first. ShowModal returns only when
        // the dialog ends, so the caller waits here.
        dialog->Hide();
        dialog->ShowModal();
    } else {
        dialog->Show();
        dialog->Raise();
    }
}
