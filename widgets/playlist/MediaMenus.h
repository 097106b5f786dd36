// The three menus of the media manager. They are made anew each time they open.
#pragma once

#include "widgets/playlist/MenuStates.h"

class wxMenu;
struct CommandTarget;

enum class MediaMenu {
    ManageMedia,
    Transfers,
    Rows, ///< the entries of both others, and two more
};

void FillMediaMenu(wxMenu& menu, MediaMenu kind, const CommandTarget& target);

/// Runs the entry with that id, unless the session has changed so that it can no longer be chosen.
void RunMediaCommand(int id, const CommandTarget& target);
