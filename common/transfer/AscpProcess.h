#pragma once

#include <chrono>
#include <map>
#include <optional>
#include <string>
#include <sys/types.h>
#include <vector>

/// One run of Aspera's transfer program, which reports over a local socket. On a worker.
class AscpProcess
{
public:
    using Message = std::map<std::string, std::string>;

    /// On the search path or where its makers install it; empty when it is nowhere.
    static std::string FindProgram();

    /// `environment`: "NAME=value" for what other users must not see among the arguments.
    AscpProcess(const std::string& program, const std::vector<std::string>& arguments,
                const std::vector<std::string>& environment);
    ~AscpProcess(); ///< ends the program
    AscpProcess(const AscpProcess&) = delete;
    AscpProcess& operator=(const AscpProcess&) = delete;

    /// Waits a moment for the next message.
    std::optional<Message> Receive();
    /// Nothing more will come: the program has ended, or has not called within ten seconds.
    bool IsOver() const { return isOver; }
    bool HasCalled() const { return connection >= 0; }

    /// Asks the program to end, and gives it `limit` to do so.
    void Cancel(std::chrono::milliseconds limit);

private:
    int Listen(); ///< the port; 0 after a failure
    void Accept();
    void Read();
    std::optional<Message> TakeMessage();
    bool IsRunning();

    const std::chrono::steady_clock::time_point started = std::chrono::steady_clock::now();
    pid_t process = 0;
    int listener = -1;
    int connection = -1;
    bool isOver = false;
    std::string received;
};
