#include "common/foundations/TcpStream.h"

#include "common/foundations/Deadline.h"

#include <cerrno>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <system_error>
#include <thread>
#include <unistd.h>
#include <utility>
#include <vector>

namespace
{

struct Address {
    sockaddr_storage data{};
    socklen_t length = 0;
};

/// The answer to a question for a host's addresses, which the system may take minutes for.
struct Lookup {
    std::mutex mutex;
    std::condition_variable changed;
    bool done = false;
    std::string error;
    std::vector<Address> addresses;
};

void Resolve(Lookup& lookup, const std::string& host, int port)
{
    addrinfo wanted{};
    wanted.ai_socktype = SOCK_STREAM;
    wanted.ai_flags = AI_NUMERICSERV;
    addrinfo* found = nullptr;
    const int error = getaddrinfo(host.c_str(), std::to_string(port).c_str(), &wanted, &found);
    std::vector<Address> addresses;
    for (const addrinfo* entry = found; entry; entry = entry->ai_next) {
        Address& address = addresses.emplace_back();
        address.length = entry->ai_addrlen;
        std::copy_n(reinterpret_cast<const char*>(entry->ai_addr), entry->ai_addrlen,
                    reinterpret_cast<char*>(&address.data));
    }
    if (found)
        freeaddrinfo(found);
    const std::lock_guard lock(lookup.mutex);
    lookup.addresses = std::move(addresses);
    lookup.error = error == 0 ? "" : gai_strerror(error);
    lookup.done = true;
    lookup.changed.notify_all();
}

/// In the order in which the system would try them: IPv6 before IPv4 where the machine has both.
std::string FindAddresses(const std::string& host, int port, const Deadline& deadline,
                          std::vector<Address>& addresses)
{
    // A thread of its own, since the question can't be taken back.
    const auto lookup = std::make_shared<Lookup>();
    std::thread([lookup, host, port] { Resolve(*lookup, host, port); }).detach();
    std::unique_lock lock(lookup->mutex);
    if (!lookup->changed.wait_for(lock, deadline.Left(), [&] { return lookup->done; }))
        return "The host name could not be resolved in time";
    addresses = lookup->addresses;
    return lookup->error;
}

/// Whether the event, or the end of the connection, came in time.
bool WaitFor(int socket, short event, std::chrono::microseconds limit)
{
    const Deadline deadline(limit);
    while (socket >= 0) {
        const auto left = deadline.Left();
        const timespec time{left.count() / 1000000, left.count() % 1000000 * 1000};
        pollfd waiting{socket, event, 0};
        const int count = ppoll(&waiting, 1, &time, nullptr);
        if (count >= 0 || errno != EINTR)
            return count > 0;
    }
    return false;
}

std::string DescribeError(int error)
{
    return std::generic_category().message(error);
}

/// The connected socket, or -1 and the reason in errno.
int ConnectTo(const Address& address, std::chrono::microseconds limit)
{
    const int made = socket(address.data.ss_family, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    if (made < 0)
        return -1;
    int error = 0;
    if (connect(made, reinterpret_cast<const sockaddr*>(&address.data), address.length) != 0)
        error = errno;
    if (error == EINPROGRESS) {
        socklen_t length = sizeof error;
        if (!WaitFor(made, POLLOUT, limit))
            error = ETIMEDOUT;
        else if (getsockopt(made, SOL_SOCKET, SO_ERROR, &error, &length) != 0)
            error = errno;
    }
    if (error != 0) {
        close(made);
        errno = error;
        return -1;
    }
    const int on = 1;
    setsockopt(made, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on); // lines are short and awaited
    setsockopt(made, SOL_SOCKET, SO_KEEPALIVE, &on, sizeof on);
    return made;
}

} // namespace

TcpStream::~TcpStream()
{
    Close();
}

TcpStream::TcpStream(TcpStream&& other) noexcept : socket(std::exchange(other.socket, -1)) {}

TcpStream& TcpStream::operator=(TcpStream&& other) noexcept
{
    std::swap(socket, other.socket);
    return *this;
}

std::string TcpStream::Connect(const std::string& host, int port, std::chrono::milliseconds limit)
{
    Close();
    const Deadline deadline(limit);
    std::vector<Address> addresses;
    std::string error = FindAddresses(host, port, deadline, addresses);
    for (size_t i = 0; i < addresses.size(); ++i) {
        // An address that nobody answers at must not use up the time of the others.
        socket = ConnectTo(addresses[i], deadline.Left() / static_cast<int>(addresses.size() - i));
        if (socket >= 0)
            return "";
        error = DescribeError(errno);
    }
    return error;
}

bool TcpStream::WaitForData(std::chrono::microseconds limit) const
{
    return WaitFor(socket, POLLIN, limit);
}

bool TcpStream::WaitForRoom(std::chrono::microseconds limit) const
{
    return WaitFor(socket, POLLOUT, limit);
}

ReadState TcpStream::Read(char* buffer, size_t size, size_t& count, std::chrono::microseconds limit)
{
    count = 0;
    const Deadline deadline(limit);
    while (socket >= 0) {
        const ssize_t length = recv(socket, buffer, size, 0);
        if (length > 0) {
            count = static_cast<size_t>(length);
            return ReadState::Data;
        }
        if (length == 0 || errno == ECONNRESET || errno == EPIPE)
            return ReadState::Closed;
        if (errno == EINTR)
            continue;
        if (errno != EAGAIN && errno != EWOULDBLOCK)
            break;
        if (!WaitForData(deadline.Left()))
            return ReadState::Idle;
    }
    return ReadState::Failed;
}

bool TcpStream::WriteAll(const char* data, size_t size, std::chrono::milliseconds limit)
{
    const Deadline deadline(limit);
    while (size > 0) {
        const ssize_t length = send(socket, data, size, MSG_NOSIGNAL);
        if (length >= 0) {
            data += length;
            size -= static_cast<size_t>(length);
        } else if (errno == EAGAIN || errno == EWOULDBLOCK) {
            if (!WaitForRoom(deadline.Left()))
                return false;
        } else if (errno != EINTR) {
            return false;
        }
    }
    return socket >= 0;
}

void TcpStream::Close()
{
    if (socket >= 0)
        close(std::exchange(socket, -1));
}
