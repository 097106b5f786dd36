#include "widgets/media/PictureMemory.h"

#include "common/foundations/Files.h"

extern "C" {
#include <libavcodec/avcodec.h>
}

#include <algorithm>
#include <cstdlib>
#include <malloc.h>
#include <mutex>
#include <new>
#include <string>
#include <sys/mman.h>

constexpr int pictureBytes = 1920 * 1080;

void SetUpPictureMemory()
{
    // The memory of a picture goes back to the system when it is freed. Otherwise each decoding thread's heap
    // keeps some frames' worth of it for good.
    mallopt(M_MMAP_THRESHOLD, pictureBytes);
    // The packets of a film are smaller. Each one is read into the memory of the one before, since fresh
    // pages cost more than reading the packet does. Only the large ones are moved on (MoveToOwnPages).
    mallopt(M_TRIM_THRESHOLD, 4 << 20);
    // Each heap keeps free memory of its own. Left to itself, the library makes one for nearly every thread.
    mallopt(M_ARENA_MAX, 8);
}

void MoveToOwnPages(AVPacket& packet)
{
    constexpr int large = 256 << 10;
    if (packet.size < large || packet.size >= pictureBytes) // still larger ones have them already
        return;
    const size_t size = static_cast<size_t>(packet.size) + AV_INPUT_BUFFER_PADDING_SIZE;
    // All pages come together: one by one they would make a jump in the film a fifth longer.
    constexpr int kind = MAP_PRIVATE | MAP_ANONYMOUS | MAP_POPULATE;
    void* const pages = mmap(nullptr, size, PROT_READ | PROT_WRITE, kind, -1, 0);
    if (pages == MAP_FAILED)
        return;
    auto* const data = static_cast<uint8_t*>(pages);
    const auto release = [](void* owner, uint8_t* start) { munmap(start, reinterpret_cast<size_t>(owner)); };
    AVBufferRef* const buffer = av_buffer_create(data, size, release, reinterpret_cast<void*>(size), 0);
    if (!buffer) {
        munmap(pages, size);
        return;
    }
    std::copy_n(packet.data, packet.size, data);
    av_buffer_unref(&packet.buf);
    packet.buf = buffer;
    packet.data = data;
}

int64_t GetFreeMemory()
{
    const std::string memory = ReadWholeFile("/proc/meminfo").value_or("");
    const std::string name = "MemAvailable:";
    const size_t place = memory.find(name);
    return place == std::string::npos ? 0 : std::atoll(memory.c_str() + place + name.size()) * 1024;
}

void GivePagesBack(const AVBufferRef& buffer)
{
    constexpr size_t page = 4096;
    void* start = buffer.data;
    size_t size = buffer.size;
    if (av_buffer_get_ref_count(&buffer) == 1 && std::align(page, page, start, size))
        madvise(start, size / page * page, MADV_DONTNEED);
}

std::shared_ptr<const AVFrame> GiveBackAfterUse(const AVFrame& picture)
{
    AVFrame* const copy = av_frame_clone(&picture);
    if (!copy)
        throw std::bad_alloc();
    return {copy, [](AVFrame* frame) {
                for (const AVBufferRef* const buffer : frame->buf) {
                    if (buffer)
                        GivePagesBack(*buffer);
                }
                av_frame_free(&frame);
            }};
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
