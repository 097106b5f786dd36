#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

/// Reads a regular file in pieces. Anything else counts as unreadable: a named pipe would block.
class FileReader
{
public:
    explicit FileReader(const std::string& path);
    ~FileReader();
    FileReader(const FileReader&) = delete;
    FileReader& operator=(const FileReader&) = delete;

    bool IsOpen() const { return file >= 0; }
    int64_t GetSize() const { return size; } ///< when it was opened

    /// The next piece, at most `limit` bytes and shorter only at the end of the file; valid until the next
    /// call. Empty at the end and after an error.
    std::string_view Read(size_t limit = size_t(1) << 20);
    bool Seek(int64_t position);
    bool HasFailed() const { return failed; }

private:
    int file = -1;
    int64_t size = 0;
    bool failed = false;
    std::string buffer;
};
