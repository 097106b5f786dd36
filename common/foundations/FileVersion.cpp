/*
 * Queries the file without exceptions: when it is missing, size and time are the library's error
 * values and number stays 0.
 */
#include "common/foundations/FileVersion.h"

#include <sys/stat.h>

FileVersion::FileVersion(const std::string& path) : path(path)
{
    std::error_code error;
    size = std::filesystem::file_size(path, error);
    written = std::filesystem::last_write_time(path, error);
    struct stat status {
    };
    if (stat(path.c_str(), &status) == 0)
        number = status.st_ino;
}
