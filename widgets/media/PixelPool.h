#pragma once

#include <atomic>
#include <cstddef>
#include <limits>
#include <memory>

struct AVBufferPool;

/// Memory for pictures of one size, used again and again: fresh memory costs the system more time than
/// decoding many pictures does. Any thread.
class PixelPool
{
public:
    /// Where somebody keeps more pictures than usual, the memory of what is dropped goes back to the system.
    explicit PixelPool(size_t size, int usual = std::numeric_limits<int>::max());
    ~PixelPool(); ///< what was given out stays valid

    /// Comes back when the last copy of the pointer is gone. Null when there is no more memory.
    std::shared_ptr<unsigned char> Get() const;

private:
    std::unique_ptr<AVBufferPool, void (*)(AVBufferPool*)> pool;
    const int usual;
    const std::shared_ptr<std::atomic<int>> used = std::make_shared<std::atomic<int>>(0);
};
