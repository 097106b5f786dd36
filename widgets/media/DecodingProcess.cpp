#include "widgets/media/DecodingProcess.h"

#include "common/foundations/Files.h"
#include "widgets/media/EarlyCopy.h"
#include "widgets/media/Jpeg2000Profile.h"
#include "widgets/media/TiffFile.h"

#include <FreeImage.h>

#include <algorithm>
#include <cerrno>
#include <climits>
#include <csignal>
#include <cstdio>
#include <cstring>
#include <ctime>
#include <fcntl.h>
#include <fstream>
#include <malloc.h>
#include <omp.h>
#include <poll.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <unistd.h>

/// What the program sends.
struct DecodingOrder {
    int format;
    size_t size;         ///< of the picture's file
    char path[PATH_MAX]; ///< empty when the file lies in the shared memory
};

namespace
{

/// What the child answers, once the pixels lie in the shared memory.
struct Head {
    bool hasGivenUp; ///< there is no picture: it took more time than it may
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
        // Whoever fills a buffer gets what is left. A field or row that is missing is the end: many readers
        // don't look, and work on with what the memory happens to hold. Others ask for the last bytes for
        // ever.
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

/// A signal's handler.
void GiveUp(int /*signal*/)
{
    Head head{};
    head.hasGivenUp = true;
    Transfer(write, STDIN_FILENO, &head, sizeof(head));
    _exit(1);
}

void SetLimit(__rlimit_resource resource, rlim_t most)
{
    rlimit limit{};
    getrlimit(resource, &limit);
    limit.rlim_cur = std::min(most, limit.rlim_max);
    setrlimit(resource, &limit);
}

rlim_t CountAddresses()
{
    rlim_t pages = 0;
    std::ifstream("/proc/self/statm") >> pages;
    return pages * static_cast<rlim_t>(sysconf(_SC_PAGESIZE));
}

/// For one picture. A damaged size must not take the memory of the machine: hardly a file packs more than
/// some hundred into a byte, and a picture is held a few times while it is converted.
void SetLimits(rlim_t ownAddresses, size_t fileSize)
{
    constexpr unsigned patience = 60; // seconds
    constexpr rlim_t processorSeconds = 30;
    constexpr rlim_t basis = rlim_t{1} << 30;
    constexpr rlim_t most = rlim_t{4} << 30;
    alarm(patience);
    SetLimit(RLIMIT_CPU, static_cast<rlim_t>(std::clock() / CLOCKS_PER_SEC) + processorSeconds);
    SetLimit(RLIMIT_AS, ownAddresses + fileSize + std::min<rlim_t>(basis + 2000 * rlim_t{fileSize}, most));
}

/// Of all files the child keeps the connection, as its standard input, and the shared memory. A crash is
/// expected: it leaves no report, no dump and no text. Returns the memory's new number.
int PrepareChild(int connection, int memory)
{
    for (const int signal : {SIGSEGV, SIGBUS, SIGABRT, SIGFPE, SIGILL})
        std::signal(signal, SIG_DFL);
    for (const int signal : {SIGALRM, SIGXCPU})
        std::signal(signal, &GiveUp);
    prctl(PR_SET_DUMPABLE, 0);
    const int kept = fcntl(memory, F_DUPFD, STDERR_FILENO + 1);
    dup2(connection, STDIN_FILENO);
    close_range(STDIN_FILENO + 1, static_cast<unsigned>(kept) - 1, 0);
    close_range(static_cast<unsigned>(kept) + 1, ~0U, 0);
    mallopt(M_MMAP_THRESHOLD, 32 << 20); // freed pictures leave their memory to the next
    mallopt(M_TRIM_THRESHOLD, 256 << 20);
    // Photographs are developed by a thread for each processor. On a large machine their stacks and heaps
    // alone would reach the limit of addresses.
    constexpr int mostThreads = 4;
    omp_set_num_threads(std::min(omp_get_max_threads(), mostThreads));
    return kept;
}

/// The header's size is asked for first, where the format's reader can tell it alone.
Image LoadAsStored(Input& input, FREE_IMAGE_FORMAT format)
{
    FreeImageIO calls{&Input::Read, nullptr, &Input::Seek, &Input::Tell};
    input.isStrict = format != FIF_RAW; // cameras' files are searched for what may follow
    int flags = format == FIF_TIFF ? TIFF_CMYK : 0;
    if (format == FIF_RAW)
        flags = RAW_DISPLAY; // or the light of a photograph stays linear
    if (FreeImage_FIFSupportsNoPixels(format)) {
        const Image header(FreeImage_LoadFromHandle(format, &calls, &input, FIF_LOAD_NOPIXELS));
        if (!header || !IsSaneSize(FreeImage_GetWidth(header.get()), FreeImage_GetHeight(header.get())))
            return {};
        // Of inks without a profile, this reader would not tell that they are inks.
        if (format == FIF_PSD && FreeImage_GetICCProfile(header.get())->size > 0)
            flags = PSD_CMYK;
        input.place = 0;
        input.reads = 0;
    }
    Image picture(FreeImage_LoadFromHandle(format, &calls, &input, flags));
    const std::string_view profile = format == FIF_JP2 ? ReadJpeg2000Profile(input.data) : "";
    if (picture && !profile.empty())
        FreeImage_CreateICCProfile(picture.get(), const_cast<char*>(profile.data()),
                                   static_cast<long>(profile.size()));
    return picture;
}

/// As ToDisplayable gives it.
Image Load(Input& input, FREE_IMAGE_FORMAT format)
{
    const auto load = [&] { return LoadAsStored(input, format); };
    return format == FIF_TIFF ? LoadTiff(input.data, load)
                              : ToDisplayable(FillTransparentGround({load(), format}));
}

/// The reader of cameras' files knows some by nothing but their size, which any film or archive may have too.
/// It does not know them when they seem to be a byte longer.
bool IsPhotographBySizeAlone(std::string_view data)
{
    const auto seek = [](fi_handle self, long offset, int origin) {
        return Input::Seek(self, origin == SEEK_END ? offset + 1 : offset, origin);
    };
    Input input{data};
    FreeImageIO calls{&Input::Read, nullptr, seek, &Input::Tell};
    return !FreeImage_ValidateFromHandle(FIF_RAW, &calls, &input);
}

/// Ends the process when there is no picture.
Head DecodeInto(int memory, std::string_view data, int knownFormat)
{
    Input input{data};
    FreeImageIO calls{&Input::Read, nullptr, &Input::Seek, &Input::Tell};
    const auto format = knownFormat == FIF_UNKNOWN ? FreeImage_GetFileTypeFromHandle(&calls, &input)
                                                   : static_cast<FREE_IMAGE_FORMAT>(knownFormat);
    input.place = 0;
    const bool isNone = format == FIF_UNKNOWN || (format == FIF_RAW && IsPhotographBySizeAlone(data));
    const Image picture = isNone ? nullptr : Load(input, format);
    lseek(memory, 0, SEEK_SET);
    if (!picture || !Transfer(write, memory, FreeImage_GetBits(picture.get()), CountBytes(picture.get())))
        _exit(1);
    return {false, format, FreeImage_GetImageType(picture.get()),
            static_cast<int>(FreeImage_GetWidth(picture.get())),
            static_cast<int>(FreeImage_GetHeight(picture.get()))};
}

/// The signal also comes with orders, and a busy program may raise it when the order has been taken already.
void EndWithProgram(int /*signal*/)
{
    pollfd connection{STDIN_FILENO, 0, 0};
    if (poll(&connection, 1, 0) > 0)
        _exit(1);
}

/// Until the program closes the connection, be it during a picture.
void Serve(int memory)
{
    char greeting = 0;
    Transfer(write, STDIN_FILENO, &greeting, sizeof(greeting));
    const rlim_t ownAddresses = CountAddresses();
    std::signal(SIGIO, &EndWithProgram);
    fcntl(STDIN_FILENO, F_SETOWN, getpid());
    fcntl(STDIN_FILENO, F_SETFL, O_ASYNC);
    for (DecodingOrder order; Transfer(read, STDIN_FILENO, &order, sizeof(order));) {
        SetLimits(ownAddresses, order.size);
        const int file = order.path[0] ? open(order.path, O_RDONLY) : memory;
        void* const data = mmap(nullptr, order.size, PROT_READ, MAP_PRIVATE, file, 0);
        if (file != memory)
            close(file);
        if (data == MAP_FAILED)
            return;
        Head head = DecodeInto(memory, {static_cast<const char*>(data), order.size}, order.format);
        munmap(data, order.size);
        alarm(0);
        if (!Transfer(write, STDIN_FILENO, &head, sizeof(head)))
            return;
    }
}

ssize_t SendQuietly(int connection, const void* data, size_t size)
{
    return send(connection, data, size, MSG_NOSIGNAL); // the process may have ended
}

} // namespace

void DecodingProcess::Run(int connection, int memory)
{
    try {
        Serve(PrepareChild(connection, memory));
    } catch (...) { // the process ends with this, as after any picture that fails
    }
}

/// Somebody may just have ended the origin, which then takes an order and does nothing more.
DecodingProcess::DecodingProcess(EarlyCopy& origin) : memory(memfd_create("picture", MFD_CLOEXEC))
{
    constexpr int mostAttempts = 3;
    for (int attempt = 0; attempt < mostAttempts && !Start(origin); ++attempt) {
    }
}

bool DecodingProcess::Start(EarlyCopy& origin)
{
    int ends[2];
    if (memory < 0 || socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0)
        return false;
    origin.Start(ends[1], memory);
    close(ends[1]);
    char greeting;
    if (Transfer(read, ends[0], &greeting, sizeof(greeting)))
        connection = ends[0];
    else
        close(ends[0]);
    return connection >= 0;
}

DecodingProcess::~DecodingProcess()
{
    for (const int file : {connection, memory}) {
        if (file >= 0)
            close(file);
    }
}

ImageFile DecodingProcess::DecodeData(std::string_view data, int format)
{
    lseek(memory, 0, SEEK_SET);
    if (!Transfer(write, memory, const_cast<char*>(data.data()), data.size()))
        return {};
    return Decode({format, data.size(), {}});
}

/// Only the child looks at the file's bytes: should they be gone by then, it is the child that ends.
ImageFile DecodingProcess::DecodeFile(const std::string& path, int format)
{
    DecodingOrder order{format, static_cast<size_t>(std::max<int64_t>(GetFileSize(path), 0)), {}};
    if (path.size() >= sizeof(order.path))
        return {};
    path.copy(order.path, path.size());
    return Decode(order);
}

ImageFile DecodingProcess::Decode(const DecodingOrder& order)
{
    Head head{};
    if (!Transfer(SendQuietly, connection, const_cast<DecodingOrder*>(&order), sizeof(order)) ||
        !Transfer(read, connection, &head, sizeof(head)))
        return {};
    hasGivenUp = head.hasGivenUp;
    constexpr FREE_IMAGE_TYPE displayable[] = {FIT_BITMAP, FIT_UINT16, FIT_RGB16,
                                               FIT_RGBA16, FIT_RGBF,   FIT_RGBAF};
    if (!IsSaneSize(head.width, head.height) ||
        std::ranges::find(displayable, head.type) == std::end(displayable))
        return {};
    Image picture(FreeImage_AllocateT(head.type, head.width, head.height, 24, FI_RGBA_RED_MASK,
                                      FI_RGBA_GREEN_MASK, FI_RGBA_BLUE_MASK));
    lseek(memory, 0, SEEK_SET);
    if (!picture || !Transfer(read, memory, FreeImage_GetBits(picture.get()), CountBytes(picture.get())))
        return {};
    decodedBytes += CountBytes(picture.get());
    return {std::move(picture), head.format};
}
