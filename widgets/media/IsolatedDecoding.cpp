#include "widgets/media/IsolatedDecoding.h"

#include <FreeImage.h>

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstdio>
#include <cstring>
#include <fcntl.h>
#include <fstream>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

namespace
{

/// What the child sends ahead of the pixels.
struct Head {
    FREE_IMAGE_TYPE type;
    int width;
    int height;
};

size_t CountBytes(FIBITMAP* bitmap)
{
    return size_t{FreeImage_GetPitch(bitmap)} * FreeImage_GetHeight(bitmap);
}

/// Calls read or write until all bytes are through.
template <class Call> bool Transfer(Call call, int pipe, void* memory, size_t size)
{
    for (size_t done = 0; done < size;) {
        const ssize_t count = call(pipe, static_cast<char*>(memory) + done, size - done);
        if (count > 0)
            done += static_cast<size_t>(count);
        else if (count == 0 || errno != EINTR)
            return false;
    }
    return true;
}

/// The file for the reader in the child, which ends as soon as it wants more than there is.
struct Input {
    static unsigned Read(void* buffer, unsigned size, unsigned count, fi_handle self)
    {
        Input& input = *static_cast<Input*>(self);
        const size_t bytes = size_t{size} * count;
        if (input.place > input.data.size() || bytes > input.data.size() - input.place)
            _exit(1);
        std::memcpy(buffer, input.data.data() + input.place, bytes);
        input.place += bytes;
        return count;
    }
    static int Seek(fi_handle self, long offset, int origin)
    {
        Input& input = *static_cast<Input*>(self);
        const size_t from = origin == SEEK_SET ? 0 : origin == SEEK_CUR ? input.place : input.data.size();
        input.place = from + static_cast<size_t>(offset);
        return 0;
    }
    static long Tell(fi_handle self) { return static_cast<long>(static_cast<Input*>(self)->place); }

    std::string_view data;
    size_t place = 0;
};

/// A damaged size must not take the memory of the machine. The most that a file of these formats packs into a
/// byte is 64, and a picture is held a few times while it is converted.
void LimitMemory(size_t fileSize)
{
    constexpr rlim_t basis = 256 << 20;
    constexpr rlim_t most = rlim_t{4} << 30;
    rlim_t pages = 0; // what the child has from the program
    std::ifstream("/proc/self/statm") >> pages;
    const rlim_t limit = pages * static_cast<rlim_t>(sysconf(_SC_PAGESIZE)) +
                         std::min<rlim_t>(basis + 200 * rlim_t{fileSize}, most);
    const rlimit addresses{limit, limit};
    setrlimit(RLIMIT_AS, &addresses);
}

/// A crash of the child is expected: it leaves no report, no dump and no text.
void PrepareChild(int pipe)
{
    constexpr unsigned patience = 60; // seconds
    constexpr rlimit processorSeconds{15, 15};
    for (const int signal : {SIGSEGV, SIGBUS, SIGABRT, SIGFPE, SIGILL, SIGALRM})
        std::signal(signal, SIG_DFL);
    prctl(PR_SET_DUMPABLE, 0);
    setrlimit(RLIMIT_CPU, &processorSeconds);
    alarm(patience);
    dup2(pipe, STDIN_FILENO);
    close_range(STDIN_FILENO + 1, ~0U, 0);
}

[[noreturn]] void DecodeAsChild(std::string_view data, int format, int pipe)
{
    PrepareChild(pipe);
    try {
        LimitMemory(data.size());
        Input input{data};
        FreeImageIO calls{&Input::Read, nullptr, &Input::Seek, &Input::Tell};
        const Image picture = ToDisplayable(
            Image(FreeImage_LoadFromHandle(static_cast<FREE_IMAGE_FORMAT>(format), &calls, &input)));
        if (!picture)
            _exit(1);
        Head head{FreeImage_GetImageType(picture.get()), static_cast<int>(FreeImage_GetWidth(picture.get())),
                  static_cast<int>(FreeImage_GetHeight(picture.get()))};
        if (Transfer(write, STDIN_FILENO, &head, sizeof(head)))
            Transfer(write, STDIN_FILENO, FreeImage_GetBits(picture.get()), CountBytes(picture.get()));
        _exit(0);
    } catch (...) {
        _exit(1); // the child must never return into the program
    }
}

Image Receive(int pipe)
{
    Head head{};
    if (!Transfer(read, pipe, &head, sizeof(head)) || head.width <= 0 || head.height <= 0 ||
        (head.type != FIT_BITMAP && head.type != FIT_RGBF && head.type != FIT_RGBAF))
        return {};
    Image picture(FreeImage_AllocateT(head.type, head.width, head.height, 24, FI_RGBA_RED_MASK,
                                      FI_RGBA_GREEN_MASK, FI_RGBA_BLUE_MASK));
    if (!picture || !Transfer(read, pipe, FreeImage_GetBits(picture.get()), CountBytes(picture.get())))
        return {};
    return picture;
}

} // namespace

bool NeedsIsolation(int format)
{
    return format == FIF_PSD || format == FIF_PICT;
}

Image DecodeInIsolation(std::string_view data, int format)
{
    int ends[2];
    if (pipe2(ends, O_CLOEXEC) != 0)
        return {};
    const pid_t child = fork();
    if (child == 0)
        DecodeAsChild(data, format, ends[1]);
    close(ends[1]);
    Image picture = child > 0 ? Receive(ends[0]) : nullptr;
    close(ends[0]);
    while (child > 0 && waitpid(child, nullptr, 0) < 0 && errno == EINTR) {
    }
    return picture;
}
