#include "common/foundations/TemporaryDownloads.h"

#include <algorithm>
#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace
{

/// Whoever writes a download holds a lock on it. In a shared folder that may be a colleague's program.
bool IsBeingWritten(const std::string& path)
{
    const int file = open(path.c_str(), O_WRONLY | O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK);
    if (file < 0)
        return false;
    const bool isLocked = flock(file, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK;
    close(file);
    return isLocked;
}

/// False when it stays: somebody still writes it, or its disk is away.
bool DeleteFile(const std::string& path)
{
    struct stat status;
    return lstat(path.c_str(), &status) == 0 && S_ISREG(status.st_mode) && !IsBeingWritten(path) &&
           unlink(path.c_str()) == 0;
}

} // namespace

void TemporaryDownloads::Open(const std::string& folder)
{
    list.Open(folder, DeleteFile);
}

void TemporaryDownloads::Add(const std::string& path)
{
    if (path.empty() || std::ranges::find(paths, path) != paths.end())
        return;
    paths.push_back(path);
    list.Set(paths);
}

void TemporaryDownloads::Forget(const std::string& path)
{
    if (std::erase(paths, path) > 0)
        list.Set(paths);
}

void TemporaryDownloads::DeleteFiles()
{
    std::erase_if(paths, DeleteFile);
    list.Set(paths);
}

void TemporaryDownloads::DeleteAll()
{
    DeleteFiles();
    paths.clear();
    list.Set({});
}
