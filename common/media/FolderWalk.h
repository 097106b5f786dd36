#pragma once

#include <functional>
#include <set>
#include <string>
#include <vector>

/// Goes through files, and through folders with everything below them. Links and shortcuts are followed; they
/// may lead in circles, so each folder is entered once. A disk's trash is left out, unless it is what was
/// given. Sequences (".ref") count as files. Any thread.
struct FolderWalk {
    std::function<bool()> isStopped;                     ///< asked before each path
    std::function<bool(const std::string&)> enterFolder; ///< false leaves it out
    std::function<void(const std::string&)> visitFile;   ///< also what cannot be read
    /// A folder that this user may not read, or anything on a disk that does not answer.
    std::function<void(const std::string&)> passFolder = [](const std::string&) {};

    void Run(const std::vector<std::string>& paths);

private:
    std::set<std::string> visited;
};
