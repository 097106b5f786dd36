// What the menu bar names, in its order, and the keys of all commands.
#pragma once

#include <string>
#include <vector>

class wxKeyEvent;

struct MenuEntry {
    int command;            ///< 0: a line between two groups
    const char* label = ""; ///< with its keys after a tab
    enum Kind { Plain, Check, Submenu } kind = Plain;
    std::vector<MenuEntry> items = {}; ///< of a submenu; one without items is filled as it opens
};

/// The titles are the entries, the items their submenus.
const std::vector<MenuEntry>& GetMenus();

/// The command that a key press stands for; 0: none.
int FindShortcut(const wxKeyEvent& event);
