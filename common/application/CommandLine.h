#pragma once

#include <ostream>
#include <string>
#include <utility>
#include <vector>

class Preferences;

/// What the program was started with.
struct CommandLine {
    std::string username, password;
    std::string join;                                            ///< session key
    std::string server;                                          ///< host
    std::vector<std::string> add;                                ///< media and folders; paths are absolute
    std::string open;                                            ///< session file
    bool isFileAlone = false;                                    ///< somebody has double-clicked on it
    std::vector<std::pair<std::string, std::string>> addScripts; ///< name and command
    int scriptEvent = 0; ///< what triggers the added scripts; 0: only the menu or a URI
    std::vector<std::string> removeScripts;
    std::string uri; ///< stands alone

    /// Somebody is to be logged in.
    bool HasLogin() const { return !join.empty() || !password.empty(); }

    static constexpr int GoOn = -1;

    /// Reads the arguments, overwrites a password among them, since other users can list them, and tells what
    /// is wrong. GoOn, or the exit code to end with at once.
    int Parse(int argc, char** argv, std::ostream& output, std::ostream& errors);

    /// Scripts and servers, which are kept like everything that is set in the preferences dialog. Does not
    /// save.
    void ApplyTo(Preferences& preferences) const;
};
