#pragma once

#include "common/scripts/UserScript.h"

#include <optional>
#include <string>
#include <vector>

class IBusyBox;

/// What all scripts of one event are given.
struct ScriptRun {
    enum class Session { Online, Offline };
    enum class PictureFormat { Jpeg, Png };

    std::string sessionKey;
    Session session = Session::Offline;
    std::string pdfPath;             ///< empty: none was asked for
    std::string saveFolder;          ///< empty: nothing of this session was exported yet
    std::optional<std::string> user; ///< the name of the local participant
    PictureFormat saveFormat = PictureFormat::Jpeg;
    std::optional<std::string> url; ///< the one that asked for the script
    std::string sessionXml;         ///< for the standard input

    /// What follows the script's own command, in the order that scripts rely on.
    std::vector<std::string> GetArguments() const;
};

/// Starts the scripts in their order, and tells the log. After a blocking one the user waits in the busy box
/// until it has ended, so anything may have happened by the time this returns. The text says which scripts
/// could not be started, and why; it is empty when all have been. GUI thread.
std::string RunUserScripts(const std::vector<UserScript>& scripts, const ScriptRun& run, IBusyBox& busyBox);
