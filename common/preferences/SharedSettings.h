#pragma once

#include "common/preferences/IPreferencesStore.h"

#include <utility>

/// Several copies of the program may run with one settings file. What another one has changed there stays,
/// unless this one has changed it too. The lists of scripts, accounts and saved passwords are merged
/// entry by entry.
class SharedSettings
{
public:
    /// `read`: the file at the start. `own`: what this copy would have written then.
    SharedSettings(PreferenceTexts read, PreferenceTexts own) : seen(std::move(read)), last(std::move(own)) {}

    bool Write(IPreferencesStore& store, const PreferenceTexts& own);

private:
    PreferenceTexts seen; ///< the file as it would be without the other copies
    PreferenceTexts last; ///< this copy's settings when they were written last
};
