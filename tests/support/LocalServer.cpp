#include "tests/support/LocalServer.h"

#include "common/foundations/BrokenPipeGuard.h"
#include "common/foundations/Text.h"

#include <arpa/inet.h>
#include <array>
#include <cstdio>
#include <cstdlib>
#include <openssl/pem.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>
#include <sys/socket.h>
#include <unistd.h>
#include <utility>

namespace
{

void AddExtension(X509* certificate, int kind, const char* value)
{
    X509_EXTENSION* extension = X509V3_EXT_conf_nid(nullptr, nullptr, kind, value);
    X509_add_ext(certificate, extension, -1);
    X509_EXTENSION_free(extension);
}

/// A socket on this computer alone.
int BindToFreePort(int& port)
{
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t length = sizeof address;
    const int bound = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    if (bind(bound, reinterpret_cast<sockaddr*>(&address), length) != 0 ||
        getsockname(bound, reinterpret_cast<sockaddr*>(&address), &length) != 0)
        std::abort();
    port = ntohs(address.sin_port);
    return bound;
}

} // namespace

UnusedPort::UnusedPort() : socket(BindToFreePort(number)) {}

UnusedPort::~UnusedPort()
{
    close(socket);
}

LocalServer::Certificate::Certificate(const std::string& path) : context(SSL_CTX_new(TLS_server_method()))
{
    constexpr long day = 24 * 3600;
    EVP_PKEY* key = EVP_EC_gen("P-256");
    X509* certificate = X509_new();
    X509_set_version(certificate, X509_VERSION_3);
    ASN1_INTEGER_set(X509_get_serialNumber(certificate), 1);
    X509_gmtime_adj(X509_getm_notBefore(certificate), -day);
    X509_gmtime_adj(X509_getm_notAfter(certificate), day);
    X509_set_pubkey(certificate, key);
    X509_NAME* name = X509_get_subject_name(certificate);
    X509_NAME_add_entry_by_txt(name, "CN", MBSTRING_ASC, reinterpret_cast<const unsigned char*>("test"), -1,
                               -1, 0);
    X509_set_issuer_name(certificate, name);
    AddExtension(certificate, NID_subject_alt_name, "IP:127.0.0.1");
    X509_sign(certificate, key, EVP_sha256());
    SSL_CTX_use_certificate(context, certificate);
    SSL_CTX_use_PrivateKey(context, key);
    if (FILE* file = std::fopen(path.c_str(), "w")) {
        PEM_write_X509(file, certificate);
        std::fclose(file);
    }
    X509_free(certificate);
    EVP_PKEY_free(key);
}

LocalServer::Certificate::~Certificate()
{
    SSL_CTX_free(context);
}

LocalServer::LocalServer(Handler given, const Certificate* certificate)
    : handler(std::move(given)), context(certificate ? certificate->context : nullptr)
{
    listener = BindToFreePort(port);
    if (listen(listener, 16) != 0)
        std::abort();
    thread = std::thread([this] { Serve(); });
}

LocalServer::~LocalServer()
{
    {
        const std::lock_guard lock(mutex);
        stopped = true;
        shutdown(listener, SHUT_RDWR);
        if (current >= 0)
            shutdown(current, SHUT_RDWR);
    }
    thread.join();
    close(listener);
}

std::string LocalServer::GetAddress(const std::string& path) const
{
    return FormatText("%s://127.0.0.1:%d%s", context ? "https" : "http", port, path.c_str());
}

void LocalServer::Serve()
{
    const BrokenPipeGuard guard;
    while (true) {
        Peer peer;
        peer.socket = accept4(listener, nullptr, nullptr, SOCK_CLOEXEC);
        {
            const std::lock_guard lock(mutex);
            if (stopped || peer.socket < 0) {
                close(peer.socket);
                return;
            }
            current = peer.socket;
        }
        if (context) {
            peer.ssl = SSL_new(context);
            SSL_set_fd(peer.ssl, peer.socket);
        }
        if (!peer.ssl || SSL_accept(peer.ssl) == 1)
            handler(peer);
        const std::lock_guard lock(mutex);
        SSL_free(peer.ssl);
        current = -1;
        close(peer.socket);
    }
}

int LocalServer::Peer::Read(char* data, int size)
{
    return ssl ? SSL_read(ssl, data, size)
               : static_cast<int>(recv(socket, data, static_cast<size_t>(size), 0));
}

std::string LocalServer::Peer::ReadUntil(const std::string& end)
{
    std::array<char, 4096> buffer;
    size_t found;
    while ((found = received.find(end)) == std::string::npos) {
        const int length = Read(buffer.data(), buffer.size());
        if (length <= 0)
            return std::exchange(received, "");
        received.append(buffer.data(), static_cast<size_t>(length));
    }
    std::string front = received.substr(0, found + end.size());
    received.erase(0, front.size());
    return front;
}

std::string LocalServer::Peer::ReadRequest()
{
    std::string request = ReadUntil("\r\n\r\n");
    const std::string lower = StringToLower(request), key = "content-length:";
    const size_t length = lower.find(key);
    const size_t body =
        length == std::string::npos ? 0 : static_cast<size_t>(ParseInt(lower.substr(length + key.size())));
    if (lower.find("expect: 100-continue") != std::string::npos)
        Write("HTTP/1.1 100 Continue\r\n\r\n");
    std::array<char, 4096> buffer;
    while (received.size() < body) {
        const int count = Read(buffer.data(), buffer.size());
        if (count <= 0)
            break;
        received.append(buffer.data(), static_cast<size_t>(count));
    }
    return request + std::exchange(received, "");
}

void LocalServer::Peer::Write(const std::string& data)
{
    size_t done = 0;
    while (done < data.size()) {
        const int left = static_cast<int>(data.size() - done);
        const int count =
            ssl ? SSL_write(ssl, data.data() + done, left)
                : static_cast<int>(send(socket, data.data() + done, static_cast<size_t>(left), 0));
        if (count <= 0)
            return;
        done += static_cast<size_t>(count);
    }
}

void LocalServer::Peer::WaitForEnd()
{
    std::array<char, 4096> buffer;
    while (Read(buffer.data(), buffer.size()) > 0) {
    }
}

std::string MakeAnswer(const std::string& body, const std::string& status, const std::string& headers)
{
    return "HTTP/1.1 " + status + "\r\nConnection: close\r\n" + headers +
           "Content-Length: " + std::to_string(body.size()) + "\r\n\r\n" + body;
}
