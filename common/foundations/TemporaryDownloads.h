#pragma once

#include <string>
#include <vector>

/// The downloaded files that are deleted when the program ends. The list is kept in a file in the download
/// folder, so that the next start can delete what a crash has left. GUI thread.
class TemporaryDownloads
{
public:
    /// At start-up: keeps the list file in `folder` from now on and deletes what an earlier run has left, of
    /// its lines only regular files below one of the download folders.
    void Open(const std::string& folder, const std::vector<std::string>& downloadFolders);

    void Add(const std::string& path);
    void DeleteAll(); ///< the files, what a broken download left of them, and the list

private:
    void WriteList() const;

    std::string folder;
    std::vector<std::string> paths;
};
