#pragma once

#include <string>

/// When the program crashes, it leaves a report in the folder: version, system, the signal and the functions
/// that were running. Then the crash takes its usual course.
void InstallCrashHandler(const std::string& folder);
