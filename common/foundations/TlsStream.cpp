/*
 * Speaks TLS as a client over a TcpStream it owns, by means of OpenSSL. Open builds a context and
 * a session and lets ShakeHands connect; Read and WriteAll then repeat their OpenSSL call, with
 * WaitFor in between, until it succeeds, fails or the time is up. They share the flag `broken`,
 * which bars further transfers and the farewell until Close resets it.
 */
#include "common/foundations/TlsStream.h"

#include "common/foundations/BrokenPipeGuard.h"
#include "common/foundations/Deadline.h"

#include <algorithm>
#include <arpa/inet.h>
#include <array>
#include <cerrno>
#include <climits>
#include <openssl/err.h>
#include <openssl/ssl.h>
#include <openssl/x509_vfy.h>
#include <utility>

namespace
{

/// The library's oldest complaint on this thread.
std::string DescribeError(const char* otherwise)
{
    // Takes the entry out of OpenSSL's queue. The callers clear that queue before their calls, or
    // a leftover of earlier work would be reported as the reason.
    const unsigned long code = ERR_get_error();
    const char* reason = code ? ERR_reason_error_string(code) : nullptr;
    return reason ? reason : otherwise;
}

// The server name extension of TLS carries host names and no literal addresses, so Open leaves it
// out for these.
bool IsAddress(const std::string& host)
{
    std::array<unsigned char, sizeof(in6_addr)> address;
    return inet_pton(AF_INET, host.c_str(), address.data()) == 1 ||
           inet_pton(AF_INET6, host.c_str(), address.data()) == 1;
}

// Null only when no context could be made. With a bad cipher list or file the context is returned
// along with the error, and the caller has to free it; Open does so through Close.
SSL_CTX* MakeContext(const TlsCheck& check, std::string& error)
{
    SSL_CTX* context = SSL_CTX_new(TLS_client_method());
    if (!context) {
        error = DescribeError("No TLS context");
        return nullptr;
    }
    // Many servers end a stream without saying so; that is an end like any other.
    SSL_CTX_set_options(context, SSL_OP_ALL | SSL_OP_IGNORE_UNEXPECTED_EOF);
    // With partial writes a call may succeed after a single record, so WriteAll has to advance by
    // the count it gets back.
    SSL_CTX_set_mode(context, SSL_MODE_ENABLE_PARTIAL_WRITE | SSL_MODE_ACCEPT_MOVING_WRITE_BUFFER);
    if (!check.cipherList.empty() && SSL_CTX_set_cipher_list(context, check.cipherList.c_str()) != 1)
        error = "can't set cipher list";
    if (!check.caFile.empty()) {
        if (SSL_CTX_load_verify_file(context, check.caFile.c_str()) != 1)
            error = "The file of certificates could not be read: " + check.caFile;
        // Makes a failed check of the chain end SSL_connect; ShakeHands then takes its text from
        // the verify result.
        SSL_CTX_set_verify(context, SSL_VERIFY_PEER, nullptr);
    }
    return context;
}

} // namespace

TlsStream::TlsStream() = default;

TlsStream::~TlsStream()
{
    Close();
}

std::string TlsStream::Open(TcpStream stream, const std::string& host, const TlsCheck& check,
                            std::chrono::milliseconds limit)
{
    Close();
    ERR_clear_error();
    std::string error;
    context = MakeContext(check, error);
    if (error.empty()) {
        // The session keeps just the number of the socket, so the stream moves into the member
        // first and has to stay open as long as the session is used.
        tcp = std::move(stream);
        ssl = SSL_new(context);
        if (!ssl || SSL_set_fd(ssl, tcp.GetSocket()) != 1)
            error = DescribeError("No TLS stream");
        else if (!IsAddress(host))
            SSL_set_tlsext_host_name(ssl, host.c_str());
    }
    if (error.empty())
        error = ShakeHands(limit);
    if (!error.empty())
        Close();
    return error;
}

std::string TlsStream::ShakeHands(std::chrono::milliseconds limit)
{
    const BrokenPipeGuard guard;
    const Deadline deadline(limit);
    while (true) {
        ERR_clear_error();
        const int result = SSL_connect(ssl);
        const long verifyResult = SSL_get_verify_result(ssl);
        if (result == 1)
            return "";
        const int sslError = SSL_get_error(ssl, result);
        // Wanting to read or write is no failure: the handshake needs another round, and
        // SSL_connect is called again after the wait. All rounds draw on the one deadline.
        if (sslError != SSL_ERROR_WANT_READ && sslError != SSL_ERROR_WANT_WRITE) {
            broken = true;
            return verifyResult == X509_V_OK ? DescribeError("The connection was lost during the handshake")
                                             : X509_verify_cert_error_string(verifyResult);
        }
        if (!WaitFor(sslError, deadline.Left())) {
            broken = true;
            return "The handshake took too long";
        }
    }
}

/// Waits for what OpenSSL wants before it goes on.
bool TlsStream::WaitFor(int sslError, std::chrono::microseconds limit) const
{
    // The direction comes from the error and not from the method that waits, since TLS may have to
    // send while reading and receive while writing.
    return sslError == SSL_ERROR_WANT_WRITE ? tcp.WaitForRoom(limit) : tcp.WaitForData(limit);
}

ReadState TlsStream::Read(char* buffer, size_t size, size_t& count, std::chrono::microseconds limit)
{
    count = 0;
    if (!ssl || broken)
        return ReadState::Failed;
    const BrokenPipeGuard guard;
    const Deadline deadline(limit);
    while (true) {
        ERR_clear_error();
        // A system error with errno still 0 means that the stream just ended; a value left from an
        // earlier call would be taken for a cause.
        errno = 0;
        if (SSL_read_ex(ssl, buffer, size, &count) == 1)
            return ReadState::Data;
        const int sslError = SSL_get_error(ssl, 0);
        // The server said goodbye properly. The stream is not broken, so Close can still answer.
        if (sslError == SSL_ERROR_ZERO_RETURN)
            return ReadState::Closed;
        if (sslError == SSL_ERROR_WANT_READ || sslError == SSL_ERROR_WANT_WRITE) {
            // Nothing is lost by running out of time here; the next Read goes on where this one
            // stopped.
            if (!WaitFor(sslError, deadline.Left()))
                return ReadState::Idle;
            continue;
        }
        // Set even when the caller is told of an ordinary end, so a further Read reports a
        // failure.
        broken = true;
        const bool ended =
            sslError == SSL_ERROR_SYSCALL && (errno == 0 || errno == ECONNRESET || errno == EPIPE);
        return ended ? ReadState::Closed : ReadState::Failed;
    }
}

bool TlsStream::WriteAll(const char* data, size_t size, std::chrono::milliseconds limit)
{
    const BrokenPipeGuard guard;
    const Deadline deadline(limit);
    while (ssl && !broken && size > 0) {
        ERR_clear_error();
        size_t written = 0;
        // A TLS record holds at most 16384 bytes, so 40000 bytes may go out as 16384, 16384 and
        // 7232.
        if (SSL_write_ex(ssl, data, size, &written) == 1) {
            data += written;
            size -= written;
            continue;
        }
        const int sslError = SSL_get_error(ssl, 0);
        const bool wants = sslError == SSL_ERROR_WANT_READ || sslError == SSL_ERROR_WANT_WRITE;
        if (!wants || !WaitFor(sslError, deadline.Left()))
            broken = true; // also when only a part went out: the rest could never follow
    }
    return ssl && !broken;
}

void TlsStream::Close()
{
    // The farewell needs the socket, so the TCP stream is closed last. It is sent once, without
    // waiting for the server's own, and skipped after a fatal error, where OpenSSL forbids it.
    if (ssl) {
        const BrokenPipeGuard guard;
        if (!broken)
            SSL_shutdown(ssl);
        ERR_clear_error();
        SSL_free(ssl);
    }
    if (context)
        SSL_CTX_free(context);
    ssl = nullptr;
    context = nullptr;
    broken = false;
    tcp.Close();
}
