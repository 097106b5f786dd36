#include "widgets/playlist/MenuStates.h"

#include "common/operations/Rights.h"
#include "common/session/SessionState.h"
#include "common/transfer/FileTransferAccount.h"
#include "widgets/playlist/PlaylistRows.h"
#include "widgets/playlist/TransferPlans.h"

#include <algorithm>
#include <string_view>

MenuConditions GetMenuConditions(const SessionState& state, const PlaylistRows& rows, bool isWorking)
{
    const OrderedMovieList& playList = state.playList;
    const auto any = [&](const std::vector<MovieIndex>& movies, auto test) {
        return std::ranges::any_of(movies, [&](MovieIndex movie) {
            const LockedEntry item = playList.GetLockedEntry(movie);
            return item && test(*item);
        });
    };
    using Item = const MovieListEntry&;
    const auto isLocated = [](Item item) { return !item.fullPathFileName.empty(); };
    const ViewState view = state.view.Copy();

    MenuConditions now;
    now.mayChange = MayChangePlaylist(state);
    now.isWorking = isWorking;
    now.isOffline = state.IsOffline();
    now.grouped = !playList.GetCurrentGroupName().empty();
    now.hasRows = !rows.shown.empty();
    now.selected = rows.selected.size();
    now.sequenceSelected = any(rows.selected, [](Item item) { return item.IsRefFile(); });
    now.ownFileSelected =
        any(rows.selected, [&](Item item) { return isLocated(item) && !IsProtected(item); });
    now.canUpload = any(rows.GetChosen(), [](Item item) { return !item.LacksMedia(); });
    now.canDownload = any(rows.GetChosen(), CanDownload);
    now.hasTransfers =
        !state.downloads.empty() || any(rows.shown, [](Item item) { return item.transferStream != nullptr; });
    now.linked = !playList.GetLockedEntry(state.currentMovieIndex)->linkedHash.empty();
    now.in360 = view.is360;
    now.leftActive = state.IsLeftFrameActive();
    now.compareMode = view.compareMode;
    now.opacity = view.compareOpacity;
    return now;
}

bool IsEnabled(MediaCommand command, const MenuConditions& now)
{
    const bool may = now.mayChange, mayAdd = may && !now.isWorking;
    const bool mayPick = may && !now.sequenceSelected && !now.in360;
    const bool isSingleSequence = now.selected == 1 && now.sequenceSelected;
    switch (command) {
    case Media_AddMedia:
    case Media_AddFolder:
        return mayAdd;
    case Media_AddFromServer:
        return may;
    case Media_Unlocate:
        return may && now.ownFileSelected;
    case Media_RemoveFromGroup:
        return may && now.grouped && now.selected > 0;
    case Media_RemoveFromPlaylist:
        return may && now.selected > 0;
    case Media_MakeSequence:
        return mayAdd && now.selected >= 2;
    case Media_EditSequence:
        return may && isSingleSequence;
    case Media_SequenceHandles:
        return may && now.hasRows;
    case Media_CompareSelected:
        return mayPick && now.selected == 2;
    case Media_CompareWithNewFile:
        return mayPick && mayAdd && now.selected == 1;
    case Media_CompareWithPlaylistFile:
    case Media_CompareWithShotGrid:
    case Media_CompareWithFtrack:
        return mayPick && now.selected == 1;
    case Media_StopCompare:
        return may && now.linked && now.selected > 0;
    case Media_LeftFrameActive:
    case Media_RightFrameActive:
    case Media_SideBySide:
    case Media_Opacity25:
    case Media_Opacity50:
    case Media_Opacity75:
        return may && now.linked;
    case Media_UploadTo:
        return may && now.canUpload;
    case Media_Download:
        return now.canDownload;
    case Media_ManageTransfers:
        return now.hasTransfers;
    case Media_ShowInFolder:
        return now.ownFileSelected && !isSingleSequence;
    case Media_ConfigureAccounts:
    case Media_MarkAsUnviewed:
        return true;
    }
    return false;
}

bool IsEnabled(MediaCommand command, const FileTransferAccount& account, const MenuConditions& now)
{
    const std::string_view kind = account.GetTypeName();
    const bool canBeBrowsed = kind == "FTP" || kind == "SFTP" || kind == "Aspera";
    return IsEnabled(command, now) && !now.isOffline && (command == Media_UploadTo || canBeBrowsed);
}

std::optional<bool> IsChecked(MediaCommand command, const MenuConditions& now)
{
    switch (command) {
    case Media_LeftFrameActive:
        return now.leftActive;
    case Media_RightFrameActive:
        return !now.leftActive;
    case Media_SideBySide:
        return now.compareMode == CompareMode_SideBySide;
    case Media_Opacity25:
    case Media_Opacity50:
    case Media_Opacity75:
        return now.compareMode == CompareMode_Stacked && now.opacity == GetOpacity(command);
    default:
        return std::nullopt;
    }
}

float GetOpacity(MediaCommand command)
{
    return 0.25f * static_cast<float>(command - Media_Opacity25 + 1);
}
