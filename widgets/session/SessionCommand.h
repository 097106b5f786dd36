// The commands of the session window. Menus, shortcuts and buttons all go by the same entry: what it says of
// itself enables them, and what it runs is what they do.
#pragma once

#include "widgets/controls/CommandId.h"
#include "widgets/controls/CommandState.h"

#include <functional>

struct SessionCommand {
    /// Asked often, so it only looks at the session. Empty: always enabled.
    std::function<CommandState()> state;
    std::function<void()> run; ///< only called while it is enabled
};
