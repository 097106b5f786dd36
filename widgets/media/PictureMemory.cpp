#include "widgets/media/PictureMemory.h"

#include <malloc.h>
#include <mutex>

void SetUpPictureMemory()
{
    // The memory of a picture goes back to the system when it is freed. Otherwise each decoding thread's heap
    // keeps some frames' worth of it for good.
    mallopt(M_MMAP_THRESHOLD, 1920 * 1080);
    // The packets of a film are smaller. Each one takes the memory of the one before, since fresh pages cost
    // more than reading the packet does.
    mallopt(M_TRIM_THRESHOLD, 4 << 20);
}

static std::mutex mutex;
static int users = 0;

ReusedPictureMemory::ReusedPictureMemory()
{
    const std::lock_guard lock(mutex);
    if (users++ == 0) {
        mallopt(M_MMAP_THRESHOLD, 32 << 20); // the most that the library takes
        mallopt(M_TRIM_THRESHOLD, 64 << 20);
    }
}

ReusedPictureMemory::~ReusedPictureMemory()
{
    const std::lock_guard lock(mutex);
    if (--users == 0) {
        SetUpPictureMemory();
        malloc_trim(0);
    }
}
