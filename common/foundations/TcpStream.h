#pragma once

#include <chrono>
#include <cstddef>
#include <string>

/// What reading gave.
enum class ReadState {
    Data,   ///< bytes arrived
    Idle,   ///< nothing within the time
    Closed, ///< the other side has ended the stream
    Failed
};

/// A connected TCP socket. Every operation has a limit of time, and writing is all or nothing.
class TcpStream
{
public:
    TcpStream() = default;
    ~TcpStream();
    TcpStream(TcpStream&&) noexcept;
    TcpStream& operator=(TcpStream&&) noexcept;

    /// Tries all addresses of the host; the empty text, or why it did not connect.
    std::string Connect(const std::string& host, int port, std::chrono::milliseconds limit);

    /// Waits until something can be read (the end of the stream too).
    bool WaitForData(std::chrono::microseconds limit) const;
    bool WaitForRoom(std::chrono::microseconds limit) const; ///< until something can be written
    ReadState Read(char* buffer, size_t size, size_t& count, std::chrono::microseconds limit);
    bool WriteAll(const char* data, size_t size, std::chrono::milliseconds limit);
    void Close();
    int GetSocket() const { return socket; }

private:
    int socket = -1;
};
