// The server, user and key with which NIM is reached. They stand in NIM's own files in the folder ".nim" of
// the user's home, which its other programs read too.
#pragma once

#include <string>

struct NimSettings {
    std::string key;
    std::string url; ///< the server's address, ending in "/"
    std::string user;

    bool operator==(const NimSettings&) const = default;
};

NimSettings ReadNimPreferences(); ///< what is missing is empty

/// Writes only what has changed, and keeps the other lines of the files. Only this user can read the key's
/// file.
void WriteNimPreferences(const NimSettings& settings);

/// The server's address from what somebody has typed: http unless a scheme is given, and without a path.
/// Empty when there is no host.
std::string MakeNimServerUrl(const std::string& typed);
