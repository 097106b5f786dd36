#include "widgets/media/PixelPool.h"

#include "widgets/media/PictureMemory.h"

extern "C" {
#include <libavutil/buffer.h>
}

#include <cstdint>
#include <sys/mman.h>

/// Straight from the system: in the heap, pictures that stay would lie between memory that comes and goes, so
/// that none of it could be used again. Large pages cost far less than the small ones that they replace.
static AVBufferRef* Allocate(size_t size)
{
    constexpr size_t page = 4 << 10;
    constexpr size_t largePage = 2 << 20;
    const auto roundUp = [&](size_t unit) { return (size + unit - 1) / unit * unit; };
    const bool isNearlyFull = roundUp(largePage) - size < size / 16; // the last one of them
    const size_t length = roundUp(isNearlyFull ? largePage : page);
    const size_t spare = length < largePage ? 0 : largePage; // to begin where a large page can
    void* const space =
        mmap(nullptr, length + spare, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (space == MAP_FAILED)
        return nullptr;
    auto* data = static_cast<uint8_t*>(space);
    if (spare > 0) {
        const size_t before = -reinterpret_cast<uintptr_t>(space) % largePage;
        data += before;
        munmap(space, before);
        munmap(data + length, spare - before);
        madvise(data, length, MADV_HUGEPAGE); // a hint
    }
    const auto release = [](void* ownLength, uint8_t* start) {
        munmap(start, reinterpret_cast<size_t>(ownLength));
    };
    AVBufferRef* const buffer = av_buffer_create(data, size, release, reinterpret_cast<void*>(length), 0);
    if (!buffer)
        munmap(data, length);
    return buffer;
}

PixelPool::PixelPool(size_t size, int usual)
    : pool(av_buffer_pool_init(size, &Allocate), [](AVBufferPool* pool) { av_buffer_pool_uninit(&pool); }),
      usual(usual)
{
}

PixelPool::~PixelPool() = default;

std::shared_ptr<unsigned char> PixelPool::Get() const
{
    AVBufferRef* buffer = av_buffer_pool_get(pool.get());
    if (!buffer)
        return nullptr;
    ++*used;
    return {buffer->data, [buffer, used = used, usual = usual](unsigned char*) {
                if ((*used)-- > usual)
                    GivePagesBack(*buffer);
                AVBufferRef* reference = buffer;
                av_buffer_unref(&reference);
            }};
}
