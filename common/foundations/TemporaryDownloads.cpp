#include "common/foundations/TemporaryDownloads.h"

#include "common/foundations/Files.h"
#include "common/foundations/Log.h"
#include "common/foundations/Text.h"

#include <algorithm>
#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace
{

constexpr const char* listName = "temporary-downloads";

/// Opens and locks a list of this user, or is -1 when it belongs to a running instance.
int LockList(const std::string& path, int flags)
{
    const int file =
        open(path.c_str(), O_RDWR | O_APPEND | O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK | flags, 0600);
    if (file < 0)
        return -1;
    struct stat opened, present;
    // Its last owner may have deleted it between the opening and the lock.
    if (flock(file, LOCK_EX | LOCK_NB) == 0 && fstat(file, &opened) == 0 && S_ISREG(opened.st_mode) &&
        opened.st_uid == geteuid() && lstat(path.c_str(), &present) == 0 && present.st_ino == opened.st_ino)
        return file;
    close(file);
    return -1;
}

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

void DeleteFile(const std::string& path)
{
    struct stat status;
    if (lstat(path.c_str(), &status) == 0 && S_ISREG(status.st_mode) && !IsBeingWritten(path))
        unlink(path.c_str());
}

} // namespace

TemporaryDownloads::~TemporaryDownloads()
{
    if (list >= 0)
        close(list);
}

void TemporaryDownloads::Open(const std::string& listFolder)
{
    folder = listFolder;
    for (const std::string& path : ListDirectory(folder)) {
        if (!GetFileNameFromPath(path).starts_with(listName))
            continue;
        const int left = LockList(path, 0);
        if (left < 0)
            continue;
        for (const std::string& line : SplitString(ReadWholeFile(path).value_or(""), '\n'))
            if (!line.empty())
                DeleteFile(line);
        unlink(path.c_str());
        close(left);
    }
}

/// The first list that no other instance holds.
bool TemporaryDownloads::OpenList()
{
    constexpr int mostInstances = 100;
    for (int number = 1; list < 0 && number <= mostInstances; ++number) {
        listPath = JoinPath(folder, listName + (number == 1 ? "" : std::to_string(number)));
        list = LockList(listPath, O_CREAT);
    }
    return list >= 0;
}

void TemporaryDownloads::Add(const std::string& path)
{
    if (path.empty() || std::find(paths.begin(), paths.end(), path) != paths.end())
        return;
    paths.push_back(path);
    WriteToList(path);
}

void TemporaryDownloads::Forget(const std::string& path)
{
    if (std::erase(paths, path) == 0 || list < 0)
        return;
    if (ftruncate(list, 0) != 0)
        LogLine("The list of temporary downloads could not be shortened");
    for (const std::string& left : paths)
        WriteToList(left);
}

void TemporaryDownloads::WriteToList(const std::string& path)
{
    if (folder.empty() || path.find('\n') != std::string::npos)
        return;
    const std::string line = path + "\n";
    if (!OpenList() || write(list, line.data(), line.size()) != static_cast<ssize_t>(line.size()))
        LogLine("The list of temporary downloads could not be written");
}

void TemporaryDownloads::DeleteAll()
{
    for (const std::string& path : paths)
        DeleteFile(path);
    paths.clear();
    if (list >= 0) {
        unlink(listPath.c_str());
        close(list);
        list = -1;
    }
}
