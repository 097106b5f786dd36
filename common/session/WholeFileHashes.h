// The SHA-1 of whole files, which takes seconds for a film. Each is remembered until its file changes, so a
// worker can compute what the GUI thread is about to need. Any thread.
#pragma once

#include <string>

std::string GetWholeFileHash(const std::string& path); ///< empty when the file cannot be read
bool IsWholeFileHashKnown(const std::string& path);    ///< getting it reads nothing
