// The keys of the SFTP servers met so far: a line "host port SHA-256" for each, in a file of the user's.
#pragma once

#include <string>
#include <string_view>

/// Any thread. False when the file knows another key for this host and port. An unknown server's key is
/// stored.
bool CheckHostKey(const std::string& file, const std::string& host, int port, std::string_view key);
