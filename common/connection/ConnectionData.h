#pragma once

#include "common/foundations/TcpStream.h"

#include <chrono>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>

struct ConnectionSettings;
class TlsStream;
class ZlibStreams;

/// The byte stream to the session server: TLS or plain, from some point on compressed.
///
/// One thread opens it and reads; while it waits it also writes what any thread has given to Send. So reading
/// and writing never wait for each other, and nobody who sends waits for the network.
class ConnectionData
{
public:
    ConnectionData();
    ~ConnectionData();
    ConnectionData(const ConnectionData&) = delete;
    ConnectionData& operator=(const ConnectionData&) = delete;

    /// Takes a stream that is connected to the log-in server. With TLS it shakes hands and checks that this
    /// is the right server. The empty text, or why the stream cannot be used.
    std::string Open(TcpStream stream, const ConnectionSettings& settings);

    /// Appends what has arrived. Idle when nothing has within the time, or when somebody has sent something.
    ReadState Read(std::string& received, std::chrono::milliseconds limit);
    /// From here on both ways are compressed; call it when everything sent before has been answered.
    void StartCompression();
    bool HasUnsentData() const;

    // Any thread
    void Send(std::string_view text);
    void Wake(); ///< ends the waiting of Read

private:
    ReadState ReadSome(std::string& received);
    bool WriteSome();
    bool TakeSlice();
    bool IsWritable() const;
    void Wait(std::chrono::milliseconds limit);

    TcpStream plain;
    std::unique_ptr<TlsStream> tls;
    int socket = -1;
    int wakeUp = -1; ///< an event that ends the waiting when something is to be sent

    std::unique_ptr<ZlibStreams> compression; ///< empty: not compressed
    unsigned char mask = 0;

    mutable std::mutex mutex;
    std::string outbox; ///< under the mutex: what no slice was taken from yet

    std::string sending; ///< taken out of the outbox
    size_t taken = 0;    ///< bytes of it that went into `wire`
    std::string wire;    ///< one slice as it goes over the network
    size_t written = 0;  ///< bytes of it that went out
    std::chrono::steady_clock::time_point lastProgress;
};
