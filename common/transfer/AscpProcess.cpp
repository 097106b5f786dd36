#include "common/transfer/AscpProcess.h"

#include "common/foundations/Deadline.h"
#include "common/foundations/Files.h"
#include "common/foundations/Text.h"
#include "common/foundations/ToPointers.h"

#include <algorithm>
#include <array>
#include <csignal>
#include <cstdlib>
#include <fcntl.h>
#include <iterator>
#include <netinet/in.h>
#include <poll.h>
#include <spawn.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace
{

constexpr size_t longestMessage = 1 << 20;

bool WaitForInput(int socket)
{
    pollfd request{socket, POLLIN, 0};
    return poll(&request, 1, 50) > 0;
}

/// The process's id; 0 when it can't be started.
pid_t Spawn(std::vector<std::string> words, std::vector<std::string> environment)
{
    for (char** each = environ; *each; ++each)
        if (!std::string_view(*each).starts_with("ASPERA_SCP_"))
            environment.emplace_back(*each);
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_addopen(&actions, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
    posix_spawn_file_actions_addclosefrom_np(&actions, STDERR_FILENO + 1);
    pid_t process = 0;
    const int error = posix_spawn(&process, words[0].c_str(), &actions, nullptr, ToPointers(words).data(),
                                  ToPointers(environment).data());
    posix_spawn_file_actions_destroy(&actions);
    return error == 0 ? process : 0;
}

} // namespace

std::string AscpProcess::FindProgram()
{
    const char* const searchPath = std::getenv("PATH");
    const char* const home = std::getenv("HOME");
    std::vector<std::string> folders = SplitStringOnAny(searchPath ? searchPath : "", ":");
    folders.insert(folders.end(), {JoinPath(home ? home : "", ".aspera/connect/bin"),
                                   JoinPath(home ? home : "", ".aspera/sdk"), "/opt/aspera/bin"});
    for (const std::string& folder : folders)
        if (std::string path = JoinPath(folder, "ascp"); IsReadable(path) && access(path.c_str(), X_OK) == 0)
            return path;
    return "";
}

AscpProcess::AscpProcess(const std::string& program, const std::vector<std::string>& arguments,
                         const std::vector<std::string>& environment)
{
    if (const int port = Listen()) {
        std::vector<std::string> words = {program, "-q", "-M", std::to_string(port)};
        std::ranges::copy(arguments, std::back_inserter(words));
        process = Spawn(words, environment);
    }
    isOver = process == 0;
}

AscpProcess::~AscpProcess()
{
    if (IsRunning()) {
        kill(process, SIGKILL);
        waitpid(process, nullptr, 0);
    }
    for (const int socket : {connection, listener})
        if (socket >= 0)
            close(socket);
}

int AscpProcess::Listen()
{
    listener = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t length = sizeof address;
    auto* const general = reinterpret_cast<sockaddr*>(&address);
    const bool isListening = listener >= 0 && bind(listener, general, length) == 0 &&
                             listen(listener, 1) == 0 && getsockname(listener, general, &length) == 0;
    return isListening ? ntohs(address.sin_port) : 0;
}

bool AscpProcess::IsRunning()
{
    if (process != 0 && waitpid(process, nullptr, WNOHANG) != 0)
        process = 0;
    return process != 0;
}

std::optional<AscpProcess::Message> AscpProcess::Receive()
{
    if (std::optional<Message> message = TakeMessage(); message || isOver)
        return message;
    if (HasCalled())
        Read();
    else
        Accept();
    return TakeMessage();
}

void AscpProcess::Accept()
{
    const bool wasRunning = IsRunning(); // it may call, tell everything and end before it is looked at
    if (WaitForInput(listener))
        connection = accept4(listener, nullptr, nullptr, SOCK_CLOEXEC);
    isOver = !HasCalled() &&
             (!wasRunning || std::chrono::steady_clock::now() - started > std::chrono::seconds(10));
}

void AscpProcess::Read()
{
    if (!WaitForInput(connection))
        return;
    std::array<char, 16384> buffer;
    const ssize_t length = read(connection, buffer.data(), buffer.size());
    isOver = length <= 0 || received.size() > longestMessage;
    if (!isOver)
        std::remove_copy(buffer.begin(), buffer.begin() + length, std::back_inserter(received), '\r');
}

/// A message is the line "FASPMGR 2", lines "Name: value" and an empty line.
std::optional<AscpProcess::Message> AscpProcess::TakeMessage()
{
    const size_t end = received.find("\n\n");
    if (end == std::string::npos)
        return std::nullopt;
    Message message;
    for (const std::string& line : SplitString(received.substr(0, end), '\n'))
        if (const size_t colon = line.find(": "); colon != std::string::npos)
            message[line.substr(0, colon)] = line.substr(colon + 2);
    received.erase(0, end + 2);
    return message;
}

void AscpProcess::Cancel(std::chrono::milliseconds limit)
{
    constexpr std::string_view message = "FASPMGR 2\nType: CANCEL\n\n";
    if (!HasCalled() || send(connection, message.data(), message.size(), MSG_NOSIGNAL | MSG_DONTWAIT) < 0)
        return;
    for (const Deadline deadline(limit); IsRunning() && !deadline.IsOver();)
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
}
