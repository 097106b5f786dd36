#pragma once

#include <map>
#include <mutex>
#include <string>

/// Where this computer has the disks that the others share with it. Each computer may have its own path to
/// the same disk: "/mnt/films" here is "P:" or "/Volumes/films" there. Known from the files that were found.
///
/// Any thread.
class DiskPaths
{
public:
    /// The file has one path there and another one here. That says nothing of the disk when not even the
    /// names of their folders are the same: it may be a copy among others.
    void Learn(const std::string& there, const std::string& here);
    /// The path here, whether or not a file lies there; empty: nothing is known of its disk.
    std::string Find(const std::string& there) const;

private:
    mutable std::mutex mutex;
    std::map<std::string, std::string> folders; ///< by those there; below them everything has the same names
};
