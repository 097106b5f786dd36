#include "widgets/media/EarlyCopy.h"

#include <array>
#include <csignal>
#include <cstring>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>
#include <utility>

namespace
{

using Files = std::array<int, 2>;

/// An order is one byte, and the files that come with it.
struct Order {
    Order()
    {
        message.msg_iov = &content;
        message.msg_iovlen = 1;
        message.msg_control = space;
        message.msg_controllen = sizeof(space);
    }
    Order(const Order&) = delete;
    Order& operator=(const Order&) = delete;

    char byte = 0;
    iovec content{&byte, 1};
    alignas(cmsghdr) char space[CMSG_SPACE(sizeof(Files))]{};
    msghdr message{};
};

bool Send(int orders, const Files& files)
{
    Order order;
    cmsghdr* const header = CMSG_FIRSTHDR(&order.message);
    header->cmsg_level = SOL_SOCKET;
    header->cmsg_type = SCM_RIGHTS;
    header->cmsg_len = CMSG_LEN(sizeof(files));
    std::memcpy(CMSG_DATA(header), files.data(), sizeof(files));
    return sendmsg(orders, &order.message, MSG_NOSIGNAL) == 1;
}

/// False once the program has ended.
bool Receive(int orders, Files& files)
{
    Order order;
    if (recvmsg(orders, &order.message, 0) != 1)
        return false;
    const cmsghdr* const header = CMSG_FIRSTHDR(&order.message);
    if (!header || header->cmsg_len != CMSG_LEN(sizeof(files)))
        return false;
    std::memcpy(files.data(), CMSG_DATA(header), sizeof(files));
    return true;
}

/// Of the program's files it keeps none: somebody may wait until nobody can write to them any more.
void Serve(int orders, EarlyCopy::Task task)
{
    dup2(orders, STDIN_FILENO);
    close_range(STDIN_FILENO + 1, ~0U, 0);
    std::signal(SIGCHLD, SIG_IGN); // nobody asks how the copies have ended
    for (Files files; Receive(STDIN_FILENO, files);) {
        if (fork() == 0) {
            task(files[0], files[1]);
            return;
        }
        for (const int file : files)
            close(file);
    }
}

} // namespace

EarlyCopy::EarlyCopy(Task task) : task(task)
{
    Make();
}

/// The copy is the child of a process that ends at once, so that the system asks how it has ended.
void EarlyCopy::Make()
{
    int ends[2];
    if (socketpair(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0, ends) != 0)
        return;
    const pid_t parent = fork();
    if (parent == 0) {
        if (fork() == 0)
            Serve(ends[1], task);
        _exit(0);
    }
    if (parent > 0)
        waitpid(parent, nullptr, 0);
    close(ends[1]);
    orders = ends[0];
}

void EarlyCopy::Start(int connection, int memory)
{
    const std::lock_guard guard(lock);
    if (Send(orders, {connection, memory}))
        return;
    // Somebody has ended the copy. One that is made late is better than none.
    close(std::exchange(orders, -1));
    Make();
    Send(orders, {connection, memory});
}
