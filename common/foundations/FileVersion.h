#pragma once

#include <compare>
#include <cstdint>
#include <filesystem>
#include <string>

/// Differs once another version of the file has taken its place.
struct FileVersion {
    FileVersion() = default;
    explicit FileVersion(const std::string& path); ///< as it is now
    auto operator<=>(const FileVersion&) const = default;

    std::string path;
    uintmax_t size = 0;
    std::filesystem::file_time_type written;
    uint64_t number = 0; ///< the system's: stays when something else is written into the same file
};
