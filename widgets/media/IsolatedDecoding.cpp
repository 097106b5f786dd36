#include "widgets/media/IsolatedDecoding.h"

#include <FreeImage.h>

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstdio>
#include <cstring>
#include <fcntl.h>
#include <fstream>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

namespace
{

/// What the child sends ahead of the pixels.
struct Head {
    FREE_IMAGE_FORMAT format;
    FREE_IMAGE_TYPE type;
    int width;
    int height;
};

size_t CountBytes(FIBITMAP* bitmap)
{
    return size_t{FreeImage_GetPitch(bitmap)} * FreeImage_GetHeight(bitmap);
}

/// Calls read or write until all bytes are through.
template <class Call> bool Transfer(Call call, int file, void* memory, size_t size)
{
    for (size_t done = 0; done < size;) {
        const ssize_t count = call(file, static_cast<char*>(memory) + done, size - done);
        if (count > 0)
            done += static_cast<size_t>(count);
        else if (count == 0 || errno != EINTR)
            return false;
    }
    return true;
}

/// The file for the reader in the child.
struct Input {
    static unsigned Read(void* buffer, unsigned size, unsigned count, fi_handle self)
    {
        Input& input = *static_cast<Input*>(self);
        const size_t left = input.data.size() - std::min(input.place, input.data.size());
        const size_t wanted = size_t{size} * count;
        // Who fills a buffer gets what is left. A field or row that is missing is the end: many readers don't
        // look, and work on with what the memory happens to hold. Others ask for the last bytes for ever.
        const size_t patience = 4 * input.data.size() + 1000;
        if (input.isStrict && ((wanted > left && size > 1) || ++input.reads > patience))
            _exit(1);
        count = size > 0 ? static_cast<unsigned>(std::min<size_t>(count, left / size)) : 0;
        if (count > 0)
            std::memcpy(buffer, input.data.data() + input.place, size_t{size} * count);
        input.place += size_t{size} * count;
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
    bool isStrict = false;
    size_t reads = 0;
};

/// A damaged size must not take the memory of the machine. Hardly a file packs more than some hundred into a
/// byte, and a picture is held a few times while it is converted.
void LimitMemory(size_t fileSize)
{
    constexpr rlim_t basis = rlim_t{1} << 30;
    constexpr rlim_t most = rlim_t{4} << 30;
    rlim_t pages = 0; // what the child has from the program
    std::ifstream("/proc/self/statm") >> pages;
    const rlim_t limit = pages * static_cast<rlim_t>(sysconf(_SC_PAGESIZE)) +
                         std::min<rlim_t>(basis + 2000 * rlim_t{fileSize}, most);
    const rlimit addresses{limit, limit};
    setrlimit(RLIMIT_AS, &addresses);
}

/// A crash of the child is expected: it leaves no report, no dump and no text.
void PrepareChild(int result)
{
    constexpr unsigned patience = 60; // seconds
    constexpr rlimit processorSeconds{30, 30};
    for (const int signal : {SIGSEGV, SIGBUS, SIGABRT, SIGFPE, SIGILL, SIGALRM})
        std::signal(signal, SIG_DFL);
    prctl(PR_SET_DUMPABLE, 0);
    setrlimit(RLIMIT_CPU, &processorSeconds);
    alarm(patience);
    dup2(result, STDIN_FILENO);
    close_range(STDIN_FILENO + 1, ~0U, 0);
}

/// The header's size is asked for first, where the format's reader can tell it alone.
Image Load(Input& input, FREE_IMAGE_FORMAT format)
{
    FreeImageIO calls{&Input::Read, nullptr, &Input::Seek, &Input::Tell};
    input.isStrict = format != FIF_RAW; // cameras' files are searched for what may follow
    if (FreeImage_FIFSupportsNoPixels(format)) {
        const Image header(FreeImage_LoadFromHandle(format, &calls, &input, FIF_LOAD_NOPIXELS));
        if (!header || !IsSaneSize(FreeImage_GetWidth(header.get()), FreeImage_GetHeight(header.get())))
            return {};
        input.place = 0;
        input.reads = 0;
    }
    return ToDisplayable(Image(FreeImage_LoadFromHandle(format, &calls, &input)));
}

[[noreturn]] void DecodeAsChild(std::string_view data, int knownFormat, int result)
{
    PrepareChild(result);
    try {
        LimitMemory(data.size());
        Input input{data};
        FreeImageIO calls{&Input::Read, nullptr, &Input::Seek, &Input::Tell};
        const auto format = knownFormat == FIF_UNKNOWN ? FreeImage_GetFileTypeFromHandle(&calls, &input)
                                                       : static_cast<FREE_IMAGE_FORMAT>(knownFormat);
        input.place = 0;
        const Image picture = format == FIF_UNKNOWN ? nullptr : Load(input, format);
        if (!picture)
            _exit(1);
        Head head{format, FreeImage_GetImageType(picture.get()),
                  static_cast<int>(FreeImage_GetWidth(picture.get())),
                  static_cast<int>(FreeImage_GetHeight(picture.get()))};
        if (Transfer(write, STDIN_FILENO, &head, sizeof(head)))
            Transfer(write, STDIN_FILENO, FreeImage_GetBits(picture.get()), CountBytes(picture.get()));
        _exit(0);
    } catch (...) {
        _exit(1); // the child must never return into the program
    }
}

ImageFile Receive(int result)
{
    Head head{};
    if (!Transfer(read, result, &head, sizeof(head)) || !IsSaneSize(head.width, head.height) ||
        (head.type != FIT_BITMAP && head.type != FIT_RGBF && head.type != FIT_RGBAF))
        return {};
    Image picture(FreeImage_AllocateT(head.type, head.width, head.height, 24, FI_RGBA_RED_MASK,
                                      FI_RGBA_GREEN_MASK, FI_RGBA_BLUE_MASK));
    if (!picture || !Transfer(read, result, FreeImage_GetBits(picture.get()), CountBytes(picture.get())))
        return {};
    return {std::move(picture), head.format};
}

} // namespace

/// The picture comes in memory that both have: a pipe would make them wait for each other a hundred times.
ImageFile DecodeInIsolation(std::string_view data, int format)
{
    const int result = memfd_create("picture", MFD_CLOEXEC);
    if (result < 0)
        return {};
    const pid_t child = fork();
    if (child == 0)
        DecodeAsChild(data, format, result);
    while (child > 0 && waitpid(child, nullptr, 0) < 0 && errno == EINTR) {
    }
    lseek(result, 0, SEEK_SET);
    ImageFile picture = child > 0 ? Receive(result) : ImageFile();
    close(result);
    return picture;
}

/// Only the child looks at the file's bytes: should they be gone by then, it is the child that ends.
ImageFile LoadInIsolation(const std::string& path, int format)
{
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    struct stat status {
    };
    const size_t size = file >= 0 && fstat(file, &status) == 0 ? static_cast<size_t>(status.st_size) : 0;
    void* const data = size > 0 ? mmap(nullptr, size, PROT_READ, MAP_PRIVATE, file, 0) : MAP_FAILED;
    if (file >= 0)
        close(file);
    if (data == MAP_FAILED)
        return {};
    ImageFile picture = DecodeInIsolation({static_cast<const char*>(data), size}, format);
    munmap(data, size);
    return picture;
}
