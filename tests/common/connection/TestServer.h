// A server on this machine that does what a test's script says, one thread for all of its clients.
#pragma once

#include "common/connection/StanzaReader.h"

#include <atomic>
#include <functional>
#include <memory>
#include <string>
#include <thread>
#include <vector>

class ZlibStreams;
struct ssl_st;
struct ssl_ctx_st;

/// One client, as the server sees it. Every operation ends the script when the client does not do its part
/// within 30 seconds.
class ServerSide
{
public:
    struct Ended {
    };

    ServerSide(int socket, ssl_ctx_st* tls);
    ~ServerSide();
    ServerSide(const ServerSide&) = delete;
    ServerSide& operator=(const ServerSide&) = delete;

    void Send(const std::string& text);
    void SendBytewise(const std::string& text); ///< each byte in a packet of its own
    /// The opening and the closing tag of the stream count as stanzas. Pings are left out.
    std::string ReadStanza();
    void ReadPing();                               ///< and what comes before it
    std::string ReadUntil(const std::string& end); ///< plain bytes, for HTTP
    size_t Count(size_t limit);                    ///< reads so many bytes and forgets them
    bool WaitForEnd();                             ///< the client has gone
    void Reset();                                  ///< breaks the connection, whatever is under way
    void Forward(int port); ///< becomes a tunnel to another port of this machine, until one side ends

    void StartCompression(unsigned char mask = 0);

    // The steps of a log-in as the service takes them.
    void OpenStream(const std::string& features = "");
    /// Returns the client's answer text.
    std::string Authenticate(const std::string& user, const std::string& password, bool knowsPassword = true);
    void Bind();
    void LogIn(const std::string& user = "guest", const std::string& password = "guest");

private:
    std::string ReadAnyStanza();
    bool Fill();
    void Write(const char* data, size_t size);

    int socket;
    ssl_st* ssl = nullptr;
    std::unique_ptr<ZlibStreams> compression;
    unsigned char mask = 0;
    std::string received; ///< not given to the reader yet
    StanzaReader reader;
};

class TestServer
{
public:
    using Script = std::function<void(ServerSide&)>;

    /// The nth client gets the nth script, the last one all that follow. With a context: by TLS.
    explicit TestServer(std::vector<Script> scripts, ssl_ctx_st* tls = nullptr);
    ~TestServer() { Stop(); }
    /// Lets nobody in any more and waits for the running script: then what it has noted may be read.
    void Stop();
    int GetPort() const { return port; }
    int CountClients() const { return clients; }

private:
    void Serve(const std::vector<Script>& scripts, ssl_ctx_st* tls);

    int listener = -1, port = 0;
    std::atomic<int> clients = 0;
    std::thread thread;
};

/// The text of the element's attribute or of its whole content; for looking at single stanzas.
std::string FindAttribute(const std::string& stanza, const std::string& name);
std::string FindText(const std::string& stanza, const std::string& element);
