#pragma once

#include "widgets/preferences/AccountForm.h"
#include "widgets/preferences/PreferencesPage.h"

#include <memory>
#include <optional>

class AccountPanel;
class wxListView;

/// The list of the user's transfer accounts, the editor for one of them, and the download folder.
class FileTransfersPage : public PreferencesPage
{
public:
    explicit FileTransfersPage(wxWindow* dialog);

private:
    wxSizer* MakeList();
    wxSizer* MakeEditor();
    void Fill() override;

    bool MayDropChanges();
    void Edit(const std::shared_ptr<FileTransferAccount>& account);
    void BeginEditing(const AccountForm& form, std::shared_ptr<FileTransferAccount> account);
    void EndEditing();
    void UpdateButtons();

    void SelectOnly(const std::shared_ptr<FileTransferAccount>& account);
    void OnAccountSelected(size_t row);
    void OnNewAccount();
    void DeleteSelectedAccounts();
    void OnSaveAccount();
    void ChooseDownloadFolder();

    wxListView* list;
    AccountPanel* editor;
    wxButton *cancel, *save;
    wxStaticText* folder;
    std::optional<AccountForm> snapshot; ///< the form when editing began; nothing while none is edited
    std::shared_ptr<FileTransferAccount> edited; ///< null for a new account
};
