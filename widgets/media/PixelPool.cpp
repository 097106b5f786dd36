#include "widgets/media/PixelPool.h"

extern "C" {
#include <libavutil/buffer.h>
}

#include <cstdlib>
#include <sys/mman.h>

static AVBufferRef* Allocate(size_t size)
{
    constexpr size_t hugePage = 2 << 20;
    void* memory = nullptr;
    if (posix_memalign(&memory, hugePage, size) != 0)
        return nullptr;
    madvise(memory, size, MADV_HUGEPAGE); // a hint
    const auto release = [](void*, uint8_t* data) { std::free(data); };
    AVBufferRef* buffer = av_buffer_create(static_cast<uint8_t*>(memory), size, release, nullptr, 0);
    if (!buffer)
        std::free(memory);
    return buffer;
}

PixelPool::PixelPool(size_t size)
    : pool(av_buffer_pool_init(size, &Allocate), [](AVBufferPool* pool) { av_buffer_pool_uninit(&pool); })
{
}

PixelPool::~PixelPool() = default;

std::shared_ptr<unsigned char> PixelPool::Get() const
{
    AVBufferRef* buffer = av_buffer_pool_get(pool.get());
    if (!buffer)
        return nullptr;
    return {buffer->data, [buffer](unsigned char*) {
                AVBufferRef* reference = buffer;
                av_buffer_unref(&reference);
            }};
}
