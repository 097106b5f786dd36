#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <thread>

struct ssl_st;
struct ssl_ctx_st;

/// A server on this computer for one test, on a port that is free, with TLS when it is given a certificate.
/// It serves one connection after the other and ends with the object.
class LocalServer
{
public:
    /// One connection, from the server's side.
    class Peer
    {
    public:
        std::string ReadUntil(const std::string& end); ///< what came, up to and with `end`
        std::string ReadRequest();                     ///< the head and body of an HTTP request
        void Write(const std::string& data);
        void WaitForEnd(); ///< until the client has closed the connection

    private:
        friend class LocalServer;
        int Read(char* data, int size);

        int socket = -1;
        ssl_st* ssl = nullptr;
        std::string received;
    };

    /// A new certificate for 127.0.0.1 that stands for itself, with its key; the certificate is written to
    /// `path`, for clients to trust.
    struct Certificate {
        explicit Certificate(const std::string& path);
        ~Certificate();
        ssl_ctx_st* context;
    };

    using Handler = std::function<void(Peer&)>;
    explicit LocalServer(Handler handler, const Certificate* certificate = nullptr);
    ~LocalServer();

    int GetPort() const { return port; }
    std::string GetAddress(const std::string& path = "/") const; ///< http or https

private:
    void Serve();

    Handler handler;
    ssl_ctx_st* context;
    int listener = -1;
    int port = 0;
    std::mutex mutex;
    int current = -1; ///< the connection that is served
    bool stopped = false;
    std::thread thread;
};

/// A port at which nobody listens, and nobody else can for as long as this lives.
struct UnusedPort {
    UnusedPort();
    ~UnusedPort();
    int number = 0;
    int socket;
};

/// The whole text of an HTTP answer.
std::string MakeAnswer(const std::string& body, const std::string& status = "200 OK",
                       const std::string& headers = "Content-Type: text/plain\r\n");
