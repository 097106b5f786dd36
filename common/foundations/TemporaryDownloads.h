#pragma once

#include "common/foundations/LastingList.h"

#include <string>
#include <vector>

/// The downloaded files that are deleted when the program ends, or at the next start if this run crashes. GUI
/// thread.
class TemporaryDownloads
{
public:
    /// At start-up: keeps the list file in `folder` from now on and deletes what an earlier run has left.
    /// Only this user may write to that folder: whatever the list names is deleted.
    void Open(const std::string& folder);

    /// A file that the program has made itself. Somebody's own copy under the name of a download that has
    /// failed must never be listed.
    void Add(const std::string& path);
    void Forget(const std::string& path); ///< the file is gone, and another may take its name
    void DeleteFiles();                   ///< now; what can't be deleted yet stays in the list
    void DeleteAll();                     ///< the files and the list

private:
    std::vector<std::string> paths;
    LastingList list{"temporary-downloads"};
};
