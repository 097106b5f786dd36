#pragma once

#include <functional>
#include <mutex>
#include <string>
#include <vector>

/// Paths that the next start has to know of, should this run end before it has dealt with them. Any thread.
///
/// Several instances of the program may run: each holds a lock on a file of its own.
class LastingList
{
public:
    explicit LastingList(std::string name); ///< with which the names of the files begin
    ~LastingList();                         ///< leaves the list
    LastingList(const LastingList&) = delete;
    LastingList& operator=(const LastingList&) = delete;

    /// At start-up: keeps the list in `folder` from now on, and gives `take` each path that an earlier run
    /// has left. Only this user may write to that folder.
    void Open(const std::string& folder, const std::function<void(const std::string& path)>& take);
    void Set(const std::vector<std::string>& paths); ///< of none, no file stays

private:
    bool OpenFile();

    const std::string name;
    std::mutex mutex;
    std::string folder; ///< empty: nothing is kept
    std::string filePath;
    int file = -1;
};
