#pragma once

#include <string>

class SessionController;

/// Writes down which files the sequence with this path plays, for whoever opens it next (ReferenceFile.h).
/// Members without a file are looked for, without asking the user. False, and nothing is written, while one
/// is missing or still being downloaded. GUI thread.
bool WriteReferenceFile(SessionController& controller, const std::string& sequencePath);
