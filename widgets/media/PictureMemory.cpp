#include "widgets/media/PictureMemory.h"

#include <malloc.h>

void SetUpPictureMemory()
{
    // The memory of a picture goes back to the system when it is freed. Otherwise each decoding thread's heap
    // keeps some frames' worth of it for good.
    mallopt(M_MMAP_THRESHOLD, 1920 * 1080);
    // The packets of a film are smaller. Each one takes the memory of the one before, since fresh pages cost
    // more than reading the packet does.
    mallopt(M_TRIM_THRESHOLD, 4 << 20);
}
