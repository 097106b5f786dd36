// What the user's settings say about the watermarks of the SafeStream service.
#pragma once

#include <string>

constexpr int customWatermarkPreset = 3; ///< the user's own template; those below come with the program

/// The template of a preset, with "CUSTOMTEXT" still in it. Empty for an unknown one, or when it can't be
/// read.
std::string GetSafeStreamConfigText(int preset);

bool IsSafeStreamEnabled(); ///< the user has accepted the service's terms
