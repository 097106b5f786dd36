#pragma once

#include <functional>

class VideoOutput;

/// What the preferences dialog needs of the windows that it does not know. The program fills it in at
/// start-up.
struct PreferencesHost {
    std::function<void()> showScriptLog = [] {};
    std::function<void()> onVideoOutput = [] {}; ///< it was started or stopped, or has another mode
    std::function<void()> onPasswordsDeleted = [] {};
    VideoOutput* videoOutput = nullptr; ///< null: there is no card
};

inline PreferencesHost preferencesHost;
