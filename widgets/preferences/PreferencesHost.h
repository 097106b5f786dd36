#pragma once

#include <functional>

class VideoOutput;

/// A setting has changed that the session window has to act on at once.
enum class PreferenceChange {
    TimersAndLayout, ///< autosave, screen saver, vertical sync, classic interface
    Views,           ///< what the picture, the lists or the menus show
    Gamma,
    SaveFormat,
    DrawingsFolder,
    VideoOutput,
    PasswordsDeleted
};

/// What the preferences dialog needs of the windows that it does not know. The program fills it in at
/// start-up.
struct PreferencesHost {
    std::function<void(PreferenceChange)> changed = [](PreferenceChange) {};
    std::function<void()> showScriptLog = [] {};
    VideoOutput* videoOutput = nullptr; ///< null: there is no card
};

inline PreferencesHost preferencesHost;
