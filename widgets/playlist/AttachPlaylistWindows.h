// This folder has the windows that list and arrange the session's media: the media manager (PlayListViewer),
// the compact playlist (MinimalPlayListView), and the dialogs for sequences and for comparing.
//
// They show and ask. PlaylistCommands.h does what the user chooses. What needs no window is worked out in
// PlaylistRows.h, RowTexts.h, MenuStates.h, TransferPlans.h and Sequences.h.
#pragma once

#include <functional>

class SessionFrame;
class wxWindow;

/// Adds the two playlist windows, and the commands for two compared items.
void AttachPlaylistWindows(SessionFrame& frame);

/// Shows the preferences of file transfers over that window. The program sets it at start-up.
inline std::function<void(wxWindow* parent)> configureAccounts;
