#pragma once

#include <optional>

/// What menus and buttons show of a command.
struct CommandState {
    bool enabled = true;
    std::optional<bool> checked = std::nullopt; ///< of a command that switches something on and off
    const char* label = nullptr;                ///< in place of the menu's own
};
