// How much goes through one connection on this machine: lines of the session protocol there and back, and the
// history of a large session in one stanza.
#include "benchmarks/Figure.h"
#include "common/connection/DigestLogin.h"
#include "common/connection/QuorvaneClientConnection.h"
#include "common/connection/StanzaReader.h"
#include "common/connection/ZlibStreams.h"
#include "common/foundations/Encodings.h"

#include <atomic>
#include <cstdlib>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <string>
#include <sys/socket.h>
#include <thread>
#include <unistd.h>

namespace
{
/// Lets one client in and sends everything back.
class EchoServer
{
public:
    explicit EchoServer(bool compressed) : compressed(compressed)
    {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof address;
        // The port is still 0 here, so the system picks a free one. getsockname then reads it back
        // for the environment, where it has to stand before a Client is made.
        bind(listener, reinterpret_cast<const sockaddr*>(&address), size);
        listen(listener, 1);
        getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size);
        setenv("QUORVANE_LOGIN_PORT", std::to_string(ntohs(address.sin_port)).c_str(), 1);
        // Started last, when the socket listens and the other members exist, since Serve uses them
        // at once.
        thread = std::thread([this] { Serve(); });
    }
    // Waits for Serve, which ends when the client closes its connection. So a Client has to be
    // declared after its server: it is then destroyed first.
    ~EchoServer()
    {
        thread.join();
        close(listener);
    }
    // Serve's thread answers and echoes through this; the history benchmark calls it from the main
    // thread after the login, while it queues no lines that Serve would have to echo.
    void Send(const std::string& text)
    {
        std::string data;
        if (zlib)
            zlib->Deflate(text, true, data);
        const std::string& wire = zlib ? data : text;
        // One send may take only a part, so the rest goes out in further turns. MSG_NOSIGNAL makes
        // a closed connection an error here instead of a signal that ends the program.
        for (size_t sent = 0; sent < wire.size();) {
            const ssize_t count = send(client, wire.data() + sent, wire.size() - sent, MSG_NOSIGNAL);
            if (count <= 0)
                return;
            sent += static_cast<size_t>(count);
        }
    }

private:
    // Takes what one recv gives, be it a piece of a stanza or several of them. False at the end of
    // the connection or on an error, which ends Serve's echo loop.
    bool Receive(std::string& text)
    {
        char buffer[64 * 1024];
        const ssize_t count = recv(client, buffer, sizeof buffer, 0);
        if (count <= 0)
            return false;
        const std::string_view data(buffer, static_cast<size_t>(count));
        if (zlib)
            return zlib->Inflate(data, text);
        text += data;
        return true;
    }
    // Feeds the reader until it has something whole. What came in beyond that stays in the reader
    // for the next call. Empty if the connection ends first.
    std::string ReadStanza()
    {
        std::string stanza, text;
        while (reader.Next(stanza) == StanzaReader::Token::More) {
            text.clear();
            if (!Receive(text))
                return "";
            reader.Add(text);
        }
        return stanza;
    }
    void Greet(const std::string& features)
    {
        ReadStanza();
        Send("<stream:stream><stream:features>" + features + "</stream:features>");
    }
    // Plays the server's part of a login in a fixed order: compression if wanted, a stream with
    // the challenge and its answer, and a new stream after the success. Only then does it echo.
    void Serve()
    {
        client = accept(listener, nullptr, nullptr);
        const int on = 1;
        setsockopt(client, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
        if (compressed) {
            Greet("<compression/>");
            ReadStanza();
            Send("<compressed/>");
            // Set only after "<compressed/>" has gone out, since that answer itself is still
            // plain. From here on Send and Receive go through zlib, beginning with the new stream.
            zlib = std::make_unique<ZlibStreams>();
        }
        Greet("");
        ReadStanza();
        const std::string challenge = "nonce=\"1\"";
        Send("<challenge>" + Base64Encode(challenge) + "</challenge>");
        const std::string answer = ReadStanza();
        // Cuts out what stands between the first tag and the next: in "<response>YWJj</response>"
        // start is 10 and the next '<' is at 14, which leaves "YWJj".
        const size_t start = answer.find('>') + 1;
        const std::string text = Base64Decode(answer.substr(start, answer.find('<', start) - start));
        // The server's proof depends on the cnonce that the client has chosen, so that is taken
        // from its answer. Name and password have to be those that Client gives to Run.
        const DigestAnswer expected =
            MakeDigestAnswer(challenge, "guest", "guest", "localhost", DigestChallengeValue(text, "cnonce"));
        Send("<challenge>" + Base64Encode("rspauth=" + expected.serverProof) + "</challenge>");
        ReadStanza();
        Send("<success/>");
        Greet("");
        for (int i = 0; i < 2; ++i) {
            ReadStanza();
            Send("<iq/>");
        }
        // Goes by bytes and not by stanzas, past the reader. With compression the data is inflated
        // and deflated again on its way.
        for (std::string data; Receive(data); data.clear())
            Send(data);
        close(client);
    }

    const bool compressed;
    const int listener = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    int client = -1;
    std::unique_ptr<ZlibStreams> zlib;
    StanzaReader reader;
    std::thread thread;
};

// Runs a connection on its own thread. The constructor returns only when the login is through, so
// lines can be queued at once.
struct Client {
    Client() : connection(MakeEvents())
    {
        ConnectionSettings settings;
        settings.servers.defaultServers[0] = "127.0.0.1";
        settings.useTls = false;
        connection.SetSettings(settings);
        thread = std::thread([this] { connection.Run("guest", "guest", "benchmark"); });
        loggedIn.wait(false);
    }
    ~Client()
    {
        // Close comes before join, as the thread is busy in Run until the connection ends.
        connection.Close();
        thread.join();
    }
    ConnectionEvents MakeEvents()
    {
        ConnectionEvents events;
        events.LoggedIn = [this] {
            loggedIn = true;
            loggedIn.notify_all();
        };
        // Counts bodies, not the lines in them: the history of 100 MB is one.
        events.GroupChatBody = [this](const std::string&, const std::string&) {
            ++lines;
            lines.notify_all();
        };
        return events;
    }
    void WaitForLines(int wanted)
    {
        // wait returns at once if the count is no longer the one just seen, so a body that arrives
        // between the two steps isn't missed.
        for (int seen; (seen = lines) < wanted;)
            lines.wait(seen);
    }

    // These two stand before the connection, as its events write to them: they are made earlier
    // and destroyed later.
    std::atomic<bool> loggedIn = false;
    std::atomic<int> lines = 0;
    QuorvaneClientConnection connection;
    std::thread thread;
};

double MeasureLines(bool compressed)
{
    constexpr int count = 50'000;
    EchoServer server(compressed);
    Client client;
    const double milliseconds = BestMilliseconds(3, [&] {
        // The run before has waited for its last line, so no late one is counted here.
        client.lines = 0;
        for (int i = 0; i < count; ++i)
            client.connection.QueueGroupChatLine("room@rooms", "LINE_MOVE_V10;3;" + std::to_string(i) +
                                                                   ";0.501203;0.25\r\n");
        client.WaitForLines(count);
    });
    // 50,000 lines in 500 ms are 100 a millisecond and so 100,000 a second.
    return count / milliseconds * 1000;
}
} // namespace

int main()
{
    PrintAtLeast("connection.lines", MeasureLines(false), "lines/s", 50'000);
    PrintAtLeast("connection.lines_compressed", MeasureLines(true), "lines/s", 20'000);

    EchoServer server(false);
    Client client;
    const std::string history = "<message from='room@rooms' type='groupchat'><body>" +
                                std::string(100'000'000, 'x') + "</body></message>";
    const double milliseconds = BestMilliseconds(3, [&] {
        client.lines = 0;
        server.Send(history);
        client.WaitForLines(1);
    });
    PrintAtMost("connection.history_100MB", milliseconds, "ms", 10'000);
}
