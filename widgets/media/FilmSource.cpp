#include "widgets/media/FilmSource.h"

extern "C" {
#include <libavformat/avformat.h>
}

#include <algorithm>
#include <utility>

FilmSource::FilmSource(int64_t size, ReadAt readAt) : size(size), readAt(std::move(readAt))
{
    constexpr int bufferSize = 32 * 1024;
    io = avio_alloc_context(static_cast<unsigned char*>(av_malloc(bufferSize)), bufferSize, 0, this, &Read,
                            nullptr, &Seek);
}

FilmSource::~FilmSource()
{
    if (io)
        av_freep(&io->buffer);
    avio_context_free(&io);
}

int FilmSource::Read(void* self, uint8_t* buffer, int length)
{
    auto& source = *static_cast<FilmSource*>(self);
    const auto count = static_cast<int>(std::min<int64_t>(length, source.size - source.position));
    if (count <= 0)
        return AVERROR_EOF;
    if (!source.readAt(source.position, buffer, count))
        return AVERROR(EIO);
    source.position += count;
    return count;
}

int64_t FilmSource::Seek(void* self, int64_t offset, int whence)
{
    auto& source = *static_cast<FilmSource*>(self);
    if (whence & AVSEEK_SIZE)
        return source.size;
    switch (whence & ~AVSEEK_FORCE) {
    case SEEK_SET:
        break;
    case SEEK_CUR:
        offset += source.position;
        break;
    case SEEK_END:
        offset += source.size;
        break;
    default:
        return AVERROR(EINVAL);
    }
    if (offset < 0)
        return AVERROR(EINVAL);
    return source.position = offset;
}
