#include "widgets/playlist/MediaMenus.h"

#include "common/operations/ITrackerMedia.h"
#include "common/operations/SessionOperations.h"
#include "common/preferences/Preferences.h"
#include "common/session/SessionState.h"
#include "common/transfer/FileTransferAccount.h"
#include "widgets/controls/Texts.h"
#include "widgets/playlist/AttachPlaylistWindows.h"
#include "widgets/playlist/PlaylistCommands.h"
#include "widgets/session/MediaWork.h"
#include "widgets/session/SessionFrame.h"
#include "widgets/transfers/RemoteFileBrowser.h"
#include "widgets/transfers/TransferManager.h"

#include <wx/control.h>
#include <wx/menu.h>

#include <algorithm>

namespace
{

using Accounts = std::vector<std::shared_ptr<FileTransferAccount>>;

/// As many of the user's accounts as the menus have ids for.
Accounts GetAccounts()
{
    Accounts accounts = Preferences::GetInstance().accounts;
    accounts.resize(std::min<size_t>(accounts.size(), Media_AddFromServer - Media_UploadTo - 1));
    return accounts;
}

ITrackerMedia* FindTrackerOf(MediaCommand command, const CommandTarget& target)
{
    return FindTracker(target.Controller(),
                       command == Media_CompareWithFtrack ? Tracker::Ftrack : Tracker::ShotGrid);
}

/// Fills menus for the session as it is now.
class MenuMaker
{
public:
    explicit MenuMaker(const CommandTarget& target)
        : target(target), now(GetMenuConditions(target.State(), target.rows, target.frame.IsWorking()))
    {
    }

    bool CanRun(MediaCommand command) const
    {
        if (command == Media_ConfigureAccounts)
            return configureAccounts != nullptr;
        const bool needsTracker = command == Media_CompareWithShotGrid || command == Media_CompareWithFtrack;
        return IsEnabled(command, now) && (!needsTracker || FindTrackerOf(command, target));
    }

    /// Without an account: the entry that asks for a URL.
    bool CanRun(MediaCommand command, const FileTransferAccount* account) const
    {
        return account ? IsEnabled(command, *account, now) : IsEnabled(command, now);
    }

    void Add(wxMenu& menu, MediaCommand command, const char* label) const
    {
        const std::optional<bool> checked = IsChecked(command, now);
        wxMenuItem* const item =
            menu.Append(command, ToWx(label), wxString(), checked ? wxITEM_CHECK : wxITEM_NORMAL);
        item->Enable(CanRun(command));
        if (checked)
            item->Check(*checked);
    }

    void AddMediaEntries(wxMenu& menu) const
    {
        Add(menu, Media_AddMedia, "Add Media");
        Add(menu, Media_AddFolder, "Add Folder");
        Add(menu, Media_Unlocate, "Unlocate");
        Add(menu, Media_RemoveFromGroup, "Remove From Group");
        Add(menu, Media_RemoveFromPlaylist, "Remove From Playlist");
        menu.AppendSeparator();

        wxMenu& sequence = AddSubmenu(menu, "Sequence");
        Add(sequence, Media_MakeSequence, "Make Sequence");
        Add(sequence, Media_EditSequence, "Edit Sequence");
        Add(sequence, Media_SequenceHandles, "Sequence Handles");
        AddCompareEntries(AddSubmenu(menu, "Compare"));
    }

    void AddTransferEntries(wxMenu& menu) const
    {
        const bool all = now.selected == 0;
        FillAccountMenu(AddSubmenu(menu, "Add From Server"), Media_AddFromServer, "Add from URL");
        FillAccountMenu(AddSubmenu(menu, all ? "Upload all" : "Upload Selected"), Media_UploadTo,
                        "Upload to URL");
        Add(menu, Media_Download, all ? "Download all" : "Download Selected");
        Add(menu, Media_ManageTransfers, "Manage Transfers");
        Add(menu, Media_ConfigureAccounts, "Configure Accounts");
    }

private:
    static wxMenu& AddSubmenu(wxMenu& menu, const char* label)
    {
        return *menu.AppendSubMenu(new wxMenu, ToWx(label))->GetSubMenu();
    }

    void AddCompareEntries(wxMenu& menu) const
    {
        Add(menu, Media_CompareSelected, "Compare Selected Files");
        Add(menu, Media_CompareWithPlaylistFile, "Compare With File In Playlist");
        Add(menu, Media_CompareWithNewFile, "Compare With New File");
        Add(menu, Media_CompareWithShotGrid, "Compare With ShotGrid Version");
        Add(menu, Media_CompareWithFtrack, "Compare With ftrack Version");
        menu.AppendSeparator();
        Add(menu, Media_StopCompare, "Stop Compare");
        menu.AppendSeparator();
        Add(menu, Media_LeftFrameActive, "Set Left Frame Active");
        Add(menu, Media_RightFrameActive, "Set Right Frame Active");
        menu.AppendSeparator();
        Add(menu, Media_SideBySide, "View Side By Side");
        wxMenu& stacked = AddSubmenu(menu, "View Stacked");
        Add(stacked, Media_Opacity25, "25% Opacity");
        Add(stacked, Media_Opacity50, "50% Opacity");
        Add(stacked, Media_Opacity75, "75% Opacity");
    }

    void FillAccountMenu(wxMenu& menu, MediaCommand first, const char* urlLabel) const
    {
        int id = first;
        for (const std::shared_ptr<FileTransferAccount>& account : GetAccounts()) {
            const std::string name = account->name.empty() ? account->GetTypeName() : account->name;
            menu.Append(id++, wxControl::EscapeMnemonics(ToWx(name)))->Enable(CanRun(first, account.get()));
        }
        menu.Append(id, ToWx(urlLabel))->Enable(CanRun(first, nullptr));
    }

    const CommandTarget& target;
    const MenuConditions now;
};

void RunAccountCommand(int id, const CommandTarget& target)
{
    const MediaCommand command = id < Media_AddFromServer ? Media_UploadTo : Media_AddFromServer;
    const Accounts accounts = GetAccounts();
    const size_t place = static_cast<size_t>(id - command);
    const FileTransferAccount* const account = place < accounts.size() ? accounts[place].get() : nullptr;
    if (!MenuMaker(target).CanRun(command, account))
        return;

    if (command == Media_UploadTo && account)
        UploadToAccount(target, *account);
    else if (command == Media_UploadTo)
        AskAndUploadToURL(target);
    else if (account)
        ShowRemoteFileBrowser(target.window, target.frame.GetSessionController(), *account);
    else
        AddFromURL(target);
}

/// Without a default, so that the compiler tells of a command that does nothing.
void Run(MediaCommand command, const CommandTarget& target)
{
    switch (command) {
    case Media_AddMedia:
        return AskAndAddMedia(target.frame, target.window);
    case Media_AddFolder:
        return AskAndAddFolder(target.frame, target.window);
    case Media_Unlocate:
        return UnlocateSelected(target);
    case Media_RemoveFromGroup:
        return RemoveSelectedFromGroup(target);
    case Media_RemoveFromPlaylist:
        return RemoveSelectedFromPlaylist(target);
    case Media_Download:
        return DownloadChosen(target);
    case Media_ManageTransfers:
        return ShowTransferManager(target.window, target.frame.GetSessionController());
    case Media_ConfigureAccounts:
        return configureAccounts(target.window);
    case Media_ShowInFolder:
        return ShowSelectedInFolder(target);
    case Media_MarkAsUnviewed:
        return MarkSelectedAsUnviewed(target);
    case Media_MakeSequence:
        return MakeSequence(target);
    case Media_SequenceHandles:
        return ShowSequenceHandles(target);
    case Media_EditSequence:
        return EditSequence(target);
    case Media_CompareSelected:
        return CompareSelectedFiles(target);
    case Media_CompareWithPlaylistFile:
        return CompareWithFileInPlaylist(target);
    case Media_CompareWithNewFile:
        return CompareWithNewFile(target);
    case Media_CompareWithShotGrid:
    case Media_CompareWithFtrack:
        return FindTrackerOf(command, target)->ChooseForCompare(target.rows.selected.front());
    case Media_StopCompare:
        return StopCompare(target);
    case Media_LeftFrameActive:
        return SetActiveFrame(target.frame, CompareSide::Left);
    case Media_RightFrameActive:
        return SetActiveFrame(target.frame, CompareSide::Right);
    case Media_SideBySide:
        return target.Operations().SetCompareMode(CompareMode_SideBySide,
                                                  target.State().view.Copy().compareOpacity);
    case Media_Opacity25:
    case Media_Opacity50:
    case Media_Opacity75:
        return target.Operations().SetCompareMode(CompareMode_Stacked, GetOpacity(command));
    case Media_UploadTo:
    case Media_AddFromServer:
        return; // they go with the number of an account, and are run with it
    }
}

} // namespace

void FillMediaMenu(wxMenu& menu, MediaMenu kind, const CommandTarget& target)
{
    const MenuMaker maker(target);
    if (kind != MediaMenu::Transfers)
        maker.AddMediaEntries(menu);
    if (kind == MediaMenu::Rows)
        menu.AppendSeparator();
    if (kind != MediaMenu::ManageMedia)
        maker.AddTransferEntries(menu);
    if (kind == MediaMenu::Rows) {
        menu.AppendSeparator();
        maker.Add(menu, Media_ShowInFolder, "Show in Folder");
        maker.Add(menu, Media_MarkAsUnviewed, "Mark as Unviewed");
    }
}

void RunMediaCommand(int id, const CommandTarget& target)
{
    if (id < Media_UploadTo || id > Media_Opacity75)
        return;
    if (id < Media_AddMedia)
        RunAccountCommand(id, target);
    else if (const auto command = static_cast<MediaCommand>(id); MenuMaker(target).CanRun(command))
        Run(command, target);
}
