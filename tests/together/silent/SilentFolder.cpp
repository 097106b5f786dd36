// The whole program with a network drive whose server can go away: while the file "$SILENT_FOLDER.away"
// exists, nothing that touches the folder $SILENT_FOLDER returns. The first to wait makes
// "$SILENT_FOLDER.waiting". While "$SILENT_FOLDER.leaving" exists, the server goes away as soon as a file is
// read, after it has answered all questions.
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string_view>

#include <dirent.h>
#include <dlfcn.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace
{

/// Set before the program has threads.
const char* const folder = std::getenv("SILENT_FOLDER");

/// Opens or makes a file beside the folder. Straight to the kernel, since the functions below stand in front
/// of the library's.
bool HasMark(const char* ending, int flags)
{
    char mark[4096];
    std::snprintf(mark, sizeof(mark), "%s%s", folder, ending);
    const long file = syscall(SYS_openat, AT_FDCWD, mark, flags | O_CLOEXEC, 0600);
    return file >= 0 && syscall(SYS_close, file) == 0;
}

bool IsAway()
{
    return HasMark(".away", O_RDONLY);
}

/// The marks lie beside the folder, and their names begin with its own.
bool IsInFolder(std::string_view path)
{
    return folder && path.starts_with(folder) && (path == folder || path[std::strlen(folder)] == '/');
}

void WaitForPath(std::string_view path)
{
    while (IsInFolder(path) && IsAway() && HasMark(".waiting", O_WRONLY | O_CREAT))
        usleep(10'000);
}

void WaitForFile(int file)
{
    const bool isLeaving = folder && HasMark(".leaving", O_RDONLY);
    if (!folder || !(isLeaving || IsAway()))
        return;
    char link[64], path[4096];
    std::snprintf(link, sizeof(link), "/proc/self/fd/%d", file);
    const long length = syscall(SYS_readlinkat, AT_FDCWD, link, path, sizeof(path));
    if (length <= 0 || !IsInFolder({path, static_cast<size_t>(length)}))
        return;
    if (isLeaving)
        HasMark(".away", O_WRONLY | O_CREAT);
    WaitForPath({path, static_cast<size_t>(length)});
}

/// A thread that waits within a stream keeps it locked, as the library does.
void WaitForStream(FILE* stream)
{
    flockfile(stream);
    WaitForFile(fileno(stream));
    funlockfile(stream);
}

} // namespace

// The functions of the C library that the program and its libraries touch files with. The program's own come
// first for all of them. Each waits, and goes on to the library's, which is looked up at the start at the
// latest: a sanitizer that reads the program's symbols comes here, too, and must not meet a search for
// symbols.
#define WAIT_FIRST(name, result, parameters, wait, arguments)                                                \
    static auto GetNext_##name()                                                                             \
    {                                                                                                        \
        static const auto next = reinterpret_cast<result(*) parameters>(dlsym(RTLD_NEXT, #name));            \
        return next;                                                                                         \
    }                                                                                                        \
    [[maybe_unused]] static const auto next_##name = GetNext_##name();                                       \
    result Waiting_##name parameters asm(#name);                                                             \
    result Waiting_##name parameters                                                                         \
    {                                                                                                        \
        wait;                                                                                                \
        return GetNext_##name() arguments;                                                                   \
    }

WAIT_FIRST(open, int, (const char* path, int flags, mode_t mode), WaitForPath(path), (path, flags, mode))
WAIT_FIRST(open64, int, (const char* path, int flags, mode_t mode), WaitForPath(path), (path, flags, mode))
WAIT_FIRST(openat, int, (int from, const char* path, int flags, mode_t mode), WaitForPath(path),
           (from, path, flags, mode))
WAIT_FIRST(fopen, FILE*, (const char* path, const char* mode), WaitForPath(path), (path, mode))
WAIT_FIRST(fopen64, FILE*, (const char* path, const char* mode), WaitForPath(path), (path, mode))
WAIT_FIRST(opendir, DIR*, (const char* path), WaitForPath(path), (path))
WAIT_FIRST(stat, int, (const char* path, struct stat* status), WaitForPath(path), (path, status))
WAIT_FIRST(stat64, int, (const char* path, struct stat64* status), WaitForPath(path), (path, status))
WAIT_FIRST(lstat, int, (const char* path, struct stat* status), WaitForPath(path), (path, status))
WAIT_FIRST(access, int, (const char* path, int rights), WaitForPath(path), (path, rights))
WAIT_FIRST(faccessat, int, (int from, const char* path, int rights, int flags), WaitForPath(path),
           (from, path, rights, flags))
WAIT_FIRST(mkdir, int, (const char* path, mode_t mode), WaitForPath(path), (path, mode))
WAIT_FIRST(unlink, int, (const char* path), WaitForPath(path), (path))
WAIT_FIRST(rename, int, (const char* from, const char* to), WaitForPath(to), (from, to))
WAIT_FIRST(read, ssize_t, (int file, void* data, size_t size), WaitForFile(file), (file, data, size))
WAIT_FIRST(pread, ssize_t, (int file, void* data, size_t size, off_t from), WaitForFile(file),
           (file, data, size, from))
WAIT_FIRST(pread64, ssize_t, (int file, void* data, size_t size, off64_t from), WaitForFile(file),
           (file, data, size, from))
WAIT_FIRST(write, ssize_t, (int file, const void* data, size_t size), WaitForFile(file), (file, data, size))
WAIT_FIRST(fsync, int, (int file), WaitForFile(file), (file))
WAIT_FIRST(fread, size_t, (void* data, size_t size, size_t count, FILE* stream), WaitForStream(stream),
           (data, size, count, stream))
