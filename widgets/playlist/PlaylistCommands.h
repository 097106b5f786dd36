// What the user can do with the items of a list, with the questions and messages that belong to it. There is
// a source file for each subject. GUI thread.
#pragma once

#include "common/operations/ITrackerMedia.h"
#include "widgets/playlist/PlaylistRows.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

class FileTransferAccount;
class SessionController;
class SessionFrame;
class SessionOperations;
class SessionState;
class wxWindow;

/// What a command works on.
struct CommandTarget {
    SessionFrame& frame;
    wxWindow* window; ///< the list's; questions stand over it
    PlaylistRows rows;

    SessionController& Controller() const;
    SessionOperations& Operations() const;
    SessionState& State() const;
};

// -- Items and groups (ItemCommands.cpp)

/// Pauses, and makes the item the current one for everybody.
void GoToMovie(const CommandTarget& target, MovieIndex movie);
/// The shown items in the order that they have after the selected ones were dragged. On line the play order
/// changes when the server sends it back.
void ApplyPlaylistOrder(const CommandTarget& target, const std::vector<MovieIndex>& shown);
enum class SortKey { Name, Status };
void SortPlaylist(const CommandTarget& target, SortKey key, bool ascending);

void RemoveSelectedFromPlaylist(const CommandTarget& target);
void RemoveSelectedFromGroup(const CommandTarget& target);
void RemoveSelected(const CommandTarget& target); ///< from the current group, if there is one
void UnlocateSelected(const CommandTarget& target);
void ShowSelectedInFolder(const CommandTarget& target);
void MarkSelectedAsUnviewed(const CommandTarget& target);

void AskAndAddGroup(const CommandTarget& target);
void RemovePlaylistGroup(const CommandTarget& target, const std::string& group);
/// Nothing when the user cancels.
std::optional<std::string> AskForName(const CommandTarget& target, const char* message);

// -- Transfers (TransferCommands.cpp)

bool DownloadMovie(const CommandTarget& target, MovieIndex movie); ///< true when a download has begun
void DownloadChosen(const CommandTarget& target);
void AddFromURL(const CommandTarget& target);
void UploadToAccount(const CommandTarget& target, const FileTransferAccount& account);
void AskAndUploadToURL(const CommandTarget& target);
/// A transfer that has ended is forgotten, and with it an item whose media nobody ever had.
void CancelOrClearTransfer(const CommandTarget& target, MovieIndex movie);

// -- Sequences (SequenceCommands.cpp)

void MakeSequence(const CommandTarget& target);
void EditSequence(const CommandTarget& target);
void ShowSequenceHandles(const CommandTarget& target);

// -- Comparing (CompareCommands.cpp). The item on the left is the first selected one.

void CompareSelectedFiles(const CommandTarget& target); ///< the current item, if it is one of them, is left
void CompareWithFileInPlaylist(const CommandTarget& target);
void CompareWithNewFile(const CommandTarget& target);
void StopCompare(
    const CommandTarget& target); ///< that of the current item, unless the selected one has its own

ITrackerMedia* FindTracker(SessionController& controller, Tracker tracker); ///< null when there is none

enum class CompareSide { Left, Right };
void SetActiveFrame(SessionFrame& frame, CompareSide side);
