#pragma once

#include <string>
#include <vector>

/// The downloaded files that are deleted when the program ends. The list is also kept in a file, so that the
/// next start can delete what a crash has left. GUI thread.
///
/// Several instances of the program may run: each holds a lock on a list of its own.
class TemporaryDownloads
{
public:
    TemporaryDownloads() = default;
    ~TemporaryDownloads(); ///< leaves the files and the list
    TemporaryDownloads(const TemporaryDownloads&) = delete;
    TemporaryDownloads& operator=(const TemporaryDownloads&) = delete;

    /// At start-up: keeps the list file in `folder` from now on and deletes what an earlier run has left.
    /// Only this user may write to that folder: whatever the list names is deleted.
    void Open(const std::string& folder);

    /// A file that the program has made itself. Somebody's own copy under the name of a download that has
    /// failed must never be listed.
    void Add(const std::string& path);
    void Forget(const std::string& path); ///< the file is gone, and another may take its name
    void DeleteAll();                     ///< the files and the list

private:
    bool OpenList();
    void WriteToList(const std::string& path);

    std::string folder;
    std::vector<std::string> paths;
    std::string listPath;
    int list = -1;
};
