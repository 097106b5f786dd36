#include "common/foundations/LastingList.h"

#include "common/foundations/Files.h"
#include "common/foundations/Log.h"
#include "common/foundations/Text.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

/// Opens and locks a list of this user, or is -1 when it belongs to a running instance.
static int LockFile(const std::string& path, int flags)
{
    const int file = open(path.c_str(), O_RDWR | O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK | flags, 0600);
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

LastingList::LastingList(std::string name) : name(std::move(name)) {}

LastingList::~LastingList()
{
    if (file >= 0)
        close(file);
}

void LastingList::Open(const std::string& listFolder,
                       const std::function<void(const std::string& path)>& take)
{
    const std::lock_guard lock(mutex);
    folder = listFolder;
    for (const std::string& path : ListDirectory(folder)) {
        if (!GetFileNameFromPath(path).starts_with(name))
            continue;
        const int left = LockFile(path, 0);
        if (left < 0)
            continue;
        for (const std::string& line : SplitString(ReadWholeFile(path).value_or(""), '\n'))
            if (!line.empty())
                take(line);
        unlink(path.c_str());
        close(left);
    }
}

/// The first one that no other instance holds.
bool LastingList::OpenFile()
{
    constexpr int mostInstances = 100;
    for (int number = 1; file < 0 && number <= mostInstances; ++number) {
        filePath = JoinPath(folder, name + (number == 1 ? "" : std::to_string(number)));
        file = LockFile(filePath, O_CREAT);
    }
    return file >= 0;
}

void LastingList::Set(const std::vector<std::string>& paths)
{
    const std::lock_guard lock(mutex);
    std::string text;
    for (const std::string& path : paths)
        if (path.find('\n') == path.npos)
            text += path + "\n";
    if (text.empty() && file >= 0) {
        unlink(filePath.c_str());
        close(std::exchange(file, -1));
    }
    if (text.empty() || folder.empty())
        return;
    // It is cut last, so that a crash meanwhile finds more than it needs and not less.
    const auto size = static_cast<ssize_t>(text.size());
    if (!OpenFile() || pwrite(file, text.data(), text.size(), 0) != size || ftruncate(file, size) != 0)
        LogLine("The list " + name + " could not be written");
}
