// The SHA-1 of whole files, which takes seconds for a film. Each is remembered until its file changes.
// Any thread.
#pragma once

#include <string>

/// Empty when the file cannot be read, and as soon as the caller's Worker is stopped or the program ends.
/// `givesWay`: nobody waits for it, so it takes longer while a film plays (FilmsFirst.h).
std::string GetWholeFileHash(const std::string& path, bool givesWay = false);
