#pragma once

#include "common/preferences/IPreferencesStore.h"

#include <functional>
#include <string>

/// The settings in a text file of the toolkit's format. One for all users of the computer may stand beside
/// it: its values hold where the user has none, and it is never written.
class PreferencesStore : public IPreferencesStore
{
public:
    /// Without paths: the file "settings" in the user's and in the system's folder for settings.
    explicit PreferencesStore(std::string userFile = "", std::string systemFile = "");

    PreferenceTexts Read() override;
    bool Write(const PreferenceTexts& texts) override;

    std::function<void()> writeFailed; ///< called on the GUI thread; set it before anything is written

private:
    bool WriteUserFile(const PreferenceTexts& texts) const;

    std::string userFile;
    const std::string systemFile;
    PreferenceTexts systemTexts;
    bool isUnreadable = false; ///< the user's file is there, and the last reading has failed
    bool hasUserTexts = false; ///< it has held something since this object was made
};
