#pragma once

#include <cstdint>
#include <functional>

struct AVIOContext;

/// Bytes that FFmpeg reads like a file.
class FilmSource
{
public:
    /// Fills the buffer from that place on. The place and what is asked for lie inside the size. False: it
    /// cannot be read.
    using ReadAt = std::function<bool(int64_t place, uint8_t* buffer, int length)>;

    FilmSource(int64_t size, ReadAt readAt);
    ~FilmSource();
    FilmSource(const FilmSource&) = delete;
    FilmSource& operator=(const FilmSource&) = delete;

    AVIOContext* GetIo() const { return io; }

private:
    static int Read(void* self, uint8_t* buffer, int length);
    static int64_t Seek(void* self, int64_t offset, int whence);

    const int64_t size;
    const ReadAt readAt;
    int64_t position = 0;
    AVIOContext* io = nullptr;
};
