#pragma once

#include "common/foundations/TcpStream.h"

#include <memory>
#include <string>

struct ssl_st;
struct ssl_ctx_st;

/// What a server's certificate is checked for during the handshake.
struct TlsCheck {
    std::string caFile;     ///< empty: nothing is checked
    std::string cipherList; ///< for TLS up to 1.2; empty: OpenSSL's default
};

/// TLS over a TcpStream. One thread at a time.
class TlsStream
{
public:
    TlsStream();
    ~TlsStream();
    TlsStream(const TlsStream&) = delete;
    TlsStream& operator=(const TlsStream&) = delete;

    /// Takes the connected stream over and shakes hands. The certificate's chain is checked when a CA file is
    /// given, and a wrong one ends the handshake; the host name is the caller's to compare (GetSsl). The
    /// empty text, or why it failed.
    std::string Open(TcpStream stream, const std::string& host, const TlsCheck& check,
                     std::chrono::milliseconds limit);

    ReadState Read(char* buffer, size_t size, size_t& count, std::chrono::microseconds limit);
    bool WriteAll(const char* data, size_t size, std::chrono::milliseconds limit);
    void Close();

    ssl_st* GetSsl() const { return ssl; } ///< for looking at the server's certificate

private:
    std::string ShakeHands(std::chrono::milliseconds limit);
    bool WaitFor(int sslError, std::chrono::microseconds limit) const;

    TcpStream tcp;
    ssl_ctx_st* context = nullptr;
    ssl_st* ssl = nullptr;
    bool broken = false; ///< OpenSSL allows no further call but closing
};
