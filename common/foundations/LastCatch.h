#pragma once

#include "common/foundations/Log.h"

/// The last catch of a thread, since an exception that leaves one ends the program: does it, and logs what it
/// throws. False then.
template <class Action> bool TryAndLog(std::string_view what, Action&& action)
{
    try {
        action();
        return true;
    } catch (...) {
        LogException(what);
        return false;
    }
}
