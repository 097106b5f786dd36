/*
 * Writes new content to a randomly named sibling and renames that over the target. The constructor
 * opens the sibling, Write appends to it and Finish puts it in place. A failure is remembered and
 * makes the later steps refuse, so a caller may check Finish alone.
 */
#include "common/foundations/FileReplacement.h"

#include "common/foundations/Files.h"
#include "common/foundations/Text.h"

#include <cerrno>
#include <cstdio>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

FileReplacement::FileReplacement(const std::string& path, unsigned mode) : target(path)
{
    struct stat old;
    const bool exists = stat(path.c_str(), &old) == 0;
    if (path.empty() || (exists && !S_ISREG(old.st_mode))) {
        failed = true;
        return;
    }
    if (exists)
        target = GetRealPath(path); // a link stays, its target changes
    const size_t separator = target.rfind('/');
    const std::string folder = separator == std::string::npos ? "" : target.substr(0, separator + 1);
    // In the target's own folder, since rename can't cross file systems: "a/b.txt" gives "a/", a
    // bare name the current folder.
    sibling = folder + ".quorvane-" + RandomAlphanumericString(12);
    // O_EXCL refuses a name that is taken, even by a link, so no other file is overwritten.
    file = open(sibling.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode);
    if (file < 0) {
        failed = true;
        return;
    }
    if (exists && mode != 0600) {
        // The group first, since that takes special bits away. Not everybody may keep it.
        const bool sameGroup = fchown(file, static_cast<uid_t>(-1), old.st_gid) == 0;
        // Without the old group the set-ID and sticky bits go: 02775 becomes 0775.
        const mode_t kept = old.st_mode & (sameGroup ? 07777 : 0777);
        failed = fchmod(file, kept) != 0;
    }
}

FileReplacement::~FileReplacement()
{
    if (file >= 0) {
        close(file);
        unlink(sibling.c_str());
    }
}

bool FileReplacement::Write(std::string_view data)
{
    while (!failed && !data.empty()) {
        const ssize_t count = write(file, data.data(), data.size());
        if (count >= 0)
            data.remove_prefix(static_cast<size_t>(count));
        else if (errno != EINTR)
            failed = true;
    }
    return !failed;
}

bool FileReplacement::Finish()
{
    if (failed || file < 0)
        return false;
    // Some file systems of servers know no syncing; that alone is no failure.
    const bool synced = fsync(file) == 0 || errno == EINVAL || errno == ENOTSUP;
    const bool closed = close(file) == 0;
    // Keeps the destructor from closing and unlinking again; another Finish gives false.
    file = -1;
    if (synced && closed && std::rename(sibling.c_str(), target.c_str()) == 0)
        return true;
    unlink(sibling.c_str());
    failed = true;
    return false;
}
