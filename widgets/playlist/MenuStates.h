// The entries of the media manager's menus, and when each can be chosen. No windows; GUI thread.
#pragma once

#include "common/session/CompareMode.h"

#include <cstddef>
#include <optional>

class FileTransferAccount;
class SessionState;
struct PlaylistRows;

enum MediaCommand {
    /// Plus the place of an account among the user's. The number after the last account asks for a URL.
    Media_UploadTo = 16000,
    Media_AddFromServer = 16050, ///< counted in the same way

    Media_AddMedia = 16150,
    Media_AddFolder = 16151,
    Media_Unlocate = 16154,
    Media_RemoveFromGroup = 16155,
    Media_RemoveFromPlaylist = 16156,
    Media_Download = 16157,
    Media_ManageTransfers = 16158,
    Media_ConfigureAccounts = 16159,
    Media_ShowInFolder = 16160,
    Media_MarkAsUnviewed = 16161,
    Media_MakeSequence = 16162,
    Media_SequenceHandles = 16163,
    Media_EditSequence = 16164,
    Media_CompareSelected = 16165,
    Media_CompareWithPlaylistFile = 16166,
    Media_CompareWithNewFile = 16167,
    Media_CompareWithShotGrid = 16168,
    Media_CompareWithFtrack = 16169,
    Media_StopCompare = 16170,
    Media_LeftFrameActive = 16171,
    Media_RightFrameActive = 16172,
    Media_SideBySide = 16173,
    Media_Opacity25 = 16174,
    Media_Opacity50 = 16175,
    Media_Opacity75 = 16176,
};

/// All that the menus depend on.
struct MenuConditions {
    bool mayChange = false;
    bool isWorking = false; ///< media is being added or located, so no more can be
    bool isOffline = false;
    bool grouped = false;
    bool hasRows = false;
    size_t selected = 0;
    bool sequenceSelected = false;
    bool ownFileSelected = false; ///< a located item that is not the program's own
    bool canUpload = false, canDownload = false, hasTransfers = false;
    bool linked = false; ///< the current item is compared with another one
    bool in360 = false;
    bool leftActive = true;
    CompareMode compareMode = CompareMode_SideBySide;
    float opacity = 0.5f;
};

MenuConditions GetMenuConditions(const SessionState& state, const PlaylistRows& rows, bool isWorking);

/// For Media_UploadTo and Media_AddFromServer: the entry that asks for a URL.
bool IsEnabled(MediaCommand command, const MenuConditions& now);
/// The entry of an account below Media_UploadTo or Media_AddFromServer.
bool IsEnabled(MediaCommand command, const FileTransferAccount& account, const MenuConditions& now);
/// Nothing for an entry without a check mark.
std::optional<bool> IsChecked(MediaCommand command, const MenuConditions& now);

float GetOpacity(MediaCommand command); ///< of Media_Opacity25 to Media_Opacity75
