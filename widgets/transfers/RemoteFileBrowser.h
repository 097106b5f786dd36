#pragma once

#include "common/operations/SessionControllerContainer.h"
#include "common/transfer/IRemoteBrowser.h"
#include "widgets/boxes/QuorvaneDialog.h"
#include "widgets/transfers/BrowseHistory.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

class FileTransferAccount;
class wxListView;
class wxTextCtrl;

/// Walks through the folders of an account's server. Files that the user picks are downloaded into the
/// session; they can also be deleted there.
class RemoteFileBrowser : public QuorvaneDialog, private SessionControllerContainer
{
public:
    /// Works on a copy of the account, and begins to list its folder.
    RemoteFileBrowser(wxWindow* parent, const std::shared_ptr<SessionController>& controller,
                      const FileTransferAccount& account);
    ~RemoteFileBrowser() override;

private:
    wxSizer* MakeTopRow();
    void MakeList();
    wxSizer* MakeBottomRow();
    wxButton* Connect(wxButton* button, std::function<void()> action);

    void GoTo(const URL& folder);
    void OpenEntry(const RemoteFileEntry& entry);
    void SettleLink();
    void GoToTypedPath();
    void StartListing(const URL& folder, const std::vector<std::string>& namesToDelete = {});
    void ShowStatus();
    void FillList();
    void UpdateControls();
    bool IsBusy() const;

    std::vector<std::string> GetSelectedFiles() const;
    void OnBrowse();
    void OnItemActivated(long row);
    void OnDelete();
    void AddFiles(const std::vector<std::string>& names);

    const std::shared_ptr<FileTransferAccount> account; ///< its URL is the shown folder
    BrowseHistory history;
    std::shared_ptr<IRemoteBrowser> browser; ///< a new one for every listing
    std::vector<RemoteFileEntry> entries;    ///< as the rows show them
    URL openedLink;                          ///< as a file, while it is listed as a folder

    wxButton *back = nullptr, *forward = nullptr, *browse = nullptr, *remove = nullptr, *download = nullptr;
    wxTextCtrl* path = nullptr;
    wxListView* list = nullptr;
    wxStaticText* status = nullptr;
    std::shared_ptr<void> connection;
};

/// Runs the dialog.
void ShowRemoteFileBrowser(wxWindow* parent, const std::shared_ptr<SessionController>& controller,
                           const FileTransferAccount& account);
