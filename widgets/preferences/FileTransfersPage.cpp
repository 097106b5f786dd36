/*
 * Keeps a list of stored transfer accounts beside an editor for one of them, and writes to the
 * preferences only on Save, a confirmed deletion or a newly chosen folder. Two fields hold the
 * state: with `snapshot` empty nothing is edited, with `snapshot` alone a new account is, and with
 * `edited` as well a stored one. Editing starts in BeginEditing and ends in EndEditing, which
 * rebuilds the list through RefreshPage. Row n of the list stands for preferences.accounts[n], so
 * the list must be filled again after the accounts change.
 */
#include "widgets/preferences/FileTransfersPage.h"

#include "common/preferences/Preferences.h"
#include "common/transfer/FileTransferAccount.h"
#include "widgets/controls/Fonts.h"
#include "widgets/controls/ResourceBase.h"
#include "widgets/controls/Texts.h"
#include "widgets/preferences/AccountPanel.h"
#include "widgets/preferences/StoredAccounts.h"

#include <wx/button.h>
#include <wx/listctrl.h>
#include <wx/sizer.h>
#include <wx/statbox.h>
#include <wx/stattext.h>

/// In the list's pictures.
static int GetPictureIndex(const FileTransferAccount& account)
{
    // The number is a place among the paths in SetKindPictures, so both must change together: "S3"
    // gives 3, the fourth path, and an unknown type gets 0, the generic picture.
    const std::string_view type = account.GetTypeName();
    return type == "Aspera" ? 1 : type == "Faspex" ? 2 : type == "S3" ? 3 : 0;
}

static void SetKindPictures(wxListView& list)
{
    wxVector<wxBitmapBundle> pictures;
    for (const char* path : {"../Images/GenericNetworkIcon.png", "../Images/AsperaScp.png",
                             "../Images/AsperaFaspex.png", "../Images/aws.png"})
        pictures.push_back(ResourceBase::BitmapFromResource(path));
    list.SetSmallImages(pictures);
}

FileTransfersPage::FileTransfersPage(wxWindow* dialog) : PreferencesPage(dialog)
{
    auto* row = new wxBoxSizer(wxHORIZONTAL);
    row->Add(MakeList(), wxSizerFlags().Expand().Border());
    row->Add(MakeEditor(), wxSizerFlags(1).Expand().Border());
    GetSizer()->Add(row, wxSizerFlags(1).Expand());
    folder = MakeLabel("SomeWhere");
    AddRow(*GetSizer(), {MakeLabel("Download folder:"), folder,
                         MakeButton("Choose Folder...", [this] { ChooseDownloadFolder(); })});
}

wxSizer* FileTransfersPage::MakeList()
{
    list = new wxListView(this, wxID_ANY, wxDefaultPosition, wxSize(ScaledForText(200), 200),
                          wxLC_REPORT | wxLC_NO_HEADER | wxBORDER_THEME);
    list->SetFont(MakeFont(12));
    list->AppendColumn(wxString(), wxLIST_FORMAT_LEFT, ScaledForText(195));
    SetKindPictures(*list);
    list->Bind(wxEVT_SYS_COLOUR_CHANGED, [this](wxSysColourChangedEvent& event) {
        SetKindPictures(*list);
        event.Skip();
    });
    // Later: a question must not be asked while the list is still in the middle of the click.
    list->Bind(wxEVT_LIST_ITEM_SELECTED, [this](wxListEvent& event) {
        // The row is copied now, because the event is gone by the time the call runs.
        CallAfter([this, row = event.GetIndex()] { OnAccountSelected(size_t(row)); });
    });
    list->Bind(wxEVT_LIST_KEY_DOWN, [this](wxListEvent& event) {
        if (event.GetKeyCode() == WXK_DELETE)
            CallAfter([this] { DeleteSelectedAccounts(); });
    });

    auto* buttons = new wxBoxSizer(wxHORIZONTAL);
    buttons->Add(MakePictureButton("../Images/AddIcon.png", "Add account", [this] { OnNewAccount(); }));
    buttons->Add(MakePictureButton("../Images/RemoveIcon.png", "Remove selected accounts",
                                   [this] { DeleteSelectedAccounts(); }));
    auto* column = new wxBoxSizer(wxVERTICAL);
    column->Add(list, wxSizerFlags(1).Expand());
    column->Add(buttons, wxSizerFlags().Border(wxTOP));
    return column;
}

wxSizer* FileTransfersPage::MakeEditor()
{
    auto* group = new wxStaticBoxSizer(wxVERTICAL, this, Translated("Account Settings"));
    editor = new AccountPanel(this);
    editor->edited = [this] { UpdateButtons(); };
    editor->typeChanged = [this] { FitDialog(); };
    group->Add(editor, wxSizerFlags().Border());
    cancel = MakeButton("Cancel", [this] {
        if (MayDropChanges())
            EndEditing();
    });
    save = MakeButton("Save", [this] { OnSaveAccount(); });

    auto* buttons = new wxBoxSizer(wxHORIZONTAL);
    buttons->Add(cancel, wxSizerFlags().Border(wxRIGHT));
    buttons->Add(save);
    auto* column = new wxBoxSizer(wxVERTICAL);
    column->Add(group, wxSizerFlags(1).Expand());
    column->Add(buttons, wxSizerFlags().Right().Border(wxTOP));
    return column;
}

/// An account that is being edited stays so: the user may have left the page only for a look at another.
void FileTransfersPage::Fill()
{
    Preferences& preferences = Preferences::GetInstance();
    list->DeleteAllItems();
    for (const std::shared_ptr<FileTransferAccount>& account : preferences.accounts)
        list->InsertItem(list->GetItemCount(), ToWx(account->name), GetPictureIndex(*account));
    SelectOnly(edited);
    // `*snapshot` may be read because `edited` is set only together with it. A form with changes
    // is left alone, so nothing typed is lost; an unchanged one can be read again without a
    // question.
    if (edited && *snapshot == editor->GetForm())
        Edit(edited); // its password may have been deleted on the other page
    SetPathLabel(std::string(preferences->DefaultDownloadFolder), *folder);
    UpdateButtons();
}

// -- Editing

bool FileTransfersPage::MayDropChanges()
{
    // The question comes last, so it is asked only if something is being edited and the form
    // differs from its state at the start.
    return !snapshot || *snapshot == editor->GetForm() ||
           Confirm(
               "If you continue any changes made to this account will be lost.\n\nDo you want to continue?",
               "Current account details have not been saved.", "OK", "Cancel");
}

// Fill passes `edited` itself as `account`. That works because BeginEditing takes its pointer by
// value and so holds a copy before it assigns `edited`.
void FileTransfersPage::Edit(const std::shared_ptr<FileTransferAccount>& account)
{
    AccountForm form = editor->GetForm();
    form.Reset();
    form.Read(*account, Preferences::GetInstance().credentials.passwords);
    BeginEditing(form, account);
}

// The snapshot must equal what GetForm gives back, else an untouched account would count as
// changed. UpdateButtons reads both, so it follows them.
void FileTransfersPage::BeginEditing(const AccountForm& form, std::shared_ptr<FileTransferAccount> account)
{
    editor->SetForm(form);
    snapshot = form;
    edited = std::move(account);
    UpdateButtons();
    FitDialog();
}

void FileTransfersPage::EndEditing()
{
    AccountForm form = editor->GetForm();
    form.Reset();
    editor->SetForm(form);
    // Both are cleared before RefreshPage: with `edited` still set, Fill would select the account
    // and open it again.
    snapshot.reset();
    edited.reset();
    RefreshPage();
}

void FileTransfersPage::UpdateButtons()
{
    editor->Enable(snapshot.has_value());
    cancel->Enable(snapshot.has_value());
    save->Enable(snapshot && editor->GetForm().CanSave());
}

// The list allows several selected rows, so every row is set or cleared. Null matches no account
// and clears them all.
void FileTransfersPage::SelectOnly(const std::shared_ptr<FileTransferAccount>& account)
{
    for (long row = 0; row < list->GetItemCount(); ++row)
        list->Select(row, Preferences::GetInstance().accounts.at(size_t(row)) == account);
}

void FileTransfersPage::OnAccountSelected(size_t row)
{
    Preferences& preferences = Preferences::GetInstance();
    // The call was deferred, so there may be fewer accounts than at the click. A row of -1 becomes
    // a huge size_t and ends here too.
    if (row >= preferences.accounts.size())
        return;
    const std::shared_ptr<FileTransferAccount> account = preferences.accounts[row];
    // SelectOnly can raise the selection event as well. For the account already open it ends here,
    // so the form is not read again over the user's changes.
    if (account == edited)
        return;
    // After a refusal the selection returns to the edited account, or to none if that is a new
    // one.
    if (!MayDropChanges())
        return SelectOnly(edited);
    Edit(account);
}

void FileTransfersPage::OnNewAccount()
{
    if (!MayDropChanges())
        return;
    SelectOnly(nullptr);
    AccountForm form = editor->GetForm();
    form.Reset();
    // The proposed name is part of the snapshot too, so leaving a new account untouched asks no
    // question.
    form.name = ProposeAccountName(Preferences::GetInstance());
    BeginEditing(form, nullptr);
}

/// Only the account that was opened is replaced without a question.
void FileTransfersPage::OnSaveAccount()
{
    Preferences& preferences = Preferences::GetInstance();
    const AccountForm form = editor->GetForm();
    // An account opened as "A" and saved as "A" finds itself and passes. Renamed to "B" while
    // another "B" is stored, it leads to the question. For a new account `edited` is null, so any
    // match asks.
    if (const std::shared_ptr<FileTransferAccount> other = FindAccount(preferences, form.name);
        other && other != edited) {
        if (!Confirm("Are you sure you want to overwrite this file transfer account?",
                     "Overwrite an existing  file transfer account.", "Yes", "No"))
            return;
        RemoveAccount(preferences, other);
    }
    SaveAccount(preferences, form);
    EndEditing();
}

void FileTransfersPage::DeleteSelectedAccounts()
{
    Preferences& preferences = Preferences::GetInstance();
    std::vector<std::shared_ptr<FileTransferAccount>> selected;
    // All are collected before the first removal, because rows shift: with rows 1 and 2 selected,
    // removing the first would move the second to place 1. The pointers do not depend on places.
    for (long row = list->GetFirstSelected(); row != -1; row = list->GetNextSelected(row))
        selected.push_back(preferences.accounts.at(size_t(row)));
    if (selected.empty() || !Confirm("Are you sure you want to delete the selected file transfer accounts?",
                                     "Delete file transfer accounts.", "Yes", "No"))
        return;
    for (const std::shared_ptr<FileTransferAccount>& account : selected)
        RemoveAccount(preferences, account);
    EndEditing();
}

void FileTransfersPage::ChooseDownloadFolder()
{
    Preferences& preferences = Preferences::GetInstance();
    const std::string start = preferences->DefaultDownloadFolder;
    const std::string chosen = ChooseDirectory(start);
    if (chosen.empty())
        return;
    preferences.Set(&ApplicationPreferences::DefaultDownloadFolder, chosen);
    // Only the label is updated, so the list and the editor stay as they are. The new path may be
    // longer or shorter, hence FitDialog.
    SetPathLabel(chosen, *folder);
    FitDialog();
}
