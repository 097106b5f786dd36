#include "common/foundations/FolderTurn.h"

#include "common/foundations/Deadline.h"

#include <cerrno>
#include <chrono>
#include <thread>

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

FolderTurn::FolderTurn(const std::string& path)
    : folder(open(path.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC))
{
    const Deadline deadline(std::chrono::seconds(1));
    while (folder >= 0 && flock(folder, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK && !deadline.IsOver())
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
}

FolderTurn::~FolderTurn()
{
    if (folder >= 0)
        close(folder);
}
