#include "common/application/UriHandOff.h"

#include "common/foundations/Files.h"
#include "common/foundations/GuiQueue.h"
#include "common/foundations/Log.h"
#include "common/foundations/Text.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <tuple>
#include <utility>
#include <vector>

#include <fcntl.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

namespace
{

using Clock = std::chrono::steady_clock;

constexpr std::string_view command = "handleuri ";
constexpr std::string_view answer = "ok\n";
constexpr size_t longestMessage = 8192;
constexpr std::chrono::seconds messageLimit{1};
constexpr std::chrono::seconds answerLimit{3};

class Descriptor
{
public:
    explicit Descriptor(int value) : value(value) {}
    ~Descriptor()
    {
        if (value >= 0)
            close(value);
    }
    Descriptor(const Descriptor&) = delete;
    operator int() const { return value; }
    int Release() { return std::exchange(value, -1); }

private:
    int value;
};

/// Empty when the folder belongs to somebody else, or others may use it too: a shared folder for temporary
/// files is anybody's.
std::string GetSocketFolder()
{
    const char* runtime = std::getenv("XDG_RUNTIME_DIR");
    std::error_code error;
    const std::string folder = runtime && *runtime == '/'
                                   ? JoinPath(runtime, "quorvane")
                                   : JoinPath(std::filesystem::temp_directory_path(error).string(),
                                              "quorvane-" + std::to_string(getuid()));
    mkdir(folder.c_str(), 0700);
    struct stat status {
    };
    if (lstat(folder.c_str(), &status) != 0 || !S_ISDIR(status.st_mode) || status.st_uid != getuid() ||
        (status.st_mode & 077) != 0)
        return "";
    return folder;
}

/// The system limits a socket's path to 107 bytes, so it is reached through its folder's descriptor.
sockaddr_un GetAddress(int folder, const std::string& name)
{
    sockaddr_un address{};
    address.sun_family = AF_UNIX;
    FormatText("/proc/self/fd/%d/%s", folder, name.c_str())
        .copy(address.sun_path, sizeof address.sun_path - 1);
    return address;
}

int OpenFolder(const std::string& path)
{
    return open(path.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC);
}

int MakeSocket()
{
    return socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
}

bool IsOfThisUser(int connection)
{
    ucred peer{};
    socklen_t size = sizeof peer;
    return getsockopt(connection, SOL_SOCKET, SO_PEERCRED, &peer, &size) == 0 && peer.uid == getuid();
}

bool HasControlCharacters(std::string_view text)
{
    return std::ranges::any_of(text, [](unsigned char c) { return c < 32 || c == 127; });
}

/// Up to a line's end, as much as a message may be. Empty when it does not come in time, or when `stop` has
/// something to read.
std::string ReadLine(int connection, int stop, std::chrono::milliseconds limit)
{
    const Clock::time_point end = Clock::now() + limit;
    std::string line;
    while (line.size() < longestMessage) {
        const auto left = std::chrono::duration_cast<std::chrono::milliseconds>(end - Clock::now());
        pollfd events[] = {{connection, POLLIN, 0}, {stop, POLLIN, 0}};
        if (left.count() <= 0 || (poll(events, 2, static_cast<int>(left.count())) < 0 && errno != EINTR) ||
            events[1].revents)
            return "";
        if (!events[0].revents)
            continue;
        char buffer[1024];
        const ssize_t count =
            recv(connection, buffer, std::min(sizeof buffer, longestMessage - line.size()), MSG_DONTWAIT);
        if (count <= 0)
            return "";
        line.append(buffer, static_cast<size_t>(count));
        if (line.ends_with('\n'))
            return line;
    }
    return "";
}

/// Short enough for the socket's buffer, so nothing has to wait.
bool Write(int connection, std::string_view text)
{
    return send(connection, text.data(), text.size(), MSG_NOSIGNAL | MSG_DONTWAIT) ==
           static_cast<ssize_t>(text.size());
}

/// The URI that the peer hands over; empty for anything else.
std::string ReceiveUri(int connection, int stop)
{
    if (!IsOfThisUser(connection))
        return "";
    std::string line = ReadLine(connection, stop, messageLimit);
    if (!line.starts_with(command))
        return "";
    line.pop_back();
    line.erase(0, command.size());
    return HasControlCharacters(line) ? "" : line;
}

std::vector<std::string> ListSocketsByAge(const std::string& folder)
{
    std::vector<std::pair<timespec, std::string>> sockets;
    for (const std::string& path : ListDirectory(folder)) {
        struct stat status {
        };
        if (GetFileNameFromPath(path).starts_with("uri-") && lstat(path.c_str(), &status) == 0 &&
            S_ISSOCK(status.st_mode))
            sockets.emplace_back(status.st_mtim, path);
    }
    std::ranges::sort(sockets, [](const auto& a, const auto& b) {
        return std::tie(a.first.tv_sec, a.first.tv_nsec) < std::tie(b.first.tv_sec, b.first.tv_nsec);
    });
    std::vector<std::string> paths;
    for (auto& [time, path] : sockets)
        paths.push_back(std::move(path));
    return paths;
}

} // namespace

bool HandOverUri(const std::string& uri)
{
    const std::string message = std::string(command) + uri + "\n";
    const std::string folder = GetSocketFolder();
    if (folder.empty() || uri.empty() || message.size() > longestMessage || HasControlCharacters(uri))
        return false;
    const Descriptor opened(OpenFolder(folder));
    for (const std::string& path : ListSocketsByAge(folder)) {
        const Descriptor connection(MakeSocket());
        const sockaddr_un address = GetAddress(opened, GetFileNameFromPath(path));
        if (connect(connection, reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0) {
            if (errno == ECONNREFUSED)
                unlink(path.c_str());
            continue;
        }
        if (IsOfThisUser(connection) && Write(connection, message) &&
            ReadLine(connection, -1, answerLimit) == answer)
            return true;
    }
    return false;
}

void UriListener::Start(std::function<void(const std::string&)> receive)
{
    Stop();
    const std::string folder = GetSocketFolder();
    const std::string name = "uri-" + std::to_string(getpid());
    const Descriptor opened(folder.empty() ? -1 : OpenFolder(folder));
    Descriptor listener(MakeSocket());
    // It gets its name when it listens: until then a new copy of the program would take it for a dead one.
    const std::string early = "new-" + std::to_string(getpid());
    unlinkat(opened, early.c_str(), 0);
    const sockaddr_un address = GetAddress(opened, early);
    if (opened < 0 || bind(listener, reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0 ||
        listen(listener, 8) != 0 || renameat(opened, early.c_str(), opened, name.c_str()) != 0) {
        LogLine("Addresses that other programs open cannot be received.");
        return;
    }
    path = JoinPath(folder, name);
    stop = eventfd(0, EFD_CLOEXEC);
    thread = std::thread(
        [this, socket = listener.Release(), receive = std::move(receive)] { Listen(socket, receive); });
}

void UriListener::Listen(int socket, const std::function<void(const std::string&)>& receive)
{
    const Descriptor listener(socket);
    while (true) {
        pollfd events[] = {{listener, POLLIN, 0}, {stop, POLLIN, 0}};
        if (poll(events, 2, -1) < 0 && errno != EINTR)
            return;
        if (events[1].revents)
            return;
        if (!events[0].revents)
            continue;
        const Descriptor connection(accept4(listener, nullptr, nullptr, SOCK_CLOEXEC));
        if (connection < 0) {
            poll(&events[1], 1, 100); // out of descriptors, perhaps: not at full speed
            continue;
        }
        const std::string uri = ReceiveUri(connection, stop);
        // A peer that has given up in the meantime answers the URI itself.
        if (!uri.empty() && Write(connection, answer))
            RunLater([receive, uri] { receive(uri); });
    }
}

void UriListener::Stop()
{
    if (!thread.joinable())
        return;
    unlink(path.c_str());
    eventfd_write(stop, 1);
    thread.join();
    close(stop);
}

std::optional<std::string> UriQueue::TakeOldest()
{
    if (waiting.empty())
        return std::nullopt;
    std::string uri = std::move(waiting.front());
    waiting.pop_front();
    return uri;
}
