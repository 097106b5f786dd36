/*
 * Wraps the descriptor of a regular file and keeps the first error for good, so a caller can seek
 * and read to the end and ask HasFailed once.
 */
#include "common/foundations/FileReader.h"

#include <cerrno>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

FileReader::FileReader(const std::string& path)
{
    // Without waiting for the other end, should it be a pipe.
    const int opened = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
    struct stat status;
    if (opened >= 0 && fstat(opened, &status) == 0 && S_ISREG(status.st_mode)) {
        file = opened;
        size = status.st_size;
    } else {
        failed = true;
        if (opened >= 0)
            close(opened);
    }
}

FileReader::~FileReader()
{
    if (file >= 0)
        close(file);
}

std::string_view FileReader::Read(size_t limit)
{
    if (buffer.size() < limit)
        buffer.resize(limit);
    size_t length = 0;
    // The system may give less than asked for, or a signal may interrupt it (EINTR), so it is
    // asked again until the piece is full or the file ends.
    while (length < limit && !failed) {
        const ssize_t count = read(file, buffer.data() + length, limit - length);
        if (count == 0)
            break;
        if (count > 0)
            length += static_cast<size_t>(count);
        else if (errno != EINTR)
            failed = true;
    }
    return failed ? std::string_view() : std::string_view(buffer.data(), length);
}

bool FileReader::Seek(int64_t position)
{
    // A position beyond the end is no error; the next Read just finds nothing there.
    if (!failed && lseek(file, position, SEEK_SET) != position)
        failed = true;
    return !failed;
}
