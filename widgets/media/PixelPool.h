#pragma once

#include <cstddef>
#include <memory>

struct AVBufferPool;

/// Memory for pictures of one size, used again and again: fresh memory costs the system more time than
/// decoding many pictures does. Any thread.
class PixelPool
{
public:
    explicit PixelPool(size_t size);
    ~PixelPool(); ///< what was given out stays valid

    /// Comes back when the last copy of the pointer is gone. Null when there is no more memory.
    std::shared_ptr<unsigned char> Get() const;

private:
    std::unique_ptr<AVBufferPool, void (*)(AVBufferPool*)> pool;
};
